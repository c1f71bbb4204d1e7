/*
 * Turns the settings of a job into the window, strength and noise model of one filter pass, and
 * carries that model over to a picture whose channels were multiplied by gains.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Passes.h"

#include <algorithm>

#include "Library/lib_Util/Src/FDebug.h"

using namespace FPixelProc2;

Pass SetUpPass(const DevelopJob& job, const Zt7Stage1ProcParams& params, int pass) {
    Pass setup;
    setup.filter.m_iWindow = pass == 0 ? 11 : 31;
    setup.filter.m_fNoiseScaling = params.m_Score.m_afBFNoiseScaling[pass];
    setup.filter.m_fWeightThreshold = pass == 0 ? 0.3f : 0.75f;
    setup.filter.m_pCancel = job.m_pCancel;
    if (job.m_Settings.m_bReducedImageProc) {
        setup.filter.m_fNoiseScaling *= std::clamp(2 - params.m_fReduction, 1.1f, 2.5f);
        // Replaces the window of either pass. Setting the lowest bit makes it odd: a reduction of
        // 0.25 gives 15, and 0.3 gives 18, then 19.
        setup.filter.m_iWindow = std::clamp(static_cast<int>(2 * params.m_fReduction * 31) | 1, 11, 31);
        setup.filter.m_bShrinkWindow = true;
        FDebugPrintf("Zt7Stage1NoiseReduction(): Scaled BF kernel: %d\n", setup.filter.m_iWindow);
    }
    // Pixels of half the size have a quarter of the variance, and so have those that were binned before.
    setup.noise = (job.HasComposedNoise() ? kComposedNoise : kChromaNoise) * (pass == 0 ? 4.0 : 1.0) *
                  (job.m_Geometry.m_uiISOReduction > 1 ? 0.25 : 1.0);
    setup.darkest = pass == 1 && params.m_Score.m_fStrength > 0 ? 6 : 32;
    return setup;
}

SensorNoise Pass::BalancedNoise(const FColorFloat& gains) const {
    // With y = gain * x the variance gain² * (c2 * x² + c1 * x + c0) is c2 * y² + c1 * gain * y +
    // c0 * gain², so c2 stays.
    auto balanced = [](const NoiseModelOf<double>& model, double gain) {
        return NoiseModelOf<double>{model.c0 * gain * gain, model.c1 * gain, model.c2};
    };
    return {{balanced(noise.r, gains.r), balanced(noise.g, gains.g), balanced(noise.b, gains.b)}, darkest};
}

FSize HalfSizeOf(const FPixmapTemplate<FPixelClassFlt32RGB>& picture) {
    // Halves and goes up to an even number: 4 gives 2, while 5 and 6 give 4.
    auto half = [](int size) { return ((size + 1) / 2 + 1) & ~1; };
    return {half(picture.GetCols()), half(picture.GetRows())};
}
