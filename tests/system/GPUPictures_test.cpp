#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <tuple>

#include "tests/Library/lib_ImageProc/Src/FIPEngine2/RealStages.h"
#include "tests/kit/TestGPU.h"

// Whoever asks for the GPU gets the picture that the processor makes, or a plain answer.

namespace {

namespace fs = std::filesystem;

struct Asked {
    const char* name;
    uint32_t dataFormat;
    uint32_t mode;
    void (*change)(EngineUser&);
    bool low = false;
    uint16_t cameraType = 0;
    bool composed = false;
    friend std::ostream& operator<<(std::ostream& out, const Asked& a) { return out << a.name; }
};

template <int cols, int rows>
void Resize(EngineUser& user) {
    user.record.usWidth = cols;
    user.record.usHeight = rows;
}
void ShowPart(EngineUser& user) {
    tagAdjustmentParameters& record = user.record;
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

void SetVersion(EngineUser& user) {
    const auto& version = user.camera.header.processVersion;
    user.record.ullProcessVersion = ProcessVersion(version[0], version[1], version[2], version[3]);
}

// An engine with its programs, installed in a folder of its own.
class InstalledEngine {
public:
    InstalledEngine(const std::string& name, uint32_t dataFormat) {
        PretendGPU();
        fs::copy(PRODUCT_DIR "/Sensor/" + name, m_Folder.Path());
        fs::copy(PRODUCT_DIR "/Sensor/" + std::string(GPU_KERNEL_DIR), m_Folder.Path(GPU_KERNEL_DIR));
        fs::create_directories(m_Folder.Path("Jörg/tmp"));
        m_pLibrary = dlopen(m_Folder.Path(name).c_str(), RTLD_NOW);
        if (!m_pLibrary) throw std::runtime_error(dlerror());
        m_pUser = std::make_unique<EngineUser>(EntriesOf(m_pLibrary), dataFormat);
        tagDllCapabilityData capability;
        EXPECT_EQ(m_pUser->engine.initialize(ENGINE_HANDSHAKE, &capability, m_Folder.Path("Jörg/tmp/").c_str()), 0);
        SetVersion(*m_pUser);
        m_pUser->record.usWidth = 224;
        m_pUser->record.usHeight = 168;
        m_pUser->record.bUseGpu = 1;
    }
    ~InstalledEngine() {
        m_pUser.reset();
        EXPECT_EQ(dlclose(m_pLibrary), 0);
    }
    InstalledEngine(const InstalledEngine&) = delete;

    // The answer to a preview of which nothing is known yet.
    int Develop() {
        m_pUser->engine.freeDllMemory(E_FREE_DLL_WINDOW_KEEP_BLOCKS, m_pUser->record.usWindowId, nullptr);
        m_pUser->SendEverything();
        return m_pUser->Develop(MODE_PREVIEW);
    }
    const std::vector<uint8_t>& Picture() const { return m_pUser->output; }
    // What the GPU log says, without the times.
    std::vector<std::string> Log() const {
        std::vector<std::string> lines;
        for (const auto& entry : fs::directory_iterator(m_Folder.Path("Jörg"))) {
            if (!entry.path().filename().string().starts_with("GPU_Processing_Log_")) continue;
            std::ifstream file(entry.path());
            constexpr size_t kTime = sizeof "12/31/26 12:00:00";
            for (std::string line; std::getline(file, line);)
                lines.push_back(line.substr(std::min(kTime, line.size())));
        }
        return lines;
    }
    // How often a stage began and ended there.
    int64_t Markers(const char* where, const char* stage) const {
        const std::vector<std::string> log = Log();
        return std::ranges::count_if(log, [&](const std::string& line) {
            return line.starts_with("In Vesko-") && line.find(stage) != line.npos && line.find(where) != line.npos;
        });
    }
    std::string Program(const std::string& name) const {
        return m_Folder.Path(std::string(GPU_KERNEL_DIR) + "/" + name);
    }

private:
    TempFolder m_Folder;
    void* m_pLibrary;
    std::unique_ptr<EngineUser> m_pUser;
};

}  // namespace

class GPUPictures : public testing::TestWithParam<Asked> {};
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
        if (!asked.composed) break;
        frames.emplace_back(user.raw, user.calibration);
    }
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
    for (size_t i = step - 1; i < expected.size(); i += step) {
        const int difference = std::abs(expected[i] - user.output[i]);
        sum += difference;
        others += difference > 1;
    }
    const size_t samples = expected.size() / step;
    EXPECT_LE(others, samples / 20);
    EXPECT_LE(static_cast<size_t>(sum), samples / 2);
}

TEST(GPUEngines, DevelopSideBySide) {
    InstalledEngine first("pellion_engine.dylib", 37), second("corvel_engine.dylib", 39);
    std::vector<uint8_t> pictures[2];
    for (int round = 0; round < 2; ++round) {
        for (InstalledEngine* engine : {&first, &second}) {
            ASSERT_EQ(engine->Develop(), 0);
            EngineUser::sm_iBlocks = 12;  // the first has its six
            std::vector<uint8_t>& picture = pictures[engine == &second];
            if (round == 0) picture = engine->Picture();
            EXPECT_TRUE(engine->Picture() == picture);
        }
    }
    for (const char* stage : {"banana", "cherry", "melon", "orange"})
        EXPECT_EQ(first.Markers("GPU", stage), 4) << stage;
}

TEST(GPUEngines, LeaveItToTheProcessorWhenNoDeviceWillDo) {
    InstalledEngine engine("pellion_engine.dylib", 37);
    OpenCLLayer& layer = PretendGPU();
    layer.noDevice = true;
    EXPECT_EQ(engine.Develop(), 0);
    layer.noDevice = false;
    layer.memory = 1'000'000'000;
    EXPECT_EQ(engine.Develop(), 0);
    layer.memory = 0;
    EXPECT_EQ(engine.Markers("CPU", "orange"), 4);
    EXPECT_EQ(engine.Develop(), 0);
    EXPECT_EQ(engine.Markers("GPU", "orange"), 2);
}

TEST(GPUEngines, SayThatAProgramIsMissingOrBroken) {
    InstalledEngine engine("pellion_engine.dylib", 37);
    fs::rename(engine.Program("PNK2"), engine.Program("elsewhere"));
    EXPECT_EQ(engine.Develop(), -18);
    EXPECT_EQ(engine.Log().back(), "ERROR : Found cl file");
    std::ofstream(engine.Program("PNK2"), std::ios::binary) << Encipher("kernel void ApplyISOGain(");
    EXPECT_EQ(engine.Develop(), -19);
    fs::rename(engine.Program("elsewhere"), engine.Program("PNK2"));
    EXPECT_EQ(engine.Develop(), 0);
}

// Whichever call fails, the request says so, and the next one finds everything in order.
TEST(GPUEngines, GoOnAfterAFailureOfTheDevice) {
    InstalledEngine engine("corvel_engine.dylib", 39);
    OpenCLLayer& layer = PretendGPU();
    ASSERT_EQ(engine.Develop(), 0);
    const std::vector<uint8_t> picture = engine.Picture();
    layer.calls = 0;
    ASSERT_EQ(engine.Develop(), 0);
    const int64_t calls = layer.calls;
    EXPECT_GT(calls, 300);
    for (int64_t call = 1; call <= calls; call += call + 1) {
        layer.calls = 0;
        layer.failAt = call;
        EXPECT_EQ(engine.Develop(), -19) << "call " << call;
        layer.failAt = 0;
        EXPECT_EQ(layer.buffers, 0) << "call " << call;
        ASSERT_EQ(engine.Develop(), 0) << "call " << call;
        ASSERT_TRUE(engine.Picture() == picture) << "call " << call;
    }
}
