#include "Library/lib_ImageProc/Src/FIPManager2/WorkGeometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"
#include "Library/lib_ImageProc/Src/FIPManager2/RequestSettings.h"
#include "Library/lib_ImageProc/Src/FReqManager.h"
#include "Library/lib_PixelProc2/Src/CamfileAccess.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Qel_Zt7_DLL/ParameterHandling.h"

namespace {

int Round(double x) { return static_cast<int>(x >= 0 ? x + 0.5 : x - 0.5); }

FSize SizeOf(FRect const& r) { return {r.GetCols(), r.GetRows()}; }
FRect Halved(FRect const& r) { return {r.GetLeft() / 2, r.GetTop() / 2, r.GetRight() / 2, r.GetBottom() / 2}; }
FSize Halved(FSize s) { return {s.GetCols() / 2, s.GetRows() / 2}; }

bool Contains(FRect const& outer, FRect const& inner) {
    return inner.GetLeft() >= outer.GetLeft() && inner.GetTop() >= outer.GetTop() &&
           inner.GetRight() <= outer.GetRight() && inner.GetBottom() <= outer.GetBottom();
}

FSize WorkFrame(SensorProfile const& profile, RequestSettings const& settings) {
    bool other = settings.m_uiCameraType != profile.cameraTypes[0] || settings.m_bCroppedReadout;
    return other ? profile.workFrameOther : profile.workFrame;
}

void LogRect(char const* name, FRect const& r) {
    FDebugPrintf("%s Rect: [Top Bottom Left Right]: [%d %d %d %d]\n", name, r.GetTop(), r.GetBottom(), r.GetLeft(),
                 r.GetRight());
}

}  // namespace

void WorkGeometry::Take(FIPManagerRequest& request, RequestSettings const& settings, FCamdata& calibration) {
    tagAdjustmentParameters const& record = *request.m_pParameterSet;
    SensorProfile const& profile = *request.m_pProfile;
    bool low = settings.IsLow();
    FRect const fullKeep = GetRectFromCamfile("KeepImageArea", calibration);
    FRect const fullActive = GetRectFromCamfile("ActiveImageArea", calibration);
    FRect const keep = low ? fullKeep : Halved(fullKeep);
    FRect const active = low ? fullActive : Halved(fullActive);

    // What the file says of its sensor is believed from here on.
    if (!profile.Serves(settings.m_uiCameraType)) {
        return request.m_Status.Fail(ERROR_REQUEST_TYPE, "IPManager2::priSetup: This camera is not for this engine.");
    }
    FSize frame = WorkFrame(profile, settings);
    if (keep.IsEmpty() || active.IsEmpty() || !Contains(keep, active) || keep.GetLeft() < 0 || keep.GetTop() < 0 ||
        keep.GetCols() > frame.GetCols() || keep.GetRows() > frame.GetRows()) {
        return request.m_Status.Fail(ERROR_CALIBRATION, "IPManager2::priSetup: Unusable image area.");
    }
    if (request.m_szOutput.GetCols() <= 0 || request.m_szOutput.GetRows() <= 0) {
        return request.m_Status.Fail(ERROR_GEOMETRY, "IPManager2::priSetup: Empty output.");
    }

    m_szWork = SizeOf(keep);
    m_szRaw = m_szWork;
    ChooseFrame(request, settings, keep, active);
    FDebugPrintf("Output Size: [Rows Cols]: [%d %d]\n", request.m_szOutput.GetRows(), request.m_szOutput.GetCols());
    LogRect("Active", m_rcReducedActive);
    LogRect("Keep", m_rcReducedKeep);
    LogRect("Trim", m_rcTrim);
    LogRect("Crop", request.m_rcImage);
    ReduceForISO(request, settings, calibration);

    FRect const whole(0, 0, request.m_szOutput.GetCols(), request.m_szOutput.GetRows());
    if (settings.m_bPickedPoint || request.m_rcImage == FRect(-1, -1, -1, -1)) request.m_rcImage = whole;
    if (settings.m_uiKind == MODE_NEXT_STRIP) request.m_uiFirstStageClass = RESTART_STAGE3;
    ChooseParts(request, settings);

    m_rcZoom = FRect(record.usZoomLeft, record.usZoomTop, record.usZoomRight, record.usZoomBottom);
    m_fZoom = static_cast<float>(SRAT2FLOAT(record.srValue101)) / 100.0f;
    m_iZoomDivisor = 1;
    m_bDCCropping = CalculateDCCropFlag(request.m_rcCrop, settings.m_bCroppedReadout, low);
    if (settings.m_bZoom) {
        CalculateRectSizeAtZoom(record, settings.m_uiRotate, fullKeep, fullActive, low);
    } else if (settings.m_bLoupeReq) {
        CalculateRectSizeAtLoupe(request.m_rcImage, fullActive, low);
    } else {
        m_rcWindow = fullKeep;
        m_szWindow = SizeOf(fullKeep);
        m_rcHalfWindow = low ? fullKeep : Halved(fullKeep);
        m_szHalfWindow = low ? m_szWindow : Halved(m_szWindow);
    }

    FRect window = m_rcWindow;
    if (settings.m_bLoupeReq) window.OffsetRect(fullActive.GetLeft(), fullActive.GetTop());
    if (window.IsEmpty() || !Contains(FRect(0, 0, fullKeep.GetRight(), fullKeep.GetBottom()), window)) {
        request.m_Status.Fail(ERROR_GEOMETRY, "IPManager2::priSetup: The window lies outside the image.");
    }
}

void WorkGeometry::ChooseFrame(FIPManagerRequest const& request, RequestSettings const& settings, FRect const& keep,
                               FRect const& active) {
    bool low = settings.IsLow();
    m_rcTrim = request.m_rcCrop;
    m_bTrimGrown = false;
    if (!settings.m_bReducedImageProc) {
        m_szReduced = m_szWork;
        m_rcReducedKeep = keep;
        m_rcReducedActive = active;
        m_szSharpL = low ? m_szWork : FSize(2 * m_szWork.GetCols(), 2 * m_szWork.GetRows());
        return;
    }

    // A preview's crop lies in the active area at full resolution, whatever the file says.
    int s = low ? 1 : 2;
    m_rcTrim = FRect(std::clamp(m_rcTrim.GetLeft(), 0, s * active.GetCols()),
                     std::clamp(m_rcTrim.GetTop(), 0, s * active.GetRows()),
                     std::clamp(m_rcTrim.GetRight(), 0, s * active.GetCols()),
                     std::clamp(m_rcTrim.GetBottom(), 0, s * active.GetRows()));
    FSize const output = request.m_szOutput;
    if (m_rcTrim.IsEmpty()) {
        m_rcTrim.Empty();
        CalcReducedRects(keep, active, output, m_rcReducedKeep, m_rcReducedActive);
    } else {
        // The whole active area is developed, so large that the crop comes out at the size asked for.
        int missingRows = active.GetRows() - (m_rcTrim.GetRows() + s - 1) / s;
        int missingCols = active.GetCols() - (m_rcTrim.GetCols() + s - 1) / s;
        m_bTrimGrown = missingRows != 0 || missingCols != 0;
        int cols = std::max(output.GetCols(), output.GetRows());
        int rows = std::min(output.GetCols(), output.GetRows());
        double addedCols = missingCols * (static_cast<double>(cols) / m_rcTrim.GetCols() * s);
        double addedRows = missingRows * (static_cast<double>(rows) / m_rcTrim.GetRows() * s);
        CalcReducedRects(keep, active, FSize(cols + Round(addedCols), rows + Round(addedRows)), m_rcReducedKeep,
                         m_rcReducedActive);
        int left = Round(m_rcReducedActive.GetLeft() + addedCols * 0.5);
        int top = Round(m_rcReducedActive.GetTop() + addedRows * 0.5);
        m_rcTrim = FRect(left, top, left + cols, top + rows);
    }
    m_szReduced = m_szSharpL = SizeOf(m_rcReducedKeep);
}

void WorkGeometry::ReduceForISO(FIPManagerRequest& request, RequestSettings const& settings, FCamdata& calibration) {
    m_uiISOReduction = 0;
    if (request.m_pParameterSet->uiOption84 != 0 ||
        settings.m_uiCameraType != request.m_pProfile->reductionCameraType) {
        return;
    }
    float iso = GetFloatFromCamfile("CaptureISO", calibration);
    m_uiISOReduction = iso >= 6400 ? 4 : iso >= 1600 ? 3 : iso >= 800 ? 2 : 0;
    if (m_uiISOReduction == 0) return;

    int factor = static_cast<int>(m_uiISOReduction);
    FSize& output = request.m_szOutput;
    if (IsOutputMode(settings.m_uiKind) || settings.m_uiKind == MODE_NEXT_STRIP) {
        output = FSize(std::max(output.GetCols() / factor, 1), std::max(output.GetRows() / factor, 1));
        request.m_uiFirstStageClass = std::min<uint32_t>(request.m_uiFirstStageClass, RESTART_STAGE3);
    } else if (settings.m_uiKind == MODE_DEVELOP || settings.m_uiKind == MODE_DEVELOP_12) {
        int cols = m_rcTrim.GetCols() / factor;
        int rows = m_rcTrim.GetRows() / factor;
        if (settings.m_bPickedPoint && settings.m_uiRotate % 180 != 0) std::swap(cols, rows);
        if (cols > 0 && rows > 0 && (output.GetCols() > cols || output.GetRows() > rows)) output = FSize(cols, rows);
    }
}

void WorkGeometry::ChooseParts(FIPManagerRequest& request, RequestSettings const& settings) {
    constexpr int kLongest = 10000;
    bool upright = settings.m_uiRotate % 180 == 0;
    FSize const output = request.m_szOutput;
    int width = upright ? output.GetCols() : output.GetRows();
    int height = upright ? output.GetRows() : output.GetCols();
    bool writesOutput = IsOutputMode(settings.m_uiKind) || settings.m_uiKind == MODE_NEXT_STRIP;
    m_bLargeOutput = width > kLongest;
    m_bStripOutput =
        !m_bLargeOutput && (width > m_szSharpL.GetCols() || (writesOutput && height > m_szSharpL.GetRows()));

    // The output may have shrunk since the front end counted its strips.
    uint32_t rows = static_cast<uint32_t>(output.GetRows());
    if (request.m_uiStripCount > 1) {
        request.m_uiStripCount = (rows + request.m_uiStripRows - 1) / request.m_uiStripRows;
    }
    uint64_t bytes = OutputBytes(static_cast<uint32_t>(output.GetCols()), rows, request.m_uiOutputBitDepth);
    m_bSplitOutput = request.m_pProfile->splitByBuffer && request.m_uiStripCount > 1 &&
                     request.m_ullOutputBufferSize != 0 && bytes > request.m_ullOutputBufferSize;
    if (InParts()) {
        request.m_uiFirstStageClass = RESTART_TONE;
    } else {
        request.m_uiStripCount = 1;  // it can be delivered whole
    }
    FDebugPrintf(InParts() ? "Outputting a Super HI or Double size image\n" : "Outputting a regular size image\n");
}

void WorkGeometry::CalculateRectSizeAtLoupe(FRect const& image, FRect const& active, bool low) {
    constexpr int kMargin = 20;
    m_iLoupeMargin = kMargin;
    // Where the picture ends, the other side gives what this one lacks.
    int left = kMargin, top = kMargin, right = kMargin, bottom = kMargin;
    if (image.GetLeft() < kMargin) left = 0, right = 2 * kMargin;
    if (image.GetTop() < kMargin) top = 0, bottom = 2 * kMargin;
    if (image.GetRight() > active.GetCols() - kMargin) left = 2 * kMargin, right = 0;
    if (image.GetBottom() > active.GetRows() - kMargin) top = 2 * kMargin, bottom = 0;
    m_rcLoupeMargin = FRect(left, top, right, bottom);
    m_rcWindow =
        FRect(image.GetLeft() - left, image.GetTop() - top, image.GetRight() + right, image.GetBottom() + bottom);
    SetWindowSizes(low);
}

void WorkGeometry::CalculateRectSizeAtZoom(tagAdjustmentParameters const& record, uint16_t rotate, FRect const& keep,
                                           FRect const& active, bool low) {
    m_iZoomDivisor = m_fZoom > 0 && m_fZoom < 1 ? static_cast<int>(1 / m_fZoom + 0.5f) : 1;
    int s = m_iZoomDivisor;
    FRect const display(record.usOption122 * s, record.usOption123 * s, record.usOption124 * s, record.usOption125 * s);

    // The wanted part with a margin for the filters, its size even and then a multiple of 128.
    constexpr int kMargin = 10, kBlock = 128;
    FRect grown(record.usZoomLeft * s - kMargin, record.usZoomTop * s - kMargin, record.usZoomRight * s + kMargin,
                record.usZoomBottom * s + kMargin);
    if (grown.GetRows() % 2) grown.SetTop(grown.GetTop() + 1);
    if (grown.GetCols() % 2) grown.SetLeft(grown.GetLeft() + 1);
    auto toBlock = [](int n) { return n > 0 ? (n + kBlock - 1) / kBlock * kBlock : n / kBlock * kBlock; };
    int dy = std::abs(toBlock(grown.GetRows()) - grown.GetRows()) / 2;
    int dx = std::abs(toBlock(grown.GetCols()) - grown.GetCols()) / 2;
    grown.Set(grown.GetLeft() - dx, grown.GetTop() - dy, grown.GetRight() + dx, grown.GetBottom() + dy);
    int left = std::max(display.GetLeft() - grown.GetLeft(), 0);
    int right = std::max(grown.GetRight() - display.GetRight(), 0);
    int top = std::max(display.GetTop() - grown.GetTop(), 0);
    int bottom = std::max(grown.GetBottom() - display.GetBottom(), 0);

    // The same in the sensor's orientation and place.
    int f = m_uiISOReduction ? static_cast<int>(m_uiISOReduction) : 1;
    int width = m_rcTrim.GetCols() / f;
    int height = m_rcTrim.GetRows() / f;
    int originX = static_cast<int>(std::ceil(static_cast<float>(m_rcTrim.GetLeft()) / f)) + active.GetLeft();
    int originY = static_cast<int>(std::ceil(static_cast<float>(m_rcTrim.GetTop()) / f)) + active.GetTop();
    FRect turned = display;
    FRect margins(left, top, right, bottom);
    if (rotate == 90) {
        turned.Set(display.GetTop(), height - display.GetRight(), display.GetBottom(), height - display.GetLeft());
        margins.Set(top, right, bottom, left);
    } else if (rotate == 180) {
        turned.Set(width - display.GetRight(), height - display.GetBottom(), width - display.GetLeft(),
                   height - display.GetTop());
        margins.Set(right, bottom, left, top);
    } else if (rotate == 270) {
        turned.Set(width - display.GetBottom(), display.GetLeft(), width - display.GetTop(), display.GetRight());
        margins.Set(bottom, left, top, right);
    }
    int x0 = originX - margins.GetLeft() + turned.GetLeft();
    int y0 = originY - margins.GetTop() + turned.GetTop();
    int x1 = originX + margins.GetRight() + turned.GetRight();
    int y1 = originY + margins.GetBottom() + turned.GetBottom();

    // Its corner on a grid of 64; it grows by one cell each way.
    constexpr int kGrid = 64;
    int a = x0 % kGrid, b = y0 % kGrid;
    x0 -= a, y0 -= b, x1 += kGrid - a, y1 += kGrid - b;

    // Into the kept area: moved first, cut only where it is larger.
    auto hold = [](int& first, int& last, int lowest, int highest) {
        if (first < lowest) last += lowest - first, first = lowest;
        if (last > highest) first -= last - highest, last = highest;
        first = std::clamp(first, lowest, highest);
        last = std::clamp(last, lowest, highest);
    };
    hold(y0, y1, keep.GetTop(), keep.GetBottom());
    hold(x0, x1, keep.GetLeft(), keep.GetRight());
    m_rcWindow = FRect(x0, y0, x1, y1);
    SetWindowSizes(low);
}

void WorkGeometry::SetWindowSizes(bool low) {
    m_szWindow = SizeOf(m_rcWindow);
    m_rcHalfWindow = low ? m_rcWindow : Halved(m_rcWindow);
    m_szHalfWindow = low ? m_szWindow : Halved(m_szWindow);
    m_szReduced = m_szHalfWindow;
    m_szSharpL = m_szWindow;
}

bool WorkGeometry::CalculateDCCropFlag(FRect const& crop, bool croppedReadout, bool low) {
    if (croppedReadout || crop.IsEmpty()) return false;
    struct Proportion {
        int percent;        // columns by rows
        int left, lowLeft;  // the crop begins here at the earliest
    };
    constexpr Proportion kProportions[] = {{232, 1, 1},     {233, 1, 1},     {177, 1, 1},
                                           {150, 1, 1},     {149, 1, 1},     {133, 345, 177},
                                           {132, 345, 177}, {123, 521, 265}, {100, 1033, 521}};
    int percent = static_cast<int>(static_cast<double>(crop.GetCols()) / crop.GetRows() * 100.0);
    for (Proportion const& p : kProportions) {
        if (p.percent == percent) return crop.GetLeft() >= (low ? p.lowLeft : p.left);
    }
    return false;
}
