#include "Library/lib_ImageProc/Src/JobGeometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Library/lib_ImageProc/Src/FBitMapWriter.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/Rationals.h"
#include "interface/HighISO.h"

namespace {

constexpr char kOutOfBounds[] = "IPManager2::priStage3ProcessZt7: Cropping rectangle out of bounds.";

int Round(double x) { return static_cast<int>(std::lround(x)); }

bool WritesOutput(const RequestSettings& settings) {
    return IsOutputMode(settings.m_uiKind) || settings.m_uiKind == MODE_NEXT_STRIP;
}

// Where a rectangle lies when its picture is turned clockwise.
FRect Turned(const FRect& r, FSize picture, int degrees) {
    int columns = picture.GetCols(), rows = picture.GetRows();
    switch (degrees) {
        case 90:
            return {rows - r.GetBottom(), r.GetLeft(), rows - r.GetTop(), r.GetRight()};
        case 180:
            return {columns - r.GetRight(), rows - r.GetBottom(), columns - r.GetLeft(), rows - r.GetTop()};
        case 270:
            return {r.GetTop(), columns - r.GetRight(), r.GetBottom(), columns - r.GetLeft()};
        default:
            return r;
    }
}

// Whether the crop has one of the listed proportions and lies far enough from the left.
bool CalculateDCCropFlag(const FRect& crop, const RequestSettings& settings) {
    struct Proportion {
        int percent;        // columns by rows
        int left, lowLeft;  // the crop begins here at the earliest
    };
    constexpr Proportion kProportions[] = {{232, 1, 1},     {233, 1, 1},     {177, 1, 1},
                                           {150, 1, 1},     {149, 1, 1},     {133, 345, 177},
                                           {132, 345, 177}, {123, 521, 265}, {100, 1033, 521}};
    if (settings.m_bCroppedReadout || crop.IsEmpty()) return false;
    int percent = static_cast<int>(static_cast<double>(crop.GetCols()) / crop.GetRows() * 100.0);
    for (const Proportion& p : kProportions) {
        if (p.percent == percent) return crop.GetLeft() >= (settings.IsLow() ? p.lowLeft : p.left);
    }
    return false;
}

void LogRect(const char* name, const FRect& r) {
    FDebugPrintf("%s Rect: [Top Bottom Left Right]: [%d %d %d %d]\n", name, r.GetTop(), r.GetBottom(), r.GetLeft(),
                 r.GetRight());
}

// Works out a geometry step by step.
class GeometryChoice : public WorkGeometry {
public:
    GeometryChoice(const FIPManagerRequest& request, const RequestSettings& settings, const FCamdata& calibration)
        : m_Request(request), m_Settings(settings), m_Calibration(calibration) {}

    void Take();

private:
    void TakeAreas();
    void ChooseISOReduction();
    void ChooseFrame();
    FRect PlaceInFrame(FSize size) const;
    void ReduceForISO();
    FSize GetSizeAtHighISO(int reach) const;  // of a preprocessed picture with so much around what it shows
    void ChooseImage();
    void ChooseParts();
    void ChooseWindow();
    FRect CalculateRectSizeAtLoupe(const FRect& image) const;
    FRect CalculateRectSizeAtZoom(const tagAdjustmentParameters& record, int rotate);
    void ChooseCut();
    void ChooseShown();

    const FIPManagerRequest& m_Request;
    const RequestSettings& m_Settings;
    const FCamdata& m_Calibration;
};

void GeometryChoice::Take() {
    TakeAreas();
    m_rcCrop = m_Request.m_rcCrop;
    m_szOutput = m_Settings.m_bLoupeReq ? SizeOf(m_rcActive) : m_Request.m_szOutput;
    if (Whole(m_szOutput).IsEmpty()) throw StageFailure{ERROR_GEOMETRY, "IPManager2::priSetup: Empty output."};

    ChooseISOReduction();
    ChooseFrame();
    FDebugPrintf("Output Size: [Rows Cols]: [%d %d]\n", m_szOutput.GetRows(), m_szOutput.GetCols());
    LogRect("Active", m_rcReducedActive);
    LogRect("Keep", m_rcReducedKeep);
    LogRect("Trim", m_rcTrim);
    LogRect("Crop", m_Request.m_rcImage);
    ReduceForISO();
    ChooseImage();
    ChooseParts();
    m_bDCCropping = CalculateDCCropFlag(m_rcCrop, m_Settings);
    ChooseWindow();
    ChooseCut();
    ChooseShown();
}

// What the file says of its sensor is believed from here on.
void GeometryChoice::TakeAreas() {
    const SensorProfile& profile = *m_Request.m_pProfile;
    if (!profile.Serves(m_Settings.m_uiCameraType)) {
        throw StageFailure{ERROR_REQUEST_TYPE, "IPManager2::priSetup: This camera is not for this engine."};
    }
    const FRect keep = GetRectFromCamfile("KeepImageArea", m_Calibration);
    m_rcActive = GetRectFromCamfile("ActiveImageArea", m_Calibration);
    m_iWorkScale = m_Settings.IsLow() ? 1 : 2;
    m_szWork = FSize(keep.GetRight() / m_iWorkScale, keep.GetBottom() / m_iWorkScale);
    m_szPreprocessed = m_szWork;
    m_rcKeep = FRect(0, 0, m_szWork.GetCols() * m_iWorkScale, m_szWork.GetRows() * m_iWorkScale);

    const FSize largest = m_Settings.m_bOtherFrame ? profile.workFrameOther : profile.workFrame;
    if (keep.GetLeft() != 0 || keep.GetTop() != 0 || m_szWork.GetCols() > largest.GetCols() ||
        m_szWork.GetRows() > largest.GetRows() || OnWorkGrid(m_rcActive).IsEmpty() ||
        Common(m_rcActive, m_rcKeep) != m_rcActive) {
        throw StageFailure{ERROR_CALIBRATION, "IPManager2::priSetup: Unusable image area."};
    }
}

void GeometryChoice::ChooseISOReduction() {
    const float iso = GetFloatFromCamfile("CaptureISO", m_Calibration);
    const int factor = m_Request.m_pParameterSet->uiOption84 != 0 ? 1 : ReductionAtISO(m_Settings.m_uiCameraType, iso);
    const FRect active = OnWorkGrid(m_rcActive);
    if (factor == 1 || std::min(active.GetCols(), active.GetRows()) < factor) return;  // nothing would be left

    m_uiISOReduction = static_cast<uint32_t>(factor);
}

void GeometryChoice::ChooseFrame() {
    const int s = m_iWorkScale;
    const FRect keep = Whole(m_szWork);
    const FRect active = OnWorkGrid(m_rcActive);
    m_rcTrim = m_rcCrop;
    if (m_Settings.m_bReducedImageProc || m_Settings.m_bZoom) {
        // These two have their crop as the sensor lies. Without one they show all of the picture.
        const FRect picture(0, 0, s * active.GetCols(), s * active.GetRows());
        m_rcTrim = Common(m_rcTrim, picture);
        if (m_rcTrim.IsEmpty()) m_rcTrim = picture;
    }
    if (!m_Settings.m_bReducedImageProc) {
        m_rcReducedKeep = keep;
        m_rcReducedActive = active;
        m_szReduced = m_szWork;
        m_szSharpL = SizeOf(m_rcKeep);
        return;
    }

    // The whole active area is developed, so large that the crop comes out at the size asked for.
    int missingCols = active.GetCols() - (m_rcTrim.GetCols() + s - 1) / s;
    int missingRows = active.GetRows() - (m_rcTrim.GetRows() + s - 1) / s;
    m_bTrimGrown = missingRows != 0 || missingCols != 0;
    const FSize output = m_Settings.m_uiRotate % 180 == 0 ? m_szOutput : Swapped(m_szOutput);
    const int cols = output.GetCols(), rows = output.GetRows();
    const double scaleX = static_cast<double>(cols) / m_rcTrim.GetCols();
    const double scaleY = static_cast<double>(rows) / m_rcTrim.GetRows();
    const int addedCols = Round(missingCols * s * scaleX), addedRows = Round(missingRows * s * scaleY);
    CalcReducedRects(keep, active, FSize(cols + addedCols, rows + addedRows), m_rcReducedKeep, m_rcReducedActive);
    // More than the work grid has cannot be seen, and there is no memory for it: a narrow crop comes out smaller.
    double excess = std::max(static_cast<double>(m_rcReducedKeep.GetCols()) / keep.GetCols(),
                             static_cast<double>(m_rcReducedKeep.GetRows()) / keep.GetRows());
    if (excess > 1 && std::min(cols, rows) > 1) {
        m_szOutput = FSize(std::max(static_cast<int>(m_szOutput.GetCols() / excess), 1),
                           std::max(static_cast<int>(m_szOutput.GetRows() / excess), 1));
        return ChooseFrame();
    }
    m_rcTrim = PlaceInFrame(output);
    m_szReduced = m_szSharpL = SizeOf(m_rcReducedKeep);
}

// Where the crop lies in the frame of a preview, which shows it at this size. That frame is the sensor's drawn
// together; at high ISO only the picture in it is.
FRect GeometryChoice::PlaceInFrame(FSize size) const {
    FRect part = m_rcTrim, from = m_rcKeep, to = m_rcReducedKeep;
    if (m_uiISOReduction == 0) {
        part.OffsetRect(m_rcActive.GetLeft(), m_rcActive.GetTop());
    } else {
        const int f = static_cast<int>(m_uiISOReduction);
        const int x = part.GetLeft() / f, y = part.GetTop() / f;
        part = FRect(x, y, x + part.GetCols() / f, y + part.GetRows() / f);
        from = FRect(0, 0, m_rcActive.GetCols() / f, m_rcActive.GetRows() / f);
        to = m_rcReducedActive;
    }
    // The first pixel stays the first, and all distances from it shrink alike. The middles come to lie on each other.
    auto begin = [](int first, int last, int whole, int reduced, int length) {
        return Round((first + last) / 2.0 * reduced / whole - (length - 1) / 2.0);
    };
    const int left = begin(part.GetX0(), part.GetX1(), from.GetCols(), to.GetCols(), size.GetCols());
    const int top = begin(part.GetY0(), part.GetY1(), from.GetRows(), to.GetRows(), size.GetRows());
    const FRect& picture = m_rcReducedActive;
    FRect place = Whole(size);
    place.OffsetRect(std::clamp(to.GetLeft() + left, picture.GetLeft(), picture.GetRight() - size.GetCols()),
                     std::clamp(to.GetTop() + top, picture.GetTop(), picture.GetBottom() - size.GetRows()));
    return place;
}

void GeometryChoice::ReduceForISO() {
    if (m_uiISOReduction == 0) return;
    const int factor = static_cast<int>(m_uiISOReduction);
    // Stage 1 has means that run along rows and columns, in a copy of half the size too: there they carry the last bit
    // over 141 pixels. The windows of all filters together add less than 35.
    m_szPreprocessed = GetSizeAtHighISO(2 * (141 + 35));
    if (WritesOutput(m_Settings) || m_Settings.m_bLoupeReq) {
        m_szOutput = FSize(std::max(m_szOutput.GetCols() / factor, 1), std::max(m_szOutput.GetRows() / factor, 1));
    } else if (m_Settings.m_uiKind == MODE_DEVELOP || m_Settings.m_uiKind == MODE_DEVELOP_12) {
        // Each side by itself: the caller has no room for more than it asked for.
        const FSize limit(m_rcTrim.GetCols() / factor, m_rcTrim.GetRows() / factor);
        if (!Whole(limit).IsEmpty()) m_szOutput = SizeOf(Common(Whole(m_szOutput), Whole(limit)));
    }
}

FSize GeometryChoice::GetSizeAtHighISO(int reach) const {
    const FRect active = OnWorkGrid(m_rcActive);
    auto size = [&](int first, int length, int frame) {
        constexpr int kGrid = 16;  // smaller copies have the same pixels as those of the whole frame
        const int end = first + length / static_cast<int>(m_uiISOReduction) + reach;
        return std::min((end + kGrid - 1) / kGrid * kGrid, frame);
    };
    return {size(active.GetLeft(), active.GetCols(), m_szWork.GetCols()),
            size(active.GetTop(), active.GetRows(), m_szWork.GetRows())};
}

void GeometryChoice::ChooseImage() {
    const tagAdjustmentParameters& record = *m_Request.m_pParameterSet;
    const bool open = m_Request.m_rcImage == FRect(-1, -1, -1, -1) || m_Request.m_rcImage == FRect();
    m_rcImage = open && !m_Settings.m_bLoupeReq ? Whole(m_szOutput) : Common(m_Request.m_rcImage, Whole(m_szOutput));
    m_rcZoom = FRect(record.usZoomLeft, record.usZoomTop, record.usZoomRight, record.usZoomBottom);
    // The caller has room for the size of the output, which it may tell as the sensor lies.
    const bool hasRoom = FitsInto(SizeOf(m_rcZoom), m_szOutput, m_Settings.m_uiRotate % 180 != 0);
    if (m_rcImage.IsEmpty() || (m_Settings.m_bZoom && (m_rcZoom.IsEmpty() || !hasRoom))) {
        throw StageFailure{ERROR_GEOMETRY, kOutOfBounds};
    }
}

void GeometryChoice::ChooseParts() {
    constexpr int kLongest = 10000;
    const FSize onSensor = m_Settings.m_uiRotate % 180 == 0 ? m_szOutput : Swapped(m_szOutput);
    if (!m_Settings.IsWindow()) {  // a part of the picture is never enlarged
        m_bLargeOutput = onSensor.GetCols() > kLongest;
        m_bStripOutput = !m_bLargeOutput && (onSensor.GetCols() > m_szSharpL.GetCols() ||
                                             (WritesOutput(m_Settings) && onSensor.GetRows() > m_szSharpL.GetRows()));
    }

    // The output may have shrunk since the front end counted its strips.
    const FSize picture = IsEnlarged() ? m_szOutput : SizeOf(m_rcImage);
    const uint32_t rows = static_cast<uint32_t>(picture.GetRows());
    if (m_Request.m_uiStripCount > 1) m_uiStripCount = (rows + m_Request.m_uiStripRows - 1) / m_Request.m_uiStripRows;
    uint64_t bytes = OutputBytes(static_cast<uint32_t>(picture.GetCols()), rows, m_Request.m_uiOutputBitDepth);
    m_bSplitOutput = m_Request.m_pProfile->splitByBuffer && m_uiStripCount > 1 &&
                     m_Request.m_ullOutputBufferSize != 0 && bytes > m_Request.m_ullOutputBufferSize;
    if (!InParts()) m_uiStripCount = 1;  // it can be delivered whole
    FDebugPrintf(InParts() ? "Outputting a Super HI or Double size image\n" : "Outputting a regular size image\n");
}

void GeometryChoice::ChooseWindow() {
    FRect window = m_rcKeep;
    if (m_Settings.m_bLoupeReq) window = CalculateRectSizeAtLoupe(m_rcImage);
    if (m_Settings.m_bZoom) window = CalculateRectSizeAtZoom(*m_Request.m_pParameterSet, m_Settings.m_uiRotate);

    const int s = m_iWorkScale;
    if (m_Settings.IsWhole()) {
        constexpr int kWindows = 64;  // more than all filters behind stage 1 read around a pixel
        m_szReduced = m_uiISOReduction < 2 ? m_szWork : GetSizeAtHighISO(kWindows);
        m_szSharpL = FSize(s * m_szReduced.GetCols(), s * m_szReduced.GetRows());
    }
    m_rcHalfWindow = FRect(window.GetLeft() / s, window.GetTop() / s, (window.GetRight() + s - 1) / s,
                           (window.GetBottom() + s - 1) / s);
    m_rcWindow = FRect(s * m_rcHalfWindow.GetLeft(), s * m_rcHalfWindow.GetTop(), s * m_rcHalfWindow.GetRight(),
                       s * m_rcHalfWindow.GetBottom());
    if (!m_Settings.m_bLoupeReq && !m_Settings.m_bZoom) return;
    m_szReduced = SizeOf(m_rcHalfWindow);
    m_szSharpL = SizeOf(m_rcWindow);
    if (m_Settings.m_bZoom) return;
    FRect wanted = m_rcImage;
    wanted.OffsetRect(m_rcActive.GetLeft(), m_rcActive.GetTop());
    m_rcLoupeMargin = FRect(wanted.GetLeft() - m_rcWindow.GetLeft(), wanted.GetTop() - m_rcWindow.GetTop(),
                            m_rcWindow.GetRight() - wanted.GetRight(), m_rcWindow.GetBottom() - wanted.GetBottom());
}

FRect GeometryChoice::CalculateRectSizeAtLoupe(const FRect& image) const {
    constexpr int kMargin = 20;  // the frame goes on where the picture ends
    FRect window(image.GetLeft() - kMargin, image.GetTop() - kMargin, image.GetRight() + kMargin,
                 image.GetBottom() + kMargin);
    window.OffsetRect(m_rcActive.GetLeft(), m_rcActive.GetTop());
    return Common(window, m_rcKeep);
}

FRect GeometryChoice::CalculateRectSizeAtZoom(const tagAdjustmentParameters& record, int rotate) {
    const float zoom = static_cast<float>(SRAT2FLOAT(record.srValue101)) / 100.0f;
    constexpr float kFarthest = 4096;  // nothing is left of any frame then
    m_iZoomDivisor = zoom > 0 && zoom < 1 ? Round(std::min(1 / zoom, kFarthest)) : 1;

    // What the filters need around the wanted part: its size grows to a multiple of 128. All of the display is in it.
    const int d = m_iZoomDivisor;
    auto grow = [&](int first, int last, int displayFirst, int displayLast) {
        constexpr int kMargin = 10, kBlock = 128;
        first = first * d - kMargin;
        last = last * d + kMargin;
        first += (last - first) % 2;
        int more = (kBlock - (last - first) % kBlock) % kBlock / 2;
        return std::pair(std::min(first - more, displayFirst * d), std::max(last + more, displayLast * d));
    };
    auto [left, right] = grow(record.usZoomLeft, record.usZoomRight, record.usOption122, record.usOption124);
    auto [top, bottom] = grow(record.usZoomTop, record.usZoomBottom, record.usOption123, record.usOption125);

    // The same in the sensor's orientation and place.
    const int f = std::max(1, static_cast<int>(m_uiISOReduction));
    const FSize picture(m_rcTrim.GetCols() / f, m_rcTrim.GetRows() / f);
    const FSize shown = rotate % 180 == 0 ? picture : Swapped(picture);
    auto onSensor = [&](const FRect& r) {
        FRect area = Turned(r, shown, 360 - rotate);
        area.OffsetRect((m_rcTrim.GetLeft() + f - 1) / f + m_rcActive.GetLeft(),
                        (m_rcTrim.GetTop() + f - 1) / f + m_rcActive.GetTop());
        return area;
    };
    const FRect window = onSensor({left, top, right, bottom});

    // Its corner comes on a grid of 64, and it grows by one cell each way. Then it moves into the frame; only what is
    // larger is cut.
    auto place = [](int first, int last, int frame) {
        constexpr int kGrid = 64;
        last += kGrid - first % kGrid;
        first -= first % kGrid;
        int move = std::max(-first, 0);
        first += move, last += move;
        move = std::min(frame - last, 0);
        return std::pair(std::max(first + move, 0), last + move);
    };
    auto [x0, x1] = place(window.GetLeft(), window.GetRight(), m_rcKeep.GetRight());
    auto [y0, y1] = place(window.GetTop(), window.GetBottom(), m_rcKeep.GetBottom());

    m_szZoomPicture = FSize(shown.GetCols() / d, shown.GetRows() / d);
    const FRect& z = m_rcZoom;
    FRect wanted = onSensor({z.GetLeft() * d, z.GetTop() * d, z.GetRight() * d, z.GetBottom() * d});
    wanted.OffsetRect(-x0, -y0);
    wanted = Turned(wanted, FSize(x1 - x0, y1 - y0), rotate);
    m_rcZoomOutput = FRect(wanted.GetLeft() / d, wanted.GetTop() / d, wanted.GetLeft() / d + z.GetCols(),
                           wanted.GetTop() / d + z.GetRows());
    return {x0, y0, x1, y1};
}

void GeometryChoice::ChooseCut() {
    const int rotate = m_Settings.m_uiRotate;
    if (m_Settings.m_bLoupeReq) {
        m_rcImage = Turned(m_rcImage, m_szOutput, rotate);
        if (rotate % 180 != 0) m_szOutput = Swapped(m_szOutput);
    }
    m_rcCut = m_rcImage;
    if (IsEnlarged()) m_rcCut = Whole(SizeOf(m_rcCrop));
    if (m_Settings.m_bZoom) {
        const FSize size(m_rcWindow.GetCols() / m_iZoomDivisor, m_rcWindow.GetRows() / m_iZoomDivisor);
        m_rcCut = Whole(rotate % 180 == 0 ? size : Swapped(size));
    }
    if (m_rcCut.IsEmpty()) throw StageFailure{ERROR_GEOMETRY, kOutOfBounds};
    m_szDelivered = IsEnlarged() ? m_szOutput : m_Settings.m_bZoom ? SizeOf(m_rcZoom) : SizeOf(m_rcCut);
}

void GeometryChoice::ChooseShown() {
    if (m_Settings.m_bZoom) {
        m_rcShown = m_rcWindow;
        return m_rcShown.OffsetRect(-m_rcActive.GetLeft(), -m_rcActive.GetTop());
    }
    const FRect picture = Whole(SizeOf(m_rcActive));
    FRect crop = m_rcCrop;
    if (m_Settings.m_uiRotate % 180 != 0 && TurnsCrop(m_Settings.m_uiKind)) {
        crop = FRect(crop.GetTop(), crop.GetLeft(), crop.GetBottom(), crop.GetRight());
    }
    crop = Common(crop, picture);
    if (crop.IsEmpty()) crop = picture;
    const int f = std::max(1, static_cast<int>(m_uiISOReduction));
    m_rcShown = FRect(crop.GetLeft() / f, crop.GetTop() / f, crop.GetRight() / f, crop.GetBottom() / f);
}

}  // namespace

WorkGeometry GeometryOf(const FIPManagerRequest& request, const RequestSettings& settings,
                        const FCamdata& calibration) {
    GeometryChoice choice(request, settings, calibration);
    choice.Take();
    return choice;
}

void CalcReducedRects(const FRect& whole, const FRect& active, FSize output, FRect& reducedWhole,
                      FRect& reducedActive) {
    const int columns = output.GetCols(), rows = output.GetRows();
    double scaleX = static_cast<double>(columns) / active.GetCols();
    double scaleY = static_cast<double>(rows) / active.GetRows();
    // Rounding must not make the frame smaller than the picture.
    int newCols = std::max(static_cast<int>(scaleX * whole.GetCols()), columns);
    int newRows = std::max(static_cast<int>(scaleY * whole.GetRows()), rows);
    FDebugPrintf("CalcReducedRects: iNewCols,iNewRows before rounding: %d %d\n", newCols, newRows);
    int evenCols = (newCols + 1) & ~1;
    int evenRows = (newRows + 1) & ~1;
    FDebugPrintf("CalcReducedRects: iNewCols,iNewRows after rounding: %d %d\n", evenCols, evenRows);
    reducedWhole = FRect(0, 0, evenCols, evenRows);

    int left = static_cast<int>(std::lround(scaleX * active.GetLeft()));
    int top = static_cast<int>(std::lround(scaleY * active.GetTop()));
    left += evenCols - newCols;  // the added column is the first
    left = std::min(left, evenCols - columns);
    top = std::min(top, evenRows - rows);
    reducedActive = FRect(left, top, left + columns, top + rows);
}
