// Dates and times of 12 bytes.
#pragma once

#include <cstdint>

struct shr_datetime {
    std::uint32_t microsecond;
    std::int16_t year;   // less 1900
    std::uint8_t month;  // less 1
    std::uint8_t day;    // 1 to 31; 0 in a time alone
    std::uint8_t hour;
    std::uint8_t minute;
    std::uint8_t second;
    std::uint8_t spare;
};
static_assert(sizeof(shr_datetime) == 12);
