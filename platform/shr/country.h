// How users of a country write numbers and dates, for masks that show them and for reading what is typed.
//
// Digits, minus signs and times look the same in all countries. Programs exchange plain texts (number.h,
// datetime.h), since 05/03/2026 is another day elsewhere. `plain_country` is for such texts, but masks still
// group its digits by threes. Groups of digits are never shown with a point between them.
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
    char16_t point_of_prices = u'.';    // in prices; some users write it in other numbers, too
    bool has_points_in_groups = false;  // users may write 1.250 for 1250
    bool has_pairs_in_groups = false;   // digits are grouped as in 12,34,567
    std::u16string_view currency, currency_code;
    std::u16string_view currency_in_letters;  // such as TL, which some countries use beside the sign
    order dates = year_first;
    bool has_day_before_month = false;  // in dates with the year at the end or without a year
    char16_t date_sign = u'.';
    bool has_other_calendar = false;  // users may write 2569 for 2026
    std::u16string_view long_date;    // as a mask
    std::array<std::u16string_view, 12> months, short_months;
    std::array<std::u16string_view, 12> months_alone;  // names without a day, which differ in some languages
    std::array<std::u16string_view, 7> days, short_days, shortest_days;  // from Sunday
    std::array<std::u16string_view, 2> halves_of_day;                    // such as a. m. and p. m.

    bool has_dotless_i = false;  // the letters ı and I are a pair, and i and İ another

    std::u16string_view short_date() const;  // as a mask
    // Whether dates with this separator begin with the year: 26-12-31, or 12-31 without it.
    bool begins_with_year(char16_t sign) const {
        return dates == year_first && (sign == u'-' || sign == date_sign);
    }
};

extern const country plain_country;
// Returns the country of the user's LC_NUMERIC and LC_TIME, as locale_for() finds them; plain_country when
// these name no language, or one that ICU doesn't know. ICU is asked only once.
const country& user_country();
// Finds a country by a locale such as "de-DE" or "de_DE.UTF-8". Returns null when ICU doesn't know the
// language. The result is never freed.
const country* find_country(std::string_view name);

// Returns the letter that stands for this one and its other case when menus, lists and keys compare letters:
// the small one, and i for the Turkish ı and İ.
char16_t folded_letter(char16_t unit);
// Change the case by the rules of the country: in Turkish i becomes İ.
void make_upper(std::span<char16_t> text, const country& there);
void make_lower(std::span<char16_t> text, const country& there);

// Returns "Today" in the user's language.
const std::u16string& word_for_today();

// Convert the plain text of a number or a date to the form of the country.
std::u16string number_as_shown(std::u16string_view plain, const country& by);
std::u16string date_as_shown(std::u16string_view plain, const country& by);

// Whether the unit is a blank of any width.
bool is_any_blank(char16_t unit);
// Replaces the digits and signs of Arabic, Japanese and other keyboards by ASCII, and any dash by a minus.
std::u16string with_usual_digits(std::u16string_view text, const country& there);

// Converts a number in the form of the country to plain text. Returns any other text unchanged. The point of
// 1.250 separates groups only in typed text (`by_user`) of countries with such groups.
enum class written { by_user, by_programs };
std::u16string number_as_plain(std::u16string_view text, const country& there, written by);
// Converts what a user has typed or copied. Beside the digits there may be a currency, any minus or brackets,
// and letters of the mask: (12,50 €) is -12.50.
std::u16string amount_as_plain(std::u16string_view text, const country& there, std::u16string_view mask = {});

// Returns 12 for 12,- and 500 for 500/-. The dash stands for the cents and is no minus.
std::u16string_view without_empty_cents(std::u16string_view text);

// Converts a date in numbers to a form that datetime.h reads: 3/5/26 becomes 3.5.26 where the day stands
// before the month. The other order is never tried.
std::u16string date_as_plain(std::u16string_view text, const country& there);
// Converts a date to numbers that date_as_plain reads: 5. März 2026 becomes 5.3.2026, and Do 05.03.2026 loses
// its weekday. A date without a year gets `this_year`, unless it is 0. Returns any other text unchanged.
std::u16string date_in_numbers(std::u16string_view text, const country& there, int this_year = 0);
// Converts a time of day to the form of masks, wherever it stands in the text: 14 Uhr 30 becomes 14:30, and
// 2.30 p.m. becomes 2.30 PM. Other words stay as they are.
std::u16string time_in_numbers(std::u16string_view text, const country& there);
// Whether a date in numbers has only one meaning in the country. 5/3/2026 has two where dates begin with the
// year and have the month before the day. Years may count in another calendar.
bool is_clear_date(std::u16string_view in_numbers, const country& there);
// Applies date_as_plain for the user's country. Returns `text` itself, or the converted date in `made`.
const char16_t* date_of_user(const char16_t* text, std::u16string& made);

}  // namespace shr
