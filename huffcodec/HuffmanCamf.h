#pragma once

#include "interface/EngineInterface.h"

// The size of the output; zeros follow what was decoded.
constexpr uint32_t CamfBytes = 8764600;

// Decodes calibration data: bytes, each coded as the difference to the one before, the first to `initialValue`.
// Answers -1, and does nothing, when there are more than the output holds; otherwise 0, even if the data ends early or
// breaks. Lines on standard output tell where it broke.
LIBRARY_ENTRY HuffmanDecodeCamfEntry HuffmanDecodeCAMF_forWq5;
