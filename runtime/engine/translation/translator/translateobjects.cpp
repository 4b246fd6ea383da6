// Translating objects and their fields.
//
// Classes and field numbers are those of the compiled program. While a program is developed they may change,
// and all this is left to the handlers. A field that is assigned to needs no slot: the step finds it from its
// object.
#include "../../operands.h"
#include "../patterns/lastuses.h"
#include "../patterns/lending.h"
#include "../steps/objectsteps.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/plainvalues.h"
#include "translator.h"

namespace engine {

namespace {

constexpr opcode field_readings[reading_count] = {op_dot,          op_noop,    op_dot_double,
                                                  op_dot_longlong, op_dot_dec, op_dot_any};

std::int32_t distance_of(std::uint16_t field) {
    return field * static_cast<std::int32_t>(sizeof(value_record));
}

// Returns null for a class of another group that this session has not loaded yet.
const ob_class_entry* class_at_hand(COB_THIS* session, ob_group* group, std::uint16_t type) {
    const ob_lookup_entry* entry = is_class_type(type) ? group->type_entry(type) : nullptr;
    if (!entry || !entry->is_declared() || is_system_class(type)) return nullptr;
    if (entry->reference_kind() == 1) {
        const ob_glbsym_entry* link = linked_symbol(session, group, entry->value.as_uint());
        if (!link || !link->is_resolved() || link->group_id >= session->group_table_size) return nullptr;
        const OB_GroupReference* there = session->group_table[link->group_id].reference;
        if (!there || there->state == load_symbols_only) return nullptr;
    }
    return ob_get_class_entry(session, &group, type);
}

}  // namespace

bool translator::translate_object(const std::uint16_t* words) {
    if (session_->development_env) return false;
    switch (*words) {
        case op_push_this: push({.is = operand_note::self, .place = own_object}); return true;
        case op_push_const_ref: return translate_field(words);
        case op_create_ext_obj: create_object(words); return true;
        case op_copy_array_instance:
            if (words[1] != 1 || stack_.empty()) return false;
            copy_array(words);
            return true;
        case op_copy_structure_instance:
            if (words[1] != 1 || stack_.empty()) return false;
            copy_structure(words);
            return true;
        case op_transform_bounded_to_unbounded:
            place_topmost(1);
            top().copier = static_cast<std::int32_t>(emit(drop_bounds, 0, 0, top().place, bits_of(words)));
            return true;
        case op_push_null:
            if (!is_class_type(words[1]) || !follows(op_assign_obinst)) return false;
            push_constant(0, words[1], value_word::inline32 | value_flag::null);
            return true;
        case op_isnull: return ask_null(words);
        case op_isvalid:
            return ask_at_end(test_valid_at_end, words, type_boolean, true) ||
                   ask(test_valid, type_boolean, true);
        case op_upperbound:
            return words[1] != 2 && (ask(take_upper_bound, type_long, !out_.expects_values) ||
                                     ask_at_end(take_upper_bound_at_end, words, type_long, true));
        case op_eq_obinst:
        case op_ne_obinst: return compare_objects(*words == op_ne_obinst);
        case op_lvalue_expr:
            if (top().is != operand_note::whole) return false;
            protect(1);
            emit(drop_operand, pop().place);
            return true;
        default: return false;
    }
}

void translator::create_object(const std::uint16_t* words) {
    protect(0);
    emit(link_class, field_number(out_, words[1] | std::uint32_t{words[2]} << 16), 0, next_place());
    push_whole();
    note_ = note_stack();
    emit_foreign(nullptr, 0, 0, next_place());
    emit_behind(need_new_object, top().place);
}

// Copies an array, unless its variable can give it away. An argument may be lent (lending.h).
void translator::copy_array(const std::uint16_t* words) {
    const bool is_assigned = follows(op_assign_array);
    if (is_given_away(top()) && variable_at(top().place) >= static_cast<std::int32_t>(out_.parameters))
        return;
    if (is_assigned && top().is == operand_note::record && is_used_up(variable_at(top().place), next_) &&
        !may_lose_objects(top()))
        return give_topmost(give_variable);
    if (is_assigned) take_values(word_at(next_));
    place_topmost(1);
    top().copier = static_cast<std::int32_t>(emit(engine::copy_array, 0, 0, top().place, bits_of(words)));
}

void translator::copy_structure(const std::uint16_t* words) {
    const bool is_given = is_given_away(top());
    if (follows(op_assign_obinst)) take_values(word_at(next_));
    place_topmost(1);
    top().copier =
        static_cast<std::int32_t>(emit(engine::copy_structure, is_given, 0, top().place, bits_of(words)));
}

bool translator::ask_null(const std::uint16_t* words) {
    const bool is_number = top().is == operand_note::number || top().is == operand_note::constant;
    if (!is_number || top().may_be_null())
        return ask_at_end(test_null_at_end, words, type_boolean, false) ||
               ask(test_null, type_boolean, false);
    pop();
    push_constant(false, type_boolean, value_word::inline16);
    return true;
}

bool translator::compare_objects(bool is_unequal) {
    if (top().is != operand_note::record || top(2).is != operand_note::record) return false;
    const operand b = pop(), a = pop();
    emit(engine::compare_objects, a.place, b.place, next_place(), is_unequal);
    push_number(type_boolean, true);
    return true;
}

// Emits the step that only copies the values, which mostly works: the target exists, and isn't shared.
void translator::take_values(const std::uint16_t* assignment) {
    if (stack_.size() != 2 || is_packed(top(2)) || top().is != operand_note::record) return;
    access to = target_of(top(2), assignment[1]);
    if (!to.steps) return;
    fetch_array(top(2));
    emit_jump(to.steps->take_values, to.a, to.b, to.bits, next_ + 1 + opcode_table[*assignment].words);
    const bool is_last = *assignment == op_assign_array && is_used_up(variable_at(top().place), next_);
    emit(nullptr, top().place, is_last);
}

// Whether nothing but this routine can change the variable, not even what the routine calls.
bool translator::is_own_variable(std::int32_t index) const {
    if (index < 0 || variables_[static_cast<std::size_t>(index)].shared) return false;
    constexpr std::int32_t known = 64;
    return index >= static_cast<std::int32_t>(out_.parameters) || (index < known && ~read_only_ >> index & 1);
}

// Whether the operand is a variable of this routine that ends with the return behind.
bool translator::is_given_away(const operand& given) const {
    const std::uint16_t* last =
        follows(op_store_return_val) ? word_at(next_ + 1 + opcode_table[op_store_return_val].words) : nullptr;
    std::int32_t variable = given.is == operand_note::record ? variable_at(given.place) : -1;
    if (!last || *last != op_return || variable < 0) return false;
    const auto& [type, flags, nullable, shared] = variables_[static_cast<std::size_t>(variable)];
    return !shared && values::ends_unseen(session_, out_.group, {0, flags, type});
}

// Whether objects might end because the variable gives its array away before the routine ends.
bool translator::may_lose_objects(const operand& given) const {
    const std::uint16_t type = variables_[static_cast<std::size_t>(variable_at(given.place))].type;
    return (is_class_type(type) || type == type_any) &&
           !returns_at_once(*out_.code, next_ + 1 + opcode_table[op_assign_array].words);
}

// Whether the variable is no parameter, and isn't read any more from that word of the p-code on.
bool translator::is_used_up(std::int32_t variable, std::uint32_t from) const {
    if (variable < static_cast<std::int32_t>(out_.parameters)) return false;
    const auto& [type, flags, nullable, shared] = variables_[static_cast<std::size_t>(variable)];
    return values::ends_unseen(session_, out_.group, {0, flags, type}) &&
           is_last_use(*out_.code, from, static_cast<std::uint16_t>(variable));
}

// Translates a question about an operand that owns nothing, such as IsNull.
bool translator::ask(step* question, std::uint16_t type, bool nullable) {
    if (!is_record(top()) && (top().is != operand_note::number || !top().may_be_null())) return false;
    // An item that is assigned to may make the array grow first.
    if (question == take_upper_bound) make_items();
    operand asked = pop();
    if (question == test_valid || question == take_upper_bound) need_no_group(asked);
    emit(question, asked.place, 0, next_place());
    push_number(type, nullable);
    return true;
}

// Translates a question about a whole operand, such as the result of a call.
bool translator::ask_at_end(step* question, const std::uint16_t* words, std::uint16_t type, bool nullable) {
    if (top().is != operand_note::whole || top().form) return false;
    protect(1);
    const std::int32_t place = pop().place;
    emit_foreign(question, place, 0, place, bits_of(words));
    push_number(type, nullable);
    return true;
}

// The field as the class of this routine declares it; null when it is another object's or a system class's.
const value_record* translator::own_field(const operand& object, std::uint16_t index) const {
    if (object.is != operand_note::self) return nullptr;
    ob_group* group = out_.group;
    const ob_class_entry* record = ob_get_class_entry(session_, &group, out_.class_id);
    if (!record || !record->instance_image || index >= record->ext->image_length) return nullptr;
    if (index < record->ext->first_user_field) return nullptr;
    return record->instance_image[index].is_any() ? nullptr : record->instance_image + index;
}

unsigned translator::places_of_field(const operand& object, std::uint16_t index) const {
    const value_record* field = own_field(object, index);
    const ob_class_entry* record =
        object.is == operand_note::self ? nullptr : class_at_hand(session_, out_.group, object.type);
    if (record && record->instance_image && index < record->ext->image_length)
        field = record->instance_image + index;
    return field && field->type == type_decimal ? field->detail() : no_places;
}

translator::access translator::field_to_assign(const operand& object, std::uint16_t index) const {
    if (own_field(object, index)) return {&steps_of(place_kind::own_field), 0, distance_of(index)};
    constexpr std::uint64_t no_class_yet = 1;
    return {&steps_of(place_kind::plain_field), object.place, distance_of(index), no_class_yet};
}

// Reads a field of an object that a call has returned. The object goes then.
bool translator::read_field_of_result(std::uint16_t index) {
    protect(1);
    const std::int32_t object = top().place, result = next_place();
    emit_foreign(engine::read_field_of_result, object, distance_of(index), result);
    skip();
    emit_behind(replace_object, object, 0, result);
    pop();
    push_whole();
    return true;
}

void translator::push_field_to_assign(std::uint16_t index, std::uint16_t form) {
    constexpr std::uint16_t tells_window = 2, own_packet = 2;
    operand& object = top();
    if (object.is != operand_note::self)
        object.maker = static_cast<std::int32_t>(emit(need_object, object.place, distance_of(index)));
    object.target = field_to_assign(object, index);
    object.places = places_of_field(object, index);
    object.form = own_packet;
    object.is = operand_note::field;
    object.bits = index;
    object.flags = form == tells_window;
    object.note = 0;
}

void translator::read_field(std::uint16_t index, reading how) {
    const value_record* field = own_field(top(), index);
    const unsigned places = places_of_field(top(), index);
    access from{&steps_of(field ? place_kind::own_field : place_kind::field), pop().place,
                distance_of(index)};
    load(from, how, field && !field->is_array() ? field->type : std::uint16_t{type_void});
    if (field && field->is_array() && how == as_record) top().type = field->type;
    top().places = places;
}

bool translator::translate_field(const std::uint16_t* words) {
    std::uint32_t reference = wide(words + 1);
    const std::uint16_t* use = word_at(next_);
    auto how = use && *use != op_noop
                   ? static_cast<reading>(std::ranges::find(field_readings, *use) - field_readings)
                   : reading_count;
    bool writes = follows(op_dot_lv) && use[1];
    if (!stack_.empty() && top().is == operand_note::whole && !top().form && how != reading_count)
        return read_field_of_result(field_number(out_, reference));
    bool is_object = !stack_.empty() && (top().is == operand_note::self || top().is == operand_note::record);
    if (!is_object || (how == reading_count && !writes)) {
        push_constant(reference, type_void, 0);
        return true;
    }
    const std::uint16_t index = field_number(out_, reference);
    writes ? push_field_to_assign(index, use[1]) : read_field(index, how);
    skip();
    return true;
}

}  // namespace engine
