#pragma once

#include <cstdarg>
#include <string>

// An 8-bit text: messages, paths and lines read from files. Positions count bytes; -1 means not found. Case mapping
// knows ASCII letters only. Formatted texts are cut at 9999 bytes.
class FString {
public:
    FString() = default;
    // A text alone is copied, with "%%" read as "%": a percent sign in a file name is never a conversion.
    FString(const char* text);
    template <class = void>  // so that a text alone means the one above
    __attribute__((format(printf, 2, 3))) FString(const char* format, ...) {
        va_list arguments;
        va_start(arguments, format);
        FormatV(format, arguments);
        va_end(arguments);
    }

    void Format(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void FormatV(const char* format, va_list arguments);

    FString& operator=(const char* text);
    FString& operator+=(const char* text);
    FString& operator+=(char byte);  // 0 appends nothing
    friend FString operator+(const FString& left, const char* right);

    int GetLength() const { return static_cast<int>(m_Text.size()); }
    bool IsEmpty() const { return m_Text.empty(); }
    operator const char*() const { return m_Text.c_str(); }
    char* GetBuffer(int size);           // room for size + 1 bytes; writing there does not change the length
    signed char GetAt(int index) const;  // throws std::out_of_range

    int Compare(const char* text) const;
    int CompareNoCase(const char* text) const;
    int Find(const char* needle) const;
    int Find(char needle) const;
    int ReverseFind(const char* needle) const;
    int ReverseFind(char needle) const;
    int ReverseFindNoCase(const char* needle) const;
    int FindOneOf(const char* set) const;
    FString Left(int count) const;
    FString Right(int count) const;
    FString Mid(int first, int count) const;
    FString SpanExcluding(const char* set) const;
    void MakeLower();
    void MakeUpper();

private:
    std::string m_Text;
};

// Reads a decimal number whatever the locale is; '.' and ',' both mark the decimals. The same text always gives the
// same bits. Anything that is no number gives 0, and the first byte that does not fit ends the number.
double QEL_atof(const char* text);
