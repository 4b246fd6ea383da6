// Tables for the months from January 1900 to December 2299, with which dates are counted without dividing.
#pragma once

#include <array>
#include <cstdint>

namespace shr {

inline constexpr std::uint32_t months_with_start = 400 * 12;
// The weekday of the day before each month, 0 for Sunday.
extern const std::array<std::uint8_t, months_with_start> day_numbers_before;
// The number of days from 1900-01-01 to the first of each month; the last entry is the end of the range.
extern const std::array<std::int32_t, months_with_start + 1> days_before_months;
inline constexpr std::int32_t days_with_month = 146097;

// The month of a day is days * months_per_day >> months_per_day_shift, or the month after that.
inline constexpr std::uint32_t months_per_day = 2153, months_per_day_shift = 16;

}  // namespace shr
