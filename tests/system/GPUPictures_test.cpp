/*
 * Develops the same raw data with and without the GPU and compares pictures, answers and log
 * lines. RealStages lets a test watch the requests of single stages, while InstalledEngine loads a
 * built engine from a folder of its own; both are driven through an EngineUser. PretendGPU hands
 * out an OpenCLLayer whose fields make devices or calls fail, and a test sets them back before it
 * expects the GPU to work again. If no device can be used the processor takes over and the answer
 * is 0, but a program or a call that fails later gives a negative answer.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <regex>
#include <tuple>

#include "Library/lib_OpenCLApp/Src/KernelCipher.h"
#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"
#include "tests/kit/TestGPU.h"

// Whoever asks for the GPU gets the picture that the processor makes, or a plain answer.

namespace {

namespace fs = std::filesystem;

struct Asked {
    const char* name;
    uint32_t dataFormat;
    uint32_t mode;
    // A plain function pointer, so an entry can be a template such as Resize<300, 225> or a
    // lambda, as long as the lambda captures nothing.
    void (*change)(EngineUser&);
    bool low = false;
    uint16_t cameraType = 0;
    bool composed = false;
    // GoogleTest prints the parameter with this when a case fails.
    friend std::ostream& operator<<(std::ostream& out, const Asked& a) { return out << a.name; }
};

template <int cols, int rows>
void Resize(EngineUser& user) {
    user.record.usWidth = cols;
    user.record.usHeight = rows;
}
void ShowPart(EngineUser& user) {
    tagAdjustmentParameters& record = user.record;
    // The part is 601 - 301 = 300 wide and 323 - 123 = 200 high, the same as the size set below.
    // Both sets of fields have to name the same part.
    record.usOption122 = record.usZoomLeft = 301;
    record.usOption123 = record.usZoomTop = 123;
    record.usOption124 = record.usZoomRight = 601;
    record.usOption125 = record.usZoomBottom = 323;
    Resize<300, 200>(user);
}
template <int iso>
void SetISO(EngineUser& user) {
    user.camera.captureISO = user.camera.sensorISO = iso;
}

// Puts the four version numbers of the camera's header into the record. InstalledEngine does this
// for itself; tests with their own RealStages have to call it before they develop.
void SetVersion(EngineUser& user) {
    const auto& version = user.camera.header.processVersion;
    user.record.ullProcessVersion = ProcessVersion(version[0], version[1], version[2], version[3]);
}

// An engine with its programs, installed in a folder of its own.
class InstalledEngine {
public:
    InstalledEngine(const std::string& name, uint32_t dataFormat) {
        PretendGPU();
        // Tests rename and overwrite programs, so each engine gets copies and the product folder
        // stays as it was.
        fs::copy(PRODUCT_DIR "/Sensor/" + name, m_Folder.Path());
        fs::copy(PRODUCT_DIR "/Sensor/" + std::string(GPU_KERNEL_DIR), m_Folder.Path(GPU_KERNEL_DIR));
        // The name is not ASCII on purpose, and the engine has to cope with it. It is given the
        // inner folder as its path for temporary files, and its log turns up one level above,
        // where Log() looks.
        fs::create_directories(m_Folder.Path("Jörg/tmp"));
        const fs::path before = fs::current_path();
        fs::current_path(m_Folder.Path());
        m_pLibrary = dlopen(("./" + name).c_str(), RTLD_NOW);  // whoever loads it may go elsewhere
        // Put back before the result is checked, so that a failed load does not leave the whole
        // test program in a folder that is about to be deleted. From here on the engine has to
        // find its programs although the relative path it was loaded by no longer leads there.
        fs::current_path(before);
        if (!m_pLibrary) throw std::runtime_error(dlerror());
        m_pUser = std::make_unique<EngineUser>(EntriesOf(m_pLibrary), dataFormat);
        tagDllCapabilityData capability;
        EXPECT_EQ(m_pUser->engine.initialize(ENGINE_HANDSHAKE, &capability, m_Folder.Path("Jörg/tmp/").c_str()), 0);
        SetVersion(*m_pUser);
        m_pUser->record.usWidth = 224;
        m_pUser->record.usHeight = 168;
        m_pUser->record.bUseGpu = 1;
        // The two versions, the vendor and the 4096 come back in the log lines that GPULog
        // expects, so a change here needs one there.
        m_pUser->gpu = {0, 0, "a vendor", "2.0", "3.1", 4096};
    }
    ~InstalledEngine() {
        // The user holds entries of the library and has to go before the library is closed.
        m_pUser.reset();
        EXPECT_EQ(dlclose(m_pLibrary), 0);
    }
    // A copy would close the same library a second time. This also rules out moving, so engines
    // are built where they stay.
    InstalledEngine(const InstalledEngine&) = delete;

    // The answer to a picture of which nothing is known yet.
    int Develop(uint32_t mode = MODE_PREVIEW) {
        // Forgetting the window first makes repeated calls do the whole work again. The tests that
        // count markers, calls or starts per develop depend on that.
        m_pUser->engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, m_pUser->record.usWindowId, nullptr);
        m_pUser->SendEverything();
        return m_pUser->Develop(mode);
    }
    EngineUser& User() { return *m_pUser; }
    const std::vector<uint8_t>& Picture() const { return m_pUser->output; }
    // Looked up by its exact name in this one library, so two engines loaded together each show
    // their own count.
    int32_t TimesReady() const { return *static_cast<int32_t*>(dlsym(m_pLibrary, "contex_initialized")); }
    // What the GPU log says, without the times.
    std::vector<std::string> Log() const {
        std::vector<std::string> lines;
        for (const auto& entry : fs::directory_iterator(m_Folder.Path("Jörg"))) {
            if (!entry.path().filename().string().starts_with("GPU_Processing_Log_")) continue;
            std::ifstream file(entry.path());
            // The stamp has 17 characters, and the terminating zero that sizeof counts makes 18,
            // which also covers the blank behind the stamp. Shorter lines become empty instead of
            // making substr throw.
            constexpr size_t kTime = sizeof "12/31/26 12:00:00";
            for (std::string line; std::getline(file, line);)
                lines.push_back(line.substr(std::min(kTime, line.size())));
        }
        return lines;
    }
    // How often a stage began and ended there.
    int64_t Markers(const char* where, const char* stage) const {
        const std::vector<std::string> log = Log();
        // A run of a stage logs a start and an end, both with GPU or CPU in them, so one develop
        // counts 2. Lines about loaded files name neither and are left out.
        return std::ranges::count_if(log, [&](const std::string& line) {
            return line.starts_with("In Vesko-") && line.find(stage) != line.npos && line.find(where) != line.npos;
        });
    }
    std::string Program(const std::string& name) const {
        return m_Folder.Path(std::string(GPU_KERNEL_DIR) + "/" + name);
    }

private:
    // Declared first and so removed last, after the destructor has closed the library that lies in
    // it.
    TempFolder m_Folder;
    void* m_pLibrary;
    std::unique_ptr<EngineUser> m_pUser;
};

}  // namespace

class GPUPictures : public testing::TestWithParam<Asked> {};
// Most cases change one thing against First. Their names become parts of test names, so they have
// to be unique and made of letters and digits.
INSTANTIATE_TEST_SUITE_P(
    , GPUPictures,
    testing::Values(
        Asked{"First", 37, MODE_OUTPUT_16, [](EngineUser&) {}}, Asked{"Second", 39, MODE_OUTPUT_16, [](EngineUser&) {}},
        Asked{"Older", 37, MODE_OUTPUT_16, [](EngineUser&) {}, false, 22},
        Asked{"Low", 37, MODE_OUTPUT_16, [](EngineUser&) {}, true},
        Asked{"Turned", 37, MODE_OUTPUT_16, [](EngineUser& u) { u.record.usOrientation = 6; }},
        Asked{"BlackAndWhite", 37, MODE_OUTPUT_16, [](EngineUser& u) { u.record.usProcessMode = 1; }},
        Asked{"Enlarged", 37, MODE_OUTPUT_16, Resize<2000, 1500>}, Asked{"HighISO", 37, MODE_OUTPUT_16, SetISO<1600>},
        Asked{"Preview", 37, MODE_PREVIEW, Resize<300, 225>},
        Asked{"SecondHighISOPreview", 39, MODE_PREVIEW, [](EngineUser& u) { SetISO<800>(u), Resize<300, 225>(u); }},
        Asked{"Zoom", 37, MODE_ZOOM, ShowPart}, Asked{"SecondLoupe", 39, MODE_LOUPE, ShowPart},
        Asked{"Composed", 37, MODE_OUTPUT_16, [](EngineUser&) {}, false, 0, true},
        Asked{"SecondComposedPreview", 39, MODE_PREVIEW, Resize<300, 225>, false, 0, true}),
    [](const auto& asked) { return asked.param.name; });

// The processor's picture comes first and is the measure for the GPU's. Between the two everything
// is sent again and all memory of the engine is freed, so that the second picture cannot be put
// together from results of the first.
TEST_P(GPUPictures, LookLikeThoseOfTheProcessor) {
    TestGPU();
    const Asked& asked = GetParam();
    RealStages stages(asked.dataFormat, asked.low, asked.cameraType);
    EngineUser& user = stages.user;
    asked.change(user);
    std::vector<std::pair<std::vector<float>, std::vector<uint8_t>>> frames;  // of a series, with their calibration
    for (float time : {4000.f, 500.f}) {
        user.camera.exposureTime = time;
        stages.Photograph(PatchesScene(), 1);
        // A single picture uses just the exposure of 4000. A series adds one of an eighth of that,
        // and both are kept because the user holds only the last one.
        if (!asked.composed) break;
        frames.emplace_back(user.raw, user.calibration);
    }
    // Plays the series into the engine, counting frames from 1; the last one answers 2. Without a
    // series there are no frames and this does nothing. It is needed twice, because freeing all
    // memory also drops what was composed.
    const auto compose = [&] {
        for (uint16_t frame = 1; frame <= frames.size(); ++frame) {
            std::tie(user.raw, user.calibration) = frames[frame - 1u];
            EXPECT_EQ(user.Compose(frame, 2), frame == 2 ? 2 : 0);
        }
    };
    SetVersion(user);
    compose();
    ASSERT_EQ(user.Develop(asked.mode), 0);
    const std::vector<uint8_t> expected = user.output;

    int runs = 0;
    // Registered only after the processor's picture, so the count belongs to the GPU's. It proves
    // that the GPU was used; an unnoticed return to the processor would give equal pictures as
    // well.
    stages.Watch<FIPERequestZt7GPUCombineStageParam>([&](auto&, bool) { ++runs; });
    user.record.bUseGpu = 1;
    user.SendEverything();
    user.engine.freeDllMemory(E_FREE_DLL_ALL, user.record.usWindowId, EngineUser::ReturnBlock);
    compose();
    ASSERT_EQ(user.Develop(asked.mode), 0);
    EXPECT_EQ(runs, 2);  // told before and after
    ASSERT_EQ(user.output.size(), expected.size());

    // Of 16 bits the upper eight. Filters differ a little along edges.
    const size_t step = asked.mode == MODE_OUTPUT_16 ? 2 : 1;
    size_t others = 0;
    int sum = 0;
    // With 16 bits this visits bytes 1, 3, 5 and so on, the upper halves of little-endian samples;
    // with 8 bits it visits every byte.
    for (size_t i = step - 1; i < expected.size(); i += step) {
        const int difference = std::abs(expected[i] - user.output[i]);
        sum += difference;
        others += difference > 1;
    }
    const size_t samples = expected.size() / step;
    // At most one sample in twenty may be off by more than 1, and the mean difference may be at
    // most a half. For 202500 samples that is 10125 of them and a sum of 101250.
    EXPECT_LE(others, samples / 20);
    EXPECT_LE(static_cast<size_t>(sum), samples / 2);
}

TEST(GPUEngines, DevelopSideBySide) {
    InstalledEngine first("pellion_engine.dylib", 37), second("corvel_engine.dylib", 39);
    std::vector<uint8_t> pictures[2];
    for (int round = 0; round < 2; ++round) {
        for (InstalledEngine* engine : {&first, &second}) {
            ASSERT_EQ(engine->Develop(), 0);
            // The count is static and therefore shared by the users of both engines.
            EngineUser::sm_iBlocks = 12;  // the first has its six
            std::vector<uint8_t>& picture = pictures[engine == &second];
            if (round == 0) picture = engine->Picture();
            EXPECT_TRUE(engine->Picture() == picture);
            // Each engine gets ready once per develop and counts for itself: after round 0 both
            // say 1, after round 1 both say 2, whatever the other did in between.
            EXPECT_EQ(engine->TimesReady(), round + 1);
        }
    }
    // Two develops with a start and an end each.
    for (const char* stage : {"banana", "cherry", "melon", "orange"})
        EXPECT_EQ(first.Markers("GPU", stage), 4) << stage;
}

TEST(GPUEngines, LeaveItToTheProcessorWhenNoDeviceWillDo) {
    InstalledEngine engine("pellion_engine.dylib", 37);
    OpenCLLayer& layer = PretendGPU();
    layer.noDevice = true;
    EXPECT_EQ(engine.Develop(), 0);
    layer.noDevice = false;
    // Now there is a device, but with this little memory it is not taken. Together with the
    // develop before, that makes two runs on the processor and four markers.
    layer.memory = 1'000'000'000;
    EXPECT_EQ(engine.Develop(), 0);
    layer.memory = 0;
    EXPECT_EQ(engine.Markers("CPU", "orange"), 4);
    // The device is found now, so the earlier failures were not remembered.
    EXPECT_EQ(engine.Develop(), 0);
    EXPECT_EQ(engine.Markers("GPU", "orange"), 2);
}

TEST(GPUEngines, SayThatAProgramIsMissingOrBroken) {
    InstalledEngine engine("pellion_engine.dylib", 37);
    fs::rename(engine.Program("PNK2"), engine.Program("elsewhere"));
    // Unlike a missing device, a missing program is not covered up by the processor.
    EXPECT_EQ(engine.Develop(), -18);
    EXPECT_EQ(engine.Log().back(), "ERROR : Found cl file");
    // Enciphered as the engine expects it, but the source breaks off in the middle of a
    // declaration and cannot be built. Hence the answer differs from that for a missing file.
    std::ofstream(engine.Program("PNK2"), std::ios::binary) << Encipher("kernel void ApplyISOGain(");
    EXPECT_EQ(engine.Develop(), -19);
    // Replaces the broken program with the intact one. The same engine then has to work without
    // being loaded again.
    fs::rename(engine.Program("elsewhere"), engine.Program("PNK2"));
    EXPECT_EQ(engine.Develop(), 0);
}

TEST(GPUEngines, FailWithoutMemoryForTheirStages) {
    TestGPU();
    RealStages stages(37);
    SetVersion(stages.user);
    stages.user.record.bUseGpu = 1;
    // The watcher is told before the stage runs as well as after, so the stage finds its scratch
    // memory empty.
    stages.Watch<FIPERequestZt7GPUCombineStageParam>([](auto& request, bool) { request.m_Scratch = {}; });
    EXPECT_EQ(stages.user.Develop(MODE_OUTPUT_16), -19);
}

// Whichever call fails, the request says so, and the next one finds everything in order.
TEST(GPUEngines, GoOnAfterAFailureOfTheDevice) {
    InstalledEngine engine("corvel_engine.dylib", 39);
    OpenCLLayer& layer = PretendGPU();
    ASSERT_EQ(engine.Develop(), 0);
    const std::vector<uint8_t> picture = engine.Picture();
    // Counted in the second develop, because the first also searches for the device, which later
    // ones in the loop do not repeat.
    layer.calls = 0;
    ASSERT_EQ(engine.Develop(), 0);
    const int64_t calls = layer.calls;
    EXPECT_GT(calls, 300);
    // Tries calls 1, 3, 7, 15 and so on, each twice the last plus one. With over 300 calls that
    // reaches at least 255, dense at the beginning and without a run for each call.
    for (int64_t call = 1; call <= calls; call += call + 1) {
        // The count starts afresh, so failAt means a call within this develop.
        layer.calls = 0;
        layer.failAt = call;
        EXPECT_EQ(engine.Develop(), -19) << "call " << call;
        layer.failAt = 0;
        // Checked right after the failure, before another develop could hide buffers that were
        // left over.
        EXPECT_EQ(layer.buffers, 0) << "call " << call;
        ASSERT_EQ(engine.Develop(), 0) << "call " << call;
        ASSERT_TRUE(engine.Picture() == picture) << "call " << call;
    }
}

// Programs read the log: its lines are promises, odd ones and all.
class GPULog : public testing::Test {
protected:
    // What a develop adds to it, without what differs from machine to machine.
    std::string Develop(uint32_t mode = MODE_PREVIEW) {
        // The answer is ignored, because many callers make the develop fail and look only at the
        // log.
        m_Engine.Develop(mode);
        const std::vector<std::string> log = m_Engine.Log();
        std::string added;
        // The log is read from its beginning each time; the count of lines already seen leaves
        // just the new ones.
        for (; m_uiSeen < log.size(); ++m_uiSeen) {
            // Keeps the label and replaces the rest of the line, so that any platform name ends as
            // "platform_name 0 = ...". The line break that getline removed is added again.
            added += std::regex_replace(log[m_uiSeen], std::regex("((name|Name|name 0) = |PNK. : ).*"), "$1...") + "\n";
        }
        return added;
    }

    InstalledEngine m_Engine{"pellion_engine.dylib", 37};
    OpenCLLayer& m_Layer = PretendGPU();
    size_t m_uiSeen = 0;
};

TEST_F(GPULog, TellsHowADeviceIsFoundAndDevelops) {
    // The order of the steps below matters: once a device has been found the search is not logged
    // again, so all failures of the search come before the first success. The processor logs three
    // stages, the GPU also cherry.
    const std::string asked = "Get Structure GPU information in Vesko \n",
                      platform =
                          "GetPlatform : num_platform = 1\n"
                          "platform_name 0 = ...\n"
                          "GetPlatform : platform_id = 0\n",
                      processor =
                          "In Vesko-banana, CPU process start !!!! \n"
                          "In Vesko-banana, CPU process end !!!! \n"
                          "In Vesko-melon, CPU process start !!!! \n"
                          "In Vesko-melon, CPU process end !!!! \n"
                          "In Vesko-orange, CPU process start !!!! \n"
                          "In Vesko-orange, CPU process end !!!! \n",
                      device =
                          "Structure GPU information : device_id = 0\n"
                          "Structure GPU information : platform_id = 0\n"
                          "Structure GPU information : platform_vendor = a vendor\n"
                          "Structure GPU information : platform_version = 2.0\n"
                          "Structure GPU information : Driver_Version = 3.1\n"
                          "Structure GPU information : VRAM = 4096\n"
                          "In Vesko-banana (0), GPU process start \n"
                          "In Vesko-banana, loaded file : \n"
                          "In Vesko-banana, GPU process end !!!!\n"
                          "In Vesko-cherry , GPU process start !!!! \n"
                          "In Vesko-cherry, loaded file : \n"
                          "In Vesko-cherry, GPU process end !!!! \n"
                          "In Vesko-melon, GPU process start !!!! \n"
                          "In Vesko-melon, GPU process end !!!! \n"
                          "In Vesko-orange, GPU process start !!!! \n"
                          "Orange loaded file: PNK3 : ...\n"
                          "In Vesko-orange, GPU process end !!!! \n"
                          "*****   priPackageFinal(): Request complete   *****\n";
    m_Layer.noPlatform = true;  // as on a machine without OpenCL
    EXPECT_EQ(Develop(), asked + "GetPlatform error : status = -30\n" + processor);
    m_Layer.noPlatform = false;
    m_Layer.fails = "clGetPlatformIDs";
    EXPECT_EQ(Develop(), asked +
                             "OpenCL error!!!  : clGetPlatformIDs failed\n"
                             "clGetPlatformIDs failed\n"
                             "GetPlatform error : status = -5\n" +
                             processor);
    m_Layer.fails = "clGetContextInfo";
    EXPECT_EQ(Develop(), asked + platform +
                             "OpenCL error!!!  : clGetContextInfo(CL_CONTEXT_DEVICES) failed\n"
                             "GetDevice error : status = -5\n" +
                             processor);
    m_Layer.fails = nullptr;
    m_Layer.noDevice = true;
    EXPECT_EQ(Develop(), asked + platform +
                             "OpenCL error!!!  : clCreateContextFromType failed\n"
                             "CL_DEVICE_NOT_FOUND : status = -1\n"
                             "Cannot find GPU Device\n"
                             "GetContext error : status = -200\n" +
                             processor);
    m_Layer.noDevice = false;
    EXPECT_EQ(Develop(), asked + platform +
                             "devices.size = 1\n"
                             "device_id = 0\n"
                             "name = ...\n"
                             "vendorName = ...\n" +
                             device);
    // The second time on the GPU the lines about platform and device list are gone, while those
    // about the structure still come.
    EXPECT_EQ(Develop(), asked + device);
}

TEST_F(GPULog, TellsWhichStepFailed) {
    // The first text names the OpenCL call to fail, and a kernel behind it narrows that down to
    // the call made for this kernel. Mode, ISO and black and white are set where the default
    // preview would not get to the kernel or the message in question.
    struct {
        const char *call, *lines;
        uint32_t mode = MODE_PREVIEW;
        int iso = 100;
        bool blackAndWhite = false;
    } const cases[] = {
        {"clCreateCommandQueue", "ERROR : Banana clCreateCommandQueue failed: -6\n"},
        {"clCreateBuffer",
         "ERROR : [0] RGB2YUV_WB: CreateBuffer for clMemChromaIn\n"
         "ERROR : [0] RGB2YUV_WB: status=-6\n"},
        {"clFinish UnDoWB", "ERROR : UnDoWB: clFinish \nERROR : [0] UnDoWB: status=-5\n"},
        {"clCreateKernel CreateEdgeMap", "ERROR : CreateEdgeMap: CreateKernel \nERROR[0] : CreateEdgeMap: status=-6\n",
         MODE_PREVIEW, 400},
        {"clFinish CreateEdgeMap", "ERROR : CreateEdgeMap: clFinish \nERROR : [0]CreateEdgeMap: status=-5\n",
         MODE_PREVIEW, 400},
        {"clEnqueueReadBufferRect", "ERROR : [1] Get output of BilateralFilter: status=-5\n", MODE_OUTPUT_16},
        {"clSetKernelArg WeightFilter",
         "ERROR : WeightFilter: Set Kernel Argument \nERROR : [1] WeightFilter: status=-5\n", MODE_OUTPUT_16},
        {"clCreateCommandQueue UnDoWB", "cherry ERROR : clCreateCommandQueue failed: -6\n"},
        {"clCreateBuffer HighlightNeutralization",
         "ERROR : CCMRawBlending: CreateBuffer for clMemCCMRawBlending\nERROR : CCMRawBlending: status=-6\n",
         MODE_PREVIEW, 100, true},
        {"clCreateKernel BilateralFilterLuma",
         "ERROR : BilateralFilterLuma: Create Kernel \nERROR : BilateralFilterLuma: status=-6\n"},
        {"clCreateCommandQueue ApplyResidual", "OpenCL error!!!  : clCreateCommandQueue failed\n"},
        {"clFinish Zt7ColorMixing", "ERROR : Zt7Colormixing: clFinish \nERROR : Zt7Colormixing: status=-5\n",
         MODE_PREVIEW, 100, true},
        {"clCreateKernel rgb2lab_Image",
         "ERROR : Zt7 Stage3 with GPU: Zt7LCE_GPU_Lab Main: Fail in creating kernel object rgb2lab_Image\n"
         "ERROR: Stage 3 Main: Zt7LCE_GPU_Lab\n"},
        {"clFinish dwt_fwd_lift_not_sep_part2",
         "ERROR : Zt7LCE_GPU_Lab_DWT_FWD: Enqueue Kernel: DWT_FWD_Part2: status=-5\n"
         "ERROR : Zt7 Stage3 with GPU: Zt7LCE_GPU_Lab_DWT_Main: status=-5\n"
         "ERROR: Stage 3 Main: Zt7LCE_GPU_Lab\n"},
        {"clCreateKernel Zt7FillMonoIn", "Fail in creating kernel object Zt7FillMonoIn\n", MODE_PREVIEW, 800},
        {"clSetKernelArg kSharpenZt7LumaSharp",
         "ERROR : SharpenZt7: Set Kernel Argument \n"
         "ERROR : SharpenZt7: status=-5\n"
         "Fail  LumaSharpenZt7_GPU No \n"
         "ERROR : Sharpness Color& luma: status=-5\n"},
        {"clEnqueueReadBufferRect kSharpenZt7LumaSharp", "ERROR : Getout data of Luma/ColorSharpL: status=-5\n"},
    };
    for (const auto& c : cases) {
        // All cases share one engine, so these are set for each of them, or the settings of one
        // case would carry over to the next.
        m_Engine.User().SetISO(static_cast<float>(c.iso));
        m_Engine.User().record.usProcessMode = c.blackAndWhite;
        m_Layer.fails = c.call;
        const std::string log = Develop(c.mode);
        m_Layer.fails = nullptr;
        // Calls that create something fail with -6, others with -5. "clFinish CreateEdgeMap" gives
        // -5, because only the kernel's name has Create in it and "clCreate" is not found.
        const char* const status = std::strstr(c.call, "clCreate") ? "-6" : "-5";
        const std::string expected = c.lines + std::string("ERROR : GPU Process Error\nstatus = ") + status + "\n";
        // Compares the end of the log only, since stages before the failure log as usual. The
        // minimum keeps the start from wrapping around when the log is shorter than the text
        // expected.
        EXPECT_EQ(log.substr(log.size() - std::min(log.size(), expected.size())), expected) << c.call;
    }
}
