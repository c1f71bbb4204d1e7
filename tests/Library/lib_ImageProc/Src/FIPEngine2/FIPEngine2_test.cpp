/*
 * Checks how the engine runs a request in the background and reports its end. Test requests carry
 * the function that the engine is to execute, so each test decides whether it succeeds, blocks or
 * throws. The owner posts a request and calls Idle until the status is no longer busy; state,
 * error code and message are read after that.
 */
#include "Library/lib_ImageProc/Src/FIPEngine2/FIPEngine2.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <new>

#include "Library/lib_ImageProc/Src/FIPERequest.h"
#include "Library/lib_Threading/Src/FSyncObject.h"
#include "Library/lib_Util/Src/FException.h"

namespace {

class TestRequest : public FIPERequest {
public:
    explicit TestRequest(
        std::function<FAsync::State()> run = [] { return FAsync::Complete; }, uint32_t type = Stage1)
        : m_Run(std::move(run)), m_uiType(type) {}
    uint32_t Type() const override { return m_uiType; }
    std::function<FAsync::State()> m_Run;
    uint32_t m_uiType;
};

class Executor : public FIPEngine2 {
    // The cast is unchecked, so this executor may only be given requests of the class above.
    FAsync::State Process(FIPERequest& request) override { return static_cast<TestRequest&>(request).m_Run(); }
};

void RunToEnd(FIIPEngine2& executor, FIPERequest& request) {
    executor.Request(&request);
    while (request.m_Status.IsBusy()) executor.Idle();
}

TEST(FIPEngine2Threads, EndsEveryRequestWithWhatBecameOfIt) {
    struct Case {
        std::function<FAsync::State()> run;
        uint32_t state, errorCode;
        const char* message;
    } const cases[] = {
        {[] { return FAsync::Complete; }, FAsync::Complete, 0, ""},
        {[] { return FAsync::Cancelled; }, FAsync::Cancelled, 0, ""},
        {[]() -> FAsync::State {
             // A StageFailure keeps its code and text as they are. Other exceptions get the
             // engine's name in front and a code by kind: 13 for lack of memory, 14 for the rest,
             // even for a thrown number.
             throw StageFailure{18, "own code"};
         },
         FAsync::Failed, 18, "own code"},
        {[]() -> FAsync::State { throw FExceptionPixelProc2("no way"); }, FAsync::Failed, 14,
         "FIPEngine2: Pixel processing2 exception (no way)"},
        {[]() -> FAsync::State { throw FExceptionLentMemory("no room"); }, FAsync::Failed, 13, "FIPEngine2: no room"},
        {[]() -> FAsync::State { throw std::bad_alloc(); }, FAsync::Failed, 13, "FIPEngine2"},
        {[]() -> FAsync::State { throw 1; }, FAsync::Failed, 14, "FIPEngine2: unknown exception"},
    };
    Executor executor;
    for (const Case& c : cases) {
        TestRequest request(c.run);
        RunToEnd(executor, request);
        EXPECT_EQ(request.m_Status.m_uiState, c.state);
        EXPECT_EQ(request.m_Status.ErrorCode(), c.errorCode);
        EXPECT_STREQ(request.m_Status.m_usMessage.GetASCIIString(), c.message);
    }
}

TEST(FIPEngine2Threads, RefusesASecondRequestAndUnknownOnes) {
    Executor executor;
    FEvent go;
    // Blocks inside Process until the event is set. Request must therefore return while the work
    // goes on in another thread, or the test would hang right here.
    TestRequest slow([&] {
        go.Wait(-1);
        return FAsync::Complete;
    });
    executor.Request(&slow);
    TestRequest second;
    // Refused at once, without any Idle, and the running request is not disturbed.
    executor.Request(&second);
    EXPECT_EQ(second.m_Status.ErrorCode(), 1u);
    TestRequest unknown([] { return FAsync::Complete; }, FIPERequest::TypeCount);
    // The engine is still busy, yet the answer is 4 and not 1: the type is checked before the
    // engine looks whether it is free.
    executor.Request(&unknown);
    EXPECT_EQ(unknown.m_Status.ErrorCode(), 4u);
    // The request and the event are destroyed before the executor, so the work has to be over
    // before the test returns.
    go.Set();
    while (slow.m_Status.IsBusy()) executor.Idle();
    EXPECT_TRUE(slow.m_Status.IsComplete());
}

// The owner may delete a request as soon as it is over, and post the next one.
TEST(FIPEngine2Threads, LeavesAFinishedRequestAlone) {
    Executor executor;
    // The request is freed at the end of each round, so an engine that touched it after reporting
    // the end would use freed memory. Many rounds give such a rare overlap a chance to show. The
    // next request must also be accepted straight away, not refused as a second one.
    for (int i = 0; i < 2000; ++i) {
        auto request = std::make_unique<TestRequest>();
        RunToEnd(executor, *request);
        ASSERT_TRUE(request->m_Status.IsComplete());
    }
}

}  // namespace
