// Dates and times of 12 bytes, in the proleptic Gregorian calendar, years 1 to 9999.
//
// A date, a time and both together use the same record; the fields that a value does not use keep their
// contents. A time alone has a date of zero bytes. Any 12 bytes can be read: fields out of range are carried.
//
// Texts have one grammar for reading and writing. Words are read in any case. A blank may stand for several
// blanks and, beside a word or a comma, for none.
//
//     date     = year "-" month "-" day | year "/" month "/" day
//              | month "-" day "-" year | month "/" day "/" year | day "." month "." year
//              | name [ "." ] " " day [ "," ] " " year | day " " name [ "." ] [ "," ] " " year
//     time     = hour ":" minute [ ":" second [ "." digits ] ] [ " " ] [ "AM" | "PM" ]
//     datetime = date [ ( " " | "T" ) time ]
//     name     = the English name of a month, or its first three letters
//
// A year has four digits, or two at the end of a date: 00 to 49 for 2000 to 2049 and 50 to 99 for 1950 to
// 1999. Other numbers have one or two digits, and blanks may precede those of a date. Digits of a second
// after the sixth are ignored. Written forms are 2026-12-26, 10:30:05 (24 hours) and 2026-12-26 10:30:05.
#pragma once

#include <cstdint>
#include <string_view>

struct shr_datetime {
    std::uint32_t microsecond;
    std::int16_t year;   // years since 1900
    std::uint8_t month;  // 0 to 11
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

// A year, month and day of 0 (or 1900, 1 and 0) make a time without date. When the fields name no existing
// date or time, returns false and sets the record to 1900-01-01 00:00:00.
bool shr_datetime_set(shr_datetime* record, int year, int month, int day, int hour, int minute, int second,
                      std::uint32_t microsecond);
// True when the fields that the kind uses name a date or a time that exists.
bool shr_datetime_valid(const shr_datetime* record, int kind);
// The local date and time.
void shr_datetime_now(shr_datetime* record);

// Returns 0 when the whole text is a value of the kind; otherwise the record stays as it is. A date alone is
// read as a datetime at 00:00:00.
int shr_datetime_parse(shr_datetime* record, const char16_t* text, int kind);
// Like shr_datetime_parse, but also takes the date or the time out of a datetime. The flag is ignored.
int shr_datetime_parse_ex(shr_datetime* record, const char16_t* text, int kind, int flag);

// The size of a buffer for any date and time text, in units with the terminating 0.
constexpr std::uint32_t shr_datetime_text_size = 32;
// Writes the text of the kind into a buffer of shr_datetime_text_size units and returns its length.
std::uint32_t shr_datetime_format(char16_t* text, const shr_datetime* record, int kind);
// Cuts the text to `size` units with the terminating 0. `mask` is compiled (mask.h). Without it the text is a
// date when the time is 00:00:00, a time when there is no date, else both. A null value gives an empty text.
std::uint32_t shr_format_datetime(char16_t* text, std::uint32_t size, const char16_t* mask,
                                  const shr_datetime* record, int null);

namespace shr {
// English names. Days count from 0 for Sunday, months from 0 for January; after the last the first follows.
std::u16string_view day_name(std::uint32_t number);
std::u16string_view month_name(std::uint32_t number);
}  // namespace shr

// Returns 0 for Sunday to 6 for Saturday.
std::uint32_t shr_date_day_number(const shr_datetime* date);
// Writes the English name of a day, 0 for Sunday. Returns false for no such day, or with too little room.
bool shr_date_day_name(char16_t* text, std::uint32_t size, std::uint32_t day_number);
// Returns a - b in days, without regard to the time.
std::int32_t shr_date_days_after(const shr_datetime* a, const shr_datetime* b);
// Returns a - b in whole seconds of the day, without regard to the date and the microseconds.
std::int32_t shr_time_seconds_after(const shr_datetime* a, const shr_datetime* b);
// Returns -1, 0 or 1, by date, time and microsecond.
int shr_datetime_compare(const shr_datetime* a, const shr_datetime* b);
// Adds days and keeps the time. Outside the years 1 to 9999 returns false, and the result is 1900-01-01.
bool shr_date_add_days(shr_datetime* result, const shr_datetime* date, std::int32_t days);
inline bool shr_date_relative(shr_datetime* result, const shr_datetime* date, std::int32_t days) {
    return shr_date_add_days(result, date, days);
}
