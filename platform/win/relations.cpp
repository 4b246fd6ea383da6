// Parents, owners and siblings of windows. Children are in the order of creation, other windows latest first.
#include "win/desk.h"
#include "win/error.h"

namespace win {

namespace {

HWND handle_of(const window* record) { return record ? record->handle : nullptr; }

// Only the style decides: with WS_CHILD the record must have a parent, which is read unchecked;
// without it the owner is returned, which may be null.
HWND parent_or_owner(const window& record) {
    return record.style & WS_CHILD ? record.parent->handle : record.owner;
}

// Climbs the parent links, so a record counts as inside itself. A null `outer` gives false, since
// the climb then ends at null.
bool inside(const window* record, const window* outer) {
    while (record && record != outer) record = record->parent;
    return record != nullptr;
}

// Climbs by parent for child windows and by owner for others, and keeps the last handle that has a
// procedure. For a child C in a window B that A owns, the steps are C, B, A. Must run under the
// desk's lock, as it does through `look`.
HWND root_owner(const window& record) {
    HWND found = record.handle;
    for (const window* step = &record; step; step = the_desk().find(found)) {
        const HWND above = parent_or_owner(*step);
        if (!above || !procedure_of(above)) break;
        found = above;
    }
    return found;
}

// Runs `call` with the window's record under the lock; returns null when there is no such window.
template <class Call>
HWND look(HWND handle, Call call) {
    std::scoped_lock guard(the_desk().lock);
    window* record = the_desk().find(handle);
    return record ? call(*record) : nullptr;
}

}  // namespace

}  // namespace win

HWND GetParent(HWND window) {
    return win::look(window, [](const win::window& record) { return win::parent_or_owner(record); });
}

HWND SetParent(HWND window, HWND parent) {
    const bool shown = win::part_of(window);
    // The upper layer is told while the window still has its old parent, and before `look` takes
    // the lock.
    if (shown) win::upper_layer->left(window);
    const HWND previous = win::look(window, [&](win::window& record) -> HWND {
        win::desk& desk = win::the_desk();
        win::window* target = parent == HWND_MESSAGE ? &desk.message_only
                              : parent               ? desk.find(parent)
                                                     : &desk.desktop;
        if (!target) return nullptr;
        // A window can't go into itself or its own descendants: the parent links would form a
        // ring, and climbs like `inside` might never end. With B in A, moving A into B climbs from
        // B to A and is refused.
        if (win::inside(target, &record)) {
            SetLastError(ERROR_INVALID_PARAMETER);
            return nullptr;
        }
        // Read before the relinking, which replaces the parent.
        const HWND before = record.parent->handle;
        win::desk::unlink(&record);
        win::desk::link(&record, target, false);
        return before;
    });
    // Also runs after a refused move, because `left` has already been called.
    if (shown) win::upper_layer->adopted(window);
    return previous;
}

HWND GetWindow(HWND window, std::uint32_t relation) {
    return win::look(window, [&](const win::window& record) -> HWND {
        switch (relation) {
            // The siblings are the parent's children, so the first or last may be the window
            // itself.
            case GW_HWNDFIRST: return win::handle_of(record.parent->first_child);
            case GW_HWNDLAST: return win::handle_of(record.parent->last_child);
            case GW_HWNDNEXT: return win::handle_of(record.next);
            case GW_HWNDPREV: return win::handle_of(record.previous);
            case GW_OWNER: return record.owner;
            case GW_CHILD: return win::handle_of(record.first_child);
            default: SetLastError(ERROR_INVALID_PARAMETER); return nullptr;
        }
    });
}

HWND GetAncestor(HWND window, std::uint32_t relation) {
    return win::look(window, [&](const win::window& record) -> HWND {
        switch (relation) {
            // Ignores the style, so a window without WS_CHILD gives its parent here, where
            // GetParent gives its owner.
            case GA_PARENT: return record.parent->handle;
            case GA_ROOT: return win::the_desk().outermost(&record)->handle;
            case GA_ROOTOWNER: return win::root_owner(record);
            default: SetLastError(ERROR_INVALID_PARAMETER); return nullptr;
        }
    });
}

bool IsChild(HWND parent, HWND window) {
    // Needed because `inside` would count the window as inside itself.
    if (parent == window) return false;
    return win::look(window, [&](const win::window& record) {
               const win::window* outer = win::the_desk().find(parent);
               // `look` passes on only handles, so the window's own handle stands for yes and null
               // for no.
               return outer && win::inside(&record, outer) ? window : nullptr;
           }) != nullptr;
}
