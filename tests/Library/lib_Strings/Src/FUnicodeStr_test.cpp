/*
 * Checks the string of 16-bit units: how it is filled from 8-bit text and from ranges, edited in
 * place, compared, sorted, split, searched and narrowed again. Expected texts are mostly 8-bit
 * literals, so many checks rest on the widening that the first test covers. Several cases pass a
 * string its own buffer or use it as its own output, which requires the source to be read before
 * the target is changed.
 */
#include "Library/lib_Strings/Src/FUnicodeStr.h"

#include <gtest/gtest.h>

#include <utility>

namespace {

using Unit = unsigned short;

TEST(FUnicodeStr, EightBitTextIsWidenedWithItsSign) {
    FUnicodeStr text("a\xE9\x7F");
    // A signed 0xE9 is -23 and widens to 0xFFE9. The ASCII view shows a question mark for it and
    // also for 0x7F, while a comparison with 8-bit text widens that text in the same way and so
    // finds it equal.
    EXPECT_EQ(text.GetStr()[1], 0xFFE9);
    EXPECT_STREQ(text.GetASCIIString(), "a??");
    EXPECT_TRUE(text == "a\xE9\x7F");
    EXPECT_FALSE(text == "a\xE9");
    EXPECT_FALSE(text == "a\xE9\x7F!");
    EXPECT_TRUE(FUnicodeStr() == "");
    EXPECT_TRUE(FUnicodeStr(static_cast<const char*>(nullptr)).IsEmpty());
    EXPECT_TRUE(FUnicodeStr(static_cast<const Unit*>(nullptr)).IsEmpty());
}

TEST(FUnicodeStr, RangesIncludeTheirLastUnit) {
    const Unit abc[] = {'a', 'b', 'c', 0};
    // The second pointer names the last unit, not the one behind it. Equal pointers therefore give
    // one unit, and an end that lies before the start gives an empty text.
    EXPECT_TRUE(FUnicodeStr(abc, abc + 1) == "ab");
    EXPECT_TRUE(FUnicodeStr(abc + 1, abc).IsEmpty());
    FUnicodeStr text;
    text.Set("xyz", "xyz" + 1);
    EXPECT_TRUE(text == "xy");
    text.Set(abc + 2, abc + 2);
    EXPECT_TRUE(text == "c");
}

TEST(FUnicodeStr, Edits) {
    // Each edit starts from a new "abcd". Adding '\b' with += removes the last unit, while Append
    // takes 8 as an ordinary unit. An insert position behind the end means the end, and a delete
    // may reach beyond it. Chop takes off up to the whole length, so 4 empties the text and 5
    // leaves it alone. Inserting the own text at 1 gives a + abcd + bcd.
    struct {
        const char* what;
        void (*edit)(FUnicodeStr&);
        const char* result;
    } const cases[] = {
        {"backspace", [](FUnicodeStr& text) { text += '\b'; }, "abc"},
        {"zero", [](FUnicodeStr& text) { text += Unit{0}; }, "abcd"},
        {"unit 8 as it is", [](FUnicodeStr& text) { text.Append(8); }, "abcd\b"},
        {"itself", [](FUnicodeStr& text) { text += text; }, "abcdabcd"},
        {"own text", [](FUnicodeStr& text) { text = text.GetStr() + 1; }, "bcd"},
        {"insert", [](FUnicodeStr& text) { text.Insert('x', 1); }, "axbcd"},
        {"insert far", [](FUnicodeStr& text) { text.Insert(FUnicodeStr("xy"), 99); }, "abcdxy"},
        {"insert itself", [](FUnicodeStr& text) { text.Insert(text.GetStr(), 1); }, "aabcdbcd"},
        {"delete", [](FUnicodeStr& text) { text.Delete(2, 5); }, "ab"},
        {"delete far", [](FUnicodeStr& text) { text.Delete(5, 1); }, "abcd"},
        {"chop", [](FUnicodeStr& text) { text.Chop(4); }, ""},
        {"chop too much", [](FUnicodeStr& text) { text.Chop(5); }, "abcd"},
        {"upper", [](FUnicodeStr& text) { (text += "\xE9z").ToUpper(); }, "ABCD\xE9Z"},
        {"move away", [](FUnicodeStr& text) { FUnicodeStr other = std::move(text); }, ""},
        {"format own view", [](FUnicodeStr& text) { text.Format("%s-%d", text.GetASCIIString(), 7); }, "abcd-7"},
    };
    for (const auto& [what, edit, result] : cases) {
        FUnicodeStr text("abcd");
        edit(text);
        EXPECT_TRUE(text == result) << what << ": " << text.GetASCIIString();
        // The length is checked apart from the text, so a stored count that no longer fits the
        // units would show.
        EXPECT_EQ(text.StrLen(), strlen(result)) << what;
    }
}

TEST(FUnicodeStr, FormattedTextIsCut) {
    FUnicodeStr text;
    text.Format("%9000d", 1);
    // The 9000 characters asked for are cut to 8191, without an error.
    EXPECT_EQ(text.StrLen(), 8191u);
}

TEST(FUnicodeStr, ComparesWithoutCaseAndByUnits) {
    FUnicodeStr abc("abc");
    // The result is the difference of the first units that differ, both taken as capitals: C - D
    // is -1. Where one text ends first, its zero is subtracted or subtracted from, hence 'C' here
    // and -'D' below.
    EXPECT_EQ(abc.StrICmp("ABD"), -1);
    EXPECT_EQ(abc.StrICmp("ABC"), 0);
    EXPECT_EQ(abc.StrICmp("AB"), 'C');
    EXPECT_LT(abc.StrICmp("\xE9"), 0);  // widened, it lies far above the letters
    EXPECT_EQ(FUnicodeStr::StrICmp(abc, FUnicodeStr("aBcd")), -'D');

    FUnicodeStr abd("abd");
    EXPECT_EQ(abc.StrNCmp(abc, abd, 2), 0);
    // The first two units agree, and the third gives c - d = -1.
    EXPECT_EQ(abc.StrNCmp(abc, abd, 3), -1);
    EXPECT_TRUE(abc != abd);
    EXPECT_TRUE(abc == FUnicodeStr("abc").GetStr());
}

TEST(FUnicodeStr, SortsAsTheUsersLanguageDoes) {
    // The orders below belong to this language, so it is set before anything is compared.
    setenv("LC_ALL", "en_US.UTF-8", 1);
    // Letters decide first, then accents, then case. In "by accent" z against a wins over the
    // accent on the first letter, so the order is 1 although e alone sorts before the accented e.
    // Composed and combining forms are equal, and so are full-width and ordinary letters.
    const struct {
        const char* what;
        // No text uses more than two units, so the last one stays zero and ends it.
        Unit a[3], b[3];
        int order;
    } cases[] = {{"by letter", {'Z'}, {'a'}, 1},
                 {"by accent", {'e', 'z'}, {0xE9, 'a'}, 1},
                 {"then accent", {'e'}, {0xE9}, -1},
                 {"then case", {'a'}, {'A'}, -1},
                 {"composed", {0xE9}, {'e', 0x301}, 0},
                 {"full width", {0xFF21}, {'A'}, 0},
                 {"half width", {0xFF76, 0xFF9E}, {0x30AC}, 0},
                 {"raised", {'2'}, {0xB2}, -1}};
    for (const auto& [what, a, b, order] : cases) {
        FUnicodeStr first(a), second(b);
        EXPECT_EQ(FUnicodeStr::CompareFUnicodeStrings(first, second), order) << what;
        // Swapping the two must only turn the sign.
        EXPECT_EQ(FUnicodeStr::CompareFUnicodeStrings(second, first), -order) << what;
    }
}

TEST(FUnicodeStr, SplitsAtTheFirstSeparator) {
    // Only the first separator counts: "a=b=c" gives a and b=c. A separator that does not occur
    // clears both parts, but an empty text or an empty separator leaves them as they were, here
    // "left" and "right".
    struct {
        const char *text, *separator;
        bool found;
        const char *left, *right;
    } const cases[] = {
        {"a=b=c", "=", true, "a", "b=c"}, {"=x", "=", true, "", "x"},        {"x::", "::", true, "x", ""},
        {"abc", "-", false, "", ""},      {"", "=", false, "left", "right"}, {"abc", "", false, "left", "right"},
    };
    for (const auto& [text, separator, found, left, right] : cases) {
        FUnicodeStr first("left"), second("right");
        EXPECT_EQ(FUnicodeStr(text).Split(FUnicodeStr(separator), first, second), found) << text;
        EXPECT_TRUE(first == left && second == right) << text;
    }
    FUnicodeStr path("a/b"), slash("/");
    // The separator and the text itself are also the outputs, so both parts must be worked out
    // before either is written.
    EXPECT_TRUE(path.Split(slash, slash, path));
    EXPECT_TRUE(slash == "a" && path == "b");
}

TEST(FUnicodeStr, FindsText) {
    FUnicodeStr text("LOWER");
    EXPECT_EQ(text.StrStr("WE"), text.GetStr() + 2);
    EXPECT_EQ(text.StrStr("we"), nullptr);
    // An empty text is not found here, although Contains answers true for one.
    EXPECT_EQ(text.StrStr(""), nullptr);
}

TEST(FUnicodeStr, ByteCountsReadWell) {
    // Scaled numbers show three digits: 1024 is 1.00 KB, 10240 is 10.0 KB, 102400 is 100 KB, and 3
    // * 2^29 is 1.50 GB. Below 1024, and for a negative count, the bytes are written as they are;
    // at 2^50 the unit stays TB and the number grows to 1024.
    const std::pair<long long, const char*> cases[] = {
        {-5, "-5 B"},       {0, "0 B"},           {1023, "1023 B"},       {1024, "1.00 KB"},      {10240, "10.0 KB"},
        {102400, "100 KB"}, {1 << 20, "1.00 MB"}, {3LL << 29, "1.50 GB"}, {1LL << 50, "1024 TB"},
    };
    for (const auto& [bytes, expected] : cases) {
        FUnicodeStr text;
        text.BytesToString(bytes);
        EXPECT_STREQ(text.GetASCIIString(), expected);
    }
}

TEST(FUnicodeStr, NarrowingStaysInItsBuffer) {
    const Unit text[] = {'a', 0x7F, 0x80, 'b', 0};
    char narrow[] = "------";
    utoastr(text, narrow, 0);
    EXPECT_STREQ(narrow, "------");
    // The size includes the closing zero: 4 leaves room for a, 0x7F and a question mark for 0x80.
    // The dash behind them must survive, and with size 0 nothing at all is written.
    utoastr(text, narrow, 4);
    EXPECT_STREQ(narrow, "a\x7F?");
    EXPECT_EQ(narrow[4], '-');
}

TEST(FUnicodeStr, LooksForATextInside) {
    const FUnicodeStr text = "HI LOW";
    EXPECT_TRUE(text.Contains("LOW") && text.Contains("HI") && text.Contains(""));
    EXPECT_FALSE(text.Contains("LOWER") || text.Contains("low") || FUnicodeStr().Contains("LOW"));
}

}  // namespace
