/*
 * Learns from the picture how its colour ratios depend on each other and uses this to estimate a
 * channel near or above its clip level from the other two. The picture is first cut into blocks:
 * bright ones that don't clip become the reference, and their colours spread to suitable
 * neighbours. Straight lines are then fitted through the ratios of the reference blocks. Last,
 * each pixel bright enough is extended by these lines, or by the colour of its block where the two
 * disagree. Blocks have to be complete before the lines are fitted, and both before a pixel
 * changes.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/DynamicRangeExtension.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Filters/Median.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

// Measure takes its mean with a factor of 1 / 256, which is 1 / (16 * 16), so both have to change
// together.
constexpr int kSide = 16;  // of a block of pixels

// Unknown has to stay 0, since the code tests `kind` as a truth value. Propagated blocks carry a
// neighbour's mean instead of their own.
struct Block {
    enum Kind : uint8_t { Unknown, Reference, Propagated };
    Kind kind = Unknown;
    FColorFloat32 mean;

    float RedByGreen() const { return mean.r / mean.g; }
    float GreenByBlue() const { return mean.g / mean.b; }
    float RedByBlue() const { return mean.r / mean.b; }
};

class Blocks {
public:
    Blocks(int cols, int rows)
        : m_iCols(cols), m_iRows(rows), m_aBlocks(static_cast<size_t>(cols) * static_cast<size_t>(rows)) {}
    int GetCols() const { return m_iCols; }
    int GetRows() const { return m_iRows; }
    Block& At(int x, int y) { return m_aBlocks[static_cast<size_t>(y) * static_cast<size_t>(m_iCols) + x]; }
    auto begin() const { return m_aBlocks.begin(); }
    auto end() const { return m_aBlocks.end(); }

private:
    int m_iCols, m_iRows;
    std::vector<Block> m_aBlocks;
};

// Bright areas that don't clip are the reference.
Block Measure(const FPixmapTemplate<FPixelClassFlt32RGB>& image, int blockX, int blockY, const FColorFloat32& clip) {
    Block block;
    FColorFloat32 sum, most;
    for (int y = 0; y < kSide; ++y) {
        const FPixelClassFlt32RGB* pixel = image.PixelAt(blockX * kSide, blockY * kSide + y);
        for (int x = 0; x < kSide; ++x, ++pixel) {
            sum.r += pixel->r * (1.0f / 256), sum.g += pixel->g * (1.0f / 256), sum.b += pixel->b * (1.0f / 256);
            most = {std::max(most.r, pixel->r), std::max(most.g, pixel->g), std::max(most.b, pixel->b)};
        }
    }
    block.mean = sum;
    // Uses the greatest value of each channel, not the mean, so a single clipped pixel keeps a
    // block from being a reference.
    const FColorFloat32 level = most / clip;
    const float brightest = std::max({level.r, level.g, level.b});
    if (brightest > 0.5f && brightest < 1) block.kind = Block::Reference;
    return block;
}

// The difference counts relative to the sum: 1 and 1.03 are alike (0.0148), 1 and 1.04 are not
// (0.0196).
bool Alike(float a, float b) { return std::fabs(a - b) / (a + b) < 0.015f; }

// An unknown block between two known ones of one colour, which it shares in part, takes the colour of the brighter one.
void Propagate(Block& block, const Block& beside, const Block& over) {
    if (block.kind || !beside.kind || !over.kind) return;
    const float rg = block.RedByGreen(), gb = block.GreenByBlue();
    if (!Alike(beside.RedByGreen(), over.RedByGreen()) || !Alike(beside.GreenByBlue(), over.GreenByBlue())) return;
    // One ratio is enough for the block itself. If only red clips, green by blue still holds; if
    // only blue clips, red by green does.
    if (!(Alike(beside.RedByGreen(), rg) && Alike(over.RedByGreen(), rg)) &&
        !(Alike(beside.GreenByBlue(), gb) && Alike(over.GreenByBlue(), gb))) {
        return;
    }
    auto brightness = [](const FColorFloat32& c) { return (c.r + c.g + c.b) / 3; };
    block.mean = brightness(beside.mean) >= brightness(over.mean) ? beside.mean : over.mean;
    block.kind = Block::Propagated;
}

Blocks FindColors(const FPixmapTemplate<FPixelClassFlt32RGB>& image, const FColorFloat32& clip, const FRect& area) {
    Blocks blocks(image.GetCols() / kSide, image.GetRows() / kSide);
    // Rounds the near edges up and the far ones down, so that blocks lie wholly inside the area:
    // 10 to 50 gives blocks 1 and 2, pixels 16 to 47.
    const int left = (std::max(area.GetLeft(), 0) + kSide - 1) / kSide;
    const int top = (std::max(area.GetTop(), 0) + kSide - 1) / kSide;
    const int right = std::min(area.GetRight() / kSide, blocks.GetCols());
    const int bottom = std::min(area.GetBottom() / kSide, blocks.GetRows());
    if (top < bottom) {
        ForRowBands(static_cast<uint32_t>(bottom - top), NumSysCores(), [&](int first, int last) {
            for (int y = top + first; y <= top + last; ++y)
                for (int x = left; x < right; ++x) blocks.At(x, y) = Measure(image, x, y, clip);
        });
    }
    // Runs on one thread, because a block that has just got its colour passes it on to the next:
    // this pass carries colours right and down, the one below left and up.
    for (int y = 1; y < blocks.GetRows(); ++y)
        for (int x = 1; x < blocks.GetCols(); ++x) Propagate(blocks.At(x, y), blocks.At(x - 1, y), blocks.At(x, y - 1));
    for (int y = blocks.GetRows() - 2; y > 0; --y)
        for (int x = blocks.GetCols() - 2; x > 0; --x)
            Propagate(blocks.At(x, y), blocks.At(x + 1, y), blocks.At(x, y + 1));
    return blocks;
}

// One colour ratio as a straight line of another.
struct Relation {
    float slope, offset;
    // The lower bound of 1 keeps black from dividing by zero.
    float operator()(float numerator, float denominator) const {
        return slope * numerator / std::max(denominator, 1.0f) + offset;
    }
};

// These values serve pictures with too few reference blocks. They keep grey nearly grey: a ratio
// of 1 becomes 1.0186, 0.9932 and 0.9857.
struct Relations {
    Relation blue = {0.7424f, 0.2762f};   // green by blue, from red by green
    Relation red = {2.4285f, -1.4353f};   // red by blue, from green by blue
    Relation green = {0.4909f, 0.4948f};  // red by green, from red by blue
};

Relations Learn(const Blocks& blocks) {
    // Positions in a sample; the order in which samples are filled below has to match.
    enum { GB, RG, RB };
    std::vector<std::array<float, 3>> samples;
    for (const Block& block : blocks) {
        // Propagated blocks repeat the colour of another block and would make it count again.
        if (block.kind != Block::Reference) continue;
        const FColorFloat32& c = block.mean;
        samples.push_back({c.g / std::max(c.b, 1.0f), c.r / std::max(c.g, 1.0f), c.r / std::max(c.b, 1.0f)});
    }
    if (samples.size() <= 100) return {};
    samples.push_back({1, 1, 1});  // grey stays grey

    const float count = static_cast<float>(samples.size());
    std::array<float, 3> mean = {}, deviation = {};
    for (int i = 0; i < 3; ++i) {
        for (const auto& sample : samples) mean[i] += sample[i];
        mean[i] /= count;
    }
    auto covariance = [&](int a, int b) {
        float sum = 0;
        for (const auto& sample : samples) sum += (mean[a] - sample[a]) * (mean[b] - sample[b]);
        return sum / count;
    };
    for (int i = 0; i < 3; ++i) deviation[i] = std::sqrt(covariance(i, i));
    // With enough spread this is the least-squares line through the means: covariance 0.02 and a
    // known deviation of 0.2 give slope 0.5. If the known ratio doesn't vary, the slope is 0 and
    // the line answers the mean of the wanted one.
    auto fit = [&](int wanted, int known) {
        const float least = 0.001f, from = std::max(deviation[known], least), to = std::max(deviation[wanted], least);
        const float slope = covariance(wanted, known) / from / to * deviation[wanted] / from;
        return Relation{slope, mean[wanted] - mean[known] * slope};
    };
    Relations relations = {fit(GB, RG), fit(RB, GB), fit(RG, RB)};
    // Allows from half to four times the built-in slope of 0.7424. Written as a negation, it also
    // replaces a slope that is not a number.
    if (!(relations.blue.slope <= 2.9696f && relations.blue.slope >= 0.3712f)) relations.blue = Relations().blue;
    return relations;
}

bool IsEstimate(float value) { return value > 0 && std::isfinite(value); }

// Answers which channels were estimated.
uint8_t Extend(FPixelClassFlt32RGB& pixel, const FColorFloat32& clip, const Relations& relations, const Block& block) {
    // Estimates start from these copies, since `pixel` changes on the way and two channels at the
    // same level can both be replaced.
    const float r = pixel.r, g = pixel.g, b = pixel.b;
    const FColorFloat32 level = FColorFloat32(r, g, b) / clip;
    const float most = std::max({level.r, level.g, level.b});
    // Blocks know on which side of grey their colour lies.
    auto contradicts = [&](float ratio) { return block.kind && (block.GreenByBlue() - 1) * (ratio - 1) < 0; };
    uint8_t estimated = 0;
    auto replace = [&](float FPixelClassFlt32RGB::*channel, float own, float height, float estimate, uint8_t mark) {
        if (!IsEstimate(estimate)) return;
        // Fades the estimate in: none of it at 0.95 of the clip level, half at 0.975, all from 1
        // on.
        const float t = std::clamp((height - 0.95f) / (1 - 0.95f), 0.0f, 1.0f);
        pixel.*channel = (1 - t) * own + t * estimate;
        // Keeps the sum of the channels, so that only the colour changes: if red goes from 1000 to
        // 1500 beside 500 and 500, all are scaled by 2005 / 2505, to about 1201, 400 and 400.
        const float scale = (r + g + b + 5) / (pixel.r + pixel.g + pixel.b + 5);
        pixel.r *= scale, pixel.g *= scale, pixel.b *= scale;
        estimated |= mark;
    };
    if (level.r > 0.95f && level.g < 1 && level.b < 1 && level.r == most) {
        float estimate = relations.red(g, b) * b;
        // If the block has green by blue 1.2 and the estimate a ratio of 0.9, they lie on
        // different sides of 1, and the block's own ratio is taken.
        if (contradicts(estimate / b)) estimate = block.RedByBlue() * b;
        replace(&FPixelClassFlt32RGB::r, r, level.r, estimate, 1);
    }
    if (level.r < 1 && level.g > 0.95f && level.b < 1 && level.g == most) {
        // Green is the denominator of its ratio, so red is divided by it: red and blue of 8000
        // give 8000 / 0.9857, about 8116, with the built-in line.
        float estimate = r / std::max(relations.green(r, b), 0.001f);
        if (contradicts(r / estimate)) estimate = r / block.RedByGreen();
        replace(&FPixelClassFlt32RGB::g, g, level.g, estimate, 2);
    }
    if (level.r < 1 && level.g < 1 && level.b > 0.95f && level.b == most) {
        float estimate = g / std::max(relations.blue(r, g), 0.001f);
        if (contradicts(g / estimate)) estimate = g / block.GreenByBlue();
        replace(&FPixelClassFlt32RGB::b, b, level.b, estimate, 4);
    }
    // None of the cases above applies with two channels clipped, so the map stays 0 here. Pixels
    // with all three clipped are left as they are.
    if ((level.r >= 1) + (level.g >= 1) + (level.b >= 1) == 2) pixel = Median3(clip.r, clip.g, clip.b);
    return estimated;
}

}  // namespace

void DynamicRangeExtensionWithSelfDeterminedLUT(FPixmapTemplate<FPixelClassFlt32RGB>& image, const FColorFloat32& clip,
                                                const FRect& area, FPixmapTemplate<FPixelClass8Mono>* map) {
    Blocks blocks = FindColors(image, clip, area);
    const Relations relations = Learn(blocks);
    const Block none;                        // for pixels beyond the last whole block
    const FColorFloat32 low = clip * 0.949;  // nothing happens to what lies below
    // Goes over the whole picture: `area` limits only where colours are learnt. Pixels depend on
    // no neighbour, so rows can run in any order.
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            FPixelClassFlt32RGB* pixels = image.GetRowPtr(y);
            FPixelClass8Mono* marks = map ? map->GetRowPtr(y) : nullptr;
            // Has to come first, as the loop skips dark pixels without writing a mark.
            if (marks) std::fill(marks, marks + image.GetCols(), FPixelClass8Mono{0});
            for (int x = 0; x < image.GetCols(); ++x) {
                FPixelClassFlt32RGB& pixel = pixels[x];
                if (pixel.r < low.r && pixel.g < low.g && pixel.b < low.b) continue;
                const bool known = x / kSide < blocks.GetCols() && y / kSide < blocks.GetRows();
                const uint8_t estimated =
                    Extend(pixel, clip, relations, known ? blocks.At(x / kSide, y / kSide) : none);
                if (marks) marks[x] = estimated;
            }
        }
    });
}
