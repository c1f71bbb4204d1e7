/*
 * Turns a linear picture into output pixels, in bands of rows on several threads and in short runs
 * within a row. Templates settle the pixel type once, and a frames object supplies the two stages
 * that differ between kinds of picture. Within a run the order is fixed: 16-bit samples, splitting
 * off of film grain, exposure, tone table with histogram count, colour matrix, gamma. Each band
 * owns its run buffers, while the look-up tables are built before the bands start and are only
 * read by them.
 */
#include "Library/lib_PixelProc2/Src/TransformColor/ProcessToOutput.h"

#include <array>
#include <cmath>
#include <mutex>
#include <vector>

#include "Library/lib_PixelProc2/Src/TransformColor/OutputFrames.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Rounding.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

using namespace FPixelProc2;

namespace {

constexpr int kEntries = OutputTables::kSize;

class SingleFrame : public OutputFrames {
public:
    // Monochrome pictures get gains of 1 here, because theirs carry the toning that MonochromeRun
    // adds after gamma.
    SingleFrame(const OutputTables& tables, const FColorMatrix& matrix, const OutputSettings& settings)
        : m_pRetinex(tables.m_Retinex.GetData()),
          m_cfGains(settings.m_bBnW ? FColorFloat(1) : settings.m_cfGains),
          m_Matrix(matrix) {
        // 256 stands for a gain of 1; a table of nothing else lets Expose skip local contrast.
        m_bRetinex = std::any_of(m_pRetinex, m_pRetinex + kEntries, [](int gain) { return gain != 256; });
    }

    const FPixelClass48RGB* Expose(const FPixelClass48RGB* pixels, const FPixelClass16SMono* retinex, int count,
                                   FPixelClass48RGB* lit) const override {
        const bool adjusts = m_cfGains != FColorFloat(1), brightens = retinex && m_bRetinex;
        if (!adjusts && !brightens) return pixels;
        const Double4 gains = InLanes(m_cfGains);
        for (int x = 0; x < count; ++x) {
            Int4 light = LoadPixel(pixels[x]);
            if (adjusts) light = ToInt4(Limit(ToDouble4(light) * gains, 0, 65535));
            // The gain has 8 binary places, so 384 turns 1000 into 1500. The map's sample is read
            // as unsigned: -1 picks entry 65535. With light at most 65535, gains up to 32768 fit
            // the 32-bit product.
            if (brightens) light = (light * m_pRetinex[static_cast<uint16_t>(retinex[x].v)]) >> 8;
            StorePixel(lit[x], light);
        }
        return lit;
    }
    void Mix(PixelRun& run, int count) const override { m_Matrix.ApplyToAll(run, count); }

private:
    const int32_t* m_pRetinex;
    bool m_bRetinex;  // it changes something
    FColorFloat m_cfGains;
    FColorMatrixFix m_Matrix;
};

// With a local contrast map, no sample leaves above 32766, even if the retinex table changes
// nothing: 40000 becomes 32766. Without a map this limit does not apply.
class FloatFrame : public SingleFrame {
public:
    using SingleFrame::SingleFrame;

    const FPixelClass48RGB* Expose(const FPixelClass48RGB* pixels, const FPixelClass16SMono* retinex, int count,
                                   FPixelClass48RGB* lit) const override {
        pixels = SingleFrame::Expose(pixels, retinex, count, lit);
        if (!retinex) return pixels;
        constexpr int kBrightest = 32766;
        for (int x = 0; x < count; ++x)
            lit[x] = FColorInt(std::min<int>(pixels[x].r, kBrightest), std::min<int>(pixels[x].g, kBrightest),
                               std::min<int>(pixels[x].b, kBrightest));
        return lit;
    }
};

// The tone table and the editor in one look-up. Above a value stands its level in the histogram, which shows the
// picture before the editor.
class ToneSteps {
public:
    ToneSteps(const OutputTables& tables, int white) {
        // One table serves the three channels when neither the tone table nor the editor tells
        // them apart, which saves memory and cache.
        const int tablesNeeded = HasOneCurve(tables.m_Tone) && HasOneCurve(tables.m_ToneCurveEditor) ? 1 : 3;
        m_aEntries.resize(static_cast<size_t>(tablesNeeded) * kEntries);
        const uint16_t* gamma = tables.m_Gamma.GetData();
        for (int c = 0; c < 3; ++c) {
            uint32_t* entries = m_aEntries.data() + c % tablesNeeded * kEntries;
            m_apChannels[c] = entries;
            if (c >= tablesNeeded) continue;
            const uint16_t *tone = tables.m_Tone.GetChannel(c), *editor = tables.m_ToneCurveEditor.GetChannel(c);
            for (int i = 0; i < kEntries; ++i) {
                // The upper half of an entry must stay below 256, as it indexes the counts: a
                // 16-bit gamma value gives its high byte, an 8-bit one is limited. Level 200 and
                // editor value 30000 pack into 13137200.
                const uint32_t level = white == 255 ? std::min<int>(gamma[tone[i]], white) : gamma[tone[i]] >> 8;
                entries[i] = level << 16 | editor[tone[i]];
            }
        }
    }

    void Apply(const FPixelClass48RGB* pixels, PixelRun& run, int count, LevelCounts& levels) const {
        const uint32_t *red = m_apChannels[0], *green = m_apChannels[1], *blue = m_apChannels[2];
        for (int x = 0; x < count; ++x) {
            const uint32_t r = red[pixels[x].r], g = green[pixels[x].g], b = blue[pixels[x].b];
            ++levels[0][r >> 16], ++levels[1][g >> 16], ++levels[2][b >> 16];
            run.channel[0][x] = r & 0xFFFF, run.channel[1][x] = g & 0xFFFF, run.channel[2][x] = b & 0xFFFF;
        }
    }

private:
    static bool HasOneCurve(const OutputTables::Tone& table) {
        const uint16_t* red = table.GetChannel(0);
        return std::equal(red, red + kEntries, table.GetChannel(1)) &&
               std::equal(red, red + kEntries, table.GetChannel(2));
    }

    std::vector<uint32_t> m_aEntries;
    // These point into m_aEntries, so that vector must not be resized once they are set, and a
    // copied object would still read the first one's memory.
    const uint32_t* m_apChannels[3];
};

// Monochrome output: red alone counts, with film grain and in the colour of the toning.
class MonochromeRun {
public:
    MonochromeRun(const OutputSettings& settings, int white) : m_bGrain(settings.m_bGrain), m_iWhite(white) {
        // The green and blue gains act as two colour differences, scaled to half of white, and
        // become fixed shifts of the three channels. Zero for both leaves pure grey. In 8 bits a
        // blue gain of 0.1 makes v 12.8, which shifts red by about 17.9 and green by about -9.1.
        const double center = white == 255 ? 128 : 32768, u = center * settings.m_cfGains.g,
                     v = center * settings.m_cfGains.b;
        m_cfToning = {1.401686f * v - 0.0009267f * u, -0.3436f * u - 0.71416f * v, 1.7721f * u + 0.00099022f * v};
    }

    // Makes grey pixels and keeps the grain.
    const FPixelClass48RGB* Take(const FPixelClass48RGB* pixels, int count, FPixelClass48RGB* grey) {
        for (int x = 0; x < count; ++x) {
            // Grain is read before blue is overwritten, since both pointers may name one buffer. A
            // blue of 32767 means no grain, 34767 means 2.
            m_afGrain[x] = m_bGrain ? static_cast<float>(pixels[x].b - 32767) / 1000 : 0;
            grey[x] = FColorInt(pixels[x].r, pixels[x].g, pixels[x].r);
        }
        return grey;
    }

    FColorInt Finish(int x, int grey) const {
        // Grain goes onto the encoded grey before toning, so the three channels share it. The
        // product is cut towards 0: in 8 bits a grey of 128 becomes 130 with grain 2 but stays 128
        // with grain 0.9.
        if (m_bGrain) grey = std::clamp(grey + static_cast<int>(m_afGrain[x] * Amplitude(grey)), 0, 65535);
        auto toned = [&](double shift) {
            return static_cast<int>(Limit(grey + shift, 0.0, static_cast<double>(m_iWhite)));
        };
        return {toned(m_cfToning.r), toned(m_cfToning.g), toned(m_cfToning.b)};
    }

private:
    // Grain is strongest in mid greys, 1 level of 256, and ends at black and white.
    float Amplitude(int grey) const {
        // Grey must lie between 0 and white, or the root would be of a negative number. The
        // divisors are this product at mid grey, 127 * 128 and 32767 * 32768.
        const double room = static_cast<double>(m_iWhite - grey) * grey;
        return m_iWhite == 255 ? std::sqrt(static_cast<float>(room / 16256))
                               : std::sqrt(static_cast<float>(room / 1073709056)) * 256;
    }

    bool m_bGrain;
    int m_iWhite;
    FColorFloat m_cfToning;
    float m_afGrain[kRunLength];
};

// Pixels of 16 bits: the picture's own, or made of its floats.
const FPixelClass48RGB* In16Bits(const FPixelClass48RGB* pixels, int, FPixelClass48RGB*) { return pixels; }
const FPixelClass48RGB* In16Bits(const FPixelClassFlt32RGB* pixels, int count, FPixelClass48RGB* whole) {
    for (int x = 0; x < count; ++x) whole[x] = FColorInt(FColorFloat32(pixels[x]));
    return whole;
}

template <class Pixel, class Source>
void RenderAs(const FPixmapTemplate<Source>& image, const FPixmapTemplate<FPixelClass16SMono>* retinex,
              const OutputTables& tables, const OutputFrames& frames, const OutputSettings& settings,
              const FPixmap& output, uint8_t* histogram) {
    constexpr int kWhite = Pixel::Type() == FPixmap::RGB48 ? 65535 : 255;
    using Sample = std::conditional_t<kWhite == 255, uint8_t, uint16_t>;
    // A copy in the sample's own size takes half the cache in 8 bits, and limiting it to white
    // keeps the narrowing from wrapping.
    std::vector<Sample> gamma(kEntries);
    for (size_t i = 0; i < gamma.size(); ++i)
        gamma[i] = static_cast<Sample>(std::min<int>(tables.m_Gamma.GetData()[i], kWhite));
    const ToneSteps tone(tables, kWhite);

    const int cols = output.GetCols();
    LevelCounts levels = {};
    std::mutex levelsLock;
    ForRowBands(static_cast<uint32_t>(output.GetRows()), NumSysCores(), [&](int firstRow, int lastRow) {
        // Each band counts for itself, so the lock is taken once per band and not for each pixel.
        LevelCounts ownLevels = {};
        MonochromeRun monochrome(settings, kWhite);
        FPixelClass48RGB lit[kRunLength];
        PixelRun run;
        for (int y = firstRow; y <= lastRow; ++y) {
            for (int start = 0; start < cols; start += kRunLength) {
                // The last run may be shorter: 1300 columns give 512, 512 and 276.
                const int count = std::min(kRunLength, cols - start);
                const FPixelClass48RGB* pixels = In16Bits(image.PixelAt(start, y), count, lit);
                // This must come before Expose, whose local contrast would scale the grain held in
                // blue.
                if (settings.m_bBnW) pixels = monochrome.Take(pixels, count, lit);
                pixels = frames.Expose(pixels, retinex ? retinex->PixelAt(start, y) : nullptr, count, lit);
                tone.Apply(pixels, run, count, ownLevels);
                frames.Mix(run, count);

                auto target = static_cast<Pixel*>(output.GetRowPtr(y)) + start;
                // Mix has to leave the channels within 16 bits, as they index this table
                // unchecked.
                const Sample* encoded = gamma.data();
                if (settings.m_bBnW)
                    for (int x = 0; x < count; ++x) target[x] = monochrome.Finish(x, encoded[run.channel[0][x]]);
                else
                    for (int x = 0; x < count; ++x)
                        target[x] = FColorInt(encoded[run.channel[0][x]], encoded[run.channel[1][x]],
                                              encoded[run.channel[2][x]]);
            }
        }
        const std::lock_guard lock(levelsLock);
        // Monochrome adds red's counts three times, so the total matches the three samples per
        // pixel that scalingHist is told of.
        for (size_t c = 0; c < levels.size(); ++c)
            for (size_t i = 0; i < levels[c].size(); ++i) levels[c][i] += ownLevels[settings.m_bBnW ? 0 : c][i];
    });
    if (histogram) scalingHist(levels, int64_t{cols} * output.GetRows() * 3, histogram);
}

// Turns the run-time pixel type into a compile-time one; an unknown type throws before any pixel
// is written.
template <class Source>
void RenderFrom(const FPixmapTemplate<Source>& image, const FPixmapTemplate<FPixelClass16SMono>* retinex,
                const OutputTables& tables, const OutputFrames& frames, const OutputSettings& settings,
                const FPixmap& output, uint8_t* histogram) {
    switch (output.GetPixelType()) {
        case FPixmap::RGB24:
            return RenderAs<FPixelClass24RGB>(image, retinex, tables, frames, settings, output, histogram);
        case FPixmap::RGB48:
            return RenderAs<FPixelClass48RGB>(image, retinex, tables, frames, settings, output, histogram);
        case FPixmap::ARGB32:
            return RenderAs<FPixelClass32ARGB>(image, retinex, tables, frames, settings, output, histogram);
        default:
            FDebugPrintf("FPixelProc2::ProcessToOutput: unknown output pixel type.\n");
            throw FExceptionPixelProc2("FPixelProc2::ProcessToOutput: unknown output pixel type.");
    }
}

}  // namespace

void FPixelProc2::scalingHist(const LevelCounts& levels, int64_t samples, uint8_t* bars) {
    std::array<int64_t, 128> sums;
    for (size_t i = 0; i < sums.size(); ++i) {
        sums[i] = 0;
        for (const auto& channel : levels) sums[i] += int64_t{channel[2 * i]} + channel[2 * i + 1];
    }
    const int64_t tallest = *std::max_element(sums.begin(), sums.end());
    // Full height is the tallest sum, held between 1/32 and 1/16 of the samples. Of 3200000
    // samples, a tallest sum of 150000 sets it; one of 50000 fills only half of 100000; one of
    // 500000 is cut at 200000. The 1 avoids a division by zero for an empty picture.
    const int64_t full = std::max({samples / 32, std::min(samples / 16, tallest), int64_t{1}});
    // Rounding up gives even a single sample a bar of at least 1.
    for (size_t i = 0; i < sums.size(); ++i)
        bars[i] = static_cast<uint8_t>(std::min((sums[i] * 128 + full - 1) / full, int64_t{128}));
}

// Lets ProcessToOutputDRX bring its own frames, as the templates above are local to this file.
void FPixelProc2::Render(const FPixmapTemplate<FPixelClass48RGB>& image,
                         const FPixmapTemplate<FPixelClass16SMono>* retinex, const OutputTables& tables,
                         const OutputFrames& frames, const OutputSettings& settings, const FPixmap& output,
                         uint8_t* histogram) {
    RenderFrom(image, retinex, tables, frames, settings, output, histogram);
}

void FPixelProc2::ProcessToOutput(const FPixmapTemplate<FPixelClass48RGB>& image,
                                  const FPixmapTemplate<FPixelClass16SMono>* retinex, const OutputTables& tables,
                                  const OutputMatrices& matrices, const OutputSettings& settings, FPixmap& output,
                                  uint8_t* histogram) {
    Render(image, retinex, tables, SingleFrame(tables, matrices.m_mtxOutput, settings), settings, output, histogram);
}

void FPixelProc2::ProcessToOutput(const FPixmapTemplate<FPixelClassFlt32RGB>& image,
                                  const FPixmapTemplate<FPixelClass16SMono>* retinex, const OutputTables& tables,
                                  const OutputMatrices& matrices, const FColorFloat& gains, FPixmap& output) {
    // In the editor's place, values become linear. The tone table's white is the most before and behind the matrix.
    const uint32_t white = tables.m_Tone.GetChannel(0)[kEntries - 1];
    std::vector<uint16_t> linear(kEntries), gamma(kEntries);
    for (uint32_t i = 0; i < kEntries; ++i) {
        linear[i] = tables.m_Ungamma[std::min(i, white)];
        gamma[i] = tables.m_Gamma[std::min(i, white)];
    }
    // Working on a copy leaves the caller's tables as they are. ToneSteps then stores the inverse
    // gamma of each tone value, so the matrix receives linear light.
    OutputTables own = tables;
    own.m_ToneCurveEditor = {linear.data(), linear.data(), linear.data(), kEntries};
    own.m_Gamma = {gamma.data(), kEntries};
    const OutputSettings settings = {gains};
    RenderFrom(image, retinex, own, FloatFrame(own, matrices.m_mtxOutput, settings), settings, output, nullptr);
}
