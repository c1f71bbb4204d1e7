/*
 * Lengthens the buffer with zero bytes and points at the first.
 */
#include "tools/camera/ByteWriter.h"

uint8_t* ByteWriter::Grow(size_t count) {
    m_aBytes.resize(m_aBytes.size() + count);
    return m_aBytes.data() + m_aBytes.size() - count;
}
