#include "VRF_ReadLib/cross/FileIORead.h"

#include <sys/stat.h>

EmReturn FileIORead::openRead(const std::string& path) {
    m_size = m_position = 0;
    m_file.reset(fopen(path.c_str(), "rbe"));
    struct stat status;
    if (!m_file || fstat(fileno(m_file.get()), &status) != 0 || !S_ISREG(status.st_mode)) return EmNotOpened;
    m_size = status.st_size;
    m_left = 4 * m_size + (1 << 20);
    return EmOk;
}

EmReturn FileIORead::seek(uint64_t offset) {
    if (offset > m_size) return EmBeyondEnd;
    if (!m_file || fseeko(m_file.get(), static_cast<off_t>(offset), SEEK_SET) != 0) return EmNotOpened;
    m_position = offset;
    return EmOk;
}

EmReturn FileIORead::readBytes(std::span<uint8_t> bytes) {
    if (bytes.size() > std::min(m_size - m_position, m_left)) return EmBeyondEnd;
    if (bytes.empty()) return EmOk;
    if (fread(bytes.data(), 1, bytes.size(), m_file.get()) != bytes.size()) return EmUnreadable;
    m_position += bytes.size();
    m_left -= bytes.size();
    return EmOk;
}

EmReturn FileIORead::readBytes(uint64_t count, std::vector<uint8_t>& bytes) {
    if (count > std::min(m_size - m_position, m_left)) return EmBeyondEnd;
    bytes.resize(count);
    return readBytes(bytes);
}
