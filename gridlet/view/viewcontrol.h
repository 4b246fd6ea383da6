// The control in which people see a Gridlet and work with it, of the kind `ovgt190`.
//
// Header and footer stay, and the strip of rows scrolls between them. The current item has a frame. Typing,
// F2 and a click open an editor over it. A step to another item or control accepts the text and closes the
// editor. A refused text stays, with the reason below it. Whatever else happens while the user types, such as
// a question or a timer that saves, leaves the editor as it is.
//
// The control changes rows, current item and text only by the operations that scripts use. After a script has
// run, the views of its thread compare what they have shown with what there is now.
//
// viewcontrol.cpp has messages and what follows from changes, viewkeys.cpp keys, viewpointer.cpp the pointer,
// viewclipboard.cpp the clipboard, viewlook.cpp painting, and viewreader.cpp the answers to screen readers.
// The list that an item drops down is a view, too (childfield.h).
#pragma once

#include "gridlet/operations/object.h"
#include "gui/control.h"
#include "gui/controls/writtentext.h"
#include "gui/theme/theme.h"
#include "gui/typing.h"
#include "itemeditor.h"
#include "letterwindow.h"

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
    // Scrolls to a row and its current item.
    void reveal(std::int32_t row);
    std::int32_t rows_in_page();
    void take_typed() override;
    bool takes_letters() override { return !is_lost() && can_type(); }
    void close_list();  // closes an open list of the editor, and takes its choice
    // The id of the row that the user is in; 0 when the user is elsewhere.
    std::uint32_t user_row() const { return is_here_ ? user_row_ : 0; }
    void note_chosen_item();  // a script has called SetColumn()
    void choose_row();        // the user goes on in the current row
    void lead_to_refused();   // the user corrects the refused text
    void forget_rows();       // the Gridlet has other rows now, whose ids may be the same

    struct spot {
        band_place band = {};
        std::optional<element_place> element = {};
        draw::point corner;  // the corner of the band in the window
        bool is_inside = false;
        std::int32_t id = 0;  // the id of the row that was pressed
    };
    spot spot_at(draw::point place);
    // The spot in the row that was painted there last. When the row has moved since, `place` moves with it.
    spot spot_pressed(draw::point& place);
    spot spot_under_pointer();
    bool choose(const spot& where);                   // makes the spot's row current; no editor opens
    HWND editor() const { return editor_.window(); }  // null while no item is edited
    const letter_window& letter();  // the letter's window, opened if the Gridlet is a letter
    std::u16string name_of(const spot& where) { return of_->layout().name_of(where.band); }

  protected:
    void invalidate();  // also repaints the letter
    void paint(draw::painter& on) override;
    void changed() override;

    const std::shared_ptr<object>& shown() const { return of_; }
    bool is_lost() const { return gone() || !of_ || of_->has_ended(); }
    std::int32_t line_height();
    std::int32_t next_row(std::int32_t row, std::int32_t by);
    // Goes to the row that has this number now, also when a script moves it meanwhile; column 0 keeps the
    // column. False when the typed text or a script refuses, or the view has gone.
    bool go_to(std::int32_t row, std::int32_t column);
    bool open_or_close(bool opens);
    bool press_part(const spot& where, draw::point place, bool twice);
    virtual bool can_edit(const element_place& item);
    virtual gui::theme::state state_of_row(const band_place& band);

  private:
    // The part that was pressed, until the button is released.
    struct held_part {
        enum : std::uint8_t { nothing, edge, heading, button } what = nothing;
        std::int32_t column = 0, row = 0;
        std::u16string name = {};
        draw::point from = {};
        std::int32_t width = 0;
    };
    struct shown_row {
        std::int32_t id;
        draw::point corner;  // the corner of the row's band in the window
        std::int32_t height;
    };

    // Defined in viewcontrol.cpp:
    bool has_focus() const { return focused() || editor_.has_focus(); }
    std::int32_t notify(event happened, std::initializer_list<value> arguments) {
        return of_->notify(happened, arguments);
    }
    void look_again();
    void update_bars();
    void scroll_to(std::int64_t across, std::int64_t down);
    std::intptr_t answer_scroll(bool upright, std::uintptr_t what);
    void tell_formatted(event happened);  // tells a script about the formatted text that is being edited
    void answer_editor(std::uint16_t code);
    void come(HWND from);
    void focus_left();
    void typed();
    draw::rectangle rows_area();
    bool reads_from_right() const;
    std::int32_t left_of_bands();  // where the bands begin in the window
    // The items of a row in reading order. stops() gives those that can be changed or opened, tab_stops() the
    // same in tab order.
    std::vector<element_place> items();
    std::vector<element_place> stops();
    std::vector<element_place> tab_stops();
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
    // The current item, if an editor can lie over it.
    std::optional<element_place> item_to_edit();
    bool is_in_closed_group();                      // whether the current row is
    std::optional<element_place> item_to_change();  // the current item, if the user may change it
    bool accept();
    bool begin_edit();
    void end_edit();
    bool end_accepted();
    bool is_in_user_item() { return current_item() == std::pair(user_row_, user_column_); }
    bool has_lost_row();      // the user's row has gone; typing has no effect until another one is chosen
    void stay_in_item();      // goes back to the user's row when a timer has led elsewhere
    bool can_type();          // whether the user can type into the current item
    std::u16string notice();  // why a text was refused, or that the user's row has gone
    void place_editor();
    void set_item_text(const std::u16string& text, bool is_offered = true);

    // Defined in viewreader.cpp:
    void describe(gui::accessible& what, std::intptr_t part) override;
    void describe_cell(gui::accessible& what, std::int32_t row, const element_place& item);
    void press_cell(std::int32_t part);

    // Defined in viewkeys.cpp:
    std::intptr_t press_key(std::uintptr_t key);
    void drop_letter();  // the letter of the pressed key is ignored
    bool press_key_on_item(std::uintptr_t key, bool control);
    std::intptr_t press_in_lost_row(std::uintptr_t key, bool control);
    std::intptr_t press_in_editor(std::uintptr_t key, bool control, bool shift);
    bool take_back();
    bool leave_by_tab(bool backwards);
    void leave_by_enter();
    void go_on_by_enter();  // Enter in an item without an editor
    // The column of the item below or above, in a row with several lines; 0 for none.
    std::int32_t next_column(int by, bool is_to_type);
    void move_line(int by);
    bool move_item(int by);
    bool move_to_end(bool last, bool of_rows);
    band_place shown_band_of(std::int32_t row);
    void type_letter(char16_t letter);
    // Changes an item that has no editor, such as a box to tick. `place` is empty for the space key.
    bool press_kind(const element_place& item, std::optional<draw::point> place);

    // Defined in viewclipboard.cpp:
    bool copy();
    bool cut();
    bool paste();
    void type_pasted(const placed_item& into, const pasted_text& given);

    // Defined in viewpointer.cpp:
    std::optional<std::intptr_t> answer_pointer(std::uint32_t number, std::intptr_t second);
    draw::point corner_of(const band_place& band);  // of a band between header and footer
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
    std::int32_t edge_at(const spot& where, draw::point place);  // the column that ends at this place, or 0

    // Defined in viewlook.cpp:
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

    std::shared_ptr<object> of_;  // kept after the Gridlet's end, while its functions run
    std::int64_t down_ = 0, across_ = 0;
    std::uint64_t seen_ = 0;  // the version of the layout that was shown last
    std::int32_t row_ = 0, column_ = 0;
    bool had_focus_ = false;
    std::u16string notice_;  // the notice that was shown last
    bool updates_ = false;

    letter_window letter_;
    item_editor editor_;
    // The item in which the user works, and over which the editor lies. The row is its id, or 0.
    std::uint32_t user_row_ = 0;
    std::int32_t user_column_ = 0;
    bool misses_row_ = false;          // a notice says that the row has gone
    std::optional<gui::notice> told_;  // set when a text was refused; keys then wait for a pause
    std::pair<std::uint32_t, std::int32_t> entered_ = {};  // the item in which Enter was pressed
    std::u16string text_;  // the text of the item when the editor was last compared with it

    bool is_here_ = false;         // the user has not gone on to another control
    bool is_item_chosen_ = false;  // by SetColumn() while the user was elsewhere

    std::vector<shown_row> shown_;  // the rows that were painted last
    draw::rectangle noticed_;       // the area of the notice, which hides rows
    held_part held_;
    draw::point clicked_;
    std::uint32_t clicked_at_ = 0;
    std::int32_t hot_heading_ = 0;
};

// Makes the views of this thread look for changes soon. Called whenever a script asks for a Gridlet,
// and when its rows have changed.
void views_look_again();
void register_view();

}  // namespace gridlet
