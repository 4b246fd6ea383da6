// UTF-16 text: length, case, order, search and encodings.
//
// Case mapping goes character by character and keeps the length; it knows no language. Order is linguistic,
// not by code units: a, B, c; "résumé" between "resume" and "resumes". Equal and plain ASCII texts are
// compared here, all others by ICU, with the same outcome. A null text counts as the empty one, unless a
// function says otherwise.
#pragma once

#include <cstddef>
#include <cstdint>

#include "shr/heap.h"

std::uint32_t shr_text_length(const char16_t* text);

char16_t shr_fold_case_unicode(char16_t unit);
// Returns the unit that stands for all cases of a letter in comparisons without regard to case.
inline char16_t shr_fold_case(char16_t unit) {
    if (unit < 0x80) return unit >= u'A' && unit <= u'Z' ? static_cast<char16_t>(unit + 32) : unit;
    return shr_fold_case_unicode(unit);
}
// Change the text in place and return it.
char16_t* shr_text_upper(char16_t* text);
char16_t* shr_text_lower(char16_t* text);

// Linguistic order: return -1, 0 or 1. Case decides last, small letters first, or not at all.
int shr_text_compare(const char16_t* a, const char16_t* b);
int shr_text_compare_no_case(const char16_t* a, const char16_t* b);
// Compares two characters in linguistic order.
int shr_string_compare(char16_t a, char16_t b);
// Equality of names: unit by unit, without regard to case.
bool shr_text_same_name(const char16_t* a, const char16_t* b);

// Returns the first place of the unit, or null.
const char16_t* shr_find_char(const char16_t* text, char16_t sought);

// Encodings. The converters take a length, so 0 is a character like others, and write no terminating 0. They
// return the length of the whole result, and write as much of it as there is room for, never half a
// character; without a destination they only count. What is malformed, or does not exist in the target,
// becomes U+FFFD or "?".
std::size_t shr_wide_to_utf8(char* result, std::size_t room, const char16_t* text, std::size_t length);
std::size_t shr_utf8_to_wide(char16_t* result, std::size_t room, const char* bytes, std::size_t length);
// ANSI is the code page of the user's locale, see ansi.h.
std::size_t shr_ansi_to_wide_n(char16_t* result, std::size_t room, const char* bytes, std::size_t length);
// Convert by the Windows number of a code page, 0 for ANSI. Return false when the page is unknown or memory
// runs out; the length goes to `written`.
[[nodiscard]] bool shr_wide_to_code_page(std::uint32_t page, char* result, std::size_t room,
                                         const char16_t* text, std::size_t length, std::size_t* written);
[[nodiscard]] bool shr_code_page_to_wide(std::uint32_t page, char16_t* result, std::size_t room,
                                         const char* bytes, std::size_t length, std::size_t* written);
