// The exported entries of an engine. The same source stands in every engine library; each brings its own profile.

#include <algorithm>
#include <iterator>

#include "Library/lib_Util/Src/FDebug.h"
#include "Qel_Zt7_DLL/EngineLibrary.h"
#include "Qel_Zt7_DLL/entry/LibraryProfile.h"

// Built while the library loads. The engine and its surfaces hold the profile by reference, so the
// object behind LibraryProfile() must live as long as the library. It must also be usable during
// static initialization, since the order between source files is not fixed.
static EngineLibrary gEngine(LibraryProfile());

// The megabytes that this engine asks for, a block each.
extern "C" __attribute__((visibility("default"))) uint32_t uiMemSize[SurfaceManagement::kSurfaceCount];
// The declaration above gives this definition its C linkage and visibility. The array is all zeros
// until the copy below has run.
uint32_t uiMemSize[SurfaceManagement::kSurfaceCount];
// This variable exists only so that its initializer does the copying at load time. memSize may not
// have more entries than uiMemSize, because std::copy does not check the target.
[[maybe_unused]] static uint32_t* const gMemSizeEnd =
    std::copy(std::begin(LibraryProfile().memSize), std::end(LibraryProfile().memSize), uiMemSize);

LIBRARY_ENTRY int initialize(const char* key, tagDllCapabilityData* capability, const char* spillFolder) {
    return gEngine.initialize(key, capability, spillFolder);
}
// The record comes by value, so nothing written to its fields gets back to the caller; results can
// only travel through the two pointers. Pointers inside the record still lead to the caller's
// memory.
LIBRARY_ENTRY int queryAllocationSize(tagstRECT rectangle, uint32_t mode, tagstRECT* outSize, uint16_t* bytesPerPixel,
                                      tagAdjustmentParameters record) {
    return gEngine.queryAllocationSize(rectangle, mode, outSize, bytesPerPixel, record);
}
LIBRARY_ENTRY int requestEstimate(tagstRECT rectangle, uint32_t mode, uint32_t* estimate,
                                  tagAdjustmentParameters record) {
    return gEngine.requestEstimate(rectangle, mode, estimate, record);
}
// Here the record comes by pointer, so changes the engine makes to it are seen by the caller.
LIBRARY_ENTRY int requestProcess(tagAdjustmentParameters* record, tagstRECT rectangle, uint32_t mode, void* rawImage,
                                 GetBlockCallback getBlock, ReturnBlockCallback returnBlock, ProgressCallback progress,
                                 uint16_t capacity, void* output) {
    return gEngine.requestProcess(record, rectangle, mode, rawImage, getBlock, returnBlock, progress, capacity, output);
}
LIBRARY_ENTRY int querySelfAdjustment(tagAdjustmentParameters* record, uint32_t mode, void* rawImage, E_SELF_ADJ kind,
                                      uint16_t x, uint16_t y, GetBlockCallback getBlock,
                                      ReturnBlockCallback returnBlock, ProgressCallback progress) {
    return gEngine.querySelfAdjustment(record, mode, rawImage, kind, x, y, getBlock, returnBlock, progress);
}
// composeTotal stands before composeNumber, and both have the same type: swapped arguments would
// compile without a word.
LIBRARY_ENTRY int requestCompose(tagstRECT rectangle, uint32_t mode, void* frame, GetBlockCallback getBlock,
                                 ReturnBlockCallback returnBlock, float composeValue, tagAdjustmentParameters record,
                                 ProgressCallback progress, uint16_t composeTotal, uint16_t composeNumber) {
    return gEngine.requestCompose(rectangle, mode, frame, getBlock, returnBlock, composeValue, record, progress,
                                  composeTotal, composeNumber);
}
// Has no block callbacks among its arguments, unlike requestProcess, so this call gives the engine
// no means to borrow or return blocks.
LIBRARY_ENTRY int requestProcess_quickdisplay(tagstRECT rectangle, uint32_t mode, void* rawImage,
                                              tagAdjustmentParameters record, ProgressCallback progress,
                                              uint16_t capacity, void* output) {
    return gEngine.requestProcess_quickdisplay(rectangle, mode, rawImage, record, progress, capacity, output);
}
LIBRARY_ENTRY int callBackProcess(ProgressCallback progress) { return gEngine.callBackProcess(progress); }
LIBRARY_ENTRY int freeDllMemory(E_FREE_DLL kind, uint16_t windowId, ReturnBlockCallback returnBlock) {
    return gEngine.freeDllMemory(kind, windowId, returnBlock);
}
LIBRARY_ENTRY int finalize() { return gEngine.finalize(); }

// For callers that look after the borrowed memory themselves.
LIBRARY_ENTRY void SetDllCapabilityData(tagDllCapabilityData* data) { gEngine.SetDllCapabilityData(data); }
// `available` must point to ten entries: the search can start at class 10, which reads
// available[9].
LIBRARY_ENTRY int8_t getSurfaceSizeNumber(uint32_t megabytes, const int8_t* available) {
    return gEngine.GetSurfaces().getSurfaceSizeNumber(megabytes, available);
}
// Goes straight to the surfaces, past EngineLibrary's own entries, so m_bCacheSet stays as it was.
// A false answer also comes for a window that has borrowed nothing or whose number is out of
// range.
LIBRARY_ENTRY bool ReturnSurfaces(ReturnBlockCallback returnBlock, uint16_t windowId) {
    return gEngine.GetSurfaces().ReturnSurfaces(returnBlock, windowId);
}
// Also true while there are no surfaces at all.
LIBRARY_ENTRY bool IsFreshStart() { return gEngine.GetSurfaces().IsFreshStart(); }
LIBRARY_ENTRY void RemoveAllObjectsFromSurface() { gEngine.GetSurfaces().RemoveAllObjectsFromSurface(); }
LIBRARY_ENTRY void PreNewWidnow() { gEngine.GetSurfaces().PreNewWidnow(); }

// These have nothing to do.
LIBRARY_ENTRY int UnderstandingConfirmation(ProgressCallback) { return 0; }
// Loading a library does not run its main; this is an exported function like the others.
__attribute__((visibility("default"))) int main() {
    FDebugPrintf("Main()\n");
    return 0;
}
