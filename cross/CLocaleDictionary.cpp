/*
 * Finds the user's language from the environment and loads the texts and font sizes of that
 * language from a UTF-16 table. Init has to come first: it settles the language code and number,
 * then reads the file, keeping only the records with that number. The getters afterwards just look
 * into the two maps and answer with an empty text or zero for a missing key. The language number
 * also decides how dates are written, while the code is kept as found for the locale name.
 */
#include "cross/CLocaleDictionary.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <sstream>

CLocaleDictionary gLocaleDic;

namespace {

// These numbers are compared with the second column of the file, so their order must not change.
// They start at 1, which leaves 0 for an unknown language.
enum Language { Japanese = 1, English, German, French, Korean, Spanish, Italian, Taiwanese, Chinese, Russian };

constexpr size_t LongestNumber = 16, LongestText = 256;

// Reads the table field by field, keeping its place in m_next. It holds only a reference, so the
// string must outlive it.
class Records {
public:
    explicit Records(const std::u16string& units) : m_units(units) {}
    bool AtEnd() const { return m_next >= m_units.size(); }

    // Reads up to the next tab and steps over it. A line break does not end a number, so a record
    // needs all its tabs. Digits past the sixteenth are dropped, and a field without digits gives
    // 0.
    int Number() {
        std::string digits;
        for (char16_t unit; !AtEnd() && (unit = m_units[m_next++]) != u'\t';) {
            if (digits.size() < LongestNumber) digits += static_cast<char>(unit);
        }
        return static_cast<int>(std::strtol(digits.c_str(), nullptr, 10));
    }

    // Reads to the end of the line and resolves escapes: a backslash with n becomes a line break,
    // a doubled one a single backslash, and before another character the backslash is kept. The
    // text is cut to 256 units only after the whole line is read, so the next record starts in the
    // right place.
    std::u16string Text() {
        std::u16string text;
        bool escaped = false;
        for (char16_t unit; !AtEnd() && (unit = m_units[m_next++]) != u'\n';) {
            if (unit == u'\r') continue;
            if (!escaped && unit == u'\\') {
                escaped = true;
                continue;
            }
            if (escaped && unit == u'n') {
                unit = u'\n';
            } else if (escaped && unit != u'\\') {
                text += u'\\';
            }
            escaped = false;
            text += unit;
        }
        return text.substr(0, LongestText);
    }

private:
    const std::u16string& m_units;
    size_t m_next = 0;
};

constexpr std::pair<const char*, Language> Codes[] = {
    {"ja", Japanese}, {"en", English}, {"de", German},       {"fr", French},  {"ko", Korean},
    {"es", Spanish},  {"it", Italian}, {"zh_TW", Taiwanese}, {"zh", Chinese}, {"ru", Russian},
};

// 0 for languages that the file lacks.
int FindLanguage(const std::string& code) {
    // Has to precede the cut at the underscore, which would turn zh_HK into zh and so into
    // Chinese.
    for (const char* region : {"zh_TW", "zh_HK", "zh_MO"}) {
        if (code == region) return Taiwanese;
    }
    const std::string language = code.substr(0, code.find('_'));
    for (const auto& [known, id] : Codes) {
        if (language == known) return id;
    }
    return 0;
}

int LangCodeToId(const std::string& code) {
    const int id = FindLanguage(code);
    return id ? id : English;
}

}  // namespace

// The first variable that is set and not empty decides. Of its entries, the first known language
// wins: "pt_BR:fr_CA.UTF-8" gives fr_CA. If none is known the first entry is returned, so "pt_BR"
// alone keeps its code although the texts will be English.
std::string CLocaleDictionary::ReadUIProp() const {
    std::string wanted;
    for (const char* name : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(name);
        if (wanted.empty() && value) wanted = value;
    }
    std::string first;
    std::istringstream entries(wanted);
    for (std::string code; std::getline(entries, code, ':');) {  // LANGUAGE may hold several
        // Cuts off encoding and variant, de_DE.UTF-8 to de_DE. Without either mark the search
        // gives the largest size_t, and the minimum keeps the code whole.
        code.resize(std::min(code.size(), code.find_first_of(".@")));
        if (FindLanguage(code)) return code;
        if (first.empty()) first = code;
    }
    return first;
}

// Answers 0 when read, -1 when the file does not open and -2 when it does not begin with a UTF-16
// byte order mark.
int CLocaleDictionary::ReadFile(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return -1;
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    const bool bigEndian = bytes.starts_with("\xFE\xFF");
    if (!bigEndian && !bytes.starts_with("\xFF\xFE")) return -2;
    std::u16string units;
    // Starts behind the mark; an odd byte at the end is ignored.
    for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
        const auto first = static_cast<uint8_t>(bytes[i]), second = static_cast<uint8_t>(bytes[i + 1]);
        units += static_cast<char16_t>(bigEndian ? first << 8 | second : second << 8 | first);
    }

    for (Records records(units); !records.AtEnd();) {
        // The calls follow the order of the columns: key, language, font size, a number that is
        // skipped, text. Records of other languages must be read to their end as well, to reach
        // the next one.
        const int key = records.Number();
        const bool mine = records.Number() == m_iLanguage;
        const int fontSize = records.Number();
        records.Number();
        std::u16string text = records.Text();
        // The font size counts even if the text is empty. When a key comes twice, the later record
        // wins.
        if (mine) m_FontSizes[key] = fontSize;
        if (mine && !text.empty()) m_Texts[key] = std::move(text);
    }
    return 0;
}

int CLocaleDictionary::Init(const std::string& path) {
    m_sCode = ReadUIProp();
    // Must be known before ReadFile, which picks the records by it. Clearing the maps lets Init be
    // called again for another file or language.
    m_iLanguage = LangCodeToId(m_sCode);
    m_Texts.clear();
    m_FontSizes.clear();
    const int answer = ReadFile(path);
    // Without the file there is still a title and a message to show the failure with.
    if (answer != 0) m_Texts = {{TextMessageTitle, u"Error"}, {TextCannotOpen, u"Localize Error"}};
    return answer;
}

std::u16string CLocaleDictionary::GetStr(int key) const {
    const auto text = m_Texts.find(key);
    return text == m_Texts.end() ? std::u16string() : text->second;
}

int CLocaleDictionary::GetFontSize(int key) const {
    const auto size = m_FontSizes.find(key);
    return size == m_FontSizes.end() ? 0 : size->second;
}

std::string CLocaleDictionary::GetLocaleCode() const {
    std::string code = m_sCode;
    // Turns zh_TW into zh-TW; a code without an underscore in third place stays as it is.
    if (code.size() > 2 && code[2] == '_') code[2] = '-';
    return code;
}

std::string CLocaleDictionary::GetLanguage() const {
    // Relies on m_iLanguage being one of the table's numbers, as it is after Init, since the end
    // of the table has no name to return.
    return std::ranges::find(Codes, m_iLanguage, [](const auto& entry) { return int{entry.second}; })->first;
}

std::string CLocaleDictionary::DateTimeFormat(const std::string& dateTime) const {
    int year = 0, month = 0, day = 0;
    char time[16] = "";
    // Accepts any single character between the parts of the date. Unless all four values are
    // found, the input goes back unchanged. The time is limited to 15 characters, which fills its
    // array with the closing zero.
    if (std::sscanf(dateTime.c_str(), "%4d%*c%2d%*c%2d %15s", &year, &month, &day, time) != 4) return dateTime;
    char text[64];
    auto print = [&](const char* format, int first, int second, int third) {
        std::snprintf(text, sizeof text, format, first, second, third, time);
        return std::string(text);
    };
    switch (m_iLanguage) {
        case Japanese:
            return print("%04d/%02d/%02d %s", year, month, day);
        case German:
        case Russian:
            return print("%02d.%02d.%04d %s", day, month, year);
        case French:
        case Spanish:
        case Italian:
            return print("%02d/%02d/%04d %s", day, month, year);
        case Taiwanese:
            // Pads month and day with blanks, not zeros: 7 May 2024 becomes "2024/ 5/ 7".
            return print("%04d/%2d/%2d %s", year, month, day);
        // English, Korean and Chinese end up here.
        default:
            return print("%04d-%02d-%02d %s", year, month, day);
    }
}
