// Where somebody types, for the files that ask about it.
#pragma once

#include <atomic>
#include <functional>

#include "gui/window/input.h"
#include "gui/window/parts.h"

namespace gui {

// Where his own hand has led him. One for all threads, as people have one keyboard.
struct hand {
    std::atomic<HWND> field{nullptr};  // which may have ended by now; null: he types nowhere
    // He has typed there, or come there. What he presses without a pause since then belongs there.
    std::atomic<std::uint32_t> since{GetTickCount()};
    std::atomic<HWND> read{nullptr};      // his field, if he could only read it when he came there
    std::atomic<HWND> left{nullptr};      // where he was before it was disabled, as far as he knows
    std::atomic<HWND> led_to{nullptr};    // by SetFocus of a script; he has pressed nothing since
    std::atomic<HWND> entered{nullptr};   // a window; none of its controls has had the focus yet
    std::atomic<HWND> stand_in{nullptr};  // has the focus for a field that is disabled, and nobody's keys yet

    // His latest key or press:
    std::atomic<std::uint64_t> number{0};
    std::atomic<std::uint32_t> act{0};     // that he has done by it (win/cause.h)
    std::atomic<HWND> window{nullptr};     // that has got it; no child
    std::atomic<std::uint32_t> thread{0};  // that has taken the latest key
    std::atomic<WPARAM> key{0};            // 0 for a press
    std::atomic<bool> is_writing{false};   // what asks a question then is no place to go on
};
inline hand his;

// typing.cpp
HWND window_around(HWND control);  // a sheet counts as one
bool is_in_field(HWND field, HWND focus);
bool takes_keys(HWND focus);
bool has_chosen();   // what happens now, and not by a letter, whose script may have done it
bool is_led_away();  // from where he types on

// waitingkeys.cpp
bool is_typed(const input& what);
bool is_press(const input& what);
bool is_taken(const input& what);  // by an open menu, or by what is being dragged
// A move or a release: it belongs to the latest press, which waits there.
bool ends_in(const std::vector<std::shared_ptr<waiting_input>>& waiting, const input& what);
// What he has begun by earlier keys and presses: it comes before one that was pressed then.
bool is_working(HWND focus, std::uint32_t pressed);
bool waits_from_before(std::uint64_t number);  // a key: it comes first
void keep_for(HWND field, const std::shared_ptr<waiting_input>& key);
bool is_pressed_later(HWND control);  // a press on it waits
// Behind what was pressed before them. Those that are freed are for whatever has the focus then.
void return_kept(const std::function<bool(const waiting_input&)>& is_wanted);
void free_waiting(const std::function<bool(const waiting_input&)>& is_wanted);
// Who presses Enter or Escape again and again writes nothing: he answers what he sees, and has done so
// before.
bool insists(const input& what);

// lefttexts.cpp
void look_for_left_texts();

}  // namespace gui
