#include "VRF_ReadLib/cross/FileIORead.h"

#include <sys/stat.h>

EmReturn FileIORead::openRead(const std::string& path) {
    m_file.reset(fopen(path.c_str(), "rbe"));
    struct stat found;
    if (!m_file || fstat(fileno(m_file.get()), &found) != 0 || !S_ISREG(found.st_mode)) return m_status = EmNotOpened;
    m_size = found.st_size;
    m_position = 0;
    m_left = 4 * m_size + (1 << 20);
    return m_status = EmOk;
}

EmReturn FileIORead::seek(uint64_t offset) {
    if (m_status) return m_status;
    if (offset > m_size) return fail(EmBeyondEnd);
    if (fseeko(m_file.get(), static_cast<off_t>(offset), SEEK_SET) != 0) return fail(EmNotOpened);
    m_position = offset;
    return EmOk;
}

bool FileIORead::available(uint64_t count) {
    if (count > std::min(m_size - m_position, m_left)) fail(EmBeyondEnd);
    return !m_status;
}

EmReturn FileIORead::readBytes(std::span<uint8_t> bytes) {
    if (!available(bytes.size()) || bytes.empty()) return m_status;
    if (fread(bytes.data(), 1, bytes.size(), m_file.get()) != bytes.size()) return fail(EmUnreadable);
    m_position += bytes.size();
    m_left -= bytes.size();
    return EmOk;
}

EmReturn FileIORead::readText(uint64_t count, std::string& text) {
    if (!readBytes(count, text)) text.resize(strlen(text.c_str()));
    return m_status;
}
