#pragma once

#include <cstdint>

#include "Library/lib_PixelProc2/Src/Color/FColorMatrix.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"

// The colours of the last stage.

struct OutputMatrices {
    FColorMatrix m_mtxSaturation;
    FColorMatrix m_mtxConversion;  // to the output's colour space
    FColorMatrix m_mtxOutput;      // both in one
};
// Stretches colours away from the grey of the same luma: 0 gives greys, 1 changes nothing.
FColorMatrix GetSaturationMatrix(double factor);
// `saturation` is the slider's, -2 to 2.
OutputMatrices GetOutputMatrices(double saturation, FColorSpace source, FColorSpace target, bool composed);

// The gains of the colour adjustment in the output's terms. Monochrome output is toned by them, as Y, Cb and Cr.
FColorFloat GetOutputGains(const FColorFloat& adjustment, bool monochrome, bool composed);

// Looks at the five tables through which values pass, 65,536 entries each. Tone tables hold a plane a channel.
struct OutputTables {
    static constexpr uint32_t kSize = 65536;
    using Tone = FPixelProc2::FCLUTTemplate<const uint16_t, FColorUInt16>;
    using Gamma = FPixelProc2::FLUTTemplate<const uint16_t, FColorUInt16>;

    OutputTables(const uint16_t* tone, const uint16_t* toneCurveEditor, const int32_t* retinex, const uint16_t* gamma,
                 const uint16_t* ungamma);

    Tone m_Tone;
    Tone m_ToneCurveEditor;
    FPixelProc2::FLUTTemplate<const int32_t, FColorInt> m_Retinex;
    Gamma m_Gamma;
    Gamma m_Ungamma;
};
