/*
 * Turns a fixed table and the geometry of a request into a place for each picture: the surface it
 * lies on, its pixel type and its size. The table gives sizes only by kind, and SetImagePlaces
 * looks the kind up in the job, so a preview and a full develop share the same rows. PictureStore
 * works from the results; the size is part of its search key, so the places have to be set before
 * it looks for anything.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/ImagePlaces.h"

#include "Library/lib_ImageProc/Src/FIPManager2/Intermediates.h"
#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"

namespace {

// Kinds of size rather than numbers, because the numbers change with each request while the table
// is constant.
enum class ESize { Work, Blue, Preprocessed, PreprocessedBlue, Stage1, Reduced, SharpL, Cut, QuickDisplay, Delivered };

// A picture without a row would keep the defaults, surface 0 and type None, and MoveOff would then
// take it for a table.
struct ImagePlace {
    EImage image;
    uint32_t surface;
    FPixmap::Type type;
    ESize size;
};

// The surfaces, in megabytes: 420, 250 or more, 180, 74, 31, 31. Surface 0 also lends the work memory of the stages up
// to 2B, surface 2 that of stage 3, surfaces 1 and 0 that of stage 4; the tables lie on surface 4. Stage 2B writes its
// output over the colours that it reads, so these three share a surface.
constexpr ImagePlace kPlaces[] = {
    {EImage::ComposeSetup, 2, FPixmap::Flt32RGB, ESize::Work},
    {EImage::ComposeSetupBlue, 1, FPixmap::Flt32Mono, ESize::Blue},
    {EImage::Composed, 2, FPixmap::Flt32RGB, ESize::Work},
    {EImage::ComposedBlue, 0, FPixmap::Flt32Mono, ESize::Blue},
    {EImage::ComposedSatMap, 4, FPixmap::Mono8, ESize::Work},
    {EImage::ComposedGhostMap, 4, FPixmap::Mono8, ESize::Work},
    {EImage::ComposedRtnx, 3, FPixmap::SMono16, ESize::Work},
    {EImage::ScaleMap, 5, FPixmap::Flt32Mono, ESize::Work},
    {EImage::ScaleMapBlue, 1, FPixmap::Flt32Mono, ESize::Blue},
    {EImage::PreprocessOut, 1, FPixmap::Flt32RGB, ESize::Preprocessed},
    {EImage::PreprocessBlue, 0, FPixmap::Flt32Mono, ESize::PreprocessedBlue},
    {EImage::PreprocessSatMap, 4, FPixmap::Mono8, ESize::Preprocessed},
    {EImage::PreprocessGhostMap, 4, FPixmap::Mono8, ESize::Preprocessed},
    {EImage::PreprocessRtnx, 3, FPixmap::SMono16, ESize::Preprocessed},
    {EImage::Stage1Input, 1, FPixmap::Flt32RGB, ESize::Reduced},
    {EImage::Stage1Rtnx, 3, FPixmap::SMono16, ESize::Reduced},
    {EImage::Stage2BBlue, 0, FPixmap::Flt32Mono, ESize::SharpL},
    {EImage::Stage2BSatMap, 4, FPixmap::Mono8, ESize::Reduced},
    {EImage::QuickDisIn, 3, FPixmap::Flt32RGB, ESize::QuickDisplay},
    {EImage::QuickDisMap, 3, FPixmap::Mono8, ESize::Preprocessed},
    {EImage::QuickDisOut, 3, FPixmap::RGB24, ESize::Delivered},
    {EImage::Stage1Out, 1, FPixmap::Flt32RGB, ESize::Stage1},
    {EImage::Stage2Out, 2, FPixmap::Flt32RGB, ESize::Reduced},
    {EImage::Stage2BOut, 1, FPixmap::RGB48, ESize::SharpL},
    {EImage::Stage2BSharpL, 1, FPixmap::SMono16, ESize::SharpL},
    {EImage::Stage3Out, 0, FPixmap::RGB48, ESize::Cut},
    {EImage::Stage3Rtnx, 0, FPixmap::SMono16, ESize::Cut},
    {EImage::Stage4Out, 2, FPixmap::RGB24, ESize::Delivered},  // or RGB48; in parts, one part of it
};

}  // namespace

// Needs the settings, the geometry and the profile of the job to be filled in already.
void SetImagePlaces(const DevelopJob& job, Intermediates& images) {
    const WorkGeometry& geometry = job.m_Geometry;
    auto sizeOf = [&](ESize size) {
        switch (size) {
            case ESize::Work:
                return geometry.m_szWork;
            case ESize::Blue:
                return SizeOf(geometry.m_rcKeep);
            case ESize::Preprocessed:
                return geometry.m_szPreprocessed;
            case ESize::PreprocessedBlue:
                // Blue keeps the finer grid: with a work scale of 2, a preprocessed picture of
                // 3000 x 2000 has a blue one of 6000 x 4000.
                return FSize(geometry.m_iWorkScale * geometry.m_szPreprocessed.GetCols(),
                             geometry.m_iWorkScale * geometry.m_szPreprocessed.GetRows());
            case ESize::Stage1:
                // A whole develop reads the preprocessed picture itself, see InputOf, so the
                // output has that size too; otherwise it follows the reduced picture or window.
                return job.m_Settings.IsWhole() ? geometry.m_szPreprocessed : geometry.m_szReduced;
            case ESize::Reduced:
                return geometry.m_szReduced;
            case ESize::SharpL:
                return geometry.m_szSharpL;
            case ESize::Cut:
                return SizeOf(geometry.m_rcCut);
            case ESize::QuickDisplay:
                return job.m_pProfile->QuickDisplay(job.m_Settings.m_bOtherFrame).size;
            default:
                return geometry.m_szDelivered;
        }
    };
    for (const ImagePlace& place : kPlaces) {
        Intermediate& image = images[place.image];
        image.m_uiSurface = place.surface;
        image.m_eType = place.type;
        image.m_szImage = sizeOf(place.size);
    }
    // Tables get a surface only. Their type stays None, by which PictureStore::MoveOff tells them
    // from pictures and leaves them where they are.
    for (EImage table :
         {EImage::ToneLUT, EImage::ToneCurveEditorLUT, EImage::RtnxLUT, EImage::GammaLUT, EImage::UngammaLUT}) {
        images[table].m_uiSurface = 4;
    }
    // Has to follow the loop, which sets RGB24 from the table.
    if (job.m_Settings.m_uiOutFormat == 3) images[EImage::Stage4Out].m_eType = FPixmap::RGB48;
}
