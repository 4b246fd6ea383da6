#include "com/decimals.h"

#include <algorithm>

#include "com/rounding.h"

namespace com {

namespace {

constexpr unsigned largest_scale = 28;

}  // namespace

std::optional<DECIMAL> to_automation(const shr_dec& value) {
    const auto [digits, all_places, is_negative] = shr::take_apart(&value);
    const auto scale = static_cast<unsigned>(all_places);
    for (unsigned places = std::min(scale, largest_scale);; --places) {
        const i128 magnitude = rounded(static_cast<i128>(digits), scale, places);
        const std::uint8_t sign = is_negative && magnitude ? 0x80 : 0;
        if (magnitude >> 96 == 0)
            return DECIMAL{0, static_cast<std::uint8_t>(places), sign,
                           static_cast<std::uint32_t>(magnitude >> 64),
                           static_cast<std::uint64_t>(magnitude)};
        if (places == 0) return std::nullopt;
    }
}

std::optional<shr_dec> to_decimal(const DECIMAL& value) {
    if (value.scale > largest_scale) return std::nullopt;
    const i128 magnitude = i128{value.Hi32} << 64 | value.Lo64;
    shr_dec result;
    shr::exact_decimal::put_together(result, {value.sign ? -magnitude : magnitude, value.scale});
    return result;
}

}  // namespace com
