#include "Library/lib_PixelProc2/Src/Work/DoThreadedPix.h"

#include <immintrin.h>
#include <sched.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cfenv>
#include <chrono>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>

namespace {

uint32_t LongestBand(uint32_t rows, uint32_t workers) {
    if (rows <= 128) return std::max(rows / (4 * workers), 1u);  // often pieces of a picture, each with much to do
    // Filters read beside their band, which shorter ones would pay for.
    return std::max(rows / (8 * workers), std::min((rows + workers - 1) / workers, 16u));
}

// The floating-point mode that programs start with, for as long as this lives.
class DefaultFloats {
public:
    DefaultFloats() {
        fegetenv(&m_Before);
        fesetenv(FE_DFL_ENV);
    }
    ~DefaultFloats() { fesetenv(&m_Before); }
    DefaultFloats(const DefaultFloats&) = delete;
    DefaultFloats& operator=(const DefaultFloats&) = delete;

private:
    fenv_t m_Before;
};

// One call of the fan-out. It lives in its caller's frame, which stays until no worker is counted in `helpers`.
struct Call {
    PixBandRecord record;  // with all rows, and the sums of the first worker
    size_t sumStride;      // from the sums of a worker to those of the next
    uint32_t workers;
    uint32_t rows = record.lastRow - record.firstRow + 1;
    uint32_t longest = LongestBand(rows, workers);
    std::atomic<uint32_t> taken = 0;  // so many rows
    std::atomic<bool> failed = false;
    std::exception_ptr error{};
    uint32_t joined = 1;                    // with the caller; changed under the lock of the workers
    std::atomic<unsigned int> helpers = 0;  // likewise
    std::condition_variable helpersGone{};

    // Takes the next band, of `least` rows or more. Towards the end bands become shorter, so that no worker waits long
    // for another.
    bool TakeBand(uint32_t worker, uint32_t least, PixBandRecord& band) {
        uint32_t first = taken, count;
        do {
            const uint32_t left = rows - first;
            if (left == 0) return false;
            count = std::clamp(left / (2 * workers), std::max(longest / 3, 1u), longest);
            count = std::min(std::max(count, least), left);
        } while (!taken.compare_exchange_weak(first, first + count));
        band = record;
        band.firstRow += first;
        band.lastRow = band.firstRow + count - 1;
        band.workerIndex = worker;
        if (record.partialSums) band.partialSums += worker * sumStride;
        return true;
    }
    void RunBands(uint32_t worker) {
        DefaultFloats floats;
        uint32_t least = workers == 1 ? rows : 1;
        for (PixBandRecord band; TakeBand(worker, least, band);) {
            const auto start = std::chrono::steady_clock::now();
            try {
                band.bandFunc(&band);
            } catch (...) {
                if (!failed.exchange(true)) error = std::current_exception();
            }
            // Taking a band has a price, too: what is done in no time is taken in larger ones.
            if (std::chrono::steady_clock::now() - start < std::chrono::microseconds(2)) least *= 4;
        }
    }
};

// Waking a thread takes about as long as most gaps between fan-outs: so whoever waits looks around for a while before
// it sleeps. Soon it lets other programs go first.
constexpr std::chrono::microseconds kPatience(200), kFirstLook(50);

template <class Condition>
bool ComesTrueSoon(const Condition& condition) {
    if (condition()) return true;
    const auto start = std::chrono::steady_clock::now();
    for (auto waited = start - start; waited < kPatience; waited = std::chrono::steady_clock::now() - start) {
        waited < kFirstLook ? _mm_pause() : std::this_thread::yield();
        if (condition()) return true;
    }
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
            if (!m_bComplete) Start();
            m_Calls.push_back(&call);
            m_uiOpenCalls++;
        }
        m_Wake.notify_all();
        call.RunBands(0);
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
            m_bComplete = false;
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
        const uint32_t count = NumSysCores() - 1;  // callers work too
        try {
            m_Threads.reserve(count);
            while (m_Threads.size() < count) m_Threads.emplace_back([this, crew = m_uiCrew.load()] { Work(crew); });
            m_bComplete = true;
        } catch (const std::exception&) {  // those that did start do the work; the next call tries again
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
            uint32_t worker = call.joined++;
            if (call.joined == call.workers) Close(call);
            lock.unlock();
            call.RunBands(worker);
            lock = Lock();
            Close(call);
            if (--call.helpers == 0) call.helpersGone.notify_one();
        }
    }

    std::mutex m_Lock;
    std::condition_variable m_Wake;
    std::vector<Call*> m_Calls;             // those with work for one more
    std::atomic<size_t> m_uiOpenCalls = 0;  // their number
    std::vector<std::thread> m_Threads;
    bool m_bComplete = false;                // there is one for each core
    std::atomic<unsigned int> m_uiCrew = 0;  // counts up when the threads are to end
};

// Made first and destroyed last: other static objects may fan out until they are gone.
PixWorkers gPixWorkers __attribute__((init_priority(101)));

}  // namespace

static void RunBands(PixBandFunc func, void* firstMap, void* secondMap, uint32_t startRow, uint32_t endRow,
                     void* params, uint32_t workers, std::vector<int32_t>* sums) {
    if (startRow >= endRow) return;
    workers = std::clamp(workers, 1u, endRow - startRow);
    // The gap keeps two workers off one cache line.
    size_t stride = sums ? sums->size() + 64 / sizeof(int32_t) : 0;
    std::vector<int32_t> partialSums(workers * stride);

    Call call{{func, firstMap, secondMap, startRow, endRow - 1, 0, params, sums ? partialSums.data() : nullptr},
              stride,
              workers};
    if (workers == 1) {
        call.RunBands(0);
    } else {
        gPixWorkers.Run(call);
    }
    if (call.error) std::rethrow_exception(call.error);

    for (uint32_t i = 0; sums && i < workers; i++) {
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
