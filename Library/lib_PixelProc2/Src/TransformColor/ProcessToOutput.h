#pragma once

#include "Library/lib_PixelProc2/Src/Parameters/OutputColors.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"

// The last step of every develop: a finished linear picture becomes what people see. Each pixel passes the gains of the
// colour adjustment, local contrast, the tone table, the tone-curve editor, saturation and colour space, and gamma.
namespace FPixelProc2 {

struct OutputSettings {
    FColorFloat m_cfGains = {1, 1, 1};  // as GetOutputGains answers them
    bool m_bBnW = false;                // red counts, toned by the gains
    bool m_bGrain = false;              // of monochrome pictures: the third channel holds film grain
};

// The levels of a composed picture that become 0 and 16384. Its lights may lie beyond.
struct ComposedLevels {
    double m_dLow = 0;
    double m_dHigh = 9000;
};

// Fills the output: a 24RGB, 48RGB or 32ARGB map (else FExceptionPixelProc2 is thrown), with a gamma table of 8, 16 or
// 8 bits. The picture is at least as large. `retinex`, of the picture's size, tells the entry of the retinex table for
// each pixel; without it local contrast stays as it is. `histogram` may be null, else it receives the heights of 128
// bars, 0 to 128, of the picture without editor and colour space.
void ProcessToOutput(const FPixmapTemplate<FPixelClass48RGB>& image, const FPixmapTemplate<FPixelClass16SMono>* retinex,
                     const OutputTables& tables, const OutputMatrices& matrices, const OutputSettings& settings,
                     FPixmap& output, uint8_t* histogram);

// The same for composed pictures. Their retinex gains count in linear light, and the strongest colours are held back.
void ProcessToOutputDRX(const FPixmapTemplate<FPixelClass48RGB>& image,
                        const FPixmapTemplate<FPixelClass16SMono>* retinex, const OutputTables& tables,
                        const OutputMatrices& matrices, const OutputSettings& settings, const ComposedLevels& levels,
                        FPixmap& output, uint8_t* histogram);

// For a picture of floats and a tone table whose values are encoded: the inverse gamma table makes them linear before
// the colours are mixed. There is no editor and always colour. Local contrast raises samples up to 32766.
void ProcessToOutput(const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                     const FPixmapTemplate<FPixelClass16SMono>* retinex, const OutputTables& tables,
                     const OutputMatrices& matrices, const FColorFloat& gains, FPixmap& output);

}  // namespace FPixelProc2
