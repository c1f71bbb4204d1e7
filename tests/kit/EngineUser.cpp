/*
 * Plays the program that calls the engine: it owns the raw pixels, the calibration data and the
 * adjustment record, lends memory blocks and an output buffer, and collects pixels and progress
 * values. EntriesOf gives the same set of entry points for an engine object and for a loaded
 * library, so either can be driven. The callbacks get no pointer to their user, so block counts,
 * progress values and the cancel function are shared by the whole process; the constructor resets
 * the limit, the progress values and the cancel function.
 */
#include "tests/kit/EngineUser.h"

#include <dlfcn.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <new>
#include <utility>

#include "BuildSettings.h"
#include "Library/lib_ImageProc/Src/FIPManager.h"

int EngineUser::sm_iBlocks = 6;
int EngineUser::sm_iLent = 0;
std::vector<int> EngineUser::sm_aProgress;
std::function<bool()> EngineUser::sm_Cancel;

// munmap needs the size of a block, but ReturnBlock is told only its address.
static std::map<void*, size_t> gBlocks;

EngineEntries EntriesOf(EngineLibrary& e) {
    // The order is that of the fields in EngineEntries, as in the overload below. The lambdas
    // refer to e, which therefore has to outlive them.
    return {
        [&](auto... a) { return e.initialize(a...); },
        [&](auto... a) { return e.requestProcess(a...); },
        [&](auto... a) { return e.querySelfAdjustment(a...); },
        [&](auto... a) { return e.requestCompose(a...); },
        [&](auto... a) { return e.requestProcess_quickdisplay(a...); },
        [&](auto... a) { return e.freeDllMemory(a...); },
        [&](auto... a) { return e.finalize(a...); },
    };
}

template <class Entry>
static Entry* Find(void* library, const char* name) {
    return reinterpret_cast<Entry*>(dlsym(library, name));
}

EngineEntries EntriesOf(void* library) {
    return {Find<InitializeEntry>(library, "initialize"),
            Find<RequestProcessEntry>(library, "requestProcess"),
            Find<QuerySelfAdjustmentEntry>(library, "querySelfAdjustment"),
            Find<RequestComposeEntry>(library, "requestCompose"),
            Find<RequestQuickDisplayEntry>(library, "requestProcess_quickdisplay"),
            Find<FreeDllMemoryEntry>(library, "freeDllMemory"),
            Find<FinalizeEntry>(library, "finalize")};
}

EngineUser::EngineUser(EngineEntries entries, uint32_t dataFormat, SyntheticCamera::Frame frame)
    : engine(std::move(entries)), camera(dataFormat, frame) {
    raw = DecodedPixels(camera.Expose(PatchesScene(), 1));
    calibration = camera.CalibrationData();
    calibration.resize(8764600);  // as the driver hands it over

    uint16_t width = static_cast<uint16_t>(camera.active.right - camera.active.left + 1);
    uint16_t height = static_cast<uint16_t>(camera.active.bottom - camera.active.top + 1);
    record.usFieldCount = 128;
    record.usWidth = record.usCropRight = width;
    record.usHeight = record.usCropBottom = height;
    record.usOrientation = 1;
    record.usCameraType = dataFormat >= 39 ? 24 : 23;
    record.usCroppedReadout = dataFormat >= 41;
    // The record points into calibration, so the vector must keep its buffer from here on. SetISO
    // therefore overwrites it in place and fills the rest with zeros.
    record.pCalibrationData = calibration.data();
    record.pGpuInfo = &gpu;
    record.uiOption84 = 0;
    record.usWindowId = 1;
    SendEverything();
    sm_iBlocks = 6;
    sm_Cancel = nullptr;
    sm_aProgress.clear();
}

EngineUser::~EngineUser() {
    engine.freeDllMemory(E_FREE_DLL_ALL, 1, ReturnBlock);
    engine.finalize();
}

void EngineUser::SendEverything() {
    for (uint32_t& word : record.auiPresence) word = 0xFFFFFFFF;
}

void EngineUser::SendOnly(std::initializer_list<EAdjustmentParameters> fields) {
    for (uint32_t& word : record.auiPresence) word = 0;
    for (EAdjustmentParameters field : fields) {
        uint32_t number = static_cast<uint32_t>(field);
        // One bit per field, 32 to a word: field 37 is bit 5 of word 1.
        record.auiPresence[number / 32] |= 1u << number % 32;
    }
}

void EngineUser::SetISO(float iso) {
    camera.captureISO = iso;
    const std::vector<uint8_t> data = camera.CalibrationData();
    std::fill(std::copy(data.begin(), data.end(), calibration.begin()), calibration.end(), uint8_t{0});
}

namespace {

constexpr size_t kHeader = 54;

// Room for as much as was asked for. Whoever writes one byte more meets a page that nobody may touch.
class LentOutput {
public:
    explicit LentOutput(size_t bytes) {
        const auto page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
        const size_t writable = (bytes + page - 1) / page * page;
        m_uiMapped = writable + page;
        void* start = mmap(nullptr, m_uiMapped, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        m_pStart = static_cast<uint8_t*>(start);
        // The data ends where the locked page starts. With pages of 4096 bytes, 10000 bytes get
        // 12288 writable ones and start at 2288.
        m_pData = m_pStart + writable - bytes;
        if (start == MAP_FAILED || mprotect(m_pStart + writable, page, PROT_NONE) != 0) throw std::bad_alloc();
    }
    ~LentOutput() { munmap(m_pStart, m_uiMapped); }
    LentOutput(const LentOutput&) = delete;

    uint8_t* Data() const { return m_pData; }
    // Appends what lies behind the header.
    void TakePixels(std::vector<uint8_t>& pixels) const {
        uint32_t bytes;
        // The length at offset 2 counts the header too. It is copied out because this address need
        // not be aligned for a uint32_t.
        std::memcpy(&bytes, m_pData + 2, sizeof bytes);
        if (bytes > kHeader) pixels.insert(pixels.end(), m_pData + kHeader, m_pData + bytes);
    }

private:
    size_t m_uiMapped;
    uint8_t *m_pStart, *m_pData;
};

// What a caller allocates for the size in its record. That of an output counts as the sensor lies, that of a loupe or a
// zoom either way, all others as the picture is seen.
size_t BytesAskedFor(const tagAdjustmentParameters& record, uint32_t mode) {
    auto bytes = [&](size_t columns, size_t rows) {
        // Lines are padded to a multiple of 4 bytes: 5 columns of 3 bytes are 15, rounded up to
        // 16.
        const size_t line = (columns * (Is16BitMode(mode) ? 6 : 3) + 3) & ~size_t{3};
        return kHeader + line * rows;
    };
    const size_t asTold = bytes(record.usWidth, record.usHeight), swapped = bytes(record.usHeight, record.usWidth);
    // Orientations 5 to 8 turn the picture by a quarter, so width and height change places.
    const bool turned = record.usOrientation >= 5 && record.usOrientation <= 8;
    if (turned && IsOutputMode(mode)) return swapped;
    return turned && (IsLoupeMode(mode) || mode == MODE_ZOOM) ? std::max(asTold, swapped) : asTold;
}

}  // namespace

int EngineUser::DisplayQuickly() {
    sm_aProgress.clear();
    output.clear();
    const LentOutput lent(BytesAskedFor(record, MODE_QUICK_DISPLAY));
    const int answer = engine.requestProcess_quickdisplay({}, MODE_QUICK_DISPLAY, raw.data(), record, Progress,
                                                          capacityMiB, lent.Data());
    if (answer == 0) lent.TakePixels(output);
    return answer;
}

int EngineUser::Develop(uint32_t mode) {
    sm_aProgress.clear();
    output.clear();
    strips = 0;
    size_t size = BytesAskedFor(record, mode);
    // With a capacity set, the buffer holds no more than that, and a larger picture has to come in
    // strips. The value is widened before the shift, as 4096 MiB would not fit 32 bits.
    if (capacityMiB != 0) size = std::min(size, size_t{capacityMiB} << 20);
    const LentOutput lent(size);
    for (;;) {
        // Each call gets a fresh copy, so what the engine changes in it does not reach record.
        tagAdjustmentParameters sent = record;
        int answer = engine.requestProcess(&sent, {-1, -1, -1, -1}, mode, raw.data(), GetBlock, ReturnBlock, Progress,
                                           capacityMiB, lent.Data());
        // 3 means that a strip is ready and more follow, 0 that it was the last. The next strip
        // goes into the same buffer, so the pixels are taken before the next call. With another
        // answer, output keeps the strips so far.
        if (answer != 0 && answer != 3) return answer;
        lent.TakePixels(output);
        ++strips;
        if (answer == 0) return 0;
        mode = MODE_NEXT_STRIP;
    }
}

int EngineUser::Compose(uint16_t number, uint16_t total, float longest, uint32_t mode) {
    sm_aProgress.clear();
    return engine.requestCompose({-1, -1, -1, -1}, mode, raw.data(), GetBlock, ReturnBlock, longest, record, Progress,
                                 total, number);
}

int EngineUser::Measure(E_SELF_ADJ kind, uint32_t mode, int x, int y) {
    return engine.querySelfAdjustment(&record, mode, raw.data(), kind, static_cast<uint16_t>(x),
                                      static_cast<uint16_t>(y), GetBlock, ReturnBlock, Progress);
}

int EngineUser::GetBlock(int megabytes, void** block, uint32_t* info) {
    // At the limit the engine is refused a block, which lets a test see how it copes with few or
    // none.
    if (sm_iLent == sm_iBlocks) return 1;
    size_t size = static_cast<size_t>(megabytes) << 20;
    *block = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (*block == MAP_FAILED) return 1;
    madvise(*block, size, MADV_HUGEPAGE);  // as the broker does: a first develop touches all of it
    // The class that an engine asks for, with enough blocks in it.
    uint32_t sizeClass = megabytes <= 31 ? 10 : megabytes <= 74 ? 6 : megabytes <= 180 ? 5 : megabytes <= 270 ? 2 : 1;
    *info = 12u << 24 | sizeClass << 16 | 1;
    gBlocks[*block] = size;
    ++sm_iLent;
    return 0;
}

int EngineUser::ReturnBlock(void* block, uint32_t) {
    auto found = gBlocks.find(block);
    // An address that was not lent, or was returned before, is refused without touching the count.
    if (found == gBlocks.end()) return -1;
    munmap(block, found->second);
    gBlocks.erase(found);
    --sm_iLent;
    return 0;
}

int EngineUser::Progress(int value) {
    sm_aProgress.push_back(value);
    // An empty sm_Cancel counts as no; 1 asks the engine to stop.
    return sm_Cancel && sm_Cancel() ? 1 : 0;
}
