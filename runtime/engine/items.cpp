// Opcodes that turn subscripts into positions, and take items of arrays. Positions count from 0; 0xFFFFFFFF
// is none.
#include "engine/errornumbers.h"
#include "operands.h"

namespace {

using namespace engine;

constexpr std::uint32_t no_position = 0xFFFFFFFF;

void put_position(expr_stack_slot& slot, std::uint32_t position, bool null = false) {
    numbers::put<type_ulong>(slot, position, null);
}

// Turns a subscript into a position: `partial`, which comes from the subscripts of other dimensions, plus
// `stride` for each step from the lower bound.
std::int32_t find_position(COB_THIS* session, expr_stack_slot& subscript, std::int32_t lower,
                           std::int32_t upper, std::uint32_t stride = 1, std::uint32_t partial = 0) {
    std::int32_t value = subscript.value.as_long();
    bool null = subscript.value.is_null(), inside = value >= lower && value <= upper;
    std::uint32_t steps = static_cast<std::uint32_t>(value) - static_cast<std::uint32_t>(lower);
    put_position(subscript, null || !inside ? no_position : stride * steps + partial);
    if (null) return fail(session, error::null_subscript);
    return inside ? go_on : fail(session, error::boundary_exceeded);
}

// Whether a position past the end is an error, or left to the array: an unbounded one grows.
enum class bounds { grow, check };

// Returns the item that the two topmost operands, array and position, refer to; null when there is none.
// `status` becomes what raising an error returned.
value_record* find_item(COB_THIS* session, bounds check, std::uint32_t null_error, std::int32_t* status) {
    const value_record &array = operand(session, 2).value, &position = operand(session, 1).value;
    *status = go_on;
    if (array.is_null() && null_error) {
        *status =
            null_error == error::null_object ? fail_without_object(session, 2) : fail(session, null_error);
        return nullptr;
    }
    auto* items = array.is_array() ? array.pointer<ob_array>() : nullptr;
    if (array.is_null() || !items || position.is_null() || position.as_ulong() == no_position) return nullptr;
    if (check == bounds::check && position.as_ulong() >= items->size()) {
        *status = fail(session, error::boundary_exceeded);
        return nullptr;
    }
    return array_item(items, position.as_ulong());
}

// Returns the group that the class id of a found item belongs to.
std::uint16_t group_of_item(COB_THIS* session) {
    const expr_stack_slot& array = operand(session, 2);
    return array.value.pointer<ob_array>()->group_of_items(array.group_id);
}

// Pushes a null in place of a missing item.
void push_null_item(COB_THIS* session) {
    const expr_stack_slot& array = operand(session, 2);
    push_null(session, array.value.type, array.group_id);
}

// Gives the item data of its own if the array is owned by its operand, and so ends here.
void keep_item(COB_THIS* session) {
    if (operand(session, 3).flags & expr_stack_slot::owns_value) make_owned(session, operand(session, 1));
}

std::int32_t take_item(COB_THIS* session, bounds check, std::uint32_t null_error) {
    std::int32_t status;
    if (const value_record* item = find_item(session, check, null_error, &status)) {
        push_value(session, *item, group_of_item(session));
        keep_item(session);
    } else {
        push_null_item(session);
    }
    replace_operands(session, 2);
    return status;
}

template <std::uint16_t type>
std::int32_t take_number(COB_THIS* session, bounds check) {
    std::int32_t status;
    if (const value_record* item = find_item(session, check, error::null_object, &status))
        push_number<type>(session, *item);
    else
        numbers::put<type>(push(session), numbers::zero<numbers::number<type>>, true);
    replace_operands(session, 2);
    return status;
}

std::int32_t take_any(COB_THIS* session, bounds check) {
    std::int32_t status;
    if (const value_record* item = find_item(session, check, error::null_object, &status))
        push_any(session, *item, operand(session, 2).group_id);
    else
        push_null_item(session);
    replace_operands(session, 2);
    return status;
}

// Returns the item to assign to; null if there is none, or if the operand owns the array, which ends here.
value_record* find_place(COB_THIS* session, std::uint32_t null_error, std::int32_t* status) {
    value_record* item = find_item(session, bounds::grow, null_error, status);
    return operand(session, 2).flags & expr_stack_slot::owns_value ? nullptr : item;
}

}  // namespace

OPCODE(calc_unbounded_array_bound) {
    return find_position(session, operand(session, 1), 1, std::numeric_limits<std::int32_t>::max());
}

OPCODE(calc_simple_array_bound) {
    return find_position(session, operand(session, 1), 1, static_cast<std::int32_t>(wide(ip + 1)));
}

OPCODE(calc_complex_array_bound) {
    std::int32_t lower = operand(session, 2).value.as_long(), upper = operand(session, 1).value.as_long();
    drop_numbers(session, 2);
    if (!ip[3]) return find_position(session, operand(session, 1), lower, upper, wide(ip + 1));
    expr_stack_slot& partial = operand(session, 2);
    std::uint32_t position = partial.value.as_ulong();
    std::int32_t status = go_on;
    if (!partial.value.is_null() && position != no_position) {
        status = find_position(session, operand(session, 1), lower, upper, wide(ip + 1), position);
        copy_slot(partial, operand(session, 1));
    }
    drop_numbers(session);
    return status;
}

OPCODE(array_bound_info) {
    numbers::put<type_long>(push(session), static_cast<std::int32_t>(wide(ip + 3)));
    numbers::put<type_long>(push(session), static_cast<std::int32_t>(wide(ip + 1)));
    return go_on;
}

OPCODE(index) { return take_item(session, bounds::grow, 0); }
OPCODE(index_double) { return take_number<type_double>(session, bounds::grow); }
OPCODE(index_longlong) { return take_number<type_longlong>(session, bounds::grow); }
OPCODE(index_dec) { return take_number<type_decimal>(session, bounds::grow); }
OPCODE(index_any) { return take_any(session, bounds::grow); }

OPCODE(index_err_chk) { return take_item(session, bounds::check, error::null_object); }
OPCODE(index_err_chk_dbl) { return take_number<type_double>(session, bounds::check); }
OPCODE(index_err_chk_longlong) { return take_number<type_longlong>(session, bounds::check); }
OPCODE(index_err_chk_dec) { return take_number<type_decimal>(session, bounds::check); }
OPCODE(index_err_chk_any) { return take_any(session, bounds::check); }

OPCODE(index_lv) {
    std::int32_t status;
    if (value_record* item = find_place(session, error::not_assignable, &status)) {
        const expr_stack_slot& array = operand(session, 2);
        if (item->type == type_decimal)
            item->flags = static_cast<std::uint16_t>((item->flags & ~value_flag::detail) |
                                                     (array.value.flags & value_flag::detail));
        std::uint16_t group_id = group_of_item(session);
        expr_stack_slot& slot = push(session);
        slot.value = {reinterpret_cast<std::uint64_t>(item), item->flags, item->type};
        slot.group_id = group_id;
        slot.flags = expr_stack_slot::holds_address | expr_stack_slot::item;
    } else {
        push_null_item(session);
    }
    replace_operands(session, 2);
    return status;
}

OPCODE(index_rp) {
    std::int32_t status;
    value_record* item = find_place(session, error::null_object, &status);
    ot_refpak* packet = item ? ot_build_simple_refpak(session, item, group_of_item(session)) : nullptr;
    if (packet) {
        packet->item_index = 1;
        put_reference(push(session), packet, expr_stack_slot::owns_packet);
    } else {
        // If the array could not grow, it has raised an error already.
        if (!session->pending_exception || operand(session, 2).value.is_null())
            fail(session, error::invalid_subscript);
        push_null_item(session);
        status = stop;
    }
    replace_operands(session, 2);
    return status;
}
