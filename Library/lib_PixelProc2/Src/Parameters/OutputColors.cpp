/*
 * Prepares the colour matrices, gains and table views with which a picture is put out.
 * GetOutputMatrices limits the slider, builds the saturation matrix and multiplies it with the
 * conversion to the target space; GetOutputGains turns the colour adjustment into gains or, for
 * monochrome, into a tone. Nothing is kept between calls.
 */
#include "Library/lib_PixelProc2/Src/Parameters/OutputColors.h"

#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

constexpr FColorMatrix kIdentity = {1, 0, 0, 0, 1, 0, 0, 0, 1};

// From the working space, 2. Null for a space that has no matrix.
const FColorMatrix* ConversionTo(FColorSpace target) {
    // Each row adds up to 1 within 0.0005, so greys stay grey. The array is static because the
    // caller gets a pointer into it.
    static constexpr struct {
        FColorSpace space;
        FColorMatrix matrix;
    } kConversions[] = {
        {3, {0.715162633, 0.28483729, 0.0000294, -0.0000408, 0.999979, -0.0000327, -0.0000616, 0.041159, 0.95904}},
        {11, {0.52936, 0.330103, 0.140661, 0.098388, 0.873463, 0.028098, 0.016851, 0.117711, 0.865681}},
        {4, {0.934265, 0.07681, -0.0108, -0.02358, 1.040158, -0.01688, -0.00089, -0.03198, 1.033345}},
        {8, {0.874523, 0.102517, 0.02341, -0.02655, 1.049388, -0.02306, -0.00645, -0.02812, 1.034885}}};
    for (const auto& [space, matrix] : kConversions) {
        if (space == target) return &matrix;
    }
    return nullptr;
}

void Log(const char* name, const FColorFloat& gains) {
    FDebugPrintf("%s Gains:[%f %f %f]\n", name, gains.r, gains.g, gains.b);
}

}  // namespace

// Each row adds up to 1 for any k, which keeps greys as they are: at 1.5 the first row is 1.3505,
// -0.2935, -0.057.
FColorMatrix GetSaturationMatrix(double k) {
    constexpr double r = 0.299, g = 0.587, b = 0.114;
    const double rest = 1 - k;
    return {r + (1 - r) * k, g * rest, b * rest, r * rest,       g + (1 - g) * k,
            b * rest,        r * rest, g * rest, b + (1 - b) * k};
}

OutputMatrices GetOutputMatrices(double saturation, FColorSpace source, FColorSpace target, bool composed) {
    const double k = 1 + Limit(saturation, -2.0, 2.0) / 2;
    // The slider's -2 to 2 has become 0 to 2 in k. A composed picture gets more: 1 / 0.7, about
    // 1.43, with the slider at 0.
    OutputMatrices matrices = {GetSaturationMatrix(composed ? k / 0.7 : k), kIdentity, kIdentity};
    if (source == target) {
        matrices.m_mtxOutput = matrices.m_mtxSaturation;
    } else {
        FDebugPrintf("Converting colorspace from type %d to %d\n", static_cast<int>(source), static_cast<int>(target));
        if (const FColorMatrix* conversion = ConversionTo(target)) {
            matrices.m_mtxConversion = *conversion;
            matrices.m_mtxOutput = matrices.m_mtxSaturation * *conversion;
        }
    }
    FDebugPrintf("FIPEngine2::priProcessZt7Stage4 mOut:\n");
    for (const double* row = matrices.m_mtxOutput.m; row != matrices.m_mtxOutput.m + 9; row += 3) {
        FDebugPrintf("%2.3f %2.3f %2.3f\n", row[0], row[1], row[2]);
    }
    return matrices;
}

FColorFloat GetOutputGains(const FColorFloat& adjustment, bool monochrome, bool composed) {
    // An adjustment that is all zero or not finite counts as none.
    const bool usable = IsFinite(adjustment) && adjustment != FColorFloat();
    FColorFloat gains = usable ? adjustment : FColorFloat(1);
    if (monochrome) {
        Log("Toning", gains);
        const FColorFloat32 c(gains);
        // The weights of Cb and of Cr cancel out, so three equal gains give no tint: 1, 1, 1
        // becomes 1, 0, 0.
        gains = FColorFloat32(0.299f * c.r + 0.587f * c.g + 0.114f * c.b, -0.169f * c.r - 0.331f * c.g + 0.5f * c.b,
                              0.5f * c.r - 0.419f * c.g - 0.081f * c.b);
        Log("Toning", gains);
        return gains;
    }
    if (composed) {
        // The exponent is 1 / 2.4, so a gain meant for linear values becomes the one for values
        // encoded with that power: 2 turns into about 1.335.
        auto decode = [](double gain) { return std::pow(static_cast<float>(gain), 0.41666666f); };
        gains = {decode(gains.r), decode(gains.g), decode(gains.b)};
    }
    Log("Color adjust", gains);
    return gains;
}

// The two tone arrays need 3 x 65,536 entries, one plane after the other; the remaining three need
// 65,536.
OutputTables::OutputTables(const uint16_t* tone, const uint16_t* toneCurveEditor, const int32_t* retinex,
                           const uint16_t* gamma, const uint16_t* ungamma)
    : m_Tone(tone, tone + kSize, tone + 2 * kSize, kSize),
      m_ToneCurveEditor(toneCurveEditor, toneCurveEditor + kSize, toneCurveEditor + 2 * kSize, kSize),
      m_Retinex(retinex, kSize),
      m_Gamma(gamma, kSize),
      m_Ungamma(ungamma, kSize) {}
