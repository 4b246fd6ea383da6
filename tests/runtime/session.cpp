/*
 * Checks what a session provides to the code above it: run modes, memory blocks, tracing, locking
 * between threads, state kept per thread, and error reporting. The tests build their own sessions,
 * so none relies on another's. Where a test creates the heap or a child session itself, it must
 * also take them down in order, the session before its heap. The last test works on the signal
 * handling and floating-point settings of the process and has to leave the latter masked.
 */
#include <cfenv>
#include <csignal>

#include <gtest/gtest.h>

#include "app/app.h"
#include "objmgr/requestqueue.h"
#include "testsession.h"
#include "win/guard.h"

TEST(Session, RunModesFollowTheRuns) {
    test_session session;
    EXPECT_EQ(ob_get_mode(session), mode_design);
    EXPECT_EQ(session->thread->owner, no_thread);
    EXPECT_EQ(rt_get_current_this(), static_cast<COB_THIS*>(session));

    ob_set_runtime(session, 1);
    EXPECT_EQ(ob_get_mode(session), mode_started_from_design);
    // ob_set_mode returns the mode that it replaces. Stopping a run in debug mode goes back to
    // design and remembers the debugger in debug_pending.
    EXPECT_EQ(ob_set_mode(session, mode_debug), mode_started_from_design);
    ob_run_stop_cleanup(session);
    EXPECT_EQ(ob_get_mode(session), mode_design);
    EXPECT_EQ(session->debug_pending, 1);

    // The next run begins in the debugger again.
    ob_run_start_prepare(session);
    // Starts from design again, so that the debug mode seen below can come only from
    // debug_pending, which is used up by it.
    ob_set_mode(session, mode_design);
    ob_set_runtime(session, 1);
    EXPECT_EQ(ob_get_mode(session), mode_debug);
    EXPECT_EQ(session->debug_pending, 0);

    // An application that runs without the development environment keeps its mode.
    ob_set_mode(session, mode_run);
    EXPECT_TRUE(rt_is_running_exe());
    ob_run_stop_cleanup(session);
    EXPECT_EQ(ob_get_mode(session), mode_run);
}

TEST(Session, BlocksHaveRoomForWhatTheyHold) {
    test_session session;
    ob_blob* empty = ob_alloc_blob(session, 0);
    EXPECT_EQ(empty->length, 0u);
    ob_blob* blob = ob_realloc_blob(session, empty, 3);
    // Copies four bytes into a blob of length 3: there is room for a terminator that the length
    // doesn't count.
    std::memcpy(blob->data, "abc", 4);
    ob_blob* copy = ob_dup_blob(session, blob);
    EXPECT_EQ(copy->length, 3u);
    EXPECT_EQ(std::memcmp(copy->data, "abc", 3), 0);
    char16_t* text = ob_dup_string(session, u"abc");
    text = ob_realloc_string(session, text, 100);
    EXPECT_EQ(std::u16string(text), u"abc");
    ob_free_value(session, text);
    EXPECT_EQ(ob_dup_string(session, nullptr), nullptr);
}

TEST(Session, AllocationTraceShowsValues) {
    std::u16string lines;
    // The lambda captures nothing, so it can serve as a plain callback; the text to append to
    // arrives through its second parameter.
    shr_trace_context* trace = shr_trace_context_create_callback(
        [](const char16_t* line, void* all) { static_cast<std::u16string*>(all)->append(line); }, &lines);
    trace->on = 1;
    shr_trace_category_enable(trace, 3);
    shr_trace_category_enable(trace, 6);
    shr_heap* heap = shr_heap_create(0);
    COB_THIS* session = ob_mgr_init(trace, heap);
    ob_alloc_blob(session, 10);
    // The traced length is that of the whole block, five more than the 10 bytes asked for.
    EXPECT_NE(lines.find(u"Len =     15"), lines.npos) << lines.size();
    EXPECT_NE(lines.find(u"Lvalue subpool count = "), lines.npos);
    ob_mgr_terminate(session);
    EXPECT_NE(lines.find(u"Free Subpool: SP ="), lines.npos);
    shr_heap_destroy(heap);
    shr_trace_context_destroy(trace);
}

TEST(SessionThreads, ChildSharesItsParentsLock) {
    test_session parent;
    COB_THIS* child;
    ASSERT_EQ(ob_runtime_create(parent, &child), status::ok);
    EXPECT_EQ(ob_get_mode(child), mode_run);
    EXPECT_EQ(child->parent, static_cast<COB_THIS*>(parent));
    int guarded = 0;
    auto count = [&](COB_THIS* session) {
        for (int i = 0; i < 10000; ++i) {
            objmgr::session_lock lock(session);
            // Taking the lock a second time on the same thread must not block.
            objmgr::session_lock again(session);
            // A plain int: if parent and child had separate locks, increments could get lost and
            // the total could fall short of 2 * 10000.
            ++guarded;
        }
    };
    std::thread other(count, child);
    count(parent);
    other.join();
    EXPECT_EQ(guarded, 20000);
    // Read before the child is destroyed, because the heap outlives it and is destroyed
    // separately.
    shr_heap* heap = child->heap;
    FN_RuntimeDestroy(child);
    EXPECT_EQ(rt_get_current_this(), static_cast<COB_THIS*>(parent));
    shr_heap_destroy(heap);
}

TEST(SessionThreads, TaskStateBelongsToTheThread) {
    test_session session;
    int word;
    EXPECT_EQ(rt_set_current_task_info(3, &word), 1u);
    // Index 4 is refused and stores nothing, while 3 is accepted.
    EXPECT_EQ(rt_set_current_task_info(4, &word), 0u);
    EXPECT_EQ(rt_get_current_task_info(4), nullptr);
    std::thread([&] {
        EXPECT_EQ(rt_get_current_this(), nullptr);
        EXPECT_EQ(rt_get_current_task_info(3), nullptr);
    }).join();
    EXPECT_EQ(rt_get_current_task_info(3), &word);
    rt_move_thread(session);
    EXPECT_EQ(rt_get_current_task_info(3), nullptr);
}

TEST(Errors, KeepNumberAndText) {
    test_session session;
    EXPECT_EQ(rt_formatted_error(session, 20519, u"string", u"long"), 1u);
    told_error error = session.take_error();
    // The session reports the number less 20500: 20519 becomes 19.
    EXPECT_EQ(error.number, 19);
    EXPECT_EQ(error.text, u"Cannot convert string in Any variable to long");
    rt_error(session, 25010);
    EXPECT_TRUE(session.raised(25010));
    // Asking for an error also removes it, so the second question finds none.
    EXPECT_FALSE(session.raised(25010));
}

TEST(Errors, FloatingPointFaultsLeaveARangeErrorBehind) {
    errno = 0;
    std::raise(SIGFPE);
    EXPECT_EQ(errno, ERANGE);
    // Volatile keeps the compiler from working out the quotient in advance, so that the division
    // really happens with the trap enabled.
    volatile double zero = 0;
    errno = 0;
    feenableexcept(FE_DIVBYZERO);
    volatile double quotient = 1 / zero;
    EXPECT_TRUE(std::isinf(quotient));
    EXPECT_EQ(errno, ERANGE);
    // Masks floating-point traps again, so that later code in this process isn't interrupted by
    // them.
    feholdexcept(std::array<fenv_t, 1>{}.data());
    // Integer faults are still caught by the guard.
    auto failure = win::guard([] {
        // Divides 1 by zero in assembly, because in C++ an integer division by zero is undefined
        // and might be removed.
        asm volatile("xorl %%ecx, %%ecx; movl $1, %%eax; cltd; idivl %%ecx" ::: "eax", "ecx", "edx", "cc");
    });
    ASSERT_TRUE(failure);
    EXPECT_EQ(failure->code, EXCEPTION_INT_DIVIDE_BY_ZERO);
}
