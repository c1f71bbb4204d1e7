/*
 * Checks how an adjustment record tells which of its 160 numbered fields are filled, with one bit
 * per field in five 32-bit words. Present turns the bits back into a list of numbers, and the
 * tests compare that list after marks are set by hand or derived from the engine's capabilities,
 * from the data of a file, or from the difference to an earlier record. The expected lists hold
 * field numbers, so renumbering the enumeration breaks them.
 */
#include "VRF_ReadLib/cross/SetAdjustmentParameters.h"

#include <gmock/gmock.h>

#include <vector>

#include "VRF_ReadLib/cross/ImageFileInfo.h"

namespace {

using Field = EAdjustmentParameters;
using testing::ElementsAre;

// Goes from -1 to 199, past both ends of the valid numbers 0 to 159, so a number without a bit
// shows up if the query says yes to it. The result is in ascending order, which the comparisons
// rely on.
std::vector<int> Present(const tagAdjustmentParameters& record) {
    std::vector<int> fields;
    for (int i = -1; i < 200; ++i) {
        if (IsFieldPresents(record, Field{i})) fields.push_back(i);
    }
    return fields;
}

TEST(SetAdjustmentParameters, EachFieldHasItsBit) {
    tagAdjustmentParameters record;
    // 160 and -1 have no bit and must change nothing. Field n is bit n % 32 of word n / 32: 37 is
    // bit 5 of word 1, while 131 and 159 are bits 3 and 31 of word 4, together 0x80000008.
    for (int i : {0, 31, 37, 131, 159, 160, -1}) SetFieldPresents(record, Field{i});
    EXPECT_THAT(Present(record), ElementsAre(0, 31, 37, 131, 159));
    EXPECT_THAT(record.auiPresence, ElementsAre(0x80000001u, 1u << 5, 0u, 0u, 0x80000008u));

    // Only one of these two had a mark, field 37; clearing the other leaves the count at four.
    SetFieldPresents(record, Field::usMonoMixR, false);
    SetFieldPresents(record, Field::srMonoLuma, false);
    SetNumberOfFields(record);
    EXPECT_THAT(Present(record), ElementsAre(0, 31, 131, 159));
    EXPECT_EQ(record.usFieldCount, 4);
}

// An empty capability record offers the fields that have no entry; each entry adds its own field.
TEST(SetAdjustmentParameters, MarksWhatTheEngineOffers) {
    const std::vector<int> always = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13,
                                     62, 63, 64, 65, 66, 67, 77, 78, 79, 80, 81, 82, 83};
    struct {
        size_t offset;  // of the word that offers the field
        std::vector<int> fields;
    } const cases[] = {
        {1360, {}},    {14, {14}},    {32, {15}},    {344, {28}},   {352, {29}},
        {362, {31}},   {366, {33}},   {384, {34}},   {480, {38}},   {488, {39}},
        {556, {42}},   {564, {43}},   {570, {44}},   {612, {46}},   {624, {47}},
        {668, {49}},   {676, {50}},   {688, {53}},   {732, {55}},   {740, {56}},
        {784, {58}},   {802, {61}},   {824, {68}},   {834, {73}},   {852, {74}},
        {860, {75}},   {880, {76}},   {888, {84}},   {908, {85}},   {980, {88}},
        {988, {89}},   {1002, {92}},  {1004, {93}},  {1006, {94}},  {1008, {95}},
        {1011, {98}},  {1028, {99}},  {1100, {}},    {1148, {104}}, {1156, {105}},
        {1174, {109}}, {1176, {110}}, {1178, {112}}, {1196, {}},    {1300, {118}},
        {1334, {126}}, {1336, {}},    {1352, {}},    {8, {}},       {832, {69, 70, 71, 72}},
    };
    for (const auto& [offset, fields] : cases) {
        char bytes[sizeof(tagDllCapabilityData) + 1] = {};
        bytes[offset] = 1;
        tagDllCapabilityData capability;
        std::memcpy(&capability, bytes, sizeof capability);

        std::vector<int> expected = always;
        expected.insert(expected.end(), fields.begin(), fields.end());
        std::sort(expected.begin(), expected.end());
        tagAdjustmentParameters record;
        // A mark from before, which must be gone afterwards: the function decides about the whole
        // record, and 159 is in no expected list.
        SetFieldPresents(record, Field{159});
        AdjustmentParametersManagementBitFirstGeneration(record, capability);
        EXPECT_EQ(Present(record), expected) << "offset " << offset;
    }
}

TEST(SetAdjustmentParameters, MarksDataAndFactsThatAreThere) {
    struct {
        EmFileType type;
        std::vector<int> without, with;  // what the record has
    } const cases[] = {
        {EmFileType::VRF, {0}, {0, 5, 13, 65, 77, 78, 79, 80, 81, 82, 83}},
        {EmFileType::VRI, {0}, {0, 5, 13, 65, 77, 78, 79, 80, 81, 82, 83}},
        {EmFileType::TIFF, {0, 5, 13}, {0, 65, 77, 78, 79, 80, 81, 82, 83}},
    };
    for (const auto& [type, without, with] : cases) {
        ImageFileInfo file;
        file.header.fileType = type;
        tagAdjustmentParameters record;
        // All are marked in advance, although the pointers are unset and the values below stand
        // for missing facts. Field 0 survives this; in a TIFF so do 5 and 13, which are left as
        // they were for that type.
        for (int i : {0, 5, 13, 65, 77, 78, 79, 80, 81, 82, 83}) SetFieldPresents(record, Field{i});
        record.usBracketInfo = record.usBurstIndex = 65535;
        record.usCaptureWhiteBalance = record.usCaptureColorMode = 0;
        record.srExposureNet = record.srCaptureExposure = {-1, 1};
        record.uiFocusMode = 0;
        getPreparationRequestProcess(file, record);
        EXPECT_EQ(Present(record), without);

        char data;
        record = {};
        record.pCalibrationData = record.pExtraData = record.pImageUniqueId = &data;
        record.usCaptureWhiteBalance = record.usCaptureColorMode = 1;
        // 5, 13 and 65 are left out here, so finding them in the result shows that the function
        // also sets marks and doesn't just remove them.
        for (int i : {0, 77, 78, 79, 80, 81, 82, 83}) SetFieldPresents(record, Field{i});
        getPreparationRequestProcess(file, record);
        EXPECT_EQ(Present(record), with);
    }
}

TEST(SetAdjustmentParameters, MarksWhatChanged) {
    tagAdjustmentParameters last, record;
    // Marked although the two records are equal, so the empty list shows that stale marks are
    // removed.
    SetFieldPresents(record, Field::usWidth);
    MarkChangedFields(record, last);
    EXPECT_THAT(Present(record), ElementsAre());

    char text;
    record.srColorFillLight = {5, 10};
    record.srChroma = {1, 2};  // the same value in other digits
    record.rFNumber = {0, 2};
    record.pImageUniqueId = &text;
    record.usOption131 = 1;
    // Fractions count as changed when their digits differ, even with the same quotient: five
    // members were assigned, and five fields come back.
    MarkChangedFields(record, last);
    EXPECT_THAT(Present(record), ElementsAre(8, 21, 34, 65, 131));
}

}  // namespace
