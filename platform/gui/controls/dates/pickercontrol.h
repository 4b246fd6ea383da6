// The control behind datepicker.h. One of the fields is the current one: the arrow keys choose and step it,
// digits fill it. What has been typed counts when the field is full, or when the user leaves it. The typed
// letters are read as in a date mask (datemask.h), each time from the first one on.
#pragma once

#include <array>

#include "gui/controls/common.h"
#include "gui/controls/dates/datefields.h"
#include "gui/controls/dates/datepicker.h"
#include "gui/controls/dropped.h"
#include "gui/controls/fieldbuttons.h"
#include "gui/controls/masks/datemask.h"
#include "gui/controls/reading.h"
#include "gui/controls/writtentext.h"
#include "gui/typing.h"

namespace gui {

class picker_control final : public control,
                             public typed_field,
                             public letter_taker,
                             public field_with_button,
                             public dropping_field {
  public:
    HWND dropped() const override { return calendar_; }
    draw::rectangle drop_button() const override { return button(); }
    explicit picker_control(HWND window) : control(window) {
        shr_datetime_now(&value_);
        value_.microsecond = 0;
        read_mask();
    }

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;
    void set_calendar(const date_picker::calendar_settings& its_calendar) { settings_ = its_calendar; }

    void take_typed() override;

  protected:
    void paint(draw::painter& on) override;
    void describe(accessible& what, std::intptr_t part) override;
    void changed() override { read_mask(); }

  private:
    static constexpr int none = -1;

    void read_mask();
    bool allowed(const shr_datetime& value) const;
    bool set(const shr_datetime& value);  // without telling the parent; a new value ends what is being typed
    void keep_in_limits(shr_datetime& value) const;
    void enter(shr_datetime value);  // for the user: takes the nearest allowed value and tells the parent
    void tell(const shr_datetime& before);    // tells the parent if the value has changed
    std::u16string text_at(int field) const;  // with what is being typed
    std::u16string text() const;              // of the value, or the typed one that is no date
    const date_field& at(int field) const { return fields_[static_cast<std::size_t>(field)]; }
    bool has(int field) const { return field >= 0 && field < static_cast<int>(fields_.size()); }
    bool can_enter(int field) const {
        return has(field) && at(field).what != date_field::fixed && at(field).what != date_field::weekday;
    }
    int next(int from, int step) const;
    void go_to(int field);

    // datetyping.cpp
    void type(char16_t letter);
    void erase();
    void read_row();
    void follow_row();
    int open_field() const;  // the field that has only some of its digits, or `none`
    std::optional<shr_datetime> value_typed(int open) const;
    void take_row();
    void end_typed();  // the typed text counts, and the next letter begins a new one
    void end_left();
    void drop_row() {
        row_ = {};
        read_mask();  // the program may have set another mask meanwhile
    }
    void copy() const;
    void paste();

    void step(int by);

    // A date is written from the left in every window; in a mirrored one it stands at the right.
    reading seen() const { return reading(window()); }
    draw::rectangle button() const {
        return seen()({area().right - button_width, 0, area().right, area().bottom});
    }
    draw::rectangle text_place() const;
    int field_at(int x) const;
    void press(draw::point place, bool twice);
    void stop();
    bool press_key(std::uintptr_t key);
    void open();
    void closed(std::optional<shr_datetime> day);
    void edit_text();
    void take_text(const std::u16string& typed);
    std::intptr_t answer_text(std::uint32_t number, std::uintptr_t first, std::intptr_t second) const;
    std::optional<std::intptr_t> answer_values(std::uint32_t number, std::uintptr_t first,
                                               std::intptr_t second);
    std::optional<std::intptr_t> answer_input(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);

    const shr::country& by_ = shr::user_country();
    shr_datetime value_{};
    std::optional<shr_datetime> least_, most_;
    std::u16string mask_;
    std::vector<date_field> fields_;
    bool halves_ = false;  // hours count to 12
    int current_ = none;
    std::unique_ptr<date_mask> typing_;
    struct letters_in_a_row {
        std::u16string letters;
        int first = 0;  // the field in which the letters began
        shr_datetime before{};
        bool is_over_all = false;   // all fields were marked when the first letter came
        date_mask::typed_row read;  // the letters as the mask reads them
        bool is_date = true;
    };
    letters_in_a_row row_;  // what has been typed since the last other key or click
    bool is_all_marked_ = false;
    std::u16string refused_;  // a typed text that is no date; it shows until the user goes on
    int pressed_ = 0;         // 1 or -1: the button for up or down is held
    bool hot_ = false;
    HWND calendar_ = nullptr, edit_ = nullptr;
    struct {
        shr_datetime before, made;
    } edited_{};  // the values when the user began to type the whole text, and when that was last taken
    date_picker::calendar_settings settings_;
    std::array<std::optional<std::uint32_t>, 6> colours_;
};

}  // namespace gui
