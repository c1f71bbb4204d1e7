/*
 * Runs the import plug-in against a simulated host and a scripted engine, and checks that an
 * import yields a whole picture or none and gives back what it borrowed. TestApp plays the user:
 * its overrides answer the dialogs and go through ShowWindow, where a test can let the host
 * interfere. Host calls reach the plug-in through gApp, since the host's callbacks are plain
 * function pointers. An import goes through prepare, start, continue, finish and finalize; lent
 * surfaces, blocks in use and open windows are counted to find leftovers.
 */
#include "cross/ImportPluginInterface.h"

#include <gmock/gmock.h>

#include <functional>

#include "platform/host/HostDescriptors.h"
#include "platform/host/HostMemory.h"
#include "platform/host/ImportHost.h"
#include "platform/surfacebroker/SurfaceTest.h"
#include "tests/kit/ScriptedPlugin.h"

namespace {

constexpr int Width = 15, Height = 12;

// A host call that fails: counts down, and refuses once at 0.
int gCallsToRefusal = -1;
// At -1 nothing is refused. From 2, two calls pass and the third is refused and leaves -1, so
// later calls pass again, and a negative value tells that the refusal took place.
bool Refuse() { return gCallsToRefusal >= 0 && gCallsToRefusal-- == 0; }
int32_t gBufferSpace;
constexpr uint8_t Dirt = 0xA5;  // what fresh memory holds

// The plug-in with a user who always takes the same picture.
class TestApp : public ImportPluginInterface {
public:
    TestApp(const TempFolder& folder) : ImportPluginInterface(folder.Path("")), m_folder(folder) {}
    // Ends the import while the overrides are still in place; during the destructor of the base
    // class, virtual calls no longer reach them.
    ~TestApp() override { EndImport(); }

    int answer = 0;  // of the develop dialog; other than 0: the user cancels
    bool fails = false;
    int progressWindows = 0;
    std::vector<eKeyId> messages;
    std::function<void()> hostEvents;  // what the host does while one of our windows is open

protected:
    int StartWindows() override {
        started = true;
        return 0;
    }
    void EndWindows() override {
        EXPECT_EQ(openWindows, 0);
        started = false;
    }
    int LocaleInit() override { return 0; }
    int DoFileSelect(std::string& path) override {
        // The name has a letter outside ASCII, to follow it from the file system into the UTF-16
        // name of the document.
        path = m_folder.Path("Jürgen.vrf");
        ShowWindow();
        return SetFile2ImageProcess(path);
    }
    int GetFillLight(int& baseSetting, float& fillLight, ImageProcess&) override {
        // Plays a failure inside the window toolkit. The exception must end in PluginMain as an
        // answer, because the caller is the host.
        if (fails) throw std::runtime_error("the toolkit is out of order");
        baseSetting = E_BASE_CAPTURE;
        fillLight = 0.7f;
        ShowWindow();
        return answer;
    }
    int ShowProgress(bool show) override {
        progressWindows += show;
        ShowWindow();
        return 0;
    }
    void SetProgressCallback(ImageProcess&) override {}
    void ShowMessage(eKeyId text) override {
        messages.push_back(text);
        ShowWindow();
    }
    void ShowAbout() override { ShowWindow(); }
    std::string GetTempDirectory() override { return m_folder.Path("Temp"); }

private:
    void ShowWindow() {
        EXPECT_TRUE(started);
        // Only the outermost window triggers the host's events. These may open a window
        // themselves, such as the About box, and would otherwise call each other without end.
        if (openWindows++ == 0 && hostEvents) hostEvents();
        --openWindows;
    }

    const TempFolder& m_folder;
    bool started = false;
    int openWindows = 0;
};
TestApp* gApp;

// Another import of the same host.
struct SecondImport {
    // Starts from a copy of the first import's record but with a data handle of its own. Without
    // descriptors it can't touch the action that the first one records.
    explicit SecondImport(const ImportHost& host) : record(host.record) { record.descriptors = nullptr; }
    ~SecondImport() {
        HostHandles.dispose(data);
        HostHandles.dispose(record.profile);
    }
    int16_t Call(int16_t step) {
        int16_t result = 0;
        gApp->PluginMain(step, &record, &data, &result);
        return result;
    }
    AcquireRecord record;
    HostHandle data = nullptr;
};

class ImportTest : public testing::Test, protected ScriptedPlugin {
protected:
    ImportTest() : app(folder) {
        engine->columns = Width;
        engine->rows = Height;
        TakePicture(folder, "Jürgen.vrf");
        gApp = &app;
    }

    int LentSurfaces() {
        const UnManagedDll broker(PRODUCT_DIR "/surfacebroker.dylib");
        return reinterpret_cast<SurfaceTestEntry*>(broker.Find("SurfaceTest"))()->lent;
    }

    int16_t Import() {
        documents.clear();
        return host.Import(documents);
    }

    // Whether all samples came over, inverted or not.
    static bool IsWhole(const ImportedDocument& document, bool inverted = false) {
        if (document.width != Width || document.height != Height || document.planes.size() != 4) return false;
        // Samples have 16 bits and lie plane after plane, 180 to a plane: i = 200 is plane 1, row
        // 13 % 12 = 1, column 5. The fourth plane is 0xFFFF throughout, and the first three hold
        // the engine's channels in reverse order, 2 - plane.
        for (int i = 0; i < 4 * Height * Width; ++i) {
            const int plane = i / (Height * Width), y = i / Width % Height, x = i % Width;
            uint16_t sample = 0;
            std::memcpy(&sample, &document.planes[static_cast<size_t>(plane)][2 * static_cast<size_t>(y * Width + x)],
                        2);
            const uint16_t expected = plane == 3 ? 0xFFFF : EngineScript::Sample(x, y, 2 - plane);
            if (sample != (inverted ? static_cast<uint16_t>(~expected) : expected)) return false;
        }
        return true;
    }

    // Declared before host and so destroyed after it, which leaves the callback a live plug-in for
    // as long as the host exists.
    TestApp app;
    ImportHost host{+[](int16_t step, AcquireRecord* record, HostHandle* data, int16_t* result) {
        gApp->PluginMain(step, record, data, result);
    }};
    std::vector<ImportedDocument> documents;
};

TEST_F(ImportTest, GivesTheEditorThePictureAndWhatIsKnownOfIt) {
    ASSERT_EQ(Import(), 0);
    ASSERT_EQ(documents.size(), 1u);
    EXPECT_TRUE(IsWhole(documents[0]));
    EXPECT_EQ(documents[0].name, u"Jürgen.vrf");
    EXPECT_GT(documents[0].profile.size(), 128u);
    EXPECT_GT(documents[0].exif.size(), 100u);
    EXPECT_EQ(host.record.horizontalResolution, 300 << 16);
    EXPECT_EQ(app.progressWindows, 1);
    EXPECT_EQ(LentSurfaces(), 0);

    const EngineCall& develop = *std::ranges::find(engine->calls, "requestProcess", &EngineCall::entry);
    // The 0.7 of the dialog reaches the engine as a fraction with the numerator 7.
    EXPECT_EQ(develop.record.srColorFillLight.iNumerator, 7);
}

TEST_F(ImportTest, StripsAreAsHighAsTheHostHasRoom) {
    // Static, so that the lambdas can use them without a capture and still serve as function
    // pointers.
    static int strips;
    static int16_t (*advance)();
    advance = host.record.advanceState;
    host.record.advanceState = [] { return ++strips, advance(); };
    static BufferSuite buffers = HostBuffers;
    buffers.space = [] { return gBufferSpace; };
    host.record.buffers = &buffers;
    // The results fit a strip height of the free rows less 300, but at least one row: 305 leave 5,
    // and 12 rows in strips of 5 make 3 strips for each of the four planes. From 312 on, a plane
    // goes over in one strip.
    for (const auto& [rows, expected] : {std::pair{0, 12}, {301, 12}, {305, 3}, {312, 1}, {10000, 1}}) {
        strips = 0;
        gBufferSpace = rows * 2 * Width;
        ASSERT_EQ(Import(), 0);
        EXPECT_TRUE(IsWhole(documents.at(0)));
        EXPECT_EQ(strips, 4 * expected) << rows;
    }
}

// Whatever the host refuses, the document is whole or there is none, and nothing stays behind.
TEST_F(ImportTest, OutlivesAnyRefusalOfTheHost) {
    static AcquireRecord willing;
    willing = host.record;
    static HandleSuite handles = HostHandles;
    // Filled with Dirt rather than zeros, so that a plug-in relying on cleared memory fails here.
    handles.make = [](int32_t size) {
        return Refuse() ? nullptr : MakeHandle(std::vector<uint8_t>(static_cast<size_t>(size), Dirt));
    };
    handles.lock = [](HostHandle handle) {
        // Refused its own data later than at the first step, the plug-in can't tidy up: that the host must not do.
        uint8_t* bytes = HostHandles.lock(handle);
        // A block of the size of Globals whose byte 7 has changed was already set up by the
        // plug-in. Locking it is neither refused nor counted, as inUse is tested before Refuse.
        const bool inUse = HostHandles.size(handle) == sizeof(Globals) && bytes[7] != Dirt;
        return !inUse && Refuse() ? nullptr : bytes;
    };
    static BufferSuite buffers = HostBuffers;
    buffers.allocate = [](int32_t size, HostBuffer* buffer) -> int16_t {
        return Refuse() ? static_cast<int16_t>(HostMemoryShort) : HostBuffers.allocate(size, buffer);
    };
    buffers.lock = [](HostBuffer buffer) { return Refuse() ? nullptr : HostBuffers.lock(buffer); };
    static DescriptorSuite descriptors = HostDescriptors;
    descriptors.openWriter = [] { return Refuse() ? nullptr : HostDescriptors.openWriter(); };
    host.record.handles = &handles;
    host.record.buffers = &buffers;
    host.descriptors.suite = &descriptors;
    host.record.advanceState = [] { return Refuse() ? static_cast<int16_t>(-36) : willing.advanceState(); };

    int failed = 0;
    // Refuses the first of the host's calls, then the second, and so on, until an import ends
    // before the countdown does; by then each call has had its turn. The limit of 100 keeps a
    // fault from looping forever.
    for (int call = 0;; ++call) {
        ASSERT_LT(call, 100);
        gCallsToRefusal = call;
        host.record.wantFinalize = true;  // this host ends every import properly
        const int16_t answer = Import();
        const bool refused = std::exchange(gCallsToRefusal, -1) < 0;
        EXPECT_EQ(documents.size(), answer == 0 ? 1u : 0u) << call;
        if (answer == 0) {
            EXPECT_TRUE(IsWhole(documents.at(0))) << call;
        }
        failed += answer != 0;
        // The recorded action is the host's to dispose of. Left in place, it would be there for
        // the next import to play back and would count as a block in use.
        HostHandles.dispose(std::exchange(host.descriptors.descriptor, nullptr));
        EXPECT_EQ(HostBlocksInUse(), 0) << call;
        EXPECT_EQ(LentSurfaces(), 0) << call;
        if (!refused) break;
    }
    // Some refusals cost only an extra, and the picture still comes. At least four must stop the
    // import, or the refusals didn't reach the calls it depends on.
    EXPECT_GE(failed, 4);
}

TEST_F(ImportTest, DoesWithoutWhatAHostLacks) {
    const AcquireRecord full = host.record;
    const struct {
        const char* what;
        void (*take)(AcquireRecord&);
        int16_t answer;
    } cases[] = {
        {"progress", [](AcquireRecord& record) { record.progress = nullptr; }, 0},
        {"abort test", [](AcquireRecord& record) { record.abort = nullptr; }, 0},
        {"properties", [](AcquireRecord& record) { record.properties = nullptr; }, 0},
        {"descriptors", [](AcquireRecord& record) { record.descriptors = nullptr; }, 0},
        {"a last step", [](AcquireRecord& record) { record.canFinalize = false; }, 0},
        {"advance-state", [](AcquireRecord& record) { record.advanceState = nullptr; }, HostCancelled},
        {"buffers", [](AcquireRecord& record) { record.buffers = nullptr; }, HostCancelled},
        {"handles", [](AcquireRecord& record) { record.handles = nullptr; }, HostMemoryShort},
    };
    for (const auto& [what, take, answer] : cases) {
        host.record = full;
        take(host.record);
        EXPECT_EQ(Import(), answer) << what;
        EXPECT_EQ(LentSurfaces(), 0) << what;
    }
}

TEST_F(ImportTest, GivesEverythingBackWhenItEndsEarly) {
    app.answer = 1;
    EXPECT_EQ(Import(), HostCancelled);
    EXPECT_EQ(LentSurfaces(), 0);
    app.answer = 0;
    app.fails = true;
    EXPECT_EQ(Import(), HostFailure);
    EXPECT_EQ(LentSurfaces(), 0);
    app.fails = false;
    EXPECT_TRUE(app.messages.empty());  // who cancels knows it
    for (const int failure : {-14, -13}) {
        engine->steps = {{failure, 0}};
        EXPECT_EQ(Import(), HostCancelled);
        EXPECT_EQ(LentSurfaces(), 0);
    }
    EXPECT_THAT(app.messages, testing::ElementsAre(TextCannotOpen, TextMemoryShort));
    // In silent playback the import still fails, but no third message may appear.
    host.descriptors.playDialog = DescriptorParameters::Silent;
    EXPECT_EQ(Import(), HostCancelled);
    EXPECT_EQ(app.messages.size(), 2u);

    // The host may forget an import that it has begun.
    engine->steps = {};
    // The count is 1 in the second round too, so what a forgotten import borrowed doesn't add up
    // with the next one.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(host.Call(ImportPrepare), 0);
        EXPECT_EQ(LentSurfaces(), 1);
        host.EndOfImport();
    }
}

TEST_F(ImportTest, GoesOnWhenTheHostBeginsAnotherMeanwhile) {
    SecondImport second(host);
    int windows = 0;
    app.hostEvents = [&] {
        // Whichever window is open, the second import gets only its About box. The other steps are
        // turned down, and no data handle is made for them.
        ++windows;
        EXPECT_EQ(second.Call(ImportAbout), 0);
        for (int16_t step = ImportStart; step <= ImportFinalize; ++step) {
            EXPECT_EQ(second.Call(step), HostCancelled) << "step " << step << " at window " << windows;
        }
        EXPECT_EQ(second.data, nullptr);
    };
    ASSERT_EQ(Import(), 0);
    EXPECT_TRUE(IsWhole(documents.at(0)));
    host.About();
    engine->steps = {{-14, 0}};
    EXPECT_EQ(Import(), HostCancelled);
    EXPECT_EQ(app.messages.size(), 1u);
    // Four windows of the whole import (file, fill light, progress on and off), one About box, and
    // for the failed import the same four and its message.
    EXPECT_EQ(windows, 4 + 1 + 5);
}

TEST_F(ImportTest, EndsWithTheProgramUnlessAWindowIsOpen) {
    // Called from within a window, this changes nothing: the surface is still lent after both
    // steps. The call outside of a window then gives it back.
    app.hostEvents = [this] { app.EndAtExit(); };
    EXPECT_EQ(host.Call(ImportPrepare), 0);
    EXPECT_EQ(host.Call(ImportStart), 0);
    EXPECT_EQ(LentSurfaces(), 1);
    app.EndAtExit();
    EXPECT_EQ(LentSurfaces(), 0);
}

// Of two that are open, the host may have dropped the first. What it still asks of it doesn't concern the other.
TEST_F(ImportTest, KeepsItsPictureFromOthers) {
    ASSERT_EQ(host.Call(ImportPrepare), 0);
    {
        SecondImport refused(host);
        for (const ImportStep step : {ImportStart, ImportContinue}) EXPECT_EQ(refused.Call(step), HostCancelled);
        for (const ImportStep step : {ImportFinish, ImportFinalize}) refused.Call(step);
        // For a host without a last step, Finish is the end of an import, and this too may end
        // only the caller's own.
        refused.record.canFinalize = false;
        refused.Call(ImportFinish);
    }
    host.About();
    ASSERT_EQ(host.Call(ImportStart), 0);

    SecondImport second(host);
    ASSERT_EQ(second.Call(ImportPrepare), 0);
    // The second Prepare took over, so further steps of the first import are refused, and its
    // Finalize must not end the second one.
    for (const ImportStep step : {ImportContinue, ImportStart}) EXPECT_EQ(host.Call(step), HostCancelled);
    host.Call(ImportFinalize);
    EXPECT_EQ(second.Call(ImportStart), 0);
    EXPECT_EQ(second.Call(ImportFinalize), 0);
    EXPECT_EQ(LentSurfaces(), 0);
    EXPECT_TRUE(app.messages.empty());
}

TEST_F(ImportTest, SaysWhichOfItsPartsIsMissing) {
    for (const char* name : {"huffcodec.dylib", "surfacebroker.dylib", "Sensor"}) {
        // Moved back at the end of each round, so that one part is missing at a time.
        std::filesystem::rename(folder.Path(name), folder.Path("elsewhere"));
        testing::internal::CaptureStderr();
        EXPECT_EQ(Import(), HostCancelled);
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(name));
        std::filesystem::rename(folder.Path("elsewhere"), folder.Path(name));
    }
}

TEST_F(ImportTest, UnknownStepsDoNothing) {
    EXPECT_EQ(host.Call(static_cast<ImportStep>(6)), 0);
    int16_t result = 7;
    app.PluginMain(ImportAbout, nullptr, nullptr, &result);
    EXPECT_EQ(result, 7);
}

// A list of pictures as the plug-in records them, each with its mode and whether it is inverted.
HostHandle Action(std::initializer_list<std::pair<const char (&)[5], bool>> pictures) {
    const DescriptorSuite& suite = HostDescriptors;
    HostHandle object = nullptr, list = nullptr;
    DescriptorWriter writer = suite.openWriter();
    suite.putCount(writer, FourCharacters("mulK"), static_cast<uint32_t>(pictures.size()));
    for (const auto& [mode, inverted] : pictures) {
        DescriptorWriter picture = suite.openWriter();
        suite.putUnitFloat(picture, FourCharacters("Vrtc"), FourCharacters("#Pxl"), 256);
        suite.putUnitFloat(picture, FourCharacters("Hrzn"), FourCharacters("#Pxl"), 256);
        suite.putEnumerated(picture, FourCharacters("Md  "), FourCharacters("grmT"), FourCharacters(mode));
        // Written only when true, as the plug-in does it, because the tests compare whole actions
        // byte for byte.
        if (inverted) suite.putBoolean(picture, FourCharacters("Invr"), true);
        suite.closeWriter(picture, &object);
        suite.putObject(writer, FourCharacters("mulK"), FourCharacters("mulS"), object);
        HostHandles.dispose(object);
    }
    suite.closeWriter(writer, &list);
    // The caller owns this handle and must dispose of it or hand it to the host.
    return list;
}

TEST_F(ImportTest, ActionsAreRecordedAndPlayedBack) {
    ASSERT_EQ(Import(), 0);
    HostHandle single = Action({{"rgbC", false}});
    ASSERT_TRUE(host.descriptors.descriptor);
    EXPECT_EQ(host.descriptors.descriptor->bytes, single->bytes);
    HostHandles.dispose(single);

    // Three pictures without a window, the second inverted; played back they make the same action again.
    HostHandle action = Action({{"rgbC", false}, {"rgbC", true}, {"rgbC", false}});
    // Copied before the handle passes to the host, where the import records a new action in its
    // place.
    const std::vector<uint8_t> played = action->bytes;
    HostHandles.dispose(std::exchange(host.descriptors.descriptor, action));
    host.descriptors.playDialog = DescriptorParameters::Never;
    app.progressWindows = 0;
    ASSERT_EQ(Import(), 0);
    ASSERT_EQ(documents.size(), 3u);
    for (size_t i = 0; i < 3; ++i) EXPECT_TRUE(IsWhole(documents[i], i == 1)) << i;
    EXPECT_EQ(app.progressWindows, 0);
    EXPECT_EQ(host.descriptors.descriptor->bytes, played);

    host.record.canReadBack = false;  // such a host gets its pictures as they are
    ASSERT_EQ(Import(), 0);
    EXPECT_TRUE(IsWhole(documents.at(1)));
}

TEST_F(ImportTest, ForgetsAnActionWhenToldTo) {
    HostHandles.dispose(std::exchange(host.descriptors.descriptor, Action({{"rgbC", true}, {"indX", true}})));
    // The steps are called by hand because the test changes the plug-in's data between two
    // pictures.
    HostHandle data = nullptr;
    int16_t result = 0;
    const auto call = [&](ImportStep step) {
        app.PluginMain(step, &host.record, &data, &result);
        EXPECT_EQ(result, 0) << step;
    };
    for (ImportStep step : {ImportPrepare, ImportStart, ImportFinish}) call(step);
    EXPECT_TRUE(host.record.acquireAgain);
    HostHandles.dispose(std::exchange(host.record.profile, nullptr));
    // Set between the pictures, this drops the rest of the action: the next picture is plain RGB
    // instead of the inverted indexed one, and the action recorded at the end has a single entry.
    reinterpret_cast<Globals*>(HostHandles.lock(data))->reset = true;
    for (ImportStep step : {ImportStart, ImportFinish}) call(step);
    EXPECT_FALSE(host.record.acquireAgain);
    EXPECT_EQ(host.record.imageMode, AcquireRecord::RGB);
    call(ImportFinalize);
    HostHandle single = Action({{"rgbC", false}});
    EXPECT_EQ(host.descriptors.descriptor->bytes, single->bytes);
    HostHandles.dispose(single);
    // The test played the host here, so it also frees the handles that a host would.
    HostHandles.dispose(data);
    HostHandles.dispose(std::exchange(host.descriptors.descriptor, nullptr));
    host.EndOfImport();
    EXPECT_EQ(HostBlocksInUse(), 0);
}

TEST_F(ImportTest, ActionsMayHoldAnything) {
    // Modes of other plug-ins, and a list that is shorter than it says.
    HostHandle action = Action({{"indX", false}, {"what", false}});
    // Only two entries stand behind the raised count, and the import ends after a third document
    // instead of going on to the number claimed.
    action->bytes[12] = 60;
    HostHandles.dispose(std::exchange(host.descriptors.descriptor, action));
    ASSERT_EQ(Import(), 0);
    ASSERT_EQ(documents.size(), 3u);
    EXPECT_EQ(documents[0].planes.size(), 2u);
    EXPECT_TRUE(IsWhole(documents[1]));

    std::vector<uint8_t>& recorded = host.descriptors.descriptor->bytes;
    recorded.resize(recorded.size() - 3);
    EXPECT_EQ(Import(), 0);
}

}  // namespace
