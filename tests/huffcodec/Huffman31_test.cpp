#include "huffcodec/Huffman31.h"

#include <gmock/gmock.h>

#include <array>
#include <numeric>
#include <random>
#include <sstream>

#include "huffcodec/PlaneReader.h"
#include "huffcodec/SpecialPixInfo.h"
#include "tests/huffcodec/PlainDecode31.h"
#include "tests/kit/MemoryShortage.h"
#include "tools/camera/DifferenceCoder.h"

namespace {

using testing::ElementsAre;

constexpr float Untouched = -1;

// Raw data and what the decoder needs to know about it. All memory is as large as it must be, so that the sanitizer
// sees any access beyond.
struct RawData {
    int format;
    int columns, rows;  // those of the last plane, if not set
    std::array<uint16_t, 3> planeColumns, planeRows;
    std::array<uint16_t, 3> initialValues = {100, 200, 300};
    std::array<uint16_t, 18> codes{}, lengths{};
    std::vector<uint8_t> coded;
    std::array<int32_t, 3> sizes{};

    RawData(int dataFormat, std::array<int, 3> widths, std::array<int, 3> heights)
        : format(dataFormat), columns(widths[2]), rows(heights[2]) {
        std::copy_n(widths.begin(), 3, planeColumns.begin());
        std::copy_n(heights.begin(), 3, planeRows.begin());
        for (int i = 0; i < 15; ++i) SetCode(i, static_cast<uint8_t>(i << 4), 4);
    }
    void SetCode(int category, uint8_t code, uint16_t length) {
        codes[category] = static_cast<uint16_t>(code << 4);
        lengths[category] = length;
    }
    void SetPlane(int plane, const std::vector<uint8_t>& data) {
        coded.resize((coded.size() + 15) / 16 * 16);
        coded.insert(coded.end(), data.begin(), data.end());
        sizes[plane] = static_cast<int32_t>(data.size());
    }
    void SetSamples(int plane, const std::vector<uint16_t>& samples) {
        SetPlane(plane, CodePlane(samples, planeColumns[plane], initialValues[plane]));
    }

    std::vector<float> Decode(size_t floats) const {
        std::vector<float> output(floats, Untouched);
        Decode(output);
        return output;
    }
    void Decode(std::vector<float>& output) const {
        EXPECT_EQ(HuffmanDecode31(coded.data(), output.data(), columns, rows, sizes.data(), codes.data(),
                                  lengths.data(), initialValues.data(), 0, 0, format,
                                  static_cast<uint32_t>(coded.size()), planeColumns.data(), planeRows.data()),
                  0);
    }
    // Four zero bytes must follow the last plane.
    std::vector<float> DecodePlain(size_t floats) const {
        std::vector<float> output(floats, Untouched);
        PlainDecode31{coded.data(),        output.data(),    columns,        rows,
                      sizes.data(),        codes.data(),     lengths.data(), initialValues.data(),
                      planeColumns.data(), planeRows.data(), format % 2 == 0}
            .Decode();
        return output;
    }
};

// Drops what the decoder prints.
struct Silence {
    Silence() { testing::internal::CaptureStdout(); }
    ~Silence() { testing::internal::GetCapturedStdout(); }
};

std::vector<uint16_t> Ramp(size_t count, uint16_t first) {
    std::vector<uint16_t> samples(count);
    std::iota(samples.begin(), samples.end(), first);
    return samples;
}

TEST(HuffmanDecode31Threads, InterleavePlanesOfOneSize) {
    RawData data(37, {3, 3, 3}, {3, 3, 3});
    for (int i = 0; i < 3; ++i) data.SetSamples(i, Ramp(9, static_cast<uint16_t>(1000 * i)));
    const std::vector<float> output = data.Decode(27);
    for (int i = 0; i < 27; ++i) EXPECT_EQ(output[i], 1000 * (i % 3) + i / 3) << i;
}

TEST(HuffmanDecode31Threads, WriteBlocksOfAFullResolutionPlane) {
    for (int format : {31, 37}) {
        RawData data(format, {2, 2, 4}, {1, 1, 2});
        data.SetSamples(0, {1, 2});
        data.SetSamples(1, {3, 4});
        data.SetSamples(2, {10, 11, 12, 13, 20, 21, 22, 23});
        EXPECT_THAT(data.Decode(12), ElementsAre(1, 3, 10, 11, 20, 21, 2, 4, 12, 13, 22, 23)) << format;
    }
}

TEST(HuffmanDecode31, ReadsSamplesOfEvenFormatsAsSigned) {
    RawData data(32, {4, 0, 0}, {1, 0, 0});
    data.columns = 4, data.rows = 1;
    data.SetSamples(0, {0, 0x1FFF, 0x2001, 0x3FFF});
    const std::vector<float> output = data.Decode(24);
    EXPECT_THAT((std::array{output[0], output[3], output[6], output[9]}), ElementsAre(0, 16382, -16382, -2));
}

// Codes of any length, of which the first that fits counts; streams that end early or leave the range of samples.
TEST(HuffmanDecode31, GivesTheFloatsOfThePlainSearch) {
    std::mt19937 random(1);
    const Silence silence;
    for (int round = 0; round < 2000; ++round) {
        const int width = 1 + random() % 20, height = 1 + random() % 9, scale = 1 + random() % 2;
        RawData data(37 + random() % 6, {width, width, scale * width}, {height, height, scale * height});
        std::array<uint8_t, 15> categories;
        std::iota(categories.begin(), categories.end(), 0);
        std::shuffle(categories.begin(), categories.begin() + 8, random);
        for (int i = 0; i < 15; ++i) {  // 0, 10, 110, ...
            data.SetCode(categories[i], static_cast<uint8_t>(0xFF00 >> std::min(i, 7)), std::min(i + 1, 7));
        }
        data.initialValues.fill(random() % 0x4000);
        for (int i = 0; i < 3; ++i) {
            std::vector<uint8_t> bits(16 * (random() % 40) + 1 + random() % 12);
            std::generate(bits.begin(), bits.end(), random);
            data.SetPlane(i, bits);
        }
        data.coded.resize(data.coded.size() + 16);

        const size_t floats = size_t{9} * width * height;
        ASSERT_EQ(data.Decode(floats), data.DecodePlain(floats)) << round;
    }
}

// What a decoder printed, without the order in which planes broke.
std::vector<std::string> PrintedLines() {
    std::istringstream text(testing::internal::GetCapturedStdout());
    std::vector<std::string> lines;
    for (std::string line; std::getline(text, line);) lines.push_back(line);
    std::sort(lines.begin(), lines.end());
    return lines;
}

// Pictures with some pieces for threads that begin in the middle of the data: noise, and areas without any, where
// nobody falls into step. Some are damaged or cut.
TEST(HuffmanDecode31Threads, GiveWhatOneReaderGives) {
    std::mt19937 random(1);
    for (int round = 0; round < 10; ++round) {
        const int width = 300 + random() % 300, height = 300 + random() % 100;
        const bool shared = round % 8 == 0;  // the memory of a pixel, by the last two planes
        RawData data(37 + random() % 2, {width, shared ? 2 * width : width, 2 * width},
                     {height, shared ? 2 * height : height, 2 * height + round % 2});
        for (int i = 0; i < 3; ++i) {
            std::vector<uint16_t> samples(size_t{1} * data.planeColumns[i] * data.planeRows[i]);
            const size_t flat = random() % samples.size() / 4, flatEnd = flat + random() % samples.size();
            for (size_t n = 0; n < samples.size(); ++n) {
                samples[n] = static_cast<uint16_t>(n >= flat && n < flatEnd ? 5000 : 5000 + random() % 2000);
            }
            std::vector<uint8_t> coded = CodePlane(samples, data.planeColumns[i], data.initialValues[i]);
            if (random() % 3 == 0) coded[random() % coded.size()] = static_cast<uint8_t>(random());
            if (random() % 3 == 0) coded.resize(random() % coded.size());
            coded.resize((coded.size() + 15) / 16 * 16 + 12);  // zeros follow
            data.SetPlane(i, coded);
        }
        data.coded.resize(data.coded.size() + 16);

        const size_t floats = size_t{9} * width * height;
        testing::internal::CaptureStdout();
        const std::vector<float> expected = data.DecodePlain(floats);
        const std::vector<std::string> lines = PrintedLines();
        testing::internal::CaptureStdout();
        const std::vector<float> output = data.Decode(floats);
        EXPECT_EQ(PrintedLines(), lines) << round;
        ASSERT_TRUE(output == expected) << round;
    }
}

TEST(HuffmanDecode31, NeedsMemoryForARowOnly) {
    RawData data(37, {500, 500, 1000}, {300, 300, 600});
    std::mt19937 random(1);
    for (int i = 0; i < 3; ++i) {
        std::vector<uint16_t> samples(size_t{1} * data.planeColumns[i] * data.planeRows[i]);
        std::generate(samples.begin(), samples.end(), [&] { return random() % 0x4000; });
        data.SetSamples(i, samples);
    }
    const std::vector<float> expected = data.Decode(6 * 500 * 300);
    bool felt = true;
    for (int n = 2; felt; ++n) {
        std::vector<float> output(expected.size());
        {
            const MemoryShortage shortage(n);
            data.Decode(output);
            felt = shortage.WasFelt();
        }
        ASSERT_TRUE(output == expected) << n;
    }
}

TEST(HuffmanDecode31, HasStepsForOthers) {
    EXPECT_THAT((std::array{getCodeMask(-1), getCodeMask(0), getCodeMask(3), getCodeMask(8)}),
                ElementsAre(0, 0, 0xE0, 0xFF));
    EXPECT_EQ(calcDcValue(0b011u << 29, 3), -4);
    EXPECT_EQ(calcDcValue(0b101u << 29, 3), 5);
    EXPECT_EQ(calcDcValue(~0u, 0), 0);
    const uint16_t row[] = {10, 20}, above[] = {100, 200};
    EXPECT_EQ(calcPixValueFromDc(-3, row, 1, above), 197);
    EXPECT_EQ(calcPixValueFromDc(-3, row, 2, above), 7);
    const uint8_t bytes[] = {0x12, 0x34, 0x56, 0x78};
    uint32_t window;
    PackBitStream(bytes, 4, window);
    EXPECT_EQ(window, 0x23456780u);
    const SpecialPixInfo grid(2, 0, 16, 0, 50, 100);
    EXPECT_THAT((std::array{grid.countX, grid.countY, grid.flag}), ElementsAre(4, 0, 0));
}

// Every 16th pixel of every fourth row takes its value from behind the row. A plane of full resolution has 2 x 2
// samples to a pixel.
TEST(HuffmanDecode31, PutsSpecialPixelsBack) {
    constexpr int Width = 2944, Rows = 6, Places = Width / 16;
    constexpr uint16_t Special = 9000;
    RawData data(35, {Width + Places, Width, 2 * (Width + Places)}, {Rows, Rows, 2 * Rows});
    data.columns = 2 * Width;
    for (int i = 0; i < 3; ++i) {
        const int columns = data.planeColumns[i], width = i == 2 ? 2 * Width : Width;
        std::vector<uint16_t> samples(size_t{1} * columns * data.planeRows[i]);
        for (size_t n = 0; n < samples.size(); ++n) {
            const int x = static_cast<int>(n % columns);
            samples[n] = static_cast<uint16_t>(x < width ? x : Special + x - width);
        }
        data.SetSamples(i, samples);
    }
    const std::vector<float> output = data.Decode(size_t{6} * Width * Rows);
    for (int n = 0; n < Width * Rows; ++n) {
        const int x = n % Width, y = n / Width;
        const bool special = x % 16 == 0 && y % 4 == 0;
        const int small = special ? Special + x / 16 : x;
        const int full = special ? Special + x / 8 : 2 * x;
        const std::vector<float> pixel(output.begin() + 6 * n, output.begin() + 6 * n + 6);
        ASSERT_THAT(pixel, ElementsAre(small, x, full, full + 1, full, full + 1)) << x << ", " << y;
    }
}

// What was decoded before stays, and the other planes are decoded all the same.
TEST(HuffmanDecode31, TellsWhereAPlaneBreaks) {
    struct {
        std::vector<uint8_t> coded;  // the first sample is the initial value
        const char* message;
        float second;
    } const cases[] = {
        {{0x0F}, "Error in huffcodec: judge category failured at position (1,0)\n", Untouched},
        {{0x0E, 0xFF, 0xFF}, "Error in huffcodec: invalid pixel value at position (1,0)\n", Untouched},
        {{0x00}, "", 100},  // the data ends
    };
    for (const auto& [coded, message, second] : cases) {
        RawData data(37, {3, 3, 3}, {1, 1, 1});
        data.SetPlane(0, coded);
        data.SetSamples(1, {1, 2, 3});
        data.SetSamples(2, {4, 5, 6});
        testing::internal::CaptureStdout();
        EXPECT_THAT(data.Decode(9), ElementsAre(100, 1, 4, second, 2, 5, Untouched, 3, 6)) << message;
        EXPECT_EQ(testing::internal::GetCapturedStdout(), message);
    }
}

// Whatever the file claims, the decoder reads the coded data and writes the pixels, nothing else.
TEST(HuffmanDecode31, StaysInsideItsBuffers) {
    std::mt19937 random(1);
    const Silence silence;
    for (int round = 0; round < 3000; ++round) {
        auto size = [&] { return static_cast<int>(random() % (random() % 8 ? 12 : 7000)); };
        RawData data(30 + random() % 14, {size(), size(), size()}, {size(), size(), size()});
        data.columns = size();
        data.rows = size() % 20;
        data.coded.resize(1 + random() % 300);
        std::generate(data.coded.begin(), data.coded.end(), random);
        for (int32_t& planeSize : data.sizes) planeSize = random() % 4 ? random() % 200 : random();
        for (uint16_t& code : data.codes) code = random() % 4 ? code : random();
        for (uint16_t& length : data.lengths) length = random() % 4 ? length : random() % 16;
        // The most that a pixel can have is 12 floats, and then there are a quarter as many pixels.
        const size_t most = size_t{3} * data.columns * data.rows;
        const std::vector<float> output = data.Decode(most + 100);
        ASSERT_EQ(std::count(output.end() - 100, output.end(), Untouched), 100) << round;
    }
}

}  // namespace
