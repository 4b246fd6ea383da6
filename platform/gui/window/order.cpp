// Which window stands above which.
#include <unordered_map>

#include "gui/window/family.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

// Returns the lowest window with WS_EX_TOPMOST.
win::window* last_topmost(const win::desk& desk) {
    win::window* last = nullptr;
    for (win::window* each = desk.desktop.first_child; each; each = each->next)
        if (each->extended_style & WS_EX_TOPMOST) last = each;
    return last;
}

// Returns false when the window stands there already.
bool reorder(HWND window, HWND behind) {
    win::desk& desk = win::the_desk();
    std::scoped_lock guard(desk.lock);
    win::window* record = desk.find(window);
    if (!record) return false;
    win::window* other = nullptr;
    if (behind == HWND_TOPMOST) record->extended_style |= WS_EX_TOPMOST;
    if (behind == HWND_NOTOPMOST || behind == HWND_BOTTOM) record->extended_style &= ~WS_EX_TOPMOST;
    if (is_front(behind)) {
        if (record->parent == &desk.desktop && !(record->extended_style & WS_EX_TOPMOST))
            other = last_topmost(desk);
    } else {
        other = behind == HWND_BOTTOM ? record->parent->last_child : desk.find(behind);
        if (!other || other == record || other->parent != record->parent) return false;
        if (!(other->extended_style & WS_EX_TOPMOST)) record->extended_style &= ~WS_EX_TOPMOST;
    }
    if (record->previous == other) return false;
    win::desk::unlink(record);
    win::desk::link_behind(record, record->parent, other);
    return true;
}

// Moves topmost windows first, so that the rest finds its place below them.
void move_to_front(win::desk& desk, std::span<const HWND> family) {
    for (const bool topmost : {true, false}) {
        win::window* const behind = topmost ? nullptr : last_topmost(desk);
        for (const HWND each : family) {
            win::window* const record = desk.find(each);
            if (!record || record->parent != &desk.desktop) continue;
            if (topmost != ((record->extended_style & WS_EX_TOPMOST) != 0)) continue;
            win::desk::unlink(record);
            win::desk::link_behind(record, record->parent, behind);
        }
    }
}

void raise(HWND window) {
    std::vector<HWND> family;
    {
        win::desk& desk = win::the_desk();
        std::scoped_lock guard(desk.lock);
        std::vector<HWND> all;
        for (const win::window* each = desk.desktop.last_child; each; each = each->previous)
            if (each->part) all.push_back(each->handle);
        family = family_of(window, all, [&](HWND each) {
            const win::window* const record = desk.find(each);
            return record ? record->owner : nullptr;
        });
        move_to_front(desk, family);
    }
    for (const HWND each : family)
        if (top_part* const top = is_mine(each) ? top_part_of(each) : nullptr; top && top->shown)
            top->shown->stack_behind(HWND_TOP);
}

}  // namespace

bool is_front(HWND behind) {
    return behind == HWND_TOP || behind == HWND_TOPMOST || behind == HWND_NOTOPMOST;
}

std::vector<HWND> family_of(HWND window, std::span<const HWND> lowest_first,
                            const std::function<HWND(HWND)>& owner_of) {
    std::unordered_map<HWND, std::vector<HWND>> owned;
    for (const HWND each : lowest_first)
        if (const HWND owner = owner_of(each)) owned[owner].push_back(each);
    while (const HWND owner = owner_of(window)) {
        std::vector<HWND>& siblings = owned[owner];
        std::erase(siblings, window);
        siblings.push_back(window);
        window = owner;
    }
    std::vector<HWND> family, waiting{window};
    while (!waiting.empty()) {
        family.push_back(waiting.back());
        waiting.pop_back();
        if (const auto found = owned.find(family.back()); found != owned.end())
            waiting.insert(waiting.end(), found->second.rbegin(), found->second.rend());
    }
    return family;
}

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
    const bool moves = reorder(window.window, behind);
    if (top_part* const top = top_part_of(window.window); top && top->shown) {
        top->shown->topmost(facts_of(window.window).extended_style & WS_EX_TOPMOST);
        top->shown->stack_behind(is_front(behind) ? HWND_TOP : behind);
    }
    return moves;
}

}  // namespace gui
