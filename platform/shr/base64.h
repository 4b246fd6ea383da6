// Base64: bytes as text, as JSON, mail and web services carry them.
//
// Texts are written with "+", "/" and padding "=" or, for addresses and tokens, with "-", "_" and no padding.
// Both forms are read, with or without padding and with line ends anywhere.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace shr {

enum class base64 : std::uint8_t { usual, for_urls };

std::string to_base64(std::string_view bytes, base64 how = base64::usual);
// Returns nothing when the text is no Base64.
std::optional<std::string> from_base64(std::string_view text);

}  // namespace shr
