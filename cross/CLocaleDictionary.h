#pragma once

#include <map>
#include <string>

#include "cross/eKeyId.h"

// The texts of the user's language, from a UTF-16 file with a line for each text and language:
//
//     key <tab> language <tab> font size <tab> number <tab> text
//
// where "\n" in the text is a new line and "\\" a backslash. The last number concerns other readers of the file.
class CLocaleDictionary {
public:
    virtual ~CLocaleDictionary() = default;

    // Answers 0; -1 when the file cannot be opened, -2 when it is no such file. Then there is just enough to say so.
    int Init(const std::string& path);

    std::u16string GetStr(int key) const;  // empty when there is none
    int GetFontSize(int key) const;        // 0 when there is none

    std::string GetLocaleCode() const;  // the user's language, such as "de-DE"; empty when unknown
    std::string GetLanguage() const;    // that of the texts, such as "de" or "zh_TW"

    // A time as cameras write it ("2026:12:24 18:30:00") in the manner of the language; other texts as they are.
    std::string DateTimeFormat(const std::string& dateTime) const;

protected:
    // The user's language, such as "de_DE"; empty when unknown. Of several that suit the user the first with texts.
    virtual std::string ReadUIProp() const;

private:
    int ReadFile(const std::string& path);

    std::string m_sCode;
    int m_iLanguage = 2;
    std::map<int, std::u16string> m_Texts;
    std::map<int, int> m_FontSizes;
};

extern CLocaleDictionary gLocaleDic;
