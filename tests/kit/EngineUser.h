#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <vector>

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Qel_Zt7_DLL/EngineLibrary.h"
#include "interface/EngineInterface.h"
#include "tools/camera/SyntheticCamera.h"

// The entries of an engine, linked or loaded.
struct EngineEntries {
    std::function<InitializeEntry> initialize;
    std::function<RequestProcessEntry> requestProcess;
    std::function<QuerySelfAdjustmentEntry> querySelfAdjustment;
    std::function<RequestComposeEntry> requestCompose;
    std::function<RequestQuickDisplayEntry> requestProcess_quickdisplay;
    std::function<FreeDllMemoryEntry> freeDllMemory;
    std::function<FinalizeEntry> finalize;
};
EngineEntries EntriesOf(EngineLibrary& engine);
EngineEntries EntriesOf(void* library);  // a handle of dlopen

// Uses an engine as the plug-in does: lends it memory, keeps a window's settings, and puts strips together. One at a
// time in a program, since callbacks carry no context.
class EngineUser {
public:
    explicit EngineUser(EngineEntries entries, uint32_t dataFormat = 37,
                        SyntheticCamera::Frame frame = SyntheticCamera::Frame::Tiny);
    ~EngineUser();  // gives the memory back and ends the engine
    EngineUser(const EngineUser&) = delete;
    EngineUser& operator=(const EngineUser&) = delete;

    // A whole picture in the given mode, all strips of it. The answer of the last call; `output` holds the pixels
    // behind the headers, `strips` how many there were. An engine that writes more than the record asks for ends the
    // program.
    int Develop(uint32_t mode);
    // Hands the picture over as a frame of a series, the longest exposure first. `longest` is its time.
    int Compose(uint16_t number, uint16_t total, float longest = 4000, uint32_t mode = MODE_DEVELOP);
    // Takes over what the engine measures at a point, which is told as the sensor lies; the engine's answer.
    int Measure(E_SELF_ADJ kind, uint32_t mode, int x = 0, int y = 0);
    int DisplayQuickly();                                                // into `output`, without its header
    void SendEverything();                                               // marks all fields of the record as present
    void SendOnly(std::initializer_list<EAdjustmentParameters> fields);  // of a window that knows the rest
    void SetISO(float iso);                                              // at which the picture was taken

    EngineEntries engine;
    SyntheticCamera camera;
    tagAdjustmentParameters record;
    tagGPUInformation gpu = {};  // for records that ask for it
    std::vector<float> raw;
    std::vector<uint8_t> calibration;
    uint16_t capacityMiB = 0;
    std::vector<uint8_t> output;
    uint32_t strips = 0;

    // The caller's side: how many blocks there are to lend, how many are out, what was reported, and whether a report
    // is answered with a cancel.
    static int sm_iBlocks;
    static int sm_iLent;
    static std::vector<int> sm_aProgress;  // of the last picture
    static std::function<bool()> sm_Cancel;
    static int GetBlock(int megabytes, void** block, uint32_t* info);
    static int ReturnBlock(void* block, uint32_t info);
    static int Progress(int value);
};
