// Opcodes that make arrays from lists of values or from other arrays, and that read the bounds of arrays.
#include "operands.h"
#include "values/arrays.h"

namespace {

using namespace engine;

// Whether the operand holds a number of the items' type that needs no cell.
bool is_same_number(const expr_stack_slot& value, const ob_array& array) {
    constexpr std::uint16_t of_value =
        value_flag::null | value_flag::storage | value_flag::reference_mode | value_flag::array;
    return value.value.type == array.item_type && array.item_type < simple_type_count &&
           array.item_type != type_any && !value.flags &&
           !((value.value.flags ^ array.item_flags) & of_value);
}

// Moves the topmost operands into the array's first items; the last item lies on top.
void fill_items(COB_THIS* session, ob_array* array, std::uint32_t count) {
    for (std::uint32_t i = 0; array && i < count; ++i) {
        expr_stack_slot& value = operand(session, count - i);
        if (array->plain_items && is_same_number(value, *array)) {
            array_item(array, i)->bits = value.value.bits;
            continue;
        }
        make_owned(session, value);
        if (ot_set_lvalue(session, current_group_id(session), array_item(array, i), &value.value, 0) == 1 &&
            !holds_object(value.value))
            give_up(value);
    }
    drop(session, count);
}

// Makes the operand own the array. Without an array the operand becomes null.
void hold_array(expr_stack_slot& slot, ob_array* array) {
    constexpr std::uint16_t is_array = value_flag::array | (value_word::heap & value_flag::storage);
    slot.value.set_pointer(array);
    slot.value.flags =
        static_cast<std::uint16_t>((slot.value.flags & ~(value_flag::storage | value_flag::reference_mode)) |
                                   is_array | (array ? 0 : value_flag::null));
    slot.flags = 0;
    own(slot);
}

std::int32_t push_array(COB_THIS* session, ob_array* array, std::uint16_t type, std::uint16_t item_flags) {
    expr_stack_slot& slot = push(session);
    slot.value = {0, item_flags, type};
    slot.group_id = current_group_id(session);
    hold_array(slot, array);
    return go_on;
}

std::uint32_t item_handle(COB_THIS* session, std::uint16_t type) {
    return class_handle(is_class_type(type) ? current_group_id(session) : no_index, type);
}

// Takes the bounds of all dimensions off the stack. The first dimension's lower bound is on top.
class bounds_operands {
  public:
    bounds_operands(COB_THIS* session, std::uint32_t dimensions, std::uint32_t count) {
        for (std::uint32_t i = 0; i < dimensions; ++i) {
            bounds_.push_back({operand(session, 1).value.as_long(), operand(session, 2).value.as_long()});
            drop_numbers(session, 2);
        }
        if (bounds_.empty()) bounds_.push_back({1, static_cast<std::int32_t>(count)});
    }
    std::uint32_t dimensions() const { return static_cast<std::uint32_t>(bounds_.size()); }
    const ob_array_bound* data() const { return bounds_.data(); }

  private:
    std::vector<ob_array_bound> bounds_;
};

// Replaces the topmost operand by the array that `convert` makes of it. The source is freed when the operand
// owned it, or with `free_source`.
template <typename Convert>
std::int32_t transform(COB_THIS* session, bool free_source, Convert convert) {
    expr_stack_slot& slot = operand(session, 1);
    bool null = slot.value.is_null(), owned = slot.flags & expr_stack_slot::owns_value || free_source;
    ob_array* made = null && !slot.value.bits ? nullptr : convert(&slot.value);
    value_record source = slot.value;
    hold_array(slot, made);
    if (made) slot.value.type = made->item_type;
    if (made && null) ob_remove_array_data(session, made, 1);
    if (owned) ot_free_out_node(session, &source);
    return made || null ? go_on : stop;
}

// Replaces a value of type any, which is used up, by the array that `convert` makes of it.
template <typename Convert>
std::int32_t transform_any(COB_THIS* session, Convert convert) {
    expr_stack_slot& slot = operand(session, 1);
    make_owned(session, slot);
    return compute_any(session, slot, [&] { return transform(session, false, convert); });
}

std::int32_t to_bounded(COB_THIS* session, const std::uint16_t* ip, bool free_source) {
    bounds_operands bounds(session, ip[2], wide(ip + 3));
    return transform(session, free_source, [&](value_record* source) {
        return values::to_bounded(session, source->pointer<ob_array>(), ip[1], wide(ip + 3),
                                  bounds.dimensions(), bounds.data());
    });
}
std::int32_t to_unbounded(COB_THIS* session, const std::uint16_t* ip) {
    return transform(session, false, [&](value_record* source) {
        return values::to_unbounded(session, source->pointer<ob_array>(), ip[1]);
    });
}

struct array_bounds {
    std::int32_t lower, upper;
};
array_bounds bounds_of(const ob_array& array, std::int32_t dimension) {
    if (dimension < 1 || dimension > array.dimensions) return {-1, -1};
    if (array.is_unbounded()) return {1, static_cast<std::int32_t>(array.size())};
    return {array.bounds()[dimension - 1].lower, array.bounds()[dimension - 1].upper};
}

std::int32_t push_bound(COB_THIS* session, const std::uint16_t* ip, std::int32_t array_bounds::*which) {
    std::int32_t dimension = 1;
    bool null = false;
    if (ip[1] == 2) {
        dimension = operand(session, 1).value.as_int();
        null = operand(session, 1).value.is_null();
        drop_numbers(session);
    }
    expr_stack_slot& slot = operand(session, 1);
    null |= slot.value.is_null();
    std::int32_t bound = -1;
    if (slot.value.is_array())
        bound = slot.value.bits ? bounds_of(*slot.value.pointer<ob_array>(), dimension).*which : 0;
    if (slot.value.is_array() && ip[2]) free_value(session, slot);
    numbers::put<type_long>(push(session), bound, null);
    replace_operands(session, 1);
    return go_on;
}

}  // namespace

OPCODE(build_unbounded_arraylist) {
    ob_array* array = ot_array_create_unbounded(session, item_handle(session, ip[1]), ip[2]);
    if (array && !ob_dynarray_grow(session, array->elements(), ip[3], 1)) {
        ob_free_array(session, array);
        array = nullptr;
    }
    fill_items(session, array, ip[3]);
    return push_array(session, array, ip[1], ip[2]);
}

OPCODE(build_bounded_arraylist) {
    std::uint32_t size = wide(ip + 4), given = std::min<std::uint32_t>(ip[3], size);
    ob_array_bound bounds{1, static_cast<std::int32_t>(size)};
    drop(session, ip[3] - given);
    ob_array* array = ot_array_create_bounded(session, size, item_handle(session, ip[1]), ip[2], 1, &bounds);
    fill_items(session, array, given);
    return push_array(session, array, ip[1], ip[2]);
}

OPCODE(transform_bounded_to_bounded) { return to_bounded(session, ip, ip[5]); }
OPCODE(transform_unbounded_to_bounded) { return to_bounded(session, ip, false); }

OPCODE(transform_any_to_bounded) {
    bounds_operands bounds(session, ip[2], wide(ip + 3));
    return transform_any(session, [&](value_record* source) {
        return ot_convert_any_to_bounded(session, source, ip[1], wide(ip + 3), bounds.dimensions(),
                                         bounds.data());
    });
}

OPCODE(transform_bounded_to_unbounded) { return to_unbounded(session, ip); }
OPCODE(transform_unbounded_to_unbounded) { return to_unbounded(session, ip); }

OPCODE(transform_any_to_unbounded) {
    return transform_any(
        session, [&](value_record* source) { return ot_convert_any_to_unbounded(session, source, ip[1]); });
}

OPCODE(lowerbound) { return push_bound(session, ip, &array_bounds::lower); }
OPCODE(upperbound) { return push_bound(session, ip, &array_bounds::upper); }
