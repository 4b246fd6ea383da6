#include "shr/plainmask.h"

#include <cmath>

#include "shr/decimalparts.h"

namespace shr {

namespace {

constexpr int most_digits = 19;  // that always fit 64 bits
constexpr std::uint64_t largest = static_cast<std::uint64_t>(power_of_ten[most_digits]);

constexpr auto short_powers = [] {
    std::array<std::uint64_t, most_digits + 1> table{};
    for (int i = 0; i <= most_digits; ++i) table[i] = static_cast<std::uint64_t>(power_of_ten[i]);
    return table;
}();

// Rounds half away from zero. Places that the number doesn't have are written as zeros.
void round_to(plain_number& number, int places) {
    const int dropped = number.scale - places;
    if (dropped <= 0) return;
    const std::uint64_t unit = short_powers[dropped];
    number.digits = (number.digits + unit / 2) / unit;
    number.scale = places;
}

}  // namespace

plain_mask find_plain_mask(const char16_t* mask) {
    const auto is_digit = [](char16_t unit) { return unit == u'0' || unit == u'#'; };
    constexpr int most = 9;
    plain_mask found;
    int whole = 0, places = 0;
    for (; is_digit(*mask) || (*mask == u',' && whole && is_digit(mask[1])); ++mask) {
        if (*mask == u',') found.is_grouped = true;
        if (is_digit(*mask)) ++whole;
        if (*mask == u'0' || found.least_whole) found.least_whole += *mask != u',';
    }
    if (*mask == u'.')
        for (++mask; *mask == u'0'; ++mask) ++places;
    found.places = static_cast<std::uint8_t>(places);
    found.is_plain = whole && !*mask && mask[-1] != u'.' && whole <= most && places <= most;
    return found.is_plain ? found : plain_mask();
}

bool take_plain(plain_number& taken, std::int64_t value) {
    const auto bits = static_cast<std::uint64_t>(value);
    taken = {value < 0 ? 0 - bits : bits, 0, value < 0};
    return taken.digits < largest;
}
bool take_plain(plain_number& taken, const shr_dec& value) {
    const decimal_parts parts = take_apart(&value);
    taken = {static_cast<std::uint64_t>(parts.magnitude), parts.scale, parts.negative};
    return parts.magnitude < largest;
}
bool take_plain(plain_number& taken, double value) {
    // The text of a larger number, which masks round, may have more digits than its decimal.
    constexpr double end = 1e15;
    shr_dec exact;
    return std::fabs(value) < end && shr_dec_from_double(&exact, value) && take_plain(taken, exact);
}

char16_t* write_plain(char16_t* end, plain_mask mask, plain_number number, const country& signs) {
    if (number.scale - mask.places > most_digits) return nullptr;
    round_to(number, mask.places);
    const bool has_sign = number.is_negative && number.digits;
    const auto put_digit = [&] {
        *--end = static_cast<char16_t>(u'0' + number.digits % 10);
        number.digits /= 10;
    };
    for (int place = mask.places; place > 0; --place)
        if (place > number.scale)
            *--end = u'0';
        else
            put_digit();
    if (mask.places) *--end = signs.point;
    for (int count = 0; number.digits || count < mask.least_whole; ++count) {
        if (mask.is_grouped && count && count % 3 == 0) *--end = signs.group;
        put_digit();
    }
    if (has_sign) *--end = u'-';
    return end;
}

}  // namespace shr
