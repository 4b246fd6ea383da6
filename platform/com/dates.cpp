#include "com/dates.h"

#include <cmath>
#include <cstdint>

namespace com {

namespace {

constexpr shr_datetime first_day{0, -1, 11, 30, 0, 0, 0, 0};
constexpr std::int64_t second = 1'000'000, day = 86'400 * second;
constexpr double farthest = 4'000'000;  // beyond the year 9999, within 32 bits

}  // namespace

std::optional<shr_datetime> datetime_of(DATE date) {
    if (!(std::abs(date) < farthest)) return std::nullopt;
    double days = std::trunc(date);
    auto rest = static_cast<std::int64_t>(std::llround(std::abs(date - days) * static_cast<double>(day)));
    if (rest == day) {  // rounded up to midnight
        rest = 0;
        days += 1;
    }
    shr_datetime result;
    if (!shr_date_add_days(&result, &first_day, static_cast<std::int32_t>(days))) return std::nullopt;
    result.hour = static_cast<std::uint8_t>(rest / (3600 * second));
    result.minute = static_cast<std::uint8_t>(rest / (60 * second) % 60);
    result.second = static_cast<std::uint8_t>(rest / second % 60);
    result.microsecond = static_cast<std::uint32_t>(rest % second);
    return result;
}

DATE date_of(const shr_datetime& record) {
    const std::int64_t time =
        ((record.hour * 60 + record.minute) * 60 + record.second) * second + record.microsecond;
    const double fraction = static_cast<double>(time) / static_cast<double>(day);
    if (record.day == 0) return fraction;
    const std::int32_t days = shr_date_days_after(&record, &first_day);
    const double date = days < 0 ? days - fraction : days + fraction;
    // Far from 1899 the last microseconds before midnight would be rounded up to another day.
    return std::trunc(date) == days ? date : std::nextafter(date, days);
}

std::optional<std::u16string> text_of_moment(DATE date, std::u16string_view declared) {
    const auto record = datetime_of(date);
    if (!record) return std::nullopt;
    const bool has_time = record->hour || record->minute || record->second || record->microsecond;
    const bool is_time = declared.empty() ? std::abs(date) < 1 : declared == u"time";
    const bool is_date = declared.empty() ? !has_time : declared == u"date";
    const int kind = is_time ? shr_kind_time : is_date ? shr_kind_date : shr_kind_datetime;
    char16_t written[shr_datetime_text_size];
    std::u16string text(written, shr_datetime_format(written, &*record, kind));
    if (kind == shr_kind_date || !record->microsecond) return text;
    std::string fraction = std::to_string(second + record->microsecond);
    fraction[0] = '.';
    text.append(fraction.begin(), fraction.end());
    text.erase(text.find_last_not_of(u'0') + 1);
    return text;
}

}  // namespace com
