/*
 * Relates the blue plane to the colours and uses that ratio in two ways. Colours multiplied by it
 * show the plane's detail, which is compared with its surroundings, cored and limited to become
 * the sharpening's input. The colours as stored get the ratio too, but strengthened by a factor
 * from the job's settings. A ResidualRow carries both versions of the colours along with the
 * ratio, so that neither step has to look at the output.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/LumaResidual.h"

#include <algorithm>
#include <cmath>

#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace {

Float8 Limit8(Float8 v, float low, float high) { return Min8(Max8(v, AllFloat8(low)), AllFloat8(high)); }

Float8 Luma(const Color8& c) { return 0.299f * c.r + 0.587f * c.g + 0.114f * c.b; }

}  // namespace

// Limited before, so that no negative value gets into the power, and after, as a high level can
// lead beyond 16 bits: with 131072, 65535 would become about 98000.
Color8 ColorEncoding::Encode(const Color8& c) const {
    return ForChannels([this](Float8 v) { return Limit8(Encode(Limit8(v, 0, 65535)), 0, 65535); }, c);
}

Float8 LumaRatio(Float8 blue, Float8 luma, Float8 highlight, const ColorEncoding& encoding) {
    // The 5 calms ratios in the dark: without a composition, 15 to 5 gives 20 / 10 = 2 instead of
    // 3.
    Float8 ratio = (encoding.Encode(Max8(blue, Float8{})) + 5) / (encoding.Encode(luma) + 5);
    if (!encoding.composed) {
        // At 12500 the fade is 0.5 and turns a ratio of 0.8 into 0.9; from 14000 on nothing is
        // darkened. Below 11000 it would exceed 1, so the next line must test for that.
        const Float8 fade = 1 - Min8(AllFloat8(1), (highlight - 11000) / 3000);
        ratio = (highlight >= 11000) & (ratio < 1) ? (ratio - 1) * fade + 1 : ratio;
    }
    // Black has no ratio to speak of and stays as it is.
    return luma > 0 ? ratio : AllFloat8(1);
}

// Works in place and stores whole eights, so `blue` needs room for up to 7 samples behind `cols`.
void CreateLumaResidual(float* blue, const FPixelClassFlt32RGB* colors, int cols, const ColorEncoding& encoding) {
    for (int x = 0; x < cols; x += 8) {
        const Float8 luma = LoadColor8(colors + x, cols - x).b;
        StoreFloat8(blue + x, Limit8(LumaRatio(LoadFloat8(blue + x), luma, luma, encoding), 0.001f, 1000));
    }
}

void CopyImage(const FPixmapTemplate<FPixelClass48RGB>& output, const FPixmapTemplate<FPixelClassFlt32RGB>& source,
               const ColorEncoding& encoding) {
    ForRowBands(static_cast<uint32_t>(source.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            ForColor8(source.GetRowPtr(y), output.GetRowPtr(y), source.GetCols(),
                      [&](const Color8& color, int) { return encoding.Encode(color); });
    });
}

void ResidualRow::Set(int x, const Color8& c, Float8 ratio) {
    const Color8 lit = c * ratio;
    // Must keep the order of the enum Plane.
    const Float8 planes[kPlanes] = {c.r, c.g, c.b, ratio, lit.r, lit.g, lit.b};
    for (int i = 0; i < kPlanes; ++i) StoreFloat8((*this)[static_cast<Plane>(i)] + x, planes[i]);
}

// The two limits apply at different points: for an amount of 50 at a gain of 16 the threshold is
// 320 when binned, but 40 * 16 = 640 otherwise.
SharpL::SharpL(float isoGain, float amount, bool binned)
    : threshold(binned ? std::min(amount * isoGain, 320.0f) : std::min(amount, 40.0f) * isoGain),
      most(binned ? 6000 : 2000 / isoGain),
      mostByLuma(binned ? 0.35f : 0.2f),
      scale(binned ? 3 : 1) {}

void SharpL::PartialResidualCreateSharpL(const ResidualRow& above, const ResidualRow& row, const ResidualRow& below,
                                         int cols, FPixelClass16SMono* sharpL) const {
    auto detail = [&](int x) {
        const Color8 own = row.GetLit(x);
        Color8 around{};
        for (const ResidualRow* line : {&above, &row, &below})
            for (int dx = -1; dx <= 1; ++dx) around = around + line->GetLit(x + dx);
        // The mean of the eight neighbours, without the pixel itself.
        around = (around - own) * AllFloat8(0.125f);
        const Float8 luma = Luma(own) * scale, difference = luma - Luma(around) * scale;
        // Coring: with a threshold of 30 a difference of 100 leaves 70, one of -100 leaves -70,
        // and one of 20 nothing. Doing this before the limits keeps the result free of a step at
        // the threshold.
        const Float8 rest = Abs8(difference) - threshold;
        Float8 cored = rest >= 0 ? (difference < 0 ? -rest : rest) : Float8{};
        cored = Limit8(cored, -most, most);
        cored = Min8(Max8(cored, -luma * mostByLuma), luma * mostByLuma);
        return Limit8(cored, -32760, 32760);
    };
    // Detail is stored in quarters: 70 becomes 280.
    auto quarters = [](Float4 v) { return ToInt4(ToDouble4(4 * v) + 0.5); };
    for (int x = 0; x < cols; x += 8) {
        const Float8 values = detail(x);
        int16_t eight[8];
        StoreSamples(eight, quarters(__builtin_shufflevector(values, values, 0, 1, 2, 3)));
        StoreSamples(eight + 4, quarters(__builtin_shufflevector(values, values, 4, 5, 6, 7)));
        for (int i = 0; i < std::min(cols - x, 8); ++i) sharpL[x + i] = eight[i];
    }
    // Windows here reach into the row's spare columns, which hold no pixels of the picture.
    sharpL[0] = sharpL[cols - 1] = 0;
}

void DampSharpL(const FPixelClass8Mono* saturation, float highlightBlend, int cols, FPixelClass16SMono* sharpL) {
    // With a blend of 0 the weight is 1.25, so a saturation of 100 leaves about 0.51 of the
    // detail: 1000 becomes 512.
    const float weight = highlightBlend * 0.25f + 1.25f;
    for (int x = 0; x < cols; ++x)
        sharpL[x] = static_cast<int16_t>(sharpL[x] * (1 + static_cast<double>(saturation[x] * -0.0039f * weight)));
}

float GetResidualStrength(const DevelopJob& job, const Zt7Stage2BProcParams& params) {
    const float iso = job.m_Capture.m_fISOGain;
    const bool composed = job.HasComposedNoise(), binned = job.m_Geometry.m_uiISOReduction >= 2;
    const bool portrait = job.m_Settings.m_usColorModeName == "Portrait", color = !job.m_Settings.m_bBnW;
    // Falls from 1.8 at a gain of 1 to 1.2 at 16; the next one from 1.4 to 1.1 at 9.
    const float mostWhereBinned = std::max(1.2f, ((iso - 1) / -15 + 1) * 0.6f + 1.2f);
    float most = std::max(1.1f, ((iso - 1) * -0.125f + 1) * 0.3f + 1.1f);
    double slider = params.m_fResidualSlider;
    const bool strongAtHighISO = iso >= 8 && params.m_fResidualSlider > 1.3f && !binned && color;
    // A binned portrait without composition is reduced twice, here and by the half below.
    if (!composed && (portrait || strongAtHighISO)) slider /= 1.140175461769104;
    if (composed || binned) {
        most = mostWhereBinned;
        if (portrait) slider *= 0.5;
    } else if (iso > 16 && color) {
        // Makes the strength 1 whatever the slider says.
        most = 1;
    }
    // The slider scales only what exceeds 1: at a gain of 5 `most` is 1.25, and a slider of 2
    // gives 1.5.
    return static_cast<float>((most - 1) * slider + 1);
}

void ApplyResidual(const ResidualRow& row, int cols, float k, FPixelClass48RGB* output) {
    for (int x = 0; x < cols; x += 8) {
        const Float8 ratio = LoadFloat8(row[ResidualRow::Ratio] + x);
        // Both branches mirror each other, so that darkening is exaggerated like brightening: with
        // k = 1.4 a ratio of 2 gives 2.4 and one of 0.5 gives 1 / 2.4. It is applied to the plain
        // colours, as the lit ones already contain the ratio.
        const Float8 factor = ratio <= 1 ? ratio / (ratio + k - ratio * k) : (ratio - 1) * k + 1;
        StoreColor8(output + x, ForChannels([&](Float8 v) { return Limit8(v * factor, 0, 65535); }, row.GetColor(x)),
                    cols - x);
    }
}
