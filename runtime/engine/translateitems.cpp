// Translating items of arrays.
//
// An item that is assigned to is looked up when the value is there. If something fails before that, the exact
// loop starts again at the item's subscript: what lies between has only computed.
#include "transfersteps.h"
#include "translator.h"

namespace engine {

// The opcode that makes a position of a subscript, and the one behind it that uses the position.
bool translator::translate_item(const std::uint16_t* words) {
    bool is_bounded = *words == op_calc_simple_array_bound;
    if (!is_bounded && *words != op_calc_unbounded_array_bound) return false;
    bool reads = follows(op_index_err_chk), reads_double = follows(op_index_err_chk_dbl);
    if (!reads && !reads_double && !follows(op_index_lv)) return false;
    if (by_handler_ == out_.code->code[next_]) return false;
    const operand& array = stack_[stack_.size() - 2];
    if (array.is != operand_note::record && array.is != operand_note::whole) return false;
    read(stack_.back(), stack_.size() - 1);
    const item_steps& steps = steps_of_items(is_bounded, !(stack_.back().flags & value_flag::null));
    if (reads || reads_double)
        read_item(steps, reads_double);
    else
        push_item(steps);
    skip();
    return true;
}

void translator::read_item(const item_steps& steps, bool is_double) {
    operand subscript = pop(), array = pop();
    std::int32_t to = own_place(stack_.size());
    emit(is_double ? steps.get_double : steps.get, array.place, subscript.place, to);
    if (is_double) return push_number(type_double, true);
    push_record(array.type);
}

// The subscript moves to the place of the item, since further operands come where it was.
void translator::push_item(const item_steps& steps) {
    std::int32_t own = own_place(stack_.size() - 2);
    if (stack_[stack_.size() - 2].place == own) {
        operand subscript = pop(), array = pop();
        emit(steps.find, array.place, subscript.place, own, out_.group->id);
        push_whole();
        return;
    }
    operand& subscript = stack_.back();
    if (subscript.place > 0) {
        need_flags(subscript);
        emit(move_inline, subscript.place, 0, own);
        subscript.place = own;
        subscript.note = 0;
        note_ = note_stack();
    }
    if (!restart_.is_set) restart_ = {true, at_, note_};
    operand index = pop(), array = pop(), item;
    item.is = operand_note::unmade;
    item.place = array.place;
    item.type = array.type;
    item.subscript = index.place;
    item.steps = &steps;
    push(item);
}

// Before something happens that can't be done again.
void translator::make_items() {
    for (std::size_t i = 0; i < stack_.size(); ++i) {
        operand& item = stack_[i];
        if (item.is != operand_note::unmade) continue;
        emit(item.steps->find, item.place, item.subscript, own_place(i), out_.group->id);
        item = whole_at(i);
    }
    restart_ = {};
    note_ = note_stack();
}

bool translator::assign_item(const std::uint16_t* words) {
    const operand& item = stack_[stack_.size() - 2];
    if (item.is != operand_note::unmade || words[1] != 0 || !is_number_assignment(*words)) return false;
    if (is_class_type(item.type) || lies_in_cell(item.type) || item.type == type_longptr) return false;
    operand value = pop(), target = pop();
    bool is_plain = !(value.flags & value_flag::null);
    bool is_constant = value.is == operand_note::constant && is_plain;
    if (!is_constant) read(value, stack_.size() + 1);
    std::uint32_t word = std::uint32_t{target.type} << 16 | flags_of_number(target.type);
    step* run = is_constant ? target.steps->set_constant
                : is_plain  ? target.steps->set_plain
                            : target.steps->set;
    emit(run, target.place, target.subscript, value.place,
         std::uint64_t{word} << 32 | (is_constant ? static_cast<std::uint32_t>(value.bits) : 0));
    restart_ = {};
    return true;
}

}  // namespace engine
