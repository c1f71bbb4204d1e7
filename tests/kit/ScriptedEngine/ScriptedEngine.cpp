/*
 * Offers the entries of an engine but computes no picture from the raw image. The entries note
 * their arguments in the script's list of calls and answer what the script says; a test reaches
 * that script through Script. requestProcess does the most: it borrows blocks, may change the
 * record, reports progress and writes strips of a test pattern as bitmaps. Its place in a develop
 * is kept in globals between calls, so develops can't be interleaved.
 */
#include <cstring>

#include "tests/kit/ScriptedEngine/EngineScript.h"

namespace {

EngineScript gScript;
size_t gStep;  // the next one of this develop
int gRow;      // the next one of this develop
bool gWide;    // this develop has 16 bits a sample
struct Block {
    void* memory;
    uint32_t info;
};
std::vector<Block> gBlocks;

void GiveBack(ReturnBlockCallback returnBlock) {
    // Forgets the blocks that the caller took back with an answer of 0. Refused ones stay in the
    // list and go on counting as held.
    std::erase_if(gBlocks, [&](const Block& block) { return returnBlock(block.memory, block.info) == 0; });
    gScript.held = gBlocks.size();
}

bool Borrow(GetBlockCallback getBlock, ReturnBlockCallback returnBlock) {
    // Blocks outlast a call: the following strips and develops use those already held, until
    // freeDllMemory gives them back.
    if (!gBlocks.empty()) return true;
    uint32_t info = 0;
    for (int megabytes : gScript.borrow) {
        void* memory = nullptr;
        // All or nothing: if one block is refused, the ones borrowed before it are returned.
        if (getBlock(megabytes, &memory, &info) != 0 || !memory) {
            GiveBack(returnBlock);
            return false;
        }
        // Writes the first mebibyte whatever size was asked for, so the numbers in `borrow` have
        // to be at least 1.
        std::memset(memory, 0xA5, size_t{1} << 20);
        gBlocks.push_back({memory, info});
    }
    gScript.held = gBlocks.size();
    return true;
}

void WriteStrip(int rows, uint8_t* output) {
    const int sampleBytes = gWide ? 2 : 1;
    // Bitmap rows are padded to a multiple of 4 bytes: 5 columns of 24 bits take 15 bytes and are
    // stored in 16.
    const int rowBytes = (gScript.columns * 3 * sampleBytes + 3) / 4 * 4;
    // The two headers take 14 and 40 bytes. Fields that aren't set below stay 0.
    std::memset(output, 0, 54);
    // Copies bytes because offsets such as 2 and 10 aren't aligned for a 32-bit number.
    auto put = [&](int offset, int32_t value) { std::memcpy(output + offset, &value, sizeof value); };
    output[0] = 'B';
    output[1] = 'M';
    put(2, rowBytes * rows + 54);
    put(10, 54);
    put(14, 40);
    put(18, gScript.columns);
    // A negative height means that the rows run from top to bottom, which is the order in which
    // the strips follow each other.
    put(22, -rows);
    output[26] = 1;
    output[28] = 24 * sampleBytes;
    // y counts within the strip and gRow within the picture, so the next strip goes on where this
    // one ended.
    for (int y = 0; y < rows; ++y, ++gRow) {
        uint8_t* row = output + 54 + ptrdiff_t{y} * rowBytes;
        std::memset(row, 0, rowBytes);
        for (int i = 0; i < gScript.columns * 3; ++i) {
            const uint16_t sample = EngineScript::Sample(i / 3, gRow, i % 3);
            // With 8 bits a sample this copies the low byte, as the processor is little-endian.
            // Channel 2 at x = 1, y = 0 is 257 + 42 = 299, of which 43 remains.
            std::memcpy(row + i * sampleBytes, &sample, sampleBytes);
        }
    }
}

}  // namespace

// Test and library share this object with its strings and vectors, so both must be built with the
// same EngineScript.h.
LIBRARY_ENTRY EngineScript* Script() { return &gScript; }

LIBRARY_ENTRY int initialize(const char* key, tagDllCapabilityData* capability, const char* spillFolder) {
    // The folder may be null, which a std::string can't be made from; the key may not.
    gScript.calls.push_back({.entry = "initialize", .key = key, .spillFolder = spillFolder ? spillFolder : ""});
    *capability = gScript.capability;
    return gScript.initializeAnswer;
}

LIBRARY_ENTRY int queryAllocationSize(tagstRECT rectangle, uint32_t mode, tagstRECT* outSize, uint16_t* bytesPerPixel,
                                      tagAdjustmentParameters record) {
    // Modes 5 and 7 are told as 6 bytes a pixel below. requestProcess picks 16-bit samples for the
    // same two, and the two places must agree.
    gScript.calls.push_back({.entry = "queryAllocationSize", .record = record, .rectangle = rectangle, .mode = mode});
    *outSize = {0, 0, gScript.columns, gScript.rows};
    *bytesPerPixel = mode == 5 || mode == 7 ? 6 : 3;
    return gScript.sizeAnswer;
}

LIBRARY_ENTRY int requestEstimate(tagstRECT rectangle, uint32_t mode, uint32_t* estimate,
                                  tagAdjustmentParameters record) {
    gScript.calls.push_back({.entry = "requestEstimate", .record = record, .rectangle = rectangle, .mode = mode});
    *estimate = 0;
    return gScript.otherAnswer;
}

LIBRARY_ENTRY int requestProcess(tagAdjustmentParameters* record, tagstRECT rectangle, uint32_t mode, void* rawImage,
                                 GetBlockCallback getBlock, ReturnBlockCallback returnBlock, ProgressCallback progress,
                                 uint16_t capacity, void* output) {
    // The record is copied before the script can change it, so the list shows what the caller
    // handed in.
    gScript.calls.push_back({.entry = "requestProcess",
                             .record = *record,
                             .rectangle = rectangle,
                             .mode = mode,
                             .rawImage = rawImage,
                             .capacity = capacity});
    // A refusal comes before the develop is touched: no step is used up and a running develop
    // keeps its place.
    if (!Borrow(getBlock, returnBlock)) return -13;
    // Mode 8 asks for the next strip and keeps step, row and sample size; another mode starts
    // again at the top.
    if (mode != 8) {
        gStep = 0;
        gRow = 0;
        gWide = mode == 5 || mode == 7;
    }
    if (gScript.change) gScript.change(*record);
    // A cancel uses up no step and writes no output. Borrowed blocks stay out.
    if (progress(50) == 1) return 1;
    // With steps {3, 5} and {0, 0} and 12 rows, the first call writes rows 0 to 4 and answers 3;
    // the next, in mode 8, writes the remaining 7 and answers 0.
    const auto [answer, rows] = gStep < gScript.steps.size() ? gScript.steps[gStep++] : EngineScript::Step{0, 0};
    // Other answers leave the output and the current row as they were.
    if (answer == 0 || answer == 3) WriteStrip(rows ? rows : gScript.rows - gRow, static_cast<uint8_t*>(output));
    return answer;
}

LIBRARY_ENTRY int querySelfAdjustment(tagAdjustmentParameters* record, uint32_t mode, void* rawImage, E_SELF_ADJ kind,
                                      uint16_t x, uint16_t y, GetBlockCallback, ReturnBlockCallback, ProgressCallback) {
    gScript.calls.push_back({.entry = "querySelfAdjustment",
                             .record = *record,
                             .mode = mode,
                             .rawImage = rawImage,
                             .kind = kind,
                             .x = x,
                             .y = y});
    // Works on the caller's own record, which is how a test plays a measured value back.
    if (gScript.change) gScript.change(*record);
    return gScript.otherAnswer;
}

LIBRARY_ENTRY int requestCompose(tagstRECT rectangle, uint32_t mode, void* frame, GetBlockCallback, ReturnBlockCallback,
                                 float composeValue, tagAdjustmentParameters record, ProgressCallback,
                                 uint16_t composeTotal, uint16_t composeNumber) {
    // Keeps the frame's address, not its pixels, so a test may compare the pointer but must keep
    // the frame alive to read it.
    gScript.calls.push_back({.entry = "requestCompose",
                             .record = record,
                             .rectangle = rectangle,
                             .mode = mode,
                             .rawImage = frame,
                             .composeValue = composeValue,
                             .composeTotal = composeTotal,
                             .composeNumber = composeNumber});
    return gScript.otherAnswer;
}

LIBRARY_ENTRY int requestProcess_quickdisplay(tagstRECT rectangle, uint32_t mode, void* rawImage,
                                              tagAdjustmentParameters record, ProgressCallback, uint16_t capacity,
                                              void*) {
    // The output goes unused: whatever the answer, no picture is written.
    gScript.calls.push_back({.entry = "requestProcess_quickdisplay",
                             .record = record,
                             .rectangle = rectangle,
                             .mode = mode,
                             .rawImage = rawImage,
                             .capacity = capacity});
    return gScript.otherAnswer;
}

LIBRARY_ENTRY int callBackProcess(ProgressCallback) {
    gScript.calls.push_back({.entry = "callBackProcess"});
    return gScript.otherAnswer;
}

LIBRARY_ENTRY int freeDllMemory(E_FREE_DLL kind, uint16_t windowId, ReturnBlockCallback returnBlock) {
    gScript.calls.push_back({.entry = "freeDllMemory", .kind = kind, .windowId = windowId});
    // Both kinds return all blocks, whichever window is named; other kinds are just noted.
    if (kind == E_FREE_DLL_WINDOW || kind == E_FREE_DLL_ALL) GiveBack(returnBlock);
    return gScript.otherAnswer;
}

LIBRARY_ENTRY int finalize() {
    // Resets nothing, so a test can still read the calls, and in `held` the blocks that weren't
    // given back before the end.
    gScript.calls.push_back({.entry = "finalize"});
    return gScript.otherAnswer;
}
