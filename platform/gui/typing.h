// Text that the user is typing into a control whose value changes only when the typing is done.
//
// To take such a text means that it counts from now on: its control tells the program. Text and caret stay as
// they are, and so does a text that is refused, for the user goes on typing. To end it is something else, and
// only happens when the user goes on to another control of the window.
//
// Keys go in their order to the control that has the focus when their turn comes. A window that a timer opens
// gets the focus when the user pauses.
#pragma once

#include <functional>

#include "win/message.h"

namespace gui {

// The base class of controls with such a text.
class typed_field {
  public:
    virtual void take_typed() = 0;

  protected:
    ~typed_field() = default;
};

// Sends the letters that are on their way to one window to another; null: drops them. For a script that hears
// of a key and changes where its letter belongs before the letter arrives.
void lead_letter(HWND from, HWND to);

// Takes the text in the control that has the focus. Code that acts on the values that the user sees, such as
// a menu, calls this first. It may run scripts.
void take_typed();
// Takes the text in a window that is about to close, also while the user is in another one.
void take_typed_in(HWND closing);

// Whether the user has gone on to another control of the same window. Another window or a question leads back
// to the text, so it does not count. A control that is disabled or hidden keeps the focus.
bool has_gone_on(HWND from);

// Gives the focus to a control that the user has pressed. Returns false when the script that hears of the
// text before has led the user back to that text, as a check does: then the press does nothing more. `whole`
// is the control that `to` is a part of, if it is one.
bool lead_press(HWND to, HWND whole = nullptr);

// Runs `then` when the user has done with a text that has just lost the focus: now, or when another control
// of the window gets the focus. If the text gets it back, the next loss counts.
void when_left(HWND text, std::function<void()> then);

// Lets a question wait until the user pauses typing, unless a key or a click has opened it.
void wait_for_pause();

// A message to a user who may be typing, such as a question. It takes no key until the typing has paused,
// since the user has to see it first. One that the user has asked for takes keys at once, but no letters:
// they may belong to the next text.
class notice {
  public:
    explicit notice(bool is_asked_for);
    // Whether the notice takes the key that is pressed now. From the first key on that it can use after a
    // pause, it takes all: the user has seen it.
    bool takes_key(bool can_use = true);

  private:
    std::uint32_t latest_;  // when it was shown, or the latest key was pressed; 0 once the user has seen it
    bool is_expected_;      // the user has asked for it, and has typed no letter since
};

}  // namespace gui
