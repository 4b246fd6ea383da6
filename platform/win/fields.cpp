// Data of a window: its fields, extra bytes, properties and text.
#include <algorithm>
#include <climits>
#include <cstring>

#include "win/desk.h"
#include "win/error.h"
#include "win/message.h"

namespace win {

namespace {

template <class Value>
std::intptr_t exchange(Value& field, std::intptr_t value, bool change) {
    std::intptr_t previous;
    if constexpr (std::is_pointer_v<Value>) {
        previous = reinterpret_cast<std::intptr_t>(field);
        if (change) field = reinterpret_cast<Value>(value);
    } else {
        previous = static_cast<std::intptr_t>(field);
        if (change) field = static_cast<Value>(value);
    }
    return previous;
}

std::intptr_t exchange_extra(window& record, int offset, std::intptr_t value, bool change) {
    if (offset < 0 || static_cast<std::size_t>(offset) + sizeof value > record.extra.size()) {
        SetLastError(ERROR_INVALID_INDEX);
        return 0;
    }
    std::intptr_t previous;
    std::memcpy(&previous, &record.extra[static_cast<std::size_t>(offset)], sizeof previous);
    if (change) std::memcpy(&record.extra[static_cast<std::size_t>(offset)], &value, sizeof value);
    return previous;
}

std::intptr_t exchange_field(HWND handle, int field, std::intptr_t value, bool change) {
    std::scoped_lock guard(the_desk().lock);
    window* record = the_desk().find(handle);
    if (!record) return 0;
    switch (field) {
        case GWLP_WNDPROC: {
            const auto previous = reinterpret_cast<std::intptr_t>(procedure_of(handle));
            if (change) set_procedure(handle, reinterpret_cast<WNDPROC>(value));
            return previous;
        }
        case GWLP_HINSTANCE: return exchange(record->instance, value, change);
        case GWLP_HWNDPARENT: return exchange(record->owner, value, change);
        case GWLP_ID: return exchange(record->id, value, change);
        case GWL_STYLE: return exchange(record->style, value, change);
        case GWL_EXSTYLE: return exchange(record->extended_style, value, change);
        case GWLP_USERDATA: return exchange(record->user_data, value, change);
        default: return exchange_extra(*record, field, value, change);
    }
}

// Runs `call` with the window's list of properties and an iterator to the one with this name, or to the end.
template <class Call>
auto with_property(HWND handle, const char16_t* name, Call call)
    -> decltype(call(std::declval<window&>().properties, window{}.properties.begin())) {
    const ATOM atom = find_atom(name);
    std::scoped_lock guard(the_desk().lock);
    window* record = the_desk().find(handle);
    if (!record) return {};
    auto& all = record->properties;
    return call(all,
                std::find_if(all.begin(), all.end(), [&](const auto& entry) { return entry.first == atom; }));
}

}  // namespace

}  // namespace win

std::intptr_t GetWindowLongPtrW(HWND window, int field) {
    return win::exchange_field(window, field, 0, false);
}

std::intptr_t SetWindowLongPtrW(HWND window, int field, std::intptr_t value) {
    return win::exchange_field(window, field, value, true);
}

bool SetPropW(HWND window, const char16_t* name, HANDLE value) {
    const ATOM atom = win::add_atom(name);
    if (!atom) return false;
    return win::with_property(window, name, [&](auto& all, auto place) {
        if (place == all.end())
            all.emplace_back(atom, value);
        else
            place->second = value;
        return true;
    });
}

HANDLE GetPropW(HWND window, const char16_t* name) {
    return win::with_property(window, name, [](auto& all, auto place) -> HANDLE {
        return place == all.end() ? nullptr : place->second;
    });
}

HANDLE RemovePropW(HWND window, const char16_t* name) {
    return win::with_property(window, name, [](auto& all, auto place) -> HANDLE {
        if (place == all.end()) return nullptr;
        const HANDLE value = place->second;
        all.erase(place);
        return value;
    });
}

bool SetWindowTextW(HWND window, const char16_t* text) {
    return SendMessageW(window, WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text)) > 0;
}

int GetWindowTextW(HWND window, char16_t* buffer, int capacity) {
    if (!buffer || capacity < 1) return 0;
    buffer[0] = 0;
    return static_cast<int>(
        SendMessageW(window, WM_GETTEXT, static_cast<WPARAM>(capacity), reinterpret_cast<LPARAM>(buffer)));
}

int GetWindowTextLengthW(HWND window) {
    return static_cast<int>(SendMessageW(window, WM_GETTEXTLENGTH, 0, 0));
}

std::u16string win::text_of(HWND window) { return beginning_of_text(window, INT_MAX - 1); }

// A script may answer both messages, with any number.
std::u16string win::beginning_of_text(HWND window, int longest) {
    const int length = std::clamp(GetWindowTextLengthW(window), 0, longest);
    std::u16string text(static_cast<std::size_t>(length) + 1, 0);
    text.resize(
        static_cast<std::size_t>(std::clamp(GetWindowTextW(window, text.data(), length + 1), 0, length)));
    return text;
}
