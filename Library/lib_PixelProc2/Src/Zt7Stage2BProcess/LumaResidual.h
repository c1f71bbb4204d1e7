#pragma once

#include <vector>

#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_PixelProc2/Src/Work/ColorLanes.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Stage2BSettings.h"

// The colours of the stage's output, and the luma residual: by how much the blue plane is brighter than they are.

// How the output stores colours: as they are, or, of a composition, brightened in the dark, so that its many f-stops
// fit into 16 bits. Then 0 and `level` keep their values.
struct ColorEncoding {
    bool composed;
    float level;

    Float8 Encode(Float8 v) const { return composed ? Power8(v / level, AllFloat8(0.41666666f)) * level : v; }
    // Within what 16 bits hold.
    Color8 Encode(const Color8& color) const;
};

// How much brighter the blue plane is than the colours' own blue. Nearly white pixels are not darkened: the more
// `highlight` is above 11000, the less.
Float8 LumaRatio(Float8 blue, Float8 luma, Float8 highlight, const ColorEncoding& encoding);

// Pictures of the blue plane's size need no more than this: its samples become their ratio to the colours' blue, and
// the colours are stored.
void CreateLumaResidual(float* blue, const FPixelClassFlt32RGB* colors, int cols, const ColorEncoding& encoding);
void CopyImage(const FPixmapTemplate<FPixelClass48RGB>& output, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
               const ColorEncoding& encoding);

// A row of the output in work, ready for windows: it can be read and written from column -8 to 16 behind the last.
class ResidualRow {
public:
    enum Plane { Red, Green, Blue, Ratio, LitRed, LitGreen, LitBlue, kPlanes };  // lit: times the ratio

    explicit ResidualRow(int cols) : m_iLine(cols + 24), m_afValues(kPlanes * m_iLine) {}
    float* operator[](Plane plane) { return m_afValues.data() + plane * m_iLine + 8; }
    const float* operator[](Plane plane) const { return m_afValues.data() + plane * m_iLine + 8; }
    // Eight pixels.
    void Set(int x, const Color8& color, Float8 ratio);
    Color8 GetColor(int x) const { return Load(Red, x); }
    Color8 GetLit(int x) const { return Load(LitRed, x); }

private:
    Color8 Load(Plane first, int x) const {
        const float* red = (*this)[first] + x;
        return {LoadFloat8(red), LoadFloat8(red + m_iLine), LoadFloat8(red + 2 * m_iLine)};
    }
    int m_iLine;
    std::vector<float> m_afValues;
};

// The residual becomes detail for the sharpening, in 16 bits with a sign, ...
struct SharpL {
    SharpL(float isoGain, float amount, bool binned);
    void PartialResidualCreateSharpL(const ResidualRow& above, const ResidualRow& row, const ResidualRow& below,
                                     int cols, FPixelClass16SMono* sharpL) const;

    float threshold, most, mostByLuma, scale;
};
// ... which there is less of where the sensor was saturated, ...
void DampSharpL(const FPixelClass8Mono* saturation, float highlightBlend, int cols, FPixelClass16SMono* sharpL);
// ... and is multiplied into the colours. A strength of 1 gives them the plane's brightness, more exaggerates it.
float GetResidualStrength(const DevelopJob& job, const Zt7Stage2BProcParams& params);
void ApplyResidual(const ResidualRow& row, int cols, float strength, FPixelClass48RGB* output);
