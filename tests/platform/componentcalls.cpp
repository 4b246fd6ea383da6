/*
 * Tests how a thread waits for the answer to an outgoing call, what becomes of work and window
 * messages that arrive meanwhile, and how the thread's own record begins and ends. A second thread
 * plays the called program: it posts work to the waiting thread through com::home or marks the
 * call as answered, which lets wait() return. The fixture begins the thread's record before a test
 * waits and ends it afterwards. The tests of the message filter and of the record itself do
 * without the fixture.
 */
#include "com/calls.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "com/threaduse.h"
#include "com/waitingfilter.h"
#include "win/message.h"
#include "win/sync.h"
#include "win/window.h"

namespace {

// Stands for another program: answers on a thread of its own.
class peer {
  public:
    ~peer() {
        if (thread_.joinable()) thread_.join();
    }
    template <class Work>
    void run(Work work) {
        // Assigning to a std::thread that is still joinable ends the process, so a peer that is
        // used twice waits for its earlier work first.
        if (thread_.joinable()) thread_.join();
        thread_ = std::thread(std::move(work));
    }

  private:
    std::thread thread_;
};

class CallThreads : public testing::Test {
  protected:
    CallThreads() { com::thread_use::begin(); }
    ~CallThreads() override { com::thread_use::end(); }
};

// While the caller waits, its own object is called, which calls another program in turn, and so on.
TEST_F(CallThreads, ServeCallsWhileTheyWait) {
    int deepest = 0;
    const com::home here = com::home::here();
    // The posted work runs inside wait(), so the calls nest on one stack: call(1) waits, serves
    // call(2), which waits and serves call(3). That one is answered directly, and then the waits
    // for 2 and 1 end in this order.
    std::function<void(int)> call = [&](int depth) {
        deepest = std::max(deepest, depth);
        // Each piece of work holds its own share, so the call object outlives answered() even when
        // wait() has already returned on the other thread.
        const auto waiting = std::make_shared<com::outgoing_call>();
        peer other;
        other.run([&, waiting] {
            if (depth == 3) return waiting->answered();
            EXPECT_TRUE(here.post([&, waiting] {
                EXPECT_TRUE(here.is_here());
                call(depth + 1);
                waiting->answered();
            }));
        });
        EXPECT_EQ(waiting->wait(), S_OK);
    };
    call(1);
    EXPECT_EQ(deepest, 3);
}

TEST_F(CallThreads, LeaveOtherMessagesAlone) {
    // Both are in the queue before the wait begins. wait() has to serve the posted work and still
    // leave these two for the loop of the program.
    PostThreadMessageW(GetCurrentThreadId(), WM_USER, 1, 0);
    PostQuitMessage(5);
    com::outgoing_call waiting;
    peer other;
    bool served = false;
    const com::home here = com::home::here();
    other.run([&] {
        here.post([&] {
            served = true;
            waiting.answered();
        });
    });
    EXPECT_EQ(waiting.wait(), S_OK);
    EXPECT_TRUE(served);
    MSG message;
    EXPECT_EQ(GetMessageW(&message, nullptr, 0, 0), 1);
    EXPECT_EQ(message.message, WM_USER);
    // GetMessageW returns 0 for WM_QUIT only, whose wParam carries the exit code given to
    // PostQuitMessage.
    EXPECT_EQ(GetMessageW(&message, nullptr, 0, 0), 0);
    EXPECT_EQ(message.wParam, 5u);
}

TEST_F(CallThreads, GiveUpWhenTheirTimeIsOverAndNoMessageComes) {
    com::thread_use::current()->set_time_out(1);
    const auto late = std::make_shared<com::outgoing_call>();
    const std::uint32_t begun = GetTickCount();
    EXPECT_EQ(late->wait(), RPC_E_CALL_CANCELED);
    // The unsigned difference stays right even if the tick count wraps around meanwhile. The bound
    // of 30 seconds is wide, so that a slow machine passes too.
    EXPECT_LT(GetTickCount() - begun, 30'000u);
    late->answered();  // has no effect
}

TEST_F(CallThreads, AskBusyProgramsAgain) {
    com::outgoing_call call;
    EXPECT_TRUE(call.wait_to_retry());
    com::thread_use::current()->set_time_out(2000);
    int retries = 0;
    while (call.wait_to_retry()) Sleep(50), ++retries;
    EXPECT_GT(retries, 1);
}

// A window that asks to be painted again and again doesn't keep a call from its answer.
TEST_F(CallThreads, PaintWindowsMeanwhile) {
    // Static because a window procedure is a plain function pointer and can't capture, atomic
    // because the peer's thread reads and resets it.
    static std::atomic<int> paints;
    paints = 0;
    WNDCLASSW made{};
    made.lpszClassName = u"painted";
    made.lpfnWndProc = [](HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) -> LRESULT {
        if (message != WM_PAINT) return DefWindowProcW(window, message, wparam, lparam);
        // Nothing here validates the window, so it goes on needing to be painted.
        ++paints;
        return 0;
    };
    RegisterClassW(&made);
    const HWND window =
        CreateWindowExW(0, u"painted", u"", 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    // Runs on the peer's thread and answers only once a paint was seen, or after about 10 seconds
    // (2000 times 5 ms).
    const auto answer_after_painting = [window](com::outgoing_call& call) {
        paints = 0;
        win::set_update_pending(window, true);
        for (int i = 0; i < 2000 && paints == 0; ++i) Sleep(5);
        call.answered();
    };
    com::outgoing_call waiting, endless;
    peer other;
    other.run([&] { answer_after_painting(waiting); });
    EXPECT_EQ(waiting.wait(), S_OK);
    EXPECT_GE(paints, 1);
    com::thread_use::current()->set_time_out(1);
    other.run([&] { answer_after_painting(endless); });
    // The time-out of 1 is in force here, yet the call has to last until the peer's answer, or no
    // paint might have been counted.
    endless.wait_to_the_end();
    EXPECT_GE(paints, 1);
    DestroyWindow(window);
    UnregisterClassW(u"painted", nullptr);
}

// Work that a thread hasn't done when it ends is dropped, and the next post() fails.
TEST_F(CallThreads, EndWithTheWorkThatIsLeft) {
    std::optional<com::home> home;
    std::weak_ptr<int> left;
    std::thread([&] {
        home = com::home::here();
        const auto token = std::make_shared<int>(1);
        left = token;
        EXPECT_TRUE(home->post([token] { FAIL(); }));
    }).join();
    // The posted work held the last share of the token, so an expired pointer shows that the work
    // itself was destroyed, not just skipped.
    EXPECT_TRUE(left.expired());
    EXPECT_FALSE(home->post([] { FAIL(); }));
}

// After 3 seconds of waiting, keys and clicks are dropped, but not the repeats of a key that is held down.
TEST(WaitingFilters, ThrowAwayWhatPeopleDoAfterAWhile) {
    const auto waiting = com::make<com::waiting_filter>();
    const std::uint32_t thread = GetCurrentThreadId();
    // Bit 30 of a key message's lParam tells that the key was already down before.
    constexpr LPARAM repeated = 1 << 30;
    const auto left = [&](std::uint32_t elapsed) {
        EXPECT_EQ(waiting->MessagePending(0, elapsed, PENDINGTYPE_TOPLEVEL), PENDINGMSG_WAITNOPROCESS);
        std::vector<std::uint32_t> numbers;
        for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);)
            numbers.push_back(message.message);
        return numbers;
    };
    const auto post = [&](std::initializer_list<std::uint32_t> numbers, LPARAM lparam) {
        for (const std::uint32_t number : numbers) PostThreadMessageW(thread, number, 0, lparam);
    };
    post({WM_KEYDOWN, WM_USER}, repeated);
    EXPECT_EQ(left(10'000), (std::vector{WM_KEYDOWN, WM_USER}));
    post({WM_LBUTTONDOWN, WM_USER}, 0);
    EXPECT_EQ(left(3000), (std::vector{WM_LBUTTONDOWN, WM_USER}));
    post({WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_TIMER, WM_KEYUP, WM_USER}, 0);
    // The limit is exclusive: at 3000 ms the click above was kept, at 3001 ms it goes. Timers and
    // the program's own messages stay.
    EXPECT_EQ(left(3001), (std::vector{WM_TIMER, WM_USER}));
    waiting->time_out = 10'000;
    // The time-out cancels only a top-level call. A nested one goes on waiting, though 11 seconds
    // are more than the 10 allowed.
    EXPECT_EQ(waiting->MessagePending(0, 11'000, PENDINGTYPE_NESTED), PENDINGMSG_WAITNOPROCESS);
    EXPECT_EQ(waiting->MessagePending(0, 11'000, PENDINGTYPE_TOPLEVEL), PENDINGMSG_CANCELCALL);
}

// Only its identity matters: the test looks for this very object at the end.
class filter : public com::object<IMessageFilter> {
  public:
    std::uint32_t HandleInComingCall(std::uint32_t, std::uint32_t, std::uint32_t, void*) override {
        return 0;
    }
    std::uint32_t RetryRejectedCall(std::uint32_t, std::uint32_t, std::uint32_t) override { return 0; }
    std::uint32_t MessagePending(std::uint32_t, std::uint32_t, std::uint32_t) override {
        return PENDINGMSG_CANCELCALL;
    }
};

TEST(ThreadUses, EndWithTheFilterFromBefore) {
    const auto mine = com::make<filter>();
    CoRegisterMessageFilter(mine.get(), nullptr);
    com::thread_use::begin();
    com::thread_use::begin();
    com::thread_use::current()->count_active_object(true);
    EXPECT_FALSE(com::this_library().is_over());
    // begin() was called twice, so one use is left. The second end(), on the other thread, brings
    // it to 0.
    EXPECT_EQ(com::thread_use::end(), 1);
    // A thread's record can be moved to another thread.
    std::unique_ptr<com::thread_use> moved = com::thread_use::detach();
    EXPECT_EQ(com::thread_use::current(), nullptr);
    std::thread([&] {
        com::thread_use::attach(std::move(moved));
        EXPECT_EQ(com::thread_use::current()->active_objects(), 1u);
        com::thread_use::current()->count_active_object(false);
        // One more than was counted up. The library must still count as over afterwards.
        com::thread_use::current()->count_active_object(false);
        EXPECT_EQ(com::thread_use::end(), 0);
    }).join();
    EXPECT_TRUE(com::this_library().is_over());
    com::reference<IMessageFilter> found;
    // Registering null hands back the filter that was in place. It has to be the one from before
    // begin(), although the last end() ran on another thread.
    CoRegisterMessageFilter(nullptr, found.receive());
    EXPECT_EQ(found.get(), mine.get());
}

}  // namespace
