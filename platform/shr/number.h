// Number text: one grammar for reading and writing.
//
//     number   = { blank } [ "+" | "-" ] digits [ exponent ] { blank }
//     digits   = whole [ "." { digit } ] | "." digit { digit }
//     whole    = digit { digit } | digit but 0 [ digit [ digit ] ] "," three digits { "," three digits }
//     exponent = ( "e" | "E" ) [ "+" | "-" ] digit { digit }
//     blank    = space | tab | line end | no-break space
//
// Written are a "-" for negative numbers, digits without groups, and a "." with places when there are any. A
// double is written with the shortest digits that read back to the same number, in plain form from 0.000001
// to below 1e21, else with an exponent: 0.1, 1234.5, 1e+21, 1.5e-7. Infinities and what is no number are
// written as the words "Infinity", "-Infinity" and "NaN", which are not read.
#pragma once

#include <cstdint>

#include "shr/decimal.h"

// True when the whole text is one number. A null text is none.
bool shr_is_number(const char16_t* text);

// These read the number that a text begins with, and give 0 when there is none. Whole numbers lose the
// fraction; out of range they become the nearest number of their type.
double shr_text_to_double(const char16_t* text);
std::int64_t shr_text_to_longlong(const char16_t* text);
std::int32_t shr_text_to_long(const char16_t* text);

// The size in units of a buffer for any number text written here, with the terminating 0.
constexpr std::uint32_t shr_number_text_size = 40;

// These cut the text to `size` units with the terminating 0 and return its length. The mask is one that
// mask.h has compiled; without it the number is written as above. The mode shr_format_null stands for a null
// value, which is the empty text without a mask.
constexpr int shr_format_value = 4;
constexpr int shr_format_null = 5;
std::uint32_t shr_format_double(char16_t* text, std::uint32_t size, const char16_t* mask, double value,
                                int mode);
std::uint32_t shr_format_longlong(char16_t* text, std::uint32_t size, const char16_t* mask,
                                  std::int64_t value, int mode);
std::uint32_t shr_format_decimal(char16_t* text, std::uint32_t size, const char16_t* mask,
                                 const shr_dec* value, int mode);
