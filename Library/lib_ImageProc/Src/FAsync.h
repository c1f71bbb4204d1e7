#pragma once

#include <atomic>
#include <cstdint>
#include <new>

#include "Library/lib_Strings/Src/FString.h"
#include "Library/lib_Strings/Src/FUnicodeStr.h"

// How a task stands. Its worker writes error code and message first and the final state last; whoever polls reads the
// state first.
class FAsync {
public:
    enum State : uint32_t {
        NotStarted = 0,
        Busy = 1,
        Complete = 2,
        Cancelled = 3,
        Failed = 4,
        Divided = 5  // one part of several is done: call again
    };

    FAsync() = default;
    FAsync(const FAsync& other) { *this = other; }
    FAsync& operator=(const FAsync& other) {
        m_dProgress = other.m_dProgress;
        m_uiErrorCode = other.m_uiErrorCode;
        Tell([&] { m_usMessage = other.m_usMessage; });
        m_bCancel = other.m_bCancel.load();
        m_uiState = other.m_uiState.load();
        return *this;
    }

    bool IsBusy() const { return m_uiState == Busy; }
    bool IsComplete() const { return m_uiState == Complete; }
    bool IsCancelled() const { return m_uiState == Cancelled; }
    bool IsDivided() const { return m_uiState == Divided; }
    uint32_t ErrorCode() const { return m_uiErrorCode; }

    // Says what went wrong, in a format for up to two texts.
    void SetError(uint32_t errorCode, const char* format, const char* first = "", const char* second = "") noexcept {
        m_uiErrorCode = errorCode;
        Tell([&] { m_usMessage.Format(format, first, second); });
    }
    // The same, and ends the task as failed; the state is published last.
    void Fail(uint32_t errorCode, const char* format, const char* first = "", const char* second = "") noexcept {
        SetError(errorCode, format, first, second);
        m_uiState = Failed;
    }

    double m_dProgress = 0;
    std::atomic<uint32_t> m_uiState = NotStarted;
    uint32_t m_uiErrorCode = 0;
    FUnicodeStr m_usMessage;
    std::atomic<bool> m_bCancel = false;  // asks the task to stop at its next checkpoint

private:
    // Memory may be what is missing: then the error code has to do.
    template <class Write>
    void Tell(const Write& write) noexcept {
        try {
            write();
        } catch (const std::bad_alloc&) {
            m_usMessage.Empty();
        }
    }
};

// A request, or a stage of one, cannot go on, for a reason that has an error code of its own. Thrown.
struct StageFailure {
    uint32_t errorCode;
    FString message;
};
