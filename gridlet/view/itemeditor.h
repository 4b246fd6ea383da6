// The window over the item that is being changed. Its kind depends on the column. A view has one at most.
//
// The view gets all keys first, and takes those that lead on. While a list or calendar is open, it takes only
// Tab, and does not get Enter and Escape. It also gets clicks. A window with ES_MULTILINE keeps the keys that
// lead through its lines.
#pragma once

#include "items/itemkind.h"

namespace gridlet {

// Sends the messages of a window in a view to `procedure` first, which hands them on to the usual one.
void use_procedure(HWND window, WNDPROC procedure);
WNDPROC usual_procedure(HWND window);
// Converts the place in a message of the pointer from one window to another.
LPARAM place_in(HWND to, HWND from, LPARAM place);

class item_editor {
  public:
    // Returns false when the window can't be made.
    bool open(HWND view, const placed_item& over, const std::u16string& text);
    // If the editor has the focus, the view gets it.
    void close();

    explicit operator bool() const { return window_; }
    HWND window() const { return window_; }
    bool has_focus() const { return window_ && GetFocus() == window_; }
    bool is_list() const { return kind_->changes == item_kind::change::by_list; }
    bool is_open() const;  // whether the editor's list or calendar is open
    bool has_lines() const;
    std::u16string text() const { return kind_->text_in(window_, form_); }
    // False for a text that the user has typed and not found in the editor's list.
    bool is_offered() const { return kind_->is_offered(window_); }
    void set_text(const std::u16string& text);      // selects all of it
    void replace_text(const std::u16string& text);  // the caret stays behind the same letter, or at the end
    // Whether all text is selected and unchanged, as at first. Then the next letter replaces it.
    bool is_untouched() const;
    // Puts the editor over the item. One that needs more space stays within `room`.
    void place(draw::rectangle item, const draw::rectangle& room);
    draw::rectangle area() const;  // in the view
    void drop_down() { kind_->drop_down(window_); }
    void give_up_list();
    // Closes an open list or calendar, and returns whether another row or day has been chosen in it.
    bool take_choice();
    // Presses the mouse button at this place of the view.
    void press(draw::point place);
    editor_event event_of(std::uint16_t code);

  private:
    HWND window_ = nullptr;
    const item_kind* kind_ = nullptr;
    typed_form form_;
    bool is_left_ = false;     // the editor's list was closed without a choice
    bool is_at_work_ = false;  // the view is changing the text, not the user
};

}  // namespace gridlet
