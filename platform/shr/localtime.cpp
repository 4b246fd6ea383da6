#include "shr/localtime.h"

#include <algorithm>
#include <ctime>
#include <optional>
#include <string>

namespace shr {

namespace {

constexpr std::int64_t minute = 60, hour = 60 * minute, day = 24 * hour;

// Returns the seconds as if the record were in UTC.
std::int64_t as_utc(const shr_datetime& record) {
    std::tm parts{};
    parts.tm_year = record.year;
    parts.tm_mon = record.month;
    parts.tm_mday = record.day;
    parts.tm_hour = record.hour;
    parts.tm_min = record.minute;
    parts.tm_sec = record.second;
    return timegm(&parts);
}

std::int64_t offset_at(std::int64_t seconds) {
    std::tm local{};
    return localtime_r(&seconds, &local) ? local.tm_gmtoff : 0;
}

// Removes the time zone from the text and returns its offset; nothing when there is none.
std::optional<std::int64_t> take_offset(std::u16string& text) {
    if (text.ends_with(u'Z') || text.ends_with(u'z')) {
        text.pop_back();
        return 0;
    }
    const std::size_t sign = text.find_last_of(u"+-");
    if (sign == text.npos || text.find(u':') > sign) return std::nullopt;  // the sign is part of the date
    std::u16string digits = text.substr(sign + 1);
    if (digits.size() == 5 && digits[2] == u':') digits.erase(2, 1);
    if ((digits.size() != 2 && digits.size() != 4) || digits.find_first_not_of(u"0123456789") != digits.npos)
        return std::nullopt;
    const auto number = [&](std::size_t at) { return (digits[at] - u'0') * 10 + digits[at + 1] - u'0'; };
    const std::int64_t hours = number(0), minutes = digits.size() == 4 ? number(2) : 0;
    if (hours > 23 || minutes > 59) return std::nullopt;
    const std::int64_t offset = hours * hour + minutes * minute;
    const bool is_west = text[sign] == u'-';
    text.resize(sign);
    return is_west ? -offset : offset;
}

}  // namespace

bool local_time(shr_datetime& record, std::int64_t seconds) {
    std::tm local{};
    shr_datetime made;
    if (!localtime_r(&seconds, &local) || local.tm_year > 9999 - 1900) return false;
    if (!shr_datetime_set(&made, local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour,
                          local.tm_min, std::min(local.tm_sec, 59), 0))
        return false;
    record = made;
    return true;
}

// Only the offsets of the day before and of the day after are possible.
std::int64_t seconds_of_local(const shr_datetime& record) {
    const std::int64_t shown = as_utc(record);
    const std::int64_t before = offset_at(shown - day), after = offset_at(shown + day);
    const bool is_after = offset_at(shown - before) != before && offset_at(shown - after) == after;
    return shown - (is_after ? after : before);
}

bool parse_moment(shr_datetime& record, std::u16string_view text) {
    std::u16string plain(text);
    shr_datetime read;
    const std::optional<std::int64_t> offset = take_offset(plain);
    // A time zone must stand right behind a time.
    if (offset && (plain.find(u':') == plain.npos || plain.back() < u'0' || plain.back() > u'9'))
        return false;
    if (shr_datetime_parse(&read, plain.c_str(), shr_kind_datetime) != 0) return false;
    const std::uint32_t microsecond = read.microsecond;
    if (offset && !local_time(read, as_utc(read) - *offset)) return false;
    read.microsecond = microsecond;
    record = read;
    return true;
}

}  // namespace shr
