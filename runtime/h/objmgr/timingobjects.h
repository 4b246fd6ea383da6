// The timers of timing objects.
//
// Each running object has a timer of its session's thread, whose ticks come through that thread's message
// loop. One manager for the process knows which timer belongs to which object. The manager holds an object
// while it runs; if it is destroyed all the same, the next tick ends the timer.
#pragma once

#include <mutex>
#include <unordered_map>

#include "objmgr/session.h"
#include "win/types.h"

// Called on the thread of the session concerned. The lock guards the table alone: what a record holds belongs
// to its session.
class OB_TIMER_OBJECT_MGR {
  public:
    ob_status timer_add_record(COB_THIS* session, OB_OBJECT* object, std::uint32_t milliseconds);
    void timer_remove_object(COB_THIS* session, OB_OBJECT* object);
    // Runs the event "timer" of the timer's object.
    void timer_fire(std::uintptr_t timer);

    bool has_running(COB_THIS* session);
    void remove_session(COB_THIS* session);

  private:
    struct record {
        COB_THIS* session;
        OB_OBJECT* object;
    };

    // 0 when the session has no such record.
    template <typename Test>
    std::uintptr_t find(COB_THIS* session, Test test);
    void remove(std::uintptr_t timer);

    std::mutex lock_;
    std::unordered_map<std::uintptr_t, record> records_;  // by timer; they stay where they are
};

OV_EXPORT ob_status ob_get_timer_object_mgr(OB_TIMER_OBJECT_MGR** manager);
void obTimerProc(HWND window, std::uint32_t message, std::uintptr_t timer, std::uint32_t ticks);

namespace objmgr {
bool has_running_timers(COB_THIS* session);
// Stops the session's timers at the end of a run.
void drop_timers(COB_THIS* session);
}  // namespace objmgr
