#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2Process/Stage2Settings.h"

// From where on pixels lose colour, until they have none.
struct HighlightLevels {
    explicit HighlightLevels(const DevelopJob& job);

    FColorFloat32 m_cfGains;  // of the white balance
    float m_fSensorGain;
    float m_fLow, m_fRange;
    // With a digital gain the channels end at levels of their own: brightness is the median of their shares.
    bool m_bByShare;
    FColorFloat32 m_cfClipLevels = {1, 1, 1};
    float m_fRebuiltLevel;  // the least that a pixel counts which was rebuilt from other channels
};

// Where an image lies in the map of rebuilt pixels, and how much of it a pixel takes.
struct RebuiltMapPlace {
    RebuiltMapPlace(const Zt7Stage2ProcParams& params, FSize image);

    float m_fLeft = 0, m_fTop = 0;
    float m_fCols = 1, m_fRows = 1;
};

// Balances white, and pulls bright pixels towards grey: their channels clip one after the other, which would colour
// them.
class HighlightNeutralization : HighlightLevels {
public:
    HighlightNeutralization(const DevelopJob& job, const Zt7Stage2ProcParams& params, FSize image);

    // Sets the lanes of a row's pixels that were rebuilt from other channels, which therefore turn grey earlier. False
    // when there are none.
    bool FindRebuilt(int row, std::vector<int32_t>& rebuilt) const;
    Color8 HighlightNeutralize(const Color8& color, Int8 rebuilt) const;

private:
    const FPixmapTemplate<FPixelClass8Mono>* m_pRebuiltMap;
    FSize m_szImage;
    RebuiltMapPlace m_InMap;
};
