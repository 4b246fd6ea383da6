// How the people of a country write numbers and dates: what masks show them, and how their texts are read.
//
// Shown are the same digits, minus and times everywhere. Plain texts are those of number.h and datetime.h,
// which programs exchange; the plain country writes them, too, but for groups of three. What a country writes
// is for its people: 05/03/2026 is another day elsewhere. No group ends in a point.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

namespace shr {

struct country {
    enum order : unsigned char { year_first, day_first, month_first };

    bool is_plain = false;
    char16_t point = u'.', group = u',';
    char16_t point_of_prices = u'.';    // which some write in other numbers, too
    bool has_points_in_groups = false;  // people write 1.250 there
    bool has_pairs_in_groups = false;   // and 12,34,567 there
    std::u16string_view currency, currency_code;
    std::u16string_view currency_in_letters;  // which some countries have beside the sign: TL
    order dates = year_first;
    bool has_day_before_month = false;  // where the year stands at the end, or not at all
    char16_t date_sign = u'.';
    bool has_other_calendar = false;  // people may write 2569 for 2026 there
    std::u16string_view long_date;    // as a mask
    std::array<std::u16string_view, 12> months, short_months;
    std::array<std::u16string_view, 12> months_alone;  // without a day, which changes them in some languages
    std::array<std::u16string_view, 7> days, short_days, shortest_days;  // from Sunday
    std::array<std::u16string_view, 2> halves_of_day;                    // such as a. m. and p. m.

    bool has_dotless_i = false;  // ı and I, i and İ are two letters there

    std::u16string_view short_date() const;  // as a mask
    // People write 26-12-31 there, or 12-31.
    bool begins_with_year(char16_t sign) const {
        return dates == year_first && (sign == u'-' || sign == date_sign);
    }
};

extern const country plain_country;
// That of LC_NUMERIC and LC_TIME, which LC_ALL and LANG may stand for; or of the machine, as in ansi.h. It is
// the plain one without a language. ICU is asked once, by the first who needs it.
const country& user_country();
// Such as "de-DE" or "de_DE.UTF-8". Null when nobody knows it. It stays for ever.
const country* find_country(std::string_view name);

// The unit that stands for a letter where people look for it by a key. Those of Turkish, ı and İ, are found
// by i everywhere.
char16_t folded_letter(char16_t unit);
// What people write in large or small letters.
void make_upper(std::span<char16_t> text, const country& there);
void make_lower(std::span<char16_t> text, const country& there);

// Such as Heute, for the user.
const std::u16string& word_for_today();

// A number or a date in plain form as people see it.
std::u16string number_as_shown(std::u16string_view plain, const country& by);
std::u16string date_as_shown(std::u16string_view plain, const country& by);

// Of any width.
bool is_any_blank(char16_t unit);
// With those of ASCII in place of digits and signs of other scripts, as Arabic and Japanese keyboards have
// them, and of any dash.
std::u16string with_usual_digits(std::u16string_view text, const country& there);

// A number that is written in a way of the country, in plain form. Any other text comes back as it is. A
// single point in front of three digits ends a group only where people write so, and only in what they type:
// 1.250.
enum class written { by_people, by_programs };
std::u16string number_as_plain(std::u16string_view text, const country& there, written by);
// The same for all that people have typed or copied. A currency, any minus or brackets may stand beside the
// digits, and so may the letters of a mask: (12,50 €) is -12.50.
std::u16string amount_as_plain(std::u16string_view text, const country& there, std::u16string_view mask = {});

// 12 of 12,- or 500 of 500/-, which are no numbers below 0.
std::u16string_view without_empty_cents(std::u16string_view text);

// A date in numbers as datetime.h reads it: 3/5/26 is 3.5.26 where people write the day before the month. The
// other order is never tried.
std::u16string date_as_plain(std::u16string_view text, const country& there);
// A date as masks show it there, with numbers alone: 5. März 2026 is 5.3.2026, and Do 05.03.2026 loses its
// day of the week. One without a year gets this one, if it is given. Any other text comes back as it is.
std::u16string date_in_numbers(std::u16string_view text, const country& there, int this_year = 0);
// A time of day as masks show it, wherever it stands in the text: 14 Uhr 30 is 14:30, and 2.30 p.m. is
// 2.30 PM. Other words stay as they are.
std::u16string time_in_numbers(std::u16string_view text, const country& there);
// Whether such a date is one day alone there. With the year at the end nobody can tell which is the month of
// 5/3/2026 where people begin with the year and name the month before the day; years may be of their own
// calendar.
bool is_clear_date(std::u16string_view in_numbers, const country& there);
// As date_as_plain for the user's country: the text itself, unless it is such a date, which is made then.
const char16_t* date_of_user(const char16_t* text, std::u16string& made);

}  // namespace shr
