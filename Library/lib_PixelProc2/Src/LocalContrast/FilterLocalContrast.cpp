/*
 * Strengthens local contrast: a pixel's luma is compared with its weighted mean over a square
 * window, and the pixel is scaled by the ratio of the wanted luma to the present one. The window
 * is filtered along the rows first and down the columns second. At full size FillPlane does the
 * rows, and Zt7LCEThrd does the columns and changes the picture. At half size the luma is made
 * smaller, ColHPF turns it into gains, and these are enlarged again for ApplyHPF. Settings without
 * a kernel get theirs from SetupLCEParameters, and then only the first channel, as lightness, is
 * changed.
 */
#include "Library/lib_PixelProc2/Src/LocalContrast/FilterLocalContrast.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numeric>

#include "Library/lib_PixelProc2/Src/Filters/GaussianKernels.h"
#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

// Fills in the kernel and the limits and answers whether to work at half size. Filter type 1 at
// level 3, neither noisy, low-size nor "Portrait" and with halving allowed, starts from radius 50
// and amount 0.1 and ends with radius 25, 51 taps and amount 0.16.
bool SetupLCEParameters(LCEData& settings, bool canHalve) {
    const int level = std::clamp(settings.m_iLevel, 0, 6);
    const bool noisy = settings.m_fScaleRatio >= 8;
    struct Seed {
        float radius, coring, amount;
        bool halfSize;
    };
    const Seed seeds[] = {
        {100, 0, 0.1f, canHalve},
        {50, noisy ? 0.01f : 0, canHalve && level > 4 ? 0.07f : 0.1f, canHalve && level <= 4},
        {24, noisy ? 0.02f : 0, 0.1f, canHalve},
        {12, noisy ? 1 : 0.3f, 0.1f, false},
        {1, noisy ? 2 : 0.8f, noisy ? 0.1f : 0.8f, false},
        {100, 0, 0.1f, false},
    };
    // The filter type is the index; 5 and above share the last seed, which is the first one
    // without halving.
    Seed seed = seeds[std::min<int>(settings.m_usFilterType, 5)];
    if (settings.m_eImageSize == IMAGE_SIZE_LOW) seed.radius *= 0.5f, seed.amount *= 0.5f;
    if (settings.m_usPictureStyle == "Portrait") seed.amount *= 0.5f;
    static constexpr float kDetail[] = {1, 1, 1, 1, 2, 3, 4}, kStrength[] = {0.7f, 0.8f, 0.9f, 1, 1.2f, 1.414f, 1.6f};
    // Tests the radius before it is halved for half size. Only the seed of radius 1 can get the
    // 1.414, from level 4 on.
    const float narrow = noisy || seed.radius > 5 || level <= 3 ? 1 : 1.414f;
    if (seed.halfSize) seed.radius *= 0.5f, seed.amount *= 1.6f;

    // Rounded up, so 12.5 becomes 13 and 0.5 becomes 1. The number of taps is therefore odd, and
    // Filter gets the radius back as half of it.
    const float radius = std::ceil(seed.radius);
    const auto kernel = FPixelProc2::CreateGaussianKernel(radius, 0.5f * radius);
    settings.m_Kernel.assign(kernel.get(), kernel.get() + 2 * static_cast<int>(radius) + 1);
    settings.m_fAmount = narrow * kStrength[level] * seed.amount;
    // Weak levels ignore more: the factor is 4 / 0.7 = 5.7 at level 0 and 4 / 1.6 = 2.5 at level
    // 6.
    settings.m_fCoring = seed.coring * (4 / kStrength[level]) * settings.m_fScaleRatio;
    settings.m_fRatioLimit = radius > 5 ? 0.2f : 0.8f;
    settings.m_fDetailLimit = kDetail[level] * kStrength[level];
    settings.m_fMixFactor = 0.7f;
    return seed.halfSize;
}

// A sharpness of 0 gives the amount itself, 1 gives 1.5 times as much and -2 gives none. From 999
// on, either way, it counts as not set and `unset` takes the place of the amount: 0 in Zt7LCEThrd,
// which then changes nothing, and 1 in ColHPF.
float DetailStrength(const LCEData& settings, float unset) {
    const double sharpness = settings.m_dSharpness;
    const float strength =
        std::abs(sharpness) >= 999 ? unset : static_cast<float>(1 + sharpness / 2) * settings.m_fAmount;
    const auto scale = static_cast<float>(std::sqrt((settings.m_dScaleX + settings.m_dScaleY) / 2));
    return strength * (settings.m_eImageSize == IMAGE_SIZE_LOW ? 0.70710677f : 1) * scale;
}

namespace FPixelProc2 {
namespace {

using Image = FPixmapTemplate<FPixelClass48RGB>;
using Plane = FPixmapTemplate<FPixelClass16Mono>;

constexpr int kLanes = 8;  // read behind the last sample of a plane

// The weights add up to 1, so a grey pixel keeps its value.
Float8 Luma(const Color8& c) { return 0.299f * c.r + 0.587f * c.g + 0.114f * c.b; }

// Holds a reference to the settings, which must outlive it, and its own copy of the kernel, scaled
// to a sum of 1 so that flat areas keep their level. `settings` has to be declared first, because
// the radius and the taps are initialized from it.
struct Filter {
    const LCEData& settings;
    bool onLightness;
    int radius = static_cast<int>(settings.m_Kernel.size() / 2);
    std::vector<float> taps = settings.m_Kernel;

    Filter(const LCEData& theSettings, bool lightness) : settings(theSettings), onLightness(lightness) {
        const float sum = std::accumulate(taps.begin(), taps.end(), 0.f);
        for (float& tap : taps) tap /= sum;
    }

    // The weighted sums of samples `step` apart, the first ones at `samples`, for eight neighbouring columns.
    template <class Sample>
    Float8 Sum(const Sample* samples, ptrdiff_t step) const {
        // A step of 1 filters along a row, and a step of a plane's width down its columns, which
        // needs rows that follow each other without a gap. Eight samples are loaded at every tap,
        // however few are wanted.
        Float8 sum{};
        for (float tap : taps) {
            sum += tap * LoadFloat8(samples);
            samples += step;
        }
        return sum;
    }

    // `row` keeps its first and last samples, which have no full window.
    template <class Sample>
    void FilterRow(const Sample* from, int cols, uint16_t* row) const {
        // `from` and `row` must be different memory, or filtered samples would enter the next
        // sums. The last load can pass the end of the row by up to 7 samples, so `from` needs
        // spare ones there; only columns with a full window are written.
        for (int x = radius; x < cols - radius; x += kLanes) {
            const Float8 sum = Sum(from + x - radius, 1) + 0.5f;
            for (int i = 0; i < std::min(kLanes, cols - radius - x); ++i) row[x + i] = static_cast<uint16_t>(sum[i]);
        }
    }
};

// The picture's luma, filtered along the rows but for those at the upper and lower edge.
void FillPlane(const Image& image, const Filter& filter, bool filtered, const Plane& plane) {
    const int cols = image.GetCols(), rows = image.GetRows(), r = filter.radius;
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        // The spare samples take the last group of eight, both when it is stored here and when
        // FilterRow reads it.
        std::vector<float> line(static_cast<size_t>(cols) + 2 * kLanes);
        float* luma = line.data();
        for (int y = first; y <= last; ++y) {
            const FPixelClass48RGB* from = image.GetRowPtr(y);
            for (int x = 0; x < cols; x += kLanes) {
                const Color8 c = LoadColor8(from + x, cols - x);
                StoreFloat8(luma + x, ToFloat8(ToInt8(filter.onLightness ? c.r : Luma(c))));
            }
            uint16_t* row = &plane.GetRowPtr(y)->v;
            // The row is first copied unfiltered, which gives its two ends and the edge rows their
            // values.
            for (int x = 0; x < cols; ++x) row[x] = static_cast<uint16_t>(luma[x]);
            if (filtered && y >= r && y <= rows - r) filter.FilterRow(luma, cols, row);
        }
    });
}

// Needs the plane complete, since each row reads `radius` rows above and below it. A margin of
// that width stays unchanged on all four sides, and a picture no higher than two margins is left
// alone.
void Zt7LCEThrd(const Image& image, const Plane& plane, const Filter& filter) {
    const int cols = image.GetCols(), r = filter.radius;
    const LCEData& settings = filter.settings;
    const float strength = DetailStrength(settings, 0), coring = settings.m_fCoring * settings.m_fScaleRatio;
    const Float8 low = AllFloat8(1 - settings.m_fRatioLimit), high = AllFloat8(1 + settings.m_fRatioLimit);
    const float most = settings.m_fDetailLimit;
    const int inside = image.GetRows() - 2 * r;
    if (inside <= 0) return;
    ForRowBands(static_cast<uint32_t>(inside), NumSysCores(), [&](int first, int last) {
        for (int y = first + r; y <= last + r; ++y) {
            FPixelClass48RGB* row = image.GetRowPtr(y);
            const uint16_t* top = &plane.GetRowPtr(y - r)->v;
            for (int x = r; x < cols - r; x += kLanes) {
                Color8 c = LoadColor8(row + x, cols - r - x);
                const Float8 luma = filter.onLightness ? c.r : Luma(c);
                const Float8 detail = luma - filter.Sum(top + x, plane.GetCols());
                // Only what exceeds the coring counts: a detail of 30 with a coring of 10 and a
                // strength of 0.5 gives 10. The sign is put back in the next step.
                const Float8 size = Max8(Abs8(detail) - coring, Float8{}) * strength;
                Float8 raised = Min8(luma + most, luma + (detail < 0 ? -size : size));
                // The 5 is added to both sides of the ratio, so black doesn't divide by 0 and dark
                // pixels change less. With a luma of 95 and a limit of 4, a size of 10 gives 99 +
                // 5 over 95 + 5, or 1.04.
                raised = Max8(luma - most, raised) + 5;
                const Float8 ratio = Min8(Max8(raised / (luma + 5), low), high);
                auto apply = [ratio](Float8 v) { return Min8(v * ratio, AllFloat8(65534)); };
                // One ratio for all three channels keeps their proportions; on lightness the other
                // two stay as they are.
                c = filter.onLightness ? Color8{apply(c.r), c.g, c.b} : ForChannels(apply, c);
                StoreColor8(row + x, c, cols - r - x);
            }
        }
    });
}

// The gains of a picture's lightness, in 16 bits, from the plane and itself filtered along the rows.
void ColHPF(const Plane& plane, const Plane& filtered, const Filter& filter) {
    // The gains replace `plane` sample by sample. That works because neighbours are read from
    // `filtered` alone, and from `plane` only the pixel itself.
    const LCEData& settings = filter.settings;
    const float strength = DetailStrength(settings, 1), most = settings.m_fDetailLimit, kept = settings.m_fMixFactor;
    // With a limit of 0.2 the scale is 81750, so a ratio of 1.1 is stored as 8175. ApplyHPF turns
    // it back with the same limit.
    const float limit = settings.m_fRatioLimit, scale = 32700 / (0.2f + limit);
    const int rows = plane.GetRows();
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            for (int x = 0; x < plane.GetCols(); ++x) {
                // Above the first and below the last row, the edge row is repeated, so every pixel
                // gets a full window.
                float mean = 0;
                for (size_t i = 0; i < filter.taps.size(); ++i)
                    mean += filter.taps[i] *
                            *filtered.PixelAt(x, std::clamp(y - filter.radius + static_cast<int>(i), 0, rows - 1));
                const float value = *plane.PixelAt(x, y), detail = value - mean;
                // From the coring on, the whole detail counts, not just the excess as in
                // Zt7LCEThrd.
                float raised = std::abs(detail) >= settings.m_fCoring ? value + strength * detail : value;
                const float low = std::max(0.f, value - most), high = std::min(32767.f, value + most);
                // What goes past a limit is shortened to the share `kept`, not cut off: with a
                // value of 1000, a limit of 1 and a share of 0.7, 1011 becomes 1001 + 7 = 1008.
                if (raised < low) raised = low - (low - raised) * kept;
                if (raised > high) raised = high + (raised - high) * kept;
                // Values below 1 count as 1, so black doesn't divide by 0.
                const float ratio = Limit(std::max(raised, 1.f) / std::max(value, 1.f), 1 - limit, 1 + limit);
                *plane.PixelAt(x, y) = static_cast<uint16_t>(Limit((ratio - 1) * scale + 0.5f, 0.5f, 65534.5f));
            }
    });
}

void ApplyHPF(const Image& image, const Image& source, const Plane& gains, float limit) {
    ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            for (int x = 0; x < image.GetCols(); ++x) {
                const float ratio = 1 + *gains.PixelAt(x, y) * (limit + 0.2f) / 32700;
                // Lightness is read from `source` and written to `image`, so with a separate
                // source the picture takes over that one's lightness, times the gain.
                const float lightness = source.PixelAt(x, y)->r * ratio + 0.5f;
                image.PixelAt(x, y)->r = static_cast<uint16_t>(std::min(lightness, 65535.f));
            }
    });
}

}  // namespace

void Zt7LCE(const FPixmapTemplate<FPixelClass48RGB>& image, const LCEData& settings, MEM_INFO& memory) {
    const Image& source = settings.m_pLumaSource ? *settings.m_pLumaSource : image;
    // Setup writes to this copy, so the caller's settings stay as they are. It has to run before
    // the filter is made, which takes its kernel from here.
    LCEData own = settings;
    const bool onLightness = settings.m_Kernel.empty();
    const bool halfSize = onLightness && SetupLCEParameters(own);
    const Filter filter(own, onLightness);
    auto isCancelled = [&] {
        if (!settings.IsCancelled()) return false;
        FDebugPrintf("Zt7 Stage 3-> Sharpen -> Zt7LCE() -> CANCELLED. LCE radius = %d;\n", filter.radius);
        return true;
    };
    if (isCancelled()) return;

    char shortage[100];
    std::snprintf(shortage, sizeof shortage, "Insufficient memory. Stage 3-> Sharpen -> Zt7LCE(). LCE radius = %d;\n",
                  filter.radius);
    try {
        // All scratch memory is carved before the picture is written to, so a shortage leaves it
        // unchanged.
        Scratch scratch(memory);
        const int cols = image.GetCols(), rows = image.GetRows();
        const Plane plane = scratch.CarveMap<FPixelClass16Mono>(cols, rows, shortage);
        if (!halfSize) {
            // Has to follow the plane directly: sums down the columns load eight samples at a time
            // and can read past the plane's last row.
            scratch.Carve<uint16_t>(kLanes, shortage);
            FillPlane(source, filter, true, plane);
            Zt7LCEThrd(image, plane, filter);
            return;
        }
        // Odd sizes round up: 101 columns become 51.
        const FSize whole(cols, rows), half((cols + 1) / 2, (rows + 1) / 2);
        const Plane small = scratch.CarveMap<FPixelClass16Mono>(half.GetCols(), half.GetRows(), shortage);
        const Plane filtered = scratch.CarveMap<FPixelClass16Mono>(half.GetCols(), half.GetRows(), shortage);
        // One block serves both resizes, which run one after the other, so it has the size of the
        // larger need.
        const uint64_t resize =
            std::max(GetResizeScratchSize(whole, half, true, 1), GetResizeScratchSize(half, whole, true, 2));
        auto tables = scratch.Carve<unsigned char>(resize, shortage);
        FillPlane(source, filter, false, plane);
        auto smallPlane = small;
        ResizeImage(&smallPlane, &plane, true, RESIZE_CUBIC, 1, tables, resize);
        ForRowBands(static_cast<uint32_t>(half.GetRows()), NumSysCores(), [&](int first, int last) {
            // Filtering from a copy with spare samples keeps the loads within its memory, and
            // `small` stays unfiltered for ColHPF.
            std::vector<uint16_t> line(static_cast<size_t>(half.GetCols()) + 2 * kLanes);
            for (int y = first; y <= last; ++y) {
                std::copy_n(&small.GetRowPtr(y)->v, half.GetCols(), line.data());
                uint16_t* row = &filtered.GetRowPtr(y)->v;
                std::copy_n(line.data(), half.GetCols(), row);
                if (y >= filter.radius && y <= half.GetRows() - filter.radius)
                    filter.FilterRow(line.data(), half.GetCols(), row);
            }
        });
        ColHPF(small, filtered, filter);
        // The luma at full size has served its purpose, so its memory takes the enlarged gains.
        auto gains = plane;
        ResizeImage(&gains, &small, true, RESIZE_CUBIC, 2, tables, resize);
        // The last chance to cancel: up to here the picture hasn't been touched.
        if (!isCancelled()) ApplyHPF(image, source, plane, own.m_fRatioLimit);
    } catch (const FExceptionPixelProc2&) {  // logged; the picture is as it was
    }
}

}  // namespace FPixelProc2
