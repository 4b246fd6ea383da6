#include "assembler.h"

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

}  // namespace
