#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "Library/lib_ImageProc/Src/FPixmap.h"
#include "Library/lib_PixelProc2/Src/ColorTempTableInfo.h"
#include "Library/lib_PixelProc2/Src/DefectRecords.h"
#include "Library/lib_PixelProc2/Src/FCamdata.h"
#include "Library/lib_PixelProc2/Src/FLUT.h"
#include "Library/lib_Util/Src/FRect.h"

// Entries of the calibration data in the engine's own types. An entry of another type or size counts as missing, and
// each function has an answer for that: nothing fails because a camera lacks an entry. Tables, maps and spans look at
// the data and live no longer than it does.

// The elements of a matrix of these sizes, outermost first; 0 stands for any size, no sizes for any matrix. Empty when
// missing.
template <class T>
std::span<T const> GetMatrixFromCamfile(char const* name, FCamdata const& data,
                                        std::initializer_list<unsigned int> sizes = {});

template <class T>
std::span<T const> GetVectorFromCamfile(char const* name, FCamdata const& data, size_t least = 1) {
    std::span<T const> elements = GetMatrixFromCamfile<T>(name, data, {0});
    return elements.size() < least ? std::span<T const>() : elements;
}

// Tables of defects and clusters are streams of records in 16-bit words; whoever walks one stops at its end.
inline std::span<uint16_t const> GetDefectTableFromCamfile(char const* name, FCamdata const& data) {
    return GetMatrixFromCamfile<uint16_t>(name, data);
}

// The same as a pointer, null when missing. `count` is written when there are elements; of a table of defects or
// clusters it is the number of its 16-bit words.
template <class T>
T const* ElementsFromCamfile(std::span<T const> elements, unsigned int& count) {
    if (!elements.empty()) count = static_cast<unsigned int>(elements.size());
    return elements.data();
}
inline int16_t const* GetVectorINT16FromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<int16_t>(name, data), count);
}
inline int32_t const* GetVectorINT32FromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<int32_t>(name, data), count);
}
inline uint32_t const* GetVectorUINT32FromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<uint32_t>(name, data), count);
}
inline float const* GetVectorFloatFromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<float>(name, data), count);
}
inline uint8_t const* GetVectorUINT8FromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<uint8_t>(name, data), count);
}
inline uint16_t const* GetVectorUINT16FromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return ElementsFromCamfile(GetVectorFromCamfile<uint16_t>(name, data), count);
}
inline uint16_t const* GetBadPixelZt7PtrFromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return GetVectorUINT16FromCamfile(name, data, count);
}
inline uint16_t const* GetBadPixelZt7LumaPtrFromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return GetVectorUINT16FromCamfile(name, data, count);
}
inline uint16_t const* GetBadPixelClusterZt7PtrFromCamfile(char const* name, FCamdata const& data,
                                                           unsigned int& count) {
    return ElementsFromCamfile(GetDefectTableFromCamfile(name, data), count);
}
inline uint16_t const* GetBadPixelClusterLumaZt7PtrFromCamfile(char const* name, FCamdata const& data,
                                                               unsigned int& count) {
    return ElementsFromCamfile(GetDefectTableFromCamfile(name, data), count);
}
// Of older cameras.
inline uint32_t const* GetBadPixelPtrFromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return GetVectorUINT32FromCamfile(name, data, count);
}
inline uint16_t const* GetBadPixelZt6PtrFromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return ElementsFromCamfile(GetMatrixFromCamfile<uint16_t>(name, data, {0, 0}), count);
}
inline uint16_t const* GetBadPixelClusterPtrFromCamfile(char const* name, FCamdata const& data, unsigned int& count) {
    return ElementsFromCamfile(GetDefectTableFromCamfile(name, data), count);
}
inline char const* GetTextFromCamfile(char const* name, FCamdata const& data, unsigned int& length) {
    return data.FindTextBlock(name, length);
}

// Single numbers.
template <class T, class Answer = T>
Answer GetValueFromCamfile(char const* name, FCamdata const& data, Answer def = 0) {
    std::span<T const> elements = GetMatrixFromCamfile<T>(name, data, {1});
    return elements.empty() ? def : static_cast<Answer>(elements[0]);
}
inline float GetFloatFromCamfile(char const* name, FCamdata const& data, float def = 0) {
    return GetValueFromCamfile<float>(name, data, def);
}
inline int GetInt16FromCamfile(char const* name, FCamdata const& data, int def = 0) {
    return GetValueFromCamfile<int16_t>(name, data, def);
}
inline int GetInt32FromCamfile(char const* name, FCamdata const& data, int def = 0) {
    return GetValueFromCamfile<int32_t>(name, data, def);
}
inline unsigned int GetUint32FromCamfile(char const* name, FCamdata const& data, unsigned int def = 0) {
    return GetValueFromCamfile<uint32_t>(name, data, def);
}
inline unsigned int GetUint16FromCamfile(char const* name, FCamdata const& data, unsigned int def = 0) {
    return GetValueFromCamfile<uint16_t>(name, data, def);
}
inline unsigned int GetUint8FromCamfile(char const* name, FCamdata const& data, unsigned int def = 0) {
    return GetValueFromCamfile<uint8_t>(name, data, def);
}
// Of any type but 16 bits with a sign; a float is cut towards zero.
int GetScalarFromCamfile(char const* name, FCamdata const& data, int def);

// "CaptureISO" or "SensorISO"; 100 when missing or 0, so that gains made of it are 1.
float GetISOFromCamfile(char const* name, FCamdata const& data);
// "CamsysVersion" as one number: 2001003 is 2.1.3. 0 when missing.
uint32_t GetCamsysVersionFromCamfile(FCamdata const& data);

// Zeros when missing, unless there is a default.
FColorFloat GetFColorFloatFromCamfile(char const* name, FCamdata const& data, FColorFloat const& def = {});
FColorInt GetFColorInt16FromCamfile(char const* name, FCamdata const& data);
FColorInt GetFColorInt32FromCamfile(char const* name, FCamdata const& data);
FRect GetRectFromCamfile(char const* name, FCamdata const& data);
FPixelProc2::SpecialPixInfo GetSpecialPixInfoFromCamfile(char const* name, FCamdata const& data);
FColorMatrix GetColorMatrixFromCamfile(char const* name, FCamdata const& data);
std::array<FColorMatrix, 2> CreatColorTempMatrix(char const* name, FCamdata const& data);
std::array<FColorMatrix, 3> CreatColorTempAdjustColorMatrix(char const* name, FCamdata const& data);
std::array<float, 27> GetPostPolyFromCamfile(char const* name, FCamdata const& data);
std::array<FColorFloat, 4> GetDarkDriftFromCamfile(char const* name, FCamdata const& data);

// 28 rows, or one with the defaults when missing.
std::vector<FPixelProc2::ColorTempTableInfo> CreatColorTempTableInfo(char const* name, FCamdata const& data);

// The 2 x 5 x 21 coefficients of the multi-axis colour correction, or null.
float const* MultiAxisColorCorrectionData(char const* name, FCamdata const& data);

// Tables and pictures; nothing when missing.
using CamfileLUT = FPixelProc2::FLUTTemplate<int16_t const, FColorInt16>;
using CamfileCLUT = FPixelProc2::FCLUTTemplate<int16_t const, FColorInt16>;
using CamfileCLUTUInt16 = FPixelProc2::FCLUTTemplate<uint16_t const, FColorUInt16>;
std::optional<CamfileLUT> CreateLUTFromCamfile(char const* name, FCamdata const& data);
std::optional<CamfileCLUT> CreateCLUTFromCamfile(char const* name, FCamdata const& data);
std::optional<CamfileCLUTUInt16> CreateCLUTFromCamfileUINT16(char const* name, FCamdata const& data);

// Input and output values of an interpolated curve for each channel.
struct CamfileInterpLUT {
    float const* m_apfInput[3];
    float const* m_apfOutput[3];
    uint32_t m_uiSize;
};
std::optional<CamfileInterpLUT> CreateInterpLUTFromCamfile(char const* name, FCamdata const& data);

// Three gains at each point of a grid, which lie side by side: point (x, y) begins at column 3x.
std::optional<FPixelProc2::F2DTable<float const>> CreateSpatialGainFromCamfile(char const* name, FCamdata const& data);

// A small picture, for FPixelClass16SMono, 48SRGB, 48RGB and 24RGB. Not to be written to.
template <class Pixel>
std::optional<FPixmapTemplate<Pixel>> CreatePixmapFromCamfileImage(char const* name, FCamdata const& data);
