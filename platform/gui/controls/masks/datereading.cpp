// What people type into a date mask. All of it is read each time, as numbers and the signs between them:
// signs tell where a number ends, and three numbers with signs are a whole date, in whatever order people
// write it. Digits alone go on from field to field.
#include <algorithm>

#include "gui/controls/masks/datemask.h"
#include "shr/text.h"

namespace gui {

namespace {

bool is_letter(char16_t each) { return each >= u'A' && each != 0xA0; }

// Whether it is a letter, or a sign that stands in no date or time.
bool is_strange(char16_t each) {
    return is_letter(each) ||
           (!shr::is_digit(each) &&
            std::u16string_view(u"./-:, '()").find(each) == std::u16string_view::npos && each != 0xA0);
}

// Returns the last two digits of a year from 1950 to 2049, else only its first, since two would mislead.
std::u16string_view short_year(std::u16string_view digits) {
    if (digits.size() < 3) return digits;
    const bool is_held = digits.size() == 4 && digits >= u"1950" && digits < u"2050";
    return is_held ? digits.substr(2) : digits.substr(0, 1);
}

bool is_whole_year(std::u16string_view digits) {
    return digits.size() == 4 && digits > u"19" && digits < u"21";
}

// Removes AM or PM from the end. Returns A or P, or 0 when neither stands there.
char16_t take_half(std::u16string& text) {
    if (!text.ends_with(u" AM") && !text.ends_with(u" PM")) return 0;
    const char16_t half = text[text.size() - 2];
    text.erase(text.size() - 3);
    return half;
}

// Replaces the T that programs write between a date and its time.
std::u16string without_time_sign(std::u16string_view letters) {
    std::u16string text(letters);
    const std::size_t sign = text.find_first_of(u"tT");
    if (sign == text.npos || !sign || !shr::is_digit(text[sign - 1])) return text;
    if (sign + 1 == text.size() || shr::is_digit(text[sign + 1])) text[sign] = u' ';
    return text;
}

}  // namespace

// Returns the text with the right separators where the key beside them was pressed, or Shift was not: 1;12;26
// in France, 10;30 in Britain. In a time "," and ":" have a meaning of their own.
std::u16string date_mask::with_usual_signs(std::u16string_view letters, int first) const {
    std::u16string text(letters);
    const bool has_time = length_of(date_field::hour);
    const std::u16string_view slips_in_days = has_time ? u";?" : u";?:,";
    int signs_of_day = 0;
    if (has_day() && is_part_of_day(fields_[static_cast<std::size_t>(first)]) &&
        std::ranges::none_of(text, is_letter))
        signs_of_day = 2;
    for (std::size_t at = 1; at < text.size(); ++at) {
        if (shr::is_digit(text[at]) || !shr::is_digit(text[at - 1])) continue;
        const bool is_of_day = signs_of_day-- > 0;
        if (at + 1 < text.size() && !shr::is_digit(text[at + 1])) continue;
        if (is_of_day && slips_in_days.find(text[at]) != slips_in_days.npos)
            text[at] = sign_of_days(letters);
        else if (!is_of_day && has_time && text[at] == u';')
            text[at] = u':';
    }
    return text;
}

// The sign between day and month: that of the text, else of the mask, else of the country.
char16_t date_mask::sign_of_days(std::u16string_view text) const {
    const auto typed = std::ranges::find_if(text, parts_dates);
    const auto own = std::ranges::find_if(places_, [](const mask_place& each) {
        return each.what == mask_place::fixed && parts_dates(each.letter);
    });
    return typed != text.end() ? *typed : own != places_.end() ? own->letter : by_.date_sign;
}

date_mask::written date_mask::written_in(std::u16string_view letters, int first) const {
    written made;
    std::u16string text(letters);
    if (has_day() && length_of(date_field::hour)) text = without_time_sign(text);
    if (has_day()) text = shr::date_in_numbers(text, by_);
    // A word may be the name of a month without a day or without a year.
    if (const auto word = std::ranges::find_if(text, is_letter); has_day() && word != text.end()) {
        const auto end = std::find_if_not(word, text.end(), is_letter);
        constexpr int any_year = 2000;
        const auto first_day =
            numbers_in(shr::date_in_numbers(u"1 " + std::u16string(word, end), by_, any_year));
        if (first_day.size() == 3) {
            made.month = first_day[1].digits;
            std::fill(word, end, u' ');
        }
    }
    const std::size_t digit = text.find_first_of(u"0123456789");
    if (digit == text.npos) {
        made.is_readable = !made.month.empty() ||
                           fields_[static_cast<std::size_t>(first)].what == date_field::half ||
                           std::ranges::none_of(text, is_letter);
        return made;
    }
    const bool has_word_before = has_day() && std::ranges::any_of(text.substr(0, digit), is_letter);
    if (has_day()) text.erase(0, digit);
    const auto count = std::ranges::count_if(text, [](char16_t each) { return shr::is_digit(each); });
    if (length_of(date_field::hour) &&
        (count > 2 || !is_part_of_day(fields_[static_cast<std::size_t>(first)]))) {
        text = shr::time_in_numbers(text, by_);
        made.half = take_half(text);
    }
    const auto word = std::ranges::find_if(text, is_strange);
    made.is_readable = word == text.end();
    made.numbers = numbers_in({text.begin(), word});
    made.is_clear =
        (!has_day() || is_clear_day(text)) && (!length_of(date_field::hour) || is_clear_time(made));
    // Between two signs a number is missing, unless all are there.
    const bool has_gap =
        has_day() && made.numbers.size() < 3 && std::ranges::adjacent_find(text, [](char16_t a, char16_t b) {
                                                    return parts_dates(a) && parts_dates(b);
                                                }) != text.end();
    made.is_readable =
        made.is_readable && made.is_clear && !has_word_before && !has_gap && has_room_for(made.numbers);
    return made;
}

// Whether it is clear which number is the day. The mask tells it, unless it begins with the year.
bool date_mask::is_clear_day(std::u16string_view text) const {
    const bool begins_with_year = std::ranges::find_if(fields_, is_part_of_day)->what == date_field::year;
    // number_in() decides what a short year means.
    const bool has_year = std::ranges::any_of(
        numbers_in(text), [](const written_number& each) { return each.digits.size() > 3; });
    return !has_year || shr::is_clear_date(text, by_) || (!begins_with_year && !by_.has_other_calendar);
}

// Whether the text is one time. 9.5 isn't: it may become 9.50, or mean 9:30. Where a day can be typed, a word
// may belong to that.
bool date_mask::is_clear_time(const written& its) const {
    if (has_day()) {
        // 1:12:26 9:30 may begin with a day or with a time.
        const bool has_day_first = places_of(date_field::day).begin < places_of(date_field::hour).begin;
        const bool begins_with_time = its.numbers.size() > 3 && its.numbers[0].sign == u':';
        return (its.is_readable || its.numbers.size() < 3) && !(has_day_first && begins_with_time);
    }
    const bool is_begun = its.numbers.size() == 2 && its.numbers[1].digits.size() == 1 &&
                          (its.numbers[0].sign == u'.' || its.numbers[0].sign == u',');
    return its.is_readable && !is_begun;
}

std::vector<date_mask::written_number> date_mask::numbers_in(std::u16string_view text) {
    std::vector<written_number> all;
    for (const char16_t each : text)
        if (shr::is_digit(each)) {
            if (all.empty() || all.back().sign) all.emplace_back();
            all.back().digits += each;
        } else if (!all.empty() && (!all.back().sign || shr::is_blank(all.back().sign))) {
            all.back().sign = each;
        }
    return all;
}

// How many of a number's digits belong to the field.
std::size_t date_mask::digits_for(int field, std::u16string_view digits, bool is_alone,
                                  std::size_t places_left) const {
    const date_field& its = fields_[static_cast<std::size_t>(field)];
    if (its.what == date_field::year) {
        const bool is_whole =
            length_of(its.what) == 4 || has_short_year() || (is_alone && digits.size() == 4);
        return std::min<std::size_t>(digits.size(), is_whole ? 4 : 2);
    }
    if (digits.size() < 2) return digits.size();
    // With as many digits as places, each place gets one. So it does with more, except in a picker, where the
    // rest begins the last field anew.
    const bool are_all = is_of_picker_ ? digits.size() == places_left : digits.size() >= places_left;
    const bool are_pairs = its.what > date_field::day && digits.size() % 2 == 0;
    if (are_all || are_pairs || (is_alone && digits.size() == 2)) return 2;
    const int two = 10 * (digits[0] - u'0') + (digits[1] - u'0');
    return two <= range_of(its, halves_).most ? 2 : 1;
}

void date_mask::write(masked_text& made, int field, std::u16string_view digits, bool is_ended) const {
    const date_field& its = fields_[static_cast<std::size_t>(field)];
    const span place = places_of(field);
    const std::size_t length = place.end - place.begin;
    std::u16string typed(digits);
    if (its.what == date_field::year) {
        if (length == 2) typed = short_year(digits);
        if (length == 4 && is_ended && typed.size() == 2 && knows_short_years())
            typed.insert(0, typed[0] < u'5' ? u"20" : u"19");
    } else if (typed.size() == 1 && (is_ended || 10 * (typed[0] - u'0') > range_of(its, halves_).most)) {
        typed.insert(0, 1, u'0');
    }
    made.caret = place.begin + typed.size();
    typed.resize(length, empty_place);
    made.text.replace(place.begin, length, typed);
}

date_mask::typed_row date_mask::put_in(const std::u16string& before, const std::vector<int>& order,
                                       std::vector<written_number> numbers) const {
    typed_row row{{before, 0}};
    if (order.empty()) return row;
    std::size_t next = 0, end = 0, places_left = 0;
    char16_t sign = 0;
    const auto length = [this](int field) {
        return has_short_year() && field == number_of(date_field::year)
                   ? 4
                   : places_of(field).end - places_of(field).begin;
    };
    for (const int each : order) {
        end = std::max(end, places_of(each).end);
        places_left += length(each);
    }
    for (written_number& each : numbers) {
        const bool is_alone = each.sign || &each != &numbers.front();
        // The 14 of 14:30 is an hour, whatever is missing before it. A mask without hours has no place for
        // it.
        const auto is_before_time = [&] {
            return each.sign == u':' && next < order.size() &&
                   is_part_of_day(fields_[static_cast<std::size_t>(order[next])]);
        };
        if (!length_of(date_field::hour) && next == 2 && is_before_time()) return row;
        while (length_of(date_field::hour) && is_before_time()) places_left -= length(order[next++]);
        for (bool is_new = true; !each.digits.empty(); is_new = false) {
            if (next == order.size()) {
                const bool is_date = is_part_of_day(fields_[static_cast<std::size_t>(order.back())]);
                // a further number, such as seconds that the mask doesn't show
                if (is_new && !(is_of_picker_ && is_date && parts_dates(sign))) return row;
                // In a picker, further digits write the last field anew.
                const std::optional<int> year = year_in(row.made.text);
                row.fits = row.fits && is_of_picker_ && (!year || is_near_year(*year));
                if (!is_of_picker_) return row;
                row.repeats = true;
                places_left = length(order[--next]);
            }
            const std::size_t count = digits_for(order[next], each.digits, is_alone, places_left);
            const bool is_ended = each.sign || count < each.digits.size();
            write(row.made, order[next], std::u16string_view(each.digits).substr(0, count), is_ended);
            each.digits.erase(0, count);
            if (!is_ended && row.made.caret < places_of(order[next]).end) continue;
            places_left -= length(order[next++]);
            row.made.caret = next < order.size() ? places_of(order[next]).begin : skip_fixed(end);
        }
        sign = each.sign;
    }
    return row;
}

// Puts in AM or PM: 21:05 is 9:05 PM where hours count to 12, and the other way round.
void date_mask::put_half(masked_text& made, char16_t half) const {
    const span hours = places_of(date_field::hour), halves = places_of(date_field::half);
    const std::u16string typed = made.text.substr(hours.begin, hours.end - hours.begin);
    if (typed.empty() || typed.find(empty_place) != typed.npos) return;
    int hour = 10 * (typed[0] - u'0') + (typed[1] - u'0');
    if (halves_ && (!hour || (hour > 12 && hour < 24))) {
        half = hour ? u'P' : u'A';
        hour = hour ? hour - 12 : 12;
    } else if (!halves_ && half && hour && hour <= 12) {
        hour = hour % 12 + (half == u'P' ? 12 : 0);
    }
    made.text[hours.begin] = static_cast<char16_t>(u'0' + hour / 10);
    made.text[hours.begin + 1] = static_cast<char16_t>(u'0' + hour % 10);
    if (!half || !halves_) return;
    made.text[halves.begin] = half;
    if (made.caret == halves.begin) made.caret = skip_fixed(halves.begin + 1);
}

// Returns where a typed time begins. 17:45 that is typed into the minute begins at the hour.
std::size_t date_mask::begin_of_time(std::size_t from, std::u16string_view letters) const {
    const std::size_t digits = letters.find_last_of(u"0123456789") + 1;
    const auto signs = std::ranges::count(letters.substr(0, digits), u':');
    const auto behind =
        std::count_if(places_.begin() + static_cast<std::ptrdiff_t>(std::min(from, places_.size())),
                      places_.end(), [](const mask_place& each) { return each.letter == u':'; });
    return signs > behind && length_of(date_field::hour) ? std::min(from, places_of(date_field::hour).begin)
                                                         : from;
}

// Returns the fields of a date that begins with `first`, then those of the time, wherever they stand.
std::vector<int> date_mask::order_from(date_field::kind first) const {
    using enum date_field::kind;
    std::vector<int> order;
    for (const date_field::kind each : first == year  ? std::array{year, month, day}
                                       : first == day ? std::array{day, month, year}
                                                      : std::array{month, day, year})
        order.push_back(number_of(each));
    for (int field = 0; field < static_cast<int>(fields_.size()); ++field)
        if (fields_[static_cast<std::size_t>(field)].what > day) order.push_back(field);
    std::erase(order, number_of(half));
    return order;
}

std::vector<int> date_mask::order_from(int field) const {
    std::vector<int> order;
    for (; field < static_cast<int>(fields_.size()); ++field)
        if (is_typed(fields_[static_cast<std::size_t>(field)]) && field != number_of(date_field::half))
            order.push_back(field);
    return order;
}

// Returns the first field of a date: of three numbers with separators, or of two typed into the first field.
std::optional<date_field::kind> date_mask::first_of_day(const std::vector<written_number>& numbers,
                                                        bool is_from_first) const {
    if (!has_day() || numbers.empty() || !parts_dates(numbers[0].sign)) return std::nullopt;
    std::u16string text;
    for (const written_number& each : numbers) (text += each.digits) += each.sign ? each.sign : u' ';
    const date_field::kind first = first_written(text, fields_, by_);
    const std::size_t digits = numbers[0].digits.size();
    // Swedes write 5/3 2026.
    const bool is_whole = numbers.size() > 1 && (parts_dates(numbers[1].sign) ||
                                                 (numbers.size() > 2 && is_whole_year(numbers[2].digits)));
    const bool is_day = digits == 4 ? first == date_field::year : digits < 3 && (is_from_first || is_whole);
    return is_day ? std::optional(first) : std::nullopt;
}

// Whether the numbers fit the fields of a date. Separators tell where each ends, so 1/3/20266 is no date.
// Only one can be a year: the first or the last.
bool date_mask::has_room_for(const std::vector<written_number>& numbers) const {
    constexpr std::size_t of_day = 3;
    const std::size_t count = std::min(numbers.size(), of_day);
    if (!has_day() || count < 2 || (!parts_dates(numbers[0].sign) && !parts_dates(numbers[1].sign)))
        return true;
    int years = 0;
    for (std::size_t each = 0; each < count; ++each) {
        // A time may follow without a sign.
        if (each && !parts_dates(numbers[each - 1].sign) && length_of(date_field::hour)) break;
        const std::size_t digits = numbers[each].digits.size();
        const bool is_last = each + 1 == numbers.size() || !parts_dates(numbers[each].sign);
        if (digits > 4 || (digits > 2 && !is_last && (each || digits == 3))) return false;
        years += digits > 2;
    }
    return years < 2;
}

// Reads six digits or more without signs, which may be a day in another order. Eight digits are a day in
// whichever field they were begun.
date_mask::typed_row date_mask::read_digits(const std::u16string& before, int first, bool is_from_first,
                                            const std::vector<written_number>& numbers,
                                            typed_row by_fields) const {
    const std::u16string& digits = numbers[0].digits;
    const bool has_room = length_of(date_field::year) == 4 || has_short_year(),
               is_later = !is_from_first || (by_fields.repeats && by_fields.fits);
    if (!has_room || digits.size() < (is_later ? 8 : 6)) return by_fields;
    const int year = year_in(by_fields.made.text).value_or(2000);
    // Swedes write 260305. A picker has a day already, and so has a date whose year and month were erased:
    // 201012 is December 2010 there.
    const bool begins_with_year = fields_[static_cast<std::size_t>(first)].what == date_field::year;
    const auto stands = [&](date_field::kind what) { return !typed_in(before, number_of(what)).empty(); };
    const bool has_own_day = is_of_picker_ || (stands(date_field::day) && !stands(date_field::year));
    const bool is_month = has_own_day && is_whole_year(digits.substr(0, 4)) && digits.substr(4) > u"00" &&
                          digits.substr(4) < u"13";
    if (digits.size() == 6 && !is_later && begins_with_year && !is_month)
        if (const typed_row day = put_in(before, order_from(first),
                                         {{digits.substr(0, 2), u'-'},
                                          {digits.substr(2, 2), u'-'},
                                          {digits.substr(4), numbers[0].sign ? numbers[0].sign : u' '}});
            !value(day.made.text).empty())
            return day;
    if (const auto day = digits.size() < 8 ? std::nullopt : day_of_digits(digits.substr(0, 8), fields_)) {
        // The digits may be a year and a time as well, so they are taken for neither.
        if (is_later && !by_fields.repeats && by_fields.fits && is_near_year(year))
            return {put_in(empty(), order_from(first), numbers).made, false};
        std::array<char16_t, shr_datetime_text_size> usual;
        const std::u16string plain(usual.data(), shr_datetime_format(usual.data(), &*day, shr_kind_date));
        std::vector<written_number> all = numbers_in(plain + u' ' + digits.substr(8) + numbers[0].sign);
        all.insert(all.end(), numbers.begin() + 1, numbers.end());
        return put_in(before, order_from(date_field::year), std::move(all));
    }
    const bool is_told = is_later ? is_near_year(year) || is_of_picker_
                                  : is_usual_year(year) && digits.size() < 8 &&
                                        (digits.size() != 7 || tell_one_day(digits, fields_));
    return is_told ? by_fields : typed_row{as_it_stands(digits), false};
}

// Returns the text as it was typed, with another length than the mask's, so that it has no value. A single
// word stands in the field that it was typed into: 05/03/2O26.
masked_text date_mask::as_written(const std::u16string& before, std::size_t from,
                                  std::u16string_view letters) const {
    masked_text made{std::u16string(letters), letters.size()};
    const bool is_word = letters.find_first_of(u"./-:, ") == letters.npos;
    const std::size_t end = std::max(from, places_of(field_at(from)).end);
    const std::u16string left = before.substr(0, from), right = before.substr(std::min(end, before.size()));
    if (is_word && !(left + right).empty() && (left + right).find(empty_place) == left.npos) {
        made.text = left + made.text + right;
        made.caret += left.size();
    }
    if (made.text.size() == places_.size()) made.text += u' ';
    return made;
}

// Puts digits that are no date into the places, one after the other.
masked_text date_mask::as_it_stands(std::u16string_view digits) const {
    masked_text made{empty(), 0};
    for (const char16_t digit : digits)
        if (const std::size_t next = skip_fixed(made.caret);
            next < places_.size() && places_[next].take(digit))
            made.text[next] = digit, made.caret = next + 1;
    if (const span place = places_of(date_field::year); has_short_year())
        std::fill_n(made.text.begin() + static_cast<std::ptrdiff_t>(place.begin), 2, empty_place);
    return made;
}

// Reads digits behind a whole date in a picker. They replace the last field, which is marked then, or are a
// whole date again. A single one is a slip: behind eight digits it is left out, behind separators the date is
// refused, since any digit of the last number may be the wrong one.
std::optional<date_mask::typed_row> date_mask::read_behind_day(const std::u16string& before, std::size_t from,
                                                               std::u16string_view typed) const {
    constexpr std::u16string_view digits = u"0123456789";
    const auto signs = std::ranges::count_if(typed, [](char16_t each) { return !shr::is_digit(each); });
    // With two signs the last number is the day, if the first one is a year, else the year.
    const std::size_t length = typed.find_first_not_of(digits) == 4 ? 2 : 4,
                      end = signs ? typed.find_last_not_of(digits) + 1 + length : 8;
    if (!is_of_picker_ || kind_ != shr_kind_date || !has_day() || (signs && signs != 2) ||
        typed.size() < end + (signs ? 2 : 1))
        return std::nullopt;
    const typed_row whole = read(before, from, typed.substr(0, end));
    const std::u16string_view behind = typed.substr(end);
    if (behind.size() < 8 && value(whole.made.text).empty()) return std::nullopt;
    const int last = field_at(places_.size());
    return behind.size() < 2 ? whole : read(whole.made.text, places_of(last).begin, behind);
}

date_mask::typed_row date_mask::read(const std::u16string& before, std::size_t from,
                                     std::u16string_view typed) const {
    if (const auto row = read_behind_day(before, from, typed)) return *row;
    // Digits that have no place are the number of something. One behind a whole date or time is a slip.
    const std::ptrdiff_t with_slip = has_day() ? 9 : 7;
    const auto places = std::ranges::count(places_, mask_place::digit, &mask_place::what);
    const bool are_more = std::ssize(typed) > std::max(places, with_slip) &&
                          std::ranges::all_of(typed, shr::is_digit<char16_t>);
    if (!is_of_picker_ && are_more) return {as_written(empty(), 0, typed), false};
    // Digits alone may be a part that is typed into a later field.
    const bool may_be_all = from <= skip_fixed(0) || typed.find_first_not_of(u"0123456789") != typed.npos;
    if (const auto own = may_be_all ? moment_shown(typed, fields_, by_) : std::nullopt)
        return {{text_with(*own), places_.size()}};
    from = begin_of_time(from, typed);
    const int first = field_at(from);
    const std::u16string letters = with_usual_signs(typed, first);
    const written its = written_in(letters, first);
    const bool has_other_word = !its.is_readable && !its.numbers.empty();
    if ((!its.is_clear || has_other_word) && !is_of_picker_) return {as_written(before, from, typed), false};
    const std::u16string& under = its.is_readable ? before : empty();
    const auto own = std::ranges::find_if(fields_, is_part_of_day);
    const bool is_from_first = has_day() && skip_fixed(from) == places_of(own->what).begin;
    const int month = number_of(date_field::month), year = number_of(date_field::year);
    if (!its.month.empty() && its.numbers.empty()) return put_in(before, {month}, {{its.month, u' '}});
    // 12/2026 has no day, unless typing has begun in the field of the day, which the year follows.
    const bool has_year = its.is_readable && its.numbers.size() == 2 && parts_dates(its.numbers[0].sign) &&
                          its.numbers[0].digits.size() < 3 && is_whole_year(its.numbers[1].digits);
    const std::vector<int> from_here = order_from(first);
    const bool is_day = !is_from_first && from_here.size() > 1 && from_here[1] == year;
    if (has_day() && has_year && !is_day && (is_from_first || first != year))
        return put_in(under, {month, year}, its.numbers);
    typed_row row;
    if (!its.month.empty()) {
        std::vector<written_number> numbers = its.numbers;
        numbers.insert(numbers.begin(), {its.month, u' '});
        row = is_whole_year(numbers[1].digits)
                  ? put_in(under, {month, year}, std::move(numbers))
                  : put_in(under, order_from(date_field::month), std::move(numbers));
    } else if (const auto day = first_of_day(its.numbers, is_from_first)) {
        row = put_in(under, order_from(*day), its.numbers);
    } else {
        // Letters typed behind a digit go on with its number.
        std::vector<written_number> numbers = its.numbers;
        const std::size_t begin = places_of(first).begin;
        std::u16string begun = before.substr(std::min(begin, from), from - std::min(begin, from));
        std::erase_if(begun, [](char16_t each) { return !shr::is_digit(each); });
        if (!begun.empty() && shr::is_digit(letters[0]))
            numbers[0].digits.insert(0, begun);
        else if (!begun.empty() && !is_letter(letters[0]))
            numbers.insert(numbers.begin(), {begun, letters[0]});
        if (numbers.empty()) return {place_mask::replaced(before, from, from, letters), its.is_readable};
        row = put_in(under, order_from(first), std::move(numbers));
        const bool begins_with_day = is_part_of_day(*std::ranges::find_if(fields_, is_typed));
        if (begins_with_day && has_day() && !its.numbers.empty() && !parts_dates(its.numbers[0].sign))
            row = read_digits(under, first, is_from_first, its.numbers, std::move(row));
    }
    put_half(row.made, its.half);
    row.fits = row.fits && its.is_readable;
    return row;
}

// Whether the letters fit into the empty places before the remaining digits of a field.
bool date_mask::fills_a_gap(const std::u16string& text, std::size_t from, std::u16string_view letters) const {
    std::size_t end = from;
    while (end < places_.size() && (is_fixed(end) || text[end] == empty_place)) ++end;
    if (end == from || end == places_.size() || places_[end].field != places_[end - 1].field) return false;
    for (std::size_t at = from; const char16_t letter : letters) {
        if (!is_fixed(at) || !is_sign(letter, places_[at].letter)) at = skip_fixed(at);
        if (at == end || (!is_fixed(at) && !places_[at].take(letter))) return false;
        ++at;
    }
    return true;
}

masked_text date_mask::replaced(const std::u16string& before, std::size_t from, std::size_t to,
                                std::u16string_view with) const {
    if (!before.empty() && before.size() != places_.size()) {  // a text that is no date
        std::u16string text = before;
        text.replace(from, to - from, with);
        return replaced({}, 0, 0, shr::trimmed(text));
    }
    const std::u16string kept = place_mask::replaced(before, from, to, {}).text;
    if (with.empty()) return {kept, from};
    if (fills_a_gap(kept, from, with)) return place_mask::replaced(kept, from, from, with);
    const masked_text made = read(kept, begin_in(kept, from), with).made;
    // Letters that change nothing may begin the name of a month, so what they replace stays until then.
    const bool is_begun =
        made.text == kept && std::ranges::none_of(with, [](char16_t each) { return shr::is_digit(each); });
    return is_begun && before.size() == places_.size() ? masked_text{before, made.caret} : made;
}

}  // namespace gui
