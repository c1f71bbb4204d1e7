#pragma once

#include <cstdint>
#include <string>

#include "VRF_ReadLib/cross/UnManagedDll.h"
#include "interface/EngineInterface.h"

// The plug-in's tie to the memory broker, from which it and the engines borrow their large working memory, and the
// three engine calls of a develop. The first manager of the process loads the broker, the last one ends it, or the
// program when it exits; make and destroy them on one thread. Answers are those of the called library: 0 is success, 4
// a missing library or entry.
class ImageProcessingManager {
public:
    // The folder ends in "/". `status` becomes 0, 3 when the broker does not load, or the broker's refusal.
    ImageProcessingManager(const std::string& pluginFolder, int& status);
    ~ImageProcessingManager();
    ImageProcessingManager(const ImageProcessingManager&) = delete;
    ImageProcessingManager& operator=(const ImageProcessingManager&) = delete;

    int initSurface();    // tells the broker how many blocks of which sizes there are
    int deleteSurface();  // gives up the blocks that were added to those

    // `size`: bytes of the bitmap, header included, that one develop call may write. An output without pixels, or one
    // of more than 2 GB, answers -3.
    int getOutputImageSize(const UnManagedDll& engine, const tagAdjustmentParameters& record, tagstRECT rectangle,
                           uint32_t mode, int32_t& size);

    // One develop call; `output` holds `size` bytes. Afterwards the record is as the engine left it, or untouched when
    // nothing was developed.
    int editImage(const UnManagedDll& engine, tagAdjustmentParameters& record, tagstRECT rectangle, uint32_t mode,
                  void* rawImage, ProgressCallback progress, void* output, int32_t size);

    // Lets the engine measure `kind`; the record then holds what it proposes.
    int getAutoAdjustmentParameters(const UnManagedDll& engine, tagAdjustmentParameters& record, uint32_t mode,
                                    void* rawImage, E_SELF_ADJ kind, uint16_t x, uint16_t y, ProgressCallback progress);

    int finalizeEditingImage(const UnManagedDll& engine, uint16_t windowId, E_FREE_DLL kind);
};

// The blocks that the plug-in itself borrows.
constexpr int RawImageMegabytes = 192;
constexpr int CodedDataMegabytes = 74;

// A block of the broker's memory; it goes back with the object, which must not outlive the managers.
class BorrowedSurface {
public:
    BorrowedSurface() = default;
    ~BorrowedSurface() { Return(); }
    BorrowedSurface(const BorrowedSurface&) = delete;
    BorrowedSurface& operator=(const BorrowedSurface&) = delete;

    int Borrow(int megabytes, uint32_t info);  // the broker's answer; without a block unless it is 0
    int Return();                              // the broker's answer; 0 when there is nothing to return
    void* Block() const { return m_block; }

private:
    void* m_block = nullptr;
    uint32_t m_info = 0;
};
