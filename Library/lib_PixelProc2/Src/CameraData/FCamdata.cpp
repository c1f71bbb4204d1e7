#include "Library/lib_PixelProc2/Src/CameraData/FCamdata.h"

#include <cstdio>
#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>

#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/FException.h"

#define SOURCE "Library/lib_PixelProc2/Src/CambData"

namespace {

// The layout consists of 32-bit words. A file has a header (kind, version, offset of the first section), sections
// (kind, version, size, unused, offset of the first block) and in them blocks (kind, version, size, offset of the name,
// offset of the data). Blocks may also stand alone. The upper half of a version counts.
enum Kind : uint32_t {
    kFile = 0x624D4346,     // "FCMb"
    kSection = 0x48624D43,  // "CMbH"
    kMatrix = 0x4D624D43,   // "CMbM"
    kList = 0x50624D43,     // "CMbP"
    kText = 0x54624D43,     // "CMbT"
    kBinary = 0x42624D43,   // "CMbB"
};
constexpr size_t kFileHeaderWords = 7, kSectionHeaderWords = 5, kBlockHeaderWords = 5;
constexpr size_t kWord = sizeof(uint32_t);

using Bytes = std::span<unsigned char>;

uint32_t Word(Bytes bytes, size_t index) {
    uint32_t value;
    std::memcpy(&value, &bytes[index * kWord], kWord);
    return value;
}
uint32_t Major(Bytes header) { return Word(header, 1) >> 16; }

Bytes From(Bytes bytes, uint64_t offset) { return offset <= bytes.size() ? bytes.subspan(offset) : Bytes(); }

template <class T>
void SwapUnits(Bytes bytes) {
    for (size_t at = 0; at + sizeof(T) <= bytes.size(); at += sizeof(T)) {
        T value;
        std::memcpy(&value, &bytes[at], sizeof value);
        value = sizeof(T) == 2 ? static_cast<T>(__builtin_bswap16(static_cast<uint16_t>(value)))
                               : static_cast<T>(__builtin_bswap32(value));
        std::memcpy(&bytes[at], &value, sizeof value);
    }
}

void SwapBytes(Bytes bytes, size_t width) {
    if (width == 2) SwapUnits<uint16_t>(bytes);
    if (width == 4) SwapUnits<uint32_t>(bytes);
}

// The text that begins there, if it ends inside.
std::optional<std::string_view> TextAt(Bytes bytes, uint64_t offset) {
    Bytes text = From(bytes, offset);
    const void* end = text.empty() ? nullptr : std::memchr(text.data(), 0, text.size());
    if (!end) return {};
    const char* begin = reinterpret_cast<const char*>(text.data());
    return std::string_view(begin, static_cast<const char*>(end));
}

char Folded(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c; }
struct FoldedHash {
    size_t operator()(std::string_view name) const {
        uint64_t hash = 0xcbf29ce484222325;
        for (char c : name) hash = (hash ^ static_cast<unsigned char>(Folded(c))) * 0x100000001b3;
        return hash;
    }
};
struct FoldedEqual {
    bool operator()(std::string_view a, std::string_view b) const {
        return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                          [](char x, char y) { return Folded(x) == Folded(y); });
    }
};

struct Block {
    Bytes bytes;
    std::optional<FCamMatrix> matrix;  // of a matrix block whose elements lie inside it

    uint32_t Kind() const { return Word(bytes, 0); }
    Bytes Data() const { return From(bytes, Word(bytes, 4)); }
};

}  // namespace

class FCamdataImpl {
public:
    explicit FCamdataImpl(Bytes buffer);
    const Block* FindBlock(const char* name, uint32_t kind) const;

private:
    void Parse(Bytes buffer);
    uint32_t StoredWord(Bytes bytes, size_t index) const;
    void Convert(Bytes bytes, size_t width = kWord);
    std::vector<Bytes> FindSections(Bytes file) const;
    void ParseBlocks(Bytes range, bool section);
    bool ParseMatrix(Block& block);
    bool ParsePropList(const Block& block);

    bool m_bSwapped = false;                            // the buffer came in the other byte order
    std::vector<std::pair<Bytes, size_t>> m_Converted;  // what was converted so far, and the width of its numbers
    std::unordered_map<std::string_view, Block, FoldedHash, FoldedEqual> m_Blocks;
};

// A refused buffer gets its bytes back: half converted it would pass for a sound one the next time.
FCamdataImpl::FCamdataImpl(Bytes buffer) {
    try {
        Parse(buffer);
    } catch (...) {
        for (; !m_Converted.empty(); m_Converted.pop_back())
            SwapBytes(m_Converted.back().first, m_Converted.back().second);
        throw;
    }
    m_Converted = {};
}

void FCamdataImpl::Parse(Bytes buffer) {
    if (!buffer.data() || buffer.empty()) throw FException("FCamdata: initialized with NULL pointer or empty buffer.");
    if (buffer.size() < kWord) throw FException("FCamdata: insufficient data for CAMb data.\n");
    auto isStart = [](uint32_t kind) {
        return kind == kFile || kind == kMatrix || kind == kList || kind == kText || kind == kBinary;
    };
    m_bSwapped = !isStart(Word(buffer, 0));
    if (!isStart(StoredWord(buffer, 0))) throw FException("FCamdata: cam data is not CAMb file or CAMb data blocks.");

    if (StoredWord(buffer, 0) != kFile) {
        ParseBlocks(buffer, false);
        return;
    }
    std::vector<Bytes> sections = FindSections(buffer);
    Convert(buffer.first(kFileHeaderWords * kWord));
    for (Bytes section : sections) {
        Convert(section.first(kSectionHeaderWords * kWord));
        ParseBlocks(From(section, Word(section, 4)), true);
    }
    if (m_Blocks.empty()) FDebugPrintf("FCamdata: Parsed an empty camfile.\n");
}

// A word that has not been converted yet.
uint32_t FCamdataImpl::StoredWord(Bytes bytes, size_t index) const {
    uint32_t value = Word(bytes, index);
    return m_bSwapped ? __builtin_bswap32(value) : value;
}

void FCamdataImpl::Convert(Bytes bytes, size_t width) {
    if (!m_bSwapped) return;
    m_Converted.emplace_back(bytes, width);
    SwapBytes(bytes, width);
}

std::vector<Bytes> FCamdataImpl::FindSections(Bytes file) const {
    if (file.size() < kFileHeaderWords * kWord) throw FException("FCamdata: Insufficient data for header.\n");
    if (StoredWord(file, 1) >> 16 != 2) throw FException("FCamdata: Incompatible version.\n");
    uint32_t first = StoredWord(file, 2);
    if (first > file.size()) throw FException("FCamdata: Insufficient data for section header.\n");

    std::vector<Bytes> sections;
    for (Bytes rest = file.subspan(first); !rest.empty(); rest = rest.subspan(sections.back().size())) {
        constexpr size_t headerBytes = kSectionHeaderWords * kWord;
        if (rest.size() < headerBytes) throw FException("FCamdata: Insufficient data for section header.\n");
        if (StoredWord(rest, 0) != kSection) throw FException("FCamdata: Expected a data section.\n");
        if (StoredWord(rest, 1) >> 16 != 1) throw FException("FCamdata: Incompatible data section version.\n");
        uint32_t size = StoredWord(rest, 2);
        if (size > rest.size() || size < headerBytes)
            throw FException("FCamdata: Insufficient data for data section.\n");
        sections.push_back(rest.first(size));
    }
    return sections;
}

// A block that does not parse ends its section, and makes the blocks before it untrustworthy: none of them is kept.
// Where there are no sections they stay, as all the calibration would be gone with them. A block whose contents lead
// out of it is only unreadable.
void FCamdataImpl::ParseBlocks(Bytes range, bool section) {
    std::vector<Block> blocks;
    bool parsed = true;
    while (parsed && range.size() >= kBlockHeaderWords * kWord) {
        uint32_t size = StoredWord(range, 2);
        if (size > range.size() || size < kBlockHeaderWords * kWord) {
            if (size != 0) FDebugPrintf("FCamdataImpl::ParseBlocks found block with invalid size.\n");
            break;
        }
        Convert(range.first(kBlockHeaderWords * kWord));
        Block& block = blocks.emplace_back(Block{range.first(size), {}});
        if (block.Kind() == kMatrix && !ParseMatrix(block)) {
            puts("FCamdataImpl::ParseBlocks: Error parsing matrix.\r");
            parsed = false;
        }
        if (block.Kind() == kList && !ParsePropList(block)) {
            puts("CAMB: Error parsing property list.\r");
            parsed = false;
        }
        if ((block.Kind() == kText || block.Kind() == kBinary) && block.Data().size() >= kWord) {
            Convert(block.Data().first(kWord));
        }
        range = range.subspan(size);
    }
    if (!parsed) {
        if (section) return;
        blocks.pop_back();
    }
    for (Block& block : blocks) {
        if (auto name = TextAt(block.bytes, Word(block.bytes, 3))) m_Blocks.try_emplace(*name, std::move(block));
    }
}

bool FCamdataImpl::ParseMatrix(Block& block) {
    if (Major(block.bytes) != 2) return false;
    Bytes record = block.Data();  // type, dimension count, offset of the elements; then size and two words a dimension
    if (record.size() < 3 * kWord) return true;
    Convert(record.first(3 * kWord));
    auto type = static_cast<int32_t>(Word(record, 0));
    uint32_t dimCount = Word(record, 1);
    if (type >= FCamMatrix::NONE) {
        FDebugPrintf("%s Line %d: Found CAMb matrix of unrecognized type.\n", SOURCE, __LINE__);
        return false;
    }
    Bytes dimensions = record.subspan(3 * kWord);
    if (dimCount > dimensions.size() / (3 * kWord)) return true;
    Convert(dimensions.first(3 * kWord * dimCount));

    FCamMatrix matrix(dimCount);
    matrix.m_eType = static_cast<FCamMatrix::Type>(type);
    for (uint32_t i = 0; i < dimCount; i++) matrix.m_aSizes[i] = Word(dimensions, 3 * i);
    if (m_bSwapped && type == FCamMatrix::BITS64)
        throw FException(
            (SOURCE " Line " + std::to_string(__LINE__) + ": Don't know how to endian swap 64 bit types.").c_str());
    if (m_bSwapped && type < 0)
        throw FException(
            (SOURCE " Line " + std::to_string(__LINE__) + ": Unrecognized CAMb matrix type.  Cannot endian swap!")
                .c_str());

    static constexpr uint8_t widths[] = {2, 4, 4, 4, 8, 1, 2};
    size_t width = type < 0 ? 1 : widths[type];
    Bytes elements = From(block.bytes, Word(record, 2));
    if (matrix.GetElementCount() > elements.size() / width) return true;
    elements = elements.first(matrix.GetElementCount() * width);
    Convert(elements, width);
    matrix.m_pData = elements.data();
    if (reinterpret_cast<uintptr_t>(elements.data()) % width != 0) {
        matrix.m_pAligned = std::make_unique<unsigned char[]>(elements.size());
        matrix.m_pData = std::copy(elements.begin(), elements.end(), matrix.m_pAligned.get()) - elements.size();
    }
    block.matrix = std::move(matrix);
    return true;
}

bool FCamdataImpl::ParsePropList(const Block& block) {
    if (Major(block.bytes) != 1) return false;
    Bytes record = block.Data();  // pair count, offset of the texts; then the offsets of name and value a pair
    if (record.size() < 2 * kWord) return true;
    Convert(record.first(2 * kWord));
    size_t words = 2 * size_t{Word(record, 0)};
    Bytes pairs = record.subspan(2 * kWord);
    if (words <= pairs.size() / kWord) Convert(pairs.first(words * kWord));
    return true;
}

const Block* FCamdataImpl::FindBlock(const char* name, uint32_t kind) const {
    auto found = name ? m_Blocks.find(name) : m_Blocks.end();
    return found != m_Blocks.end() && found->second.Kind() == kind ? &found->second : nullptr;
}

FCamMatrix::FCamMatrix(unsigned int iDimCount) : m_aSizes(iDimCount) { F_ASSERT(SOURCE, iDimCount); }

unsigned int FCamMatrix::GetOffset(const unsigned int* pCoords) const {
    F_ASSERT(SOURCE, pCoords);
    unsigned int offset = 0;
    for (size_t i = 0; i < m_aSizes.size(); i++) offset = offset * m_aSizes[i] + pCoords[i];
    return offset;
}

uint64_t FCamMatrix::GetElementCount() const {
    uint64_t count = 1;
    for (unsigned int size : m_aSizes) {
        if (__builtin_mul_overflow(count, size, &count)) count = UINT64_MAX;
    }
    return count;
}

FCamdata::FCamdata(const unsigned char* buffer, unsigned int size)
    : m_pImpl(std::make_unique<FCamdataImpl>(Bytes(const_cast<unsigned char*>(buffer), size))) {}

FCamdata::~FCamdata() = default;

const FCamMatrix* FCamdata::FindMatrix(const char* name) const {
    const Block* block = m_pImpl->FindBlock(name, kMatrix);
    return block && block->matrix ? &*block->matrix : nullptr;
}

const FCamMatrix* FCamdata::FindMatrix(const char* name, FCamMatrix::Type type, unsigned int dimCount,
                                       const unsigned int* sizes) const {
    const FCamMatrix* matrix = FindMatrix(name);
    if (!matrix || matrix->GetType() != type || (dimCount != 0 && dimCount != matrix->GetDimCount())) return nullptr;
    for (unsigned int i = 0; sizes && i < matrix->GetDimCount(); i++) {
        if (sizes[i] != matrix->GetDimSize(i)) return nullptr;
    }
    return matrix;
}

// The bytes of a text or binary block, which follow their number.
static const unsigned char* Contents(const Block* block, unsigned int& length) {
    length = 0;
    if (!block || Major(block->bytes) != 1) return nullptr;
    Bytes data = block->Data();
    if (data.size() < kWord || Word(data, 0) > data.size() - kWord) return nullptr;
    length = Word(data, 0);
    return data.data() + kWord;
}

const char* FCamdata::FindTextBlock(const char* name, unsigned int& length) const {
    return reinterpret_cast<const char*>(Contents(m_pImpl->FindBlock(name, kText), length));
}

const unsigned char* FCamdata::FindBinaryBlock(const char* name, unsigned int& length) const {
    return Contents(m_pImpl->FindBlock(name, kBinary), length);
}

bool FCamdata::ReadPropList(const char* name, FPropList* list) const {
    const Block* block = m_pImpl->FindBlock(name, kList);
    if (!list || !block) return false;
    Bytes record = block->Data();
    if (record.size() < 2 * kWord || Word(record, 0) > (record.size() / kWord - 2) / 2) return false;
    size_t texts = 2 * size_t{Word(record, 0)};
    Bytes pool = From(block->bytes, Word(record, 1));

    // Texts may share their place, but not so that a small list unfolds into more than memory holds.
    uint64_t left = 1 << 24;
    for (size_t i = 0; i < texts; i++) {
        auto text = TextAt(pool, Word(record, 2 + i));
        if (!text || text->size() + 1 > left) return false;
        left -= text->size() + 1;
    }
    auto text = [&](size_t i) { return reinterpret_cast<const char*>(pool.data() + Word(record, 2 + i)); };
    for (size_t i = 0; i < texts; i += 2) list->AddPropPair(text(i), text(i + 1));
    return true;
}
