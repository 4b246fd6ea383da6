// Dates as numbers of days, to count with.
#pragma once

#include <algorithm>
#include <chrono>

#include "shr/datetime.h"

namespace gui {

using day = std::chrono::sys_days;
using std::chrono::days;
using std::chrono::months;
using std::chrono::year_month_day;

inline constexpr day first_day{std::chrono::year{1} / 1 / 1}, last_day{std::chrono::year{9999} / 12 / 31};

inline year_month_day fields_of(day which) { return year_month_day{which}; }

inline day day_of(const shr_datetime& record) {
    const year_month_day date{std::chrono::year{record.year + 1900}, std::chrono::month{record.month + 1U},
                              std::chrono::day{record.day}};
    return date.ok() ? std::clamp(day{date}, first_day, last_day) : first_day;
}

// Puts another day into the record, whose time stays.
inline void put(day which, shr_datetime& record) {
    const year_month_day date = fields_of(which);
    record.year = static_cast<std::int16_t>(static_cast<int>(date.year()) - 1900);
    record.month = static_cast<std::uint8_t>(static_cast<unsigned>(date.month()) - 1);
    record.day = static_cast<std::uint8_t>(static_cast<unsigned>(date.day()));
}
inline shr_datetime record_of(day which) {
    shr_datetime record{};
    put(which, record);
    return record;
}

inline day month_of(day which) {
    const year_month_day date = fields_of(which);
    return date.year() / date.month() / 1;
}

// Returns the same day of another month, or that month's last day.
inline day add_months(day which, int count) {
    const year_month_day date = fields_of(which);
    const auto month = date.year() / date.month() + months{count};
    if (month.year() < std::chrono::year{1}) return first_day;
    if (month.year() > std::chrono::year{9999}) return last_day;
    const year_month_day wish = month / date.day();
    return wish.ok() ? day{wish} : day{month / std::chrono::last};
}

inline int months_between(day from, day to) {
    const year_month_day a = fields_of(from), b = fields_of(to);
    return 12 * (static_cast<int>(b.year()) - static_cast<int>(a.year())) +
           static_cast<int>(static_cast<unsigned>(b.month())) -
           static_cast<int>(static_cast<unsigned>(a.month()));
}

// 0 Monday to 6 Sunday.
inline int weekday_of(day which) { return static_cast<int>(std::chrono::weekday{which}.iso_encoding()) - 1; }

// Returns the number of the week that begins on this day, in the year that most of its days belong to.
inline int week_of(day first) {
    const day thursday = first + days{(3 - weekday_of(first) + 7) % 7};
    return static_cast<int>((thursday - day{fields_of(thursday).year() / 1 / 1}).count()) / 7 + 1;
}

inline day today() {
    shr_datetime now{};
    shr_datetime_now(&now);
    return day_of(now);
}

}  // namespace gui
