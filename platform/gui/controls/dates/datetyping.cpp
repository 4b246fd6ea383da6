// What people type into a date picker.
#include "gui/controls/dates/pickercontrol.h"
#include "shr/textview.h"

namespace gui {

void picker_control::read_row() {
    const std::size_t from = typing_->places_of(row_.first).begin;
    row_.read = typing_->read(typing_->empty(), from, row_.letters);
}

int picker_control::open_field() const {
    const date_mask::span place = typing_->places_of(current_);
    const std::size_t caret = row_.read.made.caret;
    return !row_.letters.empty() && caret > place.begin && caret < place.end ? current_ : none;
}

void picker_control::type(char16_t letter) {
    constexpr char16_t ctrl_a = 1;
    if (letter == ctrl_a) return go_to(next(-1, 1));
    if (letter < u' ' || !can_enter(current_)) return;
    const bool is_digit = shr::is_digit(letter);
    if (row_.letters.empty()) {
        if (!is_digit && at(current_).what != date_field::half) return;
        row_ = {{}, current_, value_, {}};
    }
    const masked_text before = row_.read.made;
    row_.letters += letter;
    read_row();
    // Behind a whole date another one begins.
    if (is_digit && row_.letters.size() > 8 && row_.read.made.caret == before.caret &&
        row_.read.made.text == before.text) {
        row_.letters.pop_back();
        end_typed();
        if (gone()) return;
        row_ = {{letter}, current_, value_, {}};
        read_row();
    }
    follow_row();
}

void picker_control::erase() {
    if (row_.letters.empty()) return;
    row_.letters.pop_back();
    read_row();
    follow_row();
    if (!gone() && row_.letters.empty()) row_ = {};
}

void picker_control::follow_row() {
    current_ = typing_->field_at(row_.read.made.caret);
    invalidate();
    const auto value =
        row_.read.fits ? typing_->over(row_.before, row_.read.made.text, open_field()) : std::nullopt;
    // Others are no date yet that somebody means.
    if (!value || !allowed(*value) || !is_near_year(value->year + 1900)) return;
    const shr_datetime old = std::exchange(value_, *value);
    tell(old);
}

// Digits that make no number leave their field as it was; those that make no date leave all as it was.
void picker_control::take_typed() {
    if (row_.letters.empty()) return;
    const std::u16string& text = row_.read.made.text;
    std::optional<shr_datetime> value;
    if (row_.read.fits) value = typing_->over(row_.before, text, none);
    if (row_.read.fits && !value) value = typing_->over(row_.before, text, open_field());
    const bool is_odd = value && !is_usual_year(value->year + 1900) && row_.letters.size() > 4 &&
                        std::ranges::none_of(row_.letters, parts_dates);
    shr_datetime now = value && !is_odd ? *value : row_.before;
    keep_in_limits(now);
    if (!allowed(now)) return;
    const shr_datetime old = std::exchange(value_, now);
    tell(old);
}

void picker_control::end_typed() {
    take_typed();
    if (gone()) return;
    row_ = {};
    invalidate();
}

}  // namespace gui
