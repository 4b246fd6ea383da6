// The window in which people see a Gridlet and work with it: a control of the kind `ovgt190`.
//
// Header and footer stay, the strip of rows scrolls between them. The current item has a frame. Typing, F2
// and a click open an editor over it; a step to another item, or to another control, ends it and has the text
// accepted. One that is refused stays, with the reason below it. All else that happens while the user types,
// such as a question or a timer that saves, leaves the editor as it is.
//
// All goes through the operations that scripts use, so rows, current item and text are the object's alone.
// Once a script has run, the views of its thread compare what they have shown with what there is now.
//
// Messages and what follows from changes stand in viewcontrol.cpp, keys in viewkeys.cpp, the pointer in
// viewpointer.cpp, the clipboard in viewclipboard.cpp, the look in viewlook.cpp, what screen readers are told
// in viewreader.cpp. The list that an item drops down is another one (childfield.h).
#pragma once

#include "gridlet/operations/object.h"
#include "gui/control.h"
#include "gui/controls/writtentext.h"
#include "gui/theme/theme.h"
#include "gui/typing.h"
#include "itemeditor.h"
#include "letterwindow.h"

namespace gui {
struct accessible;
}

namespace gridlet {

class view_control : public gui::control,
                     public gui::typed_field,
                     public gui::letter_taker,
                     private screen_look {
  public:
    explicit view_control(HWND window);
    ~view_control() override;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    void show(std::shared_ptr<object> shown);
    // The row as well as its current item.
    void reveal(std::int32_t row);
    std::int32_t rows_in_page();
    void take_typed() override;
    bool takes_letters() override { return !is_lost() && can_type(); }
    void close_list();  // which gives what was found in it
    // The id of the one that the user is in; 0 for none.
    std::uint32_t user_row() const { return is_here_ ? user_row_ : 0; }
    void note_chosen_item();  // by a script
    void choose_row();        // the user goes on in the current one
    void forget_rows();       // there are others now, with any ids

    struct spot {
        band_place band = {};
        std::optional<element_place> element = {};
        draw::point corner;  // of the band, in the window
        bool is_inside = false;
        std::int32_t id = 0;  // of the row that was pressed
    };
    spot spot_at(draw::point place);
    // Of the row that was painted there. The place goes with it.
    spot spot_pressed(draw::point& place);
    spot spot_under_pointer();
    bool choose(const spot& where);                   // its row becomes the current one; no editor opens
    HWND editor() const { return editor_.window(); }  // null while no item is edited
    const letter_window& letter();                    // of a Gridlet that is one
    std::u16string name_of(const spot& where) { return of_->layout().name_of(where.band); }

  protected:
    void invalidate();  // with the letter
    void paint(draw::painter& on) override;
    void changed() override;

    const std::shared_ptr<object>& shown() const { return of_; }
    bool is_lost() const { return gone() || !of_ || of_->has_ended(); }
    std::int32_t line_height();
    std::int32_t next_row(std::int32_t row, std::int32_t by);
    // To the row that stands there now, wherever scripts move it. False when the typed text or a script
    // refuses, and when the view has gone. Column 0: it stays.
    bool go_to(std::int32_t row, std::int32_t column);
    bool open_or_close(bool opens);
    bool press_part(const spot& where, draw::point place, bool twice);
    virtual bool can_edit(const element_place& item);
    virtual gui::theme::state state_of_row(const band_place& band);

  private:
    // What the pointer holds.
    struct held_part {
        enum : std::uint8_t { nothing, edge, heading, button } what = nothing;
        std::int32_t column = 0, row = 0;
        std::u16string name = {};
        draw::point from = {};
        std::int32_t width = 0;
    };
    struct shown_row {
        std::int32_t id;
        draw::point corner;  // in the window
        std::int32_t height;
    };

    // viewcontrol.cpp
    bool has_focus() const { return focused() || editor_.has_focus(); }
    std::int32_t notify(event happened, std::initializer_list<value> arguments) {
        return of_->notify(happened, arguments);
    }
    void look_again();
    void update_bars();
    void scroll_to(std::int64_t across, std::int64_t down);
    std::intptr_t answer_scroll(bool upright, std::uintptr_t what);
    void tell_formatted(event happened);  // of the text that is edited, when it may be formatted
    void answer_editor(std::uint16_t code);
    void come(HWND from);
    void focus_left();
    void typed();
    draw::rectangle rows_area();
    bool reads_from_right() const;
    std::int32_t left_of_bands();  // in the window
    // The items of a row, in reading order.
    std::vector<element_place> items();
    std::vector<element_place> stops();      // that can be changed or opened
    std::vector<element_place> tab_stops();  // the same in the order of their property `tab`
    std::uint32_t current_record() {
        return static_cast<std::uint32_t>(of_->get_row_id(of_->current_row(), 0));
    }
    std::pair<std::uint32_t, std::int32_t> current_item() { return {current_record(), of_->get_column()}; }
    std::optional<element_place> item_of(std::int32_t column);
    void choose_item();
    void begin_by_tab();
    draw::rectangle place_of_item(std::int32_t row, const element_place& item);
    draw::point behind_editor(draw::point place);
    placed_item placed(const element_place& item, std::int32_t row);
    placed_item placed(const element_place& item) { return placed(item, of_->current_row()); }
    // The current one, if an editor can lie over it.
    std::optional<element_place> item_to_edit();
    bool is_in_closed_group();                      // the current row
    std::optional<element_place> item_to_change();  // the current one
    bool accept();
    bool begin_edit();
    void end_edit();
    bool is_in_user_item() { return current_item() == std::pair(user_row_, user_column_); }
    bool has_lost_row();      // the user's row has gone, and typed text goes nowhere until another is chosen
    void stay_in_item();      // back to the user's row, when a timer has led elsewhere
    bool can_type();          // into the current item
    std::u16string notice();  // about the text that was refused, or that went nowhere
    void place_editor();
    void set_item_text(const std::u16string& text, bool is_offered = true);

    // viewreader.cpp
    void describe(gui::accessible& what, std::intptr_t part);
    void describe_cell(gui::accessible& what, std::int32_t row, const element_place& item);
    void press_cell(std::int32_t part);

    // viewkeys.cpp
    std::intptr_t press_key(std::uintptr_t key);
    void drop_letter();  // of the key that is being pressed
    bool press_key_on_item(std::uintptr_t key, bool control);
    std::intptr_t press_in_lost_row(std::uintptr_t key, bool control);
    std::intptr_t press_in_editor(std::uintptr_t key, bool control, bool shift);
    bool take_back();
    bool leave_by_tab(bool backwards);
    void leave_by_enter();
    void go_on_by_enter();  // from an item without an editor
    // Of the item below or above in a row of several lines; 0: there is none.
    std::int32_t next_column(int by, bool is_to_type);
    void move_line(int by);
    bool move_item(int by);
    bool move_to_end(bool last, bool of_rows);
    band_place shown_band_of(std::int32_t row);
    void type_letter(char16_t letter);
    // An item that has no editor is changed at once; without a place by the space key.
    bool press_kind(const element_place& item, std::optional<draw::point> place);

    // viewclipboard.cpp
    bool copy();
    bool cut();
    bool paste();
    void type_pasted(const placed_item& into, const pasted_text& given);

    // viewpointer.cpp
    std::optional<std::intptr_t> answer_pointer(std::uint32_t number, std::intptr_t second);
    draw::point corner_of(const band_place& band);  // between header and footer
    spot follow(const spot& pressed, draw::point& place);
    bool tell_pointer(event happened, draw::point place);
    bool tell_pointer(event happened, draw::point place, const spot& where);
    bool tell_press(event happened, draw::point place);
    void note_click(const spot& where);
    void press(draw::point place, bool twice);
    bool is_second_click(draw::point place);
    void press_item(const spot& where, draw::point place);
    bool open_document(std::int32_t row, const element_place& item);
    void move_pointer(draw::point place);
    void release(draw::point place);
    std::int32_t edge_at(const spot& where, draw::point place);  // the column that ends there; 0 for none

    // viewlook.cpp
    void note_shown();
    draw::colour ground();
    void paint_ground(draw::painter& on, const band_place& band, draw::size area) override;
    bool paint_part(draw::painter& on, const band_place& band, const element_place& element,
                    std::u16string_view text) override;
    void paint_frame(draw::painter& on, const band_place& band, const element_place& element) override;
    gui::theme::state state_of(const band_place& band) override { return state_of_row(band); }
    void paint_heading(draw::painter& on, const element_place& element, std::u16string_view text);
    void paint_button(draw::painter& on, const band_place& band, const element_place& element,
                      std::u16string_view text);
    void paint_refusal(draw::painter& on);
    void paint_on_letter(draw::painter& on);
    bool is_current(const band_place& band, const element_place& element);

    std::shared_ptr<object> of_;  // stays when it has ended, since its own calls may be running
    std::int64_t down_ = 0, across_ = 0;
    std::uint64_t seen_ = 0;  // the version that was shown last
    std::int32_t row_ = 0, column_ = 0;
    bool had_focus_ = false;
    std::u16string notice_;  // that was shown last
    bool updates_ = false;

    letter_window letter_;
    item_editor editor_;
    // The item in which the user works, and to which the editor belongs: the id of its row, or 0.
    std::uint32_t user_row_ = 0;
    std::int32_t user_column_ = 0;
    bool misses_row_ = false;          // a notice says that it has gone
    std::optional<gui::notice> told_;  // why the text was refused that the user wanted to leave
    std::pair<std::uint32_t, std::int32_t> entered_ = {};  // the item in which Enter was pressed
    std::u16string text_;                                  // of the editor, as the object has it

    bool is_here_ = false;         // the user is in this view, and has not gone on to another control
    bool is_item_chosen_ = false;  // by a script while the user was elsewhere

    std::vector<shown_row> shown_;  // as they were painted last
    draw::rectangle noticed_;       // where a notice hides the rows
    held_part held_;
    draw::point clicked_;
    std::uint32_t clicked_at_ = 0;
    std::int32_t hot_heading_ = 0;
};

// Called whenever a script asks for a Gridlet of this thread.
void views_look_again();
void register_view();

}  // namespace gridlet
