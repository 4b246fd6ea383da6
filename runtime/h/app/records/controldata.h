// Records of what a program shows: windows, controls and drawing objects. A record ties a window to its
// object and to what holds it. What the object's fields tell stands there alone; what a class needs beside
// them while it is open, it attaches.
//
// Every event and every sent message may run a script that closes the control, its window or the program. So
// code that goes on with a record after one keeps it and asks:
//
//     kept_control control(app::record_of(window));
//     app::fire(window, 0, 0, ovm_activate);
//     if (!control) return;
//
// A record that is kept can still be read when its window has gone, but has no window, object or relatives
// any more. Records belong to the thread of their session.
#pragma once

#include <utility>

#include "app/records/classtables.h"
#include "objmgr/sessionwindows.h"
#include "win/window.h"

class control_family;
struct scripted_events;

// As a window's object declares it.
enum class window_type : std::uint16_t {
    main,
    child,
    popup,
    response,
    frame,
    frame_with_help,
    docking_frame,
    docking_frame_with_help
};
// What it became when it was opened.
enum class window_kind : std::uint16_t {
    main,
    child,
    popup,
    response,
    frame,
    sheet,  // in a frame
    docking_frame,
    docked_sheet
};

// What only windows have.
struct window_state {
    window_type type = window_type::main;
    window_kind kind = window_kind::main;
    bool constructed = false;       // its event has run, and so will the destructor
    bool opened = false;            // its opener has shown it
    bool runs_open = false;         // the event, likewise the next one
    bool runs_close_query = false;  // a close that is asked for now is agreed
    bool closing = false;           // the window closes without further questions
    bool sets_menu = false;         // its size changes for that alone

    HWND last_focus = nullptr;  // the control that gets the focus when the window becomes active
    HWND cancel_button = nullptr;
    HWND default_button = nullptr;  // whose attribute says so
    HWND enter_button = nullptr;    // the one that the Enter key presses now

    // Worked out when it is first needed; controls/taborder.h.
    std::vector<HWND> tab_order;
    bool knows_tab_order = false;

    bool is_frame() const { return kind == window_kind::frame || kind == window_kind::docking_frame; }
    bool is_sheet() const { return kind == window_kind::sheet || kind == window_kind::docked_sheet; }
};

struct FN_CTLDATA {
    FN_CTLDATA(COB_THIS* session, OB_OBJECT* object, const visible_class& its_class);
    FN_CTLDATA(const FN_CTLDATA&) = delete;
    FN_CTLDATA& operator=(const FN_CTLDATA&) = delete;

    COB_THIS* const session;
    const visible_class& its_class;
    const control_family& family;  // controls.h
    OB_OBJECT* object;             // held; null when a script has destroyed it
    HWND window = nullptr;         // null for drawing objects and for data stores
    WNDPROC replaced = nullptr;    // the procedure that ours stands before

    // What holds it: the window, user object or tab in whose field `control` it stands; null for windows. The
    // window around it may be further out: window_around().
    FN_CTLDATA* holder = nullptr;
    std::vector<FN_CTLDATA*> parts;  // in the order of the field
    HWND opener = nullptr;           // the window that a window was opened for; null for controls
    bool made_by_script = false;     // after its holder was open; its object ends with it

    std::unique_ptr<window_state> as_window;  // null for all others
    std::shared_ptr<const scripted_events> events;
    attachments attached;

    std::uint16_t class_id() const { return its_class.id; }
    FN_CTLDATA* window_around() {
        FN_CTLDATA* each = this;
        while (each && !each->as_window) each = each->holder;
        return each;
    }

  private:
    friend class kept_control;
    friend struct control_list;
    ~FN_CTLDATA();

    // Neighbours in the session's list.
    FN_CTLDATA* previous_ = nullptr;
    FN_CTLDATA* next_ = nullptr;
    std::uint32_t keepers_ = 0;
    bool has_ended_ = false;
};

class kept_control {
  public:
    kept_control() = default;
    explicit kept_control(FN_CTLDATA* record) : record_(record) {
        if (record_) ++record_->keepers_;
    }
    kept_control(const kept_control& other) : kept_control(other.record_) {}
    kept_control(kept_control&& other) noexcept : record_(std::exchange(other.record_, nullptr)) {}
    kept_control& operator=(kept_control other) noexcept {
        std::swap(record_, other.record_);
        return *this;
    }
    ~kept_control() {
        if (record_ && --record_->keepers_ == 0 && record_->has_ended_) delete record_;
    }

    // Whether there is one, and it is still open.
    explicit operator bool() const { return record_ && !record_->has_ended_; }
    FN_CTLDATA* operator->() const { return record_; }
    FN_CTLDATA& operator*() const { return *record_; }
    FN_CTLDATA* get() const { return record_; }

  private:
    FN_CTLDATA* record_ = nullptr;
};

template <typename Call>
void control_list::for_each(Call&& call) const {
    for (const kept_control& each : all())
        if (each) call(*each);
}
template <typename Test>
FN_CTLDATA* control_list::find(Test&& test) const {
    FN_CTLDATA* each = first_;
    while (each && !test(*each)) each = each->next_;
    return each;
}
OV_EXPORT COB_THIS* FN_SessionFromHwnd(HWND window);

namespace app {
// A new record, not listed yet. Null for an object that is never seen.
FN_CTLDATA* make_record(COB_THIS* session, OB_OBJECT* object);
// Lists it, binds it to its window and tells the object's field `handle`.
void list_record(FN_CTLDATA* record);
// Ends the record of a window that goes, and those of all that it holds. True when the session has no other
// one but data stores.
bool end_record(FN_CTLDATA* record);

// These answer null when there is none, and for windows of other threads.
FN_CTLDATA* record_of(HWND window);
FN_CTLDATA* record_of(COB_THIS* session, OB_OBJECT* object);

// Those that were opened for this one, or all, in the order in which they were opened.
std::vector<HWND> list_windows(COB_THIS* session, HWND opener = nullptr);
}  // namespace app

namespace controls {
// A script has destroyed an object. What shows it closes, and tells no script.
void object_ends(COB_THIS* session, OB_OBJECT* object);
}  // namespace controls
