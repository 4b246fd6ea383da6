/*
 * Calls a script's routine while a trace is read, passing the number of activities read and the
 * total. prepare() finds and checks the routine, begin() turns the percentage into a number of
 * activities, and step() counts one activity and makes the call if is_due() agrees. prepare() must
 * come before begin(), which computes the interval from the percentage set there.
 */
#include "progress.h"

#include "engine/routineexec.h"
#include "objmgr/classes.h"
#include "objmgr/prototypes.h"
#include "recorder.h"

namespace tracing {

progress::~progress() {
    if (object_) ob_clear_instance_ref(session_, &object_);
}

std::uint32_t progress::prepare(OB_OBJECT* object, const std::u16string& routine, std::int32_t percent) {
    const OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(object);
    if (!its_class) return outcome::tracebadcallback;
    const value_record number{0, value_word::inline32, type_long};
    const value_record numbers[] = {number, number};
    const ob_found_routine found = objmgr::find_routine_for(session_, its_class->group, its_class->class_id,
                                                            routine.c_str(), false, numbers);
    if (!found.routine)
        return found.status == proto_no_name ? outcome::tracebadcallback : outcome::tracecallbackunusable;
    if (found.routine->prototype->return_type != type_boolean) return outcome::tracecallbackunusable;
    slot_ = found.slot;
    // Negative values become 0, a call after each activity; anything above 100 becomes 101, which
    // is_due() takes as never.
    percent_ = static_cast<std::uint32_t>(std::clamp(percent, 0, 101));
    object_ = object;
    ob_insert_instance_ref(session_, object, &object_);
    return outcome::tracesuccess;
}

bool progress::is_due() const {
    if (!object_ || !all_ || percent_ > 100 || session_->pending_exception || session_->stop_requested)
        return false;
    // Of 250 activities at 10 percent the interval is 25, so calls come at 25, 50 and so on. Of 5
    // activities it is 0, and only the last is reported.
    return percent_ == 0 || read_ == all_ || (interval_ && read_ % interval_ == 0);
}

// The routine's result is ignored: it can't stop the reading, since the model of a part would be wrong.
void progress::step() {
    read_ = std::min(read_ + 1, all_);
    if (!is_due()) return;
    const rt_call_target target{0, object_, target_object, 0};
    value_record numbers[] = {{read_, value_word::inline32, type_long},
                              {all_, value_word::inline32, type_long}};
    rtRoutineExec(session_, &target, numbers, 2, slot_, 0, 1);
    rtReturnValFree(session_);
}

}  // namespace tracing
