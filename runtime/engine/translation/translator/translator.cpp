#include "translator.h"

#include "../../loop.h"
#include "../../machine/hotcode.h"
#include "../calls/callsteps.h"
#include "../patterns/lending.h"
#include "../steps/transfersteps.h"
#include "objmgr/activities.h"

namespace engine {

translator::translator(COB_THIS* session, rt_translation& out, const code_shape& shape)
    : session_(session),
      out_(out),
      shape_(shape),
      by_handler_(options_of(session).by_handler),
      read_only_(read_only_parameters(session, out)) {
    const ob_looksym& table = out.routine->locals;
    for (std::uint32_t i = 0; i < out.variable_count; ++i) {
        const value_record& value = table.entry(i)->value;
        bool nullable = i < out.parameters ? !out.expects_values : value.is_null();
        variables_.push_back({value.type, value.flags, nullable, false});
    }
}

bool translator::run() {
    do {
        again_ = false;
        translate();
    } while (again_ && !gives_up_);
    if (gives_up_) return false;
    for (rt_instruction& each : out_.instructions)
        if (each.run == make_operand_whole) {
            each.data = &out_.notes[each.bits];
            each.a = out_.group->id;
        }
    finish_jumps();
    turn_loops();
    count_rounds();
    for (std::uint16_t i = 0; i < variables_.size(); ++i)
        if (is_sure_number(i)) out_.values.push_back(place_of(i));
    return true;
}

// Whether the opcode only computes from operands and variables.
bool translator::only_computes(std::uint16_t opcode) {
    const opcode_family family = opcode_details[opcode].family;
    return family == opcode_family::push || family == opcode_family::arithmetic ||
           family == opcode_family::conversion;
}

void translator::start_over() {
    restart_ = {};
    item_loop_.reset();
    last_foreign_ = 0;
    computes_from_ = 0;
    stack_.clear();
    jumps_.clear();
    out_.instructions.clear();
    out_.lists.clear();
    out_.item_loops.clear();
    out_.patterns.clear();
    out_.notes.assign(1 + has_begun, {0, 0, 0, 0, 0, 0, operand_note::whole, true});
    note_ = 0;
    at_ = list_end_ = 0;
    line_ = 0;
    falls_through_ = true;
    out_.entries.assign(out_.code->code_bytes / 2 + 1, rt_translation::no_entry);
}

void translator::translate() {
    const std::uint32_t count = out_.code->code_bytes / 2;
    start_over();
    emit(nullptr, 0, 0, 0, bits_of(&out_));
    open_routine();
    for (at_ = 0; at_ < count && !gives_up_; at_ = next_) {
        const std::uint16_t* words = out_.code->code + at_;
        next_ = at_ + 1 + opcode_table[*words].words;
        std::uint16_t depth = shape_.depth[at_];
        if (depth == code_shape::unreachable) continue;
        // Behind a jump or a return nothing is known of the operands but that they are whole.
        if (!falls_through_) {
            stack_.clear();
            push_whole(depth);
        }
        falls_through_ = true;
        if (shape_.is_target[at_]) {
            place_below(0);
            find_item_loop();
        }
        note_ = note_stack();
        if (out_.notes[note_].all_whole)
            out_.entries[at_] = static_cast<std::uint32_t>(out_.instructions.size());
        if (is_told(session_, activity::line)) emit_line();
        translate_opcode(words);
        if (!only_computes(*words)) computes_from_ = out_.instructions.size();
        if (*words == op_gosub) line_ = 0;  // the subroutine comes back from other lines
    }
    at_ = count;
    if (falls_through_) place_below(0);
    note_ = note_stack();
    out_.entries[count] = emit(leave_at_end);
}

// Reports a new line. At the target of a jump that may have come from another line, it is always reported.
void translator::emit_line() {
    const std::uint16_t line = line_of(*out_.code, at_ * std::uint32_t{sizeof(std::uint16_t)});
    if (std::exchange(line_, line) != line || shape_.is_target[at_]) emit(tell_line, 0, 0, 0, line);
}

// Emits the start of the routine, for calls from translated code. The exact loop enters behind it.
void translator::open_routine() {
    if (const std::uint32_t calls = options_of(session_).rounds; calls != translation_options::never)
        emit(count_call, 0, 0, 0, calls);
    out_.owners.clear();
    out_.takes_data = false;
    for (std::uint16_t i = 0; i < variables_.size(); ++i) {
        const value_record declared{0, variables_[i].flags, variables_[i].type};
        const passing passed = passing_of(declared);
        out_.takes_data |= i < out_.parameters && (passed == passing::data || passed == passing::any ||
                                                   passed == passing::converted);
        if (!is_like_number(declared) || !lies_in_slot(i)) out_.owners.push_back(place_of(i));
        if (step* take = i < out_.parameters ? step_of_passing(passed) : nullptr)
            emit(take, place_of(i), declared.type << 16 | declared.flags);
    }
    auto code = bits_of(&out_);
    if (!out_.initial.empty()) emit(open_variables, 0, 0, 0, code);
    if (!out_.made_later.empty()) emit(make_variables, 0, 0, 0, code);
    expect_parameters();
}

// Whether the variable is a number that can't be null.
bool translator::is_sure_number(std::uint16_t index) const {
    const variable& each = variables_[index];
    return !each.nullable && lies_in_slot(index) && is_like_number({0, each.flags, each.type});
}

// Emits tests that parameters are not null, for three at a time.
void translator::expect_parameters() {
    std::vector<std::int32_t> places;
    for (std::uint16_t i = 0; i < variables_.size() && i < out_.parameters; ++i)
        if (is_sure_number(i)) places.push_back(place_of(i));
    for (std::size_t i = 0; i < places.size(); i += 3)
        emit(expect_values, places[i], places[std::min(i + 1, places.size() - 1)],
             places[std::min(i + 2, places.size() - 1)]);
}

void translator::translate_opcode(const std::uint16_t* words) {
    bool known = *words != by_handler_ &&
                 (translate_constant(words) || translate_variable(words) || translate_number(words) ||
                  translate_assignment(words) || translate_control(words) || translate_call(words) ||
                  translate_item(words) || translate_object(words) || translate_list(words) ||
                  translate_text(words) || translate_any(words) || translate_moment(words));
    if (!known) emit_handler(words);
}

std::uint32_t translator::emit(step* run, std::int32_t a, std::int32_t b, std::int32_t c,
                               std::uint64_t bits) {
    rt_instruction made{run,
                        a,
                        b,
                        c,
                        static_cast<std::uint16_t>(restart_.is_set ? restart_.at : at_),
                        restart_.is_set ? restart_.note : note_,
                        {}};
    made.bits = bits;
    out_.instructions.push_back(made);
    return static_cast<std::uint32_t>(out_.instructions.size() - 1);
}

void translator::emit(step* run, const access& place, std::int32_t c) {
    emit(run, place.a, place.b, c, place.bits);
}

// Emits an instruction that may run other code.
void translator::emit_foreign(step* run, std::int32_t a, std::int32_t b, std::int32_t c, std::uint64_t bits) {
    last_foreign_ = static_cast<std::int32_t>(emit(run, a, b, c, bits));
}

// Emits an instruction that belongs behind the translated opcodes: the exact loop would go on there.
void translator::emit_behind(step* run, std::int32_t a, std::int32_t b, std::int32_t c) {
    note_ = note_stack();
    out_.instructions[emit(run, a, b, c)].pc = static_cast<std::uint16_t>(next_);
}

// Emits an instruction that runs the opcode's handler. The handler finds its operands in their slots, and
// leaves its results there.
void translator::emit_handler(const std::uint16_t* words) {
    std::uint32_t taken = operands_taken(words);
    std::int32_t effect = real_effect(words);
    const char* kinds = opcode_details[*words].operands;
    for (std::uint32_t i = 0; kinds[i]; ++i)
        if (kinds[i] == 'd') taken = std::max<std::uint32_t>(taken, words[i + 1]);
    if (*words == op_push_local_var_lv || *words == op_push_local_var_rp) share(words[1]);
    if (*words == op_store_return_val) again_ |= !std::exchange(stores_by_handler_, true);
    bool is_control = opcode_details[*words].family == opcode_family::control;
    bool steers = is_control && *words != op_catch_exception;
    // A handler that joins texts for a field appends in place, so it needs the field's operand, too.
    const bool joins = *words == op_cat_binary || *words == op_cat_string;
    const bool may_grow = joins && stack_.size() > taken && top(taken + 1).is == operand_note::field;
    place_topmost(is_control ? stack_.size() : taken + may_grow);
    emit_foreign(steers ? run_handler_and_follow : run_handler, 0, 0, 0, bits_of(words));
    stack_.resize(stack_.size() - taken);
    push_whole(taken + effect);
    falls_through_ = *words != op_return && *words != op_jump && *words != op_return_sub;
}

void translator::emit_jump(step* run, std::int32_t a, std::int32_t b, std::uint64_t bits, std::uint32_t to,
                           step* inverse) {
    jumps_.push_back({emit(run, a, b, 0, bits), to, inverse});
}

void translator::finish_jumps() {
    for (const jump& each : jumps_)
        aim(out_.instructions[each.from], out_.instructions[out_.entries[each.to]]);
}

// A jump back to the test of a loop becomes the test itself, turned round.
void translator::turn_loops() {
    for (const jump& back : jumps_)
        for (const jump& test : jumps_) {
            rt_instruction &from = out_.instructions[back.from], &tested = out_.instructions[test.from];
            bool is_loop = from.run == jump_always && test.inverse && out_.entries[back.to] == test.from &&
                           out_.entries[test.to] == back.from + 1;
            if (!is_loop) continue;
            from = tested;
            from.run = test.inverse;
            aim(from, out_.instructions[test.from + 1]);
        }
}

void translator::count_rounds() {
    const std::uint32_t rounds = options_of(session_).rounds;
    if (rounds == translation_options::never) return;
    std::vector<std::uint32_t> jumps;
    for (const jump& each : jumps_) jumps.push_back(each.from);
    out_.loops = machine::count_rounds(out_.instructions, std::move(jumps), rounds);
}

// Returns the p-code at that place if it may be joined to the instruction before it, or null.
const std::uint16_t* translator::word_at(std::uint32_t place) const {
    bool joins = place < out_.code->code_bytes / 2 && !shape_.is_target[place] &&
                 out_.code->code[place] != by_handler_;
    return joins ? out_.code->code + place : nullptr;
}

bool translator::follows(opcode next) const { return word_at(next_) && *word_at(next_) == next; }

// Skips the next instruction, and returns it.
const std::uint16_t* translator::skip() {
    const std::uint16_t* skipped = out_.code->code + next_;
    next_ += 1 + opcode_table[*skipped].words;
    return skipped;
}

// The constant that the two words behind an opcode name. The routine need not be running.
const void* translator::constant(const std::uint16_t* words) const {
    return constant_at(out_, words[1] | std::uint32_t{words[2]} << 16);
}

std::uint16_t field_number(const rt_translation& code, std::uint32_t reference) {
    std::uint16_t number;
    std::memcpy(&number, static_cast<const std::byte*>(constant_at(code, reference)) + sizeof(std::uint32_t),
                sizeof number);
    return number;
}

}  // namespace engine
