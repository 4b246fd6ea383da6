// The functions of timing objects.
#include "objmgr/objects.h"
#include "objmgr/timingobjects.h"
#include "sysfunc/arguments.h"
#include "systemtypes/base.h"

using namespace sysfunc;

namespace {

using field = system_type::timing::field;

OB_TIMER_OBJECT_MGR& timers() {
    OB_TIMER_OBJECT_MGR* manager;
    (void)ob_get_timer_object_mgr(&manager);  // the process always has one
    return *manager;
}

// Reads the object's own field and doesn't ask the timer manager. The two can differ, because
// scripts can change the field.
bool is_running(COB_THIS* session, OB_OBJECT* object) {
    return ob_get_int_field(session, object, field::running) != 0;
}

bool set_running(OB_OBJECT* object, bool runs) {
    value_record value{runs, value_word::inline16, type_boolean};
    return object->setField(field::running, &value) >= 0;
}

bool set_interval(COB_THIS* session, OB_OBJECT* object, double seconds) {
    value_record value{0, value_word::heap, type_double};
    // The value refers to a heap copy of the number. If no copy could be made, its bits are 0 and
    // the field isn't touched.
    value.set_pointer(ob_dup_double(session, &seconds));
    return value.bits && object->setField(field::interval, &value) >= 0;
}

bool start(COB_THIS* session, OB_OBJECT* object, double seconds) {
    double milliseconds = seconds * 1000;
    // Written as a negation so that NaN is refused too. The upper limit keeps the cast to 32 bits
    // valid: 1.5 seconds become 1500, while anything above 4294967.295 seconds is refused. A timer
    // whose field says that it runs isn't started again.
    if (!(seconds > 0) || milliseconds > UINT32_MAX || is_running(session, object)) return false;
    // A script may have cleared the field while the timer ran.
    timers().timer_remove_object(session, object);
    if (timers().timer_add_record(session, object, static_cast<std::uint32_t>(milliseconds)) < 0)
        return false;
    // The fields are set after the timer is registered, and `running` last. If either can't be
    // set, the registration is taken back, so that no timer goes on whose start was told as
    // failed.
    if (set_interval(session, object, seconds) && set_running(object, true)) return true;
    timers().timer_remove_object(session, object);
    return false;
}

bool stop(COB_THIS* session, OB_OBJECT* object) {
    // The timer is removed whatever the field says, since a script may have cleared it. Success is
    // told only when the field was still set and could be cleared.
    timers().timer_remove_object(session, object);
    return is_running(session, object) && set_running(object, false);
}

}  // namespace

OV_EXPORT std::uint32_t timer_Start(COB_THIS* session, std::uint32_t count) {
    double seconds = arguments(session, count).double_number();
    return give_success(session, start(session, session->current_object, seconds));
}

OV_EXPORT std::uint32_t timer_Stop(COB_THIS* session, std::uint32_t) {
    return give_success(session, stop(session, session->current_object));
}
