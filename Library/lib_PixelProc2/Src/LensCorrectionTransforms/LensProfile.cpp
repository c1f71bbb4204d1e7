#include "Library/lib_PixelProc2/Src/LensCorrectionTransforms/LensProfile.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>
#include <sstream>
#include <string>

#include "Library/lib_Strings/Src/FString.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace FPixelProc2 {

namespace {

// What the lens does at one setting. Rows are ordered by focal length, then f-number, then focus distance.
struct ProfileRow {
    float focalLength = 0, fNumber = 0, focusDistance = 0;
    FColorFloat coefficients[4];

    bool HasSetting(const ProfileRow& other) const {
        return focalLength == other.focalLength && fNumber == other.fNumber;
    }
};

// Line feeds end a line, with or without a carriage return before them.
std::istream& Getline(std::istream& text, std::string& line) {
    if (std::getline(text, line) && line.ends_with('\r')) line.pop_back();
    return text;
}

// Nothing for a damaged row.
std::optional<ProfileRow> ReadRow(const std::string& line) {
    constexpr double kLargestSetting = std::numeric_limits<float>::max();  // distances can be as good as infinite
    constexpr double kLargestCoefficient = 10;                             // those of a lens are near 1 or 0
    std::istringstream fields(line);
    std::string field;
    double values[11];
    for (int i = 0; i < 11; ++i) {
        if (!(fields >> field)) return {};
        values[i] = QEL_atof(field.c_str());
        if (!(std::abs(values[i]) <= (i < 3 ? kLargestSetting : kLargestCoefficient))) return {};
    }
    ProfileRow row{static_cast<float>(values[0]), static_cast<float>(values[1]), static_cast<float>(values[2]), {}};
    for (int k = 0; k < 4; ++k) row.coefficients[k] = {values[3 + k], 0, values[7 + k]};
    return row;
}

// Past the header, which has the number of rows.
long ReadHeader(std::istream& profile, bool log) {
    constexpr int kNameLine = 2, kVersionLine = 8, kRowsLine = 14, kLines = 17;
    std::string line, name, version;
    long rows = 0;
    for (int i = 1; i <= kLines && Getline(profile, line); ++i) {
        if (i == kNameLine) name = line;
        if (i == kVersionLine) version = line;
        if (i == kRowsLine) rows = std::strtol(line.c_str(), nullptr, 10);
    }
    if (log) FDebugPrintf("Lens Name: %.199s, Profile Version: %.9s\n", name.c_str(), version.c_str());
    return rows;
}

// The row between two focal lengths, or the nearer one where that makes no sense.
ProfileRow Interpolate(const ProfileRow& lower, const ProfileRow& upper, float focalLength) {
    constexpr double kImplausible = 1.1;
    const double toLower = focalLength - lower.focalLength, toUpper = upper.focalLength - focalLength;
    ProfileRow row;
    for (int k = 0; k < 4; ++k) {
        FColorFloat& c = row.coefficients[k];
        c = upper.coefficients[k] * (toLower / (toLower + toUpper)) +
            lower.coefficients[k] * (toUpper / (toLower + toUpper));
        if (c.r > kImplausible || c.b > kImplausible) return toUpper <= toLower ? upper : lower;
    }
    return row;
}

// The row for the capture, all 0 when the table has nothing near it.
ProfileRow FindRow(std::istream& profile, const LensDetails& lens, bool log) {
    std::optional<ProfileRow> found, lower, upper;
    std::string line;
    for (long left = ReadHeader(profile, log); left > 0 && Getline(profile, line); --left) {
        const std::optional<ProfileRow> row = ReadRow(line);
        if (!row || !(row->focusDistance >= lens.m_fFocusDistance)) continue;
        // The first row of a setting has the nearest distance, and the last setting the nearest f-number.
        const auto take = [&row](std::optional<ProfileRow>& kept) {
            if (!kept || !kept->HasSetting(*row)) kept = row;
        };
        if (row->focalLength > lens.m_fFocalLength) {
            constexpr float kTolerance = 0.5f;
            if (row->fNumber < lens.m_fFNumber + kTolerance && (!upper || upper->focalLength == row->focalLength))
                take(upper);
        } else if (row->fNumber <= lens.m_fFNumber) {
            take(row->focalLength == lens.m_fFocalLength ? found : lower);
            if (found && found->fNumber == lens.m_fFNumber) break;
        }
    }
    if (found) {
        if (log) {
            FDebugPrintf("Lens settings found in profile.\n FL: %f FN: %f FD: %f\n", found->focalLength, found->fNumber,
                         found->focusDistance);
        }
        return *found;
    }
    const ProfileRow none, &below = lower ? *lower : none, &above = upper ? *upper : none;
    if (log) {
        FDebugPrintf("Lens settings interpolated using\n FL1: %f FL2: %f FN: %f FD: %f\n", below.focalLength,
                     above.focalLength, above.fNumber, above.focusDistance);
    }
    return !upper ? below : !lower ? above : Interpolate(below, above, lens.m_fFocalLength);
}

}  // namespace

void SelectLens(const LensDetails& lens, float redScale, float blueScale, CACorrectionData& ca) {
    const bool wantsProfile = ca.m_bAutomatic && lens.m_uiMode == 0;
    if (wantsProfile && lens.m_pProfile) {
        std::istringstream profile(lens.m_pProfile);
        std::ranges::copy(FindRow(profile, lens, ca.m_bEnabled).coefficients, ca.m_acfCoefficients);
        return;
    }
    if (wantsProfile && ca.m_bEnabled) FDebugPrintf("SelectLens(): NULL pointer sent in lens data\n");
    const auto sizeOf = [](float scale) { return scale > 0 ? 1.0003 : scale < 0 ? 0.9997 : 1.0; };
    std::ranges::fill(ca.m_acfCoefficients, FColorFloat());
    ca.m_acfCoefficients[0] = {sizeOf(redScale), 0, sizeOf(blueScale)};
}

}  // namespace FPixelProc2
