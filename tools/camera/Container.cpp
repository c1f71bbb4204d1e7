/*
 * Assembles a raw container in memory: header, camera settings, the sections on 16-byte
 * boundaries, a directory of them, and as the last word the directory's position. The directory
 * grows in a writer of its own while the sections are written, since their positions are known
 * only then. FindSection walks the same path backwards, from the last word to a section.
 */
#include "tools/camera/Container.h"

#include <cstring>

namespace {

void PutText(ByteWriter& out, std::string text, size_t bytes) {
    // Fills a short text with NULs and cuts a long one; a text of exactly this length has no NUL
    // behind it.
    text.resize(bytes);
    out.Text(text);
}

// The numbers of the settings, then their values.
void PutOldSettings(ByteWriter& out, const ContainerHeader& header) {
    PutText(out, header.whiteBalance, 32);
    if (header.version >= 0x20003) PutText(out, header.colorMode, 32);
    const size_t slots = header.version >= 0x30000 ? 64 : 32;
    // A slot takes one byte for its number and four for its value. With 32 slots the values start
    // 32 bytes behind the numbers, and unused slots stay 0.
    size_t number = out.Size(), value = number + slots;
    out.Zeros(slots * 5);
    for (auto [id, setting] : header.numberedSettings) {
        out.Set(number++, id).Set(value, setting);
        value += 4;
    }
}

}  // namespace

FileTag TextTag(uint16_t id, std::string_view text) {
    FileTag tag{id, 2, {text.begin(), text.end()}};
    // The NUL is a value too, so the count in the directory includes it.
    tag.values.push_back(0);
    return tag;
}

size_t PutTags(ByteWriter& out, const std::vector<FileTag>& tags, size_t base, uint32_t word) {
    // An entry has 12 bytes: id and type of two each, count of four, and four for the values or
    // their offset.
    const size_t wordPosition = out.Size() + 12 * tags.size();
    ByteWriter far(out.Order());  // values that stand behind the word
    for (const FileTag& tag : tags) {
        const bool rational = tag.type == 5 || tag.type == 10;
        ByteWriter data(out.Order());
        for (int64_t value : tag.values) {
            if (tag.type == 3 || tag.type == 8)
                data.Put(static_cast<uint16_t>(value));
            else if (tag.type == 4 || tag.type == 9 || rational)
                data.Put(static_cast<uint32_t>(value));
            else
                data.Put(static_cast<uint8_t>(value));
        }
        // Numerator and denominator make one value: four numbers of type 5 count as 2.
        out.Put(tag.id).Put(tag.type).Put(static_cast<uint32_t>(tag.values.size() / (rational ? 2 : 1)));
        if (data.Size() <= 4) {
            out.Bytes(data.Get()).Zeros(4 - data.Size());
        } else {
            // `far` is appended right behind the word, so the final place of these values is known
            // already.
            out.Put(static_cast<uint32_t>(wordPosition + 4 + far.Size() - base));
            far.Bytes(data.Get()).Align(2);
        }
    }
    out.Put(word).Bytes(far.Get());
    return wordPosition;
}

std::vector<uint8_t> WriteContainer(const ContainerHeader& header, const std::vector<FileSection>& sections) {
    ByteWriter out(header.byteOrder);
    out.Text("QELb").Bytes(ByteWriter().Put(header.version).Get());  // little-endian, always
    const bool old = header.version < 0x40000;
    if (!old) {
        out.Put(header.byteOrder == std::endian::little ? 1u : 0u);
        for (uint16_t part : header.processVersion) out.Put(part);
    }
    PutText(out, header.uniqueId, 16);
    out.Put(header.markBits).Put(header.width).Put(header.height).Put(header.rotation);
    if (old) {
        PutOldSettings(out, header);
    } else {
        out.Put(static_cast<uint32_t>(header.captureSettings.size()));
        PutTags(out, header.captureSettings, 0);
    }

    ByteWriter directory(header.byteOrder);
    directory.Text("SECd").Put(0x40000u).Put(static_cast<uint32_t>(sections.size()));
    for (const FileSection& section : sections) {
        // Must come before the position is noted, or the directory would point at the padding.
        out.Align(16);
        directory.Put(static_cast<uint32_t>(out.Size())).Put(static_cast<uint32_t>(section.bytes.size()));
        directory.Text(section.kind);
        out.Bytes(section.bytes);
    }
    out.Align(16);
    const auto directoryPosition = static_cast<uint32_t>(out.Size());
    return out.Bytes(directory.Get()).Put(directoryPosition).Take();
}

size_t FindSection(std::span<const uint8_t> file, std::string_view kind) {
    // Copies the bytes because a position need not be aligned for a uint32_t.
    auto word = [&](size_t position) {
        uint32_t value;
        std::memcpy(&value, &file[position], sizeof value);
        return value;
    };
    const size_t directory = word(file.size() - 4);
    // The directory's head has 12 bytes with the count at 8; an entry holds position, size and
    // kind.
    for (size_t i = 0, entry = directory + 12; i < word(directory + 8); ++i, entry += 12)
        if (std::memcmp(&file[entry + 8], kind.data(), 4) == 0) return word(entry);
    return 0;
}
