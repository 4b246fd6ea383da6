// Display masks: how a number, a date, a time or a text is to look. A mask is compiled once and then given to
// shr_format_double, shr_format_longlong, shr_format_decimal, shr_format_datetime or shr_format_string.
//
//     mask    = section { ";" section }
//     section = { field | keyword | "\" character | '"' characters '"' | "'" characters "'" | character }
//
// What is no field and no keyword stands in the result as it is. Letters of fields and keywords may be large
// or small. The caller that compiles a mask names the country (country.h) whose signs, names and order of a
// date it shows; what stands below is that of the plain one.
//
// Numbers have up to four sections: positive, negative, zero, null. A number whose section is missing or
// empty takes the first, behind a "-" when it is negative. It is rounded half away from zero, as its usual
// text reads; what rounds to zero is zero.
//
//     0 #        a digit; # leaves out a zero at the front or the end. The first takes all further digits.
//     .          before a digit: the point, left out when no place is shown
//     ,          between digits before the point: groups of three
//     %          itself, and the number counts in hundredths
//     E+0 E-0    behind the digits: the exponent with at least so many digits, with + or only with -
//     [GENERAL]  the usual text of number.h, in a section without digits
//
// Dates and times have two sections: the value, and a text without fields for null.
//
//     d dd ddd dddd    5  05  Sat  Saturday
//     m mm mmm mmmm    3  03  Mar  March; m and mm are the minute behind an hour or before a second
//     yy yyyy          26  2026
//     h hh  s ss       hour, second
//     f to ffffff      the first digits of the second's fraction
//     AM/PM A/P        the half of the day, in the case of the "A"; hours then count from 1 to 12
//     [SHORTDATE]      yyyy-mm-dd, dd.mm.yyyy or mm/dd/yyyy, and so is [GENERAL]
//     [LONGDATE]       dddd, mmmm d, yyyy
//     [TIME]           hh:mm:ss
//
// Texts have the same two sections.
//
//     @                the next character, if there is one; the last takes all the rest. So does [GENERAL].
//
// Null without a section for it is the empty text. A mask is wrong when a quote or bracket stays open, it
// ends in "\", has an unknown keyword, too many sections, too long a field, a second point, digits behind the
// exponent or beside [GENERAL], one of the characters U+FDD0 to U+FDEF, or does not fit.
#pragma once

#include <cstddef>
#include <cstdint>

#include "shr/country.h"

// Units that a compiled mask is usually given, and a formatted number or date.
constexpr std::uint32_t shr_mask_size = 512;

// The size counts units. 0 when the mask is compiled; a wrong one gives 1 and a mask that writes nothing. The
// flag means nothing here.
int shr_format_compile_number(char16_t* compiled, const char16_t* mask, std::uint32_t size, int flag,
                              const shr::country& country);
int shr_format_compile_datetime(char16_t* compiled, const char16_t* mask, std::uint32_t size,
                                const shr::country& country);
int shr_format_compile_string(char16_t* compiled, const char16_t* mask, std::uint32_t size);

// The size counts units with the ending 0; longer text is cut; the result is the text's length. It is never
// longer than the mask and the value together.
std::uint32_t shr_format_string(char16_t* text, std::uint32_t size, const char16_t* mask,
                                const char16_t* value, int null);
