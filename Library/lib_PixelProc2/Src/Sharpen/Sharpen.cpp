/*
 * Sharpens a part of a picture with a ready-made layer of luma detail and then, if a colour amount
 * is set, by the local contrast of each channel. LumaSharpening turns the settings into factors by
 * level and some bounds, and LumaStep puts the factors into a lookup table. SharpenZt7 runs
 * LumaStep on eight pixels at a time; for the colour step it keeps the results of three rows in a
 * RowWindow, which hands ColorStep the samples and their 3 x 3 sums. Each band of rows has its own
 * window, while both steps are shared and only read.
 */
#include "Library/lib_PixelProc2/Src/Sharpen/Sharpen.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <vector>

#include "Library/lib_PixelProc2/Src/Filters/PixAdaptLUT.h"
#include "Library/lib_PixelProc2/Src/Sharpen/ColorDetail.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

// Has to be 15: the factors are an array of that size, and the tables below fill nine points after
// the first six.
constexpr int kPoints = std::size(kLevelSteps);

// A magnitude of 999 or more stands for a value that wasn't given.
bool IsSet(double sharpness) { return std::abs(sharpness) < 999; }
// The root of the mean scale: twice the size in both directions gives about 1.41.
float ScaleFactor(double scaleX, double scaleY) { return static_cast<float>(std::sqrt((scaleX + scaleY) / 2)); }

}  // namespace

float ComputeSharpenAmount(double sharpness, double defaultSharpness, double scaleX, double scaleY,
                           EImageSize imageSize, bool inFull) {
    const float scale = IsSet(scaleX + scaleY) ? ScaleFactor(scaleX, scaleY) : 1;
    double amount = IsSet(defaultSharpness) ? defaultSharpness : 1;
    // With a default of 4, a sharpness of 1 gives 4 + 1 * 0.5 * 4 = 6, or 5 if it counts in full.
    // Negative ones are always relative to the default: -1 gives 2, and -2 leaves nothing.
    if (IsSet(sharpness))
        amount = defaultSharpness + (sharpness >= 0 && inFull ? sharpness : sharpness * 0.5 * defaultSharpness);
    float scaled = static_cast<float>(amount) * scale;
    if (imageSize == IMAGE_SIZE_LOW) scaled *= 0.70710677f;
    if (imageSize == IMAGE_SIZE_MED) scaled *= 0.8408964f;
    return scaled;
}

float ColorSharpenAmount(const SharpData& settings, double defaultSharpness) {
    const double sharpness = settings.m_dSharpness, scaleX = settings.m_dScaleX, scaleY = settings.m_dScaleY;
    // Without strong noise reduction the default only boosts the user's sharpness, so 0 means no
    // colour sharpening. A sharpness of 1, a default of 1 and a gain of 4 give 1.5 / 2 = 0.75
    // before scaling.
    const float amount =
        settings.m_uiISOReduction >= 2
            ? ComputeSharpenAmount(sharpness, defaultSharpness, scaleX, scaleY, settings.m_eImageSize)
            : static_cast<float>(sharpness + 0.5 * sharpness * defaultSharpness) / std::sqrt(settings.m_fISOGain);
    return ScaleFactor(scaleX, scaleY) * amount;
}

// Besides the factors this writes the noise limit and the detail cap into `settings`, where the
// constructor of LumaSharpening picks them up.
void Initialize_ptsSharpenAmountFactor(double (&points)[15], SharpData& settings) {
    constexpr int kFirst = 6;  // below, all factors are 1
    static constexpr double kColor[7][kPoints - kFirst] = {
        {1, 1, 1, 1, 1, 1, 1, 1, 1},
        {1, 1.04, 1.05, 1.11, 1.11, 1.11, 1.11, 1.11, 1.04},
        {1, 1.06, 1.11, 1.25, 1.25, 1.25, 1.25, 1.25, 1.1},
        {1, 1.08, 1.16, 1.4, 1.4, 1.4, 1.4, 1.4, 1.16},
        {1, 1.1, 1.21, 1.56, 1.56, 1.56, 1.56, 1.56, 1.23},
        {1, 1.11, 1.27, 1.73, 1.73, 1.73, 1.73, 1.73, 1.31},
        {1, 1.13, 1.32, 1.91, 1.91, 1.91, 1.91, 1.91, 1.39},
    };
    static constexpr double kMonochrome[4][kPoints - kFirst] = {
        {1, 1.1, 1.2, 1.3, 1.3, 1.3, 1.3, 1.3, 1.1},  // up to level 3
        {1, 1.1, 1.2, 1.5, 1.5, 1.5, 1.5, 1.5, 1.2},
        {1.1, 1.2, 1.3, 1.6, 1.7, 1.7, 1.7, 1.7, 1.4},
        {1.1, 1.2, 1.3, 1.7, 2, 2, 2, 2, 1.7},
    };
    // Higher levels use the last row. Monochrome has no rows of its own below level 3, so 0 to 3
    // share the first.
    const uint32_t level = std::min(settings.m_uiLevel, 6u);
    std::fill_n(points, kFirst, 1);
    std::copy_n(settings.m_bBnW ? kMonochrome[std::max(level, 3u) - 3] : kColor[level], kPoints - kFirst,
                points + kFirst);

    double strength = settings.m_bComposed ? 0.5 : 2;  // of the user's sharpness
    settings.m_fNoiseLimit = 2000;
    settings.m_fDetailCap = 0.2f;
    if (!settings.m_bBnW) {
        // Grows with the square of the stops: a gain of 8 is 3 stops and gives 9 / 36 = 0.25,
        // hence a noise limit of 4000. At gain 1 it is 0.
        const float stops = std::log2(settings.m_fISOGain), noise = stops * stops / 36;
        strength = (noise + 1) * (settings.m_bComposed ? 0.5f : 1);
        settings.m_fNoiseLimit += 8000 * noise;
        settings.m_fDetailCap = 0.35f;
    }

    const double user = settings.m_dSharpness;
    const bool set = IsSet(user);
    const double scale = ScaleFactor(settings.m_dScaleX, settings.m_dScaleY);
    for (int i = 0; i < kPoints; ++i) {
        const double byDefault = set ? points[i] * (i < kPoints - 1 ? 1.15 : 0.5) : 0;
        // With a point of 1 and a strength and scale of 1, a sharpness of 1 gives 1.15 + 1 = 2.15.
        // Negative sharpness fades the default instead: -1 halves it, -2 makes it 0.
        points[i] = user >= 0 ? (byDefault + user * strength) * scale : byDefault * (0.5 * user + 1);
        if (settings.m_usPictureStyle == "Portrait") points[i] = Limit(points[i] * 0.5, 0.0, 5.0);
        // Comes last, as it replaces whatever was worked out above. The user's sharpness and the
        // scale then act through m_fStrength.
        if (settings.m_uiISOReduction >= 2) points[i] = i < kPoints - 1 ? 1.15 : 0.5;
    }
}

LumaSharpening::LumaSharpening(SharpData settings) {
    // Must come first: the limit and the cap read below are set in there. `settings` is a copy, so
    // the caller's stay as they are.
    Initialize_ptsSharpenAmountFactor(m_adFactors, settings);
    const bool reduced = settings.m_uiISOReduction >= 2;
    m_fLevelScale = reduced ? 0.33f : 0.33f / settings.m_fISOGain;
    m_fLimit = reduced ? 6000 : settings.m_fNoiseLimit / settings.m_fISOGain;
    m_fCap = reduced ? 0.35f : settings.m_fDetailCap;
    // Tripled luma leaves the cap's share of a pixel the same, but makes the detail count a third,
    // since the change is divided by luma.
    m_fLumaScale = reduced ? 3 : 1;
    if (settings.m_eImageSize == IMAGE_SIZE_LOW) m_fStrength = 0.70710677f;
    if (reduced)
        m_fStrength *=
            static_cast<float>(1 + 0.5 * settings.m_dSharpness) * ScaleFactor(settings.m_dScaleX, settings.m_dScaleY);
    // Luma is never negative, so -1 lets every pixel through. Otherwise pixels up to 48 stay
    // unsharpened, which is 16 of plain luma when it is tripled.
    m_fDarkest = settings.m_bComposed || settings.m_bBnW ? -1 : 48;
}

namespace {

using Image = FPixmapTemplate<FPixelClass48RGB>;

Float8 CutOff8(Float8 v) { return _mm256_round_ps(v, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC); }

// Eight samples; of fewer the others are 0.
Float8 LoadDetail(const FPixelClass16SMono* from, int count) {
    // Near the end of a row the samples go through a buffer, so that nothing behind them is read.
    int16_t few[8] = {};
    if (count < 8) std::copy_n(from, count, few);
    return LoadFloat8(count < 8 ? few : &from->v);
}

// The first step, for eight pixels and their detail. Cut off, the results are whole numbers.
class LumaStep : LumaSharpening {
public:
    // The base is built before the table, which needs its factors.
    explicit LumaStep(const SharpData& settings)
        : LumaSharpening(settings), m_Factors(m_adFactors, kLevelSteps, kPoints, kLevelSteps[kPoints - 1]) {
        if (!m_Factors.IsAvailable()) throw std::bad_alloc();
    }

    Color8 operator()(const Color8& c, Float8 detail) const {
        const Float8 luma = (0.299f * c.r + 0.587f * c.g + 0.114f * c.b) * m_fLumaScale;
        const Float8 factor = m_Factors.At((c.r + c.g + c.b) * m_fLevelScale) * m_fStrength;
        // For a grey of 1000 with a luma scale of 1, a detail of 400 and a factor of 1.15 add 100
        // * 1.15 = 115, unless the cap or the limit is lower. The ratio is then 1.115.
        const Float8 added = Min8(m_fCap * luma, Min8(AllFloat8(m_fLimit), Abs8(detail * 0.25f) * factor));
        const Float8 change = Only8(luma > m_fDarkest, added) / Max8(luma, AllFloat8(1));
        const Float8 ratio = 1 + (detail < 0 ? -change : change);
        return ForChannels(
            [ratio](Float8 v) {
                // A channel that would clip stays as it was, or the colour would change.
                const Float8 raised = v * ratio;
                return (raised > 65534 ? Min8(v, AllFloat8(65534)) : raised) + 0.5f;
            },
            c);
    }

private:
    PixAdaptLUT m_Factors;
};

// The second step, for eight samples of a channel.
struct ColorStep {
    float amount, gain;

    Float8 operator()(Float8 value, Float8 sumOfNine) const {
        const Float8 sharp = value + ColorDetail(value, sumOfNine, gain) * amount;
        // The half makes cutting off round to the nearest whole number.
        return Min8(Max8(sharp, Float8{}), AllFloat8(65534)) + 0.5f;
    }
};

// Rows between both steps, a plane for each channel: three neighbouring ones and their sum.
class RowWindow {
public:
    // For the columns `left` to `right` - 1.
    RowWindow(int left, int right)
        : m_iLeft(left), m_iLine(right - left + 2 * kSpace), m_Samples(static_cast<size_t>(12 * m_iLine)) {}

    void Set(int x, int y, const Color8& c) {
        StoreFloat8(At(x, y, 0), c.r);
        StoreFloat8(At(x, y, 1), c.g);
        StoreFloat8(At(x, y, 2), c.b);
    }
    Color8 Get(int x, int y) { return {LoadFloat8(At(x, y, 0)), LoadFloat8(At(x, y, 1)), LoadFloat8(At(x, y, 2))}; }
    void SumUp() {
        // The first three lines hold the sums of the three channels, the nine behind them the
        // rows. Adding needs no order, so it doesn't matter which slot holds which row. SumsAt is
        // only right once this has run after the last Set.
        const int plane = 3 * m_iLine;
        for (float *sum = m_Samples.data(), *end = sum + plane; sum < end; ++sum)
            *sum = sum[plane] + sum[2 * plane] + sum[3 * plane];
    }
    // The sums of 3 x 3 samples around the middle row.
    Color8 SumsAt(int x) {
        auto sum = [&](int channel) {
            const float* at = Row(0, channel) + x;
            return LoadFloat8(at - 1) + LoadFloat8(at) + LoadFloat8(at + 1);
        };
        return {sum(0), sum(1), sum(2)};
    }

private:
    static constexpr int kSpace = 8;  // for the ends of rows
    // Taking m_iLeft off lets callers use the picture's columns. Line group 0 is the sums, 1 to 3
    // are the rows.
    float* Row(int i, int channel) { return m_Samples.data() + (3 * i + channel) * m_iLine + kSpace - m_iLeft; }
    // Row y takes the place of row y - 3.
    float* At(int x, int y, int channel) { return Row(1 + y % 3, channel) + x; }

    int m_iLeft, m_iLine;
    std::vector<float> m_Samples;
};

}  // namespace

// With the colour step, bands also read rows of `image` that belong to their neighbours, so
// `target` must not share its memory then.
void SharpenZt7(const FPixmapTemplate<FPixelClass48RGB>& image, const FPixmapTemplate<FPixelClass16SMono>& sharpL,
                SharpData settings, const FRect& part, const FPixmapTemplate<FPixelClass48RGB>& target) {
    const LumaStep luma(settings);
    const ColorStep color{settings.m_fColorAmount, settings.m_fISOGain};
    const bool both = settings.m_fColorAmount > 0;
    const int cols = image.GetCols(), rows = image.GetRows();
    // `part` may reach beyond the picture. Only the columns inside are worked out; the rest is
    // filled at the end of each row.
    const int left = std::clamp(part.GetLeft(), 0, cols - 1), right = std::clamp(part.GetRight(), left + 1, cols);
    const int before = std::max(left - 1, 0), behind = std::min(right + 1, cols);  // what windows reach
    auto withLuma = [&](int x, int y, int end) {
        return luma(LoadColor8(image.PixelAt(x, y), end - x), LoadDetail(sharpL.PixelAt(x, y), end - x));
    };

    ForRowBands(static_cast<uint32_t>(part.GetRows()), NumSysCores(), [&](int first, int last) {
        RowWindow window(before, both ? behind : before);
        int next = 0;  // the first row that the window lacks
        for (int i = first; i <= last; ++i) {
            const int y = std::clamp(part.GetTop() + i, 0, rows - 1);
            FPixelClass48RGB* to = target.GetRowPtr(i) - part.GetLeft();
            // The top and bottom rows have no full window and get the luma step alone.
            if (!both || y == 0 || y == rows - 1) {
                for (int x = left; x < right; x += 8) StoreColor8(to + x, withLuma(x, y, right), right - x);
            } else {
                // The first inner row of a band loads three rows, say 4 to 6 for y = 5. After that
                // each step down adds one: 7 for y = 6.
                for (next = std::max(next, y - 1); next <= y + 1; ++next)
                    for (int x = before; x < behind; x += 8)
                        window.Set(x, next, ForChannels(CutOff8, withLuma(x, next, behind)));
                window.SumUp();
                for (int x = left; x < right; x += 8)
                    StoreColor8(to + x, ForChannels(color, window.Get(x, y), window.SumsAt(x)), right - x);
                // The outermost columns have no full window.
                if (left == 0) StoreColor8(to, window.Get(0, y), 1);
                // Has to follow the loop above, which also wrote these columns, with sums that
                // reach outside the picture.
                if (right == cols) StoreColor8(to + cols - 1, window.Get(cols - 1, y), 1);
            }
            // Repeats the outermost column: if `part` starts at -3, columns -3 to -1 get the
            // colour of column 0.
            std::fill(to + part.GetLeft(), to + left, to[left]);
            std::fill(to + right, to + part.GetRight(), to[right - 1]);
        }
    });
}
