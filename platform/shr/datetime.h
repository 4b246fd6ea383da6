// Dates and times of 12 bytes, in the proleptic Gregorian calendar, years 1 to 9999.
//
// A date, a time and both together use the same record; the fields that a value does not use are carried
// along. A time alone has a date of zero bytes. Any 12 bytes can be read: the arithmetic counts on over
// fields out of range.
//
// Text: one grammar for reading and writing. Words are read without regard to case; a blank may be several,
// and none beside a word or a comma.
//
//     date     = year "-" month "-" day | year "/" month "/" day
//              | month "-" day "-" year | month "/" day "/" year | day "." month "." year
//              | name [ "." ] " " day [ "," ] " " year | day " " name [ "." ] [ "," ] " " year
//     time     = hour ":" minute [ ":" second [ "." digits ] ] [ " " ] [ "AM" | "PM" ]
//     datetime = date [ ( " " | "T" ) time ]
//     name     = the English name of a month, or its first three letters
//
// A year has four digits; at the end of a date two will do, 00 to 49 for 2000 to 2049 and 50 to 99 for 1950
// to 1999. Other numbers have one or two digits, and blanks may precede those of a date. A second's digits
// after the sixth don't count. Written are 2026-12-26, 10:30:05 (24 hours) and 2026-12-26 10:30:05, without
// microseconds.
#pragma once

#include <cstdint>
#include <string_view>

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

constexpr int shr_kind_datetime = 1;
constexpr int shr_kind_date = 2;
constexpr int shr_kind_time = 3;

// Year, month and day of 0 (or 1900, 1 and 0) make a time alone. Fields that name no date or time give false
// and the record 1900-01-01 00:00:00.
bool shr_datetime_set(shr_datetime* record, int year, int month, int day, int hour, int minute, int second,
                      std::uint32_t microsecond);
// True when the fields that the kind uses name a date or a time that exists.
bool shr_datetime_valid(const shr_datetime* record, int kind);
// The local date and time.
void shr_datetime_now(shr_datetime* record);

// 0 when the whole text is a value of the kind; anything else leaves the record as it is. A date alone is a
// datetime at 00:00:00.
int shr_datetime_parse(shr_datetime* record, const char16_t* text, int kind);
// Reads a date or a time out of the text of a datetime as well. The flag means nothing here.
int shr_datetime_parse_ex(shr_datetime* record, const char16_t* text, int kind, int flag);

// Units that hold any date and time text, the ending 0 included.
constexpr std::uint32_t shr_datetime_text_size = 32;
// Writes the text of the kind into room for shr_datetime_text_size units and gives its length.
std::uint32_t shr_datetime_format(char16_t* text, const shr_datetime* record, int kind);
// The size counts units with the ending 0; longer text is cut. The mask is a compiled one of mask.h. Without
// it the text is as above: a date when the time is 00:00:00, a time when there is no date, else both; and
// empty for a null value.
std::uint32_t shr_format_datetime(char16_t* text, std::uint32_t size, const char16_t* mask,
                                  const shr_datetime* record, int null);

namespace shr {
// In English. Days count from 0 for Sunday, months from 0 for January; both go round.
std::u16string_view day_name(std::uint32_t number);
std::u16string_view month_name(std::uint32_t number);
}  // namespace shr

// 0 Sunday to 6 Saturday.
std::uint32_t shr_date_day_number(const shr_datetime* date);
// The English name of the day with that number; false when there is none, or too little room.
bool shr_date_day_name(char16_t* text, std::uint32_t size, std::uint32_t day_number);
// a less b, in days; the time plays no part.
std::int32_t shr_date_days_after(const shr_datetime* a, const shr_datetime* b);
// a less b, in whole seconds of the day; the date and the microseconds play no part.
std::int32_t shr_time_seconds_after(const shr_datetime* a, const shr_datetime* b);
// -1, 0 or 1, by date, time and microsecond.
int shr_datetime_compare(const shr_datetime* a, const shr_datetime* b);
// The date so many days later, with the time of the given one. Past the years of the calendar the result is
// 1900-01-01 and the answer false.
bool shr_date_add_days(shr_datetime* result, const shr_datetime* date, std::int32_t days);
inline bool shr_date_relative(shr_datetime* result, const shr_datetime* date, std::int32_t days) {
    return shr_date_add_days(result, date, days);
}
