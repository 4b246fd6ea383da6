// Reads what the user types into a date picker.
#include "gui/clipboard.h"
#include "gui/controls/dates/pickercontrol.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/labeledit.h"
#include "gui/window/parts.h"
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

// Returns the value from before with the fields that have been typed. If all fields were marked, the letters
// make a new date, which needs a day. Returns nothing when they make no date.
std::optional<shr_datetime> picker_control::value_typed(int open) const {
    const std::u16string& typed = row_.read.made.text;
    if (!row_.read.fits || (row_.is_over_all && typing_->lacks_day(typed))) return std::nullopt;
    return typing_->over(row_.before, typing_->with_year(typed, row_.is_over_all ? this_year() : 0), open);
}

void picker_control::type(char16_t letter) {
    constexpr char16_t ctrl_a = 1;
    letter = shr::with_usual_digits({&letter, 1}, by_)[0];
    if (letter == ctrl_a) {
        go_to(next(-1, 1));
        is_all_marked_ = !gone();
        return;
    }
    if (letter < u' ' || !can_enter(current_) || !typing_->takes(letter)) return;
    const bool is_digit = shr::is_digit(letter);
    if (row_.letters.empty()) {
        if (!is_digit && letter < u'A') return;  // a separator can't begin a date
        row_ = {{}, current_, value_, std::exchange(is_all_marked_, false), {}};
    }
    row_.letters += letter;
    read_row();
    follow_row();
}

void picker_control::erase() {
    if (row_.letters.empty()) return;
    row_.letters.pop_back();
    read_row();
    follow_row();
    if (gone() || !row_.letters.empty()) return;
    is_all_marked_ = row_.is_over_all;
    drop_row();
}

void picker_control::follow_row() {
    refused_.clear();
    current_ = typing_->field_at(row_.read.made.caret);
    invalidate();
    const auto value = value_typed(open_field());
    row_.is_date = value.has_value();
    const shr_datetime old = value_;
    // With a year far from today the date is still being typed.
    if (value && allowed(*value) && is_near_year(value->year + 1900)) value_ = *value;
    if (calendar_) calendar::follow_typed(calendar_, value_);
    tell(old);
}

void picker_control::take_typed() {
    if (!row_.letters.empty()) take_row();
    if (!edit_ || !SendMessageW(edit_, EM_GETMODIFY, 0, 0)) return;
    // The program has set another value since the user began to type.
    if (shr_datetime_compare(&value_, &edited_.made)) edited_.before = value_;
    take_text(win::text_of(edit_));
    if (!gone()) edited_.made = value_;
}

// Makes the typed letters the value. When they are no date, the value from before counts again.
void picker_control::take_row() {
    const auto value = value_typed(none);
    const bool is_odd = value && !is_usual_year(value->year + 1900) && row_.letters.size() > 4 &&
                        std::ranges::none_of(row_.letters, parts_dates);
    row_.is_date = value && !is_odd;
    shr_datetime now = row_.is_date ? *value : row_.before;
    keep_in_limits(now);
    if (!row_.is_date || !allowed(now)) {
        refused_ = row_.letters;
        invalidate();
    }
    if (allowed(now)) tell(std::exchange(value_, now));
}

void picker_control::end_typed() {
    refused_.clear();
    is_all_marked_ = false;
    if (row_.letters.empty()) return;
    take_row();
    if (gone()) return;
    drop_row();
    invalidate();
}

// Ends what is typed when the user has gone on to another control. This is posted, since a script that has
// moved the focus may bring it back.
void picker_control::end_left() {
    if (!has_gone_on(window())) return;
    post_call(window(), [this] {
        if (!focused()) keep_control(window(), [this] { end_typed(); });
    });
}

void picker_control::copy() const { put_text_on_clipboard(text()); }

void picker_control::paste() {
    const bool is_over_all = is_all_marked_;
    end_typed();
    if (gone()) return;
    std::u16string text = shr::with_usual_digits(shr::trimmed(text_on_clipboard()), by_);
    text.resize(std::min(text.find_first_of(u"\r\n\t"), text.size()));
    const int first = next(-1, 1);
    if (text.empty() || first == none) return;
    row_ = {std::move(text), first, value_, is_over_all, {}};
    read_row();
    end_typed();
    if (!gone() && calendar_) calendar::follow_typed(calendar_, value_);
}

}  // namespace gui
