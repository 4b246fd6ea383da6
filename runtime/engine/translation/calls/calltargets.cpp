/*
 * Turns the class, slot and argument count of a call into a call_target, which tells callers which
 * way into the routine is open, and keeps it in a table of the session, so that a later call with
 * the same three values finds it again. The other lookups first work out the class and then go
 * through find_target, where describe judges the routine once. Destroy events have a second,
 * smaller table hashed by class alone in front of that. What depends on the operands of one
 * particular call is not remembered: fit checks it on the stack.
 */
#include "calltargets.h"

#include "../translations.h"
#include "objmgr/activities.h"
#include "objmgr/classes.h"
#include "objmgr/prototypes.h"
#include "objmgr/variables.h"
#include "shr/text.h"
#include "systemtypes/functions.h"
#include "variablesteps.h"

// Clears the table first, so `all` must not be a view of it. A place counts as taken by its
// target, hence entries without a target would go unnoticed. After a collision the later class
// stays and the earlier one is missing until it is added again.
bool called_classes::place(std::span<const entry> all) {
    entries = {};
    bool are_apart = true;
    for (const entry& each : all) {
        are_apart &= !at(each.runtime_class).target;
        at(each.runtime_class) = each;
    }
    return are_apart;
}

// The entries are copied out because place empties the table. With up to 16 classes the factor
// changes until all lie apart, at most 999 times; with more, `tries` starts at 1000, so that place
// runs once and the factor stays.
void called_classes::add(const entry& added) {
    constexpr std::size_t most_apart = 16;  // more classes may collide, and are then looked up each time
    constexpr int most_tries = 1000;
    std::vector<entry> all;
    std::ranges::copy_if(entries, std::back_inserter(all), [](const entry& each) { return each.target; });
    all.push_back(added);
    // place runs before the limit is tested, so the loop ends right after a filling and the table
    // matches the factor. Multiplying by 5 keeps the factor odd, so distinct 32-bit addresses
    // still have distinct products before the top six bits are taken.
    for (int tries = all.size() > most_apart ? most_tries : 1; !place(all) && tries < most_tries; ++tries)
        factor *= 5;
}

namespace engine {

namespace {

// The application's close event is left to the exact loop, since a stop request follows it.
bool may_close(COB_THIS* session, const ob_called_routine& routine) {
    return routine.prototype().is_event() && routine.handle() == session->appl_class &&
           shr_text_compare_no_case(objmgr::plain_name(routine.group, routine.prototype()), u"close") == 0;
}

call_target describe(COB_THIS* session, const ob_called_routine& routine, std::uint32_t arguments) {
    const ob_prototype& prototype = routine.prototype();
    // Starts as a target without code, which sends the call through the exact loop. The early
    // returns below rely on this.
    call_target target{routine, nullptr, nullptr, false, false, 0, nullptr};
    bool is_script = prototype.kind() == routine_script || prototype.kind() == routine_global_reference;
    if (!is_script || may_close(session, routine)) return target;
    std::uint32_t inherited;
    if (prototype.routine_id != no_index)
        target.body = ob_fetch_routine(routine.record, prototype.routine_id, &inherited);
    bool has_all_arguments = prototype.argument_count() == arguments;
    // Calls that are reported, such as to a trace, need complete frames.
    const bool is_quiet = !is_told(session, activity::routine);
    target.is_empty = !target.body && prototype.is_event() && has_all_arguments && is_quiet;
    if (!target.body) return target;
    rt_translation* code =
        translation_for(session, target.body, routine.group, routine.record->header->class_id,
                        prototype.module_index, prototype.argument_count());
    if (!code) return target;
    // Frames copy the kind from the translation when they are completed, and reports of calls take
    // the slot from it, so both must be set before the code runs.
    code->call_kind = prototype.is_event() ? 2 : 1;
    code->slot = prototype.slot;
    target.code = code;
    // The arguments become the routine's first variables where they lie, so a light call must
    // bring exactly as many as there are parameters; none can be added or dropped later.
    target.is_light = has_all_arguments && target.code->parameters == arguments && is_quiet;
    // The arguments are counted among the variables: with 2 arguments and 5 variables in all, the
    // frame begins 5 slots behind the first argument, leaving 3 for the others.
    target.frame_distance = static_cast<std::int32_t>(target.code->variable_count * sizeof(expr_stack_slot));
    target.start = code->start();
    return target;
}

// Packets go only with packets, and this is settled first; after that a parameter of type any
// takes whatever comes. The rest need the same type, or two classes, and the same choice of array
// or single value.
bool fits(const value_record& declared, const expr_stack_slot& argument) {
    const value_record& given = argument.value;
    passing passed = passing_of(declared);
    if ((passed == passing::packet) != given.is_packet()) return false;
    if (passed == passing::packet || passed == passing::any) return true;
    bool is_alike =
        declared.type == given.type || (is_class_type(declared.type) && is_class_type(given.type));
    // Data that the operand neither owns nor passes by reference still belongs to someone else.
    // The routine would take it over as its variable, so it has to be copied first.
    bool needs_copy =
        objmgr::has_data(given) && !(argument.flags & expr_stack_slot::owns_value) && !given.reference_mode();
    return passed != passing::converted && is_alike && declared.is_array() == given.is_array() && !needs_copy;
}

}  // namespace

const call_target* find_target(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot,
                               std::uint32_t arguments) try {
    // The target is allocated by itself, so its address doesn't depend on where the table keeps
    // its entries, and instructions can hold on to it. When no routine is found the entry stays
    // null, and the next call searches again.
    std::unique_ptr<call_target>& known = targets_of(session)[{runtime_class, slot, arguments}];
    if (!known)
        if (ob_called_routine routine = objmgr::find_routine(session, runtime_class, slot))
            known = std::make_unique<call_target>(describe(session, routine, arguments));
    return known.get();
} catch (const std::bad_alloc&) {
    return nullptr;
}

const call_target* find_destroy_event(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class) try {
    called_classes& known = session->translations->destroy_events;
    const called_classes::entry& last = known.at(runtime_class);
    // Another class can hash to the same place, so the class itself is compared before the target
    // is believed.
    if (last.runtime_class == runtime_class) return last.target;
    const call_target* found = find_target(session, runtime_class, system_type::kernobject::slot::destroy, 0);
    // A refusal is not added to the table, so such a class comes through find_target each time.
    // Whatever the table holds is therefore light and returns nothing.
    if (!found || !found->is_light || found->routine.prototype().return_type != type_void) return nullptr;
    known.add({runtime_class, found});
    return found;
} catch (const std::bad_alloc&) {
    return nullptr;
}

static const call_target* find_in_group(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                        std::uint16_t slot, std::uint32_t arguments) {
    const OB_RUNTIME_CLASS* runtime_class = ob_get_runtime_class(session, group, class_id);
    return runtime_class ? find_target(session, runtime_class, slot, arguments) : nullptr;
}

const call_target* find_in_class(COB_THIS* session, const rt_translation& caller, std::uint16_t class_id,
                                 std::uint16_t slot, std::int32_t arguments) {
    return find_in_group(session, caller.group, class_id, slot, static_cast<std::uint32_t>(arguments));
}

const call_target* find_named_function(COB_THIS* session, const rt_translation& caller,
                                       const rt_instruction* call) {
    const std::uint16_t* words = caller.code->code + call->pc;
    // The first opcode has two words behind it, so words[3] is the next opcode and words[4] the
    // first word of that one, the slot.
    std::uint16_t index = words[1], slot = words[1 + 2 + 1];
    ob_group* group = caller.group;
    ob_class_entry* record = ob_get_class_entry(session, &group, caller.class_id);
    // Group, record and index are passed by address, and the search goes on with what the call
    // leaves in them, not with the caller's own class.
    if (!record || !ob_func_indirect(session, &group, &record, &index)) return nullptr;
    return find_in_group(session, group, record->header->class_id, slot, static_cast<std::uint32_t>(call->a));
}

const call_target* find_system_function(COB_THIS* session, std::uint16_t slot, std::uint32_t arguments) {
    constexpr ob_class_id functions = system_type::systemfunctions::id;
    ob_group* group = session->system_typedef_group;
    return ob_get_class_entry(session, &group, functions)
               ? find_in_group(session, group, functions, slot, arguments)
               : nullptr;
}

// The arguments are prepared before they are compared, so the types checked are those the routine
// would get. With 2 parameters, the first is compared with the operand two below the top of the
// stack and the second with the one right below it. `body` can be used because a light target has
// one.
bool fit(COB_THIS* session, const call_target& target) {
    if (!target.is_light) return false;
    std::uint32_t count = target.code->parameters;
    if (!objmgr::prepare_arguments(session, target.routine, count, false)) return false;
    for (std::uint32_t i = 0; i < count; ++i)
        if (!fits(target.body->locals.entry(i)->value, (session->expr_stack_top - count)[i])) return false;
    return true;
}

}  // namespace engine
