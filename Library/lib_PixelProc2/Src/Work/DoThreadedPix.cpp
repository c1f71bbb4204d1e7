#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

#include <immintrin.h>
#include <sched.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>

namespace {

// One call of the fan-out. It lives in its caller's frame, which stays until no worker is counted in `helpers`.
struct Call {
    std::vector<PixBandRecord> bands;
    std::atomic<size_t> taken = 0;
    std::atomic<bool> failed = false;
    std::exception_ptr error;
    std::atomic<unsigned int> helpers = 0;  // changed under the lock of the workers
    std::condition_variable helpersGone;

    void RunBands() {
        for (size_t i; (i = taken++) < bands.size();) {
            try {
                bands[i].bandFunc(&bands[i]);
            } catch (...) {
                if (!failed.exchange(true)) error = std::current_exception();
            }
        }
    }
};

// Waking a thread takes about this long, and fan-outs come in quick succession: so whoever waits looks around for a
// while before it sleeps.
constexpr std::chrono::microseconds kPatience(50);

template <class Condition>
bool ComesTrueSoon(const Condition& condition) {
    if (condition()) return true;
    auto end = std::chrono::steady_clock::now() + kPatience;
    do {
        _mm_pause();
        if (condition()) return true;
    } while (std::chrono::steady_clock::now() < end);
    return false;
}

// The threads behind all fan-outs. A caller works on its own bands and waits only for those that a worker has begun, so
// it gets on without any worker, and band functions can fan out themselves.
class PixWorkers {
public:
    ~PixWorkers() { End(); }

    void Run(Call& call) {
        {
            auto lock = Lock();
            if (m_Threads.empty()) Start();
            m_Calls.push_back(&call);
            m_uiOpenCalls++;
        }
        m_Wake.notify_all();
        call.RunBands();
        {
            auto lock = Lock();
            Close(call);
        }
        ComesTrueSoon([&] { return call.helpers == 0; });
        auto lock = Lock();
        call.helpersGone.wait(lock, [&] { return call.helpers == 0; });
    }

    void End() {
        std::vector<std::thread> threads;
        {
            auto lock = Lock();
            m_uiCrew++;
            threads.swap(m_Threads);
        }
        m_Wake.notify_all();
        for (std::thread& thread : threads) thread.join();
    }

private:
    std::unique_lock<std::mutex> Lock() {
        std::unique_lock lock(m_Lock, std::defer_lock);
        if (!ComesTrueSoon([&] { return lock.try_lock(); })) lock.lock();
        return lock;
    }

    void Start() {
        uint32_t count = NumSysCores() - 1;  // callers work too
        m_Threads.reserve(count);
        try {
            while (m_Threads.size() < count) m_Threads.emplace_back([this, crew = m_uiCrew.load()] { Work(crew); });
        } catch (const std::system_error&) {  // those that did start do the work
        }
    }

    void Close(Call& call) { m_uiOpenCalls -= std::erase(m_Calls, &call); }

    void Work(unsigned int crew) {
        auto wanted = [&] { return m_uiOpenCalls > 0 || crew != m_uiCrew; };
        while (true) {
            bool soon = ComesTrueSoon(wanted);
            auto lock = Lock();
            if (!soon && !wanted()) m_Wake.wait(lock);
            if (crew != m_uiCrew) return;
            if (m_Calls.empty()) continue;  // others were faster; the next call is near
            Call& call = *m_Calls.back();   // the newest: an inner fan-out holds up the outer one
            call.helpers++;
            lock.unlock();
            call.RunBands();
            lock = Lock();
            Close(call);
            if (--call.helpers == 0) call.helpersGone.notify_one();
        }
    }

    std::mutex m_Lock;
    std::condition_variable m_Wake;
    std::vector<Call*> m_Calls;             // those with bands that nobody has begun
    std::atomic<size_t> m_uiOpenCalls = 0;  // their number
    std::vector<std::thread> m_Threads;
    std::atomic<unsigned int> m_uiCrew = 0;  // counts up when the threads are to end
};

// Made first and destroyed last: other static objects may fan out until they are gone.
PixWorkers gPixWorkers __attribute__((init_priority(101)));

}  // namespace

static void RunBands(PixBandFunc func, void* firstMap, void* secondMap, uint32_t startRow, uint32_t endRow,
                     void* params, uint32_t workers, std::vector<int32_t>* sums) {
    if (startRow >= endRow) return;
    uint32_t rows = endRow - startRow;
    uint32_t count = std::clamp(workers, 1u, rows);
    // The gap keeps two workers off one cache line.
    size_t stride = sums ? sums->size() + 64 / sizeof(int32_t) : 0;
    std::vector<int32_t> partialSums(count * stride);

    Call call;
    call.bands.reserve(count);
    for (uint32_t i = 0; i < count; i++) {
        uint32_t first = startRow + i * (rows / count);
        uint32_t last = i + 1 < count ? first + rows / count - 1 : endRow - 1;
        call.bands.push_back(
            {func, firstMap, secondMap, first, last, i, params, sums ? &partialSums[i * stride] : nullptr});
    }
    if (count == 1) {
        call.RunBands();
    } else {
        gPixWorkers.Run(call);
    }
    if (call.error) std::rethrow_exception(call.error);

    for (uint32_t i = 0; sums && i < count; i++) {
        for (size_t j = 0; j < sums->size(); j++) {
            (*sums)[j] = static_cast<int32_t>(static_cast<uint32_t>((*sums)[j]) +
                                              static_cast<uint32_t>(partialSums[i * stride + j]));
        }
    }
}

void DoThreadedPix(PixBandFunc func, void* firstMap, void* secondMap, uint32_t rows, void* params, uint32_t workers) {
    RunBands(func, firstMap, secondMap, 0, rows, params, workers, nullptr);
}

void DoThreadedPixZoom(PixBandFunc func, void* firstMap, void* secondMap, uint32_t rows, void* params, uint32_t workers,
                       uint32_t startRow) {
    RunBands(func, firstMap, secondMap, startRow, rows, params, workers, nullptr);
}

void DoThreadedPixWithSumUpPart(PixBandFunc func, void* firstMap, void* secondMap, uint32_t rows, void* params,
                                uint32_t workers, std::vector<int32_t>& sums) {
    RunBands(func, firstMap, secondMap, 0, rows, params, workers, &sums);
}

void ShutDownPixWorkers() { gPixWorkers.End(); }

uint32_t NumSysCores() {
    cpu_set_t usable;
    if (sched_getaffinity(0, sizeof usable, &usable) == 0)
        return static_cast<uint32_t>(std::max(CPU_COUNT(&usable), 1));
    return static_cast<uint32_t>(std::max(sysconf(_SC_NPROCESSORS_CONF), 1L));
}
