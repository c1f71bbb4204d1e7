#pragma once

#include <cmath>
#include <cstddef>
#include <memory>
#include <type_traits>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Small pictures for tests, the same in every run:
//
//     Picture<FPixelClass48RGB> image = Paint<FPixelClass48RGB>(37, 21, Noise(0, 65535));
//     std::vector<uint16_t> plane(37 * 21);
//     Paint(plane.data(), 37, 21, Ramp(100, 3, 40));

// What a picture shows: called for x, y and channel, row by row.

struct Flat {
    double value;
    double operator()(int, int, int) const { return value; }
};

// A slope: its steps to the right, downwards and from channel to channel.
struct Ramp {
    explicit Ramp(double from, double column = 1, double row = 0, double channel = 0)
        : start(from), perColumn(column), perRow(row), perChannel(channel) {}
    double operator()(int x, int y, int channel) const {
        return start + perColumn * x + perRow * y + perChannel * channel;
    }
    double start, perColumn, perRow, perChannel;
};

// Values from `low` to `high`, both included.
class Noise {
public:
    Noise(double low, double high, uint64_t seed = 1) : m_fLow(low), m_fRange(high - low), m_uiState(seed) {}
    double operator()(int = 0, int = 0, int = 0) {
        uint64_t z = m_uiState += 0x9E3779B97F4A7C15;
        z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
        z = (z ^ z >> 27) * 0x94D049BB133111EB;
        return m_fLow + m_fRange * static_cast<double>((z ^ z >> 31) >> 11) / static_cast<double>((1ull << 53) - 1);
    }

private:
    double m_fLow, m_fRange;
    uint64_t m_uiState;
};

// The number type of a pixel's samples; plain numbers are pixels of one sample.
template <class Pixel>
constexpr auto SampleOf() {
    if constexpr (std::is_arithmetic_v<Pixel>)
        return Pixel{};
    else if constexpr (requires { typename Pixel::Sample; })
        return typename Pixel::Sample{};
    else if constexpr (std::is_same_v<Pixel, FPixelClass32RGBBBB>)
        return float{};
    else
        return uint8_t{};
}

template <class Pixel, class Show>
void Paint(Pixel* pixels, int cols, int rows, Show show) {
    using Sample = decltype(SampleOf<Pixel>());
    constexpr size_t kPixel = sizeof(Pixel), kSample = sizeof(Sample);
    Sample* sample = reinterpret_cast<Sample*>(pixels);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x)
            for (int c = 0; c < static_cast<int>(kPixel / kSample); ++c) {
                double value = show(x, y, c);
                if (std::is_integral_v<Sample>) value = std::floor(value + 0.5);
                *sample++ = static_cast<Sample>(value);
            }
}

// A pixel map with pixels of its own, all 0 at the start. Its rows have no padding.
template <class Pixel>
class Picture : public FPixmapTemplate<Pixel> {
public:
    Picture(int cols, int rows)
        : Picture(cols, rows, std::make_unique<Pixel[]>(static_cast<size_t>(cols) * static_cast<size_t>(rows))) {}
    size_t Count() const { return static_cast<size_t>(this->GetCols()) * static_cast<size_t>(this->GetRows()); }
    Pixel* begin() const { return m_pPixels.get(); }
    Pixel* end() const { return begin() + Count(); }

private:
    Picture(int cols, int rows, std::unique_ptr<Pixel[]> pixels)
        : FPixmapTemplate<Pixel>(pixels.get(), cols, rows), m_pPixels(std::move(pixels)) {}

    std::unique_ptr<Pixel[]> m_pPixels;
};

template <class Pixel, class Show>
Picture<Pixel> Paint(int cols, int rows, Show show) {
    Picture<Pixel> picture(cols, rows);
    Paint(picture.begin(), cols, rows, show);
    return picture;
}
