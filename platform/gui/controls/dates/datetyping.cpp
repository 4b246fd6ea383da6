// What people type into a date: digits for the current field, or a whole date in another order.
#include "gui/controls/dates/days.h"
#include "gui/controls/dates/pickercontrol.h"
#include "shr/text.h"

namespace gui {

void picker_control::take_typed() {
    if (typed_.empty() || !can_enter(current_)) return;
    int number = 0;
    for (const char16_t digit : typed_) number = 10 * number + (digit - u'0');
    const date_field& field = at(current_);
    if (field.what == date_field::year && typed_.size() < 3) number += number < 50 ? 2000 : 1900;
    typed_.clear();
    invalidate();
    const field_range range = range_of(field, halves_);
    if (number < range.least || number > range.most) return;  // it stays as it was
    shr_datetime value = value_;
    // The month and the year that follow decide whether there is such a day.
    if (field.what == date_field::day) row_.day = number;
    if (row_.day && is_part_of_day(field)) value.day = static_cast<std::uint8_t>(row_.day);
    put(field, number, halves_, value);
    const bool is_last = std::none_of(fields_.begin() + current_ + 1, fields_.end(), is_part_of_day);
    enter(is_last && row_.day > value.day ? row_.before : value);
}

void picker_control::type(char16_t letter) {
    if (!can_enter(current_)) return;
    const date_field& field = at(current_);
    if (field.what == date_field::half) {
        const char16_t folded = shr_fold_case(letter);
        if (folded != u'a' && folded != u'p') return;
        shr_datetime value = value_;
        put(field, folded == u'p', halves_, value);
        return enter(value);
    }
    if (letter < u'0' || letter > u'9') {
        // What stands behind the field leads to the next one.
        std::u16string_view behind;
        if (has(current_ + 1)) behind = at(current_ + 1).text;
        const bool is_sign =
            behind.starts_with(letter) || (parts_dates(letter) && !behind.empty() && parts_dates(behind[0]));
        if (!typed_.empty() && is_sign) go_to(next(current_, 1));
        return;
    }
    typed_ += letter;
    const std::size_t digits = field.what == date_field::year && field.letters > 2 ? 4 : 2;
    const bool full = typed_.size() >= digits || (digits == 2 && field.what != date_field::year &&
                                                  10 * (letter - u'0') > range_of(field, halves_).most);
    if (!full) return invalidate();
    const int following = next(current_, 1);
    go_to(following == none ? current_ : following);
}

void picker_control::begin_row() {
    const auto first = std::ranges::find_if(fields_, is_part_of_day);
    row_.before = value_;
    const auto has_one = [this](date_field::kind part) {
        return std::ranges::count(fields_, part, &date_field::what) == 1;
    };
    const bool has_all = has_one(date_field::year) && has_one(date_field::month) && has_one(date_field::day);
    row_.is_whole = has_all && first - fields_.begin() == current_;
    row_.is_inside = has_all && !row_.is_whole;
}

// The field that follows those of the day.
int picker_control::behind_day() const {
    const auto last = std::ranges::find_if(fields_.rbegin(), fields_.rend(), is_part_of_day);
    return next(static_cast<int>(fields_.rend() - last) - 1, 1);
}

// People may write a date in another order than that of the fields, or begin it in a later one, where they
// have clicked. Its signs tell it, or its eight digits.
void picker_control::take_whole_date(char16_t letter) {
    row_.letters += letter;
    const std::u16string_view letters = row_.letters;
    if (letters.find_first_not_of(u"0123456789") == letters.npos) return take_digits(letters);
    const date_field::kind written = first_written(letters, fields_, by_);
    const auto own = std::ranges::find_if(fields_, is_part_of_day);
    const bool has_whole_year =
        written == date_field::year || letters.find_last_not_of(u"0123456789") + 5 == letters.size();
    shr_datetime read{}, value = row_.before;
    if (written == date_field::fixed || (written == own->what && !row_.is_inside) || !has_whole_year ||
        shr_datetime_parse(&read, shr::date_as_plain(letters, by_).c_str(), shr_kind_date))
        return;
    put(day_of(read), value);
    row_.day = 0;
    typed_.clear();
    if (const int behind = behind_day(); behind != none) current_ = behind;
    enter(value);
}

// The fields have taken them one by one. Eight decide, and fewer when they have made a year that nobody
// means, or could be several days.
void picker_control::take_digits(std::u16string_view digits) {
    if (!row_.is_whole || digits.size() > 8) return;
    const int year = value_.year + 1900;
    const auto its_year = std::ranges::find(fields_, date_field::year, &date_field::what);
    row_.is_odd =
        row_.is_odd || (year != row_.before.year + 1900 && !is_usual_year(year)) ||
        (digits.size() == 7 && typed_.empty() && its_year->letters > 2 && !tell_one_day(digits, fields_));
    const int behind = behind_day();
    const bool is_all = digits.size() == 8, is_short = its_year->letters < 3;
    const auto day = is_all ? day_of_digits(digits, fields_) : std::nullopt;
    shr_datetime value = row_.before;
    if (day && (!is_short || (day->year >= 0 && day->year < 200))) {
        put(day_of(*day), value);
        if (behind != none) current_ = behind;
        row_.day = 0;
        return enter(value);
    }
    // Otherwise the last digit begins the hour, or the year anew.
    const bool is_wrong = is_all && !is_short && behind == none &&
                          (typed_.empty() || digits.starts_with(u"19") || digits.starts_with(u"20"));
    if (!row_.is_odd && !is_wrong) return;
    row_.day = 0;
    if (is_all) {
        row_ = {};
        current_ = static_cast<int>(std::ranges::find_if(fields_, is_part_of_day) - fields_.begin());
    }
    typed_.clear();
    enter(value);
}

}  // namespace gui
