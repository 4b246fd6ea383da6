// Calls and collections where a test must act between the scripts.
#include "dispatch.h"
#include "objects.h"
#include "script.h"

namespace {

std::size_t live_blocks(COB_THIS* session) { return shr_heap_stats(session->heap).live_blocks; }

TEST(PostedCalls, KeepTheirObjectAndArgumentsUntilTheyRanOrAreCancelled) {
    script_program program("calls/posted");
    for (which_loop loop : {which_loop::translated, which_loop::exact}) {
        script_run run(program, loop);
        run.call("post_calls");
        ob_run_garbage_collection(run.session(), 1);
        EXPECT_EQ(run.call("what_happened"), "string ");
        for (std::uint32_t more = 1; more;) (void)ob_execute_single_message(run.session(), 1, 0, &more);
        EXPECT_EQ(run.call("what_happened"),
                  "string literal first, 1.5, text first, text first, known, end, ");

        std::size_t before = live_blocks(run.session());
        run.call("post_calls");
        run.session()->request_queue->cancelAllRequests();
        EXPECT_TRUE(run.call("what_happened").ends_with("known, end, end, "));
        EXPECT_EQ(live_blocks(run.session()), before);
    }
}

TEST(Collections, LeaveTheGroupsOfOtherSessions) {
    script_program program("calls/posted");
    script_run staying(program);
    staying.call("post_calls");
    {
        script_run other(program);
        other.call("post_calls");
        other.session()->request_queue->cancelAllRequests();
        ob_run_garbage_collection(other.session(), 1);
    }
    rt_set_current_this(staying.session());
    for (std::uint32_t more = 1; more;) (void)ob_execute_single_message(staying.session(), 1, 0, &more);
    EXPECT_TRUE(staying.call("what_happened").ends_with("known, end, "));
}

}  // namespace
