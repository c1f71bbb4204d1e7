#include "Qel_Zt7_DLL/ParameterHandling.h"

#include <gtest/gtest.h>

#include <functional>

#include "Library/lib_Util/Src/FException.h"

namespace {

using Field = EAdjustmentParameters;

tagAdjustmentParameters Record(std::initializer_list<Field> present) {
    tagAdjustmentParameters record;
    record.usFieldCount = 128;
    for (Field field : present) SetFieldPresent(record, static_cast<uint32_t>(field));
    return record;
}

TEST(ParameterHandling, AChangedFieldTellsHowFarBackToGo) {
    struct Case {
        char const* name;
        std::initializer_list<Field> present;
        std::function<void(tagAdjustmentParameters&)> change;
        uint32_t restartClass;
    } const cases[] = {
        {"nothing present",
         {},
         [](auto& r) {
             r.srChroma = {1, 4};
         },
         8},
        {"temperature",
         {Field::srColorTemperature},
         [](auto& r) {
             r.srColorTemperature = {6000, 1};
         },
         2},
        {"temperature and monochrome",
         {Field::srColorTemperature, Field::usProcessMode},
         [](auto& r) {
             r.srColorTemperature = {6000, 1}, r.usProcessMode = 1;
         },
         2},
        {"monochrome", {Field::usProcessMode}, [](auto& r) { r.usProcessMode = 1; }, 3},
        {"luma",
         {Field::srColorLuma},
         [](auto& r) {
             r.srColorLuma = {1, 4};
         },
         5},
        {"fill light",
         {Field::srColorFillLight},
         [](auto& r) {
             r.srColorFillLight = {5, 10};
         },
         7},
        {"the same value, written differently",
         {Field::srColorExposure},
         [](auto& r) {
             r.srColorExposure = {0, 5};
         },
         8},
        {"a copied field counts unchanged", {Field::uiImageSizeMode}, [](auto&) {}, 7},
        {"so does this one", {Field::usCroppedReadout}, [](auto&) {}, 6},
        {"beyond the field count", {Field::usOption131}, [](auto& r) { r.usOption131 = 1; }, 8},
    };
    for (Case const& c : cases) {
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

TEST(ParameterHandling, NumbersOfTheRecord) {
    EXPECT_EQ(SRAT2FLOAT({5, 0}), 0);
    EXPECT_EQ(FLOAT2SRATIONAL(-0.25).iNumerator, -3);
    EXPECT_EQ(FLOAT2SRATIONAL(0.25).iNumerator, 3);
    EXPECT_EQ(FLOAT2US(0.5), 16384);
    EXPECT_EQ(FLOAT2US(-1), 0);
    EXPECT_THROW(FLOAT2US(2), FException);
}

}  // namespace
