// Moves, constants, and jumps that test nothing or a boolean.
#include "../translation/steps/transfersteps.h"

#include <set>

#include "../translation/calls/callsteps.h"
#include "../translation/calls/variablesteps.h"
#include "../translation/patterns/itemloops.h"
#include "../translation/steps/anysteps.h"
#include "../translation/steps/numbersteps.h"
#include "emitters.h"

namespace engine::machine {

namespace {

emitter moves(bool is_real, null_form null) {
    return [=](writer& code, const rt_instruction* ip) {
        if (null == nullable) code.slow_if_null(ip->a);
        if (is_real)
            code.put_real(ip->c, code.changed_real(ip->c, code.real(ip->a)));
        else
            code.put_number(ip->c, code.changed(ip->c, code.number(ip->a)));
        if (null == nullable) code.clear_null(ip->c);
    };
}

emitter constants(bool is_real, null_form null) {
    return [=](writer& code, const rt_instruction* ip) {
        if (null == nullable && ip->b & value_flag::null) return code.slow(always);
        code.put_constant(is_real ? cell_of(ip->c) : ip->c, ip->bits);
        if (null == nullable) code.clear_null(ip->c);
    };
}

// Puts a constant with its type and flags.
emitter operands(bool is_real) {
    return [=](writer& code, const rt_instruction* ip) {
        code.put_constant(is_real ? cell_of(ip->c) : ip->c, ip->bits);
        code.put_type(ip->c, static_cast<std::uint16_t>(ip->a), static_cast<std::uint16_t>(ip->b));
    };
}

void write_copy(writer& code, const rt_instruction* ip) {
    code.copy_type(ip->c, ip->a);
    code.put_number(ip->c, code.changed(ip->c, code.number(ip->a)));
}

// Null counts as false.
void write_jump_if_false(writer& code, const rt_instruction* ip) {
    const reg value = code.spare();
    code.emit(load_uint, value, code.number(ip->a));
    code.emit_number(test, flags_at(ip->a), value_flag::null);
    code.go(is_unequal, jump_target(ip));
    code.emit(test, value, value);
    code.go(is_equal, jump_target(ip));
}
void write_jump_if_true(writer& code, const rt_instruction* ip) {
    const reg value = code.spare();
    code.emit(load_uint, value, code.number(ip->a));
    code.slow_if_null(ip->a);
    code.emit_number(compare, value, 1);
    code.go(is_equal, jump_target(ip));
}

void write_expectation(writer& code, const rt_instruction* ip) {
    for (std::int32_t place : std::set{ip->a, ip->b, ip->c}) code.slow_if_null(place);
}

}  // namespace

void add_transfers(emitter_table& table) {
    for (step* each : {pass_over_loop, pass, count_call})
        table.add(each, [](writer&, const rt_instruction*) {});
    table.add(store_inline, moves(false, nullable));
    table.add(store_inline_plain, moves(false, plain));
    table.add(store_cell, moves(true, nullable));
    table.add(store_cell_plain, moves(true, plain));
    table.add(store_constant, constants(false, nullable));
    table.add(store_constant_plain, constants(false, plain));
    table.add(store_cell_constant, constants(true, nullable));
    table.add(store_cell_constant_plain, constants(true, plain));
    table.add(load_inline, operands(false));
    table.add(load_cell, operands(true));
    table.add(move_inline, write_copy);
    table.add(jump_always, [](writer& code, const rt_instruction* ip) { code.go(always, jump_target(ip)); });
    table.add(jump_if_false, write_jump_if_false);
    table.add(jump_if_true, write_jump_if_true, may_come_back);
    table.add(expect_values, write_expectation);
}

}  // namespace engine::machine
