#include "VRF_ReadLib/cross/CalibrationData.h"

#include "fuzz/FuzzTarget.h"
#include "tools/camera/SyntheticCamera.h"

// A calibration section in each of its codings; the first byte tells the byte order.

std::vector<std::vector<uint8_t>> Seeds() {
    std::vector<std::vector<uint8_t>> seeds;
    for (std::endian order : {std::endian::little, std::endian::big}) {
        for (uint32_t coding : {0, 4, 5}) {
            seeds.push_back(CalibrationSection(SyntheticCamera().CalibrationData(), coding, order).bytes);
            seeds.back()[0] = order == std::endian::big;
        }
    }
    return seeds;
}

void RunCase(std::span<const uint8_t> input) {
    static const UnManagedDll huffcodec(PRODUCT_DIR "/huffcodec.dylib");
    ZeroedBytes data;
    DecodeCalibrationData(huffcodec, input, !input.empty() && input[0] & 1, data);
}
