#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <memory>
#include <span>
#include <string>

// How a reading operation ended.
enum EmReturn : int32_t {
    EmOk = 0,
    EmUnreadable = -1,   // the file ended early, or holds something of an unknown kind
    EmNotOpened = -2,    // no such file, or one without a section directory
    EmNoStructure = -3,  // a structure is missing
    EmNotFound = -4,     // no such tag or section
    EmWrongFile = -5,    // not what its name says, or nothing that we read
    EmWrongType = -6,    // the tag holds something else than was asked for
    EmBeyondEnd = -8,    // an offset or a size leads beyond the end of the file
};

// Reads one file at any place. After a failure nothing more is read: every call answers the first failure and leaves
// its output as it was, so that one test behind a row of reads will do.
//
// A hostile file can point at the same long stretch a million times, and a file with a hole is much longer than what
// the disk holds of it. So what a reader makes room for is limited: beyond a few times the size of its file, or 256 MB,
// it answers EmBeyondEnd. What it reads into memory of its caller does not count.
class FileIORead {
public:
    bool bigEndian = false;  // the byte order of the numbers that follow

    EmReturn openRead(const std::string& path);
    EmReturn status() const { return m_status; }
    EmReturn fail(EmReturn why) { return m_status = m_status ? m_status : why; }  // what was read makes no sense
    uint64_t size() const { return m_size; }
    uint64_t position() const { return m_position; }

    EmReturn seek(uint64_t offset);
    EmReturn readBytes(std::span<uint8_t> bytes);
    // Into a vector or a string, which grows only when the file has as many bytes.
    template <class Bytes>
    EmReturn readBytes(uint64_t count, Bytes& bytes) {
        if (count > m_room) fail(EmBeyondEnd);
        if (!available(count)) return m_status;
        m_room -= count;
        bytes.resize(count);
        return readBytes(std::span(reinterpret_cast<uint8_t*>(bytes.data()), count));
    }
    EmReturn readText(uint64_t count, std::string& text);  // what stands before the first zero byte

    void ushortToBytes(uint16_t value, std::span<uint8_t, 2> bytes) const;  // as the file would have it

    template <class... Numbers>
    EmReturn readValue(Numbers&... values) {
        (readNumber(values), ...);
        return m_status;
    }

private:
    struct Close {
        void operator()(FILE* file) const { fclose(file); }
    };
    bool available(uint64_t count);
    template <class Number>
    void readNumber(Number& value) {
        uint8_t bytes[sizeof value];
        if (readBytes(bytes)) return;
        if (bigEndian) std::reverse(bytes, bytes + sizeof value);
        std::memcpy(&value, bytes, sizeof value);
    }

    std::unique_ptr<FILE, Close> m_file;
    EmReturn m_status = EmNotOpened;
    uint64_t m_size = 0;
    uint64_t m_position = 0;
    uint64_t m_room = 0;  // bytes that may still be made room for
};
