/*
 * Implements a byte string on top of std::string, plus a parser for decimal numbers. Searches run
 * on the std::string and pass through Position, which turns npos into -1; those that ignore case
 * first lower copies of both sides, so the stored text stays as it is. Left and Right are both cut
 * by Mid, and both ways of formatting end in FormatV.
 */
#include "Library/lib_Strings/Src/FString.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <string_view>

namespace {

char Lower(char byte) { return byte >= 'A' && byte <= 'Z' ? static_cast<char>(byte + 32) : byte; }
char Upper(char byte) { return byte >= 'a' && byte <= 'z' ? static_cast<char>(byte - 32) : byte; }

std::string Lower(std::string_view text) {
    std::string lower(text);
    std::transform(lower.begin(), lower.end(), lower.begin(), [](char byte) { return Lower(byte); });
    return lower;
}

int Position(size_t found) { return found == std::string::npos ? -1 : static_cast<int>(found); }

}  // namespace

FString::FString(const char* text) {
    for (; text && *text; ++text) {
        // Skipping the first of two percent signs leaves the second to be appended: "100%%"
        // becomes "100%". Assignment and += copy the text without this step.
        if (text[0] == '%' && text[1] == '%') ++text;
        m_Text += *text;
    }
}

void FString::Format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    FormatV(format, arguments);
    va_end(arguments);
}

void FString::FormatV(const char* format, va_list arguments) {
    char text[10000];
    int length = vsnprintf(text, sizeof text, format, arguments);
    // The text goes through a local buffer, so an argument may point into this string; a negative
    // length means a failed conversion and gives an empty text.
    m_Text = length < 0 ? "" : text;
}

FString& FString::operator=(const char* text) {
    m_Text = text ? std::string(text) : std::string();
    return *this;
}

FString& FString::operator+=(const char* text) {
    if (text) m_Text += text;
    return *this;
}

FString& FString::operator+=(char byte) {
    if (byte) m_Text += byte;
    return *this;
}

FString operator+(const FString& left, const char* right) {
    FString sum = left;
    return sum += right;
}

char* FString::GetBuffer(int size) {
    m_Text.reserve(static_cast<size_t>(std::max(size, 0)));
    return m_Text.data();
}

// A negative index becomes a huge size_t, so at() throws for it as well.
signed char FString::GetAt(int index) const { return static_cast<signed char>(m_Text.at(static_cast<size_t>(index))); }

int FString::Compare(const char* text) const { return strcmp(m_Text.c_str(), text); }
int FString::CompareNoCase(const char* text) const { return strcmp(Lower(m_Text).c_str(), Lower(text).c_str()); }
int FString::Find(const char* needle) const { return Position(m_Text.find(needle)); }
// A needle of 0 gives 0 here and the length in ReverseFind, the same as an empty text needle.
int FString::Find(char needle) const { return needle ? Position(m_Text.find(needle)) : 0; }
int FString::ReverseFind(const char* needle) const { return Position(m_Text.rfind(needle)); }
int FString::ReverseFind(char needle) const { return needle ? Position(m_Text.rfind(needle)) : GetLength(); }
int FString::ReverseFindNoCase(const char* needle) const { return Position(Lower(m_Text).rfind(Lower(needle))); }
int FString::FindOneOf(const char* set) const { return Position(m_Text.find_first_of(set)); }

FString FString::Left(int count) const { return Mid(0, count); }
FString FString::Right(int count) const { return Mid(std::max(GetLength() - count, 0), count); }

FString FString::Mid(int first, int count) const {
    FString part;
    // A count of -1 turns into the largest size_t and takes the rest of the text; a start beyond
    // the end, or a negative one, gives an empty part.
    part.m_Text = m_Text.substr(std::min(static_cast<size_t>(first), m_Text.size()), static_cast<size_t>(count));
    return part;
}

FString FString::SpanExcluding(const char* set) const {
    FString part;
    part.m_Text = m_Text.substr(0, m_Text.find_first_of(set));
    return part;
}

void FString::MakeLower() { m_Text = Lower(m_Text); }

void FString::MakeUpper() {
    std::transform(m_Text.begin(), m_Text.end(), m_Text.begin(), [](char byte) { return Upper(byte); });
}

double QEL_atof(const char* text) {
    auto isDigit = [](char byte) { return byte >= '0' && byte <= '9'; };
    auto isMark = [](char byte) { return byte == '.' || byte == ','; };
    auto skipSign = [&text] { return *text == '+' || *text == '-' ? *text++ == '-' : false; };

    while (*text == ' ') ++text;
    double sign = skipSign() ? -1.0 : 1.0;
    if (!isDigit(*text) && !isMark(*text)) return 0.0;

    // For "-12,5e1" the integer part is 12, the fraction 5 * 0.1 = 0.5 and the factor 10, so the
    // result is -125.
    double integer = 0.0, fraction = 0.0, scale = 0.1;
    for (; isDigit(*text); ++text) integer = integer * 10.0 + (*text - '0');
    if (isMark(*text)) {
        for (++text; isDigit(*text); ++text) {
            fraction += (*text - '0') * scale;
            scale /= 10.0;
        }
    }
    double number = integer + fraction;
    if (*text != 'e' && *text != 'E') return sign * number;

    ++text;
    double step = skipSign() ? 0.1 : 10.0;
    unsigned int exponent = 0;  // wraps; what then reads as negative counts as none
    for (; isDigit(*text); ++text) exponent = exponent * 10 + static_cast<unsigned int>(*text - '0');
    double factor = 1.0;
    // Stopping at 0 or infinity keeps a huge exponent from running through billions of steps.
    for (int left = static_cast<int>(exponent); left > 0 && factor != 0.0 && !std::isinf(factor); --left)
        factor *= step;
    double result = sign * (number * factor);
    // "0e999" multiplies 0 by infinity, which is no number; it reads as 0.
    return std::isnan(result) ? 0.0 : result;
}
