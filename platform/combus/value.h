// A value as the bus has it, ready to be put into a message. It is made before the bus is used, since objects
// may be asked on the way.
#pragma once

#include <systemd/sd-bus.h>

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "com/description.h"
#include "com/unknown.h"
#include "com/variant.h"

namespace combus {

struct value {
    std::string type;  // whole, such as `a{sv}`
    // The bits of a number; a text, or the bytes of an array of numbers; what is inside of all others; an
    // object of this program, which gets its path when it is known where it goes (server.h).
    std::variant<std::uint64_t, std::string, std::vector<value>, com::reference<IUnknown>> held = {};

    bool operator==(const value& other) const { return type == other.type && held == other.held; }
};

// The declared type decides: DISP_E_TYPEMISMATCH or DISP_E_OVERFLOW for what does not fit. Nothing is cut.
// `declared` is that of the language (com/declaredtype.h), which a date follows; without it the value
// decides.
[[nodiscard]] HRESULT to_bus(const VARIANT& given, std::string_view type, value& result,
                             std::u16string_view declared = {});

// As the bus takes it: U+FFFD stands for code points that will never be letters, which it refuses.
[[nodiscard]] std::string text_for_bus(std::u16string_view text);

// Whether a message can hold these, and no array is longer than the bus allows.
[[nodiscard]] bool do_fit(const std::vector<value>& values);
// Negative when the message can't have such a value.
[[nodiscard]] int append(sd_bus_message* message, const value& added);

}  // namespace combus
