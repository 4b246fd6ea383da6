// TriggerEvent, which calls the event that a text names.
//
// A call remembers the last event, by the object's class and the text, and then calls it as methods are
// called. Its parameters are null. Events of the system with arguments are left to the function.
#include "../../operands.h"
#include "../translations.h"
#include "callsteps.h"
#include "callways.h"
#include "objmgr/prototypes.h"
#include "objmgr/rtdata.h"
#include "shr/text.h"
#include "values/lastingtexts.h"

namespace engine {

namespace {

bool takes_nulls(const call_target& target) {
    for (std::uint32_t i = 0; i < target.code->parameters; ++i) {
        const value_record& declared = target.body->locals.entry(i)->value;
        if (declared.is_array() || declared.reference_mode() || holds_structure(declared)) return false;
    }
    return true;
}

// Finds the event that a text names. False when the function TriggerEvent itself must run.
bool find_event(COB_THIS* session, const rt_instruction* ip, const OB_RUNTIME_CLASS* its_class,
                const value_record& name, triggered_event& event) {
    const ob_called_routine called = objmgr::find_routine(session, its_class, method_slot(ip));
    if (!called || called.prototype().kind() != routine_system || name.type != type_string ||
        name.is_null() || !name.bits || !values::is_lasting(name.pointer<char16_t>()))
        return false;
    std::u16string plain_name = name.pointer<char16_t>();
    shr_text_lower(plain_name.data());
    std::uint16_t slot;
    const std::uint16_t token = ob_get_event_token_id(
        session, class_handle(its_class->group->id, its_class->class_id), plain_name.c_str(), &slot);
    event = {its_class, name.pointer<char16_t>(), nullptr};
    if (slot == no_index) return true;
    // An event of the system gets arguments that are made of those of the call; others find them in the
    // program's variable "message".
    if (ip[1].a > 1 && (token != no_index || session->appl_object)) return false;
    const std::uint32_t count = objmgr::find_routine(session, its_class, slot).prototype().argument_count();
    event.target = find_target(session, its_class, slot, count);
    if (event.target && event.target->is_empty) event.target = nullptr;
    return !event.target || (event.target->is_light && takes_nulls(*event.target) &&
                             event.target->routine.prototype().return_type == type_void);
}

// Makes the event's arguments null, and returns the translation that can take nulls.
[[gnu::noinline]] const rt_translation& put_arguments(expr_stack_slot* first, const call_target& target) {
    for (std::uint32_t i = 0; i < target.code->parameters; ++i) {
        put_null(first[i], target.body->locals.entry(i)->value.type);
        first[i].flags = 0;
    }
    const rt_translation* for_nulls = target.code->parameters ? target.code->with_nulls.get() : nullptr;
    return for_nulls ? *for_nulls : *target.code;
}

// Whether the step can call the event itself. The function TriggerEvent must run when an argument is null,
// when a further one has something to release, or while the session is suspended.
bool calls_event(COB_THIS* session, const expr_stack_slot* arguments, std::int32_t count) {
    for (std::int32_t i = 0; i < count; ++i) {
        const expr_stack_slot& each = arguments[i];
        const bool ends =
            each.flags & expr_stack_slot::owns_value || (each.value.bits && holds_object(each.value));
        if (is_null(each) || (i && ends)) return false;
    }
    return !(session->rtdata && FN_RtSuspended(session));
}

// Remembers the event. Stands apart from the step, which must not catch exceptions.
[[gnu::noinline]] bool learn_event(COB_THIS* session, const rt_instruction* ip, frame* at) try {
    const expr_stack_slot* first = &slot(at, first_argument(ip + 1));
    triggered_event found;
    if (!calls_event(session, first, ip[1].a) ||
        !find_event(session, ip, called_object(ip, at)->runtime_class, first->value, found))
        return false;
    if (!ip->data) const_cast<rt_instruction*>(ip)->data = &session->translations->triggered.emplace_back();
    *static_cast<triggered_event*>(ip->data) = found;
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

[[gnu::noinline]] position find_and_trigger(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const OB_OBJECT* object = called_object(ip, at);
    if (!object || !object->runtime_class) return bail_out(session, ip, at);
    complete(session, ip, at);
    return learn_event(session, ip, at) ? run_again(session, ip, at) : run_method_opcodes(session, ip, at);
}

}  // namespace

position trigger_event(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    expr_stack_slot* first = &slot(at, first_argument(ip + 1));
    const auto* known = static_cast<const triggered_event*>(ip->data);
    if (!object || !known || known->runtime_class != object->runtime_class ||
        known->name != first->value.pointer<char16_t>() || !calls_event(session, first, ip[1].a)) [[unlikely]]
        return find_and_trigger(session, ip, at);
    const call_target* target = known->target;
    if (!target) {
        put_triggered(slot(at, ip[1].c), false);
        NEXT(end_of_call(ip + 1), at);
    }
    frame* callee = reinterpret_cast<frame*>(reinterpret_cast<std::byte*>(first) + target->frame_distance);
    if (is_full(session, callee)) [[unlikely]]
        return bail_out(session, ip, at);
    callee->translated = &put_arguments(first, *target);
    return enter_lightly(session, ip + 1, at, callee, object, callee->translated->start());
}

void put_triggered(expr_stack_slot& result, bool has_run) {
    result.value.bits = static_cast<std::uint16_t>(has_run ? 1 : -1);
    put_type(result, type_int, value_word::inline16);
    result.flags = 0;
}

position tell_triggered(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (slot(at, ip->a).value.type == type_void) put_triggered(slot(at, ip->a), true);
    NEXT(ip + 1, at);
}

}  // namespace engine
