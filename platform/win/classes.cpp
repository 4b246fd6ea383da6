#include <algorithm>

#include "win/desk.h"
#include "win/error.h"

namespace win {

// Prefers a class of the module itself to one for all modules.
window_class* desk::find_class(const char16_t* name, HINSTANCE instance) {
    const ATOM atom = find_atom(name);
    window_class* global = nullptr;
    for (const auto& entry : classes) {
        if (!atom || entry->atom != atom) continue;
        if (entry->info.hInstance == instance) return entry.get();
        if (entry->info.style & CS_GLOBALCLASS) global = entry.get();
    }
    return global;
}

window_class* desk::add_class(const WNDCLASSEXW& info, ATOM atom) {
    const auto* found = find_class(info.lpszClassName, info.hInstance);
    if (found && found->info.hInstance == info.hInstance) return nullptr;
    auto added = std::make_unique<window_class>();
    added->atom = atom;
    added->info = info;
    // A menu's name may be a number cast to a pointer.
    if (reinterpret_cast<std::uintptr_t>(info.lpszMenuName) > 0xFFFF) {
        added->menu_name = info.lpszMenuName;
        added->info.lpszMenuName = added->menu_name.c_str();
    }
    if (reinterpret_cast<std::uintptr_t>(info.lpszClassName) > 0xFFFF) {
        added->name = info.lpszClassName;
        added->info.lpszClassName = added->name.c_str();
    }
    return classes.emplace_back(std::move(added)).get();
}

int copy_text(std::u16string_view text, char16_t* buffer, int capacity) {
    if (!buffer || capacity < 1) return 0;
    const std::size_t length = text.copy(buffer, static_cast<std::size_t>(capacity) - 1);
    buffer[length] = 0;
    return static_cast<int>(length);
}

}  // namespace win

ATOM RegisterClassW(const WNDCLASSW* window_class) {
    const WNDCLASSEXW extended{
        sizeof(WNDCLASSEXW),        window_class->style,         window_class->lpfnWndProc,
        window_class->cbClsExtra,   window_class->cbWndExtra,    window_class->hInstance,
        window_class->hIcon,        window_class->hCursor,       window_class->hbrBackground,
        window_class->lpszMenuName, window_class->lpszClassName, nullptr};
    return RegisterClassExW(&extended);
}

ATOM RegisterClassExW(const WNDCLASSEXW* window_class) {
    if (!window_class->lpfnWndProc || !window_class->lpszClassName || window_class->cbWndExtra < 0) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    const ATOM atom = win::add_atom(window_class->lpszClassName);
    if (!atom) return 0;
    win::desk& desk = win::the_desk();
    std::scoped_lock guard(desk.lock);
    if (desk.add_class(*window_class, atom)) return atom;
    SetLastError(ERROR_CLASS_ALREADY_EXISTS);
    return 0;
}

bool UnregisterClassW(const char16_t* class_name, HINSTANCE instance) {
    win::desk& desk = win::the_desk();
    std::scoped_lock guard(desk.lock);
    const auto* found = desk.find_class(class_name, instance);
    if (!found || found->windows) {
        SetLastError(found ? ERROR_CLASS_HAS_WINDOWS : ERROR_CLASS_DOES_NOT_EXIST);
        return false;
    }
    std::erase_if(desk.classes, [&](const auto& entry) { return entry.get() == found; });
    return true;
}

bool GetClassInfoExW(HINSTANCE instance, const char16_t* class_name, WNDCLASSEXW* window_class) {
    win::desk& desk = win::the_desk();
    std::scoped_lock guard(desk.lock);
    const auto* found = desk.find_class(class_name, instance);
    if (!found) {
        SetLastError(ERROR_CLASS_DOES_NOT_EXIST);
        return false;
    }
    *window_class = found->info;
    return true;
}

int GetClassNameW(HWND window, char16_t* buffer, int capacity) {
    win::desk& desk = win::the_desk();
    std::scoped_lock guard(desk.lock);
    const auto* record = desk.find(window);
    return record ? win::copy_text(record->its_class->name, buffer, capacity) : 0;
}
