#include "interopdates.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include "heldvalue.h"
#include "interopstring.h"
#include "shr/datetime.h"

namespace {

using namespace interop;

// A shr_datetime whose year and month have the usual numbers: 2024 and 1 to 12.
struct calendar_record : shr_datetime {};

constexpr std::int16_t first_year = 1900;

// A value without a date has month and day 0, and the year `year_of_none`.
calendar_record in_calendar(const shr_datetime& value, std::int16_t year_of_none = first_year) {
    calendar_record record{value};
    bool has_date = value.year || value.month || value.day;
    record.year = has_date ? static_cast<std::int16_t>(value.year + first_year) : year_of_none;
    record.month = has_date ? static_cast<std::uint8_t>(value.month + 1) : 0;
    return record;
}

shr_datetime from_calendar(const calendar_record& record) {
    shr_datetime value = record;
    bool has_date = record.month || record.day || (record.year && record.year != first_year);
    value.year = has_date ? static_cast<std::int16_t>(record.year - first_year) : 0;
    value.month = has_date ? static_cast<std::uint8_t>(record.month - 1) : 0;
    return value;
}

std::int32_t compare_dates(const shr_datetime& a, const shr_datetime& b) {
    calendar_record left = in_calendar(a), right = in_calendar(b);
    if (left.year != right.year) return left.year - right.year;
    if (left.month != right.month) return left.month - right.month;
    return left.day - right.day;
}

std::int32_t compare_times(const shr_datetime& a, const shr_datetime& b) {
    if (a.hour != b.hour) return a.hour - b.hour;
    if (a.minute != b.minute) return a.minute - b.minute;
    if (a.second != b.second) return a.second - b.second;
    return static_cast<std::int32_t>(a.microsecond - b.microsecond);
}

shr_datetime now() {
    shr_datetime value;
    shr_datetime_now(&value);
    return value;
}

// The base class of dates, times and datetimes.
template <typename Object, typename Public, typename Runtime, typename... Others>
class held_datetime : public held_value<Object, shr_datetime, Public, Runtime, Others...> {
  public:
    using held_value<Object, shr_datetime, Public, Runtime, Others...>::held_value;
    static calendar_record stored(const shr_datetime& value) { return in_calendar(value); }
    static std::optional<shr_datetime> restored(const calendar_record& record) {
        return from_calendar(record);
    }

  protected:
    ~held_datetime() = default;

    template <typename Field, typename Number>
    OVRESULT give_field(Field shr_datetime::*field, Number* number) {
        if (!this->value_) return OVRESULT_FAIL;
        return give(number, static_cast<Number>(in_calendar(*this->value_).*field));
    }
    // A null object gets a value even if the text can't be read.
    OVRESULT parse(OVIString* string, int kind) {
        if (!string) return OVRESULT_FAIL;
        if (!this->value_) this->value_ = shr_datetime{};
        const char16_t* text = text_of(string);
        return text && shr_datetime_parse(&*this->value_, text, kind) == 0 ? 0 : OVRESULT_FAIL;
    }
};

class OVIDateImpl
    : public held_datetime<
          OVIDateImpl, answers<OVIDate, OVIID_OVIDate>, answers<OVIDateRuntime, OVIID_OVIDateRuntime>,
          answers<OVIDateToBlob, OVIID_OVIDateToBlob>, answers<OVIDateToString, OVIID_OVIDateToString>> {
  public:
    using held_datetime::held_datetime;

    OVRESULT GetYear(std::uint16_t* year) override { return give_field(&calendar_record::year, year); }
    OVRESULT GetMonth(std::uint32_t* month) override { return give_field(&calendar_record::month, month); }
    OVRESULT GetDay(std::uint32_t* day) override { return give_field(&calendar_record::day, day); }
    OVRESULT GetDayNumber(std::uint32_t* number) override {
        return value_ ? give(number, shr_date_day_number(&*value_)) : OVRESULT_FAIL;
    }
    OVRESULT DaysAfter(OVIDate* other, std::int32_t* days) override {
        return give_of_both(other, days, [](const shr_datetime& own, const shr_datetime& theirs) {
            return shr_date_days_after(&theirs, &own);
        });
    }
    OVRESULT RelativeDate(std::int32_t days, OVIDate** date) override {
        shr_datetime moved;
        if (!value_ || !shr_date_relative(&moved, &*value_, days)) return OVRESULT_FAIL;
        return create<OVIDateImpl>(date, &moved);
    }
    OVRESULT Compare(OVIDate* other, std::int32_t* difference) override {
        return give_of_both(other, difference, compare_dates);
    }
    OVRESULT ToString(OVIString**) override { return OVRESULT_FAIL; }  // as callers expect
    OVRESULT FromString(OVIString* text) override { return parse(text, shr_kind_date); }
    OVRESULT GetDayName(OVIString** name) override {
        if (!name || !value_) return OVRESULT_FAIL;
        return CreateOVIString(std::u16string(shr::day_name(shr_date_day_number(&*value_))).c_str(), name);
    }
};

class OVITimeImpl
    : public held_datetime<OVITimeImpl,
                           answers<OVITime, OVIID_OVITime, OVIID_OVITimeToBlob, OVIID_OVITimeToString>,
                           answers<OVITimeRuntime, OVIID_OVITimeRuntime>> {
  public:
    using held_datetime::held_datetime;
    static calendar_record stored(const shr_datetime& value) { return in_calendar(value, 0); }

    OVRESULT GetHour(std::uint32_t* hour) override { return give_field(&calendar_record::hour, hour); }
    OVRESULT GetMinute(std::uint32_t* minute) override {
        return give_field(&calendar_record::minute, minute);
    }
    OVRESULT GetSecond(std::uint32_t* second) override {
        return give_field(&calendar_record::second, second);
    }
    OVRESULT SecondsAfter(OVITime* other, std::int32_t* seconds) override {
        return give_of_both(other, seconds, [](const shr_datetime& own, const shr_datetime& theirs) {
            return shr_time_seconds_after(&theirs, &own);
        });
    }
    OVRESULT RelativeTime(std::int32_t seconds, OVITime** time) override;
    OVRESULT Compare(OVITime* other, std::int32_t* difference) override {
        return give_of_both(other, difference, compare_times);
    }
    OVRESULT ToString(OVIString**) override { return OVRESULT_FAIL; }  // as callers expect
    OVRESULT FromString(OVIString* text) override { return parse(text, shr_kind_time); }
};

shr_datetime time_of_day(std::uint8_t hour, std::uint8_t minute, std::uint8_t second) {
    return {0, 0, 0, 0, hour, minute, second, 0};
}

OVRESULT OVITimeImpl::RelativeTime(std::int32_t seconds, OVITime** time) {
    if (!value_) return OVRESULT_FAIL;
    constexpr std::int64_t last = 24 * 60 * 60 - 1;
    std::int64_t total = (value_->hour * 60 + value_->minute) * 60 + value_->second + std::int64_t{seconds};
    total = std::clamp<std::int64_t>(total, 0, last);
    shr_datetime moved =
        time_of_day(static_cast<std::uint8_t>(total / 3600), static_cast<std::uint8_t>(total / 60 % 60),
                    static_cast<std::uint8_t>(total % 60));
    return create<OVITimeImpl>(time, &moved);
}

class OVIDateTimeImpl : public held_datetime<OVIDateTimeImpl, answers<OVIDateTime, OVIID_OVIDateTime>,
                                             answers<OVIDateTimeRuntime, OVIID_OVIDateTimeRuntime>,
                                             answers<OVIDateTimeToBlob, OVIID_OVIDateTimeToBlob>,
                                             answers<OVIDateTimeToString, OVIID_OVIDateTimeToString>> {
  public:
    using held_datetime::held_datetime;

    OVRESULT GetDate(OVIDate** date) override {
        return create<OVIDateImpl>(date, value_ ? &*value_ : nullptr);
    }
    OVRESULT GetTime(OVITime** time) override {
        return create<OVITimeImpl>(time, value_ ? &*value_ : nullptr);
    }
    OVRESULT Compare(OVIDateTime* other, std::int32_t* difference) override {
        return give_of_both(other, difference, [](const shr_datetime& own, const shr_datetime& theirs) {
            std::int32_t days = compare_dates(own, theirs);
            return days ? days : compare_times(own, theirs);
        });
    }
    OVRESULT ToString(OVIString** text) override;
    OVRESULT FromString(OVIString*) override { return OVRESULT_FAIL; }
};

OVRESULT OVIDateTimeImpl::ToString(OVIString** text) {
    if (!text) return OVRESULT_FAIL;
    if (!value_) return CreateOVIString(u"(Null)", text);
    calendar_record shown = in_calendar(*value_);
    char written[48];
    int length = std::snprintf(written, sizeof written, "%d/%d/%d %d:%d:%d", shown.year, shown.month,
                               shown.day, shown.hour, shown.minute, shown.second);
    return CreateOVIString(std::u16string(written, written + length).c_str(), text);
}

// Gets the value of an object, null for a null one. Returns false for an object of another kind.
template <typename Runtime>
bool read_cell(OVIUnknown* object, const OVIID& id, shr_datetime** cell) {
    auto runtime = query<Runtime>(object, id);
    return runtime && runtime->GetCell(cell) == 0;
}

}  // namespace

OVRESULT CreateOVIDate(std::int16_t year, std::uint32_t month, std::uint32_t day, OVIDate** date) {
    calendar_record record{};
    record.year = year;
    record.month = static_cast<std::uint8_t>(month);
    record.day = static_cast<std::uint8_t>(day);
    shr_datetime value = from_calendar(record);
    return create<OVIDateImpl>(date, &value);
}
OVRESULT CreateOVIDateToday(OVIDate** date) {
    shr_datetime value = now();
    return create<OVIDateImpl>(date, &value);
}
OVRESULT CreateOVIDateRuntime(const shr_datetime* value, OVIDateRuntime** date) {
    return create<OVIDateImpl>(date, value);
}

OVRESULT CreateOVITime(std::uint8_t hour, std::uint8_t minute, std::uint8_t second, OVITime** time) {
    shr_datetime value = time_of_day(hour, minute, second);
    return create<OVITimeImpl>(time, &value);
}
OVRESULT CreateOVITimeNow(OVITime** time) {
    shr_datetime value = now();
    return create<OVITimeImpl>(time, &value);
}
OVRESULT CreateOVITimeRuntime(const shr_datetime* value, OVITimeRuntime** time) {
    return create<OVITimeImpl>(time, value);
}

OVRESULT CreateOVIDateTime(OVIDate* date, OVITime* time, OVIDateTime** datetime) {
    shr_datetime *days = nullptr, *clock = nullptr;
    if (!read_cell<OVIDateRuntime>(date, OVIID_OVIDateRuntime, &days) ||
        !read_cell<OVITimeRuntime>(time, OVIID_OVITimeRuntime, &clock))
        return OVRESULT_FAIL;
    shr_datetime value = clock ? *clock : shr_datetime{};
    value.year = days ? days->year : 0;
    value.month = days ? days->month : 0;
    value.day = days ? days->day : 0;
    value.spare = 0;
    return create<OVIDateTimeImpl>(datetime, &value);
}
OVRESULT CreateOVIDateTimeRuntime(const shr_datetime* value, OVIDateTimeRuntime** datetime) {
    return create<OVIDateTimeImpl>(datetime, value);
}
