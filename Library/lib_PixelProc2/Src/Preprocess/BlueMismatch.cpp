/*
 * Evens out the four blue samples under each chroma pixel with gains measured for the camera. The
 * gain files for the nearest apertures and both focus ends are blended into one grid, which is
 * split into four planes, one for each sample position, and enlarged to half the blue plane's
 * width and height. Each sample below saturation is then multiplied by the gain from its plane.
 * AverageBlueAfterGain carries the result into the chroma picture, so it has to run after the
 * correction.
 */
#include "Library/lib_PixelProc2/Src/Preprocess/BlueMismatch.h"

#include <algorithm>
#include <fstream>
#include <vector>

#include "Library/lib_PixelProc2/Src/CameraData/CamfileAccess.h"
#include "Library/lib_PixelProc2/Src/Filters/ResizeImage.h"
#include "Library/lib_PixelProc2/Src/Parameters/SpatialGains.h"
#include "Library/lib_PixelProc2/Src/Preprocess/RawOffset.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Strings/Src/FString.h"
#include "Library/lib_Util/Src/FDebug.h"

using FPixelProc2::F2DTable;
using FPixelProc2::FGainGrid;
using Plane = FPixmapTemplate<FPixelClassFlt32Mono>;

namespace {

// A file holds the gains as floats, row by row, and at its end the number of rows and of columns. One that doesn't add
// up, or is larger than `most` bytes, counts as missing.
std::optional<FGainGrid> LoadBSpatialGainTable(const std::filesystem::path& path, uint64_t most) {
    std::ifstream file(path, std::ios::binary);
    uint16_t size[2] = {};
    // The position in front of the two sizes is also the number of bytes of gains: 13 rows of 17
    // columns take 884. If the file can't be opened or is too short, the stream fails and the test
    // of `file` below rejects it, whatever tellg gave.
    file.seekg(-static_cast<int>(sizeof size), std::ios::end);
    const auto bytes = static_cast<uint64_t>(file.tellg());
    file.read(reinterpret_cast<char*>(size), sizeof size);
    const auto [rows, cols] = size;
    // At least two rows and columns are needed, because the caller takes every second one for each
    // plane. The sizes are checked before the grid is allocated, so a bad file can't ask for a
    // huge one.
    if (!file || rows < 2 || cols < 2 || bytes != sizeof(float) * rows * cols || bytes > most) return {};
    FGainGrid grid(cols, rows);
    file.seekg(0);
    if (!file.read(reinterpret_cast<char*>(grid.GetRowPtr(0)), static_cast<std::streamsize>(bytes))) return {};
    return grid;
}

// Each camera has files for the apertures 2.8, 4 and 8 with the lens focused at infinity, then for the same ones at its
// shortest distance.
std::optional<FGainGrid> BlendSPGMaps(const std::filesystem::path& folder, const FCamdata& data, unsigned int cameraId,
                                      uint64_t most) {
    // 0 stands for infinity and 31 for the shortest distance; values beyond are held to these
    // ends.
    const float near = static_cast<float>(std::clamp(GetScalarFromCamfile("ScaleENC", data, 0), 0, 31)) / 31;
    // The camera's own data decides which files are read; the caller's number is only the default.
    const unsigned int id = GetUint16FromCamfile("CAMERAID", data, cameraId);
    auto atStop = [&](int stop) {
        auto load = [&](int index) {
            return LoadBSpatialGainTable(folder / static_cast<const char*>(FString("C%u_%d", id, index)), most);
        };
        // Files 1 to 3 are for infinity and 4 to 6 for the shortest distance, so stop + 3 is the
        // same aperture at the other end.
        return BlendGains(load(stop), 1 - near, load(stop + 3), near);
    };

    constexpr float kStop28 = 0.35714287f, kStop4 = 0.25f, kStop8 = 0.125f;
    // Blending is linear in 1 / f-number, not in the f-number itself. Without an entry, the
    // aperture counts as 8.
    const float opening = 1 / GetFloatFromCamfile("CaptureAperture", data, 8);
    if (opening >= kStop28) return atStop(1);
    const bool wide = opening >= kStop4;
    // At f/5.6 the opening is about 0.179, so the weight is (0.179 - 0.125) / 0.125, or about
    // 0.43. The files for f/4 get 0.43 and those for f/8 get 0.57.
    const float weight = wide ? (opening - kStop4) / (kStop28 - kStop4) : (opening - kStop8) / (kStop4 - kStop8);
    return BlendGains(atStop(wide ? 1 : 2), weight, atStop(wide ? 2 : 3), 1 - weight);
}

}  // namespace

void BchmissmatchCorrectionUsingBData(Plane& blue, const FCamdata& data, MEM_INFO& memory, unsigned int defaultCameraId,
                                      const std::filesystem::path& folder) {
    constexpr uint64_t kAlignment = 4 * 64;
    // Four planes of half the width and height are together as large as the blue plane, with 64
    // bytes more for each. Only what remains after them is the limit for a gain file.
    const uint64_t planes = blue.GetBytes() + kAlignment;
    if (memory.m_ullFree <= planes) return;
    const std::optional<FGainGrid> gains = BlendSPGMaps(folder, data, defaultCameraId, memory.m_ullFree - planes);
    if (!gains) {
        FDebugPrintf("B channel mismatch gain table files not found.\n");
        return;
    }

    // A plane of gains for each of the four samples.
    const F2DTable<const float> all = *gains;
    const FSize part(static_cast<int>(all.GetCols() / 2), static_cast<int>(all.GetRows() / 2));
    const FSize half(blue.GetCols() / 2, blue.GetRows() / 2);
    Scratch scratch(memory);
    std::vector<Plane> gainPlanes;
    // `own` and `tables` serve all four planes in turn, which works because each plane is enlarged
    // before the next one is gathered.
    std::vector<float> own(static_cast<size_t>(part.GetCols()) * static_cast<size_t>(part.GetRows()));
    std::vector<unsigned char> tables(GetResizeScratchSize(part, half, true, 0));
    // i / 2 picks the even or odd row of the grid and i % 2 the even or odd column. Plane 2, for
    // example, holds the gains at odd rows and even columns.
    for (int i = 0; i < 4; ++i) {
        const Plane ownPlane(own.data(), part.GetCols(), part.GetRows());
        for (int y = 0; y < part.GetRows(); ++y)
            for (int x = 0; x < part.GetCols(); ++x)
                *ownPlane.PixelAt(x, y) = all.GetRowPtr(static_cast<uint32_t>(2 * y + i / 2))[2 * x + i % 2];
        gainPlanes.push_back(scratch.CarveMap<FPixelClassFlt32Mono>(half.GetCols(), half.GetRows(),
                                                                    "BchmissmatchCorrectionUsingBData(): No memory\n"));
        ResizeImage(&gainPlanes.back(), &ownPlane, true, RESIZE_LINEAR, 0, tables.data(), tables.size());
    }

    // The bands count pairs of rows. Should the plane have an odd last row or column, it stays
    // uncorrected.
    ForRowBands(static_cast<uint32_t>(half.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = 2 * first; y < 2 * last + 2; ++y) {
            FPixelClassFlt32Mono* row = blue.GetRowPtr(y);
            // Row 7 is odd, so it takes planes 2 and 3, both at row 3.
            const FPixelClassFlt32Mono* even = gainPlanes[static_cast<size_t>(y % 2 * 2)].GetRowPtr(y / 2);
            const FPixelClassFlt32Mono* odd = gainPlanes[static_cast<size_t>(y % 2 * 2 + 1)].GetRowPtr(y / 2);
            auto correct = [](float sample, float gain) {
                // Saturated samples no longer tell how much light there was, so they keep their
                // value. The product itself isn't capped.
                return sample < static_cast<float>(kBlueSaturation) ? sample * gain : sample;
            };
            for (int x = 0; x < half.GetCols(); ++x) {
                row[2 * x] = correct(row[2 * x], even[x]);
                row[2 * x + 1] = correct(row[2 * x + 1], odd[x]);
            }
        }
    });
}

// Changes only b; red and green stay. The blue plane must be at least twice as wide and high as
// the chroma picture, which isn't checked. Samples 100, 102, 98 and 104 give 101.
void AverageBlueAfterGain(FPixmapTemplate<FPixelClassFlt32RGB>& chroma, const Plane& blue) {
    ForRowBands(static_cast<uint32_t>(chroma.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            FPixelClassFlt32RGB* row = chroma.GetRowPtr(y);
            const FPixelClassFlt32Mono *upper = blue.GetRowPtr(2 * y), *lower = blue.GetRowPtr(2 * y + 1);
            for (int x = 0; x < chroma.GetCols(); ++x)
                row[x].b = 0.25f * (upper[2 * x] + upper[2 * x + 1] + lower[2 * x] + lower[2 * x + 1]);
        }
    });
}
