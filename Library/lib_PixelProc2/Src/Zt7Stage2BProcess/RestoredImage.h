#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/LumaResidual.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/RestorationSums.h"
#include "Library/lib_Util/Src/FRect.h"

// Colours of half the blue plane's resolution are enlarged along the edges of a guide, a picture that has the plane's
// detail already: each pixel becomes a mean of the 5 x 5 colours around it, in which near ones count that look like its
// guide.

// Gives the enlarged raw colours the blue plane's detail, which makes them the guide. `blue` may be read up to 8 pixels
// behind the row.
void ApplyRawResidual(const float* blue, int cols, FPixelClass48RGB* guide);

// How strictly colours must look alike and lie near, by the brightness of the guide.
class RestorationWeights {
public:
    explicit RestorationWeights(bool levelAdaptive);

    // Sets what goes by the guide of the pixels.
    void Find(bool composed, RestoredHalf& half) const;

private:
    bool m_bLevelAdaptive;
    std::vector<float> m_afNearness;  // 16 for each level from 1000 on
};

struct RestorationInput {
    const FPixmapTemplate<FPixelClassFlt32RGB>& stage1;  // what is compared with the guide
    const FPixmapTemplate<FPixelClassFlt32RGB>& stage2;  // what the output gets
    ColorEncoding encoding;
    const RestorationWeights& weights;
};

// Restores pairs of rows, one after the other: it keeps the rows that they share. One for each thread.
class RestoredImage {
public:
    RestoredImage(const RestorationInput& input, FSize size,
                  const RestorationAdder& adder = GetRestorationAdders().back())
        : m_Input(input), m_szImage(size), m_Adder(adder) {}

    // The rows y (even) and y + 1. Guide and blue plane may be read up to 16 pixels behind a row. There is nothing to
    // restore from close to the border, which becomes black.
    void Restore(int y, const FPixelClass48RGB* const (&guide)[2], const float* const (&blue)[2],
                 ResidualRow* const (&rows)[2]);

private:
    struct Restored {
        Color8 color;
        Float8 ratio;
    };
    const float* const* FindRow(int y);
    Restored Finish(const RestoredHalf& half, Float8 blue, Float8 damping) const;

    const RestorationInput& m_Input;
    FSize m_szImage;
    const RestorationAdder& m_Adder;

    struct HalfRow {
        int y = -1;
        std::vector<float> values;
        const float* planes[6];
    };
    HalfRow m_aRows[8];
};
