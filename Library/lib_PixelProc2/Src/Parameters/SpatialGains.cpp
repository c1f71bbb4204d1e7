/*
 * Builds the red, green and blue gain grids for a capture by mixing grids decoded from the
 * calibration data. A chief ray angle above 0 selects the lens-based data, else a list of
 * apertures selects the focus-based data. Both ways mix between two apertures first, then between
 * two lenses or two focus positions. An empty result at any step passes through to the caller, so
 * a partial set of grids never comes out.
 */
#include "Library/lib_PixelProc2/Src/Parameters/SpatialGains.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>
#include <string>
#include <utility>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

using FPixelProc2::F2DTable;
using FPixelProc2::FGainGrid;
using Gains = std::optional<SpatialGains>;

// Nothing when one is beyond what a float can hold.
static std::optional<FGainGrid> IfFinite(FGainGrid gains) {
    // The grid is walked as one run from its first row to the end of its last, which relies on
    // rows without gaps between them.
    const bool finite = std::all_of(gains.GetRowPtr(0), gains.GetRowPtr(gains.GetRows()),
                                    [](float gain) { return std::isfinite(gain); });
    return finite ? std::optional(std::move(gains)) : std::nullopt;
}

// A gain is step * code + least: with MinGains 1 and Delta 0.01, code 50 becomes 1.5.
std::optional<FGainGrid> ConvertGains(const FCamdata& data, const char* list, const char* channel) {
    FPropList codes(nullptr, list);
    data.ReadPropList(list, &codes);
    auto key = [&](const char* name) { return FUnicodeStr((std::string(name) + channel).c_str()); };
    double least = codes.GetFloatPropValue(key("MinGains"), 0);
    double step = codes.GetFloatPropValue(key("Delta"), 0);
    FUnicodeStr name = codes.GetStrPropValue(key("GainsTable"), " ");
    const FCamMatrix* matrix = data.FindMatrix(name.GetASCIIString(), FCamMatrix::UINT8, 2, nullptr);
    // An absent key reads as 0, so a stored 0 for either number also counts as missing.
    if (least == 0 || step == 0 || !matrix || matrix->GetElementCount() == 0) return {};

    // The matrix's second dimension gives the columns and its first the rows.
    FGainGrid gains(matrix->GetDimSize(1), matrix->GetDimSize(0));
    std::transform(matrix->GetDataUINT8(), matrix->GetDataUINT8() + matrix->GetElementCount(), gains.GetRowPtr(0),
                   [&](uint8_t code) { return static_cast<float>(step * code) + static_cast<float>(least); });
    return IfFinite(std::move(gains));
}

std::optional<FGainGrid> BlendGains(const std::optional<FGainGrid>& a, double weightA,
                                    const std::optional<FGainGrid>& b, double weightB) {
    // The sizes must agree because the points are paired by their order in memory, not by
    // position.
    if (!a || !b || a->GetCols() != b->GetCols() || a->GetRows() != b->GetRows()) return {};
    F2DTable<const float> first = *a, second = *b;
    FGainGrid blend(a->GetCols(), a->GetRows());
    std::transform(first.GetRowPtr(0), first.GetRowPtr(first.GetRows()), second.GetRowPtr(0), blend.GetRowPtr(0),
                   [=](float x, float y) { return static_cast<float>(weightA * x) + static_cast<float>(weightB * y); });
    return IfFinite(std::move(blend));
}

namespace {

Gains AllOrNothing(std::optional<FGainGrid> red, std::optional<FGainGrid> green, std::optional<FGainGrid> blue) {
    if (!red || !green || !blue) return {};
    return SpatialGains{std::move(*red), std::move(*green), std::move(*blue)};
}

Gains Decode(const FCamdata& data, const std::string& list) {
    auto channel = [&](const char* name) { return ConvertGains(data, list.c_str(), name); };
    return AllOrNothing(channel("R"), channel("G"), channel("B"));
}

// Both sides must exist even if one has a weight of 0.
Gains Blend(const Gains& a, double weightA, const Gains& b, double weightB) {
    if (!a || !b) return {};
    auto channel = [&](size_t i) { return BlendGains((*a)[i], weightA, (*b)[i], weightB); };
    return AllOrNothing(channel(0), channel(1), channel(2));
}

// Newer calibration data has grids for three reference lenses, each at four apertures.

Gains InterpFStop(const FCamdata& data, float fstop, const char* lens) {
    static constexpr double kStops[] = {1.4, 2.0, 2.8, 8.0};
    static constexpr const char* kNames[] = {"1.4", "2.0", "2.8", "8.0"};
    auto decode = [&](size_t i) { return Decode(data, std::string("SpatialGainsProps_") + kNames[i] + "_" + lens); };
    // Apertures outside the table take the grid at its nearer end, without extrapolation. This
    // also guarantees that the search below stops inside the table.
    if (fstop >= kStops[3]) return decode(3);
    if (fstop <= kStops[0]) return decode(0);

    size_t i = 1;
    while (fstop > kStops[i]) ++i;
    // The weight is linear in the square of the f-number. At 2.4, between 2.0 and 2.8, it is (7.84
    // - 5.76) / (7.84 - 4) = 0.54 for the lower stop, and the upper one gets the remaining 0.46.
    double low = kStops[i - 1] * kStops[i - 1], high = kStops[i] * kStops[i];
    double weight = (high - fstop * fstop) / (high - low);
    return Blend(decode(i - 1), weight, decode(i), static_cast<float>(1 - weight));
}

double Tangent(double degrees) { return std::tan(degrees / 180 * std::numbers::pi); }

// The middle of the light that a reference lens lets through, as an angle. `chief` is that of its chief ray.
double EffectiveRayAngle(double chief, double lowest, double highest, float fstop) {
    // The aperture reaches 0.5 / fstop to either side of the chief ray, measured as a tangent, and
    // is cut off at the lowest and highest rays. At f/2 that is 0.25 each way. The angles come in
    // as degrees, but the result is in radians.
    float lower = std::max(static_cast<float>(Tangent(chief) - 0.5 / fstop), static_cast<float>(Tangent(lowest)));
    double upper = std::min(Tangent(chief) + 0.5 / fstop, Tangent(highest));
    return std::atan((lower + upper) / 2);
}

Gains InterpolateSpatialGainTables(const FCamdata& data, float fstop, float chiefRayAngle) {
    constexpr char kMark[] = "SpatialGainsProps_1.4_30";  // of data that has such grids
    FPropList mark(nullptr, kMark);
    data.ReadPropList(kMark, &mark);
    // Without the marker list the result is empty; the caller doesn't try the older kind of data
    // then.
    if (!mark.GetPropPairs()) return {};

    double middle = EffectiveRayAngle(8.78, -2.36, 24.71, fstop);
    // The capture's angle is turned into radians here to match `middle`.
    double position = chiefRayAngle / 180 * (std::numbers::pi / middle);  // 1: as the lens in the middle
    bool wide = position < 1 || fstop < 2;
    double other =
        (wide ? EffectiveRayAngle(0.75, -1.43, 17.43, fstop) : EffectiveRayAngle(13.89, -2.53, 24.48, fstop)) / middle;
    // The weights add up to 1. At position 1 the "50" grids count alone, at `other` the second
    // lens does. With `other` at 0.7 and a position of 0.85, each gets 0.5. Positions outside that
    // span extrapolate, with one weight negative and the other above 1.
    return Blend(InterpFStop(data, fstop, "50"), (other - position) / (other - 1),
                 InterpFStop(data, fstop, wide ? "30" : "85"), (position - 1) / (other - 1));
}

// Older data has them for a list of apertures, with the lens focused at infinity and at its shortest distance.

Gains InterpFStop(const FCamdata& data, float fstop, std::span<const float> stops, const char* focus) {
    auto decode = [&](size_t i) {
        if (i > 9) return Gains();  // names have one digit
        return Decode(data, "SpatialGainsProps_" + std::to_string(i) + "_" + focus);
    };
    // The list must not be empty, which the caller checks. Apertures at or below its first entry
    // use that entry alone.
    if (stops[0] >= fstop || stops.size() == 1) {
        FDebugPrintf("FStop is %g, Lowest FStop List entry is %g; No interpolation needed\n", fstop, stops[0]);
        return decode(0);
    }

    // The search ends at the last pair at the latest, so an aperture beyond the list is
    // extrapolated from its last two entries. The list has to ascend for this to find the right
    // pair.
    size_t i = 1;
    while (i + 1 < stops.size() && fstop > stops[i]) ++i;
    double low = stops[i - 1], high = stops[i];
    // Here the weight is linear in 1 / fstop, unlike with the newer data. At 3.2, between 2 and 4,
    // it is (0.3125 - 0.25) / (0.5 - 0.25) = 0.25 for the lower entry. Equal neighbours would
    // divide by zero, so the first of them counts alone.
    double weight = low == high ? 1 : (1.0 / fstop - 1 / high) / (1 / low - 1 / high);
    FDebugPrintf("FStop is %g, Interpolating between list entries at %g and %g.\n", fstop, low, high);
    FDebugPrintf("alpha0 %g, alpha1 %g.\n", weight, 1 - weight);
    return Blend(decode(i - 1), weight, decode(i), static_cast<float>(1 - weight));
}

Gains InterpolateSpatialGainTables(const FCamdata& data, float fstop, int focus, std::span<const float> stops) {
    // Focus 0 takes the "INF" grids alone and 31 the "MOD" grids alone; both sets must still
    // decode.
    double infinity = (31.0 - focus) / 31.0;
    return Blend(InterpFStop(data, fstop, stops, "INF"), infinity, InterpFStop(data, fstop, stops, "MOD"),
                 1 - infinity);
}

}  // namespace

Gains GenerateSpatialGainTables(const FCamdata& data, float fstop) {
    if (float angle = GetFloatFromCamfile("ChiefRayAngle", data); angle > 0)
        return InterpolateSpatialGainTables(data, fstop, angle);

    std::span<const float> stops = GetVectorFromCamfile<float>("SpatialGain_Fstop", data);
    if (stops.empty()) return {};
    // A missing value counts as 0, and the limits keep both focus weights between 0 and 1.
    int focus = std::clamp(GetScalarFromCamfile("ScaleENC", data, 0), 0, 31);
    FDebugPrintf("iFocus(aka ScaleENC) is %d.\n", focus);
    FHiResTimer timer;
    timer.Start();
    Gains gains = InterpolateSpatialGainTables(data, fstop, focus, stops);
    FDebugPrintf("InterpolateSpatialGainTables time: %f\n", timer.Elapsed());
    FDebugPrintf("Qd1/2 Dastine style interpolation of spatial gain tables %s.\n", gains ? "succeeded" : "failed");
    return gains;
}
