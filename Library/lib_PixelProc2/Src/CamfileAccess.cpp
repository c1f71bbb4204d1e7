/*
 * Turns entries of the calibration data into spans, numbers, colours, matrices, tables and
 * pixmaps; small results are copied, while tables and pixmaps point at the stored elements. Nearly
 * every path goes through GetMatrixFromCamfile, which asks FCamdata for a matrix by name, type and
 * dimension count, compares the sizes and hands back a span, from which its callers pick elements
 * by position. An empty span is the sign of a missing or ill-fitting entry, so it has to be ruled
 * out before an element is indexed. Where the type or single sizes matter too, the FCamMatrix
 * itself is looked up as well.
 */
#include "Library/lib_PixelProc2/Src/CamfileAccess.h"

#include <cmath>

namespace {

// Ties an element type to the tag that FindMatrix is asked for. The list has to agree with
// Elements and with the explicit instantiations below, since a type without a branch has nothing
// to return.
template <class T>
constexpr FCamMatrix::Type ElementType() {
    if constexpr (std::is_same_v<T, int16_t>) return FCamMatrix::INT16;
    if constexpr (std::is_same_v<T, int32_t>) return FCamMatrix::INT32;
    if constexpr (std::is_same_v<T, uint32_t>) return FCamMatrix::UINT32;
    if constexpr (std::is_same_v<T, float>) return FCamMatrix::FLOAT32;
    if constexpr (std::is_same_v<T, uint8_t>) return FCamMatrix::UINT8;
    if constexpr (std::is_same_v<T, uint16_t>) return FCamMatrix::UINT16;
}

// The getters answer null for a matrix of another type, so this is called only on one that was
// found by ElementType<T>().
template <class T>
T const* Elements(FCamMatrix const& matrix) {
    if constexpr (std::is_same_v<T, int16_t>) return matrix.GetDataINT16();
    if constexpr (std::is_same_v<T, int32_t>) return matrix.GetDataINT32();
    if constexpr (std::is_same_v<T, uint32_t>) return matrix.GetDataUINT32();
    if constexpr (std::is_same_v<T, float>) return matrix.GetDataFLOAT32();
    if constexpr (std::is_same_v<T, uint8_t>) return matrix.GetDataUINT8();
    if constexpr (std::is_same_v<T, uint16_t>) return matrix.GetDataUINT16();
}

// Copies the first nine elements in stored order. The span may be longer, as callers pass
// everything from a starting point on, but not shorter.
FColorMatrix Matrix(std::span<float const> nine) {
    FColorMatrix matrix;
    std::copy_n(nine.begin(), 9, matrix.m);
    return matrix;
}

template <class T>
FColorInt Color(std::span<T const> three) {
    return three.empty() ? FColorInt() : FColorInt(three[0], three[1], three[2]);
}

template <size_t count>
std::array<FColorMatrix, count> Matrices(char const* name, FCamdata const& data) {
    std::array<FColorMatrix, count> matrices;
    std::span<float const> elements = GetMatrixFromCamfile<float>(name, data, {count, 3, 3});
    // Matrix i begins at element 9 * i, so the last of three takes 18 to 26. The test for an empty
    // span keeps subspan within bounds and leaves the default matrices in place.
    for (size_t i = 0; i < count && !elements.empty(); i++) matrices[i] = Matrix(elements.subspan(9 * i));
    return matrices;
}

template <class T, class Color>
std::optional<FPixelProc2::FCLUTTemplate<T const, Color>> ThreeTables(char const* name, FCamdata const& data) {
    // The 0 leaves the table length open, while the outer 3 makes the count divisible by 3: a 3 x
    // 256 entry has 768 elements, and its tables begin at 0, 256 and 512.
    std::span<T const> elements = GetMatrixFromCamfile<T>(name, data, {3, 0});
    if (elements.empty()) return {};
    size_t size = elements.size() / 3;
    return FPixelProc2::FCLUTTemplate<T const, Color>(&elements[0], &elements[size], &elements[2 * size],
                                                      static_cast<uint32_t>(size));
}

}  // namespace

template <class T>
std::span<T const> GetMatrixFromCamfile(char const* name, FCamdata const& data,
                                        std::initializer_list<unsigned int> sizes) {
    // FindMatrix gets no sizes, because 0 as a wildcard for a single size is dealt with here, in
    // the loop below. An empty list gives the dimension count 0, which lets any shape through.
    FCamMatrix const* matrix =
        data.FindMatrix(name, ElementType<T>(), static_cast<unsigned int>(sizes.size()), nullptr);
    if (!matrix) return {};
    unsigned int dim = 0;
    for (unsigned int size : sizes) {
        // The dimension moves on for a wildcard too, so that sizes and dimensions stay in step.
        // One mismatch rejects the whole entry: {3, 0} takes 3 x 256 but not 4 x 256.
        if (unsigned int stored = matrix->GetDimSize(dim++); size != 0 && size != stored) return {};
    }
    return {Elements<T>(*matrix), matrix->GetElementCount()};
}
// The template is defined in this source, so other sources can link only against the element types
// instantiated here.
template std::span<int16_t const> GetMatrixFromCamfile(char const*, FCamdata const&, std::initializer_list<unsigned>);
template std::span<int32_t const> GetMatrixFromCamfile(char const*, FCamdata const&, std::initializer_list<unsigned>);
template std::span<uint32_t const> GetMatrixFromCamfile(char const*, FCamdata const&, std::initializer_list<unsigned>);
template std::span<float const> GetMatrixFromCamfile(char const*, FCamdata const&, std::initializer_list<unsigned>);
template std::span<uint8_t const> GetMatrixFromCamfile(char const*, FCamdata const&, std::initializer_list<unsigned>);
template std::span<uint16_t const> GetMatrixFromCamfile(char const*, FCamdata const&, std::initializer_list<unsigned>);

int GetScalarFromCamfile(char const* name, FCamdata const& data, int def) {
    FCamMatrix const* matrix = data.FindMatrix(name);
    // The type is found first and the value is then read by the same name. INT16, BITS64 and a
    // missing entry end in the default, and so does a matrix of more than one element, because
    // GetValueFromCamfile asks for the sizes {1}.
    switch (matrix ? matrix->GetType() : FCamMatrix::NONE) {
        case FCamMatrix::INT32:
            return GetValueFromCamfile<int32_t>(name, data, def);
        case FCamMatrix::UINT32:
            // The answer type is spelt out because the default is an int. A stored value above
            // INT32_MAX turns negative: 4294967295 becomes -1.
            return GetValueFromCamfile<uint32_t, int>(name, data, def);
        case FCamMatrix::FLOAT32: {
            // NAN stands for a missing entry here: its comparison with 2^31 is false, so the
            // default comes out, as it does for a stored NaN or infinity. The bound also keeps the
            // cast defined, since a float beyond the range of int has no valid conversion. -3.7
            // becomes -3.
            float value = GetFloatFromCamfile(name, data, NAN);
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

float GetISOFromCamfile(char const* name, FCamdata const& data) {
    // The default of GetFloatFromCamfile is 0, so one comparison covers both a missing entry and a
    // stored 0.
    float iso = GetFloatFromCamfile(name, data);
    return iso == 0 ? 100 : iso;
}

uint32_t GetCamsysVersionFromCamfile(FCamdata const& data) {
    std::span<uint16_t const> parts = GetVectorFromCamfile<uint16_t>("CamsysVersion", data, 3);
    // Numbers made this way compare like versions as long as the second and third parts stay below
    // 1000. Words after the third are ignored, because GetVectorFromCamfile only asks for at least
    // 3.
    return parts.empty() ? 0 : parts[0] * 1000000u + parts[1] * 1000u + parts[2];
}

FColorFloat GetFColorFloatFromCamfile(char const* name, FCamdata const& data, FColorFloat const& def) {
    std::span<float const> color = GetMatrixFromCamfile<float>(name, data, {3});
    return color.empty() ? def : FColorFloat(color[0], color[1], color[2]);
}

FColorInt GetFColorInt16FromCamfile(char const* name, FCamdata const& data) {
    return Color(GetMatrixFromCamfile<int16_t>(name, data, {3}));
}

FColorInt GetFColorInt32FromCamfile(char const* name, FCamdata const& data) {
    return Color(GetMatrixFromCamfile<int32_t>(name, data, {3}));
}

// Stored with the last column and row; ours end behind them.
FRect GetRectFromCamfile(char const* name, FCamdata const& data) {
    std::span<int32_t const> edges = GetMatrixFromCamfile<int32_t>(name, data, {4});
    // An edge at INT32_MAX can't move on by one without signed overflow, so the whole entry is
    // treated as missing. {0, 0, 99, 49} becomes {0, 0, 100, 50}.
    if (edges.empty() || edges[2] == INT32_MAX || edges[3] == INT32_MAX) return {};
    return {edges[0], edges[1], edges[2] + 1, edges[3] + 1};
}

FPixelProc2::SpecialPixInfo GetSpecialPixInfoFromCamfile(char const* name, FCamdata const& data) {
    FPixelProc2::SpecialPixInfo info;
    std::span<uint16_t const> grid = GetMatrixFromCamfile<uint16_t>(name, data, {2, 2});
    // The third word is stored unsigned but read with a sign: 65535 becomes -1. Without an entry
    // Set isn't called and the default info is returned.
    if (!grid.empty()) info.Set(grid[0], grid[1], static_cast<int16_t>(grid[2]), grid[3], 0, 0);
    return info;
}

FColorMatrix GetColorMatrixFromCamfile(char const* name, FCamdata const& data) {
    std::span<float const> elements = GetMatrixFromCamfile<float>(name, data, {3, 3});
    return elements.empty() ? FColorMatrix() : Matrix(elements);
}

std::array<FColorMatrix, 2> CreatColorTempMatrix(char const* name, FCamdata const& data) {
    return Matrices<2>(name, data);
}

std::array<FColorMatrix, 3> CreatColorTempAdjustColorMatrix(char const* name, FCamdata const& data) {
    return Matrices<3>(name, data);
}

std::array<float, 27> GetPostPolyFromCamfile(char const* name, FCamdata const& data) {
    std::array<float, 27> coefficients{};
    // The sizes 3 x 9 are exact, so the copy fits the 27 places. An empty span copies nothing and
    // leaves the zeros.
    std::ranges::copy(GetMatrixFromCamfile<float>(name, data, {3, 9}), coefficients.begin());
    return coefficients;
}

std::array<FColorFloat, 4> GetDarkDriftFromCamfile(char const* name, FCamdata const& data) {
    std::array<FColorFloat, 4> colors;
    std::span<float const> f = GetMatrixFromCamfile<float>(name, data, {2, 3, 2});  // channels in the middle
    for (size_t i = 0; i < 4 && !f.empty(); i++) {
        // An element lies at 6 * outer + 2 * channel + inner, and i counts outer and inner
        // together. For i = 3 red is at 7, green at 9 and blue at 11.
        size_t red = i / 2 * 6 + i % 2;
        colors[i] = {f[red], f[red + 2], f[red + 4]};
    }
    return colors;
}

std::vector<FPixelProc2::ColorTempTableInfo> CreatColorTempTableInfo(char const* name, FCamdata const& data) {
    constexpr size_t rows = 28, columns = 12;
    std::span<float const> elements = GetMatrixFromCamfile<float>(name, data, {rows, columns});
    std::vector<FPixelProc2::ColorTempTableInfo> table(elements.empty() ? 1 : rows);
    for (size_t at = 0; at < elements.size(); at += columns) {
        // A row of 12 is one number, two more that go around a fixed 1, and a matrix of nine from
        // the fourth element on. An empty span skips the loop, and the single default row remains.
        table[at / columns] = {elements[at], {elements[at + 1], 1, elements[at + 2]}, Matrix(elements.subspan(at + 3))};
    }
    return table;
}

float const* MultiAxisColorCorrectionData(char const* name, FCamdata const& data) {
    // The sizes are exact, so a pointer that isn't null leads to 210 floats. A missing entry gives
    // a default span, whose data() is null.
    return GetMatrixFromCamfile<float>(name, data, {2, 5, 21}).data();
}

std::optional<CamfileLUT> CreateLUTFromCamfile(char const* name, FCamdata const& data) {
    std::span<int16_t const> elements = GetVectorFromCamfile<int16_t>(name, data);
    if (elements.empty()) return {};
    return CamfileLUT(elements.data(), static_cast<uint32_t>(elements.size()));
}

std::optional<CamfileCLUT> CreateCLUTFromCamfile(char const* name, FCamdata const& data) {
    return ThreeTables<int16_t, FColorInt16>(name, data);
}

std::optional<CamfileCLUTUInt16> CreateCLUTFromCamfileUINT16(char const* name, FCamdata const& data) {
    return ThreeTables<uint16_t, FColorUInt16>(name, data);
}

std::optional<CamfileInterpLUT> CreateInterpLUTFromCamfile(char const* name, FCamdata const& data) {
    std::span<float const> elements = GetMatrixFromCamfile<float>(name, data, {3, 2, 0});
    if (elements.empty()) return {};
    size_t size = elements.size() / 6;
    // Input and output rows alternate: channel c has its input in row 2c and its output in row 2c
    // + 1. In a 3 x 2 x 10 entry the output of channel 1 is row 3 and begins at element 30.
    auto row = [&](size_t index) { return &elements[index * size]; };
    return CamfileInterpLUT{{row(0), row(2), row(4)}, {row(1), row(3), row(5)}, static_cast<uint32_t>(size)};
}

std::optional<FPixelProc2::F2DTable<float const>> CreateSpatialGainFromCamfile(char const* name, FCamdata const& data) {
    // The matrix is needed for its two open sizes, which the span doesn't tell. It may be null
    // until the span proves not to be empty: both look-ups use the same name, type and dimension
    // count.
    FCamMatrix const* matrix = data.FindMatrix(name, FCamMatrix::FLOAT32, 3, nullptr);
    std::span<float const> elements = GetMatrixFromCamfile<float>(name, data, {0, 0, 3});
    if (elements.empty()) return {};
    // The three gains of a point count as columns of their own, so a 13 x 17 x 3 entry becomes a
    // table of 51 columns and 13 rows.
    return FPixelProc2::F2DTable<float const>(elements.data(), 3 * matrix->GetDimSize(1), matrix->GetDimSize(0));
}

template <class Pixel>
std::optional<FPixmapTemplate<Pixel>> CreatePixmapFromCamfileImage(char const* name, FCamdata const& data) {
    constexpr bool mono = std::is_same_v<Pixel, FPixelClass16SMono>;
    // Samples of more than one byte are looked up as INT16 for every pixel class, so a picture
    // stored as UINT16 counts as missing.
    constexpr FCamMatrix::Type type = sizeof(typename Pixel::Sample) == 1 ? FCamMatrix::UINT8 : FCamMatrix::INT16;
    FCamMatrix const* matrix = data.FindMatrix(name, type, mono ? 2 : 3, nullptr);
    // A colour picture needs 3 as its innermost size, because the elements are taken as whole
    // pixels without being rearranged. A picture without elements is refused as well.
    if (!matrix || matrix->GetElementCount() == 0 || (!mono && matrix->GetDimSize(2) != 3)) return {};
    void const* pixels = type == FCamMatrix::UINT8 ? static_cast<void const*>(matrix->GetDataUINT8())
                                                   : static_cast<void const*>(matrix->GetDataINT16());
    // The constructor takes a pointer to writable memory, hence the cast; the pixels still belong
    // to the calibration data. The inner size is passed before the outer one.
    return FPixmapTemplate<Pixel>(const_cast<void*>(pixels), static_cast<int>(matrix->GetDimSize(1)),
                                  static_cast<int>(matrix->GetDimSize(0)));
}
template std::optional<FPixmapTemplate<FPixelClass16SMono>> CreatePixmapFromCamfileImage(char const*, FCamdata const&);
template std::optional<FPixmapTemplate<FPixelClass48SRGB>> CreatePixmapFromCamfileImage(char const*, FCamdata const&);
template std::optional<FPixmapTemplate<FPixelClass48RGB>> CreatePixmapFromCamfileImage(char const*, FCamdata const&);
template std::optional<FPixmapTemplate<FPixelClass24RGB>> CreatePixmapFromCamfileImage(char const*, FCamdata const&);
