// The months from January 1900 to December 2299, by their numbers: what counts dates without dividing.
#pragma once

#include <array>
#include <cstdint>

namespace shr {

inline constexpr std::uint32_t months_with_start = 400 * 12;
// The day of the week that the day before each month is, 0 for Sunday.
extern const std::array<std::uint8_t, months_with_start> day_numbers_before;
// How many days have passed since 1900-01-01, with the end as the last one.
extern const std::array<std::int32_t, months_with_start + 1> days_before_months;
inline constexpr std::int32_t days_with_month = 146097;

// The month that such a day lies in is this one, or the next one if that has begun.
inline constexpr std::uint32_t months_per_day = 2153, months_per_day_shift = 16;

}  // namespace shr
