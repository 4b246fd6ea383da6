// Translating loops that only move items.
#include "activities.h"
#include "itemloops.h"
#include "lastuses.h"
#include "translator.h"

namespace engine {

// The test of a loop may begin here.
void translator::find_item_loop() {
    // Operands still on the stack rule the loop out, and so does reporting of lines, since a loop
    // done in one step would pass over them.
    if (!stack_.empty() || session_->development_env || is_told(session_, activity::line)) return;
    std::shared_ptr<item_loop> found = read_item_loop(*out_.code, at_);
    if (!found) return;
    bool is_known = true;
    const auto name_number = [&](loop_number& number) {
        // Constants stay as they are. For a variable, value changes from its number to its place
        // in the frame, so this may run only once for each loop_number.
        if (!number.reads_variable()) return;
        const auto variable = static_cast<std::uint16_t>(number.value);
        // One variable whose type is not the int or long that the loop was read with clears
        // is_known for good, and the loop is then given up below.
        is_known &= variables_[variable].type == (number.is == loop_number::as_int ? type_int : type_long);
        number.value = place_of(variable);
    };
    const auto name_array = [&](item_loop::array& array) {
        if (array.lies_in != item_loop::array::field) {
            array.named.a = place_of(array.number);
            return;
        }
        operand object;
        // no_index stands for the object whose routine runs; any other number is a variable that
        // holds the object.
        object.is = array.number == no_index ? operand_note::self : operand_note::record;
        object.place = array.number == no_index ? own_object : place_of(array.number);
        const access field = field_to_assign(object, field_number(out_, array.reference));
        if (field.steps == &steps_of(place_kind::own_field)) array.lies_in = item_loop::array::own_field;
        array.named.a = field.a;
        array.named.b = field.b;
        array.named.bits = field.bits;
    };
    // The jump to `behind` is kept only if the first target is an unshared local variable, no
    // parameter, and has its last use there. Otherwise behind becomes 0, by which move_items()
    // picks the instruction without a jump.
    const std::uint16_t taken = found->each[0].target.number;
    const bool is_taken = found->behind && taken >= out_.parameters && !variables_[taken].shared &&
                          is_last_use(*out_.code, found->behind, taken);
    if (!is_taken) found->behind = 0;
    found->returns = is_taken && returns_at_once(*out_.code, found->behind);
    for (loop_number* each : {&found->counter, &found->limit, &found->passed_by}) name_number(*each);
    if (found->has_bound) name_array(found->bounded);
    for (item_loop::assignment& each : std::span(found->each, found->count)) {
        name_number(each.to.by);
        name_number(each.from.by);
        name_array(each.target);
        name_array(each.source);
    }
    // Up to here neither item_loop_ nor out_.item_loops has changed, so a loop with a wrong type
    // is simply dropped and its p-code translated as usual.
    if (!is_known) return;
    item_loop_ = found;
    // Instructions hold the bare address of the loop. This shared pointer keeps it alive as long
    // as the translation.
    out_.item_loops.push_back(found);
    note_ = note_stack();
    move_items(true);
}

// Emits the second of the two steps, where the p-code of a round ends; the first was emitted in
// front of the loop's test.
void translator::end_item_round() {
    if (item_loop_ && item_loop_->end_of_round == at_) move_items(false);
}

void translator::move_items(bool is_before_loop) {
    const auto loop = reinterpret_cast<std::uint64_t>(item_loop_.get());
    if (item_loop_->behind)
        emit_jump(engine::move_items, is_before_loop, 0, loop, item_loop_->behind);
    else
        emit(engine::move_items, is_before_loop, 0, 0, loop);
}

}  // namespace engine
