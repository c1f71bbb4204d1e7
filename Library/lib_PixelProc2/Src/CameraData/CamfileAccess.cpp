/*
 * Reads named matrices from a camera's data and turns them into the spans, numbers, colours,
 * tables and pictures that the correction steps use. Nearly all of it runs through `FindMatrix`,
 * which asks for an element type and a number of dimensions and then compares the sizes. A matrix
 * that is missing or shaped otherwise raises no error: the caller gets an empty span, an empty
 * optional, null or a default. Spans and raw pointers lead into the stored matrix and own nothing,
 * so the camera data must outlive them.
 */
#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"

#include <climits>
#include <cmath>

#include "Library/lib_PixelProc2/Src/CorrectionProcess/Earlier/RowCorrection.h"

namespace {

// Has to cover the same types as `Elements`: this one names the type to look for, the other
// fetches the pointer of that type.
template <class T>
constexpr FCamMatrix::Type ElementType() {
    if constexpr (std::is_same_v<T, int16_t>) return FCamMatrix::INT16;
    if constexpr (std::is_same_v<T, int32_t>) return FCamMatrix::INT32;
    if constexpr (std::is_same_v<T, uint32_t>) return FCamMatrix::UINT32;
    if constexpr (std::is_same_v<T, float>) return FCamMatrix::FLOAT32;
    if constexpr (std::is_same_v<T, uint8_t>) return FCamMatrix::UINT8;
    if constexpr (std::is_same_v<T, uint16_t>) return FCamMatrix::UINT16;
}

template <class T>
const T* Elements(const FCamMatrix& matrix) {
    if constexpr (std::is_same_v<T, int16_t>) return matrix.GetDataINT16();
    if constexpr (std::is_same_v<T, int32_t>) return matrix.GetDataINT32();
    if constexpr (std::is_same_v<T, uint32_t>) return matrix.GetDataUINT32();
    if constexpr (std::is_same_v<T, float>) return matrix.GetDataFLOAT32();
    if constexpr (std::is_same_v<T, uint8_t>) return matrix.GetDataUINT8();
    if constexpr (std::is_same_v<T, uint16_t>) return matrix.GetDataUINT16();
}

// The matrix if it has these sizes, with 0 for any.
template <class T>
const FCamMatrix* FindMatrix(const char* name, const FCamdata& data, std::initializer_list<unsigned int> sizes) {
    // The number of sizes given is the number of dimensions asked for, so {3, 0} and {3} look for
    // different shapes.
    const FCamMatrix* matrix =
        data.FindMatrix(name, ElementType<T>(), static_cast<unsigned int>(sizes.size()), nullptr);
    if (!matrix) return nullptr;
    unsigned int dim = 0;
    for (unsigned int size : sizes) {
        // The sizes are compared in storage order. {3, 0} takes a 3 x 256 matrix but not a 256 x 3
        // one.
        if (unsigned int stored = matrix->GetDimSize(dim++); size != 0 && size != stored) return nullptr;
    }
    return matrix;
}

// Needs at least nine elements and ignores the rest, so callers may pass all that remains of a
// longer span.
FColorMatrix Matrix(std::span<const float> nine) {
    FColorMatrix matrix;
    std::copy_n(nine.begin(), 9, matrix.m);
    return matrix;
}

template <size_t count>
std::array<FColorMatrix, count> Matrices(const char* name, const FCamdata& data) {
    std::array<FColorMatrix, count> matrices;
    std::span<const float> elements = GetMatrixFromCamfile<float>(name, data, {count, 3, 3});
    // The matrices lie one after the other, the second from element 9 on. Without data the loop
    // does not run and all stay as constructed.
    for (size_t i = 0; i < count && !elements.empty(); i++) matrices[i] = Matrix(elements.subspan(9 * i));
    return matrices;
}

template <class T, class Color>
std::optional<FPixelProc2::FCLUTTemplate<const T, Color>> ThreeTables(const char* name, const FCamdata& data) {
    std::span<const T> elements = GetMatrixFromCamfile<T>(name, data, {3, 0});
    // Also catches tables of length 0, for which the element addresses below would not exist.
    if (elements.empty()) return {};
    // The three channels are stored as whole rows, not interleaved: with 768 elements they start
    // at 0, 256 and 512.
    size_t size = elements.size() / 3;
    return FPixelProc2::FCLUTTemplate<const T, Color>(&elements[0], &elements[size], &elements[2 * size],
                                                      static_cast<uint32_t>(size));
}

template <class T>
FColorInt Color(const char* name, const FCamdata& data) {
    std::span<const T> color = GetMatrixFromCamfile<T>(name, data, {3});
    return color.empty() ? FColorInt() : FColorInt(color[0], color[1], color[2]);
}

template <class T, class Pixel>
std::optional<FPixmapTemplate<Pixel>> Image(const char* name, const FCamdata& data) {
    // A pixel of 6 bytes over elements of 2 bytes has 3 channels and needs a third dimension of
    // that size; with a single channel the matrix must have just two dimensions.
    constexpr unsigned int channels = sizeof(Pixel) / sizeof(T);
    const FCamMatrix* matrix =
        channels == 1 ? FindMatrix<T>(name, data, {0, 0}) : FindMatrix<T>(name, data, {0, 0, channels});
    if (!matrix || matrix->GetElementCount() == 0) return {};
    const uint64_t rows = matrix->GetDimSize(0), cols = matrix->GetDimSize(1);
    // The stored sizes are unsigned, while the picture takes them as int. The bytes of a row must
    // fit too, and the 64-bit product keeps this check itself from overflowing.
    if (rows > INT_MAX || cols * sizeof(Pixel) > INT_MAX) return {};
    // The matrix tells rows first, the picture wants columns first.
    return FPixmapTemplate<Pixel>(const_cast<T*>(Elements<T>(*matrix)), static_cast<int>(cols), static_cast<int>(rows));
}

}  // namespace

// The span covers the elements of all dimensions in one run, so callers work out the positions
// themselves.
template <class T>
std::span<const T> GetMatrixFromCamfile(const char* name, const FCamdata& data,
                                        std::initializer_list<unsigned int> sizes) {
    const FCamMatrix* matrix = FindMatrix<T>(name, data, sizes);
    if (!matrix) return {};
    return {Elements<T>(*matrix), matrix->GetElementCount()};
}
// The template is defined here, so these six element types are the ones that other sources can
// link to.
template std::span<const int16_t> GetMatrixFromCamfile(const char*, const FCamdata&, std::initializer_list<unsigned>);
template std::span<const int32_t> GetMatrixFromCamfile(const char*, const FCamdata&, std::initializer_list<unsigned>);
template std::span<const uint32_t> GetMatrixFromCamfile(const char*, const FCamdata&, std::initializer_list<unsigned>);
template std::span<const float> GetMatrixFromCamfile(const char*, const FCamdata&, std::initializer_list<unsigned>);
template std::span<const uint8_t> GetMatrixFromCamfile(const char*, const FCamdata&, std::initializer_list<unsigned>);
template std::span<const uint16_t> GetMatrixFromCamfile(const char*, const FCamdata&, std::initializer_list<unsigned>);

const uint16_t* GetBadPixelZt6PtrFromCamfile(const char* name, const FCamdata& data, unsigned int& count) {
    const FCamMatrix* matrix = FindMatrix<uint16_t>(name, data, {0, 0});
    if (!matrix || matrix->GetElementCount() == 0) return nullptr;
    // The count is the length of one row, not of the whole matrix: 2 x 500 gives 500. It is left
    // untouched when null is returned.
    count = matrix->GetDimSize(1);
    return Elements<uint16_t>(*matrix);
}

unsigned int GetUint16FromCamfile(const char* name, const FCamdata& data, bool* found) {
    std::span<const uint16_t> value = GetMatrixFromCamfile<uint16_t>(name, data, {1});
    // A stored 0 and a missing value both return 0; `found` tells them apart and may be null.
    if (found) *found = !value.empty();
    return value.empty() ? 0 : value[0];
}

// Reads a number whichever of the listed types it was stored as. A missing matrix counts as NONE
// and ends, like the types not listed, in `def`.
int GetScalarFromCamfile(const char* name, const FCamdata& data, int def) {
    const FCamMatrix* matrix = data.FindMatrix(name);
    switch (matrix ? matrix->GetType() : FCamMatrix::NONE) {
        case FCamMatrix::INT32:
            return GetValueFromCamfile<int32_t>(name, data, def);
        case FCamMatrix::UINT32:
            return GetValueFromCamfile<uint32_t, int>(name, data, def);
        case FCamMatrix::FLOAT32: {
            float value = GetFloatFromCamfile(name, data, NAN);
            // Not-a-number fails this comparison, so a missing value, an infinite one and one of
            // 2^31 or more all give `def`; casting them to int would be undefined. Fractions are
            // cut off, 2.9 to 2.
            return std::fabs(value) < 2147483648.0f ? static_cast<int>(value) : def;
        }
        case FCamMatrix::UINT8:
            return GetValueFromCamfile<uint8_t, int>(name, data, def);
        case FCamMatrix::UINT16:
            return GetValueFromCamfile<uint16_t, int>(name, data, def);
        default:
            return def;
    }
}

float GetISOFromCamfile(const char* name, const FCamdata& data, uint32_t otherwise) {
    float iso = GetFloatFromCamfile(name, data);
    // The negation also catches not-a-number. The order is the stored value, then `otherwise`,
    // then 100, so the result is positive in each case.
    if (!(iso > 0)) iso = static_cast<float>(otherwise);
    return iso > 0 ? iso : 100;
}

uint32_t GetCamsysVersionFromCamfile(const FCamdata& data) {
    std::span<const uint16_t> parts = GetVectorFromCamfile<uint16_t>("CamsysVersion", data, 3);
    // 5, 2, 1 becomes 5002001. Such numbers compare in the order of the versions as long as the
    // second and third parts stay below 1000. Without an entry the version is 0, below the others.
    return parts.empty() ? 0 : parts[0] * 1000000u + parts[1] * 1000u + parts[2];
}

FColorFloat GetFColorFloatFromCamfile(const char* name, const FCamdata& data, const FColorFloat& def) {
    std::span<const float> color = GetMatrixFromCamfile<float>(name, data, {3});
    return color.empty() ? def : FColorFloat(color[0], color[1], color[2]);
}

FColorInt GetFColorInt16FromCamfile(const char* name, const FCamdata& data) { return Color<int16_t>(name, data); }
FColorInt GetFColorInt32FromCamfile(const char* name, const FCamdata& data) { return Color<int32_t>(name, data); }

// Stored with the last column and row; ours end behind them.
FRect GetRectFromCamfile(const char* name, const FCamdata& data) {
    std::span<const int32_t> edges = GetMatrixFromCamfile<int32_t>(name, data, {4});
    // Adding 1 to the largest int would overflow, so such an edge gives the empty default as a
    // missing matrix does. Stored 0, 0, 99, 49 becomes 0, 0, 100, 50.
    if (edges.empty() || edges[2] == INT32_MAX || edges[3] == INT32_MAX) return {};
    return {edges[0], edges[1], edges[2] + 1, edges[3] + 1};
}

FPixelProc2::SpecialPixInfo GetSpecialPixInfoFromCamfile(const char* name, const FCamdata& data) {
    FPixelProc2::SpecialPixInfo info;
    std::span<const uint16_t> grid = GetMatrixFromCamfile<uint16_t>(name, data, {2, 2});
    // The third number is stored unsigned but meant as signed 16 bits: 65535 arrives as -1.
    // Without a matrix of 2 x 2, `Set` is not called.
    if (!grid.empty()) info.Set(grid[0], grid[1], static_cast<int16_t>(grid[2]), grid[3], 0, 0);
    return info;
}

FColorMatrix GetColorMatrixFromCamfile(const char* name, const FCamdata& data) {
    std::span<const float> elements = GetMatrixFromCamfile<float>(name, data, {3, 3});
    return elements.empty() ? FColorMatrix() : Matrix(elements);
}

std::array<FColorMatrix, 2> CreatColorTempMatrix(const char* name, const FCamdata& data) {
    return Matrices<2>(name, data);
}

std::array<FColorMatrix, 3> CreatColorTempAdjustColorMatrix(const char* name, const FCamdata& data) {
    return Matrices<3>(name, data);
}

FPixelProc2::FPostPolyMatrix GetPostPolyFromCamfile(const char* name, const FCamdata& data) {
    FPixelProc2::FPostPolyMatrix matrix;
    // Copies 27 floats row by row, which relies on `coef` lying in memory as 3 rows of 9. A
    // missing matrix has nothing to copy and leaves the constructed values.
    std::ranges::copy(GetMatrixFromCamfile<float>(name, data, {3, 9}), &matrix.coef[0][0]);
    return matrix;
}

// Stored with slope and base of a channel side by side.
FPixelProc2::FDriftCorrection GetDarkDriftFromCamfile(const char* name, const FCamdata& data) {
    std::span<const float> f = GetMatrixFromCamfile<float>(name, data, {2, 3, 2});
    if (f.empty()) return {};
    // Even positions are slopes and odd ones bases, regrouped here into a colour of slopes and a
    // colour of bases. The second half of the matrix starts at 6, so its slopes are 6, 8 and 10.
    return {{{f[0], f[2], f[4]}, {f[1], f[3], f[5]}}, {{f[6], f[8], f[10]}, {f[7], f[9], f[11]}}};
}

std::vector<FPixelProc2::ColorTempTableInfo> CreatColorTempTableInfo(const char* name, const FCamdata& data) {
    constexpr size_t rows = 28, columns = 12;
    std::span<const float> elements = GetMatrixFromCamfile<float>(name, data, {rows, columns});
    // Without data the table still has one default entry, so callers do not meet an empty one.
    std::vector<FPixelProc2::ColorTempTableInfo> table(elements.empty() ? 1 : rows);
    for (size_t at = 0; at < elements.size(); at += columns) {
        // A row holds the key, two gains around a middle one fixed at 1, and nine elements of a
        // matrix: 1 + 2 + 9 = 12. `at` is the row's first element, so 24 belongs to row 2.
        table[at / columns] = {elements[at], {elements[at + 1], 1, elements[at + 2]}, Matrix(elements.subspan(at + 3))};
    }
    return table;
}

// Null when the matrix is missing, as an empty span has no data; otherwise 2 * 5 * 21 = 210 floats
// in one run.
const float* MultiAxisColorCorrectionData(const char* name, const FCamdata& data) {
    return GetMatrixFromCamfile<float>(name, data, {2, 5, 21}).data();
}

std::optional<CamfileCLUT> CreateCLUTFromCamfile(const char* name, const FCamdata& data) {
    return ThreeTables<int16_t, FColorInt16>(name, data);
}

std::optional<CamfileCLUTUInt16> CreateCLUTFromCamfileUINT16(const char* name, const FCamdata& data) {
    return ThreeTables<uint16_t, FColorUInt16>(name, data);
}

std::optional<CamfileLUT> CreateLUTFromCamfile(const char* name, const FCamdata& data) {
    std::span<const int16_t> elements = GetVectorFromCamfile<int16_t>(name, data);
    if (elements.empty()) return {};
    return CamfileLUT(elements.data(), static_cast<uint32_t>(elements.size()));
}

std::optional<FPixelProc2::F2DTable<const FColorFloat32>> CreateSpatialGainFromCamfile(const char* name,
                                                                                       const FCamdata& data) {
    const FCamMatrix* matrix = FindMatrix<float>(name, data, {0, 0, 3});
    if (!matrix || matrix->GetElementCount() == 0) return {};
    // The cast relies on a colour being three floats without gaps, which is why the last dimension
    // must be 3. Columns are passed before rows, the reverse of the stored order.
    return FPixelProc2::F2DTable<const FColorFloat32>(reinterpret_cast<const FColorFloat32*>(Elements<float>(*matrix)),
                                                      matrix->GetDimSize(1), matrix->GetDimSize(0));
}

std::optional<CamfileInterpLUT> CreateInterpLUTFromCamfile(const char* name, const FCamdata& data) {
    std::span<const float> f = GetMatrixFromCamfile<float>(name, data, {3, 2, 0});
    if (f.empty()) return {};
    const size_t size = f.size() / 6;
    // Each channel stores two runs of `size` floats one behind the other. With a size of 100, the
    // first runs start at 0, 200 and 400, the second at 100, 300 and 500.
    return CamfileInterpLUT{
        {&f[0], &f[2 * size], &f[4 * size]}, {&f[size], &f[3 * size], &f[5 * size]}, static_cast<uint32_t>(size)};
}

std::optional<FPixmapTemplate<FPixelClass16SMono>> CreatePixmap16SMonoFromCamfileImage(const char* name,
                                                                                       const FCamdata& data) {
    // One channel, so a stored matrix with a third dimension is not accepted here, not even one of
    // size 1.
    return Image<int16_t, FPixelClass16SMono>(name, data);
}
std::optional<FPixmapTemplate<FPixelClass48SRGB>> CreatePixmap48SRGBFromCamfileImage(const char* name,
                                                                                     const FCamdata& data) {
    return Image<int16_t, FPixelClass48SRGB>(name, data);
}
std::optional<FPixmapTemplate<FPixelClass48RGB>> CreatePixmap48RGBFromCamfileImage(const char* name,
                                                                                   const FCamdata& data) {
    return Image<int16_t, FPixelClass48RGB>(name, data);
}
std::optional<FPixmapTemplate<FPixelClass24RGB>> CreatePixmap24RGBFromCamfileImage(const char* name,
                                                                                   const FCamdata& data) {
    // The elements here are bytes, so a picture stored with 16 bits is not found under this type.
    return Image<uint8_t, FPixelClass24RGB>(name, data);
}
