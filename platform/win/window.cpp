// Creates and destroys windows, and handles the messages that all windows have in common.
#include <unistd.h>

#include "win/desk.h"
#include "win/error.h"
#include "win/message.h"
#include "win/thread.h"

namespace win {

namespace {

// Puts a child window into its parent, and gives any other window its owner.
bool set_family(desk& desk, window& record, HWND parent) {
    const bool child = record.style & WS_CHILD;
    window* place = parent == HWND_MESSAGE ? &desk.message_only : &desk.desktop;
    if (parent && parent != HWND_MESSAGE) {
        window* found = desk.find(parent);
        if (!found) return false;
        if (child)
            place = found;
        else
            record.owner = desk.outermost(found)->handle;
    } else if (child && !parent) {
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
        return false;
    }
    desk::link(&record, place, child);
    return true;
}

HWND add_window(const char16_t* class_name, CREATESTRUCTW& request) {
    desk& desk = the_desk();
    auto record = std::make_unique<window>();
    if (upper_layer && request.hwndParent != HWND_MESSAGE) record->part = upper_layer->begin(request);
    for (std::int32_t* measure : {&request.x, &request.y, &request.cx, &request.cy})
        if (*measure == CW_USEDEFAULT) *measure = 0;
    record->thread_id = this_thread_id();
    std::scoped_lock guard(desk.lock);
    record->its_class = desk.find_class(class_name, request.hInstance);
    if (!record->its_class) {
        SetLastError(ERROR_CANNOT_FIND_WND_CLASS);
        return nullptr;
    }
    record->instance = request.hInstance;
    record->style = static_cast<std::uint32_t>(request.style);
    record->extended_style = request.dwExStyle;
    record->id = reinterpret_cast<std::intptr_t>(request.hMenu);
    record->rect = {request.x, request.y, request.x + request.cx, request.y + request.cy};
    record->extra.resize(static_cast<std::size_t>(record->its_class->info.cbWndExtra));
    window* added = record.get();
    if (!set_family(desk, *added, request.hwndParent)) return nullptr;
    if (desk.add(record)) return added->handle;
    desk::unlink(added);
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return nullptr;
}

std::vector<HWND> children_of(HWND handle) {
    std::vector<HWND> children;
    std::scoped_lock guard(the_desk().lock);
    if (const window* record = the_desk().find(handle))
        for (const window* child = record->first_child; child; child = child->next)
            children.push_back(child->handle);
    return children;
}

std::vector<HWND> owned_by(HWND handle) {
    std::vector<HWND> owned;
    std::scoped_lock guard(the_desk().lock);
    for (const window* root : {&the_desk().desktop, &the_desk().message_only})
        for (const window* other = root->first_child; other; other = other->next)
            if (other->owner == handle) owned.push_back(other->handle);
    return owned;
}

void tell_destroyed(HWND handle) {
    SendMessageW(handle, WM_DESTROY, 0, 0);
    for (HWND child : children_of(handle)) tell_destroyed(child);
}

// Window procedures may destroy or move windows meanwhile, so each step looks up what is there.
void release_window(HWND handle) {
    for (HWND child : children_of(handle)) release_window(child);
    SendMessageW(handle, WM_NCDESTROY, 0, 0);
    if (part_of(handle)) upper_layer->ended(handle);
    const auto owner = find_thread(thread_of(handle));
    {
        std::vector<std::unique_ptr<window>> removed;
        std::scoped_lock guard(the_desk().lock);
        window* record = the_desk().find(handle);
        if (!record) return;
        the_desk().remove(record, removed);
    }
    if (!owner) return;
    owner->queue.forget_window(handle);
    if (owner.get() == &this_thread()) owner->timers.forget_window(handle);
}

LRESULT get_text(HWND handle, WPARAM capacity, LPARAM buffer) {
    std::scoped_lock guard(the_desk().lock);
    const window* record = the_desk().find(handle);
    return record ? copy_text(record->text, reinterpret_cast<char16_t*>(buffer), static_cast<int>(capacity))
                  : 0;
}

LRESULT get_text_length(HWND handle) {
    std::scoped_lock guard(the_desk().lock);
    const window* record = the_desk().find(handle);
    return record ? static_cast<LRESULT>(record->text.size()) : 0;
}

LRESULT set_text(HWND handle, const char16_t* text) {
    std::scoped_lock guard(the_desk().lock);
    window* record = the_desk().find(handle);
    if (record) record->text = text ? text : u"";
    return record != nullptr;
}

}  // namespace

}  // namespace win

HWND CreateWindowExW(std::uint32_t extended_style, const char16_t* class_name, const char16_t* title,
                     std::uint32_t style, std::int32_t x, std::int32_t y, std::int32_t width,
                     std::int32_t height, HWND parent, void* menu, HINSTANCE instance, void* parameter) {
    CREATESTRUCTW request{
        parameter, instance,   menu,          parent, height, width, y, x, static_cast<std::int32_t>(style),
        title,     class_name, extended_style};
    const HWND window = win::add_window(class_name, request);
    if (!window) return nullptr;
    const auto argument = reinterpret_cast<LPARAM>(&request);
    if (!SendMessageW(window, WM_NCCREATE, 0, argument)) {
        win::release_window(window);
        return nullptr;
    }
    if (win::part_of(window)) win::upper_layer->measure(window);
    if (SendMessageW(window, WM_CREATE, 0, argument) == -1) {
        DestroyWindow(window);
        return nullptr;
    }
    if (win::part_of(window)) win::upper_layer->made(window);
    return IsWindow(window) ? window : nullptr;
}

bool DestroyWindow(HWND window) {
    {
        std::scoped_lock guard(win::the_desk().lock);
        auto* record = win::the_desk().find(window);
        if (!record) return false;
        if (record->thread_id != GetCurrentThreadId()) {
            SetLastError(ERROR_ACCESS_DENIED);
            return false;
        }
        // A procedure may call this again while its window is being destroyed.
        if (std::exchange(record->ending, true)) return true;
    }
    if (win::part_of(window)) win::upper_layer->ending(window);
    for (HWND owned : win::owned_by(window)) DestroyWindow(owned);
    win::tell_destroyed(window);
    win::release_window(window);
    return true;
}

bool IsWindow(HWND window) { return win::thread_of(window) != 0; }

std::uint32_t GetWindowThreadProcessId(HWND window, std::uint32_t* process_id) {
    const std::uint32_t thread = win::thread_of(window);
    if (!thread)
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
    else if (process_id)
        *process_id = static_cast<std::uint32_t>(getpid());
    return thread;
}

LRESULT DefWindowProcW(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    switch (message) {
        case WM_NCCREATE:
            return win::set_text(window, reinterpret_cast<const CREATESTRUCTW*>(lparam)->lpszName);
        case WM_SETTEXT:
            if (!win::set_text(window, reinterpret_cast<const char16_t*>(lparam))) return 0;
            return win::part_of(window) ? win::upper_layer->answer(window, message, wparam, lparam) : 1;
        case WM_GETTEXT: return win::get_text(window, wparam, lparam);
        case WM_GETTEXTLENGTH: return win::get_text_length(window);
        case WM_PAINT:
            if (!win::part_of(window)) win::set_update_pending(window, false);
            return 0;
        case WM_CLOSE: DestroyWindow(window); return 0;
        default: break;
    }
    return win::part_of(window) ? win::upper_layer->answer(window, message, wparam, lparam) : 0;
}

LRESULT CallWindowProcW(WNDPROC procedure, HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    return procedure ? procedure(window, message, wparam, lparam) : 0;
}

bool win::set_update_pending(HWND window, bool pending) {
    const auto owner = find_thread(thread_of(window));
    if (!owner) {
        SetLastError(ERROR_INVALID_WINDOW_HANDLE);
        return false;
    }
    owner->queue.mark_update(window, pending);
    return true;
}
