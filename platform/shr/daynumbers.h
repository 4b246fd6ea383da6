// The day of the week that the day before each month is, 0 for Sunday, from January 1900 on: what finds a
// date's without dividing.
#pragma once

#include <array>
#include <cstdint>

namespace shr {

inline constexpr std::uint32_t months_with_start = 400 * 12;
extern const std::array<std::uint8_t, months_with_start> day_numbers_before;

}  // namespace shr
