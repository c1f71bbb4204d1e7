/*
 * Raises local contrast on the device in two ways, both writing back into the picture they are
 * given. The first turns the picture into Lab, takes the lightness out, splits it into wavelet
 * levels, raises and sharpens those, joins them again and pastes the result back before it returns
 * to RGB. The second fills a plane with luma and changes the picture by it in one more run. The
 * order of the runs is fixed, since each works on what the one before left in the shared buffers.
 */
#include "Library/lib_OpenCLApp/Src/GPULocalContrast.h"

#include "Library/lib_PixelProc2/Src/Color/LabConversion.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/FilterLocalContrast.h"
#include "Library/lib_PixelProc2/Src/LocalContrast/WaveletSettings.h"

namespace {

GPUBuffer CreatePlane(const GPUStage& stage, const char* kernel, const char* name, const FSize& size) {
    return stage.Create<FPixelClassFlt32Mono>(kernel, name, size);
}

// The four parts of the picture that a level of the wavelet takes apart.
struct Quarters {
    // Each level halves both sides: a plane of 1024 x 768 has parts of 512 x 384 at level 1 and of
    // 256 x 192 at level 2. The shift drops a remainder, so sides that divide by two at each level
    // lose nothing.
    Quarters(const GPUStage& stage, const char* kernel, const FSize& plane, int level)
        : size(plane.GetCols() >> level, plane.GetRows() >> level),
          xx(CreatePlane(stage, kernel, "xx", size)),
          xd(CreatePlane(stage, kernel, "xd", size)),
          dx(CreatePlane(stage, kernel, "dx", size)),
          dd(CreatePlane(stage, kernel, "dd", size)) {}

    // Has to stay in front of the buffers: members are initialised in the order of their
    // declaration, and the buffers are made with this size.
    FSize size;
    GPUBuffer xx, xd, dx, dd;
};

// One call serves both directions, because the lifting kernels take the same arguments. They run
// over a quarter and change its parts in place.
void Lift(const GPUStage& stage, const char* kernel, const Quarters& parts) {
    stage.Run(kernel, parts.size, parts.xx, parts.xd, parts.dx, parts.dd, kWaveletPredict, kWaveletUpdate);
}

// Goes from the largest level to the smallest and merges each level back into the same plane,
// where the next one finds its input. The line length handed over stays that of the full plane,
// while the range shrinks with the level.
void Zt7LCE_GPU_Lab_DWT_FWD(const GPUStage& stage, const GPUBuffer& plane, const FSize& size) {
    for (int level = 1; level <= kWaveletLevels; ++level) {
        const Quarters parts(stage, "splitImage_Quad", size, level);
        // Binds by the order of declaration, so reordering the members of Quarters would silently
        // give these names to other buffers.
        const auto& [quarter, xx, xd, dx, dd] = parts;
        stage.Run("splitImage_Quad", quarter, plane, xx, xd, dx, dd, size.GetCols());
        Lift(stage, "dwt_fwd_lift_not_sep_part1", parts);
        Lift(stage, "dwt_fwd_lift_not_sep_part2", parts);
        Lift(stage, "dwt_fwd_lift_not_sep_part3", parts);
        stage.Run("mergeImage_Quad", quarter, plane, xx, xd, dx, dd, size.GetCols(), kWaveletNorm * kWaveletNorm);
    }
}

// Undoes the levels in reverse, smallest first, because each result is part of what the next
// larger level reads. The squared norm goes to the first kernel here, and to the last one on the
// way forward.
void Zt7LCE_GPU_Lab_DWT_BWD(const GPUStage& stage, const GPUBuffer& plane, const FSize& size) {
    for (int level = kWaveletLevels; level >= 1; --level) {
        const Quarters parts(stage, "getImageDWT_Quad", size, level);
        const auto& [quarter, xx, xd, dx, dd] = parts;
        stage.Run("getImageDWT_Quad", quarter, plane, xx, xd, dx, dd, size.GetCols(), kWaveletNorm * kWaveletNorm);
        Lift(stage, "dwt_bwd_lift_not_sep_part1", parts);
        Lift(stage, "dwt_bwd_lift_not_sep_part2", parts);
        Lift(stage, "dwt_bwd_lift_not_sep_part3", parts);
        stage.Run("mergeImageDWT_BWD_Quad", quarter, plane, xx, xd, dx, dd, size.GetCols());
    }
}

// Raises the contrast of the lightness, a plane of floats with the picture's size.
void Zt7LCE_GPU_Lab_DWT_Main(const GPUStage& stage, const GPUBuffer& lightness, const FSize& size,
                             const GPUInts<4>& area, const WaveletSettings& settings) {
    // The plane has a size of its own, apart from the picture's. The kernel that fills it gets the
    // picture's line length, and the one that copies the result back gets the plane's.
    const FSize& padded = settings.m_szPlane;
    const GPUBuffer plane = CreatePlane(stage, "padding_Image", "clMemStage3MonoTemp_gpu", padded);
    stage.Run("padding_Image", padded, plane, lightness, area, size.GetCols());
    Zt7LCE_GPU_Lab_DWT_FWD(stage, plane, padded);

    // The raised levels go into a second plane, because USM_2D still takes the unraised ones from
    // the first.
    const GPUBuffer raised = CreatePlane(stage, "ApplyGain_DWT", "clMemStage3MonoTemp_gpu", padded);
    const GPUBuffer gains = stage.Create("ApplyGain_DWT", "clMem_gain_lce", &settings.m_Gains, sizeof settings.m_Gains);
    stage.Run("ApplyGain_DWT", padded, raised, plane, gains, kWaveletLevels);
    const GPUBuffer weights =
        stage.Create("USM_2D", "clMem_fMask_gpu", &settings.m_Sharpening, sizeof settings.m_Sharpening);
    // The size of the parts at the last level, so the sharpening runs over the smallest scale
    // alone.
    const FSize smallest(padded.GetCols() >> kWaveletLevels, padded.GetRows() >> kWaveletLevels);
    stage.Run("USM_2D", smallest, raised, plane, weights, padded.GetCols());

    // Works in place on `raised`, so the gains and the sharpening must both be done by now.
    Zt7LCE_GPU_Lab_DWT_BWD(stage, raised, padded);
    stage.Run("CopyResult_Image", size, raised, lightness, area, padded.GetCols());
}

}  // namespace

void Zt7LCE_GPU_Lab_Main(const GPUStage& stage, const GPUBuffer& color, const FSize& size, const LCEData& settings) {
    const WaveletSettings own(settings, size);
    // With an empty area the picture stays as it was, since nothing has run yet.
    if (own.m_rcArea.IsEmpty()) return;
    const GPUInts<4> area = {own.m_rcArea.GetLeft(), own.m_rcArea.GetTop(), own.m_rcArea.GetRight(),
                             own.m_rcArea.GetBottom()};
    const float white = settings.m_bComposed ? settings.m_fSaturationLevel : FPixelProc2::kLinearWhite;
    // From here until lab2rgb_Image has run, `color` holds Lab. Both conversions need the same
    // white and area, or the second would not undo the first.
    stage.Run("rgb2lab_Image", size, color, white, area);
    {
        const GPUBuffer lightness = CreatePlane(stage, "CopyL_fromLab", "clMemStage3MonoIn_gpu", size);
        stage.Run("CopyL_fromLab", size, lightness, color);
        OrLog("ERROR : Zt7 Stage3 with GPU: Zt7LCE_GPU_Lab_DWT_Main: status=%d\n",
              [&] { Zt7LCE_GPU_Lab_DWT_Main(stage, lightness, size, area, own); });
        // The limit becomes a range around 1: with 0.25 the kernel gets 0.75 and 1.25.
        stage.Run("PasteL_toLab", size, lightness, color, 1 - own.m_fRatioLimit, 1 + own.m_fRatioLimit);
    }
    stage.Run("lab2rgb_Image", size, color, white, area);
}

void Zt7LCE_GPU(const GPUStage& stage, const GPUBuffer& color, const FSize& size, const LCEData& settings) {
    // The luma lies in a plane of its own, so the mean around a pixel does not depend on
    // neighbours already changed in `color`.
    const GPUBuffer luma = CreatePlane(stage, "Zt7FillMonoIn", "clMemStage3MonoIn_gpu", size);
    stage.Run("Zt7FillMonoIn", size, luma, color);
    // Half the kernel's length, rounded down, is the reach to either side: 31 weights give 15.
    stage.Run("Zt7LCEThrd", size, luma, color, static_cast<uint32_t>(settings.m_Kernel.size() / 2),
              settings.m_fCoring * settings.m_fScaleRatio, DetailStrength(settings, 0), settings.m_fDetailLimit,
              settings.m_fRatioLimit);
}
