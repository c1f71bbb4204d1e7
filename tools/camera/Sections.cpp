/*
 * Builds the blocks of bytes that a raw container is made of: samples, calibration data, preview,
 * saved adjustments and properties. Each builder fills a ByteWriter from front to back and returns
 * its bytes under a four-letter name. Lengths and positions that become known late get a place
 * first and their value once the bytes behind them are written, so the fixed offsets used here
 * depend on the exact fields in front. Samples, and calibration data in two of its codings, pass
 * through the difference coder, whose code table travels in the same section.
 */
#include "tools/camera/Sections.h"

#include <algorithm>

#include "BuildSettings.h"
#include "tools/camera/DifferenceCoder.h"

namespace {

constexpr uint16_t MAKER_NOTE = 0x927C;

// The table takes `entries` places however few are in use, zeros filling the rest, so what follows
// it keeps its position. Callers pass one category more than their values have bits: 15 for 14-bit
// samples, 9 for bytes, 13 for 12-bit values.
void PutCodeTable(ByteWriter& out, int categories, int entries) {
    for (int i = 0; i < entries; ++i) out.Put(i < categories ? CodeTableEntry(i) : uint16_t{0});
}

// Three bytes are two values, most significant bits first.
std::vector<uint16_t> TwelveBitValues(std::span<const uint8_t> bytes) {
    // The hexadecimal bytes AB CD EF become ABC and DEF. Bytes missing from the last three count
    // as 0.
    std::vector<uint16_t> values;
    auto at = [&](size_t i) { return i < bytes.size() ? bytes[i] : 0; };
    for (size_t i = 0; i < bytes.size(); i += 3) {
        values.push_back(static_cast<uint16_t>(at(i) << 4 | at(i + 1) >> 4));
        values.push_back(static_cast<uint16_t>((at(i + 1) & 15) << 8 | at(i + 2)));
    }
    return values;
}

// XOR undoes itself, so the same seed applied again restores the bytes. The state moves on before
// the first byte and is scaled from the modulus down to about 0 to 255.
void Scramble(std::span<uint8_t> bytes, uint32_t state) {
    for (uint8_t& byte : bytes) {
        state = (state * KEYSTREAM_MULTIPLIER + KEYSTREAM_ADDEND) % KEYSTREAM_MODULUS;
        byte ^= static_cast<uint8_t>(16 * state / (KEYSTREAM_MODULUS / 16));
    }
}

}  // namespace

FileSection RawImageSection(const RawFrame& frame, uint32_t dataFormat, uint32_t columns, uint32_t rows,
                            uint16_t initial, std::endian order) {
    ByteWriter out(order);
    out.Text("IMAG").Put(0u).Put(3u).Put(dataFormat).Put(columns).Put(rows).Put(0u);
    for (const SensorPlane& plane : frame)
        out.Put(static_cast<uint16_t>(plane.columns)).Put(static_cast<uint16_t>(plane.rows));
    for (int i = 0; i < 4; ++i) out.Put(initial);
    PutCodeTable(out, 15, 18);
    // Header 28 bytes, plane sizes 12, start values 8 and table 36 put the three lengths at 84 and
    // the data at 96, a multiple of 16.
    const size_t sizes = out.Size(), data = sizes + 12;
    out.Zeros(12);
    for (size_t i = 0; i < 3; ++i) {
        const std::vector<uint8_t> coded = CodePlane(frame[i].samples, frame[i].columns, initial);
        // This length leaves out the padding; the total set at byte 24 includes it.
        out.Set(sizes + 4 * i, static_cast<uint32_t>(coded.size()));
        out.Bytes(coded).Align(16);  // the data starts at a multiple of 16, too
    }
    out.Set(24, static_cast<uint32_t>(out.Size() - data));
    return {"IMAG", out.Take()};
}

FileSection CalibrationSection(std::span<const uint8_t> data, uint32_t coding, std::endian order) {
    const auto size = static_cast<uint32_t>(data.size());
    ByteWriter out(order);
    out.Text("CAMF").Put(0u).Put(coding).Put(size);
    if (coding == 5) {
        const std::vector<uint8_t> coded = CodeBytes(data);
        out.Zeros(12);
        PutCodeTable(out, 9, 14);
        out.Put(static_cast<uint32_t>(coded.size())).Bytes(coded);
    } else if (coding == 4) {
        constexpr uint32_t columns = 64;
        std::vector<uint8_t> words(data.begin(), data.end());
        words.resize((words.size() + 1) / 2 * 2);
        if (order == std::endian::big)  // decoders put 16-bit words down in the order of the container
            for (size_t i = 0; i < words.size(); i += 2) std::swap(words[i], words[i + 1]);
        std::vector<uint16_t> values = TwelveBitValues(words);
        // 100 bytes make 34 groups of three, hence 68 values, filled up to two rows of 64; `size`
        // still says 100.
        values.resize((values.size() + columns - 1) / columns * columns);
        out.Put(0u).Put(columns).Put(static_cast<uint32_t>(values.size()) / columns);
        PutCodeTable(out, 13, 14);
        out.Put(0u).Bytes(CodePlane(values, columns, 0));
    } else {
        constexpr uint32_t seed = 4711;
        std::vector<uint8_t> scrambled(data.begin(), data.end());
        Scramble(scrambled, seed);
        // The seed travels in front of the bytes, since a reader needs it to repeat the keystream.
        out.Put(0u).Put(0u).Put(seed).Bytes(scrambled);
    }
    return {"CAMF", out.Take()};
}

FileSection PreviewSection(std::vector<FileTag> captureFacts, const std::vector<FileTag>& makerNote,
                           std::endian order) {
    ByteWriter tiff(order);
    auto putDirectory = [&](const std::vector<FileTag>& tags) {
        const auto position = static_cast<uint32_t>(tiff.Size());
        tiff.Put(static_cast<uint16_t>(tags.size()));
        PutTags(tiff, tags, 0);
        return position;
    };
    // Every directory stands behind those that it points to.
    tiff.Text(order == std::endian::little ? "II" : "MM").Put(uint16_t{42}).Put(0u);
    const auto note = static_cast<uint32_t>(tiff.Size());
    tiff.Text("KESTA").Zeros(3).Bytes(ByteWriter().Put(uint16_t{0x0300}).Get());  // always little-endian
    putDirectory(makerNote);
    const auto noteBytes = static_cast<uint32_t>(tiff.Size()) - note;
    // Entered as a plain number, the position of the note lands in the value field of its entry;
    // type and count are put right below.
    captureFacts.push_back({MAKER_NOTE, 4, {note}});
    std::ranges::stable_sort(captureFacts, {}, &FileTag::id);
    const uint32_t facts = putDirectory(captureFacts);
    const auto index = std::ranges::find(captureFacts, MAKER_NOTE, &FileTag::id) - captureFacts.begin();
    // A TIFF directory is a 2-byte count and entries of 12 bytes: id at 0, type at 2, count at 4,
    // value at 8.
    const size_t entry = facts + 2 + 12 * static_cast<size_t>(index);
    tiff.Set(entry + 2, uint16_t{7}).Set(entry + 4, noteBytes);  // not a number but the bytes that stand there
    tiff.Set(4, putDirectory({TextTag(271, "KESTA"), {0x8769, 4, {facts}}}));

    ByteWriter out;
    out.Text("IMA2").Zeros(24).Put(uint16_t{0xD8FF}).Put(uint16_t{0xE1FF});
    // The JPEG segment length counts itself (2 bytes) and "Exif" with two zeros (6). JPEG wants
    // the high byte first, so the bytes are swapped for this little-endian writer.
    const auto length = static_cast<uint16_t>(tiff.Size() + 8);
    out.Put(static_cast<uint16_t>(length << 8 | length >> 8)).Text("Exif").Zeros(2);
    return {"IMA2", out.Bytes(tiff.Get()).Put(uint16_t{0xD9FF}).Take()};
}

FileSection AdjustmentsSection(const std::array<std::vector<FileTag>, 3>& directories, std::endian order) {
    ByteWriter out(order);
    out.Zeros(12).Text("APD1APD1").Zeros(4);
    for (const std::vector<FileTag>& tags : directories) {
        out.Put(static_cast<uint32_t>(tags.size()));
        const size_t next = PutTags(out, tags, 0);
        // The link holds the position where the next directory begins, less 4; the third one's
        // refers to the end of the section likewise.
        out.Set(next, static_cast<uint32_t>(out.Size() - 4));
    }
    return {"KPXA", out.Take()};
}

FileSection PropertySection(const std::vector<std::pair<std::string, std::string>>& properties, std::endian order) {
    ByteWriter out(order), characters;  // of 16 bits, the low byte first; positions count them
    out.Text("PROP").Put(1u).Put(static_cast<uint32_t>(properties.size())).Zeros(12);
    for (const auto& [name, value] : properties)
        for (const std::string& text : {name, value}) {
            // For CAMMANUF and KESTA the positions are 0 and 9, and the next name starts at 15, as
            // a 16-bit zero closes each text.
            out.Put(static_cast<uint32_t>(characters.Size() / 2));
            for (char character : text) characters.Put(static_cast<uint16_t>(character));
            characters.Zeros(2);
        }
    return {"PROP", out.Bytes(characters.Get()).Take()};
}
