#include "Qel_Zt7_DLL/ParameterHandling.h"

#include <gtest/gtest.h>

#include <functional>
#include <iterator>

#include "Library/lib_Util/Src/Rationals.h"

namespace {

using Field = EAdjustmentParameters;

tagAdjustmentParameters Record(std::initializer_list<Field> present) {
    tagAdjustmentParameters record;
    record.usFieldCount = 128;
    for (Field field : present) SetFieldPresents(record, field);
    return record;
}

// The class of each field, ten a line: where it changes, and where it is sent as it was.
constexpr const char* kRestartClasses[][2] = {
    {"6668888888", "8888888888"}, {"8888377777", "8888888888"},
    {"6777777747", "8888888888"}, {"7724355554", "8888888888"},
    {"4447777777", "8888888888"}, {"6667667776", "8888888888"},
    {"6677777827", "8877777888"}, {"7772228888", "8888888888"},
    {"8888855773", "8888888778"}, {"6888888887", "6888888887"},
    {"7877733337", "7877788887"}, {"8888888777", "8888888777"},
    {"7788888887", "7788888887"}, {"77", "77"},
};

TEST(ParameterHandling, AChangedFieldTellsHowFarBackToGo) {
    constexpr size_t offsets[] = {
#define FIELD(number, type, name, offset, value, ...) offset,
#include "interface/AdjustmentFields.inc"
    };
    for (uint32_t field = 0; field < std::size(offsets); ++field) {
        SCOPED_TRACE(field);
        const auto& [changed, unchanged] = kRestartClasses[field / 10];
        tagAdjustmentParameters set, incoming = Record({static_cast<Field>(field)});
        incoming.usFieldCount = 160;
        EXPECT_EQ(UpdateParams(incoming, set), static_cast<uint32_t>(unchanged[field % 10] - '0'));
        unsigned char& byte = reinterpret_cast<unsigned char*>(&incoming)[offsets[field]];
        byte ^= 1;
        EXPECT_EQ(UpdateParams(incoming, set), static_cast<uint32_t>(changed[field % 10] - '0'));
        EXPECT_EQ(reinterpret_cast<unsigned char*>(&set)[offsets[field]], byte);
    }
}

TEST(ParameterHandling, TheEarliestChangeCounts) {
    struct Case {
        const char* name;
        std::initializer_list<Field> present;
        std::function<void(tagAdjustmentParameters&)> change;
        uint32_t restartClass;
    } const cases[] = {
        {"nothing present", {}, [](auto& r) { r.usProcessMode = 1; }, 8},
        {"temperature and monochrome",
         {Field::srColorTemperature, Field::usProcessMode},
         [](auto& r) { r.srColorTemperature = SetSRATIONAL(6000, 1), r.usProcessMode = 1; },
         2},
        {"the same value, written differently",
         {Field::srColorLuma},
         [](auto& r) { r.srColorLuma = SetSRATIONAL(1, 2); },
         8},
        {"beyond the field count", {Field::usOption131}, [](auto& r) { r.usOption131 = 1; }, 8},
    };
    for (const Case& c : cases) {
        tagAdjustmentParameters set, incoming = Record(c.present);
        c.change(incoming);
        EXPECT_EQ(UpdateParams(incoming, set), c.restartClass) << c.name;
    }
}

TEST(ParameterHandling, TakesOverWhatIsPresentAndNothingElse) {
    tagAdjustmentParameters set, incoming = Record({Field::srChroma});
    incoming.srChroma = {1, 4};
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
    record.auiPresence[0] &= ~(1u << 22);  // a monochrome setting: colour is still complete
    EXPECT_TRUE(AllFieldsSet(record));
    record.auiPresence[0] &= ~(1u << 15);  // and now neither is
    EXPECT_FALSE(AllFieldsSet(record));
}

}  // namespace
