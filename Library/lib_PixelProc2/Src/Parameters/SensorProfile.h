#pragma once

#include <cstdint>

#include "Library/lib_Util/Src/FRect.h"

// What differs in the engines' work. The code is one; each library hands its profile to it. Which files an engine gets,
// the plug-in decides: see CameraType, ServesFile and IsOwnSensor there. interface/HighISO.h knows cameras, too.

// Where the sensor's fixed grids lie in one kind of readout.
struct Readout {
    int rowShift;  // of table positions against the frame
    int colShift;
    struct Grid {  // chroma grid of the phase-detect pixels
        int firstRow, rowStep, rowCount;
        int firstCol, colStep, colCount;
    } grid;
    int gainIndexOffset;  // first column of the gain curve
};

struct SensorProfile {
    const char* name;       // of the upsampling, in log texts
    const char* cpuMarker;  // in log texts
    uint64_t processVersion;
    uint16_t field90Maximum;  // words of the capability record
    int32_t field101StepNumerator;
    uint32_t memSize[12];     // megabytes asked of the caller, a surface each
    uint32_t memClass2Bound;  // largest size that size class 2 serves
    uint16_t cameraTypes[2];  // served by this engine; 0 is none

    FSize previewBox;  // modes 0 and 11 are fitted into it
    FSize fullOutput;  // size modes 1 and 4
    FSize halfOutput;
    FSize croppedFullOutput;
    FSize croppedHalfOutput;
    uint32_t splitLimitFull;  // pixels from which an output comes in strips
    uint32_t splitLimitHalf;
    bool splitByBuffer;           // a small output buffer alone divides the output
    int quickDisplayWidthLimit;   // a quick display of more columns is fitted by them, else by its rows
    int quickDisplayTurnedLimit;  // the limit of a turned one's short side

    FSize workFrame;       // of the newest camera type, chroma pixels
    FSize workFrameOther;  // of the other one, or of a cropped readout
    // The small frame that develops leave behind for a quick display, and where the picture lies in it.
    struct QuickDisplayFrame {
        FSize size;
        FRect picture;
    };
    QuickDisplayFrame quickDisplay;
    QuickDisplayFrame quickDisplayOther;
    const QuickDisplayFrame& QuickDisplay(bool other) const { return other ? quickDisplayOther : quickDisplay; }

    const char* mapName;        // of the 8-bit map beside the saturation map, in cache labels
    const char* mapSuffix;      // of its preliminary file
    bool mapLeavesAfterStage2;  // else after stage 1
    bool cropFlagInLabels;

    bool limitsAllRawSamples;  // at 65535 after all gains; else only the blue plane, where its samples are full

    uint32_t stage2TempBytes;

    uint16_t rawOffsetDefault;    // black level, also below the white level
    bool correctsBlueMismatch;    // with highlight mismatch and purple fringes
    int clippedChannelsOfGrey;    // lights in which so many clip become grey
    bool alwaysCorrectsBlooming;  // else only when asked to
    bool levelByCameraType;       // saturation threshold 13000 for type 22, else 9000
    bool noiseAreaFromCalibration;
    bool levelAdaptiveResidual;  // stage 2B
    bool neutralizesEarly;       // stage 2 greys highlights of single frames from low levels on, asked or not

    // Gains in the calibration data.
    bool hasDigitalISOGain;      // one for each channel
    const char* sensorGainFull;  // entries with the sensor's gain at full and at half size, which noise sees
    const char* sensorGainHalf;
    bool calibratedFNumberGains;  // of the correction for fluorescent light; else built in
    // Cameras with another id have one sensor gain, no fluorescent correction and an old exposure meter. 0: there is
    // none.
    uint16_t newestCameraId;

    FRect binningArea;   // what counts when pixels are binned
    FSize binningFrame;  // the frame it belongs to (any other is binned whole); 0 x 0: every frame

    // Of the phase-detect pixels.
    int gainKnots, gainKnotSpacing;
    bool gainsByRayAngles;  // else by illumination and chief ray
    Readout full;
    Readout cropped;

    bool Serves(uint32_t cameraType) const {
        return cameraType != 0 && (cameraType == cameraTypes[0] || cameraType == cameraTypes[1]);
    }
};

extern const SensorProfile kPellionProfile;
extern const SensorProfile kCorvelProfile;
