#include <gtest/gtest.h>

#include "win/win.h"

namespace {

HANDLE start(THREADPROC procedure, void* argument) { return CreateThread(0, procedure, argument, nullptr); }

void finish(HANDLE thread) {
    EXPECT_EQ(WaitForSingleObject(thread, 60'000), WAIT_OBJECT_0);
    CloseHandle(thread);
}

TEST(Waits, TakeWhatTheObjectGives) {
    const HANDLE once = CreateEventW(false, true), always = CreateEventW(true, true),
                 counted = CreateSemaphoreW(2, 3);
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
    EXPECT_EQ(WaitForSingleObject(counted, 0), WAIT_OBJECT_0);
    std::int32_t before;
    EXPECT_TRUE(ReleaseSemaphore(counted, 2, &before));
    EXPECT_EQ(before, 1);
    EXPECT_FALSE(ReleaseSemaphore(counted, 1, nullptr));
    EXPECT_EQ(WaitForSingleObject(nullptr, 0), WAIT_FAILED);
    EXPECT_FALSE(SetEvent(counted));
    for (HANDLE handle : {once, always, counted}) CloseHandle(handle);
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

TEST(WaitThreads, MutexKnowsItsOwner) {
    const HANDLE mutex = CreateMutexW(true);
    EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_OBJECT_0) << "again by its owner";
    const THREADPROC leave_behind = [](void* other) -> std::uint32_t {
        EXPECT_FALSE(ReleaseMutex(other));
        EXPECT_EQ(WaitForSingleObject(other, INFINITE), WAIT_OBJECT_0);
        return 0;
    };
    const HANDLE thread = start(leave_behind, mutex);
    EXPECT_TRUE(ReleaseMutex(mutex));
    EXPECT_TRUE(ReleaseMutex(mutex));
    finish(thread);
    EXPECT_EQ(WaitForSingleObject(mutex, INFINITE), WAIT_ABANDONED_0);
    EXPECT_TRUE(ReleaseMutex(mutex));
    CloseHandle(mutex);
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

TEST(WaitThreads, SemaphoreCountsAreTakenOnce) {
    struct {
        HANDLE counts = CreateSemaphoreW(0, 10'000);
        std::atomic<int> taken{0};
        std::atomic<bool> is_over{false};
    } shared;
    std::vector<HANDLE> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.push_back(start(
            [](void* argument) -> std::uint32_t {
                auto& both = *static_cast<decltype(shared)*>(argument);
                for (;;) {
                    const bool was_over = both.is_over;
                    if (WaitForSingleObject(both.counts, 10) == WAIT_OBJECT_0)
                        ++both.taken;
                    else if (was_over)
                        return 0;
                }
            },
            &shared));
    for (int round = 0; round < 1000; ++round) ReleaseSemaphore(shared.counts, 1 + round % 3, nullptr);
    shared.is_over = true;
    for (HANDLE thread : threads) finish(thread);
    EXPECT_EQ(shared.taken, 1999);
    CloseHandle(shared.counts);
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

TEST(SlotThreads, HoldOneValueForEachThread) {
    std::uint32_t slot = TlsAlloc();
    EXPECT_FALSE(TlsGetValue(slot));
    TlsSetValue(slot, &slot);
    finish(start(
        [](void* argument) -> std::uint32_t {
            EXPECT_FALSE(TlsGetValue(*static_cast<std::uint32_t*>(argument)));
            TlsSetValue(*static_cast<std::uint32_t*>(argument), nullptr);
            return 0;
        },
        &slot));
    EXPECT_EQ(TlsGetValue(slot), &slot);
    TlsFree(slot);
    EXPECT_EQ(TlsAlloc(), slot);
    EXPECT_FALSE(TlsGetValue(slot)) << "a slot that is given again is empty";
    TlsFree(slot);
    std::vector<std::uint32_t> all;
    while ((slot = TlsAlloc()) != TLS_OUT_OF_INDEXES) all.push_back(slot);
    EXPECT_GE(all.size(), 64u);
    for (std::uint32_t taken : all) EXPECT_TRUE(TlsFree(taken));
}

}  // namespace
