#include "shr/datetime.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <iterator>
#include <string_view>

#include "shr/country.h"
#include "shr/localtime.h"
#include "shr/texts/maskcode.h"
#include "shr/textview.h"

namespace chrono = std::chrono;

namespace {

constexpr std::int32_t seconds_per_minute = 60, seconds_per_hour = 3600;

bool date_exists(int year, int month, int day) {
    return year >= 1 && year <= 9999 && month >= 1 && month <= 12 && day >= 1 &&
           static_cast<unsigned>(day) <= unsigned{(chrono::year(year) / month / chrono::last).day()};
}

bool time_exists(int hour, int minute, int second, std::uint32_t microsecond) {
    return hour >= 0 && hour < 24 && minute >= 0 && minute < 60 && second >= 0 && second < 60 &&
           microsecond < 1000000;
}

// Months and days out of range are carried.
chrono::sys_days day_of(const shr_datetime& date) {
    const chrono::year year(date.year + 1900 + date.month / 12);
    return chrono::sys_days(year / (date.month % 12 + 1) / 1) + chrono::days(date.day - 1);
}

std::int32_t second_count(const shr_datetime& time) {
    return time.hour * seconds_per_hour + time.minute * seconds_per_minute + time.second;
}

void put_date(shr_datetime& record, int year, int month, int day) {
    record.year = static_cast<std::int16_t>(year - 1900);
    record.month = static_cast<std::uint8_t>(month - 1);
    record.day = static_cast<std::uint8_t>(day);
}

using shr::is_blank, shr::is_digit;

char16_t lower(char16_t unit) {
    return unit >= u'A' && unit <= u'Z' ? static_cast<char16_t>(unit + 32) : unit;
}

// Reads the parts of a date and time text in turn. A function that returns false may have moved on.
class reader {
  public:
    explicit reader(const char16_t* text) : at_(text) { blanks(); }

    bool date() {
        int year = 0, month = 0, day = 0;
        if (!(is_digit(*at_) ? date_from_number(year, month, day)
                             : name(month) && part(day) && year_after_name(year)))
            return false;
        if (!date_exists(year, month, day)) return false;
        put_date(result, year, month, day);
        return true;
    }

    bool time() {
        int hour = 0, minute = 0, second = 0, microsecond = 0;
        if (!number(hour, 2) || !skip(u':') || !number(minute, 2)) return false;
        if (skip(u':') && !(number(second, 2) && fraction(microsecond))) return false;
        blanks();
        if (!half_of_day(hour) || !time_exists(hour, minute, second, static_cast<std::uint32_t>(microsecond)))
            return false;
        result.hour = static_cast<std::uint8_t>(hour);
        result.minute = static_cast<std::uint8_t>(minute);
        result.second = static_cast<std::uint8_t>(second);
        result.microsecond = static_cast<std::uint32_t>(microsecond);
        return true;
    }

    // Skips what separates a date from a time.
    bool gap() { return skip(u'T') || blanks(); }

    bool at_end() const {
        const char16_t* at = at_;
        while (is_blank(*at)) at++;
        return *at == 0;
    }

    shr_datetime result{};

  private:
    bool blanks() {
        const char16_t* begin = at_;
        while (is_blank(*at_)) at_++;
        return at_ != begin;
    }

    bool skip(char16_t unit) {
        if (*at_ != unit) return false;
        at_++;
        return true;
    }

    // Gives the count of digits, 0 when there is none or too many.
    int number(int& value, int most) {
        const char16_t* begin = at_;
        for (value = 0; is_digit(*at_); at_++) {
            if (at_ - begin == most) return 0;
            value = value * 10 + (*at_ - u'0');
        }
        return static_cast<int>(at_ - begin);
    }

    bool part(int& value) {
        blanks();
        return number(value, 2) != 0;
    }

    bool year_after_name(int& year) {
        skip(u',');
        return last_year(year);
    }

    bool last_year(int& year) {
        blanks();
        const int digits = number(year, 4);
        if (digits == 2) year += year < 50 ? 2000 : 1900;
        return digits == 2 || digits == 4;
    }

    bool date_from_number(int& year, int& month, int& day) {
        int first = 0;
        const int digits = number(first, 4);
        const char16_t mark = *at_;
        if (mark == u'.') {
            at_++;
            day = first;
            return digits <= 2 && part(month) && skip(mark) && last_year(year);
        }
        if (mark != u'-' && mark != u'/') {
            day = first;
            blanks();
            return (digits == 1 || digits == 2) && name(month) && year_after_name(year);
        }
        at_++;
        if (digits == 4) {
            year = first;
            return part(month) && skip(mark) && part(day);
        }
        month = first;
        return (digits == 1 || digits == 2) && part(day) && skip(mark) && last_year(year);
    }

    bool name(int& month) {
        const char16_t* begin = at_;
        while (lower(*at_) >= u'a' && lower(*at_) <= u'z') at_++;
        const std::u16string_view word(begin, static_cast<std::size_t>(at_ - begin));
        skip(u'.');
        for (month = 1; month <= 12; month++) {
            const std::u16string_view name = shr::month_name(static_cast<std::uint32_t>(month) - 1);
            if ((word.size() == 3 || word.size() == name.size()) &&
                std::equal(word.begin(), word.end(), name.begin(),
                           [](char16_t a, char16_t b) { return lower(a) == lower(b); }))
                return true;
        }
        return false;
    }

    bool fraction(int& microsecond) {
        if (!skip(u'.')) return true;
        if (!is_digit(*at_)) return false;
        for (int unit = 100000; is_digit(*at_); at_++, unit /= 10) microsecond += (*at_ - u'0') * unit;
        return true;
    }

    bool half_of_day(int& hour) {
        const char16_t half = lower(*at_);
        if ((half != u'a' && half != u'p') || lower(at_[1]) != u'm') return true;
        at_ += 2;
        if (hour < 1 || hour > 12) return false;
        hour = hour % 12 + (half == u'p' ? 12 : 0);
        return true;
    }

    const char16_t* at_;
};

// With `from_both`, a date or a time is also read out of a text that has both.
bool parse(shr_datetime& record, const char16_t* text, int kind, bool from_both) {
    if (!text || kind < shr_kind_datetime || kind > shr_kind_time) return false;
    reader parts(text);
    if (kind == shr_kind_time && parts.time() && parts.at_end()) {
        record = parts.result;
        return true;
    }
    if (kind == shr_kind_time && !from_both) return false;
    parts = reader(text);
    if (!parts.date()) return false;
    const bool date_alone = parts.at_end();
    if (date_alone ? kind == shr_kind_time : kind == shr_kind_date && !from_both) return false;
    if (!date_alone && !(parts.gap() && parts.time() && parts.at_end())) return false;
    if (kind == shr_kind_date) {
        parts.result.hour = parts.result.minute = parts.result.second = 0;
        parts.result.microsecond = 0;
    }
    if (kind == shr_kind_time) put_date(parts.result, 1900, 1, 0);
    record = parts.result;
    return true;
}

char16_t* put_number(char16_t* text, int value, int width) {
    char16_t digits[12];
    int count = 0;
    if (value < 0) *text++ = u'-';
    for (value = std::abs(value); value || count < width; value /= 10)
        digits[count++] = static_cast<char16_t>(u'0' + value % 10);
    return std::reverse_copy(digits, digits + count, text);
}

}  // namespace

bool shr_datetime_set(shr_datetime* record, int year, int month, int day, int hour, int minute, int second,
                      std::uint32_t microsecond) {
    const bool time_alone = day == 0 && ((year == 0 && month == 0) || (year == 1900 && month == 1));
    const bool exists =
        (time_alone || date_exists(year, month, day)) && time_exists(hour, minute, second, microsecond);
    *record = {};
    record->day = 1;
    if (!exists) return false;
    put_date(*record, time_alone ? 1900 : year, time_alone ? 1 : month, day);
    record->hour = static_cast<std::uint8_t>(hour);
    record->minute = static_cast<std::uint8_t>(minute);
    record->second = static_cast<std::uint8_t>(second);
    record->microsecond = microsecond;
    return true;
}

bool shr_datetime_valid(const shr_datetime* record, int kind) {
    return (kind == shr_kind_time || date_exists(record->year + 1900, record->month + 1, record->day)) &&
           (kind == shr_kind_date ||
            time_exists(record->hour, record->minute, record->second, record->microsecond));
}

void shr_datetime_now(shr_datetime* record) {
    const auto now = chrono::system_clock::now();
    const auto seconds = chrono::floor<chrono::seconds>(now);
    *record = {};
    (void)shr::local_time(*record, seconds.time_since_epoch().count());  // fails only after the year 9999
    record->microsecond =
        static_cast<std::uint32_t>(chrono::duration_cast<chrono::microseconds>(now - seconds).count());
}

int shr_datetime_parse(shr_datetime* record, const char16_t* text, int kind) {
    return parse(*record, text, kind, false) ? 0 : 1;
}

int shr_datetime_parse_ex(shr_datetime* record, const char16_t* text, int kind, int) {
    return parse(*record, text, kind, true) ? 0 : 1;
}

std::uint32_t shr_datetime_format(char16_t* text, const shr_datetime* record, int kind) {
    char16_t* at = text;
    if (kind != shr_kind_time) {
        at = put_number(at, record->year + 1900, 4);
        *at++ = u'-';
        at = put_number(at, record->month + 1, 2);
        *at++ = u'-';
        at = put_number(at, record->day, 2);
    }
    if (kind == shr_kind_datetime) *at++ = u' ';
    if (kind != shr_kind_date) {
        at = put_number(at, record->hour, 2);
        *at++ = u':';
        at = put_number(at, record->minute, 2);
        *at++ = u':';
        at = put_number(at, record->second, 2);
    }
    *at = 0;
    return static_cast<std::uint32_t>(at - text);
}

std::uint32_t shr_format_datetime(char16_t* text, std::uint32_t size, const char16_t* mask,
                                  const shr_datetime* record, int null) {
    shr::mask::writer out(text, size);
    if (mask) {
        shr::mask::write_datetime(out, mask, null ? nullptr : record);
    } else if (!null && record) {
        const bool no_date = !record->year && !record->month && !record->day;
        const int kind = no_date ? shr_kind_time : second_count(*record) ? shr_kind_datetime : shr_kind_date;
        char16_t whole[shr_datetime_text_size];
        out.put({whole, shr_datetime_format(whole, record, kind)});
    }
    return out.finish();
}

std::u16string_view shr::day_name(std::uint32_t number) { return plain_country.days[number % 7]; }
std::u16string_view shr::month_name(std::uint32_t number) { return plain_country.months[number % 12]; }

std::uint32_t shr_date_day_number(const shr_datetime* date) {
    return chrono::weekday(day_of(*date)).c_encoding();
}

bool shr_date_day_name(char16_t* text, std::uint32_t size, std::uint32_t day_number) {
    const std::u16string_view name = shr::day_name(day_number);
    if (day_number > 6 || size <= name.size()) return false;
    *std::copy(name.begin(), name.end(), text) = 0;
    return true;
}

std::int32_t shr_date_days_after(const shr_datetime* a, const shr_datetime* b) {
    return static_cast<std::int32_t>((day_of(*a) - day_of(*b)).count());
}

std::int32_t shr_time_seconds_after(const shr_datetime* a, const shr_datetime* b) {
    return second_count(*a) - second_count(*b);
}

int shr_datetime_compare(const shr_datetime* a, const shr_datetime* b) {
    std::int64_t difference = shr_date_days_after(a, b);
    if (!difference) difference = shr_time_seconds_after(a, b);
    if (!difference) difference = std::int64_t{a->microsecond} - b->microsecond;
    return (difference > 0) - (difference < 0);
}

bool shr_date_add_days(shr_datetime* result, const shr_datetime* date, std::int32_t days) {
    const chrono::sys_days day = day_of(*date) + chrono::days(days);
    const shr_datetime given = *date;
    shr_datetime_set(result, 1900, 1, 1, 0, 0, 0, 0);
    if (day < chrono::sys_days(chrono::year(1) / 1 / 1) ||
        day > chrono::sys_days(chrono::year(9999) / 12 / 31))
        return false;
    const chrono::year_month_day found(day);
    *result = given;
    put_date(*result, int{found.year()}, static_cast<int>(unsigned{found.month()}),
             static_cast<int>(unsigned{found.day()}));
    return true;
}
