#include "gui/controls/dates/datefields.h"

#include <algorithm>
#include <array>

#include "gui/controls/dates/days.h"
#include "shr/text.h"
#include "shr/textview.h"

namespace gui {

namespace {

std::u16string number_text(int number, int digits) {
    std::u16string text = shr::digits(number);
    if (static_cast<int>(text.size()) < digits)
        text.insert(0, static_cast<std::size_t>(digits) - text.size(), u'0');
    return text;
}

std::u16string_view keyword_mask(std::u16string_view word, const shr::country& by) {
    const std::u16string folded = shr::folded(word);
    if (folded == u"longdate") return by.long_date;
    return folded == u"time" ? u"hh:mm:ss" : by.short_date();
}

bool is_half(std::u16string_view rest, std::size_t& length) {
    for (const std::u16string_view each : {u"am/pm", u"a/p"}) {
        length = each.size();
        if (rest.size() >= length && std::ranges::equal(each, rest.substr(0, length), {}, {}, shr_fold_case))
            return true;
    }
    return false;
}

void add_fixed(std::vector<date_field>& all, std::u16string_view text) {
    if (all.empty() || all.back().what != date_field::fixed) all.push_back({});
    all.back().text += text;
}

// Adds the field for a letter of the mask that stands there `length` times.
void add_part(std::vector<date_field>& all, char16_t letter, int length) {
    const auto last = std::ranges::find_if(all.rbegin(), all.rend(),
                                           [](const date_field& f) { return f.what != date_field::fixed; });
    auto what = letter == u'd'   ? length > 2 ? date_field::weekday : date_field::day
                : letter == u'y' ? date_field::year
                : letter == u'h' ? date_field::hour
                : letter == u's' ? date_field::second
                : letter == u'm' ? date_field::month
                                 : date_field::fixed;
    if (what == date_field::fixed)
        return add_fixed(all, std::u16string(static_cast<std::size_t>(length), u'0'));
    // "m" is the minute behind an hour and before a second.
    if (last != all.rend()) {
        if (what == date_field::second && last->what == date_field::month) last->what = date_field::minute;
        if (what == date_field::month && last->what == date_field::hour && length < 3)
            what = date_field::minute;
    }
    all.push_back({what, length, {}});
}

}  // namespace

std::vector<date_field> fields_of_mask(std::u16string_view mask, const shr::country& by) {
    std::vector<date_field> all;
    while (!mask.empty() && mask[0] != u';') {  // behind the semicolon stands the mask for null
        const char16_t letter = shr_fold_case(mask[0]);
        std::size_t length = 1;
        if (letter == u'\\') {
            add_fixed(all, mask.substr(1, 1));
            length = 2;
        } else if (letter == u'"' || letter == u'\'' || letter == u'[') {
            const std::size_t end = std::min(mask.find(letter == u'[' ? u']' : letter, 1), mask.size());
            const std::u16string_view inside = mask.substr(1, end - 1);
            if (letter == u'[')
                for (date_field& each : fields_of_mask(keyword_mask(inside, by), by))
                    all.push_back(std::move(each));
            else
                add_fixed(all, inside);
            length = end + 1;
        } else if (is_half(mask, length)) {
            all.push_back({date_field::half, static_cast<int>(length), {}});
        } else if (std::u16string_view(u"dmyhsf").find(letter) != std::u16string_view::npos) {
            length = 1;
            while (length < mask.size() && shr_fold_case(mask[length]) == letter) ++length;
            add_part(all, letter, static_cast<int>(length));
        } else {
            length = 1;
            add_fixed(all, mask.substr(0, 1));
        }
        mask.remove_prefix(std::min(length, mask.size()));
    }
    return all;
}

std::u16string mask_in_numbers(std::u16string_view mask, const shr::country& by) {
    std::u16string order, date, time;
    char16_t sign = 0, last = 0;
    std::size_t digits_of_year = 4;
    for (const date_field& each : fields_of_mask(mask, by)) {
        const char16_t letter = u" ?ymdhms?"[each.what];
        if (is_part_of_day(each)) {
            order += letter;
            if (letter == u'y' && each.letters < 3) digits_of_year = 3;  // "yyy" takes two digits or four
        } else if (each.what == date_field::fixed) {
            if (const std::size_t at = each.text.find_first_of(u"./-");
                !order.empty() && order.size() < 3 && at != each.text.npos)
                sign = each.text[at];
        } else if (each.what == date_field::half) {
            time += u" am/pm";
        } else if (each.what != date_field::weekday) {
            ((time += last ? u":" : u"") += letter) += letter;
            last = letter;
        }
    }
    const bool has_day = order.size() == 3 && std::ranges::is_permutation(order, std::u16string_view(u"ymd"));
    if (!has_day) return {};
    // A mask without separators is typed as the country's short date.
    if (!sign) date = by.short_date();
    for (const char16_t letter : sign ? order : std::u16string()) {
        if (!date.empty()) date += sign;
        date.append(letter == u'y' ? digits_of_year : 2, letter);
    }
    return time.empty() ? date : date + u' ' + time;
}

date_field::kind first_written(std::u16string_view typed, const std::vector<date_field>& fields,
                               const shr::country& by) {
    const auto digits_from = [typed](std::size_t at) {
        return at > typed.size() ? 0
                                 : std::min(typed.find_first_not_of(u"0123456789", at), typed.size()) - at;
    };
    const std::size_t digits = digits_from(0);
    const auto first = std::ranges::find_if(fields, is_part_of_day);
    if (first == fields.end() || digits == typed.size() || !parts_dates(typed[digits]))
        return date_field::fixed;
    const char16_t sign = typed[digits];
    const std::size_t second = digits_from(digits + 1), third = digits_from(digits + second + 2);
    if (digits == 4 && (sign != u'.' || (second < 3 && third))) return date_field::year;
    const bool is_own = first + 1 != fields.end() && (first + 1)->text.starts_with(sign);
    // A date without a year begins with the month where the country begins with the year.
    if (first->what == date_field::year && !third && digits < 3 && by.begins_with_year(sign))
        return date_field::month;
    const bool is_of_country = !is_own && by.begins_with_year(sign) && third < 3;
    if (is_of_country && (first->what == date_field::year || (third && !by.is_plain)))
        return date_field::year;
    const bool has_own_year = first->what != date_field::year || (is_own && third < 3);
    if (has_own_year && (is_own || sign != u'.')) return first->what;
    return sign == u'.' || by.has_day_before_month ? date_field::day : date_field::month;
}

std::optional<shr_datetime> day_of_digits(std::u16string_view digits, const std::vector<date_field>& fields) {
    std::array<std::u16string_view, 3> parts{};  // year, month and day
    std::size_t at = 0;
    for (const date_field& each : fields) {
        if (!is_part_of_day(each)) continue;
        std::u16string_view& part = parts[static_cast<std::size_t>(each.what - date_field::year)];
        if (!part.empty()) continue;  // the mask has this field twice
        part = digits.substr(at, each.what == date_field::year ? 4 : 2);
        at += part.size();
    }
    const auto read = [](std::u16string_view year, std::u16string_view month, std::u16string_view day) {
        const std::u16string text =
            std::u16string(year) + u'-' + std::u16string(month) + u'-' + std::u16string(day);
        shr_datetime date{};
        return shr_datetime_parse(&date, text.c_str(), shr_kind_date) ? std::nullopt : std::optional(date);
    };
    const auto own = read(parts[0], parts[1], parts[2]);
    const auto from_year = read(digits.substr(0, 4), digits.substr(4, 2), digits.substr(6, 2));
    const bool is_usual = from_year && is_usual_year(from_year->year + 1900);
    // 20101203 could be a day of the year 1203, too, which is not meant.
    return is_usual && (!own || !is_usual_year(own->year + 1900)) ? from_year : own;
}

bool tell_one_day(std::u16string_view seven_digits, const std::vector<date_field>& fields) {
    int days = 0;
    for (const std::size_t part : {0, 2, 4, 6}) {
        const std::u16string whole = std::u16string(seven_digits).insert(part, 1, u'0');
        days += day_of_digits(whole, fields).has_value();
    }
    return days == 1;
}

int this_year() {
    shr_datetime now{};
    shr_datetime_now(&now);
    return now.year + 1900;
}

int value_of(const date_field& field, const shr_datetime& value, bool halves) {
    switch (field.what) {
        case date_field::year: return value.year + 1900;
        case date_field::month: return value.month + 1;
        case date_field::day: return value.day;
        case date_field::hour: return halves ? (value.hour + 11) % 12 + 1 : value.hour;
        case date_field::minute: return value.minute;
        case date_field::second: return value.second;
        case date_field::half: return value.hour >= 12;
        default: return 0;
    }
}

std::u16string text_of(const date_field& field, const shr_datetime& value, bool halves,
                       const shr::country& by) {
    const int number = value_of(field, value, halves);
    const bool is_short = field.letters == 3;
    switch (field.what) {
        case date_field::fixed: return field.text;
        case date_field::weekday:
            return std::u16string((is_short ? by.short_days : by.days)[shr_date_day_number(&value)]);
        case date_field::year:
            return field.letters > 2 ? number_text(number, 4) : number_text(number % 100, 2);
        case date_field::month:
            if (field.letters > 2)
                return std::u16string((is_short ? by.short_months : by.months)[value.month % 12]);
            break;
        case date_field::half:
            return std::u16string(number ? u"PM" : u"AM").substr(0, field.letters > 3 ? 2 : 1);
        default: break;
    }
    return number_text(number, field.letters);
}

namespace {

// Takes one part of a text after the other.
class shown_text {
  public:
    explicit shown_text(std::u16string_view text) : rest_(shr::trimmed(text)), length_(rest_.size()) {}

    bool is_done() const { return rest_.empty(); }
    // Blanks at the ends can't be seen, so a text may lack them.
    bool take(std::u16string_view words) {
        for (const char16_t each : words) {
            const bool is_blank = shr::is_any_blank(each);
            if (is_blank && (rest_.empty() || rest_.size() == length_)) continue;
            if (rest_.empty() ||
                (is_blank ? !shr::is_any_blank(rest_[0]) : shr_fold_case(rest_[0]) != shr_fold_case(each)))
                return false;
            rest_.remove_prefix(1);
        }
        return true;
    }
    // Takes the longest of the names that the text goes on with. Returns its index, or -1.
    template <std::size_t count>
    int take_name(const std::array<std::u16string_view, count>& names) {
        const std::u16string text = shr::folded(rest_);
        int found = -1;
        std::size_t length = 0;
        for (std::size_t i = 0; i < count; ++i)
            if (names[i].size() > length && text.starts_with(shr::folded(names[i])))
                found = static_cast<int>(i), length = names[i].size();
        rest_.remove_prefix(length);
        return found;
    }
    // Returns -1 for no number. At the end it needs `most` digits, since the user may still be typing.
    int take_number(std::size_t least, std::size_t most) {
        std::size_t length = 0;
        int number = 0;
        for (; length < std::min(most, rest_.size()) && shr::is_digit(rest_[length]); ++length)
            number = 10 * number + (rest_[length] - u'0');
        if (length < (length == rest_.size() ? most : least)) return -1;
        rest_.remove_prefix(length);
        return number;
    }

  private:
    std::u16string_view rest_;
    const std::size_t length_;
};

// Takes what the text has for the field. Returns -1 when something else stands there.
int take_field(shown_text& text, const date_field& field, const shr::country& by) {
    const bool is_short = field.letters == 3;
    switch (field.what) {
        case date_field::fixed: return text.take(field.text) ? 0 : -1;
        case date_field::weekday: return text.take_name(is_short ? by.short_days : by.days);
        case date_field::half: {
            constexpr std::array<std::u16string_view, 2> letters{u"A", u"P"}, whole{u"AM", u"PM"};
            return text.take_name(field.letters > 3 ? whole : letters);
        }
        case date_field::year: {
            const int year = field.letters > 2 ? text.take_number(4, 4) : text.take_number(2, 2);
            return year < 0 || field.letters > 2 ? year : year + (year < 50 ? 2000 : 1900);
        }
        case date_field::month:
            if (field.letters > 2) {
                const int month = text.take_name(is_short ? by.short_months : by.months);
                return month < 0 ? month : month + 1;
            }
            break;
        default: break;
    }
    return text.take_number(field.letters > 1 ? 2 : 1, 2);
}

}  // namespace

std::optional<shr_datetime> moment_shown(std::u16string_view text, const std::vector<date_field>& fields,
                                         const shr::country& by) {
    shown_text rest(text);
    std::array<int, date_field::half + 1> numbers;
    numbers.fill(-1);
    for (const date_field& each : fields) {
        const int number = take_field(rest, each, by);
        int& known = numbers[each.what];
        if (number < 0 || (each.what != date_field::fixed && known >= 0 && known != number)) return {};
        known = number;
    }
    const int year = numbers[date_field::year];
    if (!rest.is_done() || (by.has_other_calendar && year >= 0 && (year < 1800 || year >= 2200))) return {};
    const bool halves = numbers[date_field::half] >= 0;
    shr_datetime made{.year = 100, .month = 0, .day = 1};
    for (int what = date_field::year; what <= date_field::half; ++what) {
        const int number = numbers[static_cast<std::size_t>(what)];
        const date_field field{static_cast<date_field::kind>(what)};
        const field_range range = range_of(field, halves);
        if (number < 0) continue;
        if (number < range.least || number > range.most) return {};
        put(field, number, halves, made);
        if (value_of(field, made, halves) != number) return {};
    }
    const int weekday = numbers[date_field::weekday];
    if (weekday >= 0 && weekday != static_cast<int>(shr_date_day_number(&made))) return {};
    return made;
}

field_range range_of(const date_field& field, bool halves) {
    switch (field.what) {
        case date_field::year: return {1, 9999};
        case date_field::month: return {1, 12};
        case date_field::day: return {1, 31};
        case date_field::hour: return halves ? field_range{1, 12} : field_range{0, 23};
        case date_field::half: return {0, 1};
        default: return {0, 59};
    }
}

void put(const date_field& field, int number, bool halves, shr_datetime& value) {
    const auto small = static_cast<std::uint8_t>(number);
    const bool late = value.hour >= 12;
    switch (field.what) {
        case date_field::year: value.year = static_cast<std::int16_t>(number - 1900); break;
        case date_field::month: value.month = static_cast<std::uint8_t>(number - 1); break;
        case date_field::day: value.day = small; break;
        case date_field::hour:
            value.hour = halves ? static_cast<std::uint8_t>(number % 12 + 12 * late) : small;
            break;
        case date_field::minute: value.minute = small; break;
        case date_field::second: value.second = small; break;
        case date_field::half: value.hour = static_cast<std::uint8_t>(value.hour % 12 + 12 * number); break;
        default: break;
    }
    const auto month = std::chrono::year{value.year + 1900} / std::chrono::month{value.month + 1U};
    const std::chrono::year_month_day_last last = month / std::chrono::last;
    value.day = std::min(value.day, static_cast<std::uint8_t>(static_cast<unsigned>(last.day())));
}

}  // namespace gui
