/*
 * Turns the texts of a property list into typed values and back. A getter looks up the first pair
 * of a name and parses its text; ReadValue joins these two steps for numbers, colours, rectangles
 * and points, while strings and booleans use FindValue directly. A setter formats its value and
 * hands it to SetStrPropValue, the one place here that changes the list. Getters and setters must
 * agree on the text form, because a value is kept only as text.
 */
#include <algorithm>
#include <string>

#include "Library/lib_Strings/Src/FPropTree.h"
#include "Library/lib_Strings/Src/FString.h"
#include "Library/lib_Util/Src/FRect.h"

namespace {

// Matching is exact, so a spelling such as "tRUE" is in neither table and gives the default. "T"
// and "F" must stay, since SetBoolPropValue writes them.
constexpr const char* kTrueWords[] = {"TRUE", "True", "T", "true", "t",  "YES", "Yes",
                                      "Y",    "yes",  "y", "ON",   "On", "on",  "1"};
constexpr const char* kFalseWords[] = {"FALSE", "False", "F", "false", "f",   "NO",  "No",
                                       "N",     "no",    "n", "OFF",   "Off", "off", "0"};

bool IsDigit(unsigned int unit) { return unit >= '0' && unit <= '9'; }

// Walks over a list of numbers.
struct NumberReader {
    const unsigned short* at;

    void SkipBlanks() {
        while (*at == ' ' || *at == '\t') ++at;
    }
    bool Comma() {
        SkipBlanks();
        return *at == ',' && at++;
    }
    unsigned int Number() {  // 0 when there is none
        unsigned int number = 0;
        for (; IsDigit(*at); ++at) number = number * 10 + (*at - '0');
        return number;
    }
    int SignedNumber() {
        SkipBlanks();
        bool negative = *at == '-';
        if (negative || *at == '+') ++at;
        unsigned int number = Number();
        // Negating before the cast keeps the arithmetic unsigned: for "-5", 0 - 5 wraps to
        // 4294967291, which becomes -5 as an int.
        return static_cast<int>(negative ? 0 - number : number);
    }
};

// The value of the first pair of that name, or null. Sets `found` to whether it is there.
const FUnicodeStr* FindValue(const FPropList& list, const FUnicodeStr& name, bool* found) {
    FPropPair* pair = list.GetPropPair(name);
    if (found) *found = pair;
    return pair ? &pair->GetValue() : nullptr;
}

bool ReadColor(const FUnicodeStr& text, FUiColor& color) {
    const unsigned short* units = text;
    // ByteFrom2Hex can only clear `valid`, so it starts with the test of the '#' and one check at
    // the end covers the whole text. "#FF8000" gives 255, 128, 0 and, having no alpha digits,
    // alpha 255.
    bool hasAlpha = text.StrLen() == 9, valid = units[0] == '#';
    if (!hasAlpha && text.StrLen() != 7) return false;
    color.red = ByteFrom2Hex(units + 1, valid);
    color.green = ByteFrom2Hex(units + 3, valid);
    color.blue = ByteFrom2Hex(units + 5, valid);
    color.alpha = hasAlpha ? ByteFrom2Hex(units + 7, valid) : 255;
    return valid;
}

bool ReadRect(const FUnicodeStr& text, FRect& rect) {  // the text holds the last column and row
    NumberReader reader{text};
    unsigned int numbers[4] = {};
    for (int i = 0; i < 4; ++i) {
        if (i > 0 && !reader.Comma()) return false;
        reader.SkipBlanks();
        // The third and fourth numbers grow by 1, from the last column and row to the edge just
        // past them: "10, 20, 109, 59" calls Set with 10, 20, 110, 60.
        numbers[i] = reader.Number() + (i >= 2);
    }
    rect.Set(static_cast<int>(numbers[0]), static_cast<int>(numbers[1]), static_cast<int>(numbers[2]),
             static_cast<int>(numbers[3]));
    return true;
}

bool ReadPoint(const FUnicodeStr& text, FPoint& point) {
    NumberReader reader{text};
    point.SetX(reader.SignedNumber());
    if (!reader.Comma()) return false;
    point.SetY(reader.SignedNumber());
    return true;
}

// The value that `read` makes of the text, or the default when there is no text or it does not fit.
template <class T>
T ReadValue(const FPropList& list, const FUnicodeStr& name, const T& def, bool* found,
            bool (*read)(const FUnicodeStr&, T&)) {
    const FUnicodeStr* text = FindValue(list, name, nullptr);
    // The reader works on a copy, because it may have written some fields before it fails; those
    // are dropped with the copy.
    T value = def;
    bool fits = text && read(*text, value);
    if (found) *found = fits;
    return fits ? value : def;
}

}  // namespace

int _wtol(const unsigned short* text) {
    unsigned int number = 0;
    bool negative = false;
    // A sign is accepted at any place, and any other byte, a blank included, makes the whole
    // result 0: "-12" gives -12, but "12 " gives 0.
    for (; *text; ++text) {
        unsigned char unit = static_cast<unsigned char>(*text);
        if (unit == '-') {
            negative = true;
        } else if (IsDigit(unit)) {
            number = number * 10 + (unit - '0');
        } else if (unit != '+') {
            return 0;
        }
    }
    return static_cast<int>(negative ? 0 - number : number);
}

// Only digits and capital A to F count. "1F" gives 1 * 16 + 15 = 31; any other unit counts as 0
// and clears `valid`, which is never set to true here.
unsigned char ByteFrom2Hex(const unsigned short* units, bool& valid) {
    auto digit = [&valid](unsigned short unit) {
        if (IsDigit(unit)) return unit - '0';
        if (unit >= 'A' && unit <= 'F') return unit - 'A' + 10;
        valid = false;
        return 0;
    };
    int high = digit(units[0]);
    return static_cast<unsigned char>(high * 16 + digit(units[1]));
}

// Returns a reference to the stored value or to `def` itself, so the caller must keep the pair or
// the default alive while using it.
const FUnicodeStr& FPropList::GetStrPropValue(const FUnicodeStr& name, const FUnicodeStr& def, bool* found) const {
    const FUnicodeStr* text = FindValue(*this, name, found);
    return text ? *text : def;
}

unsigned int FPropList::GetIntPropValue(const FUnicodeStr& name, unsigned int def, bool* found) const {
    return ReadValue<unsigned int>(*this, name, def, found, [](const FUnicodeStr& text, unsigned int& value) {
        // A text that is no number still counts as found, with the value 0; a missing or empty one
        // gives the default.
        value = static_cast<unsigned int>(_wtol(text));
        return !text.IsEmpty();
    });
}

double FPropList::GetFloatPropValue(const FUnicodeStr& name, double def, bool* found) const {
    return ReadValue<double>(*this, name, def, found, [](const FUnicodeStr& text, double& value) {
        char number[512];
        utoastr(text, number, sizeof number);
        value = QEL_atof(number);
        return !text.IsEmpty();
    });
}

FUiColor FPropList::GetColorPropValue(const FUnicodeStr& name, const FUiColor& def, bool* found) const {
    return ReadValue(*this, name, def, found, ReadColor);
}

bool FPropList::GetBoolPropValue(const FUnicodeStr& name, bool def, bool* found) const {
    const FUnicodeStr* text = FindValue(*this, name, found);  // found, too, when it is no known word
    auto is = [text](const char* word) { return *text == word; };
    if (text && std::any_of(std::begin(kTrueWords), std::end(kTrueWords), is)) return true;
    if (text && std::any_of(std::begin(kFalseWords), std::end(kFalseWords), is)) return false;
    return def;
}

FRect FPropList::GetRectPropValue(const FUnicodeStr& name, const FRect& def, bool* found) const {
    return ReadValue(*this, name, def, found, ReadRect);
}

FPoint FPropList::GetPointPropValue(const FUnicodeStr& name, const FPoint& def, bool* found) const {
    return ReadValue(*this, name, def, found, ReadPoint);
}

void FPropList::SetStrPropValue(const FUnicodeStr& name, const FUnicodeStr& value) {
    bool set = false;
    // Walks the whole list, since several pairs may bear the name; a new one is added only when
    // none matched.
    for (FPropPair* pair = m_pPropPairs; pair; pair = pair->m_pNext) {
        if (!pair->IsName(name)) continue;
        pair->m_usValue = value;
        set = true;
    }
    if (!set) AddPropPair(name, value);
}

void FPropList::SetIntPropValue(const FUnicodeStr& name, unsigned int value) {
    FUnicodeStr text;
    // Written as signed, so 4294967295 is stored as "-1"; GetIntPropValue turns that back into the
    // same unsigned value.
    text.Format("%i", static_cast<int>(value));
    SetStrPropValue(name, text);
}

void FPropList::SetFloatPropValue(const FUnicodeStr& name, double value) {
    FUnicodeStr text;
    text.Format("%.4f", value);
    std::replace(text.GetStr(), text.GetStr() + text.StrLen(), static_cast<unsigned short>(','),
                 static_cast<unsigned short>('.'));  // whatever the locale writes
    SetStrPropValue(name, text);
}

void FPropList::SetColorPropValue(const FUnicodeStr& name, const FUiColor& value) {
    FUnicodeStr text;
    text.Format("#%02X%02X%02X%02X", value.red, value.green, value.blue, value.alpha);
    // Full opacity is written in the short form: "#FF8000FF" loses its last two digits, and
    // ReadColor takes the missing alpha as 255.
    if (value.alpha == 255) text.Chop(2);
    SetStrPropValue(name, text);
}

void FPropList::SetBoolPropValue(const FUnicodeStr& name, bool value) { SetStrPropValue(name, value ? "T" : "F"); }

void FPropList::SetRectPropValue(const FUnicodeStr& name, const FRect& value) {
    FUnicodeStr text;
    text.Format("%i, %i, %i, %i", value.GetLeft(), value.GetTop(), value.GetX1(), value.GetY1());
    SetStrPropValue(name, text);
}

void FPropList::SetPointPropValue(const FUnicodeStr& name, const FPoint& value) {
    FUnicodeStr text;
    text.Format("%i, %i", value.GetX(), value.GetY());
    SetStrPropValue(name, text);
}
