#include "Qel_Zt7_DLL/EngineLibrary.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/FReqManager.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Qel_Zt7_DLL/ParameterHandling.h"

namespace {

constexpr uint32_t kCachePoolSize = 9920;  // for settings and other small objects; images lie on the surfaces
constexpr int kRefused = -2;
constexpr int kNoMemory = -13;
constexpr int kException = -14;

// Runs an entry's work; whatever it throws becomes a status code.
template <class Work>
int Guarded(Work work) {
    try {
        return work();
    } catch (...) {
        FDebugPrintf("An exception ended an engine call\n");
        return kException;
    }
}

constexpr FSize kQuickDisplayBox = {1112, 780};

// The picture stands on its side: width and height mean the sensor's rows and columns.
bool IsTurned(const tagAdjustmentParameters& record) { return record.usOrientation >= 5 && record.usOrientation <= 8; }

// Makes the long side at most `limit`'s columns or else the short side at most its rows; never both.
void Fit(tagAdjustmentParameters& record, int longLimit, int shortLimit, FSize box) {
    uint16_t& longSide = IsTurned(record) ? record.usHeight : record.usWidth;
    uint16_t& shortSide = IsTurned(record) ? record.usWidth : record.usHeight;
    if (longSide > longLimit) {
        shortSide = static_cast<uint16_t>(shortSide * box.GetCols() / longSide);
        longSide = static_cast<uint16_t>(box.GetCols());
    } else if (shortSide > shortLimit) {
        longSide = static_cast<uint16_t>(longSide * box.GetRows() / shortSide);
        shortSide = static_cast<uint16_t>(box.GetRows());
    }
}

void FitPreview(tagAdjustmentParameters& record, uint32_t mode, FSize box) {
    if (IsPreviewMode(mode)) Fit(record, box.GetCols(), box.GetRows(), box);
}

// A loupe shows whole 2 x 2 blocks of the sensor.
void MakeEven(tagAdjustmentParameters& record, FRect& rectangle) {
    if (record.usWidth % 2) {
        --record.usWidth;
        rectangle.SetRight(rectangle.GetRight() & ~1);
        rectangle.SetLeft((rectangle.GetLeft() + 1) & ~1);
    }
    if (record.usHeight % 2) {
        --record.usHeight;
        rectangle.SetBottom(rectangle.GetBottom() & ~1);
        rectangle.SetTop((rectangle.GetTop() + 1) & ~1);
    }
}

bool SetLoupeOutput(tagAdjustmentParameters& record, const SensorProfile& profile) {
    bool cropped = record.usCroppedReadout == 1;
    FSize size;
    if (record.uiImageSizeMode == 1) size = cropped ? profile.croppedFullOutput : profile.fullOutput;
    if (record.uiImageSizeMode == 4) size = cropped ? profile.croppedHalfOutput : profile.halfOutput;
    record.usWidth = static_cast<uint16_t>(size.GetCols());
    record.usHeight = static_cast<uint16_t>(size.GetRows());
    return size.GetCols() != 0;
}

void TurnCrop(tagAdjustmentParameters& record) {
    std::swap(record.usCropLeft, record.usCropTop);
    std::swap(record.usCropRight, record.usCropBottom);
}

bool WritesOutput(uint32_t mode) { return IsOutputMode(mode) || mode == MODE_NEXT_STRIP; }

bool TooLarge(const tagAdjustmentParameters& record) {
    auto [small, large] = std::minmax(record.usWidth, record.usHeight);
    return large > EngineLibrary::kMaxWidth || small > EngineLibrary::kMaxHeight;
}

FRect ToRect(const tagstRECT& r) { return {r.left, r.top, r.right, r.bottom}; }

}  // namespace

EngineLibrary::EngineLibrary(const SensorProfile& profile) : m_Profile(profile) {
    FICache::Create();  // made first, so that it is there to the end
}

EngineLibrary::~EngineLibrary() { finalize(); }

int EngineLibrary::initialize(const char* key, tagDllCapabilityData* capability, const char* spillFolder) {
    if (!key || std::strncmp(key, ENGINE_HANDSHAKE, sizeof ENGINE_HANDSHAKE - 1) != 0) return kRefused;
    return Guarded([&] {
        SetDllCapabilityData(capability);
        if (!m_stDLLActiveSurface.empty()) return 0;  // another driver of this process uses the engine already

        FICache* cache = FICache::Create();
        if (spillFolder) cache->SetMemBridgeLocation(spillFolder);
        cache->DeleteMemBridge();
        m_stDLLActiveSurface.resize(kSurfaceCount);
        return 0;
    });
}

int EngineLibrary::finalize() {
    if (m_stDLLActiveSurface.empty()) return 0;
    int result = 0;
    try {
        FIPManager::SetPoolMaxSize(0);  // joins the executor's thread
        FIPManager::SetPoolMaxSize(1);
        ShutDownPixWorkers();
        FICache* cache = FICache::Create();
        InitiateCleanUp(0, E_FREE_DLL_ALL);
        cache->ReleaseCacheMemoryPool();
        m_bCacheSet = false;
    } catch (...) {
        result = -1;
    }
    std::fill(std::begin(m_abBorrowed), std::end(m_abBorrowed), false);
    m_stDLLActiveSurface.clear();
    return result;
}

int EngineLibrary::queryAllocationSize(tagstRECT rectangle, uint32_t mode, tagstRECT* outSize, uint16_t* bytesPerPixel,
                                       tagAdjustmentParameters record) {
    *outSize = {0, 0, rectangle.right, rectangle.bottom};
    if (record.usWidth && record.usHeight) {
        outSize->right = (record.usWidth + 3) & ~3;
        outSize->bottom = (record.usHeight + 3) & ~3;
    }
    *bytesPerPixel = Is16BitMode(mode) ? 6 : 3;
    return 0;
}

int EngineLibrary::requestEstimate(tagstRECT, uint32_t, uint32_t* estimate, tagAdjustmentParameters) {
    *estimate = 0;
    return 0;
}

int EngineLibrary::callBackProcess(ProgressCallback) { return 0; }

int EngineLibrary::requestProcess(tagAdjustmentParameters* record, tagstRECT rectangle, uint32_t mode, void* rawImage,
                                  GetBlockCallback getBlock, ReturnBlockCallback returnBlock, ProgressCallback progress,
                                  uint16_t capacity, void* output) {
    FRect area = ToRect(rectangle);
    if (IsLoupeMode(mode)) {
        area = {record->usZoomLeft, record->usZoomTop, record->usZoomRight, record->usZoomBottom};
        MakeEven(*record, area);
    }
    FitPreview(*record, mode, m_Profile.previewBox);

    // What follows is this call's business: the caller finds its own size and crop again.
    const tagAdjustmentParameters before = *record;
    int result = Guarded([&] {
        if (IsLoupeMode(mode) && !SetLoupeOutput(*record, m_Profile)) return kRefused;
        if (IsTurned(*record) && (WritesOutput(mode) || mode == MODE_DEVELOP || mode == MODE_DEVELOP_12)) {
            if (WritesOutput(mode)) std::swap(record->usWidth, record->usHeight);
            TurnCrop(*record);
        }
        if (TooLarge(*record)) return kRefused;
        if (int refused = Prepare(getBlock, returnBlock, record->usWindowId, "requestProcess")) return refused;
        return InitiateQelIpRequest({m_Profile, UpdateParams, AllFieldsSet}, record, area, mode,
                                    m_stDLLActiveSurface.data(), rawImage, progress, 0, capacity, output);
    });
    if (result == kDoneWithAutoAdjust) return 0;
    record->usWidth = before.usWidth;
    record->usHeight = before.usHeight;
    record->usCropLeft = before.usCropLeft;
    record->usCropTop = before.usCropTop;
    record->usCropRight = before.usCropRight;
    record->usCropBottom = before.usCropBottom;
    return result;
}

int EngineLibrary::querySelfAdjustment(tagAdjustmentParameters* record, uint32_t mode, void* rawImage, E_SELF_ADJ kind,
                                       uint16_t x, uint16_t y, GetBlockCallback getBlock,
                                       ReturnBlockCallback returnBlock, ProgressCallback progress) {
    return Guarded([&] {
        FitPreview(*record, mode, m_Profile.previewBox);
        if (int refused = Prepare(getBlock, returnBlock, record->usWindowId, "querySelfAdjustment")) return refused;
        return InitiateQelAutoAdjustRequest({m_Profile, UpdateParams, AllFieldsSet}, record, kind, x, y, mode, rawImage,
                                            m_stDLLActiveSurface.data(), progress);
    });
}

int EngineLibrary::requestCompose(tagstRECT rectangle, uint32_t mode, void* frame, GetBlockCallback getBlock,
                                  ReturnBlockCallback returnBlock, float composeValue, tagAdjustmentParameters record,
                                  ProgressCallback progress, uint16_t composeTotal, uint16_t composeNumber) {
    return Guarded([&] {
        FRect area = ToRect(rectangle);
        FitPreview(record, mode, m_Profile.previewBox);
        if (IsLoupeMode(mode)) {
            MakeEven(record, area);
            if (!SetLoupeOutput(record, m_Profile)) return kRefused;
        }
        if (IsTurned(record)) {
            if (WritesOutput(mode)) std::swap(record.usWidth, record.usHeight);
            TurnCrop(record);
        }
        if (int refused = Prepare(getBlock, returnBlock, record.usWindowId, "requestCompose")) return refused;
        return InitiateQelComposeRequest({m_Profile, UpdateParams, AllFieldsSet}, record, area, mode,
                                         m_stDLLActiveSurface.data(), frame, composeTotal, composeNumber, composeValue,
                                         progress, 0);
    });
}

int EngineLibrary::requestProcess_quickdisplay(tagstRECT, uint32_t mode, void* rawImage, tagAdjustmentParameters record,
                                               ProgressCallback progress, uint16_t capacity, void* output) {
    return Guarded([&] {
        if (m_stDLLActiveSurface.empty() || record.usWindowId >= kWindowCount) return -1;
        if (mode == MODE_QUICK_DISPLAY) {
            int shortLimit = IsTurned(record) ? m_Profile.quickDisplayTurnedLimit : kQuickDisplayBox.GetRows();
            Fit(record, m_Profile.quickDisplayWidthLimit, shortLimit, kQuickDisplayBox);
        }
        return InitiateQelIpRequest({m_Profile, UpdateParams, AllFieldsSet}, &record, FRect(), mode,
                                    m_stDLLActiveSurface.data(), rawImage, progress, 0, capacity, output);
    });
}

int EngineLibrary::freeDllMemory(E_FREE_DLL kind, uint16_t windowId, ReturnBlockCallback returnBlock) {
    try {
        if (kind == E_FREE_DLL_NOTHING || kind > E_FREE_DLL_WINDOW_KEEP_BLOCKS) return 0;
        int result = InitiateCleanUp(windowId, kind);
        if (kind == E_FREE_DLL_CACHE) return result;

        RemoveAllObjectsFromSurface();
        PreNewWidnow();
        if (kind != E_FREE_DLL_WINDOW_KEEP_BLOCKS) ReturnSurfaces(returnBlock, windowId);
        return result;
    } catch (...) {
        return -1;
    }
}

int8_t EngineLibrary::getSurfaceSizeNumber(uint32_t megabytes, const int8_t available[10]) const {
    // The smallest class that serves a size is tried first.
    struct Band {
        uint32_t upTo;
        int8_t smallest;
    } const bands[] = {{31, 10}, {74, 6}, {180, 5}, {192, 3}, {m_Profile.memClass2Bound, 2}, {420, 1}};
    for (const Band& band : bands) {
        if (megabytes > band.upTo) continue;
        for (int8_t number = band.smallest; number >= 1; --number) {
            if (available[number - 1] != 0) return number;
        }
        break;
    }
    return -1;
}

bool EngineLibrary::IsFreshStart() const {
    return std::none_of(m_stDLLActiveSurface.begin(), m_stDLLActiveSurface.end(),
                        [](const stSurfacePointer& surface) { return surface.HoldsBlock(); });
}

bool EngineLibrary::HasWorkMemory() const {
    return std::all_of(m_stDLLActiveSurface.begin(), m_stDLLActiveSurface.begin() + kWorkSurfaceCount,
                       [](const stSurfacePointer& surface) { return surface.HoldsBlock(); });
}

int EngineLibrary::Prepare(GetBlockCallback getBlock, ReturnBlockCallback returnBlock, uint16_t windowId,
                           const char* entry) {
    if (m_stDLLActiveSurface.empty() || windowId >= kWindowCount) return -1;
    if (!HasWorkMemory()) Borrow(getBlock, windowId, entry);
    if (!HasWorkMemory()) {
        for (uint32_t i = 0; i < kSurfaceCount; ++i) {
            stSurfacePointer& surface = m_stDLLActiveSurface[i];
            if (!surface.HoldsBlock()) continue;
            if (returnBlock(surface.GetBlock(), surface.GetHostInfo()) == -1) {
                FDebugPrintf("%s(): ******* Failed to release %d memory block. ********\n", entry,
                             static_cast<int>(m_Profile.memSize[i]));
            }
            surface.Reset();
        }
        return kNoMemory;
    }
    if (!m_bCacheSet) {
        FICache* cache = FICache::Create();
        cache->SetCacheMaxSize(kCachePoolSize);
        cache->SetCacheMemoryPool(new unsigned char[kCachePoolSize], kCachePoolSize);
        m_bCacheSet = true;
    }
    return 0;
}

void EngineLibrary::Borrow(GetBlockCallback getBlock, uint16_t windowId, const char* entry) {
    int8_t available[10];  // blocks left of each size class; -1 while nothing is known
    std::fill(std::begin(available), std::end(available), int8_t{-1});
    uint32_t info = 0;
    m_abBorrowed[windowId] = true;
    for (uint32_t i = 0; i < kSurfaceCount; ++i) {
        stSurfacePointer& surface = m_stDLLActiveSurface[i];
        uint32_t megabytes = m_Profile.memSize[i];
        if (surface.HoldsBlock()) continue;  // the caller did not take it back
        auto fail = [&] {
            surface.Reset();
            FDebugPrintf("%s(): ******* Failed to allocate %d memory block.********\n", entry,
                         static_cast<int>(megabytes));
        };

        int8_t sizeClass = getSurfaceSizeNumber(megabytes, available);
        if (sizeClass == 3 || sizeClass == 4) {  // the driver's own
            fail();
            continue;
        }
        void* block = nullptr;
        if (sizeClass < 0 || getBlock(static_cast<int>(megabytes), &block, &info) != 0 || !block) {
            fail();
            break;
        }
        if (uint32_t lent = info >> 16 & 0xFF; lent >= 1 && lent <= 10) {
            int8_t& left = available[lent - 1];
            if (left < 0) left = static_cast<int8_t>(std::min(info >> 24, 127u));
            --left;
        }
        surface.SetBlocK(static_cast<unsigned char*>(block));
        surface.SetMemorySize(megabytes << 20);
        surface.SetHostInfo(info, true);
        if (surface.GetWindowId() != windowId) surface.SetWindowId(stSurfacePointer::kNoWindow);
    }
}

bool EngineLibrary::ReturnSurfaces(ReturnBlockCallback returnBlock, uint16_t windowId) {
    if (windowId >= kWindowCount || !m_abBorrowed[windowId]) return false;
    bool failed = false;
    for (uint32_t i = 0; i < m_stDLLActiveSurface.size(); ++i) {
        stSurfacePointer& surface = m_stDLLActiveSurface[i];
        if (!surface.HoldsBlock() || !surface.IsHostOwned()) continue;
        if (returnBlock(surface.GetBlock(), surface.GetHostInfo()) == 0) {
            surface.Reset();
        } else {
            failed = true;
            FDebugPrintf("querySelfAdjustment(): ******* Failed to release %d memory block.********\n",
                         static_cast<int>(m_Profile.memSize[i]));
        }
    }
    m_abBorrowed[windowId] = false;
    return failed;
}

void EngineLibrary::RemoveAllObjectsFromSurface() {
    for (stSurfacePointer& surface : m_stDLLActiveSurface) surface.ClearObjList();
}

void EngineLibrary::PreNewWidnow() {
    for (stSurfacePointer& surface : m_stDLLActiveSurface) surface.SetWindowId(stSurfacePointer::kNoWindow);
}
