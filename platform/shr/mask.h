// Display masks: how a number, a date, a time or a text is to look. A mask is compiled once and then given to
// shr_format_double, shr_format_longlong, shr_format_decimal, shr_format_datetime or shr_format_string.
//
//     mask    = section { ";" section }
//     section = { field | keyword | "\" character | '"' characters '"' | "'" characters "'" | character }
//
// What is no field and no keyword stands in the result as it is. Letters of fields and keywords may be large
// or small. Signs, names and the order of a date are those of the country (country.h) for which the mask is
// compiled; the lists below show those of plain_country.
//
// Numbers have up to four sections: positive, negative, zero, null. A number whose section is missing or
// empty takes the first, behind a "-" when it is negative. It is rounded half away from zero, in the digits
// that it has without a mask. A number that rounds to zero takes the section for zero.
//
//     0 #        a digit; # leaves out a zero at the front or the end. The first takes all digits before it.
//     .          before a digit: the decimal point, left out when no place is shown
//     ,          between digits before the point: groups of three
//     %          itself; the number is shown 100 times as large
//     E+0 E-0    behind the digits: the exponent with at least so many digits, with + or only with -
//     [GENERAL]  the number as without a mask (number.h), in a section without digits
//
// Dates and times have two sections: the value, and a text without fields for null.
//
//     d dd ddd dddd    5  05  Sat  Saturday
//     m mm mmm mmmm    3  03  Mar  March; m and mm are the minute behind an hour or before a second
//     yy yyyy          26  2026
//     h hh  s ss       hour, second
//     f to ffffff      the first digits of the second's fraction
//     AM/PM A/P        the half of the day, in the case of the "A"; hours then count from 1 to 12
//     [SHORTDATE]      yyyy-mm-dd, dd.mm.yyyy or mm/dd/yyyy; [GENERAL] means the same
//     [LONGDATE]       dddd, mmmm d, yyyy
//     [TIME]           hh:mm:ss
//
// Texts have the same two sections.
//
//     @                the next character, if there is one; the last @ takes all the rest
//     [GENERAL]        the same as @
//
// Without a section for null, null is the empty text. A mask is wrong when a quote or bracket stays open, it
// ends in "\", has an unknown keyword, too many sections, too long a field, a second point, digits behind the
// exponent or beside [GENERAL], one of the characters U+FDD0 to U+FDEF, or does not fit.
#pragma once

#include <cstdint>

#include "shr/country.h"

// The usual size in units of a buffer for a compiled mask, and for a formatted number or date.
constexpr std::uint32_t shr_mask_size = 512;

// The size counts units. Returns 0, or 1 for a wrong mask, which then writes nothing. The flag is ignored.
int shr_format_compile_number(char16_t* compiled, const char16_t* mask, std::uint32_t size, int flag,
                              const shr::country& country);
int shr_format_compile_datetime(char16_t* compiled, const char16_t* mask, std::uint32_t size,
                                const shr::country& country);
int shr_format_compile_string(char16_t* compiled, const char16_t* mask, std::uint32_t size);

// Cuts the text to `size` units with the terminating 0. Returns its length, at most that of mask and value
// together.
std::uint32_t shr_format_string(char16_t* text, std::uint32_t size, const char16_t* mask,
                                const char16_t* value, int null);
