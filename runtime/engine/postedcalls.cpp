// The request behind a posted call. It holds its object and its arguments until the call has run or the queue
// drops it.
#include "engine/engine.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "objmgr/objects.h"
#include "objmgr/postedrequest.h"
#include "objmgr/tracecategories.h"

namespace {

// Holds a copy of the target, but only the pointer to the arguments, which the request must
// release.
struct posted_call {
    rt_call_target target;
    value_record* arguments;
    std::uint32_t count;
    std::uint16_t slot;
    std::uint32_t is_event;
    std::uint32_t strict;
};

// Running, cancelling and destroying all end in release(), so arguments and object are given back
// whichever comes first.
class RT_POSTED_CALL_INFO : public posted_request {
  public:
    RT_POSTED_CALL_INFO(COB_THIS* session, const posted_call& call) : session_(session), call_(call) {
        // A class target needs no object. Clearing the pointer before the reference is taken also
        // keeps release() from giving back one that was never taken.
        if (target_.kind == target_class) target_.object = nullptr;
        if (target_.object)
            ob_insert_inst_ref_dbg(session, target_.object, &target_.object, "rtevthnd", __LINE__);
    }
    ~RT_POSTED_CALL_INFO() { release(); }

    ob_status run(COB_THIS* session) override {
        // Once the run is given up, the call is dropped without running script, and still counts
        // as ok.
        if (session->run->is_given_up) {
            release();
            return status::ok;
        }
        // The former value is kept so that a posted call run inside another leaves the flag set
        // for the outer one.
        std::uint32_t outer = std::exchange(session->run->runs_posted_call, 1);
        trace_line(session, trace::calls, "Starting posted function or event\n");
        std::uint32_t result = routine_ran;
        // Without its object the call is skipped, and the result stays routine_ran.
        if (target_.kind == target_class || target_.object)
            result = rtRoutineExec(session, &target_, call_.arguments, call_.count, call_.slot,
                                   call_.is_event, call_.strict);
        // The flag is still set while arguments, object and return value are released.
        release();
        rtReturnValFree(session);
        session->run->runs_posted_call = outer;
        return result == routine_failed ? status::fail : status::ok;
    }
    void cancel(COB_THIS*) override { release(); }
    void markObjects(COB_THIS* session) override {
        // After release() the count is 0, so nothing is marked.
        for (std::uint32_t i = 0; i < call_.count; ++i)
            ob_mark_value_references(session, &call_.arguments[i]);
    }

  private:
    // Pointer and count are emptied before the arguments are freed, so a second call, such as the
    // destructor's after run(), does not free them again.
    void release() {
        if (value_record* arguments = std::exchange(call_.arguments, nullptr))
            objmgr::release_kept_arguments(session_, arguments, std::exchange(call_.count, 0));
        if (target_.object) ob_clear_instance_ref(session_, &target_.object);
    }

    COB_THIS* session_;
    posted_call call_;
    // Refers to the request's own copy, so call_ must be declared before it.
    rt_call_target& target_ = call_.target;
};

}  // namespace

OB_REQUEST* create_posted_call_info(COB_THIS* session, const rt_call_target* target, const char16_t*,
                                    value_record* arguments, std::uint16_t slot, std::uint32_t is_event,
                                    std::uint32_t count, std::uint32_t strict) {
    // The values follow the order of the fields, which differs from that of the parameters.
    const posted_call call{*target, arguments, count, slot, is_event, strict};
    auto* request = slots::make<RT_POSTED_CALL_INFO>(session, call);
    // The arguments are taken over even on failure, so the caller must not release them after a
    // null result.
    if (!request && arguments) objmgr::release_kept_arguments(session, arguments, count);
    return request;
}

std::uint32_t rtRoutineExecPosted(COB_THIS*, const rt_call_target*, value_record*, std::uint32_t,
                                  std::uint16_t, std::uint32_t, std::uint32_t) {
    return routine_failed;
}
