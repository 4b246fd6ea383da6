// Events of visible objects.
//
// How a message becomes an event: the window layer calls control_procedure instead of the control's own
// procedure. First the control's family may handle the message, then the steps that all controls have. After
// that the object's event for the message runs, or its event `other` when it has no script for that one. At
// last the control's own procedure is called, unless the script has returned a value other than 0 or set
// `message.processed`. A notification goes to the procedure of the parent window, which finds the sender,
// stores its new state in the object's fields and fires the event.
//
// The class texts (runtime/classes/*.txt) tell which event a message or a notification code stands for
// (classtables.h), and where its arguments come from (systemevents.h). Constants such as ovm_open name the
// events.
#pragma once

#include <span>

#include "app/records/controldata.h"
#include "systemtypes/events.h"

enum event_status : std::uint32_t {
    event_ran = 0,
    event_absent = 1,   // the class has no script for it
    event_not_run = 2,  // there is no object, or the session is suspended
    event_refused = 4   // the arguments don't fit
};

struct event_result {
    event_status status = event_not_run;
    std::int32_t answer = 0;  // what the script has returned

    explicit operator bool() const { return status == event_ran; }
};

// The events for which a class or its ancestors have a script. They are looked up for nearly every message.
struct scripted_events {
    struct row {
        std::uint16_t event, slot;
    };
    std::vector<row> rows;  // sorted
    std::uint16_t other = no_event;

    std::uint16_t slot_of(std::uint16_t event) const;  // no_event when the event has no script
};

namespace app {
// Run an event of an object. The message's parameters become its arguments, and scripts also find them in the
// global variable "message".
event_result fire(COB_THIS* session, OB_OBJECT* object, WPARAM wparam, LPARAM lparam, std::uint16_t event);
event_result fire(HWND window, WPARAM wparam, LPARAM lparam, std::uint16_t event);
// Runs an event with arguments that the caller has made. The function takes over their data.
event_result fire_with(COB_THIS* session, OB_OBJECT* object, std::uint16_t event,
                       std::span<value_record> arguments);
// Runs an event without arguments, unless the session is suspended. Returns the status of rtRoutineExec.
std::uint32_t fire_by_slot(COB_THIS* session, OB_OBJECT* object, std::uint16_t slot);
// Fires an event in a window or user object and in its parts, except where takes_event refuses.
void fire_in_all(HWND window, std::uint16_t event);

// Runs the event of a message. `handled` becomes true when the control's own procedure must not be called.
LRESULT run_event_of_message(FN_CTLDATA* record, std::uint32_t message, WPARAM wparam, LPARAM lparam,
                             std::uint16_t event, bool* handled);

// Handles WM_COMMAND, WM_NOTIFY and scroll messages that a window or user object gets from a control in it.
LRESULT route_notification(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);
// The object whose control is being dragged, or null.
OB_OBJECT* dragged_object(COB_THIS* session);
// Sends a notification code to the control's parent, as the control itself would.
LRESULT notify_parent(HWND control, std::int32_t code);
std::shared_ptr<const scripted_events> scripts_of(COB_THIS* session, OB_OBJECT* object);

// Posts a message that the session's dispatch loop delivers, after all requests posted before. For windows of
// other sessions it goes through their thread's queue.
bool post_message(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam);

// Returns the object in the global variable "message"; null when there is none.
OB_OBJECT* message_object(COB_THIS* session);

// Read and write memory that a message points to. Scripts may send any number as an address: when there is no
// such memory, the functions return false and do nothing.
bool read_memory(LPARAM address, void* target, std::size_t size);
std::u16string read_text(LPARAM address, std::size_t most = 0x10000);  // stops at the text's end
bool write_memory(LPARAM address, const void* source, std::size_t size);
}  // namespace app
