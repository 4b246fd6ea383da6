// Translates p-code that writes letters, numbers, dates and times as texts.
#include "../texts/textsteps.h"
#include "shr/datetime.h"
#include "shr/mask.h"
#include "shr/plainmask.h"
#include "shr/text.h"
#include "translator.h"

namespace engine {

bool translator::write_letter() {
    operand& letter = top();
    // The type of a script's result isn't known here. Only this conversion tells that it is a letter.
    const bool is_result = letter.is == operand_note::whole && !letter.type;
    const bool is_char = letter.is == operand_note::number || letter.is == operand_note::constant;
    if (!is_result && !(is_char && letter.type == type_char)) return false;
    make_items();
    need_flags(letter);
    const std::int32_t place = read(letter, stack_.size() - 1);
    pop();
    emit(make_letter, place, 0, next_place(), letters());
    push_text();
    return true;
}

// Makes a text of the letter below the topmost operand, which is joined to it or compared with it.
bool translator::write_letter_below() {
    make_items();
    const operand above = pop();
    const bool is_written = write_letter();
    push(above);
    return is_written;
}

// Char(number) where a text is wanted: the lower bits of a whole number are those of the letter.
bool translator::write_letter_of_code() {
    operand& code = top();
    const bool is_number = code.is == operand_note::number || code.is == operand_note::constant;
    const bool is_whole = code.type == type_int || code.type == type_long;
    if (!is_number || !is_whole || !follows(op_cnv_char_to_string) || word_at(next_)[1] != 1) return false;
    code.type = type_char;
    skip();
    return write_letter();
}

// Whether the mask itself describes the form. `[general]` and the like ask for the usual form, and `address`
// for the text at that address.
static bool is_own_mask(const char16_t* mask) {
    return *mask && *mask != u'[' && shr_fold_case(*mask) != u'a';
}

// Translates String(number) and String(number, mask).
bool translator::write_number(bool has_mask) {
    const std::size_t first = stack_.size() - 1 - has_mask;
    operand& number = stack_[first];
    const bool is_number = number.is == operand_note::number || number.is == operand_note::constant;
    if (!has_mask && number.type == type_char) return write_letter();
    if (has_mask && top().is != operand_note::text) return false;
    const auto* mask = has_mask ? reinterpret_cast<const char16_t*>(top().bits) : nullptr;
    if (!is_number) return write_moment(number, mask);
    const auto plain = mask ? shr::find_plain_mask(mask) : shr::plain_mask();
    const writing how = plain.is_plain ? writing::through_plain_mask
                        : mask         ? writing::through_mask
                                       : writing::usual;
    step* const writer = find_number_writer(number.type, how);
    if (!writer || (how == writing::through_mask && !is_own_mask(mask))) return false;
    make_items();
    if (plain.is_plain) merge_rounding(number, rounding::rounded, plain.places);
    need_flags(number);
    const std::int32_t place = read(number, first);
    const std::uint32_t made = emit(writer, place, std::bit_cast<std::int32_t>(plain), own_place(first));
    if (how == writing::through_mask) emit_text(top());
    stack_.resize(first);
    push_text();
    if (!has_mask) top().maker = static_cast<std::int32_t>(made);
    return true;
}

// Writes a date or a time by a mask, which is compiled here once.
bool translator::write_moment(const operand& moment, const char16_t* mask) {
    const int kind = moment.type == type_date       ? shr_kind_date
                     : moment.type == type_time     ? shr_kind_time
                     : moment.type == type_datetime ? shr_kind_datetime
                                                    : 0;
    if (!kind || !is_text(moment) || (mask && !is_own_mask(mask))) return false;
    char16_t compiled[shr_mask_size];
    if (mask) shr_format_compile_datetime(compiled, mask, shr_mask_size, shr::user_country());
    make_items();
    const std::size_t first = stack_.size() - 1 - (mask != nullptr);
    only_look_at(stack_[first]);
    emit(engine::write_moment, kind, 0, own_place(first));
    emit_text(stack_[first]);
    if (mask)
        emit_text({.is = operand_note::text, .bits = bits_of(compiled)});
    else
        emit(nullptr);
    stack_.resize(first);
    push_text();
    return true;
}

// Removes the instruction that wrote a number as a text, if the text is only joined to others: joining writes
// the number itself. Returns the instruction.
std::optional<rt_instruction> translator::take_back_number(operand& written) {
    const rt_instruction& writer = out_.instructions.back();
    if (!is_last_made(written) || restart_.is_set || shape_.is_target[at_]) return {};
    for (std::uint16_t type : {type_long, type_int}) {
        if (writer.run != find_number_writer(type, writing::usual)) continue;
        written = {.is = operand_note::number, .place = writer.a, .type = type};
        const rt_instruction taken = writer;
        // The exact loop, which interprets the p-code, can't switch to translated code at the joining: there
        // the operand is a text already.
        std::replace(out_.entries.begin() + taken.pc + 1, out_.entries.begin() + at_ + 1,
                     static_cast<std::uint32_t>(out_.instructions.size()), rt_translation::no_entry);
        out_.instructions.pop_back();
        return taken;
    }
    return {};
}

// Gives the instructions that replace the removed one its place in the p-code, where the interpreter would go
// on. An instruction behind them that frees a reference packet keeps its own place.
void translator::begin_at(const std::optional<rt_instruction>& number) {
    if (!number) return;
    for (auto each = out_.instructions.rbegin(); each->pc >= at_; ++each) {
        if (each->pc > at_) continue;
        each->pc = number->pc;
        each->note = number->note;
    }
}

}  // namespace engine
