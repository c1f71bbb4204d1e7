#pragma once

#include <cstdarg>
#include <string>

// An 8-bit text: messages, paths and lines read from files. Positions count bytes; -1 means not found. Case mapping
// knows ASCII letters only. Formatted texts are cut at 9999 bytes.
class FString {
public:
    FString() = default;
    // A text alone is copied, with "%%" read as "%": a percent sign in a file name is never a conversion.
    FString(char const* text);
    template <class First, class... Rest>
    FString(char const* format, First first, Rest... rest) {
        Format(format, first, rest...);
    }

    void Format(char const* format, ...) __attribute__((format(printf, 2, 3)));
    void FormatV(char const* format, va_list arguments);

    FString& operator=(char const* text);
    FString& operator+=(char const* text);
    FString& operator+=(char byte);  // 0 appends nothing
    friend FString operator+(FString const& left, char const* right);

    int GetLength() const { return static_cast<int>(m_Text.size()); }
    bool IsEmpty() const { return m_Text.empty(); }
    operator char const*() const { return m_Text.c_str(); }
    char* GetBuffer(int size);           // room for size + 1 bytes; writing there does not change the length
    signed char GetAt(int index) const;  // throws std::out_of_range

    int Compare(char const* text) const;
    int CompareNoCase(char const* text) const;
    int Find(char const* needle) const;
    int Find(char needle) const;
    int ReverseFind(char const* needle) const;
    int ReverseFind(char needle) const;
    int ReverseFindNoCase(char const* needle) const;
    int FindOneOf(char const* set) const;
    FString Left(int count) const;
    FString Right(int count) const;
    FString Mid(int first, int count) const;
    FString SpanExcluding(char const* set) const;
    void MakeLower();
    void MakeUpper();

private:
    std::string m_Text;
};

// Reads a decimal number whatever the locale is; '.' and ',' both mark the decimals. The same text always gives the
// same bits. Anything that is no number gives 0, and the first byte that does not fit ends the number.
double QEL_atof(char const* text);
