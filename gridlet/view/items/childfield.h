// The editor of an item whose column has a `child`: a field, and below it the list that it drops down, which
// shows the child Gridlet with its own bands and order.
//
// The text of the field's window is the item's stored value, from the first column of the child. People see
// and find the text of the second column. The field answers the view as a combo box does, and sends the same
// codes. The list never has the focus, so the field hands on its keys.
#pragma once

#include "gridlet/view/viewcontrol.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/dropped.h"

namespace gridlet {

class child_list final : public view_control, public gui::dropped_window {
  public:
    using view_control::view_control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    HWND opener() const override { return field_; }
    void show_there() override;
    void leave() override;
    // Drops the list down below its field. With row 0 no row is chosen until the user points at one.
    void drop_below(HWND field, std::int32_t row);
    std::int32_t chosen();
    void move(std::uintptr_t key);
    void find(char16_t letter);
    void give_back(const std::u16string& item);
    void note_found();  // call it after move(), find() and give_back()
    void forget_found() { found_.reset(), without_row_.reset(); }  // the item is as it was at first
    struct wanted_item {
        std::u16string text;
        bool is_missed;  // the text is letters with which no row begins
    };
    const std::optional<wanted_item>& without_row() const { return without_row_; }
    std::optional<wanted_item> wanted();  // the value that the field shows
    // Called when the user has left the list without a choice. A row that keys have found is taken, one under
    // the pointer is not. False when there is nothing to take.
    bool settle();

  protected:
    gui::theme::state state_of_row(const band_place& band) override;
    bool can_edit(const element_place&) override { return false; }

  private:
    draw::size wanted_size(std::int32_t least_width);
    void look_at(std::int32_t row);
    void choose_none(wanted_item instead);
    std::int32_t row_at(draw::point place);  // 0 for none
    void point_at(draw::point place);
    bool press(draw::point place);  // false for a press outside the list and its scroll bars
    void close(bool take);

    HWND field_ = nullptr;
    gui::pointer_hold hold_;
    std::optional<wanted_item> without_row_;  // the text that the field shows while no row is chosen
    // The chosen item, and not its row, since the rows may be retrieved anew meanwhile.
    std::optional<std::u16string> chosen_;
    struct found_item {
        std::u16string item, letters;  // `letters` is empty when other keys have led to the row
    };
    std::optional<found_item> found_;
};

class child_field final : public gui::control, public gui::letter_taker, public gui::dropping_field {
  public:
    using control::control;

    bool takes_delete() override { return false; }
    HWND dropped() const override { return list_; }

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    void offer(std::function<std::shared_ptr<object>()> find);
    bool has_missed() const { return has_missed_; }
    void close(bool take) { end_list(take, take ? CBN_SELENDOK : CBN_SELENDCANCEL); }
    void leave();

  protected:
    void paint(draw::painter& on) override;

  private:
    bool is_read_from_right() const { return gui::style_of(window()).extended_style & WS_EX_RTLREADING; }
    child_list* list() const { return gui::control_of<child_list>(list_); }
    std::int32_t row_of_text();  // 0 for none
    std::u16string shown_text();
    void open();
    void type(char16_t letter);
    void end_list(bool take, std::uint16_t told);
    bool press_key(std::uintptr_t key);

    std::function<std::shared_ptr<object>()> find_child_;
    std::shared_ptr<object> child_;
    HWND list_ = nullptr;
    bool has_missed_ = false;  // the field's text was typed and not found
    bool is_marked_ = false;   // Ctrl+A has marked the text, so Delete empties the item
    std::u16string before_;    // the item before the user typed letters
};

void register_child_fields();

}  // namespace gridlet
