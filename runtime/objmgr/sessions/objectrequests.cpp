/*
 * Carries calls, field access and the end of objects between sessions, as requests written and
 * read by a marshaler. On the sending side, each setup describes the kind and target, adds its
 * details and writes the request. On the serving side, execute reads these back, acts on the
 * object and ends in answer, which sends a result, an exception or an error. The session's pending
 * exception and current error decide which of them is sent, and are cleared on the way.
 */
#include "objmgr/objectrequests.h"

#include "engine/pendingexception.h"
#include "engine/runstate.h"
#include "objmgr/calls.h"
#include "objmgr/remoteobject.h"
#include "parcel.h"
#include "sql/transactions.h"

using namespace objmgr;

namespace {

// The object that a request is for, held through its export while the request runs.
class addressed_object {
  public:
    // Takes over the reference that the marshaler hands out, so it is released with this holder.
    // When there is none, reference_ stays empty and both getters return null.
    explicit addressed_object(OB_IMARSHALING* marshaler) {
        OB_IREMOTE_REFERENCE* found = nullptr;
        if (marshaler->getTargetReference(&found) >= 0)
            reference_ = slots::counted<OB_IREMOTE_REFERENCE>::adopt(found);
    }
    // Stays set after the object itself is destroyed, which lets OB_OREQ_DESTROY tell a destroyed
    // object from a request without one.
    OB_IREMOTE_REFERENCE* reference() const { return reference_.get(); }
    // Null when the request has no object, or the object has been destroyed.
    OB_OBJECT* get() const { return reference_ ? reference_->getObject() : nullptr; }

  private:
    slots::counted<OB_IREMOTE_REFERENCE> reference_;
};

// The arguments of a request. Their records are holders, so they are released before their block goes.
class received_arguments {
  public:
    received_arguments(COB_THIS* session, OB_IMARSHALING* marshaler) : session_(session) {
        // The count is read first. If that fails, records stays null and the destructor releases
        // no record.
        have_arrived = marshaler->getArgumentCount(&count) >= 0 && marshaler->getArguments(&records) >= 0;
    }
    ~received_arguments() {
        for (std::uint32_t i = 0; records && i < count; ++i)
            if (!records[i].is_packet()) ot_free_out_node(session_, &records[i]);
        shr_delete(records);
    }
    // A copy would release the same records and their block a second time.
    received_arguments(const received_arguments&) = delete;
    received_arguments& operator=(const received_arguments&) = delete;

    std::uint16_t count = 0;
    value_record* records = nullptr;
    bool have_arrived;

  private:
    COB_THIS* session_;
};

// Returns the result of the routine that has just ended; of type void when it has none.
value_record last_result(const COB_THIS* session) {
    const expr_stack_slot* last = session->last_return_record;
    return last && last->flags & expr_stack_slot::is_set ? last->value : value_record{};
}

}  // namespace

OB_OBJECT_REQUEST::OB_OBJECT_REQUEST(OB_IMARSHALING* marshaler, std::uint32_t failure_message)
    : marshaler_(marshaler), failure_message_(failure_message) {
    marshaler->setSequenceNo(OB_REQUEST::getSequenceNo());
}

// The number is held twice, here and in the marshaler, so both are set together, as in the
// constructor.
OB_REQUEST* OB_OBJECT_REQUEST::setSequenceNo(std::uint32_t number) {
    marshaler_->setSequenceNo(number);
    return OB_REQUEST::setSequenceNo(number);
}

// The first step of every setup. The target is not set when the marshaler refuses the kind.
ob_status OB_OBJECT_REQUEST::describe(ob_request_kind kind, OB_OBJECT* target) {
    ob_status result = marshaler_->setRequestKind(kind);
    return result < 0 ? result : marshaler_->setTarget(target);
}

ob_status OB_OBJECT_REQUEST::setError(COB_THIS* session, std::uint32_t message, const char16_t* name,
                                      std::uint32_t send) {
    if (!send) return status::ok;
    rt_error_record* error = rt_build_error_struct(session, message, name);
    // Stands in when no full error could be built, so that a waiting caller still gets the message
    // number. It lives on the stack, so only error is freed below.
    const rt_error_record bare{session, u"", rt_normalize_error_id(session, message), 0, u"", u"", u""};
    ob_status result = marshaler_->writeError(error ? error : &bare);
    rt_free_error_struct(session, error);
    return result;
}

// Reports failure_message_ with the name of the member when the marshaler knows it, and an error
// without a record otherwise. For a posted request nothing is written and the status is ok.
ob_status OB_OBJECT_REQUEST::answer_error(COB_THIS* session) {
    const char16_t* name = nullptr;
    if (marshaler_->getMemberName(&name) >= 0 && name)
        return setError(session, failure_message_, name, isSynchronous());
    return isSynchronous() ? marshaler_->writeError(nullptr) : status::ok;
}

// Sends the pending exception; if the marshaler can't carry it, an error with the exception's text.
ob_status OB_OBJECT_REQUEST::answer_exception(COB_THIS* session) {
    // The error is taken out of the run state and belongs to this method from here on, which frees
    // it below.
    rt_error_record* error = std::exchange(session->run->current_error, nullptr);
    // A negative result means that an answer is still owed. A posted request starts with ok, so it
    // skips both writes but still reaches the clearing at the end.
    ob_status result = isSynchronous() ? status::fail : status::ok;
    if (OB_OBJECT* exception = session->pending_exception; exception && result < 0) {
        result = marshaler_->writeException(exception);
        // Has to happen before the pending exception is cleared. An error that was already there
        // is kept in preference to one made from the exception.
        if (result < 0 && !error) error = engine::error_of_exception(session, exception);
    }
    if (result < 0 && error) result = marshaler_->writeError(error);
    rt_free_error_struct(session, error);
    engine::set_pending_exception(session, nullptr);
    return result;
}

ob_status OB_OBJECT_REQUEST::answer(COB_THIS* session, ob_status done, value_record* result) {
    // When an answer can't be sent, the caller has ended.
    if (session->pending_exception || session->run->current_error) {
        if (answer_exception(session) < 0) (void)answer_error(session);
        // The request counts as failed even when the routine returned ok but left an exception or
        // error behind.
        return done < 0 ? done : status::fail;
    }
    if (done >= 0) done = marshaler_->writeReply(result, 0);
    // Reached by a failed request and also by a reply that couldn't be written, for instance
    // because of its result. The failure stays in done for the caller.
    if (done < 0) (void)answer_error(session);
    return done;
}

// ---- calls

ob_status OB_OREQ_INVOKE::setupById(OB_OBJECT* target, std::uint16_t routine_id, std::uint16_t count,
                                    value_record* arguments, std::uint32_t synchronous) {
    synchronous_ = synchronous;
    // The first step that fails stops the others, so a request that is only partly described is
    // never written.
    ob_status result = describe(request_invoke, target);
    if (result >= 0) result = marshaler_->setRoutineId(routine_id, synchronous);
    if (result >= 0) result = marshaler_->setArguments(count, arguments);
    return result < 0 ? result : marshaler_->writeRequest();
}

ob_status OB_OREQ_INVOKE::setupByName(OB_OBJECT* target, const char16_t* name, std::uint16_t count,
                                      value_record* arguments, std::uint32_t synchronous) {
    synchronous_ = synchronous;
    ob_status result = describe(request_invoke, target);
    if (result >= 0) result = marshaler_->setRoutineName(name, synchronous);
    if (result >= 0) result = marshaler_->setArguments(count, arguments);
    return result < 0 ? result : marshaler_->writeRequest();
}

ob_status OB_OREQ_INVOKE::invoke(COB_THIS* session, OB_OBJECT* object, std::uint16_t count,
                                 value_record* arguments) {
    std::uint16_t routine_id;
    std::uint32_t wants_reply;
    const char16_t* name = nullptr;
    ob_status done = marshaler_->getRoutineId(&routine_id, &wants_reply);
    // The sender gives either a routine id or a name; no_index in place of the id means that the
    // name has to be read.
    if (done >= 0 && routine_id == no_index) done = marshaler_->getRoutineName(&name, &wants_reply);
    if (done < 0) return done;

    // Set for the length of this call only. The former value is put back below, since calls can be
    // nested.
    std::uint32_t outer_caller = std::exchange(session->native_caller, 1);
    // A leading plus sign marks an event and is skipped by adding the bool to the pointer:
    // "+clicked" calls the event "clicked", while "save" calls the function "save".
    const bool is_event = name && name[0] == u'+';
    // A posted call to a proxy is posted again, and waits for no third session, which may wait for this one.
    if (!wants_reply && as_proxy(object))
        done = name ? object->invokeDynamicAsync(nullptr, is_event, name + is_event, count, arguments)
                    : object->invokeStaticAsync(nullptr, routine_id, count, arguments);
    else
        done = name ? object->invokeDynamic(nullptr, is_event, name + is_event, count, arguments, nullptr)
                    : object->invokeStatic(nullptr, routine_id, count, arguments, nullptr);
    session->native_caller = outer_caller;
    return done;
}

// Serves a call. The locals are destroyed in reverse order, so the arguments are released while
// the target's reference is still held, and nesting ends last.
ob_status OB_OREQ_INVOKE::execute(COB_THIS* session) {
    nesting_scope nesting(session);
    sql::served_call call(session);
    addressed_object target(marshaler_.get());
    received_arguments arguments(session, marshaler_.get());
    ob_status done = arguments.have_arrived && target.get()
                         ? invoke(session, target.get(), arguments.count, arguments.records)
                         : status::fail;
    // Noted before the answer, because answer clears the pending exception.
    exception_raised_ = session->pending_exception != nullptr;
    if (ends_work_) call.end(done < 0);
    value_record result = last_result(session);
    done = answer(session, done, &result);
    // The answer can turn success into failure. If the routine returned ok but left an exception,
    // the first end is told false, answer returns a failure, and this one is told true.
    if (ends_work_ && done < 0) call.end(true);
    // Comes after the answer, since result was taken from the record that is dropped here.
    drop_last_result(session);
    return done;
}

// ---- fields

ob_status OB_OREQ_SET_PROP::setup(OB_OBJECT* target, std::uint16_t field, value_record* value) {
    ob_status result = describe(request_set_field, target);
    if (result >= 0) result = marshaler_->setPropertyId(field);
    // The value travels as a list of one argument; execute refuses any other count.
    if (result >= 0) result = marshaler_->setArguments(1, value);
    return result < 0 ? result : marshaler_->writeRequest();
}

ob_status OB_OREQ_SET_PROP::execute(COB_THIS* session) {
    nesting_scope nesting(session);
    addressed_object target(marshaler_.get());
    received_arguments value(session, marshaler_.get());
    std::uint16_t field;
    // Evaluation stops at the first failure, so field is set only if is_read is true, and it is
    // used only then.
    bool is_read = value.have_arrived && value.count == 1 && marshaler_->getPropertyId(&field) >= 0;
    ob_status done =
        is_read && target.get() ? move_into_field(target.get(), field, value.records) : status::fail;
    return answer(session, done, nullptr);
}

ob_status OB_OREQ_GET_PROP::setup(OB_OBJECT* target, std::uint16_t field) {
    ob_status result = describe(request_get_field, target);
    if (result >= 0) result = marshaler_->setPropertyId(field);
    return result < 0 ? result : marshaler_->writeRequest();
}

ob_status OB_OREQ_GET_PROP::execute(COB_THIS* session) {
    nesting_scope nesting(session);
    addressed_object target(marshaler_.get());
    std::uint16_t field;
    value_record value{};
    // The object is looked up before the field number is read; if either is lacking, getField
    // isn't called and the request fails.
    bool is_read = target.get() && marshaler_->getPropertyId(&field) >= 0;
    return answer(session, is_read ? target.get()->getField(field, &value) : status::fail, &value);
}

// ---- the end of objects and references

ob_status OB_OREQ_DESTROY::setup(OB_OBJECT* target) {
    ob_status result = describe(request_destroy, target);
    return result < 0 ? result : marshaler_->writeRequest();
}

ob_status OB_OREQ_DESTROY::execute(COB_THIS* session) {
    nesting_scope nesting(session);
    sql::served_call call(session);
    addressed_object target(marshaler_.get());
    if (target.reference()) target.reference()->destroyObject();
    // The object is asked for again after destroyObject, and null now means that it is gone. The
    // reference must be tested too, as get also returns null without one. An object that was
    // already gone counts as destroyed.
    const bool is_destroyed = target.reference() && !target.get();
    call.end(!is_destroyed);
    ob_status done = answer(session, is_destroyed ? status::ok : status::fail, nullptr);
    // The target is released only when the answer went out well; after a failure the status is
    // returned and the target is left.
    return done < 0 ? done : marshaler_->releaseTarget();
}

ob_status OB_OREQ_RELEASE::setup(OB_OBJECT* target) {
    ob_status result = describe(request_release, target);
    return result < 0 ? result : marshaler_->writeRequest();
}
