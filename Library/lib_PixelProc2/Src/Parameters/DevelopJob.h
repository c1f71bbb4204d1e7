#pragma once

#include <array>
#include <atomic>

#include "Library/lib_PixelProc2/Src/MXDCompose/FrameNoise.h"
#include "Library/lib_PixelProc2/Src/Parameters/ProcessingParams.h"
#include "Library/lib_PixelProc2/Src/Parameters/RequestSettings.h"
#include "Library/lib_PixelProc2/Src/Parameters/SensorProfile.h"
#include "Library/lib_PixelProc2/Src/Parameters/StageValues.h"
#include "Library/lib_PixelProc2/Src/Parameters/WorkGeometry.h"

class FCamdata;

// What a request asks of its stages. It is worked out once; all of them read it, and none changes it. What a stage
// makes of it for its own work is in the stage's own record.
struct DevelopJob {
    RequestSettings m_Settings;
    StageValues m_Values;
    WorkGeometry m_Geometry;
    FPixelProc2::ProcessingParams m_Capture;
    const SensorProfile* m_pProfile = nullptr;
    const FCamdata* m_pCambData = nullptr;
    const tagAdjustmentParameters* m_pParameters = nullptr;  // for what the records above don't tell, such as the lens

    // Of a composed picture.
    FrameStatistics m_Frames;
    std::array<double, 3> m_adComposedRange = {0, 9000, 16384};  // black, white and the range of the tone table

    // A picture of one frame has the noise of a composition. No request asks for that, and a GPU doesn't know it.
    bool m_bComposedNoise = false;
    bool HasComposedNoise() const { return m_Settings.m_bComposed || m_bComposedNoise; }

    const std::atomic<bool>* m_pCancel = nullptr;
    bool IsCancelled() const { return m_pCancel && *m_pCancel; }

    // The level from which a sample counts as saturated.
    float GetSaturationLevel() const {
        const bool olderSensor =
            m_pProfile->levelByCameraType && m_Settings.m_uiCameraType != m_pProfile->cameraTypes[0];
        return olderSensor && !m_Settings.m_bComposed ? 13000 : 9000;
    }
};
