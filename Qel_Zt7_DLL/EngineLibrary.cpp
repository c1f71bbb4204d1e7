/*
 * Holds the entry points of the engine, which adapt the caller's adjustment record, hand the work
 * to an Initiate function and turn exceptions into status codes. initialize has to come first: it
 * begins m_Surfaces, and without that the image requests are refused. Prepare borrows surfaces for
 * a window and gives the cache its pool at the first request; finalize takes all of it down.
 * requestProcess and querySelfAdjustment work in the caller's own record and therefore restore its
 * size and crop, while requestCompose and the quick display change a copy.
 */
#include "Qel_Zt7_DLL/EngineLibrary.h"

#include <malloc.h>

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FICache.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"
#include "Library/lib_ImageProc/Src/InitiateRequest.h"
#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Qel_Zt7_DLL/ParameterHandling.h"

namespace {

constexpr uint32_t kCachePoolSize = 9920;  // for settings and other small objects; images lie on the surfaces

// Runs an entry's work; whatever it throws becomes a status code.
template <int noMemory = E_ANSWER_NO_MEMORY, class Work>
int Guarded(Work work) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        FDebugPrintf("An engine call lacked memory\n");
        // The template argument picks this code: initialize passes E_ANSWER_EXCEPTION, the other
        // users keep E_ANSWER_NO_MEMORY.
        return noMemory;
    } catch (const char* refusal) {  // the system has no thread for the executor
        FDebugPrintf("%s\n", refusal);
        return noMemory;
    } catch (...) {
        FDebugPrintf("An exception ended an engine call\n");
        return E_ANSWER_EXCEPTION;
    }
}

constexpr FSize kQuickDisplayBox = {1112, 780};

// The picture stands on its side: width and height mean the sensor's rows and columns.
bool IsTurned(const tagAdjustmentParameters& record) { return record.usOrientation >= 5 && record.usOrientation <= 8; }

// Makes the long side at most `limit`'s columns or else the short side at most its rows; never both.
void Fit(tagAdjustmentParameters& record, int longLimit, int shortLimit, FSize box) {
    // Which side counts as long follows from the orientation alone, not from comparing the two
    // values. Both names are references, so writing to them changes the record.
    uint16_t& longSide = IsTurned(record) ? record.usHeight : record.usWidth;
    uint16_t& shortSide = IsTurned(record) ? record.usWidth : record.usHeight;
    if (longSide > longLimit) {
        // The short side is computed first, while the long one still has its old value. With the
        // box and limits 1112 x 780, 6000 x 4000 gives 4000 * 1112 / 6000 = 741, so the result is
        // 1112 x 741.
        shortSide = static_cast<uint16_t>(shortSide * box.GetCols() / longSide);
        longSide = static_cast<uint16_t>(box.GetCols());
    } else if (shortSide > shortLimit) {
        // Reached when the long side is within its limit. With the same box 1000 x 900 gives 1000
        // * 780 / 900 = 866, so the result is 866 x 780.
        longSide = static_cast<uint16_t>(longSide * box.GetRows() / shortSide);
        shortSide = static_cast<uint16_t>(box.GetRows());
    }
}

void FitPreview(tagAdjustmentParameters& record, uint32_t mode, FSize box) {
    // The box is limit and target alike here; in other modes the size stays as it is.
    if (IsPreviewMode(mode)) Fit(record, box.GetCols(), box.GetRows(), box);
}

// A loupe shows whole 2 x 2 blocks of the sensor: where the size asked for is odd, only what lies in them.
FRect EvenPart(const FRect& part, const FSize& size) {
    // x and y are 1 where the size is odd; where it is even they are 0 and the masks change
    // nothing. With an odd width, columns 3 to 9 become 4 to 8: the left edge goes up and the
    // right one down, so the part never grows.
    const int x = size.GetCols() % 2, y = size.GetRows() % 2;
    return {(part.GetLeft() + x) & ~x, (part.GetTop() + y) & ~y, part.GetRight() & ~x, part.GetBottom() & ~y};
}

void MakeEven(tagAdjustmentParameters& record, FRect& rectangle) {
    // Has to come before the two masks below, which remove the oddness that EvenPart looks for.
    rectangle = EvenPart(rectangle, FSize(record.usWidth, record.usHeight));
    record.usWidth &= 0xFFFE;
    record.usHeight &= 0xFFFE;
}

// The same, for a caller that has room for the size in its record. A turned picture's may be told as the sensor lies or
// as the picture is seen; without one the caller went by the rectangle. False when there is too little room.
bool FitLoupe(tagAdjustmentParameters& record, FRect& rectangle) {
    // Both values are kept because MakeEven changes the record and the rectangle, and the second
    // try below starts from what was asked.
    const FSize told(record.usWidth, record.usHeight);
    const FRect asked = rectangle;
    MakeEven(record, rectangle);
    // A size with a 0 in it counts as not told. Otherwise the evened rectangle is held against the
    // size as it was told, odd or not.
    if (Whole(told).IsEmpty() || FitsInto(SizeOf(rectangle), told, IsTurned(record))) return true;
    // The second try reads the told size the other way round, which evens the other axis: for 301
    // x 200 the first try trims columns and this one trims rows.
    rectangle = EvenPart(asked, Swapped(told));
    return IsTurned(record) && FitsInto(SizeOf(rectangle), Swapped(told), false);
}

// Replaces the record's size with an output size of the profile, chosen by image size mode and
// cropped readout. With any other size mode the size becomes 0 x 0 and the answer is false, which
// the callers turn into E_ANSWER_REFUSED.
bool SetLoupeOutput(tagAdjustmentParameters& record, const SensorProfile& profile) {
    bool cropped = record.usCroppedReadout == 1;
    FSize size;
    if (record.uiImageSizeMode == IMAGE_SIZE_HI) size = cropped ? profile.croppedFullOutput : profile.fullOutput;
    if (record.uiImageSizeMode == IMAGE_SIZE_LOW) size = cropped ? profile.croppedHalfOutput : profile.halfOutput;
    record.usWidth = static_cast<uint16_t>(size.GetCols());
    record.usHeight = static_cast<uint16_t>(size.GetRows());
    return size.GetCols() != 0;
}

// Exchanges the two axes of the crop; a second call would bring the old crop back.
void TurnCrop(tagAdjustmentParameters& record) {
    std::swap(record.usCropLeft, record.usCropTop);
    std::swap(record.usCropRight, record.usCropBottom);
}

bool WritesOutput(uint32_t mode) { return IsOutputMode(mode) || mode == MODE_NEXT_STRIP; }

// To the stages a picture that stands on its side is told as it is seen.
void TurnPicture(tagAdjustmentParameters& record, uint32_t mode) {
    if (!IsTurned(record) || !TurnsCrop(mode)) return;
    // The size is exchanged just for modes that write output, whereas the crop is turned in all
    // modes that get this far.
    if (WritesOutput(mode)) std::swap(record.usWidth, record.usHeight);
    TurnCrop(record);
}

// The caller finds its own size and crop again. A measurement may tell the size that the whole picture has instead.
void RestorePicture(tagAdjustmentParameters& record, const tagAdjustmentParameters& before, bool measured) {
    // The measured width and height stay when IsFieldPresents reports usWidth; otherwise the
    // caller's come back. The crop comes back either way.
    if (!measured || !IsFieldPresents(record, EAdjustmentParameters::usWidth)) {
        record.usWidth = before.usWidth;
        record.usHeight = before.usHeight;
    }
    record.usCropLeft = before.usCropLeft;
    record.usCropTop = before.usCropTop;
    record.usCropRight = before.usCropRight;
    record.usCropBottom = before.usCropBottom;
}

bool TooLarge(const tagAdjustmentParameters& record) {
    // Sorts the sides first, so that an upright picture may be as tall as kMaxWidth. Both names
    // refer into the record, so nothing is copied.
    auto [small, large] = std::minmax(record.usWidth, record.usHeight);
    return large > EngineLibrary::kMaxWidth || small > EngineLibrary::kMaxHeight;
}

FRect ToRect(const tagstRECT& r) { return {r.left, r.top, r.right, r.bottom}; }

}  // namespace

EngineLibrary::EngineLibrary(const SensorProfile& profile) : m_Profile(profile), m_Surfaces(profile) {
    FICache::Create();  // made first, so that it is there to the end
}

// finalize returns at once when the surfaces have not begun, so an engine that was never
// initialized can be destroyed as well.
EngineLibrary::~EngineLibrary() { finalize(); }

int EngineLibrary::initialize(const char* key, tagDllCapabilityData* capability, const char* spillFolder) {
    // Compares without the closing zero that sizeof counts, so the key may go on after the
    // handshake.
    if (!key || std::strncmp(key, ENGINE_HANDSHAKE, sizeof ENGINE_HANDSHAKE - 1) != 0) return E_ANSWER_REFUSED;
    return Guarded<E_ANSWER_EXCEPTION>([&]() -> int {
        // Comes before the test for a running engine, so that a second driver has its record
        // filled too.
        SetDllCapabilityData(capability);
        if (m_Surfaces.HasBegun()) return 0;  // another driver of this process uses the engine already

        FICache* cache = FICache::Create();
        if (spillFolder) cache->SetMemBridgeLocation(spillFolder);
        cache->DeleteMemBridge();
        // Comes last because HasBegun opens the engine to requests: if a step above throws,
        // Prepare goes on answering E_ANSWER_FAILED.
        m_Surfaces.Begin();
        return 0;
    });
}

int EngineLibrary::finalize() {
    if (!m_Surfaces.HasBegun()) return 0;
    int result = 0;
    try {
        FIPManager::SetPoolMaxSize(0);  // joins the executor's thread
        // Puts the limit back once the thread is joined, as initialize does not set it.
        FIPManager::SetPoolMaxSize(1);
        ShutDownPixWorkers();
        FICache* cache = FICache::Create();
        // Runs after the executor and the pixel workers have been shut down, so that they do not
        // work on what is freed here.
        InitiateCleanUp(0, E_FREE_DLL_ALL);
        cache->ReleaseCacheMemoryPool();
        // Lets Prepare hand the cache a new pool if the engine is initialized again.
        m_bCacheSet = false;
    } catch (...) {
        result = -1;
    }
    // Stands outside the try block, so the surfaces are ended even when the clean-up threw and the
    // answer is -1.
    m_Surfaces.End();
    malloc_trim(0);  // what is free again goes back to the system, not to the host's heap
    return result;
}

int EngineLibrary::queryAllocationSize(tagstRECT rectangle, uint32_t mode, tagstRECT* outSize, uint16_t* bytesPerPixel,
                                       tagAdjustmentParameters record) {
    *outSize = {0, 0, rectangle.right, rectangle.bottom};
    // A complete size in the record goes before the rectangle; if either side is 0, the
    // rectangle's right and bottom stay.
    if (record.usWidth && record.usHeight) {
        // Rounds up to a multiple of 4: 1109 gives 1112, and 1112 stays.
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
        // For a loupe the zoom fields of the record take the place of the rectangle parameter.
        area = {record->usZoomLeft, record->usZoomTop, record->usZoomRight, record->usZoomBottom};
        if (!FitLoupe(*record, area)) return E_ANSWER_REFUSED;
    }
    FitPreview(*record, mode, m_Profile.previewBox);

    // Copied after the size was evened or fitted, so the caller keeps those changes; what is
    // changed from here on is undone by RestorePicture.
    const tagAdjustmentParameters before = *record;
    int result = Guarded([&]() -> int {
        if (IsLoupeMode(mode) && !SetLoupeOutput(*record, m_Profile)) return E_ANSWER_REFUSED;
        TurnPicture(*record, mode);
        if (TooLarge(*record)) return E_ANSWER_REFUSED;
        // Prepare answers 0 on success. Leaving the lambda early still leads through
        // RestorePicture below.
        if (int refused = Prepare(getBlock, returnBlock, record->usWindowId, "requestProcess")) return refused;
        return InitiateQelIpRequest({m_Profile, UpdateParams, AllFieldsSet}, record, area, mode, m_Surfaces.GetAll(),
                                    rawImage, progress, 0, capacity, output);
    });
    // kDoneWithAutoAdjust is a success that also measured: the caller gets 0, and the size in its
    // record may be the measured one.
    const bool measured = result == kDoneWithAutoAdjust;
    RestorePicture(*record, before, measured);
    return measured ? 0 : result;
}

int EngineLibrary::querySelfAdjustment(tagAdjustmentParameters* record, uint32_t mode, void* rawImage, E_SELF_ADJ kind,
                                       uint16_t x, uint16_t y, GetBlockCallback getBlock,
                                       ReturnBlockCallback returnBlock, ProgressCallback progress) {
    FitPreview(*record, mode, m_Profile.previewBox);
    const tagAdjustmentParameters before = *record;
    const int result = Guarded([&]() -> int {
        // Where a part or another kind of picture is shown, a preview of the whole one is measured.
        if (IsLoupeMode(mode)) {
            if (!SetLoupeOutput(*record, m_Profile)) return E_ANSWER_REFUSED;
            // SetLoupeOutput wrote the size as the sensor lies. For a turned picture the sides are
            // exchanged, since Fit then looks for the long side in usHeight.
            if (IsTurned(*record)) std::swap(record->usWidth, record->usHeight);
        }
        if (IsLoupeMode(mode) || mode == MODE_QUICK_DISPLAY || mode == MODE_PRELIMINARY_FILES) {
            // Changes the method's own copy of the mode, so the steps below treat the request as a
            // preview.
            mode = MODE_PREVIEW;
            // Fitted again, because the call at the top saw the old mode and a loupe's size has
            // been replaced since.
            FitPreview(*record, mode, m_Profile.previewBox);
        }
        if (mode == MODE_NEXT_STRIP) mode = MODE_OUTPUT_8;  // no part of the output is delivered
        TurnPicture(*record, mode);
        if (int refused = Prepare(getBlock, returnBlock, record->usWindowId, "querySelfAdjustment")) return refused;
        return InitiateQelAutoAdjustRequest({m_Profile, UpdateParams, AllFieldsSet}, record, kind, x, y, mode, rawImage,
                                            m_Surfaces.GetAll(), progress);
    });
    // Depends on the order of the E_SELF_ADJ values: kinds up to this one may leave a new size in
    // the record, and those after it get the caller's size back.
    const bool tellsSize = kind <= E_SELF_ADJ_AUTO_AT_POINT_MONO;
    RestorePicture(*record, before, result == 0 && tellsSize);
    return result;
}

int EngineLibrary::requestCompose(tagstRECT rectangle, uint32_t mode, void* frame, GetBlockCallback getBlock,
                                  ReturnBlockCallback returnBlock, float composeValue, tagAdjustmentParameters record,
                                  ProgressCallback progress, uint16_t composeTotal, uint16_t composeNumber) {
    return Guarded([&]() -> int {
        FRect area = ToRect(rectangle);
        FitPreview(record, mode, m_Profile.previewBox);
        if (IsLoupeMode(mode)) {
            // The loupe's area is the rectangle parameter here, not the zoom fields that
            // requestProcess reads.
            MakeEven(record, area);
            if (!SetLoupeOutput(record, m_Profile)) return E_ANSWER_REFUSED;
        }
        // Differs from TurnPicture in that TurnsCrop is not asked: the crop of a turned picture is
        // turned whatever the mode.
        if (IsTurned(record)) {
            if (WritesOutput(mode)) std::swap(record.usWidth, record.usHeight);
            TurnCrop(record);
        }
        if (int refused = Prepare(getBlock, returnBlock, record.usWindowId, "requestCompose")) return refused;
        return InitiateQelComposeRequest({m_Profile, UpdateParams, AllFieldsSet}, record, area, mode,
                                         m_Surfaces.GetAll(), frame, composeTotal, composeNumber, composeValue,
                                         progress, 0);
    });
}

int EngineLibrary::requestProcess_quickdisplay(tagstRECT, uint32_t mode, void* rawImage, tagAdjustmentParameters record,
                                               ProgressCallback progress, uint16_t capacity, void* output) {
    return Guarded([&]() -> int {
        // Makes the same two tests as Prepare, which is not called here: this entry has no block
        // callbacks to borrow surfaces with.
        if (!m_Surfaces.HasBegun() || record.usWindowId >= SurfaceManagement::kWindowCount) return E_ANSWER_FAILED;
        if (mode == MODE_QUICK_DISPLAY) {
            int shortLimit = IsTurned(record) ? m_Profile.quickDisplayTurnedLimit : kQuickDisplayBox.GetRows();
            // The two limits decide whether the picture is shrunk; the size it shrinks to comes
            // from the box.
            Fit(record, m_Profile.quickDisplayWidthLimit, shortLimit, kQuickDisplayBox);
        }
        return InitiateQelIpRequest({m_Profile, UpdateParams, AllFieldsSet}, &record, FRect(), mode,
                                    m_Surfaces.GetAll(), rawImage, progress, 0, capacity, output);
    });
}

int EngineLibrary::freeDllMemory(E_FREE_DLL kind, uint16_t windowId, ReturnBlockCallback returnBlock) {
    try {
        // Depends on the order of the E_FREE_DLL values: one beyond the last window kind is
        // ignored and answered with 0.
        if (kind == E_FREE_DLL_NOTHING || kind > E_FREE_DLL_WINDOW_KEEP_BLOCKS) return 0;
        int result = InitiateCleanUp(windowId, kind);
        // Freeing the cache alone ends here and leaves the surfaces as they are.
        if (kind == E_FREE_DLL_CACHE) return result;

        // The objects go before the blocks are returned, so that none is left on memory the host
        // takes back. With E_FREE_DLL_WINDOW_KEEP_BLOCKS the blocks are not returned.
        m_Surfaces.RemoveAllObjectsFromSurface();
        m_Surfaces.PreNewWidnow();
        if (kind != E_FREE_DLL_WINDOW_KEEP_BLOCKS) m_Surfaces.ReturnSurfaces(returnBlock, windowId);
        return result;
    } catch (...) {
        return -1;
    }
}

int EngineLibrary::Prepare(GetBlockCallback getBlock, ReturnBlockCallback returnBlock, uint16_t windowId,
                           const char* entry) {
    if (!m_Surfaces.HasBegun() || windowId >= SurfaceManagement::kWindowCount) return E_ANSWER_FAILED;
    // Surfaces are borrowed at every request, whereas the cache pool below is set up once until
    // finalize clears the flag.
    if (!m_Surfaces.Borrow(getBlock, returnBlock, windowId, entry)) return E_ANSWER_NO_MEMORY;
    if (!m_bCacheSet) {
        FICache* cache = FICache::Create();
        cache->SetCacheMaxSize(kCachePoolSize);
        cache->SetCacheMemoryPool(new unsigned char[kCachePoolSize], kCachePoolSize);
        // Set last, so that a request that failed for want of memory leaves the flag false and the
        // next one tries again.
        m_bCacheSet = true;
    }
    return 0;
}
