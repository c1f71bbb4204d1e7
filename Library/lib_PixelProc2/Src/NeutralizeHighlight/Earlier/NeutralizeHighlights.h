#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/NeutralizeHighlight/Earlier/NeutralizationValues.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// Takes the colour cast out of clipped highlights of earlier cameras. No stage needs it: Zt7Stage2Process and
// Zt7RestoreHighlights are what the engines do.

namespace FPixelProc2 {

// Lifts channels of pixels that are bright in all of them until they have the neutral colour; in place.
void NeutralizeHighlightsImage(FPixmapTemplate<FPixelClass48SRGB>& image, const FColorFloat& neutral,
                               const FColorInt& saturation);
void NeutralizeHighlightsRowOld(std::span<FPixelClass48SRGB> row, const NeutralizationValues& values);

// The same row by row, while a picture comes in, and also smoothes colours around pixels that became wholly neutral.
class HighlightNeutralizer {
public:
    // `grey`: what lies beside such pixels becomes grey, else half as colourful.
    HighlightNeutralizer(int cols, const NeutralizationValues& values, bool grey);

    // Takes the newest row and the four above it, newest first; null for those outside the picture. The fifth is done
    // afterwards: call it four times more than there are rows.
    void NeutralizeHighlightsRow(const std::array<FPixelClass48SRGB*, 5>& rows);

private:
    void MarkAround(int x);
    FPixelClass48SRGB GetSmooth(const std::array<FPixelClass48SRGB*, 5>& rows, int x) const;

    int m_iCols;
    NeutralizationValues m_Values;
    bool m_bGrey;
    // The newest first. Marks begin with rows that are still to come: one for those of colour, two for smoothing.
    std::array<std::vector<FPixelClass48SRGB>, 3> m_aOutput;
    std::array<std::vector<uint8_t>, 3> m_aDesaturate;
    std::array<std::vector<uint8_t>, 5> m_aSmooth;
};

}  // namespace FPixelProc2
