// A value as the bus has it, ready for a message. It is made before the bus is used, since making it may call
// objects.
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
    // The bits of a number; a text, or the bytes of an array of numbers; the values inside of any other type;
    // or an object of this program, which a path replaces when the receiver is known (server.h).
    std::variant<std::uint64_t, std::string, std::vector<value>, com::reference<IUnknown>> held = {};

    bool operator==(const value& other) const { return type == other.type && held == other.held; }
};

// Converts a value to a type of the bus without loss: else DISP_E_TYPEMISMATCH or DISP_E_OVERFLOW. A date is
// written as `declared` says, its Quillon type (com/declaredtype.h); without that the value decides.
[[nodiscard]] HRESULT to_bus(const VARIANT& given, std::string_view type, value& result,
                             std::u16string_view declared = {});

// Converts a text to UTF-8. U+FFFD replaces code points that will never be letters, which the bus refuses.
[[nodiscard]] std::string text_for_bus(std::u16string_view text);

// Whether a message can hold these, and no array is longer than the bus allows.
[[nodiscard]] bool do_fit(const std::vector<value>& values);
// Appends a value. Negative when the message can't have it.
[[nodiscard]] int append(sd_bus_message* message, const value& added);

}  // namespace combus
