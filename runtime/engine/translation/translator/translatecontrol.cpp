// Translating jumps, returns and calls.
#include "../../results.h"
#include "../calls/callsteps.h"
#include "../patterns/lending.h"
#include "../steps/anysteps.h"
#include "../steps/errorsteps.h"
#include "../steps/objectsteps.h"
#include "../steps/transfersteps.h"
#include "objmgr/activities.h"
#include "objmgr/prototypes.h"
#include "systemtypes/functions.h"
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
        case op_jumptrue: jump_if(words); return true;
        case op_push_try:
            place_below(0);
            emit(begin_try, words[1], words[2]);
            return true;
        case op_pop_try:
            place_below(0);
            emit(end_try);
            return true;
        case op_throw_exception: {
            place_below(0);
            rt_instruction& thrower = out_.instructions[emit(throw_object, pop().place)];
            thrower.b = line_of(out_, thrower);
            emit_behind(nullptr);
            return true;
        }
        case op_store_return_val: return translate_return(words);
        case op_return:
            if (!stack_.empty() || stores_by_handler_) return false;
            release_variables();
            emit(return_nothing);
            falls_through_ = false;
            return true;
        default: return false;
    }
}

void translator::jump_if(const std::uint16_t* words) {
    place_below(1);
    operand condition = pop();
    need_flags(condition);
    std::int32_t place = read(condition, stack_.size());
    if (*words == op_jumpfalse && was_just_loaded(condition) && !lies_in_cell(condition.type))
        out_.instructions.back().run = condition.target.steps->load_condition;
    emit_jump(*words == op_jumpfalse ? jump_if_false : jump_if_true, place, 0, 0, words[1] / 2u);
}

// Translates the opcode that stores the result, together with the return behind it.
bool translator::translate_return(const std::uint16_t* words) {
    if (!follows(op_return) || stack_.size() != words[1]) return false;
    if (words[1] && top().is == operand_note::lvalue) return false;
    if (words[1]) {
        return_value();
    } else {
        release_variables();
        emit(return_nothing);
    }
    skip();
    falls_through_ = false;
    return true;
}

void translator::return_value() {
    protect(0);
    const bool is_number = (top().is == operand_note::number || top().is == operand_note::constant) &&
                           flags_of_number(top().type);
    const std::int32_t variable = is_record(top()) ? variable_at(top().place) : -1;
    if (variable >= 0 && !variables_[static_cast<std::size_t>(variable)].shared)
        give_topmost(top().is == operand_note::held ? give_held : give_variable);
    else if (!is_number)
        place(0);
    if (!is_number) emit(check_result, top().place);
    release_variables();
    operand result = pop();
    need_flags(result);
    if (result.type == type_decimal)
        emit(return_decimal, read(result, 0), result.flags & value_flag::null);
    else if (result.is == operand_note::constant && !lies_in_cell(result.type))
        emit(return_constant, result.type, result.flags, 0, result.bits);
    else
        emit(!is_number                  ? return_whole
             : lies_in_cell(result.type) ? return_cell
                                         : return_inline,
             read(result, 0));
}

void translator::release_variables() {
    auto is_object = [this](std::int32_t place) {
        const variable& owner = variables_[static_cast<std::size_t>(variable_at(place))];
        return holds_object({0, owner.flags, owner.type});
    };
    if (!out_.owners.empty())
        emit(std::ranges::all_of(out_.owners, is_object) ? release_objects : engine::release_variables, 0, 0,
             0, bits_of(&out_));
}

// Translates all opcodes of a call, up to its POP_N_TIMES, as one. The result is a whole operand.
bool translator::translate_call(const std::uint16_t* words) {
    if (*words == op_eventcall) return call_ancestor_event(words);
    const std::uint16_t* call = *words == op_push_func_class ? word_at(next_) : words;
    if (!call) return false;
    bool of_class = call != words;
    const std::uint16_t type = number_called_for(words);
    if (!type && *call != (of_class ? op_class_call : op_dotfunccall) &&
        *call != (of_class ? op_class_call_any : op_dotfunccall_any))
        return false;
    if (of_class && words[2] == system_type::systemfunctions::id && !call[3] && compute_call(call))
        return true;
    if (!(of_class ? call_function(words, call) : call_method(words))) return false;
    push_whole();
    if (!type) return true;
    emit_behind(expect_number, top().place, type, out_.expects_values);
    if (out_.expects_values) {
        top().type = type;
        top().flags = flags_of_number(type);
    }
    return true;
}

// Translates a system function for which there is a step.
bool translator::compute_call(const std::uint16_t* call) {
    const std::uint32_t end = end_of_call(next_ + 1 + opcode_table[*call].words, call[2]);
    const call_target* called = end ? find_system_function(session_, call[1], call[2]) : nullptr;
    if (!called) return false;
    const std::uint32_t behind = std::exchange(next_, end);
    if (!call_on_numbers(called->routine, call[2]) && !call_on_texts(called->routine, call[2]) &&
        !call_on_moments(called->routine, call[2]) && !call_on_anys(called->routine, call[2]))
        return next_ = behind, false;
    take_code_at_once();
    if (is_told(session_, activity::routine)) emit(tell_computed, 0, 0, 0, bits_of(called));
    return true;
}

// Whether more text will be joined to the topmost operand.
bool translator::will_grow() const {
    const std::size_t level = stack_.size();
    std::uint32_t at = next_;
    const std::uint16_t* taker = word_at(at);
    while (taker && shape_.depth[at] >= level + operands_taken(taker))
        taker = word_at(at += 1 + opcode_table[*taker].words);
    return taker && *taker == op_cat_string && shape_.depth[at] > level;
}

// Returns the word behind the POP_N_TIMES that ends a call; 0 when other things come first.
std::uint32_t translator::end_of_call(std::uint32_t behind, std::uint32_t popped) const {
    const std::uint16_t* words = word_at(behind);
    for (; words && (*words == op_free_node_n || *words == op_free_ref_pak_n); words = word_at(behind += 2))
        if (words[1] > popped) return 0;
    return words && *words == op_pop_n_times && words[1] == popped ? behind + 2 : 0;
}

bool translator::call_function(const std::uint16_t* words, const std::uint16_t* call) {
    std::uint32_t count = call[2], end = end_of_call(next_ + 1 + opcode_table[*call].words, count);
    if (!end || call[3]) return false;
    bool is_system = words[2] == system_type::systemfunctions::id;
    if (is_system)
        place_topmost(count);
    else
        place_arguments(count);
    tell_copiers(count);
    stack_.resize(stack_.size() - count);
    emit_foreign(is_system ? call_system_first : call_first, static_cast<std::int32_t>(count), call[1],
                 next_place());
    next_ = end;
    return true;
}

bool translator::call_ancestor_event(const std::uint16_t* words) {
    std::uint32_t count = words[2], end = end_of_call(next_, count);
    if (!end) return false;
    place_arguments(count);
    stack_.resize(stack_.size() - count);
    emit_foreign(call_ancestor_event_first, static_cast<std::int32_t>(count), 0, next_place());
    push_whole();
    next_ = end;
    return true;
}

// The result comes to the place of the object. While a program is developed, slots of methods may change.
bool translator::call_method(const std::uint16_t* words) {
    std::uint32_t count = words[3], end = end_of_call(next_, count + 1);
    std::uint16_t descriptor[2];  // slot, and the class when it is not the object's
    std::memcpy(descriptor, constant(words), sizeof descriptor);
    operand_note::kind is = top(count + 1).is;
    bool is_inherited = descriptor[1] != no_class;
    bool is_object = is == operand_note::self ||
                     (!is_inherited && (is == operand_note::record || is == operand_note::whole));
    if (!end || words[4] & call_posted || !is_object || session_->development_env) return false;
    const operand& called = top(count + 1);
    const std::int32_t variable =
        called.is == operand_note::record ? variable_at(called.place) : called.variable;
    place_arguments(count, 1);
    tell_copiers(count, variable);
    stack_.resize(stack_.size() - count);
    operand object = pop();
    const bool is_whole = object.is == operand_note::whole;
    const std::int32_t result = is_whole ? own_place(stack_.size() + 1) : next_place();
    if (words[4] & call_by_name)
        emit(call_named, object.place);
    else
        emit(is_inherited ? call_inherited_first : call_method_first, object.place, 0, descriptor[0],
             descriptor[1]);
    emit_foreign(nullptr, static_cast<std::int32_t>(count), 0, result);
    next_ = end;
    if (is_whole) {
        push_whole();
        emit_behind(replace_object, object.place, 0, result);
        pop();
    }
    return true;
}

// Whether one argument is a reference to an item or a field: another one may contain that.
bool translator::refers_to_part(std::size_t arguments) const {
    const std::size_t below = stack_.size() - arguments;
    for (std::uint32_t at = at_; arguments && at && shape_.depth[at] > below;) {
        while (shape_.depth[--at] == code_shape::unreachable && at) {
        }
        const std::uint16_t opcode = out_.code->code[at];
        if (opcode == op_index_rp || opcode == op_dot_fld_update_index_rp || opcode == op_dot_lv) return true;
    }
    return false;
}

// Tells the instructions that copied arguments how far the call is, which comes next (lending.h). A function
// may change the structure that it is called on, so that isn't lent to it.
void translator::tell_copiers(std::size_t arguments, std::int32_t object) {
    const bool may_change = refers_to_part(arguments);
    const auto call = static_cast<std::int32_t>(out_.instructions.size());
    for (std::size_t i = 1; i <= arguments; ++i) {
        const operand& argument = top(i);
        const bool is_own = !may_change && argument.variable != object && is_own_variable(argument.variable);
        if (argument.copier >= 0 && (is_own || argument.copier > last_foreign_))
            out_.instructions[argument.copier].b = is_own ? argument.copier - call : call - argument.copier;
    }
}

// Puts arguments into their slots, with their flags, since they become variables of the routine. The
// `between` operands below them are left as they are.
void translator::place_arguments(std::size_t count, std::size_t between) {
    make_items();
    protect(count + between);
    // Begins with the last argument: the instruction that has just loaded it can make it whole.
    for (std::size_t i = stack_.size(); i-- > stack_.size() - count;) {
        operand& argument = stack_[i];
        bool is_number = argument.type != type_decimal && flags_of_number(argument.type);
        if (is_number && argument.is == operand_note::constant)
            read(argument, i);
        else if (is_number && argument.place == own_place(i) &&
                 (argument.complete || argument.maker < 0 || argument.may_be_null()) &&
                 argument.is == operand_note::number)
            need_flags(argument);
        else
            place(i);
    }
}

}  // namespace engine
