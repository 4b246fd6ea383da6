// Input from the screen to the messages of a thread.
#pragma once

#include <atomic>
#include <memory>

#include "gui/screen.h"
#include "win/layer.h"
#include "win/queue.h"

namespace gui {

// The desktop's session wants to end: every thread with windows is asked, and the last one answers.
struct session_poll {
    std::atomic<bool> agreed{true};
    ~session_poll();
};

// Input of this kind is made by this layer when windows have changed: another one may be under the pointer.
constexpr auto looks_again = static_cast<input_kind>(0xFF);

struct waiting_input final : win::raw_input {
    explicit waiting_input(input&& what, std::uint64_t number = ++latest)
        : what(std::move(what)), number(number) {}
    bool join(const raw_input& next) override;
    static std::uint64_t latest_number() { return latest; }

    input what;
    const std::uint64_t number;          // later ones have higher ones
    std::shared_ptr<session_poll> poll;  // of session_end

  private:
    static inline std::atomic<std::uint64_t> latest{0};
};

// From the screen's thread.
void add_input(input&& what);
void add_input_for_all(input&& what);  // to every thread that has windows
// Where the clipboard's owner gives its data; set by clipboard.cpp.
using clipboard_giver = std::vector<std::byte> (*)(std::string_view kind);
extern std::atomic<clipboard_giver> clipboard_source;

// input.cpp
win::window_layer::input_result next_input(const win::message_filter& filter, bool remove, MSG& message);

bool is_pressed();  // a button of the pointer, until its release has been told
LRESULT give_press(const MSG& press);
void leave_pointer();  // it is over none of the thread's windows any more

// keyboard.cpp
// The control that has the focus. If that is disabled or hidden, the window around it, which may lead on from
// there, or none.
HWND window_for_keys();
bool is_modifier(std::uint16_t key);
MSG key_message(const input& what);
void take_modifiers(std::uint8_t modifiers);
// Keys that were held when another program got the keyboard may have been let go there. The display tells
// again of those that still are.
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
inline std::atomic<std::uint32_t> acted_at{0};  // the latest key or click of any kind
void follow_left_texts();                       // the focus is elsewhere now
void end_left_texts(HWND closing);  // the window is about to close, so its texts are left for good
// Whether a window that no key or click has opened waits for the focus, since the user types, until the next
// pause, or doesn't get it, since the user is in another program.
bool leaves_keys(HWND opened);

// displayevents.cpp
void take_event(const waiting_input& event);

// dragging.cpp
void take_drag(const input& what);
std::vector<std::byte> dragged_data(std::string_view kind);

// frame.cpp. While something of a frame is dragged, it takes the pointer. False when nothing is.
bool drag_frame(const input& what);

}  // namespace gui
