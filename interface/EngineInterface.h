#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

// What crosses the boundary between the plug-in, the sensor engines and the memory broker. All of them are built
// apart and find each other at run time, so every size and offset here is a promise. Little-endian, 64-bit pointers.

#define LIBRARY_ENTRY extern "C" __attribute__((visibility("default")))

struct tagSRATIONAL {
    int32_t iNumerator;
    int32_t iDenominator;  // 0 makes the value read as 0
};
struct tagRATIONAL {
    uint32_t uiNumerator;
    uint32_t uiDenominator;  // 0 makes the value read as 0
};

// A rectangle; right and bottom are exclusive.
struct tagstRECT {
    int32_t left;
    int32_t top;
    int32_t right;
    int32_t bottom;
};

// A process version a.b.c.d: `a` in the top 16 bits.
constexpr uint64_t ProcessVersion(uint64_t a, uint64_t b, uint64_t c, uint64_t d) {
    return a << 48 | b << 32 | c << 16 | d;
}

// How to develop one image. A field counts only when its presence bit is set (bit i % 32 of word i / 32); for the
// others the engine keeps what the window had before. Fill them in all the same: pointers, size, crop and process mode
// always count.
struct tagAdjustmentParameters {
    uint16_t usFieldCount;  // fields the engine scans, in whole words of 32: 128 for all that count, below 32 none
    uint32_t auiPresence[5];
#define FIELD(number, type, name, offset, value, ...) type name;
#include "interface/AdjustmentFields.inc"
    uint16_t ausReserved[2];

    // The plug-in's defaults; everything that has none is 0, padding included.
    tagAdjustmentParameters() {
        std::memset(static_cast<void*>(this), 0, sizeof *this);
        [[maybe_unused]] constexpr auto Signed = [](int32_t n, int32_t d) { return tagSRATIONAL{n, d}; };
        [[maybe_unused]] constexpr auto Unsigned = [](uint32_t n, uint32_t d) { return tagRATIONAL{n, d}; };
#define FIELD(number, type, name, offset, value, ...) name = value;
#include "interface/AdjustmentFields.inc"
    }
};

#define FIELD(number, type, name, offset, value, ...) \
    static_assert(offsetof(tagAdjustmentParameters, name) == offset && sizeof(type) <= 8);
#include "interface/AdjustmentFields.inc"
static_assert(sizeof(tagAdjustmentParameters) == 704 && offsetof(tagAdjustmentParameters, auiPresence) == 4);
static_assert(std::is_trivially_copyable_v<tagAdjustmentParameters>);  // it is passed by value

// Field numbers, which are also the numbers of the presence bits.
enum class EAdjustmentParameters : int32_t {
#define FIELD(number, type, name, offset, value, ...) name = number,
#include "interface/AdjustmentFields.inc"
};

// The presence bits: a set bit makes the engine take the field, a cleared one makes it keep what it has. Numbers
// outside 0 to 159 have no bit.
inline bool IsFieldPresents(const tagAdjustmentParameters& record, EAdjustmentParameters field) {
    const auto number = static_cast<uint32_t>(field);
    return number < 8 * sizeof record.auiPresence && (record.auiPresence[number / 32] >> number % 32 & 1);
}
inline void SetFieldPresents(tagAdjustmentParameters& record, EAdjustmentParameters field, bool present = true) {
    const auto number = static_cast<uint32_t>(field);
    if (number >= 8 * sizeof record.auiPresence) return;
    const uint32_t bit = 1u << number % 32;
    uint32_t& word = record.auiPresence[number / 32];
    word = present ? word | bit : word & ~bit;
}

// What one engine offers: its process version, its largest output, and an entry for each adjustment field. A field is
// offered when the step of its triple, or its value or flag, is not 0, or when the two words of its pair differ.
// Fields without an entry are always offered.
struct tagDllCapabilityData {
    struct Triple {  // of a rational field
        tagSRATIONAL maximum, minimum, step;
    };
    struct Pair {
        uint16_t maximum, minimum;
    };
    struct ShortTriple {
        uint16_t maximum, minimum, step;
    };

    uint64_t ullProcessVersion;
    uint16_t usMaxWidth;
    uint16_t usMaxHeight;
    uint16_t usWord12;
    uint16_t usField14;
    Triple aField15[14];  // 15 to 28
    Pair aField29[3];     // 29 to 31
    uint16_t usField32;   // bit set
    uint16_t usField33;   // bit set
    Triple aField34[5];   // 34 to 38
    uint16_t usField39;
    uint16_t usPad490;
    Triple aField40[3];  // 40 to 42
    uint16_t usField43;
    ShortTriple stField44;
    Triple aField45[2];  // 45, 46
    ShortTriple stField47;
    uint16_t usPad626;
    Triple aField48[2];  // 48, 49
    Pair aField50[3];    // 50 to 52
    uint8_t ucField53;
    uint8_t aucPad689[3];
    Triple aField54[2];  // 54, 55
    uint8_t ucField56;
    uint8_t aucPad741[3];
    Triple aField57[2];  // 57, 58
    Pair aField59[3];    // 59 to 61
    uint16_t usWord804;
    uint16_t usPad806;
    Triple stField68;
    uint16_t usField69;  // 69 to 72 together
    uint8_t ucField73;
    uint8_t ucPad835;
    Triple stField74;
    uint8_t ucField75;
    uint8_t aucPad861[3];
    Triple stField76;
    uint16_t usField84;
    uint16_t usPad890;
    Triple aField85[4];  // 85 to 88
    Pair aField89[4];    // 89 to 92
    uint16_t usField93;
    uint16_t usField94;      // bit set
    uint8_t aucField95[4];   // 95 to 98
    Triple aField99[6];      // 99 to 104
    Pair aField105[5];       // 105 to 109
    uint8_t aucField110[3];  // 110 to 112
    uint8_t ucPad1179;
    Triple aField113[5];  // 113 to 117
    Pair aField118[14];   // 118 to 131
    uint32_t uiPad1356;
};
static_assert(sizeof(tagDllCapabilityData) == 1360);
static_assert(offsetof(tagDllCapabilityData, aField34) == 368 && offsetof(tagDllCapabilityData, aField40) == 492);
static_assert(offsetof(tagDllCapabilityData, aField54) == 692 && offsetof(tagDllCapabilityData, aField59) == 792);
static_assert(offsetof(tagDllCapabilityData, stField68) == 808 && offsetof(tagDllCapabilityData, aField85) == 892);
static_assert(offsetof(tagDllCapabilityData, aField99) == 1012 && offsetof(tagDllCapabilityData, aField118) == 1300);

// The GPU that the caller proposes (field 96). Read only while the call runs.
struct tagGPUInformation {
    int8_t device_id;
    int8_t platform_id;
    const char* platform_vendor;
    const char* platform_version;
    const char* Driver_Version;
    uint16_t VRAM;
};
static_assert(offsetof(tagGPUInformation, platform_vendor) == 8 && offsetof(tagGPUInformation, VRAM) == 32);

// How fine the raw samples are. At low resolution, colours and blue have one size.
enum EImageSize : uint32_t { IMAGE_SIZE_UNKNOWN = 0, IMAGE_SIZE_HI = 1, IMAGE_SIZE_MED = 3, IMAGE_SIZE_LOW = 4 };
constexpr const char* ImageSizeName(uint32_t size) {
    return size == IMAGE_SIZE_HI ? "HI" : size == IMAGE_SIZE_MED ? "MED" : size == IMAGE_SIZE_LOW ? "LOW" : "";
}

// What kind of picture the caller asks an engine for.
enum EMode : uint32_t {
    MODE_PREVIEW = 0,
    MODE_DEVELOP = 1,
    MODE_LOUPE = 2,
    MODE_LOUPE_3 = 3,
    MODE_OUTPUT_8 = 4,  // 8 bits a sample
    MODE_OUTPUT_16 = 5,
    MODE_OUTPUT_8_6 = 6,
    MODE_OUTPUT_16_7 = 7,
    MODE_NEXT_STRIP = 8,
    MODE_QUICK_DISPLAY = 9,
    MODE_ZOOM = 10,
    MODE_PREVIEW_11 = 11,
    MODE_DEVELOP_12 = 12,
    MODE_PRELIMINARY_FILES = 13,
};

// What an engine measures for the caller.
enum E_SELF_ADJ : uint32_t {
    E_SELF_ADJ_AUTO = 0,
    E_SELF_ADJ_AUTO_MONO = 1,
    E_SELF_ADJ_AUTO_AT_POINT = 2,
    E_SELF_ADJ_AUTO_AT_POINT_MONO = 3,
    E_SELF_ADJ_GRAY_BALANCE = 4,
    E_SELF_ADJ_DEFRINGE = 5,
};

// What an engine lets go of. Borrowed blocks go back only when the window is the one whose request borrowed them.
enum E_FREE_DLL : uint32_t {
    E_FREE_DLL_WINDOW = 0,  // one window, borrowed blocks returned
    E_FREE_DLL_ALL = 1,     // every window, borrowed blocks returned
    E_FREE_DLL_CACHE = 2,   // one window's cache and spill files only
    E_FREE_DLL_NOTHING = 3,
    E_FREE_DLL_WINDOW_KEEP_BLOCKS = 4  // one window, borrowed blocks kept
};

// Lends a block of at least `megabytes`; 0 when granted. `info` travels with the block: bits 16 to 23 its size class
// (1 to 10), bits 24 to 31 how many blocks of the class were free before.
using GetBlockCallback = int (*)(int megabytes, void** block, uint32_t* info);
// Takes a block back with its information word; 0 when taken.
using ReturnBlockCallback = int (*)(void* block, uint32_t info);
// Hears percentages, 65535 when a request was cancelled, 61166 from quick-display steps. An answer of 1 cancels.
using ProgressCallback = int (*)(int value);

// What the entries answer. Other negative numbers are failures, too.
enum E_ANSWER : int32_t {
    E_ANSWER_DONE = 0,
    E_ANSWER_CANCELLED = 1,
    E_ANSWER_COMPOSED = 2,       // all frames of a series are there
    E_ANSWER_PART_DONE = 3,      // of several: call requestProcess again, with MODE_NEXT_STRIP
    E_ANSWER_COMPOSE_FIRST = 4,  // the series has to come once more
    E_ANSWER_FAILED = -1,
    E_ANSWER_REFUSED = -2,  // a wrong key, impossible sizes, unreadable calibration data
    E_ANSWER_UNKNOWN_REQUEST = -4,
    E_ANSWER_STAGE_FAILED = -11,
    E_ANSWER_NO_MEMORY = -13,  // also a window whose settings are not complete
    E_ANSWER_EXCEPTION = -14,
    E_ANSWER_NO_QUICK_DISPLAY = -17,  // nothing was developed that it could show
    E_ANSWER_NO_GPU_PROGRAM = -18,
    E_ANSWER_GPU_FAILED = -19,
    E_ANSWER_CANNOT_WRITE = -101,  // preliminary files
    E_ANSWER_CANNOT_READ = -102,
};

// The entries of an engine, for one thread at a time. Call freeDllMemory before a window gets another picture, or it
// shows the old one again; and before finalize, which returns no blocks.
extern "C" {
// `key` is ENGINE_HANDSHAKE (BuildSettings.h).
using InitializeEntry = int(const char* key, tagDllCapabilityData* capability, const char* spillFolder);
// `outSize` is room enough for the size in `record`: right x bottom pixels, and 54 bytes more for the header.
using QueryAllocationSizeEntry = int(tagstRECT rectangle, uint32_t mode, tagstRECT* outSize, uint16_t* bytesPerPixel,
                                     tagAdjustmentParameters record);
// The estimate is always 0.
using RequestEstimateEntry = int(tagstRECT rectangle, uint32_t mode, uint32_t* estimate,
                                 tagAdjustmentParameters record);
// Develops `rectangle` of the finished picture, or all of it when its numbers are -1. `output` becomes a bitmap file,
// whose header tells the size: the picture is turned upright, and may be smaller than asked for. `capacity` is the size
// of that buffer in MiB, rounded up; 0 when unknown. Whoever sends all of the first 32 fields gets in `record` what the
// engine proposes, not what it developed: hand over a copy.
using RequestProcessEntry = int(tagAdjustmentParameters* record, tagstRECT rectangle, uint32_t mode, void* rawImage,
                                GetBlockCallback getBlock, ReturnBlockCallback returnBlock, ProgressCallback progress,
                                uint16_t capacity, void* output);
// Leaves in `record` what the engine proposes, and where field 84 is 0 also the size of the whole picture. `x` and `y`
// are a point of that picture, as the sensor lies.
using QuerySelfAdjustmentEntry = int(tagAdjustmentParameters* record, uint32_t mode, void* rawImage, E_SELF_ADJ kind,
                                     uint16_t x, uint16_t y, GetBlockCallback getBlock, ReturnBlockCallback returnBlock,
                                     ProgressCallback progress);
// Takes one frame of a series, numbered from 1, the longest exposure first. `composeValue` is the same for all of them:
// the longest one's "CaptureShutter", from its calibration data.
using RequestComposeEntry = int(tagstRECT rectangle, uint32_t mode, void* frame, GetBlockCallback getBlock,
                                ReturnBlockCallback returnBlock, float composeValue, tagAdjustmentParameters record,
                                ProgressCallback progress, uint16_t composeTotal, uint16_t composeNumber);
using RequestQuickDisplayEntry = int(tagstRECT rectangle, uint32_t mode, void* rawImage, tagAdjustmentParameters record,
                                     ProgressCallback progress, uint16_t capacity, void* output);
using CallBackProcessEntry = int(ProgressCallback progress);
using FreeDllMemoryEntry = int(E_FREE_DLL kind, uint16_t windowId, ReturnBlockCallback returnBlock);
using FinalizeEntry = int();

// The entries of the memory broker; each answers 0 on success. Lent blocks come zeroed.
using GetHwInfoEntry = int(const char* key, void* info16);
using InitSurfaceEntry = int(const int32_t (*classes)[2]);  // ten pairs: count, megabytes
using GetSurfaceEntry = int(int megabytes, void** block, uint32_t* info);
using ReturnSurfaceEntry = int(void* block, uint32_t info);
using AddSurfaceEntry = int(uint32_t* value);
using DeleteAddSurfaceEntry = int();
using EndSurfaceEntry = int();

// The decoders of huffcodec. All pointers are borrowed for the call.
using HuffmanDecode06Entry = int(const void* coded, uint64_t pixelsPerRow, uint32_t rows, int symbolBits,
                                 const uint32_t* codeTable, const uint32_t* rowOffsets, const int16_t* deltaTable,
                                 int rgbOutput, uint16_t* symbolRow, uint8_t* rowBuffer, uint32_t symbolsPerRow,
                                 int tableEntries, int16_t* output);
using HuffmanDecode30Entry = int(const void* coded, void* output, int columns, int rows, const int32_t planeSizes[3],
                                 const uint16_t* codes, const uint16_t* lengths, const uint16_t* initialValues,
                                 bool floatOutput);
using HuffmanDecode31Entry = int(const void* coded, void* output, int columns, int rows, const int32_t planeSizes[3],
                                 const uint16_t codes[18], const uint16_t lengths[18], const uint16_t* initialValues,
                                 int headerWord1, int headerWord2, int dataFormat, uint32_t dataSize,
                                 const uint16_t planeColumns[3], const uint16_t planeRows[3]);
using HuffmanDecodeCamfEntry = int(const void* coded, int8_t* output, uint32_t, uint32_t, uint32_t valueCount,
                                   uint16_t initialValue, uint16_t, uint32_t, uint32_t, const uint16_t codes[9],
                                   const uint16_t lengths[9], void*, uint32_t codedSize);
using HuffmanDecodeLensEntry = int(const void* block, uint32_t blockBytes, void* output);
}
