/*
 * Checks how the property list turns stored text into typed values and typed values back into
 * text. Read stores a text under the name x and calls one getter with a default; the getter's flag
 * lands in found, so each test looks at the value first and then at the flag of that same read.
 * The list belongs to the fixture, so the rows of a table share it and each row replaces the text
 * of the row before. Where a type can be written too, the test also compares the text that its
 * setter leaves.
 */
#include <gtest/gtest.h>

#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Util/Src/FRect.h"

namespace {

class FPropValues : public testing::Test {
protected:
    // Reads `text` as a value; `found` then holds what the getter told.
    template <class T>
    T Read(const char* text, T (FPropList::*get)(const FUnicodeStr&, const T&, bool*) const, const T& def) {
        list.SetStrPropValue("x", text);
        return (list.*get)("x", def, &found);
    }
    // Takes the same steps for getters whose default comes by value; the signature of the member
    // pointer decides which of the two overloads matches.
    template <class T>
    T Read(const char* text, T (FPropList::*get)(const FUnicodeStr&, T, bool*) const, T def) {
        list.SetStrPropValue("x", text);
        return (list.*get)("x", def, &found);
    }

    FPropList list{nullptr, "list"};
    bool found = false;
};

TEST_F(FPropValues, Integers) {
    // The flag says that there was text, not that it was a number: "1.5" and "12 " give 0 with the
    // flag set, and only the empty text falls back to 99. A minus behind a digit still counts, so
    // "1-2" reads as -12.
    struct {
        const char* text;
        int value;
        bool found;
    } const cases[] = {{"12", 12, true}, {"-12", -12, true}, {"1-2", -12, true}, {"+7", 7, true},
                       {"12 ", 0, true}, {"", 99, false},    {"1.5", 0, true},   {"4294967295", -1, true}};
    for (const auto& [text, value, there] : cases) {
        // The getter works on unsigned numbers; the cast back to int makes 4294967295 compare as
        // -1 and -12 as written.
        EXPECT_EQ(static_cast<int>(Read(text, &FPropList::GetIntPropValue, 99u)), value) << text;
        EXPECT_EQ(found, there) << text;
    }
}

TEST_F(FPropValues, FloatsReadAnyMarkAndAreWrittenWithAPoint) {
    EXPECT_EQ(Read("0,5", &FPropList::GetFloatPropValue, 9.0), 0.5);
    EXPECT_TRUE(found);
    EXPECT_EQ(Read("", &FPropList::GetFloatPropValue, 9.0), 9.0);
    EXPECT_FALSE(found);
    list.SetFloatPropValue("x", 1.5);
    EXPECT_TRUE(list.GetStrPropValue("x", "") == "1.5000");
}

TEST_F(FPropValues, Booleans) {
    // The two results differ only where the word is not recognized: "yES" gives back whichever
    // default was passed, yet still counts as found.
    struct {
        const char* text;
        bool whenTrue, whenFalse;
    } const cases[] = {{"Yes", true, true}, {"1", true, true}, {"off", false, false}, {"yES", true, false}};
    for (const auto& [text, whenTrue, whenFalse] : cases) {
        EXPECT_EQ(Read(text, &FPropList::GetBoolPropValue, true), whenTrue) << text;
        EXPECT_EQ(Read(text, &FPropList::GetBoolPropValue, false), whenFalse) << text;
        EXPECT_TRUE(found);
    }
}

TEST_F(FPropValues, Colors) {
    // Six digits mean an opaque color, eight carry the alpha last: #FF800080 is 255, 128, 0, 128.
    // Lower-case digits, a missing #, four digits or a G give the default, with the flag cleared.
    struct {
        const char* text;
        FUiColor color;
        bool found;
    } const cases[] = {{"#FF8000", {255, 128, 0, 255}, true}, {"#FF800080", {255, 128, 0, 128}, true},
                       {"#ff8000", {1, 2, 3, 4}, false},      {"FF80000", {1, 2, 3, 4}, false},
                       {"#FF80", {1, 2, 3, 4}, false},        {"#FF800G", {1, 2, 3, 4}, false}};
    for (const auto& [text, expected, there] : cases) {
        FUiColor color = Read(text, &FPropList::GetColorPropValue, {1, 2, 3, 4});
        EXPECT_EQ(memcmp(&color, &expected, sizeof color), 0) << text;
        EXPECT_EQ(found, there) << text;
        if (!there) continue;
        list.SetColorPropValue("x", color);
        // The text must come back exactly, so alpha 255 is written in the short form and alpha 128
        // in the long one.
        EXPECT_TRUE(list.GetStrPropValue("x", "") == text);
    }
}

TEST_F(FPropValues, RectanglesHoldTheirLastColumnAndRow) {
    // Serves both as the default and as the mark of a refused text, which works because no
    // accepted row has this value.
    const FRect none(9, 9, 9, 9);
    // The text names the last column and row, the rectangle ends one behind them: 99 and 49 become
    // 100 and 50. A number missing after the last comma counts as 0, so "1,2,3," ends at row 0 + 1
    // = 1, while a missing comma or a minus refuses the whole text.
    struct {
        const char* text;
        FRect rect;
    } const cases[] = {{"0, 0, 99, 49", {0, 0, 100, 50}},
                       {"\t1 ,2,3,4x", {1, 2, 4, 5}},
                       {"1,2,3,", {1, 2, 4, 1}},
                       {"1,2,3", none},
                       {"-1,2,3,4", none},
                       {"", none}};
    for (const auto& [text, rect] : cases) {
        EXPECT_EQ(Read(text, &FPropList::GetRectPropValue, none), rect) << text;
        EXPECT_EQ(found, !(rect == none)) << text;
    }
    list.SetRectPropValue("x", FRect(0, 0, 100, 50));
    EXPECT_TRUE(list.GetStrPropValue("x", "") == "0, 0, 99, 49");
}

TEST_F(FPropValues, Points) {
    const FPoint none(9, 9);
    // A sign must touch its digits and come once. "5," gives 5 and 0, but without the comma
    // nothing is accepted.
    struct {
        const char* text;
        FPoint point;
    } const cases[] = {{"-3, +4", {-3, 4}}, {"5,", {5, 0}},  {" 5 ,\t6", {5, 6}},
                       {"5", none},         {"--5,6", none}, {"- 5,6", none}};
    for (const auto& [text, point] : cases) {
        EXPECT_EQ(Read(text, &FPropList::GetPointPropValue, none), point) << text;
        EXPECT_EQ(found, !(point == none)) << text;
    }
    list.SetPointPropValue("x", FPoint(-3, 4));
    EXPECT_TRUE(list.GetStrPropValue("x", "") == "-3, 4");
}

// The name x stands on both sides of y, so a setter that stopped at the first match would leave
// "old" at the end. The value 0x80000000 is written as a signed number, and the missing z is added
// behind the others.
TEST_F(FPropValues, SettersReachAllPairsOfTheNameAndAddAMissingOne) {
    for (const char* name : {"x", "y", "x"}) list.AddPropPair(name, "old");
    list.SetIntPropValue("x", 0x80000000);
    list.SetBoolPropValue("z", true);
    std::string values;
    for (FPropPair* pair = list.GetPropPairs(); pair; pair = pair->GetNext()) {
        values.append(pair->GetValue().GetASCIIString()).append(" ");
    }
    EXPECT_EQ(values, "-2147483648 old -2147483648 T ");
    EXPECT_TRUE(list.GetStrPropValue("none", "default") == "default");
}

}  // namespace
