#pragma once

#include <string>

// A UTF-16 text: labels, paths, keys and messages of the engines. It holds 16-bit code units and does not interpret
// them; lengths and positions count units. 8-bit text is widened byte by byte with its sign, so 0xE9 becomes 0xFFE9.
// Null pointers read as empty text.
class FUnicodeStr {
public:
    FUnicodeStr() = default;
    FUnicodeStr(const char* text);
    FUnicodeStr(const unsigned short* text);
    FUnicodeStr(const unsigned short* first, const unsigned short* last);  // `last` belongs to the text

    FUnicodeStr& operator=(const char* text);
    FUnicodeStr& operator=(const unsigned short* text);
    void Set(const char* text);
    void Set(const char* first, const char* last);
    void Set(const unsigned short* first, const unsigned short* last);
    void Empty();

    // A unit of 0 appends nothing and 8 (backspace) removes the last unit; Append takes any unit as it is.
    FUnicodeStr& operator+=(char unit);
    FUnicodeStr& operator+=(unsigned short unit);
    void Append(unsigned short unit);
    FUnicodeStr& operator+=(const char* text);
    FUnicodeStr& operator+=(const unsigned short* text);
    FUnicodeStr& operator+=(const FUnicodeStr& text);
    void Insert(unsigned short unit, unsigned int pos);  // a position beyond the end appends
    void Insert(const unsigned short* text, unsigned int pos);
    void Delete(unsigned int pos, unsigned int count);
    void Chop(unsigned int count);  // removes the last units; nothing when there are fewer
    void ToUpper();                 // ASCII letters only
    void ToLower();

    unsigned int StrLen() const { return static_cast<unsigned int>(m_Text.size()); }
    bool IsEmpty() const { return StrLen() == 0; }
    unsigned short* GetStr() { return m_Text.data(); }
    operator const unsigned short*() const { return m_Text.data(); }
    operator unsigned short*() { return m_Text.data(); }
    // The text in 8 bits, units of 127 and above as '?'. Valid until the string changes or ends. Not for two threads.
    const char* GetASCIIString() const;
    // The low byte of each unit: an 8-bit text, such as a path, as it was before it was widened.
    std::string GetBytes() const;

    bool operator==(const char* text) const;
    bool operator==(const unsigned short* text) const;
    bool operator==(unsigned short* text) const { return *this == const_cast<const unsigned short*>(text); }
    bool operator==(const FUnicodeStr& text) const;
    // Order without regard to ASCII case: the difference of the first two units that differ.
    static int StrICmp(const unsigned short* a, const unsigned short* b);
    static int StrICmp(const unsigned short* a, const char* b);
    int StrICmp(const unsigned short* text) const { return StrICmp(m_Text.data(), text); }
    int StrICmp(const char* text) const { return StrICmp(m_Text.data(), text); }
    int StrNCmp(const unsigned short* a, unsigned short* b, unsigned int count) const;
    unsigned short* StrStr(const FUnicodeStr& needle);  // null when absent or when either text is empty
    bool Contains(const char* needle) const;            // an empty one is in every text
    // Cuts at the first separator. False, with both parts emptied, when there is none.
    bool Split(const unsigned short* separator, FUnicodeStr& left, FUnicodeStr& right) const;
    bool Split(const FUnicodeStr& separator, FUnicodeStr& left, FUnicodeStr& right) const;
    static unsigned int StrLen(const unsigned short* text);
    // -1, 0 or 1 in the order of the user's language. How characters are composed, and their width, doesn't count.
    static int CompareFUnicodeStrings(FUnicodeStr& a, FUnicodeStr& b);

    void Format(const char* format, ...) __attribute__((format(printf, 2, 3)));  // cut at 8191 characters
    void BytesToString(long long bytes);                                         // "1.00 KB", "10.0 MB"

private:
    std::basic_string<unsigned short> m_Text;
    mutable std::string m_View;
};

unsigned int ustrlen(const unsigned short* text);
unsigned short* ustrcpy(unsigned short* destination, const unsigned short* source);
// Narrows at most size - 1 units and ends them with 0; units of 128 and above become '?'.
void utoastr(const unsigned short* source, char* destination, int size);
