/*
 * Answers the image engine's requests with cheap arithmetic, so that tests can follow a picture
 * from the raw data to the output. Process counts a request, lets planned trouble or a rest end it
 * early, spoils its scratch memory and hands it to the Run overload for its class. These build on
 * each other: compose or preprocess splits the raw image into a colour map and a blue map, stages
 * 1 to 4 carry these on, and the combined GPU request runs stages 1 to 3 by itself. Trouble, rest
 * and run counts are atomics at file level, shared by the executors.
 */
#include "tests/kit/StandInExecutor.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <functional>
#include <thread>
#include <vector>

#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/Parts.h"
#include "Library/lib_Util/Src/FException.h"
#include "Library/lib_Util/Src/Rationals.h"
#include "tests/kit/Pictures.h"

namespace {

// TypeCount is one past the last index of gRuns, so here it means that no request is to meet
// trouble.
std::atomic<uint32_t> gTroubleType = FIPERequest::TypeCount;
std::atomic<uint32_t> gTrouble = StandInExecutor::None;
std::atomic<bool> gWaitsForever = false;
std::atomic<bool> gRests = false;
std::atomic<uint32_t> gRuns[FIPERequest::TypeCount];

template <class Pixel, class Value>
void Fill(FPixmapTemplate<Pixel>* map, Value value) {
    // The loop runs over the map that is written, so a map that `value` reads at the same x and y
    // must be at least as large.
    for (int y = 0; y < map->GetRows(); ++y) {
        for (int x = 0; x < map->GetCols(); ++x) value(*map->PixelAt(x, y), x, y);
    }
}

// The pixel of another map at the same place of the picture.
template <class Pixel>
const Pixel& Same(const FPixmapTemplate<Pixel>* map, int x, int y, const FPixmap* of) {
    // Multiplies before it divides, or the integer division would give 0. In a map of 100 columns,
    // column 51 of 200 becomes 51 * 100 / 200 = 25. As x is below the columns of `of`, the result
    // stays inside the map.
    return *map->PixelAt(x * map->GetCols() / of->GetCols(), y * map->GetRows() / of->GetRows());
}

// What the settings that a stage reads add to its output: enough to be seen in 8 bits.
template <class... Setting>
float Mark(Setting... settings) {
    // The order of the settings counts, since the hash is multiplied by 31 before each one is
    // added. The result is one of 61 multiples of 256, from 0 to 15360, so two marks that differ
    // are still apart after the shift by 8 in stage 4. Different settings can share a mark by
    // chance.
    size_t hash = 0;
    ((hash = hash * 31 + std::hash<double>()(static_cast<double>(settings)) % 1009), ...);
    return 256.0f * static_cast<float>(hash % 61);
}

// The detour over int64_t makes the value wrap: 65537 becomes 1 and -1 becomes 65535. A direct
// cast of a float outside the range of uint16_t would be undefined.
uint16_t ToSample(float value) { return static_cast<uint16_t>(static_cast<int64_t>(value)); }  // never saturated

// The real stages use up what they are lent and what they may: nobody can trust that memory afterwards.
void Spoil(void* bytes, uint64_t size) { std::memset(bytes, 0x47, size); }  // a plausible sample in every pixel class
void Spoil(const FPixmap* map) { Spoil(map->GetBuffer(), map->GetBytes()); }
void Spoil(const MEM_INFO& memory) {
    // In a block under 128 KiB the two edges overlap, which does no harm. The minimum keeps both
    // of them inside a block smaller than 64 KiB.
    const uint64_t edge = std::min<uint64_t>(memory.m_ullSize, 64 << 10);  // a foreign picture would show there
    Spoil(memory.m_pStart, edge);
    Spoil(memory.m_pStart + memory.m_ullSize - edge, edge);
}

// Red, green and a sample of blue; x and y count blue pixels.
FColorFloat32 RawAt(const FIPERequest& r, unsigned char* raw, int x, int y) {
    const FSize size = r.m_pJob->m_Geometry.m_szWork;
    if (r.m_pJob->m_Settings.IsLow())
        return *FPixmapTemplate<FPixelClassFlt32RGB>(raw, size.GetCols(), size.GetRows()).PixelAt(x, y);
    // Four blue pixels share one red and one green here. Blue pixel (5, 3) lies in pixel (2, 1) at
    // index 1 + 1 * 2 = 3, the last of the four samples that start at b1.
    const FPixmapTemplate<FPixelClass32RGBBBB> map(raw, size.GetCols(), size.GetRows());
    const FPixelClass32RGBBBB& pixel = *map.PixelAt(x / 2, y / 2);
    return {pixel.r, pixel.g, (&pixel.b1)[x % 2 + y % 2 * 2]};
}

// The mark goes into the blue of the colour map alone. The separate blue map gets the raw samples
// unchanged and at full resolution.
void Split(const FIPERequest& r, unsigned char* raw, float mark, FPixmapTemplate<FPixelClassFlt32RGB>* colors,
           FPixmapTemplate<FPixelClassFlt32Mono>* blue) {
    const int scale = r.m_pJob->m_Geometry.m_iWorkScale;
    Fill(colors, [&](FPixelClassFlt32RGB& p, int x, int y) {
        // With a work scale of 2, colour pixel (3, 1) asks for blue pixel (6, 2), which is the
        // first blue sample of raw pixel (3, 1).
        const FColorFloat32 sample = RawAt(r, raw, scale * x, scale * y);
        p = FColorFloat32(sample.r, sample.g, sample.b + mark);
    });
    Fill(blue, [&](FPixelClassFlt32Mono& p, int x, int y) { p = RawAt(r, raw, x, y).b; });
}

void Run(FIPERequestZt7ComposeSetup& r) {
    Split(r, r.m_pRawImage, 0, r.m_pStageComposeSetupRGB, r.m_pStageComposeSetupBlue);
}

void Run(FIPERequestZt7ComposeStage& r) {
    // Frame numbers start at 1. Frames 1, 2 and 3 weigh 0.125, 0.25 and 0.375, so a frame that is
    // left out, doubled or given another number changes the sum.
    const float part = 0.125f * static_cast<float>(r.m_usFrameNumber);
    auto add = [&](auto* sum, const auto* frame) {
        Fill(sum, [&](auto& p, int x, int y) {
            // Takes a pixel as a row of floats, so that the same code adds up colour and mono
            // maps.
            constexpr size_t kSamples = sizeof p / sizeof(float);
            auto* to = reinterpret_cast<float*>(&p);
            const auto* from = reinterpret_cast<const float*>(frame->PixelAt(x, y));
            // Frame 1 ignores what the sum held before, so it has to run first: a later frame adds
            // to whatever is there.
            for (size_t c = 0; c < kSamples; ++c) to[c] = (r.m_usFrameNumber == 1 ? 0 : to[c]) + part * from[c];
        });
    };
    add(r.m_pStageComposeOutImage, r.m_pSetupRGB);
    add(r.m_pStageComposeBlue, r.m_pSetupBlue);
    add(r.m_pStageComposeScaleMapBlue, r.m_pSetupBlue);
    // The setup images may be spoilt only now, because the blue one is read for two different sums
    // above.
    Spoil(r.m_pSetupRGB);
    Spoil(r.m_pSetupBlue);
    Fill(r.m_pGhostMap, [&](FPixelClass8Mono& p, int x, int y) { p = static_cast<uint8_t>(x ^ y); });
    Fill(r.m_pStageComposeScaleMap, [&](FPixelClassFlt32Mono& p, int x, int) { p = part * static_cast<float>(x); });
    r.m_Capture.m_adExposureRatio[r.m_usFrameNumber - 1] = part;
    // The saturation and Rtnx maps are written with the last frame, while the maps above are
    // overwritten with each frame.
    if (!r.m_bLastFrame) return;
    Fill(r.m_pSatMapOut, [&](FPixelClass8Mono& p, int x, int y) { p = static_cast<uint8_t>(x + y); });
    Fill(r.m_pRtnxMapOut, [&](FPixelClass16SMono& p, int x, int y) { p = static_cast<int16_t>(x % 50 + y % 30); });
}

void Run(FIPERequestZt7PreprocessStage& r) {
    // The profile can overrule the bypass value, so the mark changes with what takes effect and
    // not with the bare setting.
    const bool bypass = !r.m_pJob->m_pProfile->alwaysCorrectsBlooming && r.m_pJob->m_Values.m_bHPByPass;
    Split(r, r.m_pRawImage, Mark(bypass, r.m_pJob->m_Settings.m_usWBName == "Monochrome"), r.m_pStagePreOutImage,
          r.m_pStagePreOutBlue);
    // These three patterns are the ones that composing leaves in its maps, and they depend on the
    // place alone.
    Fill(r.m_pSatMap, [&](FPixelClass8Mono& p, int x, int y) { p = static_cast<uint8_t>(x + y); });
    Fill(r.m_pGhostMap, [&](FPixelClass8Mono& p, int x, int y) { p = static_cast<uint8_t>(x ^ y); });
    Fill(r.m_pRtnxMap, [&](FPixelClass16SMono& p, int x, int y) { p = static_cast<int16_t>(x % 50 + y % 30); });
}

// The mean of k x k pixels, in the first corner of the active area, and nothing around it. The map becomes `size`.
template <class Pixel>
void Bin(FPixmapTemplate<Pixel>* map, const FRect& active, int k, const FSize& size) {
    using Sample = typename Pixel::Sample;
    // Treats a pixel as an array of samples, so that one loop serves float, 16-bit and 8-bit maps
    // with one or three channels.
    constexpr int kSamples = sizeof(Pixel) / sizeof(Sample);
    const auto* bytes = reinterpret_cast<const unsigned char*>(map->GetBuffer());
    // The result goes into the buffer that the source occupies, so the means have to be taken from
    // a copy. It keeps the old line length, which the map loses with its new size.
    std::vector<unsigned char> copy(bytes, bytes + map->GetBytes());
    const FPixmapTemplate<Pixel> before(copy.data(), map->GetCols(), map->GetRows(), map->GetBytesPerLine());
    *map = {map->GetBuffer(), size.GetCols(), size.GetRows()};
    // The map already has its new size, so this clears no more than the smaller picture. What lies
    // behind it in the buffer stays.
    std::memset(static_cast<void*>(map->GetBuffer()), 0, map->GetBytes());
    // Columns and rows that do not fill a whole block are dropped: 1001 columns binned by 2 give
    // 500.
    for (int y = 0; y < active.GetRows() / k; ++y) {
        for (int x = 0; x < active.GetCols() / k; ++x) {
            const int left = active.GetLeft(), top = active.GetTop();
            auto* to = reinterpret_cast<Sample*>(map->PixelAt(left + x, top + y));
            for (int c = 0; c < kSamples; ++c) {
                float sum = 0;
                for (int i = 0; i < k * k; ++i) {
                    // Walks through the block row by row: for k = 3, i = 5 is column 2 of row 1.
                    // The corner of the active area itself is not divided by k.
                    const Pixel* from = before.PixelAt(left + k * x + i % k, top + k * y + i / k);
                    sum += static_cast<float>(reinterpret_cast<const Sample*>(from)[c]);
                }
                // For integer samples the cast cuts off the fraction, so a mean of 2.75 becomes 2.
                to[c] = static_cast<Sample>(sum / static_cast<float>(k * k));
            }
        }
    }
}

void Run(FIPERequestZt7StageAutoParam& r) {
    const int k = static_cast<int>(r.m_uiBinning);
    // Without binning the maps keep both their pixels and their size.
    if (k < 2) return;
    // The colour-sized maps need the active area in work pixels, whereas the blue map below takes
    // m_rcActive as it is. Its new size is multiplied by the work scale to match: 100 x 80 becomes
    // 200 x 160 at a scale of 2.
    const FRect active = r.m_pJob->m_Geometry.OnWorkGrid(r.m_pJob->m_Geometry.m_rcActive);
    const FSize size = r.m_pJob->m_Geometry.m_szPreprocessed;
    const int scale = r.m_pJob->m_Geometry.m_iWorkScale;
    Bin(r.m_pPreprocessImage, active, k, size);
    Bin(r.m_pPreprocessedBlue, r.m_pJob->m_Geometry.m_rcActive, k,
        FSize(scale * size.GetCols(), scale * size.GetRows()));
    Bin(r.m_pSatMap, active, k, size);
    Bin(r.m_pGhostMap, active, k, size);
    Bin(r.m_pRtnxMap, active, k, size);
}

void Run(FIPERequestZt7Stage1& r) {
    const float mark = Mark(r.m_pJob->m_Settings.m_bBnW, r.m_pJob->m_Values.m_dChroma);
    Fill(r.m_pStage1OutImage, [&](FPixelClassFlt32RGB& p, int x, int y) {
        const FPixelClassFlt32RGB& in = *r.m_pPreprocessImage->PixelAt(x, y);
        // Each channel gets a different number, so that channels mixed up later can be told apart.
        // The mark is in red alone.
        p = FColorFloat32(in.r + 1 + mark, in.g + 2, in.b + 3);
    });
}

void Run(FIPERequestZt7Stage2& r) {
    const StageValues& v = r.m_pJob->m_Values;
    // The colour temperature counts only while m_eWB is 11, and the CA amount only while m_bCA is
    // set. Otherwise 0 stands in for them, and changing them leaves the output as it was.
    const float mark =
        Mark(r.m_pJob->m_Settings.m_eWB,
             r.m_pJob->m_Settings.m_eWB == 11 ? SRAT2FLOAT(r.m_pJob->m_pParameters->srColorTemperature) : 0,
             r.m_pJob->m_Settings.m_eColorMode, v.m_dHighB, v.m_dCAAmount * v.m_bCA);
    Fill(r.m_pStage2OutImage, [&](FPixelClassFlt32RGB& p, int x, int y) {
        const FPixelClassFlt32RGB& in = *r.m_pStage1Processed->PixelAt(x, y);
        // Moves the channels round by one, so the mark of stage 1, which was in red, goes on in
        // blue.
        p = FColorFloat32(in.g + mark, in.b, in.r);
    });
}

void Run(FIPERequestZt7Stage2B& r) {
    // The last setting is in no label: that it has changed is known from the class of its field alone.
    const float mark = Mark(r.m_pJob->m_Values.m_dLuma, r.m_pJob->m_Values.m_dResidual, r.m_pJob->m_Values.m_dLuma2);
    // Two inputs lie where the output goes.
    const int columns = r.m_pPreprocessed->GetCols(), rows = r.m_pPreprocessed->GetRows();
    // Holds one sum per pixel, row after row. The index in the Fill below relies on that order.
    std::vector<float> sums;
    for (int y = 0; y < rows; ++y) {
        for (int x = 0; x < columns; ++x) {
            sums.push_back(r.m_pPreprocessed->PixelAt(x, y)->r + r.m_pStage1Img->PixelAt(x, y)->g);
        }
    }
    // Both inputs are already in `sums`. The blue map is still needed, so it is spoilt after the
    // Fill.
    Spoil(r.m_pPreprocessed);
    Spoil(r.m_pStage1Img);
    Fill(r.m_pStage2BOutImage, [&](FPixelClass48RGB& p, int x, int y) {
        // The output may be finer than the colour maps: with 200 columns against 100, column 151
        // reads column 75.
        int cx = x * columns / r.m_pStage2BOutImage->GetCols(), cy = y * rows / r.m_pStage2BOutImage->GetRows();
        float sum = sums[static_cast<size_t>(cy) * static_cast<size_t>(columns) + static_cast<size_t>(cx)];
        const FPixelClassFlt32RGB& stage2 = *r.m_pStage2Image->PixelAt(cx, cy);
        float blue = Same(r.m_pPreprocessedBlue, x, y, r.m_pStage2BOutImage);
        p.r = ToSample(sum + stage2.r + mark);
        p.g = ToSample(blue + stage2.g);
        p.b = ToSample(blue + Same(r.m_pSatMap, x, y, r.m_pStage2BOutImage));
    });
    // Negative below the diagonal, so a reader that takes the samples as unsigned gives a
    // different picture.
    Fill(r.m_pStage2ImageL, [&](FPixelClass16SMono& p, int x, int y) { p = static_cast<int16_t>(x - y); });
    Spoil(r.m_pPreprocessedBlue);
    r.m_dSignalMaximum = 1234;
}

void Run(FIPERequestZt7Stage3& r) {
    const float mark =
        Mark(r.m_pJob->m_Values.m_dSharpness, r.m_pJob->m_Values.m_cfMix.r, r.m_pJob->m_Values.m_dGrainSize);
    Fill(r.m_pOutImage, [&](FPixelClass48RGB& p, int x, int y) {
        p = Same(r.m_pStage2BImage, x, y, r.m_pOutImage);
        // The signed value may take red below 0, and the cast then wraps it: 10 - 20 becomes
        // 65526.
        p.r = static_cast<uint16_t>(p.r + Same(r.m_pStage2ImageL, x, y, r.m_pOutImage));
        p.g = ToSample(p.g + mark);
    });
    Fill(r.m_pOutImageRtnx,
         [&](FPixelClass16SMono& p, int x, int y) { p = Same(r.m_pRtnxImage, x, y, r.m_pOutImageRtnx); });
    // Comes last, since the Fill above still reads this image.
    Spoil(r.m_pStage2BImage);
}

// What the stages make on the processor, in memory of its own.
void Run(FIPERequestZt7GPUCombineStageParam& r) {
    // Takes the stage by value and gives the copy the common part of the request, such as the job.
    // Pixels come back through the pointers, but fields that a stage sets in its request stay in
    // the copy. As this calls Run and not Process, the inner stages are neither counted nor hit by
    // planned trouble.
    const auto run = [&r]<class Stage>(Stage stage) {
        static_cast<FIPERequest&>(stage) = r;
        Run(stage);
    };
    // Behind stage 1 there may be less around the picture.
    const FSize &size = r.m_pJob->m_Geometry.m_szReduced, &blueSize = r.m_pJob->m_Geometry.m_szSharpL;
    // Stage 1 covers the whole preprocessed image, so its result needs that size. The parts taken
    // below cut it down to m_szReduced for the stages behind it.
    Picture<FPixelClassFlt32RGB> quiet(r.m_pPreprocessImage->GetCols(), r.m_pPreprocessImage->GetRows());
    Picture<FPixelClassFlt32RGB> colors(size.GetCols(), size.GetRows());
    Picture<FPixelClass48RGB> whole(blueSize.GetCols(), blueSize.GetRows());
    Picture<FPixelClass16SMono> sharpL(blueSize.GetCols(), blueSize.GetRows());

    FIPERequestZt7Stage1 stage1;
    stage1.m_pPreprocessImage = r.m_pPreprocessImage;
    stage1.m_pStage1OutImage = &quiet;
    run(stage1);
    auto preprocessedPart = PartOf(*r.m_pPreprocessImage, Whole(size)), quietPart = PartOf(quiet, Whole(size));
    FIPERequestZt7Stage2 stage2;
    stage2.m_pStage1Processed = &quietPart;
    stage2.m_pStage2OutImage = &colors;
    run(stage2);
    auto bluePart = PartOf(*r.m_pPreprocessedBlue, Whole(blueSize));
    const auto satMapPart = PartOf(*r.m_pSatMap, Whole(size));
    FIPERequestZt7Stage2B stage2B;
    stage2B.m_pStage2Image = &colors;
    stage2B.m_pSatMap = &satMapPart;
    stage2B.m_pPreprocessedBlue = &bluePart;
    stage2B.m_pPreprocessed = &preprocessedPart;
    stage2B.m_pStage1Img = &quietPart;
    stage2B.m_pStage2BOutImage = &whole;
    stage2B.m_pStage2ImageL = &sharpL;
    run(stage2B);
    FIPERequestZt7Stage3 stage3;
    stage3.m_pStage2BImage = &whole;
    stage3.m_pStage2ImageL = &sharpL;
    stage3.m_pRtnxImage = r.m_pRtnxImage;
    stage3.m_pOutImage = r.m_pOutImage;
    stage3.m_pOutImageRtnx = r.m_pOutImageRtnx;
    run(stage3);
}

void Run(FIPERequestZt7Stage4& r) {
    auto render = [&](auto* map, int shift) {
        Fill(map, [&](auto& p, int x, int y) {
            int sx = x * r.m_pStage3Image->GetCols() / map->GetCols();
            // The output may be a strip of the delivered picture, so the first row is added before
            // scaling. With 2000 rows in, 1000 delivered and a first row of 300, row 10 reads row
            // 620.
            int sy = (y + static_cast<int>(r.m_uiFirstRow)) * r.m_pStage3Image->GetRows() /
                     r.m_pJob->m_Geometry.m_szDelivered.GetRows();
            const FPixelClass48RGB& in = *r.m_pStage3Image->PixelAt(sx, sy);
            // GenerateToneLUT fills the table with one value, so any index would bring the tone
            // settings into the picture.
            int add = *r.m_pStage3ImageRtnx->PixelAt(sx, sy) + r.m_pToneLUT[7];
            using Sample = decltype(p.r);
            // The sum is an int and is cut to the sample's width after the shift. For 8 bits, 5000
            // >> 8 gives 19.
            p.r = static_cast<Sample>((in.r + add) >> shift);
            p.g = static_cast<Sample>((in.g + add) >> shift);
            p.b = static_cast<Sample>((in.b + add) >> shift);
        });
    };
    // Whatever is not RGB48 is taken for 24-bit RGB, so an output of a third type must not get
    // here.
    if (r.m_pOutImage->GetPixelType() == FPixmap::RGB48) {
        render(static_cast<FPixmapTemplate<FPixelClass48RGB>*>(r.m_pOutImage), 0);
    } else {
        render(static_cast<FPixmapTemplate<FPixelClass24RGB>*>(r.m_pOutImage), 8);
    }
}

void Run(FIPERequestGenerateToneLUT& r) {
    const StageValues& v = r.m_pJob->m_Values;
    const float mark = Mark(v.m_dExposure, v.m_dContrast, v.m_dShadows, v.m_dHighlights, v.m_ToneCurve.m_adAmount[1]);
    // Both tables get the same value, between 7 and 15367, in each of their three runs of 65536
    // entries.
    for (int i = 0; i < 3 * 65536; ++i) r.m_pToneLUT[i] = r.m_pToneCurveEditorLUT[i] = ToSample(mark + 7);
}

}  // namespace

void StandInExecutor::Install() {
    // The factory makes a new executor at each call. Plans, rests and counts still reach all of
    // them, as none of these is kept in the object.
    sm_pFactory = []() -> FIIPEngine2* { return new StandInExecutor; };
}
void StandInExecutor::Uninstall() { sm_pFactory = nullptr; }

void StandInExecutor::Plan(uint32_t requestType, Trouble trouble) {
    // The trouble is stored before the type, because Process looks at the type first. The other
    // way round, a request could match and still find the previous trouble.
    gTrouble = trouble;
    gTroubleType = requestType;
}

bool StandInExecutor::IsWaitingForever() { return gWaitsForever; }
void StandInExecutor::Rest(bool rests) { gRests = rests; }
// The type is used as an index without a check, so it must be below TypeCount.
uint32_t StandInExecutor::GetRunCount(uint32_t requestType) { return gRuns[requestType]; }

FAsync::State StandInExecutor::Process(FIPERequest& request) {
    uint32_t type = request.Type();
    // Counted before anything else, so requests that fail, are cancelled or rest are in the
    // number, too.
    ++gRuns[type];
    if (gTroubleType == type) {
        // Disarmed before the trouble begins, since most cases leave the function by a throw or a
        // return.
        gTroubleType = FIPERequest::TypeCount;
        switch (gTrouble.load()) {
            case Fail:
                throw StageFailure{ERROR_STAGE, "told to fail"};
            case Throw:
                throw FException("told to throw");
            case ThrowOther:
                throw 1;
            case Cancel:
                return FAsync::Cancelled;
            case WaitForever:
                // Tells a test that the request is really hanging, so that it can cancel at the
                // right moment. The loop looks for the cancellation every millisecond.
                gWaitsForever = true;
                while (!request.m_Status.m_bCancel) std::this_thread::sleep_for(std::chrono::milliseconds(1));
                gWaitsForever = false;
                return FAsync::Cancelled;
            default:
                break;
        }
    }
    // Planned trouble has been dealt with by now, so it strikes even at rest. The scratch memory
    // is not touched.
    if (gRests) return FAsync::Complete;
    // Spoilt before the stage runs, so an input that lies at an edge of the scratch memory reaches
    // the output damaged.
    if (request.m_Scratch.m_pStart) Spoil(request.m_Scratch);
    if (request.m_SecondScratch.m_pStart) Spoil(request.m_SecondScratch);
    // The casts are unchecked: Type() has to name the class that the request really has.
    switch (type) {
        case FIPERequest::ComposeSetup:
            Run(static_cast<FIPERequestZt7ComposeSetup&>(request));
            break;
        case FIPERequest::ComposeStage:
            Run(static_cast<FIPERequestZt7ComposeStage&>(request));
            break;
        case FIPERequest::PreprocessStage:
            Run(static_cast<FIPERequestZt7PreprocessStage&>(request));
            break;
        case FIPERequest::StageAutoParam:
            Run(static_cast<FIPERequestZt7StageAutoParam&>(request));
            break;
        case FIPERequest::Stage1:
            Run(static_cast<FIPERequestZt7Stage1&>(request));
            break;
        case FIPERequest::Stage2:
            Run(static_cast<FIPERequestZt7Stage2&>(request));
            break;
        case FIPERequest::Stage2B:
            Run(static_cast<FIPERequestZt7Stage2B&>(request));
            break;
        case FIPERequest::Stage3:
            Run(static_cast<FIPERequestZt7Stage3&>(request));
            break;
        case FIPERequest::Stage4:
            Run(static_cast<FIPERequestZt7Stage4&>(request));
            break;
        case FIPERequest::GenerateToneLUT:
            Run(static_cast<FIPERequestGenerateToneLUT&>(request));
            break;
        case FIPERequest::GPUCombineStageParam:
            Run(static_cast<FIPERequestZt7GPUCombineStageParam&>(request));
            break;
        default:
            break;
    }
    return FAsync::Complete;
}
