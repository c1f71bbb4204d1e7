#pragma once

#include <cstdint>
#include <span>
#include <vector>

// What each fuzz target consists of. Fuzzer.cpp mutates the seeds and whatever leads to new places in the code;
// Replay.cpp, in builds without a fuzzer, runs the seeds and the cases that once showed a fault.

std::vector<std::vector<uint8_t>> Seeds();     // sound input
void RunCase(std::span<const uint8_t> input);  // must come to a good and early end with any input
