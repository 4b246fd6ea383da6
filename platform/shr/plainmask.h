// Masks that only ask for digits, such as "0.00", "#,##0" and "000000" (mask.h): nearly all masks of numbers.
// They need no compiling, and numbers that fit 64 bits go through them at once.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "shr/smalldecimal.h"

namespace shr {

struct plain_mask {
    static constexpr int most_whole = 20;
    // Grouped, with a sign and a point.
    using text = char16_t[most_whole + most_whole / 3 + small_decimal::max_scale + 2];

    std::uint8_t least_whole = 0, places = 0;
    bool is_grouped = false;
    std::uint8_t unused = 0;

    // Nothing for other masks.
    static std::optional<plain_mask> read(const char16_t* at) {
        const auto is_digit = [](char16_t unit) { return unit == u'0' || unit == u'#'; };
        plain_mask made;
        int whole = 0, spare = 0;
        for (; is_digit(*at) || (*at == u',' && whole && is_digit(at[-1]) && is_digit(at[1])); ++at) {
            made.is_grouped |= *at == u',';
            if (*at == u',') continue;
            spare += *at == u'#' && spare == whole;
            ++whole;
        }
        made.least_whole = static_cast<std::uint8_t>(whole - spare);
        if (*at == u'.' && at[1] == u'0')
            for (++at; *at == u'0' && made.places < small_decimal::max_scale; ++at) ++made.places;
        return *at || !(whole + made.places) || whole > most_whole ? std::nullopt : std::optional(made);
    }

    // The digits of a number that has as many places as the mask.
    std::u16string_view write(std::int64_t digits, text& to) const {
        char16_t *const end = to + std::size(to), *first = end;
        std::uint64_t rest =
            digits < 0 ? 0 - static_cast<std::uint64_t>(digits) : static_cast<std::uint64_t>(digits);
        const auto put_digit = [&] {
            *--first = static_cast<char16_t>(u'0' + rest % 10);
            rest /= 10;
        };
        for (int i = 0; i < places; ++i) put_digit();
        if (places) *--first = u'.';
        for (int i = 0; rest || i < least_whole; ++i) {
            if (is_grouped && i && i % 3 == 0) *--first = u',';
            put_digit();
        }
        if (digits < 0) *--first = u'-';
        return {first, end};
    }
};
static_assert(sizeof(plain_mask) == sizeof(std::int32_t));

}  // namespace shr
