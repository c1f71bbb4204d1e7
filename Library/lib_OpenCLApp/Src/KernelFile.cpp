/*
 * Reads whole files into memory: source text is deciphered, and a binary file is split into one
 * entry for each device. Each load works on local data and sets a member only once reading has
 * succeeded, so a failure leaves the object as it was.
 */
#include "Library/lib_OpenCLApp/Src/KernelFile.h"

#include <cstdio>
#include <cstring>
#include <fstream>
#include <optional>

#include "Library/lib_FileIO/Src/FileHandle.h"
#include "Library/lib_OpenCLApp/Src/KernelCipher.h"
#include "Library/lib_Util/Src/FDebug.h"

namespace {

std::optional<std::string> ReadFile(const std::string& path) {
    const FileHandle file(std::fopen(path.c_str(), "rbe"));
    if (!file) return std::nullopt;
    std::string bytes;
    char piece[4096];
    while (const size_t size = std::fread(piece, 1, sizeof piece, file.get())) bytes.append(piece, size);
    // fread answers 0 both at the end and on an error, so only this check tells a whole file from
    // a broken read.
    if (std::ferror(file.get())) return std::nullopt;
    return bytes;
}

}  // namespace

int KernelFile::LoadSourceFile() {
    const int status = LoadSourceFile_NoDecode();
    if (status == 0) m_source = Decipher(std::move(m_source));
    return status;
}

int KernelFile::LoadSourceFile_NoDecode() {
    if (m_sourceFileName.empty()) {
        FDebugPrintf("source kernel file name is not assigned");
        return NOT_NAMED;
    }
    std::optional<std::string> bytes = ReadFile(m_sourceFileName);
    if (!bytes) return NOT_READABLE;
    m_source = *std::move(bytes);
    return 0;
}

int KernelFile::LoadBinaryFile() {
    if (m_binaryFileName.empty()) {
        FDebugPrintf("binary kernel file name is not assigned");
        return NOT_NAMED;
    }
    const std::optional<std::string> bytes = ReadFile(m_binaryFileName);
    if (!bytes) return NOT_READABLE;

    // A count, then a device and a length for each binary, then the binaries: little-endian numbers of 8 bytes.
    const size_t size = bytes->size();
    const auto numberAt = [&](size_t offset) {
        uint64_t number;
        std::memcpy(&number, bytes->data() + offset, sizeof number);
        return number;
    };
    // Dividing the size, rather than multiplying the count, keeps a huge count from overflowing.
    // After this the whole table lies within the file.
    if (size < 8 || numberAt(0) > (size - 8) / 16) return NOT_READABLE;
    const size_t count = numberAt(0);
    std::vector<Binary> binaries(count);
    // With two binaries the table ends at 8 + 32 = 40, where the first code starts. Devices are at
    // 8 and 24, lengths at 16 and 32.
    size_t offset = 8 + 16 * count;
    for (size_t i = 0; i < count; ++i) {
        const uint64_t length = numberAt(16 + 16 * i);
        // The offset never passes the size, so the subtraction can't wrap, whatever length the
        // file claims.
        if (length > size - offset) return NOT_READABLE;
        binaries[i].device = reinterpret_cast<cl_device_id>(numberAt(8 + 16 * i));
        binaries[i].code.assign(bytes->data() + offset, bytes->data() + offset + length);
        offset += length;
    }
    m_Binaries = std::move(binaries);
    return 0;
}

int KernelFile::WriteBinaryFile(const std::string& path, const void* data, size_t size) {
    std::ofstream file(path, std::ios::binary | std::ios::app);
    // Flushed before the check below, as a full disk may show only when the buffer is written out.
    file.write(static_cast<const char*>(data), static_cast<std::streamsize>(size)).flush();
    if (file) return 0;
    FDebugPrintf("cannot write file: %s", path.c_str());
    return NOT_WRITABLE;
}
