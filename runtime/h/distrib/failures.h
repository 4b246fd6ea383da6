// Failures of calls between processes, as return values: there is no stored last error. A failure holds the
// number and text that a script gets, or those that the other end has sent.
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

// A text or a number that is inserted into a message.
using detail = std::variant<std::u16string_view, std::uint32_t>;

// Formats a message: %s takes the next text among the details, other conversions the next number. A missing
// text is empty, a missing number is `otherwise`.
std::u16string fill(std::u16string_view format, std::span<const detail> details, std::uint32_t otherwise = 0);

struct failure {
    ob_status code = status::ok;
    std::uint16_t number = 0;  // the error number that scripts get
    std::u16string text;
    // Where a script failed at the other end.
    std::uint16_t line = 0;
    std::u16string group_name, class_name, routine_name;
    const char16_t* exception_class = nullptr;  // the class that scripts catch; null for the usual one

    explicit operator bool() const { return code < 0; }
    // The code and the result as traces show them.
    std::uint32_t bits() const { return static_cast<std::uint32_t>(code); }
    std::u16string_view outcome() const { return code < 0 ? u"FAILED" : u"SUCCEEDED"; }
};

// Makes a failure of failures.def. `place` is the caller's source line, with which many messages end.
[[nodiscard]] failure fail(ob_status code, std::initializer_list<detail> details = {},
                           std::uint32_t place = __builtin_LINE());
// Makes the failure "Distributed Communications Error" with the reason and the source line.
[[nodiscard]] failure fail_to_communicate(ob_status reason, std::uint32_t place = __builtin_LINE());

}  // namespace distrib
