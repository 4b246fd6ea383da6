// Which window stands above which.
#include "gui/window/parts.h"

namespace gui {

namespace {

// The last of the siblings that stay above all others.
win::window* last_topmost(const win::window& record) {
    win::window* last = nullptr;
    for (win::window* each = record.parent->first_child; each; each = each->next)
        if (each != &record && each->extended_style & WS_EX_TOPMOST) last = each;
    return last;
}

// False when it stands there already.
bool reorder(HWND window, HWND behind) {
    win::desk& desk = win::the_desk();
    std::scoped_lock guard(desk.lock);
    win::window* record = desk.find(window);
    if (!record) return false;
    win::window* other = nullptr;
    if (behind == HWND_TOP || behind == HWND_TOPMOST || behind == HWND_NOTOPMOST) {
        if (behind == HWND_TOPMOST) record->extended_style |= WS_EX_TOPMOST;
        if (behind == HWND_NOTOPMOST) record->extended_style &= ~WS_EX_TOPMOST;
        if (record->parent == &desk.desktop && !(record->extended_style & WS_EX_TOPMOST))
            other = last_topmost(*record);
    } else {
        other = behind == HWND_BOTTOM ? record->parent->last_child : desk.find(behind);
        if (!other || other == record || other->parent != record->parent) return false;
    }
    if (record->previous == other) return false;
    win::desk::unlink(record);
    win::desk::link_behind(record, record->parent, other);
    return true;
}

// Owned windows stand above their owner, so a family comes to the front together. `path` leads to the one
// that stands highest in the end.
void raise_family(HWND window, std::span<const HWND> path) {
    reorder(window, HWND_TOP);
    if (top_part* const top = top_part_of(window); top && top->shown && is_mine(window))
        top->shown->stack_above(nullptr);
    for (HWND owned : owned_by(window))
        if (path.empty() || owned != path.front()) raise_family(owned, {});
    if (!path.empty()) raise_family(path.front(), path.subspan(1));
}

void raise(HWND window) {
    std::vector<HWND> path{window};
    while (HWND owner = GetWindow(path.front(), GW_OWNER)) path.insert(path.begin(), owner);
    raise_family(path.front(), std::span(path).subspan(1));
}

}  // namespace

std::vector<HWND> owned_by(HWND owner) {
    std::vector<HWND> found;
    std::scoped_lock guard(win::the_desk().lock);
    for (const win::window* each = win::the_desk().desktop.last_child; each; each = each->previous)
        if (each->owner == owner && each->part) found.push_back(each->handle);
    return found;
}

bool change_order(const facts& window, HWND behind, std::uint32_t how) {
    if (!window.parent && behind == HWND_TOP && !(how & SWP_NOOWNERZORDER)) {
        const HWND before = GetWindow(window.window, GW_HWNDPREV);
        raise(window.window);
        return GetWindow(window.window, GW_HWNDPREV) != before;
    }
    if (!reorder(window.window, behind)) return false;
    if (top_part* const top = top_part_of(window.window); top && top->shown) {
        top->shown->topmost(facts_of(window.window).extended_style & WS_EX_TOPMOST);
        if (behind != HWND_BOTTOM)
            top->shown->stack_above(behind == HWND_TOPMOST || behind == HWND_NOTOPMOST
                                        ? nullptr
                                        : GetWindow(behind, GW_HWNDNEXT));
    }
    return true;
}

}  // namespace gui
