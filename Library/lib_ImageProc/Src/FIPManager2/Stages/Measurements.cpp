#include <algorithm>
#include <vector>

#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_PixelProc2/Src/CalculateAutoAdjustSettings/AutoAdjustMeasurement.h"
#include "Library/lib_PixelProc2/Src/Color/HsvConversion.h"
#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/Rationals.h"

// Measures what stage 3 delivered, before its tones are made: for automatic values around a point, for a colour that
// should be grey, and for the colour of a fringe.

using Image = FPixmapTemplate<FPixelClass48RGB>;

// The size of what is shown, turned as the picture is, in pixels as fine as the sensor's.
static FSize FullSizeOf(const FRect& shown, int degrees) {
    return degrees % 180 == 0 ? SizeOf(shown) : Swapped(SizeOf(shown));
}

const Image& IPManager2::RestoreFinished() {
    if (!m_Pictures.Restore(EImage::Stage3Out)) {
        throw StageFailure{ERROR_MEMORY, "IPManager2::RestoreFinished:Cache allocation failed."};
    }
    return *m_Pictures.MapOf<FPixelClass48RGB>(EImage::Stage3Out);
}

PictureOffset IPManager2::GetPlaceOf(const FPoint& point) const {
    const auto place = NormalizeOffsetsAtPiker(static_cast<float>(point.GetX()), static_cast<float>(point.GetY()),
                                               m_Job.m_Geometry.m_rcShown, m_Job.m_Settings.m_uiRotate);
    if (!place) throw StageFailure{ERROR_GEOMETRY, "IPManager2::GetPlaceOf: The point lies outside the picture."};
    return *place;
}

FColorFloat IPManager2::MeasureColorAt(const FPoint& point) {
    return CalculateMeanAround(RestoreFinished(), GetPlaceOf(point),
                               FullSizeOf(m_Job.m_Geometry.m_rcShown, m_Job.m_Settings.m_uiRotate));
}

void IPManager2::priCompleteAutoAdjust() {
    const FIPManagerRequest& request = *m_pCurrentRequest;
    FDebugPrintf("AutoExposure:\n");
    FDebugPrintf("pt from App: [X Y] [%f %f]\n", request.m_fPickedX, request.m_fPickedY);
    const Image& image = RestoreFinished();

    const int divisor = GetMeasuringDivisor(m_Job);
    const FSize full = FullSizeOf(m_Job.m_Geometry.m_rcShown, m_Job.m_Settings.m_uiRotate);
    const FSize size(std::max(full.GetCols() / divisor, 1), std::max(full.GetRows() / divisor, 1));
    constexpr unsigned int kTaps = 2;
    std::vector<FPixelClass48RGB> pixels(static_cast<size_t>(size.GetCols()) * static_cast<size_t>(size.GetRows()));
    Image copy(pixels.data(), size.GetCols(), size.GetRows());
    std::vector<unsigned char> tables(GetResizeScratchSize({image.GetCols(), image.GetRows()}, size, true, kTaps));
    ResizeImage(&copy, &image, true, RESIZE_LINEAR, kTaps, tables.data(), tables.size());
    if (m_Job.m_Settings.m_bBnW) {
        for (FPixelClass48RGB& pixel : pixels) pixel.b = pixel.r;  // there was film grain
    }

    Zt7StageAutoProcParams params;
    params.m_usColorMode = m_Job.m_Settings.m_usColorModeName;
    params.m_bBnW = m_Job.m_Settings.m_bBnW;
    params.m_rcAnalysis = Whole(size);
    if (m_Job.m_Settings.m_bPickedPoint) {
        params.m_Point = NormalizeOffsetsAtPiker(request.m_fPickedX, request.m_fPickedY, m_Job.m_Geometry.m_rcShown,
                                                 m_Job.m_Settings.m_uiRotate);
    }
    ComposedTones unused;
    TakeMeasured(SetUpAutoAdjustParams(copy, params, unused));
    m_pCurrentRequest->m_Status.m_uiState = FAsync::Complete;
}

void IPManager2::priCompleteGrayBalance() {
    const FPoint& point = m_pCurrentRequest->m_ptGrayBalance;
    FDebugPrintf("priCompleteGrayBalance: GBPt is [%d %d]\n", point.GetX(), point.GetY());
    const FColorFloat gains = GetGrayBalanceGains(MeasureColorAt(point), m_Job.m_Settings.m_bComposed);
    FDebugPrintf("Gray balance gains: [%f %f %f]\n", gains.r, gains.g, gains.b);

    // The window's next picture has them, whether or not the caller tells them again.
    for (tagAdjustmentParameters* record : {&m_pCurrentRequest->m_Result, m_pCurrentRequest->m_pParameterSet}) {
        record->usColorAdjustR = FLOAT2US(gains.r);
        record->usColorAdjustG = FLOAT2US(gains.g);
        record->usColorAdjustB = FLOAT2US(gains.b);
    }
    m_pCurrentRequest->m_bMeasured = true;
    m_pCurrentRequest->m_Status.m_uiState = FAsync::Complete;
}

void IPManager2::priCompleteDefringeHue() {
    const FPoint& point = m_pCurrentRequest->m_ptDefringe;
    FDebugPrintf("priCompleteDefringeHue: GBPt is [%d %d]\n", point.GetX(), point.GetY());
    const float hue = RGB2HSV(FColorFloat32(MeasureColorAt(point))).r;
    FDebugPrintf("Calculated Hue:%f\n", hue);

    // Each half of the hue circle has a correction of its own. The window keeps its hue, and that of the other half.
    const bool isFirst = hue < 0.5f;
    const auto hundredths = static_cast<uint16_t>((isFirst ? hue : hue - 0.5f) * 100);
    tagAdjustmentParameters &result = m_pCurrentRequest->m_Result, &set = *m_pCurrentRequest->m_pParameterSet;
    result.usDefringeHue1 = isFirst ? hundredths : kNoDefringeHue;
    result.usDefringeHue2 = isFirst ? kNoDefringeHue : hundredths;
    (isFirst ? set.usDefringeHue1 : set.usDefringeHue2) = hundredths;
    m_pCurrentRequest->m_bMeasured = true;
    m_pCurrentRequest->m_Status.m_uiState = FAsync::Complete;
}
