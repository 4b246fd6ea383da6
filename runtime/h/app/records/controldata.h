// Records of visible objects: windows, controls and drawing objects. A record ties a window to its object and
// to the record of its holder. Values that the object has in its fields are not copied here; other state that
// a class needs while the control is open is attached to the record.
//
// Every event and every sent message may run a script that closes the control, its window or the program. So
// code that uses a record afterwards keeps it and tests it:
//
//     kept_control control(app::record_of(window));
//     app::fire(window, 0, 0, ovm_activate);
//     if (!control) return;
//
// A kept record can still be read when its window has closed, but has no window, object, holder or parts any
// more. Records belong to the thread of their session.
#pragma once

#include <utility>

#include "app/records/classtables.h"
#include "objmgr/sessionwindows.h"
#include "win/window.h"

class control_family;
struct scripted_events;

// The type that a window's object declares.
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
// The kind that the window got when it was opened.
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

// State that only windows have.
struct window_state {
    window_type type = window_type::main;
    window_kind kind = window_kind::main;
    bool constructed = false;  // the event "constructor" has run, so "destructor" will run, too
    bool opened = false;       // the function that opened the window has shown it
    bool runs_open = false;    // the event "open" is running
    // The event "closequery" is running, so another Close() only succeeds.
    bool runs_close_query = false;
    bool closing = false;    // the window closes without further questions
    bool sets_menu = false;  // only a menu or toolbar resizes the window: no event "size"

    HWND last_focus = nullptr;  // the control that gets the focus when the window becomes active
    HWND cancel_button = nullptr;
    HWND default_button = nullptr;  // the button whose attribute `default` is set
    HWND enter_button = nullptr;    // the button that the Enter key presses now

    // Computed when it is first needed: controls/taborder.h.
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
    const control_family& family;  // declared in families.h
    OB_OBJECT* object;             // held; null when a script has destroyed it
    HWND window = nullptr;         // null for drawing objects and for data stores
    WNDPROC replaced = nullptr;    // the window procedure that ours has replaced and calls

    // The record of the window, user object or tab in whose field `control` the object stands; null for
    // windows. To find the window around a control call window_around().
    FN_CTLDATA* holder = nullptr;
    std::vector<FN_CTLDATA*> parts;  // the controls in the object's field `control`, in its order
    HWND opener = nullptr;           // the window that a window was opened for; null for controls
    bool made_by_script = false;  // a script has added it to the open holder; closing it destroys its object

    std::unique_ptr<window_state> as_window;  // null for all but windows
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

    // Whether there is a record and its control is still open.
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
// Makes a record, which list_record must list. Returns null when the object's class is never visible.
FN_CTLDATA* make_record(COB_THIS* session, OB_OBJECT* object);
// Adds a record to its session's list, binds it to its window and sets the object's field `handle`.
void list_record(FN_CTLDATA* record);
// Ends the record of a window that closes, with its parts. Returns true when no visible object is left.
bool end_record(FN_CTLDATA* record);

// Return null when there is no record, and for windows of other threads.
FN_CTLDATA* record_of(HWND window);
FN_CTLDATA* record_of(COB_THIS* session, OB_OBJECT* object);

// Returns the windows that `opener` has opened, or all windows, in the order in which they were opened.
std::vector<HWND> list_windows(COB_THIS* session, HWND opener = nullptr);
}  // namespace app

namespace controls {
// Closes the control of an object that a script has destroyed, without running further scripts.
void object_ends(COB_THIS* session, OB_OBJECT* object);
}  // namespace controls
