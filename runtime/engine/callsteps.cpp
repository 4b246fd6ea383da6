// Calls from translated code to translated code. The arguments are the callee's first variables already.
#include "classes.h"
#include "loop.h"
#include "prototypes.h"
#include "steps.h"
#include "transfersteps.h"
#include "translations.h"
#include "variables.h"

namespace engine {

namespace {

// The routine that PUSH_FUNC_CLASS and the call behind it mean, if it is a script with these parameters.
const rt_translation* find_function(COB_THIS* session, const rt_translation& caller,
                                    const std::uint16_t* words, std::uint32_t arguments) {
    std::uint16_t index = words[1], slot = words[1 + 2 + 1];
    ob_group* group = caller.group;
    ob_class_entry* record = ob_get_class_entry(session, &group, caller.class_id);
    if (!record || !ob_func_indirect(session, &group, &record, &index)) return nullptr;
    ob_class_id class_id = record->header->class_id;
    ob_index found = ob_type_vtable_module_srch(session, &group, &class_id, slot);
    if (found == no_index || !group) return nullptr;
    record = ob_get_class_entry(session, &group, class_id);
    const ob_prototype& prototype = record->prototypes[found];
    if (prototype.kind() != routine_script || prototype.argument_count() != arguments) return nullptr;
    std::uint32_t inherited;
    ob_routine* routine = ob_fetch_routine(record, prototype.routine_id, &inherited);
    return routine ? translation_for(session, routine, group, class_id, prototype.module_index, arguments)
                   : nullptr;
}

// Whether the values can be the parameters as they are.
bool fit(const rt_translation& callee, const expr_stack_slot* arguments) {
    for (std::uint32_t i = 0; i < callee.parameters; ++i) {
        const value_record &declared = callee.routine->locals.entry(i)->value, &given = arguments[i].value;
        if (declared.is_array() || given.is_array() || declared.type != given.type ||
            given.reference_mode() || callee.releases)
            return false;
    }
    return true;
}

[[gnu::noinline, gnu::cold]] bool resolve(COB_THIS* session, rt_instruction* call, frame* at) {
    const rt_translation& caller = *translation_of(at);
    const rt_translation* callee =
        find_function(session, caller, caller.code->code + call->pc, static_cast<std::uint32_t>(call->a));
    if (!callee || !fit(*callee, &slot(at, call->c))) return false;
    call->b = call->c + static_cast<std::int32_t>(callee->variable_count * sizeof(expr_stack_slot));
    call->start = callee->start();
    call->run = call_function;
    return true;
}

}  // namespace

// Instructions belong to the session, so they can change when more is known.
position call_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Finding the routine may load groups.
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    if (!resolve(session, call, at)) call->run = call_exactly;
    NEXT(ip, at);
}

position call_function(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip->b));
    if (reinterpret_cast<expr_stack_slot*>(callee) > session->expr_stack_limit) [[unlikely]]
        return bail_out(session, ip, at);
    callee->return_to = at;
    callee->call = ip;
    NEXT(ip->start, callee);
}

// Through the handlers of all opcodes that the call stands for.
position call_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    for (std::int32_t i = 0; i < ip->b; ++i) {
        call_handler(session, session->pcode_pc);
        if (session->pending_exception || session->routine_failed) return {nullptr, at};
    }
    return proceed(session, ip + 1, at);
}

position open_variables(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const auto& code = *static_cast<const rt_translation*>(ip->data);
    expr_stack_slot* to = reinterpret_cast<expr_stack_slot*>(at) - code.initial.size();
    for (const expr_stack_slot& first : code.initial) {
        *to = first;
        if (first.flags & expr_stack_slot::holds_address) to->value.set_pointer(to->cell);
        ++to;
    }
    NEXT(ip + 1, at);
}

}  // namespace engine
