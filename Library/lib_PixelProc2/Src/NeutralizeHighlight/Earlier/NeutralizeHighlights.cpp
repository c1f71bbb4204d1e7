/*
 * Lifts bright pixels towards a neutral colour, by a weight that grows with their excess over the
 * start. The simple row routine needs nothing but the row. HighlightNeutralizer works on a sliding
 * window of five rows: it lifts the newest, marks surroundings of pixels that became wholly
 * neutral, desaturates once a row's marks are complete, then smooths the middle row and holds the
 * result back for two calls. Its marks and held rows move on by one with each call, so rows must
 * come in order, without gaps.
 */
#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/NeutralizeHighlights.h"

#include <algorithm>

namespace FPixelProc2 {

namespace {

constexpr int kBrightest = 32000;

// How far a pixel is neutralised that lies so much above the start: 16384 is wholly.
int64_t GetWeight(int excess, int range) {
    if (excess >= range) return 16384;
    // With t as excess / range this is (1 - (1 - t)²)² in 14-bit fractions. Excess 512 of 1024
    // gives a rest of 8192, a weight of 12288 and a result of 9216, about 0.56. The range must be
    // positive, which both callers check first.
    const int64_t rest = 16384 - (int64_t{excess} * ((1 << 28) / range) >> 14), weight = 16384 - (rest * rest >> 14);
    return weight * weight >> 14;
}

// Lifts a pixel towards the neutral colour. What a channel has too much of goes to those behind it, so none is lowered.
void Lift(FPixelClass48SRGB& pixel, const FColorInt& share, int64_t weight) {
    const int64_t sum = pixel.r + pixel.g + pixel.b;
    auto missing = [sum](int part, int value) { return (part * sum >> 12) - value; };
    auto surplus = [](int64_t amount) { return std::max<int64_t>(-amount, 0); };
    // With equal shares of 1365, pixel (300, 600, 300) has a target of 399 per channel. Red lacks
    // 99, green has 201 too much, which blue gets here and red below, so both rise by 300. At full
    // weight the pixel becomes (600, 600, 600).
    const int64_t r = missing(share.r, pixel.r), fromRed = surplus(r);
    const int64_t g = missing(share.g, pixel.g) + fromRed, fromGreen = surplus(g);
    const int64_t b = missing(share.b, pixel.b) + fromRed + fromGreen, fromBlue = surplus(b);
    auto lift = [weight](int16_t& channel, int64_t amount) {
        channel = static_cast<int16_t>(std::min<int64_t>(channel + (amount * weight >> 14), INT16_MAX));
    };
    lift(pixel.r, std::max<int64_t>(r, 0) + fromGreen + fromBlue);
    lift(pixel.g, std::max<int64_t>(g, 0) + fromBlue);
    lift(pixel.b, std::max<int64_t>(b, 0));
}

int GetGrey(const FPixelClass48SRGB& pixel) { return (pixel.r + pixel.g + pixel.b) * 1365 >> 12; }

FPixelClass48SRGB Limited(int r, int g, int b) {
    auto limit = [](int value) { return static_cast<int16_t>(std::min(value, kBrightest)); };
    return {{limit(r), limit(g), limit(b)}};
}

// Moves the last row, emptied, to the front.
template <class Rows>
void TakeNewRow(Rows& rows) {
    // Rotating swaps whole vectors, so their buffers are reused and no pixels are copied.
    std::rotate(rows.begin(), rows.end() - 1, rows.end());
    std::ranges::fill(rows.front(), typename Rows::value_type::value_type{});
}

}  // namespace

void NeutralizeHighlightsRowOld(std::span<FPixelClass48SRGB> row, const NeutralizationValues& values) {
    const FColorInt& start = values.start;
    const int range = values.end.g - start.g;
    // Also catches values that are all 0 and a start beyond the end, and keeps GetWeight from
    // dividing by 0.
    if (range < 100) return;
    for (FPixelClass48SRGB& p : row) {
        // The least excess counts, so one channel at or below its start keeps the pixel as it is.
        const int excess = std::min({p.r - start.r, p.g - start.g, p.b - start.b});
        if (excess > 0) Lift(p, values.share, GetWeight(excess, range));
    }
}

void NeutralizeHighlightsImage(FPixmapTemplate<FPixelClass48SRGB>& image, const FColorFloat& neutral,
                               const FColorInt& saturation) {
    const NeutralizationValues values = CalculateNeutralizationValues(neutral, saturation);
    for (int y = 0; y < image.GetRows(); ++y)
        NeutralizeHighlightsRowOld({image.GetRowPtr(y), static_cast<size_t>(image.GetCols())}, values);
}

HighlightNeutralizer::HighlightNeutralizer(int cols, const NeutralizationValues& values, bool grey)
    : m_iCols(cols), m_Values(values), m_bGrey(grey) {
    for (auto& row : m_aOutput) row.resize(static_cast<size_t>(cols));
    for (auto& row : m_aDesaturate) row.resize(static_cast<size_t>(cols));
    for (auto& row : m_aSmooth) row.resize(static_cast<size_t>(cols));
}

// 3 x 3 pixels lose colour, 5 x 5 without their corners are smoothed.
void HighlightNeutralizer::MarkAround(int x) {
    for (auto& row : m_aDesaturate) std::fill_n(&row[static_cast<size_t>(x - 1)], 3, uint8_t{1});
    for (size_t i = 0; i < m_aSmooth.size(); ++i) {
        // The rows take 3, 5, 5, 5 and 3 pixels, 21 in all, the same shape that GetSmooth
        // averages. Reaching two columns to each side needs x from 2 to two before the last.
        const int reach = i == 0 || i == 4 ? 1 : 2;
        std::fill_n(&m_aSmooth[i][static_cast<size_t>(x - reach)], 2 * reach + 1, uint8_t{1});
    }
}

// The colour of a row at x, smoothed where that is marked.
FPixelClass48SRGB HighlightNeutralizer::GetSmooth(const std::array<FPixelClass48SRGB*, 5>& rows, int x) const {
    const FPixelClass48SRGB& center = rows[2][x];
    // Marks run two rows ahead of the picture, so the last of them belongs to the middle row. By
    // now all rows that could mark it have been seen.
    if (!m_aSmooth[4][static_cast<size_t>(x)]) return center;
    int r = 0, g = 0, b = 0;
    for (size_t i = 0; i < rows.size(); ++i) {
        const int reach = i == 0 || i == 4 ? 1 : 2;
        for (const FPixelClass48SRGB& p : std::span(rows[i] + x - reach, static_cast<size_t>(2 * reach + 1)))
            r += p.r, g += p.g, b += p.b;
    }
    r = r * 195 >> 12, g = g * 195 >> 12, b = b * 195 >> 12;  // the mean of 21
    // Gives back three quarters of the brightness lost to the mean: channel sums of 3300 at the
    // centre and 3000 in the mean add 75 to each channel.
    const int brighter = (center.r + center.g + center.b - r - g - b) >> 2;
    return Limited(r + brighter, g + brighter, b + brighter);
}

void HighlightNeutralizer::NeutralizeHighlightsRow(const std::array<FPixelClass48SRGB*, 5>& rows) {
    if (m_iCols < 5) return;
    // These move on even when no new row comes, or the marks would no longer match the rows while
    // the picture runs out.
    TakeNewRow(m_aDesaturate);
    TakeNewRow(m_aSmooth);
    TakeNewRow(m_aOutput);
    const FColorInt& start = m_Values.start;
    const int range = m_Values.end.g - start.g;
    if (range < 20) return;

    const auto [newest, second, third, fourth, fifth] = rows;
    const int end = m_iCols - 2;
    for (int x = 2; newest && x < end; ++x) {
        const auto [low, high] = std::minmax({newest[x].r - start.r, newest[x].g - start.g, newest[x].b - start.b});
        // The mean of the least and greatest excess decides here, so -10 and 30 count as 10 though
        // one channel lies below its start. A sum of at least 2 makes the excess at least 1.
        if (low + high < 2) continue;
        const int excess = (low + high) >> 1;
        Lift(newest[x], m_Values.share, GetWeight(excess, range));
        if (excess >= range) MarkAround(x);
    }

    const bool inside = newest && second && third && fourth && fifth;
    for (int x = 2; inside && x < end; ++x) {
        const auto at = static_cast<size_t>(x);
        // This row's marks are complete, as the row below it has just been lifted and has set its
        // own.
        if (m_aDesaturate[2][at]) {
            FPixelClass48SRGB& p = second[x];
            const int grey = GetGrey(p);
            p = m_bGrey ? Limited(grey, grey, grey) : Limited((p.r + grey) / 2, (p.g + grey) / 2, (p.b + grey) / 2);
        }
        // The newest row may still get marks from the next one and comes round again as the
        // second. Grey can bear that, whereas halving twice would leave a quarter of the colour.
        if (m_bGrey && m_aDesaturate[1][at]) {
            FPixelClass48SRGB& p = newest[x];
            p.r = p.g = p.b = static_cast<int16_t>(GetGrey(p));
        }
    }
    for (int x = 2; x < end; ++x) {
        // The smoothed row waits in m_aOutput for two calls, since the next row's window still
        // reads its unsmoothed pixels. It is written when the same row arrives as the fifth. Near
        // the top and bottom, where a row is null, pixels are held back unsmoothed.
        if (third) m_aOutput[0][static_cast<size_t>(x)] = inside ? GetSmooth(rows, x) : third[x];
        if (fifth) fifth[x] = m_aOutput[2][static_cast<size_t>(x)];
    }
}

}  // namespace FPixelProc2
