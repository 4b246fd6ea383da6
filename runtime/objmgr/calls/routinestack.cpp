// The routine stack, and the nesting depths at which window events began to run scripts.
#include "engine/engine.h"
#include "engine/runstate.h"
#include "objects/objectparts.h"
#include "objmgr/loader.h"
#include "objmgr/nativecalls.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "shr/decimal.h"
#include "values/assign.h"

namespace {

// Places given to a decimal variable whose declaration names none; init_number rounds its zero to
// this.
constexpr unsigned usual_places = 2;

// Initialises a number that has a cell: a variable has it in its own slot.
void init_number(COB_THIS* session, ob_group* group, expr_stack_slot& slot) {
    value_record& value = slot.value;
    // For a constant the value holds a number to look up in the group, otherwise a pointer or
    // null. It has to be read here, before set_pointer below replaces it with the address of the
    // cell.
    const void* initial = value.kind() == storage_kind::constant
                              ? ob_get_const(session, group, value.as_ulong())
                              : value.pointer<void>();
    bool wide = value.type == type_decimal;
    // A double fills only part of the cell, so the rest is cleared first. Without an initial value
    // the cleared bytes already are the double 0.0; only a decimal needs more work.
    std::memset(slot.cell, 0, sizeof slot.cell);
    if (initial) {
        std::memcpy(slot.cell, initial, wide ? sizeof(shr_dec) : sizeof(double));
    } else if (wide) {
        auto* number = reinterpret_cast<shr_dec*>(slot.cell);
        *number = shr_dec_zero;
        // The zero takes on the declared places: a detail of 4 gives four, no_places gives two.
        shr_dec_round(number, number, value.detail() == no_places ? usual_places : value.detail());
    }
    value.flags = (value.flags & ~(value_flag::storage | value_flag::null)) | 0x0C00;
    // From here on the value points into its own slot, so a slot copied bytewise elsewhere would
    // still refer to the cell of the old one.
    value.set_pointer(slot.cell);
}

bool is_own_variable(const ob_lookup_entry& entry) {
    return entry.is_declared() && entry.reference_kind() == 0;
}

void init_variable(COB_THIS* session, ob_group* group, const ob_lookup_entry& entry, const ob_looksym& table,
                   expr_stack_slot& slot) {
    // Both branches start from the declared value, and init_number reads kind, type and places out
    // of the slot, so the copy comes first.
    slot.value = entry.value;
    if (values::is_number_in_cell(slot.value))
        init_number(session, group, slot);
    else
        objmgr::init_variable(session, table, entry, group, &slot.value);
}

// Parameters that take a reference are excluded, as are values for which a plain copy of the table
// entry is enough. copy_variables and make_variables both ask this, so each variable skipped by
// one is finished by the other.
bool is_made_later(const ob_lookup_entry& entry) {
    return is_own_variable(entry) && !objmgr::starts_as_copy(entry.value);
}

// Variables with constants, cells or objects are made after all others: making objects may run a script.
void copy_variables(const ob_routine_instance* routine, std::uint32_t first, std::uint32_t end) {
    const ob_lookup* names = routine->locals->locals.names;
    for (std::uint32_t i = first; i < end; ++i) {
        const ob_lookup_entry& entry = names->entries[i];
        expr_stack_slot& slot = routine->variables[i];
        slot.value = entry.value;
        slot.group_id = routine->group_id;
        slot.flags = expr_stack_slot::variable;
        // A valid empty value holds the place until make_variables gets there. If an exception
        // stops it earlier, release_variable sees zero bits in the remaining slots and leaves them
        // alone.
        if (is_made_later(entry))
            slot.value = {0, value_word::heap | value_flag::null | value_flag::declared, type_void};
    }
}

// Second pass over the same range as copy_variables. It stops at the first exception that was not
// pending on entry; later variables keep their empty placeholders. The routine must already be
// linked into the call stack, since scripts run from here open routines above it.
void make_variables(COB_THIS* session, const ob_routine_instance* routine, std::uint32_t first,
                    std::uint32_t end) {
    const ob_looksym& table = routine->locals->locals;
    ob_group* group = nullptr;
    const OB_OBJECT* earlier = session->pending_exception;
    for (std::uint32_t i = first; i < end && !objmgr::has_new_exception(session, earlier); ++i) {
        const ob_lookup_entry& entry = table.names->entries[i];
        if (!is_made_later(entry)) continue;
        // Looked up once, and only if some variable needs it; many routines have plain variables
        // alone.
        if (!group) group = find_group(session, routine->group_id);
        init_variable(session, group, entry, table, routine->variables[i]);
    }
}

// Covers the arguments too, since they are the first variables of the routine.
void release_variables(COB_THIS* session, ob_routine_instance* routine) {
    for (std::uint32_t i = 0; i < routine->variable_count; ++i)
        objmgr::release_variable(session, routine->variables[i]);
}

const ob_event_nesting* innermost_event(const COB_THIS* session) {
    // The count may exceed the capacity: with 10 events counted and room for 8, entry 7 stands for
    // the last three.
    std::uint32_t count = std::min(session->event_nesting_count, session->event_nesting_capacity);
    return count ? &session->event_nesting_stack[count - 1] : nullptr;
}

}  // namespace

// A value that is borrowed read-only may still own its hold of an object or its number. A packet belongs to
// the caller, unless it came with an operand that owned it.
void objmgr::release_variable(COB_THIS* session, expr_stack_slot& slot) {
    // Zero bits mean that nothing is held, as in placeholders and slots already released.
    if (!slot.value.bits) return;
    if (slot.value.is_packet()) {
        if (slot.flags & expr_stack_slot::owns_packet) rtReferenceArgFree(session, &slot.value);
    } else if (slot.value.kind() == storage_kind::heap || slot.value.is_array()) {
        ot_free_out_node(session, &slot.value);
        slot.value.bits = 0;  // or a later destructor could hand over borrowed data to this slot
    }
}

// Counterpart of the increment in push_routine. Level 0 is reached when no routine is left, or
// when the depth is back where the innermost event began: an event noted at depth 3 runs its
// script at depth 4, and leaving that script counts as level 0 again.
void objmgr::leave_level(COB_THIS* session) {
    if (session->nesting_depth > 0) --session->nesting_depth;
    if (session->nesting_depth == 0 || ob_is_current_event_nesting(session)) rt_hit_level_0(session);
}

// Turns the topmost operands into the first variables of a new routine without moving them. With 2
// arguments and 5 variables, slots 0 and 1 are the arguments, slots 2 to 4 are filled here, and
// the instance itself lies behind slot 4, followed by the routine's operands. Returns null, with
// nothing changed on the stacks, when there is no room. An exception from a variable's constructor
// still returns the instance, so callers must check for it and close the routine.
ob_routine_instance* objmgr::push_routine(COB_THIS* session, ob_routine* routine, const routine_names& names,
                                          std::uint32_t arguments) {
    shr::trace_scope trace(session->trace, trace::general, "ob_push_routine");
    trace_line(session, trace::general, "Pushing Group_id = %d, Class_id = %04x, Mod_id = %d\n",
               std::uint32_t{names.group_id}, std::uint32_t{names.class_id},
               std::uint32_t{names.routine_index});
    std::uint32_t variables = routine->locals.names ? routine->locals.names->count : 0;
    if (!has_room(session, variables + ob_routine_instance::link_slots)) return nullptr;

    expr_stack_slot* first = session->expr_stack_top - arguments;
    auto* pushed = new (first + variables) ob_routine_instance{};
    pushed->locals = routine;
    pushed->variables = first;
    pushed->below = session->call_stack_list;
    pushed->variable_count = variables;
    pushed->group_id = names.group_id;
    pushed->class_id = names.class_id;
    pushed->routine_index = names.routine_index;
    pushed->argument_count = static_cast<std::uint16_t>(names.argument_count);
    pushed->call_kind = static_cast<std::uint16_t>(names.call_kind);
    pushed->caller_class = session->running_class_handle;
    pushed->code = session->current_routine;
    // Distance of the caller's position from the start of its code, doubled: 10 units in gives 20.
    // Without a calling script it stays 0 and the routine's own code is entered instead.
    if (pushed->code)
        pushed->caller_place = static_cast<std::uint16_t>((session->pcode_pc - pushed->code->code) * 2);
    if (!pushed->code) pushed->code = routine->pcode;
    pushed->object = session->current_object;
    pushed->debugger_line = session->run->debug_last_line;
    pushed->trace_line = session->run->trace_last_line;
    copy_variables(pushed, arguments, variables);
    // The top must lie above the instance before any script can run, or that script's operands
    // would overwrite it.
    session->expr_stack_top = pushed->operands();
    session->call_stack_list = session->current_routine_instance = pushed;
    // Needs the links, variables and argument count set above, and must precede make_variables: a
    // constructor's script may replace data that the caller's operands still borrow.
    note_shared_operands(session, pushed);
    ++session->nesting_depth;
    make_variables(session, pushed, arguments, variables);
    return pushed;
}

// Overwrites the slot without releasing it, so it must not hold anything that has to be freed.
void objmgr::init_parameter(COB_THIS* session, const ob_routine_instance* routine, std::uint32_t index) {
    copy_variables(routine, index, index + 1);
    make_variables(session, routine, index, index + 1);
}

// Passes 0 as the number of operands to take over, so every variable, parameters included, starts
// from the table; argument_count is merely recorded. The subpool is ignored.
ob_routine* ob_push_routine(COB_THIS* session, ob_routine* routine, shr_subpool, std::uint16_t group_id,
                            std::uint16_t class_id, std::uint16_t routine_index, std::uint32_t call_kind,
                            std::uint32_t argument_count) {
    const objmgr::routine_names names{group_id, class_id, routine_index, call_kind, argument_count};
    return objmgr::push_routine(session, routine, names, 0) ? routine : nullptr;
}

ob_routine* ob_pop_routine(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::general, "ob_pop_routine");
    if (ob_routine_instance* popped = session->call_stack_list) {
        trace_line(session, trace::general, "Popping Group_id = %d, Class_id = %04x, Mod_id = %d\n",
                   std::uint32_t{popped->group_id}, std::uint32_t{popped->class_id},
                   std::uint32_t{popped->routine_index});
        // Ends exactly one routine. The trace line comes first because it reads the instance.
        objmgr::end_routines(session, popped->below);
    }
    session->current_routine_instance = session->call_stack_list;
    // The debugger gets the depth of the routine that ended, so this precedes leave_level.
    if (session->debugger) [[unlikely]]
        rt_watchpoints_routine_exit(session, session->nesting_depth);
    objmgr::leave_level(session);
    return session->call_stack_list ? session->call_stack_list->locals : nullptr;
}

// The flag decides how to free: a packet goes as a whole, other values through their node.
// Clearing the slot afterwards keeps a second release from finding the same data.
void objmgr::release_owned(COB_THIS* session, expr_stack_slot& operand) {
    if (operand.flags & expr_stack_slot::owns_packet)
        rtReferenceArgFree(session, &operand.value);
    else
        ot_free_out_node(session, &operand.value);
    operand.value.bits = 0;
    operand.flags = 0;
}

// The top is lowered before each release, so an operand is already off the stack while its data is
// freed. Does nothing if the top is not above the given slot.
void objmgr::cut_stack(COB_THIS* session, expr_stack_slot* top) {
    while (session->expr_stack_top > top) release_operand(session, *--session->expr_stack_top);
}

// Ends routines from the innermost outwards until `last` is the innermost; `last` itself stays. It
// must be in the list, or null to end them all.
void objmgr::end_routines(COB_THIS* session, const ob_routine_instance* last) {
    while (session->call_stack_list != last) {
        ob_routine_instance* ended = session->call_stack_list;
        // The order matters: operands lie above the instance and go first, then the variables,
        // while the top still protects the instance. Arrays left to arguments are freed after the
        // arguments that refer to their items. Only then does the top drop to the first variable,
        // which removes the arguments as well.
        cut_stack(session, ended->operands());
        release_variables(session, ended);
        forget_shared_operands(session, ended);
        session->expr_stack_top = ended->variables;
        session->call_stack_list = ended->below;
    }
    session->current_routine_instance = session->call_stack_list;
}

void objmgr::clear_stacks(COB_THIS* session) {
    end_routines(session, nullptr);
    // Operands pushed before the first routine belong to none and are left over by end_routines.
    cut_stack(session, session->expr_stack_base);
}

// Goes from the routine's name to its prototype, from there to the script, pushes the arguments
// and opens the routine on them. Returns 0 if a step fails; after success ob_close_routine_inst
// has to follow.
std::uint32_t ob_open_routine_inst(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                   std::uint16_t routine_index, value_record* arguments, std::uint32_t count,
                                   std::uint32_t call_kind) {
    const ob_lookup_entry* name = record->prototype_names.entry(routine_index);
    // The value of the name is an index into the prototypes, so it is checked against their count
    // before use.
    if (!name || !record->ext || name->value.as_uint() >= record->ext->prototype_count) return 0;
    std::uint32_t inherited;
    std::uint16_t routine_id = record->prototypes[name->value.as_uint()].routine_id;
    ob_routine* routine = ob_fetch_routine(record, routine_id, &inherited);
    if (!routine || !objmgr::push_arguments(session, arguments, count, group->id)) return 0;
    return objmgr::open_routine(
        session, routine, {group->id, record->header->class_id, routine_index, call_kind, count}, count);
}

void ob_close_routine_inst(COB_THIS* session) { ob_pop_routine(session); }

// When the stack of events is full, further ones are only counted, and treated as part of the last one.
void ob_push_event_nesting(COB_THIS* session) {
    objmgr::has_room(session, 1);
    std::uint32_t index = session->event_nesting_count++;
    if (index < session->event_nesting_capacity)
        session->event_nesting_stack[index] = {
            session->nesting_depth,
            static_cast<std::uint32_t>(session->expr_stack_top - session->expr_stack_base)};
}

void ob_pop_event_nesting(COB_THIS* session) {
    // With 3 events counted and room for 2, the first pop only lowers the count and entry 1 stays
    // the innermost.
    if (session->event_nesting_count) --session->event_nesting_count;
}

// True while no routine is open beyond those that were open when the innermost event began; false
// without an event.
ob_flag ob_is_current_event_nesting(COB_THIS* session) {
    const ob_event_nesting* event = innermost_event(session);
    return event && event->depth == session->nesting_depth;
}
