// The objects behind a combo box and its list. The edit is an ordinary one whose keys come here first. The
// control itself stands in combobox.cpp, its answers in comboanswers.cpp, its list in combolist.cpp.
#pragma once

#include <optional>

#include "gui/controls/combobox/combobox.h"
#include "gui/controls/dropped.h"
#include "gui/controls/listbox/listboxcontrol.h"
#include "gui/controls/writtentext.h"

namespace gui {

class combo_control;

class combo_list final : public list_box_control, public dropped_window {
  public:
    using list_box_control::list_box_control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    HWND owner() const { return owner_; }
    HWND opener() const override { return owner_; }
    void show_there() override;
    void place_there(std::uint32_t how = 0);
    void leave() override;
    void belong_to(HWND box);
    int chosen() const { return current(); }
    void look_at(int row);  // chooses it without telling the parent
    using list_box_control::found_by;
    using list_box_control::moved_by;

  protected:
    void tell(std::uint16_t code) override;
    DRAWITEMSTRUCT drawn_for() const override;
    HWND field() const override { return owner_; }

  private:
    bool is_open_list() const { return !is(WS_CHILD); }
    std::optional<std::intptr_t> answer_open(std::uint32_t number, std::intptr_t second);

    HWND owner_ = nullptr;
    pointer_hold hold_;
};

class combo_control final : public control, public letter_taker, public dropping_field {
  public:
    using control::control;

    bool takes_delete() override { return false; }
    HWND dropped() const override { return open_ ? list_ : nullptr; }

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    HWND edit() const { return edit_; }
    HWND list() const { return list_; }
    bool is_open() const { return open_; }
    void close(bool take);
    void leave();  // closes the list for another reason than a choice
    draw::rectangle place_of_open_list() const;
    void row_taken();  // the user has taken a row of a list that is always open

  protected:
    void paint(draw::painter&) override;
    void changed() override;

  private:
    static constexpr int none = -1;

    std::uint32_t kind() const { return style() & 3; }
    combo_list* rows() const { return control_of<combo_list>(list_); }
    int chosen() const;
    int field_height() const;
    int closed_height() const { return field_height() + 6; }
    draw::rectangle button_place() const;
    draw::rectangle text_place() const;
    bool at_left() const;  // whether the button is at the left

    void make_parts();
    styles list_styles() const;
    HWND make_list();
    void arrange();
    void open();
    void end_list(bool take, std::uint16_t told);
    void show_chosen();  // in the edit
    std::u16string text() const;
    void set_edit_text(std::u16string_view text);
    void text_typed();
    int typed_row();  // the row with the text of the field, or that begins with it
    bool press_key(std::uintptr_t key);
    void type(char16_t letter);
    void move_to(int row);
    void row_added(std::intptr_t row);
    void row_removed(std::intptr_t row);
    void tell_focus();
    void answer_edit(std::uint16_t code);
    int row_of(const std::u16string& text);
    std::intptr_t choose_text(const std::u16string& text);
    std::intptr_t assign_text(std::intptr_t text);
    std::intptr_t answer_text(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    std::optional<std::intptr_t> answer_combo(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);
    std::optional<std::intptr_t> answer_rows(std::uint32_t number, std::uintptr_t first,
                                             std::intptr_t second);
    bool give_to_edit(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    bool take_input(std::uint32_t number, std::uintptr_t first);
    std::intptr_t begin(std::uintptr_t first, std::intptr_t second);
    void take_size(WINDOWPOS& wish);
    std::intptr_t set_height(std::int32_t which, std::intptr_t height);
    void describe(accessible& what, std::intptr_t part) override;
    void describe_row(accessible& what, std::intptr_t part);

    HWND edit_ = nullptr, list_ = nullptr;
    styles list_styles_{};
    int given_height_ = 0;   // of the control with its list open
    int field_height_ = 0;   // 0: as the font wants
    int dropped_width_ = 0;  // the least width of the open list
    int before_ = none;      // what was chosen when the list opened
    bool open_ = false, hot_ = false;
    int found_ = none;  // the row found by key in the open list
    bool fitting_ = false, own_text_ = false, told_focus_ = false;
    std::u16string unlisted_;  // without an edit: the text that the program has set and no row has
};

}  // namespace gui
