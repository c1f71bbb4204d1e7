/*
 * Corrects colour fringes by taking red and blue from slightly nearer to or farther from the
 * picture's centre, while green stays as it is. PlanOf gathers the shifts of both colours, the
 * place of the map within the picture and the range to correct; Correct then runs Resampling over
 * bands of rows. For each chunk of a row, radii become factors, and the factors become positions
 * between source pixels. preCACorrectionTiled selects the lens data and limits the scales
 * beforehand, and ScaleRaduis applies the same formulas to single radii.
 */
#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/ChromaticAberration.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/LensProfile.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

constexpr uint32_t kBands = 64;  // more than there are threads: some have more to do

// Radii count from the centre of the picture, where they are 0, to its corners.
constexpr double kCorner = std::numbers::sqrt2;

LensRadius RadiusOf(double FColorFloat::*color, const CACorrectionData& ca) {
    const FColorFloat* c = ca.m_acfCoefficients;
    return {c[0].*color, c[1].*color, c[2].*color, c[3].*color};
}

// Where the correction takes a colour from that the lens puts at the radius `lens`. The automatic one adds to what the
// lens does; the one by hand shifts the outer part of the picture by up to `shift`.
double ScaleAutomatic(double lens, double green, double scale) { return lens + std::abs(lens - green) * scale; }
// The shift fades in along an S-shaped curve with its middle at a radius of 0.707, where half of
// it applies. With a slope of 10, about 12% applies at 0.507 and 88% at 0.907.
double ScaleByHand(double lens, double shift, float slope) {
    return lens + shift / (1.0 + Exp(slope * static_cast<float>(std::numbers::sqrt2 / 2 - lens)));
}
// The sign follows the side to which the lens moves the corner. At a scale of 2, a corner beyond
// 1.4142 gives 0.0014 and one inside it gives -0.0014.
double ShiftByHand(double corner, double scale) { return (corner > kCorner ? 1 : -1) * (1.0007 - 1) * scale; }
constexpr float kSlope = 10;

// In automatic mode the red scale serves both colours and `m_fScale` remains a multiplier. By
// hand, `m_fScale` is replaced by the shift in units of radius, so its meaning depends on
// `m_bAutomatic`.
ColorShift ShiftOf(double FColorFloat::*color, const CACorrectionData& ca, float slope) {
    ColorShift shift = {RadiusOf(color, ca),
                        std::abs(ca.m_bAutomatic || color == &FColorFloat::r ? ca.m_fRedScale : ca.m_fBlueScale),
                        ca.m_bAutomatic, slope};
    if (shift.m_bAutomatic) return shift;
    const double corner = shift.m_Lens(kCorner);
    // A colour whose corner the lens leaves exactly in place gets no shift by hand at all.
    if (corner == kCorner) shift.m_Lens = {1, 0, 0, 0};
    shift.m_fScale = corner == kCorner ? 0 : ShiftByHand(corner, shift.m_fScale);
    return shift;
}

// What to take a colour from, as factors on the distance from the centre. Not a number at the centre itself.
void GetFactors(const ColorShift& shift, const double* radii, int count, double* factors) {
    if (shift.m_bAutomatic)
        for (int i = 0; i < count; ++i)
            factors[i] = ScaleAutomatic(shift.m_Lens(radii[i]), radii[i], shift.m_fScale) / radii[i];
    else
        for (int i = 0; i < count; ++i)
            factors[i] = ScaleByHand(shift.m_Lens(radii[i]), shift.m_fScale, shift.m_fSlope) / radii[i];
}

// Holds what the rows have in common and does not change while they are written, so that threads
// can share it. Source and target must be different memory, as a row also reads pixels of other
// rows.
template <class Pixel>
class Resampling {
public:
    using Map = FPixmapTemplate<Pixel>;

    // The centre is kept in the map's own coordinates. A picture 101 pixels wide has its centre at
    // column 50; a map that starts at its column 30 finds it at 20.
    Resampling(const Map& source, const AberrationPlan& plan)
        : m_Source(source),
          m_Plan(plan),
          m_fToCornerX((plan.m_szPicture.GetCols() - 1) / 2.0),
          m_fToCornerY((plan.m_szPicture.GetRows() - 1) / 2.0),
          m_fCenterX(m_fToCornerX - plan.m_Origin.GetX()),
          m_fCenterY(m_fToCornerY - plan.m_Origin.GetY()) {}

    void WriteRow(int y, Pixel* target) const {
        const FRect& range = m_Plan.m_rcRange;
        // The full copy supplies green and the pixels outside the range; within it, red and blue
        // are overwritten below.
        std::copy_n(m_Source.GetRowPtr(y), m_Source.GetCols(), target);
        if (y < range.GetTop() || y >= range.GetBottom()) return;
        const double v = (y - m_fCenterY) / m_fToCornerY;
        for (int first = range.GetLeft(); first < range.GetRight(); first += kChunk) {
            const int count = std::min(kChunk, range.GetRight() - first);
            double radii[kChunk], factors[kChunk];
            for (int i = 0; i < count; ++i) {
                // Each direction is divided by its own half size, so u and v run from -1 to 1 and
                // lines of equal radius are ellipses unless the picture is square.
                const double u = (first + i - m_fCenterX) / m_fToCornerX;
                radii[i] = std::sqrt(u * u + v * v);
            }
            GetFactors(m_Plan.m_Red, radii, count, factors);
            Take(&Pixel::r, factors, first, y, count, target);
            GetFactors(m_Plan.m_Blue, radii, count, factors);
            Take(&Pixel::b, factors, first, y, count, target);
        }
    }

private:
    using Sample = typename Pixel::Sample;
    static constexpr int kChunk = 256;

    // Takes a colour from between four pixels each. Where they lie outside, or nowhere, it stays as it is. Only the
    // loads go one by one.
    void Take(Sample Pixel::*color, const double* factors, int first, int y, int count, Pixel* target) const {
        const FRect& range = m_Plan.m_rcRange;
        const int lastX = m_Source.GetCols() - 2, lastY = m_Source.GetRows() - 2;  // with a neighbour on either side
        // A position needs a neighbour to the right and one below, so the last column and row are
        // excluded as upper limits.
        const int left = range.GetLeft(), right = std::min(range.GetRight(), lastX + 1), top = range.GetTop(),
                  bottom = std::min(range.GetBottom(), lastY + 1);
        // Counted in samples, not pixels: the same colour lies 3 further on in the next pixel and
        // `line` further on in the next row.
        const int line = m_Source.GetBytesPerLine() / static_cast<int>(sizeof(Sample));
        const double dy = y - m_fCenterY;
        int at[kChunk];
        double shareX[kChunk], shareY[kChunk];
        for (int i = 0; i < count; ++i) {
            const double fromX = m_fCenterX + factors[i] * (first + i - m_fCenterX),
                         fromY = m_fCenterY + factors[i] * dy;
            // Comparisons with not-a-number are false, so the centre pixel counts as outside too.
            // The replacement has to come before the conversion to int, which is undefined for
            // such values. The single & avoids branches in the loop.
            const bool inside = (fromX >= left) & (fromX < right) & (fromY >= top) & (fromY < bottom);
            const double sureX = inside ? fromX : first + i, sureY = inside ? fromY : y;
            // In the last column of 100, a pixel that stays gets 98 as its whole part and a share
            // of 1, which yields its own value without reading beyond the row.
            const int wholeX = std::min(static_cast<int>(sureX), lastX),
                      wholeY = std::min(static_cast<int>(sureY), lastY);
            shareX[i] = sureX - wholeX;
            shareY[i] = sureY - wholeY;
            at[i] = wholeY * line + wholeX * 3;
        }
        const Sample* samples = &(m_Source.GetBuffer()->*color);
        Sample near[4][kChunk];
        for (int i = 0; i < count; ++i) {
            const Sample* sample = samples + at[i];
            near[0][i] = sample[0], near[1][i] = sample[3];
            near[2][i] = sample[line], near[3][i] = sample[line + 3];
        }
        for (int i = 0; i < count; ++i) {
            // With 100 and 200 above, 300 and 400 below, and shares of 0.25 and 0.5, this gives
            // 125, 325 and finally 225. The result lies between the four samples, so it fits the
            // sample type.
            const double upper = near[0][i] * (1 - shareX[i]) + near[1][i] * shareX[i];
            const double lower = near[2][i] * (1 - shareX[i]) + near[3][i] * shareX[i];
            const double value = upper * (1 - shareY[i]) + lower * shareY[i];
            target[first + i].*color = static_cast<Sample>(std::is_integral_v<Sample> ? std::nearbyint(value) : value);
        }
    }

    Map m_Source;
    AberrationPlan m_Plan;
    double m_fToCornerX, m_fToCornerY, m_fCenterX, m_fCenterY;
};

// How the scale moves the corners.
struct ScaleEffect {
    double boost, step;

    // Estimates by how much the corner's radius changes, outward if the lens moves it outward,
    // else inward. Above a scale of 1 the factor is larger: by hand, a scale of 2 counts as about
    // 3.99 steps.
    double Growth(double corner, double scale) const {
        if (corner == kCorner) return 0;
        return (corner > kCorner ? step : -step) * (scale > 1 ? scale * (1 / boost + 1) : scale);
    }
};
constexpr ScaleEffect kAutomaticEffect = {4.003493299761767, 0.000583333310153686};
constexpr ScaleEffect kEffectByHand = {1.003493299761767, 0.000291666655076843};

// How many pixels lie between where the corners are and where their colour comes from.
double ReachOf(double corner, const FRect& area) {
    // For 4000 pixels and a ratio of 1.005 this is 2000.5 - 1999.5 * 1.005, about -9.0 and just
    // short of 9, which gives 8.
    const auto reach = [ratio = corner / kCorner](double size) {
        return std::floor(std::abs((size / 2 + 0.5) - (size / 2 - 0.5) * ratio));
    };
    return std::max(reach(area.GetCols()), reach(area.GetRows()));
}

// The scale that stays within reach, in tenths.
double LargestScale(double corner, double step, const FRect& area) {
    constexpr double kWanted = 25;
    const int half = area.GetCols() / 2;
    // The corner radius at which the formula in ReachOf gives 25 pixels for the width.
    const double wanted = kCorner * (half + 0.5 - kWanted) / (half - 0.5);
    return std::round(((wanted - corner) / step / 1.9124 - 0.1) * 10) / 10;
}

// Of `range`, the part that lies in a map of that size.
AberrationPlan PlanOf(const CACorrectionData& ca, const FSize& map, const FSize& picture, const FPoint& origin,
                      const FRect& range, float slope = kSlope) {
    AberrationPlan plan = {
        ShiftOf(&FColorFloat::r, ca, slope), ShiftOf(&FColorFloat::b, ca, slope), picture, origin,
        FRect(std::max(range.GetLeft(), 0), std::max(range.GetTop(), 0), std::min(range.GetRight(), map.GetCols()),
              std::min(range.GetBottom(), map.GetRows()))};
    // With a single column or row the half size would be 0, by which radii are divided, and there
    // would be no second pixel to mix with.
    if (std::min({picture.GetCols(), picture.GetRows(), map.GetCols(), map.GetRows()}) < 2) plan.m_rcRange.Empty();
    return plan;
}

template <class Pixel>
void Correct(const FPixmapTemplate<Pixel>& target, const FPixmapTemplate<Pixel>& source, const AberrationPlan& plan) {
    const Resampling<Pixel> resampling(source, plan);
    // Runs over all rows, not just those in the range, because WriteRow also copies the others to
    // the target.
    ForRowBands(static_cast<uint32_t>(source.GetRows()), kBands, [&](int first, int last) {
        for (int y = first; y <= last; ++y) resampling.WriteRow(y, target.GetRowPtr(y));
    });
}

template <class Pixel>
FSize SizeOf(const FPixmapTemplate<Pixel>& map) {
    return {map.GetCols(), map.GetRows()};
}

}  // namespace

// Returns how many pixels away, at most, the corners' colours are estimated to come from, the
// larger of red and blue. The scales are passed by reference and may come back lowered.
float preCACorrectionTiled(const FRect& area, float& redScale, float& blueScale, const LensDetails& lens,
                           CACorrectionData& ca) {
    SelectLens(lens, redScale, blueScale, ca);
    const FColorFloat* c = ca.m_acfCoefficients;
    // If the first coefficients are zero for every colour, there is nothing to correct with, so
    // the correction is switched off for later steps as well.
    if (c[0] == FColorFloat()) {
        FDebugPrintf("Misssing Coeffs No CA Correction done\n");
        ca.m_bEnabled = false;
        return 0;
    }
    if (ca.m_bEnabled) {
        FDebugPrintf("Lens Data Coefficients Red: [%lf %lf %lf %lf]\n", c[0].r, c[1].r, c[2].r, c[3].r);
        FDebugPrintf("Lens Data Coefficients Blue:[%lf %lf %lf %lf]\n", c[0].b, c[1].b, c[2].b, c[3].b);
    }

    constexpr double kFarthest = 15;
    const ScaleEffect& effect = ca.m_bAutomatic ? kAutomaticEffect : kEffectByHand;
    const auto prepare = [&](double corner, double amount, double growth, const char* color, float& scale) {
        // A scale of 0 counts as a corner that stays in place, whatever the lens data say.
        const double reach = ReachOf(amount == 0 ? kCorner : corner + growth, area);
        if (reach > kFarthest) {
            const double most = LargestScale(corner, effect.step, area);
            if (amount > most) amount = Limit(most, 0.0, 2.0);
            FDebugPrintf("Max reach %s%.0f is unreachable new scale set to %f \n", color, reach, amount);
            // The limits work on the amount alone; the sign that the scale came with is put back
            // here.
            scale = static_cast<float>(scale > 0 ? amount : -amount);
        }
        return static_cast<float>(reach);
    };
    const double red = std::abs(redScale), blue = ca.m_bAutomatic ? red : std::abs(blueScale);
    const double redCorner = RadiusOf(&FColorFloat::r, ca)(kCorner),
                 blueCorner = RadiusOf(&FColorFloat::b, ca)(kCorner);
    const float redReach =
        prepare(redCorner, red, effect.Growth(redCorner, red), ca.m_bAutomatic ? "" : "R:", redScale);
    const float blueReach =
        prepare(blueCorner, blue, ca.m_bAutomatic ? 0 : effect.Growth(blueCorner, blue), "B:", blueScale);
    return std::max(redReach, blueReach);
}

AberrationPlan PlanCACorrectionZt7(const FSize& size, const DevelopJob& job, const CACorrectionData& ca,
                                   uint32_t reduction) {
    const FRect &area = job.m_Geometry.m_rcReducedActive, &window = job.m_Geometry.m_rcHalfWindow;
    const int divisor = static_cast<int>(std::max(reduction, 1u));
    const FSize picture(area.GetCols() / divisor, area.GetRows() / divisor);
    const bool isPart = job.m_Settings.IsWindow();
    const FPoint map = isPart ? FPoint(window.GetLeft(), window.GetTop()) : FPoint();
    // Where the map's first pixel lies in the picture: an area starting at column 8 and a window
    // at 108 give 100. Without a window it is -8, as the map then starts 8 columns before the
    // picture.
    const FPoint origin(map.GetX() - area.GetLeft(), map.GetY() - area.GetTop());
    // A picture that touches the edge of the frame keeps its outermost pixels.
    const int inset = std::max(1 - std::min(area.GetLeft(), area.GetTop()), 0);
    // From here on in the map's coordinates. An area 4000 wide that starts at column 8, without a
    // window or an inset, covers columns 8 to 4007.
    int right = picture.GetCols() - inset - origin.GetX(), bottom = picture.GetRows() - inset - origin.GetY();
    // Beyond the edge of a part the picture goes on, unseen.
    if (isPart) right = std::min(right, size.GetCols() - 1), bottom = std::min(bottom, size.GetRows() - 1);
    // For a window inside the picture the left and top values are negative; PlanOf raises them to
    // 0.
    return PlanOf(ca, size, picture, origin, FRect(inset - origin.GetX(), inset - origin.GetY(), right, bottom));
}

void CACorrectionTransformZt7(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                              const FPixmapTemplate<FPixelClassFlt32RGB>& source, const DevelopJob& job,
                              const CACorrectionData& ca, uint32_t reduction) {
    Correct(target, source, PlanCACorrectionZt7(SizeOf(source), job, ca, reduction));
}

void CACorrectionTransformTiled(const FPixmapTemplate<FPixelClassFlt32RGB>& target,
                                const FPixmapTemplate<FPixelClassFlt32RGB>& source, const CACorrectionData& ca,
                                const FPoint& origin, const FRect& area) {
    // The whole tile is the range, but a colour that would come from outside the tile stays
    // uncorrected, so tiles need a margin if their edges are to be used.
    Correct(target, source,
            PlanOf(ca, SizeOf(source), SizeOf(area), FPoint(std::max(origin.GetX(), 0), std::max(origin.GetY(), 0)),
                   Whole(SizeOf(source))));
}

void CACorrectionTransform(const FPixmapTemplate<FPixelClass48SRGB>& image, const FRect& area, double columnMargins,
                           double rowMargins, const CACorrectionData& ca) {
    constexpr float kGentleSlope = 8;
    const int x = static_cast<int>(48 * columnMargins), y = static_cast<int>(32 * rowMargins);
    std::vector<FPixelClass48SRGB> pixels;
    // The image is corrected in place, so its rows are first copied, one directly after the other;
    // `before` reads from this copy, which must last until Correct returns.
    for (int row = 0; row < image.GetRows(); ++row)
        pixels.insert(pixels.end(), image.GetRowPtr(row), image.GetRowPtr(row) + image.GetCols());
    const FPixmapTemplate<FPixelClass48SRGB> before(pixels.data(), image.GetCols(), image.GetRows());
    Correct(
        image, before,
        PlanOf(ca, SizeOf(before), SizeOf(area), FPoint(-area.GetLeft(), -area.GetTop()),
               FRect(area.GetLeft() - x, area.GetTop() - y, area.GetRight() + x, area.GetBottom() + y), kGentleSlope));
    FDebugPrintf("CA Correction done with scale %f\n", ca.m_fRedScale);
}

// Works on radii instead of pixels and returns the radius to take each colour from, not a factor.
// By hand it uses the slope of 10, unlike CACorrectionTransform with its 8.
FColorFloat ScaleRaduis(const FColorFloat& lens, const FColorFloat& green, const FColorFloat& corner, bool automatic,
                        float redScale, float blueScale) {
    const auto scaled = [automatic](double at, double of, double end, float scale) {
        if (automatic) return ScaleAutomatic(at, of, scale);
        // If the lens leaves this colour's corner in place, the radius of green is returned, as
        // there is no direction to shift in.
        return end == kCorner ? of : ScaleByHand(at, ShiftByHand(end, scale), kSlope);
    };
    return {scaled(lens.r, green.r, corner.r, redScale), lens.g,
            scaled(lens.b, green.b, corner.b, automatic ? redScale : blueScale)};
}

}  // namespace FPixelProc2
