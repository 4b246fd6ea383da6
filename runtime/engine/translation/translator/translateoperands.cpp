// What the translator knows of operands and variables, and how operands get into their slots.
#include "../steps/anysteps.h"
#include "../steps/transfersteps.h"
#include "translator.h"

namespace engine {

namespace {

constexpr std::size_t most_notes = 0xFFFF;
constexpr std::int32_t slot_size = sizeof(expr_stack_slot);

}  // namespace

// ---- operands

std::int32_t translator::own_place(std::size_t index) const {
    return static_cast<std::int32_t>(sizeof(frame)) + static_cast<std::int32_t>(index) * slot_size;
}

translator::operand translator::pop() {
    operand popped = stack_.back();
    stack_.pop_back();
    return popped;
}

void translator::push_whole(std::uint32_t count) {
    for (; count; --count) push(whole_at(stack_.size()));
}

// Returns an operand in its own slot, whose type isn't known.
translator::operand translator::whole_at(std::size_t index) const {
    return {.place = own_place(index), .flags = value_flag::null};
}

void translator::push_constant(std::uint64_t bits, std::uint16_t type, std::uint16_t flags) {
    push({.is = operand_note::constant, .bits = bits, .type = type, .flags = flags});
}

void translator::push_record(std::uint16_t type) {
    push({.is = operand_note::record, .place = next_place(), .type = type, .flags = value_flag::null});
}

void translator::push_held(std::int32_t place) {
    push({.is = operand_note::held, .place = place, .flags = value_flag::null});
}

void translator::push_variable(std::uint16_t index) {
    const variable& pushed_one = variables_[index];
    bool is_number = lies_in_slot(index) && is_like_number({0, pushed_one.flags, pushed_one.type});
    operand pushed;
    pushed.is = is_number ? operand_note::number : operand_note::record;
    pushed.place = place_of(index);
    pushed.type = pushed_one.type;
    pushed.flags = pushed_one.flags & ~value_flag::null;
    if (is_number && lies_in_cell(pushed.type)) pushed.flags = value_word::heap;
    if (pushed_one.nullable || !is_number) pushed.flags |= value_flag::null;
    pushed.places = places_of(index);
    push(pushed);
}

void translator::push_number(std::uint16_t type, bool null, std::int32_t maker, step* complete) {
    const std::uint16_t flags = flags_of_number(type) | (null ? value_flag::null : 0);
    push({.is = operand_note::number,
          .place = next_place(),
          .type = type,
          .flags = flags,
          .maker = maker,
          .complete = complete});
}

bool translator::is_text(const operand& text) {
    return text.is == operand_note::text || text.is == operand_note::record ||
           text.is == operand_note::whole || (text.is == operand_note::held && text.type);
}

bool translator::is_known_text(const operand& value) {
    return value.is == operand_note::text ||
           (value.type == type_string && (is_record(value) || value.is == operand_note::whole));
}

bool translator::may_be_text(const operand& value) {
    return value.is == operand_note::text || is_record(value) || value.is == operand_note::whole;
}

bool translator::is_value(const operand& value) {
    return may_be_text(value) || value.is == operand_note::number || value.is == operand_note::constant;
}

// Makes notes for all operands, and returns the topmost one's. Those that haven't changed keep theirs.
std::uint16_t translator::note_stack() {
    std::uint16_t below = 0;
    for (std::size_t i = 0; i < stack_.size(); ++i) {
        operand& each = stack_[i];
        if (!each.note || out_.notes[each.note].below != below) {
            operand_note::kind is = each.is_placed ? operand_note::whole : each.is;
            bool whole = is == operand_note::whole && out_.notes[below].all_whole;
            if (out_.notes.size() > most_notes) gives_up_ = true;
            each.note = static_cast<std::uint16_t>(out_.notes.size());
            out_.notes.push_back({each.bits, each.place, each.type, each.flags, below,
                                  static_cast<std::uint16_t>(i + 1), is, whole});
        }
        below = each.note;
    }
    return below;
}

// The instruction that made the number then writes its flags, too.
void translator::need_flags(operand& read) {
    if (!read.complete) return;
    out_.instructions[read.maker].run = read.complete;
    read.complete = nullptr;
}

// Drops the loading of the operand's class, which isn't needed.
void translator::need_no_group(const operand& used) {
    if (used.is == operand_note::record && used.loader)
        out_.instructions[used.loader].run = used.target.steps->load[as_inline];
}

// Lets the operand be loaded as a mere number, which is expected not to be null.
void translator::need_number(operand& used) {
    if (used.is != operand_note::record || !used.loader) return;
    out_.instructions[used.loader].run = loads_of(*used.target.steps)[as_inline];
    if (out_.expects_values) used.flags &= ~value_flag::null;
}

// Does what need_number does, also for the result of a call: it is tested for null once, not in each use.
void translator::need_value(operand& used) {
    need_number(used);
    if (!out_.expects_values || used.is != operand_note::whole || !used.may_be_null()) return;
    emit(expect_values, used.place, used.place, used.place);
    used.flags &= ~value_flag::null;
}

// Whether the value can be loaded into a whole operand: nothing since could have left translated code.
bool translator::can_load_whole(const operand& made) const {
    auto goes_on = [](const rt_instruction& each) {
        return each.run == make_variable_whole || each.run == make_number_whole ||
               each.run == make_constant_whole;
    };
    return made.loader &&
           std::all_of(out_.instructions.begin() + made.loader + 1, out_.instructions.end(), goes_on);
}

// Emits an instruction that makes the operand whole. False for rare kinds, which need their note.
bool translator::emit_whole(const operand& made, std::int32_t own) {
    std::uint32_t word = std::uint32_t{made.type} << 16 | (made.flags & ~std::uint32_t{value_flag::null});
    std::uint16_t null = made.flags & value_flag::null;
    bool is_cell = lies_in_cell(made.type);
    switch (made.is) {
        case operand_note::constant:
            if (is_cell || null || is_class_type(made.type)) return false;
            emit(make_constant_whole, static_cast<std::int32_t>(word), 0, own, made.bits);
            return true;
        case operand_note::text: emit(hand_out_text, own, 0, 0, lasting_text(made)); return true;
        case operand_note::number:
            if (is_class_type(made.type)) return false;
            emit(made.type == type_decimal ? make_decimal_whole
                 : is_cell                 ? make_cell_whole
                                           : make_number_whole,
                 made.place, null, own, word);
            return true;
        case operand_note::record:
            if (can_load_whole(made))
                out_.instructions[made.loader].run = made.target.steps->load_whole;
            else
                emit(made.place == own ? make_record_whole : make_variable_whole, made.place, out_.group->id,
                     own);
            return true;
        case operand_note::held: emit(make_held_whole, made.place, out_.group->id, own); return true;
        case operand_note::lvalue: emit(make_lvalue_whole, made.place, out_.group->id, own); return true;
        default: return false;
    }
}

// Puts an operand into its own slot. From then on nothing else is known of it.
void translator::place(std::size_t index) {
    make_items();
    operand& each = stack_[index];
    if (each.is == operand_note::whole) return;
    if (each.is == operand_note::lvalue) share(static_cast<std::uint16_t>(variable_at(each.place)));
    if (!each.is_placed) {
        note_ = note_stack();
        if (!emit_whole(each, own_place(index))) emit(make_operand_whole, 0, 0, 0, each.note);
    }
    const operand placed = std::exchange(each, whole_at(index));
    if (placed.is == operand_note::record) each.variable = variable_at(placed.place);
    if (placed.is == operand_note::field && placed.target.steps == &steps_of(place_kind::plain_field)) {
        each.form = placed.form;
        each.target = {&steps_of(place_kind::packed_field), each.place, placed.target.b, placed.target.bits};
    }
    note_ = note_stack();
}

// Puts the topmost operands into their slots, for other code that takes them. Numbers and addresses below get
// a copy there, so that they need not be put there each time when other code runs.
void translator::place_topmost(std::size_t count) {
    protect(count);
    for (std::size_t i = 0; i < stack_.size(); ++i) {
        operand& each = stack_[i];
        if (i + count >= stack_.size()) {
            place(i);
        } else if (!each.is_placed && !is_record(each) && emit_whole(each, own_place(i))) {
            each.is_placed = true;
            each.note = 0;
        }
    }
    note_ = note_stack();
}

// Puts all but the topmost operands into their slots.
void translator::place_below(std::size_t topmost) {
    make_items();
    for (std::size_t i = 0; i + topmost < stack_.size(); ++i) place(i);
}

// Moves a variable's value to the topmost operand, which is a copy of it.
void translator::give_topmost(step* giver) {
    const std::size_t index = stack_.size() - 1;
    emit(giver, top().place, out_.group->id, own_place(index));
    top() = whole_at(index);
    note_ = note_stack();
}

// Returns where the number lies. A constant is loaded into a slot.
std::int32_t translator::read(operand& number, std::size_t index) {
    need_number(number);
    if (number.is != operand_note::constant) return number.place;
    std::int32_t own = own_place(index);
    emit(number.type == type_decimal ? load_decimal
         : lies_in_cell(number.type) ? load_cell
                                     : load_inline,
         number.type, number.flags, own, number.bits);
    number.is = operand_note::number;
    return number.place = own;
}

// Whether the operand is still to be read from there.
bool translator::is_used(std::int32_t place, std::size_t index) const {
    const operand& each = stack_[index];
    return each.place == place && each.is != operand_note::lvalue && each.is != operand_note::constant &&
           each.is != operand_note::text;
}

// Puts operands that are still read from a variable into their slots, before the variable changes.
void translator::save_uses(std::uint16_t variable, std::size_t topmost) {
    for (std::size_t i = 0; i + topmost < stack_.size(); ++i)
        if (is_used(place_of(variable), i)) place(i);
}

// Puts operands below the topmost ones into their slots, before other code or an assignment through an
// address could change them. Copies of records go there, too: they must count their objects.
void translator::protect(std::size_t topmost) {
    for (std::size_t i = 0; i + topmost < stack_.size(); ++i) {
        const operand& each = stack_[i];
        if (each.is == operand_note::unmade) make_items();
        bool has_source = is_record(each) || each.is == operand_note::field || each.is == operand_note::item;
        if (has_source && each.place == own_place(i)) {
            place(i);
        } else if (has_source || each.is == operand_note::number) {
            std::int32_t variable = variable_at(each.place);
            if (variable >= 0 && variables_[static_cast<std::size_t>(variable)].shared) place(i);
        }
    }
}

// ---- variables

std::int32_t translator::place_of(std::uint16_t variable) const {
    return (variable - static_cast<std::int32_t>(out_.variable_count)) * slot_size;
}

// Returns the variable that lies there; negative for operands.
std::int32_t translator::variable_at(std::int32_t place) const {
    return place < 0 ? place / slot_size + static_cast<std::int32_t>(out_.variable_count) : -1;
}

void translator::may_be_null(std::uint16_t variable) {
    if (!std::exchange(variables_[variable].nullable, true)) again_ = true;
}

void translator::share(std::uint16_t variable) {
    if (!std::exchange(variables_[variable].shared, true)) again_ = true;
    may_be_null(variable);
}

// Whether the variable's number is in its slot. One that needs a cell may be in another cell than the slot's
// once other code has written to the variable.
bool translator::lies_in_slot(std::uint16_t variable) const {
    return !variables_[variable].shared || !lies_in_cell(variables_[variable].type);
}

}  // namespace engine
