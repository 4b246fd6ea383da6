/*
 * Turns p-code into a list of instructions in one pass from front to back, repeated when the pass
 * learns something that its earlier output did not allow for. A model of the operand stack says
 * what each operand is and where it lies, so most instructions can read values where they already
 * are. Before control flow meets or other code runs, the model is brought back in line with the
 * real slots. Each instruction also carries its p-code word and a note describing the stack at
 * that point. Jumps keep p-code targets until the pass is over, and only then get their distances.
 */
#include "translator.h"

#include "callsteps.h"
#include "steps.h"
#include "transfersteps.h"

namespace engine {

namespace {

// Operands and instructions keep the index of a note in 16 bits.
constexpr std::size_t most_notes = 0xFFFF;
constexpr std::int32_t slot_size = sizeof(expr_stack_slot);

}  // namespace

// The translator keeps references to `out` and `shape`, so both must outlive it. It subtracts
// operand counts from the size of its stack without checks, and so needs a shape that was found
// sound.
translator::translator(COB_THIS* session, rt_translation& out, const code_shape& shape)
    : session_(session), out_(out), shape_(shape), by_handler_(options_of(session).by_handler) {
    const ob_looksym& table = out.routine->locals;
    for (std::uint32_t i = 0; i < out.variable_count; ++i) {
        // A parameter may arrive as null whatever its declaration says; other variables start as
        // never null unless they are declared with a null value.
        const value_record& value = table.entry(i)->value;
        variables_.push_back({value.type, value.flags, i < out.parameters || value.is_null(), false});
    }
}

bool translator::run() {
    do {
        // What was learned about the variables is kept for the next pass. Those marks are only
        // ever set here, never cleared, and a mark that is already set asks for no new pass.
        again_ = false;
        translate();
    } while (again_ && !gives_up_);
    if (gives_up_) return false;
    for (rt_instruction& each : out_.instructions)
        if (each.run == make_operand_whole) {
            // Until now `bits` held the index of the note. A pointer can be taken only once the
            // notes are complete, because the vector may move while it grows.
            each.data = &out_.notes[each.bits];
            each.a = out_.group->id;
        }
    // The order matters: turn_loops() sets distances of its own, which finish_jumps() would
    // overwrite so that the loop went back to its first test.
    finish_jumps();
    turn_loops();
    return true;
}

void translator::translate() {
    std::uint32_t count = out_.code->code_bytes / 2;
    restart_ = {};
    stack_.clear();
    jumps_.clear();
    out_.instructions.clear();
    // Note 0 stands for the empty stack. It is whole, and operands use its index to say that they
    // have no note yet.
    out_.notes.assign(1, {0, 0, 0, 0, 0, 0, operand_note::whole, true, false});
    note_ = 0;
    at_ = 0;
    falls_through_ = true;
    out_.entries.assign(count + 1, rt_translation::no_entry);
    emit(nullptr, 0, 0, 0, reinterpret_cast<std::uint64_t>(&out_));
    if (!out_.initial.empty()) emit(open_variables, 0, 0, 0, reinterpret_cast<std::uint64_t>(&out_));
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
        // Every way to a target must find the operands in the same places, so all go to their
        // slots. The entry is taken after that: code falling in from above runs the placing
        // instructions, and jumps land behind them.
        if (shape_.is_target[at_]) place_below(0);
        note_ = note_stack();
        // Whoever enters here knows nothing of operands that lie elsewhere, so only a place where
        // all are whole gets an entry.
        if (out_.notes[note_].all_whole)
            out_.entries[at_] = static_cast<std::uint32_t>(out_.instructions.size());
        translate_opcode(words);
    }
    at_ = count;
    if (falls_through_) place_below(0);
    note_ = note_stack();
    // Jumps to the end of the code need an instruction to land on, too.
    out_.entries[count] = emit(leave_at_end);
}

void translator::translate_opcode(const std::uint16_t* words) {
    // The families are asked in turn until one accepts the opcode. With `by_handler_` at -1 no
    // opcode is held back, since opcodes are not negative.
    bool known = *words != by_handler_ &&
                 (translate_push(words) || translate_number(words) || translate_assignment(words) ||
                  translate_control(words) || translate_call(words) || translate_item(words) ||
                  translate_object(words) || translate_text(words));
    if (!known) emit_handler(words);
}

std::uint32_t translator::emit(step* run, std::int32_t a, std::int32_t b, std::int32_t c,
                               std::uint64_t bits) {
    // While an item is still to be found, the instruction gets the word and the note from before
    // it, so that the exact loop starts again there and not in the middle.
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

// The handler finds all operands in their slots, and leaves them so.
void translator::emit_handler(const std::uint16_t* words) {
    std::uint32_t taken = operands_taken(words);
    std::int32_t effect = real_effect(words);
    const char* kinds = opcode_details[*words].operands;
    // Some handlers reach deeper than the operands they take. If one is taken but the word says 3,
    // all three are treated as used.
    for (std::uint32_t i = 0; kinds[i]; ++i)
        if (kinds[i] == 'd') taken = std::max<std::uint32_t>(taken, words[i + 1]);
    if (*words == op_push_local_var_lv || *words == op_push_local_var_rp) share(words[1]);
    // The handler gets the address of the variable and may write to it or pass it on.
    for (std::size_t i = stack_.size() - taken; i < stack_.size(); ++i)
        if (stack_[i].is == operand_note::lvalue)
            share(static_cast<std::uint16_t>(variable_at(stack_[i].place)));
    make_items();
    // Instructions made earlier in this pass did not know that a handler stores the result, so the
    // first such store asks for another pass.
    if (*words == op_store_return_val) again_ |= !std::exchange(stores_by_handler_, true);
    // Behind a control instruction the code may go on at a target, where all operands must be
    // whole. Other handlers come back here, so what they can't change may stay where it is, with a
    // copy in its slot.
    bool steers = opcode_details[*words].family == opcode_family::control;
    if (steers)
        place_below(0);
    else
        protect(taken);
    place_copies();
    emit(steers ? run_handler_and_follow : run_handler, 0, 0, 0, reinterpret_cast<std::uint64_t>(words));
    stack_.resize(stack_.size() - taken);
    // With 3 operands used and an effect of -1, three are dropped and two pushed. They are pushed
    // as whole because the handler may have changed what was known of them.
    push_whole(taken + effect);
    falls_through_ = *words != op_return && *words != op_jump && *words != op_return_sub;
}

void translator::emit_jump(step* run, std::int32_t a, std::int32_t b, std::uint64_t bits, std::uint32_t to,
                           step* inverse) {
    // The entry of a target further on doesn't exist yet, so the p-code word is kept and `c` is
    // filled in later.
    jumps_.push_back({emit(run, a, b, 0, bits), to, inverse});
}

void translator::finish_jumps() {
    // The distance counts from the jump itself: from instruction 20 to an entry at 12 it is -8.
    for (const jump& each : jumps_)
        out_.instructions[each.from].c = static_cast<std::int32_t>(out_.entries[each.to] - each.from);
}

// A jump back to the test of a loop becomes the test itself, turned round.
void translator::turn_loops() {
    for (const jump& back : jumps_)
        for (const jump& test : jumps_) {
            rt_instruction &from = out_.instructions[back.from], &tested = out_.instructions[test.from];
            // Say the test is instruction 5 and leaves the loop for 21, and the jump at 20 goes
            // back to 5. Instruction 20 becomes the inverse test with a distance of 5 + 1 - 20 =
            // -14: it goes on at 6 while the loop lasts, and otherwise falls through to 21. That
            // works only if the test is the first instruction of the loop and leaves it right
            // behind the jump.
            bool is_loop = from.run == jump_always && test.inverse && out_.entries[back.to] == test.from &&
                           out_.entries[test.to] == back.from + 1;
            if (!is_loop) continue;
            from = tested;
            from.run = test.inverse;
            from.c = static_cast<std::int32_t>(test.from + 1 - back.from);
        }
}

// ---- operands

std::int32_t translator::own_place(std::size_t index) const {
    // Operands lie behind the frame at positive places, variables before it at negative ones; the
    // sign alone tells them apart.
    return static_cast<std::int32_t>(sizeof(frame)) + static_cast<std::int32_t>(index) * slot_size;
}

translator::operand translator::pop() {
    operand popped = stack_.back();
    stack_.pop_back();
    return popped;
}

void translator::push_whole(std::uint32_t count) {
    for (; count; --count) {
        push(whole_at(stack_.size()));
    }
}

// What it is turns out when it is there.
translator::operand translator::whole_at(std::size_t index) const {
    operand whole;
    whole.place = own_place(index);
    whole.flags = value_flag::null;
    return whole;
}

void translator::push_constant(std::uint64_t bits, std::uint16_t type, std::uint16_t flags) {
    operand pushed;
    pushed.is = operand_note::constant;
    pushed.bits = bits;
    pushed.type = type;
    pushed.flags = flags;
    push(pushed);
}

void translator::push_record(std::uint16_t type) {
    operand pushed;
    pushed.is = operand_note::record;
    pushed.place = own_place(stack_.size());
    pushed.type = type;
    pushed.flags = value_flag::null;
    push(pushed);
}

// Makes no instruction: the operand points at the variable itself. Code that changes the variable
// must call save_uses() first, or the operand would show the new value.
void translator::push_variable(std::uint16_t index) {
    const variable& pushed_one = variables_[index];
    bool is_number = lies_in_slot(index) &&
                     (is_inline({0, pushed_one.flags, pushed_one.type}) || lies_in_cell(pushed_one.type));
    operand pushed;
    pushed.is = is_number ? operand_note::number : operand_note::record;
    pushed.place = place_of(index);
    pushed.type = pushed_one.type;
    pushed.flags = pushed_one.flags & ~value_flag::null;
    if (lies_in_cell(pushed.type)) pushed.flags = value_word::heap;
    // The null bit comes from what this translation has found out, not from the declaration.
    if (pushed_one.nullable) pushed.flags |= value_flag::null;
    push(pushed);
}

// The result lies in the slot on top of the stack, so the operands it was computed from must have
// been popped before.
void translator::push_number(std::uint16_t type, bool null, std::int32_t maker, step* complete) {
    operand pushed;
    pushed.is = operand_note::number;
    pushed.place = own_place(stack_.size());
    pushed.type = type;
    pushed.flags = flags_of_number(type) | (null ? value_flag::null : 0);
    pushed.maker = maker;
    pushed.complete = complete;
    push(pushed);
}

// Notes for all operands; those that haven't changed keep theirs.
std::uint16_t translator::note_stack() {
    std::uint16_t below = 0;
    for (std::size_t i = 0; i < stack_.size(); ++i) {
        operand& each = stack_[i];
        // Notes form a chain through `below`, so a change makes new notes for that operand and all
        // above it. If the second of three changes, the first keeps its note and the other two get
        // new ones.
        if (!each.note || out_.notes[each.note].below != below) {
            operand_note::kind is = each.is_placed ? operand_note::whole : each.is;
            bool whole = is == operand_note::whole && out_.notes[below].all_whole;
            if (out_.notes.size() > most_notes) gives_up_ = true;
            each.note = static_cast<std::uint16_t>(out_.notes.size());
            bool counts = is == operand_note::self || is == operand_note::field ||
                          (is == operand_note::record && may_be_object(each));
            // `whole` and the last member take in the notes below, so the topmost note answers for
            // the entire stack.
            out_.notes.push_back({each.bits, each.place, each.type, each.flags, below,
                                  static_cast<std::uint16_t>(i + 1), is, whole,
                                  counts || out_.notes[below].is_counted});
        }
        below = each.note;
    }
    return below;
}

void translator::need_flags(operand& read) {
    // The instruction that made the number is exchanged afterwards for one that writes the flags
    // as well. This happens once, and costs nothing when nobody reads them.
    if (!read.complete) return;
    out_.instructions[read.maker].run = read.complete;
    read.complete = nullptr;
}

// False for what only a note can describe: objects, and what is rare.
bool translator::emit_whole(const operand& made, std::int32_t own) {
    // The type goes into the upper half and the flags into the lower. The null bit is left out,
    // since it only says that the operand may be null.
    std::uint32_t word = std::uint32_t{made.type} << 16 | (made.flags & ~std::uint32_t{value_flag::null});
    std::uint16_t null = made.flags & value_flag::null;
    bool is_cell = lies_in_cell(made.type);
    switch (made.is) {
        case operand_note::constant:
            if (is_cell || null) return false;
            emit(make_constant_whole, static_cast<std::int32_t>(word), 0, own, made.bits);
            return true;
        case operand_note::text:
            emit(make_constant_whole,
                 static_cast<std::int32_t>(std::uint32_t{type_string} << 16 | value_word::heap), 0, own,
                 made.bits);
            return true;
        case operand_note::number:
            if (made.type == type_decimal) return false;
            emit(is_cell ? make_cell_whole : make_number_whole, made.place, null, own, word);
            return true;
        case operand_note::record:
            if (made.type != type_string) return false;
            emit(make_text_whole, made.place, out_.group->id, own);
            return true;
        case operand_note::lvalue: emit(make_lvalue_whole, made.place, out_.group->id, own); return true;
        default: return false;
    }
}

// The operand is in its own slot from now on, and nothing else is known of it.
void translator::place(std::size_t index) {
    operand& each = stack_[index];
    if (each.is == operand_note::whole || each.is == operand_note::unmade) return;
    // An lvalue in a slot can be read by other code, which then reaches the variable.
    if (each.is == operand_note::lvalue) share(static_cast<std::uint16_t>(variable_at(each.place)));
    if (!each.is_placed) {
        // The operand needs its current note before the instruction is made, because
        // make_operand_whole works from it. If a copy is already in the slot, no instruction is
        // needed and only the model changes.
        note_ = note_stack();
        if (!emit_whole(each, own_place(index))) emit(make_operand_whole, 0, 0, 0, each.note);
    }
    each = whole_at(index);
    note_ = note_stack();
}

// Operands that lie in their slots, too, need not be put there each time when other code runs.
void translator::place_copies() {
    for (std::size_t i = 0; i < stack_.size(); ++i) {
        operand& each = stack_[i];
        if (each.is_placed || each.is == operand_note::whole || !emit_whole(each, own_place(i))) continue;
        each.is_placed = true;
        // Forces a new note that calls the operand whole, while the translator still knows what it
        // is and where else to read it.
        each.note = 0;
    }
    note_ = note_stack();
}

// All but the topmost ones.
void translator::place_below(std::size_t topmost) {
    if (restart_.is_set) make_items();
    // The sum avoids `size() - topmost`, which would wrap on a stack shorter than `topmost`.
    for (std::size_t i = 0; i + topmost < stack_.size(); ++i) place(i);
}

// Where the number lies; a constant gets a slot.
std::int32_t translator::read(operand& number, std::size_t index) {
    if (number.is != operand_note::constant) return number.place;
    std::int32_t own = own_place(index);
    emit(lies_in_cell(number.type) ? load_cell : load_inline, number.type, number.flags, own, number.bits);
    // Changes the caller's operand, so that a second read finds the number in its slot and loads
    // nothing.
    number.is = operand_note::number;
    return number.place = own;
}

// The constant that the two words behind an opcode name. The routine need not be running.
const void* translator::constant(const std::uint16_t* words) const {
    // The low word comes first: 0x0010 and 0x0001 make 0x10010.
    std::uint32_t reference = words[1] | std::uint32_t{words[2]} << 16;
    const ob_conpool* pool = reference & group_pool_reference ? out_.group->pool : out_.routine->pool;
    return pool->item(reference);
}

// Whether the operand is still to be read from there.
bool translator::is_used(std::int32_t place, std::size_t index) const {
    const operand& each = stack_[index];
    // An lvalue stands for the variable and not for its value, so a change doesn't matter to it.
    // Constants and texts carry what they need in `bits`, and their place means nothing.
    return each.place == place && each.is != operand_note::lvalue && each.is != operand_note::constant &&
           each.is != operand_note::text;
}

// Before a variable changes.
void translator::save_uses(std::uint16_t variable, std::size_t topmost) {
    // If x is pushed and then assigned to, the pushed operand must keep the old value and is
    // copied to its slot first. The topmost operands are left to the caller.
    for (std::size_t i = 0; i + topmost < stack_.size(); ++i)
        if (is_used(place_of(variable), i)) place(i);
}

// A type that isn't known may be a class.
bool translator::may_be_object(const operand& record) const {
    return is_class_type(record.type) || !record.type || record.type == type_any;
}

// Before other code runs: what it could change, and objects, which must count the operand. The object of a
// field may stay where it is only in a variable.
void translator::protect(std::size_t topmost) {
    for (std::size_t i = 0; i + topmost < stack_.size(); ++i) {
        const operand& each = stack_[i];
        std::int32_t variable = variable_at(each.place);
        bool is_shared = variable >= 0 && variables_[static_cast<std::size_t>(variable)].shared;
        bool is_own_field = each.is == operand_note::field && each.place == own_object;
        // Numbers and records move only if their variable is shared, or if a record may be an
        // object. Results in their own slots belong to no variable, so they count as unshared.
        switch (each.is) {
            case operand_note::self: place(i); break;
            case operand_note::field:
                if (!is_own_field && (variable < 0 || is_shared)) place(i);
                break;
            case operand_note::record:
                if (is_shared || may_be_object(each)) place(i);
                break;
            case operand_note::number:
                if (is_shared) place(i);
                break;
            default: break;
        }
    }
}

// ---- variables

std::int32_t translator::place_of(std::uint16_t variable) const {
    // With 3 variables, the first lies 3 slots before the frame and the last 1 slot before it.
    // variable_at() turns this round: -3 + 3 gives variable 0.
    return (variable - static_cast<std::int32_t>(out_.variable_count)) * slot_size;
}

// The variable that lies there; negative for operands.
std::int32_t translator::variable_at(std::int32_t place) const {
    return place < 0 ? place / slot_size + static_cast<std::int32_t>(out_.variable_count) : -1;
}

void translator::may_be_null(std::uint16_t variable) {
    // Only the first discovery asks for another pass; otherwise run() would never end.
    if (!std::exchange(variables_[variable].nullable, true)) again_ = true;
}

void translator::share(std::uint16_t variable) {
    if (!std::exchange(variables_[variable].shared, true)) again_ = true;
    // Whoever has the address may also store a null there.
    may_be_null(variable);
}

// Numbers that have a cell may have another than the slot's once somebody else writes to them.
bool translator::lies_in_slot(std::uint16_t variable) const {
    return !variables_[variable].shared || !lies_in_cell(variables_[variable].type);
}

bool translator::follows(opcode next) const {
    // An opcode that something jumps to can't be merged with the one before it, because the jump
    // needs an entry of its own there.
    return next_ < out_.code->code_bytes / 2 && out_.code->code[next_] == next && !shape_.is_target[next_];
}

// Call this only after follows() has found an opcode there. The main loop then goes on behind the
// one that was merged.
void translator::skip() { next_ += 1 + opcode_table[out_.code->code[next_]].words; }

}  // namespace engine
