#include <algorithm>

#include "Library/lib_ImageProc/Src/CopyInPieces.h"
#include "Library/lib_ImageProc/Src/FIPManager2/IPManager2.h"
#include "Library/lib_PixelProc2/Src/Preprocess/PreprocessWindow.h"
#include "Library/lib_PixelProc2/Src/Preprocess/ReducedPicture.h"

// What the stages work on: the pictures that the preprocessing made, or in a preview, loupe or zoom reduced ones or
// windows of them. The next step of a slider finds these where they are, and needs the large ones no more.
StageRule InputsRule(const DevelopJob& job) {
    using enum EImage;
    const RequestSettings& asked = job.m_Settings;
    const WorkGeometry& geometry = job.m_Geometry;
    const FSize size = geometry.m_szReduced;
    FString settings(",m_bReducedImageProc%d", asked.m_bReducedImageProc);
    if (asked.m_bReducedImageProc) {
        settings += FString(",rCols%d, rRows%d", size.GetCols(), size.GetRows());
        settings += RectText("Active", geometry.m_rcReducedActive);
    }
    settings += FString(",bZoom%d,bLoupeReq%d", asked.m_bZoom, asked.m_bLoupeReq);
    if (asked.IsWindow()) settings += RectText("Window", geometry.m_rcWindow);
    return {
        .state = STATE_PREPROCESS,  // which makes what they are cut out of
        .makes = {{Stage1Input, "-Stage1In-Reduced-", kSurface1, FPixmap::Flt32RGB, size},
                  {Stage1Rtnx, "-Stage1 RetinexMap-", kSurface3, FPixmap::SMono16, size},
                  {Stage2BBlue, "-Stage2B Input Zoom-", kSurface0, FPixmap::Flt32Mono, geometry.m_szSharpL},
                  {Stage2BSatMap, "-Stage2B SatMap Zoom-", kSurface4, FPixmap::Mono8, size}},
        .settings = settings,
    };
}

EImage IPManager2::PreprocessedOf(EImage input) {
    using enum EImage;
    constexpr EImage kCutOutOf[][2] = {{Stage1Input, PreprocessOut},
                                       {Stage1Rtnx, PreprocessRtnx},
                                       {Stage2BBlue, PreprocessBlue},
                                       {Stage2BSatMap, PreprocessSatMap}};
    for (const auto& [part, whole] : kCutOutOf) {
        if (part == input) return whole;
    }
    return input;
}

EImage IPManager2::InputOf(EImage input) const { return m_Job.m_Settings.IsWhole() ? PreprocessedOf(input) : input; }

// The picture in a preprocessed frame. High ISO leaves a smaller one, in the first corner of the active area.
static FRect PictureIn(const FPixmap& frame, const WorkGeometry& geometry) {
    // Blue has a finer grid than the others.
    const int scale = geometry.m_iWorkScale * geometry.m_szPreprocessed.GetCols() / frame.GetCols();
    const int f = std::max(static_cast<int>(geometry.m_uiISOReduction), 1);
    const FRect& active = geometry.m_rcActive;
    return {active.GetLeft() / scale, active.GetTop() / scale, (active.GetLeft() + active.GetCols() / f) / scale,
            (active.GetTop() + active.GetRows() / f) / scale};
}

// The frame of a preview is the whole one drawn together. At high ISO only the picture in it is.
template <class Pixel>
static void ReduceFrame(const FPixmapTemplate<Pixel>& frame, const WorkGeometry& geometry,
                        FPixmapTemplate<Pixel>& reduced) {
    const FRect& place = geometry.m_rcReducedActive;
    if (geometry.m_uiISOReduction >= 2) return MakeReducedPicture(frame, PictureIn(frame, geometry), reduced, place);
    const auto all = [](const FPixmap& map) { return FRect(0, 0, map.GetCols(), map.GetRows()); };
    MakeReducedPicture(frame, all(frame), reduced, all(reduced));
    ExpandBorders(reduced, place);
}

template <class Pixel>
void IPManager2::FillInput(EImage input) {
    const auto& from = *m_Pictures.MapOf<Pixel>(PreprocessedOf(input));
    auto& to = *m_Pictures.MapOf<Pixel>(input);
    if (m_Job.m_Settings.m_bReducedImageProc) {
        ReduceFrame(from, m_Job.m_Geometry, to);
    } else {
        DetectWindowArea(
            from, input == EImage::Stage2BBlue ? m_Job.m_Geometry.m_rcWindow : m_Job.m_Geometry.m_rcHalfWindow, to);
    }
}

bool IPManager2::MakeInput(EImage input) {
    if (!m_Pictures.Restore(PreprocessedOf(input)) || !m_Pictures.Carve(input)) return false;
    switch (m_Pictures[input].m_eType) {
        case FPixmap::Flt32RGB:
            FillInput<FPixelClassFlt32RGB>(input);
            break;
        case FPixmap::Flt32Mono:
            FillInput<FPixelClassFlt32Mono>(input);
            break;
        case FPixmap::SMono16:
            FillInput<FPixelClass16SMono>(input);
            break;
        default:
            FillInput<FPixelClass8Mono>(input);
    }
    m_Pictures.Finish(input);
    return true;
}

bool IPManager2::PlaceInputs(const std::vector<EImage>& inputs) {
    m_aInputs = inputs;
    return std::all_of(inputs.begin(), inputs.end(), [&](EImage input) {
        const EImage whole = PreprocessedOf(input);
        if (InputOf(input) == whole) return m_Pictures.Restore(whole);
        if (!m_Pictures.Restore(input) && !MakeInput(input)) return false;
        m_Pictures.MoveOff(whole);  // the stages need its room
        return true;
    });
}

// Every develop leaves a small picture and its map behind, from which a quick display can be made later, whatever other
// windows do in between.
void IPManager2::CreateQuickDisplayImage() {
    // What was preprocessed anew may be the next frame of a series.
    const bool areLatest = m_Pictures[EImage::PreprocessOut].m_bFound && AreFound(kQuickDisplayed);
    if (areLatest || m_Pictures[EImage::QuickDisIn].m_pObj) return;
    if (!m_Pictures.Restore(EImage::PreprocessOut) || !m_Pictures.Restore(EImage::PreprocessGhostMap)) return;
    if (!m_Pictures.Carve(EImage::QuickDisIn)) return;
    const FRect& place = m_pCurrentRequest->m_pProfile->QuickDisplay(m_Job.m_Settings.m_bOtherFrame).picture;
    const auto& frame = *m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::PreprocessOut);
    auto& small = *m_Pictures.MapOf<FPixelClassFlt32RGB>(EImage::QuickDisIn);
    MakeReducedPicture(frame, PictureIn(frame, m_Job.m_Geometry), small, place);
    // The outermost pixels have seen the dark border.
    ExpandBorders(small, FRect(place.GetLeft(), place.GetTop(), place.GetX1(), place.GetY1()));
    m_Pictures.Finish(EImage::QuickDisIn);
    m_Pictures.Save(EImage::QuickDisIn);

    if (!m_Pictures.Carve(EImage::QuickDisMap)) return;
    const FPixmap& map = *m_Pictures.MapOf<FPixelClass8Mono>(EImage::PreprocessGhostMap);
    CopyInPieces(m_Pictures.MapOf<FPixelClass8Mono>(EImage::QuickDisMap)->GetBuffer(), map.GetBuffer(), map.GetBytes());
    m_Pictures.Finish(EImage::QuickDisMap);
    m_Pictures.Save(EImage::QuickDisMap);
}
