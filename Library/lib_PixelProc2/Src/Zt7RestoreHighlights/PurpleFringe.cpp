/*
 * Reduces purple fringes by smoothing green towards its neighbours, more strongly the farther a
 * pixel lies from the middle of the picture. CorrectRow reads the picture and writes smoothed
 * green to a separate plane; FinishRow smooths that plane across rows and blends the result into
 * the picture. The first pass must be finished for all rows before the second begins, because
 * FinishRow reads the green of an adjacent row.
 */
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/PurpleFringe.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "Library/lib_PixelProc2/Src/Color/HsvConversion.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/Power.h"
#include "Library/lib_PixelProc2/Src/Zt7RestoreHighlights/UsableGain.h"

using Image = FPixmapTemplate<FPixelClassFlt32RGB>;

namespace {

// How much the neighbour counts, for each column or row: 0 in the middle, 0.2 far from it.
std::vector<float> Weights(int size) {
    std::vector<float> weights(static_cast<size_t>(size));
    for (int i = 0; i < size; ++i) {
        // The two middle positions both get distance 0: for a size of 10 these are 4 and 5, and
        // both ends get 4. A distance of 1000 weighs about 0.126.
        const int distance = i < size / 2 ? i - size / 2 + 1 : i - size / 2;
        weights[static_cast<size_t>(i)] = 0.2f * (1 - Exp(static_cast<float>(-distance * distance) / 1000000));
    }
    return weights;
}

// Green stays where it differs from its neighbour by less than a tenth.
float Smooth(float green, float neighbour, float weight) {
    const float smooth = (green + weight * neighbour) / (weight + 1), mean = (green + neighbour) * 0.5f;
    const float step = std::fabs(green - mean) / std::max(0.01f, std::max(green, mean));
    // The step is about half the relative difference. For a green of 100, a neighbour of 91 gives
    // 0.045 and changes nothing, 89 gives 0.055 and half the smoothing, 80 gives 0.1 and all of
    // it.
    const float keep = 1 - std::min(std::max(step - 0.05f, 0.0f), 0.01f) / 0.01f;
    return keep * green + (1 - keep) * smooth;
}

// The share of cyan to purple in a colour.
float Purpleness(const FColorFloat32& color) {
    const float hue = RGB2HSV(color).r;
    float all = 0, purple = 0;
    for (int i = 0; i <= 6; ++i) {
        // Each of the points at sixths of the hue circle counts less with distance, down to 0 one
        // sixth away. A hue of 11/12 lies midway between 5/6 and 1, of which only the first is
        // purple: the share is 0.5.
        const float near = 1 - std::min(1.0f, 6 * std::fabs(static_cast<float>(i) / 6 - hue));
        all += near;
        if (i >= 3 && i <= 5) purple += near;
    }
    return all > 0 ? purple / all : 1;
}

// Keeps references to the picture, the matrix and the green plane, which must outlive it. The
// picture is written through its const reference.
class Correction {
public:
    Correction(const Image& image, const FColorFloat32& gain, const FRect& area, const FColorMatrix& matrix,
               const FPixmapTemplate<FPixelClassFlt32Mono>& green)
        : m_Image(image),
          m_Gain(UsableGain(gain)),
          m_Matrix(matrix),
          m_Green(green),
          m_iLeft(std::max(area.GetLeft(), 0)),
          m_iRight(std::min(area.GetRight(), image.GetCols())),
          m_iTop(std::max(area.GetTop(), 0)),
          m_iBottom(std::min(area.GetBottom(), image.GetRows())),
          m_aColWeights(Weights(image.GetCols())),
          m_aRowWeights(Weights(image.GetRows())) {}

    // Works out green of a row after it was smoothed along the row and purple was greyed. Beyond the area it is as it
    // was.
    void CorrectRow(int y, std::vector<float>& line) const {
        const FPixelClassFlt32RGB* pixels = m_Image.GetRowPtr(y);
        const int cols = m_Image.GetCols();
        auto green = reinterpret_cast<float*>(m_Green.GetRowPtr(y));
        // Done for rows outside the area, too, since FinishRow may read them as neighbours. `line`
        // keeps the original green, so smoothing one pixel does not feed into the next.
        for (int x = 0; x < cols; ++x) green[x] = line[x] = pixels[x].g;
        // Gives the last column a right neighbour; this is why `line` has one element more than
        // the row.
        line[cols] = line[cols - 1];
        if (!Contains(y)) return;
        // Pixels before the split use their right neighbour, the others their left one. Clamping
        // keeps both loops inside the area.
        const int middle = std::clamp((m_iRight - m_iLeft) / 2 + 1, m_iLeft, std::max(m_iLeft, m_iRight));
        for (int x = m_iLeft; x < middle; ++x) green[x] = Smooth(line[x], line[x + 1], m_aColWeights[x]);
        for (int x = middle; x < m_iRight; ++x) green[x] = Smooth(line[x], line[x - 1], m_aColWeights[x]);
        for (int x = m_iLeft; x < m_iRight; ++x)
            if (green[x] != line[x]) green[x] = Grey(pixels[x], green[x], m_aColWeights[x]);
    }

    void FinishRow(int y, std::vector<float>& line) const {
        if (!Contains(y)) return;
        // The upper rows look down, the lower ones up; the minimum keeps the last row of the
        // picture from reading past it.
        const int neighbour = y > (m_iBottom - m_iTop) / 2 ? y - 1 : std::min(y + 1, m_Image.GetRows() - 1);
        auto green = reinterpret_cast<const float*>(m_Green.GetRowPtr(y));
        auto beside = reinterpret_cast<const float*>(m_Green.GetRowPtr(neighbour));
        const float weight = m_aRowWeights[y];
        for (int x = m_iLeft; x < m_iRight; ++x) line[x] = Smooth(green[x], beside[x], weight);
        FPixelClassFlt32RGB* pixels = m_Image.GetRowPtr(y);
        for (int x = m_iLeft; x < m_iRight; ++x)
            if (line[x] != pixels[x].g) pixels[x] = Blend(pixels[x], line[x]);
    }

private:
    bool Contains(int y) const { return y >= m_iTop && y <= m_iBottom; }  // the row below the area counts, too

    // Pulls a strongly smoothed green towards red and blue, in the outer columns.
    float Grey(const FPixelClassFlt32RGB& pixel, float green, float weight) const {
        // The gate opens above a weight of 0.12, roughly 960 columns from the middle, and is 1 at
        // 0.2. There the squared change must exceed 40, and the pull is at most 0.005.
        const float gate = std::max(0.0f, weight - 0.12f) / 0.08f, change = green - pixel.g;
        float pull = gate * std::clamp(change * change - 200 * weight, 0.0f, 1.0f) / (1000 * weight);
        // A weight of 0 makes the pull 0 / 0, which fails this test as well.
        if (!(pull > 0)) return green;
        pull *= Purpleness(m_Matrix * (FColorFloat32(pixel.r, green, pixel.b) * m_Gain));
        return (green + pull * 0.5f * (pixel.r + pixel.b)) / (pull + 1);
    }

    double GreenCast(const FColorFloat32& color) const {
        const FColorFloat32 c = m_Matrix * (color * m_Gain);
        return c.g - (c.r + c.g + c.b) / 3.0;
    }

    // Of the old and the new colour the greyer one counts more. The brightness stays.
    FColorFloat32 Blend(const FColorFloat32& old, float green) const {
        const FColorFloat32 corrected(old.r, green, old.b);
        const double before = GreenCast(old), after = GreenCast(corrected);
        // Casts of 3 before and 1 after keep about a tenth of the old colour. The 0.001 avoids 0 /
        // 0 when neither has a cast; then the old colour stays.
        const float keep = static_cast<float>(1 - before * before / (after * after + before * before + 0.001));
        const FColorFloat32 mixed = {keep * old.r + (1 - keep) * corrected.r, keep * old.g + (1 - keep) * corrected.g,
                                     keep * old.b + (1 - keep) * corrected.b};
        const float level = (mixed.r + mixed.g + mixed.b) * 0.33f;
        if (!(level > 0)) return old;
        // Scales all channels to make up for the changed green. The 5 damps this in dark pixels:
        // levels of 100 before and 90 after give 105 / 95, or about 1.105.
        const float ratio = (std::max(0.0f, (old.r + old.g + old.b) * 0.33f) + 5) / (level + 5);
        return {mixed.r * ratio, mixed.g * ratio, mixed.b * ratio};
    }

    const Image& m_Image;
    const FColorFloat32 m_Gain;
    const FColorMatrix& m_Matrix;
    const FPixmapTemplate<FPixelClassFlt32Mono>& m_Green;
    const int m_iLeft, m_iRight, m_iTop, m_iBottom;
    const std::vector<float> m_aColWeights, m_aRowWeights;
};

}  // namespace

void Zt7PurpleFringeCorr(Image& image, const FColorFloat32& wbGain, const FRect& area, const FColorMatrix& matrix,
                         MEM_INFO& memory) {
    Scratch scratch(memory);
    const auto green = scratch.CarveMap<FPixelClassFlt32Mono>(image.GetCols(), image.GetRows(),
                                                              "Zt7PurpleFringeCorr(): Memory low exiting\n");
    const Correction correction(image, wbGain, area, matrix, green);
    auto forRows = [&](auto work) {
        ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
            // Each band has its own line, so threads share no scratch row.
            std::vector<float> line(static_cast<size_t>(image.GetCols()) + 1);
            for (int y = first; y <= last; ++y) (correction.*work)(y, line);
        });
    };
    forRows(&Correction::CorrectRow);
    forRows(&Correction::FinishRow);
}
