// The interface to the layer that shows windows (platform/gui), which sets `upper_layer` before the program
// starts. Without it no window is ever seen, and there is no input.
#pragma once

#include <memory>

#include "win/message.h"
#include "win/window.h"

namespace win {

struct message_filter;

// What the layer keeps for a window and for a thread. Their own thread deletes them, without a lock.
struct window_part {
    virtual ~window_part() = default;
};
struct thread_part {
    virtual ~thread_part() = default;
};

// Input that waits until its thread takes it.
struct raw_input {
    virtual ~raw_input() = default;
    // Adds the input that came directly after this one; returns false when both must be handled separately.
    virtual bool join(const raw_input& next) = 0;
};

// Messages with these numbers go to own_message(), whatever procedure the window has.
inline constexpr std::uint32_t first_layer_message = 0xBF00, layer_message_count = 0x100;

class window_layer {
  public:
    // The steps of a window's life. `begin` may put numbers in place of CW_USEDEFAULT. Windows that only get
    // messages have no part, and the layer is not told about them.
    virtual std::unique_ptr<window_part> begin(CREATESTRUCTW& request) = 0;
    virtual void measure(HWND window) = 0;  // after WM_NCCREATE
    virtual void made(HWND window) = 0;     // after WM_CREATE
    virtual void ending(HWND window) = 0;   // before WM_DESTROY
    virtual void ended(HWND window) = 0;    // after WM_NCDESTROY
    virtual void left(HWND window) = 0;     // before the window gets another parent
    virtual void adopted(HWND window) = 0;  // after the window has got another parent

    virtual LRESULT answer(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) = 0;
    virtual LRESULT own_message(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) = 0;

    // Gives the calling thread's next message from input that passes the filter. Input that makes no message
    // is handled inside; the result is then `handled`, and the thread looks at its queue again.
    enum class input_result { none, handled, message };
    virtual input_result next_input(const message_filter& filter, bool remove, MSG& message) = 0;
    virtual void paint(HWND window) = 0;               // called when WM_PAINT is dispatched
    virtual LRESULT give_key(const MSG& key) = 0;      // called when a key or letter is dispatched
    virtual LRESULT give_press(const MSG& press) = 0;  // called when a press of the left button is dispatched
    virtual bool translate(const MSG& message) = 0;    // does the work of TranslateMessage
    virtual bool beep() = 0;                           // returns false when there is no screen
    // Called when the thread has taken all messages and would wait. Returns whether there may be new ones.
    virtual bool idle() = 0;

  protected:
    ~window_layer() = default;
};
extern constinit window_layer* upper_layer;

// Returns what the layer keeps for a window of the calling thread, without a lock; null when there is none.
window_part* part_of(HWND window);

}  // namespace win
