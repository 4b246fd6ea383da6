// Turns input from the screen into messages of the thread that owns the window.
#pragma once

#include <atomic>
#include <memory>

#include "gui/screen.h"
#include "win/layer.h"
#include "win/queue.h"

namespace gui {

// Collects the answers of all threads with windows when the desktop's session wants to end. The last thread
// that lets go of it answers the display.
struct session_poll {
    std::atomic<bool> agreed{true};
    ~session_poll();
};

// The layer itself makes input of this kind when windows have changed: another one may be under the pointer.
constexpr auto looks_again = static_cast<input_kind>(0xFF);

struct waiting_input final : win::raw_input {
    explicit waiting_input(input&& what, std::uint64_t number = ++latest)
        : what(std::move(what)), number(number) {}
    bool join(const raw_input& next) override;
    static std::uint64_t latest_number() { return latest; }

    input what;
    const std::uint64_t number;          // later input has higher numbers
    std::shared_ptr<session_poll> poll;  // for session_end alone

  private:
    static inline std::atomic<std::uint64_t> latest{0};
};

// Called on the screen's thread.
void add_input(input&& what);
void add_input_for_all(input&& what);  // to every thread that has windows
// Returns this program's data for the clipboard; set by clipboard.cpp.
using clipboard_giver = std::vector<std::byte> (*)(std::string_view kind);
extern std::atomic<clipboard_giver> clipboard_source;

// input.cpp
win::window_layer::input_result next_input(const win::message_filter& filter, bool remove, MSG& message);

bool is_pressed();  // whether a button of the pointer is down, as far as messages have told it
LRESULT give_press(const MSG& press);
void leave_pointer();  // the pointer is over none of the thread's windows any more

// keyboard.cpp
// Returns the control that has the focus. If that is disabled or hidden, the window around it, which may lead
// on from there, or null.
HWND window_for_keys();
bool is_modifier(std::uint16_t key);
MSG key_message(const input& what);
void take_modifiers(std::uint8_t modifiers);
// Marks all keys but Shift, Ctrl and Alt as released, after another program had the keyboard. All input tells
// whether these three are held.
void forget_keys();
void take_key(const input& what);
bool translate(const MSG& message);
void post_letter(const MSG& letter);
LRESULT give_key(const MSG& key);

inline bool is_before(std::uint32_t time, std::uint32_t other) {
    return static_cast<std::int32_t>(time - other) < 0;
}

// typing.cpp
// When the latest key was pressed in any window of the program; 0: since then there was a command or a click.
inline std::atomic<std::uint32_t> typed_at{0};
inline std::atomic<std::uint32_t> wrote_at{0};  // the same for keys that write a letter or digit
inline std::atomic<std::uint32_t> acted_at{0};  // the latest key or click of any kind
void follow_left_texts();                       // call it when the focus has changed
void end_left_texts(HWND closing);  // the window is about to close, so its texts are left for good
// Whether a window that no key or click has opened must leave the focus where it is: while the user types,
// until the next pause, and for good when the user is in another program.
bool leaves_keys(HWND opened);

// displayevents.cpp
void take_event(const waiting_input& event);

// dragging.cpp
void take_drag(const input& what);
std::vector<std::byte> dragged_data(std::string_view kind);

// frame.cpp. Takes the pointer's input while a border, button or scroll bar is held. False when none is.
bool drag_frame(const input& what);

}  // namespace gui
