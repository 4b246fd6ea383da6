#include "itemtext.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "shr/localtime.h"
#include "shr/number.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

// Reads whole numbers that have digits only, as most have: faster than the general way in read_item().
bool read_digits(std::u16string_view text, value& item) {
    constexpr std::size_t most = std::numeric_limits<std::int64_t>::digits10;
    if (text.empty() || text.size() > most || !std::ranges::all_of(text, shr::is_digit<char16_t>))
        return false;
    item = {type::int64};
    for (const char16_t each : text) item.integer = item.integer * 10 + (each - u'0');
    return true;
}

}  // namespace

int moment_kind(type of) {
    return of == type::date ? shr_kind_date : of == type::time ? shr_kind_time : shr_kind_datetime;
}

std::u16string text_of(const value& item) {
    std::u16string text;
    append_text_of(text, item);
    return text;
}

void append_text_of(std::u16string& to, const value& item) {
    if (item.is_null) return;
    if (item.type == type::text) {
        to += item.text;
        return;
    }
    char16_t text[std::max({shr_number_text_size, shr_dec_text_size, shr_datetime_text_size + 8})];
    std::uint32_t length;
    if (item.type >= type::date) {
        length = shr_datetime_format(text, &item.moment, moment_kind(item.type));
        if (const std::uint32_t rest = item.moment.microsecond; rest && item.type != type::date) {
            const std::u16string digits = shr::digits(rest + 1'000'000);
            text[length++] = u'.';
            for (std::size_t i = 1; i <= digits.find_last_not_of(u'0'); ++i) text[length++] = digits[i];
        }
    } else if (item.type == type::decimal) {
        length = shr_dec_to_string(text, &item.decimal);
    } else if (is_whole(item.type)) {
        char digits[24];
        const char* const end = std::to_chars(digits, std::end(digits), item.integer).ptr;
        length = static_cast<std::uint32_t>(std::copy<const char*>(digits, end, text) - text);
    } else if (item.type == type::real) {
        shr_dec shortest;  // the fewest digits that read back as this float
        if (!shr_dec_from_real(&shortest, static_cast<float>(item.number)) ||
            shr_dec_to_real(&shortest) != static_cast<float>(item.number))
            length = shr_format_double(text, std::size(text), nullptr, item.number, shr_format_value);
        else
            length = shr_dec_to_string(text, &shortest);
    } else {
        length = shr_format_double(text, std::size(text), nullptr, item.number, shr_format_value);
    }
    to.append(text, length);
}

// Cuts off midnight: databases and services write a day as 2026-05-05 00:00:00 or 2026-05-05T00:00:00Z.
static std::u16string_view without_midnight(std::u16string_view text) {
    constexpr std::size_t day = 10;
    const std::u16string_view behind = text.substr(std::min(text.size(), day));
    const bool is_midnight = (behind.starts_with(u" 00:00") || behind.starts_with(u"T00:00")) &&
                             behind.find_first_not_of(u"0:.Z", 1) == behind.npos;
    return is_midnight ? text.substr(0, day) : text;
}

bool read_item(std::u16string_view text, type to, value& item) {
    item = {to};
    if (to == type::text) {
        item.text = text;
        return true;
    }
    if (is_whole(to) && read_digits(text, item)) return convert_exactly(item, to);
    item.is_null = shr::trimmed(text).empty();
    if (item.is_null) return true;
    if (to == type::date) text = without_midnight(text);
    const std::u16string copy(text);
    if (to >= type::date)
        return shr_datetime_parse(&item.moment, copy.c_str(), moment_kind(to)) == 0 ||
               (to == type::datetime && shr::parse_moment(item.moment, text));
    if (!shr_is_number(copy.c_str())) return false;
    if (to == type::real || to == type::double_) {
        item.number = shr_text_to_double(copy.c_str());
        return std::isfinite(to == type::real ? static_cast<float>(item.number) : item.number);
    }
    item.type = type::decimal;
    return shr_dec_from_string(&item.decimal, copy.c_str()) && convert_exactly(item, to);
}

bool read_written(std::u16string_view text, type to, value& item) {
    if (to != type::real && to != type::double_) return read_item(text, to, item);
    constexpr double infinity = std::numeric_limits<double>::infinity();
    for (const double each : {infinity, -infinity, std::numeric_limits<double>::quiet_NaN()}) {
        item = {to};
        item.number = each;
        if (text_of(item) == text) return true;
    }
    return read_item(text, to, item);
}

bool read_item(std::u16string_view text, type to, const shr::country& there, value& item) {
    const bool has_date = to == type::date || to == type::datetime;
    // Plain dates begin with a year of four digits.
    const bool is_plain = !has_date || text.find_first_not_of(u"0123456789") == 4;
    return (is_plain && read_item(text, to, item)) ||
           (has_date && read_item(shr::date_as_plain(shr::date_in_numbers(text, there), there), to, item));
}

bool read_typed(std::u16string_view text, type to, const shr::country& there, value& item) {
    const bool has_date = to == type::date || to == type::datetime;
    return (!has_date || shr::is_clear_date(text, there)) && read_item(text, to, there, item);
}

std::u16string comparable_text(value item) {
    const bool has_places = is_number(item.type) && convert(item, type::decimal);
    if (item.type == type::date) (void)convert(item, type::datetime);  // every date has a datetime
    std::u16string text = text_of(item);
    if (has_places && text.find(u'.') != text.npos) {
        text.erase(text.find_last_not_of(u'0') + 1);
        if (text.back() == u'.') text.pop_back();
    }
    return text;
}

std::u16string text_for_user(std::u16string_view plain, type of, const shr::country& there) {
    const std::u16string text(plain);
    if (there.is_plain) return text;
    value item;
    if (of == type::date || of == type::datetime)
        return read_item(text, of, there, item) && !item.is_null ? shr::date_as_shown(text_of(item), there)
                                                                 : text;
    return is_number(of) && shr_is_number(text.c_str()) ? shr::number_as_shown(text, there) : text;
}

std::u16string_view example_of(type of) {
    return of == type::date                 ? u"2026-12-31"
           : of == type::time               ? u"18:30"
           : of == type::datetime           ? u"2026-12-31 18:30"
           : is_whole(of) || !is_number(of) ? u""
                                            : u"12.50";
}

std::u16string wanted_by(type of, std::u16string_view example, bool by_script) {
    if (of == type::boolean) return u"1 or 0";
    const std::u16string kind = of == type::date       ? u"a date"
                                : of == type::time     ? u"a time"
                                : of == type::datetime ? u"a date and time"
                                : is_whole(of)         ? u"a whole number"
                                                       : u"a number";
    // A plain number, such as 12.50 with a point, needs no example.
    const bool is_clear = example.empty() || (is_number(of) && example.find(u'.') != example.npos);
    return is_clear ? kind : kind + u", such as " + std::u16string(by_script ? example_of(of) : example);
}

bool is_equal(const value& a, const value& b) {
    if (a.is_null || b.is_null) return a.is_null == b.is_null;
    if (a.type == type::text) return std::ranges::equal(a.text, b.text);  // == takes twice the time
    if (a.type == type::decimal) return shr_dec_compare(&a.decimal, &b.decimal) == 0;
    if (a.type >= type::date) return pack_moment(a.moment) == pack_moment(b.moment);
    // The database gives 1.1 as a double, where the column holds the nearest 32-bit float.
    if (a.type == type::real) return static_cast<float>(a.number) == static_cast<float>(b.number);
    return is_whole(a.type) ? a.integer == b.integer : a.number == b.number;
}

}  // namespace gridlet
