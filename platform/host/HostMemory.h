#pragma once

#include <cstdint>
#include <vector>

#include "platform/host/HostInterface.h"

struct HostBlock {
    std::vector<uint8_t> bytes;
};

// The host's side of the memory suites.
extern const HandleSuite HostHandles;
extern const BufferSuite HostBuffers;

HostHandle MakeHandle(std::vector<uint8_t> bytes);

// Blocks and buffers that nobody has given back.
int HostBlocksInUse();
