/*
 * Turns the gains that calibration data lists for a few apertures into gains for the aperture in
 * use, and applies them to highlight pixels. FindStops picks the two nearest list entries and
 * their weight, and the tables or single gains of both are then blended by Stops::Interpolate.
 * Missing data travels up as an empty optional: ApplyHLPGain then leaves that picture alone, and
 * CalcMedianOfHLPsGain answers 1 if there are no apertures.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/HighlightPixelGains.h"

#include <algorithm>
#include <span>
#include <string>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/CorrectionProcess/HighlightPixelGrid.h"
#include "Library/lib_PixelProc2/Src/Parameters/SpatialGains.h"
#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Util/Src/FDebug.h"

using FPixelProc2::FGainGrid;

namespace {

// Between which apertures of the calibration data this one lies.
struct Stops {
    size_t lower, upper;  // one and the same at the ends of the list
    float lowerWeight;

    template <class T, class Blend>
    T Interpolate(const T& low, const T& high, const Blend& blend) const {
        // At the ends of the list `blend` is not called and `low` is returned as it is.
        return lower == upper ? low : blend(low, lowerWeight, high, 1 - lowerWeight);
    }
};

// Relies on a list in ascending order. Apertures outside it get the nearest entry, without
// extrapolation.
std::optional<Stops> FindStops(const FCamdata& data, float fstop) {
    const std::span<const float> stops = GetVectorFromCamfile<float>("SpatialGainHP_Fstop", data);
    if (stops.empty()) {
        FDebugPrintf("SpatialGainHP_Fstop cannot be found in camfile\n");
        return {};
    }
    if (stops.front() >= fstop) {
        FDebugPrintf("FStop is %g, Lowest FStop List entry is %g; No interpolation needed\n", fstop, stops.front());
        return Stops{0, 0, 1};
    }
    if (fstop >= stops.back()) {
        FDebugPrintf("FStop is %g, Highest FStop List entry is %g; No interpolation needed\n", fstop, stops.back());
        return Stops{stops.size() - 1, stops.size() - 1, 1};
    }
    // The checks above put the aperture strictly between the first and last entry, so the loop
    // ends inside the list.
    size_t i = 1;
    while (fstop > stops[i]) ++i;
    FDebugPrintf("FStop is %g, Interpolating between list entries at %g and %g.\n", fstop, stops[i - 1], stops[i]);
    // Between 2.8 and 4, an aperture of 3.1 gives the lower entry a weight of 0.9 / 1.2 = 0.75.
    // The divisor is above 0, because the aperture is greater than the lower entry and not above
    // the upper one.
    return Stops{i - 1, i, (stops[i] - fstop) / (stops[i] - stops[i - 1])};
}

// The name of an aperture's list ends in a character: 0 to 9 and what follows them in ASCII.
std::string ListName(size_t stop) { return std::string("SpatialGainHPProps_") + static_cast<char>('0' + stop); }

// Older calibration data has 12 x 15 gains: the last column and row count twice.
std::optional<FGainGrid> ConvertOldFormatToNewFormat(std::optional<FGainGrid> gains) {
    constexpr uint32_t kCols = 13, kRows = 16;
    if (!gains) return gains;
    const bool old = gains->GetCols() == kCols - 1;
    // `old` counts as 1 here, so the least size is 12 x 15 for old data and 13 x 16 for new.
    // Anything smaller is refused, as the copying below would read past its end.
    if (gains->GetCols() < kCols - old || gains->GetRows() < kRows - old) return {};
    if (!old) return gains;
    FGainGrid converted(kCols, kRows);
    for (uint32_t row = 0; row < kRows; ++row) {
        // Row 15 reads row 14 again, and below column 12 repeats column 11.
        const float* from = gains->GetRowPtr(std::min(row, kRows - 2));
        std::copy(from, from + kCols - 1, converted.GetRowPtr(row));
        converted.GetRowPtr(row)[kCols - 1] = from[kCols - 2];
    }
    return converted;
}

std::optional<FGainGrid> GenerateTable(const FCamdata& data, const Stops& stops, const char* channel) {
    auto table = [&](size_t stop) { return ConvertGains(data, ListName(stop).c_str(), channel); };
    // Blending comes first, so the old format is converted once, on the result.
    return ConvertOldFormatToNewFormat(stops.Interpolate(table(stops.lower), table(stops.upper), BlendGains));
}

// The gain in the middle of a channel's range; 0 when the list does not tell.
float ConvertMiddleHLPsGainFromCamfile(const FCamdata& data, size_t stop, const std::string& channel) {
    FPropList list(nullptr, "SGHPProps");
    data.ReadPropList(ListName(stop).c_str(), &list);
    const double least = list.GetFloatPropValue(FUnicodeStr(("MinGains" + channel).c_str()), 0);
    const double step = list.GetFloatPropValue(FUnicodeStr(("Delta" + channel).c_str()), 0);
    // A missing entry reads as 0 and makes the answer 0. A least gain of 0.9 with steps of 0.002
    // gives 0.9 + 0.256 = 1.156.
    return least == 0 || step == 0 ? 0 : static_cast<float>(least) + static_cast<float>(step * 128);
}

}  // namespace

// One missing channel discards all three, so that the colours are not shifted by gaining only some
// of them. ApplyHLPGain picks the grids by position: red, green, blue.
std::optional<HighlightChromaGains> GenerateSpatialGainHPTablesZt7Chroma(const FCamdata& data, float fstop) {
    const std::optional<Stops> stops = FindStops(data, fstop);
    if (!stops) return {};
    auto red = GenerateTable(data, *stops, "R"), green = GenerateTable(data, *stops, "G"),
         blue = GenerateTable(data, *stops, "BAVE");
    if (!red || !green || !blue) return {};
    return HighlightChromaGains{std::move(*red), std::move(*green), std::move(*blue)};
}

// As with chroma it is all or nothing, and the four grids must stay in the order B0 to B3.
std::optional<HighlightLumaGains> GenerateSpatialGainHPTablesZt7Luma(const FCamdata& data, float fstop) {
    const std::optional<Stops> stops = FindStops(data, fstop);
    if (!stops) return {};
    auto b0 = GenerateTable(data, *stops, "B0"), b1 = GenerateTable(data, *stops, "B1"),
         b2 = GenerateTable(data, *stops, "B2"), b3 = GenerateTable(data, *stops, "B3");
    if (!b0 || !b1 || !b2 || !b3) return {};
    return HighlightLumaGains{std::move(*b0), std::move(*b1), std::move(*b2), std::move(*b3)};
}

void ApplyHLPGain(FPixmapTemplate<FPixelClassFlt32RGB>& chroma, FPixmapTemplate<FPixelClassFlt32Mono>& blue,
                  const FPixelProc2::SpecialPixInfo& grid, float fstop, const FCamdata& data, bool gainBlue) {
    // The two steps do not depend on each other: chroma keeps its gains even if those for blue are
    // missing, and the other way round.
    if (const auto gains = GenerateSpatialGainHPTablesZt7Chroma(data, fstop)) {
        FPixelProc2::ApplySpatialGainHPChroma(chroma, grid, (*gains)[0], (*gains)[1], (*gains)[2]);
    }
    if (!gainBlue) return;
    if (const auto gains = GenerateSpatialGainHPTablesZt7Luma(data, fstop)) {
        FPixelProc2::ApplySpatialGainHPLuma(blue, grid, (*gains)[0], (*gains)[1], (*gains)[2], (*gains)[3]);
    }
}

float CalcMedianOfHLPsGain(const FCamdata& data, float fstop) {
    const std::optional<Stops> stops = FindStops(data, fstop);
    if (!stops) return 1;
    auto gain = [&](const char* channel) {
        return stops->Interpolate(ConvertMiddleHLPsGainFromCamfile(data, stops->lower, channel),
                                  ConvertMiddleHLPsGainFromCamfile(data, stops->upper, channel),
                                  [](float low, float a, float high, float b) { return low * a + high * b; });
    };
    return std::min({gain("R"), gain("G"), gain("BAVE")});
}
