// Translating the assignment of numbers and objects.
#include "../steps/objectsteps.h"
#include "../steps/transfersteps.h"
#include "translator.h"

namespace engine {

namespace {

// Returns the type of number that the opcode assigns, or void.
std::uint16_t assigned_number(std::uint16_t opcode) {
    switch (opcode) {
        case op_assign_int:
        case op_assign_enum: return type_int;
        case op_assign_uint: return type_uint;
        case op_assign_byte: return type_byte;
        case op_assign_long: return type_long;
        case op_assign_ulong: return type_ulong;
        case op_assign_longptr: return type_longptr;
        case op_assign_float: return type_real;
        case op_assign_double: return type_double;
        case op_assign_longlong: return type_longlong;
        case op_assign_dec: return type_decimal;
        default: return type_void;
    }
}

// Returns the operation behind an operator such as +=. Null for other opcodes.
const operation_steps* operation_in_place(std::uint16_t opcode) {
#define IN_PLACE(name)                                              \
    case op_incr_##name:                                            \
    case op_addassign_##name: return find_operation(op_add_##name); \
    case op_decr_##name:                                            \
    case op_subassign_##name: return find_operation(op_sub_##name); \
    case op_multassign_##name: return find_operation(op_mult_##name);
    switch (opcode) {
        IN_PLACE(int)
        IN_PLACE(uint)
        IN_PLACE(long)
        IN_PLACE(ulong)
        IN_PLACE(longlong)
        IN_PLACE(double)
        IN_PLACE(dec)
        default: return nullptr;
    }
#undef IN_PLACE
}

std::uint64_t bits_of_one(std::uint16_t type) {
    return type == type_double ? std::bit_cast<std::uint64_t>(1.0) : std::uint64_t{1};
}

}  // namespace

// Returns the place that is assigned to. It has no steps when the handler must assign. The compiler has
// chosen the form: 0 for an address, 1 for a packet that others use, too, 2 for one that is freed then.
translator::access translator::target_of(const operand& lvalue, std::uint16_t form) const {
    switch (lvalue.is) {
        case operand_note::lvalue:
            return form ? access{} : access{&steps_of(place_kind::variable), lvalue.place};
        case operand_note::item:
        case operand_note::field:
        case operand_note::unmade: return form == lvalue.form ? lvalue.target : access{};
        case operand_note::whole:
            if (form > 1) return form == lvalue.form ? lvalue.target : access{};
            return {&steps_of(form ? place_kind::referent_variable : place_kind::address), lvalue.place};
        default: return {};
    }
}

// Loads an item's array into the operand's slot, for the next step alone: other code may need the slot.
void translator::fetch_array(const operand& lvalue) {
    if (lvalue.is == operand_note::item && lvalue.holder.steps)
        emit(lvalue.holder.steps->load[as_inline], lvalue.holder, lvalue.target.a);
}

// Drops the test that the field's object exists, if nothing was computed since: the assigning step tests it.
void translator::begin_assignment(const operand& lvalue) {
    fetch_array(lvalue);
    if (lvalue.is == operand_note::field && is_last_made(lvalue)) out_.instructions.pop_back();
}

// `behind` is the word behind the assignment.
void translator::end_assignment(std::size_t operands, std::uint32_t behind) {
    const operand lvalue = top(operands);
    stack_.resize(stack_.size() - operands);
    restart_ = {};
    if (!is_packed(lvalue)) return;
    emit_behind(release_packet, lvalue.place);
    out_.instructions.back().pc = static_cast<std::uint16_t>(behind);
}

bool translator::translate_assignment(const std::uint16_t* words) {
    if (*words == op_assign_obinst || *words == op_assign_ancestor) return assign_object(words);
    if (*words == op_assign_array) return assign_array(words[1]);
    const operation_steps* operation = operation_in_place(*words);
    std::uint16_t type = operation ? operation->type : assigned_number(*words);
    bool by_one = opcode_details[*words].family == opcode_family::step;
    std::size_t taken = by_one ? 1 : 2;
    // While an item is still to be found, nothing else is assigned: that could not be done again.
    if (!type || (by_one && type == type_decimal) || (restart_.is_set && stack_.size() > taken)) return false;
    access to = target_of(top(taken), words[1]);
    if (!to.steps) return false;
    std::int32_t variable = top(taken).is == operand_note::lvalue ? variable_at(to.a) : -1;
    auto index = static_cast<std::uint16_t>(variable);
    const unsigned places = top(taken).places;
    if (!operation && places != no_places) merge_rounding(top(), rounding::rounded, places);
    if (variable >= 0)
        save_uses(index, taken);
    else
        protect(taken);
    begin_assignment(top(taken));
    if (by_one) push_constant(bits_of_one(type), type, flags_of_number(type));
    need_value(top());
    if (variable >= 0 && top().may_be_null()) may_be_null(index);
    const bool is_decimal = type == type_decimal;
    const bool is_in_slot =
        variable >= 0 && lies_in_slot(index) && !(is_decimal && variables_[index].nullable);
    if (operation && is_in_slot)
        compute_in_place(index, *operation);
    else if (operation)
        compute_at(to, *operation, places);
    else if (is_in_slot)
        is_decimal ? assign_decimal(index) : assign(index);
    else
        store(to, top(), type);
    end_assignment(2, next_);
    return true;
}

void translator::store(const access& to, operand value, std::uint16_t type) {
    if (value.is == operand_note::constant && !value.may_be_null() && !lies_in_cell(type) &&
        type != type_longptr)
        return emit(to.steps->store_constant, to, static_cast<std::int32_t>(value.bits));
    if (lies_in_cell(type)) need_flags(value);
    step* run = type == type_decimal  ? to.steps->store_decimal
                : lies_in_cell(type)  ? to.steps->store_cell
                : value.may_be_null() ? to.steps->store
                                      : to.steps->store_plain;
    emit(run, to, read(value, stack_.size() - 1));
}

// Computes in the slot above the operands: it takes the present value, and then the new one.
void translator::compute_at(const access& place, const operation_steps& steps, unsigned places) {
    operand value = top();
    bool is_value = out_.expects_values && !value.may_be_null();
    if (!is_value) need_flags(value);
    read(value, stack_.size() - 1);
    emit(loads_of(*place.steps)[steps.type == type_double     ? as_double
                                : steps.type == type_longlong ? as_longlong
                                : steps.type == type_decimal  ? as_decimal
                                                              : as_inline],
         place, next_place());
    emit(steps.run[from_slot][is_value ? marked : nullable], next_place(), value.place, next_place());
    if (is_value && places != no_places && steps.type == type_decimal) {
        rt_instruction& made = out_.instructions.back();
        made.run = merged_with_rounding(made, rounding::rounded, places)->marked;
    }
    operand result = whole_at(stack_.size());
    if (is_value) result.flags = flags_of_number(steps.type);
    store(place, result, steps.type);
}

// Pushes the value of a variable between its address and the computed operand, which moves up.
bool translator::read_target() {
    if (stack_.size() < 2 || top(2).is != operand_note::lvalue) return false;
    const auto variable = static_cast<std::uint16_t>(variable_at(top(2).place));
    const std::size_t index = stack_.size() - 1;
    if (top().place == own_place(index) && top().is != operand_note::constant) {
        const std::uint16_t type = top().type, flags = top().flags;
        place(index);
        pop();
        emit(move_whole, own_place(index), 0, own_place(index + 1));
        push(whole_at(index + 1));
        top().type = type;
        top().flags = flags;
    }
    const operand computed = pop();
    if (variables_[variable].type == type_any)
        push_held(place_of(variable));
    else
        push_variable(variable);
    push(computed);
    return true;
}

void translator::compute_in_place(std::uint16_t target, const operation_steps& steps) {
    operand value = top();
    bool is_plain = !variables_[target].nullable;
    if (!is_plain) need_flags(value);
    operand_form form =
        value.is == operand_note::constant && !value.may_be_null() ? from_instruction : from_slot;
    if (form == from_slot) read(value, stack_.size() - 1);
    emit(steps.run[form][is_plain], place_of(target), value.place, place_of(target), value.bits);
    if (const unsigned places = places_of(target); places != no_places) {
        rt_instruction& made = out_.instructions.back();
        made.run = merged_with_rounding(made, rounding::rounded, places)->plain;
    }
}

// Returns the decimal places that the variable is declared with.
unsigned translator::places_of(std::uint16_t variable) const {
    const auto& declared = variables_[variable];
    return declared.type == type_decimal ? value_record{0, declared.flags, type_decimal}.detail() : no_places;
}

void translator::assign_decimal(std::uint16_t target) {
    operand value = top();
    const unsigned places = places_of(target);
    const bool is_fitting = places == no_places || merge_rounding(value, rounding::rounded, places);
    if (is_fitting && is_last_made(value) && value.complete)
        out_.instructions.back().c = place_of(target);
    else
        emit(places == no_places ? store_decimal_plain : steps_of(rounding::rounded).plain,
             read(value, stack_.size() - 1), static_cast<std::int32_t>(places), place_of(target));
}

// The instruction that made the value can write to the variable at once.
void translator::assign(std::uint16_t target) {
    operand value = top();
    const variable& to = variables_[target];
    if (to.nullable) need_flags(value);
    if (is_last_made(value) && (to.nullable ? value.type == to.type : value.complete != nullptr)) {
        out_.instructions.back().c = place_of(target);
        return;
    }
    bool in_cell = lies_in_cell(to.type), constant = value.is == operand_note::constant;
    static constexpr step* const stores[2][2][2] = {
        {{store_inline, store_inline_plain}, {store_constant, store_constant_plain}},
        {{store_cell, store_cell_plain}, {store_cell_constant, store_cell_constant_plain}}};
    emit(stores[in_cell][constant][!to.nullable], constant ? 0 : value.place, value.flags, place_of(target),
         value.bits);
}

// Assigns an array that a function has made, or a copy.
bool translator::assign_array(std::uint16_t form) {
    if (stack_.size() != 2 || is_packed(top(2)) || top().is != operand_note::whole) return false;
    const access to = target_of(top(2), form);
    if (!to.steps) return false;
    const std::int32_t owner = owner_of(top(2));
    begin_assignment(top(2));
    emit(to.steps->store_array, to, top().place);
    end_assignment(2, next_);
    emit_behind(nullptr, owner);
    return true;
}

// The declared class of a variable or an own field; void for others.
std::uint16_t translator::declared_class(const operand& lvalue) const {
    if (lvalue.is == operand_note::lvalue)
        return variables_[static_cast<std::size_t>(variable_at(lvalue.place))].type;
    const bool is_own = lvalue.is == operand_note::field && lvalue.place == own_object;
    const value_record* field =
        is_own ? own_field({.is = operand_note::self}, static_cast<std::uint16_t>(lvalue.bits)) : nullptr;
    return field ? field->type : std::uint16_t{type_void};
}

// Assigns an object in a statement of its own: the former object may end, which operands below could notice.
// A place for a descendant of the value's declared class has the class checked first.
bool translator::assign_object(const std::uint16_t* words) {
    const std::uint16_t form = words[1];
    const bool narrows = *words == op_assign_ancestor;
    // When the former object ends, nothing would release the packet any more.
    if (stack_.size() != 2 || form == 1 || is_packed(top(2)) || !target_of(top(2), form).steps) return false;
    if (narrows && !is_class_type(declared_class(top(2)))) return false;
    if (top().is == operand_note::self || top().is == operand_note::constant) place(1);
    if (top().is != operand_note::record && top().is != operand_note::whole) return false;
    access to = target_of(top(2), form);
    if (!to.steps) return false;
    const std::int32_t owner = owner_of(top(2));
    begin_assignment(top(2));
    if (narrows) emit(expect_object, top().place, declared_class(top(2)));
    emit(to.steps->store_object[top().is == operand_note::whole], to, top().place);
    end_assignment(2, next_);
    emit_behind(nullptr, owner);
    return true;
}

}  // namespace engine
