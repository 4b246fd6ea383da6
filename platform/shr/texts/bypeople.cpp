// Reads numbers, amounts of money, dates and times as users write them.
#include <unicode/uchar.h>
#include <unicode/unorm2.h>

#include <algorithm>
#include <array>
#include <optional>

#include "shr/country.h"
#include "shr/datetime.h"
#include "shr/number.h"
#include "shr/textview.h"
#include "shr/typedwords.h"
#include "win/icu.h"

namespace shr {

namespace {

constexpr std::u16string_view all_digits = u"0123456789";

// Whether the unit only marks the direction of writing. Arabic programs put such marks beside any sign.
bool is_mark(char16_t unit) {
    return unit == 0x200E || unit == 0x200F || unit == 0x061C || (unit >= 0x202A && unit <= 0x202E) ||
           (unit >= 0x2066 && unit <= 0x2069);
}

std::u16string without_marks(std::u16string_view text) {
    std::u16string made(text);
    std::erase_if(made, is_mark);
    return made;
}

// Whether the unit is a typographic minus or a dash, which programs and phones write for a minus.
bool is_minus(char16_t unit) {
    return unit == 0x2212 || (unit >= 0x2010 && unit <= 0x2014) || unit == 0xFE63 || unit == 0xFF0D;
}

bool is_currency(char16_t unit) {
    return unit == u'$' || (unit > 0xA0 && ICU(u_charType)(unit) == U_CURRENCY_SYMBOL);
}

// Replaces the currency, and in Sweden the colon, before the cents by the decimal point: 12€50 and 12:50.
std::u16string with_point(std::u16string_view text, const country& there) {
    std::u16string made(text);
    const std::size_t sign = made.find_last_not_of(all_digits);
    if (sign == made.npos || !sign || made.size() - sign != 3 || !is_digit(made[sign - 1])) return made;
    if (is_currency(made[sign]) || (made[sign] == u':' && there.currency_code == u"SEK"))
        made[sign] = there.point;
    return made;
}

bool ends_group(char16_t unit, const country& there) {
    return (is_any_blank(unit) && unit >= u' ') || unit == u'\'' || unit == 0x2019 ||
           (unit == u'.' && there.point != u'.');
}

// Removes the commas from a number such as 12,34,567. Returns any other text unchanged.
std::u16string without_pairs(std::u16string_view text) {
    std::u16string made(text);
    const std::size_t begin = text.find_first_of(all_digits);
    std::size_t end = std::min(text.find_first_not_of(u"0123456789,", begin), text.size());
    for (std::size_t length = 3;; length = 2) {
        const std::size_t comma = text.substr(0, end).rfind(u',');
        if (comma == text.npos || comma < begin) {
            const bool is_first = end - begin <= length && end > begin && text[begin] != u'0';
            return is_first ? made : std::u16string(text);
        }
        if (end - comma - 1 != length) return std::u16string(text);
        made.erase(comma, 1);
        end = comma;
    }
}

}  // namespace

bool is_any_blank(char16_t unit) {
    return is_blank(unit) || unit == 0x202F || (unit >= 0x2000 && unit <= 0x200A);
}

std::u16string with_usual_digits(std::u16string_view text, const country& there) {
    std::u16string made(text);
    constexpr char16_t first_of_others = 0x0660;
    for (char16_t& each : made) {
        if (is_minus(each)) each = u'-';
        if (each < first_of_others) continue;
        if (each == 0x3000)
            each = u' ';
        else if (each == 0x066A)
            each = u'%';
        else if (each == 0x066B || each == 0x066C)
            each = each == 0x066B ? there.point : there.group;
        else if (each > 0xFF00 && each < 0xFF5F)  // the full-width forms of ASCII
            each = static_cast<char16_t>(each - 0xFEE0);
        else if (const std::int32_t digit = ICU(u_charDigitValue)(each); digit >= 0)
            each = static_cast<char16_t>(u'0' + digit);
    }
    return made;
}

std::u16string_view without_empty_cents(std::u16string_view text) {
    const std::size_t dashes = text.find_last_not_of(u'-') + 1;
    const bool has_them = dashes > 1 && dashes < text.size() && is_digit(text[dashes - 2]) &&
                          std::u16string_view(u".,:/").find(text[dashes - 1]) != std::u16string_view::npos;
    return has_them ? text.substr(0, dashes - 1) : text;
}

namespace {

std::u16string read_number(std::u16string_view text, const country& there, written by) {
    const std::u16string price = by == written::by_user ? with_point(trimmed(text), there) : std::u16string();
    std::u16string_view rest = by == written::by_user ? price : trimmed(text);
    std::u16string made, as_it_is(text);
    if (there.is_plain || rest.empty()) return as_it_is;
    if (there.has_pairs_in_groups && text.find(u',') != text.npos) as_it_is = without_pairs(text);
    const auto take = [&](std::size_t count) {
        made += rest.substr(0, count);
        rest.remove_prefix(std::min(count, rest.size()));
    };
    const auto digits = [&](std::size_t from) {
        std::size_t end = from;
        while (end < rest.size() && is_digit(rest[end])) ++end;
        return end - from;
    };
    if (rest[0] == u'-' || rest[0] == u'+') take(1);
    const bool can_have_groups = digits(0) >= 1 && digits(0) <= 3 && rest[0] != u'0';
    std::size_t count = digits(0), groups = 0;
    take(count);
    const char16_t group = rest.empty() ? u'\0' : rest[0];
    for (; can_have_groups && !rest.empty() && rest[0] == group && ends_group(group, there) && digits(1) == 3;
         ++groups) {
        rest.remove_prefix(1);
        take(3);
    }
    const bool has_point = !rest.empty() && rest[0] == there.point;
    if (has_point) {
        rest.remove_prefix(1);
        made += u'.';
        count += digits(0);
        take(digits(0));
    }
    const bool is_point_alone = groups == 1 && group == u'.' && !has_point;
    const bool can_be_group = by == written::by_user && there.has_points_in_groups;
    if (!count || (is_point_alone && !can_be_group)) return as_it_is;
    if (!rest.empty() && rest[0] != u'e' && rest[0] != u'E') return as_it_is;
    return made.append(rest);
}

}  // namespace

std::u16string number_as_plain(std::u16string_view text, const country& there, written by) {
    std::u16string made = read_number(text, there, by);
    if (by == written::by_programs || there.point_of_prices == there.point || shr_is_number(made.c_str()))
        return made;
    country in_prices = there;
    in_prices.point = there.point_of_prices;
    const std::u16string price = read_number(text, in_prices, by);
    return shr_is_number(price.c_str()) ? price : made;
}

namespace {

std::u16string_view without_ends(std::u16string_view text) {
    while (!text.empty() && is_any_blank(text.front())) text.remove_prefix(1);
    while (!text.empty() && is_any_blank(text.back())) text.remove_suffix(1);
    return text;
}

bool take(std::u16string_view& text, std::u16string_view word) {
    const bool is_first = text.starts_with(word);
    if (word.empty() || !(is_first || text.ends_with(word))) return false;
    text = without_ends(is_first ? text.substr(word.size()) : text.substr(0, text.size() - word.size()));
    return true;
}

// Removes a minus, or the brackets that accounts have in its place.
bool take_minus(std::u16string_view& text) {
    text = without_empty_cents(text);
    return take(text, u"-") ||
           (text.starts_with(u'(') && text.ends_with(u')') && take(text, u"(") && take(text, u")"));
}

// Removes a word or sign at one end if the mask has it, too. Words count whole: 500 g is no number of kg.
bool take_own(std::u16string_view& text, std::u16string_view mask, bool at_end) {
    const auto sees = [&](std::size_t i) { return text[at_end ? text.size() - 1 - i : i]; };
    std::size_t length = 0;
    while (length < text.size() && is_in_word(sees(length))) ++length;
    const auto part = [&](std::size_t count) { return text.substr(at_end ? text.size() - count : 0, count); };
    bool has_it = false;
    if (length) {
        has_it = !each_word(mask, [word = folded(part(length))](auto begin, auto end) {
            return folded({begin, end}) != word;
        });
    } else if (length = !text.empty(); length) {
        constexpr std::u16string_view of_numbers = u"+-.,%()";
        has_it = !is_digit(sees(0)) && of_numbers.find(sees(0)) == of_numbers.npos &&
                 mask.find(sees(0)) != mask.npos;
    }
    if (has_it) text = at_end ? text.substr(0, text.size() - length) : text.substr(length);
    return has_it;
}

void take_currency(std::u16string_view& text, const country& there, std::u16string_view mask) {
    for (const bool at_end : {false, true})
        while (take_own(text, mask, at_end)) {
        }
    text = without_ends(text);
    const std::u16string sign = without_marks(there.currency);
    const bool has_point = sign.ends_with(u'.');  // many users leave the point out
    if (take(text, sign) || (has_point && take(text, std::u16string_view(sign).substr(0, sign.size() - 1))) ||
        take(text, there.currency_code) || take(text, there.currency_in_letters) || text.empty())
        return;
    if (there.currency_code == u"INR" && (take(text, u"Rs.") || take(text, u"Rs"))) return;
    for (const std::u16string_view end : {text.substr(0, 1), text.substr(text.size() - 1)})
        if (is_currency(end[0]) && take(text, end)) return;
}

}  // namespace

std::u16string amount_as_plain(std::u16string_view text, const country& there, std::u16string_view mask) {
    std::u16string given = with_usual_digits(without_marks(text), there);
    std::u16string_view rest = without_ends(given);
    bool is_below = take_minus(rest);
    take_currency(rest, there, mask);
    is_below = is_below || take_minus(rest);
    const std::u16string made = (is_below ? u"-" : u"") + number_as_plain(rest, there, written::by_user);
    return shr_is_number(made.c_str()) ? made : std::u16string(text);
}

namespace {

std::u16string century_of(std::u16string_view short_year) { return short_year < u"50" ? u"20" : u"19"; }

bool parts_numbers(char16_t sign) { return sign == u'.' || sign == u'/' || sign == u'-'; }

// A number that a text begins with, and the sign behind it.
struct part_of_date {
    std::u16string_view number;
    char16_t sign = 0;
};
part_of_date take_part(std::u16string_view& text) {
    part_of_date made{text.substr(0, text.find_first_not_of(all_digits))};
    text.remove_prefix(made.number.size());
    if (made.number.empty() || text.empty()) return made;
    made.sign = text[0];
    if (parts_numbers(made.sign) || is_any_blank(made.sign)) text = without_ends(text.substr(1));
    return made;
}

// Returns the time behind a date, without the points, commas and blanks between them.
std::u16string time_behind(std::u16string_view rest) {
    const std::size_t time = std::min(rest.find_first_not_of(u"., ()\xA0"), rest.size());
    return (time && time < rest.size() ? u" " : u"") + std::u16string(rest.substr(time));
}

std::u16string joined(std::u16string_view first, char16_t sign, std::u16string_view second,
                      std::u16string_view third) {
    return std::u16string(first).append(1, sign).append(second).append(1, sign).append(third);
}

// Adds the year to a date without one, such as 30/12 or 30.12., also when a time follows.
std::u16string with_year(std::u16string_view text, const country& there, int year) {
    std::u16string_view rest = text;
    const part_of_date first = take_part(rest), second = take_part(rest);
    const bool is_day = parts_numbers(first.sign) && first.number.size() < 3 && !second.number.empty() &&
                        second.number.size() < 3;
    const bool has_time = rest.find(u':') <= 2;
    const bool is_written_there =
        first.sign != u'.' || there.has_day_before_month || there.begins_with_year(first.sign);
    if (!is_day || !is_written_there || !(rest.empty() || has_time) || second.sign == u':')
        return std::u16string(text);
    const std::u16string this_year = digits(year);
    return (there.begins_with_year(first.sign) ? joined(this_year, first.sign, first.number, second.number)
                                               : joined(first.number, first.sign, second.number, this_year)) +
           (rest.empty() ? u"" : u" ") + std::u16string(rest);
}

}  // namespace

std::u16string date_as_plain(std::u16string_view text, const country& there) {
    text = trimmed(text);
    std::u16string_view rest = text;
    const part_of_date first = take_part(rest), second = take_part(rest);
    const std::u16string_view third = rest.substr(0, rest.find_first_not_of(all_digits));
    const char16_t sign = first.sign;
    const bool is_date = parts_numbers(sign) && !second.number.empty() && !third.empty() &&
                         (parts_numbers(second.sign) || (third.size() == 4 && is_any_blank(second.sign)));
    if (!is_date) return std::u16string(text);
    const std::u16string behind = time_behind(rest.substr(third.size()));
    if (first.number.size() == 4)
        return joined(first.number, sign == u'.' ? u'-' : sign, second.number, third) + behind;
    if (!there.is_plain && there.begins_with_year(sign) && first.number.size() == 2 && third.size() < 3)
        return century_of(first.number) + joined(first.number, u'-', second.number, third) + behind;
    // In the texts of datetime.h, points stand only in dates that begin with the day.
    const bool has_day_first = sign == u'.' || there.has_day_before_month;
    return joined(first.number, has_day_first ? u'.' : u'/', second.number, third) + behind;
}

namespace {

// The place of a month's or weekday's name in a text, and its index.
struct found_name {
    std::size_t at = 0, length = 0, number = 0;
};

// Scripts from Hebrew on don't count, since they write some words together.
bool is_letter(char16_t unit) { return unit >= u'A' && unit < 0x0590 && !is_any_blank(unit); }
bool goes_on(char16_t a, char16_t b) {
    return (is_digit(a) && is_digit(b)) || (is_letter(a) && is_letter(b));
}

// Keyboards of other countries lack some accents, so users type 5 fevrier and 3 aralik.
char16_t without_accent(char16_t letter) {
    constexpr char16_t first_with_one = 0xC0, dotless_i = 0x131;
    if (letter < first_with_one || !is_letter(letter)) return letter;
    if (letter == dotless_i) return u'i';
    UErrorCode status = U_ZERO_ERROR;
    char16_t parts[8];
    const std::int32_t length =
        ICU(unorm2_getDecomposition)(ICU(unorm2_getNFDInstance)(&status), static_cast<UChar32>(letter), parts,
                                     static_cast<std::int32_t>(std::size(parts)), &status);
    return U_SUCCESS(status) && length > 0 ? parts[0] : letter;
}

// Returns small letters without accents, by which names are compared. Each letter keeps its index.
std::u16string plain_letters(std::u16string_view text) {
    std::u16string made = folded(text);
    std::ranges::transform(made, made.begin(), without_accent);
    return made;
}

// Puts the longest of the names that stand in the text into `found`, if it is longer than the one there.
// `text` must have gone through `form`.
template <std::size_t count>
void look_for(std::u16string_view text, const std::array<std::u16string_view, count>& names,
              std::optional<found_name>& found, std::u16string (*form)(std::u16string_view) = plain_letters) {
    for (std::size_t number = 0; number < count; ++number) {
        std::u16string name = form(names[number]);
        if (name.ends_with(u'.')) name.pop_back();
        if (name.find_first_not_of(all_digits) == name.npos || (found && name.size() <= found->length))
            continue;
        for (std::size_t at = text.find(name); at != text.npos; at = text.find(name, at + 1)) {
            const std::size_t end = at + name.size();
            if ((at && goes_on(text[at - 1], name[0])) ||
                (end < text.size() && goes_on(name.back(), text[end])))
                continue;
            found = {at, name.size(), number};
            break;
        }
    }
}

// Accents are ignored only in a second search: in Slovakia št is another day than st.
std::optional<found_name> find_day(std::u16string_view text, const country& there) {
    std::optional<found_name> found;
    for (const auto form : {folded, plain_letters}) {
        const std::u16string letters = form(text);
        for (const country* each : {&there, &plain_country})
            for (const auto* names : {&each->days, &each->short_days}) look_for(letters, *names, found, form);
        if (found) break;
    }
    return found;
}

// Returns the month whose name, in the country or in English, begins with the word, as with Sept. Returns
// nothing for one or two letters, and when several months begin so, as with mar in Finland.
std::optional<std::size_t> month_begun_by(std::u16string_view word, const country& there) {
    constexpr std::size_t least = 3;
    // German spellings that no name begins with.
    constexpr std::pair<std::u16string_view, std::size_t> others[]{
        {u"jaenner", 0}, {u"maerz", 2}, {u"mrz", 2}};
    if (word.size() < least) return std::nullopt;
    for (const auto& [name, month] : others)
        if (name == word) return month;
    std::optional<std::size_t> found;
    for (std::size_t month = 0; month < there.months.size(); ++month) {
        const std::u16string_view names[]{there.months[month], there.months_alone[month],
                                          there.short_months[month], plain_country.months[month]};
        if (std::ranges::none_of(names, [word](auto name) { return plain_letters(name).starts_with(word); }))
            continue;
        if (found) return std::nullopt;
        found = month;
    }
    return found;
}

std::optional<found_name> find_month(std::u16string_view text, const country& there) {
    const std::u16string letters = plain_letters(text);
    std::optional<found_name> found;
    for (const auto* names : {&there.months, &there.months_alone, &there.short_months})
        look_for(letters, *names, found);
    if (found) return found;
    each_word(letters, [&](auto word, auto end) {
        const std::u16string_view its(word, end);
        const std::optional<std::size_t> month = month_begun_by(its, there);
        if (month && (!found || its.size() > found->length))
            found = {static_cast<std::size_t>(word - letters.begin()), its.size(), *month};
        return true;
    });
    return found;
}

void blank_out(std::u16string& text, const found_name& name) {
    std::fill_n(text.begin() + static_cast<std::ptrdiff_t>(name.at), name.length, u' ');
}

bool has_date_in_numbers(std::u16string_view text) {
    std::u16string_view rest = text.substr(std::min(text.find_first_of(all_digits), text.size()));
    return parts_numbers(take_part(rest).sign) && !take_part(rest).number.empty();
}

// Words that users write in dates, beside those in the country's long date.
constexpr std::u16string_view words_of_dates[]{
    u"st",   u"nd",   u"rd",  u"th",   u"er",     u"re",     u"e",   u"o",   u"º",    u"ª",
    u"on",   u"the",  u"of",  u"am",   u"den",    u"der",    u"dem", u"vom", u"le",   u"du",
    u"de",   u"del",  u"di",  u"il",   u"el",     u"la",     u"em",  u"en",  u"op",   u"d",
    u"año",  u"ano",  u"år",  u"dnia", u"r",      u"roku",   u"dne", u"g",   u"gada", u"godine",
    u"leta", u"года", u"год", u"року", u"година", u"године", u"г",   u"р",   u"του",  u"ngày",
    u"năm",  u"年",   u"月",  u"日",   u"号",     u"號",     u"년",  u"월",  u"일"};

std::u16string_view without_half(std::u16string_view time) {
    const bool has_one = time.ends_with(u" AM") || time.ends_with(u" PM");
    return time.substr(0, time.size() - (has_one ? 3 : 0));
}

// Returns the words that a mask shows as they are, between blanks.
std::u16string words_in(std::u16string_view mask) {
    std::u16string words = u" " + folded(mask) + u" ";
    bool is_quoted = false;
    for (char16_t& each : words) {
        if (each == u'\'') is_quoted = !is_quoted;
        if (!is_in_word(each) || (!is_quoted && each < 0x80)) each = u' ';
    }
    return words;
}

// Whether the text has words that don't belong to a date, as in 12 pieces May 40.
bool has_other_words(std::u16string_view text, const country& there) {
    const std::u16string all = folded(text), own = words_in(there.long_date);
    return !each_word(all, [&](auto word, auto end) {
        const std::u16string its(word, end);
        const std::optional<found_name> day = find_day(its, there);
        // The o belongs to the date in 1o de maio, but in 2O March it is a typing error.
        const bool is_first = own.find(u" de ") != own.npos && word != all.begin() && word[-1] == u'1' &&
                              (word - all.begin() == 1 || !is_digit(word[-2]));
        if (its == u"o" && !is_first) return false;
        return (day && day->length == its.size()) ||
               std::ranges::find(words_of_dates, its) != std::end(words_of_dates) ||
               own.find(u' ' + its + u' ') != own.npos;
    });
}

// Makes a date of the name of a month and the numbers beside it.
std::optional<std::u16string> date_beside(std::u16string numbers, const found_name& month,
                                          const country& there, int this_year) {
    blank_out(numbers, month);
    // Chinese, Japanese and Korean write these signs behind the year and the day.
    std::ranges::replace_if(
        numbers,
        [](char16_t unit) {
            return std::u16string_view(u"年日년일").find(unit) != std::u16string_view::npos;
        },
        u' ');
    std::size_t end = 0;
    const auto take_number = [&] {
        const std::size_t begin = std::min(numbers.find_first_of(all_digits, end), numbers.size());
        const std::size_t behind = std::min(numbers.find_first_not_of(all_digits, begin), numbers.size());
        const bool is_hour = behind < numbers.size() && (numbers[behind] == u':' || numbers[behind] == u'h');
        return is_hour ? std::u16string() : numbers.substr(begin, (end = behind) - begin);
    };
    std::u16string day = take_number(), year = take_number();
    if (day.size() > 2) std::swap(day, year);
    if (day.size() > 2) return std::nullopt;
    const std::u16string behind = time_in_numbers(std::u16string_view(numbers).substr(end), there);
    const std::size_t time = behind.find_first_of(all_digits);
    // Without a time, the rest of the text must belong to the date.
    const bool is_date =
        !day.empty() && !has_other_words(std::u16string_view(numbers).substr(0, end), there) &&
        !has_other_words(
            time == behind.npos ? std::u16string_view(numbers).substr(end) : without_half(behind), there);
    if (!is_date) return std::nullopt;
    if (year.empty() && this_year) year = digits(this_year);
    // In some countries a date with points begins with the year.
    const bool is_unclear = there.begins_with_year(u'.');
    if (is_unclear && year.empty()) return std::nullopt;
    const std::u16string number = digits(month.number + 1);
    if (is_unclear && year.size() == 2) year.insert(0, century_of(year));
    return (is_unclear ? joined(year, u'-', number, day) : joined(day, u'.', number, year)) +
           (time == behind.npos ? u"" : u" " + behind.substr(time));
}

// Whether the date falls on the weekday that is written with it. If not, either of them may be wrong.
bool is_on(std::size_t weekday, const std::u16string& date, const country& there) {
    const std::u16string plain = date_as_plain(date, there);
    shr_datetime day{};
    // Some languages write Sunday like the day of a date: 5日.
    return std::ranges::none_of(there.days[weekday], is_letter) ||
           shr_datetime_parse(&day, plain.substr(0, plain.find(u' ')).c_str(), shr_kind_date) ||
           shr_date_day_number(&day) == weekday;
}

}  // namespace

std::u16string date_in_numbers(std::u16string_view text, const country& there, int this_year) {
    std::u16string made = with_usual_digits(without_marks(trimmed(text)), there);
    const auto whole = [&](const std::u16string& date) {
        return this_year ? with_year(date, there, this_year) : date;
    };
    if (std::ranges::none_of(made, [](char16_t unit) { return unit >= u'A' && !is_any_blank(unit); }))
        return whole(made);
    std::u16string rest = folded(made);
    std::optional<found_name> month = find_month(rest, there);
    const auto weekday = find_day(rest, there);
    const bool is_in_month = month && weekday && month->length > weekday->length &&
                             weekday->at >= month->at && weekday->at < month->at + month->length;
    if (weekday && !is_in_month) {
        blank_out(rest, *weekday);
        // Some months are called like a weekday, so the search starts again without the weekday.
        const auto other_month = find_month(rest, there);
        if (!other_month && has_date_in_numbers(rest)) {
            std::u16string date = made;
            blank_out(date, *weekday);
            const std::size_t begin = date.find_first_of(all_digits);
            if (has_other_words(std::u16string_view(date).substr(0, begin), there)) return made;
            date = whole(date.substr(begin, date.find_last_not_of(u"., ()\xA0") + 1 - begin));
            return is_on(weekday->number, date, there) ? date : made;
        }
        if (other_month) {
            blank_out(made, *weekday);
            const auto date = date_beside(made, *other_month, there, this_year);
            return date && is_on(weekday->number, *date, there) ? *date : std::u16string(text);
        }
    }
    if (!month) {
        const std::size_t begin = std::min(made.find_first_of(all_digits), made.size());
        const bool has_date =
            has_date_in_numbers(made) && !has_other_words(std::u16string_view(made).substr(0, begin), there);
        return whole(has_date ? made.substr(begin) : made);
    }
    return date_beside(made, *month, there, this_year).value_or(std::u16string(text));
}

bool is_clear_date(std::u16string_view in_numbers, const country& there) {
    const part_of_date first = take_part(in_numbers), second = take_part(in_numbers),
                       third = take_part(in_numbers);
    const std::u16string_view year = first.number.size() == 4 ? first.number : third.number;
    if (!parts_numbers(first.sign) || second.number.empty()) return true;
    // In Thailand the year 69 may be 2026, which is 2569 there, or 1969.
    if (year.size() != 4) return !there.has_other_calendar || !parts_numbers(second.sign) || year.empty();
    if (there.has_other_calendar && (year < u"1800" || year >= u"2200")) return false;
    const bool is_known = there.is_plain || there.dates != country::year_first ||
                          there.has_day_before_month || first.sign == u'.' || first.number.size() == 4;
    const auto can_be_month = [](std::u16string_view number) { return number.size() < 2 || number < u"13"; };
    return is_known || !can_be_month(first.number) || !can_be_month(second.number);
}

namespace {

// Words that may stand in a time. Any other word may change its meaning, such as that for half an hour.
constexpr std::u16string_view words_of_times[]{
    u"h",   u"hr",   u"hrs",    u"hs",   u"min", u"s",   u"sec",  u"at",  u"am",   u"o",  u"clock", u"uhr",
    u"um",  u"uur",  u"u",      u"om",   u"kl",  u"klo", u"à",    u"às",  u"a",    u"as", u"las",   u"la",
    u"ore", u"alle", u"heures", u"hora", u"hod", u"v",   u"godz", u"óra", u"perc", u"ч",  u"час",   u"мин",
    u"в",   u"год",  u"хв",     u"時",   u"分",  u"秒",  u"时",   u"點",  u"点",   u"시", u"분",    u"초"};

// Whether an o belongs to 5 o'clock. Any other o is a typing error for 0: 1O:30.
bool is_of_clock(std::u16string_view before, std::u16string_view behind) {
    const std::size_t next = std::min(behind.find_first_not_of(u" '’"), behind.size());
    return before.ends_with(u' ') && (next == behind.size() || (next && behind[next] == u'c'));
}

// Returns the length of a name such as pm when the text begins with it, also as p.m. or p. m., else 0.
std::size_t length_of_half(std::u16string_view text, std::u16string_view name) {
    const auto is_between = [](char16_t unit) { return unit == u'.' || is_any_blank(unit); };
    std::size_t at = 0;
    for (const char16_t letter : name) {
        if (is_between(letter)) continue;
        while (at && at < text.size() && is_between(text[at])) ++at;
        if (at == text.size() || text[at++] != letter) return 0;
    }
    return at < text.size() && goes_on(text[at - 1], text[at]) ? 0 : at;
}

// Replaces am or pm in a folded text by blanks and returns it. Only some scripts have it before the hour.
std::u16string_view take_half_of_day(std::u16string& text, const country& there) {
    constexpr std::array<std::u16string_view, 2> plain{u" AM", u" PM"};
    if (text.size() > 1 && (text.ends_with(u'a') || text.ends_with(u'p')) &&
        !is_in_word(text[text.size() - 2])) {
        const std::u16string_view half = plain[text.back() == u'p'];
        text.back() = u' ';
        return half;
    }
    for (std::size_t at = 0, digits = 0; at < text.size(); ++at) {
        digits += is_digit(text[at]);
        if ((!digits && is_letter(text[at])) || (at && goes_on(text[at - 1], text[at]))) continue;
        for (const std::size_t half : {0, 1})
            for (const std::u16string_view name :
                 {there.halves_of_day[half], plain_country.halves_of_day[half]})
                if (const std::size_t length =
                        length_of_half(std::u16string_view(text).substr(at), folded(name))) {
                    text.replace(at, length, length, u' ');
                    return plain[half];
                }
    }
    return {};
}

}  // namespace

std::u16string time_in_numbers(std::u16string_view text, const country& there) {
    std::u16string made = folded(with_usual_digits(without_marks(text), there));
    const std::u16string_view half = take_half_of_day(made, there);
    each_word(made, [&](auto word, auto end) {
        const std::u16string_view its(word, end);
        const std::u16string_view before(made.begin(), word), behind(end, made.end());
        const bool can_go_on = behind.empty() && !before.empty() && !is_digit(before.back());
        const bool is_known = std::ranges::any_of(words_of_times, [&](std::u16string_view each) {
            return its == u"o" ? is_of_clock(before, behind)
                               : each == its || (can_go_on && each.starts_with(its));
        });
        if (is_known) {
            const std::u16string_view number = trimmed(before);
            const std::size_t digits = number.size() - (number.find_last_not_of(all_digits) + 1);
            std::fill(word, end, u' ');
            if (digits == 1 || digits == 2) *word = u':';  // no colon behind a year
        }
        return true;
    });
    return made.append(half);
}

const char16_t* date_of_user(const char16_t* text, std::u16string& made) {
    const char16_t* sign = text;
    while (is_blank(*sign)) ++sign;
    const char16_t* const first = sign;
    while (is_digit(*sign) && sign - first < 3) ++sign;
    const bool can_be = sign > first && sign - first < 3 && (*sign == u'/' || *sign == u'-');
    if (!can_be || !user_country().has_day_before_month) return text;
    made = date_as_plain(text, user_country());
    return made.c_str();
}

}  // namespace shr
