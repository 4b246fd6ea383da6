// What goes wrong between processes, as values: a function that fails gives the reason, and no last error is
// kept. A failure holds what a script is told, or what the other end has told.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <variant>

#include "objmgr/status.h"

namespace distrib {

namespace failures {
#define FAILURE(name, bits, message, detail) inline constexpr ob_status name = status::code(bits);
#include "failures.def"
#undef FAILURE
}  // namespace failures

// A text or a number for a message of the text table.
using detail = std::variant<std::u16string_view, std::uint32_t>;

// Each conversion takes the next detail of its own kind, whatever the order. Without one a text is empty, and
// a number is `otherwise`.
std::u16string fill(std::u16string_view format, std::span<const detail> details, std::uint32_t otherwise = 0);

struct failure {
    ob_status code = status::ok;
    std::uint16_t number = 0;  // of the runtime error, as scripts know it
    std::u16string text;
    // Where a script failed at the other end.
    std::uint16_t line = 0;
    std::u16string group_name, class_name, routine_name;
    const char16_t* exception_class = nullptr;  // that scripts catch; null for the usual one

    explicit operator bool() const { return code < 0; }
    // For traces.
    std::uint32_t bits() const { return static_cast<std::uint32_t>(code); }
    std::u16string_view outcome() const { return code < 0 ? u"FAILED" : u"SUCCEEDED"; }
};

// The last number of many messages says where it was noticed: the line that calls.
[[nodiscard]] failure fail(ob_status code, std::initializer_list<detail> details = {},
                           std::uint32_t place = __builtin_LINE());
// "Distributed Communications Error", with the reason and the place.
[[nodiscard]] failure fail_to_communicate(ob_status reason, std::uint32_t place = __builtin_LINE());

}  // namespace distrib
