// Translating texts.
//
// Concatenations that follow each other become one, and go straight to the place that they are assigned to.
// There s = s + a + b appends to s.
#include "shr/text.h"
#include "textsteps.h"
#include "translator.h"

namespace engine {

namespace {

bool puts_result_in_place(std::uint16_t opcode) {
    return opcode == op_pop_pop || opcode == op_pop_free || opcode == op_free_pop || opcode == op_free_free;
}

step* comparison_of(std::uint16_t opcode) {
    switch (opcode) {
        case op_eq_string: return equal_texts;
        case op_ne_string: return unequal_texts;
        case op_gt_string: return greater_texts;
        case op_lt_string: return less_texts;
        case op_ge_string: return greater_or_equal_texts;
        case op_le_string: return less_or_equal_texts;
        default: return nullptr;
    }
}

}  // namespace

bool translator::translate_text(const std::uint16_t* words) {
    switch (*words) {
        case op_push_const_string: push(constant_text(words)); return true;
        case op_copy_const_string:
        case op_copy_lvalue_string:
            if (words[1] != 1 || stack_.empty() || !is_text(top())) return false;
            if (follows(op_assign_string) && assign_texts({top()}, 1, word_at(next_)))
                skip();
            else
                make_text({top()}, 1);
            return true;
        case op_cat_string: return join();
        case op_assign_string: return is_text(top()) && assign_texts({top()}, 1, words);
        case op_len_string: {
            if (!is_text(top())) return false;
            make_items();
            operand text = pop();
            emit(take_text_length, 0, 0, next_place());
            emit_text(text);
            push_number(type_long, true);
            return true;
        }
        default: break;
    }
    step* compare = comparison_of(*words);
    if (!compare || !is_text(top()) || !is_text(top(2))) return false;
    make_items();
    operand b = pop(), a = pop();
    emit(compare, 0, 0, next_place());
    emit_text(a);
    emit_text(b);
    push_number(type_boolean, true);
    return true;
}

translator::operand translator::constant_text(const std::uint16_t* words) const {
    operand text;
    text.is = operand_note::text;
    text.bits = reinterpret_cast<std::uint64_t>(constant(words));
    text.type = type_string;
    return text;
}

bool translator::is_text(const operand& text) const {
    return text.is == operand_note::text || text.is == operand_note::record || text.is == operand_note::whole;
}

void translator::emit_text(const operand& text) {
    if (text.is == operand_note::text)
        emit(nullptr, 0, text_constant,
             static_cast<std::int32_t>(shr_text_length(reinterpret_cast<const char16_t*>(text.bits))),
             text.bits);
    else
        emit(nullptr, text.place, text.is == operand_note::record ? text_record : text_operand);
}

// The opcode that joins, and the one that puts the result in place.
bool translator::skip_concatenation() {
    const std::uint16_t* put = follows(op_cat_string) ? word_at(next_ + 1) : nullptr;
    if (!put || !puts_result_in_place(*put)) return false;
    next_ += 2;
    return true;
}

// A constant or a variable that is joined next.
bool translator::add_piece(std::vector<operand>& pieces) {
    operand piece;
    if (follows(op_push_const_string)) {
        piece = constant_text(word_at(next_));
    } else if (follows(op_push_local_var)) {
        piece.is = operand_note::record;
        piece.place = place_of(word_at(next_)[1]);
    } else {
        return false;
    }
    std::uint32_t before = next_;
    skip();
    if (!skip_concatenation()) return next_ = before, false;
    pieces.push_back(piece);
    return true;
}

bool translator::join() {
    std::uint32_t behind = std::exchange(next_, at_);
    if (!is_text(top()) || !is_text(top(2)) || !skip_concatenation()) return next_ = behind, false;
    std::vector<operand> pieces{top(2), top()};
    std::size_t operands = 2;
    while (pieces.size() < most_pieces) {
        if (operands < stack_.size() && is_text(top(operands + 1)) && skip_concatenation())
            pieces.insert(pieces.begin(), top(++operands));
        else if (!add_piece(pieces))
            break;
    }
    if (follows(op_assign_string) && assign_texts(pieces, operands, word_at(next_)))
        skip();
    else
        make_text(pieces, operands);
    return true;
}

// Only as a statement of its own: another operand might share the former text.
bool translator::assign_texts(const std::vector<operand>& pieces, std::size_t operands,
                              const std::uint16_t* words) {
    access to = stack_.size() == operands + 1 ? target_of(stack_[0], words[1]) : access{};
    if (!to.steps) return false;
    emit(to.steps->store_texts, to, static_cast<std::int32_t>(pieces.size()));
    for (const operand& each : pieces) emit_text(each);
    end_assignment(operands + 1);
    return true;
}

void translator::make_text(const std::vector<operand>& pieces, std::size_t operands) {
    make_items();
    stack_.resize(stack_.size() - operands);
    emit(join_texts, next_place(), 0, static_cast<std::int32_t>(pieces.size()));
    for (const operand& each : pieces) emit_text(each);
    push_whole();
}

}  // namespace engine
