/*
 * Turns directories of 12-byte entries into tags. readIdf walks the linked directories of the EXIF
 * block and adds a tag base for the kind of directory; for each table it calls readEntries, which
 * has getField fetch the values. Numbers are read in the byte order set in the file object, but
 * stored low byte first. The readers of capture settings and saved adjustments use readEntries
 * too.
 */
#include "VRF_ReadLib/cross/FileIOIFD.h"

#include <algorithm>

#include "VRF_ReadLib/cross/FieldReader.h"

namespace {

constexpr uint64_t EntrySize = 12;

// `field` is an entry behind its tag. Its last 4 bytes are the value when that fits there, else the value's offset.
void getField(FileIORead& file, FieldReader field, uint64_t offsetBase, IfdEntry& entry) {
    const auto type = field.Next<uint16_t>();
    uint64_t count = field.Next<uint32_t>();
    if (count > 1000000) return;  // nothing that anybody looks at
    if (type < 1 || type > 12) {
        file.fail(EmUnreadable);
        return;
    }
    entry.type = static_cast<FieldType>(type);

    const size_t width = WidthOf(entry.type);
    // Numerator and denominator count as two numbers, so that the byte swap below turns each on
    // its own.
    if (entry.type == FieldType::Rational || entry.type == FieldType::SRational) {
        count *= 2;
    } else if (width >= 4) {
        // For wide numbers a count of 0 is read as 1.
        count = std::max<uint64_t>(count, 1);
    }
    // Two 16-bit numbers fill the 4 bytes and are taken from the entry; three need 6 and are
    // fetched from the offset.
    if (count * width <= 4) {
        entry.data.assign(field.Rest().begin(), field.Rest().begin() + count * width);
    } else {
        entry.position = offsetBase + field.Next<uint32_t>();
        file.seek(entry.position);
        file.readBytes(count * width, entry.data);
    }

    if (file.bigEndian) {
        for (auto number = entry.data.begin(); number != entry.data.end(); number += width) {
            std::reverse(number, number + width);
        }
    }
    if (entry.type == FieldType::Ascii) {
        // Cut at the first zero byte, then drop trailing spaces. In a text of spaces alone the
        // search gives npos, and npos + 1 is 0, which leaves an empty text.
        entry.data.resize(strlen(entry.data.c_str()));
        entry.data.resize(entry.data.find_last_not_of(' ') + 1);
    }
}

}  // namespace

EmReturn readEntries(FileIORead& file, Ifd& tags, uint64_t count, uint64_t offsetBase, uint32_t tagBase) {
    if (count > 65536) return file.fail(EmBeyondEnd);  // there are no more tag numbers
    const uint64_t start = file.position();
    std::vector<uint8_t> entries;
    // The table is read whole, since fetching a value moves the file position.
    file.readBytes(EntrySize * count, entries);
    for (uint64_t at = 0; at < entries.size(); at += EntrySize) {
        FieldReader field({&entries[at], EntrySize}, file.bigEndian);
        const uint32_t tagId = field.Next<uint16_t>() + tagBase;
        IfdEntry entry;
        // Tag, type and count take 2 + 2 + 4 bytes. getField replaces this position when the value
        // lies elsewhere.
        entry.position = start + at + 8;
        getField(file, field, offsetBase, entry);
        if (file.status()) break;
        // Nothing tells in which encoding these were written.
        auto isForeign = [](char byte) { return static_cast<uint8_t>(byte) >= 128; };
        if ((tagId == EmTagID::Ifd0 + Tag::Artist || tagId == EmTagID::Ifd0 + Tag::Copyright) &&
            std::ranges::any_of(entry.data, isForeign))
            entry.data.clear();
        tags.addEntry(tagId, std::move(entry));
    }
    // Back to just behind the table, where readIdf finds the link to the next directory.
    return file.seek(start + entries.size());
}

uint32_t getNextApd(FileIORead& file, uint32_t count, uint64_t position) {
    uint32_t next = 0;
    // With 3 entries and a position of 100, the link is at 100 + 4 + 36 = 140.
    file.seek(position + sizeof count + EntrySize * count);
    file.readValue(next);
    return next;
}

EmReturn readIdf(FileIORead& file, ImageFileInfo& info, uint64_t tiffOffset) {
    Ifd& tags = info.tags;
    info.tiffOffset = tiffOffset;
    uint16_t order = 0, mark;
    uint32_t offset = 0;
    file.seek(tiffOffset);
    file.readValue(order);
    // Both bytes are the same, so the test works in whatever byte order was set before.
    info.exifBigEndian = file.bigEndian = order == 0x4D4D;  // "MM"
    file.readValue(mark, offset);

    // Answers the offset of the directory that this one links to; 0 for none.
    auto readDirectory = [&](uint64_t position, uint32_t tagBase) {
        uint16_t count = 0;
        uint32_t linked = 0;
        file.seek(position);
        file.readValue(count);
        readEntries(file, tags, count, tiffOffset, tagBase);
        file.readValue(linked);
        return linked;
    };
    uint32_t next = readDirectory(tiffOffset + offset, EmTagID::Ifd0);
    if (next != 0) readDirectory(tiffOffset + next, EmTagID::Ifd1);
    if (tags.getTagValue(EmTagID::Ifd0 + Tag::ExifDirectory, offset) == EmOk) {
        next = readDirectory(tiffOffset + offset, EmTagID::Exif);
        if (next != 0) readDirectory(tiffOffset + next, EmTagID::Exif);
    }
    if (tags.getTagValue(EmTagID::Exif + Tag::InteropDirectory, offset) == EmOk)
        readDirectory(tiffOffset + offset, EmTagID::Interop);
    if (const IfdEntry* note = tags.findIfdEntry(EmTagID::Exif + Tag::NoteOfMaker)) {
        // Before its directory the maker note has 8 bytes and its version, which is little-endian in every file.
        const uint64_t position = note->position + 8;
        file.bigEndian = false;
        file.seek(position);
        file.readValue(info.makerNoteVersion);
        file.bigEndian = info.exifBigEndian;
        // The directory follows the 2 bytes of the version, 10 bytes into the note.
        if (info.checkMaker()) readDirectory(position + 2, EmTagID::MakerNote);
    }
    const IfdEntry* pictures = tags.findIfdEntry(EmTagID::Ifd0 + Tag::SubIfds);
    if (info.header.fileType == EmFileType::DNG && pictures && pictures->type == FieldType::Long) {
        // Of several offsets the second is taken, otherwise the only one.
        const double raw = pictures->num(pictures->size() > 1 ? 1 : 0);
        readDirectory(tiffOffset + static_cast<uint64_t>(raw), EmTagID::SubIfd);
    }
    return file.status();
}
