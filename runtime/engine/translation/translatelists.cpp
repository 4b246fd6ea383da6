// Translating lists of constants.
#include "lastingtexts.h"
#include "liststeps.h"
#include "translator.h"

namespace engine {

// Texts are copied behind their push, which the list does by itself.
bool translator::is_in_list() {
    // Once the first text of a list has found list_end_, the copies before that end are accepted
    // without scanning again.
    if (at_ < list_end_) return true;
    std::uint32_t place = next_;
    // Steps over pairs of a push and a copy, each taking one word for its opcode plus the words
    // that opcode_table counts. The first place that holds no such pair must hold the build
    // opcode, or this is no list.
    while (word_at(place) && *word_at(place) == op_push_const_string &&
           word_at(place + (1u + opcode_table[op_push_const_string].words)) &&
           *word_at(place + (1u + opcode_table[op_push_const_string].words)) == op_copy_const_string)
        place +=
            (1u + opcode_table[op_push_const_string].words) + (1u + opcode_table[op_copy_const_string].words);
    const bool is_list = word_at(place) && *word_at(place) == op_build_unbounded_arraylist;
    if (is_list) list_end_ = place;
    return is_list;
}

// The pushes have made no instructions yet.
bool translator::translate_list(const std::uint16_t* words) {
    if (*words == op_copy_const_string) return top().is == operand_note::text && is_in_list();
    const std::uint16_t count = words[3];
    // An empty list is left alone: there would be no notes to take its items from.
    if (*words != op_build_unbounded_arraylist || !count || restart_.is_set) return false;
    auto is_constant = [&](const operand& each) {
        const bool is_number = each.is == operand_note::constant && !each.may_be_null();
        return each.type == words[1] && (is_number || each.is == operand_note::text);
    };
    // The topmost `count` notes must all have the item type words[1]. One number that may be null,
    // or one variable, makes the whole list fail here, before an instruction is emitted.
    if (!std::all_of(stack_.end() - count, stack_.end(), is_constant)) return false;
    for (auto each = stack_.end() - count; words[1] == type_string && each != stack_.end(); ++each) {
        const char16_t* text = values::lasting_text(session_, reinterpret_cast<const char16_t*>(each->bits));
        if (!text) return false;
        each->bits = reinterpret_cast<std::uint64_t>(text);
    }
    // The instruction below keeps the address of this model. lists is a deque, so adding further
    // models at its end does not move this one.
    std::optional<ob_array>& model = out_.lists.emplace_back();
    emit(make_list, count, out_.group->id, own_place(stack_.size() - count),
         reinterpret_cast<std::uint64_t>(&model));
    // Behind make_list stands one instruction without a step for each item, which only carries its
    // bits: a list of 3 items takes 4 instructions. They must follow directly and in stack order.
    for (auto each = stack_.end() - count; each != stack_.end(); ++each) emit(nullptr, 0, 0, 0, each->bits);
    stack_.resize(stack_.size() - count);
    push_whole();
    return true;
}

}  // namespace engine
