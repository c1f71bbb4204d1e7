#pragma once

#include <cstdint>
#include <string_view>

struct ImageFileInfo;

// The camera writes white balance, colour mode, exposure mode and colour space as texts; engine and dialog know codes.
// A text that is missing or unknown has code 0 unless told otherwise.

// Codes for the engine. Newer files hold the numbers themselves, whatever tag is asked for. Colour mode 2 is
// monochrome; an unknown text reads as 3, the standard mode.
uint16_t getWhiteBalance(const ImageFileInfo& file, uint32_t tag);
uint16_t getColorMode(const ImageFileInfo& file, uint32_t tag);
// Codes for the dialog, which has others for white balances.
uint16_t getWhiteBalanceDisp(const ImageFileInfo& file, uint32_t tag);
uint16_t getColorModeDisp(const ImageFileInfo& file, uint32_t tag);
uint16_t getExposureMode(const ImageFileInfo& file);  // 1 P, 2 A, 3 S, 4 M, 5 O

// The sensor: 22 or 23 develop with the first engine, 24 with the second; others belong to older cameras, 0 is unknown.
// Newer files tell it once their `rawDataFormat` has been looked up.
uint16_t CameraType(const ImageFileInfo& file);

// 0 unknown, 1 sRGB, 2 Adobe RGB, 3 Apple RGB, 4 ColorMatch RGB, 5 ProPhoto RGB.
uint16_t getColorSpaceFromTag(const ImageFileInfo& file);
// The same as the engine knows it: 1 sRGB, 258 Adobe RGB; for anything else `otherwise`. 0 unless it is a single-frame
// file.
uint32_t getColorSpacePhoto(const ImageFileInfo& file, uint32_t otherwise);

// Whether the camera develops by this colour mode in black and white: 1, else 0; 65535 for an unknown text.
uint16_t ProcessModeOfColorMode(std::string_view colorMode);
