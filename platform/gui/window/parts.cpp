#include "gui/window/parts.h"

namespace gui {

thread_state& mine() {
    win::thread& me = win::this_thread();
    if (!me.part) me.part = std::make_unique<thread_state>();
    return static_cast<thread_state&>(*me.part);
}

bool is_mine(HWND window) { return win::thread_of(window) == win::this_thread_id(); }

facts facts_of(HWND window) {
    facts found;
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* record = win::the_desk().find(window);
    if (!record || !record->part) return found;
    found.window = window;
    if (record->style & WS_CHILD) found.parent = record->parent->handle;
    found.owner = record->owner;
    found.style = record->style;
    found.extended_style = record->extended_style;
    found.class_style = record->its_class->info.style;
    found.thread = record->thread_id;
    found.outer = as_rectangle(record->rect);
    found.inner = static_cast<const part&>(*record->part).inner;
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
