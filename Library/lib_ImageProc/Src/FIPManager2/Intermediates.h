#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "Library/lib_Util/Src/FRect.h"

class FICacheObject;

// The pictures and tables that a request makes or finds on its way.
enum class EImage : uint32_t {
    ComposeSetup,  // one frame of a series
    ComposeSetupBlue,
    Composed,  // all of them so far
    ComposedBlue,
    ComposedSatMap,
    ComposedGhostMap,
    ComposedRtnx,
    ScaleMap,  // their weights
    ScaleMapBlue,
    PreprocessOut,
    PreprocessBlue,
    PreprocessSatMap,
    PreprocessGhostMap,  // the DRE map of the second engine
    PreprocessRtnx,
    // What the stages work on instead in a preview, loupe or zoom: reduced pictures or windows of the ones above.
    Stage1Input,
    Stage1Rtnx,
    Stage2BBlue,
    Stage2BSatMap,
    QuickDisIn,
    QuickDisMap,  // a copy of PreprocessGhostMap
    QuickDisOut,
    Stage1Out,
    Stage2Out,
    Stage2BOut,
    Stage2BSharpL,
    Stage3Out,
    Stage3Rtnx,
    Stage4Out,
    ToneLUT,
    ToneCurveEditorLUT,
    RtnxLUT,
    GammaLUT,
    UngammaLUT,
    Count
};

// What the preprocessing makes of the raw samples.
inline constexpr EImage kPreprocessed[] = {EImage::PreprocessOut, EImage::PreprocessBlue, EImage::PreprocessSatMap,
                                           EImage::PreprocessGhostMap, EImage::PreprocessRtnx};
// The same, in their order, of a series of exposures.
inline constexpr EImage kComposed[] = {EImage::Composed, EImage::ComposedBlue, EImage::ComposedSatMap,
                                       EImage::ComposedGhostMap, EImage::ComposedRtnx};

// What grows with each of its frames.
inline constexpr EImage kGrowing[] = {EImage::Composed, EImage::ComposedBlue, EImage::ComposedGhostMap,
                                      EImage::ScaleMap, EImage::ScaleMapBlue};

// What a quick display is made from: small copies of two preprocessed pictures.
inline constexpr EImage kQuickDisplayed[] = {EImage::QuickDisIn, EImage::QuickDisMap};

struct Intermediate {
    FICacheObject* m_pObj = nullptr;  // held while the request runs; the cache frees it at the clean-up
    FUnicodeStr m_usLabel;            // says what the content was made from
    FUnicodeStr m_usFileLabel;        // shared by all versions of this picture
    bool m_bFound = false;            // earlier requests left it
    // Where it lies when a stage works with it, and what it is there: see PictureRule.
    uint32_t m_uiSurface = 0;
    FPixmap::Type m_eType = FPixmap::None;
    FSize m_szImage;
};

class Intermediates {
public:
    Intermediate& operator[](EImage image) { return m_aItems[static_cast<size_t>(image)]; }
    const Intermediate& operator[](EImage image) const { return m_aItems[static_cast<size_t>(image)]; }
    auto begin() { return m_aItems.begin(); }
    auto begin() const { return m_aItems.begin(); }
    auto end() { return m_aItems.end(); }
    auto end() const { return m_aItems.end(); }

private:
    std::array<Intermediate, static_cast<size_t>(EImage::Count)> m_aItems;
};
