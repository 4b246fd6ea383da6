// Translates p-code that works on texts.
//
// Concatenations that follow each other become one instruction. If their result is assigned, it goes straight
// to its place; s = s + a + b appends to s.
#include "../patterns/lending.h"
#include "../texts/textsteps.h"
#include "objmgr/prototypes.h"
#include "shr/pattern.h"
#include "shr/text.h"
#include "translator.h"
#include "values/lastingtexts.h"

namespace engine {

namespace {

bool puts_result_in_place(std::uint16_t opcode) {
    return opcode == op_pop_pop || opcode == op_pop_free || opcode == op_free_pop || opcode == op_free_free;
}

struct text_function {
    std::u16string_view name;
    std::string_view takes;  // t: a text, n: a number
    step* run;
};
constexpr text_function text_functions[] = {{u"pos", "tt", find_text},
                                            {u"pos", "ttn", find_text_from},
                                            {u"left", "tn", take_left},
                                            {u"right", "tn", take_right},
                                            {u"mid", "tn", take_rest},
                                            {u"mid", "tnn", take_middle},
                                            {u"trim", "t", take_trimmed},
                                            {u"fill", "tn", fill_text},
                                            {u"space", "n", make_spaces},
                                            {u"replace", "tnnt", replace_part},
                                            {u"lefttrim", "t", take_left_trimmed},
                                            {u"righttrim", "t", take_right_trimmed},
                                            {u"reverse", "t", take_reversed},
                                            {u"lastpos", "tt", find_last_text},
                                            {u"lastpos", "ttn", find_last_text_until}};

}  // namespace

bool translator::translate_text(const std::uint16_t* words) {
    switch (*words) {
        case op_push_const_string: push(constant_text(words)); return true;
        case op_copy_const_string:
        case op_copy_lvalue_string: return words[1] == 1 && copy_text();
        case op_upper:
        case op_lower:
            if (!is_text(top())) return false;
            make_items();
            emit_function(*words == op_upper ? take_upper : take_lower, "t", letters());
            push_text();
            return true;
        case op_dup_stacked_lvalue: return append() || read_target();
        case op_cat_string: return join();
        case op_assign_string: return is_text(top()) && assign_texts({top()}, 1, words);
        case op_asc: return is_text(top()) && take_code_of(pop(), type_int);
        case op_len_string: return is_text(top()) && take_length();
        case op_cnv_string_to_char: return words[1] == 1 && is_text(top()) && take_code_of(pop(), type_char);
        case op_cnv_char_to_string:
            return words[1] == 2 ? write_letter_below() : words[1] == 1 && write_letter();
        default: break;
    }
    if (step* const test = find_text_test(*words)) {
        if (!is_text(top())) return false;
        const operand text = pop();
        emit(test, 0, 0, next_place());
        emit_text(text);
        push_number(type_boolean, true);
        return true;
    }
    const pair_comparison* comparison = find_text_comparison(*words);
    if (!comparison || !is_text(top()) || !is_text(top(2))) return false;
    if (!compare_part(*words)) compare_pair(*comparison);
    return true;
}

// Copies a text, unless it is assigned next: an assignment copies by itself.
bool translator::copy_text() {
    if (stack_.empty() || !is_text(top())) return false;
    const bool is_assigned = follows(op_assign_string) || follows(op_assign_any);
    if (is_assigned && assign_texts({top()}, 1, word_at(next_)))
        skip();
    else
        make_text({top()}, 1);
    return true;
}

// Compares a part that was just cut from a text, as in Left(a, 2) = "ab", without copying it. Returns false
// if a jump may lead between the two steps, or if more operands wait on the stack.
bool translator::compare_part(std::uint16_t opcode) {
    const pair_comparison* comparison = find_part_comparison(opcode);
    if (!comparison || stack_.size() != 2 || restart_.is_set || out_.instructions.size() < 2) return false;
    rt_instruction& cut = *(out_.instructions.end() - 2);
    const std::size_t index = cut.c == own_place(1);
    step* const lender = lender_of_part(cut.run);
    if (!lender || cut.c != own_place(index) || stack_[index].is != operand_note::whole ||
        (&cut)[1].b == text_operand)
        return false;
    for (std::uint32_t at = cut.pc + 1u; at <= at_; ++at)
        if (shape_.is_target[at]) return false;
    cut.run = lender;
    std::fill(out_.entries.begin() + cut.pc + 1, out_.entries.begin() + at_ + 1, rt_translation::no_entry);
    compare_pair(*comparison);
    (out_.instructions.end() - 2 + static_cast<std::ptrdiff_t>(index))->b = text_part;
    return true;
}

// Emits a comparison of the two topmost operands. `of_texts`: the steps for values of type any that turn out
// to be texts.
void translator::compare_pair(const pair_comparison& steps, const pair_comparison* of_texts) {
    const bool jumps = follows(op_jumpfalse) || follows(op_jumptrue);
    if (jumps) place_below(2);
    complete_pair();
    const operand b = pop(), a = pop();
    if (jumps) {
        const std::uint16_t* jump = skip();
        const bool when = *jump == op_jumptrue;
        emit_jump(steps.jump[when], 0, 0, of_texts ? bits_of(of_texts->jump[when]) : 0, jump[1] / 2u);
    } else {
        emit(steps.value, 0, 0, next_place(), of_texts ? bits_of(of_texts->value) : 0);
    }
    emit_value(a);
    emit_value(b);
    if (!jumps) push_number(type_boolean, true);
}

translator::operand translator::constant_text(const std::uint16_t* words) const {
    return {.is = operand_note::text, .bits = bits_of(constant(words)), .type = type_string};
}

void translator::push_text() {
    push_whole();
    top().type = type_string;
}

std::uint64_t translator::letters() const { return bits_of(&session_->run->lasting_texts->letters); }

bool translator::take_length() {
    const operand text = pop();
    emit(take_text_length, out_.expects_values, 0, next_place());
    emit_text(text);
    push_number(type_long, !out_.expects_values);
    return true;
}

// Translates Left(text, 1) and Mid(text, place, 1), if the length is a constant.
bool translator::take_letter_of(step* cut) {
    const operand& length = top();
    if (length.is != operand_note::constant || length.may_be_null() || length.bits != 1) return false;
    if (cut == take_middle)
        pop();
    else if (cut != take_left)
        return false;
    const std::size_t first = stack_.size() - 2;
    operand& place = top();
    const std::int32_t from = read(place, first + 1);
    if (place.may_be_null()) need_flags(place);
    emit(take_letter, from, place.may_be_null(), own_place(first), letters());
    emit_text(top(2));
    stack_.resize(first);
    push_text();
    return true;
}

// A letter that only serves to give its code, as in `Asc(Mid(text, i, 1))`, is never made a text.
void translator::take_code_at_once() {
    const bool is_char = follows(op_cnv_string_to_char) && word_at(next_)[1] == 1;
    if (out_.instructions.size() < 2 || (!is_char && !follows(op_asc))) return;
    rt_instruction& maker = *(out_.instructions.end() - 2);
    if (maker.run != take_letter) return;
    const std::uint16_t type = is_char ? type_char : type_int;
    const bool is_sure = out_.expects_values;
    maker.run = code_inside(is_sure ? plain : marked);
    maker.bits = type;
    skip();
    pop();
    push_number(type, !is_sure, static_cast<std::int32_t>(&maker - out_.instructions.data()),
                is_sure ? code_inside(marked) : nullptr);
}

bool translator::take_code_of(const operand& text, std::uint16_t type) {
    if (text.is == operand_note::text) {
        push_constant(*reinterpret_cast<const char16_t*>(text.bits), type, value_word::inline16);
        return true;
    }
    emit(take_code, out_.expects_values, type, next_place());
    emit_text(text);
    push_number(type, !out_.expects_values);
    return true;
}

// Returns a copy of the constant that lasts as long as the session (lastingtexts.h), so any operand may refer
// to it.
std::uint64_t translator::lasting_text(const operand& constant) {
    const char16_t* lasting =
        values::lasting_text(session_, reinterpret_cast<const char16_t*>(constant.bits));
    gives_up_ |= !lasting;
    return bits_of(lasting);
}

void translator::emit_text(const operand& text) {
    if (text.is == operand_note::number)
        emit(nullptr, text.place, text_number, text.type);
    else if (text.is == operand_note::text)
        emit(nullptr, 0, text_constant,
             static_cast<std::int32_t>(shr_text_length(reinterpret_cast<const char16_t*>(text.bits))),
             lasting_text(text));
    else
        emit(nullptr, text.place, is_record(text) ? text_record : text_operand);
}

// Emits a function of the topmost operands. Its instruction has the places of two numbers (n) in a and b, and
// the next one has that of a third number in a. Each text has an instruction of its own.
std::uint32_t translator::emit_function(step* run, std::string_view takes, std::uint64_t bits) {
    const std::size_t first = stack_.size() - takes.size();
    std::int32_t numbers[3] = {};
    std::size_t count = 0;
    for (std::size_t i = 0; i < takes.size(); ++i)
        if (takes[i] == 'n') numbers[count++] = read(stack_[first + i], first + i);
    const std::uint32_t made = emit(run, numbers[0], numbers[1], own_place(first), bits);
    if (count == std::size(numbers)) emit(nullptr, numbers[2]);
    for (std::size_t i = 0; i < takes.size(); ++i)
        if (takes[i] != 'n') emit_text(stack_[first + i]);
    stack_.resize(first);
    return made;
}

// A constant pattern is compiled here once. A wrong one is left to the function.
bool translator::match_pattern() {
    if (top().is != operand_note::text || !is_text(top(2))) return false;
    const std::u16string_view pattern = reinterpret_cast<const char16_t*>(top().bits);
    std::vector<char16_t>& compiled = out_.patterns.emplace_back(shr_pattern_size(pattern.size()));
    if (pattern.empty() ||
        shr_pattern_compile(compiled.data(), pattern.data(), compiled.size()) != shr_pattern_compiled)
        return false;
    make_items();
    pop();
    const operand text = pop();
    emit(match_text, 0, 0, next_place(), bits_of(compiled.data()));
    emit_text(text);
    push_number(type_boolean, !out_.expects_values);
    return true;
}

// The most frequent system functions need no call.
bool translator::call_on_texts(const ob_called_routine& called, std::size_t count) {
    std::u16string_view name = objmgr::plain_name(called.group, called.prototype());
    if (name == u"char" && count == 1) return write_letter_of_code();
    if (name == u"string" && (count == 1 || count == 2)) return write_number(count == 2);
    if (name == u"match" && count == 2) return match_pattern();
    const auto* function = std::ranges::find_if(text_functions, [&](const text_function& each) {
        return each.name == name && each.takes.size() == count;
    });
    if (function == std::end(text_functions) || called.prototype().argument_count() != count) return false;
    const ob_prototype_argument* declared = objmgr::arguments_of(called.group, called.prototype());
    const std::size_t first = stack_.size() - count;
    auto is_a_text = [&](std::size_t i) { return function->takes[i] == 't'; };
    for (std::size_t i = 0; i < count; ++i)
        if (declared[i].type != (is_a_text(i) ? type_string : type_long) ||
            (is_a_text(i) && !is_text(stack_[first + i])))
            return false;
    make_items();
    if (take_letter_of(function->run)) return true;
    for (std::size_t i = first; i < stack_.size(); ++i) need_flags(stack_[i]);
    emit_function(function->run, function->takes, letters());
    if (called.prototype().return_type == type_long) {
        push_number(type_long, !out_.expects_values);
        return true;
    }
    push_text();
    if (lender_of_part(function->run)) (out_.instructions.end() - 2)->bits = will_grow();
    return true;
}

// Skips the opcode that joins, and the one that puts the result in place.
bool translator::skip_concatenation() {
    const std::uint16_t* put = follows(op_cat_string) ? word_at(next_ + 1) : nullptr;
    if (!put || !puts_result_in_place(*put)) return false;
    next_ += 2;
    return true;
}

// Adds the constant or variable that is joined next.
bool translator::add_piece(std::vector<operand>& pieces) {
    operand piece;
    if (follows(op_push_const_string)) {
        piece = constant_text(word_at(next_));
    } else if (follows(op_push_local_var)) {
        piece = {.is = operand_note::record, .place = place_of(word_at(next_)[1])};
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
    const std::optional<rt_instruction> number = take_back_number(pieces[operands - 1]);
    bool is_assigned = follows(op_assign_string) && operands < stack_.size();
    if (is_assigned && assign_texts(pieces, operands, word_at(next_))) return begin_at(number), skip(), true;
    // Places without steps are left to the handler, which appends: copying the text each time would get
    // slower as it grows.
    if (is_assigned && pieces.size() == 2) {
        if (number) out_.instructions.push_back(*number);
        return next_ = behind, false;
    }
    make_text(pieces, operands);
    begin_at(number);
    return true;
}

// Translates s += x, where x has been computed first. The slot above the operands takes the record of s.
bool translator::append() {
    std::uint32_t behind = next_;
    bool is_assigned =
        stack_.size() == 2 && is_text(top()) && skip_concatenation() && follows(op_assign_string);
    access to = is_assigned ? target_of(top(2), word_at(next_)[1]) : access{};
    if (!to.steps) return next_ = behind, false;
    operand added = top();
    const std::optional<rt_instruction> number = take_back_number(added);
    const operand present{.is = operand_note::record, .place = next_place()};
    fetch_array(top(2));
    emit(to.steps->load[as_inline], to, present.place);
    const bool is_done = assign_texts({present, added}, 1, skip());
    begin_at(number);
    return is_done;
}

// Assigns texts, but only when no other operand is on the stack: that might share the former text.
bool translator::assign_texts(const std::vector<operand>& pieces, std::size_t operands,
                              const std::uint16_t* words) {
    if (stack_.size() != operands + 1) return false;
    const bool is_any = *words == op_assign_any;
    access to = is_any ? any_target(stack_[0], words[1]) : target_of(stack_[0], words[1]);
    if (!to.steps) return false;
    begin_assignment(stack_[0]);
    const bool are_texts = pieces.size() == 1 || std::ranges::any_of(pieces, is_known_text);
    emit(!is_any     ? to.steps->store_texts
         : are_texts ? to.steps->store_any
                     : to.steps->store_sum,
         to, static_cast<std::int32_t>(pieces.size()));
    for (const operand& each : pieces) emit_text(each);
    end_assignment(operands + 1,
                   static_cast<std::uint32_t>(words - out_.code->code) + 1 + opcode_table[*words].words);
    return true;
}

void translator::make_text(const std::vector<operand>& pieces, std::size_t operands) {
    make_items();
    stack_.resize(stack_.size() - operands);
    if (pieces.size() == 1 && pieces[0].is == operand_note::text) {
        emit(hand_out_text, next_place(), 0, 0, lasting_text(pieces[0]));
        return push_text();
    }
    const std::uint32_t copier = emit(join_texts, next_place(), 0, static_cast<std::int32_t>(pieces.size()));
    for (const operand& each : pieces) emit_text(each);
    push_whole();
    if (pieces.size() == 1)
        may_be_lent(copier, join_texts, pieces.front());
    else
        out_.instructions[copier].b = will_grow();
}

// Notes which instruction copied the topmost operand, since that is switched off when the argument is lent
// (lending.h).
void translator::may_be_lent(std::uint32_t copier, step* its_step, const operand& copied) {
    if (copied.is != operand_note::record) return;
    out_.instructions[copier].bits = bits_of(its_step);
    top().copier = static_cast<std::int32_t>(copier);
    top().variable = variable_at(copied.place);
}

}  // namespace engine
