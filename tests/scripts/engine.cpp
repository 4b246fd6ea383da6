// What the interpreter leaves behind after long runs, and after a stop.
#include <pthread.h>

#include "lifetimes.h"
#include "runstate.h"
#include "script.h"

namespace {

void churn(which_loop loop) {
    script_program program("churn.sru");
    script_run run(program, loop);
    ASSERT_TRUE(run);
    run.session()->lifetimes->collect_always = 0;
    EXPECT_TRUE(run.call("run").starts_with("long "));
    std::size_t live = shr_heap_stats(run.session()->heap).live_blocks;
    EXPECT_TRUE(run.call("run").starts_with("long "));
    EXPECT_EQ(shr_heap_stats(run.session()->heap).live_blocks, live);
}

TEST(MillionExpressions, LeaveTheHeapAsItWas) { churn(which_loop::exact); }

// A step that calls the next one instead of jumping would fill the stack.
TEST(MillionExpressions, NeedLittleStackInTranslatedCode) {
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, 512 * 1024);
    pthread_t thread;
    auto body = [](void*) -> void* { return churn(which_loop::translated), nullptr; };
    ASSERT_EQ(pthread_create(&thread, &attributes, body, nullptr), 0);
    pthread_join(thread, nullptr);
    pthread_attr_destroy(&attributes);
}

TEST(StoppedRoutines, LeaveNoTryStatementsBehind) {
    script_program program("churn.sru");
    for (which_loop loop : {which_loop::translated, which_loop::exact}) {
        script_run run(program, loop);
        ASSERT_TRUE(run);
        run.call("stop_within");
        EXPECT_EQ(run.session()->run->exception_stack, nullptr);
        EXPECT_EQ(run.session()->run->gosub_stack, nullptr);
        EXPECT_EQ(run.session()->run->caught_exception, nullptr);
    }
}

}  // namespace
