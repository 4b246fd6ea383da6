// Controls that hold user objects as pages and show one at a time, such as tabs. The functions here are the
// defaults for all other controls. The family of such a control returns its page_holder
// (control_family::pages); a user object uses that of its holder.
#pragma once

#include "controls/controls.h"

class page_holder {
  public:
    // Whether the control shows one of its parts at a time. The attribute `visible` of a part then says
    // whether the user can go to that page.
    virtual bool shows_one() const { return false; }

    // `added`: the page's window has been made, but nothing in it. `leaves`: it is being destroyed.
    // `has_lost_page`: it has been destroyed.
    virtual void added(FN_CTLDATA&) const {}
    // A script has opened the page in the open holder, at this place from 1; other numbers mean the end.
    virtual void opened(FN_CTLDATA&, std::int32_t) const {}
    virtual void leaves(FN_CTLDATA&) const {}
    virtual void has_lost_page(FN_CTLDATA&) const {}
    virtual void assigned(FN_CTLDATA&, attribute) const {}
    // Whether the page's controls are made with it, or only when it is first shown.
    virtual bool fills_at_once(FN_CTLDATA&) const { return true; }
    // Whether an event for all parts of a window, such as `constructor`, is fired in the page.
    virtual bool takes_event(FN_CTLDATA&, std::uint16_t) const { return true; }

    // The holder has been opened: fires the events for its first page as if the user had selected it.
    virtual void begins(FN_CTLDATA&) const {}
    // Goes to the page whose title has the typed letter underlined.
    virtual void go_to(FN_CTLDATA&) const {}
    virtual void show(FN_CTLDATA&) const {}
    // Handles Ctrl+Tab. Returns false when the holder has no other page.
    virtual bool shows_next(FN_CTLDATA&, bool) const { return false; }

  protected:
    ~page_holder() = default;
};

// Returns the page_holder of the control that holds the part.
const page_holder& page_holder_of(const FN_CTLDATA& part);

namespace pages {

// is_one() tells whether the part is a page that the user can see, maybe after selecting it, and
// can_be_chosen() whether it is also enabled.
bool is_one(const FN_CTLDATA& part);
bool can_be_chosen(const FN_CTLDATA& part);
bool can_press(HWND control);
// Shows the pages that contain the control, where others cover them.
void show_with(HWND control);
// Calls page_holder::begins for the control and all its parts.
void begin(FN_CTLDATA& opened);
// Shows the next page of the nearest holder around the control, or else of the first one in its window.
// Returns false when there is none.
bool show_next(FN_CTLDATA& control, bool backwards);

}  // namespace pages
