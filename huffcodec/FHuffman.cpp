/*
 * Lists the tables of a prefix code on standard output, either by falling code length or in
 * decoding order. Both listings read the lengths and codes kept by the coder, so a table must have
 * been built or imported before.
 */
#include "huffcodec/FHuffman.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <string>

namespace {

// Highest bit first, with leading zeros kept: code 6 of length 4 gives 0110.
std::string Digits(uint32_t code, int length) {
    std::string digits;
    while (length-- > 0) digits += code >> length & 1 ? '1' : '0';
    return digits;
}

// Symbols of 8 bits may be characters.
std::string Character(uint32_t symbol, uint32_t symbolBits) {
    // Three blanks are as wide as a quoted character, which keeps the columns in line.
    if (symbolBits != 8 || symbol > 126 || !std::isprint(static_cast<int>(symbol))) return "   ";
    return {'\'', static_cast<char>(symbol), '\''};
}

}  // namespace

void FHuffman::PrintCodes() const {
    // Stops at 1, so symbols of length 0, which have no code, are left out.
    for (int length = 32; length > 0; --length) {
        for (uint32_t symbol = 0; symbol <= m_mask; ++symbol) {
            if (m_lengths[symbol] != length) continue;
            std::printf("0x%04X %s = %6d / %2d / %s\n", symbol, Character(symbol, m_symbolBits).c_str(), 0, length,
                        Digits(m_codes[symbol], length).c_str());
        }
    }
}

void FHuffman::PrintDecodeTree() const {
    if (m_decodeOrder.empty()) std::printf("Bad decode tree/table!");
    const int width = *std::max_element(m_lengths.begin(), m_lengths.end());
    for (const auto& [code, symbol] : m_decodeOrder) {
        std::printf("%-*s / %2d / %02X %s\n", width, Digits(m_codes[symbol], m_lengths[symbol]).c_str(),
                    m_lengths[symbol], symbol, Character(symbol, m_symbolBits).c_str());
    }
}
