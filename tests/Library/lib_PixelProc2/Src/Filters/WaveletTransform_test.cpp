#include "Library/lib_PixelProc2/Src/Filters/WaveletTransform.h"

#include <gtest/gtest.h>

#include <vector>

#include "Library/lib_Util/Src/FException.h"
#include "tests/kit/Pictures.h"

namespace {

struct Settings : LCEData {
    explicit Settings(int samples) : LCEData(false), memory(static_cast<size_t>(samples) + 16) {
        m_pMemInfo = &info;
        info = MEM_INFO(memory.data(), memory.size() * sizeof(float));
    }
    std::vector<float> memory;
    MEM_INFO info;
};

// One level along one direction, in double precision between the rounded results of each step.
std::vector<float> PlainSplit(const std::vector<float>& line, const LCEData& d) {
    size_t half = line.size() / 2;
    std::vector<float> low(half), high(half), result;
    for (size_t i = 0; i < half; ++i)
        high[i] = line[2 * i + 1] -
                  static_cast<float>(d.m_dPredict * (line[2 * i] + line[std::min(2 * i + 2, 2 * half - 2)]));
    for (size_t i = 0; i < half; ++i)
        low[i] = line[2 * i] + static_cast<float>(d.m_dUpdate * (high[i ? i - 1 : 0] + high[i]));
    for (float v : low) result.push_back(static_cast<float>(v * d.m_dNormalisation));
    for (float v : high) result.push_back(static_cast<float>(v / d.m_dNormalisation));
    return result;
}

void PlainForward(const FPixmapTemplate<FPixelClassFlt32Mono>& plane, const LCEData& d) {
    for (int level = 0; level < 6; ++level) {
        int cols = plane.GetCols() >> level, rows = plane.GetRows() >> level;
        auto split = [&](int count, int length, const auto& at) {
            for (int i = 0; i < count; ++i) {
                std::vector<float> line;
                for (int k = 0; k < length; ++k) line.push_back(*at(i, k));
                line = PlainSplit(line, d);
                for (int k = 0; k < length; ++k) *at(i, k) = line[k];
            }
        };
        split(cols, rows, [&](int x, int y) { return plane.PixelAt(x, y); });
        split(rows, cols, [&](int y, int x) { return plane.PixelAt(x, y); });
    }
}

}  // namespace

TEST(WaveletTransform, EqualsThePlainLoopAndComesBack) {
    for (FSize size : {FSize(256, 128), FSize(128, 384), FSize(64, 64)}) {
        auto before = Paint<FPixelClassFlt32Mono>(size.GetCols(), size.GetRows(), Noise(0, 8192));
        auto plain = Paint<FPixelClassFlt32Mono>(size.GetCols(), size.GetRows(), Noise(0, 8192));
        auto plane = Paint<FPixelClassFlt32Mono>(size.GetCols(), size.GetRows(), Noise(0, 8192));
        Settings settings(size.GetCols() * size.GetRows());
        Do_DWT_forward(&plane, &settings);
        PlainForward(plain, settings);
        for (size_t i = 0; i < plane.Count(); ++i) ASSERT_EQ(plane.begin()[i], plain.begin()[i]) << i;
        Do_DWT_backward(&plane, &settings);
        for (size_t i = 0; i < plane.Count(); ++i) ASSERT_NEAR(plane.begin()[i], before.begin()[i], 0.02) << i;
    }
}

TEST(WaveletTransform, StaysInsideOddPlanes) {
    auto before = Paint<FPixelClassFlt32Mono>(101, 75, Noise(0, 100));
    auto plane = Paint<FPixelClassFlt32Mono>(101, 75, Noise(0, 100));
    Settings settings(101 * 75);
    Do_DWT_forward(&plane, &settings);
    Do_DWT_backward(&plane, &settings);
    for (size_t i = 0; i < plane.Count(); ++i) ASSERT_NEAR(plane.begin()[i], before.begin()[i], 0.001) << i;
}

TEST(WaveletTransform, LeavesThePlaneAloneWithoutMemory) {
    auto plane = Paint<FPixelClassFlt32Mono>(128, 128, Flat{3});
    Settings settings(128 * 128);
    settings.info.m_ullFree = 128 * 128 * 4 - 1;
    EXPECT_THROW(Do_DWT_forward(&plane, &settings), FExceptionPixelProc2);
    EXPECT_THROW(Do_DWT_backward(&plane, &settings), FExceptionPixelProc2);
    for (float value : plane) ASSERT_EQ(value, 3);
    EXPECT_EQ(settings.info.m_ullFree, 128 * 128 * 4 - 1);
}
