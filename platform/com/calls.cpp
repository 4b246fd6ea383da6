// Each thread has a hidden window that receives its calls, so every message loop serves them, also those of
// dialogs. While a call waits, only the messages of that window are taken.
#include "com/calls.h"

#include <algorithm>

#include "com/takemessage.h"
#include "win/message.h"
#include "win/sync.h"
#include "win/window.h"

namespace {

struct thread_calls {
    std::int32_t initialised = 0;
    HWND receiver = nullptr;
    int serving = 0;  // calls from other threads and programs that run now
    com::reference<IMessageFilter> filter;
};
thread_local thread_calls calls;

constexpr std::uint32_t run_work = WM_APP;
// Milliseconds after which a thread without messages asks its filter, too: few at first, since windows may
// have waited to be painted before the call began.
constexpr std::uint32_t first_look = 100, look_again = 1000;

LRESULT receive(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    if (message != run_work) return DefWindowProcW(window, message, wparam, lparam);
    // The message keeps the work only until the next one is taken.
    const std::function<void()> work = std::move(*reinterpret_cast<std::function<void()>*>(lparam));
    ++calls.serving;
    work();
    --calls.serving;
    return 0;
}

HWND make_receiver() {
    static const ATOM receivers = [] {
        WNDCLASSW made{};
        made.style = CS_GLOBALCLASS;
        made.lpfnWndProc = receive;
        made.lpszClassName = u"ov component calls";
        return RegisterClassW(&made);
    }();
    return CreateWindowExW(0, reinterpret_cast<const char16_t*>(std::uintptr_t{receivers}), u"", 0, 0, 0, 0,
                           0, HWND_MESSAGE, nullptr, nullptr, nullptr);
}

// Runs the calls that have arrived, and handles messages that other threads have sent.
void serve_calls() {
    while (const auto message = com::take_message(calls.receiver, 0, 0)) DispatchMessageW(&*message);
}

// Serves calls until the event is signalled or the time is over. Returns false when `go_on`, which is asked
// at each message and once a second, ends the wait before.
template <class GoOn>
bool wait_serving(HANDLE event, std::uint32_t milliseconds, GoOn go_on) {
    const std::uint32_t begun = GetTickCount();
    for (std::uint32_t pause = first_look;; pause = look_again) {
        serve_calls();
        const std::uint32_t passed = GetTickCount() - begun;
        if (passed >= milliseconds && milliseconds != INFINITE) return true;
        const std::uint32_t woken = MsgWaitForMultipleObjectsEx(
            event ? 1 : 0, &event, std::min(milliseconds - passed, pause), QS_ALLINPUT, 0);
        if (event && woken == WAIT_OBJECT_0) return true;
        if (!go_on()) return false;
    }
}

}  // namespace

HRESULT OleInitialize(void*) { return calls.initialised++ > 0 ? S_FALSE : S_OK; }

void OleUninitialize() { calls.initialised = std::max(calls.initialised - 1, 0); }

HRESULT CoRegisterMessageFilter(IMessageFilter* filter, IMessageFilter** previous) {
    com::reference<IMessageFilter> before =
        std::exchange(calls.filter, com::reference<IMessageFilter>(filter));
    if (previous) *previous = before.release();
    return S_OK;
}

namespace com {

home home::here() {
    if (!IsWindow(calls.receiver)) calls.receiver = make_receiver();
    return home(calls.receiver);
}

bool home::is_here() const { return GetWindowThreadProcessId(receiver_, nullptr) == GetCurrentThreadId(); }

bool home::post(std::function<void()> work) const {
    const auto posted = std::make_shared<std::function<void()>>(std::move(work));
    return win::post_message(receiver_, run_work, 0, {reinterpret_cast<LPARAM>(posted.get()), posted});
}

outgoing_call::outgoing_call() : answered_(CreateEventW(true, false)), begun_(GetTickCount()) {}

outgoing_call::~outgoing_call() { CloseHandle(answered_); }

void outgoing_call::answered() { SetEvent(answered_); }

std::uint32_t outgoing_call::ask_filter(PENDINGTYPE pending) const {
    const auto filter = calls.filter;
    return filter ? filter->MessagePending(0, GetTickCount() - begun_, pending) : PENDINGMSG_WAITNOPROCESS;
}

HRESULT outgoing_call::wait() {
    home::here();
    const auto go_on = [this] {
        return ask_filter(calls.serving > 0 ? PENDINGTYPE_NESTED : PENDINGTYPE_TOPLEVEL) !=
               PENDINGMSG_CANCELCALL;
    };
    return wait_serving(answered_, INFINITE, go_on) ? S_OK : RPC_E_CALL_CANCELED;
}

void outgoing_call::wait_to_the_end() {
    home::here();
    wait_serving(answered_, INFINITE, [this] {
        ask_filter(PENDINGTYPE_NESTED);  // tells the filter, whose answer doesn't count here
        return true;
    });
}

bool outgoing_call::wait_to_retry() {
    const auto filter = calls.filter;
    const std::uint32_t pause =
        filter ? filter->RetryRejectedCall(0, GetTickCount() - begun_, SERVERCALL_RETRYLATER) : UINT32_MAX;
    constexpr std::uint32_t at_once = 100;
    if (pause == UINT32_MAX) return false;
    if (pause >= at_once) wait_serving(nullptr, pause, [] { return true; });
    return true;
}

}  // namespace com
