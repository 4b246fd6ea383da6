#include "win/message.h"

#include "win/cause.h"
#include "win/desk.h"
#include "win/error.h"
#include "win/thread.h"

namespace win {

namespace {

MSG made_now(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    return {window, message, wparam, lparam, GetTickCount(), {}};
}

// Answers the innermost message that is being handled, also when the window procedure throws.
struct answering {
    thread& me;
    LRESULT result = 0;
    ~answering() {
        me.handling.back()->answer(result);
        me.handling.pop_back();
    }
};

std::optional<MSG> next_message(thread& me, const message_filter& filter, bool remove) {
    for (MSG input;;) {
        handle_sent(me);
        if (auto message = me.queue.next(filter, remove)) return message;
        if (!upper_layer || me.queue.idle()) break;
        const auto result = upper_layer->next_input(filter, remove, input);
        if (result == window_layer::input_result::message) return input;
        if (result == window_layer::input_result::none) break;
    }
    if (auto message = me.queue.next_paint(filter)) return message;
    return me.timers.next(filter, remove);
}

bool valid_filter(HWND window) {
    if (!window || window == reinterpret_cast<HWND>(std::intptr_t{-1}) || IsWindow(window)) return true;
    SetLastError(ERROR_INVALID_WINDOW_HANDLE);
    return false;
}

// A message that is posted while a key or click is handled counts as there from the start, so that callers
// who take only earlier messages (earlier_messages) get it before the next key.
bool post(thread* target, const MSG& message, std::shared_ptr<void> data, std::uint32_t error) {
    const moment arrived = target == &this_thread() && is_by_user() ? 0 : now();
    if (target && target->queue.post(message, std::move(data), arrived)) return true;
    SetLastError(target ? ERROR_NOT_ENOUGH_QUOTA : error);
    return false;
}

// Returns null when the thread has ended.
std::shared_ptr<sent_message> send_to(thread& target, const MSG& message, std::shared_ptr<void> data) {
    auto sent = std::make_shared<sent_message>();
    sent->message = message;
    sent->data = std::move(data);
    sent->sender = this_thread().shared_from_this();
    return target.queue.send(sent) ? sent : nullptr;
}

bool wait_for_answer(const sent_message& sent, moment deadline) {
    thread& me = this_thread();
    while (!sent.answered.load(std::memory_order_acquire)) {
        if (deadline != never && now() >= deadline) return false;
        if (!handle_sent(me)) me.sleep.sleep(deadline);
    }
    return true;
}

std::vector<HWND> top_windows() {
    std::scoped_lock guard(the_desk().lock);
    std::vector<HWND> handles;
    for (const window* each = the_desk().desktop.first_child; each; each = each->next)
        handles.push_back(each->handle);
    return handles;
}

}  // namespace

bool handle_sent(thread& me) {
    bool any = false;
    while (auto sent = me.queue.next_sent()) {
        any = true;
        const MSG message = sent->message;
        const brought_about by_others(
            0);  // no act of this thread's user has caused what another thread sends
        me.handling.push_back(std::move(sent));
        answering answer{me};
        answer.result = call_window(message.hwnd, message.message, message.wParam, message.lParam);
    }
    return any;
}

void answer_abandoned(thread& me, std::size_t depth) {
    for (; me.handling.size() > depth; me.handling.pop_back()) me.handling.back()->answer(0);
}

bool post_message(HWND window, std::uint32_t message, WPARAM wparam, long_parameter lparam) {
    if (window == HWND_BROADCAST) {
        for (HWND each : top_windows()) post_message(each, message, wparam, lparam);
        return true;
    }
    const auto target = find_thread(window ? thread_of(window) : GetCurrentThreadId());
    return post(target.get(), made_now(window, message, wparam, lparam.value), std::move(lparam.data),
                ERROR_INVALID_WINDOW_HANDLE);
}

// All windows get the message before the wait begins, so that one that hangs doesn't keep it from the others.
bool send_broadcast(std::uint32_t message, WPARAM wparam, const long_parameter& lparam,
                    std::uint32_t milliseconds) {
    const moment deadline = deadline_after(milliseconds);
    std::vector<std::shared_ptr<sent_message>> open;
    for (HWND each : top_windows()) {
        const std::uint32_t thread_id = thread_of(each);
        if (thread_id == GetCurrentThreadId())
            call_window(each, message, wparam, lparam.value);
        else if (const auto target = find_thread(thread_id))
            open.push_back(send_to(*target, made_now(each, message, wparam, lparam.value), lparam.data));
    }
    return std::all_of(open.begin(), open.end(),
                       [deadline](const auto& sent) { return !sent || wait_for_answer(*sent, deadline); });
}

earlier_messages::earlier_messages(moment until) { this_thread().looks_until = until; }
earlier_messages::~earlier_messages() { this_thread().looks_until = never; }

}  // namespace win

bool PeekMessageW(MSG* message, HWND window, std::uint32_t first, std::uint32_t last, std::uint32_t remove) {
    win::thread& me = win::this_thread();
    const win::moment until = std::exchange(me.looks_until, win::never);
    if (me.queue.idle() && me.timers.empty()) return false;
    if (!win::valid_filter(window)) return false;
    const auto found = win::next_message(me, {window, first, last, until}, remove & PM_REMOVE);
    if (found) *message = *found;
    return found.has_value();
}

int GetMessageW(MSG* message, HWND window, std::uint32_t first, std::uint32_t last) {
    win::thread& me = win::this_thread();
    while (win::valid_filter(window)) {
        if (const auto found = win::next_message(me, {window, first, last}, true)) {
            *message = *found;
            return found->message != WM_QUIT;
        }
        if (win::upper_layer && win::upper_layer->idle()) continue;
        me.sleep.sleep(me.timers.next_due());
    }
    return -1;
}

bool TranslateMessage(const MSG* message) {
    return win::upper_layer && win::upper_layer->translate(*message);
}

namespace {

// Drops a timer's tick while the script of an earlier one still works and takes messages: otherwise the
// script would start inside itself, without end. Ticks go on while it waits for the user, as with a question.
class tick {
  public:
    explicit tick(const MSG& message) : depth_(all().size()) {
        all().push_back({message.hwnd, message.wParam, win::this_thread().works.size()});
    }
    ~tick() { all().resize(depth_); }

    static bool is_at_work(const MSG& message) {
        const std::vector<win::work>& works = win::this_thread().works;
        return std::ranges::any_of(all(), [&](const running& each) {
            const auto since = works.begin() + static_cast<std::ptrdiff_t>(each.depth);
            return each.window == message.hwnd && each.id == message.wParam &&
                   std::none_of(since, works.end(),
                                [](const win::work& later) { return later.waits_for_user; });
        });
    }

  private:
    struct running {
        HWND window;
        std::uintptr_t id;
        std::size_t depth;  // the size of the thread's list `works` before the tick (thread.h)
    };
    static std::vector<running>& all() {
        static thread_local std::vector<running> running;
        return running;
    }
    const std::size_t depth_;
};

}  // namespace

LRESULT DispatchMessageW(const MSG* message) {
    const win::brought_about scope(win::cause_of(*message));
    std::optional<tick> ticks;
    if (message->message == WM_TIMER) {
        if (tick::is_at_work(*message)) return 0;
        ticks.emplace(*message);
    }
    if (message->message == WM_TIMER && message->lParam) {
        const auto procedure = reinterpret_cast<TIMERPROC>(message->lParam);
        if (!win::this_thread().timers.has_procedure(procedure)) return 0;
        procedure(message->hwnd, WM_TIMER, message->wParam, GetTickCount());
        return 0;
    }
    const std::shared_ptr<void> data = win::this_thread().queue.data_of(*message);
    if (!message->hwnd) return 0;
    if (message->message == WM_PAINT && win::part_of(message->hwnd)) {
        win::upper_layer->paint(message->hwnd);
        return 0;
    }
    const bool is_key = message->message >= WM_KEYDOWN && message->message <= WM_CHAR;
    const bool is_press = message->message == WM_LBUTTONDOWN || message->message == WM_LBUTTONDBLCLK ||
                          message->message == WM_NCLBUTTONDOWN || message->message == WM_NCLBUTTONDBLCLK;
    if ((is_key || is_press) && win::part_of(message->hwnd))
        return is_key ? win::upper_layer->give_key(*message) : win::upper_layer->give_press(*message);
    return win::call_window(message->hwnd, message->message, message->wParam, message->lParam);
}

bool PostMessageW(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    return win::post_message(window, message, wparam, {lparam, nullptr});
}

bool PostThreadMessageW(std::uint32_t thread_id, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    const auto target = win::find_thread(thread_id);
    return win::post(target.get(), win::made_now(nullptr, message, wparam, lparam), nullptr,
                     ERROR_INVALID_THREAD_ID);
}

LRESULT SendMessageW(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    const std::uint32_t thread_id = win::thread_of(window);
    if (thread_id == GetCurrentThreadId()) return win::call_window(window, message, wparam, lparam);
    const auto target = win::find_thread(thread_id);
    if (!target) {
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
        return 0;
    }
    const auto sent = win::send_to(*target, win::made_now(window, message, wparam, lparam), nullptr);
    return sent && win::wait_for_answer(*sent, win::never) ? sent->result : 0;
}

void PostQuitMessage(int exit_code) { win::this_thread().queue.quit(exit_code); }

std::uintptr_t SetTimer(HWND window, std::uintptr_t timer, std::uint32_t milliseconds, TIMERPROC procedure) {
    if (window && win::thread_of(window) != GetCurrentThreadId()) {
        SetLastError(IsWindow(window) ? ERROR_ACCESS_DENIED : ERROR_INVALID_WINDOW_HANDLE);
        return 0;
    }
    return win::this_thread().timers.set(window, timer, milliseconds, procedure);
}

bool KillTimer(HWND window, std::uintptr_t timer) {
    if (win::this_thread().timers.kill(window, timer)) return true;
    SetLastError(ERROR_INVALID_PARAMETER);
    return false;
}
