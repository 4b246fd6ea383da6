/*
 * Checks the Win32 message functions: the order and filters of a thread's queue, waits, timers,
 * and messages sent between threads. message_window gives a test a window to aim at, take_all
 * empties the queue as a message loop would, and wait_for_input tells whether something new has
 * come. The tests share the queue of the thread that runs them, so each has to take what it
 * posted, or the next one would find it. The MessageThreads tests add threads with windows of
 * their own and use events or atomic flags to agree on the order of steps.
 */
#include <gtest/gtest.h>

#include "win/cause.h"
#include "win/win.h"

namespace {

// A message-only window with a class of its own.
struct message_window {
    // Windows that live at the same time with different procedures need different class names,
    // since a second registration of a name fails and the first procedure would stay in use.
    explicit message_window(WNDPROC procedure = DefWindowProcW, const char16_t* class_name = u"Message Test")
        : name(class_name) {
        const WNDCLASSW description{0, procedure, 0, 16, nullptr, nullptr, nullptr, nullptr, nullptr, name};
        RegisterClassW(&description);
        window = CreateWindowExW(0, name, u"", 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    }
    ~message_window() {
        // The window goes first, because a class can't be unregistered while it still has windows.
        DestroyWindow(window);
        UnregisterClassW(name, nullptr);
    }
    operator HWND() const { return window; }
    const char16_t* name;
    HWND window;
};

// As a filter, this value passes only messages that were posted to the thread without a window.
const HWND thread_only = reinterpret_cast<HWND>(std::intptr_t{-1});

// Notes the numbers in the order taken and dispatches each message after noting it. PeekMessageW
// returns true for WM_QUIT as well, so the loop goes on past it. A range from 0 to 0 means no
// limit on the numbers.
std::vector<std::uint32_t> take_all(HWND filter = nullptr, std::uint32_t first = 0, std::uint32_t last = 0) {
    std::vector<std::uint32_t> numbers;
    for (MSG message; PeekMessageW(&message, filter, first, last, PM_REMOVE); DispatchMessageW(&message))
        numbers.push_back(message.message);
    return numbers;
}

// No handles are given, so WAIT_OBJECT_0 stands for input. With 0 milliseconds it is a mere look
// that never blocks.
std::uint32_t wait_for_input(std::uint32_t milliseconds = 0, std::uint32_t flags = 0) {
    return MsgWaitForMultipleObjectsEx(0, nullptr, milliseconds, QS_ALLINPUT, flags);
}

TEST(Messages, ComeInTheOrderPostedQuitPaintTimer) {
    const message_window window([](HWND to, std::uint32_t message, WPARAM first, LPARAM second) {
        if (message == WM_TIMER) KillTimer(to, first);  // stops further ones
        return DefWindowProcW(to, message, first, second);
    });
    ASSERT_TRUE(window.window);
    // The sources are set up almost in reverse of the order expected, so the result can't come
    // from the order of the calls. The sleep of 12 milliseconds makes the timer of 10 due before
    // the queue is read.
    SetTimer(window, 1, 10, nullptr);
    win::set_update_pending(window, true);
    PostQuitMessage(7);
    PostMessageW(window, WM_USER, 0, 0);
    PostThreadMessageW(GetCurrentThreadId(), WM_USER + 1, 0, 0);
    Sleep(12);
    EXPECT_EQ(take_all(), (std::vector{WM_USER, WM_USER + 1, WM_QUIT, WM_PAINT, WM_TIMER}));
}

TEST(Messages, PassOnlyTheirFilter) {
    const message_window window;
    PostMessageW(window, WM_USER, 0, 0);
    PostMessageW(nullptr, WM_USER + 5, 0, 0);
    PostMessageW(window, WM_USER + 2, 0, 0);
    // The filters leave what they don't pass: the first call takes the message without a window,
    // the second the one within its range, and WM_USER is still there for the third.
    EXPECT_EQ(take_all(thread_only), std::vector{WM_USER + 5});
    EXPECT_EQ(take_all(window, WM_USER + 1, WM_USER + 9), std::vector{WM_USER + 2});
    EXPECT_EQ(take_all(), std::vector{WM_USER});
    PostQuitMessage(3);
    MSG message;
    EXPECT_EQ(GetMessageW(&message, window, WM_USER, WM_USER), 0) << "quit passes every filter";
    EXPECT_EQ(message.wParam, 3u);
    // An invalid window gives -1, not 0, so a loop that tests only for nonzero would run on after
    // the error.
    EXPECT_EQ(GetMessageW(&message, reinterpret_cast<HWND>(0x12345), 0, 0), -1);
}

TEST(Messages, SeenOnesDoNotEndAWait) {
    MSG message;
    PostMessageW(nullptr, WM_USER, 0, 0);
    EXPECT_EQ(wait_for_input(), WAIT_OBJECT_0);
    EXPECT_EQ(wait_for_input(), WAIT_TIMEOUT) << "the wait itself has seen it";
    // With this flag, messages already seen but still in the queue end the wait, too.
    EXPECT_EQ(wait_for_input(0, MWMO_INPUTAVAILABLE), WAIT_OBJECT_0);

    PostMessageW(nullptr, WM_USER, 0, 0);
    // PM_NOREMOVE leaves the message in the queue, but having been looked at, it is no longer new.
    EXPECT_TRUE(PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE));
    EXPECT_EQ(wait_for_input(), WAIT_TIMEOUT);
    PostMessageW(nullptr, WM_USER, 0, 0);
    EXPECT_EQ(wait_for_input(), WAIT_OBJECT_0) << "a new one ends it";

    PostMessageW(nullptr, WM_USER, 0, 0);
    EXPECT_FALSE(PeekMessageW(&message, nullptr, WM_APP, WM_APP, PM_NOREMOVE));
    EXPECT_EQ(MsgWaitForMultipleObjects(0, nullptr, false, 0, QS_POSTMESSAGE), WAIT_TIMEOUT);
    EXPECT_EQ(MsgWaitForMultipleObjects(0, nullptr, false, 0, QS_ALLPOSTMESSAGE), WAIT_OBJECT_0)
        << "a filtered look leaves it new for this kind";
    // Four messages were posted, and none of the looks and waits above has removed one.
    EXPECT_EQ(take_all().size(), 4u);
}

TEST(Messages, EventsGoBeforeThemInAWait) {
    // The event resets itself and starts out set, so the first wait uses it up and the second
    // falls through to the message. Its result is one past the single handle. By the third wait
    // the message has been seen.
    const HANDLE event = CreateEventW(false, true);
    PostMessageW(nullptr, WM_USER, 0, 0);
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, false, INFINITE, 0x5FF), WAIT_OBJECT_0);
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, false, INFINITE, 0x5FF), WAIT_OBJECT_0 + 1);
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, false, 5, 0x5FF), WAIT_TIMEOUT);
    take_all();
    CloseHandle(event);
}

TEST(Messages, PaintStaysUntilTheWindowIsUpdated) {
    const message_window window;
    MSG message;
    win::set_update_pending(window, true);
    EXPECT_TRUE(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE));
    // WM_PAINT is not stored in the queue but follows from the window's state, so even PM_REMOVE
    // does not take it away. Dispatching it to the default procedure ends that state.
    EXPECT_TRUE(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.message, WM_PAINT);
    DispatchMessageW(&message);
    EXPECT_FALSE(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE));
}

TEST(Messages, AreRefusedWhereNobodyTakesThem) {
    HWND gone;
    {
        const message_window window;
        gone = window;
        PostMessageW(window, WM_USER, 0, 0);
    }
    EXPECT_TRUE(take_all().empty()) << "they go with their window";
    EXPECT_FALSE(PostMessageW(gone, WM_USER, 0, 0));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_WINDOW_HANDLE);
    EXPECT_FALSE(PostThreadMessageW(0xFFFFFFFE, WM_USER, 0, 0));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_THREAD_ID);
    int posted = 0;
    while (posted < 20'000 && PostMessageW(nullptr, WM_USER, 0, 0)) ++posted;
    // The queue takes 10,000 messages and refuses the next. The bound of 20,000 in the loop ends
    // the test even if there were no such limit.
    EXPECT_EQ(posted, 10'000);
    // A full queue would make later posts to this thread fail.
    take_all();
}

TEST(Messages, RegisteredNamesShareANumber) {
    const std::uint32_t number = RegisterWindowMessageW(u"Halting Problem");
    // Registered messages have numbers from 0xC000 upwards, apart from WM_USER and WM_APP. Names
    // that differ only in case are the same.
    EXPECT_GE(number, 0xC000u);
    EXPECT_EQ(RegisterWindowMessageW(u"HALTING problem"), number);
    EXPECT_NE(RegisterWindowMessageW(u"Other"), number);
}

// A timer procedure is a plain function pointer and its lambda can capture nothing, so the count
// is kept outside.
int timer_calls;

TEST(Timers, GiveOneMessageHoweverLate) {
    timer_calls = 0;
    MSG message;
    // Without a window the wished number 99 is not binding; the returned one identifies the timer.
    const std::uintptr_t timer =
        SetTimer(nullptr, 99, 200, [](HWND, std::uint32_t, std::uintptr_t, std::uint32_t) { ++timer_calls; });
    EXPECT_EQ(wait_for_input(60'000), WAIT_OBJECT_0) << "a timer ends the wait";
    // In 650 milliseconds a timer of 200 is due several times, but only one message may result.
    Sleep(650);
    EXPECT_EQ(take_all(), std::vector{WM_TIMER});
    EXPECT_EQ(timer_calls, 1);
    // This message is taken but not dispatched until the timer has been killed, to show that the
    // procedure is looked up at dispatch.
    EXPECT_EQ(GetMessageW(&message, nullptr, 0, 0), 1);
    EXPECT_EQ(message.wParam, timer);
    EXPECT_TRUE(KillTimer(nullptr, timer));
    EXPECT_FALSE(KillTimer(nullptr, timer));
    DispatchMessageW(&message);
    EXPECT_EQ(timer_calls, 1) << "the procedure of a killed timer is not called";
    EXPECT_EQ(wait_for_input(20), WAIT_TIMEOUT);
}

int nested, deepest;
bool asks;

TEST(Timers, DoNotBeginWithinThemselvesUnlessTheyWaitForPeople) {
    for (const bool with_question : {false, true}) {
        asks = with_question;
        deepest = 0;
        const std::uintptr_t timer =
            SetTimer(nullptr, 0, 10, [](HWND, std::uint32_t, std::uintptr_t, std::uint32_t) {
                deepest = std::max(deepest, ++nested);
                // The third level does not take messages any more, which ends the nesting when it
                // is allowed.
                if (nested < 3) {
                    std::optional<win::waiting_for_user> waits;
                    // The mark exists only if asks is set, and lasts until the end of this block,
                    // so it covers the nested take_all.
                    if (asks) waits.emplace();
                    // 15 milliseconds make the timer of 10 due again while its own procedure is
                    // still running.
                    Sleep(15);
                    take_all();
                }
                --nested;
            });
        EXPECT_EQ(wait_for_input(60'000), WAIT_OBJECT_0);
        take_all();
        KillTimer(nullptr, timer);
        // Without the mark the procedure never starts within itself. With it, the nesting reaches
        // the bound of three.
        EXPECT_EQ(deepest, with_question ? 3 : 1);
    }
}

// A thread with a window, which runs a message loop until it gets WM_QUIT.
struct window_thread {
    window_thread() {
        ready = CreateEventW(false, false);
        handle = CreateThread(0, run, this, &id);
        // The constructor returns only after the thread has made its window, so id and window can
        // be used at once.
        WaitForSingleObject(ready, INFINITE);
    }
    ~window_thread() {
        // WM_QUIT ends the loop in run, which then destroys the window on the thread that owns it.
        // The handles are closed only after the thread has ended.
        PostThreadMessageW(id, WM_QUIT, 0, 0);
        WaitForSingleObject(handle, INFINITE);
        CloseHandle(handle);
        CloseHandle(ready);
    }
    static std::uint32_t run(void* argument) {
        auto& self = *static_cast<window_thread*>(argument);
        const message_window own(procedure);
        self.window = own;
        SetEvent(self.ready);
        for (MSG message; GetMessageW(&message, nullptr, 0, 0) > 0;) DispatchMessageW(&message);
        return 0;
    }
    static LRESULT procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
        if (message == WM_USER) return GetCurrentThreadId();
        // Sends a message back to the window given in wparam while the original sender is still
        // waiting, and adds 1 to the answer.
        if (message == WM_USER + 1)
            return SendMessageW(reinterpret_cast<HWND>(wparam), WM_USER + 2, 0, lparam) + 1;
        return DefWindowProcW(window, message, wparam, lparam);
    }
    HANDLE ready, handle;
    std::uint32_t id;
    HWND window;
};

TEST(MessageThreads, SentOnesRunOnTheWindowsThread) {
    const window_thread other;
    const WNDPROC doubling = [](HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) -> LRESULT {
        return message == WM_USER + 2 ? lparam * 2 : DefWindowProcW(window, message, wparam, lparam);
    };
    const message_window mine(doubling, u"Doubling Test");
    EXPECT_EQ(SendMessageW(other.window, WM_USER, 0, 0), other.id);
    EXPECT_EQ(GetWindowThreadProcessId(other.window, nullptr), other.id);
    // The other thread sends 21 back, the doubling procedure gives 42 on this thread, and 1 is
    // added: 43. If this thread didn't answer during its wait, both would wait for each other.
    EXPECT_EQ(SendMessageW(other.window, WM_USER + 1, reinterpret_cast<WPARAM>(mine.window), 21), 43)
        << "the sender answers a message that comes back while it waits";
    // Only the thread that made a window can destroy it.
    EXPECT_FALSE(DestroyWindow(other.window));
    SetWindowTextW(other.window, u"text");
    char16_t text[8];
    // The size of 4 includes the terminating zero, so three characters fit.
    EXPECT_EQ(GetWindowTextW(other.window, text, 4), 3);
    EXPECT_EQ(std::u16string(text), u"tex");
}

TEST(MessageThreads, SendersGetAnAnswerWhenTheOtherSideFails) {
    const HANDLE go = CreateEventW(false, false);
    struct side {
        HANDLE go;
        HWND window = nullptr;
        std::atomic<bool> ready{false};
    } other{go};
    const HANDLE thread = CreateThread(
        0,
        [](void* argument) -> std::uint32_t {
            auto& self = *static_cast<side*>(argument);
            const message_window own(
                [](HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) -> LRESULT {
                    if (message == WM_USER) std::abort();
                    return DefWindowProcW(window, message, wparam, lparam);
                });
            self.window = own;
            self.ready = true;
            MSG message;
            // The sent message is handled inside GetMessageW, so the abort of the window procedure
            // surfaces here, where guard catches it and the thread lives on.
            const auto crash = win::guard([&] { GetMessageW(&message, nullptr, 0, 0); });
            EXPECT_TRUE(crash && crash->code == EXCEPTION_ABORTED);
            self.ready = false;
            WaitForSingleObject(self.go, INFINITE);
            Sleep(10);  // the second message arrives, and is never taken
            return 0;
        },
        &other, nullptr);
    while (!other.ready) Sleep(1);
    // The sender gets 0 as the answer instead of waiting for a procedure that will never return.
    EXPECT_EQ(SendMessageW(other.window, WM_USER, 0, 0), 0);
    while (other.ready) Sleep(1);
    // The thread is released before the second message is sent. It sleeps briefly and ends without
    // taking messages, and its end has to release the sender.
    SetEvent(go);
    EXPECT_EQ(SendMessageW(other.window, WM_USER + 1, 0, 0), 0);
    WaitForSingleObject(thread, INFINITE);
    CloseHandle(thread);
    CloseHandle(go);
}

TEST(MessageThreads, ABroadcastOutlivesItsSendersPatience) {
    std::atomic<int> step{0};
    std::thread slow([&] {
        const message_window window(DefWindowProcW, u"Slow");
        // Without a parent, the window is no longer message-only and so receives broadcasts. The
        // window named hidden stays message-only and must get none.
        SetParent(window, nullptr);
        step = 1;
        while (step != 2) Sleep(1);
        take_all();
        EXPECT_EQ(GetWindowTextLengthW(window), 4);
    });
    while (step != 1) Sleep(1);
    const message_window hidden;
    auto text = std::make_shared<std::u16string>(u"late");
    const std::weak_ptr<void> alive = text;
    // The slow thread takes no messages until step is 2, so the 10 milliseconds run out and the
    // call fails. The message stays pending and shares ownership of the text.
    EXPECT_FALSE(win::send_broadcast(WM_SETTEXT, 0, {reinterpret_cast<LPARAM>(text->data()), text}, 10));
    text.reset();
    // The sender has given up its own reference, so only the pending message keeps the text that
    // its LPARAM points to.
    EXPECT_FALSE(alive.expired());
    step = 2;
    slow.join();
    // Once the slow thread has handled the message, nothing holds the text any more.
    EXPECT_TRUE(alive.expired());
    EXPECT_EQ(GetWindowTextLengthW(hidden), 0);
}

TEST(MessageThreads, ManyPostersLoseNothing) {
    constexpr int posters = 4, each = 5000;
    const std::uint32_t target = GetCurrentThreadId();
    std::vector<std::thread> threads;
    for (int poster = 0; poster < posters; ++poster)
        threads.emplace_back([=] {
            // Together the posters send 20,000 messages, more than a queue takes at once, so a
            // refused one is tried again after a pause.
            for (int number = 0; number < each; ++number)
                while (!PostThreadMessageW(target, WM_USER, poster, number)) Sleep(1);
        });
    LPARAM next[posters] = {};
    for (int taken = 0; taken < posters * each;) {
        MSG message;
        if (!PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
            ASSERT_EQ(wait_for_input(10'000), WAIT_OBJECT_0);
            continue;
        }
        // The order is kept for each poster, not among them: wParam names the poster and lParam
        // must be its next number. A lost or doubled message would break the sequence.
        ASSERT_EQ(message.lParam, next[message.wParam]++);
        ++taken;
    }
    for (auto& thread : threads) thread.join();
}

}  // namespace
