/*
 * Loads engine libraries at run time, develops previews with them and unloads them, checking that
 * this leaves no traces. Creating a LoadedEngine loads and starts a library and destroying it
 * undoes both, so the tests steer a library's life through scope alone. Pictures are copied out
 * and compared between repeated loads, and between an engine alone and one beside another. A
 * separate test checks which names the built libraries export.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/Process.h"
#include "tests/kit/TempFolder.h"

namespace {

// An engine library as the plug-in has it: loaded, begun, ended, unloaded.
class LoadedEngine {
public:
    // RTLD_NOW resolves symbols while loading, so a missing one fails here and not during a
    // preview. If this constructor throws, the destructor does not run, so a null handle never
    // reaches dlclose.
    LoadedEngine(const char* path, uint32_t dataFormat) : m_sPath(path), m_pLibrary(dlopen(path, RTLD_NOW)) {
        if (!m_pLibrary) throw std::runtime_error(dlerror());
        m_pUser = std::make_unique<EngineUser>(EntriesOf(m_pLibrary), dataFormat);
        m_pUser->record.usWidth = 224;
        m_pUser->record.usHeight = 168;
        tagDllCapabilityData capability;
        EXPECT_EQ(m_pUser->engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str()), 0);
    }
    ~LoadedEngine() {
        // The user works through entry points inside the library, so it has to go before dlclose
        // unmaps that code.
        m_pUser.reset();
        EXPECT_EQ(dlclose(m_pLibrary), 0);
        // RTLD_NOLOAD yields a handle just for a library that is already loaded, so null proves
        // that the last reference is gone.
        EXPECT_EQ(dlopen(m_sPath, RTLD_NOW | RTLD_NOLOAD), nullptr) << "still loaded";
    }
    LoadedEngine(const LoadedEngine&) = delete;

    std::vector<uint8_t> Preview() {
        EXPECT_EQ(m_pUser->Develop(MODE_PREVIEW), 0);
        return m_pUser->output;
    }

private:
    // Declared first and so destroyed last: the folder stays until the library is unloaded.
    TempFolder m_Spill;
    const char* m_sPath;
    void* m_pLibrary;
    std::unique_ptr<EngineUser> m_pUser;
};

TEST(LoadedEngines, LeaveNothingBehind) {
    for (auto [path, format] : {std::pair(PELLION_STANDIN, 37u), std::pair(CORVEL_STANDIN, 39u)}) {
        const size_t threads = ThreadCount();
        std::vector<uint8_t> first;
        for (int i = 0; i < 3; ++i) {
            // The temporary dies at the end of this statement, so the threads below are counted
            // after the unload.
            std::vector<uint8_t> picture = LoadedEngine(path, format).Preview();
            if (first.empty()) first = picture;
            EXPECT_EQ(picture, first);
            EXPECT_EQ(ThreadCount(), threads);
        }
    }
}

TEST(LoadedEngines, ShowTheirEntries) {
    for (const char* path : {PRODUCT_DIR "/Sensor/pellion_engine.dylib", PRODUCT_DIR "/Sensor/corvel_engine.dylib"}) {
        void* library = dlopen(path, RTLD_NOW);
        ASSERT_TRUE(library) << dlerror();
        for (const char* name : {"initialize",
                                 "queryAllocationSize",
                                 "requestEstimate",
                                 "requestProcess",
                                 "querySelfAdjustment",
                                 "requestCompose",
                                 "requestProcess_quickdisplay",
                                 "callBackProcess",
                                 "freeDllMemory",
                                 "finalize",
                                 "SetDllCapabilityData",
                                 "getSurfaceSizeNumber",
                                 "ReturnSurfaces",
                                 "IsFreshStart",
                                 "RemoveAllObjectsFromSurface",
                                 "PreNewWidnow",
                                 "UnderstandingConfirmation",
                                 "main",
                                 "uiMemSize",
                                 "openCLApp",
                                 "contex_initialized"}) {
            void* entry = dlsym(library, name);
            Dl_info where = {};
            // dlsym also searches the libraries this one depends on, so finding a name is not
            // enough: dladdr has to report this very file as its home.
            EXPECT_TRUE(entry && dladdr(entry, &where) && std::string(where.dli_fname) == path) << name;
        }
        dlclose(library);
    }
}

TEST(LoadedEngines, DoNotDisturbEachOther) {
    const std::vector<uint8_t> pellion = LoadedEngine(PELLION_STANDIN, 37).Preview();
    const std::vector<uint8_t> corvel = LoadedEngine(CORVEL_STANDIN, 39).Preview();
    LoadedEngine first(PELLION_STANDIN, 37), second(CORVEL_STANDIN, 39);
    EXPECT_EQ(first.Preview(), pellion);
    // The member is static and so shared by both users. It changes after the first engine has run
    // and before the second has.
    EngineUser::sm_iBlocks = 12;  // the first has its six
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(first.Preview(), pellion);
        EXPECT_EQ(second.Preview(), corvel);
    }
}

}  // namespace
