/*
 * Ties the process to one memory broker and passes the engines' calls through. The broker library
 * is shared by all managers and counted in refCount; engines receive two plain functions that
 * reach it, so their working memory and the blocks of BorrowedSurface come from the same store.
 * Sizes are computed before a develop, since the engine is told its room in whole megabytes. Calls
 * that change a record work on a copy, which replaces the caller's record on success.
 */
#include "VRF_ReadLib/cross/ImageProcessingManager.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <utility>

#include "BuildSettings.h"
#include "VRF_ReadLib/cross/ClassImageProcessingConst.h"
#include "VRF_ReadLib/cross/DynamicProgramLoad.h"

namespace {

// Count and megabytes of the classes 1 to 10; what the driver leaves is the engines'.
constexpr int32_t SurfaceClasses[10][2] = {
    {1, 420}, {1, 270}, {1, RawImageMegabytes}, {1, 180}, {1, 180}, {1, CodedDataMegabytes}, {1, 31}, {1, 31},
    {0, 31},  {0, 31}};

// Made when it is first needed: a global driver may start before this file's own globals are there.
UnManagedDll& hdlKestaSurfaceDll() {
    static UnManagedDll library;
    return library;
}
// Counts every constructed manager, also one whose status is not 0, because its destructor counts
// down too. It is a plain int without a lock.
int refCount = 0;

// Engines take a bare function pointer, with no object beside it, so this one and the next must
// find the library by themselves.
int funcGetSurface(int megabytes, void** block, uint32_t* info) {
    return dllExecuteGetSurface(hdlKestaSurfaceDll(), megabytes, block, info);
}

int funcReturnSurface(void* block, uint32_t info) { return dllExecuteReturnSurface(hdlKestaSurfaceDll(), block, info); }

// May run twice, for the last manager and again at exit. Emptying the library makes IsLoaded fail,
// so that a later manager loads the broker anew.
void EndBroker() {
    dllExecuteEndSurface(hdlKestaSurfaceDll());
    hdlKestaSurfaceDll() = {};
}

}  // namespace

ImageProcessingManager::ImageProcessingManager(const std::string& pluginFolder, int& status) {
    status = 0;
    ++refCount;
    // Taking the reference constructs the static library before atexit registers EndBroker; so at
    // exit EndBroker runs first and still finds the object alive.
    UnManagedDll& broker = hdlKestaSurfaceDll();
    if (broker.IsLoaded()) return;
    broker = UnManagedDll(pluginFolder + "surfacebroker.dylib");
    std::atexit(EndBroker);  // after the engines: they are loaded later, and what is registered last comes first
    char hardware[16];
    status = broker.IsLoaded() ? dllExecuteGetHwInfo(broker, ENGINE_HANDSHAKE, hardware) : 3;
}

ImageProcessingManager::~ImageProcessingManager() {
    if (--refCount == 0) EndBroker();
}

int ImageProcessingManager::initSurface() { return dllExecuteInitSurface(hdlKestaSurfaceDll(), SurfaceClasses); }

int ImageProcessingManager::deleteSurface() { return dllExecuteDeleteAddSurface(hdlKestaSurfaceDll()); }

int ImageProcessingManager::getOutputImageSize(const UnManagedDll& engine, const tagAdjustmentParameters& record,
                                               tagstRECT rectangle, uint32_t mode, int32_t& size) {
    // If the engine answers 0 but fills in nothing, bytesPerPixel stays 0, and the row test below
    // answers -3.
    tagstRECT output = rectangle;
    uint16_t bytesPerPixel = 0;
    if (int answer = dllExecuteQueryAllocationSize(engine, rectangle, mode, &output, &bytesPerPixel, record)) {
        return answer;
    }
    int64_t width = int64_t{output.right} - output.left;
    int64_t height = int64_t{output.bottom} - output.top;
    const bool loupe = mode == MODE_LOUPE || mode == MODE_LOUPE_3;  // sized as the user sees it, not as the sensor lies
    // The swap changes the size, as padding is per row. At 3 bytes a pixel, 1000 x 667 takes 3000
    // * 667 = 2001000 bytes, but 667 x 1000 takes 2004 * 1000 = 2004000.
    if (loupe && record.usOrientation >= 5 && record.usOrientation <= 8) std::swap(width, height);

    const int64_t rowBytes = (width * bytesPerPixel + 3) / 4 * 4;
    constexpr int64_t most = std::numeric_limits<int32_t>::max() - ClassImageProcessingConst::BitmapHeaderSize;
    // Dividing instead of multiplying keeps the test itself from overflowing, and height is tested
    // before it divides. `most` already leaves room for the header.
    if (rowBytes <= 0 || height <= 0 || rowBytes > most / height) return -3;
    size = static_cast<int32_t>(rowBytes * height) + ClassImageProcessingConst::BitmapHeaderSize;
    return 0;
}

int ImageProcessingManager::editImage(const UnManagedDll& engine, tagAdjustmentParameters& record, tagstRECT rectangle,
                                      uint32_t mode, void* rawImage, ProgressCallback progress, void* output,
                                      int32_t size) {
    constexpr int64_t megabyte = 1 << 20;
    // Rounded up: 2001000 bytes are announced as 2. The engine does not learn the exact size, so
    // `size` must come from getOutputImageSize for the same record, rectangle and mode.
    const auto capacity = static_cast<uint16_t>(std::min<int64_t>((size + megabyte - 1) / megabyte, 65535));
    tagAdjustmentParameters changed = record;
    const int answer = dllExecuteRequestProcess(engine, &changed, rectangle, mode, rawImage, funcGetSurface,
                                                funcReturnSurface, progress, capacity, output);
    // After a cancel or a failure the caller's record is still the one it sent, fit for another
    // try.
    if (answer == E_ANSWER_DONE || answer == E_ANSWER_PART_DONE) record = changed;
    return answer;
}

int ImageProcessingManager::getAutoAdjustmentParameters(const UnManagedDll& engine, tagAdjustmentParameters& record,
                                                        uint32_t mode, void* rawImage, E_SELF_ADJ kind, uint16_t x,
                                                        uint16_t y, ProgressCallback progress) {
    tagAdjustmentParameters changed = record;
    const int answer = dllExecuteQuerySelfAdjustment(engine, &changed, mode, rawImage, kind, x, y, funcGetSurface,
                                                     funcReturnSurface, progress);
    if (answer == 0) record = changed;
    return answer;
}

// The engine gives its blocks back through the callback, so this must run while a manager still
// keeps the broker loaded.
int ImageProcessingManager::finalizeEditingImage(const UnManagedDll& engine, uint16_t windowId, E_FREE_DLL kind) {
    return dllExecuteFreeDllMemory(engine, kind, windowId, funcReturnSurface);
}

int BorrowedSurface::Borrow(int megabytes, uint32_t info) {
    // The old block goes back first: the larger classes have a single block each, and a second
    // request could find none.
    Return();
    m_info = info;
    const int answer = funcGetSurface(megabytes, &m_block, &m_info);
    // A pointer left behind by a refused request must not reach Return.
    if (answer != 0) m_block = nullptr;
    return answer;
}

int BorrowedSurface::Return() {
    // Forgets the block before returning it, so a second call, such as the destructor's, does
    // nothing even if the broker refused.
    void* block = std::exchange(m_block, nullptr);
    return block ? funcReturnSurface(block, m_info) : 0;
}
