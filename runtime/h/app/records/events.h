// Events that happen to objects.
//
// The road of a message. The window layer calls the procedure that stands before a control's own. That takes
// the steps of the control's family and those of all controls; what is left may be an event of the object,
// and without a script for it `other` gets it. Only then the control's own procedure follows, unless the
// script has answered something else than 0 or set `message.processed`. What a control tells its parent goes
// up to the procedure of the window, which finds the sender, puts its new state into the object's fields and
// fires the event there.
//
// The class texts tell which event a message or a code stands for and where its arguments come from
// (classtables.h). Names of events are constants, as ovm_open.
#pragma once

#include <span>

#include "app/records/controldata.h"
#include "systemtypes/events.h"

enum event_status : std::uint32_t {
    event_ran = 0,
    event_absent = 1,   // the class has no script for it
    event_not_run = 2,  // no object, or the session is suspended
    event_refused = 4   // the arguments don't fit
};

struct event_result {
    event_status status = event_not_run;
    std::int32_t answer = 0;  // of the script

    explicit operator bool() const { return status == event_ran; }
};

// The events of a class that have a script, own or inherited. Nearly every message is asked for.
struct scripted_events {
    struct row {
        std::uint16_t event, slot;
    };
    std::vector<row> rows;  // sorted
    std::uint16_t other = no_event;

    std::uint16_t slot_of(std::uint16_t event) const;  // no_event without one
};

namespace app {
// The parameters become the event's arguments and are told in the global variable "message".
event_result fire(COB_THIS* session, OB_OBJECT* object, WPARAM wparam, LPARAM lparam, std::uint16_t event);
event_result fire(HWND window, WPARAM wparam, LPARAM lparam, std::uint16_t event);
// For events whose arguments are given by the caller. Their data passes over to the event.
event_result fire_with(COB_THIS* session, OB_OBJECT* object, std::uint16_t event,
                       std::span<value_record> arguments);
// Runs an event without arguments, unless the session is suspended. Answers as rtRoutineExec.
std::uint32_t fire_by_slot(COB_THIS* session, OB_OBJECT* object, std::uint16_t slot);
// To a window or user object and all that it holds. Pages of a tab get their constructor once, and nothing
// before it.
void fire_in_all(HWND window, std::uint16_t event);

// Runs the event of a message. `handled` says that the control's own procedure must not follow.
LRESULT run_event_of_message(FN_CTLDATA* record, std::uint32_t message, WPARAM wparam, LPARAM lparam,
                             std::uint16_t event, bool* handled);

// WM_COMMAND, WM_NOTIFY and scroll messages that a window or user object gets from a control in it.
LRESULT route_notification(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
// The object whose control is being dragged, or null.
OB_OBJECT* dragged_object(COB_THIS* session);
// Tells the parent of a control a code as if the control had done so.
LRESULT notify_parent(HWND control, std::int32_t code);
std::shared_ptr<const scripted_events> scripts_of(COB_THIS* session, OB_OBJECT* object);

// Delivered by the session's dispatch loop, after what was posted before. Windows of other sessions get it
// through their thread's queue.
bool post_message(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);

// The object in the global variable "message"; null when there is none.
OB_OBJECT* message_object(COB_THIS* session);

// What a message points to. Scripts send any number, so it is read and written through these: false, and
// nothing happens, when the memory is not there.
bool read_memory(LPARAM address, void* target, std::size_t size);
std::u16string read_text(LPARAM address, std::size_t most = 0x10000);  // up to its end
bool write_memory(LPARAM address, const void* source, std::size_t size);
}  // namespace app
