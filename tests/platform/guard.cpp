#include <gtest/gtest.h>
#include <signal.h>

#include <stdexcept>

#include "win/win.h"

namespace {

int* volatile nowhere = nullptr;
volatile int zero = 0, hundred = 100;

[[gnu::noinline]] int overflow(int depth) {
    volatile char frame[512];
    frame[0] = static_cast<char>(depth);
    return depth ? overflow(depth + 1) + frame[0] : 0;
}

// Without this, the sanitizers would report these crashes first.
__attribute__((no_sanitize("undefined", "address", "thread"))) void write_nowhere() { *nowhere = 1; }
__attribute__((no_sanitize("undefined"))) void divide() { zero = hundred / zero; }

struct failure {
    const char* name;
    std::uint32_t code;
    void (*run)();
};
const failure failures[] = {
    {"write", EXCEPTION_ACCESS_VIOLATION, write_nowhere},
    {"divide", EXCEPTION_INT_DIVIDE_BY_ZERO, divide},
    {"abort", EXCEPTION_ABORTED, [] { std::abort(); }},
    {"throw", EXCEPTION_CPP, [] { throw std::runtime_error("some text"); }},
    {"instruction", EXCEPTION_ILLEGAL_INSTRUCTION, [] { asm volatile("ud2"); }},
    {"overflow", EXCEPTION_STACK_OVERFLOW, [] { zero = overflow(1) * 0; }},
};

void fail_in_every_way() {
    for (int round = 0; round < 3; ++round)
        for (const failure& each : failures) {
            const auto exception = win::guard(each.run);
            ASSERT_TRUE(exception) << each.name;
            EXPECT_EQ(exception->code, each.code) << each.name;
            EXPECT_STREQ(exception->message, each.code == EXCEPTION_CPP ? "some text" : "");
        }
    EXPECT_FALSE(win::guard([] {}));
}

TEST(Guard, TurnsFailuresIntoResults) { fail_in_every_way(); }

TEST(GuardThreads, WorkOnEveryThread) {
    std::vector<HANDLE> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.push_back(CreateThread(
            256 * 1024,
            [](void*) -> std::uint32_t {
                fail_in_every_way();
                return 0;
            },
            nullptr, nullptr));
    for (HANDLE thread : threads) {
        WaitForSingleObject(thread, INFINITE);
        CloseHandle(thread);
    }
    std::thread(fail_in_every_way).join();
}

TEST(Guard, InnermostTakesTheFailure) {
    std::optional<win_exception> inner;
    const auto outer = win::guard([&] {
        inner = win::guard(write_nowhere);
        throw std::runtime_error("later");
    });
    ASSERT_TRUE(inner && outer);
    EXPECT_EQ(inner->code, EXCEPTION_ACCESS_VIOLATION);
    EXPECT_EQ(outer->code, EXCEPTION_CPP);
}

bool free_for_others(CRITICAL_SECTION& section) {
    bool entered = false;
    std::thread([&] {
        entered = TryEnterCriticalSection(&section);
        if (entered) LeaveCriticalSection(&section);
    }).join();
    return entered;
}

TEST(Guard, LeavesNoLockHeld) {
    CRITICAL_SECTION before, inside, left;
    for (CRITICAL_SECTION* section : {&before, &inside, &left}) InitializeCriticalSection(section);
    EnterCriticalSection(&before);
    EnterCriticalSection(&left);
    EXPECT_TRUE(win::guard([&] {
        EnterCriticalSection(&inside);
        EnterCriticalSection(&inside);
        EnterCriticalSection(&before);
        LeaveCriticalSection(&left);
        write_nowhere();
    }));
    EXPECT_TRUE(free_for_others(inside));
    EXPECT_TRUE(free_for_others(left));
    EXPECT_FALSE(free_for_others(before)) << "taken before the call, so still held";
    LeaveCriticalSection(&before);
    EXPECT_TRUE(free_for_others(before));
}

#ifdef __SANITIZE_ADDRESS__
constexpr char last_words[] = "AddressSanitizer: SEGV";
#else
constexpr char last_words[] = "";
#endif

TEST(GuardDeathTest, OutsideItTheProcessEnds) {
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    EXPECT_DEATH(
        {
            (void)win::guard(write_nowhere);
            write_nowhere();
        },
        last_words);
}

}  // namespace
