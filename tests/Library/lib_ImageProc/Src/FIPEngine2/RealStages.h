/*
 * Runs an engine whose executor is a Watcher: FIPEngine2 with a hook around each stage it
 * processes. Photograph fills the user's raw frame and calibration from a synthetic camera,
 * Develop sends them through the engine, and a function given to Watch sees the requests of one
 * type as they pass. The factory and the hook are static, so they are shared by everything in the
 * process: one RealStages at a time, and one Watch at a time.
 */
#pragma once

#include <algorithm>
#include <functional>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/FIPEngine2.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/TempFolder.h"

// Develops pictures of the synthetic camera with an engine's real stages, and lets a test look at them:
//
//     RealStages stages(37);
//     stages.Photograph(FlatScene());
//     stages.Watch<FIPERequestZt7Stage1>([&](auto& request, bool done) { ... });
class RealStages {
public:
    // The older sensor (camera type 22) gets the frames of the newer one.
    explicit RealStages(uint32_t dataFormat, bool low = false, uint16_t cameraType = 0,
                        SyntheticCamera::Frame frame = SyntheticCamera::Frame::Tiny)
        : m_Library(dataFormat >= 39 ? kCorvelProfile : kPellionProfile),
          user((Watcher::Install(), EntriesOf(m_Library)), dataFormat, frame) {
        tagDllCapabilityData capability;
        user.engine.initialize(ENGINE_HANDSHAKE, &capability, m_Spill.Path().c_str());
        user.camera = SyntheticCamera(dataFormat, frame, low);
        const SyntheticCamera::Area& active = user.camera.active;
        if (cameraType != 0) user.record.usCameraType = cameraType;
        user.record.uiImageSizeMode = low ? 4 : 1;
        // The active area's right and bottom are inclusive, hence the + 1: from 4 to 103 there are
        // 100 columns.
        user.record.usWidth = user.record.usCropRight = static_cast<uint16_t>(active.right + 1 - active.left);
        user.record.usHeight = user.record.usCropBottom = static_cast<uint16_t>(active.bottom + 1 - active.top);
    }
    ~RealStages() { Watcher::Uninstall(); }
    RealStages(const RealStages&) = delete;

    void Photograph(const Scene& scene, float noise = 0) {
        user.raw = DecodedPixels(user.camera.Expose(scene, noise));
        const std::vector<uint8_t> data = user.camera.CalibrationData();
        // What is left behind the calibration data is zeroed, so nothing of an earlier photograph
        // remains. The buffer must be at least as long as the data.
        std::fill(std::copy(data.begin(), data.end(), user.calibration.begin()), user.calibration.end(), uint8_t{0});
    }
    // Calls `look(request, done)` before and after that stage of each develop.
    template <class Request, class Look>
    void Watch(Look look) {
        Watcher::sm_Look = [look](FIPERequest& request, bool done) {
            if (auto* stage = dynamic_cast<Request*>(&request)) look(*stage, done);
        };
    }
    int Develop() { return user.Develop(MODE_OUTPUT_16); }

private:
    class Watcher : public FIPEngine2 {
    public:
        static inline std::function<void(FIPERequest&, bool)> sm_Look;
        static void Install() {
            sm_pFactory = []() -> FIIPEngine2* { return new Watcher; };
        }
        // The hook often refers to locals of a test, so it must not outlive the test's RealStages.
        static void Uninstall() {
            sm_pFactory = nullptr;
            sm_Look = nullptr;
        }

    private:
        FAsync::State Process(FIPERequest& request) override {
            if (sm_Look) sm_Look(request, false);
            const FAsync::State state = FIPEngine2::Process(request);
            if (sm_Look) sm_Look(request, true);
            return state;
        }
    };

    // The order matters: `user` is initialized from m_Library, so it must be declared after it,
    // and it is destroyed before the library and the folder.
    TempFolder m_Spill;
    EngineLibrary m_Library;

public:
    EngineUser user;
};
