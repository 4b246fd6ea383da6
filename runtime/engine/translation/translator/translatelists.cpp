// Translating lists of constants.
#include "../steps/liststeps.h"
#include "translator.h"
#include "values/lastingtexts.h"

namespace engine {

// Whether the text is pushed for a list of constants, which copies its texts itself.
bool translator::is_in_list() {
    if (at_ < list_end_) return true;
    const std::uint32_t words_of_push = 1u + opcode_table[op_push_const_string].words,
                        words_of_copy = 1u + opcode_table[op_copy_const_string].words;
    auto is_at = [&](std::uint32_t place, opcode wanted) {
        const std::uint16_t* word = word_at(place);
        return word && *word == wanted;
    };
    std::uint32_t place = next_;
    while (is_at(place, op_push_const_string) && is_at(place + words_of_push, op_copy_const_string))
        place += words_of_push + words_of_copy;
    const bool is_list = is_at(place, op_build_unbounded_arraylist);
    if (is_list) list_end_ = place;
    return is_list;
}

// Skips the bounds behind a list, and the opcode that gives them to its array, and returns them. Returns none
// if the list has not an item for each place. The upper bound comes first.
ob_array_bound translator::skip_bounds(std::uint16_t count) {
    auto number = [&](std::uint32_t place) {
        const std::uint16_t* push = word_at(place);
        return push && *push == op_push_const_long
                   ? static_cast<std::int32_t>(push[1] | std::uint32_t{push[2]} << 16)
                   : std::numeric_limits<std::int32_t>::min();
    };
    constexpr std::uint32_t words_of_push = 3;
    const std::int32_t upper = number(next_), lower = number(next_ + words_of_push);
    const std::uint16_t* use = word_at(next_ + 2 * words_of_push);
    if (!use || *use != op_transform_unbounded_to_bounded || use[2] != 1 ||
        std::int64_t{upper} - lower + 1 != count)
        return {};
    next_ += 2 * words_of_push + 1 + opcode_table[*use].words;
    return {lower, upper};
}

// Makes a list of constants. Their pushes have made no instructions yet.
bool translator::translate_list(const std::uint16_t* words) {
    if (*words == op_copy_const_string) return top().is == operand_note::text && is_in_list();
    if (*words != op_build_unbounded_arraylist || !words[3] || restart_.is_set) return false;
    const std::uint16_t count = words[3];
    auto is_constant = [&](const operand& each) {
        const bool is_number = each.is == operand_note::constant && !each.may_be_null();
        return each.type == words[1] && (is_number || each.is == operand_note::text);
    };
    if (!std::all_of(stack_.end() - count, stack_.end(), is_constant)) return false;
    for (auto each = stack_.end() - count; words[1] == type_string && each != stack_.end(); ++each) {
        const char16_t* text = values::lasting_text(session_, reinterpret_cast<const char16_t*>(each->bits));
        if (!text) return false;
        each->bits = bits_of(text);
    }
    protect(count);  // the handler makes the first list
    std::optional<ob_array>& model = out_.lists.emplace_back();
    const std::uint32_t list =
        emit(make_list, count, out_.group->id, own_place(stack_.size() - count), bits_of(&model));
    for (auto each = stack_.end() - count; each != stack_.end(); ++each) emit(nullptr, 0, 0, 0, each->bits);
    const ob_array_bound bounds = skip_bounds(count);
    rt_instruction& first = out_.instructions[list + 1];
    first.a = bounds.lower;
    first.b = bounds.upper;
    first.c = static_cast<std::int32_t>(next_);
    stack_.resize(stack_.size() - count);
    push_whole();
    return true;
}

}  // namespace engine
