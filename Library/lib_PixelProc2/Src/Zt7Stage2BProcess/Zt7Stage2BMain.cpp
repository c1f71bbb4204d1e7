/*
 * Runs stage 2B over one picture. Run checks the scratch memory, cleans the blue plane and hands
 * the result to FinishOutput. When the colours are smaller than the plane, they are first enlarged
 * into the output, where they serve as the guide for the restoration; when the sizes agree, they
 * are converted straight into it. Input colours may share the output's memory, so a step that
 * writes there has to wait until they have been read or copied. Between the early steps Run asks
 * whether the job was cancelled, and returns if so.
 */
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/Zt7Stage2BMain.h"

#include <algorithm>
#include <memory>
#include <new>
#include <optional>
#include <vector>

#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/Parameters/SliderSteps.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_PixelProc2/Src/Work/MemInfo.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BilateralFilterMono.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/BlueDenoising.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/FinishOutput.h"
#include "Library/lib_PixelProc2/Src/Zt7Stage2BProcess/HistBilateralFilter.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

using ColorImage = FPixmapTemplate<FPixelClassFlt32RGB>;
using BluePlane = FPixmapTemplate<FPixelClassFlt32Mono>;
using Output = FPixmapTemplate<FPixelClass48RGB>;
using FPixelProc2::kBluePlaneNoise, FPixelProc2::kComposedBluePlaneNoise;

// How much noise the plane has, 1 is as measured: less of it cleans more.
float GetNoiseScaling(const DevelopJob& job, const Zt7Stage2BProcParams& params) {
    // The strength from the settings counts only without ISO reduction. Reduced pictures get 1
    // when they are low and their noise isn't composed, otherwise 0.1.
    if (job.m_Geometry.m_uiISOReduction < 2) return params.m_fNoiseScaling;
    return !job.HasComposedNoise() && job.m_Settings.IsLow() ? 1 : 0.1f;  // binned pixels have less
}

ColorEncoding EncodingOf(const DevelopJob& job) { return {job.m_Settings.m_bComposed, job.GetSaturationLevel()}; }

// Gets the scaling in effect, since the one in the parameters is passed over for reduced pictures.
void LogParameters(const DevelopJob& job, const Zt7Stage2BProcParams& p, float noiseScaling) {
    FDebugPrintf("Zt7Stage1NoiseReduction(): Using following params: \n");
    FDebugPrintf("stData.m_fNoiseScaling: %f\n", noiseScaling);
    FDebugPrintf("stData.m_fLumaNRstrength: %f\n", p.m_fLumaNRstrength);
    FDebugPrintf("stData.m_usImageSize: %s\n", ImageSizeName(job.m_Settings.m_eImageSize));
    FDebugPrintf("stData.m_bReducedRes: %d\n", job.m_Settings.m_bReducedImageProc);
    FDebugPrintf("stData.m_fResidualPower: %f\n", p.m_fResidualPower);
    FDebugPrintf("stData.m_fLumaIndex: %f\n", static_cast<double>(NoiseStep(job.m_Values.m_dLuma)));
    FDebugPrintf("stData.m_fReduction: %f\n", p.m_fReduction);
}

// Keeps references to the caller's images, job and parameters, so it must not outlive the call
// that made it.
class Stage2B {
public:
    Stage2B(const Stage2BImages& images, const DevelopJob& job, const Zt7Stage2BProcParams& params)
        : m_Images(images),
          m_Job(job),
          m_Params(params),
          m_Noise(job.HasComposedNoise() ? kComposedBluePlaneNoise : kBluePlaneNoise),
          m_fNoiseScaling(GetNoiseScaling(job, params)),
          m_Encoding(EncodingOf(job)),
          m_bLow(job.m_Settings.IsLow()),
          m_bSameSize(job.m_Settings.m_bReducedImageProc || m_bLow),
          m_iCols(images.output.GetCols()),
          m_iRows(images.output.GetRows()) {}
    void Run();

private:
    bool IsCancelled() const {
        if (!m_Job.IsCancelled()) return false;
        FDebugPrintf("Zt7Stage2BNoiseReduction(): Cancelled \n");
        return true;
    }
    void CheckMemory() const;
    std::unique_ptr<BlueFilter> MakeFilter() const;
    void CleanBlue(const BluePlane& clean) const;
    const FPixmapTemplate<FPixelClass8Mono>* EnlargeSaturationMap(const MEM_INFO& memory);

    const Stage2BImages& m_Images;
    const DevelopJob& m_Job;
    const Zt7Stage2BProcParams& m_Params;
    const FPixelProc2::NoiseModelOf<double> m_Noise;  // of the blue plane
    const float m_fNoiseScaling;
    const ColorEncoding m_Encoding;
    // Has to stay in front of m_bSameSize, whose initial value reads it: members are set up in the
    // order of their declaration.
    const bool m_bLow;
    const bool m_bSameSize;  // of colours and blue plane
    const int m_iCols, m_iRows;
    // The pixels lie in memory lent with the parameters. As a member the map outlasts
    // EnlargeSaturationMap, which returns its address.
    std::optional<FPixmapTemplate<FPixelClass8Mono>> m_SatMapUp;
};

void Stage2B::Run() {
    LogParameters(m_Job, m_Params, m_fNoiseScaling);
    if (IsCancelled()) return;
    // Comes before the first write, so that a failure leaves the output as it was.
    CheckMemory();
    MEM_INFO memory = m_Params.m_Scratch;
    Scratch scratch(memory);
    const BluePlane clean = scratch.CarveMap<FPixelClassFlt32Mono>(m_iCols, m_iRows, "");

    std::optional<ColorImage> stage1;
    if (!m_bSameSize) {
        // What may lie in the output moves out first.
        auto moveOut = [&](const ColorImage& image) {
            const ColorImage copy = scratch.CarveMap<FPixelClassFlt32RGB>(image.GetCols(), image.GetRows(), "");
            ForRowBands(static_cast<uint32_t>(image.GetRows()), NumSysCores(), [&](int first, int last) {
                for (int y = first; y <= last; ++y) std::copy_n(image.GetRowPtr(y), image.GetCols(), copy.GetRowPtr(y));
            });
            return copy;
        };
        // Both have to be copied before ResizeImage writes the guide, which may go over them. The
        // copy of stage1 is kept for the restoration, which compares it with the guide; stage2 is
        // read in place until the end.
        const ColorImage preprocessed = moveOut(m_Images.preprocessed);
        stage1 = moveOut(m_Images.stage1);
        Output guide = m_Images.output;
        ResizeImage(&guide, &preprocessed, true, RESIZE_CUBIC, 2, memory.m_pStart, memory.m_ullFree);
        if (IsCancelled()) return;
    }
    CleanBlue(clean);
    if (IsCancelled()) return;
    // Must not move up: CleanBlue still reads stage1, which may lie in the output.
    if (m_bSameSize) CopyImage(m_Images.output, m_Images.stage2, m_Encoding);

    // The restoration input keeps a reference to the weights, and FinishOutput gets a pointer to
    // that input, so both have to live until its Run returns.
    const RestorationWeights weights(m_Job.m_pProfile->levelAdaptiveResidual);
    const RestorationInput restoration{stage1 ? *stage1 : m_Images.stage1, m_Images.stage2, m_Encoding, weights};
    const SharpL detail(m_Job.m_Capture.m_fISOGain, m_Params.m_fResidualLevel, m_Job.m_Geometry.m_uiISOReduction >= 2);
    FinishOutput{.output = m_Images.output,
                 .sharpL = m_Images.sharpL,
                 .blue = clean,
                 .saturation = EnlargeSaturationMap(memory),
                 .restoration = m_bSameSize ? nullptr : &restoration,
                 .detail = detail,
                 .strength = GetResidualStrength(m_Job, m_Params),
                 .highlightBlend = static_cast<float>(m_Job.m_Values.m_dHighB)}
        .Run();
}

void Stage2B::CheckMemory() const {
    auto bytes = [](const FPixmap& image, uint64_t pixel) {
        return static_cast<uint64_t>(image.GetCols()) * static_cast<uint64_t>(image.GetRows()) * pixel;
    };
    const ColorImage& colors = m_Images.preprocessed;
    // Four bytes a pixel for the cleaned plane: at 6000 x 4000 that is 96,000,000 bytes, and 256
    // to spare. If the sizes differ, two colour copies of 3000 x 2000 at 12 bytes add 144,000,000,
    // and the resampling its own share.
    uint64_t needed = bytes(m_Images.output, sizeof(float)) + 256;
    if (!m_bSameSize)
        needed += bytes(colors, sizeof(FPixelClassFlt32RGB)) + bytes(m_Images.stage1, sizeof(FPixelClassFlt32RGB)) +
                  GetResizeScratchSize(FSize(colors.GetCols(), colors.GetRows()), FSize(m_iCols, m_iRows), true, 2);
    if (m_Params.m_Scratch.m_ullFree >= needed) return;
    for (const char* text :
         {"      Zt7Stage2BMain()      ", "Insufficient memory supplied", "           EXITING          "})
        FDebugPrintf(
            "============================== >>>>>>>>>>>>>>>>>> %s ============================== >>>>>>>>>>>>>>>>>>  "
            "\n",
            text);
    throw std::bad_alloc();
}

std::unique_ptr<BlueFilter> Stage2B::MakeFilter() const {
    const int window = m_Job.m_Settings.m_bReducedImageProc ? 5 : 11;
    // Composed is asked first, so a composed picture gets the bilateral filter at IMAGE_SIZE_HI
    // too.
    if (m_Job.m_Settings.m_bComposed)
        return std::make_unique<BilateralFilterMonoZt7>(m_Noise, m_fNoiseScaling, window, m_Job.m_Frames);
    if (m_Job.m_Settings.m_eImageSize == IMAGE_SIZE_HI)
        return std::make_unique<HistBilateralFilter>(m_Noise, m_fNoiseScaling, window);
    return std::make_unique<BilateralFilterMonoZt7>(m_Noise, m_fNoiseScaling, window, m_Job.m_bComposedNoise);
}

// Where colours have the plane's size `clean` becomes the luma residual at once; else their guide gets its detail.
void Stage2B::CleanBlue(const BluePlane& clean) const {
    const std::unique_ptr<BlueFilter> filter = MakeFilter();
    const BlendNR blending(m_Job, m_Params);
    const BlueDenoising denoising(*filter, blending, m_bLow ? nullptr : &m_Noise);
    denoising.Run(m_Images.blue, m_Job.m_pCancel, [&](int x, int y, int count, const float* own, float* row) {
        // At equal size row is turned into the residual in place, before it is copied to clean.
        // Otherwise clean gets row as it came, and the guide takes its detail from own; the output
        // has to hold the enlarged colours by then.
        if (m_bSameSize)
            CreateLumaResidual(row, m_Images.stage1.GetRowPtr(y) + x, count, m_Encoding);
        else
            ApplyRawResidual(own, count, m_Images.output.GetRowPtr(y) + x);
        std::copy_n(row, count, &clean.GetRowPtr(y)[x].v);
    });
}

// The share of saturated pixels at the output's size; null when nothing is saturated or there is no room.
const FPixmapTemplate<FPixelClass8Mono>* Stage2B::EnlargeSaturationMap(const MEM_INFO& memory) {
    const FPixmapTemplate<FPixelClass8Mono>* map = m_Params.m_pSatMapSrc;
    if (!map) {
        FDebugPrintf("Zt7Stage2BNoiseReduction(): %d Apply residual buffer not enough memory.\n",
                     static_cast<int>(memory.m_ullFree));
        return nullptr;
    }
    // The scan stops after the first row that has a value other than 0, so only an empty map is
    // read to its end.
    bool isEmpty = true;
    for (int y = 0; y < map->GetRows() && isEmpty; ++y)
        isEmpty = std::all_of(map->GetRowPtr(y), map->GetRowPtr(y) + map->GetCols(), [](uint8_t v) { return v == 0; });
    if (isEmpty) return nullptr;
    if (m_bSameSize) return map;

    // One byte a pixel, so 24,000,000 for 6000 x 4000. Too little room is no error here: the
    // picture is finished without the map.
    const uint64_t needed = static_cast<uint64_t>(m_iCols) * static_cast<uint64_t>(m_iRows);
    if (m_Params.m_SatMapUp.m_ullFree < needed) {
        FDebugPrintf("Zt7Stage2BNoiseReduction(): SatMapUp requires %d, but there is no enough memory.\n",
                     static_cast<int>(needed));
        return nullptr;
    }
    m_SatMapUp.emplace(m_Params.m_SatMapUp.m_pStart, m_iCols, m_iRows);
    // Works in the scratch memory that the guide's resampling was given too; that one is over by
    // now and needs it no more.
    ResizeImage(&*m_SatMapUp, map, false, RESIZE_CUBIC, 2, memory.m_pStart, memory.m_ullFree);
    return &*m_SatMapUp;
}

}  // namespace

void Zt7Stage2BMain(const Stage2BImages& images, const DevelopJob& job, const Zt7Stage2BProcParams& params) {
    Stage2B(images, job, params).Run();
}

// Leaves out cleaning, restoring and sharpening and needs no scratch memory, but takes the same
// encoding as the full stage.
void Zt7Stage2BMainQuickDis(const Output& output, const ColorImage& source, const DevelopJob& job) {
    CopyImage(output, source, EncodingOf(job));
}
