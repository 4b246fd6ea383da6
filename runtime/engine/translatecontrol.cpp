// Translating jumps, returns and calls.
#include "callsteps.h"
#include "systemtypes.h"
#include "transfersteps.h"
#include "translator.h"

namespace engine {

bool translator::translate_control(const std::uint16_t* words) {
    switch (*words) {
        case op_jump:
            place_below(0);
            emit_jump(jump_always, 0, 0, 0, words[1] / 2u);
            falls_through_ = false;
            return true;
        case op_jumpfalse:
        case op_jumptrue: {
            place_below(1);
            operand condition = pop();
            need_flags(condition);
            emit_jump(*words == op_jumpfalse ? jump_if_false : jump_if_true, read(condition, stack_.size()),
                      0, 0, words[1] / 2u);
            return true;
        }
        case op_store_return_val: return translate_return(words);
        case op_return:
            if (!stack_.empty() || stores_by_handler_) return false;
            emit(return_nothing);
            falls_through_ = false;
            return true;
        default: return false;
    }
}

// Together with the return behind it.
bool translator::translate_return(const std::uint16_t* words) {
    if (!follows(op_return) || by_handler_ == op_return || stack_.size() != words[1]) return false;
    if (words[1]) {
        if (stack_.back().is == operand_note::lvalue || stack_.back().type == type_decimal) return false;
        bool is_number =
            stack_.back().is == operand_note::number || stack_.back().is == operand_note::constant;
        if (!is_number) place(0);
        operand result = pop();
        need_flags(result);
        std::int32_t place = read(result, 0);
        emit(result.is == operand_note::whole ? return_whole
             : lies_in_cell(result.type)      ? return_cell
                                              : return_inline,
             place);
    } else {
        emit(return_nothing);
    }
    skip();
    falls_through_ = false;
    return true;
}

// PUSH_FUNC_CLASS, the call and POP_N_TIMES in one.
bool translator::translate_call(const std::uint16_t* words) {
    constexpr std::uint16_t system_functions = system_type::systemfunctions::id;
    if (*words != op_push_func_class || !follows(op_class_call)) return false;
    const std::uint16_t* call = out_.code->code + next_;
    std::uint32_t arguments = call[2], behind = next_ + 1 + opcode_table[*call].words;
    bool pops = behind < out_.code->code_bytes / 2 && out_.code->code[behind] == op_pop_n_times &&
                out_.code->code[behind + 1] == arguments && !shape_.is_target[behind];
    if (!pops || call[3] || by_handler_ == op_class_call || by_handler_ == op_pop_n_times) return false;
    make_items();
    protect(arguments);
    std::int32_t first = own_place(stack_.size() - arguments);
    if (words[2] == system_functions) {
        place_copies();
        emit(call_system_first, static_cast<std::int32_t>(arguments), call[1], first);
    } else {
        for (std::size_t i = stack_.size() - arguments; i < stack_.size(); ++i) place_argument(i);
        emit(call_first, static_cast<std::int32_t>(arguments), 3, first);
    }
    stack_.resize(stack_.size() - arguments);
    skip();
    skip();
    push_whole();
    return true;
}

// An argument becomes a variable of the routine, with its flags.
void translator::place_argument(std::size_t index) {
    operand& argument = stack_[index];
    std::int32_t own = own_place(index);
    if (argument.is == operand_note::constant) {
        read(argument, index);
    } else if (argument.is == operand_note::number && argument.place == own) {
        need_flags(argument);
    } else {
        place(index);
    }
}

}  // namespace engine
