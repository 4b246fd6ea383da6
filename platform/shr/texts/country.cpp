/*
 * Describes how the people of a locale write numbers, money and dates, and rewrites plain texts
 * that way. find_country tidies the name, asks ICU through ask_for_signs and then ask_for_dates,
 * and keeps the result, or the failure, in a map behind a mutex. A finished country is not freed,
 * so pointers to it and views of its texts can be handed out and copied. user_country joins the
 * user's settings for numbers and for dates, and the functions at the end convert letters, numbers
 * and dates by a given country.
 */
#include "shr/country.h"

#include <unicode/ucal.h>
#include <unicode/ucurr.h>
#include <unicode/udat.h>
#include <unicode/uenum.h>
#include <unicode/unum.h>
#include <unicode/ures.h>

#include <algorithm>
#include <chrono>
#include <deque>
#include <map>
#include <memory>
#include <mutex>

#include "shr/ansi.h"
#include "shr/icu.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "win/icu.h"

namespace shr {

namespace {

constexpr char16_t hard_space = 0xA0;

// A country with the texts that its members point to. It is never freed.
struct known_country {
    country its;
    std::deque<std::u16string> texts = {};

    // A deque leaves its elements in place when it grows. A vector would move the strings, and
    // views of short ones, whose letters lie inside the string object, would dangle.
    std::u16string_view keep(std::u16string text) { return texts.emplace_back(std::move(text)); }
};

// Returns the text that a function of ICU writes into a buffer, which comes after its other arguments.
template <typename Function, typename... Arguments>
std::u16string text_by(Function* write, Arguments... arguments) {
    char16_t text[256];
    UErrorCode status = U_ZERO_ERROR;
    // A result that doesn't fit fails with an overflow status and becomes an empty text.
    const std::int32_t length =
        write(arguments..., text, static_cast<std::int32_t>(std::size(text)), &status);
    return U_SUCCESS(status) ? std::u16string(text, static_cast<std::size_t>(length)) : std::u16string();
}

// Replaces the former code of a language by the present one, such as iw by he.
std::string with_usual_language(const std::string& locale) {
    char tag[ULOC_FULLNAME_CAPACITY];
    UErrorCode status = U_ZERO_ERROR;
    // The strict mode refuses a malformed name instead of dropping its bad parts, and the name
    // then comes back unchanged. On success the parts are joined by hyphens: iw_IL becomes he-IL.
    const std::int32_t length =
        ICU(uloc_toLanguageTag)(locale.c_str(), tag, static_cast<std::int32_t>(sizeof tag), true, &status);
    return U_SUCCESS(status) ? std::string(tag, static_cast<std::size_t>(length)) : locale;
}

// For a language that it doesn't know, ICU uses the data of the user's own.
bool knows_language(const std::string& locale) {
    UErrorCode status = U_ZERO_ERROR;
    UResourceBundle* const texts = ICU(ures_open)(nullptr, locale.c_str(), &status);
    // ICU succeeds even when it falls back, so two checks are needed: the warning tells of the
    // default locale, and the name root tells that no language matched.
    const bool is_own = U_SUCCESS(status) && status != U_USING_DEFAULT_WARNING;
    const bool has_language =
        is_own && ICU(ures_getLocaleByType)(texts, ULOC_VALID_LOCALE, &status) != std::string_view("root");
    ICU(ures_close)(texts);
    return has_language;
}

// Returns the name of the currency in letters, such as TL; empty in older versions of ICU.
std::u16string_view currency_in_letters(const std::string& locale, std::u16string_view code) {
    UErrorCode status = U_ZERO_ERROR;
    std::int32_t length = 0;
    const char16_t* const name = ICU(ucurr_getName)(std::u16string(code).c_str(), locale.c_str(),
                                                    UCURR_VARIANT_SYMBOL_NAME, nullptr, &length, &status);
    return U_SUCCESS(status) && name ? std::u16string_view(name, static_cast<std::size_t>(length))
                                     : std::u16string_view();
}

// Fills the members for numbers and money. Returns false when ICU can't open a number format. A
// sign that comes back empty leaves its member as it was.
bool ask_for_signs(const std::string& locale, known_country& known) {
    country& to = known.its;
    UErrorCode status = U_ZERO_ERROR;
    UNumberFormat* const numbers =
        ICU_FUNCTION(unum_open)(UNUM_DECIMAL, nullptr, 0, locale.c_str(), nullptr, &status);
    if (U_FAILURE(status)) return false;
    const auto sign = [&](UNumberFormatSymbol which) {
        return text_by(ICU_FUNCTION(unum_getSymbol), numbers, which);
    };
    if (const std::u16string point = sign(UNUM_DECIMAL_SEPARATOR_SYMBOL); !point.empty()) to.point = point[0];
    // A country that writes 1.234,5 gets a hard space as its group sign, while a comma or an
    // apostrophe stays. has_points_in_groups below remembers the points.
    if (const std::u16string group = sign(UNUM_GROUPING_SEPARATOR_SYMBOL); !group.empty())
        to.group = group[0] == u'.' || is_any_blank(group[0]) ? hard_space : group[0];
    if (const std::u16string point = sign(UNUM_MONETARY_SEPARATOR_SYMBOL); !point.empty())
        to.point_of_prices = point[0];
    // Some countries part thousands by points only in amounts of money.
    to.has_points_in_groups = to.point != u'.' && (sign(UNUM_GROUPING_SEPARATOR_SYMBOL) == u"." ||
                                                   sign(UNUM_MONETARY_GROUPING_SEPARATOR_SYMBOL) == u".");
    // The secondary size is that of the groups left of the last one; 2 gives 12,34,567.
    to.has_pairs_in_groups = ICU_FUNCTION(unum_getAttribute)(numbers, UNUM_SECONDARY_GROUPING_SIZE) == 2;
    to.currency = known.keep(sign(UNUM_CURRENCY_SYMBOL));
    to.currency_code = known.keep(sign(UNUM_INTL_CURRENCY_SYMBOL));
    to.currency_in_letters = currency_in_letters(locale, to.currency_code);
    ICU_FUNCTION(unum_close)(numbers);
    return true;
}

// Converts a date pattern of ICU to a mask, in which a few letters differ.
std::u16string mask_of(std::u16string_view pattern) {
    // Handles a run of equal letters or a quoted text per round. EEEE, d. MMMM y becomes dddd, d.
    // mmmm yyyy: weekday and year get four letters whatever their count, and the month keeps its
    // count.
    std::u16string mask;
    while (!pattern.empty()) {
        const char16_t letter = pattern[0];
        const bool is_text = letter == u'\'';
        // A quoted text goes into the mask with its quotes. A run at the end of the pattern, or a
        // quote that isn't closed, gives a huge position, which the next line cuts to the last
        // letter.
        const std::size_t end = is_text ? pattern.find(letter, 1) : pattern.find_first_not_of(letter) - 1;
        const std::size_t length = std::min(end, pattern.size() - 1) + 1;
        if (letter == u'E' || letter == u'c')
            mask += u"dddd";
        else if (letter == u'y')
            mask += u"yyyy";
        else if (letter == u'M' || letter == u'L')
            mask.append(length, u'm');
        else if (letter != u'G')  // the era is left out
            mask += pattern.substr(0, length);
        pattern.remove_prefix(length);
    }
    return mask;
}

// Owns ICU's date format for one locale and style, without a time of day. Copying is forbidden
// because both copies would close the same format.
class dates_of {
  public:
    dates_of(const std::string& locale, UDateFormatStyle style) {
        UErrorCode status = U_ZERO_ERROR;
        format_ = ICU_FUNCTION(udat_open)(UDAT_NONE, style, locale.c_str(), u"UTC", -1, nullptr, 0, &status);
    }
    ~dates_of() {
        if (format_) ICU_FUNCTION(udat_close)(format_);
    }
    dates_of(const dates_of&) = delete;
    dates_of& operator=(const dates_of&) = delete;

    std::u16string pattern() const { return text_by(ICU_FUNCTION(udat_toPattern), format_, UBool{}); }
    std::u16string today() const {
        const auto now = std::chrono::system_clock::now().time_since_epoch();
        const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
        char16_t text[64];
        UErrorCode status = U_ZERO_ERROR;
        const std::int32_t length = ICU_FUNCTION(udat_format)(format_, static_cast<UDate>(milliseconds), text,
                                                              std::size(text), nullptr, &status);
        return U_SUCCESS(status) ? std::u16string(text, static_cast<std::size_t>(length)) : std::u16string();
    }
    template <std::size_t count>
    void names(known_country& to, std::array<std::u16string_view, count>& names, UDateFormatSymbolType which,
               int first = 0) const {
        static const auto get = ICU_FUNCTION(udat_getSymbols);
        // Takes consecutive symbols, beginning with `first`, until the array is full. One that
        // can't be read becomes an empty view.
        for (std::u16string_view& each : names) each = to.keep(text_by(get, format_, which, first++));
    }

  private:
    UDateFormat* format_ = nullptr;
};

// Looks at the first of ICU's calendars for the country, which is the preferred one.
bool has_other_calendar(const std::string& locale) {
    UErrorCode status = U_ZERO_ERROR;
    UEnumeration* const all =
        ICU_FUNCTION(ucal_getKeywordValuesForLocale)("calendar", locale.c_str(), true, &status);
    if (U_FAILURE(status)) return false;
    const char* const first = ICU(uenum_next)(all, nullptr, &status);
    // The text belongs to the enumeration, so it is compared before that is closed.
    const bool is_other = first && std::string_view(first) != "gregorian";
    ICU(uenum_close)(all);
    return is_other;
}

void ask_for_dates(const std::string& locale, known_country& to) {
    country& its = to.its;
    const std::u16string order = dates_of(locale, UDAT_SHORT).pattern();
    const std::size_t first = order.find_first_of(u"dMLy");
    // The first letter for a day, month or year decides: dd.MM.yy is day_first, M/d/yy is
    // month_first. A pattern without such a letter counts as year_first.
    its.dates = first == order.npos || order[first] == u'y' ? country::year_first
                : order[first] == u'd'                      ? country::day_first
                                                            : country::month_first;
    if (const std::size_t sign = order.find_first_of(u"/-."); sign != order.npos) its.date_sign = order[sign];
    const dates_of whole(locale, UDAT_FULL);
    const std::u16string pattern = whole.pattern();
    // A country can put the year first in short dates and still write the day before the month in
    // long ones, as with y-MM-dd beside EEEE d MMMM y.
    its.has_day_before_month = its.dates == country::day_first ||
                               (its.dates == country::year_first && pattern.find(u'd') < pattern.find(u'M'));
    its.long_date = to.keep(mask_of(pattern));
    whole.names(to, its.months, UDAT_MONTHS);
    whole.names(to, its.months_alone, UDAT_STANDALONE_MONTHS);
    whole.names(to, its.short_months, UDAT_STANDALONE_SHORT_MONTHS);
    // ICU counts weekdays from 1 and leaves symbol 0 empty, so reading from 0 would shift the
    // names by a day.
    constexpr int sunday = 1;
    whole.names(to, its.days, UDAT_WEEKDAYS, sunday);
    whole.names(to, its.short_days, UDAT_STANDALONE_SHORT_WEEKDAYS, sunday);
    whole.names(to, its.shortest_days, UDAT_STANDALONE_SHORTER_WEEKDAYS, sunday);
    whole.names(to, its.halves_of_day, UDAT_AM_PMS);
    constexpr std::size_t most_letters = 3;
    // Mo. becomes Mo, and a longer name without a point is cut to three units. Just the views
    // shrink; the kept texts stay whole.
    for (std::u16string_view& each : its.shortest_days)
        each = each.substr(0, std::min(each.find(u'.'), most_letters));
}

template <std::size_t count>
constexpr std::array<std::u16string_view, count> cut(std::array<std::u16string_view, count> names,
                                                     std::size_t length) {
    for (std::u16string_view& each : names) each = each.substr(0, length);
    return names;
}

constexpr std::array<std::u16string_view, 12> month_names{
    u"January", u"February", u"March",     u"April",   u"May",      u"June",
    u"July",    u"August",   u"September", u"October", u"November", u"December"};
constexpr std::array<std::u16string_view, 7> day_names{u"Sunday",   u"Monday", u"Tuesday", u"Wednesday",
                                                       u"Thursday", u"Friday", u"Saturday"};

// Inserts the script where ICU has it, as in sr_Latn_RS. Names of the C library have it at the end:
// sr_RS@latin.
std::string with_script(std::string locale, std::string_view name) {
    constexpr std::pair<std::string_view, const char*> scripts[]{
        {"@latin", "_Latn"}, {"@cyrillic", "_Cyrl"}, {"@devanagari", "_Deva"}};
    // The ending is looked for in the whole name, since the locale has already lost it. Without a
    // country the script goes to the end: sr@latin gives sr_Latn.
    for (const auto& [ending, script] : scripts)
        if (name.ends_with(ending)) locale.insert(std::min(locale.find('_'), locale.size()), script);
    return locale;
}

}  // namespace

// Stands for the C locale, and for the user's country when ICU can't describe it. Being constinit,
// it is ready before the constructors of global objects run.
constinit const country plain_country{.is_plain = true,
                                      .date_sign = u'-',
                                      .long_date = u"dddd, mmmm d, yyyy",
                                      .months = month_names,
                                      .short_months = cut(month_names, 3),
                                      .months_alone = month_names,
                                      .days = day_names,
                                      .short_days = cut(day_names, 3),
                                      .shortest_days = cut(day_names, 2),
                                      .halves_of_day = {u"AM", u"PM"}};

std::u16string_view country::short_date() const {
    if (dates == year_first) return u"yyyy-mm-dd";
    if (dates == month_first) return u"mm/dd/yyyy";
    return date_sign == u'/' ? u"dd/mm/yyyy" : date_sign == u'-' ? u"dd-mm-yyyy" : u"dd.mm.yyyy";
}

// Returns null when ICU is missing, doesn't know the language or fails to open a number format.
// sr-RS.UTF-8@latin becomes sr_RS and then sr_Latn_RS, the key in the map.
const country* find_country(std::string_view name) {
    std::string locale(name.substr(0, name.find_first_of(".@")));
    std::ranges::replace(locale, '-', '_');
    if (locale.empty() || locale == "C" || locale == "POSIX") return &plain_country;
    locale = with_script(std::move(locale), name);
    static std::mutex lock;
    static auto& all = *new std::map<std::string, std::unique_ptr<known_country>>;
    // Held while ICU is asked, so a second thread that wants the same country waits for it instead
    // of finding the entry still empty.
    const std::lock_guard locked(lock);
    // A new entry is null and stays so after a failure, so later calls with this key return null
    // without asking ICU again.
    const auto [found, is_new] = all.try_emplace(locale);
    if (is_new && icu_library()) {
        locale = with_usual_language(locale);
        const bool is_known = knows_language(locale);
        auto made = std::make_unique<known_country>();
        made->its.has_other_calendar = is_known && has_other_calendar(locale);
        made->its.has_dotless_i = locale.starts_with("tr") || locale.starts_with("az");
        // Latin digits and the Gregorian calendar, even if the country prefers others.
        locale += "@calendar=gregorian;numbers=latn";
        if (is_known && ask_for_signs(locale, *made)) {
            ask_for_dates(locale, *made);
            found->second = std::move(made);
        }
    }
    return found->second ? &found->second->its : nullptr;
}

// The locale is read at the first call, so a later change of it has no effect here.
const country& user_country() {
    static const country& its = *[]() -> const country* {
        const country* const numbers = find_country(locale_for("LC_NUMERIC"));
        const country* const dates = find_country(locale_for("LC_TIME"));
        if (!numbers || !dates) return &plain_country;
        if (numbers == dates) return dates;
        // Starts from the dates and takes over the members that ask_for_signs sets. The copied
        // views stay valid because the countries they come from are not freed.
        auto* const both = new country(*dates);
        both->is_plain = false;
        both->point = numbers->point;
        both->point_of_prices = numbers->point_of_prices;
        both->group = numbers->group;
        both->has_points_in_groups = numbers->has_points_in_groups;
        both->has_pairs_in_groups = numbers->has_pairs_in_groups;
        both->currency = numbers->currency;
        both->currency_code = numbers->currency_code;
        both->currency_in_letters = numbers->currency_in_letters;
        return both;
    }();
    return its;
}

// The dotted capital and the dotless small letter both become i, so they match a plain i whatever
// the country.
char16_t folded_letter(char16_t unit) {
    return unit == u'\u0130' || unit == u'\u0131' ? u'i' : shr_fold_case(unit);
}

void make_upper(std::span<char16_t> text, const country& there) {
    // Must come before the general conversion, which would turn i into the dotless I. make_lower
    // needs the same order for I.
    if (there.has_dotless_i) std::ranges::replace(text, u'i', u'\u0130');
    make_upper(text);
}
void make_lower(std::span<char16_t> text, const country& there) {
    if (there.has_dotless_i) std::ranges::replace(text, u'I', u'\u0131');
    make_lower(text);
}

const std::u16string& word_for_today() {
    static const std::u16string word = [] {
        const std::string name = locale_for("LC_TIME");
        std::u16string made;
        const country* const its = find_country(name);
        // A country that isn't plain also proves that ICU is there, which dates_of needs.
        if (its && !its->is_plain) {
            const std::string locale = with_script(name.substr(0, name.find_first_of(".@")), name);
            made = dates_of(with_usual_language(locale), UDAT_SHORT_RELATIVE).today();
        }
        if (made.empty()) return std::u16string(u"Today");
        // Raises the first unit alone, as in Heute from heute; the check above ensures that there
        // is one.
        make_upper({made.data(), 1});
        return made;
    }();
    return word;
}

std::u16string number_as_shown(std::u16string_view plain, const country& by) {
    std::u16string text(plain);
    // The commas must go first. With a decimal comma, 1,234.5 becomes 1234,5; in the reverse order
    // the new comma would be erased too.
    std::erase(text, u',');  // group separators
    std::ranges::replace(text, u'.', by.point);
    return text;
}

std::u16string date_as_shown(std::u16string_view plain, const country& by) {
    constexpr std::size_t length = 10;
    // Expects yyyy-mm-dd at the start and reads it by position, without checking the digits. A
    // shorter text comes back unchanged.
    if (plain.size() < length || by.dates == country::year_first) return std::u16string(plain);
    const std::u16string year(plain.substr(0, 4)), month(plain.substr(5, 2)), day(plain.substr(8, 2)),
        rest(plain.substr(length));
    const char16_t sign = by.dates == country::day_first ? by.date_sign : u'/';
    const bool has_day_first = by.dates == country::day_first;
    // What follows the date is kept: 2024-03-05 10:00 gives 05.03.2024 10:00 with the day first
    // and a point as sign, and 03/05/2024 10:00 with the month first.
    return (has_day_first ? day : month) + sign + (has_day_first ? month : day) + sign + year + rest;
}

}  // namespace shr
