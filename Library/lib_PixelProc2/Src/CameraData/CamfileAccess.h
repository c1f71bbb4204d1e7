#pragma once

#include <array>
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "Library/lib_PixelProc2/Src/CameraData/ColorTempTableInfo.h"
#include "Library/lib_PixelProc2/Src/CameraData/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FLUT.h"
#include "Library/lib_PixelProc2/Src/Pixmaps/FPixmap.h"
#include "Library/lib_Util/Src/FRect.h"

namespace FPixelProc2 {
struct FDriftCorrection;
struct FPostPolyMatrix;
}  // namespace FPixelProc2

// Entries of the calibration data in the engine's own types. An entry of another type or size counts as missing, and
// each function has an answer for that: nothing fails because a camera lacks an entry. Tables, maps and spans look at
// the data and live no longer than it does.

// The elements of a matrix of these sizes, outermost first; 0 stands for any size, no sizes for any matrix. Empty when
// missing.
template <class T>
std::span<const T> GetMatrixFromCamfile(const char* name, const FCamdata& data,
                                        std::initializer_list<unsigned int> sizes = {});

template <class T>
std::span<const T> GetVectorFromCamfile(const char* name, const FCamdata& data, size_t least = 1) {
    std::span<const T> elements = GetMatrixFromCamfile<T>(name, data, {0});
    return elements.size() < least ? std::span<const T>() : elements;
}

// Tables of defects and clusters are streams of records in 16-bit words; whoever walks one stops at its end.
inline std::span<const uint16_t> GetDefectTableFromCamfile(const char* name, const FCamdata& data) {
    return GetMatrixFromCamfile<uint16_t>(name, data);
}

// The same as a pointer, null when missing. `count` is written when there are elements; of a table of defects or
// clusters it is the number of its 16-bit words.
template <class T>
const T* ElementsFromCamfile(std::span<const T> elements, unsigned int& count) {
    if (!elements.empty()) count = static_cast<unsigned int>(elements.size());
    return elements.data();
}
inline const int16_t* GetVectorINT16FromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<int16_t>(name, data), count);
}
inline const int32_t* GetVectorINT32FromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<int32_t>(name, data), count);
}
inline const uint32_t* GetVectorUINT32FromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<uint32_t>(name, data), count);
}
inline const float* GetVectorFloatFromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<float>(name, data), count);
}
inline const uint8_t* GetVectorUINT8FromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<uint8_t>(name, data), count);
}
inline const uint16_t* GetVectorUINT16FromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<uint16_t>(name, data), count);
}
inline const uint32_t* GetBadPixelPtrFromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    return GetVectorUINT32FromCamfile(name, data, count);
}
// A table of rows; `count` is their length.
const uint16_t* GetBadPixelZt6PtrFromCamfile(const char* name, const FCamdata& data, unsigned int& count);
inline const uint16_t* GetBadPixelZt7PtrFromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    return GetVectorUINT16FromCamfile(name, data, count);
}
inline const uint16_t* GetBadPixelZt7LumaPtrFromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    return GetVectorUINT16FromCamfile(name, data, count);
}
// An empty table of clusters has a `count` of 0.
inline const uint16_t* GetBadPixelClusterPtrFromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    const std::span<const uint16_t> table = GetDefectTableFromCamfile(name, data);
    if (table.data()) count = static_cast<unsigned int>(table.size());
    return table.empty() ? nullptr : table.data();
}
inline const uint16_t* GetBadPixelClusterZt7PtrFromCamfile(const char* name, const FCamdata& data,
                                                           unsigned int& count) {
    return GetBadPixelClusterPtrFromCamfile(name, data, count);
}
inline const uint16_t* GetBadPixelClusterLumaZt7PtrFromCamfile(const char* name, const FCamdata& data,
                                                               unsigned int& count) {
    return GetBadPixelClusterPtrFromCamfile(name, data, count);
}

// `length` characters; null and 0 when missing.
inline const char* GetTextFromCamfile(const char* name, const FCamdata& data, unsigned int& length) {
    return data.FindTextBlock(name, length);
}

// Single numbers.
template <class T, class Answer = T>
Answer GetValueFromCamfile(const char* name, const FCamdata& data, Answer def = 0) {
    std::span<const T> elements = GetMatrixFromCamfile<T>(name, data, {1});
    return elements.empty() ? def : static_cast<Answer>(elements[0]);
}
inline float GetFloatFromCamfile(const char* name, const FCamdata& data, float def = 0) {
    return GetValueFromCamfile<float>(name, data, def);
}
inline int GetInt16FromCamfile(const char* name, const FCamdata& data, int def = 0) {
    return GetValueFromCamfile<int16_t>(name, data, def);
}
inline int GetInt32FromCamfile(const char* name, const FCamdata& data, int def = 0) {
    return GetValueFromCamfile<int32_t>(name, data, def);
}
inline unsigned int GetUint32FromCamfile(const char* name, const FCamdata& data, unsigned int def = 0) {
    return GetValueFromCamfile<uint32_t>(name, data, def);
}
template <std::integral Default = unsigned int>  // else a plain 0 could also be the pointer below
unsigned int GetUint16FromCamfile(const char* name, const FCamdata& data, Default def = 0) {
    return GetValueFromCamfile<uint16_t>(name, data, static_cast<unsigned int>(def));
}
unsigned int GetUint16FromCamfile(const char* name, const FCamdata& data, bool* found);  // null: nobody asks
inline unsigned int GetUint8FromCamfile(const char* name, const FCamdata& data, unsigned int def = 0) {
    return GetValueFromCamfile<uint8_t>(name, data, def);
}
// Of any type but 16 bits with a sign; a float is cut towards zero.
int GetScalarFromCamfile(const char* name, const FCamdata& data, int def);

// "CaptureISO" or "SensorISO". When it is missing or not above 0, `otherwise` counts, such as what the caller's record
// tells, and without that 100, so that gains made of it are 1.
float GetISOFromCamfile(const char* name, const FCamdata& data, uint32_t otherwise = 0);
// "CamsysVersion" as one number: 2001003 is 2.1.3. 0 when missing.
uint32_t GetCamsysVersionFromCamfile(const FCamdata& data);

// Zeros when missing, unless there is a default.
FColorFloat GetFColorFloatFromCamfile(const char* name, const FCamdata& data, const FColorFloat& def = {});
FColorInt GetFColorInt16FromCamfile(const char* name, const FCamdata& data);
FColorInt GetFColorInt32FromCamfile(const char* name, const FCamdata& data);
FRect GetRectFromCamfile(const char* name, const FCamdata& data);
FPixelProc2::SpecialPixInfo GetSpecialPixInfoFromCamfile(const char* name, const FCamdata& data);
FColorMatrix GetColorMatrixFromCamfile(const char* name, const FCamdata& data);
std::array<FColorMatrix, 2> CreatColorTempMatrix(const char* name, const FCamdata& data);
std::array<FColorMatrix, 3> CreatColorTempAdjustColorMatrix(const char* name, const FCamdata& data);

// For CorrectionProcess/Earlier/RowCorrection.h, as the spatial gains below.
FPixelProc2::FPostPolyMatrix GetPostPolyFromCamfile(const char* name, const FCamdata& data);
FPixelProc2::FDriftCorrection GetDarkDriftFromCamfile(const char* name, const FCamdata& data);

// 28 rows, or one with the defaults when missing.
std::vector<FPixelProc2::ColorTempTableInfo> CreatColorTempTableInfo(const char* name, const FCamdata& data);

// The 2 x 5 x 21 coefficients of the multi-axis colour correction, or null.
const float* MultiAxisColorCorrectionData(const char* name, const FCamdata& data);

// Tables; nothing when missing.
using CamfileLUT = FPixelProc2::FLUTTemplate<const int16_t, FColorInt16>;
using CamfileCLUT = FPixelProc2::FCLUTTemplate<const int16_t, FColorInt16>;
using CamfileCLUTUInt16 = FPixelProc2::FCLUTTemplate<const uint16_t, FColorUInt16>;
std::optional<CamfileCLUT> CreateCLUTFromCamfile(const char* name, const FCamdata& data);
std::optional<CamfileCLUTUInt16> CreateCLUTFromCamfileUINT16(const char* name, const FCamdata& data);
std::optional<CamfileLUT> CreateLUTFromCamfile(const char* name, const FCamdata& data);
std::optional<FPixelProc2::F2DTable<const FColorFloat32>> CreateSpatialGainFromCamfile(const char* name,
                                                                                       const FCamdata& data);
// Each channel has two rows of numbers.
struct CamfileInterpLUT {
    const float* m_apFirst[3];  // red, green, blue
    const float* m_apSecond[3];
    uint32_t m_uiSize;
};
std::optional<CamfileInterpLUT> CreateInterpLUTFromCamfile(const char* name, const FCamdata& data);

// Pictures, only to be read; nothing when missing.
std::optional<FPixmapTemplate<FPixelClass16SMono>> CreatePixmap16SMonoFromCamfileImage(const char* name,
                                                                                       const FCamdata& data);
std::optional<FPixmapTemplate<FPixelClass48SRGB>> CreatePixmap48SRGBFromCamfileImage(const char* name,
                                                                                     const FCamdata& data);
std::optional<FPixmapTemplate<FPixelClass48RGB>> CreatePixmap48RGBFromCamfileImage(const char* name,
                                                                                   const FCamdata& data);
std::optional<FPixmapTemplate<FPixelClass24RGB>> CreatePixmap24RGBFromCamfileImage(const char* name,
                                                                                   const FCamdata& data);
