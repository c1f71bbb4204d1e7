// fingerprints: a number for each of the pictures that the built engines make in many ways. Whoever changes how
// pictures are made, but not the pictures, compares what it prints before and after.

#include <dlfcn.h>

#include <cstdio>
#include <stdexcept>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "tests/kit/EngineUser.h"
#include "tests/kit/TempFolder.h"

namespace {

// One picture to make. The defaults stand for a single tiny frame at ISO 200, developed in 16 bits
// with the record as Develop fills it. In kCases the fields are given in this order, so a case
// that changes a late field has to spell out the ones before it.
struct Case {
    const char* name;
    uint32_t mode = MODE_OUTPUT_16;
    float iso = 200;
    bool low = false;
    int frames = 1;
    void (*choose)(tagAdjustmentParameters&) = [](auto&) {};
    SyntheticCamera::Frame size = SyntheticCamera::Frame::Tiny;
};

// The width agrees with the crop, 800 - 200 = 600. The height is not touched and stays that of the
// whole picture, which Develop has set before.
void Crop(tagAdjustmentParameters& record) {
    record.usCropLeft = 200, record.usCropRight = 800;
    record.usWidth = 600;
    record.usOrientation = 6;
}

// Nine adjustments share one value, 7/10, so that none of them is left at zero.
void Look(tagAdjustmentParameters& record) {
    for (tagSRATIONAL* value : {&record.srColorExposure, &record.srColorContrast, &record.srColorShadow,
                                &record.srColorHighlight, &record.srColorSaturation, &record.srColorSharpness,
                                &record.srColorFillLight, &record.srToneCurveLights, &record.srToneCurveDarks})
        *value = {7, 10};
    record.usAberrationMode = 1, record.srAberrationRed = {5, 10};
    record.usDefringeFlags = 3;
    record.uiColorSpace = 258;
}

void BlackAndWhite(tagAdjustmentParameters& record) {
    record.usProcessMode = record.bGrain = record.bLV = 1;
    record.srMonoFillLight = {10, 10};
}

void Small(tagAdjustmentParameters& record) {
    record.usWidth = 300, record.usHeight = 225;
    record.srColorFillLight = {10, 10};
}

// The same rectangle, 100 to 400 across and 200 to 500 down, goes into both sets of fields. The
// zoom and the loupe cases share this function.
void Window(tagAdjustmentParameters& record) {
    record.usZoomLeft = record.usOption122 = 100, record.usZoomTop = record.usOption123 = 200;
    record.usZoomRight = record.usOption124 = 400, record.usZoomBottom = record.usOption125 = 500;
    record.srValue101 = {100, 1};
}

// The names are printed beside the numbers, so a changed name or order shows up as a difference
// between two runs, though the pictures are the same.
constexpr Case kCases[] = {
    {"whole"},
    {"whole, 8 bits, with settings", MODE_OUTPUT_8, 200, false, 1, Look},
    {"turned crop", MODE_OUTPUT_16, 100, false, 1, Crop},
    {"black and white", MODE_OUTPUT_16, 400, false, 1, BlackAndWhite},
    {"ISO 800", MODE_OUTPUT_16, 800, false, 1, Look},
    {"ISO 1600", MODE_OUTPUT_16, 1600},
    {"low resolution", MODE_OUTPUT_16, 200, true},
    {"preview", MODE_PREVIEW, 200, false, 1, Small},
    {"preview, ISO 1600", MODE_PREVIEW, 1600, false, 1, Small},
    {"zoom", MODE_ZOOM, 200, false, 1, Window},
    {"loupe", MODE_LOUPE, 200, false, 1, Window},
    {"quick display", MODE_QUICK_DISPLAY, 200, false, 1, Small, SyntheticCamera::Frame::Real},
    {"composed", MODE_OUTPUT_16, 100, false, 3, Look},
    {"composed, ISO 800", MODE_OUTPUT_16, 800, false, 3},
    {"composed, low resolution", MODE_OUTPUT_16, 200, true, 3},
    {"composed, preview", MODE_PREVIEW, 200, false, 3, Small},
};

// The answer that counts as success can be another than 0: Develop expects 2 from the last frame
// of a composed picture.
void Check(int answer, int expected = 0) {
    if (answer != expected) throw std::runtime_error("the engine answers " + std::to_string(answer));
}

// FNV-1a.
uint64_t NumberOf(const std::vector<uint8_t>& pixels) {
    // The order of the bytes counts, and the product is meant to wrap at 64 bits. Without pixels
    // the starting number comes back, so a line with cbf29ce484222325 tells of an empty output.
    uint64_t number = 0xcbf29ce484222325;
    for (uint8_t byte : pixels) number = (number ^ byte) * 0x100000001b3;
    return number;
}

void Photograph(EngineUser& user, float exposureTime, uint64_t seed) {
    // The time is set before the exposure and before the calibration data are written, so both
    // come from the same camera settings.
    user.camera.exposureTime = exposureTime;
    user.raw = DecodedPixels(user.camera.Expose(LakeScene(), 1, seed));
    const std::vector<uint8_t> data = user.camera.CalibrationData();
    // What the data do not fill is set to zero, so nothing of an earlier frame remains behind
    // shorter data. The data must not be longer than the calibration buffer.
    std::fill(std::copy(data.begin(), data.end(), user.calibration.begin()), user.calibration.end(), uint8_t{0});
}

// An engine with a camera it is asked to serve. The same engine file may stand in several entries,
// with different camera types.
struct Sensor {
    const char* engine;
    uint16_t cameraType;
    uint32_t dataFormats[2];  // of tiny and of real frames
};
constexpr Sensor kSensors[] = {{PRODUCT_DIR "/Sensor/pellion_engine.dylib", 23, {37, 37}},
                               {PRODUCT_DIR "/Sensor/pellion_engine.dylib", 22, {37, 35}},
                               {PRODUCT_DIR "/Sensor/corvel_engine.dylib", 24, {39, 39}}};

// Goes through one case from a new engine user to its pixels. The order is binding: the engine is
// initialized, the camera and the record are set up, the case changes the record, and only then
// are frames taken and developed. The folder is declared before the user and so outlives it.
std::vector<uint8_t> Develop(void* library, const Sensor& sensor, const Case& wanted) {
    const TempFolder spill;
    // The comparison serves as the index: 0 for tiny frames, 1 for real ones.
    const uint32_t dataFormat = sensor.dataFormats[wanted.size == SyntheticCamera::Frame::Real];
    EngineUser user(EntriesOf(library), dataFormat, wanted.size);
    tagDllCapabilityData capability;
    Check(user.engine.initialize(ENGINE_HANDSHAKE, &capability, spill.Path().c_str()));
    // The camera is made anew because the low resolution of a case has to go into its constructor.
    // ISO and frames come after this, or they would be lost.
    user.camera = SyntheticCamera(dataFormat, wanted.size, wanted.low);
    user.camera.captureISO = user.camera.sensorISO = wanted.iso;
    tagAdjustmentParameters& record = user.record;
    const SyntheticCamera::Area& active = user.camera.active;
    record.usCameraType = sensor.cameraType;
    record.uiImageSizeMode = wanted.low ? 4 : 1;
    // The right and the bottom edge belong to the area, hence the 1: columns 10 to 1009 make a
    // width of 1000.
    record.usWidth = record.usCropRight = static_cast<uint16_t>(active.right + 1 - active.left);
    record.usHeight = record.usCropBottom = static_cast<uint16_t>(active.bottom + 1 - active.top);
    const auto& version = user.camera.header.processVersion;
    record.ullProcessVersion = ProcessVersion(version[0], version[1], version[2], version[3]);
    // Runs after the record describes the whole picture, so a case states just what differs.
    wanted.choose(record);
    if (wanted.frames == 1) Photograph(user, 4000, 1);
    // Three frames take 16000, 2000 and 250, each an eighth of the one before, and Compose gets
    // the longest as its last argument every time. Frames 1 and 2 must answer 0, and frame 3 must
    // answer 2. A single frame skips this loop.
    for (int i = 1; wanted.frames > 1 && i <= wanted.frames; ++i) {
        Photograph(user, i == 1 ? 16000 : i == 2 ? 2000 : 250, static_cast<uint64_t>(i));
        Check(user.Compose(static_cast<uint16_t>(i), static_cast<uint16_t>(wanted.frames), 16000),
              i == wanted.frames ? 2 : 0);
    }
    // The quick display follows a preview made by the same user, and the output is read after
    // both.
    if (wanted.mode == MODE_QUICK_DISPLAY) {
        Check(user.Develop(MODE_PREVIEW));
        Check(user.DisplayQuickly());
    } else {
        Check(user.Develop(wanted.mode));
    }
    return user.output;
}

}  // namespace

int main() {
    int failed = 0;
    for (const Sensor& sensor : kSensors) {
        void* library = dlopen(sensor.engine, RTLD_NOW);
        // An engine that cannot be loaded ends the program, whereas a case that fails is noted and
        // the next one is tried.
        if (!library) return std::fprintf(stderr, "fingerprints: %s\n", dlerror()), 1;
        for (const Case& wanted : kCases) {
            try {
                const uint64_t number = NumberOf(Develop(library, sensor, wanted));
                std::printf("%016llx  camera %u, %s\n", static_cast<unsigned long long>(number), sensor.cameraType,
                            wanted.name);
            } catch (const std::exception& error) {
                // "failed" is padded to 16 characters, the width of a number, so the columns still
                // line up and two runs can be compared line by line.
                std::printf("%-16s  camera %u, %s: %s\n", "failed", sensor.cameraType, wanted.name, error.what());
                failed = 1;
            }
            // Lines go out at once, so those before a crash inside an engine are not lost.
            std::fflush(stdout);
        }
        // By now Develop has destroyed its engine user and handed back plain bytes, so nothing
        // made here still needs the library's code.
        dlclose(library);
    }
    return failed;
}
