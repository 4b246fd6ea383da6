// Opcodes that push constants, variables and objects.
//
// Variables have five sources, each in seven forms: as the record stands, as a double, longlong or decimal in
// the operand's own cell, what an any variable holds, as an lvalue, and as a reference packet.
#include "engine/errornumbers.h"
#include "objmgr/classes.h"
#include "objmgr/variables.h"
#include "operands.h"
#include "systemtypes/functions.h"
#include "values/assign.h"

namespace {

using namespace engine;

constexpr ob_class_id system_functions = system_type::systemfunctions::id;

// A variable's record, null if there is none, and the group that its class id belongs to.
struct place {
    value_record* record;
    std::uint16_t group_id;
};

enum class source { local_var, shared_var, local_globref, local_argref, shared_globref };
enum class form { plain, others };

place found_in(value_record* record, const ob_group* group) { return {record, group ? group->id : no_index}; }

// For tools that look at code without running a program, references to other groups stay unresolved.
[[gnu::noinline, gnu::cold]] place find_unlinked(COB_THIS* session, source from, form wanted,
                                                 std::uint16_t index) {
    ob_group* group = session->current_group;
    value_record* record;
    if (from == source::shared_globref || (from == source::local_globref && wanted == form::plain))
        record = ob_get_unupdated_global_var(session, &group, index);
    else if (from == source::shared_var)
        record = ob_get_shared_var_of_group(session, &group, index);
    else
        record = ob_get_shared_var_of_obinst(session, &group, index);
    return found_in(record, group);
}

template <source from, form wanted>
inline place find(COB_THIS* session, std::uint16_t index) {
    if (session->run_mode == mode_minimal) [[unlikely]]
        return find_unlinked(session, from, wanted, index);
    if constexpr (from == source::local_var) {
        const ob_routine_instance* routine = session->current_routine_instance;
        return {routine->variable(index), routine->group_id};
    } else if constexpr (from == source::shared_var) {
        std::uint16_t group_id = current_group_id(session);
        ob_lookup_entry* entry = session->group_table[group_id].shared_variables->entry(index);
        return {entry ? &entry->value : nullptr, group_id};
    } else if constexpr (from == source::local_argref) {
        std::uint16_t group_id = no_index;
        value_record* record = ob_get_local_var_lvalue(session, &group_id, index);
        return {record, group_id};
    } else {
        ob_group* group = session->current_group;
        value_record* record = ob_global_indirect(session, &group, &index);
        return found_in(record, group);
    }
}

// Pushes a null for a missing variable: a finally block goes on after the error, and needs the operand.
[[gnu::cold]] std::int32_t push_missing(COB_THIS* session, std::uint16_t type = type_void) {
    push_null(session, type, no_index);
    return stop;
}

template <source from>
inline std::int32_t push_plain(COB_THIS* session, std::uint16_t index) {
    place variable = find<from, form::plain>(session, index);
    if (!variable.record) return push_missing(session);
    push_value(session, *variable.record, variable.group_id);
    return go_on;
}

template <source from, std::uint16_t type>
inline std::int32_t push_as(COB_THIS* session, std::uint16_t index) {
    place variable = find<from, form::others>(session, index);
    if (!variable.record) return push_missing(session, type);
    push_number<type>(session, *variable.record);
    return go_on;
}

template <source from>
inline std::int32_t push_held(COB_THIS* session, std::uint16_t index) {
    place variable = find<from, form::others>(session, index);
    if (!variable.record) return push_missing(session);
    push_any(session, *variable.record, variable.group_id);
    return go_on;
}

void push_packet(COB_THIS* session, const ot_refpak* packet, std::uint16_t owner) {
    put_reference(push(session), packet, owner);
}

// A by-reference argument brings the packet that its caller made.
std::int32_t push_argument_packet(COB_THIS* session, std::uint16_t index) {
    const value_record* argument = session->current_routine_instance->variable(index);
    if (!argument->is_packet() || !argument->bits) return push_missing(session);
    push_packet(session, argument->pointer<ot_refpak>(), 0);
    return go_on;
}

template <source from>
inline std::int32_t push_lvalue(COB_THIS* session, std::uint16_t index) {
    if (from == source::local_argref && session->run_mode != mode_minimal)
        return push_argument_packet(session, index);
    place variable = find<from, form::others>(session, index);
    if (!variable.record) return push_missing(session);
    expr_stack_slot& slot = push(session);
    slot.value = {reinterpret_cast<std::uint64_t>(variable.record), variable.record->flags,
                  variable.record->type};
    slot.group_id = variable.group_id;
    slot.flags = expr_stack_slot::holds_address;
    return go_on;
}

template <source from>
inline std::int32_t push_reference(COB_THIS* session, std::uint16_t index) {
    if (from == source::local_argref && session->run_mode != mode_minimal)
        return push_argument_packet(session, index);
    place variable = find<from, form::others>(session, index);
    if (!variable.record) return push_missing(session);
    bool global = from == source::local_globref || from == source::shared_globref;
    const ot_refpak* packet = ot_build_simple_refpak(session, variable.record,
                                                     global ? variable.group_id : current_group_id(session));
    if (!packet) return push_missing(session);
    push_packet(session, packet, expr_stack_slot::owns_packet);
    return go_on;
}

// The constant is copied into the operand's cell.
template <std::uint16_t type>
std::int32_t push_constant(COB_THIS* session, const std::uint16_t* ip) {
    numbers::number<type> value;
    std::memcpy(&value, constant(session, wide(ip + 1)), sizeof value);
    numbers::put<type>(push(session), value);
    return go_on;
}

// The operand borrows the constant.
std::int32_t push_constant_address(COB_THIS* session, const std::uint16_t* ip, std::uint16_t type) {
    void* address = constant(session, wide(ip + 1));
    push(session).value = {reinterpret_cast<std::uint64_t>(address), value_word::heap, type};
    return go_on;
}

std::int32_t push_inline(COB_THIS* session, std::uint64_t bits, std::uint16_t flags, std::uint16_t type) {
    push(session).value = {bits, flags, type};
    return go_on;
}

void push_instance(COB_THIS* session, OB_OBJECT* object) {
    ob_group* group = nullptr;
    auto class_id = static_cast<std::uint16_t>(ob_get_obinst_class_id(session, object, &group));
    push_object(session, object, class_id, group ? group->id : no_index);
}

}  // namespace

#define PUSH_VARIABLE(from)                                                                         \
    OPCODE(push_##from) { return push_plain<source::from>(session, ip[1]); }                        \
    OPCODE(push_##from##_double) { return push_as<source::from, type_double>(session, ip[1]); }     \
    OPCODE(push_##from##_longlong) { return push_as<source::from, type_longlong>(session, ip[1]); } \
    OPCODE(push_##from##_dec) { return push_as<source::from, type_decimal>(session, ip[1]); }       \
    OPCODE(push_##from##_any) { return push_held<source::from>(session, ip[1]); }                   \
    OPCODE(push_##from##_lv) { return push_lvalue<source::from>(session, ip[1]); }                  \
    OPCODE(push_##from##_rp) { return push_reference<source::from>(session, ip[1]); }

PUSH_VARIABLE(local_var)
PUSH_VARIABLE(shared_var)
PUSH_VARIABLE(local_globref)
PUSH_VARIABLE(local_argref)
PUSH_VARIABLE(shared_globref)

OPCODE(push_const_int) { return push_inline(session, ip[1], value_word::inline16, type_int); }
OPCODE(push_const_uint) { return push_inline(session, ip[1], value_word::inline16, type_uint); }
OPCODE(push_const_byte) { return push_inline(session, ip[1] & 0xFF, value_word::inline16, type_byte); }
OPCODE(push_const_bool) { return push_inline(session, ip[1], value_word::inline16, type_boolean); }
OPCODE(push_const_long) { return push_inline(session, wide(ip + 1), value_word::inline32, type_long); }
OPCODE(push_const_ulong) { return push_inline(session, wide(ip + 1), value_word::inline32, type_ulong); }
OPCODE(push_const_float) { return push_inline(session, wide(ip + 1), value_word::real, type_real); }
OPCODE(push_const_ref) { return push_inline(session, wide(ip + 1), 0, type_void); }
OPCODE(push_const_double) { return push_constant<type_double>(session, ip); }
OPCODE(push_const_longlong) { return push_constant<type_longlong>(session, ip); }
OPCODE(push_const_dec) { return push_constant<type_decimal>(session, ip); }
OPCODE(push_const_string) { return push_constant_address(session, ip, type_string); }
OPCODE(push_const_date) { return push_constant_address(session, ip, type_date); }
OPCODE(push_const_time) { return push_constant_address(session, ip, type_time); }

OPCODE(push_const_enum) {
    push_inline(session, ip[1], value_word::inline16 | value_flag::enumerated, ip[2]);
    operand(session, 1).group_id =
        is_group_class(ip[2]) ? current_group_id(session) : session->system_typedef_group_id;
    return go_on;
}

OPCODE(push_null) {
    push_null(session, ip[1], current_group_id(session));
    return go_on;
}

OPCODE(push_result) {
    push_result(session, result);
    return go_on;
}

OPCODE(push_this) {
    if (session->current_object)
        push_instance(session, session->current_object);
    else
        push_object(session, nullptr, no_class, no_index);
    return go_on;
}

OPCODE(push_parent) {
    OB_OBJECT* object = session->current_object;
    OB_OBJECT* parent = object ? ob_get_parent_obinst(session, object) : nullptr;
    if (parent)
        push_instance(session, parent);
    else
        push_object(session, nullptr, no_class, no_index);
    return parent ? go_on : fail(session, object ? error::no_parent : error::null_object);
}

OPCODE(push_nth_parent) {
    OB_OBJECT* object = session->current_object;
    for (std::uint16_t steps = ip[1]; object && steps; --steps)
        object = ob_get_parent_obinst(session, object);
    if (object)
        push_instance(session, object);
    else
        push_object(session, nullptr, no_class, no_index);
    return object ? go_on : fail(session, error::null_object);
}

OPCODE(push_primary) {
    OB_OBJECT* object = session->current_object;
    if (object)
        push_instance(session, ob_get_primary_rtinst(session, object));
    else
        push_object(session, nullptr, no_class, no_index);
    return object ? go_on : fail(session, error::null_object);
}

// Pushes the class whose function is called next.
OPCODE(push_func_class) {
    ob_group* group = session->system_typedef_group;
    std::uint16_t class_id = ip[2], index = ip[1];
    ob_class_entry* record = nullptr;
    std::uint32_t found = 1;
    if (class_id == system_functions) {
        record = ob_get_class_entry(session, &group, class_id);
    } else {
        group = ob_group_data_srch(session, group_of(session->running_class_handle));
        record =
            group ? ob_get_class_entry(session, &group, class_of(session->running_class_handle)) : nullptr;
        found = record ? ob_func_indirect(session, &group, &record, &index) : 0;
        class_id = record ? record->header->class_id : no_class;
    }
    expr_stack_slot& slot = push(session);
    // The record is no object: with these flags its uses are not counted.
    slot.value = {reinterpret_cast<std::uint64_t>(record), value_word::inline64, class_id};
    slot.group_id = group ? group->id : no_index;
    return found ? go_on : stop;
}

void ot_push_any_value(COB_THIS* session, const value_record* value, std::uint16_t group_id, std::uint32_t) {
    push_any(session, *value, group_id);
}

void ot_dup_stack_value(COB_THIS* session, std::uint32_t depth) {
    make_owned(session, operand(session, depth));
}
