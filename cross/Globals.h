#pragma once

#include <new>
#include <utility>

#include "platform/host/HostInterface.h"

// What the plug-in keeps from step to step of an import, in a handle of the host's.
struct Globals {
    // Of the current step.
    AcquireRecord* record;
    int16_t* result;

    uint32_t import = 0;  // its number, from prepare on

    // Values that recorded actions hold. Only the last three change what an import delivers.
    int32_t vertical = 256;
    int32_t horizontal = 256;
    AcquireRecord::Mode imageMode = AcquireRecord::RGB;
    bool invert = false;
    bool alpha = false;

    bool dialogs = true;                // the host wants windows
    bool reset = false;                 // the next step starts with everything as it was at first
    bool acquireAgain = false;          // the action being played goes on with another picture
    uint32_t listCount = 0;             // pictures that it still holds
    DescriptorReader reader = nullptr;  // reads them

    static constexpr int MostStored = 50;
    int storedCount = 0;
    HostHandle stored[MostStored];  // what is to be recorded of each picture
};

// The globals, locked for one step. Without memory there are none.
class LockedGlobals {
public:
    LockedGlobals(AcquireRecord& record, HostHandle& data, int16_t& result) : m_handles(record.handles), m_data(data) {
        if (!m_handles) return;
        const bool first = !data;
        if (first) data = m_handles->make(sizeof(Globals));
        uint8_t* bytes = data ? m_handles->lock(data) : nullptr;
        if (!bytes) {
            if (first && data) m_handles->dispose(std::exchange(data, nullptr));  // nothing is in it yet
            return;
        }
        m_globals = first ? new (bytes) Globals : reinterpret_cast<Globals*>(bytes);
        m_globals->record = &record;
        m_globals->result = &result;
    }
    ~LockedGlobals() {
        if (m_globals) m_handles->unlock(m_data);
    }
    LockedGlobals(const LockedGlobals&) = delete;
    LockedGlobals& operator=(const LockedGlobals&) = delete;

    Globals* get() const { return m_globals; }

private:
    const HandleSuite* m_handles;
    HostHandle& m_data;
    Globals* m_globals = nullptr;
};
