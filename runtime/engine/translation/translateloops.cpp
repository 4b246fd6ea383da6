// Translating loops that only move items.
#include "activities.h"
#include "lastuses.h"
#include "translator.h"

namespace engine {

// Whether the loop can read the number.
bool translator::is_counter(std::int32_t variable, number_form form) const {
    if (!reads_variable(form)) return true;
    return variables_[static_cast<std::size_t>(variable)].type ==
           (form == number_form::as_int ? type_int : type_long);
}

// How its instruction names it.
translator::access translator::array_of(const item_loop::array& named, array_holder& holder) const {
    holder = named.holder;
    if (holder != array_holder::field) return {nullptr, place_of(named.variable)};
    operand object;
    object.is = named.variable == no_index ? operand_note::self : operand_note::record;
    object.place = named.variable == no_index ? own_object : place_of(named.variable);
    const access field = field_to_assign(object, field_number(out_, named.reference));
    if (field.steps == &steps_of(place_kind::own_field)) holder = array_holder::own_field;
    return field;
}

// The test of a loop may begin here.
void translator::find_item_loop() {
    if (!stack_.empty() || session_->development_env || is_told(session_, activity::line)) return;
    const std::optional<item_loop> found = engine::find_item_loop(*out_.code, at_);
    if (!found || !is_counter(found->counter, found->form.counter) ||
        !is_counter(found->limit, found->form.limit) || !is_counter(found->counted, found->form.counted) ||
        !is_counter(found->form.passed_by, found->form.passed))
        return;
    item_loop_ = found;
    const std::uint16_t taken = found->target.variable;
    item_loop_->form.replaces_source = found->form.replaces_source && taken >= out_.parameters &&
                                       !variables_[taken].shared &&
                                       is_last_use(*out_.code, found->behind, taken);
    note_ = note_stack();
    move_items(true);
}

void translator::move_items(bool is_before_loop) {
    const item_loop& loop = *item_loop_;
    item_loop_form form = loop.form;
    const auto place_of_number = [this](std::int32_t number, number_form its_form) {
        return reads_variable(its_form) ? place_of(static_cast<std::uint16_t>(number)) : number;
    };
    array_holder target_in, source_in;
    const access target = array_of(loop.target, target_in), source = array_of(loop.source, source_in);
    form.is_before_loop = is_before_loop;
    form.target = target_in;
    form.source = source_in;
    form.passed_by = place_of_number(form.passed_by, form.passed);
    const std::int32_t counter = place_of_number(loop.counter, form.counter),
                       limit = place_of_number(loop.limit, form.limit);
    const auto bits = std::bit_cast<std::uint64_t>(form);
    if (form.replaces_source)
        emit_jump(engine::move_items, counter, limit, bits, loop.behind);
    else
        emit(engine::move_items, counter, limit, 0, bits);
    emit(nullptr, target,
         reads_variable(form.counted) ? place_of_number(loop.counted, form.counted) : loop.target_distance);
    emit(nullptr, source, loop.source_distance);
}

}  // namespace engine
