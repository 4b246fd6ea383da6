/*
 * Checks that seconds since 1970 become local date records and back again under several time
 * zones, and that written moments with or without a zone become local ones. The conversions follow
 * the TZ setting, which belongs to the whole process, so each case holds a time_zone while it
 * converts. Records are compared by their text, which text_of makes.
 */
#include "shr/localtime.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>
#include <optional>
#include <string>

namespace {

class time_zone {
  public:
    explicit time_zone(const char* name) {
        // The value is copied before setenv, which may make the pointer from getenv invalid. If TZ
        // was not set, former_ stays empty and the destructor removes the variable again.
        if (const char* current = std::getenv("TZ")) former_ = current;
        setenv("TZ", name, 1);
        tzset();
    }
    ~time_zone() {
        former_ ? setenv("TZ", former_->c_str(), 1) : unsetenv("TZ");
        tzset();
    }

  private:
    std::optional<std::string> former_;
};

std::u16string text_of(const shr_datetime& record) {
    char16_t text[shr_datetime_text_size];
    // The formatter returns the length, so the string is built from the buffer and that count.
    return {text, shr_datetime_format(text, &record, shr_kind_datetime)};
}

TEST(LocalTime, FollowsTheRulesOfItsDay) {
    const struct {
        const char* zone;
        std::int64_t seconds;
        const char16_t* text;
        // The later of two equal clock times reads back as the earlier one: 1792891800 gives
        // 1792888200, which is 3600 seconds less, and on Lord Howe the difference is 1800.
        std::int64_t back = 0;  // the seconds that `text` gives, if they differ
    } cases[] = {
        {"UTC", 0, u"1970-01-01 00:00:00"},
        {"UTC", 253402300799, u"9999-12-31 23:59:59"},
        {"UTC", -62135596800, u"0001-01-01 00:00:00"},
        {"Europe/Berlin", 4102444800, u"2100-01-01 01:00:00"},
        {"Europe/Berlin", 1774746000, u"2026-03-29 03:00:00"},
        {"Europe/Berlin", 1792888200, u"2026-10-25 02:30:00"},  // the first of two
        {"Europe/Berlin", 1792891800, u"2026-10-25 02:30:00", 1792888200},
        {"Australia/Lord_Howe", 1775314800, u"2026-04-05 01:30:00", 1775313000},  // back by half an hour
        {"Europe/Moscow", 1414274400, u"2014-10-26 01:00:00", 1414270800},        // a new standard time
        {"Asia/Kolkata", 1774746000, u"2026-03-29 06:30:00"},
    };
    for (const auto& each : cases) {
        const time_zone zone(each.zone);
        shr_datetime record;
        ASSERT_TRUE(shr::local_time(record, each.seconds)) << each.seconds;
        EXPECT_EQ(text_of(record), each.text) << each.seconds;
        EXPECT_EQ(shr::seconds_of_local(record), each.back ? each.back : each.seconds);
    }
    const time_zone zone("Europe/Berlin");
    shr_datetime skipped;
    ASSERT_EQ(shr_datetime_parse(&skipped, u"2026-03-29 02:30:00", shr_kind_datetime), 0);
    // Clocks jump from 02:00 to 03:00 at 1774746000, so 02:30 does not exist. It counts as 1800
    // seconds after the jump, which is 03:30.
    EXPECT_EQ(shr::seconds_of_local(skipped), 1774747800);
    // The second value lies a whole day before year 1 in UTC: Berlin is ahead of UTC, so a single
    // second before would still fall into year 1 there.
    for (const std::int64_t outside :
         {std::int64_t{253402300800}, std::int64_t{-62135683200}, INT64_MAX, INT64_MIN})
        EXPECT_FALSE(shr::local_time(skipped, outside)) << outside;
}

TEST(LocalTime, ReadsTimeZones) {
    const time_zone zone("Europe/Berlin");
    const struct {
        const char16_t *text, *local;  // null: refused
    } cases[] = {
        {u"2026-03-05T14:07:09Z", u"2026-03-05 15:07:09"},
        {u"2026-07-05 14:07:09.25+05:30", u"2026-07-05 10:37:09"},
        {u"2026-01-01T00:30-0800", u"2026-01-01 09:30:00"},
        {u"2026-01-01T00:30:00+02", u"2025-12-31 23:30:00"},
        {u"2026-03-05 14:07:09", u"2026-03-05 14:07:09"},
        {u"2026-03-05", u"2026-03-05 00:00:00"},
        {u"2026-03-05Z", nullptr},
        {u"2026-03-05T14:07:09+2", nullptr},
        {u"2026-03-05T14:07:09+24:00", nullptr},
        {u"2026-03-05T14:07:09ZZ", nullptr},
        {u"+02:00", nullptr},
        {u"", nullptr},
    };
    for (const auto& each : cases) {
        shr_datetime record;
        // With +05:30, 14:07:09 is 08:37:09 in UTC and 10:37:09 in Berlin's summer. A text without
        // a zone is taken as local already.
        EXPECT_EQ(shr::parse_moment(record, each.text), each.local != nullptr)
            << std::u16string(each.text).size();
        if (each.local) {
            EXPECT_EQ(text_of(record), each.local);
        }
    }
    shr_datetime exact;
    ASSERT_TRUE(shr::parse_moment(exact, u"2026-07-05 14:07:09.25Z"));
    EXPECT_EQ(exact.microsecond, 250'000u);
}

}  // namespace
