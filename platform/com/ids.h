// Ids of interfaces, classes and type libraries.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "com/result.h"
#include "win/com.h"

using IID = GUID;
using CLSID = GUID;
inline constexpr GUID GUID_NULL{};

namespace com {

// An id of the family that all classic interfaces come from, which differ in the first number alone.
constexpr GUID classic_id(std::uint32_t number) { return {number, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}}; }

// The text is "{8-4-4-4-12}" with hexadecimal digits, written in upper case and read in any.
std::u16string text_of(const GUID& id);
std::optional<GUID> id_of(std::u16string_view text);
// The same id for a name everywhere: a UUID of version 5. GUID_NULL on a machine without OpenSSL.
GUID id_of_name(std::u16string_view name);

struct id_order {
    bool operator()(const GUID& a, const GUID& b) const;
};

}  // namespace com
