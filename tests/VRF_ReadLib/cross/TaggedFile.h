/*
 * Builds an ImageFileInfo for tests without a file on disk: the constructor fills the header, and
 * the setters return the object so that tags can be chained.
 */
#pragma once

#include <string>
#include <vector>

#include "VRF_ReadLib/cross/ImageFileInfo.h"

// A parsed file made of single tags.
struct TaggedFile : ImageFileInfo {
    explicit TaggedFile(uint32_t version = 0x40000, uint64_t processVersion = 0) {
        header.fileType = EmFileType::VRF;
        header.version = version;
        header.processVersion = processVersion;
    }
    template <class Value>
    TaggedFile& Set(uint32_t tag, const Value& value) {
        tags.setTagValue(tag, value);
        return *this;
    }
    TaggedFile& Set(uint32_t tag, const char* text) { return Set(tag, std::string(text)); }
    TaggedFile& Set(uint32_t tag, uint32_t numerator, uint32_t denominator) {
        return Set(tag, std::vector{numerator, denominator});
    }
    // Has its own name because plain literals such as 1 are int and would otherwise pick the
    // signed pair.
    TaggedFile& SetSigned(uint32_t tag, int32_t numerator, int32_t denominator) {
        return Set(tag, std::vector{numerator, denominator});
    }
};
