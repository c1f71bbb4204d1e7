/*
 * Turns white-balance settings and colour temperatures into what development needs, by way of the
 * calibration data. A named setting is read from the camera's code and then matched to a name that
 * has gains. A temperature instead picks an interpolated table row, whose colour becomes the gains
 * and whose matrix is corrected for that temperature. The look of a colour mode is a separate step
 * that changes a finished matrix in place.
 */
#include "Library/lib_PixelProc2/Src/Parameters/WhiteBalance.h"

#include <algorithm>
#include <iterator>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_Strings/Src/FPropTree.h"

FUnicodeStr GetWBShootingFromCamfile(const FCamdata& data) {
    constexpr const char* kNames[] = {"Auto",        "Auto",  "Sunlight", "Shade", "Overcast", "Incandescent",
                                      "Fluorescent", "Flash", "Custom",   "Auto",  "AutoLSP",  "ColorTemp"};
    // Code 2 gives "Sunlight" and 11 "ColorTemp"; 12 and above fall back to "Auto".
    unsigned int code = GetUint8FromCamfile("WhiteBalance", data, 1);
    return code < std::size(kNames) ? kNames[code] : "Auto";
}

FUnicodeStr GetWBSynonym(const FUnicodeStr& setting) {
    if (setting.StrICmp("Daylight") == 0) return "Sunlight";
    if (setting.StrICmp("Sunlight") == 0) return "Daylight";
    return setting;
}

FUnicodeStr GetWBDevelopedFromCamfile(const FUnicodeStr& setting, const FCamdata& data) {
    FUnicodeStr name = setting == "Monochrome" ? "Auto" : setting;
    FPropList gains(nullptr, "Qd1_WBGains");
    data.ReadPropList("WhiteBalanceGains", &gains);
    // The synonym is returned without a check that it has gains itself. If no pairs were read at
    // all, the name stays as it is.
    return gains.GetPropPairs() && gains.GetStrPropValue(name, "").IsEmpty() ? GetWBSynonym(name) : name;
}

FPixelProc2::ColorTempTableInfo InterpolateColorTempTable(std::span<const FPixelProc2::ColorTempTableInfo> rows,
                                                          float kelvin) {
    // Written as a negation so that NaN takes the first row too. Past this line a row below the
    // temperature exists, which next[-1] relies on.
    if (!(kelvin > rows.front().m_fKelvin)) return rows.front();
    auto next = std::ranges::find_if(rows, [&](const auto& row) { return row.m_fKelvin > kelvin; });
    if (next == rows.end()) return rows.back();
    const FPixelProc2::ColorTempTableInfo &below = next[-1], &above = *next;
    // The weight of the lower row: between 5000 and 6000, a temperature of 5250 gives 0.75. The
    // divisor is above zero, since below is at most kelvin and above is greater.
    float w = (above.m_fKelvin - kelvin) / (above.m_fKelvin - below.m_fKelvin);
    return {w * below.m_fKelvin + (1 - w) * above.m_fKelvin, below.m_cfGains * w + above.m_cfGains * (1 - w),
            below.m_mtxColor * w + above.m_mtxColor * (1 - w)};
}

// What turns the matrix of a temperature's row into the camera's own, between three breakpoints in mired.
static FColorMatrix AdjustmentAt(float mired, const FCamdata& data) {
    const std::array<FColorMatrix, 3> at = CreatColorTempAdjustColorMatrix("AdjustColorMatrix", data);
    const FColorFloat32 breakpoints(GetFColorFloatFromCamfile("Index_AdjustColorMatrix", data));
    auto between = [&](float low, float high, const FColorMatrix& atLow, const FColorMatrix& atHigh) {
        // The weight of the lower breakpoint: 1 at low, 0 at high. Under the first breakpoint it
        // exceeds 1, so the line through the first two matrices is carried on.
        float w = (high - mired) / (high - low);
        return atLow * w + atHigh * (1 - w);
    };
    if (mired < breakpoints.g) return between(breakpoints.r, breakpoints.g, at[0], at[1]);
    if (mired < breakpoints.b) return between(breakpoints.g, breakpoints.b, at[1], at[2]);
    return at[2];
}

WhiteBalance CalculateWBGainCCMatrixFromColorTemperature(double kelvin, const FCamdata& data) {
    const float temperature = static_cast<float>(kelvin);
    const FPixelProc2::ColorTempTableInfo row =
        InterpolateColorTempTable(CreatColorTempTableInfo("ColorTempTableInfo", data), temperature);

    // The row's colour as a chromaticity, taken to the camera's white.
    const FColorFloat32& q = row.m_cfGains;
    float sum = q.r + q.g + q.b;
    // The 1 in third place lets a 3 x 3 matrix shift the point as well; dividing by xyz.b
    // afterwards brings it back to x and y.
    FColorFloat32 xyz((q.r - q.g) / sum, q.g / sum, 1);
    xyz = CreatColorTempMatrix("AdjustWhitebalanceMatrix02", data)[1] * xyz;
    xyz = CreatColorTempMatrix("AdjustWhitebalanceMatrix01", data)[1] * xyz;
    float x = xyz.r / xyz.b, y = xyz.g / xyz.b;
    // Back to ratios against green. Were both matrices the identity, a colour of 2, 4, 2 would
    // give x = -0.25 and y = 0.5, so red and blue are 0.5 and the gains 2, 1, 2 before AGain.
    float red = (x + y) / y, blue = (1 - (x + y) - y) / y;
    // The table goes by kelvin but the adjustment by mired: 5000 K is 200.
    return {FColorFloat(FColorFloat32(1 / red, 1, 1 / blue)) * GetFColorFloatFromCamfile("AGain", data),
            row.m_mtxColor * AdjustmentAt(1000000 / temperature, data)};
}

double GetColorModeContrastCompensation(FColorMatrix& matrix, const FUnicodeStr& colorMode, const FCamdata& data) {
    auto entryOf = [&](const char* name) {
        FPropList list(nullptr, name);
        data.ReadPropList(name, &list);
        return list.GetStrPropValue(colorMode, "");
    };
    // Two lookups: the list gives the name of an entry for this mode, and that entry holds the
    // values.
    FColorMatrix look = GetColorMatrixFromCamfile(entryOf("ColorModeCompensations").GetASCIIString(), data);
    // A zero in the first element counts as no matrix, and the caller's stays unchanged; the
    // contrast is read in either case.
    if (look.m[0] != 0) matrix = matrix * look;
    return GetFloatFromCamfile(entryOf("ColorModeContrastCompensations").GetASCIIString(), data);
}
