/*
 * Checks the translated texts: whether the shipped file is complete for ten languages, how such a
 * file is parsed, which language the environment selects, and how dates are written. Dictionary
 * replaces the language lookup with a fixed code, which keeps the environment out of these tests;
 * the desktop test uses the base class and sets the variables itself. Init comes before any
 * question to a dictionary, even where no text file is needed.
 */
#include "cross/CLocaleDictionary.h"

#include <gtest/gtest.h>

#include <fstream>
#include <numeric>
#include <vector>

#include "tests/kit/TempFolder.h"

namespace {

const char* const Languages[] = {"ja_JP", "en_US", "de_DE", "fr_FR", "ko_KR",
                                 "es_ES", "it_IT", "zh_TW", "zh_CN", "ru_RU"};

struct Dictionary : CLocaleDictionary {
    explicit Dictionary(std::string language) : code(std::move(language)) {}
    std::string ReadUIProp() const override { return code; }
    std::string code;
};

TEST(CLocaleDictionary, EveryLanguageHasEveryText) {
    // A new text is checked only if its number lies in one of the ranges below.
    std::vector<int> keys;
    for (const auto& [first, last] :
         {std::pair{100, 125}, {127, 127}, {129, 138}, {140, 142}, {1000, 1003}, {2001, 2001}, {3001, 3005}}) {
        for (int key = first; key <= last; ++key) keys.push_back(key);
    }
    for (const char* language : Languages) {
        Dictionary dictionary(language);
        ASSERT_EQ(dictionary.Init(PRODUCT_DIR "/Plugin_String_Both.txt"), 0);
        for (int key : keys) EXPECT_FALSE(dictionary.GetStr(key).empty()) << language << " lacks text " << key;
        // These two take a value at %1, so a translation without it would lose that value.
        for (int key : {TextFileSize, TextColorSpace}) {
            EXPECT_NE(dictionary.GetStr(key).find(u"%1"), std::u16string::npos) << language << " " << key;
        }
    }
}

TEST(CLocaleDictionary, ReadsItsFilesInBothByteOrders) {
    const TempFolder folder;
    // The first column is the number of the text, the second the language (2 English, 3 German),
    // the third the font size. The lines also cover both kinds of line end, a repeated number
    // where the later line wins, an empty text, and a last line without an end.
    const std::u16string file =
        u"\uFEFF7\t2\t12\t0\tone\\ntwo\\\\three\\x\r\n7\t3\t14\t0\teins\n8\t2\t12\t0\told\n8\t2\t12\t0\tnew\n9\t2\t12\t"
        u"0\t\n"
        u"10\t2\t12\t0\tlast";
    for (bool bigEndian : {false, true}) {
        std::ofstream out(folder.Path("texts"), std::ios::binary);
        for (char16_t unit : file) {
            // Low, high, low: two bytes from the first position are little endian, from the second
            // big endian. The mark U+FEFF becomes FF FE or FE FF.
            const char bytes[] = {static_cast<char>(unit), static_cast<char>(unit >> 8), static_cast<char>(unit)};
            out.write(bytes + bigEndian, 2);
        }
        out.close();
        Dictionary english("en_US"), german("de_AT");
        ASSERT_EQ(english.Init(folder.Path("texts")), 0);
        ASSERT_EQ(german.Init(folder.Path("texts")), 0);
        EXPECT_EQ(english.GetStr(7), u"one\ntwo\\three\\x");
        EXPECT_EQ(german.GetStr(7), u"eins");
        EXPECT_EQ(english.GetStr(8), u"new");
        EXPECT_EQ(german.GetStr(8), u"");
        EXPECT_EQ(english.GetStr(9), u"");
        EXPECT_EQ(english.GetStr(10), u"last");
        EXPECT_EQ(english.GetFontSize(7), 12);
        EXPECT_EQ(german.GetFontSize(7), 14);
        EXPECT_EQ(german.GetFontSize(8), 0);
    }
}

TEST(CLocaleDictionary, SaysAtLeastThatItsFileIsMissing) {
    const TempFolder folder;
    std::ofstream(folder.Path("plain")) << "100\t2\t12\t0\ttext\n";
    // The plain file exists but has no byte order mark. Built-in English texts answer in both
    // cases, even for Japanese.
    for (const auto& [name, answer] : {std::pair{"missing", -1}, {"plain", -2}}) {
        Dictionary dictionary("ja_JP");
        EXPECT_EQ(dictionary.Init(folder.Path(name)), answer);
        EXPECT_EQ(dictionary.GetStr(TextMessageTitle), u"Error");
        EXPECT_EQ(dictionary.GetStr(TextCannotOpen), u"Localize Error");
    }
}

TEST(CLocaleDictionary, SpeaksTheLanguageOfTheDesktop) {
    const struct {
        const char *language, *all, *lang;
        const char *code, *texts;
    } cases[] = {
        {"", "", "", "", "en"},
        {"", "", "de_AT.UTF-8", "de-AT", "de"},
        {"", "fr_FR@euro", "de_DE", "fr-FR", "fr"},
        {"de", "", "en_US.UTF-8", "de", "de"},
        {"ca:es_ES:en", "", "ca_ES.UTF-8", "es-ES", "es"},
        {"", "", "pl_PL.UTF-8", "pl-PL", "en"},
        {"", "", "kok_IN", "kok_IN", "en"},
        {"", "", "zh_HK.UTF-8", "zh-HK", "zh_TW"},
        {"", "", "zh_SG", "zh-SG", "zh"},
    };
    // LANGUAGE and LC_ALL each go before LANG. In ca:es_ES:en the first entry that has texts wins,
    // so es_ES is taken. A language without texts keeps its own code but shows the English ones,
    // as pl-PL does.
    for (const auto& [language, all, lang, code, texts] : cases) {
        setenv("LANGUAGE", language, 1);
        setenv("LC_ALL", all, 1);
        setenv("LANG", lang, 1);
        CLocaleDictionary dictionary;
        dictionary.Init("");
        EXPECT_EQ(dictionary.GetLocaleCode(), code);
        EXPECT_EQ(dictionary.GetLanguage(), texts) << code;
    }
    // The variables belong to the whole process and would reach later tests.
    for (const char* name : {"LANGUAGE", "LC_ALL", "LANG"}) unsetenv(name);
}

TEST(CLocaleDictionary, WritesTimesAsTheLanguageDoes) {
    // In the order of Languages. The eighth, zh_TW, pads month and day with a blank instead of a
    // zero.
    const char* const expected[] = {"2016/02/04 10:20:30", "2016-02-04 10:20:30", "04.02.2016 10:20:30",
                                    "04/02/2016 10:20:30", "2016-02-04 10:20:30", "04/02/2016 10:20:30",
                                    "04/02/2016 10:20:30", "2016/ 2/ 4 10:20:30", "2016-02-04 10:20:30",
                                    "04.02.2016 10:20:30"};
    for (size_t i = 0; i < std::size(Languages); ++i) {
        Dictionary dictionary(Languages[i]);
        dictionary.Init("");
        EXPECT_EQ(dictionary.DateTimeFormat("2016:02:04 10:20:30"), expected[i]) << Languages[i];
        // What isn't a full date is returned as it came.
        for (const char* other : {"", "2016:02", "    :  :     :  :  "}) {
            EXPECT_EQ(dictionary.DateTimeFormat(other), other);
        }
    }
}

}  // namespace
