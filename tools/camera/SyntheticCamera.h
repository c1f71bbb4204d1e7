#pragma once

#include <optional>

#include "tools/camera/CalibrationWriter.h"
#include "tools/camera/Scenes.h"
#include "tools/camera/Sections.h"

// Frames are the truth that a test compares with: the decoder gives back exactly the samples that went in, and
// DecodedPixels lays them out as it does:
// per pixel red, green and the 2 x 2 block of blue (row by row), or red, green and blue when the planes are equal.
std::vector<float> DecodedPixels(const RawFrame& frame);

// A camera that takes pictures of scenes and writes them as raw files, for tests and for whoever has no camera at hand:
//
//     SyntheticCamera camera;                              // small frames for the first engine
//     camera.captureISO = 800;
//     RawFrame frame = camera.Expose(PatchesScene());
//     std::vector<uint8_t> file = camera.Write(frame);
//
// The same settings give the same bytes. Everything may be changed between the steps.
class SyntheticCamera {
public:
    enum class Frame { Tiny, Real };
    // Data formats: 37 for the first engine, 35 for its older sensor, 39 for the second engine, 41 for the cropped
    // readout of that sensor; others throw std::invalid_argument. In low resolution all planes have the size of red and
    // green. Real frames of format 35 have special pixels, whose true samples the decoder puts back; tiny ones are
    // there in low resolution only.
    explicit SyntheticCamera(uint32_t dataFormat = 37, Frame size = Frame::Tiny, bool lowResolution = false);

    // The developed picture shows the scene, at ISO 100 nearly without a difference. `noise`: 1 for the sensor's own.
    RawFrame Expose(const Scene& scene, float noise = 0, uint64_t seed = 1) const;
    std::vector<uint8_t> Write(const RawFrame& frame) const { return WriteContainer(header, Sections(frame)); }
    std::vector<FileSection> Sections(const RawFrame& frame) const;  // for tests that drop, double or bend some
    std::vector<uint8_t> CalibrationData() const;                    // as the engines get it, decoded

    struct Area {
        int32_t left, top, right, bottom;  // right and bottom are part of it
    };

    uint32_t dataFormat;
    bool lowResolution;
    int32_t columns, rows;  // of the blue plane
    Area active;            // the part of the frame that becomes the picture
    uint16_t blackLevel;
    float captureISO = 100;                // what the photographer set
    float sensorISO = 100;                 // how far the sensor amplifies; the engine does the rest
    float exposure = 0;                    // so many stops brighter than the scene
    float exposureTime = 4000;             // in microseconds; of a series: light counts by it, too
    Light whiteBalance = {1.5f, 1, 1.3f};  // the gains that make the scene's greys grey
    ContainerHeader header;
    CalibrationWriter calibration;   // entries that add to the plain ones or take their place
    uint32_t calibrationCoding = 5;  // 5: differences of bytes, 4: of 12-bit values, others: scrambled
    bool preview = true;             // the section that carries the next two; of equal tags readers take the last
    std::vector<FileTag> captureFacts;
    std::vector<FileTag> makerNote;
    std::endian previewByteOrder = std::endian::little;                   // also of the saved adjustments
    std::optional<std::array<std::vector<FileTag>, 3>> savedAdjustments;  // none: no such section
    std::vector<std::pair<std::string, std::string>> properties;          // for containers before version 4.0
};
