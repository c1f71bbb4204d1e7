/*
 * Multiplies the phase-detect pixels by gains that vary along the columns of their grid,
 * interpolated between calibrated knots. The chroma function reads one curve per colour and
 * applies it directly. The luma function first builds a curve for each pixel of a pair, in one of
 * two ways that the profile chooses, and enters the defects in a map. Then a Site for each pair
 * decides between the gains and the neighbours. Pairs are rewritten one after another in the same
 * plane, so a later pair sees what earlier ones left.
 */
#include "Library/lib_PixelProc2/Src/Zt7FPPDCorrection/Zt7FPPDCorrection.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/SearchWindow.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_Strings/Src/FString.h"
#include "Library/lib_Threading/Src/FHiResTimer.h"
#include "Library/lib_Util/Src/FDebug.h"

using FPixelProc2::DefectMap;

namespace {

using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;

// Gains at evenly spaced columns of the grid; straight lines between them. Empty when missing.
using Knots = std::vector<float>;

// With a spacing of 8, index 20 lies halfway between knots 2 and 3. On a knot the value is
// returned at once, so the last knot may be used although none follows it. Any other index needs a
// knot behind it.
float GetGain(std::span<const float> knots, int index, int spacing) {
    size_t knot = static_cast<size_t>(index / spacing);
    int step = index % spacing;
    if (step == 0) return knots[knot];
    return (knots[knot + 1] - knots[knot]) * static_cast<float>(step) / static_cast<float>(spacing) + knots[knot];
}

// The weight is that of `a`, and `b` gets the rest. Both curves need the same length, as the sum
// ends with the shorter one.
Knots Blend(const Knots& a, float weight, const Knots& b) {
    Knots blended(a.size());
    std::ranges::transform(a, b, blended.begin(), [=](float x, float y) { return x * weight + y * (1 - weight); });
    return blended;
}

// Between the curves that were measured at some places, in ascending order.
template <size_t Count>
Knots Interpolate(const std::array<float, Count>& places, const std::array<Knots, Count>& curves, float place) {
    // The search stops at the last pair of curves, so i + 1 stays valid. Places outside the range
    // would extrapolate; the callers keep theirs inside by clamping.
    size_t i = 0;
    while (i + 2 < Count && place >= places[i + 1]) ++i;
    // For 94 between places 85 and 100 the weight is 6 / 15 = 0.4 for the curve at 85, which
    // leaves 0.6 for the one at 100.
    return Blend(curves[i], (places[i + 1] - place) / (places[i + 1] - places[i]), curves[i + 1]);
}

// The value of the calibration entry for the centre of the picture.
template <class T>
float GetCentreValue(const char* name, const FCamdata& data, float scale, float def, float low, float high) {
    // The centre is the ninth value. The default is used as it is, without the scale, so it must
    // be given in the final unit: a stored 4096 at 1/512 means 8.
    std::span<const T> values = GetVectorFromCamfile<T>(name, data, 9);
    return std::clamp(values.empty() ? def : static_cast<float>(values[8]) * scale, low, high);
}

// The gains of the upper and of the lower pixel of the pairs.
using PairKnots = std::array<Knots, 2>;

// Each pixel of the pair has a table of curves, four angles by three illuminations. They are
// blended by illumination first, which leaves one curve per angle, and then by angle.
PairKnots GetKnotsByIllumination(const FCamdata& data, size_t count) {
    constexpr std::array<float, 3> kIlluminations = {70, 85, 100};  // per cent
    constexpr std::array<float, 4> kAngles = {1.1f, 4.7f, 8.3f, 11.9f};
    float illumination = GetCentreValue<uint8_t>("RelativeIlluminanceForInCamera", data, 1, 85, 70, 100);
    float angle = GetCentreValue<int16_t>("ChiefRayAngleForInCamera", data, 1 / 512.0f, 8, 1.1f, 11.9f);
    PairKnots knots;
    for (size_t pixel = 0; pixel < 2; ++pixel) {
        std::array<Knots, 4> byAngle;
        for (size_t c = 0; c < byAngle.size(); ++c) {
            std::array<Knots, 3> byIllumination;
            for (size_t r = 0; r < byIllumination.size(); ++r) {
                // The R numbers run against the illuminations: R2 belongs to 70 per cent and R0 to
                // 100.
                FString name("StillFPPDGain_B%d_C%d_R%d", pixel == 0 ? 1 : 3, static_cast<int>(c),
                             static_cast<int>(2 - r));
                std::span<const float> gains = GetVectorFromCamfile<float>(name, data, count);
                // One missing curve discards everything, so the caller gets curves for both pixels
                // or for none.
                if (gains.empty()) return {};
                byIllumination[r].assign(gains.begin(), gains.begin() + static_cast<ptrdiff_t>(count));
            }
            byAngle[c] = Interpolate(kIlluminations, byIllumination, illumination);
        }
        knots[pixel] = Interpolate(kAngles, byAngle, angle);
    }
    return knots;
}

// Computes each knot from the angles of the upper and lower rays at the image height of that knot.
// The angles are tabulated in steps of height and interpolated between them.
PairKnots GetKnotsByRayAngles(const FCamdata& data, size_t count) {
    constexpr float kHeightStep = 10;  // of the image heights for which the angles are given
    std::span<const int16_t> upper = GetVectorFromCamfile<int16_t>("UpperRayAngleForInCamera", data, 2);
    std::span<const int16_t> lower = GetVectorFromCamfile<int16_t>("LowerRayAngleForInCamera", data, 2);
    std::span<const float> heights = GetVectorFromCamfile<float>("FPPDTargetImageHeight", data, count);
    if (upper.empty() || lower.empty() || heights.empty()) return {};

    // The greatest height that both tables cover: 11 angles reach up to 100.
    const float last = kHeightStep * static_cast<float>(std::min(upper.size(), lower.size()) - 1);
    PairKnots knots;
    for (size_t pixel = 0; pixel < 2; ++pixel) {
        auto size = static_cast<unsigned int>(count);
        std::span<const float> factors =
            GetMatrixFromCamfile<float>(pixel == 0 ? "StillFPPDGain_B1" : "StillFPPDGain_B3", data, {3, size});
        if (factors.empty()) return {};
        for (size_t i = 0; i < count; ++i) {
            float height = std::max(heights[i], 0.0f);
            // Written as a negation so that NaN, which fails every comparison, is refused as well.
            if (!(height <= last)) return {};
            // Rounding up and taking 1 off keeps k + 1 inside the table. At height 100 with 11
            // angles, k is 9 and the rest a full step of 10, which gives the last angle. Height 25
            // gives k = 2 and half a step.
            auto k = static_cast<size_t>(std::max(std::ceil(height / kHeightStep) - 1, 0.0f));
            auto angle = [&](std::span<const int16_t> angles) {
                float rest = height - kHeightStep * static_cast<float>(k);
                return (angles[k] + static_cast<float>(angles[k + 1] - angles[k]) * rest / kHeightStep) / 512;
            };
            // The matrix holds a row of factors for the upper angle, then one for the lower angle,
            // then a row of constants.
            knots[pixel].push_back(factors[count + i] * angle(lower) + factors[i] * angle(upper) +
                                   factors[2 * count + i]);
        }
    }
    return knots;
}

// A phase-detect pair of the blue plane, among its ten neighbours: above it, beside its upper and its lower pixel, and
// below it.
class Site {
public:
    // Position x, y is the upper pixel of the pair. Columns x - 1 to x + 1 and rows y - 1 to y + 2
    // have to lie in the plane. The plane and the map are held by reference and must outlive the
    // site.
    Site(const Plane& plane, const DefectMap& defects, int x, int y)
        : m_Plane(plane), m_Defects(defects), m_iX(x), m_iY(y) {}

    // Picks one of four ways by the number of defects nearby and by how the surroundings change
    // down and across. Neighbours are all read before the pair is written.
    void Correct(float upperGain, float lowerGain) const {
        const float ul = At(-1, -1), u = At(0, -1), ur = At(1, -1), l1 = At(-1, 0), r1 = At(1, 0);
        const float l2 = At(-1, 1), r2 = At(1, 1), dl = At(-1, 2), d = At(0, 2), dr = At(1, 2);
        const float sum = At(0, 0) + At(0, 1), upper = At(0, 0) * upperGain, lower = At(0, 1) * lowerGain;
        int defects =
            IsDefect(-1, 0) + IsDefect(1, 0) + IsDefect(-1, 1) + IsDefect(1, 1) + IsDefect(0, -1) + IsDefect(0, 2);
        // Mean steps down the two side columns, and across the rows. The steps from l1 to r1 and
        // from l2 to r2 span two columns and therefore count half.
        float down = (Step(ul, l1) + Step(l1, l2) + Step(l2, dl) + Step(ur, r1) + Step(r1, r2) + Step(r2, dr)) / 6;
        float across =
            (Step(ul, u) + Step(u, ur) + 0.5f * Step(l1, r1) + 0.5f * Step(l2, r2) + Step(dl, d) + Step(d, dr)) / 6;

        // With four or more of these six neighbours defective there is too little to compare with,
        // so the gains stand alone.
        if (defects >= 4) {
            Set(upper, lower);
        } else if (defects == 0 && (down > 2.2f * across || down > 0.45f * sum)) {
            // The picture changes mostly from row to row, so each pixel is held between the two
            // beside it in its own row. With 10 across, this starts above 22 down.
            Set(Clamp(upper, std::min(l1, r1), std::max(l1, r1)), Clamp(lower, std::min(l2, r2), std::max(l2, r2)));
        } else if (defects == 0 && (down < 0.5f * across || down < 0.1f * sum)) {
            constexpr float kDiagonal = 1.4142135f, kLong = 2.8284271f;  // distances between the pixels
            // Steps are divided by their distance to be comparable with `down`, whose steps are
            // one pixel long.
            float falling =
                (Step(ul, r2) / kLong + Step(u, r1) / kDiagonal + Step(l2, d) / kDiagonal + Step(l1, dr) / kLong) *
                0.25f;
            float rising =
                (Step(u, l1) / kDiagonal + Step(l2, ur) / kLong + Step(dl, r1) / kLong + Step(r2, d) / kDiagonal) *
                0.25f;
            // The pair is filled in along the direction of least change; when equal, downwards
            // wins. The diagonals use pixels whose midpoint is the one sought. Downwards, u and d
            // are three rows apart, so 90 and 120 give 100 and 110.
            if (falling < std::min(rising, down))
                Set((ul + r2) * 0.5f, (l1 + dr) * 0.5f);
            else if (down <= rising)
                Set((2 * u + d) / 3, (u + 2 * d) / 3);
            else
                Set((l2 + ur) * 0.5f, (dl + r1) * 0.5f);
        } else {
            // Everything else comes here, including any pair with one to three defects. The match
            // is kept within the range of the three nearest neighbours of each pixel; the upper
            // limit is never below 0.
            auto [matchUpper, matchLower] = FindMatch(upper, lower);
            Set(Clamp(matchUpper, std::min({u, l1, r1}), std::max({0.0f, u, l1, r1})),
                Clamp(matchLower, std::min({l2, r2, d}), std::max({0.0f, l2, r2, d})));
        }
    }

private:
    static float Step(float a, float b) { return std::fabs(a - b); }
    static float Clamp(float value, float low, float high) { return std::min(std::max(value, low), high); }
    float At(int dx, int dy) const { return *m_Plane.PixelAt(m_iX + dx, m_iY + dy); }
    bool IsDefect(int dx, int dy) const { return m_Defects.At(m_iX + dx, m_iY + dy); }
    void Set(float upper, float lower) const {
        *m_Plane.PixelAt(m_iX, m_iY) = upper;
        *m_Plane.PixelAt(m_iX, m_iY + 1) = lower;
    }

    // The pair nearby whose surroundings match best, or the given one.
    std::pair<float, float> FindMatch(float upper, float lower) const {
        // Four rows on both sides plus the pixels above and below make the ten entries. Defective
        // ones are given a 0 instead of a 1.
        std::array<SearchWindow::Neighbour, 10> around;
        size_t count = 0;
        for (int dy = -1; dy <= 2; ++dy)
            for (int dx = -1; dx <= 1; ++dx)
                if (dx != 0 || dy == -1 || dy == 2) around[count++] = {dx, dy, IsDefect(dx, dy) ? 0.0f : 1.0f};
        auto match = SearchWindow(m_Plane, m_iX, m_iY).FindMatch(around, [&](int dx, int dy) {
            // In the same column, a pair less than two rows away would share a pixel with the one
            // to be replaced.
            bool overlaps = dx == 0 && std::abs(dy) < 2;
            return !overlaps && !IsDefect(dx, dy) && !IsDefect(dx, dy + 1);
        });
        if (!match) return {upper, lower};
        return {At(match->GetX(), match->GetY()), At(match->GetX(), match->GetY() + 1)};
    }

    const Plane& m_Plane;
    const DefectMap& m_Defects;
    int m_iX, m_iY;
};

}  // namespace

void Zt7FPPDCorrectionChroma(FPixmapTemplate<FPixelClassFlt32RGB>& picture, const FCamdata& data, bool onlyRedAndGreen,
                             const SensorProfile& profile, const Readout& readout) {
    FHiResTimer timer;
    timer.Start();
    std::array<std::span<const float>, 3> knots;
    // All curves are fetched before the first pixel changes, so that a missing one leaves the
    // picture untouched. Blue is required even if it won't be applied.
    for (size_t c = 0; c < 3; ++c) {
        constexpr const char* kNames[] = {"StillFPPDGain_R", "StillFPPDGain_G", "StillFPPDGain_B"};
        knots[c] = GetVectorFromCamfile<float>(kNames[c], data, static_cast<size_t>(profile.gainKnots));
        if (knots[c].empty()) return;
    }
    const auto& grid = readout.grid;
    // Columns are the outer loop because the gains depend on the column alone and are needed only
    // once for each.
    for (int i = 0; i < grid.colCount; ++i) {
        int x = grid.firstCol + i * grid.colStep;
        auto gain = [&](size_t c) { return GetGain(knots[c], readout.gainIndexOffset + i, profile.gainKnotSpacing); };
        const float red = gain(0), green = gain(1), blue = onlyRedAndGreen ? 1 : gain(2);
        for (int k = 0; k < grid.rowCount; ++k) {
            int y = grid.firstRow + k * grid.rowStep;
            if (x >= picture.GetCols() || y >= picture.GetRows()) break;
            FPixelClassFlt32RGB& pixel = *picture.PixelAt(x, y);
            pixel.r *= red;
            pixel.g *= green;
            pixel.b *= blue;
        }
    }
    FDebugPrintf("Zt7FPPDCorrectionChroma() Time: %gs\n", timer.Elapsed());
}

void Zt7FPPDCorrectionLuma(Plane& plane, std::span<const FPixelProc2::FBadPixelLumaZt7> defects,
                           const FPixelProc2::DefectSelection& selection, const FCamdata& data,
                           const SensorProfile& profile) {
    FHiResTimer timer;
    timer.Start();
    const auto count = static_cast<size_t>(profile.gainKnots);
    const PairKnots knots =
        profile.gainsByRayAngles ? GetKnotsByRayAngles(data, count) : GetKnotsByIllumination(data, count);
    // Testing the upper curve is enough, since both functions return the two curves together or
    // neither.
    if (knots[0].empty()) return;

    DefectMap map(plane);
    MarkDefects(plane, defects, selection, [&](const FPixelProc2::FBadPixelLumaZt7& defect, int x, int y) {
        if (defect.DefectClass() >= selection.badness) map.Set(x, y);
    });

    const auto& grid = selection.readout.grid;  // on the chroma picture
    for (int k = 0; k < grid.rowCount; ++k) {
        for (int i = 0; i < grid.colCount; ++i) {
            // Chroma position (10, 6) becomes column 21 and rows 12 and 13 of the plane.
            int x = 2 * (grid.firstCol + i * grid.colStep) + 1, y = 2 * (grid.firstRow + k * grid.rowStep);
            // Leaves a column to the right of the pair and a row below it, which Site reads.
            if (x >= plane.GetCols() - 1 || y >= plane.GetRows() - 2) break;
            int index = selection.readout.gainIndexOffset + i;
            Site(plane, map, x, y)
                .Correct(GetGain(knots[0], index, profile.gainKnotSpacing),
                         GetGain(knots[1], index, profile.gainKnotSpacing));
        }
    }
    FDebugPrintf("Zt7FPPDCorrectionLuma() Time: %gs\n", timer.Elapsed());
}
