/*
 * Checks the store of tag values: what is set comes back in its own type, in some cases also in
 * another one, and as text. Values go in through setTagValue, or as raw bytes through addEntry,
 * and come out through getTagValue, which leaves the output alone if it fails.
 */
#include "VRF_ReadLib/cross/Ifd.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t Tag = 5;

template <class Value>
Value Get(const Ifd& tags, uint32_t tagId = Tag) {
    Value value{};
    EXPECT_EQ(tags.getTagValue(tagId, value), EmOk);
    return value;
}

template <class Value>
std::string AsText(Value value) {
    Ifd tags;
    tags.setTagValue(Tag, value);
    return Get<std::string>(tags);
}

TEST(Ifd, ValuesComeBackAsTheyWere) {
    Ifd tags;
    tags.setTagValue(Tag, int16_t{-3});
    EXPECT_EQ(Get<int16_t>(tags), -3);
    tags.setTagValue(Tag, std::vector<int32_t>{-7, 10});
    EXPECT_EQ(Get<std::vector<int32_t>>(tags), (std::vector<int32_t>{-7, 10}));
    tags.setTagValue(Tag, std::vector<uint32_t>{1, 0xFFFFFFFF});
    EXPECT_EQ(Get<std::vector<uint32_t>>(tags), (std::vector<uint32_t>{1, 0xFFFFFFFF}));
    tags.setTagValue(Tag, 0.1);
    // A double keeps only the precision of a float, so 0.1 comes back as 0.1f.
    EXPECT_EQ(Get<double>(tags), 0.1f);
}

TEST(Ifd, LongsAlsoComeWiderOrNarrower) {
    Ifd tags;
    tags.setTagValue(Tag, uint32_t{70000});
    // Only the low 16 bits are left: 70000 - 65536 = 4464.
    EXPECT_EQ(Get<uint16_t>(tags), 4464);
    // The length 8 is needed because the bytes contain zeros. Longs are unsigned, so the second
    // one widens to 4294967295 and not to -1.
    tags.addEntry(Tag, {FieldType::Long, std::string("\1\0\0\0\xFF\xFF\xFF\xFF", 8)});
    EXPECT_EQ(Get<std::vector<int64_t>>(tags), (std::vector<int64_t>{1, 0xFFFFFFFF}));
}

TEST(Ifd, EveryValueHasAText) {
    EXPECT_EQ(AsText(std::string("ISO")), "ISO");
    EXPECT_EQ(AsText(std::string()), "");
    EXPECT_EQ(AsText(uint8_t{65}), "A");
    EXPECT_EQ(AsText(int32_t{-3}), "-3");
    EXPECT_EQ(AsText(0.5f), "0.5");
    // Floats are written with six significant digits.
    EXPECT_EQ(AsText(1234567.f), "1.23457e+06");
    EXPECT_EQ(AsText(std::vector<uint32_t>{1, 250}), "1");
}

TEST(Ifd, ColorModesLoseTheirBlanks) {
    Ifd tags;
    for (uint32_t tagId : {EmTagID::ColorModeLabel, EmTagID::WhiteBalanceLabel}) {
        tags.setTagValue(tagId, std::string("A B C"));
    }
    EXPECT_EQ(Get<std::string>(tags, EmTagID::ColorModeLabel), "ABC");
    EXPECT_EQ(Get<std::string>(tags, EmTagID::WhiteBalanceLabel), "A B C");
}

TEST(Ifd, WhatDoesNotFitLeavesTheOutput) {
    Ifd tags;
    float value = 9;
    std::string text = "before";
    EXPECT_EQ(tags.getTagValue(Tag, value), EmNotFound);
    tags.setTagValue(Tag, 0.1);
    // What was set as a double is not handed out as a float.
    EXPECT_EQ(tags.getTagValue(Tag, value), EmWrongType);
    EXPECT_EQ(value, 9);

    tags.Remove(Tag);
    EXPECT_EQ(tags.getTagValue(Tag, text), EmNotFound);

    // An entry without a type is found but has no value to give, hence another status than for a
    // missing tag.
    tags.addEntry(Tag, {});
    EXPECT_EQ(tags.getTagValue(Tag, text), EmWrongType);
    EXPECT_EQ(text, "before");
}

}  // namespace
