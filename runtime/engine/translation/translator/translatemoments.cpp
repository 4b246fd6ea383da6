// Translating dates and times, which lie in blocks as texts do.
#include <cstring>

#include "../steps/momentsteps.h"
#include "../steps/transfersteps.h"
#include "objmgr/prototypes.h"
#include "translator.h"
#include "values/lastingtexts.h"
#include "values/moments.h"

namespace engine {

bool translator::translate_moment(const std::uint16_t* words) {
    switch (*words) {
        case op_push_const_date: return push_moment(words, type_date);
        case op_push_const_time: return push_moment(words, type_time);
        case op_copy_const_date:
        case op_copy_lvalue_date: return copy_moment(words, type_date);
        case op_copy_const_time:
        case op_copy_lvalue_time: return copy_moment(words, type_time);
        case op_copy_const_datetime:
        case op_copy_lvalue_datetime: return copy_moment(words, type_datetime);
        case op_assign_time: return assign_moment(words);
        default: break;
    }
    const pair_comparison* comparison = find_moment_comparison(*words);
    if (!comparison || !is_text(top()) || !is_text(top(2))) return false;
    for (std::size_t i : {1, 2}) {
        only_look_at(top(i));
        need_no_group(top(i));
    }
    compare_pair(*comparison);
    return true;
}

void translator::push_constant_moment(std::uint16_t type, const void* moment) {
    const std::uint32_t made =
        emit(make_constant_whole, type << 16 | value_word::heap, 0, next_place(), bits_of(moment));
    push_made_moment(type, made);
}
void translator::push_made_moment(std::uint16_t type, std::uint32_t maker) {
    push_whole();
    top().type = type;
    top().maker = static_cast<std::int32_t>(maker);
}

// Returns the instruction that has made the date or time. Null for a copy.
const rt_instruction* translator::maker_of_moment(const operand& moment) const {
    return moment.is == operand_note::whole && is_moment(moment.type) && moment.maker >= 0
               ? &out_.instructions[static_cast<std::size_t>(moment.maker)]
               : nullptr;
}

// The date or time is only read here, so its maker needs no block for it.
void translator::only_look_at(const operand& moment) {
    const rt_instruction* maker = maker_of_moment(moment);
    if (maker && maker->run != make_constant_whole)
        out_.instructions[static_cast<std::size_t>(moment.maker)].bits = true;
}

bool translator::push_moment(const std::uint16_t* words, std::uint16_t type) {
    push_constant_moment(type, constant(words));
    return true;
}

// Copies a date or time, unless it is assigned next: an assignment copies by itself.
bool translator::copy_moment(const std::uint16_t* words, std::uint16_t type) {
    if (words[1] != 1 || stack_.empty() || !is_text(top())) return false;
    if (follows(op_assign_time) && assign_moment(word_at(next_))) return skip(), true;
    make_items();
    const operand copied = pop();
    const std::uint32_t copier = emit(engine::copy_moment, next_place(), 0, type);
    emit_text(copied);
    push_whole();
    may_be_lent(copier, engine::copy_moment, copied);
    return true;
}

bool translator::assign_moment(const std::uint16_t* words) {
    access to = stack_.size() == 2 && is_text(top()) ? target_of(stack_[0], words[1]) : access{};
    if (!to.steps) return false;
    begin_assignment(stack_[0]);
    only_look_at(top());
    emit(to.steps->store_moment, to, 0);
    emit_text(top());
    end_assignment(2, static_cast<std::uint32_t>(words - out_.code->code) + 1 + opcode_table[*words].words);
    return true;
}

// Makes a constant of three constant parts, as in Time(8, 0, 0).
bool translator::make_known_moment(std::uint16_t type) {
    const std::span parts = std::span(stack_).last(3);
    if (!std::ranges::all_of(parts, [](const operand& each) {
            return each.is == operand_note::constant && !each.may_be_null();
        }))
        return false;
    const auto number = [&](std::size_t i) { return static_cast<std::int32_t>(parts[i].bits); };
    const shr_datetime made = type == type_date ? moments::date(number(0), number(1), number(2))
                                                : moments::time(number(0), number(1), number(2));
    char16_t units[sizeof made / sizeof(char16_t)];
    std::memcpy(units, &made, sizeof made);
    const char16_t* lasting = values::lasting_text(session_, {units, std::size(units)});
    gives_up_ |= !lasting;
    stack_.resize(stack_.size() - parts.size());
    push_constant_moment(type, lasting);
    return true;
}

bool translator::call_on_moments(const ob_called_routine& called, std::size_t count) {
    const std::u16string_view name = objmgr::plain_name(called.group, called.prototype());
    const std::size_t first = stack_.size() - count;
    const auto fits = [](const operand& given, char taken) {
        switch (taken) {
            case 'n': return !lies_in_cell(given.type) && flags_of_number(given.type);
            case 's': return is_known_text(given);
            case 'm': return given.type == type_datetime && is_text(given);
            default: return is_text(given);
        }
    };
    const auto all = moment_functions();
    const auto function = std::ranges::find_if(all, [&](const moment_function& each) {
        return each.name == name && std::ranges::equal(std::span(stack_).subspan(first), each.takes, fits);
    });
    if (function == all.end()) return false;
    if (function->takes == "nnn" && make_known_moment(function->result)) return true;
    auto is_number = [&](std::size_t i) { return function->takes[i] == 'n'; };
    make_items();
    for (std::size_t i = 0; i < count; ++i) {
        if (!is_number(i)) continue;
        need_value(stack_[first + i]);
        if (stack_[first + i].may_be_null()) return false;
    }
    for (std::size_t i = first; i < stack_.size(); ++i) only_look_at(stack_[i]);
    const std::uint32_t made = emit_function(function->run, function->takes);
    if (flags_of_number(function->result))
        push_number(function->result, !out_.expects_values);
    else
        push_made_moment(function->result, made);
    return true;
}

}  // namespace engine
