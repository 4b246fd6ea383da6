#include "objmgr/timingobjects.h"

#include "engine/routineexec.h"
#include "objmgr/objects.h"
#include "systemtypes/base.h"
#include "win/message.h"

namespace {

// Never destroyed: threads of sessions may outlive the end of the program.
OB_TIMER_OBJECT_MGR& the_manager() {
    static OB_TIMER_OBJECT_MGR& only = *new OB_TIMER_OBJECT_MGR;
    return only;
}

}  // namespace

template <typename Test>
std::uintptr_t OB_TIMER_OBJECT_MGR::find(COB_THIS* session, Test test) {
    std::scoped_lock guard(lock_);
    for (const auto& [timer, each] : records_)
        if (each.session == session && test(each.object)) return timer;
    return 0;
}

// The object is released last, outside the lock, since that may run its destructor.
void OB_TIMER_OBJECT_MGR::remove(std::uintptr_t timer) {
    KillTimer(nullptr, timer);
    std::unique_lock guard(lock_);
    auto node = records_.extract(timer);
    guard.unlock();
    if (node) ob_clear_instance_ref(node.mapped().session, &node.mapped().object);
}

ob_status OB_TIMER_OBJECT_MGR::timer_add_record(COB_THIS* session, OB_OBJECT* object,
                                                std::uint32_t milliseconds) {
    std::uintptr_t timer = SetTimer(nullptr, 0, milliseconds, obTimerProc);
    if (!timer) return status::fail;
    std::scoped_lock guard(lock_);
    record& added = records_[timer] = {session, object};
    ob_insert_instance_ref(session, object, &added.object);
    return status::ok;
}

void OB_TIMER_OBJECT_MGR::timer_remove_object(COB_THIS* session, OB_OBJECT* object) {
    if (std::uintptr_t timer = find(session, [object](OB_OBJECT* each) { return each == object; }))
        remove(timer);
}

void OB_TIMER_OBJECT_MGR::timer_fire(std::uintptr_t timer) {
    record due{};
    {
        std::scoped_lock guard(lock_);
        if (auto found = records_.find(timer); found != records_.end()) due = found->second;
    }
    if (!due.object) {
        remove(timer);
        return;
    }
    if (due.session->stop_requested) return;
    const rt_call_target target{0, due.object, target_object, 0};
    rtRoutineExec(due.session, &target, nullptr, 0, system_type::timing::slot::timer, 1, 0);
}

bool OB_TIMER_OBJECT_MGR::has_running(COB_THIS* session) {
    return find(session, [](OB_OBJECT* each) { return each != nullptr; }) != 0;
}

void OB_TIMER_OBJECT_MGR::remove_session(COB_THIS* session) {
    while (std::uintptr_t timer = find(session, [](OB_OBJECT*) { return true; })) remove(timer);
}

ob_status ob_get_timer_object_mgr(OB_TIMER_OBJECT_MGR** manager) {
    *manager = &the_manager();
    return status::ok;
}

void obTimerProc(HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t) {
    the_manager().timer_fire(timer);
}

bool objmgr::has_running_timers(COB_THIS* session) { return the_manager().has_running(session); }

void objmgr::drop_timers(COB_THIS* session) { the_manager().remove_session(session); }
