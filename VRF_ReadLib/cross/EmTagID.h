#pragma once

#include <cstdint>

// What a file says, by tag id: a tag's number in its source plus the base of that source.
namespace EmTagID {
inline constexpr uint32_t Ifd0 = 0;                // main directory of the EXIF block
inline constexpr uint32_t Ifd1 = 0x10000;          // its thumbnail directory
inline constexpr uint32_t Exif = 0x20000;          // its EXIF directory
inline constexpr uint32_t SubIfd = 0x30000;        // the raw picture of a DNG file
inline constexpr uint32_t Interop = 0x40000;       // interoperability directory
inline constexpr uint32_t MakerNote = 0x80000;     // what the camera adds to it
inline constexpr uint32_t Property = 0x100000;     // named properties, containers before 4.0
inline constexpr uint32_t Saved1 = 0x210000;       // saved adjustments, first directory
inline constexpr uint32_t Saved2 = 0x220000;       // second
inline constexpr uint32_t Saved3 = 0x230000;       // third
inline constexpr uint32_t Header = 0x1000000;      // container header
inline constexpr uint32_t OldSetting = 0x2000000;  // capture settings, containers before 4.0
inline constexpr uint32_t Setting = 0x8000000;     // capture settings since 4.0

inline constexpr uint32_t MarkBits = Header + 1;
inline constexpr uint32_t Rotation = Header + 2;
inline constexpr uint32_t WhiteBalanceLabel = Header + 3;
inline constexpr uint32_t ColorModeLabel = Header + 4;
inline constexpr uint32_t UniqueIdentifier = Header + 5;
inline constexpr uint32_t SortData = Header + 6;

inline constexpr uint32_t WhiteBalanceSetting = Setting + 1;
inline constexpr uint32_t ColorModeSetting = Setting + 2;
}  // namespace EmTagID

// The numbers. A property has that of the tag in the EXIF block or in the maker note that tells the same.
namespace Tag {
// Main and thumbnail directory
inline constexpr uint32_t BitsPerSample = 0x102;
inline constexpr uint32_t Make = 0x10F;
inline constexpr uint32_t Model = 0x110;
inline constexpr uint32_t Artist = 0x13B;
inline constexpr uint32_t SubIfds = 0x14A;
inline constexpr uint32_t ThumbnailOffset = 0x201;
inline constexpr uint32_t ThumbnailLength = 0x202;
inline constexpr uint32_t Copyright = 0x8298;
inline constexpr uint32_t ExifDirectory = 0x8769;

// EXIF directory
inline constexpr uint32_t ExposureTime = 0x829A;
inline constexpr uint32_t FNumber = 0x829D;
inline constexpr uint32_t IsoSpeed = 0x8827;
inline constexpr uint32_t DateTime = 0x9003;
inline constexpr uint32_t ExposureBias = 0x9204;
inline constexpr uint32_t SubjectDistance = 0x9206;
inline constexpr uint32_t Flash = 0x9209;
inline constexpr uint32_t FocalLength = 0x920A;
inline constexpr uint32_t NoteOfMaker = 0x927C;
inline constexpr uint32_t ColorSpace = 0xA001;
inline constexpr uint32_t InteropDirectory = 0xA005;
inline constexpr uint32_t FocalLength35mm = 0xA405;
inline constexpr uint32_t ImageUniqueId = 0xA420;

// Maker note
inline constexpr uint32_t Resolution = 0x04;
inline constexpr uint32_t FocusMode = 0x06;
inline constexpr uint32_t ExposureMode = 0x08;
inline constexpr uint32_t NamedColorSpace = 0x0B;
inline constexpr uint32_t Firmware = 0x17;
inline constexpr uint32_t LensModel = 0x27;
inline constexpr uint32_t NotedMarkBits = 0x2F;
inline constexpr uint32_t ShutterSetting = 0x4A;  // the exposure time that the camera was set to
inline constexpr uint32_t ExposureUsed = 0x4B;
inline constexpr uint32_t Burst = 0x4C;
inline constexpr uint32_t ExposureNet = 0x4D;
inline constexpr uint32_t Sensor = 0x54;
inline constexpr uint32_t FlashExposureBias = 0x56;
inline constexpr uint32_t WhiteBalance = 0x58;
inline constexpr uint32_t ColorMode = 0x59;
}  // namespace Tag
