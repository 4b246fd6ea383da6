// The control of the window layer that lies over the item that is being changed. A view has one at most.
//
// All keys go to the view first, which takes those that lead on; while a list or a calendar is open only the
// Tab key. It is told of clicks, too.
#pragma once

#include "arrangement.h"
#include "gridlet.h"
#include "gui/window.h"

namespace gridlet {

class object;

enum class edit_kind : std::uint8_t { field, mask, date, list, child, check, radio };
edit_kind edit_kind_of(const element& column, type its_type);
constexpr bool drops_list(edit_kind kind) { return kind == edit_kind::list || kind == edit_kind::child; }
constexpr bool has_button(edit_kind kind) { return drops_list(kind) || kind == edit_kind::date; }

// What comes from a select without a table, such as a report, can't be written back.
bool can_be_edited(const definition& whole, const element& column);

class item_editor {
  public:
    // The text is that of the item, the child that of its column. False when there can't be a window.
    bool open(HWND view, const element_place& over, type its_type, std::shared_ptr<object> child,
              const std::u16string& text);
    // The focus, if it is there, goes to the view.
    void close();

    explicit operator bool() const { return window_; }
    HWND window() const { return window_; }
    bool has_focus() const { return window_ && GetFocus() == window_; }
    bool is_list() const { return drops_list(kind_); }
    bool has_lines() const { return has_lines_; }
    std::u16string text() const;
    void set_text(const std::u16string& text);
    void place(const draw::rectangle& area);
    void drop_down();
    // Closes an open list. False when another row has not been chosen there.
    bool take_choice();
    // The caret stands where the user has pressed in the view.
    void press(draw::point place);
    // It changes its own text, which nobody has typed.
    bool is_at_work() const { return is_at_work_; }

  private:
    HWND make(HWND view, const element_place& over, type its_type);
    void fill_list(HWND list, std::int32_t text_height) const;

    HWND window_ = nullptr;
    edit_kind kind_ = edit_kind::field;
    bool has_lines_ = false, is_at_work_ = false;
    std::vector<value_pair> offered_;
};

}  // namespace gridlet
