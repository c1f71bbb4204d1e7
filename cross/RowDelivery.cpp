/*
 * Copies the developed picture into a strip buffer of the host, one plane and one range of rows at
 * a time, and has the host take each strip through its advanceState callback. To invert, a second
 * pass fetches every strip back, flips its bytes and stores it again. All strips share one buffer,
 * which is released when DeliverRows returns. The record must have been described before, as rows,
 * columns, planes and depth come from it.
 */
#include "cross/RowDelivery.h"

#include <algorithm>
#include <cstring>

namespace {

// The rows that stay free in the host's memory.
constexpr int64_t SpareRows = 300;

// A buffer of the host for a strip: as many rows as asked for, or fewer where memory is short.
class StripBuffer {
public:
    StripBuffer(const BufferSuite& suite, int64_t rowBytes, int64_t rows) : m_suite(suite) {
        // Halves the request until it succeeds: 700 rows, then 350, 175 and so on down to 1. The
        // caller must ask for at least one row. Sizes beyond 32 bits count as short memory and are
        // halved too.
        for (; rows > 0; rows /= 2) {
            const int64_t size = rowBytes * rows;
            answer = size <= INT32_MAX ? suite.allocate(static_cast<int32_t>(size), &m_buffer)
                                       : static_cast<int16_t>(HostMemoryShort);
            if (answer == 0) break;
        }
        if (answer != 0) return;
        // Set only after a successful allocation, so the destructor knows from it whether there is
        // a buffer to free, even if locking fails.
        height = static_cast<int32_t>(rows);
        bytes = suite.lock(m_buffer);
        if (!bytes) answer = HostMemoryShort;
    }
    ~StripBuffer() {
        if (bytes) m_suite.unlock(m_buffer);
        if (height) m_suite.free(m_buffer);
    }
    StripBuffer(const StripBuffer&) = delete;
    StripBuffer& operator=(const StripBuffer&) = delete;

    int16_t answer = 0;
    int32_t height = 0;
    uint8_t* bytes = nullptr;

private:
    const BufferSuite& m_suite;
    HostBuffer m_buffer = nullptr;
};

struct AcquireRegion {
    // The bottom row is not part of the region, so its height is bottom - top.
    int32_t top, bottom;
    int16_t plane;
};

struct AcquireDataLayout {
    int32_t rowBytes, columnBytes;
};

int16_t AdvanceState(AcquireRecord& record, uint8_t* data, const AcquireRegion& region, const AcquireDataLayout& layout,
                     bool readBack) {
    if (!record.advanceState) return HostCancelled;
    record.data = data;
    record.top = region.top;
    record.left = 0;
    record.bottom = region.bottom;
    record.right = record.columns;
    // A single plane goes over in each call, hence no distance between planes.
    record.firstPlane = record.lastPlane = region.plane;
    record.rowBytes = layout.rowBytes;
    record.columnBytes = layout.columnBytes;
    record.planeBytes = 0;
    record.wantReadBack = readBack;
    const int16_t answer = record.advanceState();
    // The buffer does not outlive the delivery, so the record must not keep pointing into it.
    record.data = nullptr;
    record.wantReadBack = false;
    return answer;
}

int16_t StoreData(AcquireRecord& record, uint8_t* data, const AcquireRegion& region, const AcquireDataLayout& layout) {
    return AdvanceState(record, data, region, layout, false);
}

int16_t FetchData(AcquireRecord& record, uint8_t* data, const AcquireRegion& region, const AcquireDataLayout& layout) {
    return record.canReadBack ? AdvanceState(record, data, region, layout, true) : static_cast<int16_t>(HostNoReadBack);
}

// One colour of a row of pixels; the planes behind red, green and blue are opaque.
void FillRow(const uint8_t* pixels, int plane, uint8_t* row, int64_t rowBytes) {
    if (plane > 2) {
        std::memset(row, 0xFF, static_cast<size_t>(rowBytes));
        return;
    }
    // Samples lie as blue, green, red, two bytes each: plane 0 starts at byte 4 (red), plane 1 at
    // 2 and plane 2 at 0. The next pixel is 6 bytes on.
    const uint8_t* sample = pixels + 2 * (2 - plane);
    for (int64_t i = 0; i + 1 < rowBytes; i += 2, sample += 6) std::memcpy(row + i, sample, 2);
    if (rowBytes % 2) row[rowBytes - 1] = *sample;
}

// Calls doStrip for each strip, plane after plane, until one answers an error. The height must be
// above 0, or the loop would not advance. With 1000 rows and a height of 300 the strips start at
// 0, 300, 600 and 900, and the last has 100 rows.
template <class DoStrip>
int16_t ForEachStrip(const AcquireRecord& record, int32_t height, const DoStrip& doStrip) {
    for (int16_t plane = 0; plane < record.planes; ++plane) {
        for (int32_t top = 0; top < record.rows; top += height) {
            const int32_t bottom = top + std::min(height, record.rows - top);
            if (const int16_t answer = doStrip(AcquireRegion{top, bottom, plane})) return answer;
        }
    }
    return 0;
}

}  // namespace

int16_t DeliverRows(const Globals& globals, const DevelopedRows& picture) {
    AcquireRecord& record = *globals.record;
    AcquireDataLayout layout = {};
    if (record.depth == 8 || record.depth == 16) {
        layout = {record.columns * record.depth / 8, record.depth / 8};
    } else if (record.depth == 1) {
        // Eight pixels to a byte, rounded up: 10 columns take 2 bytes.
        layout = {(record.columns + 7) / 8, 1};
    } else {
        return HostBadDepth;
    }
    // Six bytes a pixel plus the padding: 100 columns with 8 bytes of padding make 608. It is 64
    // bits wide so that row offsets in large pictures do not overflow.
    const int64_t sourceRow = int64_t{6} * record.columns + picture.rowPadding;
    // Checked before any row is read. The last row must have its padding too.
    if (!record.buffers || picture.bytes.size() < static_cast<size_t>(sourceRow * record.rows)) return HostCancelled;

    // Space counted in rows, less the spare ones: room for 1000 leaves 700. It can become
    // negative, and the limits below turn that into one row. The divisor is at least 1 in case the
    // record has no columns.
    const int64_t space = record.buffers->space() / std::max(layout.rowBytes, 1) - SpareRows;
    const StripBuffer strip(*record.buffers, layout.rowBytes,
                            std::max<int64_t>(1, std::min<int64_t>(space, record.rows)));
    if (strip.answer != 0) return strip.answer;

    const bool readBack = globals.invert && record.canReadBack;
    // Inverting counts each row three times: when stored, when fetched and when flipped. With 4
    // planes of 100 rows the total is 1200, of which the first pass makes 400.
    const int32_t total = record.planes * record.rows * (readBack ? 3 : 1);
    int32_t done = 0;
    auto report = [&] {
        if (record.progress) record.progress(done, total);
    };

    int16_t answer = ForEachStrip(record, strip.height, [&](const AcquireRegion& region) {
        for (int32_t y = region.top; y < region.bottom; ++y, ++done) {
            report();
            FillRow(picture.bytes.data() + y * sourceRow, region.plane,
                    strip.bytes + int64_t{y - region.top} * layout.rowBytes, layout.rowBytes);
        }
        return StoreData(record, strip.bytes, region, layout);
    });
    if (answer != 0 || !readBack) return answer;

    return ForEachStrip(record, strip.height, [&](const AcquireRegion& region) {
        if (const int16_t error = FetchData(record, strip.bytes, region, layout)) return error;
        done += region.bottom - region.top;
        bool aborted = false;
        uint8_t* row = strip.bytes;
        for (int32_t y = region.top; y < region.bottom; ++y, ++done, row += layout.rowBytes) {
            // Asked before each row. After an abort the strip is still stored, partly flipped, and
            // HostCancelled then ends the loop over the strips.
            aborted = record.abort && record.abort();
            if (aborted) break;
            report();
            // Flipping both bytes of a 16-bit sample turns v into 65535 - v, whatever the byte
            // order.
            std::transform(row, row + layout.rowBytes, row, [](uint8_t byte) { return static_cast<uint8_t>(~byte); });
        }
        const int16_t error = StoreData(record, strip.bytes, region, layout);
        // An error from storing takes precedence over the abort.
        return error == 0 && aborted ? static_cast<int16_t>(HostCancelled) : error;
    });
}
