// Code is checked before its first run. If any of it can't run safely, an error is raised and nothing runs.
#include "codeprogram.h"

namespace {

struct changed_code {
    const char* about;
    const char* code;  // one word of it is changed
    // Counted in 16-bit words from the start of the function's code, opcodes and operands alike.
    // In "push_const_long 1 / pop / return" the constant takes words 1 and 2, so word 3 is the
    // pop.
    std::size_t word;
    std::uint16_t value;
};

constexpr std::uint32_t unsound_code = 25010;

// Jump operands count bytes, not words. In the row that jumps into an instruction, 6 means word 3,
// which is inside the push_const_long that begins at word 2. In the row with unequal ways, the pop
// at word 6 becomes a push, so one way reaches the end with two operands and the other with none.
const changed_code refused[] = {
    {"an opcode that there isn't", "push_const_long 1 / store_return_val 1 / return", 5, opcode_count},
    {"an instruction that ends outside", "return / return", 1, op_push_const_long},
    {"a variable that there isn't", "push_local_var a / store_return_val 1 / return", 1, 2},
    {"a constant outside the pool", "push_const_double 1 / store_return_val 1 / return", 1, 0xFFF0},
    {"a text that begins outside the pool", "push_const_string \"a\" / store_return_val 1 / return", 2,
     0xFFFF},
    {"a jump to an odd place", "jump end / end: return", 1, 3},
    {"a jump into an instruction", "jump end / push_const_long 7 / pop / end: return", 1, 6},
    {"a jump past the end", "jump end / end: return", 1, 1000},
    {"an operand that is missing", "push_const_long 1 / pop / return", 3, op_add_long},
    {"more operands on one way than on the other",
     "push_const_bool 1 / jumpfalse end / push_const_bool 0 / pop / end: return", 6, op_push_this},
    {"a loop that piles up operands",
     "next: push_const_bool 0 / pop / push_const_bool 0 / jumptrue next / return", 2, op_push_this},
    {"an operand further down than the stack is deep", "push_local_var a / free_node_n 1 / pop / return", 3,
     2},
    {"more arguments than operands", "push_local_var a / call f / lvalue_expr / return", 7, 3},
    {"the return of a subroutine where other operands lie",
     "push_try end end / gosub part / end: pop_try / return / part: push_const_bool 0 / pop / return_sub", 9,
     op_push_this},
};

TEST(Verification, RefusesWhatCanNotRunSafely) {
    for (const changed_code& each : refused) {
        SCOPED_TRACE(each.about);
        // The function f is there for the row that calls it. Main has variables 0 and 1, which
        // makes 2 the first number that is missing.
        code_program program("  function main -() long\n  function f -(long) long\n");
        program.define("f", "long a", "push_const_long 3 / store_return_val 1 / return");
        program.define("main", "long a, long b", each.code);
        program.run("main");
        // The unchanged code must run first, so that the later refusal can be due to nothing but
        // the changed word.
        EXPECT_EQ(program.session()->stop_requested, 0u);

        std::uint16_t& word = const_cast<std::uint16_t*>(program.code_of("main")->code)[each.word];
        // Guards the table: a row that writes the value already there would test nothing.
        ASSERT_NE(word, each.value);
        word = each.value;
        // Drops what the engine kept from the first run, so that the changed code is checked
        // afresh.
        engine::forget_code(program.session());
        program.run("main");
        EXPECT_TRUE(program.raised(unsound_code));
        EXPECT_EQ(program.session()->expr_stack_top, program.session()->expr_stack_base);
    }
}

}  // namespace
