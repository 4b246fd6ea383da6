#include "codeprogram.h"

namespace {

TEST(ExactLoop, RunsRoutines) {
    code_session session;
    ob_routine* sum = session.assemble("long n, long sum",
                                       "next: push_local_var n / push_const_long 0 / gt_long / jumpfalse done"
                                       "      push_local_var_lv sum / push_local_var sum / push_local_var n"
                                       "      add_long / assign_long 0"
                                       "      push_local_var_lv n / push_local_var n / push_const_long 1"
                                       "      sub_long / assign_long 0 / jump next "
                                       "done: push_local_var sum / store_return_val 1 / return");
    EXPECT_EQ(session.run(sum, {10}).as_long(), 55);
    EXPECT_EQ(session.status, status::ok);
}

constexpr char fibonacci[] = R"(
          push_local_var n / push_const_long 2 / lt_long / jumpfalse more
          push_local_var n / store_return_val 1 / return
    more: push_local_var n / push_const_long 1 / sub_long / call fib
          push_local_var n / push_const_long 2 / sub_long / call fib
          add_long / store_return_val 1 / return)";

TEST(Loops, CallFunctions) {
    code_program program("  function fib -(long) long\n  function main -() long\n");
    program.define("fib", "long n", fibonacci);
    program.define("main", "", "push_const_long 20 / call fib / store_return_val 1 / return");
    EXPECT_EQ(program.run("main").as_long(), 6765);
    EXPECT_EQ(program.run("fib", {20}).as_long(), 6765);
}

}  // namespace
