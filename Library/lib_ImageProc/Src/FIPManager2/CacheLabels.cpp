#include "Library/lib_ImageProc/Src/FIPManager2/CacheLabels.h"

#include <cmath>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/FIPManager2/Intermediates.h"
#include "Library/lib_ImageProc/Src/FIPManager2/RequestSettings.h"
#include "Library/lib_ImageProc/Src/FIPManager2/WorkGeometry.h"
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

void AddLoupe(Fragments& text, const RequestSettings& settings, const FRect& image) {
    text.Add(",uiRotate%d,usLoupeLeft%d,usLoupeTop%d,usLoupeRight%d,usLoupeBottom%d", settings.m_uiRotate,
             image.GetLeft(), image.GetTop(), image.GetRight(), image.GetBottom());
}

void AddDefringe(Fragments& text, const char* name, const StageValues::Defringe& defringe) {
    text.Add(",%s(bOn%d,fHue,fAmnt%g,fFuzz%g)", name, defringe.m_bOn, defringe.m_dHue, defringe.m_dThird);
}

}  // namespace

FUnicodeStr ScaleMapLabel(uint16_t windowId) {
    FUnicodeStr label;
    label.Format("WindowId:%d-Composed--ScaleMap-", windowId);
    return label;
}

void MakeCacheLabels(const FIPManagerRequest& request, const RequestSettings& settings, const StageValues& values,
                     const WorkGeometry& geometry, bool composed, Intermediates& images) {
    const tagAdjustmentParameters& record = *request.m_pParameterSet;
    const SensorProfile& profile = *request.m_pProfile;
    FUnicodeStr window;
    window.Format("WindowId:%d", settings.m_uiWindowId);

    // Sets file label (stem and tag) and label (the fragments behind it).
    auto name = [&](EImage image, const FUnicodeStr& stem, const char* tag, const Fragments& fragments) {
        images[image].m_usFileLabel = Join(stem, tag);
        images[image].m_usLabel = Join(images[image].m_usFileLabel, fragments.Text());
    };
    const Fragments none;
    Fragments chain;  // grows from stage to stage: a label says all that came before it

    name(EImage::ComposeSetup, window, "-ComposeSetup-", none);
    name(EImage::ComposeSetupBlue, window, "-ComposeSetup--Blue-", none);
    name(EImage::Composed, window, "-Composed-", none);
    name(EImage::ComposedBlue, window, "-Composed--Blue-", none);
    images[EImage::ScaleMap].m_usLabel = images[EImage::ScaleMap].m_usFileLabel = ScaleMapLabel(settings.m_uiWindowId);
    name(EImage::ScaleMapBlue, window, "-Composed--ScaleMapBlue-", none);
    name(EImage::SelectId, window, "-Composed--SelectId-", none);

    bool earlyHighlights = settings.m_uiCameraType == 22 && !composed;
    if (earlyHighlights) chain.Add(",bHPByPass%d", values.m_bHPByPass);
    FString mapTag("-Pre-Processed--PreProcess%s-", profile.mapName);
    name(EImage::PreprocessOut, window, "-Pre-Processed-", chain);
    name(EImage::PreprocessBlue, window, "-Pre-Processed--Blue-", chain);
    name(EImage::PreprocessSatMap, window, "-Pre-Processed--PreProcessSatMap-", chain);
    name(EImage::PreprocessGhostMap, window, mapTag, chain);
    name(EImage::PreprocessRtnx, window, "-Pre-Processed--PreProcessRetinexMap-", chain);
    name(EImage::QuickDisIn, window, "-Stage1--StageQuickDisInImage-", none);
    name(EImage::QuickDisOut, window, "-Stage1--StageQuickDisOutImage-", none);
    images[EImage::QuickDisGhostMap].m_usLabel = images[EImage::PreprocessGhostMap].m_usLabel;
    images[EImage::QuickDisGhostMap].m_usFileLabel = images[EImage::PreprocessGhostMap].m_usFileLabel;

    chain.Add(",m_bReducedImageProc%d", settings.m_bReducedImageProc);
    if (settings.m_bReducedImageProc) {
        chain.Add(",rCols%d, rRows%d", geometry.m_szReduced.GetCols(), geometry.m_szReduced.GetRows());
        AddRect(chain, "Active", geometry.m_rcReducedActive);
    }
    chain.Add(",bZoom%d", settings.m_bZoom);
    if (settings.m_bZoom) {
        AddZoom(chain, settings, record);
        AddRect(chain, "Window", geometry.m_rcWindow);  // it depends on the display and the zoom factor too
    }
    chain.Add(",bLoupeReq%d", settings.m_bLoupeReq);
    if (settings.m_bLoupeReq) AddLoupe(chain, settings, request.m_rcImage);
    // Removing ghost colours needs the white balance early.
    bool earlyWhiteBalance = settings.m_uiCameraType == 22 && values.m_bGCRemoval;
    if (earlyWhiteBalance) AddWhiteBalance(chain, settings, record);
    chain.Add(",fChroma%g", values.m_dChroma);
    if (settings.m_uiCameraType == 22) chain.Add(",bGCRemoval%d", values.m_bGCRemoval);
    mapTag.Format("-Stage1 %s-", profile.mapName);
    name(EImage::Stage1Out, window, "-Stage1-", chain);
    if (settings.m_bReducedImageProc) {
        name(EImage::Stage1Input, window, "-Stage1In-Reduced-", chain);
    } else {
        name(EImage::Stage1Input, Join(window, window), "-Stage1 Input Zoom-", chain);
    }
    name(EImage::Stage1Rtnx, window, "-Stage1 RetinexMap-", chain);
    name(EImage::Stage1GhostMap, window, mapTag, chain);

    if (profile.Serves(settings.m_uiCameraType) && !earlyWhiteBalance) AddWhiteBalance(chain, settings, record);
    chain.Add(",eColorMode%d,bBnW%d", settings.m_eColorMode, settings.m_bBnW);
    chain.Add(",CA(bOn%d, bAuto%d, fCA%g, fR%g, fB%g)", values.m_bCA, values.m_bCAAuto, values.m_dCAAmount,
              values.m_dCARed, values.m_dCABlue);
    chain.Add(",fHighB%g", values.m_dHighB);
    if (!earlyHighlights) chain.Add(",bHPByPass%d", values.m_bHPByPass);
    name(EImage::Stage2Out, window, "-Stage2-", chain);
    name(EImage::Stage2SatMap, window, "-Stage2-SatMap-", chain);
    if (settings.IsWhole()) {
        images[EImage::Stage2SatMap].m_usLabel = images[EImage::PreprocessSatMap].m_usLabel;
    }

    chain.Add(",fLuma%g,fResidual%g", values.m_dLuma, values.m_dResidual);
    name(EImage::Stage2BOut, window, "-Stage2B-", chain);
    name(EImage::Stage2BSharpL, window, "-Stage2B--SharpL-", chain);
    FUnicodeStr behind2B = Join(images[EImage::Stage2BOut].m_usLabel, window);
    name(EImage::Stage2BBlue, behind2B, "-Stage2B Input Zoom-", chain);
    name(EImage::Stage2BSatMap, behind2B, "-Stage2B SatMap Zoom-", none);
    name(EImage::Stage3ColorSharpL, window, "-Stage2B-ColorSharpL-", chain);

    Fragments cut;  // which part of the picture stage 3 delivers, and how large
    if (settings.m_bZoom) {
        AddZoom(cut, settings, record);
    } else if (settings.m_bLoupeReq) {
        AddLoupe(cut, settings, request.m_rcImage);
    } else {
        cut.Add(",Rows%d,Cols%d,uiRotate%d", request.m_szOutput.GetRows(), request.m_szOutput.GetCols(),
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
    images[EImage::Stage3Rtnx].m_usLabel = Join(Join(window, "-Stage3--RetinexMap-"), cut.Text());
    images[EImage::Stage3Rtnx].m_usFileLabel = Join(window, "-Stage3--Retinex-");

    Fragments tone;
    tone.Add(",ColAdj(R%g,G%g,B%g)", values.m_cfColorAdjust.r, values.m_cfColorAdjust.g, values.m_cfColorAdjust.b);
    tone.Add(",Shdw%g,Hilit%g,Contr%g,Expo%g,Sat%g", values.m_dShadows, values.m_dHighlights, values.m_dContrast,
             values.m_dExposure, values.m_dSaturation);
    tone.Add(",LV(bOn%d, fAmnt%g, fMidPt%g)", values.m_bLV, values.m_dLVAmount, values.m_dLVMidPoint);
    tone.Add(",eColorMode%d,Retinex%g", settings.m_eColorMode, values.m_dRetinex);
    Fragments output;
    output.Add(",OutFormat%d,ColorSpace%d", static_cast<int>(settings.m_uiOutFormat),
               static_cast<int>(settings.m_uiColorSpace));
    AddDefringe(chain, "DFG", values.m_Green);
    AddDefringe(chain, "DFM", values.m_Magenta);
    chain.Add(tone);
    chain.Add(output);
    name(EImage::Stage4Out, window, "-Stage4-", chain);
    images[EImage::Stage4Out].m_usFileLabel = images[EImage::Stage4Out].m_usLabel;

    Fragments curve;
    curve.Add("Hl%1.1f,Lt%1.1f,Dk%1.1f,Sd%1.1f", values.m_adToneCurve[3], values.m_adToneCurve[2],
              values.m_adToneCurve[1], values.m_adToneCurve[0]);
    Fragments retinex;
    retinex.Add(",%g", values.m_dRetinex);
    name(EImage::ToneLUT, window, settings.m_bBnW ? "-ToneLUT-BnW-" : "-ToneLUT-", tone);
    name(EImage::ToneCurveEditorLUT, window, settings.m_bBnW ? "-ToneCurveEditorLUT-BnW-" : "-ToneCurveEditorLUT-",
         curve);
    name(EImage::RtnxLUT, window, "-RtnxLUT-", retinex);
    name(EImage::GammaLUT, window, "-GammaLUT-", output);
}
