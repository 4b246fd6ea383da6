// Tests for texts written from right to left. Those for Arabic and for Hebrew accept the letters of both.
#include "shr/textview.h"
#include "textparts.h"

using namespace sysfunc;

namespace {

// Of the digits, only the ASCII ones from 0 to 9 are named here; other digits pass only if
// shr_char_script accepts them.
bool is_letter_or_digit(char16_t unit) { return shr_char_script(unit) || (unit >= u'0' && unit <= u'9'); }

// The test for an empty text must come first, because front() needs at least one unit.
bool begins(std::u16string_view text) { return !text.empty() && shr_char_script(text.front()); }
// An empty text passes, since all_of finds no unit that fails; begins and has_any return false for
// it.
bool has_all(std::u16string_view text) { return std::all_of(text.begin(), text.end(), shr_char_script); }
bool has_all_or_digits(std::u16string_view text) {
    return std::all_of(text.begin(), text.end(), is_letter_or_digit);
}
bool has_any(std::u16string_view text) { return std::any_of(text.begin(), text.end(), shr_char_script); }

}  // namespace

// give_text_test gives null for a null argument without running the test.
OV_SYSTEM_FUNCTION(fnIsArabic, give_text_test, begins)
OV_SYSTEM_FUNCTION(fnIsHebrew, give_text_test, begins)
OV_SYSTEM_FUNCTION(fnIsAllArabic, give_text_test, has_all)
OV_SYSTEM_FUNCTION(fnIsAllHebrew, give_text_test, has_all)
OV_SYSTEM_FUNCTION(fnIsArabicAndNumbers, give_text_test, has_all_or_digits)
OV_SYSTEM_FUNCTION(fnIsHebrewAndNumbers, give_text_test, has_all_or_digits)
OV_SYSTEM_FUNCTION(fnAnyArabic, give_text_test, has_any)
OV_SYSTEM_FUNCTION(fnAnyHebrew, give_text_test, has_any)
