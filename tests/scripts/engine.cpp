// Memory and stacks after long runs, after a stop, and when memory is short.
#include <pthread.h>

#include "../../runtime/engine/translation/translations.h"
#include "../runtime/liveblocks.h"
#include "engine/runstate.h"
#include "objmgr/lifetimes.h"
#include "script.h"

namespace {

void churn(which_loop loop) {
    script_program program("churn.sru");
    script_run run(program, loop);
    ASSERT_TRUE(run);
    run.session()->lifetimes->collect_always = 0;
    const auto blocks_after_run = [&run] {
        EXPECT_TRUE(run.call("run").starts_with("long "));
        return live_blocks(run.session());
    };
    const std::size_t live = blocks_after_run();
    EXPECT_EQ(blocks_after_run(), live);
}

TEST(MillionExpressions, LeaveTheHeapAsItWas) { churn(which_loop::exact); }

// If one step of translated code called the next one, instead of jumping, this small stack would overflow.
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
        EXPECT_TRUE(run.call("stop_within").starts_with("error 96 "));
        EXPECT_EQ(run.session()->run->exception_stack, nullptr);
        EXPECT_EQ(run.session()->run->gosub_stack, nullptr);
        EXPECT_EQ(run.session()->run->caught_exception, nullptr);
    }
}

TEST(LongTexts, HaveAKnownLength) {
    script_program program("strains");
    script_run run(program);
    ASSERT_TRUE(run);
    EXPECT_EQ(run.call("counts_quickly"), "boolean true");
}

TEST(LongLists, Run) {
    std::string items = "1";
    for (int i = 2; i <= 9000; ++i) items += (i % 20 ? ", " : ",\n") + std::to_string(i);
    temporary_folder folder;
    write_file(folder.path() / "lists.sru",
               "global type lists from nonvisualobject\nend type\n"
               "public function long last ()\nlong all[] = {" +
                   items + "}\nreturn all[9000]\nend function\n");
    script_program program(folder.path() / "lists.sru");
    for (which_loop loop : {which_loop::translated, which_loop::exact}) {
        script_run run(program, loop);
        ASSERT_TRUE(run);
        EXPECT_EQ(run.call("last"), "long 9000");
    }
}

TEST(ForgottenCode, GoesWhileAScriptRuns) {
    script_program program("strains");
    script_run run(program);
    ASSERT_TRUE(run);
    EXPECT_EQ(run.call("collect_often"), "");
    int kept = 0;
    for (const rt_translations* each = run.session()->translations; each; each = each->outdated.get()) ++kept;
    EXPECT_LE(kept, 3);
}

// The script appends 9000 times to a text in an `any`, which must not take a new block each time.
TEST(TextsOfAnys, TakeFewBlocksToGrow) {
    constexpr std::uint64_t blocks = 1000;
    script_program program("strains");
    script_run run(program);
    ASSERT_TRUE(run);
    shr_fail_allocation(blocks);
    EXPECT_EQ(run.call("grow_long_texts"), "string 36000");
    EXPECT_NE(shr_fail_allocation(0), 0u);
}

// Whichever allocation fails, the routine must end with an error, which tells its caller the reason.
TEST(ObjectsWithoutMemory, AreAnError) {
    script_program program("strains");
    for (which_loop loop : {which_loop::translated, which_loop::exact}) {
        script_run run(program, loop);
        ASSERT_TRUE(run);
        // Translated code makes most objects itself only while this is off.
        run.session()->lifetimes->collect_always = loop == which_loop::exact;
        for (const char* routine :
             {"make_one", "make_named", "copy_structures", "lend_arrays", "grow_arrays", "grow_texts"}) {
            const std::string made = run.call(routine);
            bool has_failed = true;
            for (std::uint64_t nth = 1; has_failed; ++nth) {
                shr_fail_allocation(nth);
                const std::string result = run.call(routine);
                has_failed = shr_fail_allocation(0) == 0;
                EXPECT_TRUE(result == made || result.starts_with("error ")) << nth << ": " << result;
                ASSERT_EQ(run.call(routine), made) << nth;
            }
        }
    }
}

}  // namespace
