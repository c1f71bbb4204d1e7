/*
 * Builds a prefix code from symbol counts or takes one over as a table, then turns symbols into
 * bits and bits back into symbols. BuildCodes, when it succeeds, and ImportCodes fill m_lengths
 * and m_codes and end in SetUpDecoding, which derives the sorted list and the slots that decoding
 * looks into. Put and EncodeFlush share the bits that wait for a full byte, and Keep stores what
 * one Decode call leaves for the next. Encoding has to begin with StartEncoding.
 */
#include "huffcodec/PrefixCoder.h"

#include <algorithm>

namespace {

// A table entry spends 5 of its 32 bits on the length, which leaves 27 for the code.
constexpr int LongestCode = 27;

// How deep each symbol lies in the tree that always joins the two rarest nodes. Which of equally rare ones it takes is
// part of the format: the first in a list in which the last node fills the gap of the first one taken, and the new node
// that of the second.
std::vector<int> TreeDepths(const std::vector<uint32_t>& counts) {
    struct Node {
        uint64_t count;
        size_t parent;
    };
    std::vector<Node> nodes;
    std::vector<size_t> active, leaves(counts.size());
    for (size_t symbol = 0; symbol < counts.size(); ++symbol) {
        if (counts[symbol] == 0) continue;
        leaves[symbol] = nodes.size();
        active.push_back(nodes.size());
        nodes.push_back({counts[symbol], 0});
    }
    auto rarest = [&] {
        return std::min_element(active.begin(), active.end(),
                                [&](size_t a, size_t b) { return nodes[a].count < nodes[b].count; });
    };
    while (active.size() > 1) {
        const auto first = rarest();
        const size_t a = *first;
        *first = active.back();
        active.pop_back();
        const auto second = rarest();
        const size_t b = *second;
        *second = nodes[a].parent = nodes[b].parent = nodes.size();
        nodes.push_back({nodes[a].count + nodes[b].count, 0});
    }

    std::vector<int> nodeDepths(nodes.size()), depths(counts.size());
    // A parent is appended after its children, so going backwards meets it first. Parent 0 can
    // mean none, as node 0 is a leaf. Counts 5, 1, 1, 2 give depths 1, 3, 3, 2.
    for (size_t i = nodes.size(); i-- > 0;) {
        if (nodes[i].parent) nodeDepths[i] = nodeDepths[nodes[i].parent] + 1;
    }
    for (size_t symbol = 0; symbol < counts.size(); ++symbol) {
        if (counts[symbol] > 0) depths[symbol] = nodeDepths[leaves[symbol]];
    }
    return depths;
}

}  // namespace

PrefixCoder::PrefixCoder(uint32_t symbolBits) : m_symbolBits(symbolBits), m_mask((1u << symbolBits) - 1) {
    ClearTable();
}

void PrefixCoder::ClearTable() {
    const size_t symbols = size_t{m_mask} + 1;
    m_counts.assign(symbols, 0);
    m_lengths.assign(symbols, 0);
    m_codes.assign(symbols, 0);
    // Decode returns at once while this is empty, so m_slots may keep old entries.
    m_decodeOrder.clear();
    m_ready = false;
    m_compressionRatio = 1;
}

bool PrefixCoder::BuildCodes() {
    const std::vector<int> lengths = TreeDepths(m_counts);
    m_ready = *std::max_element(lengths.begin(), lengths.end()) <= LongestCode;
    if (!m_ready) return false;
    std::copy(lengths.begin(), lengths.end(), m_lengths.begin());

    // The longest codes get the smallest values.
    uint32_t code = 0;
    // Codes of one length are consecutive, in the order of the symbols, and halving steps past the
    // prefixes already in use. Lengths 1, 3, 3, 2 give the codes 1, 000, 001, 01.
    for (int length = LongestCode; length > 0; --length, code /= 2) {
        for (size_t symbol = 0; symbol < m_lengths.size(); ++symbol) {
            if (m_lengths[symbol] == length) m_codes[symbol] = code++;
        }
    }
    uint64_t plain = 0, coded = 0;
    for (size_t symbol = 0; symbol < m_lengths.size(); ++symbol) {
        plain += uint64_t{m_symbolBits} * m_counts[symbol];
        coded += uint64_t{m_lengths[symbol]} * m_counts[symbol];
    }
    m_compressionRatio = coded > 0 ? static_cast<double>(plain) / static_cast<double>(coded) : 1;
    SetUpDecoding();
    return true;
}

bool PrefixCoder::ImportCodes(const uint32_t* entries, uint32_t count) {
    count = std::min(count, m_mask + 1);
    // One entry that is too long refuses the table: the lengths stay 0 and the decode order empty,
    // so Decode yields nothing. Symbols behind `count` get no code.
    m_ready = std::all_of(entries, entries + count, [](uint32_t entry) { return entry >> 27 <= LongestCode; });
    std::fill(m_lengths.begin(), m_lengths.end(), 0);
    for (uint32_t i = 0; m_ready && i < count; ++i) {
        m_lengths[i] = static_cast<uint8_t>(entries[i] >> 27);
        m_codes[i] = entries[i] & ((1u << m_lengths[i]) - 1);
    }
    SetUpDecoding();
    return m_ready;
}

void PrefixCoder::SetUpDecoding() {
    m_decodeOrder.clear();
    for (uint32_t symbol = 0; symbol <= m_mask; ++symbol) {
        if (const int length = m_lengths[symbol]) m_decodeOrder.push_back({m_codes[symbol] << (32 - length), symbol});
    }
    auto before = [](const Start& a, const Start& b) { return a.code < b.code; };
    std::stable_sort(m_decodeOrder.begin(), m_decodeOrder.end(), before);

    m_slots.assign(1 << SlotBits, 0);
    for (uint32_t i = 0; i < m_slots.size(); ++i) {
        // Search never goes back as windows grow, so if the lowest and the highest window of a
        // slot lead to one symbol, those between do, too. Slot 0x400 covers 0x40000000 to
        // 0x400FFFFF.
        const uint32_t first = i << (32 - SlotBits), last = first | ((1u << (32 - SlotBits)) - 1);
        uint32_t symbol, other;
        if (!Search(first, symbol) || !Search(last, other) || symbol != other) continue;
        m_slots[i] = uint32_t{m_lengths[symbol]} << 27 | symbol;
    }
}

// The code of a window is the last that does not lie above it.
bool PrefixCoder::Search(uint32_t window, uint32_t& symbol) const {
    const auto next = std::upper_bound(m_decodeOrder.begin(), m_decodeOrder.end(), window,
                                       [](uint32_t value, const Start& start) { return value < start.code; });
    if (next == m_decodeOrder.begin()) return false;
    symbol = next[-1].symbol;
    return true;
}

// Answers how many bytes of the input are consumed: those that were touched, and with `all` as many more as can wait.
uint32_t PrefixCoder::Keep(BitReader& data, uint32_t inputSize, bool all) {
    // With 10 bytes of input and 29 bits left, 3 bytes are untouched, 7 consumed, and 5 bits wait.
    // With `all` the 3 bytes follow, and 29 bits wait.
    const int64_t untouched = std::min<int64_t>(inputSize, data.BitsLeft() / 8);
    uint32_t consumed = inputSize - static_cast<uint32_t>(untouched);
    m_waitingCount = data.BitsLeft() - 8 * untouched;
    for (; all && consumed < inputSize && m_waitingCount <= 24; ++consumed) m_waitingCount += 8;
    data.Skip(0);  // fills the window
    m_waitingBits = m_waitingCount > 0 ? data.Window() >> (64 - m_waitingCount) << (64 - m_waitingCount) : 0;
    return consumed;
}

void PrefixCoder::StartEncoding() {
    m_encoding = true;
    m_codedCount = 0;
}

bool PrefixCoder::Put(std::span<const uint32_t> symbols, uint8_t* output, uint32_t outputSize, uint32_t& written) {
    // All is checked before the first bit is added, so a refused group changes nothing. 5 waiting
    // bits and codes of 3 and 9 make 17: two bytes to write, and one bit waits.
    int bits = m_codedCount;
    for (uint32_t symbol : symbols) {
        const int length = m_lengths[symbol & m_mask];
        if (length == 0) return false;
        bits += length;
    }
    if (written + bits / 8 > outputSize) return false;
    for (uint32_t symbol : symbols) {
        const int length = m_lengths[symbol & m_mask];
        // At most 7 bits wait, and 27 more fit easily. Bits already written stay above them until
        // the cast cuts them off.
        m_codedBits = m_codedBits << length | m_codes[symbol & m_mask];
        m_codedCount += length;
        while (m_codedCount >= 8) output[written++] = static_cast<uint8_t>(m_codedBits >> (m_codedCount -= 8));
    }
    return true;
}

void PrefixCoder::EncodeFlush(uint8_t* output, uint32_t outputSize, uint32_t& written) {
    written = 0;
    // Put leaves fewer than 8 bits, so one byte is enough. Zeros fill it up: 101 becomes 10100000.
    if (output && outputSize > 0 && m_codedCount > 0) {
        output[written++] = static_cast<uint8_t>(m_codedBits << (8 - m_codedCount));
    }
    m_codedCount = 0;
}
