// What the layer that shows windows adds to bare ones. It sets `upper_layer` before the program starts.
// Without it no window is ever seen, and there is no input.
#pragma once

#include <memory>
#include <span>

#include "win/message.h"
#include "win/window.h"

namespace win {

struct message_filter;

// What that layer keeps of a window and of a thread. They are deleted by the thread that they belong to,
// without a lock.
struct window_part {
    virtual ~window_part() = default;
};
struct thread_part {
    virtual ~thread_part() = default;
};

// Input that waits until its thread takes it.
struct raw_input {
    virtual ~raw_input() = default;
    // Takes over what came directly after it; false when both must be handled.
    virtual bool join(const raw_input& next) = 0;
};

// Messages with these numbers go to the layer, whatever procedure the window has.
inline constexpr std::uint32_t first_layer_message = 0xBF00, layer_message_count = 0x100;

class window_layer {
  public:
    // Classes that are there from the beginning.
    virtual std::span<const WNDCLASSEXW> classes() = 0;

    // The steps of a window's life. `begin` may put numbers in place of CW_USEDEFAULT. Windows for messages
    // only have no part and are none of the layer's business.
    virtual std::unique_ptr<window_part> begin(CREATESTRUCTW& request) = 0;
    virtual void measure(HWND window) = 0;  // after WM_NCCREATE
    virtual void made(HWND window) = 0;     // after WM_CREATE
    virtual void ending(HWND window) = 0;   // before WM_DESTROY
    virtual void ended(HWND window) = 0;    // after WM_NCDESTROY
    virtual void left(HWND window) = 0;     // before it gets another parent
    virtual void adopted(HWND window) = 0;  // after that

    virtual LRESULT answer(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) = 0;
    virtual LRESULT own_message(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) = 0;

    // The calling thread's next message from input that passes the filter. Input that is no message is
    // handled here; then the thread looks at its queue again.
    enum class input_result { none, handled, message };
    virtual input_result next_input(const message_filter& filter, bool remove, MSG& message) = 0;
    virtual void paint(HWND window) = 0;               // the message WM_PAINT was dispatched
    virtual LRESULT give_key(const MSG& key) = 0;      // a key or a letter was dispatched
    virtual LRESULT give_press(const MSG& press) = 0;  // of the left button
    virtual bool translate(const MSG& message) = 0;    // TranslateMessage
    virtual bool beep() = 0;                           // false when there is no screen
    // The thread has taken all messages and would wait. True when there may be new ones after all.
    virtual bool idle() = 0;

  protected:
    ~window_layer() = default;
};
extern constinit window_layer* upper_layer;

// The part of a window of the calling thread, without a lock; null when there is none.
window_part* part_of(HWND window);

}  // namespace win
