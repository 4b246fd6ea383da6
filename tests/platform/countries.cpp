/*
 * Tests how numbers and dates are written and read by the customs of a country. The helpers each
 * cover one direction: number_through and date_through compile a mask and format a fixed kind of
 * value with it, while number_in and date_in turn local text into a plain form and let the general
 * parser judge it. The tests look up a country by its locale name and run these helpers on tables,
 * in part feeding the written text back into the reader.
 */
#include "shr/country.h"

#include <gtest/gtest.h>

#include <functional>

#include "shr/datetime.h"
#include "shr/mask.h"
#include "shr/number.h"
#include "shr/plainmask.h"

namespace {

using shr::country, shr::written;

// Formats through the compiled mask and, where the shortcut for plain masks applies, checks that
// it gives the same text. Every number row in the table thus tests both ways.
std::u16string number_through(const char16_t* mask, double number, const country& by) {
    char16_t compiled[shr_mask_size], text[shr_mask_size], plain[shr::plain_text_size];
    shr_format_compile_number(compiled, mask, shr_mask_size, 0, by);
    const std::u16string shown(text,
                               shr_format_double(text, shr_mask_size, compiled, number, shr_format_value));
    shr::plain_number taken;
    const shr::plain_mask is = shr::find_plain_mask(mask);
    // Both have to agree: the mask must be plain, and the number must be one that take_plain
    // accepts.
    if (is.is_plain && take_plain(taken, number)) {
        // write_plain fills the buffer backwards from its end and returns where the text begins.
        EXPECT_EQ(std::u16string(write_plain(std::end(plain), is, taken, by), std::end(plain)), shown);
    }
    return shown;
}

std::u16string date_through(const char16_t* mask, const country& by) {
    char16_t compiled[shr_mask_size], text[shr_mask_size];
    shr_datetime moment;
    // Day and month differ and are both below 13, so a swapped order shows as another date instead
    // of an error.
    shr_datetime_set(&moment, 2026, 3, 5, 14, 7, 9, 0);
    shr_format_compile_datetime(compiled, mask, shr_mask_size, by);
    return {text, shr_format_datetime(text, shr_mask_size, compiled, &moment, 0)};
}

// Returns the number in plain form, or "no" when the text is none.
std::u16string number_in(const char16_t* text, const country& there, written by) {
    const std::u16string plain = number_as_plain(text, there, by);
    // number_as_plain returns text even if it can't make a number of it, so the check is made
    // here.
    return shr_is_number(plain.c_str()) ? plain : u"no";
}
std::u16string date_in(const char16_t* text, const country& there) {
    shr_datetime read;
    char16_t plain[shr_datetime_text_size];
    // A nonzero result of the parser means that the text is no date.
    if (shr_datetime_parse(&read, date_as_plain(text, there).c_str(), shr_kind_date)) return u"no";
    return {plain, shr_datetime_format(plain, &read, shr_kind_date)};
}

// In the table, "~" stands for a no-break space.
TEST(Countries, WriteAndReadTheirNumbersAndDates) {
    // The names come in different forms, with and without a character set and with a hyphen or an
    // underscore. Their order is that of the columns below.
    static constexpr const char* names[] = {"C", "de_DE.UTF-8", "en-US", "fr_CH", "sv_SE"};
    // These lambdas return functions that keep the mask or text and wait for the country, so a
    // single table can hold all kinds of checks.
    const auto number = [](const char16_t* mask, double value) {
        return [=](const country& by) { return number_through(mask, value, by); };
    };
    const auto date = [](const char16_t* mask) {
        return [=](const country& by) { return date_through(mask, by); };
    };
    // Text from a user follows the country's habits: "1.250" is 1250 in Germany, where the point
    // separates thousands. "12.50" and "0.250" can't be grouped that way and keep their point as
    // the decimal sign.
    const auto typed = [](const char16_t* text) {
        return [=](const country& by) { return number_in(text, by, written::by_user); };
    };
    // Text from programs is read with the point as the decimal sign first, so "1.250" stays 1.250
    // in Germany too. A lone comma, as in "1,250", still becomes the decimal sign where the
    // country uses it so.
    const auto given = [](const char16_t* text) {
        return [=](const country& by) { return number_in(text, by, written::by_programs); };
    };
    // With slashes the country decides the order: "3/5/26" is 5 March in the United States and 3
    // May in Germany. With points the day comes first everywhere in the table, and a date that
    // begins with the year means the same for all.
    const auto day = [](const char16_t* text) {
        return [=](const country& by) { return date_in(text, by); };
    };
    // In the percent row, the quoted part of the mask keeps its point and comma in every country,
    // while the decimal sign before it changes.
    const struct {
        std::function<std::u16string(const country&)> text;
        const char16_t* expected[std::size(names)];
    } rows[] = {
        {number(u"#,##0.00", -1234567.5),
         {u"-1,234,567.50", u"-1~234~567,50", u"-1,234,567.50", u"-1~234~567,50", u"-1~234~567,50"}},
        {number(u"0.0#% \"a.b,c\"", 0.125),
         {u"12.5% a.b,c", u"12,5% a.b,c", u"12.5% a.b,c", u"12,5% a.b,c", u"12,5% a.b,c"}},
        {number(u"[general] kg", 1234.5),
         {u"1234.5 kg", u"1234,5 kg", u"1234.5 kg", u"1234,5 kg", u"1234,5 kg"}},
        {date(u"[shortdate] [time]"),
         {u"2026-03-05 14:07:09", u"05.03.2026 14:07:09", u"03/05/2026 14:07:09", u"05.03.2026 14:07:09",
          u"2026-03-05 14:07:09"}},
        {date(u"[longdate]"),
         {u"Thursday, March 5, 2026", u"Donnerstag, 5. März 2026", u"Thursday, March 5, 2026",
          u"jeudi, 5 mars 2026", u"torsdag 5 mars 2026"}},
        {date(u"ddd d mmm"), {u"Thu 5 Mar", u"Do 5 Mär", u"Thu 5 Mar", u"jeu. 5 mars", u"tors 5 mars"}},

        {typed(u"12,50"), {u"no", u"12.50", u"no", u"12.50", u"12.50"}},
        {typed(u"12.50"), {u"12.50", u"12.50", u"12.50", u"12.50", u"12.50"}},
        {typed(u"1.250"), {u"1.250", u"1250", u"1.250", u"1.250", u"1.250"}},
        {typed(u"0.250"), {u"0.250", u"0.250", u"0.250", u"0.250", u"0.250"}},
        {typed(u" -1.234.567,5e2 "), {u"no", u"-1234567.5e2", u"no", u"-1234567.5e2", u"-1234567.5e2"}},
        {typed(u"1'234"), {u"no", u"1234", u"1234", u"1234", u"1234"}},
        {typed(u"1.25.0"), {u"no", u"no", u"no", u"no", u"no"}},
        {given(u"1.250"), {u"1.250", u"1.250", u"1.250", u"1.250", u"1.250"}},
        {given(u"1,250"), {u"1,250", u"1.250", u"1,250", u"1.250", u"1.250"}},
        {given(u"1,234.5"), {u"1,234.5", u"1,234.5", u"1,234.5", u"1,234.5", u"1,234.5"}},
        {given(u"1\u00A0234,5"), {u"no", u"1234.5", u"no", u"1234.5", u"1234.5"}},

        {day(u"5.3.2026"), {u"2026-03-05", u"2026-03-05", u"2026-03-05", u"2026-03-05", u"2026-03-05"}},
        {day(u"3/5/26"), {u"2026-03-05", u"2026-05-03", u"2026-03-05", u"2026-05-03", u"2026-05-03"}},
        {day(u"2026-12-31"), {u"2026-12-31", u"2026-12-31", u"2026-12-31", u"2026-12-31", u"2026-12-31"}},
    };
    for (const auto& row : rows)
        for (std::size_t i = 0; i < std::size(names); ++i) {
            const country* const its = shr::find_country(names[i]);
            // Stops here when the name is unknown, since the country is dereferenced below.
            ASSERT_TRUE(its) << names[i];
            std::u16string expected = row.expected[i];
            std::ranges::replace(expected, u'~', u'\u00A0');
            EXPECT_EQ(row.text(*its), expected) << names[i] << ", row " << &row - rows + 1;
        }
    EXPECT_FALSE(shr::find_country("xx_YY"));
}

// A date that a mask has written for a country can be read there, whatever its order and names.
TEST(Countries, ReadTheDatesThatTheyShow) {
    const std::tuple<const char*, const char16_t*, const char16_t*> rows[] = {
        {"de_DE", u"05.03.2026", u"Donnerstag, 5. März 2026"},
        {"en_GB", u"05/03/2026", u"Thursday, 5 March 2026"},
        {"en_IE", u"05/03/2026", u"Thursday 5 March 2026"},
        {"en_AU", u"05/03/2026", u"Thursday 5 March 2026"},
        {"fr_FR", u"05/03/2026", u"jeudi 5 mars 2026"},
        {"nl_NL", u"05-03-2026", u"donderdag 5 maart 2026"},
        {"en_US", u"03/05/2026", u"Thursday, March 5, 2026"},
        {"sv_SE", u"2026-03-05", u"torsdag 5 mars 2026"}};
    for (const auto& [name, day, whole] : rows) {
        const country& its = *shr::find_country(name);
        EXPECT_EQ(date_through(u"[shortdate]", its), day) << name;
        // The date takes the country's form and the time is kept as it was.
        EXPECT_EQ(date_as_shown(u"2026-03-05 14:07", its), std::u16string(day) + u" 14:07") << name;
        // The way back has two steps: date_in_numbers replaces the names of days and months by
        // numbers, then date_in reads the result in the country's order.
        for (const char16_t* mask :
             {u"[shortdate]", u"[longdate]", u"ddd [shortdate]", u"d. mmmm yyyy", u"d mmm yyyy"})
            EXPECT_EQ(date_in(date_in_numbers(date_through(mask, its), its).c_str(), its), u"2026-03-05")
                << name << ", " << testing::PrintToString(date_through(mask, its));
    }
    EXPECT_EQ(date_in(u"12/31/2026", *shr::find_country("fr_FR")), u"no") << "the other order is never tried";
    // In Italian "mar" can be short for Tuesday or for March. As "apr" names the month here, "mar"
    // has to be taken as the weekday.
    EXPECT_EQ(date_in_numbers(u"mar 7 apr 2026", *shr::find_country("it_IT")), u"7.4.2026");
}

TEST(Countries, AreFoundByNamesThatTheirLanguagesHadBefore) {
    const std::pair<const char*, const char*> rows[] = {
        {"iw_IL", "he_IL"}, {"in_ID", "id_ID"},      {"ji", "yi"},
        {"no_NO", "nb_NO"}, {"sh_RS", "sr_Latn_RS"}, {"tl_PH", "fil_PH"}};
    for (const auto& [before, usual] : rows) {
        const country* const its = shr::find_country(before);
        ASSERT_TRUE(its) << before;
        // The long date contains the names of the day and the month, so it shows whether both
        // locale names lead to the same language and script.
        EXPECT_EQ(date_through(u"[longdate]", *its), date_through(u"[longdate]", *shr::find_country(usual)));
    }
}

// Some languages are written in two scripts.
TEST(Countries, WriteInTheScriptOfTheLocale) {
    // The word for March sounds the same in both scripts, so the letters alone tell which was
    // chosen. The part after "@" selects the script, and without it Serbian is written in
    // Cyrillic.
    EXPECT_EQ(date_through(u"mmmm", *shr::find_country("sr_RS.UTF-8")), u"март");
    EXPECT_EQ(date_through(u"mmmm", *shr::find_country("sr_RS.UTF-8@latin")), u"mart");
    EXPECT_EQ(date_through(u"mmmm", *shr::find_country("uz_UZ@cyrillic")), u"март");
}

}  // namespace
