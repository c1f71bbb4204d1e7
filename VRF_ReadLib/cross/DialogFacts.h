#pragma once

#include <cstdint>
#include <string>

struct ImageFileInfo;

// What the develop dialog tells about a capture. Texts are empty and numbers 0 where the file says nothing.
struct tCaptureInfo {
    std::string dateTime;  // "2026:12:24 18:30:00"
    float fNumber = 0;
    std::string exposureTime;  // in seconds: "1/250", "0.5", "2"
    std::string iso;
    uint16_t exposureMode = 0;  // codes as in CameraCodes.h
    std::string focalLength;    // in millimetres
    std::string focalLength35mm;
    std::string resolution;  // the camera's setting
    float fileSize = 0;      // in MB
    uint16_t whiteBalance = 0;
    uint16_t colorMode = 0;
};
tCaptureInfo getCaptureInfo(const ImageFileInfo& file);

// The fill light with which a base setting starts, in tenths.
int getInitialFillLight(const ImageFileInfo& file, int baseSetting);

// The name of the file's colour space as the dialog shows it.
std::string getColorSpace(const ImageFileInfo& file);
