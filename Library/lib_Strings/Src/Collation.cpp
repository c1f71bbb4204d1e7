#include <unicode/ucol.h>
#include <unicode/unorm2.h>

#include <string>

#include "Library/lib_Strings/Src/FUnicodeStr.h"

namespace {

const UCollator* OpenCollator() {
    UErrorCode error = U_ZERO_ERROR;
    UCollator* collator = ucol_open(nullptr, &error);  // for the user's language
    ucol_setAttribute(collator, UCOL_NORMALIZATION_MODE, UCOL_ON, &error);
    return U_SUCCESS(error) ? collator : nullptr;
}

// Characters of full and half width become the usual ones. A collator that ignores width takes a raised 2 for a 2.
std::u16string UsualWidth(FUnicodeStr& text) {
    std::u16string units(text.GetStr(), text.GetStr() + text.StrLen());
    UErrorCode error = U_ZERO_ERROR;
    const UNormalizer2* compatible = unorm2_getNFKCInstance(&error);
    for (char16_t& unit : units) {
        char16_t usual;
        if ((unit == 0x3000 || unit > 0xFF00) && unorm2_getRawDecomposition(compatible, unit, &usual, 1, &error) == 1)
            unit = usual;
    }
    return units;
}

}  // namespace

int FUnicodeStr::CompareFUnicodeStrings(FUnicodeStr& a, FUnicodeStr& b) {
    static const UCollator* const collator = OpenCollator();  // stays to the end of the process
    if (!collator) return 0;
    const std::u16string first = UsualWidth(a), second = UsualWidth(b);
    return ucol_strcoll(collator, first.data(), static_cast<int32_t>(first.size()), second.data(),
                        static_cast<int32_t>(second.size()));
}
