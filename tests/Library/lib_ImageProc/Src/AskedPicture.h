/*
 * Builds a request, its parameter record and a synthetic camera that agree with each other, then
 * carries them to the point where settings, values and geometry are known. A test constructs the
 * picture, alters camera, record or request, and calls Take, which fills the job from them. The
 * results are read through three references into that job.
 */
#pragma once

#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/JobGeometry.h"
#include "Library/lib_ImageProc/Src/JobSettings.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Parameters/DevelopJob.h"
#include "tools/camera/SyntheticCamera.h"

// A request for a picture of a real sensor, up to where the manager knows its settings and its geometry. Whatever is
// changed before Take counts.
struct AskedPicture {
    explicit AskedPicture(uint32_t dataFormat, uint32_t kind = MODE_DEVELOP, bool low = false)
        : camera(dataFormat, SyntheticCamera::Frame::Real, low) {
        request.m_pProfile = dataFormat >= 39 ? &kCorvelProfile : &kPellionProfile;
        request.m_pParameterSet = &record;
        request.m_uiType = FIPManagerRequest::Develop;
        request.m_uiKind = kind;
        request.m_uiFirstStageClass = 8;
        request.m_rcImage = FRect(-1, -1, -1, -1);
        request.m_szOutput = FSize(Columns(), Rows());
        request.m_rcCrop = FRect(0, 0, Columns(), Rows());
        // Format 37 gives 22+1, that is 23, 39 and above give 24, and a format below 37 gives 22.
        // The profile changes at the same 39, so the two have to move together.
        record.usCameraType = dataFormat >= 39 ? 24 : dataFormat >= 37 ? 23 : 22;
        record.usCroppedReadout = dataFormat >= 41;
        record.uiImageSizeMode = low ? 4 : 1;
        record.uiOption84 = 0;
        record.usOrientation = 1;
        record.usWindowId = 3;
    }
    // The request and the job point at this object's record, and the references below are bound to
    // its job; a copy would still refer to the first object.
    AskedPicture(const AskedPicture&) = delete;

    // The active area's right and bottom are inclusive, hence the 1: from 10 to 19 makes 10
    // columns.
    int Columns() const { return camera.active.right + 1 - camera.active.left; }
    int Rows() const { return camera.active.bottom + 1 - camera.active.top; }
    // Answers the error that the request failed with, or 0.
    uint32_t Take() {
        const std::vector<uint8_t> bytes = camera.CalibrationData();
        const FCamdata calibration(bytes.data(), static_cast<unsigned int>(bytes.size()));
        job.m_pProfile = request.m_pProfile;
        job.m_pParameters = &record;
        settings = SettingsOf(request);
        values.Take(record, settings.m_bBnW);
        // Only a StageFailure of the geometry becomes a return value; one thrown while the
        // settings are made would leave Take.
        try {
            geometry = GeometryOf(request, settings, calibration);
        } catch (const StageFailure& failure) {
            return failure.errorCode;
        }
        return 0;
    }

    SyntheticCamera camera;
    tagAdjustmentParameters record;
    FIPManagerRequest request;
    DevelopJob job;
    RequestSettings& settings = job.m_Settings;
    StageValues& values = job.m_Values;
    WorkGeometry& geometry = job.m_Geometry;
};
