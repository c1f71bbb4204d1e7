/*
 * Takes zeroed memory from calloc and asks for huge pages on the whole 2 MiB stretches inside it;
 * a block without one stays as it is.
 */
#include "VRF_ReadLib/cross/ZeroedBytes.h"

#include <sys/mman.h>

ZeroedBytes::ZeroedBytes(size_t size) : m_data(static_cast<uint8_t*>(std::calloc(size, 1))), m_size(m_data ? size : 0) {
    // In small pages a picture takes 30,000 faults.
    constexpr uintptr_t page = 2 << 20;
    const auto start = reinterpret_cast<uintptr_t>(m_data.get());
    const uintptr_t first = (start + page - 1) / page * page, end = (start + m_size) / page * page;
    if (first < end) madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
}
