// The base class of controls. Each window of a kind in `kinds.def` has one such object.
//
// A control does its work in answer to messages, since the program may put a procedure of its own before the
// control's and keep messages from it. Any message that it sends may run a script that destroys its window.
// The object itself then lives on until the outermost `handle` has returned, but `window()` is no longer a
// window: ask `gone()` after each call that sends.
#pragma once

#include <functional>
#include <memory>

#include "gui/window.h"

namespace gui {

struct accessible;

class control {
  public:
    explicit control(HWND window) : window_(window) {}
    virtual ~control() = default;
    control(const control&) = delete;

    HWND window() const { return window_; }
    bool gone() const { return gone_; }

    // Answers a message. An override passes what it doesn't take on to its base class; this one paints and
    // does what all windows do.
    virtual std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    // Whether the second press of a double click is told as a double click, not as another single press.
    virtual bool knows_double_clicks() const { return true; }

  protected:
    // Paints the inner area, without borders and scroll bars. The background has been painted by then.
    virtual void paint(draw::painter& target);
    // Called after a change of look, style, size or enabling, before the window is painted anew.
    virtual void changed() {}
    // Tells screen readers about the control, for OBJID_CLIENT, or about one of its parts (accessible.h).
    virtual void describe(accessible&, std::intptr_t) {}
    // The input method's unfinished text, shown at the caret but not typed yet; empty: it has ended.
    virtual void composing(std::u16string_view) {}

    draw::rectangle area() const;
    std::uint32_t style() const;
    bool is(std::uint32_t bits) const { return (style() & bits) == bits; }
    const look& its_look() const;
    const draw::font& font() const;
    bool enabled() const;
    bool focused() const;
    void invalidate();
    void invalidate(draw::rectangle area);
    // Calls lead_press() of typing.h. Returns false also when the control has gone.
    bool take_press();

    // Send WM_COMMAND with this code, or WM_NOTIFY, to the parent.
    std::intptr_t tell_parent(std::uint16_t code);
    std::intptr_t notify_parent(NMHDR& header);
    std::intptr_t notify_parent(std::int32_t code);
    // Answers WM_SETFOCUS and WM_KILLFOCUS, and tells the parent of them by WM_NOTIFY.
    std::intptr_t notify_focus(std::uint32_t number, std::uintptr_t first, std::intptr_t second);

  private:
    friend struct control_life;
    HWND window_;
    int calls_ = 0;
    bool gone_ = false;
};

// Each kind of control has a line in `kinds.def`: its class name and the function that makes its object.
using control_maker = std::unique_ptr<control> (*)(HWND window);

// The window procedure of all controls. It makes the control's object at WM_NCCREATE. Other libraries
// register window classes of their own with it.
LRESULT control_procedure(HWND window, std::uint32_t message, WPARAM first, LPARAM second,
                          control_maker make);

// Returns the window's control: null when it has none of this type, and on other threads.
control* control_of(HWND window);
template <class Type>
Type* control_of(HWND window) {
    return dynamic_cast<Type*>(control_of(window));
}
// Runs a call that works on a control outside of its `handle`, and keeps the object until it returns.
void keep_control(HWND window, const std::function<void()>& call);

}  // namespace gui
