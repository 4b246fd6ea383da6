// Names in archives.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace shr {

// Without `.`, and with one `/` between the parts, which `\` parts, too. Nothing for one that begins at the
// root or has a `..`.
std::optional<std::u16string> inner_path(std::u16string_view name);

}  // namespace shr
