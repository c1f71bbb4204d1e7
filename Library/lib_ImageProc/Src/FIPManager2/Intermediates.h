#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "Library/lib_Strings/Src/FUnicodeStr.h"

class FICacheObject;

// The pictures and tables that a request makes or finds on its way.
enum class EImage : uint32_t {
    ComposeSetup,
    ComposeSetupBlue,
    Composed,
    ComposedBlue,
    ScaleMap,
    ScaleMapBlue,
    SelectId,
    PreprocessOut,
    PreprocessBlue,
    PreprocessSatMap,
    PreprocessGhostMap,  // the DRE map of the second engine
    PreprocessRtnx,
    Stage1Out,
    QuickDisIn,
    QuickDisOut,
    QuickDisGhostMap,
    Stage1Input,  // what stage 1 works on in a preview, loupe or zoom: a reduced picture or a window
    Stage1Rtnx,
    Stage1GhostMap,
    Stage2Out,
    Stage2SatMap,
    Stage2BOut,
    Stage2BSharpL,
    Stage2BBlue,  // the blue plane and the saturation map as stage 2B wants them in a preview, loupe or zoom
    Stage2BSatMap,
    Stage3ColorSharpL,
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

struct Intermediate {
    FICacheObject* m_pObj = nullptr;  // held while the request runs; the cache frees it at the clean-up
    FUnicodeStr m_usLabel;            // says what the content was made from
    FUnicodeStr m_usFileLabel;        // shared by all versions of this picture
    bool m_bFound = false;            // set-up found it on its surface or in a spill file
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
