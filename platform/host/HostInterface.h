#pragma once

#include <cstdint>

// What an image editor, the host, and its import plug-ins say to each other. The host calls the plug-in's one entry
// for each step of an import: prepare, start, continue, finish, finalize. Where a pointer to a suite or a procedure is
// null, the host doesn't offer it. All calls come from the program's main thread, or from that of its QApplication.

enum ImportStep : int16_t { ImportAbout, ImportStart, ImportContinue, ImportFinish, ImportPrepare, ImportFinalize };

// Answers of both sides; 0 is success.
enum HostAnswer : int16_t {
    HostFailure = -1,
    HostMemoryShort = -108,
    HostCancelled = -128,  // ends the import without a message of the host's
    HostMissingValue = -1715,
    HostBadDepth = -30000,
    HostNoReadBack = -30900,
};

constexpr uint32_t FourCharacters(const char (&text)[5]) {
    return uint32_t{static_cast<uint8_t>(text[0])} << 24 | uint32_t{static_cast<uint8_t>(text[1])} << 16 |
           uint32_t{static_cast<uint8_t>(text[2])} << 8 | static_cast<uint8_t>(text[3]);
}

// Memory of the host: small blocks that may wander between host and plug-in, and buffers for pixels. Bytes can be
// reached while a block is locked.
using HostHandle = struct HostBlock*;
struct HandleSuite {
    HostHandle (*make)(int32_t size);  // null when memory is short
    void (*dispose)(HostHandle);
    int32_t (*size)(HostHandle);
    uint8_t* (*lock)(HostHandle);
    void (*unlock)(HostHandle);
};
using HostBuffer = struct HostBufferBlock*;
struct BufferSuite {
    int32_t (*space)();  // bytes
    int16_t (*allocate)(int32_t size, HostBuffer* buffer);
    void (*free)(HostBuffer);
    uint8_t* (*lock)(HostBuffer);
    void (*unlock)(HostBuffer);
};

// Facts about the document. `get` gives a handle that the caller disposes of, `set` copies the value.
struct PropertySuite {
    int16_t (*get)(uint32_t suite, uint32_t key, HostHandle* value);
    int16_t (*set)(uint32_t suite, uint32_t key, HostHandle value);
};

// A descriptor is a list of values with keys, in which recorded actions keep what an import was told.
using DescriptorReader = struct HostReader*;
using DescriptorWriter = struct HostWriter*;
struct DescriptorSuite {
    // Null when there is nothing to read. `requiredKeys` ends with 0; null asks for none.
    DescriptorReader (*openReader)(HostHandle descriptor, const uint32_t* requiredKeys);
    bool (*nextKey)(DescriptorReader, uint32_t* key);  // false after the last value
    // The value of that key. Each answers an error when the value is of another kind.
    int16_t (*getCount)(DescriptorReader, uint32_t* count);
    int16_t (*getUnitFloat)(DescriptorReader, uint32_t unit, double* value);
    int16_t (*getEnumerated)(DescriptorReader, uint32_t* value);
    int16_t (*getBoolean)(DescriptorReader, bool* value);
    int16_t (*getObject)(DescriptorReader, uint32_t objectClass, HostHandle* value);  // the caller disposes of it
    int16_t (*closeReader)(DescriptorReader);  // HostMissingValue when a required key never came

    DescriptorWriter (*openWriter)();  // null when memory is short
    int16_t (*putCount)(DescriptorWriter, uint32_t key, uint32_t count);
    int16_t (*putUnitFloat)(DescriptorWriter, uint32_t key, uint32_t unit, double value);
    int16_t (*putEnumerated)(DescriptorWriter, uint32_t key, uint32_t type, uint32_t value);
    int16_t (*putBoolean)(DescriptorWriter, uint32_t key, bool value);
    int16_t (*putObject)(DescriptorWriter, uint32_t key, uint32_t objectClass, HostHandle value);  // copies it
    int16_t (*closeWriter)(DescriptorWriter, HostHandle* descriptor);
};

struct DescriptorParameters {
    const DescriptorSuite* suite;
    HostHandle
        descriptor;  // that of the action being played, if any; the plug-in replaces it by what is to be recorded
    enum PlayDialog : int16_t { Never, Display, Silent } playDialog;
};

// The record of an import, from its first step to its last.
struct AcquireRecord {
    bool (*abort)();  // whether the user wants to end the import
    void (*progress)(int32_t done, int32_t total);
    int16_t (*advanceState)();  // takes the strip below, or fills it when `wantReadBack` is set
    const BufferSuite* buffers;
    const HandleSuite* handles;
    const PropertySuite* properties;
    DescriptorParameters* descriptors;
    bool canReadBack;
    bool canFinalize;

    // The document, as the plug-in describes it.
    enum Mode : int16_t { Bitmap, Grey, Indexed, RGB } imageMode;
    int32_t rows, columns;
    int16_t depth;                 // bits a sample
    int16_t planes;                // of RGB: red, green, blue, opacity
    bool alpha;                    // the last plane is to be kept as a channel
    int32_t horizontalResolution;  // dots an inch in 16.16 fixed point
    int32_t verticalResolution;
    uint8_t redTable[256], greenTable[256], blueTable[256];  // of indexed documents
    HostHandle profile;                                      // ICC profile, the host's from then on
    int32_t profileSize;
    const char16_t* documentName;  // stays the plug-in's

    // The strip that changes hands.
    uint8_t* data;
    int32_t top, left, bottom, right;
    int16_t firstPlane, lastPlane;
    int32_t columnBytes, rowBytes, planeBytes;
    bool wantReadBack;

    int32_t maxData;    // bytes that the host should keep free for the plug-in
    bool acquireAgain;  // after finish the host starts the next picture
    bool wantFinalize;
};

// The plug-in's entry, "PluginMain". `data` belongs to the plug-in and is null at the first step; the host disposes of
// the handle in it after the last. About needs no more than a record that isn't null.
using PluginMainEntry = void(int16_t step, AcquireRecord* record, HostHandle* data, int16_t* result);
