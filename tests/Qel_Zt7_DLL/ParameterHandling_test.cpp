/*
 * Checks how UpdateParams merges an incoming record into the one in force, and which restart class
 * it reports for the change. Record builds the incoming side from defaults plus presence marks, so
 * a case differs from the set record just where it says so. The last test covers AllFieldsSet,
 * which judges a record by its presence words.
 */
#include "Qel_Zt7_DLL/ParameterHandling.h"

#include <gtest/gtest.h>

#include <functional>
#include <iterator>

#include "Library/lib_Util/Src/Rationals.h"

namespace {

using Field = EAdjustmentParameters;

// The count of 128 leaves fields from number 128 on outside the record, even when they are marked
// present.
tagAdjustmentParameters Record(std::initializer_list<Field> present) {
    tagAdjustmentParameters record;
    record.usFieldCount = 128;
    for (Field field : present) SetFieldPresents(record, field);
    return record;
}

TEST(ParameterHandling, TakesOverEveryFieldThatIsSent) {
    // The index into this array is later cast to the field enum, so the table must list its fields
    // in number order without gaps.
    constexpr size_t offsets[] = {
#define FIELD(number, type, name, offset, value, ...) offset,
#include "interface/AdjustmentFields.inc"
    };
    for (uint32_t field = 0; field < std::size(offsets); ++field) {
        tagAdjustmentParameters set, incoming = Record({static_cast<Field>(field)});
        incoming.usFieldCount = 160;
        unsigned char& byte = reinterpret_cast<unsigned char*>(&incoming)[offsets[field]];
        // Flipping one bit makes the value differ from the default without knowing the field's
        // type.
        byte ^= 1;
        UpdateParams(incoming, set);
        EXPECT_EQ(reinterpret_cast<unsigned char*>(&set)[offsets[field]], byte) << field;
    }
}

TEST(ParameterHandling, TheEarliestChangeCounts) {
    struct Case {
        const char* name;
        std::initializer_list<Field> present;
        std::function<void(tagAdjustmentParameters&)> change;
        uint32_t restartClass;
    } const cases[] = {
        {"nothing present", {}, [](auto& r) { r.usProcessMode = 1; }, RESTART_NOTHING},
        {"temperature and monochrome",
         {Field::srColorTemperature, Field::usProcessMode},
         [](auto& r) { r.srColorTemperature = SetSRATIONAL(6000, 1), r.usProcessMode = 1; },
         RESTART_BY_LABELS},
        {"the same value, written differently",
         {Field::srColorLuma},
         [](auto& r) { r.srColorLuma = SetSRATIONAL(1, 2); },
         RESTART_NOTHING},
        {"the same value, which counts when it is sent", {Field::uiColorSpace}, [](auto&) {}, RESTART_TONE},
        {"beyond the field count", {Field::usOption131}, [](auto& r) { r.usOption131 = 1; }, RESTART_NOTHING},
    };
    // Rationals are compared by value: srColorLuma is 0.5 by default, so sending 1/2 restarts
    // nothing. The color space restarts the tone step merely by being present.
    for (const Case& c : cases) {
        tagAdjustmentParameters set, incoming = Record(c.present);
        c.change(incoming);
        EXPECT_EQ(UpdateParams(incoming, set), c.restartClass) << c.name;
    }
}

TEST(ParameterHandling, TakesOverWhatIsPresentAndNothingElse) {
    tagAdjustmentParameters set, incoming = Record({Field::srChroma});
    incoming.srChroma = {1, 4};
    // Changed but not marked present, so the set record has to keep its 0.5. The path buffer has
    // no mark at all and is taken over regardless.
    incoming.srColorLuma = {1, 4};
    int buffer;
    incoming.pPathBuffer = &buffer;
    UpdateParams(incoming, set);
    EXPECT_EQ(SRAT2FLOAT(set.srChroma), 0.25);
    EXPECT_EQ(SRAT2FLOAT(set.srColorLuma), 0.5);
    EXPECT_EQ(set.pPathBuffer, &buffer);

    incoming.usFieldCount = 65535;  // more words than there are
    EXPECT_EQ(UpdateParams(incoming, set), RESTART_NOTHING);
}

TEST(ParameterHandling, AWindowBeginsWithACompleteRecord) {
    tagAdjustmentParameters record;
    EXPECT_FALSE(AllFieldsSet(record));
    for (uint32_t& word : record.auiPresence) word = 0xFFFFFFFF;
    EXPECT_TRUE(AllFieldsSet(record));
    // A record is complete when either its colour fields or its monochrome fields are. Clearing
    // one bit from one group still leaves the other whole.
    record.auiPresence[0] &= ~(1u << 22);  // a monochrome setting: colour is still complete
    EXPECT_TRUE(AllFieldsSet(record));
    record.auiPresence[0] &= ~(1u << 15);  // and now neither is
    EXPECT_FALSE(AllFieldsSet(record));
}

}  // namespace
