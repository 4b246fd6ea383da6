#include "gui/window/parts.h"

#include <mutex>
#include <unordered_map>

#include "win/cause.h"

namespace gui {

namespace {

struct call_table {
    std::mutex lock;
    std::uintptr_t last = 0;
    std::unordered_map<std::uintptr_t, std::function<void()>> calls;

    std::uintptr_t add(std::function<void()> call) {
        std::scoped_lock guard(lock);
        calls.emplace(++last, std::move(call));
        return last;
    }
    std::function<void()> take(std::uintptr_t number) {
        std::scoped_lock guard(lock);
        auto node = calls.extract(number);
        return node ? std::move(node.mapped()) : nullptr;
    }
};

call_table& waiting_calls() {
    static call_table& only = *new call_table;
    return only;
}

}  // namespace

void run_on_thread_of(HWND window, const std::function<void()>& call) {
    const std::uintptr_t number = waiting_calls().add([&call] { call(); });
    SendMessageW(window, own_call, number, 0);
    waiting_calls().take(number);  // the call is still there when the other thread has ended
}

bool post_call(HWND window, std::function<void()> call) {
    const auto later = [call = std::move(call), cause = win::cause()] {
        const win::brought_about scope(cause);
        call();
    };
    const std::uintptr_t number = waiting_calls().add(later);
    const std::shared_ptr<void> waits(&waiting_calls(), [number](void*) { waiting_calls().take(number); });
    return win::post_message(window, own_call, number, {static_cast<LPARAM>(number), waits});
}

void run_waiting_call(std::uintptr_t number) {
    if (const auto call = waiting_calls().take(number)) call();
}

thread_state& mine() {
    win::thread& me = win::this_thread();
    if (!me.part) me.part = std::make_unique<thread_state>();
    return static_cast<thread_state&>(*me.part);
}

bool is_mine(HWND window) { return win::thread_of(window) == win::this_thread_id(); }

static facts read(const win::window& record) {
    return {.window = record.handle,
            .parent = record.parent->handle,  // null for top-level windows
            .owner = record.owner,
            .style = record.style,
            .extended_style = record.extended_style,
            .class_style = record.its_class->info.style,
            .thread = record.thread_id,
            .outer = as_rectangle(record.rect),
            .inner = static_cast<const part&>(*record.part).inner};
}

facts facts_of(HWND window) {
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* record = win::the_desk().find(window);
    return record && record->part ? read(*record) : facts{};
}

std::vector<facts> top_windows() {
    std::vector<facts> found;
    std::scoped_lock guard(win::the_desk().lock);
    for (const win::window* each = win::the_desk().desktop.first_child; each; each = each->next)
        if (each->part) found.push_back(read(*each));
    return found;
}

std::vector<facts> own_top_windows() {
    std::vector<facts> found = top_windows();
    std::erase_if(found, [](const facts& each) { return each.thread != win::this_thread_id(); });
    return found;
}

void change_style(HWND window, std::uint32_t add, std::uint32_t remove) {
    std::scoped_lock guard(win::the_desk().lock);
    if (win::window* record = win::the_desk().find(window)) record->style = (record->style & ~remove) | add;
}

HWND top_of(HWND window) {
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* record = win::the_desk().find(window);
    return record ? win::the_desk().outermost(record)->handle : nullptr;
}

}  // namespace gui
