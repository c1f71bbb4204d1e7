/*
 * Implements a string of 16-bit units and its conversions to and from 8-bit text. Widen brings
 * bytes in and View brings unit pointers in, both reading null as empty, so a pointer can be
 * assigned, appended or inserted without a test. On the way out, Narrow replaces what doesn't fit
 * by '?', whereas GetBytes cuts units to their low byte. The free functions at the end offer
 * length, copy and narrowing for plain unit pointers.
 */
#include "Library/lib_Strings/Src/FUnicodeStr.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

namespace {

using Units = std::basic_string<unsigned short>;
using UnitsView = std::basic_string_view<unsigned short>;

// The step through signed char gives the same result whether plain char is signed or not.
unsigned short Widen(char byte) { return static_cast<unsigned short>(static_cast<signed char>(byte)); }

Units Widen(const char* first, const char* end) {
    Units units(static_cast<size_t>(end - first), 0);
    std::transform(first, end, units.begin(), [](char byte) { return Widen(byte); });
    return units;
}

Units Widen(const char* text) { return text ? Widen(text, text + std::char_traits<char>::length(text)) : Units(); }

constexpr unsigned short kNone[] = {0};
// A view can't be made from a null pointer, so kNone stands in. The view ends at the first 0,
// while a FUnicodeStr may hold units of 0 further on.
UnitsView View(const unsigned short* text) { return text ? text : kNone; }

unsigned short Upper(unsigned short unit) { return unit >= 'a' && unit <= 'z' ? unit - 32 : unit; }
unsigned short Lower(unsigned short unit) { return unit >= 'A' && unit <= 'Z' ? unit + 32 : unit; }

// The limit itself is excluded: GetASCIIString passes 127, so a unit of 127 becomes '?', while
// utoastr passes 128 and keeps it.
char Narrow(unsigned short unit, unsigned short limit) { return unit < limit ? static_cast<char>(unit) : '?'; }

}  // namespace

FUnicodeStr::FUnicodeStr(const char* text) : m_Text(Widen(text)) {}
FUnicodeStr::FUnicodeStr(const unsigned short* text) : m_Text(View(text)) {}
FUnicodeStr::FUnicodeStr(const unsigned short* first, const unsigned short* last) : m_Text(first, last + 1) {}

FUnicodeStr& FUnicodeStr::operator=(const char* text) {
    m_Text = Widen(text);
    return *this;
}

FUnicodeStr& FUnicodeStr::operator=(const unsigned short* text) {
    m_Text = View(text);
    return *this;
}

void FUnicodeStr::Set(const char* text) { m_Text = Widen(text); }
void FUnicodeStr::Set(const char* first, const char* last) { m_Text = Widen(first, last + 1); }
void FUnicodeStr::Set(const unsigned short* first, const unsigned short* last) { m_Text.assign(first, last + 1); }
void FUnicodeStr::Empty() { m_Text.clear(); }

FUnicodeStr& FUnicodeStr::operator+=(char unit) { return *this += Widen(unit); }

FUnicodeStr& FUnicodeStr::operator+=(unsigned short unit) {
    if (unit == '\b') {
        Chop(1);
    } else if (unit != 0) {
        Append(unit);
    }
    return *this;
}

void FUnicodeStr::Append(unsigned short unit) { m_Text.push_back(unit); }

FUnicodeStr& FUnicodeStr::operator+=(const char* text) {
    m_Text += Widen(text);
    return *this;
}

FUnicodeStr& FUnicodeStr::operator+=(const unsigned short* text) {
    m_Text += View(text);
    return *this;
}

FUnicodeStr& FUnicodeStr::operator+=(const FUnicodeStr& text) {
    m_Text += text.m_Text;
    return *this;
}

void FUnicodeStr::Insert(unsigned short unit, unsigned int pos) { m_Text.insert(std::min(pos, StrLen()), 1, unit); }

void FUnicodeStr::Insert(const unsigned short* text, unsigned int pos) {
    m_Text.insert(std::min(pos, StrLen()), View(text));
}

void FUnicodeStr::Delete(unsigned int pos, unsigned int count) {
    // erase throws for a position beyond the end; a count that reaches too far is cut there.
    if (pos < StrLen()) m_Text.erase(pos, count);
}

void FUnicodeStr::Chop(unsigned int count) {
    // Without the test the unsigned difference would wrap. Chop(3) on "ab" leaves "ab", and a
    // backspace added to an empty text relies on this.
    if (count <= StrLen()) m_Text.resize(StrLen() - count);
}

void FUnicodeStr::ToUpper() { std::transform(m_Text.begin(), m_Text.end(), m_Text.begin(), Upper); }
void FUnicodeStr::ToLower() { std::transform(m_Text.begin(), m_Text.end(), m_Text.begin(), Lower); }

const char* FUnicodeStr::GetASCIIString() const {
    m_View.resize(m_Text.size());
    std::transform(m_Text.begin(), m_Text.end(), m_View.begin(), [](unsigned short unit) { return Narrow(unit, 127); });
    return m_View.c_str();
}

std::string FUnicodeStr::GetBytes() const {
    std::string bytes(m_Text.size(), '\0');
    std::transform(m_Text.begin(), m_Text.end(), bytes.begin(),
                   [](unsigned short unit) { return static_cast<char>(unit); });
    return bytes;
}

bool FUnicodeStr::operator==(const char* text) const { return m_Text == Widen(text); }
bool FUnicodeStr::operator==(const unsigned short* text) const { return m_Text == View(text); }
bool FUnicodeStr::operator==(const FUnicodeStr& text) const { return m_Text == text.m_Text; }

// The loop needs to test only `a` for its end: when `b` ends first, its 0 differs from the unit in
// `a`. Both sides are compared as capitals, so "abc" against "ABD" gives 'C' - 'D' = -1.
int FUnicodeStr::StrICmp(const unsigned short* a, const unsigned short* b) {
    if (!a) a = kNone;
    if (!b) b = kNone;
    while (*a && Upper(*a) == Upper(*b)) ++a, ++b;
    return Upper(*a) - Upper(*b);
}

int FUnicodeStr::StrICmp(const unsigned short* a, const char* b) { return StrICmp(a, Widen(b).c_str()); }

// Doesn't stop at a 0, so both pointers need `count` readable units unless a difference comes
// earlier.
int FUnicodeStr::StrNCmp(const unsigned short* a, unsigned short* b, unsigned int count) const {
    for (; count > 0; --count, ++a, ++b) {
        if (*a != *b) return *a < *b ? -1 : 1;
    }
    return 0;
}

// The pointer leads into this string's buffer and is good only until the text changes.
unsigned short* FUnicodeStr::StrStr(const FUnicodeStr& needle) {
    size_t found = needle.IsEmpty() ? Units::npos : m_Text.find(needle.m_Text);
    return found == Units::npos ? nullptr : &m_Text[found];
}

bool FUnicodeStr::Contains(const char* needle) const { return m_Text.find(FUnicodeStr(needle).m_Text) != m_Text.npos; }

bool FUnicodeStr::Split(const unsigned short* separator, FUnicodeStr& left, FUnicodeStr& right) const {
    UnitsView cut = View(separator);
    // This returns before the parts are touched, unlike a search that finds nothing.
    if (IsEmpty() || cut.empty()) return false;
    Units text = m_Text;  // `left` or `right` may be this string, or hold the separator
    size_t found = text.find(cut), length = cut.size();
    left.Empty();
    right.Empty();
    if (found == Units::npos) return false;
    // "a=b=c" cut at "=" gives "a" and "b=c".
    left.m_Text = text.substr(0, found);
    right.m_Text = text.substr(found + length);
    return true;
}

bool FUnicodeStr::Split(const FUnicodeStr& separator, FUnicodeStr& left, FUnicodeStr& right) const {
    return Split(separator.m_Text.c_str(), left, right);
}

unsigned int FUnicodeStr::StrLen(const unsigned short* text) { return static_cast<unsigned int>(View(text).size()); }

void FUnicodeStr::Format(const char* format, ...) {
    char text[8192];
    va_list arguments;
    va_start(arguments, format);
    int length = vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    Set(length < 0 ? "" : text);
}

void FUnicodeStr::BytesToString(long long bytes) {
    if (bytes < 1024) return Format("%lld B", bytes);
    double size = static_cast<double>(bytes) / 1024;
    int unit = 0;
    // 10485760 bytes are 10240 after the first division and 10 after one round here, so `unit` is
    // 1 and the text is "10.0 MB". The limit of 3 stays within the four letters; larger sizes
    // remain in TB.
    for (; size >= 1024 && unit < 3; ++unit) size /= 1024;
    int decimals = size < 10 ? 2 : size < 100 ? 1 : 0;
    Format("%.*f %cB", decimals, size, "KMGT"[unit]);
}

unsigned int ustrlen(const unsigned short* text) { return FUnicodeStr::StrLen(text); }

unsigned short* ustrcpy(unsigned short* destination, const unsigned short* source) {
    // Copies the final 0 as well, so the destination needs room for ustrlen(source) + 1 units.
    std::copy_n(source, ustrlen(source) + 1, destination);
    return destination;
}

void utoastr(const unsigned short* source, char* destination, int size) {
    if (size <= 0) return;
    // Stopping at 1 keeps a byte for the final 0: with size 4, "abcdef" becomes "abc".
    for (; size > 1 && *source; --size) *destination++ = Narrow(*source++, 128);
    *destination = 0;
}
