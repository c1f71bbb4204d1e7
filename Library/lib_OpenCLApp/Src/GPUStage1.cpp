/*
 * Takes noise out of a picture with OpenCL kernels and returns the result as memory on the device.
 * The first entry point goes through RunPasses, to which ReduceSingle or ReduceComposed hands two
 * lambdas: one filters a picture of a given size, the other blends the half-size result into the
 * full-size one. The removal of ghost colours comes last. The mono entry point has no passes, but
 * one fixed chain of kernels. Steps that the processor does use pictures carved from the scratch
 * memory in the parameters, so data is downloaded before them and uploaded again afterwards.
 */
#include <cmath>

#include "Library/lib_OpenCLApp/Src/GPUNoise.h"
#include "Library/lib_OpenCLApp/Src/GPUStages.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/GhostColorRemoval.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/LocalMean.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoMemory.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/NoiseDecorrelator.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Passes.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage1NoiseReduction/Resampling.h"

using namespace FPixelProc2;
using Picture = FPixmapTemplate<FPixelClassFlt32RGB>;

namespace {

constexpr FColorFloat kNoGains(1);
constexpr char kFiltered[] = "Get output of BilateralFilter";  // for the log

// The stage at work on pictures of one size.
struct Level {
    // Only a reference, so the stage has to outlive the level.
    const GPUStage& stage;
    FSize size;

    Level(const GPUStage& s, const Picture& picture) : stage(s), size(picture.GetCols(), picture.GetRows()) {}
    template <class Pixel = FPixelClassFlt32RGB>
    GPUBuffer Create(const char* kernel, const char* name) const {
        return stage.Create<Pixel>(kernel, name, size);
    }
    template <class... Args>
    void Run(const char* kernel, const Args&... args) const {
        stage.Run(kernel, size, args...);
    }
};

// From this distance on the weight of a bilateral filter is 0.
float FarthestOf(const BFData& filter) { return -std::log(filter.m_fWeightThreshold); }

// Averages colours that differ by noise, in the white balance of sunlight.
GPUBuffer AverageColors(const Level& level, const GPUBuffer& image, const Pass& pass, const FColorFloat& sunlight) {
    // The noise has to match the picture it is applied to: the kernels below work with the
    // sunlight gains, so the noise is taken with the same gains.
    const SensorNoise noise = pass.BalancedNoise(sunlight);
    const GPUFloats<4> red = GPUNoise(noise.model.r), green = GPUNoise(noise.model.g), blue = GPUNoise(noise.model.b),
                       gains = GPUColor(sunlight);
    // Run accepts no double, so this goes as a float.
    const auto darkest = static_cast<float>(noise.darkest);

    GPUBuffer yuv = level.Create("RGB2YUV_WB", "clMemYUVIn");
    level.Run("RGB2YUV_WB", yuv, image, gains);
    const GPUBuffer guide = level.Create("BlendYUVWithRGB", "clMemRGBYUVBlend"),
                    marks = level.Create<FPixelClassFlt32Mono>("BlendYUVWithRGB", "clMemBlendMap");
    // guide and marks come undefined from Create and are filled here, so this has to run before
    // the filter that takes them.
    level.Run("BlendYUVWithRGB", guide, marks, yuv, image, red, green, blue, gains, darkest);

    // One row of a 3 x 3 matrix that is stored row after row: row 2 starts at m[6]. GPUColor adds
    // a 0 as the fourth component.
    const auto mixed = [](int row) {
        const double* m = &kMixedNoise.m[3 * row];
        return GPUColor(FColorFloat(m[0], m[1], m[2]));
    };
    // The filter takes guide and marks but not yuv, so its result may go where yuv was, which
    // saves a picture on the device.
    GPUBuffer& filtered = yuv;  // which nobody needs again
    // A window of 11 gives 11 / 2 = 5 pixels to either side. FarthestOf turns the weight threshold
    // into a distance: with weights of exp(-d), a threshold of 0.01 is reached at d = -ln(0.01),
    // about 4.6.
    level.Run("BilateralFilterChroma", filtered, guide, marks, pass.filter.m_iWindow / 2, red, green, blue, mixed(0),
              mixed(1), mixed(2), pass.filter.m_fNoiseScaling, darkest, FarthestOf(pass.filter),
              pass.filter.m_bShrinkWindow);
    level.Run("UnDoWB", image, filtered, gains);
    // filtered is a reference, so a plain return would ask for a copy instead of moving the buffer
    // out of yuv.
    return std::move(filtered);
}

// The processor does the second half: there each pixel waits for the one before it.
void SmoothFlatPlaces(const Level& level, GPUBuffer& colors, const GPUBuffer& image, const Pass& pass,
                      MEM_INFO& memory) {
    // Made from image, not from colors, and with pass.noise instead of the balanced noise that
    // AverageColors uses.
    const GPUBuffer flat = level.Create<FPixelClassFlt32Mono>("CreateEdgeMap", "clMemEdgeMap");
    level.Run("CreateEdgeMap", flat, image, GPUNoise(pass.noise.r), GPUNoise(pass.noise.g), GPUNoise(pass.noise.b),
              kFlatNoise, kFlatWindow);
    Scratch scratch(memory);
    const int cols = level.size.GetCols(), rows = level.size.GetRows();
    const auto picture = scratch.CarveMap<FPixelClassFlt32RGB>(cols, rows, kStage1NoMemory);
    const auto map = scratch.CarveMap<FPixelClassFlt32Mono>(cols, rows, kStage1NoMemory);
    // Both results have to be in the processor's memory before LocalMean, which changes picture in
    // place.
    level.stage.Download(colors, picture, kFiltered);
    level.stage.Download(flat, map, "Get output of EdgeMap for localmean");
    LocalMean(picture, map, kFlatReach);
    // The new buffer is complete before the assignment lets go of the old one, so the device holds
    // both for a moment.
    colors = level.stage.Create("CreateEdgeMap", "clMemBilateralFiltered", picture);
}

// Changes colors in place, or leaves them alone when the job and the parameters do not ask for it.
// The first kernel condenses the ghost map into a coarse grid, the second applies that grid to the
// picture.
void RemoveGhostColors(const Level& level, const GPUBuffer& colors, const DevelopJob& job,
                       const Zt7Stage1ProcParams& params) {
    if (!WantsGhostColorRemoval(job, params)) return;
    // The check above has to come first: from here on the map must exist.
    const FPixmapTemplate<FPixelClass8Mono>& map = *params.m_pGhostMap;
    const int cols = map.GetCols(), rows = map.GetRows();
    // The division rounds down, and the 2 adds places past the last full step. Were the step 16,
    // 100 columns would give 6 + 2 = 8 places, the last of them at 7 * 16 = 112, beyond the edge.
    const FSize places(cols / kGhostColStep + 2, rows / kGhostRowStep + 2);
    const GPUBuffer ghosts = level.stage.Create("NagativeClip", "clMemGhostMap", map);
    const GPUBuffer density = level.stage.Create<FPixelClassFlt32Mono>("NagativeClip", "clMemBlendEdgeMap", places);
    // Runs once for a place of the grid, not for a pixel, and so goes to the stage directly:
    // level.Run would take the size of the picture.
    level.stage.Run("NagativeClip", places, density, ghosts, cols, rows, kGhostColStep, kGhostRowStep);
    const FRect& area = job.m_Geometry.m_rcHalfWindow;
    // cols and rows are still those of the ghost map, while the kernel runs over the picture.
    level.Run("GhostColorRemoval", colors, density, GPUColor(job.m_Capture.m_cfWBGains), kGhostCast, cols, rows,
              kGhostColStep, kGhostRowStep, job.m_Settings.IsWindow(), area.GetLeft(), area.GetTop());
}

// Runs `reduce(picture, pass, memory)` at one or both sizes and `blend(level, fine, coarse)`, which changes the first.
// `reduced` is what the log calls fetching the result of the former.
template <class Reduce, class Blend>
GPUBuffer RunPasses(GPUStage& stage, const DevelopJob& job, const Picture& image, const Zt7Stage1ProcParams& params,
                    const Reduce& reduce, const char* reduced, const Blend& blend) {
    // A working copy, as params is const; both passes and the pictures below share out the scratch
    // memory through it.
    MEM_INFO memory = params.m_Scratch;
    const Level level(stage, image);
    stage.SetLevel(0);
    // Comes before half and coarse are carved, so they take no scratch memory away from the
    // full-size pass.
    GPUBuffer result = reduce(image, SetUpPass(job, params, 0), memory);
    if (!job.m_Settings.m_bReducedImageProc) {
        stage.SetLevel(1);
        Scratch scratch(memory);
        const FSize size = HalfSizeOf(image);
        const auto half = scratch.CarveMap<FPixelClassFlt32RGB>(size.GetCols(), size.GetRows(), kStage1NoMemory);
        const auto coarse = scratch.CarveMap<FPixelClassFlt32RGB>(image.GetCols(), image.GetRows(), kStage1NoMemory);
        // The second pass starts from the original picture too, not from the result of the first.
        ResampleImage(half, image, kHalfSize);
        // half is first the input and then the output: reduce is done with it when the result is
        // downloaded over it. The buffer is a temporary that goes at the end of this statement,
        // before blend needs room on the device.
        stage.Download(reduce(half, SetUpPass(job, params, 1), memory), half, reduced);
        ResampleImage(coarse, half, kDoubleSize);
        blend(level, result, coarse);
    }
    // The ghost colours belong to neither pass, so the log gets no level for them.
    stage.SetLevel({});
    RemoveGhostColors(level, result, job, params);
    return result;
}

// For pictures that are not composed. A pass averages the colours in the white balance of
// sunlight; at high ISO the processor also smooths flat places, and the blend then does without a
// texture map.
GPUBuffer ReduceSingle(OpenCLApp& app, const DevelopJob& job, const Picture& image, const Zt7Stage1ProcParams& params) {
    GPUStage stage(app, "PNK1");
    FColorFloat sunlight = job.m_Capture.m_cfSunlightWBGains;
    // Gets a pointer to the local copy, so the gains in the job stay as they are.
    ValidateWBGain(&sunlight, &kNoGains);
    const bool highISO = IsHighISO(job);

    // The lambdas capture by reference, which holds because RunPasses calls them before it
    // returns.
    const auto reduce = [&](const Picture& picture, const Pass& pass, MEM_INFO& memory) {
        const Level level(stage, picture);
        const GPUBuffer source = stage.Create("RGB2YUV_WB", "clMemChromaIn", picture);
        GPUBuffer colors = AverageColors(level, source, pass, sunlight);
        if (highISO) SmoothFlatPlaces(level, colors, source, pass, memory);
        return colors;
    };
    // fine is const only as a handle: the kernel changes the device memory behind it, and that is
    // how the blend gets back to RunPasses.
    const auto blend = [&](const Level& level, const GPUBuffer& fine, const Picture& picture) {
        const GPUBuffer coarse = stage.Create("BlendOutput", "clMemChromaUp", picture);
        if (highISO) return level.Run("BlendOutput", fine, coarse);
        const GPUBuffer texture = level.Create<FPixelClassFlt32Mono>("WeightFilter_CreateEdgeMap", "clMemBlendEdgeMap");
        // The map has to be made from fine before WeightFilter changes fine.
        level.Run("WeightFilter_CreateEdgeMap", texture, fine);
        // Uploaded again, since the source buffer of the first pass was local to reduce.
        const GPUBuffer original = stage.Create("WeightFilter", "clMemChromaIn", image);
        level.Run("WeightFilter", fine, texture, coarse, original, GPUColor(params.m_cfUnitColor));
    };
    return RunPasses(stage, job, image, params, reduce, kFiltered, blend);
}

// For composed pictures. One kernel does the whole pass; it gets the noise without sunlight gains,
// and the data of the frames in addition. No scratch memory is needed within a pass.
GPUBuffer ReduceComposed(OpenCLApp& app, const DevelopJob& job, const Picture& image,
                         const Zt7Stage1ProcParams& params) {
    GPUStage stage(app, "PNK1_D");
    const auto reduce = [&](const Picture& picture, const Pass& pass, MEM_INFO&) {
        const Level level(stage, picture);
        const GPUBuffer source = stage.Create("BilateralFilterChromaWFA", "clMemChromaIn", picture);
        GPUBuffer colors = level.Create("BilateralFilterChromaWFA", "clMemBilateralFiltered");
        level.Run("BilateralFilterChromaWFA", colors, source, pass.filter.m_iWindow / 2, GPUNoise(pass.noise.r),
                  GPUNoise(pass.noise.g), GPUNoise(pass.noise.b), pass.filter.m_fNoiseScaling, FarthestOf(pass.filter),
                  GPUFrames(job.m_Frames), pass.filter.m_bShrinkWindow);
        return colors;
    };
    const auto blend = [&](const Level& level, const GPUBuffer& fine, const Picture& picture) {
        // Comes before Create, so that a failure there is already logged without a level.
        stage.SetLevel({});
        const GPUBuffer coarse = stage.Create("BlendOutputWFA", "clMemChromaUp", picture);
        level.Run("BlendOutputWFA", fine, coarse, params.m_Score.m_fLevelValue);
    };
    return RunPasses(stage, job, image, params, reduce, "Getout data of bilateral filtered", blend);
}

}  // namespace

GPUBuffer Zt7Stage1NoiseReductionOpenCL(OpenCLApp& app, const DevelopJob& job, const Picture& image,
                                        const Zt7Stage1ProcParams& params) {
    return (job.m_Settings.m_bComposed ? ReduceComposed : ReduceSingle)(app, job, image, params);
}

// Works at full size only: despeckling and CSR on the device, the decorrelator on the processor,
// then a bilateral filter on the device again. colors is reused as a target twice, so few pictures
// are held on the device.
GPUBuffer Zt7Stage1NoiseReductionMonoOpenCL(OpenCLApp& app, const DevelopJob& job, const Picture& image,
                                            const Zt7Stage1ProcParams& params) {
    const bool composed = job.m_Settings.m_bComposed;
    const GPUStage stage(app, composed ? "PNK1M_D" : "PNK1M");
    const Level level(stage, image);
    // The kernels for a composition are named after the others, and learn of its frames at the end.
    const auto run = [&](const char* kernel, const auto&... args) {
        // "CSR" becomes "CSRWFA", with the frames as one more argument. The temporary string lives
        // until Run has returned.
        if (composed) return level.Run((std::string(kernel) + "WFA").c_str(), args..., GPUFrames(job.m_Frames));
        level.Run(kernel, args...);
    };
    const ColorNoiseModelOf<double>& noise = composed ? kComposedNoise : kChromaNoise;
    const GPUFloats<4> red = GPUNoise(noise.r), green = GPUNoise(noise.g), blue = GPUNoise(noise.b);

    // Spelled out with its suffix because Create takes the name as it is, while run appends the
    // suffix itself.
    const char* const despeckle = composed ? "DespeckleBlueWFA" : "DespeckleBlue";
    GPUBuffer colors = stage.Create(despeckle, "clMemChromaIn", image);
    const GPUBuffer clean = level.Create(despeckle, "clMemDespeckleBlue");
    run("DespeckleBlue", clean, colors, GPUNoise(composed ? kComposedBluePlaneNoise : kBluePlaneNoise), 1.f);
    FColorFloat gains = job.m_Capture.m_cfWBGains;
    ValidateWBGain(&gains, &kNoGains);
    // Overwrites the uploaded picture, which is not needed again once clean is made from it.
    run("CSR", colors, clean, red, green, GPUColor(gains));

    // The noise decorrelator is the processor's.
    MEM_INFO memory = params.m_Scratch;
    Scratch scratch(memory);
    const auto remapped = scratch.CarveMap<FPixelClassFlt32RGB>(image.GetCols(), image.GetRows(), kStage1NoMemory);
    const auto smooth = scratch.CarveMap<FPixelClassFlt32RGB>(image.GetCols(), image.GetRows(), kStage1NoMemory);
    stage.Download(colors, remapped, composed ? "Get output of CSRWFA" : "Getout data of CSR");
    if (composed) {
        const PresentFrames present = CalculateVarCurrent(job.m_Frames);
        // present lives only in this block, so NDCR is called inside it; without a composition it
        // gets a null pointer.
        NDCR(smooth, remapped, &present);
    } else {
        NDCR(smooth, remapped, nullptr);
    }

    const char* const filter = composed ? "BilateralFilterMonoWFA" : "BilateralFilterMono";
    const GPUBuffer source = stage.Create(filter, "clMemBFIn", smooth);
    const float scaling = job.m_Capture.m_NoiseParams.m_fNoiseScaling;
    if (composed) {
        // colors can be the target once more, as its content was downloaded above.
        level.Run(filter, colors, source, 7, red, green, blue, scaling, GPUFrames(job.m_Frames));
    } else {
        // The literals decide what the kernel gets: 7 goes as an int32_t and 32.f as a float,
        // whereas 32.0 would be a double, which Run rejects at compile time.
        level.Run(filter, colors, source, 7, red, green, blue, scaling, 32.f);
    }
    return colors;
}
