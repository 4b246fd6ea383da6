// Tests for texts written from right to left. Those for Arabic and for Hebrew accept the letters of both.
#include "shr/textview.h"
#include "sysfunc/arguments.h"

using namespace sysfunc;

namespace {

bool is_letter_or_digit(char16_t unit) { return shr_char_script(unit) || (unit >= u'0' && unit <= u'9'); }

template <typename Test>
std::uint32_t give_test(COB_THIS* session, std::uint32_t count, Test test) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_boolean);
    return give_boolean(session, test(text));
}

bool begins(std::u16string_view text) { return !text.empty() && shr_char_script(text.front()); }
bool has_all(std::u16string_view text) { return std::all_of(text.begin(), text.end(), shr_char_script); }
bool has_all_or_digits(std::u16string_view text) {
    return std::all_of(text.begin(), text.end(), is_letter_or_digit);
}
bool has_any(std::u16string_view text) { return std::any_of(text.begin(), text.end(), shr_char_script); }

}  // namespace

#define LETTER_TEST(name, test)                                            \
    OV_EXPORT std::uint32_t name(COB_THIS* session, std::uint32_t count) { \
        return give_test(session, count, test);                            \
    }
LETTER_TEST(fnIsArabic, begins)
LETTER_TEST(fnIsHebrew, begins)
LETTER_TEST(fnIsAllArabic, has_all)
LETTER_TEST(fnIsAllHebrew, has_all)
LETTER_TEST(fnIsArabicAndNumbers, has_all_or_digits)
LETTER_TEST(fnIsHebrewAndNumbers, has_all_or_digits)
LETTER_TEST(fnAnyArabic, has_any)
LETTER_TEST(fnAnyHebrew, has_any)
