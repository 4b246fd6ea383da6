// How the people of a country write numbers and dates: what masks show them, and how their texts are read.
//
// Digits, the minus and times are the same everywhere. Plain texts are those of number.h and datetime.h,
// which programs exchange; the plain country writes them, too, but for groups of three. What a country writes
// is for its people: 05/03/2026 is another day elsewhere. No group ends in a point.
#pragma once

#include <array>
#include <string>
#include <string_view>

namespace shr {

struct country {
    enum order : unsigned char { year_first, day_first, month_first };

    bool is_plain = false;
    char16_t point = u'.', group = u',';
    bool has_points_in_groups = false;  // people write 1.250 there
    order dates = year_first;
    char16_t date_sign = u'.';      // where the day comes first
    std::u16string_view long_date;  // as a mask
    std::array<std::u16string_view, 12> months, short_months;
    std::array<std::u16string_view, 12> months_alone;  // without a day, which changes them in some languages
    std::array<std::u16string_view, 7> days, short_days, shortest_days;  // from Sunday

    std::u16string_view short_date() const;  // as a mask
};

extern const country plain_country;
// That of LC_NUMERIC and LC_TIME, which LC_ALL and LANG may stand for; or of the machine, as in ansi.h. It is
// the plain one without a language. ICU is asked once, by the first who needs it.
const country& user_country();
// Such as "de-DE" or "de_DE.UTF-8". Null when nobody knows it. It stays for ever.
const country* find_country(std::string_view name);

// Such as Heute, for the user.
const std::u16string& word_for_today();

// A number or a date in plain form as people see it.
std::u16string number_as_shown(std::u16string_view plain, const country& by);
std::u16string date_as_shown(std::u16string_view plain, const country& by);

// What somebody has written there, in plain form; what is written in no way of the country comes back as it
// is. A single point in front of three digits ends a group only where people write so, and only in what
// they type: 1.250.
enum class written { by_people, by_programs };
std::u16string number_as_plain(std::u16string_view text, const country& there, written by);
// With points where the day comes first there: 3/5/26 is 3.5.26. The other order is never tried.
std::u16string date_as_plain(std::u16string_view text, const country& there);
// A date as masks show it there, with numbers alone: 5. März 2026 is 5.3.2026, 5 March is 5.3., and
// Do 05.03.2026 loses its day of the week. Any other text comes back as it is.
std::u16string date_in_numbers(std::u16string_view text, const country& there);
// As date_as_plain for the user's country: the text itself, unless it is such a date, which is made then.
const char16_t* date_of_user(const char16_t* text, std::u16string& made);

}  // namespace shr
