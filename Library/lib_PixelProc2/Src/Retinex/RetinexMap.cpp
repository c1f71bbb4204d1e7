/*
 * Turns a linear RGB picture into a map of logarithmic light corrections and suggests a strength
 * for it. Luma goes through a logarithm table, a wide filter finds each pixel's surroundings, and
 * the same filter over the squared distances from them gives a local deviation. The last pass
 * combines all three planes, so each step needs the one before it complete. Rows run in parallel
 * within a step, and a cancel is heeded only in the first and last pass over the rows.
 */
#include "Library/lib_PixelProc2/Src/Retinex/RetinexMap.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Retinex/PyramidFilter.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

namespace {

// The tables are arrays, as vectors would be freed when the program exits, while a develop may still go on.

// 1024 x the natural logarithm, lifted a little near black.
const std::array<int16_t, 262144>& LogTable() {
    static const std::array<int16_t, 262144> table = [] {
        std::array<int16_t, 262144> logs;
        // Entry 0 is 1024 * ln(30), rounded to 3483, and the last is about 12776, so int16_t holds
        // them all.
        for (size_t i = 0; i < logs.size(); ++i)
            logs[i] = static_cast<int16_t>(CutHalfUp(1024 * std::log(static_cast<double>(i + 30))));
        return logs;
    }();
    return table;
}

// The square root of a variance, at least 256 = 8 x 32.
const std::array<int16_t, 32768>& DeviationTable() {
    static const std::array<int16_t, 32768> table = [] {
        std::array<int16_t, 32768> roots;
        // The index is a squared distance divided by 1024, and 32 is the root of 1024, so the
        // result is back in the unit of the logarithms: a distance of 1024 gives index 1024 and a
        // deviation of 1056.
        for (size_t i = 0; i < roots.size(); ++i)
            roots[i] = static_cast<int16_t>(CutHalfUp(32 * std::sqrt(static_cast<double>(i + 64))));
        return roots;
    }();
    return table;
}

// Runs `row(y)` for all rows until the flag is set; tells whether it got to the end.
template <class Row>
bool ForRows(int rows, const std::atomic<bool>* cancel, const Row& row) {
    ForRowBands(static_cast<uint32_t>(rows), NumSysCores(), [&](int first, int last) {
        // The flag is read before each row, so rows already begun are finished.
        for (int y = first; y <= last && !(cancel && *cancel); ++y) row(y);
    });
    return !(cancel && *cancel);
}

// From the capture's brightness and the contrast of its surroundings.
double SuggestStrength(const RetinexCapture& capture, int darkest, int brightest) {
    if (capture.m_dExposureTime >= 1 || capture.m_iISO > 799) return 0;
    double brightness = 0;  // APEX
    // Without usable capture data brightness stays 0, which makes contrast and strength 0 too.
    if (capture.m_dExposureTime > 1e-5 && capture.m_dFNumber >= 0.5 && capture.m_iISO > 0)
        brightness = std::log2(capture.m_dFNumber * capture.m_dFNumber / capture.m_dExposureTime) -
                     std::log2(capture.m_iISO / 3.125);
    // The range comes in about 1/1024 of a logarithm, hence the exponentials. At f/8, 1/125 s and
    // ISO 100 brightness is 12.97 - 5 = 7.97; with a range from -2000 to 1000 contrast is 20.6 and
    // the strength 0.08 * ln(21.6) = 0.25, rounded to 0.2.
    const double contrast = (std::exp(0.001 * brightest) - std::exp(0.001 * darkest)) * brightness;
    const double strength = (capture.m_iISO <= 399 ? 0.08 : 0.04) * std::log(1 + std::max(contrast, 0.0));
    return CutHalfUp(strength * 10) / 10.0;
}

}  // namespace

double FPixelProc2::GenerateRetinexLogGain(const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                                           const FPixmapTemplate<FPixelClass16SMono>& map,
                                           const RetinexCapture& capture, MEM_INFO& memory,
                                           const std::atomic<bool>* cancel) {
    const int cols = image.GetCols(), rows = image.GetRows();
    if (cols < 2 || rows < 2) {
        // A map of 0 selects the table entry that holds unity, so such a picture keeps its
        // brightness.
        for (int y = 0; y < rows; ++y) std::fill_n(map.GetRowPtr(y), cols, FPixelClass16SMono{0});
        return 0;
    }
    RetinexPlanes planes(memory);
    const RetinexPlane luma = planes.Make(cols, rows), surroundings = planes.Make(cols, rows),
                       deviation = planes.Make(cols, rows);

    const double gain = capture.m_dDivisor > 0 ? 1 / capture.m_dDivisor : capture.m_iISO / 100.0;
    const int16_t* logs = LogTable().data();
    bool going = ForRows(rows, cancel, [&](int y) {
        const FPixelClassFlt32RGB* in = image.GetRowPtr(y);
        FPixelClass16SMono* out = luma.GetRowPtr(y);
        for (int x = 0; x < cols; ++x) {
            const double light = (0.25 * in[x].r + 0.65 * in[x].g + 0.1 * in[x].b) * gain;
            out[x] = logs[static_cast<int>(Limit(light, 0.0, 262143.0))];
        }
    });
    if (!going) return 0;

    const PlaneRange range = PyramidFilter(luma, surroundings, memory);
    ForRows(rows, nullptr, [&](int y) {
        const FPixelClass16SMono *own = luma.GetRowPtr(y), *around = surroundings.GetRowPtr(y);
        FPixelClass16SMono* out = deviation.GetRowPtr(y);
        for (int x = 0; x < cols; ++x) {
            const int apart = own[x] - around[x];
            // The largest distance in the table, about 9293, squares without overflow in int, but
            // a 1024th of it can exceed int16_t and is capped.
            out[x] = static_cast<int16_t>(std::min(apart * apart / 1024, 32767));
        }
    });
    PyramidFilter(deviation, deviation, memory);
    const int16_t* deviations = DeviationTable().data();
    ForRows(rows, nullptr, [&](int y) {
        FPixelClass16SMono* row = deviation.GetRowPtr(y);
        // A negative sample would index before the table. The table's least value, 256, also keeps
        // the division by the deviation below from meeting 0.
        for (int x = 0; x < cols; ++x) row[x] = deviations[std::max<int>(row[x], 0)];
    });
    const int meanStdDev = ImageMean(deviation);
    FDebugPrintf("ImageMean called, meanStdDev = %d\n", meanStdDev);

    // What a pixel would be in a picture whose surroundings are equally bright, less what it is.
    const double scale = 1024 * std::sqrt(meanStdDev / 1024.0);
    const int mean = ImageMean(luma);
    // Halfway from the mean to the constant, plus 512: a mean of 6000 gives 6000 + 892 = 6892.
    const int middle = mean + static_cast<int>((6761.438964354475 - mean) * 0.5 + 512);
    going = ForRows(rows, cancel, [&](int y) {
        const FPixelClass16SMono *own = luma.GetRowPtr(y), *around = surroundings.GetRowPtr(y),
                                 *spread = deviation.GetRowPtr(y);
        FPixelClass16SMono* out = map.GetRowPtr(y);
        // With middle 6892, scale 640 and spread 400, a pixel of 5000 in surroundings of 5200 gets
        // -200 * 640 / 400 + 1892 = 1572, a positive value as it is dark.
        for (int x = 0; x < cols; ++x)
            out[x] =
                static_cast<int16_t>(static_cast<int>((own[x] - around[x]) * scale / spread[x] - (own[x] - middle)));
    });
    return going ? SuggestStrength(capture, range.m_iMinimum - middle, range.m_iMaximum - middle) : 0;
}
