// Names in archives.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace shr {

// Returns the path of an entry without `.`, and with one `/` between its parts in place of any `/` and `\`.
// Returns nothing when it begins at the root or has a `..`.
std::optional<std::u16string> inner_path(std::u16string_view name);

}  // namespace shr
