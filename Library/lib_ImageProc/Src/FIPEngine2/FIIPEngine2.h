#pragma once

#include <cstdint>

class FIPERequest;

// The stage executor: runs one stage request at a time on its own thread.
class FIIPEngine2 {
public:
    virtual ~FIIPEngine2() = default;
    // Posts a request; its status tells how it ends. It stays the caller's, who keeps it while it is busy.
    virtual void Request(FIPERequest* request) = 0;
    // Gives the request in flight up to 100 ms and returns as soon as it ends; at once when there is none.
    virtual void Idle() = 0;

    static FIIPEngine2* Create();
    static void Destroy(FIIPEngine2*& engine);

    // What Create makes. Tests put an executor of their own here before the first manager is made; null is the real
    // one.
    using Factory = FIIPEngine2* (*)();
    static Factory sm_pFactory;
};
