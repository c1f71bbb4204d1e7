/*
 * Merges an incoming adjustment record into the set kept for a window and answers from which class
 * on the pipeline must run again. One field list, AdjustmentFields.inc, is expanded with a
 * different FIELD macro for each job: comparing and copying a field, checking presence, and
 * copying pointers. UpdateParams takes the pointers first, then sends each present field through
 * Merge and keeps the smallest class that comes back. A new field therefore needs an entry in the
 * list and, if its type compares in its own way, a Same overload.
 */
#include "Qel_Zt7_DLL/ParameterHandling.h"

#include <algorithm>
#include <iterator>
#include <type_traits>

#include "Library/lib_Util/Src/FDebug.h"
#include "Library/lib_Util/Src/Rationals.h"

namespace {

// What the list says of a field.
struct MergeRule {
    bool compared;  // it counts only when it differs; the others are copied always
    uint32_t restartClass;
};
constexpr MergeRule New(ERestartClass latest) { return {true, latest}; }
constexpr MergeRule Sent(ERestartClass latest) { return {false, latest}; }
constexpr MergeRule Kept = Sent(RESTART_NOTHING);

enum Process { Neither = 0, Color = 1, Mono = 2, Both = 3 };

// Only the lowest bit of a byte field counts: 0 and 2 are the same, and the set then keeps its own
// value.
bool Same(uint8_t a, uint8_t b) { return (a & 1) == (b & 1); }
// Compared as quotients, so 5/10 and 1/2 are no change.
bool Same(tagSRATIONAL a, tagSRATIONAL b) { return SRAT2FLOAT(a) == SRAT2FLOAT(b); }
bool Same(tagRATIONAL a, tagRATIONAL b) { return RAT2FLOAT(a) == RAT2FLOAT(b); }
template <class T>
bool Same(T a, T b) {
    return a == b;
}

uint32_t Merge(uint32_t field, const tagAdjustmentParameters& incoming, tagAdjustmentParameters& set) {
    switch (field) {
#define FIELD(number, type, name, offset, value, rule, process)                       \
    case number:                                                                      \
        if ((rule).compared && Same(incoming.name, set.name)) return RESTART_NOTHING; \
        set.name = incoming.name;                                                     \
        return (rule).restartClass;
#include "interface/AdjustmentFields.inc"
    }
    return RESTART_NOTHING;
}

bool NothingPresent(const tagAdjustmentParameters& record) {
    return std::all_of(std::begin(record.auiPresence), std::end(record.auiPresence), [](uint32_t w) { return w == 0; });
}

// A field marked Both is demanded for either process, one marked Neither for none.
bool HasAllFor(Process wanted, const tagAdjustmentParameters& record) {
    bool all = true;
#define FIELD(number, type, name, offset, value, rule, process) \
    if (wanted & (process)) all &= IsFieldPresents(record, EAdjustmentParameters::name);
#include "interface/AdjustmentFields.inc"
    return all;
}

}  // namespace

uint32_t UpdateParams(const tagAdjustmentParameters& incoming, tagAdjustmentParameters& set) {
    // What a record points to is there while its call runs: nothing older may be followed.
#define FIELD(number, type, name, offset, value, ...) \
    if constexpr (std::is_pointer_v<type>) set.name = incoming.name;
#include "interface/AdjustmentFields.inc"
    // The pointers have been replaced by now, even for a record without a presence bit.
    if (NothingPresent(incoming)) return RESTART_NOTHING;

    constexpr uint32_t kFieldCount = 132;
    // The count is cut to whole presence words of 32 fields: 100 scans 96, and 160 is capped at
    // 132.
    uint32_t scanned = std::min<uint32_t>(incoming.usFieldCount / 32 * 32, kFieldCount);
    uint32_t restartClass = RESTART_NOTHING;
    for (uint32_t field = 0; field < scanned; ++field) {
        if (!IsFieldPresents(incoming, static_cast<EAdjustmentParameters>(field))) continue;
        restartClass = std::min(restartClass, Merge(field, incoming, set));
    }
    set.auiPresence[0] = incoming.auiPresence[0];
    return restartClass;
}

bool AllFieldsSet(const tagAdjustmentParameters& record) { return HasAllFor(Color, record) || HasAllFor(Mono, record); }
