// A quick way for the usual masks of numbers: 000, 0.00, #,##0.00 and the like, which have one section of
// digits, groups and zeros behind a point. A number whose digits fit 64 bits is written through them
// directly, without its text, and looks as mask.h says.
#pragma once

#include <cstdint>

#include "shr/country.h"
#include "shr/decimal.h"

namespace shr {

struct plain_mask {
    bool is_plain = false, is_grouped = false;
    std::uint8_t least_whole = 0, places = 0;  // numbers of digits that are always shown
};
// Sets is_plain to false for all other masks.
plain_mask find_plain_mask(const char16_t* mask);

// A number as digits / 10^scale, with its sign apart.
struct plain_number {
    std::uint64_t digits = 0;
    int scale = 0;
    bool is_negative = false;
};
// These return false for values that a plain_number can't hold.
bool take_plain(plain_number& taken, const shr_dec& value);
bool take_plain(plain_number& taken, double value);
bool take_plain(plain_number& taken, std::int64_t value);

constexpr int plain_text_size = 64;
// Writes backwards from the end of a buffer with so many units, and returns the first one. Returns null when
// rounding would need more than 64 bits.
char16_t* write_plain(char16_t* end, plain_mask mask, plain_number number, const country& signs);

}  // namespace shr
