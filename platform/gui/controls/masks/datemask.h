// Masks of dates and times: what people type there, letter by letter or in one piece.
//
// Fields have two digits, those of years up to four. Any sign between fields does for another, and a whole
// date may be written in another order than that of the fields, with the name of a month, or without signs.
//
// What is typed is read from its first letter on, each time: `read` gets all letters that came without
// anything else in between, and keeps nothing. So a date may begin in any field, and later letters tell what
// the first ones meant. Date pickers read by the same function. What is no date or time stands there as it
// was typed, without a value: in its places, or as a text of another length when its parts can't be told
// apart.
#pragma once

#include <algorithm>
#include <optional>

#include "gui/controls/dates/datefields.h"
#include "gui/controls/masks/placemask.h"

namespace gui {

class date_mask final : public place_mask {
  public:
    date_mask(int kind, std::vector<date_field> fields, const shr::country& by);

    static bool can_be_typed(const std::vector<date_field>& fields);
    // The mask of a date picker with these fields. Names are typed as numbers, and days of the week not at
    // all. A digit behind the last field begins that field anew.
    static std::unique_ptr<date_mask> of_picker(std::vector<date_field> fields, const shr::country& by);

    // Letters that mean nothing in a date are taken, too, and make it none: without them the others could
    // become another date.
    bool takes(char16_t letter) const override { return letter >= u' '; }
    masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                         std::u16string_view with) const override;
    masked_text pasted(const std::u16string& text, std::size_t from, std::size_t to,
                       std::u16string_view with) const override {
        return replaced(text, from, to, with);
    }
    std::u16string shown(std::u16string_view value) const override;
    std::u16string value(const std::u16string& text) const override { return plain(whole(text)); }
    std::u16string begun_value(const std::u16string& text, int this_year) const override {
        return plain(whole(with_ends(text, this_year), day_of_month::exact, kind_ != shr_kind_datetime));
    }
    std::u16string seen(const std::u16string& text) const override {
        return text.size() == places_.size() ? place_mask::seen(text) : std::u16string(shr::trim_right(text));
    }
    masked_text stepped(const std::u16string& text, std::size_t caret, int by, double) const override;
    std::u16string finished(const std::u16string& text, int this_year) const override;

    struct typed_row {
        masked_text made;
        bool fits = true;      // each digit has found its place
        bool repeats = false;  // a picker's last field has been written anew
    };
    // Reads letters that were typed from `from` on over `before`, which may have empty places.
    typed_row read(const std::u16string& before, std::size_t from, std::u16string_view letters) const;

    struct span {
        std::size_t begin, end;
    };
    using place_mask::empty;
    int field_at(std::size_t caret) const;  // the field that the next letter goes into, or the last one
    // Returns the places of a field; empty when it has none.
    span places_of(int field) const;
    // What has been typed of the field; empty for none.
    std::u16string typed_in(const std::u16string& text, int field) const;
    std::optional<int> number_in(const std::u16string& text, int field) const;
    // Puts `this_year` into a text that has a day and a month without a year; 0 changes nothing.
    std::u16string with_year(const std::u16string& text, int this_year) const;
    // Whether only the day of a whole date is missing: 12/2026.
    bool lacks_day(const std::u16string& text) const {
        const auto has = [&](date_field::kind what) { return !typed_in(text, number_of(what)).empty(); };
        return has_day() && has(date_field::year) && has(date_field::month) && !has(date_field::day);
    }
    // over() returns `value` with the fields that the text has, except for the field `open`, which is still
    // being typed. Nothing when there is no such day, unless the nearest one of the month will do.
    enum class day_of_month { exact, nearest };
    std::optional<shr_datetime> over(const shr_datetime& value, const std::u16string& text, int open,
                                     day_of_month which = day_of_month::exact) const;

  protected:
    bool is_sign(char16_t typed, char16_t fixed) const override {
        return typed == fixed || (parts_dates(typed) && parts_dates(fixed));
    }

  private:
    static bool is_typed(const date_field& each) { return each.what != date_field::fixed; }
    static std::vector<mask_place> places_of(const std::vector<date_field>& fields);
    int number_of(date_field::kind what) const {  // -1 for none
        const auto found = std::ranges::find(fields_, what, &date_field::what);
        return found == fields_.end() ? -1 : static_cast<int>(found - fields_.begin());
    }
    span places_of(date_field::kind what) const {
        const int field = number_of(what);
        return field < 0 ? span{0, 0} : places_of(field);
    }
    std::size_t length_of(date_field::kind what) const { return places_of(what).end - places_of(what).begin; }
    bool has_day() const {
        return length_of(date_field::year) && length_of(date_field::month) && length_of(date_field::day);
    }
    // Whether the year has two places, and a whole year may be typed there since no hour follows.
    bool has_short_year() const { return kind_ == shr_kind_date && length_of(date_field::year) == 2; }
    // Whether two digits tell the year: with a second calendar, 69 may be 2026 or 1969.
    bool knows_short_years() const {
        return !by_.has_other_calendar || is_of_picker_ ||
               fields_[static_cast<std::size_t>(number_of(date_field::year))].letters < 4;
    }
    std::optional<int> year_in(const std::u16string& text) const;
    std::u16string with_ends(const std::u16string& text, int this_year) const;
    std::u16string text_with(const shr_datetime& value) const;
    std::u16string plain(const std::optional<shr_datetime>& date) const;
    // Returns nothing while a field is empty. Without `has_time` the time may be.
    std::optional<shr_datetime> whole(const std::u16string& text, day_of_month which = day_of_month::exact,
                                      bool has_time = true) const;

    // datereading.cpp
    struct written_number {
        std::u16string digits;
        char16_t sign = 0;  // the separator behind the digits; 0 at the end
    };
    struct written {
        std::vector<written_number> numbers;
        std::u16string month;     // the number of a month that was written by name
        char16_t half = 0;        // A for AM, P for PM
        bool is_readable = true;  // false: it has words that mean nothing here
        bool is_clear = true;     // false: it may mean several dates or times
    };
    static std::vector<written_number> numbers_in(std::u16string_view text);
    written written_in(std::u16string_view letters, int first) const;
    std::u16string with_usual_signs(std::u16string_view letters, int first) const;
    char16_t sign_of_days(std::u16string_view text) const;
    bool is_clear_day(std::u16string_view text) const;
    bool is_clear_time(const written& its) const;
    std::size_t begin_of_time(std::size_t from, std::u16string_view letters) const;
    std::optional<date_field::kind> first_of_day(const std::vector<written_number>& numbers,
                                                 bool is_from_first) const;
    bool has_room_for(const std::vector<written_number>& numbers) const;
    std::vector<int> order_from(date_field::kind first) const;
    std::vector<int> order_from(int field) const;
    std::size_t digits_for(int field, std::u16string_view digits, bool is_alone,
                           std::size_t places_left) const;
    void write(masked_text& made, int field, std::u16string_view digits, bool is_ended) const;
    // Puts the numbers into these fields, one after the other.
    typed_row put_in(const std::u16string& before, const std::vector<int>& order,
                     std::vector<written_number> numbers) const;
    typed_row read_digits(const std::u16string& before, int first, bool is_from_first,
                          const std::vector<written_number>& numbers, typed_row by_fields) const;
    std::optional<typed_row> read_behind_day(const std::u16string& before, std::size_t from,
                                             std::u16string_view typed) const;
    std::size_t begin_in(const std::u16string& text, std::size_t from) const {
        return seen(text).empty() ? 0 : from;
    }
    bool fills_a_gap(const std::u16string& text, std::size_t from, std::u16string_view letters) const;
    masked_text as_written(const std::u16string& before, std::size_t from, std::u16string_view letters) const;
    masked_text as_it_stands(std::u16string_view digits) const;
    void put_half(masked_text& made, char16_t half) const;

    int kind_;
    std::vector<date_field> fields_;
    const shr::country& by_;
    bool halves_ = false, is_of_picker_ = false;
};

}  // namespace gui
