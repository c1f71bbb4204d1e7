#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/TransformColor/OutputFrames.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"

using namespace FPixelProc2;

namespace {

// Light times a gain, for values that are encoded with a gamma of 2.4: by a sum of logarithms.
class LinearLight {
public:
    explicit LinearLight(float white) : m_aLogs(32768), m_aValues(kLast + 1) {
        const float logWhite = std::log(white);
        for (size_t i = 1; i < m_aLogs.size(); ++i)
            m_aLogs[i] = logWhite + 2.4f * (std::log(static_cast<float>(i)) - logWhite);
        ForRowBands(kLast + 1, NumSysCores(), [&](int first, int last) {
            for (int i = first; i <= last; ++i) {
                const float log = kDarkest + static_cast<float>(i) * (27.5f / kLast);
                m_aValues[static_cast<size_t>(i)] =
                    static_cast<uint16_t>(Exp(logWhite + (log - logWhite) / 2.4f) + 0.5f);
            }
        });
    }
    int Multiply(int value, float logGain) const {
        if (value == 0) return 0;
        const float index = (m_aLogs[static_cast<size_t>(value)] + logGain - kDarkest) * 9532.47265625f + 0.5f;
        return m_aValues[static_cast<size_t>(Limit(index, 0.f, static_cast<float>(kLast)))];
    }

private:
    static constexpr float kDarkest = -15;  // the logarithm of the first value
    static constexpr int kLast = 262143;

    std::vector<float> m_aLogs;
    std::vector<uint16_t> m_aValues;
};

class ComposedFrames : public OutputFrames {
public:
    ComposedFrames(const OutputTables& tables, const OutputMatrices& matrices, const OutputSettings& settings,
                   const ComposedLevels& levels)
        : m_dLow(levels.m_dLow),
          m_cfGains(settings.m_bMonochrome ? FColorFloat(1) : settings.m_cfGains),
          m_Light(levels.m_fWhite),
          m_aLogGains(OutputTables::kSize),
          m_mtxGrey(matrices.m_mtxSaturation * GetSaturationMatrix(0) * matrices.m_mtxConversion),
          m_mtxColor(matrices.m_mtxSaturation * GetSaturationMatrix(1) * matrices.m_mtxConversion),
          m_Matrix(m_mtxColor) {
        auto valid = [](double level) { return level >= 0 && level <= 65535; };
        if (valid(levels.m_dLow) && valid(levels.m_dHigh) && levels.m_dHigh > levels.m_dLow)
            m_dScale = 16384 / (levels.m_dHigh - levels.m_dLow);
        for (size_t i = 0; i < m_aLogGains.size(); ++i)
            m_aLogGains[i] = std::log(static_cast<float>(tables.m_Retinex.GetData()[i]) / 256);
    }

    const FPixelClass48RGB* Expose(const FPixelClass48RGB* pixels, const FPixelClass16SMono* retinex, int count,
                                   FPixelClass48RGB* lit) const override {
        const FColorFloat gains = m_cfGains;
        auto expose = [low = m_dLow, scale = m_dScale](int sample, double gain) {
            const int value = static_cast<int>(Limit((sample - low) * scale, 0.0, 32767.0));
            return static_cast<int>(Limit(value * gain, 0.0, 65535.0));
        };
        for (int x = 0; x < count; ++x) {
            const FPixelClass48RGB& p = pixels[x];
            lit[x] = FColorInt(expose(p.r, gains.r), expose(p.g, gains.g), expose(p.b, gains.b));
        }
        for (int x = 0; retinex && x < count; ++x) {
            const float gain = m_aLogGains[static_cast<uint16_t>(retinex[x].v)];
            auto brighten = [&](int value) {
                value = std::min(value, 32767);
                return std::min(gain == 0 ? value : m_Light.Multiply(value, gain), 32766);
            };
            lit[x] = FColorInt(brighten(lit[x].r), brighten(lit[x].g), brighten(lit[x].b));
        }
        return lit;
    }

    // Holds back the strongest colours, for which the output may have no room.
    void Mix(PixelRun& run, int count) const override {
        float strength[kRunLength];
        bool anyStrong = false;
        for (int x = 0; x < count; ++x) {
            auto share = [&](int c) { return static_cast<float>(run.channel[c][x]) / 32767; };
            const float r = share(0), g = share(1), b = share(2);
            const float u = -0.169f * r - 0.331f * g + 0.5f * b, v = 2.125f * (0.5f * r - 0.419f * g - 0.081f * b);
            strength[x] = std::sqrt(u * u + v * v) / 0.707107f;
            anyStrong |= strength[x] > kStrong;
        }
        if (!anyStrong) return m_Matrix.ApplyToAll(run, count);
        for (int x = 0; x < count; ++x)
            (strength[x] > kStrong ? HeldBack(std::min(strength[x], 1.f)) : m_Matrix).Apply(run, x);
    }

private:
    static constexpr float kStrong = 0.85f;

    FColorMatrixFix HeldBack(float strength) const {
        const float t = (strength - kStrong) / (1 - kStrong);
        const float saturation = kStrong + (1 - kStrong) * (1 - t) * (1 - t) * (1 + 2 * t);
        return FColorMatrixFix(m_mtxGrey * (1 - saturation) + m_mtxColor * saturation);
    }

    double m_dLow, m_dScale = 1;
    FColorFloat m_cfGains;
    LinearLight m_Light;
    std::vector<float> m_aLogGains;  // of the retinex table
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
