#pragma once

#include <condition_variable>
#include <mutex>

#include "Library/lib_ImageProc/Src/FAsync.h"
#include "Library/lib_ImageProc/Src/FIPEngine2/FIIPEngine2.h"
#include "Library/lib_Threading/Src/FIThread.h"

// The executor with one worker thread. Nothing of a request is touched after its final status is published.
class FIPEngine2 : public FIIPEngine2 {
public:
    FIPEngine2();
    ~FIPEngine2() override;  // lets a request in flight end first
    void Request(FIPERequest* request) override;
    void Idle() override;

protected:
    // Does the work of a request on the worker thread. Answers FAsync::Complete or Cancelled; failures are thrown.
    virtual FAsync::State Process(FIPERequest& request);

private:
    void RunWorker();
    void HandleRequest(FIPERequest& request);

    std::mutex m_Lock;  // guards the members below
    std::condition_variable m_Changed;
    FIPERequest* m_pRequest = nullptr;  // in flight
    bool m_bQuit = false;
    FIThread* m_pThread;
};
