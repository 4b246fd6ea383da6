// Proxies for objects of extensions. A script that the marshaler runs may destroy the proxy: no place names
// it then, but its block and the marshaler stay until the last call has returned.
#include "objmgr/extensionproxy.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "instancelist.h"
#include "objectparts.h"
#include "objectsbeingmade.h"
#include "objmgr/callscopes.h"
#include "objmgr/prototypes.h"
#include "objmgr/tracecategories.h"
#include "proxyparts.h"
#include "values/arguments.h"
#include "win/guard.h"

using namespace objmgr;

namespace {

// An alias, when the prototype has one, is read from the name pool of the group's types. The value
// no_offset means there is none, and the plain name is passed instead.
const char16_t* marshaled_name(const ob_called_routine& routine) {
    const ob_prototype& prototype = routine.prototype();
    return prototype.alias == no_offset ? plain_name(routine.group, prototype)
                                        : routine.group->types->name_pool->text(prototype.alias);
}

// Returns the runtime error for arguments that can't be passed; 0 when all can.
std::uint32_t fault_of(COB_THIS* session, const ob_marshaled_call& call) {
    // The first argument at fault decides the error. A null object, whose bits are 0, skips the
    // travel check, and a packet is refused only when the call is posted.
    for (const expr_stack_slot& each : call.arguments) {
        const value_record& value = each.value;
        if (holds_object(value) && value.bits && !may_travel(session, value.pointer<OB_OBJECT>()))
            return error::visual_argument;
        if (call.is_posted && value.is_packet()) return error::posted_reference;
    }
    return 0;
}

// Returns false when the call fails or crashes.
template <typename Call>
bool call_extension(Call call) {
    // A crash skips the assignment, so is_done stays false and callers handle a crash like a call
    // that returned false. Only the log tells the two apart.
    bool is_done = false;
    const std::optional<win_exception> crash = win::guard([&] { is_done = call(); });
    if (crash) shr_log_exception(&*crash, "OB_OBJECT_PROXY");
    return is_done;
}

// Fills in the class and routine names on a copy, so the record that was built goes back to
// rt_free_error_struct as it came. If no record can be built, the plain error is raised without
// the names.
void raise_failure(COB_THIS* session, const OB_RUNTIME_CLASS* its_class, const ob_called_routine& routine) {
    rt_error_record* made = rt_build_error_struct(session, error::method_failed);
    if (!made) return void(rt_error(session, error::method_failed));
    rt_error_record error = *made;
    error.class_name = its_class->class_name;
    error.routine_name = plain_name(routine.group, routine.prototype());
    rt_error_using_struct(session, &error, u"ovxruntimeerror");
    rt_free_error_struct(session, made);
}

}  // namespace

OB_OBJECT_PROXY::OB_OBJECT_PROXY(COB_THIS* owner, OB_RUNTIME_CLASS* its_class)
    : OB_OBJECT_SYSTEM(owner), class_(its_class), field_count_(its_class->field_count) {
    // The fields lie in the same block, directly behind the object. Whoever constructs a proxy
    // must therefore allocate room for field_count records after it, as create does.
    fields = reinterpret_cast<value_record*>(this + 1);
    std::fill_n(fields, field_count_, value_record{});
    // A proxy made while a collection sweeps was not there to be marked, so it starts out as
    // marked.
    used = session->gc_running == collection_sweeps;
}

ob_status OB_OBJECT_PROXY::create(COB_THIS* session, OB_RUNTIME_CLASS* its_class, OB_OBJECT** proxy) {
    shr::trace_scope trace(session->trace, trace::instances, "OB_OBJECT_PROXY::create");
    *proxy = nullptr;
    if (!its_class || !provide_image(session, its_class)) return status::fail;
    void* block = shr_heap_alloc(session->heap,
                                 sizeof(OB_OBJECT_PROXY) + its_class->field_count * sizeof(value_record), 0);
    if (!block) return status::out_of_memory;
    auto* made = new (block) OB_OBJECT_PROXY(session, its_class);
    // On failure the proxy is deleted directly instead of through destroy: it is in no list yet,
    // its fields hold nothing, and its creation has not been reported.
    if (!join_instance_list(session, made, its_class->group, made->list_slot_)) {
        made->deleteObject(1);
        return status::out_of_memory;
    }
    tell_life(activity::object_create, moment::entry, made);
    // The proxy counts as in use, since making the structures in its fields may start a collection.
    ++made->on_stack.frames;
    // The fields are made with the class's own group as the current one, and the caller's group is
    // put back afterwards. Fields not yet reached still hold the empty records from the
    // constructor, so a collection in between can walk them.
    ob_group* outer = std::exchange(session->current_group, its_class->group);
    for (std::uint32_t i = 0; i < made->field_count_; ++i)
        make_field(session, its_class, i, &made->fields[i]);
    session->current_group = outer;
    --made->on_stack.frames;
    trace_line(session, trace::classes,
               "In OB_OBJECT_PROXY::initialize, Class:  %s\n%I                       Obinst id: %#08lX\n",
               its_class->class_name, trace_address(made));
    tell_life(activity::object_create, moment::exit, made);
    *proxy = made;
    return status::ok;
}

void OB_OBJECT_PROXY::end_marshaler() {
    // The member is emptied before the marshaler is told to go, so code that gets back here
    // meanwhile finds null and can't end it twice. A crash in destroy is logged and goes no
    // further.
    ob_marshaler* ended = std::exchange(marshaler_, nullptr);
    if (!ended) return;
    call_extension([&] {
        ended->destroy();
        return true;
    });
}

ob_status OB_OBJECT_PROXY::destroy(std::uint32_t, std::uint32_t) {
    // The flag is set before anything else, so a second or nested destroy returns at once with ok.
    if (std::exchange(has_ended_, true)) return status::ok;
    shr::trace_scope trace(session->trace, trace::instances, "OB_OBJECT_PROXY::deinitialize");
    tell_life(activity::object_destroy, moment::entry, this);
    // With a call still running, the marshaler is left alone. For example, a script run by invoke
    // destroys the proxy while calls_ is 1: the rest happens here, then marshal brings calls_ to 0
    // and ends the marshaler itself.
    if (!calls_) end_marshaler();
    forget_places();
    trace_line(session, trace::classes,
               "In OB_OBJECT_PROXY::deinitialize, Class:     %s\n%I                      Obinst id: %#08lX\n",
               class_->class_name, trace_address(this));
    leave_instance_list(session, this, class_->group, list_slot_);
    // The count drops to 0 before the first field is freed, so code that freeing may run can no
    // longer reach the fields through getField or getFieldLvalue. The span keeps the old count.
    for (value_record& field : std::span(fields, std::exchange(field_count_, 0)))
        ot_free_out_node(session, &field);
    tell_life(activity::object_destroy, moment::exit, this);
    // A proxy whose holders could not all be listed stays in memory.
    if (!calls_ && !on_stack.frames) deleteObject(1);
    return status::ok;
}

void OB_OBJECT_PROXY::deleteObject(std::uint32_t flags) {
    // The heap is fetched first because the session member can't be read once the destructor has
    // run. Bit 0 of flags asks for the block to be freed too; without it the proxy is only
    // destructed.
    shr_heap* heap = session->heap;
    this->~OB_OBJECT_PROXY();
    if (flags & 1) shr_heap_free(heap, this);
}

void OB_OBJECT_PROXY::markUsed() {
    // Marking before visiting the fields ends the walk when objects refer to each other in a ring.
    if (std::exchange(used, 1)) return;
    ob_mark_group_referenced(session, class_->group);
    for (value_record& field : std::span(fields, field_count_)) ob_mark_value_references(session, &field);
}

ob_minor_status OB_OBJECT_PROXY::getInstanceRecord(OB_RUNTIME_CLASS** record) {
    *record = class_;
    return status::ok;
}
ob_minor_status OB_OBJECT_PROXY::getClassName(const char16_t** name) {
    *name = class_->class_name;
    return status::ok;
}
ob_minor_status OB_OBJECT_PROXY::getParent(OB_OBJECT** parent) {
    *parent = nullptr;
    return status::ok;
}
ob_minor_status OB_OBJECT_PROXY::getFieldCount(std::uint32_t* count) {
    *count = field_count_;
    return status::ok;
}
ob_minor_status OB_OBJECT_PROXY::getFirstUserField(std::uint32_t* field) {
    *field = class_->record->ext->first_user_field;
    return status::ok;
}
ob_status OB_OBJECT_PROXY::getField(std::uint32_t field, value_record* value) {
    if (field >= field_count_) return status::fail;
    *value = fields[field];
    return status::ok;
}
// Unlike getField and getFieldLvalue, this does no range check, so the index must be below
// field_count_.
ob_minor_status OB_OBJECT_PROXY::getFieldAddress(std::uint32_t field, value_record** value) {
    *value = fields + field;
    return status::ok;
}
value_record* OB_OBJECT_PROXY::getFieldLvalue(std::uint32_t field) {
    return field < field_count_ ? fields + field : nullptr;
}

// The proxy may be gone afterwards. The failure of a call that is not posted is the pending exception.
ob_status OB_OBJECT_PROXY::marshal(const ob_called_routine& routine, std::uint32_t count,
                                   value_record* arguments, bool is_posted) {
    COB_THIS* caller = session;
    object_in_use in_use(caller, this);
    call_arguments operands(caller, arguments, count, class_->group->id);
    if (!operands) return status::fail;
    // The arguments are taken from the expression stack, not from the caller's array: with a count
    // of 2, the call covers the two slots below the top. The operands must therefore be in place
    // first.
    const ob_marshaled_call call{
        this, routine, marshaled_name(routine), {caller->expr_stack_top - count, count}, is_posted};
    // Arguments are checked before begin_call, so a refused call owes no end_call.
    const std::uint32_t fault = fault_of(caller, call);
    if (fault) rt_error(caller, fault);
    if (fault || !begin_call(caller, this)) return status::fail;
    // Calls can nest, so this is a count and not a flag. An inner call that returns with calls_ at
    // 1 leaves the marshaler to the outer one.
    ++calls_;
    const bool is_done = marshaler_ && call_extension([&] { return marshaler_->invoke(caller, call); });
    --calls_;
    if (!is_done || is_posted) ot_no_return_val(caller);
    end_call(caller);
    // An exception already pending says more than the general failure, so it is kept.
    if (!is_done && !is_posted && !caller->pending_exception) raise_failure(caller, class_, routine);
    if (has_ended_ && !calls_) {
        end_marshaler();
        if (!on_stack.frames) deleteObject(1);
    }
    // Only a posted call that failed returns fail. A failed call that was not posted returns ok,
    // so its callers can't tell from the status alone that it worked.
    return is_done || !is_posted ? status::ok : status::fail;
}

ob_status OB_OBJECT_PROXY::invokeStatic(OB_RUNTIME_CLASS*, std::uint16_t routine_id, std::uint32_t count,
                                        value_record* arguments, value_record* result) {
    COB_THIS* caller = session;
    // The result starts as a null of type any and stays so unless a value is taken below.
    if (result) *result = {0, value_word::inline32 | value_flag::null, type_any};
    const ob_called_routine routine = find_routine(caller, class_, routine_id);
    // Routines that can't be found, and those inherited from a system class in another group, go
    // to the native method and never reach the marshaler.
    if (!routine || (routine.group != class_->group && is_system_class(class_of(routine.handle())))) {
        ob_status done = ob_invoke_native_method(class_, caller, this, routine_id, count, arguments, result);
        if (done < 0) report_failed_call(caller, done, error::bad_function);
        return done;
    }
    ob_status done = marshal(routine, count, arguments, false);
    // Since marshal also returns ok after a failure, the return record must exist and be marked as
    // set before it is taken. The session comes from the local, because the proxy may be gone by
    // now.
    const expr_stack_slot* last = caller->last_return_record;
    if (done >= 0 && result && last && last->flags & expr_stack_slot::is_set) take_result(caller, result);
    return done;
}

ob_status OB_OBJECT_PROXY::invokeStaticAsync(OB_RUNTIME_CLASS*, std::uint16_t routine_id, std::uint32_t count,
                                             value_record* arguments) {
    // There is no native way out here as in invokeStatic: a routine that isn't found ends with
    // no_vtable_entry.
    const ob_called_routine routine = find_routine(session, class_, routine_id);
    return routine ? marshal(routine, count, arguments, true) : status::no_vtable_entry;
}

ob_status OB_OBJECT_PROXY::invokeDynamic(OB_RUNTIME_CLASS*, std::uint32_t, const char16_t*, std::uint32_t,
                                         value_record*, value_record* result) {
    // The name is not even looked up: every dynamic call raises the same error, and the result is
    // null.
    if (result) *result = {0, value_word::inline32 | value_flag::null, type_any};
    rt_error(session, error::no_dynamic_function);
    return status::fail;
}

ob_status OB_OBJECT_PROXY::invokeDynamicAsync(OB_RUNTIME_CLASS* asked, std::uint32_t mode,
                                              const char16_t* name, std::uint32_t count,
                                              value_record* arguments) {
    return invokeDynamic(asked, mode, name, count, arguments, nullptr);
}
