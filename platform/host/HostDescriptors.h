#pragma once

#include "platform/host/HostInterface.h"

// The host's side of descriptors. In its handles each value lies as key, kind and size, 4 bytes each, and its bytes.
extern const DescriptorSuite HostDescriptors;
