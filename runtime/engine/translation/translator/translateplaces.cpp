// Translates reads of variables and items, and items that are assigned to.
//
// An item that is assigned to is looked up when the value has been computed. If something fails before that,
// the exact loop starts again at the item's subscript: the code since then has changed nothing.
#include "../../operands.h"
#include "../steps/errorsteps.h"
#include "../steps/transfersteps.h"
#include "translator.h"

namespace engine {

namespace {

enum class source { local, argument, shared, global };
// The first forms are those of `reading`.
enum variable_form : std::uint32_t { as_lvalue = reading_count, as_packet, form_count };

struct variable_opcodes {
    source from;
    opcode by_form[form_count];
};
#define VARIABLE(from, name)                                                                         \
    {                                                                                                \
        source::from, {                                                                              \
            op_push_##name, op_noop, op_push_##name##_double, op_push_##name##_longlong,             \
                op_push_##name##_dec, op_push_##name##_any, op_push_##name##_lv, op_push_##name##_rp \
        }                                                                                            \
    }
constexpr variable_opcodes variable_pushes[] = {VARIABLE(local, local_var), VARIABLE(argument, local_argref),
                                                VARIABLE(shared, shared_var), VARIABLE(global, local_globref),
                                                VARIABLE(global, shared_globref)};
#undef VARIABLE

constexpr opcode item_readings[reading_count] = {op_index_err_chk,     op_noop,
                                                 op_index_err_chk_dbl, op_index_err_chk_longlong,
                                                 op_index_err_chk_dec, op_index_err_chk_any};

// In c of the instruction behind find_position, as long as a second subscript can join.
constexpr std::int32_t no_second_subscript = 1;

}  // namespace

// ---- variables

bool translator::translate_variable(const std::uint16_t* words) {
    if (opcode_details[*words].family != opcode_family::push) return false;
    for (const auto& [from, by_form] : variable_pushes) {
        auto form = static_cast<std::uint32_t>(std::ranges::find(by_form, *words) - by_form);
        if (form == form_count) continue;
        if (from == source::local) return push_local(words[1], form);
        if (from == source::argument && form >= as_lvalue) {
            emit(pass_packet, place_of(words[1]), 0, next_place());
            push_whole();
        } else if (from == source::argument) {
            load({&steps_of(place_kind::referent), place_of(words[1])}, static_cast<reading>(form),
                 type_void);
            const variable& declared = variables_[words[1]];
            if (form == as_record && declared.flags & value_flag::array) top().type = declared.type;
        } else {
            // While programs are developed, their variables may move.
            if (form == as_packet || session_->development_env) return false;
            const place_steps& steps = steps_of(place_kind::fixed);
            emit(from == source::shared ? link_shared_variable : link_global_variable, words[1], 0,
                 next_place(), bits_of(form == as_lvalue ? steps.address : loads_of(steps)[form]));
            if (form == as_lvalue)
                push_whole();
            else
                push_loaded(static_cast<reading>(form), type_void);
        }
        return true;
    }
    return false;
}

bool translator::push_local(std::uint16_t index, std::uint32_t form) {
    if (form == as_lvalue) {
        end_item_round();
        push({.is = operand_note::lvalue, .place = place_of(index)});
    } else if (form == as_packet && follows(op_catch_exception)) {
        place_below(0);
        skip();
        emit(catch_object, place_of(index), variables_[index].type, next_place());
        push_whole();
    } else if (form == as_packet) {
        share(index);
        make_items();
        emit(steps_of(place_kind::variable).refer, place_of(index), out_.group->id, next_place());
        push_whole();
    } else if (form == as_held) {
        push_held(place_of(index));
    } else if (form == as_record || (lies_in_slot(index) && lies_in_cell(variables_[index].type))) {
        push_variable(index);
    } else {
        load({&steps_of(place_kind::variable), place_of(index)}, static_cast<reading>(form), type_void);
    }
    return true;
}

// `type` is that of the record, if it is known to be no array.
void translator::load(const access& from, reading how, std::uint16_t type) {
    if (how == as_record && (type == type_boolean || type == type_char || flags_of_number(type)) &&
        !lies_in_cell(type))
        how = as_inline;
    emit(loads_of(*from.steps)[how], from, next_place());
    push_loaded(how, type);
    top().target = from;
    top().loader = static_cast<std::uint32_t>(out_.instructions.size() - 1);
}

void translator::push_loaded(reading how, std::uint16_t type) {
    bool may_be_null = !out_.expects_values;
    switch (how) {
        case as_record: return push_record(type);
        case as_held: return push_held(next_place());
        case as_inline: return push_number(type, may_be_null);
        case as_double: return push_number(type_double, may_be_null);
        case as_longlong: return push_number(type_longlong, may_be_null);
        default: return push_number(type_decimal, may_be_null);
    }
}

// ---- items

// Translates the opcode that turns a subscript into a position, and the one behind it that uses the position.
bool translator::translate_item(const std::uint16_t* words) {
    if (*words == op_array_bound_info) return translate_position(words);
    const std::uint16_t* use = word_at(next_);
    bool is_bounded = *words == op_calc_simple_array_bound;
    if (is_bounded || *words == op_calc_unbounded_array_bound) {
        if (!use || !use_item(use, is_bounded ? item_kind::bounded : item_kind::unbounded)) return false;
        skip();
        return true;
    }
    return opcode_details[*words].taken >= 2 && stack_.size() >= 2 && top().is == operand_note::number &&
           top().type == type_ulong && !top().may_be_null() && use_item(words, item_kind::positioned);
}

// Translates the opcode with the bounds of one dimension, and the one behind it that uses them.
bool translator::translate_position(const std::uint16_t* words) {
    if (!follows(op_calc_complex_array_bound)) return false;
    bool adds = word_at(next_)[3];
    if (stack_.size() < 1u + adds || (adds && (top(2).is != operand_note::number || top(2).may_be_null())))
        return false;
    std::uint32_t stride = wide(skip() + 1);
    operand subscript = pop();
    need_flags(subscript);
    read(subscript, stack_.size());
    std::uint64_t bounds = std::uint64_t{wide(words + 1)} << 32 | wide(words + 3);
    if (adds && !subscript.may_be_null() && out_.instructions.back().c == no_second_subscript &&
        is_last_made(top())) {
        rt_instruction &first = *(out_.instructions.end() - 2), &second = out_.instructions.back();
        first.run = find_two_positions;
        first.b = subscript.place;
        second.b = static_cast<std::int32_t>(stride);
        second.c = 0;
        second.bits = bounds;
        return true;
    }
    std::int32_t before = adds ? pop().place : 0;
    emit(adds ? add_position : find_position, subscript.place, before, next_place(), bounds);
    std::uint32_t made = emit(nullptr, static_cast<std::int32_t>(stride), 0, adds ? 0 : no_second_subscript);
    push_number(type_ulong, false, static_cast<std::int32_t>(made));
    return true;
}

void translator::push_item_to_assign(item_kind kind) {
    const operand array = top(2);
    const bool is_passed = source_of(array) == array_source::referent && !restart_.is_set;
    const restart before = is_passed ? spare_load(array, top(), kind) : restart{};
    if (before.is_set) {
        start_before(array.loader, before);
        restart_ = {true, before.at, std::max(before.note, has_begun)};
    }
    push_item(2, array.place, kind);
    if (before.is_set) {
        top().target.steps = &steps_of_items(kind, true, array_source::referent);
        top().target.a = array.target.a;
    }
}

void translator::refer_to_item(item_kind kind) {
    make_items();
    operand subscript = pop(), array = pop();
    read(subscript, stack_.size() + 1);
    const access item = item_of(array, false, subscript, kind);
    emit(item.steps->refer, item, next_place());
    push_whole();
}

bool translator::use_item(const std::uint16_t* words, item_kind kind) {
    need_number(top());
    if (*words == op_dot_fld_update_index_rp) return push_field_item(kind);
    if (stack_.size() < 2 || top(2).is != operand_note::record || *words == op_noop) return false;
    if (*words == op_index_lv) return push_item_to_assign(kind), true;
    if (*words == op_index_rp) return refer_to_item(kind), true;
    // Reading past the end is left to the exact loop, except for a structure, which may be made.
    const bool grows = *words == op_index;
    const auto how =
        grows ? as_record : static_cast<reading>(std::ranges::find(item_readings, *words) - item_readings);
    if (how == reading_count) return false;
    if (grows) make_items();
    operand subscript = pop(), array = pop();
    restart before = spare_load(array, subscript, kind);
    read(subscript, stack_.size() + 1);
    const access item = item_of(array, before.is_set, subscript, kind);
    load(item, how, array.type);
    if (grows) out_.instructions.back().run = item.steps->load_grown;
    if (before.is_set) start_before(array.loader, before);
    return true;
}

// Takes back the instruction that loaded the array, if only the subscript has come since: steps find the
// array in its packet or own field. The exact loop then starts again where it was loaded.
translator::restart translator::spare_load(const operand& array, operand& subscript, item_kind kind) {
    if (!array.loader || subscript.may_be_null() || kind == item_kind::positioned ||
        source_of(array) == array_source::slot)
        return {};
    const bool is_loaded = subscript.loader > array.loader;
    if (array.loader + 1 + is_loaded != out_.instructions.size() && array.loader + 1 < computes_from_)
        return {};
    auto load = out_.instructions.begin() + array.loader;
    restart before{true, load->pc, load->note};
    out_.instructions.erase(load);
    if (is_loaded) --subscript.loader;
    if (subscript.maker > static_cast<std::int32_t>(array.loader)) --subscript.maker;
    return before;
}

// Lets the instructions from `first` on stand for the p-code from `before` on.
void translator::start_before(std::size_t first, const restart& before) {
    for (std::size_t i = first; i < out_.instructions.size(); ++i) {
        out_.instructions[i].pc = static_cast<std::uint16_t>(before.at);
        out_.instructions[i].note = i == first ? before.note : std::max(before.note, has_begun);
    }
}

array_source translator::source_of(const operand& array) {
    return array.target.steps == &steps_of(place_kind::referent)    ? array_source::referent
           : array.target.steps == &steps_of(place_kind::own_field) ? array_source::own_field
                                                                    : array_source::slot;
}

translator::access translator::item_of(const operand& array, bool is_spared, const operand& subscript,
                                       item_kind kind) {
    bool is_plain = !subscript.may_be_null();
    if (!is_spared) {
        // The array itself tells the class of its items.
        need_no_group(array);
        return {&steps_of_items(kind, is_plain), array.place, subscript.place};
    }
    array_source from = source_of(array);
    return {&steps_of_items(kind, is_plain, from),
            from == array_source::own_field ? array.target.b : array.target.a, subscript.place};
}

// Translates an item of a field. The array is loaded into the slot of its object; if the object itself lies
// there, it stays, and the step finds the array from it.
bool translator::push_field_item(item_kind kind) {
    constexpr std::uint16_t own_packet = 2;
    if (stack_.size() < 3 || restart_.is_set || session_->development_env) return false;
    const operand &object = top(3), &name = top(2);
    std::int32_t own = own_place(stack_.size() - 3);
    bool is_object = object.is == operand_note::self || object.is == operand_note::record;
    const bool is_here = object.place == own,
               is_simple = kind != item_kind::positioned && !top().may_be_null();
    if (!is_object || (is_here ? !is_simple : object.place >= own_place(0)) ||
        name.is != operand_note::constant || name.type != type_void)
        return false;
    const std::int32_t place = object.place;
    const std::uint16_t number = field_number(out_, static_cast<std::uint32_t>(name.bits));
    access field = field_to_assign(object, number);
    if (!field.steps) return false;
    bool is_own = field.steps == &steps_of(place_kind::own_field) && is_simple;
    // This step also finds out whether changes of the field must be passed on, such as to a window.
    if (!is_own) emit(field.steps->load[as_inline], field, is_here ? own_place(stack_.size() - 2) : own);
    top(3).places = places_of_field(object, number);
    push_item(3, own, kind);
    operand& item = top();
    if (is_own) {
        item.target.steps = &steps_of_items(kind, true, array_source::own_field);
        item.target.a = field.b;
    } else if (is_here) {
        item.target.steps = &steps_of_items(kind, true, array_source::field);
        item.target.bits = static_cast<std::uint32_t>(field.b);
    } else {
        item.holder = field;
    }
    item.form = own_packet;
    item.place = place;
    item.bits = number;
    item.flags = kind != item_kind::positioned;
    return true;
}

// The next operands use the subscript's slot, so the subscript moves into the cell of the item's slot.
void translator::push_item(std::size_t operands, std::int32_t array, item_kind kind) {
    operand& subscript = top();
    read(subscript, stack_.size() - 1);
    if (subscript.place > 0) {
        std::int32_t cell = own_place(stack_.size() - operands) + offsetof(expr_stack_slot, cell);
        bool may_be_null = subscript.may_be_null();
        emit(move_inline, pop().place, 0, cell);
        push_number(kind == item_kind::positioned ? type_ulong : type_long, may_be_null);
        top().place = cell;
    }
    for (std::size_t i = 1; i <= operands; ++i)
        if (std::exchange(top(i).is_placed, false)) top(i).note = 0;
    note_ = note_stack();
    if (!restart_.is_set) restart_ = {true, at_, note_};
    operand item;
    item.is = operand_note::unmade;
    item.target = {&steps_of_items(kind, !top().may_be_null()), array, top().place};
    item.places = top(operands).places;
    stack_.resize(stack_.size() - operands);
    push(item);
}

// Looks up items that are assigned to, before something happens that can't be done again.
void translator::make_items() {
    if (!restart_.is_set) return;
    for (std::size_t i = 0; i < stack_.size(); ++i) {
        operand& item = stack_[i];
        if (item.is != operand_note::unmade) continue;
        // The item's object stays in the slot if it lies there.
        emit(item.target.steps->address, item.target,
             item.place == own_place(i) ? next_place() : own_place(i));
        if (item.form) {
            keep_item(item, own_place(i));
        } else {
            const unsigned places = item.places;
            item = whole_at(i);
            item.places = places;
        }
    }
    restart_ = {};
    note_ = note_stack();
}

// Keeps an item of a field that has been looked up. It is looked up again when it is assigned, since other
// code may change the array meanwhile; the exact loop makes a packet of what is noted here.
void translator::keep_item(operand& item, std::int32_t own) {
    const std::int32_t cell = own + offsetof(expr_stack_slot, cell);
    if (item.target.b != cell) emit(move_inline, item.target.b, 0, cell);
    item.target.b = cell;
    item.is = operand_note::item;
    item.note = 0;
}

}  // namespace engine
