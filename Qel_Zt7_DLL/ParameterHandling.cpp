#include "Qel_Zt7_DLL/ParameterHandling.h"

#include <algorithm>
#include <iterator>
#include <type_traits>

#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/Rationals.h"

namespace {

// What merging a present field does. A compared field counts only when it differs; the others are copied always.
struct MergeRule {
    uint8_t last;  // of the fields that the rule holds for; it begins behind the rule before
    bool compared;
    uint8_t restartClass;  // 0: the pipeline does not care
};
constexpr MergeRule kMergeRules[] = {
    {2, true, 6},    {13, false, 0},  {14, true, 3},   {19, true, 7},  {20, true, 6},   {27, true, 7},
    {28, true, 4},   {31, true, 7},   {32, true, 2},   {33, true, 4},  {34, true, 3},   {38, true, 5},
    {42, true, 4},   {49, true, 7},   {52, true, 6},   {53, true, 7},  {55, true, 6},   {58, true, 7},
    {61, true, 6},   {66, false, 7},  {67, false, 0},  {68, true, 2},  {72, true, 7},   {75, true, 2},
    {84, false, 0},  {86, true, 5},   {88, false, 7},  {89, true, 3},  {90, false, 6},  {98, false, 0},
    {100, false, 7}, {101, false, 0}, {104, false, 7}, {108, true, 3}, {109, false, 7}, {116, false, 0},
    {121, false, 7}, {128, false, 0}, {131, false, 7},
};

bool Same(uint8_t a, uint8_t b) { return (a & 1) == (b & 1); }
bool Same(tagSRATIONAL a, tagSRATIONAL b) { return SRAT2FLOAT(a) == SRAT2FLOAT(b); }
bool Same(tagRATIONAL a, tagRATIONAL b) { return RAT2FLOAT(a) == RAT2FLOAT(b); }
template <class T>
bool Same(T a, T b) {
    return a == b;
}

uint32_t Merge(uint32_t field, const tagAdjustmentParameters& incoming, tagAdjustmentParameters& set) {
    const MergeRule& rule = *std::find_if(std::begin(kMergeRules), std::end(kMergeRules),
                                          [&](const MergeRule& r) { return field <= r.last; });
    switch (field) {
#define FIELD(number, type, name, offset, value)                                    \
    case number:                                                                    \
        if (rule.compared && Same(incoming.name, set.name)) return RESTART_NOTHING; \
        set.name = incoming.name;                                                   \
        break;
#include "interface/AdjustmentFields.inc"
    }
    return rule.restartClass ? rule.restartClass : uint32_t{RESTART_NOTHING};
}

bool NothingPresent(const tagAdjustmentParameters& record) {
    return std::all_of(std::begin(record.auiPresence), std::end(record.auiPresence), [](uint32_t w) { return w == 0; });
}

constexpr uint32_t Bits(uint32_t first, uint32_t last) { return (0xFFFFFFFFu >> (31 - last + first)) << first; }

}  // namespace

uint32_t UpdateParams(const tagAdjustmentParameters& incoming, tagAdjustmentParameters& set) {
    // What a record points to is there while its call runs: nothing older may be followed.
#define FIELD(number, type, name, offset, value) \
    if constexpr (std::is_pointer_v<type>) set.name = incoming.name;
#include "interface/AdjustmentFields.inc"
    if (NothingPresent(incoming)) return RESTART_NOTHING;

    constexpr uint32_t kFieldCount = 132;
    uint32_t scanned = std::min<uint32_t>(incoming.usFieldCount / 32 * 32, kFieldCount);
    uint32_t restartClass = RESTART_NOTHING;
    for (uint32_t field = 0; field < scanned; ++field) {
        if (!IsFieldPresents(incoming, static_cast<EAdjustmentParameters>(field))) continue;
        restartClass = std::min(restartClass, Merge(field, incoming, set));
    }
    set.auiPresence[0] = incoming.auiPresence[0];
    return restartClass;
}

bool AllFieldsSet(const tagAdjustmentParameters& record) {
    // The settings of a colour or of a monochrome development.
    constexpr uint32_t kColor[3] = {~(1u << 13 | Bits(22, 27)), Bits(0, 3) | Bits(7, 17) | Bits(30, 31), Bits(0, 8)};
    constexpr uint32_t kMono[3] = {Bits(0, 13) | Bits(22, 27), 1u << 5 | Bits(18, 31), Bits(0, 8)};
    auto has = [&](uint32_t const(&wanted)[3]) {
        return std::equal(std::begin(wanted), std::end(wanted), record.auiPresence,
                          [](uint32_t want, uint32_t have) { return (want & ~have) == 0; });
    };
    return has(kColor) || has(kMono);
}
