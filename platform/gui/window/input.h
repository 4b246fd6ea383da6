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
    HWND field = nullptr;                // of a key or a press that has waited for it

  private:
    static inline std::atomic<std::uint64_t> latest{0};
};

// From the screen's thread.
void add_input(input&& what);
void add_input_for_all(input&& what);  // to every thread that has windows
// Where the clipboard's owner gives its data; set by whoever keeps it.
using clipboard_giver = std::vector<std::byte> (*)(std::string_view kind);
extern std::atomic<clipboard_giver> clipboard_source;

// input.cpp
win::window_layer::input_result next_input(const win::message_filter& filter, bool remove, MSG& message);

bool is_pressed();  // a button of the pointer, until its release has been told
LRESULT give_press(const MSG& press);
void leave_pointer();  // it is over none of the thread's windows any more

// keyboard.cpp
bool is_modifier(std::uint16_t key);
MSG key_message(const input& what);
void take_modifiers(std::uint8_t modifiers);
// Those that were held when another program got the keyboard may have been let go there. Of held ones the
// display tells again.
void forget_keys();
void take_key(const input& what);
bool translate(const MSG& message);
void post_letter(const MSG& letter);
LRESULT give_key(const MSG& key);
bool is_on_its_way(HWND to);           // a key that changes its text
void take_arrived(HWND window);        // which is there now
void note_waiting(const input& what);  // scripts that ask for its state know of it

inline bool is_before(std::uint32_t time, std::uint32_t other) {
    return static_cast<std::int32_t>(time - other) < 0;
}

// typing.cpp
void note_key(const waiting_input& key);  // as the window with the focus gets it
// Somebody presses a button there, or chooses that window. The number of this act, for what comes of it.
std::uint32_t note_press(HWND on, std::uint32_t time);
std::uint32_t choose_window(HWND window, std::uint32_t time);
std::uint32_t note_for_menu(const waiting_input& key);  // or for what else takes all of them
// Leads what somebody types on to his field, or keeps it until that can take it. False for all other keys.
bool lead_to_field(const std::shared_ptr<waiting_input>& key);
bool follow_lead();                      // to where his program wants him, behind his earlier keys
void return_to_field(HWND top);          // it is active again
void return_from(HWND ending);           // which has the focus, as a sheet that closes
bool return_before(const input& press);  // to his field in that window, or keys that have waited
bool return_page(const std::shared_ptr<waiting_input>& press);  // that he saw where he presses
void come_back(HWND top);                         // to that window: another one, or a menu there, has closed
void follow_focus(HWND before);                   // it was there
void follow_menu();                               // it opens, and takes the keys without the focus
void follow_window();                             // the same, with no control that has the focus
void type_on_in(HWND field, std::uint32_t from);  // a menu that he has opened, or a press on what is barred
void return_to_menu(HWND menu);                   // it is seen again, and gets what he has typed for it
void end_field(HWND window);                      // it is being destroyed

// lefttexts.cpp
void follow_left_texts();           // the focus is elsewhere now
void end_left_texts(HWND closing);  // nobody comes back to those in there

// waitingkeys.cpp
// Keys wait until all that was begun by earlier ones has ended. So do presses while a script calls `Yield`;
// whoever reads the queue himself may be waiting for one. False when it can go on.
bool wait_for_work(const std::shared_ptr<waiting_input>& key, bool is_for_script);
void wait_in_order(const std::shared_ptr<waiting_input>& what);  // among these
bool return_answered();                                          // when they can go on
void leave_unanswered(HWND field, HWND to);  // no key of his leads there: they stay the field's

// latepresses.cpp
bool keep_late_press(const std::shared_ptr<waiting_input>& press);  // false for all other input
std::optional<std::uint32_t> seen_from();               // what opens now; none when he has opened it himself
void return_late_presses();                             // a window can be used again
bool is_late(std::uint32_t pressed);                    // he couldn't see yet what bars it
bool has_missed(const waiting_input& press, HWND now);  // something else lies there now

// displayevents.cpp
void take_event(const waiting_input& event);

// dragging.cpp
void take_drag(const input& what);
std::vector<std::byte> dragged_data(std::string_view kind);

// frame.cpp. While something of a frame is dragged, it takes the pointer. False when nothing is.
bool drag_frame(const input& what);

}  // namespace gui
