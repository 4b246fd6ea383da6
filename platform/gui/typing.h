// Text that people are typing into controls whose value is another one until they have done.
//
// To take such a text means that it counts from now on: its control tells the program. Text and caret stay as
// they are, and so does a text that is refused, for the user goes on typing; only an edit mask writes out
// what is meant, since programs read what people see. To end it is something else, and only happens when the
// user goes on to another control of the window.
//
// Where Escape gives up what is typed, it brings back what stood there when the user began, also when some of
// it has been taken since: the program is told as if that had been typed. What a program itself has set
// stays.
#pragma once

#include <atomic>
#include <functional>

#include "win/message.h"

namespace gui {

// A control with such a text is one of these, too.
class typed_field {
  public:
    virtual void take_typed() = 0;
    // Whether its program is still being asked about the last step. What follows waits for the answer.
    virtual bool is_asking() const { return false; }
    // Whether he is typing there, and gets the focus to that window when he has done.
    virtual bool leads_later_to(HWND) { return false; }

  protected:
    ~typed_field() = default;
};

// A program hears of a key before its control uses it, and may call `Yield`. What is pressed next waits as
// long as this lives, or until the control has the key.
class key_on_its_way {
  public:
    key_on_its_way(HWND to, std::uint32_t message, std::uintptr_t key);
    ~key_on_its_way();
    key_on_its_way(const key_on_its_way&) = delete;
    key_on_its_way& operator=(const key_on_its_way&) = delete;

  private:
    const HWND outer_;
};

// Its script may have changed where the letter belongs before that arrives: another window gets it, or with
// null nobody.
void lead_letter(HWND from, HWND to);

// The text in the control that has the focus. Whoever acts on what people see calls this first, such as a
// menu. It may run scripts.
void take_typed();
// The same in a window that shall close, also while he is in another one.
void take_typed_in(HWND closing);

// As long as a script hears of a text that somebody has typed before he went on. What it opens he hasn't
// asked for, whichever way he has gone.
class hearing_of_text {
  public:
    hearing_of_text();
    ~hearing_of_text();
    hearing_of_text(const hearing_of_text&) = delete;
    hearing_of_text& operator=(const hearing_of_text&) = delete;

  private:
    const std::uint32_t before_;
};

// Whether the user is in another control of the same window now. Who only looks at another window, or answers
// a question, comes back to his text, and so does he whose control is disabled or hidden for a moment, or who
// is led back to it. Whoever marks something there with the pointer goes on with that.
bool has_gone_on(HWND from);

// What has fields that lead him back to where he was when he has done with them.
class passing_fields {
  public:
    virtual HWND leads_back_to() const = 0;

  protected:
    ~passing_fields() = default;
};
// Whether he is in such a field, and comes back to this text by itself.
bool is_led_back_to(HWND text);

// Whether what a script selects there now is for itself alone, as with a timer's: people find what they have
// left, whichever way they come back. It is for them when they have just begun that script, when it leads
// them there, and as long as nobody has seen the window.
bool selects_for_itself(HWND text);

// By keys that he has pressed for it, and that wait until it can take them.
bool is_awaited(HWND text);

// What follows when somebody has done with a text that has just lost the focus: now, or when he works
// elsewhere. A window or a question that opens by itself, or a control that is disabled for a moment, only
// keeps him from it. If he comes back, the next loss counts. Where he is led back it follows now, and again
// if he goes on elsewhere instead.
void when_left(HWND text, std::function<void()> then);

// He has pressed that key in a control that is disabled for a moment: it counts when he can go on there.
void press_later(HWND in, std::uint16_t key);

// Escape comes at last, though a step isn't done: what he has typed since that waits no more.
void give_up_waiting();

// Brings back the page with a field in which he types on while his program has turned to another one, or that
// he still sees. Set by whoever has pages, before the program starts.
class page_turner {
  public:
    // Whether people would see the field, or that page, if another one didn't cover it.
    virtual bool covers(HWND field) const = 0;
    virtual void turn_back(HWND field) const = 0;
    // The page that he saw where another one has just come with this control. Null: he knows that.
    virtual HWND seen_before(HWND control, std::uint32_t pressed) const = 0;

  protected:
    ~page_turner() = default;
};
extern constinit std::atomic<const page_turner*> turner_of_pages;

// He does something else: what he types next is for whoever has the focus then.
void stop_typing();

// Between two keys that somebody presses without one, in milliseconds; 0: he always looks first.
std::uint32_t typing_pause();
// What the slowest takes from one letter to the next.
std::uint32_t longest_letter();
// How far the program has come with what he does: when he has pressed what waits, or now. On a busy computer
// that is long ago.
std::uint32_t time_reached();

// The window in which somebody works, not one that lies before it and only tells something. None while he is
// elsewhere.
HWND window_of_work();

// SetFocus for a program that wants the user to be there from now on: what it has disabled or hidden doesn't
// get the focus back. Keys that he has pressed before he led the program there arrive first, where he meant
// them. False when he can't go there.
bool choose_focus(HWND window);

// From a control that can't have the focus any more. Who has done with it goes on there. Who types in it
// waits for it.
void lead_on(HWND from, HWND to);
// Who has pressed a button that is disabled then doesn't know yet that he has been led on: his next Tab
// begins there. Null when he knows where he is, and from now on.
HWND take_left();

// Whether what is chosen there stays so when a program fills the control anew now: he works there, or has
// chosen it himself.
bool keeps_choice(HWND control);
void note_choice(HWND control, bool by_hand);  // another one than before, if it is a program's

}  // namespace gui
