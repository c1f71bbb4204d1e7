/*
 * Builds the text labels under which the cached images and look-up tables of one request are
 * known. MakeCacheLabels walks the pipeline in processing order and appends the settings of each
 * stage to one growing text, taking a copy of it for each image at the point where that image
 * arises. A setting therefore changes the labels of its own stage and of the later ones that
 * continue the text, while earlier results keep theirs. The look-up tables and the Retinex map of
 * stage 3 get shorter texts of their own, so fewer settings affect them. The order of appending
 * and naming is thus what decides how much is computed again.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/CacheLabels.h"

#include <cmath>
#include <iterator>
#include <utility>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/FIPManager2/Intermediates.h"
#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "Library/lib_Strings/Src/FString.h"
#include "Library/lib_Util/Src/Rationals.h"

namespace {

// A text that grows by formatted fragments.
class Fragments {
public:
    template <class... Values>
    void Add(const char* format, Values... values) {
        m_sText += static_cast<const char*>(FString(format, values...));
    }
    // Appends finished text as it stands; it is not taken as a format again, so a percent sign in
    // it would do no harm.
    void Add(const Fragments& other) { m_sText += static_cast<const char*>(other.m_sText); }
    const char* Text() const { return m_sText; }

private:
    FString m_sText;
};

FUnicodeStr Join(const FUnicodeStr& stem, const FUnicodeStr& tag) {
    FUnicodeStr label = stem;
    label += tag;
    return label;
}

// The temperature enters only when it is in effect, rounded to a whole number: 5500.3 gives
// ",eWBTemp5500,eWB11". For another white balance, say 3, the text is just ",eWB3", and a
// temperature left over in the record does not alter the label.
void AddWhiteBalance(Fragments& text, const RequestSettings& settings, const tagAdjustmentParameters& record) {
    constexpr uint16_t kColorTemperature = 11;
    if (settings.m_eWB == kColorTemperature) {
        text.Add(",eWBTemp%ld", std::lround(SRAT2FLOAT(record.srColorTemperature)));
    }
    text.Add(",eWB%d", settings.m_eWB);
}

void AddRect(Fragments& text, const char* name, const FRect& r) {
    text.Add(",%s(%d,%d,%d,%d)", name, r.GetLeft(), r.GetTop(), r.GetRight(), r.GetBottom());
}

void AddZoom(Fragments& text, const RequestSettings& settings, const tagAdjustmentParameters& record) {
    text.Add(",uiRotate%d,usZoomLeft%d,usZoomTop%d,usZoomRight%d,usZoomBottom%d", settings.m_uiRotate,
             record.usZoomLeft, record.usZoomTop, record.usZoomRight, record.usZoomBottom);
}

// The rectangle comes from the geometry, whereas AddZoom takes its four values from the parameter
// record.
void AddLoupe(Fragments& text, const RequestSettings& settings, const FRect& image) {
    text.Add(",uiRotate%d,usLoupeLeft%d,usLoupeTop%d,usLoupeRight%d,usLoupeBottom%d", settings.m_uiRotate,
             image.GetLeft(), image.GetTop(), image.GetRight(), image.GetBottom());
}

void AddDefringe(Fragments& text, const char* name, const StageValues::Defringe& defringe) {
    text.Add(",%s(bOn%d,fHue%g,fAmnt%g,fFuzz%g)", name, defringe.m_bOn, defringe.m_dHue, defringe.m_dSecond,
             defringe.m_dThird);
}

}  // namespace

// Reads the geometry and the stage values, so both must be worked out before the call; the job's
// parameters and profile must not be null.
void MakeCacheLabels(const FIPManagerRequest& request, const DevelopJob& job, Intermediates& images) {
    const RequestSettings& settings = job.m_Settings;
    const StageValues& values = job.m_Values;
    const WorkGeometry& geometry = job.m_Geometry;
    const tagAdjustmentParameters& record = *job.m_pParameters;
    const SensorProfile& profile = *job.m_pProfile;
    const bool composed = settings.m_bComposed;
    FUnicodeStr window;
    // Starts every label, so two windows with equal settings still have separate entries.
    window.Format("WindowId:%d", settings.m_uiWindowId);

    // Sets file label (stem and tag) and label (the fragments behind it).
    auto name = [&](EImage image, const FUnicodeStr& stem, const char* tag, const Fragments& fragments) {
        // For window 3 the stage 2 image gets the file label "WindowId:3-Stage2-", and its label
        // is that followed by the fragments. The fragments are copied here, so whatever is added
        // to them later does not reach this image.
        images[image].m_usFileLabel = Join(stem, tag);
        images[image].m_usLabel = Join(images[image].m_usFileLabel, fragments.Text());
    };
    const Fragments none;
    Fragments chain;  // grows from stage to stage: a label says all that came before it

    name(EImage::ComposeSetup, window, "-ComposeSetup-", none);
    name(EImage::ComposeSetupBlue, window, "-ComposeSetup--Blue-", none);
    name(EImage::Composed, window, "-Composed-", none);
    name(EImage::ComposedBlue, window, "-Composed--Blue-", none);
    name(EImage::ComposedSatMap, window, "-Composed--SatMap-", none);
    name(EImage::ComposedGhostMap, window, "-Composed--GhostMap-", none);
    name(EImage::ComposedRtnx, window, "-Composed--RetinexMap-", none);
    name(EImage::ScaleMap, window, "-Composed--ScaleMap-", none);
    name(EImage::ScaleMapBlue, window, "-Composed--ScaleMapBlue-", none);

    // A series is composed once, for whatever settings come later.
    if (!composed) {
        // Where the profile always corrects blooming, the bypass setting stays out and cannot tell
        // two labels apart.
        if (!profile.alwaysCorrectsBlooming) chain.Add(",bHPByPass%d", values.m_bHPByPass);
        chain.Add(",bMonochromeWB%d", settings.m_usWBName == "Monochrome");
    }
    chain.Add(",uiReduction%d", static_cast<int>(geometry.m_uiISOReduction));
    FString mapTag("-Pre-Processed--PreProcess%s-", profile.mapName);
    name(EImage::PreprocessOut, window, "-Pre-Processed-", chain);
    name(EImage::PreprocessBlue, window, "-Pre-Processed--Blue-", chain);
    name(EImage::PreprocessSatMap, window, "-Pre-Processed--PreProcessSatMap-", chain);
    name(EImage::PreprocessGhostMap, window, mapTag, chain);
    name(EImage::PreprocessRtnx, window, "-Pre-Processed--PreProcessRetinexMap-", chain);
    if (composed && request.m_uiType != FIPManagerRequest::Compose && geometry.m_uiISOReduction < 2) {
        // It is the preprocessed picture. High ISO makes a smaller one of it.
        for (size_t i = 0; i < std::size(kComposed); ++i) {
            // Moves the labels instead of copying them, so that one label does not stand at two
            // images. This must follow the naming of both groups, as it replaces the preprocessed
            // labels set just above, and it relies on the two arrays listing matching images in
            // the same order. A Compose request keeps both groups apart.
            images[kPreprocessed[i]].m_usLabel = std::exchange(images[kComposed[i]].m_usLabel, {});
            images[kPreprocessed[i]].m_usFileLabel = std::exchange(images[kComposed[i]].m_usFileLabel, {});
        }
    }
    // Named before the reduction and the window are added, so these three stay the same when only
    // the zoom or loupe window moves.
    name(EImage::QuickDisIn, window, "-Stage1--StageQuickDisInImage-", chain);
    name(EImage::QuickDisMap, window, "-Stage1--StageQuickDisMap-", chain);
    name(EImage::QuickDisOut, window, "-Stage1--StageQuickDisOutImage-", chain);

    // Reduced pictures and windows are cut out before any stage works on them.
    chain.Add(",m_bReducedImageProc%d", settings.m_bReducedImageProc);
    if (settings.m_bReducedImageProc) {
        chain.Add(",rCols%d, rRows%d", geometry.m_szReduced.GetCols(), geometry.m_szReduced.GetRows());
        AddRect(chain, "Active", geometry.m_rcReducedActive);
    }
    chain.Add(",bZoom%d,bLoupeReq%d", settings.m_bZoom, settings.m_bLoupeReq);
    if (settings.m_bZoom || settings.m_bLoupeReq) AddRect(chain, "Window", geometry.m_rcWindow);
    name(EImage::Stage1Input, window, "-Stage1In-Reduced-", chain);
    name(EImage::Stage1Rtnx, window, "-Stage1 RetinexMap-", chain);
    name(EImage::Stage2BBlue, window, "-Stage2B Input Zoom-", chain);
    name(EImage::Stage2BSatMap, window, "-Stage2B SatMap Zoom-", chain);
    // Kept for the Retinex map of stage 3, which depends on the picture's extent but not on the
    // noise, colour or sharpness settings that follow.
    const Fragments frame = chain;

    chain.Add(",bBnW%d,fChroma%g", settings.m_bBnW, values.m_dChroma);
    // Noise is judged in the colours of sunlight, whatever was chosen; ghosts are judged in those that will be seen.
    const bool removesGhosts = settings.m_uiCameraType == 22 && values.m_bGCRemoval;
    chain.Add(",bGCRemoval%d", removesGhosts);
    if (removesGhosts) AddWhiteBalance(chain, settings, record);
    name(EImage::Stage1Out, window, "-Stage1-", chain);

    // Together with the condition above, this writes the white balance exactly once. With ghost
    // removal a new white balance changes the labels from stage 1 on; without it, only from stage
    // 2 on.
    if (!removesGhosts) AddWhiteBalance(chain, settings, record);
    chain.Add(",eColorMode%d", settings.m_eColorMode);
    chain.Add(",CA(bOn%d, bAuto%d, fCA%g, fR%g, fB%g)", values.m_bCA, values.m_bCAAuto, values.m_dCAAmount,
              values.m_dCARed, values.m_dCABlue);
    chain.Add(",fHighB%g", values.m_dHighB);
    name(EImage::Stage2Out, window, "-Stage2-", chain);

    // Added after stage 2 is named: a change of luma noise reduction leaves that image's label
    // alone and renews those of stage 2B and later.
    chain.Add(",fLuma%g,fResidual%g", values.m_dLuma, values.m_dResidual);
    name(EImage::Stage2BOut, window, "-Stage2B-", chain);
    name(EImage::Stage2BSharpL, window, "-Stage2B--SharpL-", chain);

    // Kept apart from the chain because two labels need it: that of the stage 3 image and that of
    // its Retinex map. Zoom goes before loupe when both are set.
    Fragments cut;  // which part of the picture stage 3 delivers, and how large
    if (settings.m_bZoom) {
        AddZoom(cut, settings, record);
    } else if (settings.m_bLoupeReq) {
        AddLoupe(cut, settings, geometry.m_rcImage);
    } else {
        cut.Add(",Rows%d,Cols%d,uiRotate%d", geometry.m_szOutput.GetRows(), geometry.m_szOutput.GetCols(),
                settings.m_uiRotate);
    }
    AddRect(cut, "Crop", request.m_rcCrop);
    AddRect(cut, "Cut", geometry.m_rcCut);
    chain.Add(cut);
    chain.Add(",fSharp%g", values.m_dSharpness);
    chain.Add(",Grain(On%d, fSoft%g, fSize%g) ", values.m_bGrain, values.m_dGrainSoftness, values.m_dGrainSize);
    chain.Add(",fMix(R%g,G%g,B%g)", values.m_cfMix.r, values.m_cfMix.g, values.m_cfMix.b);
    if (profile.cropFlagInLabels) chain.Add(",bDCCroppingDLL%d", geometry.m_bDCCropping);
    name(EImage::Stage3Out, window, "-Stage3-", chain);
    Fragments rtnx = frame;
    rtnx.Add(cut);
    name(EImage::Stage3Rtnx, window, "-Stage3--RetinexMap-", rtnx);

    Fragments tone;
    // The colour mode is in the chain already, but the tone table's label is made from this text
    // alone and needs it too.
    tone.Add(",Shdw%g,Hilit%g,Contr%g,Expo%g,eColorMode%d", values.m_dShadows, values.m_dHighlights, values.m_dContrast,
             values.m_dExposure, settings.m_eColorMode);
    Fragments space;
    space.Add(",ColorSpace%d", static_cast<int>(settings.m_uiColorSpace));
    Fragments output;
    output.Add(",OutFormat%d", static_cast<int>(settings.m_uiOutFormat));
    output.Add(space);
    Fragments curve;  // of the editor: four regions, then how they are divided
    // The numbers carry no names, so their order alone tells them apart; amounts of 0, 10, 0, 0
    // and mode 1 begin ",0,10,0,0,1".
    for (double amount : values.m_ToneCurve.m_adAmount) curve.Add(",%g", amount);
    curve.Add(",%d", values.m_ToneCurve.m_usMode);
    for (uint16_t end : values.m_ToneCurve.m_ausEnd) curve.Add(",%d", end);
    curve.Add(space);

    // From here on the chain serves stage 4 only, so a change of defringing, tone or saturation
    // leaves the stage 3 image's label as it was.
    AddDefringe(chain, "DFG", values.m_Green);
    AddDefringe(chain, "DFM", values.m_Magenta);
    chain.Add(tone);
    chain.Add(",ColAdj(R%g,G%g,B%g)", values.m_cfColorAdjust.r, values.m_cfColorAdjust.g, values.m_cfColorAdjust.b);
    chain.Add(",Sat%g,Retinex%g", values.m_dSaturation, values.m_dRetinex);
    chain.Add(",LV(bOn%d, fAmnt%g, fMidPt%g)", values.m_bLV, values.m_dLVAmount, values.m_dLVMidPoint);
    chain.Add(curve);
    chain.Add(output);
    name(EImage::Stage4Out, window, "-Stage4-", chain);

    Fragments retinex;
    retinex.Add(",%g", values.m_dRetinex);
    // Black and white goes into the tag because the tone text does not mention it. The two kinds
    // thereby differ in their file labels as well.
    name(EImage::ToneLUT, window, settings.m_bBnW ? "-ToneLUT-BnW-" : "-ToneLUT-", tone);
    name(EImage::ToneCurveEditorLUT, window, settings.m_bBnW ? "-ToneCurveEditorLUT-BnW-" : "-ToneCurveEditorLUT-",
         curve);
    name(EImage::RtnxLUT, window, "-RtnxLUT-", retinex);
    name(EImage::GammaLUT, window, "-GammaLUT-", output);
    // Depends on no setting, so its label equals its file label and one table serves the window
    // throughout.
    name(EImage::UngammaLUT, window, "-UngammaLUT-", none);
}
