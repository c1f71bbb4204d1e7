#include "Library/lib_PixelProc2/Src/HLPsGainCorrection/HighlightPixelLUT.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

namespace FPixelProc2 {

namespace {

constexpr size_t kEntries = 32768;
constexpr int kFullScale = 16384;
using Table = std::vector<uint16_t>;

// The curve at twice the gain: the same light gives twice the value, until it is full.
Table makeX2LUTFromX1LUT(const Table& x1) {
    Table x2(kEntries);
    for (size_t i = 0; i < kEntries; ++i)
        x2[i] = static_cast<uint16_t>(std::min(x1[i / 2] + x1[(i + 1) / 2], kFullScale));
    return x2;
}

// The curve for values that still hold the black level; below it they stay as they are.
Table makeCameraLUTFromCamfileLUT(const Table& curve, size_t offset) {
    Table raised(kEntries);
    for (size_t i = 0; i < kEntries; ++i)
        raised[i] = static_cast<uint16_t>(i < offset ? i : curve[i - offset] + offset);
    return raised;
}

// Back through the capture's curve, forward through the camera's.
Table convertCorrectLUT(const Table& capture, std::span<const uint16_t> camera) {
    std::vector<double> position(kFullScale);  // where the capture's curve reaches a value
    for (int k = 1; k < kFullScale; ++k) {
        const int low = capture[k - 1], high = capture[k];
        for (int v = low; v < std::min(high, kFullScale); ++v)
            position[v] = static_cast<float>(v - low) * (1.0f / static_cast<float>(high - low)) + (k - 1.0);
    }
    auto top = std::max_element(capture.begin(), capture.begin() + kFullScale);  // the first of them
    if (*top < kFullScale) std::fill(position.begin() + *top, position.end(), top - capture.begin());

    Table table(kEntries);
    for (size_t i = 0; i < kEntries; ++i) {
        auto entry = static_cast<size_t>(std::lround(position[std::min<size_t>(i, kFullScale - 1)]));
        table[i] = camera[std::min(entry, camera.size() - 1)];
    }
    return table;
}

}  // namespace

std::vector<uint16_t> makeLUT(std::span<const uint16_t> curve, unsigned int offset, unsigned int gain) {
    Table capture(kEntries, curve.back());
    std::copy_n(curve.begin(), std::min(curve.size(), kEntries), capture.begin());
    for (; gain >= 2; gain /= 2) capture = makeX2LUTFromX1LUT(capture);
    return convertCorrectLUT(makeCameraLUTFromCamfileLUT(capture, offset), curve);
}

void applyLUT(std::span<float> values, std::span<const uint16_t> table) {
    const auto last = static_cast<float>(table.size() - 1);
    for (float& value : values) value = table[static_cast<size_t>(Limit(value, 0.0f, last))];
}

}  // namespace FPixelProc2
