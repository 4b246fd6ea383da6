// The window that lies over the item that is being changed, whatever its kind makes there. A view has one at
// most.
//
// All keys go to the view first, which takes those that lead on; while a list or a calendar is open only the
// Tab key, and it does not hear of Enter and Escape then. It is told of clicks, too. A window with
// ES_MULTILINE keeps the keys that lead through its lines.
#pragma once

#include "items/itemkind.h"

namespace gridlet {

// Windows in a view whose messages go through a procedure of the engine first, and then to their usual one.
void use_procedure(HWND window, WNDPROC procedure);
WNDPROC usual_procedure(HWND window);
// The place of a message of the pointer, for another window.
LPARAM place_in(HWND to, HWND from, LPARAM place);

class item_editor {
  public:
    // False when there can't be a window.
    bool open(HWND view, const placed_item& over, const std::u16string& text);
    // The focus, if it is there, goes to the view.
    void close();

    explicit operator bool() const { return window_; }
    HWND window() const { return window_; }
    bool has_focus() const { return window_ && GetFocus() == window_; }
    bool is_list() const { return kind_->changes == item_kind::change::by_list; }
    bool is_open() const;  // its list or calendar
    bool has_lines() const;
    std::u16string text() const { return kind_->text_in(window_, form_); }
    // False for a text that the user has typed and not found in the editor's list.
    bool is_offered() const { return kind_->is_offered(window_); }
    void set_text(const std::u16string& text);      // all of it selected
    void replace_text(const std::u16string& text);  // the caret stays behind the same letter, or at the end
    // As it has opened: the next letter writes the item anew, with or without this editor.
    bool is_untouched() const;
    // Over the item; one that wants more stays in the room.
    void place(draw::rectangle item, const draw::rectangle& room);
    draw::rectangle area() const;  // of the view
    void drop_down() { kind_->drop_down(window_); }
    void give_up_list();
    // Closes an open list. False when another row has not been chosen there.
    bool take_choice();
    // As if the user had pressed there, in the view.
    void press(draw::point place);
    editor_event event_of(std::uint16_t code);

  private:
    HWND window_ = nullptr;
    const item_kind* kind_ = nullptr;
    typed_form form_;
    bool is_left_ = false;     // its list was closed by something else than a choice
    bool is_at_work_ = false;  // it changes its own text, which the user has not typed
};

}  // namespace gridlet
