/*
 * Reduces the noise of a picture in a fixed chain: the blue plane is despeckled by itself and put
 * back, then CSR, NDCR and a bilateral filter run on the whole picture. Two pictures take turns as
 * source and target, `clean` from scratch memory and `out` of the caller, so that the last step
 * ends in `out`; `in` is only read. The noise model, and the frames if there are any, are chosen
 * once at the start and handed to the steps, which must agree on them.
 */
#include <algorithm>
#include <optional>

#include "Library/lib_PixelProc2/Src/BadPixelZt7/BlueDespeckle.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/BilateralFilters.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/ColorSpaceRemapping.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoiseDecorrelator.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Zt7Stage1NoiseReduction.h"
#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;
using Picture = FPixmapTemplate<FPixelClassFlt32RGB>;
using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;

static constexpr char kNoMemory[] =
    "============================== >>>>>>>>>>>>>>>>>> Zt7Stage1NoiseReductionMono() ============================= "
    ">>>>>>>>>>>>>>>>>>  \n"
    "============================== >>>>>>>>>>>>>>>>>> Insufficient memory supplied  ============================= "
    ">>>>>>>>>>>>>>>>>>  \n"
    "============================== >>>>>>>>>>>>>>>>>>            EXITING            ============================= "
    ">>>>>>>>>>>>>>>>>>  \n";

static void CopyBlue(const Plane& blue, const Picture& picture) {
    ForRowBands(static_cast<uint32_t>(picture.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            std::transform(picture.GetRowPtr(y), picture.GetRowPtr(y) + picture.GetCols(), blue.GetRowPtr(y),
                           [](const FPixelClassFlt32RGB& pixel) { return FPixelClassFlt32Mono{pixel.b}; });
    });
}

// The picture with another blue, and nothing below black.
static void TakeBlue(const Picture& target, const Picture& picture, const Plane& blue) {
    ForRowBands(static_cast<uint32_t>(picture.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y)
            std::transform(
                picture.GetRowPtr(y), picture.GetRowPtr(y) + picture.GetCols(), blue.GetRowPtr(y), target.GetRowPtr(y),
                [](const FPixelClassFlt32RGB& pixel, float b) {
                    // The 0 has to be the first argument: std::max then returns it for NaN as
                    // well, so a broken value becomes black instead of spreading through the
                    // windows of later steps.
                    return FPixelClassFlt32RGB{{std::max(0.f, pixel.r), std::max(0.f, pixel.g), std::max(0.f, b)}};
                });
    });
}

void Zt7Stage1NoiseReductionMono(const Picture& out, const Picture& in, const DevelopJob& job,
                                 const Zt7Stage1ProcParams& params) {
    const float noiseScaling = job.m_Capture.m_NoiseParams.m_fNoiseScaling;
    const FColorFloat& gains = job.m_Capture.m_cfWBGains;
    FDebugPrintf("Zt7Stage1NoiseReductionMono(): Using following params: \n");
    FDebugPrintf("stData.m_NoiseParams.m_fNoiseScaling: %f\n", static_cast<double>(noiseScaling));
    FDebugPrintf("stData.m_NoiseParams.m_fPGAGain: %f\n", 1.0);  // preprocessed pictures are free of it
    FDebugPrintf("stData.m_cfWhiteBalanceGains: [%f %f %f]\n", gains.r, gains.g, gains.b);

    // Two separate choices: `composed` picks the noise model, while `frames` exists only if the
    // settings say the picture is composed. A picture with composed noise but without frames is
    // treated as one exposure, with factors by brightness.
    const bool composed = job.HasComposedNoise();
    const ColorNoiseModelOf<double>& noise = composed ? kComposedNoise : kChromaNoise;
    std::optional<PresentFrames> present;
    if (job.m_Settings.m_bComposed) present = CalculateVarCurrent(job.m_Frames);
    // Points into `present`, which therefore has to live until the last filter has run.
    const PresentFrames* const frames = present ? &*present : nullptr;

    MEM_INFO memory = params.m_Scratch;
    Scratch scratch(memory);
    // The two maps take four floats for each pixel, three for the colours and one for blue.
    auto clean = scratch.CarveMap<FPixelClassFlt32RGB>(in.GetCols(), in.GetRows(), kNoMemory);
    auto blue = scratch.CarveMap<FPixelClassFlt32Mono>(in.GetCols(), in.GetRows(), kNoMemory);

    CopyBlue(blue, in);
    if (frames) {
        DespeckleBlueZt7(blue, kComposedBluePlaneNoise, 1, *frames);
    } else {
        DespeckleBlueZt7(blue, composed ? kComposedBluePlaneNoise : kBluePlaneNoise, 1);
    }
    // Clamping waits until here, so the despeckling still sees blue values below black.
    TakeBlue(clean, in, blue);
    if (job.IsCancelled()) return;
    // The output serves as the second picture until it gets the result.
    CSR(out, clean, gains, noise, frames);
    // From here on `out` holds an intermediate picture, so after a cancel its content is no
    // finished result. The same goes for rows the last filter no longer reaches.
    if (job.IsCancelled()) return;
    NDCR(clean, out, frames);

    BFData filter;
    filter.m_iWindow = 15;
    filter.m_fNoiseScaling = noiseScaling;
    filter.m_pCancel = job.m_pCancel;
    if (frames) return BilateralFilterRGBZt7(out, clean, noise, *frames, filter);
    // Declared outside the condition because `filter` keeps just a pointer to the table, which
    // must outlive the call below.
    std::optional<PixAdaptLUT> factors;
    if (composed) filter.m_pNoiseAdaptLUT = &factors.emplace(MakeComposedNoiseAdaptLUT());
    BilateralFilterRGBZt7(out, clean, SensorNoise{noise, 32}, filter);
}
