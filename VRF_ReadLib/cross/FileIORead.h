#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <vector>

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

// Reads one file at any place. A read that fails changes neither the output nor the position.
//
// A hostile file can point at the same long stretch a million times. So a reader hands out a few times the size of its
// file and then answers EmBeyondEnd.
class FileIORead {
public:
    bool bigEndian = false;  // the byte order of the numbers that follow

    EmReturn openRead(const std::string& path);
    uint64_t size() const { return m_size; }  // 0 until a file is open
    uint64_t position() const { return m_position; }

    EmReturn seek(uint64_t offset);
    EmReturn readBytes(std::span<uint8_t> bytes);
    EmReturn readBytes(uint64_t count, std::vector<uint8_t>& bytes);  // takes no memory for bytes that are not there

    // One number after the other; the first that cannot be read ends it.
    template <class... Numbers>
    EmReturn readValue(Numbers&... values) {
        EmReturn status = EmOk;
        (void)((!(status = readNumber(values)) && ...));
        return status;
    }

private:
    struct Close {
        void operator()(FILE* file) const { fclose(file); }
    };
    template <class Number>
    EmReturn readNumber(Number& value) {
        uint8_t bytes[sizeof value];
        if (EmReturn status = readBytes(bytes)) return status;
        if (bigEndian) std::reverse(bytes, bytes + sizeof value);
        std::memcpy(&value, bytes, sizeof value);
        return EmOk;
    }

    std::unique_ptr<FILE, Close> m_file;
    uint64_t m_size = 0;
    uint64_t m_position = 0;
    uint64_t m_left = 0;  // bytes that may still be handed out
};
