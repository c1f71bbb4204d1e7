#pragma once

#include <atomic>
#include <cstdint>

#include "Library/lib_ImageProc/Src/FIPEngine2/FIPEngine2.h"

// An executor whose stages are simple sums over their inputs: every output depends on everything that came before it,
// so a stale, moved or spoilt image shows in the final bytes: as real stages do, these leave rubbish in what they are
// allowed to use up. One stage at a time can be told to misbehave.
class StandInExecutor : public FIPEngine2 {
public:
    // Every manager made from now on uses it.
    static void Install();
    static void Uninstall();

    enum Trouble : uint32_t {
        None,
        Fail,         // with ERROR_STAGE
        Throw,        // an FException
        ThrowOther,   // something else
        Cancel,       // ends as cancelled without being asked
        WaitForever,  // until it is cancelled
    };
    // The next request of that type meets it, once.
    static void Plan(uint32_t requestType, Trouble trouble);
    static bool IsWaitingForever();
    static void Rest(bool rests);                       // stages end at once and leave their outputs as they are
    static uint32_t GetRunCount(uint32_t requestType);  // since the program began

protected:
    FAsync::State Process(FIPERequest& request) override;
};
