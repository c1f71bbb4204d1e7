#include "tools/camera/SyntheticCamera.h"

#include <gtest/gtest.h>

#include <cstring>

#include "VRF_ReadLib/cross/CalibrationData.h"

namespace {

template <class T>
T At(const uint8_t* bytes) {
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

// Decodes a plane bit by bit.
std::vector<uint16_t> Decode(const uint8_t* coded, int columns, int rows, int initial) {
    size_t position = 0;
    auto bits = [&](int count) {
        int value = 0;
        for (; count > 0; --count, ++position) value = value << 1 | (coded[position / 8] >> (7 - position % 8) & 1);
        return value;
    };
    std::vector<uint16_t> samples;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) {
            const int category = bits(4);
            int difference = bits(category);
            if (category && !(difference >> (category - 1))) difference -= (1 << category) - 1;
            const int before = x > 1 ? samples.end()[-2] : y > 1 ? samples.end()[-2 * columns] : initial;
            samples.push_back(static_cast<uint16_t>(before + difference));
        }
    return samples;
}

TEST(SyntheticCamera, WritesTheSamplesThatItSaw) {
    const Scene scene = [](float x, float y) { return Light{x, y, x * y}; };
    for (uint32_t format : {35, 37, 39, 41})
        for (bool low : {true, false}) {
            if (format == 35 && !low) continue;
            SyntheticCamera camera(format, SyntheticCamera::Frame::Tiny, low);
            const RawFrame frame = camera.Expose(scene, 50);
            const std::vector<uint8_t> file = camera.Write(frame);
            const uint8_t* section = &file[FindSection(file, "IMAG")];
            EXPECT_EQ(At<uint32_t>(section + 12), format);
            const uint8_t* coded = section + 96;
            for (int i = 0; i < 3; ++i) {
                const auto columns = At<uint16_t>(section + 28 + 4 * i), rows = At<uint16_t>(section + 30 + 4 * i);
                ASSERT_EQ(Decode(coded, columns, rows, At<uint16_t>(section + 40)), frame[i].samples) << format << low;
                coded += (At<int32_t>(section + 84 + 4 * i) + 15) / 16 * 16;
            }
            EXPECT_EQ(coded, section + 96 + At<uint32_t>(section + 24));
        }
}

TEST(SyntheticCamera, HidesCalibrationDataAsReadersExpect) {
    const std::vector<uint8_t> plain = SyntheticCamera().CalibrationData();
    for (uint32_t coding : {4, 2})
        for (std::endian order : {std::endian::little, std::endian::big}) {
            const FileSection section = CalibrationSection(plain, coding, order);
            ZeroedBytes data;
            ASSERT_EQ(DecodeCalibrationData({}, section.bytes, order == std::endian::big, data), 0);
            EXPECT_EQ(std::vector<uint8_t>(data.data(), data.data() + plain.size()), plain) << coding;
        }
}

}  // namespace
