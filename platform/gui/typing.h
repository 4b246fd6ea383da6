// Text that people are typing into controls whose value is another one until they have done.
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

// A control with such a text is one of these, too.
class typed_field {
  public:
    virtual void take_typed() = 0;

  protected:
    ~typed_field() = default;
};

// A script that hears of a key may have changed where its letter belongs before that arrives: another window
// gets it; null: none.
void lead_letter(HWND from, HWND to);

// The text in the control that has the focus. Code that acts on what people see, such as a menu, calls this
// first. It may run scripts.
void take_typed();
// The same in a window that shall close, also while the user is in another one.
void take_typed_in(HWND closing);

// Whether the user is in another control of the same window now. Another window and a question lead back to
// the text, and a control that is disabled or hidden keeps the focus.
bool has_gone_on(HWND from);

// Runs `then` when the user has done with a text that has just lost the focus: now, or when another control
// of the window gets it. If the text gets it back, the next loss counts.
void when_left(HWND text, std::function<void()> then);

// Returns when the user pauses, unless a key or a click has led here. Questions and response windows open
// then.
void wait_for_pause();

// A message to a user who may be typing, such as a question. It takes no key until the typing has paused,
// since the user has to see it first, unless a click or a command has asked for it.
class notice {
  public:
    notice();
    bool takes_key();  // that is pressed now

  private:
    std::uint32_t latest_;  // when it was shown, or the latest key was pressed
    bool is_seen_;
};

}  // namespace gui
