// Controls that hold user objects as pages and show one at a time, as tabs do. Elsewhere a user object is
// simply in its place: what the functions answer here.
//
// The family of such a control answers its own one (control_family::pages), and user objects ask that of
// their holder.
#pragma once

#include "controls/controls.h"

class page_holder {
  public:
    // Whether it decides which of its parts can be seen. Their attribute `visible` then says whether they may
    // be.
    virtual bool shows_one() const { return false; }

    // The page's window has been made, but nothing in it. It is about to go, and has gone.
    virtual void added(FN_CTLDATA&) const {}
    // A script has opened the page in the holder, which was there. Places count from 1; all others are behind
    // the last one.
    virtual void opened(FN_CTLDATA&, std::int32_t) const {}
    virtual void leaves(FN_CTLDATA&) const {}
    virtual void has_lost_page(FN_CTLDATA&) const {}
    virtual void assigned(FN_CTLDATA&, attribute) const {}
    // Whether what the page holds is made with it, or when the page is first shown.
    virtual bool fills_at_once(FN_CTLDATA&) const { return true; }
    // Of the events of everything in a window, such as `constructor`.
    virtual bool takes_event(FN_CTLDATA&, std::uint16_t) const { return true; }

    // The holder has been opened: it tells the page to begin with as if the user had chosen it.
    virtual void begins(FN_CTLDATA&) const {}
    // The letter underlined in the page's title was typed.
    virtual void go_to(FN_CTLDATA&) const {}
    virtual void show(FN_CTLDATA&) const {}
    // Ctrl+Tab in the holder. False when it has no other page.
    virtual bool shows_next(FN_CTLDATA&, bool) const { return false; }

  protected:
    ~page_holder() = default;
};

// That of the control which holds the part.
const page_holder& page_holder_of(const FN_CTLDATA& part);

namespace pages {

// Whether it is a page, also while another one covers it, and whether people can go there.
bool is_one(const FN_CTLDATA& part);
bool can_be_chosen(const FN_CTLDATA& part);
bool can_press(HWND control);
// The page with the control, where another one covers it.
void show_with(HWND control);
// The control, and all in it that has pages.
void begin(FN_CTLDATA& opened);
// In the nearest holder around the control, else in the first one of its window. False when there is none.
bool show_next(FN_CTLDATA& control, bool backwards);

}  // namespace pages
