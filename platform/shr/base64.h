// Bytes as text of 64 letters, as JSON, mail and web services carry them.
//
// Written are "+", "/" and filling "=" or, for addresses and tokens, "-", "_" and no filling. Both are read,
// with or without filling and with line ends anywhere.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace shr {

enum class base64 : std::uint8_t { usual, for_urls };

std::string to_base64(std::string_view bytes, base64 how = base64::usual);
// Nothing for what is no such text.
std::optional<std::string> from_base64(std::string_view text);

}  // namespace shr
