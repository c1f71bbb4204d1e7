/*
 * Tests what FReqManager makes of a record before the stages run and what it writes back
 * afterwards. The first test sets up requests and reads the number of strips and the bit depth
 * from them. The other two put measured results into the request by hand and let the manager
 * complete it. They then compare the record's presence marks, and its values, with tables of field
 * numbers.
 */
#include "Library/lib_ImageProc/Src/FReqManager.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <set>

namespace {

// Takes the offset of each field from the list. An index serves as the field's number throughout,
// so the list has to run in the order of EAdjustmentParameters, without gaps.
constexpr size_t kOffsets[] = {
#define FIELD(number, type, name, offset, value, ...) offset,
#include "interface/AdjustmentFields.inc"
};

EngineRules Rules(const SensorProfile& profile) { return {profile, nullptr, nullptr}; }

// Collects the numbers of the fields marked as present, so that a whole record can be compared
// with a set.
std::set<uint32_t> PresentFields(const tagAdjustmentParameters& record) {
    std::set<uint32_t> fields;
    for (uint32_t field = 0; field < std::size(kOffsets); ++field) {
        if (IsFieldPresents(record, static_cast<EAdjustmentParameters>(field))) fields.insert(field);
    }
    return fields;
}

TEST(FReqManager, CountsTheStripsOfAnOutput) {
    // With kCorvelProfile the buffer counts: 6192 x 4128 pixels at 6 bytes are 153,363,456, too
    // many for 100 MiB (104,857,600) but not for 150 MiB (157,286,400), hence 3 strips and 1. One
    // column more gives 3 strips even at 3 bytes a pixel, where 76,694,112 bytes would fit.
    struct {
        const SensorProfile& profile;
        uint32_t mode, sizeMode;
        uint16_t columns, rows, capacityMiB;
        uint32_t strips, bitDepth;
    } const cases[] = {
        {kPellionProfile, MODE_OUTPUT_16, 1, 5424, 3616, 0, 1, 16},
        {kPellionProfile, MODE_OUTPUT_16, 1, 10848, 7232, 0, 5, 16},
        {kPellionProfile, MODE_OUTPUT_8, 4, 2704, 1808, 0, 1, 8},
        {kPellionProfile, MODE_OUTPUT_8_6, 4, 2704, 1809, 0, 2, 8},
        {kPellionProfile, MODE_OUTPUT_16_7, 3, 10848, 7232, 0, 1, 16},
        {kPellionProfile, MODE_OUTPUT_16, 1, 5424, 3616, 1, 1, 16},  // it never looks at the buffer
        {kPellionProfile, MODE_DEVELOP, 1, 10848, 7232, 0, 1, 8},
        {kCorvelProfile, MODE_OUTPUT_8, 1, 6192, 4128, 100, 1, 8},
        {kCorvelProfile, MODE_OUTPUT_16, 1, 6192, 4128, 100, 3, 16},
        {kCorvelProfile, MODE_OUTPUT_16, 1, 6192, 4128, 150, 1, 16},
        {kCorvelProfile, MODE_OUTPUT_8, 1, 6193, 4128, 100, 3, 8},
        {kCorvelProfile, MODE_OUTPUT_8, 4, 3088, 2057, 100, 2, 8},
    };
    stSurfacePointer surfaces[12];
    for (const auto& c : cases) {
        tagAdjustmentParameters record;
        record.uiImageSizeMode = c.sizeMode;
        record.usWidth = c.columns;
        record.usHeight = c.rows;
        // One byte will do, as the test sets requests up and runs no stage that would fill the
        // output.
        unsigned char output;
        FReqManager manager(Rules(c.profile), &record, FRect(), c.mode, nullptr, c.capacityMiB, &output);
        ASSERT_TRUE(manager.SetupProcessRequest(surfaces, nullptr));
        const FIPManagerRequest& request = manager.GetRequest();
        EXPECT_EQ(request.m_uiStripCount, c.strips) << c.columns << " x " << c.rows << " in mode " << c.mode;
        EXPECT_EQ(request.m_uiOutputBitDepth, c.bitDepth);
        EXPECT_EQ(request.m_uiStripIndex, 0u);
    }
    InitiateCleanUp(0, E_FREE_DLL_WINDOW);
}

TEST(FReqManager, GivesBackWhatWasMeasured) {
    const std::set<uint32_t> curve = {87, 88, 99, 100, 109, 118, 119, 120, 121}, size = {0, 1};
    // Joins sets: all({15}, size) is {0, 1, 15}. The first is taken by value, so curve and size
    // stay as they are for the next row.
    auto all = [](std::set<uint32_t> fields, const auto&... others) {
        (fields.insert(others.begin(), others.end()), ...);
        return fields;
    };
    // The fields in marked come back with their value and their mark, those in written with the
    // value alone. The size, fields 0 and 1, is missing from the rows with MODE_OUTPUT_16_7 and
    // with option84 at 1.
    struct {
        E_SELF_ADJ kind;
        bool monochrome;
        uint32_t mode, option84;
        std::set<uint32_t> marked, written;
    } const cases[] = {
        {E_SELF_ADJ_AUTO, false, MODE_PREVIEW, 0, all({15, 16, 17, 18, 19, 20, 21}, curve, size), {29, 30, 31}},
        {E_SELF_ADJ_AUTO, false, MODE_OUTPUT_16_7, 0, all({15, 16, 17, 18, 19, 20, 21}, curve), {29, 30, 31}},
        {E_SELF_ADJ_AUTO, false, MODE_PREVIEW, 1, all({15, 16, 17, 18, 19, 20, 21}, curve), {29, 30, 31}},
        {E_SELF_ADJ_AUTO_MONO, true, MODE_PREVIEW, 0, all({22, 23, 24, 25, 26, 27}, curve, size), {}},
        {E_SELF_ADJ_AUTO, true, MODE_PREVIEW, 0, all({22}, curve, size), {}},
        {E_SELF_ADJ_AUTO_AT_POINT, false, MODE_PREVIEW, 0, all({15}, size), {}},
        {E_SELF_ADJ_AUTO_AT_POINT_MONO, true, MODE_PREVIEW, 0, all({22}, size), {}},
    };
    for (const auto& c : cases) {
        // The position of the row in the table, since the rows have no names.
        SCOPED_TRACE(&c - cases);
        tagAdjustmentParameters record;
        record.uiOption84 = c.option84;
        // Field 40 is in none of the expected sets. It has to survive when nothing was measured,
        // and to lose its mark once a result is written back.
        SetFieldPresents(record, EAdjustmentParameters{40});
        FReqManager manager(Rules(kPellionProfile), &record, FRect(), c.mode, nullptr, 0, nullptr);
        manager.CompleteAutoAdjustRequest(&record, c.kind);
        EXPECT_EQ(PresentFields(record), std::set<uint32_t>{40}) << "nothing was measured";

        constexpr unsigned char measured = 0xA7;
        // Fills the whole result with one byte, so that a value copied from it can be told from
        // what the record held before.
        std::memset(static_cast<void*>(&manager.GetRequest().m_Result), measured, sizeof record);
        manager.GetRequest().m_bMeasured = true;
        manager.GetRequest().m_bBnW = c.monochrome;
        manager.CompleteAutoAdjustRequest(&record, c.kind);
        EXPECT_EQ(PresentFields(record), c.marked);
        for (uint32_t field = 0; field < std::size(kOffsets); ++field) {
            // Works both ways: the listed fields must have the byte, and the others must not. The
            // first byte of a field is enough to tell.
            EXPECT_EQ(reinterpret_cast<unsigned char*>(&record)[kOffsets[field]] == measured,
                      c.marked.contains(field) || c.written.contains(field))
                << field;
        }
    }
}

TEST(FReqManager, GivesBackThePickedHue) {
    // Stands for a hue that wasn't picked. A first hue sets bit 1 of the flags and a second sets
    // bit 2, and bits already there stay: 2 becomes 3 with a first hue. Field 43 is marked when
    // the flags change, 44 when the new flags have bit 1, and 47 when they have bit 2. So flags of
    // 3 that stay 3 mark 44 and 47 but not 43.
    constexpr uint16_t none = 0xFFFF;
    struct {
        uint16_t first, second, flags, newFlags;
        std::set<uint32_t> marked;
    } const cases[] = {
        {7, none, 0, 1, {43, 44}}, {7, none, 1, 1, {44}},         {7, none, 2, 3, {43, 44, 47}},
        {none, 7, 0, 2, {43, 47}}, {none, 7, 1, 3, {43, 44, 47}}, {none, 7, 3, 3, {44, 47}},
    };
    for (const auto& c : cases) {
        tagAdjustmentParameters record;
        record.usDefringeFlags = c.flags;
        FReqManager manager(Rules(kPellionProfile), &record, FRect(), MODE_PREVIEW, nullptr, 0, nullptr);
        // Written straight into the result, in place of a measurement by the stages.
        manager.GetRequest().m_Result.usDefringeHue1 = c.first;
        manager.GetRequest().m_Result.usDefringeHue2 = c.second;
        manager.GetRequest().m_bMeasured = true;
        manager.CompletedefringeRequest(&record);
        EXPECT_EQ(record.usDefringeFlags, c.newFlags);
        EXPECT_EQ(PresentFields(record), c.marked);
    }
}

}  // namespace
