/*
 * Keeps size, position and the first failure of the open file. openRead sets them anew but leaves
 * the byte order alone; the other reading calls do nothing once a failure is noted.
 */
#include "VRF_ReadLib/cross/FileIORead.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

EmReturn FileIORead::openRead(const std::string& path) {
    constexpr uint64_t megabyte = 1 << 20;
    m_file.reset();
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);  // nobody may ever write into a pipe
    struct stat found;
    if (file >= 0 && fstat(file, &found) == 0 && S_ISREG(found.st_mode)) m_file.reset(fdopen(file, "rb"));
    if (!m_file) {
        // A stream owns the descriptor and closes it; without one it has to be closed here.
        if (file >= 0) close(file);
        return m_status = EmNotOpened;
    }
    m_size = found.st_size;
    m_position = 0;
    // A 10 MB file may fill 41 MB.
    m_room = std::min(4 * m_size + megabyte, 256 * megabyte);
    return m_status = EmOk;
}

EmReturn FileIORead::seek(uint64_t offset) {
    if (m_status) return m_status;
    // The very end is a valid position.
    if (offset > m_size) return fail(EmBeyondEnd);
    if (fseeko(m_file.get(), static_cast<off_t>(offset), SEEK_SET) != 0) return fail(EmNotOpened);
    m_position = offset;
    return EmOk;
}

bool FileIORead::available(uint64_t count) {
    // The position never passes the size, so this difference cannot wrap, as position + count
    // could.
    if (count > m_size - m_position) fail(EmBeyondEnd);
    return !m_status;
}

EmReturn FileIORead::readBytes(std::span<uint8_t> bytes) {
    if (!available(bytes.size()) || bytes.empty()) return m_status;
    if (fread(bytes.data(), 1, bytes.size(), m_file.get()) != bytes.size()) return fail(EmUnreadable);
    m_position += bytes.size();
    return EmOk;
}

EmReturn FileIORead::readText(uint64_t count, std::string& text) {
    if (!readBytes(count, text)) text.resize(strlen(text.c_str()));
    return m_status;
}

void FileIORead::ushortToBytes(uint16_t value, std::span<uint8_t, 2> bytes) const {
    // The flag serves as index: 0x1234 becomes 34 12 in little-endian files and 12 34 in
    // big-endian ones.
    bytes[bigEndian] = static_cast<uint8_t>(value);
    bytes[!bigEndian] = static_cast<uint8_t>(value >> 8);
}
