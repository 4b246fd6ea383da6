// Masks of dates and times: what people type there, letter by letter or in one piece.
//
// Fields have two digits, those of years up to four. Any sign between fields does for another, and a whole
// date may be written in another order than that of the fields, or without signs.
//
// What is typed is read from its first letter on, each time: `read` gets all letters that came without
// anything else in between, and keeps nothing. So a date may begin in any field, and later letters tell what
// the first ones meant. Date pickers read by the same function.
#pragma once

#include <array>
#include <optional>

#include "gui/controls/dates/datefields.h"
#include "gui/controls/masks/placemask.h"

namespace gui {

class date_mask final : public place_mask {
  public:
    date_mask(int kind, std::vector<date_field> fields, const shr::country& by);

    static bool can_be_typed(const std::vector<date_field>& fields);
    // With the same fields, where names are typed as numbers, and days of the week not at all. Behind the
    // last one a digit begins that anew.
    static std::unique_ptr<date_mask> of_picker(std::vector<date_field> fields, const shr::country& by);

    masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                         std::u16string_view with) const override;
    masked_text typed(const std::u16string& before, std::size_t from, std::size_t to,
                      std::u16string_view letters) const override;
    masked_text pasted(const std::u16string& text, std::size_t from, std::size_t to,
                       std::u16string_view with) const override {
        return typed(text, from, to, shr::date_in_numbers(with, by_));
    }
    std::u16string shown(std::u16string_view value) const override;
    std::u16string value(const std::u16string& text) const override;
    std::u16string begun_value(const std::u16string& text) const override;
    masked_text stepped(const std::u16string& text, std::size_t caret, int by, double) const override;
    std::u16string finished(const std::u16string& text) const override;

    struct typed_row {
        masked_text made;
        bool fits = true;      // each digit has found its place
        bool repeats = false;  // a picker's last field has been written anew
    };
    // Typed over a text of the mask, which may have empty places.
    typed_row read(const std::u16string& before, std::size_t from, std::u16string_view letters) const;

    struct span {
        std::size_t begin, end;
    };
    using place_mask::empty;
    int field_at(std::size_t caret) const;  // that the next letter goes into, or the last one
    // Empty for a field that has no places.
    span places_of(int field) const;
    // What has been typed of the field; empty for none.
    std::u16string typed_in(const std::u16string& text, int field) const;
    std::optional<int> number_in(const std::u16string& text, int field) const;
    // With what the text says in place of its own fields, but for one that is still being typed. Nothing when
    // there is no such day, unless the nearest one of the month will do.
    enum class day_of_month { exact, nearest };
    std::optional<shr_datetime> over(const shr_datetime& value, const std::u16string& text, int open,
                                     day_of_month which = day_of_month::exact) const;

  protected:
    std::size_t put(std::u16string& text, std::size_t at, char16_t letter) const override;
    bool is_sign(char16_t typed, char16_t fixed) const override {
        return typed == fixed || (parts_dates(typed) && parts_dates(fixed));
    }
    bool end_field(std::u16string& text, std::size_t, std::size_t sign) const override;

  private:
    static bool is_typed(const date_field& each) { return each.what != date_field::fixed; }
    static std::vector<mask_place> places_of(const std::vector<date_field>& fields);
    span places_of(date_field::kind what) const;
    std::size_t length_of(date_field::kind what) const { return places_of(what).end - places_of(what).begin; }
    bool has_day() const {
        return length_of(date_field::year) && length_of(date_field::month) && length_of(date_field::day);
    }
    // A whole year may be typed where two digits stand, unless an hour follows.
    bool has_short_year() const { return kind_ == shr_kind_date && length_of(date_field::year) == 2; }
    // Whether the letters are a whole date, whatever field they began in.
    bool write_day(std::u16string_view letters, std::size_t from, const typed_row& by_fields) const;
    typed_row read_fields(const std::u16string& before, std::size_t from, std::u16string_view letters) const;
    std::optional<int> year_in(const std::u16string& text) const;
    std::size_t begin_of_time(std::size_t from, std::u16string_view letters) const;
    // The fields of a date in the order in which somebody has written it; none without signs.
    std::array<date_field::kind, 3> written_order(std::u16string_view typed) const;
    // Of digits alone eight are a day, which may begin with the year, and fewer go on from field to field.
    // What makes no date that people mean stands there as it was typed, and has no value.
    std::optional<masked_text> without_signs(std::u16string_view typed) const;
    void take_part(masked_text& made, date_field::kind part, std::u16string_view& with) const;
    std::u16string text_with(const shr_datetime& value) const;
    // Nothing while a field is empty.
    std::optional<shr_datetime> whole(const std::u16string& text,
                                      day_of_month which = day_of_month::exact) const;

    int kind_;
    std::vector<date_field> fields_;
    const shr::country& by_;
    bool halves_ = false, is_of_picker_ = false;
};

}  // namespace gui
