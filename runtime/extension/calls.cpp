// Extensions call scripts: finding the method, preparing the call, making it.
#include "objmgr/classes.h"
#include "objmgr/prototypes.h"
#include "objmgr/systemevents.h"
#include "objmgr/variables.h"
#include "preparedcall.h"
#include "reflect/reflection.h"
#include "shr/text.h"
#include "values/assign.h"
#include "values/convert.h"

using namespace extension;

namespace {

// Makes the null that a result starts as. It has the routine's return type, as an array if the
// prototype says so; without a routine it is a null of type any.
value_record null_of(COV_Session& session, const ob_called_routine& routine) {
    if (!routine) return objmgr::null_of_type(session.session, nullptr, type_any, false);
    const ob_prototype& prototype = routine.prototype();
    return objmgr::null_of_type(session.session, routine.group, prototype.return_type,
                                prototype.flags & ob_prototype::returns_array);
}

// Returns what a call gets for an argument. The call owns copied data, but is no holder of an object.
value_record passed(COB_THIS* session, const value& argument) {
    const place& its_place = argument.where();
    value_record given = its_place.record();
    // The record is a copy, so clearing the flag here leaves the argument's own record as it was.
    given.flags &= ~value_flag::takes_any;
    // A packet goes on unchanged, and so does a record whose bits are zero. Neither gets a copy.
    if (given.is_packet() || !given.bits) return given;
    // The kind of value picks the way to copy. The array test keeps arrays out of the branch for
    // single heap cells, so they take the general duplication below.
    if (holds_object(given)) {
        given.set_pointer(values::copy_if_structure(session, given.type, given.pointer<OB_OBJECT>(),
                                                    its_place.class_group()));
    } else if (!given.is_array() && values::is_number_in_cell(given)) {
        ot_dup_heap_cell(session, &given);
    } else {
        ot_duplicate_any(session, &given);
    }
    return given;
}

// A null list counts as no arguments. The records keep the order of the list, and invoke() has to
// free the copies among them after the call.
std::vector<value_record> passed(COB_THIS* session, IOV_Arguments* arguments) {
    std::vector<value_record> all;
    for (std::int16_t i = 0; arguments && i < arguments->GetCount(); ++i)
        all.push_back(passed(session, *static_cast<value*>(arguments->GetAt(i))));
    return all;
}

// Stores a call's result in the place behind `result`, or disposes of it. The store is tried only
// if there is a target record and its type is not void.
void take_result(COB_THIS* session, value_record& given, IOV_Value* result) {
    const place* target = result ? &static_cast<value*>(result)->where() : nullptr;
    value_record* record = target ? target->target() : nullptr;
    const bool is_taken = record && record->type != type_void &&
                          ot_set_lvalue(session, target->class_group(), record, &given, 0);
    // A value that found no place would be lost here, so it is freed, whether the caller wanted no
    // result or the store failed. Objects are left alone, since the call's values do not hold
    // them.
    if (!is_taken && !holds_object(given)) ot_free_out_node(session, &given);
}

// Turns a status of the object manager into one for extensions. Zero and above is success; a
// negative status without a case of its own becomes ov_failed.
OVStatus told(ob_status done) {
    if (done >= 0) return ov_ok;
    switch (done) {
        case status::argument_count: return ov_wrong_argument_count;
        case status::not_accessible: return ov_not_accessible;
        case status::reference_argument: return ov_bad_reference;
        case status::ambiguous: return ov_ambiguous;
        default: return ov_failed;
    }
}

// Makes a call with the arguments of `info`, and puts the result there.
template <typename Call>
OVStatus invoke(COB_THIS* session, OVCallInfo* info, Call call) {
    // Declared first, so that it ends last: the copies of the arguments are made and freed inside
    // the same nesting level as the call.
    objmgr::nesting_scope nesting(session);
    std::vector<value_record> arguments = passed(session, info->arguments);
    value_record result{};
    const ob_status done = call(static_cast<std::uint32_t>(arguments.size()), arguments.data(), &result);
    // After a failed call `result` is not looked at, and the caller's result place keeps what it
    // had.
    if (done >= 0) take_result(session, result, info->result);
    // Frees the copies that passed() made, also after a failed call. Arguments by reference and
    // objects are skipped, since those are not the call's to free.
    for (value_record& each : arguments)
        if (!each.reference_mode() && !holds_object(each)) ot_free_out_node(session, &each);
    return told(done);
}

// Shared by functions and events of objects. The checks come before invoke(), which reads `info`
// without testing it.
OVStatus invoke_object(COB_THIS* session, OB_OBJECT* object, OVId method, OVCallInfo* info) {
    if (!object || !info) return ov_null_argument;
    if (method == ov_no_id) return ov_no_method;
    return invoke(session, info, [&](std::uint32_t count, value_record* arguments, value_record* result) {
        return object->invokeStatic(nullptr, method, count, arguments, result);
    });
}

}  // namespace

// The packet is made to refer to the record inside this same object, so an argument must stay at
// its address once made. reference_ is built from session_, so session_ has to be declared before
// it.
prepared_argument::prepared_argument(COV_Session& session, const value_record& begins, std::uint16_t group_id,
                                     pass_mode mode)
    : variable(session.session, begins, group_id, session.texts_are_wide),
      session_(session.session),
      reference_({session_, &packet_, group_id}, session.texts_are_wide),
      mode_(mode) {
    if (mode == pass_reference) objmgr::refer_to(session_, &packet_, &variable.record, group_id);
}

// Only the by-reference mode has set up a packet. This body runs before the members are destroyed,
// so the variable still exists while its packet is freed.
prepared_argument::~prepared_argument() {
    if (mode_ == pass_reference) rtReferenceArgFree(session_, &packet_);
}

// Builds the result and one argument for each parameter of the prototype. Without a routine, the
// call starts with no arguments and a null result of type any.
prepared_call::prepared_call(COV_Session& session, const ob_called_routine& routine)
    : session_(session),
      result_(session.session, null_of(session, routine), routine ? routine.group->id : no_index,
              session.texts_are_wide) {
    if (!routine) return;
    const ob_prototype& prototype = routine.prototype();
    // A parameter of mode pass_variable gets no argument here, so the number of arguments can be
    // smaller than the prototype's count.
    for (const ob_prototype_argument& each :
         std::span(objmgr::arguments_of(routine.group, prototype), prototype.argument_count()))
        if (each.mode() != pass_variable) add(routine.group, each);
}

// Adds an argument for a parameter. Numbers begin as 0, texts empty, objects null.
void prepared_call::add(const ob_group* group, const ob_prototype_argument& parameter) {
    COB_THIS* session = session_.session;
    value_record begins = objmgr::null_of_type(session, group, parameter.type, parameter.is_array());
    auto* its_group = const_cast<ob_group*>(group);
    // An array gets the parameter's declared bounds, or unbounded ones if it has none. It is an
    // empty array and not a null, hence the cleared flag.
    if (parameter.is_array()) {
        constexpr ob_arraydef unbounded{};
        const ob_arraydef* bounds = objmgr::bounds_of(group, parameter);
        begins.set_pointer(
            ob_init_array(session, bounds ? bounds : &unbounded, its_group, parameter.type, 1));
        begins.flags &= ~value_flag::null;
    } else if (!is_class_type(parameter.type) && parameter.type != type_any) {
        // Simple types lose the null flag and get storage, so a long starts as 0. Parameters of a
        // class type or of type any skip this and stay null.
        begins.flags &= ~value_flag::null;
        ot_init_value_storage(session, its_group, &begins);
    }
    arguments_.emplace_back(session_, begins, group->id, parameter.mode());
}

// The result points into this object: its address serves as the argument list, and find_prepared()
// recognizes the call by it. The info is valid only while the prepared call exists.
OVCallInfo prepared_call::info() { return {this, &result_.shown, result_.shown.GetClass()}; }

void prepared_call::mark() {
    result_.mark();
    for (prepared_argument& each : arguments_) each.variable.mark();
}

OVId COV_Session::GetMethodID(OVClass its_class, text name, OVRoutineKind kind, text signature,
                              OVBool only_public) {
    // Functions are looked up by their bare lower-case name, other kinds with a plus sign before
    // it: the event Clicked is searched as "+clicked".
    if (!its_class || !name || !signature) return ov_no_id;
    std::u16string stored = kind == ov_function ? u"" : u"+";
    stored += name;
    shr_text_lower(stored.data());
    // The search gets the addresses of these copies, so whatever it writes there leaves its_class
    // unchanged.
    ob_group *group = its_class->group, *found_group;
    ob_class_id class_id = its_class->class_id;
    ob_prototype_slot* prototype;
    std::uint32_t found;
    OVId slot = ov_no_id;
    const ob_status done =
        ob_find_class_routine_by_signature(session, &group, &class_id, stored.c_str(), signature, &slot,
                                           &found_group, &prototype, &found, only_public);
    return done >= 0 ? slot : ov_no_id;
}

OVId COV_Session::FindMatchingFunction(OVClass its_class, text name, OVRoutineKind kind, text arguments) {
    // A missing argument list is not an error here: it is searched as an empty text.
    if (!its_class || !name) return ov_no_id;
    return reflection::find_routine_by_types(session, its_class, name, kind != ov_function,
                                             arguments ? arguments : u"");
}

OVId COV_Session::GetMethodIDByEventToken(OVClass its_class, text token) {
    // Missing input takes the same way out as an unknown token. The number is narrowed to 16 bits
    // only after that test.
    const std::uint32_t found = its_class && token ? FN_SysEvtSrch(token) : no_system_event;
    if (found == no_system_event) return ov_no_id;
    return ob_get_event_id_from_token(session, class_handle(its_class->group->id, its_class->class_id),
                                      static_cast<std::uint16_t>(found));
}

OVStatus COV_Session::InitCallInfo(OVClass its_class, OVId method, OVCallInfo* call) {
    // Cleared before any check, so after a failure the caller holds an empty info, not old
    // pointers.
    if (call) *call = {};
    if (!its_class || !call) return ov_null_argument;
    if (method == ov_no_id) return ov_no_method;
    // A method id that belongs to no routine gives ov_null_argument, the same status as a missing
    // class.
    const ob_called_routine routine = objmgr::find_routine(session, its_class, method);
    if (!routine) return ov_null_argument;
    *call = prepared_.emplace_back(*this, routine).info();
    return ov_ok;
}

// Compares addresses only and never looks into call->arguments, so it can be asked about argument
// lists that this session did not make. prepared_ is a list, which keeps those addresses stable
// while others come and go.
std::list<prepared_call>::iterator COV_Session::find_prepared(const OVCallInfo* call) {
    return std::find_if(prepared_.begin(), prepared_.end(),
                        [call](const prepared_call& each) { return &each == call->arguments; });
}

void COV_Session::FreeCallInfo(OVCallInfo* call) {
    if (!call) return;
    const auto found = find_prepared(call);
    // An info that was never prepared, or was already freed and cleared, is left untouched.
    if (found == prepared_.end()) return;
    // The call moves to a local list first. It is destroyed at the end of the function, when it
    // has left prepared_ and the caller's info is empty.
    std::list<prepared_call> ended;
    ended.splice(ended.end(), prepared_, found);
    *call = {};
}

// Calls a method on the class alone: the null stands where an object would be passed.
OVStatus COV_Session::InvokeClassFunction(OVClass its_class, OVId method, OVCallInfo* call) {
    if (!its_class || !call) return ov_null_argument;
    if (method == ov_no_id) return ov_no_method;
    return invoke(session, call, [&](std::uint32_t count, value_record* arguments, value_record* result) {
        return ob_invoke_native_method(its_class, session, nullptr, method, count, arguments, result);
    });
}

OVStatus COV_Session::InvokeObjectFunction(OVObject object, OVId method, OVCallInfo* call) {
    return invoke_object(session, object, method, call);
}
OVStatus COV_Session::InvokeObjectEvent(OVObject object, OVId method, OVCallInfo* call) {
    return invoke_object(session, object, method, call);
}
