// Translating texts.
//
// s = s + a + b appends to s. A text may be lent to the operand of a later piece, so the pieces behind the
// first two must be constants and variables, which are read only when the whole has been found.
#include "shr/text.h"
#include "textsteps.h"
#include "translator.h"
#include "variables.h"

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
            // The assignment copies.
            return words[1] == 1 && follows(op_assign_string) && by_handler_ != op_assign_string &&
                   is_text(stack_.back()) && text_variable(stack_[stack_.size() - 2]) >= 0;
        case op_cat_string: return join(words);
        case op_assign_string: return assign_to_text(words);
        case op_len_string: {
            if (!is_text(stack_.back())) return false;
            make_items();
            operand text = pop();
            emit(take_text_length, 0, 0, own_place(stack_.size()));
            emit_text(text);
            push_number(type_long, true);
            return true;
        }
        default: break;
    }
    step* compare = comparison_of(*words);
    if (!compare || !is_text(stack_.back()) || !is_text(stack_[stack_.size() - 2])) return false;
    make_items();
    operand b = pop(), a = pop();
    emit(compare, 0, 0, own_place(stack_.size()));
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

// The string variable that the operand is the address of; negative for others.
std::int32_t translator::text_variable(const operand& place) const {
    if (place.is != operand_note::lvalue) return -1;
    std::int32_t index = variable_at(place.place);
    const variable& named = variables_[static_cast<std::size_t>(index)];
    bool holds_text =
        named.type == type_string && !(named.flags & (value_flag::array | value_flag::takes_any));
    return holds_text ? index : -1;
}

// More pieces, as far as they are constants and other variables: each is a push, a concatenation and the
// opcode that puts the result in place. Gives the word behind them.
std::uint32_t translator::find_pieces(std::vector<operand>& pieces) const {
    const std::uint16_t* code = out_.code->code;
    std::uint32_t count = out_.code->code_bytes / 2, at = next_;
    auto is_there = [&](std::uint32_t place) {
        return place < count && !shape_.is_target[place] && code[place] != by_handler_;
    };
    for (;;) {
        std::uint32_t push = at, join = push + 1 + (push < count ? opcode_table[code[push]].words : 0u),
                      put = join + 1;
        bool is_piece = is_there(push) && is_there(join) && is_there(put) && code[join] == op_cat_string &&
                        puts_result_in_place(code[put]);
        if (!is_piece) return at;
        operand piece;
        if (code[push] == op_push_const_string) {
            piece = constant_text(code + push);
        } else if (code[push] == op_push_local_var) {
            piece.is = operand_note::record;
            piece.place = place_of(code[push + 1]);
        } else {
            return at;
        }
        pieces.push_back(piece);
        at = put + 1;
    }
}

bool translator::join(const std::uint16_t*) {
    std::size_t first = stack_.size() - 2;
    bool is_known = next_ < out_.code->code_bytes / 2 && !shape_.is_target[next_] &&
                    puts_result_in_place(out_.code->code[next_]) && by_handler_ != out_.code->code[next_];
    if (!is_known || !is_text(stack_[first]) || !is_text(stack_[first + 1])) return false;
    make_items();
    ++next_;
    std::vector<operand> pieces{stack_[first], stack_[first + 1]};
    next_ = find_pieces(pieces);
    std::int32_t target = first ? text_variable(stack_[first - 1]) : -1;
    bool appends = target >= 0 && pieces[0].is == operand_note::record &&
                   pieces[0].place == stack_[first - 1].place && follows(op_assign_string) &&
                   out_.code->code[next_ + 1] == 0 && by_handler_ != op_assign_string;
    for (std::size_t i = 1; i < pieces.size(); ++i) appends &= pieces[i].place != pieces[0].place;
    for (std::size_t i = 0; appends && i + 1 < first; ++i) appends = !is_used(pieces[0].place, i);
    if (appends) {
        pieces.erase(pieces.begin());
        skip();
    }
    emit(appends ? append_texts : join_texts, static_cast<std::int32_t>(pieces.size()), 0,
         appends ? stack_[first - 1].place : own_place(first));
    for (const operand& each : pieces) emit_text(each);
    stack_.resize(appends ? first - 1 : first);
    if (!appends) push_whole();
    return true;
}

bool translator::assign_to_text(const std::uint16_t* words) {
    const operand& place = stack_[stack_.size() - 2];
    if (text_variable(place) < 0 || words[1] != 0 || !is_text(stack_.back())) return false;
    for (std::size_t i = 0; i + 2 < stack_.size(); ++i)
        if (is_used(place.place, i)) return false;
    operand value = pop(), to = pop();
    emit(assign_text, 0, 0, to.place);
    emit_text(value);
    return true;
}

}  // namespace engine
