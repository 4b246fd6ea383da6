// Translating dates, times and datetimes.
#include "momentsteps.h"
#include "prototypes.h"
#include "translator.h"

namespace engine {

namespace {

bool is_moment_type(std::uint16_t type) {
    return type == type_date || type == type_time || type == type_datetime;
}

// For a letter of moment_function::takes; any is what the compiler passes as it is.
std::uint16_t declared_as(char taken) {
    switch (taken) {
        case 'd': return type_date;
        case 't': return type_time;
        case 'i': return type_int;
        case 'l': return type_long;
        default: return type_any;
    }
}

}  // namespace

// Compiled code has the types right: what it takes for a date is one.
bool translator::is_moment(const operand& moment) {
    return moment.is == operand_note::record || moment.is == operand_note::moment ||
           moment.is == operand_note::whole ||
           (moment.is == operand_note::held && is_moment_type(moment.type));
}

// The value already lies in its own stack slot; only the note is narrowed from whole to moment, so
// that type and kind are known to later opcodes.
void translator::push_moment(std::uint16_t type) {
    push_whole();
    top().is = operand_note::moment;
    top().type = type;
}

bool translator::translate_moment(const std::uint16_t* words) {
    switch (*words) {
        case op_copy_lvalue_date:
        case op_copy_lvalue_time:
        case op_copy_lvalue_datetime: {
            if (words[1] != 1 || !is_moment(top())) return false;
            // Only a value that still lies in a record needs copying. If the assignment comes
            // next, the copy is left out too, because assign_moment() stores straight from where
            // the value lies.
            if (!is_record(top()) || follows(op_assign_time)) return true;
            // The note is popped first, so that next_place() names the very slot that the copied
            // operand had. Its note is kept for the source and the type.
            const operand copied = pop();
            emit(take_moment, 0, 0, next_place());
            emit_text(copied);
            push_moment(copied.type);
            return true;
        }
        case op_assign_time: return assign_moment(words[1]);
        default: break;
    }
    const text_comparison* comparison = find_moment_comparison(*words);
    // Whose data is to be freed the operand itself tells here.
    if (!comparison || !is_moment(top()) || !is_moment(top(2))) return false;
    compare_named(*comparison);
    return true;
}

bool translator::assign_moment(std::uint16_t form) {
    // Just the target and the value may be on the stack, the value on top.
    if (stack_.size() != 2 || !is_moment(top())) return false;
    const access to = target_of(top(2), form);
    if (!to.steps) return false;
    // The store stands between begin_assignment() and end_assignment(), and the instruction that
    // names the value comes right behind it. Both operands must keep their notes until the end.
    begin_assignment(top(2));
    emit(to.steps->store_moment, to, 0);
    emit_text(top());
    end_assignment(2, next_);
    return true;
}

bool translator::call_on_moments(const ob_called_routine& called, std::size_t count) {
    const moment_function* function =
        find_moment_function(objmgr::plain_name(called.group, called.prototype()), count);
    // The function was found by name and number of arguments; the prototype must agree before its
    // declared arguments are read by index.
    if (!function || called.prototype().argument_count() != count) return false;
    const ob_prototype_argument* declared = objmgr::arguments_of(called.group, called.prototype());
    const std::size_t first = stack_.size() - count;
    for (std::size_t i = 0; i < count; ++i) {
        const operand& given = stack_[first + i];
        const std::uint16_t type = declared_as(function->takes[i]);
        const bool is_number = given.is == operand_note::number || given.is == operand_note::constant;
        const bool is_whole_number = is_number && (given.type == type_int || given.type == type_long);
        // The declared type must match the letter exactly, while a given number may be int or
        // long. For "di" the prototype must declare a date and an int; a moment with a long
        // passes, a moment with a decimal does not.
        if (declared[i].type != type || !(is_moment_type(type) ? is_moment(given) : is_whole_number))
            return false;
    }
    make_items();
    for (std::size_t i = first; i < stack_.size(); ++i) {
        need_flags(stack_[i]);
        // A constant has its value in the note and no place in the frame, so it is read into one
        // before the call's instruction is emitted.
        if (stack_[i].is == operand_note::constant) read(stack_[i], i);
    }
    emit(function->run, 0, function->result, own_place(first));
    // One instruction for each argument follows the call in order. Only then are the notes
    // dropped, since the result takes the place of the first argument.
    for (std::size_t i = first; i < stack_.size(); ++i) emit_value(stack_[i]);
    stack_.resize(first);
    if (is_moment_type(function->result))
        push_moment(function->result);
    else
        push_number(function->result, !out_.expects_values);
    return true;
}

}  // namespace engine
