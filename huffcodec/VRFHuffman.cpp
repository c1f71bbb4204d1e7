/*
 * Gathers symbol counts, writes finished codes out as table words once the base coder is ready,
 * and unpacks 10-bit symbols for both counting and encoding.
 */
#include "huffcodec/VRFHuffman.h"

#include <algorithm>

namespace {

// 0x00300801 gives 3, 2, 1.
std::array<uint32_t, 3> Symbols10(uint32_t word) { return {word >> 20 & 1023, word >> 10 & 1023, word & 1023}; }

}  // namespace

void VRFHuffman::AddTableData10(const uint32_t* words, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) AddTableData(Symbols10(words[i]).data(), 3);
}

void VRFHuffman::AddSymbolStatistics(const uint32_t* counts, uint32_t count) {
    // A null array adds nothing; with a mask of 255, counts[256] goes to symbol 0.
    for (uint32_t i = 0; counts && i < count; ++i) m_counts[i & m_mask] += counts[i];
}

void VRFHuffman::Copy_Test_Data(uint32_t* destination, const uint8_t* bytes, uint32_t count) {
    AddTableData(bytes, count);
    // With fewer than 256 symbols, the rest of the destination stays untouched.
    std::copy_n(m_counts.begin(), std::min<size_t>(256, m_counts.size()), destination);
}

uint32_t VRFHuffman::ExportTable(uint32_t* entries, uint32_t count) const {
    if (!entries || !m_ready) return 0;
    count = std::min(count, m_mask + 1);
    // Length 3 with code 5 gives 0x18000005.
    for (uint32_t i = 0; i < count; ++i) entries[i] = m_lengths[i] ? uint32_t{m_lengths[i]} << 27 | m_codes[i] : 0;
    return count;
}

void VRFHuffman::Encode10(const uint32_t* words, uint32_t count, uint32_t& done, uint8_t* output, uint32_t outputSize,
                          uint32_t& written) {
    EncodeGroups([&](uint32_t i) { return Symbols10(words[i]); }, count, done, output, outputSize, written);
}
