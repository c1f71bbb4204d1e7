#include <algorithm>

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
                    return FPixelClassFlt32RGB{{std::max(0.f, pixel.r), std::max(0.f, pixel.g), std::max(0.f, b)}};
                });
    });
}

// `despeckle(blue)` and `filter(target, source, settings)` depend on where the noise comes from.
template <class Despeckle, class Filter>
static void Reduce(const Picture& out, const Picture& in, const Zt7Stage1ProcParams& params,
                   const ColorNoiseModelOf<double>& noise, const PresentFrames* frames, const Despeckle& despeckle,
                   const Filter& filter) {
    FDebugPrintf("Zt7Stage1NoiseReductionMono(): Using following params: \n");
    FDebugPrintf("stData.m_NoiseParams.m_fNoiseScaling: %f\n",
                 static_cast<double>(params.m_NoiseParams.m_fNoiseScaling));
    FDebugPrintf("stData.m_NoiseParams.m_fPGAGain: %f\n", static_cast<double>(params.m_NoiseParams.m_fPGAGain));
    const FColorFloat& gains = params.m_cfWhiteBalanceGains;
    FDebugPrintf("stData.m_cfWhiteBalanceGains: [%f %f %f]\n", gains.r, gains.g, gains.b);

    MEM_INFO memory(params.m_pScratch, params.m_uiScratchSize);
    Scratch scratch(memory);
    auto clean = scratch.CarveMap<FPixelClassFlt32RGB>(in.GetCols(), in.GetRows(), kNoMemory);
    auto blue = scratch.CarveMap<FPixelClassFlt32Mono>(in.GetCols(), in.GetRows(), kNoMemory);
    auto cancelled = [&] { return params.m_pCancel && *params.m_pCancel; };

    CopyBlue(blue, in);
    despeckle(blue);
    TakeBlue(clean, in, blue);
    if (cancelled()) return;
    // The output serves as the second picture until it gets the result.
    CSR(out, clean, gains, noise, frames);
    if (cancelled()) return;
    NDCR(clean, out, frames);

    BFData settings;
    settings.m_iWindow = 15;
    settings.m_fNoiseScaling = params.m_NoiseParams.m_fNoiseScaling;
    settings.m_pCancel = params.m_pCancel;
    filter(out, clean, settings);
}

void Zt7Stage1NoiseReductionMono(const Picture& out, const Picture& in, const Zt7Stage1ProcParams& params) {
    auto despeckle = [](Plane& blue) { DespeckleBlueZt7(blue, kBluePlaneNoise, 1); };
    auto filter = [](const Picture& target, const Picture& source, const BFData& settings) {
        BilateralFilterRGBZt7(target, source, SensorNoise{kChromaNoise, 32}, settings);
    };
    Reduce(out, in, params, kChromaNoise, nullptr, despeckle, filter);
}

void Zt7Stage1NoiseReductionMono(const Picture& out, const Picture& in, const Zt7Stage1ProcParams& params,
                                 const FrameStatistics& frames) {
    if (!params.m_bComposed) {
        const PixAdaptLUT factors = MakeComposedNoiseAdaptLUT();
        auto despeckle = [](Plane& blue) { DespeckleBlueZt7(blue, kComposedBluePlaneNoise, 1); };
        auto filter = [&](const Picture& target, const Picture& source, BFData settings) {
            settings.m_pNoiseAdaptLUT = &factors;
            BilateralFilterRGBZt7(target, source, SensorNoise{kComposedNoise, 32}, settings);
        };
        return Reduce(out, in, params, kComposedNoise, nullptr, despeckle, filter);
    }
    const PresentFrames present = CalculateVarCurrent(frames);
    auto despeckle = [&](Plane& blue) { DespeckleBlueZt7(blue, kComposedBluePlaneNoise, 1, present); };
    auto filter = [&](const Picture& target, const Picture& source, const BFData& settings) {
        BilateralFilterRGBZt7(target, source, kComposedNoise, present, settings);
    };
    Reduce(out, in, params, kComposedNoise, &present, despeckle, filter);
}
