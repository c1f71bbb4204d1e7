#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "VRF_ReadLib/cross/Ifd.h"

enum class EmFileType : uint32_t { None, VRF, JPEG, TIFF, AVI, VRI, DNG };

// What a container begins with.
struct Header {
    EmFileType fileType = EmFileType::None;
    uint32_t version = 0;         // of the container: major in the upper 16 bits, minor in the lower
    uint64_t processVersion = 0;  // since version 4.0
    uint32_t markBits = 0;
    uint32_t width = 0;  // of the image in pixels, as the sensor lies
    uint32_t height = 0;
    uint32_t rotation = 0;  // clockwise degrees that turn it upright
};

// The sections of a container, in file order.
struct DirectorySectionEntry {
    uint32_t offset = 0;  // from the start of the file
    uint32_t length = 0;  // in bytes; what the file claims
    std::string kind;     // four characters
};
struct DirectorySection {
    std::vector<DirectorySectionEntry> entries;

    const DirectorySectionEntry* find(std::string_view kind) const;  // the first of its kind, or null
    const DirectorySectionEntry* getImageEntry(int number) const;    // "IMA2" or "IMAG", counted from 1, or null
    int countIma2() const;                                           // of either kind
    // Which entry is the first "IMA2", counted from 1; -1 when an "IMAG" comes before it. Without any of them it
    // answers the number of entries.
    int findFirstIMA2() const;
};

// A named text; containers before version 4.0 describe the capture with them.
struct PropertySectionEntry {
    std::string name;
    std::string value;
};

// All that is known of one opened file.
struct ImageFileInfo {
    std::string path;
    uint64_t fileSize = 0;
    Header header;
    Ifd tags;
    DirectorySection directory;
    std::vector<PropertySectionEntry> properties;
    bool bigEndian = false;      // the numbers of the container
    bool exifBigEndian = false;  // the numbers of its EXIF block and of saved adjustments
    uint64_t tiffOffset = 0;     // where the EXIF block begins; 0 without one
    std::vector<uint8_t> exif;   // the EXIF block, from its TIFF header on
    uint16_t makerNoteVersion = 0x0300;
    // Where the adjustments saved last for colour and for monochrome are: the base of their tags, Saved1 to Saved3.
    std::array<uint32_t, 2> lastSaved = {EmTagID::Saved1, EmTagID::Saved1};
    uint32_t rawDataFormat = 0;  // how the sensor data is coded; 0 until that has been looked up

    // A multi-frame file has a list of its frames, each with the place in the file from which its sections count. No
    // reader fills the list yet.
    std::vector<ImageFileInfo> frames;
    int64_t frameBase = 0;  // below 1 it counts as 0

    const ImageFileInfo& firstFrame() const;                            // the file itself when it has no list
    uint64_t sectionStart(const DirectorySectionEntry& section) const;  // in the file

    std::string property(std::string_view name) const;   // the first of that name; empty when there is none
    bool checkMaker() const;                             // whether one of the maker's cameras took the picture
    bool getFileTagMarkValue(uint32_t& markBits) const;  // false when the file has none

    // The process version that the file is to be developed with; NoProcessVersion when that cannot be told.
    uint64_t checkVRFFileVersion() const;
    uint32_t fileVersion() const { return firstFrame().header.version; }  // which goes with it
};
