// Linguistic order has levels: the first difference between the letters themselves decides, and only when
// there is none, the first difference in case. Control characters don't count at all. Within ASCII no two
// characters act together, so one pass over both texts finds the answer; a character beyond ASCII may change
// the one before it.
#include "shr/collate.h"

#include <unicode/ucol.h>

#include <string_view>

#include "shr/icu.h"
#include "shr/sametext.h"
#include "shr/text.h"

namespace shr {
namespace {

bool is_ascii(int unit) { return unit < 0x80; }

// Opened at first use and never closed. Comparing changes nothing in it, so all threads share it.
const UCollator* open_collator(UCollationStrength strength) {
    const auto open = ICU_FUNCTION(ucol_open);
    const auto set_strength = ICU_FUNCTION(ucol_setStrength);
    UErrorCode status = U_ZERO_ERROR;
    UCollator* collator = open && set_strength ? open("en_US", &status) : nullptr;
    if (!collator || U_FAILURE(status)) return nullptr;
    set_strength(collator, strength);
    return collator;
}

}  // namespace

int compare_ascii(const char16_t* a, const char16_t* b, case_rule rule) {
    int by_case = 0;
    for (;;) {
        if (!is_ascii(*a | *b)) return undecided;
        const int left = ranks[*a], right = ranks[*b];
        if (left == right && left) {
            if (*a != *b && !by_case) by_case = *a > *b ? -1 : 1;
            a++, b++;
        } else if (!left && *a) {
            a++;
        } else if (!right && *b) {
            b++;
        } else if (left == right) {
            return rule == case_rule::counts ? by_case : 0;
        } else {
            if ((*a && !is_ascii(a[1])) || (*b && !is_ascii(b[1]))) return undecided;
            return left < right ? -1 : 1;
        }
    }
}

int compare_by_icu(const char16_t* a, const char16_t* b, case_rule rule) {
    static const UCollator* const exact = open_collator(UCOL_TERTIARY);
    static const UCollator* const without_case = open_collator(UCOL_SECONDARY);
    static const auto compare = ICU_FUNCTION(ucol_strcoll);
    const UCollator* collator = rule == case_rule::counts ? exact : without_case;
    // Without ICU or its data the code units decide.
    if (!collator || !compare) return std::u16string_view(a).compare(b);
    return compare(collator, a, -1, b, -1);
}

}  // namespace shr

namespace {

int compare(const char16_t* a, const char16_t* b, shr::case_rule rule) {
    if (!a) a = u"";
    if (!b) b = u"";
    int order = shr::tell_order(a, b);
    if (order == shr::undecided) order = shr::compare_ascii(a, b, rule);
    return order != shr::undecided ? order : shr::compare_by_icu(a, b, rule);
}

}  // namespace

int shr_text_compare(const char16_t* a, const char16_t* b) { return compare(a, b, shr::case_rule::counts); }

int shr_text_compare_no_case(const char16_t* a, const char16_t* b) {
    return compare(a, b, shr::case_rule::ignored);
}

int shr_string_compare(char16_t a, char16_t b) {
    const char16_t left[] = {a, 0}, right[] = {b, 0};
    return shr_text_compare(left, right);
}
