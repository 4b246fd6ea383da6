// Masks that most numbers are shown through: 000, 0.00, #,##0.00 and the like, which have one section of
// digits, groups and zeros behind a point. A number whose digits fit one word is written through them without
// being made a text first, and looks as mask.h says.
#pragma once

#include <cstdint>

#include "shr/country.h"
#include "shr/decimal.h"

namespace shr {

struct plain_mask {
    bool is_plain = false, is_grouped = false;
    std::uint8_t least_whole = 0, places = 0;  // digits that are always there
};
// Other masks are not plain.
plain_mask find_plain_mask(const char16_t* mask);

// The size of a number: digits / 10^scale.
struct plain_number {
    std::uint64_t digits = 0;
    int scale = 0;
    bool is_negative = false;
};
// False for numbers that are no such ones.
bool take_plain(plain_number& taken, const shr_dec& value);
bool take_plain(plain_number& taken, double value);
bool take_plain(plain_number& taken, std::int64_t value);

constexpr int plain_text_size = 64;
// Writes up to the end of so many units, and gives the first one. Null for what needs more than one word on
// the way.
char16_t* write_plain(char16_t* end, plain_mask mask, plain_number number, const country& signs);

}  // namespace shr
