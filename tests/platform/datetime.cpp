/*
 * Checks the date and time calls of shr/datetime.h against a table of known dates, a day-by-day
 * walk, the ends of the calendar, texts in many notations and records of arbitrary bytes. The
 * helpers widen plain strings for the parser and turn records back into strings, so that a failed
 * check prints something readable. Two different rules on failure matter here: a refused parse
 * leaves the record as it was, while a refused set or day shift writes 1900-01-01 00:00:00.
 */
#include "shr/datetime.h"
#include "../folders.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <string>

namespace {

std::string text_of(const shr_datetime& record, int kind) {
    char16_t text[shr_datetime_text_size];
    const std::uint32_t length = shr_datetime_format(text, &record, kind);
    std::string result(text, text + length);
    // The formatted text ends at the seconds, so the microseconds are added here: 500000 gives
    // ".500000". They are left out for a date, whatever the record holds.
    if (kind != shr_kind_date && record.microsecond) result += "." + std::to_string(record.microsecond);
    return result;
}

// Each char becomes one UTF-16 unit, which is right for ASCII only.
std::u16string wide(const std::string& text) { return {text.begin(), text.end()}; }

shr_datetime date(const std::string& text) {
    shr_datetime record;
    EXPECT_EQ(shr_datetime_parse(&record, wide(text).c_str(), shr_kind_date), 0) << text;
    return record;
}

// Returns the date in the text, or "no" when it is refused and the record unchanged.
std::string read(const char* text, int kind, bool extended) {
    shr_datetime record;
    // The pattern makes a stray write visible. If a refused parse alters the record, the answer is
    // "changed", which matches no expected text.
    std::memset(&record, 0x55, sizeof record);
    const shr_datetime before = record;
    const std::u16string units = wide(text);
    const int answer = extended ? shr_datetime_parse_ex(&record, units.c_str(), kind, 0)
                                : shr_datetime_parse(&record, units.c_str(), kind);
    if (answer == 0) return text_of(record, kind);
    return std::memcmp(&record, &before, sizeof record) == 0 ? "no" : "changed";
}

}  // namespace

TEST(Dates, AgreeWithPython) {
    const shr_datetime first = date("1900-01-01");
    std::ifstream table(test_data("/dates.txt"));
    std::string text;
    std::uint32_t weekday = 0;
    std::int32_t days = 0;
    int lines = 0;
    // Each row holds a date, its weekday number and its distance in days from 1900-01-01. Without
    // a table the loop runs no check at all; the line count at the end catches that.
    for (; table >> text >> weekday >> days; lines++) {
        const shr_datetime record = date(text);
        EXPECT_EQ(shr_date_day_number(&record), weekday) << text;
        EXPECT_EQ(shr_date_days_after(&record, &first), days) << text;
        shr_datetime found;
        // The way back: the distance added to 1900-01-01 must give the date again.
        EXPECT_TRUE(shr_date_add_days(&found, &first, days));
        EXPECT_EQ(text_of(found, shr_kind_date), text);
    }
    EXPECT_GT(lines, 700);
}

TEST(Dates, EachDayFollowsTheOneBefore) {
    shr_datetime day = date("1900-01-01"), next;
    // The year field counts from 1900, so 410 stands for 2310 and the walk covers a whole 400-year
    // cycle of leap years, about 150,000 days.
    for (const shr_datetime first = day; day.year <= 410; day = next) {
        // ASSERT leaves the test at the first wrong day; otherwise one mistake could be reported
        // for all days after it.
        ASSERT_TRUE(shr_datetime_valid(&day, shr_kind_date));
        ASSERT_TRUE(shr_date_add_days(&next, &day, 1));
        ASSERT_EQ(shr_date_days_after(&next, &day), 1);
        ASSERT_EQ(shr_date_day_number(&next), (shr_date_day_number(&day) + 1) % 7);
        ASSERT_EQ(shr_datetime_compare(&day, &next), -1);
        // The day either goes up by one or starts again at 1, which no month allows before its
        // 28th.
        ASSERT_TRUE(next.day == day.day + 1 || (next.day == 1 && day.day >= 28));
        ASSERT_GE(shr_date_days_after(&day, &first), 0);
    }
}

TEST(Dates, CalendarHasEnds) {
    const shr_datetime last = date("9999-12-31"), first = date("0001-01-01");
    shr_datetime result;
    EXPECT_FALSE(shr_date_add_days(&result, &last, 1));
    EXPECT_EQ(text_of(result, shr_kind_datetime), "1900-01-01 00:00:00");
    EXPECT_FALSE(shr_date_add_days(&result, &first, -1));
    // Shifts this large must be refused too, not wrap around to a date that looks valid.
    EXPECT_FALSE(shr_date_add_days(&result, &last, INT32_MAX));
    EXPECT_FALSE(shr_date_add_days(&result, &first, INT32_MIN));
}

TEST(Dates, ReadsText) {
    // The rows fix the reading rules: slashes and dashes put the month first, dots the day; years
    // up to 49 belong to 2000 and 50 to 1950; digits after the sixth decimal place are cut off,
    // not rounded.
    struct {
        const char* text;
        // 1 asks for date and time, 2 for a date, 3 for a time; 4 is no kind and is refused.
        int kind;
        // The two answers differ only where a text with both date and time is read as one of them:
        // the plain parser refuses it, the extended one takes the part asked for.
        const char *expected, *extended;
    } const cases[] = {
        {"2026-12-26", 2, "2026-12-26", "2026-12-26"},
        {" 2026/ 1/ 2 ", 2, "2026-01-02", "2026-01-02"},
        {"12/26/2026", 2, "2026-12-26", "2026-12-26"},
        {"1-2-49", 2, "2049-01-02", "2049-01-02"},
        {"1/2/50", 2, "1950-01-02", "1950-01-02"},
        {"26.12.2026", 2, "2026-12-26", "2026-12-26"},
        {"1. 2. 49", 2, "2049-02-01", "2049-02-01"},
        {"2026.12.26", 2, "no", "no"},
        {"Dec 26 2026", 2, "2026-12-26", "2026-12-26"},
        {"december 26, 2026", 2, "2026-12-26", "2026-12-26"},
        {"26 Sep. 2026", 2, "2026-09-26", "2026-09-26"},
        {"2024-02-29", 2, "2024-02-29", "2024-02-29"},
        {"2026-02-29", 2, "no", "no"},
        {"1900-02-29", 2, "no", "no"},
        {"26/12/2026", 2, "no", "no"},
        {"2026-12/26", 2, "no", "no"},
        {"12/26/,2026", 2, "no", "no"},
        {"12/26/202", 2, "no", "no"},
        {"2026-12-260", 2, "no", "no"},
        {"Dez 26 2026", 2, "no", "no"},
        {"Dece 26 2026", 2, "no", "no"},
        {"2026-12-26 x", 2, "no", "no"},
        {"", 2, "no", "no"},
        {"abc", 2, "no", "no"},
        {"2026-12-26 10:30", 2, "no", "2026-12-26"},
        {"10:30", 3, "10:30:00", "10:30:00"},
        {"10:30:05.123456", 3, "10:30:05.123456", "10:30:05.123456"},
        {"10:30:05.1234569", 3, "10:30:05.123456", "10:30:05.123456"},
        {"10:30 PM", 3, "22:30:00", "22:30:00"},
        {"12:00am", 3, "00:00:00", "00:00:00"},
        {"12:30:59 pm", 3, "12:30:59", "12:30:59"},
        {"13:00 PM", 3, "no", "no"},
        {"24:00", 3, "no", "no"},
        {"10:60", 3, "no", "no"},
        {"10:30:", 3, "no", "no"},
        {"2026-12-26 10:30", 3, "no", "10:30:00"},
        {"2026-12-26", 3, "no", "no"},
        {"2026-12-26 10:30", 1, "2026-12-26 10:30:00", "2026-12-26 10:30:00"},
        {"2026-12-26T10:30:05.5", 1, "2026-12-26 10:30:05.500000", "2026-12-26 10:30:05.500000"},
        {"Dec 26 2026 10:30 PM", 1, "2026-12-26 22:30:00", "2026-12-26 22:30:00"},
        {"12/26/2026", 1, "2026-12-26 00:00:00", "2026-12-26 00:00:00"},
        {"10:30", 1, "no", "no"},
        {"2026-12-2610:30", 1, "no", "no"},
        {"2026-12-26", 4, "no", "no"},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(read(each.text, each.kind, false), each.expected) << each.text;
        EXPECT_EQ(read(each.text, each.kind, true), each.extended) << each.text;
    }
}

TEST(Dates, SetRefusesWhatDoesNotExist) {
    shr_datetime record;
    // A date of zeros makes a record that holds only a time.
    EXPECT_TRUE(shr_datetime_set(&record, 0, 0, 0, 23, 59, 59, 999999));
    EXPECT_EQ(record.year | record.month | record.day, 0);
    const shr_datetime time = record;
    // Day 0 of January 1900 is another way to write "no date" and must give the same bytes.
    EXPECT_TRUE(shr_datetime_set(&record, 1900, 1, 0, 23, 59, 59, 999999));
    EXPECT_EQ(std::memcmp(&record, &time, sizeof time), 0);
    // One value is out of range in each: month 13, February 30, hour 24.
    for (const auto& [month, day, hour] :
         {std::array{13, 1, 0}, std::array{2, 30, 0}, std::array{1, 1, 24}}) {
        EXPECT_FALSE(shr_datetime_set(&record, 2026, month, day, hour, 0, 0, 0));
        EXPECT_EQ(text_of(record, shr_kind_datetime), "1900-01-01 00:00:00");
    }
    shr_datetime_now(&record);
    EXPECT_TRUE(shr_datetime_valid(&record, shr_kind_datetime));
}

// Records from files and messages may hold any bytes.
TEST(Dates, AnyBytesCanBeRead) {
    const shr_datetime normal = date("2026-12-26");
    for (const int byte : {0x00, 0x7F, 0x80, 0xFF}) {
        shr_datetime wild;
        std::memset(&wild, byte, sizeof wild);
        // Zero bytes fail as well, because day 0 is no date.
        EXPECT_FALSE(shr_datetime_valid(&wild, shr_kind_date));
        EXPECT_LT(shr_date_day_number(&wild), 7u);
        EXPECT_LT(text_of(wild, shr_kind_datetime).size(), 40u);
        // Swapping the operands must flip the sign even for broken records, or sorting them would
        // have no consistent order.
        EXPECT_EQ(shr_datetime_compare(&wild, &normal), -shr_datetime_compare(&normal, &wild));
    }
}
