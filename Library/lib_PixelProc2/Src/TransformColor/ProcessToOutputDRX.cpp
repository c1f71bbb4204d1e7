/*
 * Supplies the two stages in which composed pictures differ from single ones and hands them to the
 * shared renderer. Exposure stretches the picture between its two levels, then applies the gains
 * and local contrast. After the tone table, mixing applies the colour matrix and weakens the
 * saturation of very strong colours. Tables and matrices are prepared in the constructor and only
 * read afterwards, so the threads can share one object.
 */
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/TransformColor/OutputFrames.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

using namespace FPixelProc2;

namespace {

class ComposedFrames : public OutputFrames {
public:
    ComposedFrames(const OutputTables& tables, const OutputMatrices& matrices, const OutputSettings& settings,
                   const ComposedLevels& levels)
        : m_dLow(levels.m_dLow),
          m_cfGains(settings.m_bBnW ? FColorFloat(1) : settings.m_cfGains),
          m_aRetinexGains(OutputTables::kSize),
          m_mtxGrey(matrices.m_mtxSaturation * GetSaturationMatrix(0) * matrices.m_mtxConversion),
          m_mtxColor(matrices.m_mtxSaturation * GetSaturationMatrix(1) * matrices.m_mtxConversion),
          m_Matrix(m_mtxColor) {
        auto valid = [](double level) { return level >= 0 && level <= 65535; };
        // Levels that fail this test leave the scale at 1. With 0 and 9000 it is about 1.82, so
        // 4500 becomes 8192.
        if (valid(levels.m_dLow) && valid(levels.m_dHigh) && levels.m_dHigh > levels.m_dLow)
            m_dScale = 16384 / (levels.m_dHigh - levels.m_dLow);
        // Gains are meant for linear light, but the picture is encoded with a gamma of 2.4.
        ForRowBands(OutputTables::kSize, NumSysCores(), [&](int first, int last) {
            for (int i = first; i <= last; ++i)
                m_aRetinexGains[static_cast<size_t>(i)] =
                    Power(static_cast<float>(tables.m_Retinex.GetData()[i]) / 256, 1 / 2.4f);
        });
    }

    const FPixelClass48RGB* Expose(const FPixelClass48RGB* pixels, const FPixelClass16SMono* retinex, int count,
                                   FPixelClass48RGB* lit) const override {
        const Double4 gains = InLanes(m_cfGains);
        for (int x = 0; x < count; ++x) {
            Int4 light = ToInt4(Limit((ToDouble4(LoadPixel(pixels[x])) - m_dLow) * m_dScale, 0, 32767));
            light = ToInt4(Limit(ToDouble4(light) * gains, 0, 65535));
            if (retinex) {
                const double gain = m_aRetinexGains[static_cast<uint16_t>(retinex[x].v)];
                // Local contrast also narrows the range: 40000 ends at 32766 even with a gain of
                // 1, but stays 40000 without a map.
                light = ToInt4(Limit(Limit(ToDouble4(light), 0, 32767) * gain + 0.5, 0, 32766));
            }
            StorePixel(lit[x], light);
        }
        return lit;
    }

    // Holds back the strongest colours, for which the output may have no room.
    void Mix(PixelRun& run, int count) const override {
        float strength[kRunLength] = {};
        for (int x = 0; x < count; ++x) {
            auto share = [&](int c) { return static_cast<float>(run.channel[c][x]) / 32767; };
            const float r = share(0), g = share(1), b = share(2);
            // Both differences are 0 for greys. Full red reaches a strength of about 1.52 and is
            // held back, full blue about 0.75 and is not.
            const float u = -0.169f * r - 0.331f * g + 0.5f * b, v = 2.125f * (0.5f * r - 0.419f * g - 0.081f * b);
            strength[x] = std::sqrt(u * u + v * v) / 0.707107f;
        }
        if (std::all_of(strength, strength + count, [](float s) { return s <= kStrong; }))
            return m_Matrix.ApplyToAll(run, count);
        // Strength is limited to 1 because the curve in HeldBack would rise again beyond it.
        for (int x = 0; x < count; ++x)
            (strength[x] > kStrong ? HeldBack(std::min(strength[x], 1.f)) : m_Matrix).Apply(run, x);
    }

private:
    static constexpr float kStrong = 0.85f;

    FColorMatrixFix HeldBack(float strength) const {
        const float t = (strength - kStrong) / (1 - kStrong);
        // Falls from 1 to 0.85 and is flat at both ends, so no step shows where holding back
        // begins. A strength of 0.925 gives t = 0.5 and a saturation of 0.925.
        const float saturation = kStrong + (1 - kStrong) * (1 - t) * (1 - t) * (1 + 2 * t);
        FColorMatrix matrix;
        for (int i = 0; i < 9; ++i) matrix.m[i] = m_mtxGrey.m[i] + (m_mtxColor.m[i] - m_mtxGrey.m[i]) * saturation;
        return FColorMatrixFix(matrix);
    }

    double m_dLow, m_dScale = 1;
    FColorFloat m_cfGains;
    std::vector<float> m_aRetinexGains;
    // These must be declared before m_Matrix, which is initialised from m_mtxColor.
    FColorMatrix m_mtxGrey, m_mtxColor;
    FColorMatrixFix m_Matrix;
};

}  // namespace

void FPixelProc2::ProcessToOutputDRX(const FPixmapTemplate<FPixelClass48RGB>& image,
                                     const FPixmapTemplate<FPixelClass16SMono>* retinex, const OutputTables& tables,
                                     const OutputMatrices& matrices, const OutputSettings& settings,
                                     const ComposedLevels& levels, FPixmap& output, uint8_t* histogram) {
    Render(image, retinex, tables, ComposedFrames(tables, matrices, settings, levels), settings, output, histogram);
}
