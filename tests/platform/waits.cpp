#include <gtest/gtest.h>

#include "win/win.h"

namespace {

HANDLE start(THREADPROC procedure, void* argument) { return CreateThread(0, procedure, argument, nullptr); }

void finish(HANDLE thread) {
    EXPECT_EQ(WaitForSingleObject(thread, 60'000), WAIT_OBJECT_0);
    CloseHandle(thread);
}

TEST(Waits, TakeWhatTheObjectGives) {
    const HANDLE once = CreateEventW(false, true), always = CreateEventW(true, true);
    EXPECT_EQ(WaitForSingleObject(once, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(once, 0), WAIT_TIMEOUT);
    const HANDLE both[] = {once, always};
    EXPECT_EQ(WaitForMultipleObjects(2, both, false, 0), WAIT_OBJECT_0 + 1);
    EXPECT_EQ(WaitForMultipleObjects(2, both, true, 5), WAIT_TIMEOUT);
    SetEvent(once);
    EXPECT_EQ(WaitForMultipleObjects(2, both, true, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(once, 0), WAIT_TIMEOUT);
    ResetEvent(always);
    EXPECT_EQ(WaitForSingleObject(always, 0), WAIT_TIMEOUT);
    EXPECT_EQ(WaitForSingleObject(nullptr, 0), WAIT_FAILED);
    for (HANDLE handle : {once, always}) CloseHandle(handle);
}

TEST(Clock, WrapsAfterItsLastTick) {
    win::set_tick_count(0xFFFFFFF0);
    const std::uint32_t before = GetTickCount();
    Sleep(30);
    const std::uint32_t after = GetTickCount();
    EXPECT_GE(before, 0xFFFFFFF0);
    EXPECT_LT(after, before);
    EXPECT_GE(after - before, 29u);
    EXPECT_LT(after - before, 20'000u);
}

TEST(WaitThreads, EventsHandOverWork) {
    struct {
        HANDLE ping = CreateEventW(false, false), pong = CreateEventW(false, false);
        int value = 0;
    } shared;
    const HANDLE thread = start(
        [](void* argument) -> std::uint32_t {
            auto& both = *static_cast<decltype(shared)*>(argument);
            for (int round = 0; round < 2000; ++round) {
                WaitForSingleObject(both.ping, INFINITE);
                ++both.value;
                SetEvent(both.pong);
            }
            return 0;
        },
        &shared);
    for (int round = 1; round <= 2000; ++round) {
        SetEvent(shared.ping);
        ASSERT_EQ(MsgWaitForMultipleObjects(1, &shared.pong, false, 60'000, QS_ALLINPUT), WAIT_OBJECT_0);
        ASSERT_EQ(shared.value, round);
    }
    finish(thread);
    CloseHandle(shared.ping);
    CloseHandle(shared.pong);
}

TEST(SectionThreads, AdmitOneThreadAsOftenAsItLikes) {
    struct {
        CRITICAL_SECTION section;
        int value = 0;
    } shared;
    InitializeCriticalSection(&shared.section);
    std::vector<HANDLE> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.push_back(start(
            [](void* argument) -> std::uint32_t {
                auto& both = *static_cast<decltype(shared)*>(argument);
                for (int round = 0; round < 20'000; ++round) {
                    const win::section_lock outer(both.section), inner(both.section);
                    ++both.value;
                }
                return 0;
            },
            &shared));
    for (HANDLE thread : threads) finish(thread);
    EXPECT_EQ(shared.value, 80'000);
    const win::section_lock mine(shared.section);
    finish(start(
        [](void* section) -> std::uint32_t {
            EXPECT_FALSE(TryEnterCriticalSection(static_cast<CRITICAL_SECTION*>(section)));
            return 0;
        },
        &shared.section));
}

}  // namespace
