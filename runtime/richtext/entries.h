// Calls functions of the rich-text library, looked up by name at each call: a missing one fails alone.
//
//     if (const auto lines = call<entry::RTC_LineCount>(control)) ...
#pragma once

#include <optional>
#include <type_traits>

#include "richtext.h"

namespace richtext {

namespace entry {
#define ENTRY(name, result, parameters)             \
    struct name {                                   \
        using function = result parameters;         \
        static constexpr char in_library[] = #name; \
    };
#include "richtext.def"
#undef ENTRY
}  // namespace entry

void* find_entry(const char* name);  // null without the entry or the library

// Returns null when there is no such entry.
template <class Entry>
auto find() {
    return reinterpret_cast<typename Entry::function*>(find_entry(Entry::in_library));
}

// Returns the entry's result, or whether there is an entry if it has none; nullopt without an entry.
template <class Entry, typename... Arguments>
auto call(Arguments... arguments) {
    using result = std::invoke_result_t<typename Entry::function*, Arguments...>;
    auto* const function = find<Entry>();
    if constexpr (std::is_void_v<result>) {
        if (function) function(arguments...);
        return function != nullptr;
    } else {
        return function ? std::optional<result>(function(arguments...)) : std::nullopt;
    }
}

}  // namespace richtext
