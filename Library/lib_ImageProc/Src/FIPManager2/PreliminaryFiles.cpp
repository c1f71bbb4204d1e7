/*
 * Decides whether a request takes its preprocessed picture from the caller's files or puts it
 * there, and carries the pictures across. The constructor settles path, name ending and direction
 * once. Both forms of Move then send pictures through MoveImage, which leaves the file work to the
 * cache's memory bridge, and plain arrays through MoveBytes. Errors leave as StageFailure, and
 * nothing done before them is undone. Single frames and compositions can lie under the same path,
 * so a writing Move also adjusts the extra files and the marker from which HoldComposition tells
 * what was stored last.
 */
#include "Library/lib_ImageProc/Src/FIPManager2/PreliminaryFiles.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <vector>

#include "Library/lib_ImageProc/Src/ComposedCapture.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/FIPManager2/PictureStore.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

namespace fs = std::filesystem;

namespace {

[[noreturn]] void Fail(PreliminaryFiles::Way way, const char* what, const char* name) {
    throw StageFailure{way == PreliminaryFiles::Write ? ERROR_WRITE_PRELIMINARY : ERROR_READ_PRELIMINARY,
                       FString("IPManager2::priWaitStageCompose: Cannot %s preliminary %s file.", what, name)};
}

// Single frames have no such files.
constexpr const char* kOnlyComposed[] = {"_ScM", "_ScMB", "_SIO", "_SG", "_EA"};
// An empty file beside a composition: a single frame of the older sensor was stored after it. Dates wouldn't tell, as
// copies have others.
constexpr char kLaterSingle[] = "_Single";

// Numbers that no stage makes would lead the next ones out of their tables.
bool IsPicture(const FPixmap& map) {
    // Only float pixels are checked; integer pictures pass unseen.
    const FPixmap::Type type = map.GetPixelType();
    if (type != FPixmap::Flt32RGB && type != FPixmap::Flt32Mono) return true;
    constexpr float kMost = 1e6;
    const size_t samples = static_cast<size_t>(map.GetCols()) * (type == FPixmap::Flt32RGB ? 3 : 1);
    // The row bands may run on several threads, which all only ever set this to false, so their
    // order doesn't matter.
    std::atomic<bool> good = true;
    ForRowBands(static_cast<uint32_t>(map.GetRows()), NumSysCores(), [&](int first, int last) {
        for (int y = first; y <= last; ++y) {
            const auto* row = reinterpret_cast<const float*>(static_cast<const unsigned char*>(map.GetBuffer()) +
                                                             int64_t{y} * map.GetBytesPerLine());
            // The comparison is false for NaN too, so NaN and infinity fail like 2e6 does.
            // Gathering the result by row keeps the shared flag out of the inner loop.
            bool all = true;
            for (size_t i = 0; i < samples; ++i) all &= std::fabs(row[i]) <= kMost;
            if (!all) good = false;
        }
    });
    return good;
}

}  // namespace

PreliminaryFiles::PreliminaryFiles(const FIPManagerRequest& request, bool bHPByPass) {
    const auto* path = static_cast<const char*>(request.m_pParameterSet->pPreliminaryPath);
    const bool writes = request.m_uiKind == MODE_PRELIMINARY_FILES;
    // Without a path only a request that writes fails; with one, an empty text fails in both
    // directions.
    if (path ? !*path : writes) {
        throw StageFailure{ERROR_GEOMETRY, "IPManager2::priSetup: The preliminary files have no name."};
    }
    if (!path) return;
    m_sPath = path;
    // Skips the first character of the suffix, as NameOf puts the underscore there itself. Only
    // the pointer is kept, so the profile's text must live as long as this object.
    m_pMapName = request.m_pProfile->mapSuffix + 1;
    m_bSource = !writes;
    // The older sensor has files for both ways to restore highlights. Those that are missing are made.
    if (request.m_pParameterSet->usCameraType != 22 || request.m_uiType == FIPManagerRequest::Compose) return;
    m_sEnding = bHPByPass ? "_1" : "_2";
    std::error_code error;
    // With bHPByPass a reading request looks for "_POI_1" behind the path. If it is missing,
    // m_bSource is false and AreTarget becomes true, so the same request fills the files instead.
    // Only this one file is looked for; when another is missing, Move fails later.
    m_bSource = !writes && fs::exists(m_sPath + NameOf("POI"), error);
}

bool PreliminaryFiles::HoldComposition() const {
    const auto exists = [&](const char* name) {
        std::error_code error;
        return fs::exists(m_sPath + name, error);
    };
    // The names are looked up without m_sEnding, since a composition never gets one.
    return !m_sPath.empty() && std::ranges::any_of(kOnlyComposed, exists) && !exists(kLaterSingle);
}

void PreliminaryFiles::Move(Way way, const PictureStore& pictures) const {
    // What was composed there is so no more, unless the files have names of their own.
    for (const char* name : kOnlyComposed) {
        std::error_code error;
        // Without an ending, the single frame overwrites the composition's "_POI", and a "_ScM"
        // left beside it would still announce a composition. With "_1" or "_2" both sets can stay.
        // Errors are ignored here.
        if (way == Write && m_sEnding.empty()) fs::remove(m_sPath + name, error);
    }
    MoveImage(way, "POI", pictures, EImage::PreprocessOut);
    MoveImage(way, "PB", pictures, EImage::PreprocessBlue);
    MoveImage(way, "SM", pictures, EImage::PreprocessSatMap);
    MoveImage(way, m_pMapName, pictures, EImage::PreprocessGhostMap);
    MoveImage(way, "RI", pictures, EImage::PreprocessRtnx);
    // Reached when the files have an ending, or when a removal above failed. The marker comes
    // after the pictures, so a write that breaks off leaves the older composition in force.
    if (way == Write && HoldComposition() && !std::ofstream(m_sPath + kLaterSingle)) Fail(way, "open", "Single");
}

void PreliminaryFiles::Move(Way way, const PictureStore& pictures, ComposedCapture& capture) const {
    MoveImage(way, "POI", pictures, EImage::Composed);
    MoveImage(way, "PB", pictures, EImage::ComposedBlue);
    MoveImage(way, "ScM", pictures, EImage::ScaleMap);
    MoveImage(way, "ScMB", pictures, EImage::ScaleMapBlue);
    // From which frame a pixel was taken: each is the mean of all.
    std::vector<uint8_t> chosen(pictures.RecordOf(EImage::ComposedSatMap).m_pPixmap->GetBytes());
    // Writing stores zeros, one for each byte of the saturation map. Reading drops the content,
    // but the file must still have exactly that length.
    MoveBytes(way, "SIO", chosen.data(), chosen.size());
    MoveImage(way, "SM", pictures, EImage::ComposedSatMap);
    MoveImage(way, m_pMapName, pictures, EImage::ComposedGhostMap);
    MoveImage(way, "RI", pictures, EImage::ComposedRtnx);
    MoveBytes(way, "SG", &capture.m_adExposureRatio, sizeof capture.m_adExposureRatio);
    MoveBytes(way, "EA", &capture.m_afExposureRatio, sizeof capture.m_afExposureRatio);
    const auto isRatio = [](auto value) { return std::isfinite(value) && value > 0; };
    // Refuses zero, negative, infinite and NaN ratios, which raw bytes from a file could hold.
    if (!std::ranges::all_of(capture.m_adExposureRatio, isRatio)) Fail(Read, "read", "SG");
    if (!std::ranges::all_of(capture.m_afExposureRatio, isRatio)) Fail(Read, "read", "EA");
    std::error_code error;
    // Last on purpose: if an earlier write throws, an existing marker stays and HoldComposition
    // keeps denying the unfinished composition.
    if (way == Write) fs::remove(m_sPath + kLaterSingle, error);
}

void PreliminaryFiles::MoveImage(Way way, const char* name, const PictureStore& pictures, EImage image) const {
    const Intermediate& picture = pictures[image];
    FICache* cache = FICache::Create();
    if (way == Write) {
        const int result = cache->SendPixmapOfObjectToMemBridge(m_sPath.c_str(), NameOf(name).c_str(), picture.m_pObj,
                                                                picture.m_eType);
        if (result != 1) Fail(way, result == -1 ? "open" : "write", name);
        return;
    }
    const int result = cache->AccessPixmapOfObjectFromMemBridge(m_sPath.c_str(), NameOf(name).c_str(), picture.m_pObj,
                                                                picture.m_eType);
    // Weights grow with the steps between the exposures, and no stage reads them again.
    const bool isWeight = image == EImage::ScaleMap || image == EImage::ScaleMapBlue;
    // The pixels are looked at only after a successful transfer. By then the surface already holds
    // the file's content, even if this throws.
    if (result != 1 || !(isWeight || IsPicture(*pictures.RecordOf(image).m_pPixmap))) {
        Fail(way, result == -3 ? "open" : "read", name);
    }
}

void PreliminaryFiles::MoveBytes(Way way, const char* name, void* bytes, uint64_t size) const {
    std::fstream file(m_sPath + NameOf(name),
                      std::ios::binary | (way == Write ? std::ios::out | std::ios::trunc : std::ios::in));
    if (!file) Fail(way, "open", name);
    auto* data = static_cast<char*>(bytes);
    const auto count = static_cast<std::streamsize>(size);
    // Flushing brings a late write error to light here rather than in the destructor, which would
    // swallow it. Reading wants exactly `size` bytes: a shorter file fails in read, a longer one
    // because peek finds more.
    if (way == Write) {
        if (!file.write(data, count).flush()) Fail(way, "write", name);
    } else if (!file.read(data, count) || file.peek() != std::fstream::traits_type::eof()) {
        Fail(way, "read", name);
    }
}
