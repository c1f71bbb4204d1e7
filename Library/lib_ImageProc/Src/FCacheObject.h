#pragma once

#include <mutex>
#include <utility>
#include <vector>

#include "Library/lib_ImageProc/Src/FICache.h"

// What the logs show of an address: its low 32 bits.
inline unsigned int LogAddress(const void* address) {
    return static_cast<unsigned int>(reinterpret_cast<uintptr_t>(address));
}

// An entry of the cache, and the description of a spill file. Only the cache makes and frees them.
class FCacheObject final : public FICacheObject {
public:
    enum class Memory { Heap, Pool, Caller };

    // `lock` guards all that can change.
    FCacheObject(FCriticalSection& lock, const unsigned short* label, Memory memory, void* data, uint32_t size)
        : m_Lock(lock),
          m_usLabel(label),
          m_eMemory(memory),
          m_pData(static_cast<unsigned char*>(data)),
          m_uiSize(size) {}
    ~FCacheObject() override {
        if (m_eMemory == Memory::Heap) delete[] m_pData;
    }
    FCacheObject(const FCacheObject&) = delete;
    FCacheObject& operator=(const FCacheObject&) = delete;

    void AddRef() override {
        std::lock_guard hold(m_Lock);
        ++m_uiReferences;
    }
    void RemoveRef() override {
        std::lock_guard hold(m_Lock);
        if (m_uiReferences) --m_uiReferences;
    }
    void* GetPtr() const override { return m_pData; }
    uint32_t GetSize() const override { return m_uiSize; }
    uint32_t GetPriority() const override { return m_uiPriority; }
    void SetPriority(uint32_t priority) override { Set(m_uiPriority, priority); }
    const unsigned short* GetLabel() const override { return m_usLabel; }
    void SetLabel(const unsigned short* label) override { Set(m_usLabel, label); }
    const unsigned short* GetFileLabel() const override { return m_usFileLabel; }
    void SetFileLabel(const unsigned short* label) override { Set(m_usFileLabel, label); }
    void SetDiscardHandler(Handler handler) override { Set(m_pDiscard, handler); }
    void SetMemoryMovedHandler(Handler handler) override { Set(m_pMemoryMoved, handler); }
    void MoveTo(void* memory) override {
        Set(m_pData, static_cast<unsigned char*>(memory));
        if (m_pMemoryMoved) m_pMemoryMoved(this);
    }
    FMutex& GetMutex() override { return m_Mutex; }
    void Keep(std::shared_ptr<void> item) override {
        std::lock_guard hold(m_Lock);
        m_aKept.push_back(std::move(item));
    }

private:
    friend class FCache;
    friend class FMemBridge;

    template <class Field, class Value>
    void Set(Field& field, Value value) {
        std::lock_guard hold(m_Lock);
        field = value;
    }

    FCriticalSection& m_Lock;
    FUnicodeStr m_usLabel;
    FUnicodeStr m_usFileLabel;
    Memory m_eMemory;
    unsigned char* m_pData;
    uint32_t m_uiSize;
    uint32_t m_uiReferences = 1;
    uint32_t m_uiPriority = 0;
    Handler m_pDiscard = nullptr;
    Handler m_pMemoryMoved = nullptr;
    FMutex m_Mutex;
    std::vector<std::shared_ptr<void>> m_aKept;
};
