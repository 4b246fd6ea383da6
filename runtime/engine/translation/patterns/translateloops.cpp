// Translating loops that only shift items.
#include "../translator/translator.h"
#include "itemloops.h"
#include "objmgr/activities.h"

namespace engine {

// Whether several lines may become one step, since no debugger or trace follows each line.
bool translator::may_join_lines() const {
    return stack_.empty() && !session_->development_env && !is_told(session_, activity::line);
}

// Returns the array's place as steps name it, and notes if it is a field of the own object.
translator::access translator::find_array(named_array& array) const {
    const bool is_own = array.variable == no_index;
    const operand holder{.is = is_own ? operand_note::self : operand_note::record,
                         .place = is_own ? own_object : place_of(array.variable)};
    if (array.lies_in != array_source::field) return {nullptr, holder.place};
    const access field = field_to_assign(holder, field_number(out_, array.reference));
    if (field.steps == &steps_of(place_kind::own_field)) array.lies_in = array_source::own_field;
    return field;
}

// Replaces a variable's index by its place. False when the variable has another type.
bool translator::name_number(loop_number& number) const {
    if (!number.reads_variable()) return true;
    const auto variable = static_cast<std::uint16_t>(number.value);
    number.value = place_of(variable);
    return variables_[variable].type == (number.is == loop_number::as_int ? type_int : type_long);
}

void translator::name_array(loop_array& array) const {
    const access place = find_array(array);
    array.named.a = place.a;
    array.named.b = place.b;
    array.named.bits = place.bits;
}

// Emits the step that moves items, if such a loop begins here.
void translator::find_item_loop() {
    if (!may_join_lines()) return;
    std::shared_ptr<item_loop> found = read_item_loop(*out_.code, at_);
    if (!found || !name_number(found->counter) || !name_number(found->limit)) return;
    name_array(found->array);
    item_loop_ = found;
    out_.item_loops.push_back(found);
    note_ = note_stack();
    move_items(true);
}

void translator::end_item_round() {
    if (item_loop_ && item_loop_->end_of_round == at_) move_items(false);
}

void translator::move_items(bool is_before_loop) {
    emit(engine::move_items, is_before_loop, 0, 0, bits_of(item_loop_.get()));
}

}  // namespace engine
