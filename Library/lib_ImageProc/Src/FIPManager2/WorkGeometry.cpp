/*
 * Works out, for one request, how large the developed frame is, which part of the sensor it covers
 * and what is cut from it as output. Take runs the steps in a fixed order, because the later ones
 * build on members that the earlier ones set: areas, frame, ISO reduction, parts, window, cut. The
 * request changes on the way: its output may shrink, its rectangle is completed and clipped, and
 * its first stage class may fall. When a step fails, it records an error code in the request's
 * status.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/WorkGeometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/FIPManager2/PreprocessWindow.h"
#include "Library/lib_ImageProc/Src/FIPManager2/RequestSettings.h"
#include "Library/lib_ImageProc/Src/FReqManager.h"
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/Rationals.h"
#include "Qel_Zt7_DLL/ParameterHandling.h"

namespace {

constexpr char kOutOfBounds[] = "IPManager2::priStage3ProcessZt7: Cropping rectangle out of bounds.";

int Round(double x) { return static_cast<int>(std::lround(x)); }

FSize SizeOf(const FRect& r) { return {r.GetCols(), r.GetRows()}; }
FRect Whole(FSize s) { return {0, 0, s.GetCols(), s.GetRows()}; }
FSize Swapped(FSize s) { return {s.GetRows(), s.GetCols()}; }

// Of two rectangles, the part that both have; empty when there is none.
FRect Common(const FRect& a, const FRect& b) {
    // Rectangles that do not meet give a right edge before the left one: 0 to 10 and 20 to 30
    // become 20 to 10. The result needs an IsEmpty test where its size matters.
    return {std::max(a.GetLeft(), b.GetLeft()), std::max(a.GetTop(), b.GetTop()), std::min(a.GetRight(), b.GetRight()),
            std::min(a.GetBottom(), b.GetBottom())};
}

// Where a rectangle lies when its picture is turned clockwise.
FRect Turned(const FRect& r, FSize picture, int degrees) {
    // The picture's size is the one before the turn. At 90 degrees, columns 10 to 30 and rows 5 to
    // 20 of a picture with 100 columns and 60 rows become columns 40 to 55 and rows 10 to 30.
    int columns = picture.GetCols(), rows = picture.GetRows();
    switch (degrees) {
        case 90:
            return {rows - r.GetBottom(), r.GetLeft(), rows - r.GetTop(), r.GetRight()};
        case 180:
            return {columns - r.GetRight(), rows - r.GetBottom(), columns - r.GetLeft(), rows - r.GetTop()};
        case 270:
            return {r.GetTop(), columns - r.GetRight(), r.GetBottom(), columns - r.GetLeft()};
        // Both 0 and 360 end here. CalculateRectSizeAtZoom passes 360 for a picture that is not
        // turned.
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
    // The test for an empty crop has to come before the division by its rows.
    if (settings.m_bCroppedReadout || crop.IsEmpty()) return false;
    // The fraction is dropped, not rounded: 6000 by 4000 gives 150, but 5999 by 4000 gives 149. A
    // proportion can therefore need two neighbouring entries in the table.
    int percent = static_cast<int>(static_cast<double>(crop.GetCols()) / crop.GetRows() * 100.0);
    for (const Proportion& p : kProportions) {
        // The first entry with this percentage decides. A crop of 133 must begin at column 345 or
        // later, or at 177 for a LOW request; one of 150 only must not begin at column 0.
        if (p.percent == percent) return crop.GetLeft() >= (settings.IsLow() ? p.lowLeft : p.left);
    }
    return false;
}

void LogRect(const char* name, const FRect& r) {
    FDebugPrintf("%s Rect: [Top Bottom Left Right]: [%d %d %d %d]\n", name, r.GetTop(), r.GetBottom(), r.GetLeft(),
                 r.GetRight());
}

}  // namespace

// Starts from default values, so nothing of an earlier request stays. The ISO reduction needs the
// trim from ChooseFrame, and the parts must be counted after that reduction because it can shrink
// the output.
void WorkGeometry::Take(FIPManagerRequest& request, const RequestSettings& settings, const FCamdata& calibration) {
    *this = WorkGeometry();
    if (!TakeAreas(request, settings, calibration)) return;
    const tagAdjustmentParameters& record = *request.m_pParameterSet;
    FSize& output = request.m_szOutput;
    if (settings.m_bLoupeReq) output = SizeOf(m_rcActive);  // the picture that its rectangle is a part of
    if (Whole(output).IsEmpty()) return request.m_Status.Fail(ERROR_GEOMETRY, "IPManager2::priSetup: Empty output.");

    ChooseFrame(request, settings);
    FDebugPrintf("Output Size: [Rows Cols]: [%d %d]\n", output.GetRows(), output.GetCols());
    LogRect("Active", m_rcReducedActive);
    LogRect("Keep", m_rcReducedKeep);
    LogRect("Trim", m_rcTrim);
    LogRect("Crop", request.m_rcImage);
    ReduceForISO(request, settings, calibration);
    ChooseParts(request, settings);
    // Takes the crop as the request gave it, not m_rcTrim, which ChooseFrame may have moved to
    // another scale.
    m_bDCCropping = CalculateDCCropFlag(request.m_rcCrop, settings);

    FRect& image = request.m_rcImage;
    // Four times -1, or a default rectangle, stands for no rectangle and means the whole output. A
    // loupe request gets no such replacement: without a rectangle of its own it ends in the
    // failure below, unless it is also a picked point.
    const bool open = image == FRect(-1, -1, -1, -1) || image == FRect();
    if (settings.m_bPickedPoint || (open && !settings.m_bLoupeReq)) image = Whole(output);
    // The output has its reduced size by now, so a rectangle that lies beyond the shrunken picture
    // becomes empty and fails.
    image = Common(image, Whole(output));
    m_rcZoom = FRect(record.usZoomLeft, record.usZoomTop, record.usZoomRight, record.usZoomBottom);
    if (image.IsEmpty() || (settings.m_bZoom && m_rcZoom.IsEmpty())) {
        return request.m_Status.Fail(ERROR_GEOMETRY, kOutOfBounds);
    }
    // The window comes before the cut: ChooseCut divides the window's size for a zoom, and for a
    // loupe it turns the rectangle that ChooseWindow still needs unturned.
    ChooseWindow(request, settings);
    ChooseCut(request, settings);
}

// What the file says of its sensor is believed from here on.
bool WorkGeometry::TakeAreas(FIPManagerRequest& request, const RequestSettings& settings, const FCamdata& calibration) {
    const SensorProfile& profile = *request.m_pProfile;
    if (!profile.Serves(settings.m_uiCameraType)) {
        request.m_Status.Fail(ERROR_REQUEST_TYPE, "IPManager2::priSetup: This camera is not for this engine.");
        return false;
    }
    const FRect keep = GetRectFromCamfile("KeepImageArea", calibration);
    m_rcActive = GetRectFromCamfile("ActiveImageArea", calibration);
    m_iWorkScale = settings.IsLow() ? 1 : 2;
    // The division drops an odd last column or row: a kept area 6001 wide gives 3000 work columns,
    // and m_rcKeep then ends at 6000.
    m_szWork = FSize(keep.GetRight() / m_iWorkScale, keep.GetBottom() / m_iWorkScale);
    m_rcKeep = FRect(0, 0, m_szWork.GetCols() * m_iWorkScale, m_szWork.GetRows() * m_iWorkScale);

    const FSize largest = settings.m_bOtherFrame ? profile.workFrameOther : profile.workFrame;
    // The active area must lie in the shortened m_rcKeep, so one that uses the dropped odd column
    // is refused. Passing this test also means that the work grid has no zero side, which
    // ChooseFrame relies on when it divides by it.
    if (keep.GetLeft() != 0 || keep.GetTop() != 0 || m_szWork.GetCols() > largest.GetCols() ||
        m_szWork.GetRows() > largest.GetRows() || OnWorkGrid(m_rcActive).IsEmpty() ||
        Common(m_rcActive, m_rcKeep) != m_rcActive) {
        request.m_Status.Fail(ERROR_CALIBRATION, "IPManager2::priSetup: Unusable image area.");
        return false;
    }
    return true;
}

// Without reduction the frame is simply the work grid. With it, the frame is scaled to suit the
// output, and the method calls itself with a smaller output until the frame fits.
void WorkGeometry::ChooseFrame(FIPManagerRequest& request, const RequestSettings& settings) {
    const int s = m_iWorkScale;
    const FRect keep = Whole(m_szWork);
    const FRect active = OnWorkGrid(m_rcActive);
    // Read again from the request on every pass, because the end of a reduced pass leaves the trim
    // in pixels of the reduced frame.
    m_rcTrim = request.m_rcCrop;
    if (settings.m_bReducedImageProc || settings.m_bZoom) {
        // These two have their crop as the sensor lies. Without one they show all of the picture.
        const FRect picture(0, 0, s * active.GetCols(), s * active.GetRows());
        m_rcTrim = Common(m_rcTrim, picture);
        if (m_rcTrim.IsEmpty()) m_rcTrim = picture;
    }
    if (!settings.m_bReducedImageProc) {
        m_rcReducedKeep = keep;
        m_rcReducedActive = active;
        m_szReduced = m_szWork;
        m_szSharpL = SizeOf(m_rcKeep);
        return;
    }

    // The whole active area is developed, so large that the crop comes out at the size asked for.
    int missingCols = active.GetCols() - (m_rcTrim.GetCols() + s - 1) / s;
    // Work cells of the active area that the crop leaves out. The crop is rounded up to whole
    // cells: 3001 rows at scale 2 take 1501.
    int missingRows = active.GetRows() - (m_rcTrim.GetRows() + s - 1) / s;
    m_bTrimGrown = missingRows != 0 || missingCols != 0;
    // The longer side counts as columns, whichever way the output is turned: 800 by 1200 gives 800
    // rows and 1200 columns.
    auto [rows, cols] = std::minmax({request.m_szOutput.GetCols(), request.m_szOutput.GetRows()});
    // The cells left out, times the output pixels for one cell. With 1000 cells missing beside a
    // crop 4000 wide, and 1000 output columns, a cell takes 0.5 pixels. So 500 columns are added,
    // and the active area is asked for at 1500.
    double addedCols = missingCols * (static_cast<double>(cols) / m_rcTrim.GetCols() * s);
    double addedRows = missingRows * (static_cast<double>(rows) / m_rcTrim.GetRows() * s);
    CalcReducedRects(keep, active, FSize(cols + Round(addedCols), rows + Round(addedRows)), m_rcReducedKeep,
                     m_rcReducedActive);
    // More than the work grid has cannot be seen, and there is no memory for it: a narrow crop comes out smaller.
    double excess = std::max(static_cast<double>(m_rcReducedKeep.GetCols()) / keep.GetCols(),
                             static_cast<double>(m_rcReducedKeep.GetRows()) / keep.GetRows());
    // A frame 1.5 times too large turns an output of 1500 by 1000 into 1000 by 666. Dropping the
    // fraction makes both sides smaller on each pass, so this ends at the latest when the shorter
    // side is 1.
    if (excess > 1 && rows > 1) {
        FSize& output = request.m_szOutput;
        output = FSize(std::max(static_cast<int>(output.GetCols() / excess), 1),
                       std::max(static_cast<int>(output.GetRows() / excess), 1));
        return ChooseFrame(request, settings);
    }
    // Half of what was added lies before the trim: 500 added columns put it 250 after the left
    // edge of the active area.
    int left = Round(m_rcReducedActive.GetLeft() + addedCols * 0.5);
    int top = Round(m_rcReducedActive.GetTop() + addedRows * 0.5);
    m_rcTrim = FRect(left, top, left + cols, top + rows);
    m_szReduced = m_szSharpL = SizeOf(m_rcReducedKeep);
}

void WorkGeometry::ReduceForISO(FIPManagerRequest& request, const RequestSettings& settings,
                                const FCamdata& calibration) {
    // Where this returns, m_uiISOReduction stays 0, which stands for no reduction.
    if (request.m_pParameterSet->uiOption84 != 0 ||
        settings.m_uiCameraType != request.m_pProfile->reductionCameraType) {
        return;
    }
    float iso = GetFloatFromCamfile("CaptureISO", calibration);
    // The thresholds are tested from the top, so ISO 3200 gives 3, ISO 800 gives 2 and ISO 400
    // gives none.
    m_uiISOReduction = iso >= 6400 ? 4 : iso >= 1600 ? 3 : iso >= 800 ? 2 : 0;
    if (m_uiISOReduction == 0) return;

    int factor = static_cast<int>(m_uiISOReduction);
    FSize& output = request.m_szOutput;
    // These kinds have their output divided in any case, and must restart at stage 3 or earlier.
    // The develop kinds below are only held to a limit: with a trim of 6000 by 4000 and factor 2,
    // a request for 1500 by 1000 stays as it is.
    if (IsOutputMode(settings.m_uiKind) || settings.m_uiKind == MODE_NEXT_STRIP) {
        output = FSize(std::max(output.GetCols() / factor, 1), std::max(output.GetRows() / factor, 1));
        request.m_uiFirstStageClass = std::min<uint32_t>(request.m_uiFirstStageClass, RESTART_STAGE3);
    } else if (settings.m_uiKind == MODE_DEVELOP || settings.m_uiKind == MODE_DEVELOP_12) {
        FSize limit(m_rcTrim.GetCols() / factor, m_rcTrim.GetRows() / factor);
        // The trim lies as the sensor does, so its limit is swapped to compare it with an output
        // that has a quarter turn.
        if (settings.m_bPickedPoint && settings.m_uiRotate % 180 != 0) limit = Swapped(limit);
        bool beyond = output.GetCols() > limit.GetCols() || output.GetRows() > limit.GetRows();
        // Both sides take the limit even if just one was beyond it. A trim with fewer pixels than
        // the factor gives an empty limit, and the output is left alone.
        if (beyond && !Whole(limit).IsEmpty()) output = limit;
    }
}

void WorkGeometry::ChooseParts(FIPManagerRequest& request, const RequestSettings& settings) {
    constexpr int kLongest = 10000;
    const FSize output = request.m_szOutput;
    // The frame sizes below are in the sensor's orientation, so the output is compared in that
    // orientation too.
    const FSize onSensor = settings.m_uiRotate % 180 == 0 ? output : Swapped(output);
    bool writesOutput = IsOutputMode(settings.m_uiKind) || settings.m_uiKind == MODE_NEXT_STRIP;
    m_bLargeOutput = onSensor.GetCols() > kLongest;
    m_bStripOutput = !m_bLargeOutput && (onSensor.GetCols() > m_szSharpL.GetCols() ||
                                         (writesOutput && onSensor.GetRows() > m_szSharpL.GetRows()));

    // The output may have shrunk since the front end counted its strips.
    uint32_t rows = static_cast<uint32_t>(output.GetRows());
    if (request.m_uiStripCount > 1) {
        // Rounds up, so a shorter last strip counts: 4000 rows in strips of 512 give 8. The
        // request must bring strip rows other than 0 when it has several strips.
        request.m_uiStripCount = (rows + request.m_uiStripRows - 1) / request.m_uiStripRows;
    }
    uint64_t bytes = OutputBytes(static_cast<uint32_t>(output.GetCols()), rows, request.m_uiOutputBitDepth);
    m_bSplitOutput = request.m_pProfile->splitByBuffer && request.m_uiStripCount > 1 &&
                     request.m_ullOutputBufferSize != 0 && bytes > request.m_ullOutputBufferSize;
    if (!InParts()) request.m_uiStripCount = 1;  // it can be delivered whole
    uint32_t latest = InParts()                              ? RESTART_TONE
                      : settings.m_uiKind == MODE_NEXT_STRIP ? RESTART_STAGE3
                                                             : RESTART_NOTHING;
    // The class can only fall here: a request that already restarts earlier keeps its own value.
    request.m_uiFirstStageClass = std::min(request.m_uiFirstStageClass, latest);
    FDebugPrintf(InParts() ? "Outputting a Super HI or Double size image\n" : "Outputting a regular size image\n");
}

void WorkGeometry::ChooseWindow(const FIPManagerRequest& request, const RequestSettings& settings) {
    FRect window = m_rcKeep;
    if (settings.m_bLoupeReq) window = CalculateRectSizeAtLoupe(request.m_rcImage);
    // Comes after the loupe, so the zoom's window stands if a request is both.
    if (settings.m_bZoom) window = CalculateRectSizeAtZoom(*request.m_pParameterSet, settings.m_uiRotate);

    const int s = m_iWorkScale;
    // The near edges are rounded down and the far ones up, so nothing wanted is lost: at scale 2,
    // columns 101 to 201 become cells 50 to 101 and the window 100 to 202. The kept area ends on a
    // multiple of the scale, so rounding up does not leave it.
    m_rcHalfWindow = FRect(window.GetLeft() / s, window.GetTop() / s, (window.GetRight() + s - 1) / s,
                           (window.GetBottom() + s - 1) / s);
    m_rcWindow = FRect(s * m_rcHalfWindow.GetLeft(), s * m_rcHalfWindow.GetTop(), s * m_rcHalfWindow.GetRight(),
                       s * m_rcHalfWindow.GetBottom());
    if (!settings.m_bLoupeReq && !settings.m_bZoom) return;
    m_szReduced = SizeOf(m_rcHalfWindow);
    m_szSharpL = SizeOf(m_rcWindow);
    if (settings.m_bZoom) return;
    FRect wanted = request.m_rcImage;
    wanted.OffsetRect(m_rcActive.GetLeft(), m_rcActive.GetTop());
    // Four distances from the wanted part to the window's edges, kept in a rectangle's fields.
    // They are taken from the final window and so include what the rounding added.
    m_rcLoupeMargin = FRect(wanted.GetLeft() - m_rcWindow.GetLeft(), wanted.GetTop() - m_rcWindow.GetTop(),
                            m_rcWindow.GetRight() - wanted.GetRight(), m_rcWindow.GetBottom() - wanted.GetBottom());
}

FRect WorkGeometry::CalculateRectSizeAtLoupe(const FRect& image) const {
    constexpr int kMargin = 20;
    int left = kMargin, top = kMargin, right = kMargin, bottom = kMargin;
    // Where the picture ends, the other side gives what this one lacks.
    if (image.GetLeft() < kMargin) left = 0, right = 2 * kMargin;
    if (image.GetTop() < kMargin) top = 0, bottom = 2 * kMargin;
    // Near both ends the later test wins, and the cut to the kept area below takes off what sticks
    // out. Near one end the window stays 40 larger than the image: 10 to 110 becomes 10 to 150.
    if (image.GetRight() > m_rcActive.GetCols() - kMargin) left = 2 * kMargin, right = 0;
    if (image.GetBottom() > m_rcActive.GetRows() - kMargin) top = 2 * kMargin, bottom = 0;
    FRect window(image.GetLeft() - left, image.GetTop() - top, image.GetRight() + right, image.GetBottom() + bottom);
    window.OffsetRect(m_rcActive.GetLeft(), m_rcActive.GetTop());
    return Common(window, m_rcKeep);
}

FRect WorkGeometry::CalculateRectSizeAtZoom(const tagAdjustmentParameters& record, int rotate) {
    const float zoom = static_cast<float>(SRAT2FLOAT(record.srValue101)) / 100.0f;
    constexpr float kFarthest = 4096;  // nothing is left of any frame then
    // A zoom of 0.25 gives 4 and one of 0.3 gives 3. From 1 upwards, and for 0 or less, the
    // divisor is 1.
    m_iZoomDivisor = zoom > 0 && zoom < 1 ? Round(std::min(1 / zoom, kFarthest)) : 1;

    // What the filters need around the wanted part: its size grows to a multiple of 128. All of the display is in it.
    const int d = m_iZoomDivisor;
    // With divisor 1, 100 to 300 first becomes 90 to 310. Those 220 lack 36 to the next multiple
    // of 128, so 18 go to each side: 72 to 328. An odd size loses one pixel first, so that the
    // lack can be halved. The display's edges may then widen the result past the multiple.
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
    // The record's rectangles lie in the turned picture, so they are turned by the rest of the
    // circle. After a turn of 90 that is 270, measured in a picture whose sides are swapped.
    FRect window = Turned({left, top, right, bottom}, rotate % 180 == 0 ? picture : Swapped(picture), 360 - rotate);
    window.OffsetRect((m_rcTrim.GetLeft() + f - 1) / f + m_rcActive.GetLeft(),
                      (m_rcTrim.GetTop() + f - 1) / f + m_rcActive.GetTop());

    // Its corner comes on a grid of 64, and it grows by one cell each way. Then it moves into the frame; only what is
    // larger is cut.
    auto place = [](int first, int last, int frame) {
        constexpr int kGrid = 64;
        // The two lines together make the part 64 longer: 100 to 350 becomes 64 to 378. The far
        // edge has to go first, because it needs the old value of the near one.
        last += kGrid - first % kGrid;
        first -= first % kGrid;
        int move = std::max(-first, 0);
        first += move, last += move;
        // Moving back from the frame's end can take the corner off the grid: in a frame of 6000,
        // 5900 to 6050 becomes 5888 to 6102 and then 5786 to 6000.
        move = std::min(frame - last, 0);
        return std::pair(std::max(first + move, 0), last + move);
    };
    auto [x0, x1] = place(window.GetLeft(), window.GetRight(), m_rcKeep.GetRight());
    auto [y0, y1] = place(window.GetTop(), window.GetBottom(), m_rcKeep.GetBottom());
    return {x0, y0, x1, y1};
}

void WorkGeometry::ChooseCut(FIPManagerRequest& request, const RequestSettings& settings) {
    const int rotate = settings.m_uiRotate;
    if (settings.m_bLoupeReq) {
        FSize& output = request.m_szOutput;
        // The turn needs the size from before it, so the output is swapped only afterwards.
        request.m_rcImage = Turned(request.m_rcImage, output, rotate);
        if (rotate % 180 != 0) output = Swapped(output);
    }
    m_rcCut = request.m_rcImage;
    if (InParts()) m_rcCut = Whole(SizeOf(request.m_rcCrop));  // stage 4 enlarges it part by part
    if (settings.m_bZoom) {
        const FSize size(m_rcWindow.GetCols() / m_iZoomDivisor, m_rcWindow.GetRows() / m_iZoomDivisor);
        m_rcCut = Whole(rotate % 180 == 0 ? size : Swapped(size));
    }
    // An empty crop of an output in parts, or a zoom divisor larger than the window, leaves
    // nothing to cut.
    if (m_rcCut.IsEmpty()) request.m_Status.Fail(ERROR_GEOMETRY, kOutOfBounds);
}

FRect WorkGeometry::OnWorkGrid(const FRect& r) const {
    // All edges are cut down to whole cells, unlike in ChooseWindow. An area from 4 to 5 at scale
    // 2 becomes empty, which TakeAreas refuses.
    return {r.GetLeft() / m_iWorkScale, r.GetTop() / m_iWorkScale, r.GetRight() / m_iWorkScale,
            r.GetBottom() / m_iWorkScale};
}
