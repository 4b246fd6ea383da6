// Script functions for trace files. They return each activity as an object.
#include "answers.h"
#include "objmgr/objects.h"
#include "systemtypes/tracing.h"

using namespace tracing;

namespace {

namespace shown = system_type;

// Makes an object for an activity and sets its fields. Decimals and texts are copied.
class activity_object {
  public:
    activity_object(COB_THIS* session, const char16_t* class_name) : session_(session) {
        value_record made{};
        // On failure the object stays null, and callers must test get() before they set a field.
        if (ob_create_object_using(session, &made, nullptr, class_name) >= 0)
            object_ = made.pointer<OB_OBJECT>();
    }
    OB_OBJECT* get() const { return object_; }

    void set(std::uint32_t field, const shr_dec& number) const {
        // The number may be a temporary, as the seconds in NextActivity are, so the field gets a
        // duplicate of its own.
        ob_set_ptr_field(session_, object_, field, ob_dup_dec(session_, &number));
    }
    void set(std::uint32_t field, std::u16string_view text) const {
        // A view needn't end in a zero, which ob_dup_string() relies on, so a terminated text is
        // made first.
        ob_set_ptr_field(session_, object_, field, ob_dup_string(session_, std::u16string(text).c_str()));
    }
    // The argument's type selects the function that stores it. Callers must therefore pass exactly
    // the type of the field, with a cast where needed.
    void set(std::uint32_t field, std::int16_t number) const {
        ob_set_int_field(session_, object_, field, number);
    }
    void set(std::uint32_t field, std::int32_t number) const {
        ob_set_long_field(session_, object_, field, number);
    }
    void set(std::uint32_t field, std::uint32_t number) const {
        ob_set_ulong_field(session_, object_, field, number);
    }

  private:
    COB_THIS* session_;
    OB_OBJECT* object_ = nullptr;
};

const char16_t* class_for(activity kind) {
    switch (kind) {
        case activity::routine: return u"TraceRoutine";
        case activity::line: return u"TraceLine";
        case activity::sql: return u"TraceESQL";
        case activity::object_create:
        // Creation and destruction share a class. Script tells them apart by the activity kind.
        case activity::object_destroy: return u"TraceObject";
        case activity::user: return u"TraceUser";
        case activity::error: return u"TraceError";
        case activity::section: return u"TraceBeginEnd";
        default: return u"TraceGarbageCollect";
    }
}

void describe_routine(const activity_object& object, const told_activity& what, activity_names& names) {
    using field = shown::traceroutine::field;
    // A routine's values are the class handle, the slot of the routine and the object's id, in
    // this order.
    const ob_class_hndl handle = what.values[0];
    object.set(field::libraryname, names.library(handle));
    object.set(field::classname, names.class_of_routine(handle));
    object.set(field::prototype, names.routine(handle, what.values[1]));
    // A plain bool would be promoted to int and stored as a long, so it is converted explicitly.
    object.set(field::isevent, std::int16_t{names.is_event(handle, what.values[1])});
    object.set(field::objectid, what.values[2]);
}

void describe_object(const activity_object& object, const told_activity& what, activity_names& names) {
    using field = shown::traceobject::field;
    object.set(field::libraryname, names.library(what.values[0]));
    object.set(field::classname, names.class_name(what.values[0]));
    // The id is the second value here, but the third for a routine.
    object.set(field::objectid, what.values[1]);
}

void describe(const activity_object& object, const told_activity& what, activity_names& names) {
    // The meaning depends on the kind: a line number, a statement code or the argument of a
    // message.
    const std::uint32_t value = what.values[0];
    switch (what.kind) {
        case activity::routine: return describe_routine(object, what, names);
        case activity::object_create:
        case activity::object_destroy: return describe_object(object, what, names);
        case activity::line: return object.set(shown::traceline::field::linenumber, value);
        case activity::sql:
            return object.set(shown::traceesql::field::name, activity_names::statement(value));
        case activity::user:
        case activity::error:
            // Errors are set through the field numbers of TraceUser, so TraceError must keep its
            // message and argument at the same positions.
            object.set(shown::traceuser::field::message, what.text);
            // Recorded as unsigned but shown as signed: 0xFFFFFFFF becomes -1.
            return object.set(shown::traceuser::field::argument, static_cast<std::int32_t>(value));
        case activity::section: return object.set(shown::tracebeginend::field::identifier, what.text);
        // A garbage collection has no fields beyond those that NextActivity sets for every kind.
        default: return;
    }
}

}  // namespace

OV_EXPORT std::uint32_t traceFile_Open(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"Open")) return 0;
    if (refuses_tracing(session)) return give_outcome(session, outcome::tracerefused);
    sysfunc::arguments given(session, count);
    const std::u16string path(given.text());
    // A null path gives a null outcome, and nothing has been attached yet.
    if (given.has_null()) return give_outcome(session, outcome::traceopenfailed, true);
    // An object holds one trace at a time, so Close must come before another Open.
    if (called_on<opened_trace>(session)) return give_outcome(session, outcome::tracealreadyopen);
    auto* opened = slots::make<opened_trace>();
    if (!opened) return give_outcome(session, outcome::traceopenfailed);
    // The native part is attached before the file is opened, so having one doesn't prove that the
    // trace is open. Reset therefore asks is_open() too.
    QuillonLevelObject::bindInstance(session, session->current_object, opened);
    return give_outcome(session, opened->open_all(session, path));
}

OV_EXPORT std::uint32_t traceFile_Close(COB_THIS* session, std::uint32_t) {
    auto* opened = called_on<opened_trace>(session);
    if (!opened) return give_outcome(session, outcome::tracenotopen);
    // The script object lets go of the native part before it is released, so later calls find none
    // and answer tracenotopen.
    QuillonLevelObject::bindInstance(session, session->current_object, nullptr);
    opened->Release();
    return give_outcome(session, outcome::tracesuccess);
}

OV_EXPORT std::uint32_t traceFile_Reset(COB_THIS* session, std::uint32_t) {
    auto* opened = called_on<opened_trace>(session);
    if (!opened || !opened->trace.is_open()) return give_outcome(session, outcome::tracenotopen);
    opened->trace.rewind();
    return give_outcome(session, outcome::tracesuccess);
}

OV_EXPORT std::uint32_t traceFile_NextActivity(COB_THIS* session, std::uint32_t) {
    using node = shown::traceactivitynode;
    constexpr value_record nothing{0, value_word::heap | value_flag::null, node::id};
    auto* opened = called_on<opened_trace>(session);
    // Without names the reader isn't asked, so no activity is used up.
    const told_activity* next = opened && opened->names() ? opened->trace.next() : nullptr;
    if (!next) {
        // The end of the trace and missing names give the same outcome. If no trace was ever
        // opened there is nowhere to keep it, and GetLastError answers tracenotopen by itself.
        if (opened) opened->last_outcome = outcome::tracenomoreactivities;
        return sysfunc::give(session, nothing);
    }
    const activity_object object(session, class_for(next->kind));
    if (!object.get()) return sysfunc::give(session, nothing);
    // These three fields belong to the common base, so its field numbers hold for whichever class
    // was made.
    object.set(node::field::activitykind, static_cast<std::int16_t>(next->kind));
    object.set(node::field::entrykind, static_cast<std::int16_t>(next->when));
    object.set(node::field::timer, opened->seconds(next->time));
    describe(object, *next, *opened->names());
    // The result has the class of the object, such as TraceRoutine, while a null result has that
    // of the base.
    return sysfunc::give_object(session, object.get(), ob_get_obinst_record(object.get())->class_id);
}

OV_EXPORT std::uint32_t traceFile_GetLastError(COB_THIS* session, std::uint32_t) {
    const auto* opened = called_on<opened_trace>(session);
    // Only reads the outcome and doesn't reset it, so asking twice gives the same answer.
    return give_outcome(session, opened ? opened->last_outcome : std::uint32_t{outcome::tracenotopen});
}

// Without a native part, the time is null, the number of activities 0 and both names are empty.
OV_TRACE_ANSWER(traceFile_GetCollectionTime, give_collection_time)
OV_TRACE_ANSWER(traceFile_GetNumberOfActivities, give_activity_count)
OV_TRACE_ANSWER(traceFile_GetFileName, give_file_name)
OV_TRACE_ANSWER(traceFile_GetApplicationName, give_application_name)
