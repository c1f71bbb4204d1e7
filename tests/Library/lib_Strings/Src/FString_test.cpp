/*
 * Checks the string class, with its formatting, searches, cuts, joins and case changes, and then
 * the number reader QEL_atof. Most tests are tables of an input and the exact result; searches
 * give an index counted from the start, or -1.
 */
#include "Library/lib_Strings/Src/FString.h"

#include <gtest/gtest.h>

#include <cmath>
#include <stdexcept>

namespace {

TEST(FString, APercentSignInAPlainTextIsNoConversion) {
    // Without arguments only the doubled percent sign is folded and %n or %s stay as text. With
    // arguments the text is a format, but a %n inside an argument is merely copied.
    EXPECT_STREQ(FString("100%% %n %s.vrf"), "100% %n %s.vrf");
    EXPECT_STREQ(FString("%s is %d"), "%s is %d");
    EXPECT_STREQ(FString("%s is %d", "%n", 7), "%n is 7");
    EXPECT_EQ(FString("%12000d", 1).GetLength(), 9999);
}

TEST(FString, Searches) {
    FString text("lens_Lens.cfg");
    // The text has 13 characters. An empty text or a zero character is found at 0 from the front
    // and at 13, the length, from the back.
    struct {
        int found, expected;
    } const cases[] = {
        {text.Find("ens"), 1},
        {text.Find("x"), -1},
        {text.Find(""), 0},
        {text.Find('L'), 5},
        {text.Find('\0'), 0},
        {text.ReverseFind("ens"), 6},
        {text.ReverseFind('x'), -1},
        {text.ReverseFind(""), 13},
        {text.ReverseFind('\0'), 13},
        {text.ReverseFind("lens"), 0},
        {text.ReverseFindNoCase("lEnS"), 5},
        {text.FindOneOf("._"), 4},
        {text.FindOneOf(""), -1},
        {text.FindOneOf("xyz"), -1},
        {FString().FindOneOf("a"), -1},
    };
    for (const auto& search : cases) EXPECT_EQ(search.found, search.expected) << "case " << &search - cases;
}

TEST(FString, Parts) {
    FString text("abc.def");
    EXPECT_STREQ(text.Left(99), "abc.def");
    EXPECT_STREQ(text.Left(2), "ab");
    EXPECT_STREQ(text.Right(3), "def");
    EXPECT_STREQ(text.Right(99), "abc.def");
    EXPECT_STREQ(text.Mid(2, 3), "c.d");
    EXPECT_STREQ(text.Mid(99, 3), "");
    EXPECT_STREQ(text.SpanExcluding("."), "abc");
    EXPECT_STREQ(text.SpanExcluding("x"), "abc.def");
    // The character comes back with its sign, so 0xE9 is -23. The index 7 equals the length and
    // already throws.
    EXPECT_EQ(FString("\xE9").GetAt(0), static_cast<signed char>(0xE9));
    EXPECT_THROW(text.GetAt(7), std::out_of_range);
}

TEST(FString, JoinsAndChangesCase) {
    FString text("a");
    text += "Bc";
    // Adding a zero character changes nothing, as the next comparison shows.
    text += '\0';
    text += '\xE9';
    // The literal is split because a d right behind \xE9 would be read as one more hex digit.
    EXPECT_STREQ(text + "d",
                 "aBc\xE9"
                 "d");
    EXPECT_EQ(text.CompareNoCase("AbC\xE9"), 0);
    EXPECT_GT(text.Compare("AbC\xE9"), 0);
    text.MakeUpper();
    EXPECT_STREQ(text, "ABC\xE9");
    text = text;
    text.MakeLower();
    EXPECT_STREQ(text, "abc\xE9");
}

TEST(QEL_atof, ReadsNumbersByAFixedSequenceOfSteps) {
    // The comparison is exact, so expected values are spelled in the order in which the digits are
    // added up: 3 * 0.1 is not the same double as 0.3. The first comma or point starts the
    // fraction and a second one ends the number, so "1,234.5" is about 1.234. Leading spaces are
    // skipped, a tab is not, and an exponent of 2^32 counts as 0.
    struct {
        const char* text;
        double number;
    } const cases[] = {
        {"3,5", 3.5},   {"3.5", 3.5},     {"1,234.5", 1 + (2 * 0.1 + 3 * (0.1 / 10) + 4 * (0.1 / 10 / 10))},
        {"-.5", -0.5},  {".", 0},         {"5.", 5},
        {"\t5", 0},     {"  +5 6", 5},    {"1e3", 1000},
        {"1e+2", 100},  {"0.3", 3 * 0.1}, {"2.5E-2", 2.5 * (0.1 * 0.1)},
        {"1e5.5", 1e5}, {"1e2e3", 100},   {"1e", 1},
        {"abc", 0},     {"+", 0},         {"-", 0},
        {"", 0},        {"+-5", 0},       {"1e4294967296", 1},
    };
    for (const auto& [text, number] : cases) EXPECT_EQ(QEL_atof(text), number) << text;
}

TEST(QEL_atof, HugeExponentsEndAtOnce) {
    EXPECT_EQ(QEL_atof("1e2000000000"), INFINITY);
    EXPECT_EQ(QEL_atof("-1e-2000000000"), 0);
    // Ten to the 400th is infinite as a double, and zero times that would not be a number, so zero
    // has to stay zero.
    EXPECT_EQ(QEL_atof("0e400"), 0);
}

}  // namespace
