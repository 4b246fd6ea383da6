// Posted calls, collections and computed values, where a test has to act between scripts or ask for a value.
#include "../../runtime/objmgr/objects/indirectvalues.h"
#include "../runtime/liveblocks.h"
#include "engine/routineexec.h"
#include "objmgr/dispatch.h"
#include "objmgr/lifetimes.h"
#include "objmgr/objects.h"
#include "script.h"

namespace {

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

TEST(Collections, EndRingsWhileTheScriptGoesOn) {
    script_program program("scripts/objects/rings.sru");
    script_run run(program);
    ASSERT_TRUE(run);
    run.session()->lifetimes->collection_interval = 1'000'000;
    (void)run.call("make_few");
    const std::size_t few = live_blocks(run.session());
    for (const char* many : {"make_many", "make_many_items"}) {
        EXPECT_EQ(run.call(many), "");
        EXPECT_LT(live_blocks(run.session()), few + 100'000) << many;
    }
}

// A collection runs destructors before the caller has read the result of its call.
TEST(Collections, LeaveTheResultOfTheCallBefore) {
    script_program program("scripts/objects/rings.sru");
    for (which_loop loop : {which_loop::translated, which_loop::exact}) {
        script_run run(program, loop);
        ASSERT_TRUE(run);
        run.session()->lifetimes->collection_interval = 0;
        for (const char* expected : {"string left 0", "string left 2"}) {
            run.session()->lifetimes->last_collection -= 1000;
            EXPECT_EQ(run.call("leave_guarded"), expected);
        }
    }
}

TEST(ComputedValues, AreThoseOfTheirRoutines) {
    script_program program("calls/computed.sru");
    script_run run(program);
    ASSERT_TRUE(run);
    COB_THIS* session = run.session();
    const auto ask = [&](ob_indirect_value& wanted) {
        return ob_get_indirect_obdata(session, run.object(), &wanted);
    };
    ob_indirect_value total{u"total", type_long, nullptr}, side{u"side", type_int, nullptr};
    for (const int expected : {4, 5}) EXPECT_EQ(ask(total)->as_long(), expected);
    EXPECT_FALSE(total.item_name);
    EXPECT_TRUE(ask(side));
    ASSERT_TRUE(side.item_name);
    EXPECT_EQ(std::u16string(side.item_name), u"right");
    rtReturnValFree(session);

    ob_indirect_value unknown{u"nobody", type_long, nullptr};
    EXPECT_FALSE(ask(unknown));
    EXPECT_TRUE(session->pending_exception);
    ob_clear_instance_ref(session, &session->pending_exception);

    ob_indirect_value nobodys{nullptr, type_string, nullptr};
    value_record* empty = ask(nobodys);
    EXPECT_TRUE(empty->is_null());
    EXPECT_EQ(empty->type, type_string);
    ob_free_memory(session, empty);
}

}  // namespace
