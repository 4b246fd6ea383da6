// Adds emitters for families of steps on numbers. An emitter writes what the plain step does; tests of
// operands for null, and the type and flags of the result, are added to it.
#pragma once

#include "../translation/steps/numbersteps.h"
#include "emitters.h"

namespace engine::machine {

using operation_emitter = std::function<void(writer& code, const rt_instruction* ip, operand_form form)>;

emitter with_flags(emitter plainly, null_form null, std::uint16_t type, bool has_right);
void add_operation(emitter_table& table, std::uint16_t opcode, const operation_emitter& write,
                   continuation behind = goes_on);
void add_function(emitter_table& table, const function_steps& steps, const emitter& write,
                  continuation behind = goes_on);

// Integers that machine code computes with.
constexpr bool is_whole(std::uint16_t type) {
    return type == type_int || type == type_uint || type == type_byte || type == type_long ||
           type == type_ulong || type == type_longlong;
}
constexpr std::int32_t place_of(std::int32_t slot, std::uint16_t type) {
    return type == type_longlong ? cell_of(slot) : slot;
}
constexpr opcode in_width(opcode op, std::uint16_t type) { return type == type_longlong ? wide(op) : op; }
inline constexpr std::uint8_t sign_bit = 31;  // of a long

// Extends an integer to 64 bits, or to 32 bits with zeros above them.
void extend(writer& code, reg to, reg from, std::uint16_t type, bool is_wide = true);
// Returns the right operand in a register, for operations that take no constant.
reg right_number(writer& code, const rt_instruction* ip, operand_form form, std::uint16_t type);

struct relation {
    // Sets the processor's flags for two operands.
    void (*compare)(writer& code, const rt_instruction* ip, operand_form form);
    condition holds;
    // Tests doubles for equality. The processor calls two of them equal if one is NaN.
    bool is_equality_of_reals = false;
    continuation behind = goes_on;
};
void add_comparison(emitter_table& table, std::uint16_t opcode, const relation& tested);

}  // namespace engine::machine
