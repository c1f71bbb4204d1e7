#pragma once

#include <span>

#include "VRF_ReadLib/cross/UnManagedDll.h"
#include "VRF_ReadLib/cross/ZeroedBytes.h"

// Decodes a calibration section ("CAMF") into the container that the engines parse. They always look at 8,764,600
// bytes: `data` has at least as many, zero behind the decoded ones. Answers 0; -1 when the section claims more data
// than there can be; -3 when it is cut short; or what the decoder of huffcodec answers. Only 0 changes `data`. Throws
// when memory is short.
int DecodeCalibrationData(const UnManagedDll& huffcodec, std::span<const uint8_t> section, bool bigEndian,
                          ZeroedBytes& data);
