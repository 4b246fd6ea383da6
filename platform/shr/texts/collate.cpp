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

struct parting {
    std::size_t at;  // the first unit that differs, or the end of both texts
    bool is_ascii;   // whether the texts are ASCII up to `at`
};

// Compares the first unit alone, then eight at a time.
parting find_parting(const char16_t* a, const char16_t* b) {
    if (*a != *b) return {0, true};
    std::size_t same = 0;
    unsigned beyond_ascii = 0;
#if OV_READS_BEHIND_TEXTS
    auto bytes_where = [](__m128i units, __m128i others) {
        return static_cast<unsigned>(_mm_movemask_epi8(_mm_cmpeq_epi16(units, others)));
    };
    const __m128i zero = _mm_setzero_si128(), high = _mm_set1_epi16(static_cast<short>(-int{shr::ascii_end}));
    for (; !shr::may_leave_page(a + same) && !shr::may_leave_page(b + same);
         same += sizeof(__m128i) / sizeof *a) {
        const __m128i left = _mm_loadu_si128(reinterpret_cast<const __m128i*>(a + same)),
                      right = _mm_loadu_si128(reinterpret_cast<const __m128i*>(b + same));
        const unsigned all = 0xFFFF, stops = (bytes_where(left, right) ^ all) | bytes_where(left, zero),
                       others = bytes_where(_mm_and_si128(left, high), zero) ^ all;
        if (stops) {
            const unsigned before = (stops & -stops) - 1;
            return {same + static_cast<unsigned>(std::countr_zero(stops)) / sizeof *a,
                    !(beyond_ascii | (others & before))};
        }
        beyond_ascii |= others;
    }
#endif
    for (; a[same] == b[same] && a[same]; ++same) beyond_ascii |= a[same] / shr::ascii_end;
    return {same, !beyond_ascii};
}

int compare(const char16_t* a, const char16_t* b, shr::case_rule rule) {
    if (!a) a = u"";
    if (!b) b = u"";
    int order = shr::tell_order(a, b);
    if (order != shr::undecided) return order;
    const auto [at, is_ascii] = find_parting(a, b);
    if (a[at] == b[at]) return 0;
    // An equal start doesn't matter when all of it is ASCII.
    if (is_ascii) order = shr::compare_ascii(a + at, b + at, rule);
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
