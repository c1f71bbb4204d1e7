/*
 * Fills the host's record with the picture's size, mode and colour tables, then gives it colour
 * profile and EXIF data as handles made by the host's own suite. Both go through HandleOf, which
 * copies the bytes. The profile's handle stays in the record, while the EXIF handle is disposed of
 * here once the property has been set.
 */
#include "cross/DocumentFacts.h"

#include <cstring>
#include <vector>

#include "platform/document/ColorProfile.h"

namespace {

// Fixed point with 16 bits of fraction: 300 becomes 300 * 65536 = 19660800.
constexpr int32_t Resolution = 300 << 16;  // dots an inch

// Null when memory is short.
HostHandle HandleOf(const HandleSuite& handles, std::span<const uint8_t> bytes) {
    HostHandle handle = handles.make(static_cast<int32_t>(bytes.size()));
    uint8_t* target = handle ? handles.lock(handle) : nullptr;
    if (target) {
        std::memcpy(target, bytes.data(), bytes.size());
        handles.unlock(handle);
    } else if (handle) {
        // A handle that cannot be locked is given back at once, so callers get either a filled
        // handle or null.
        handles.dispose(handle);
        handle = nullptr;
    }
    return handle;
}

}  // namespace

void DescribePixels(AcquireRecord& record, AcquireRecord::Mode mode, uint32_t width, uint32_t height) {
    record.rows = static_cast<int32_t>(height);
    record.columns = static_cast<int32_t>(width);
    record.imageMode = mode;
    record.depth = mode == AcquireRecord::Bitmap ? 1 : 16;
    record.planes = mode == AcquireRecord::Bitmap ? 1 : mode == AcquireRecord::RGB ? 4 : 2;
    record.horizontalResolution = record.verticalResolution = Resolution;
    for (int i = 0; mode == AcquireRecord::Indexed && i < 256; ++i) {
        record.redTable[i] = record.blueTable[i] = static_cast<uint8_t>(i);
        record.greenTable[i] = static_cast<uint8_t>(255 - i);
    }
}

void HandOverProfile(AcquireRecord& record, bool adobeRGB, const std::string& pluginFolder) {
    const std::vector<uint8_t> profile = ReadColorProfile(adobeRGB, pluginFolder);
    record.profile = profile.empty() ? nullptr : HandleOf(*record.handles, profile);
    // Taken from the handle and not from the bytes read, so that a size is not announced when
    // memory was short.
    record.profileSize = record.profile ? static_cast<int32_t>(profile.size()) : 0;
}

void HandOverExif(const AcquireRecord& record, std::span<const uint8_t> exif) {
    constexpr uint32_t Suite = FourCharacters("8BIM"), Exif = FourCharacters("EXIF"), Xmp = FourCharacters("xmpd");
    if (exif.empty() || !record.properties) return;
    HostHandle handle = HandleOf(*record.handles, exif);
    if (!handle) return;
    const int16_t answer = record.properties->set(Suite, Exif, handle);
    record.handles->dispose(handle);
    // The host makes XMP data of the new facts when it is asked for it; given back, the document keeps it.
    HostHandle xmp = nullptr;
    // The order matters: XMP data is asked for only after the EXIF data was accepted, or it would
    // lack the new facts.
    if (answer != 0 || record.properties->get(Suite, Xmp, &xmp) != 0 || !xmp) return;
    record.properties->set(Suite, Xmp, xmp);
    record.handles->dispose(xmp);
}
