// How arguments become parameters.
//
// A caller computes its arguments as the topmost operands. There the routine has its first variables, so most
// arguments stay where they are and only change their flags. Native callers have theirs pushed first.
//
// A parameter owns its data as any variable does. Data that an operand did not own is copied, or stays
// borrowed for a read-only parameter. Arguments beyond the number of the routine's parameters, as lists of
// any length bring them, are dropped.
//
// An extension's method has no variables: its arguments stay operands, and those by value that lie in the
// heap or among the slots become variables for the time of the call.
#include "engine/engine.h"
#include "objects/objectparts.h"
#include "objmgr/nativecalls.h"
#include "objmgr/prototypes.h"
#include "values/assign.h"
#include "values/convert.h"
#include "values/numbers.h"

namespace {

constexpr std::uint16_t own_flags = value_flag::null | value_flag::storage | value_flag::reference_mode;

// Whether the value needs no conversion, rounding or resizing.
bool is_as_declared(const value_record& declared, const value_record& given) {
    if (declared.is_any()) return true;
    if (declared.is_array() != given.is_array()) return false;
    if (declared.type != given.type && !(is_class_type(declared.type) && is_class_type(given.type)))
        return false;
    if (given.is_null()) return true;
    bool fixed_length = declared.type == type_blob && declared.detail() == 1;
    bool fixed_places = declared.type == type_decimal && declared.detail() != no_places;
    // The items of an array have the decimal places of the variable that they came from.
    bool has_items_to_change = declared.type == type_decimal && given.is_array() && !given.reference_mode();
    return !fixed_length && !fixed_places && !has_items_to_change;
}

void take_flags(const value_record& declared, value_record& value) {
    if (declared.is_any()) {
        value.flags |= value_flag::declared;
        if (value.type == type_decimal) value.flags |= no_places << 1;
        if (value.type == type_blob) value.flags &= ~value_flag::detail;
        return;
    }
    // A null without data may have the storage flags of another type.
    std::uint16_t taken = value.is_null() && !value.bits ? value_flag::null : own_flags;
    value.flags = (declared.flags & ~taken) | (value.flags & taken) | value_flag::declared;
    value.type = declared.type;
}

// Moves a number to the slot's own cell.
void bring_number(COB_THIS* session, expr_stack_slot& slot) {
    slot.value.flags &= ~value_flag::reference_mode;
    if (!slot.value.bits || slot.value.pointer<std::byte>() == slot.cell) return;
    std::uint16_t detail = slot.value.flags & value_flag::detail;
    numbers::visit(slot.value.type, [&](auto type) {
        numbers::put<type>(slot, numbers::get<type>(session, slot.value), slot.value.is_null());
        return 0;
    });
    slot.value.flags |= detail;
}

// Makes the operand a variable in place: it takes over the data and the use of an object.
void take_in_place(COB_THIS* session, const value_record& declared, expr_stack_slot& slot) {
    value_record& value = slot.value;
    if (values::is_number_in_cell(value)) {
        bring_number(session, slot);
    } else if (value.bits && holds_object(value)) {
        auto* object = value.pointer<OB_OBJECT>();
        --object->on_stack.operands;
        ++object->on_stack.variables;
        value.flags &= ~value_flag::reference_mode;
    } else if (objmgr::has_data(value) && !(slot.flags & expr_stack_slot::owns_value) &&
               value.reference_mode() != value_flag::read_only) {
        ot_duplicate_any(session, &value);
    } else if (slot.flags & expr_stack_slot::owns_value) {
        value.flags &= ~value_flag::reference_mode;
    }
    take_flags(declared, value);
    const bool is_lent = value.reference_mode() == value_flag::read_only;
    slot.flags = expr_stack_slot::variable | (is_lent ? slot.flags & expr_stack_slot::shares_value : 0);
}

// `declare` makes a new variable in the argument's slot, which gets the converted value. Meanwhile the given
// value lies in an operand above those of the routine.
template <typename Declare>
std::uint32_t take_converted(COB_THIS* session, expr_stack_slot& slot, std::uint16_t group_id,
                             Declare declare) {
    expr_stack_slot* given = session->expr_stack_top++;
    copy_slot(*given, slot);
    if (objmgr::has_data(given->value) && !(given->flags & expr_stack_slot::owns_value)) {
        ot_duplicate_any(session, &given->value);
        objmgr::own(*given);
    }
    declare();
    std::uint32_t result = ot_set_lvalue(session, group_id, &slot.value, &given->value, 0);
    given->flags = 0;  // the variable has the data
    objmgr::cut_stack(session, given);
    return result;
}

std::uint32_t take_argument(COB_THIS* session, const ob_routine_instance* routine, std::uint32_t index) {
    expr_stack_slot& slot = routine->variables[index];
    const value_record& declared = routine->locals->locals.names->entries[index].value;
    if (slot.value.is_packet()) {
        // The routine shares the variable that the packet refers to.
        slot.value.flags |= value_flag::declared;
        slot.flags = expr_stack_slot::variable | (slot.flags & expr_stack_slot::owns_packet);
        return 1;
    }
    if (!is_as_declared(declared, slot.value))
        return take_converted(session, slot, routine->group_id,
                              [&] { objmgr::init_parameter(session, routine, index); });
    take_in_place(session, declared, slot);
    return 1;
}

// Pushes an argument of a native caller, which keeps its hold of an object. Numbers go to the slot's cell.
void push_argument(COB_THIS* session, value_record& argument, std::uint16_t group_id) {
    expr_stack_slot& slot = *session->expr_stack_top++;
    slot.flags = 0;
    slot.group_id = is_system_class(argument.type) ? session->system_typedef_group_id : group_id;
    slot.value = argument;
    slot.value.flags &= ~value_flag::declared;
    if (argument.is_packet()) return;
    if (values::is_number_in_cell(argument)) {
        bring_number(session, slot);
        ot_free_val_ptr(session, &argument);
        return;
    }
    if (argument.bits && holds_object(argument)) {
        ++argument.pointer<OB_OBJECT>()->on_stack.operands;
        return;
    }
    if (argument.kind() == storage_kind::constant && !argument.is_null())
        ot_duplicate_any(session, &slot.value);
    if (slot.value.reference_mode() == value_flag::read_only || !objmgr::has_data(slot.value)) return;
    slot.flags = expr_stack_slot::owns_value;
    argument.bits = 0;
}

// Returns the initial value of a variable that is declared as the parameter.
value_record declared_as(COB_THIS* session, const ob_group* group, const ob_prototype_argument& parameter) {
    if (parameter.mode() == pass_variable) return objmgr::null_of_type(session, group, type_any, false);
    value_record declared = objmgr::null_of_type(session, group, parameter.type, parameter.is_array());
    if (parameter.type == type_decimal)
        declared.flags =
            (declared.flags & ~value_flag::detail) | (parameter.flags >> 3 << 1 & value_flag::detail);
    return declared;
}

bool is_plain(const value_record& value) {
    return !value.is_array() && value.kind() != storage_kind::heap && value.kind() != storage_kind::constant;
}

}  // namespace

value_record objmgr::null_of_type(COB_THIS* session, const ob_group* group, std::uint16_t type,
                                  bool is_array) {
    if (is_array) {
        const std::uint16_t places = type == type_decimal ? value_flag::detail : 0;
        return {0, static_cast<std::uint16_t>(value_word::array | value_flag::null | places), type};
    }
    if (type == type_any) return {0, value_word::inline32 | value_flag::null | value_flag::takes_any, type};
    const std::uint16_t flags = ot_flags_for_type(session, class_handle(group->id, type));
    return {0, static_cast<std::uint16_t>(flags | value_flag::null), type};
}

bool objmgr::take_native_parameters(COB_THIS* session, const ob_called_routine& routine,
                                    std::uint32_t count) {
    const ob_prototype& prototype = routine.prototype();
    const ob_prototype_argument* parameter = arguments_of(routine.group, prototype);
    const std::uint32_t last = prototype.argument_count() - 1;
    expr_stack_slot* first = session->expr_stack_top - count;
    for (std::uint32_t i = 0; i < count; ++i) {
        expr_stack_slot& slot = first[i];
        const ob_prototype_argument& its = parameter[std::min(i, last)];
        if (its.type != type_any && is_plain(slot.value)) continue;
        if (slot.value.is_packet()) continue;
        if (its.mode() == pass_readonly) {
            if (slot.value.kind() != storage_kind::constant || slot.value.is_array()) continue;
            ot_duplicate_any(session, &slot.value);
            own(slot);
            continue;
        }
        const value_record declared = declared_as(session, routine.group, its);
        if (is_as_declared(declared, slot.value)) {
            take_in_place(session, declared, slot);
            slot.value.flags |= declared.flags & value_flag::takes_any;
        } else if (take_converted(session, slot, routine.group->id, [&] {
                       slot.value = declared;
                       slot.flags = expr_stack_slot::variable;
                   }) != 1) {
            return false;
        }
    }
    return true;
}

void objmgr::drop_native_parameters(COB_THIS* session, std::uint32_t count) {
    for (expr_stack_slot* slot = session->expr_stack_top - count; slot != session->expr_stack_top; ++slot) {
        if (!(slot->flags & expr_stack_slot::variable)) continue;
        release_variable(session, *slot);
        slot->value = {0, value_flag::null, type_void};
        slot->flags = 0;
    }
}

bool objmgr::push_arguments(COB_THIS* session, value_record* arguments, std::uint32_t count,
                            std::uint16_t group_id) {
    if (!has_room(session, count)) return false;
    for (std::uint32_t i = 0; i < count; ++i) push_argument(session, arguments[i], group_id);
    return true;
}

std::uint32_t objmgr::open_routine(COB_THIS* session, ob_routine* routine, const routine_names& names,
                                   std::uint32_t count) {
    std::uint32_t variables = routine->locals.names ? routine->locals.names->count : 0;
    if (std::uint32_t kept = std::min(names.argument_count, variables); count > kept) {
        cut_stack(session, session->expr_stack_top - (count - kept));
        count = kept;
    }
    ob_routine_instance* caller = session->current_routine_instance;
    ob_routine_instance* opened = push_routine(session, routine, names, count);
    if (!opened) {
        cut_stack(session, session->expr_stack_top - count);
        return 0;
    }
    // The references to constants among the arguments are those of the caller's routine.
    session->current_routine_instance = caller;
    std::uint32_t result = 1;
    std::uint32_t taken = 0;
    while (taken < count && result == 1) result = take_argument(session, opened, taken++);
    session->current_routine_instance = opened;
    if (result == 1) return 1;
    while (taken < count) release_operand(session, opened->variables[taken++]);
    ob_pop_routine(session);
    return result;
}
