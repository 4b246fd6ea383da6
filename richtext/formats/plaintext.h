// Reads texts whose encoding is not given.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace rich_text {

// By the byte-order mark, else UTF-8 if they are that, else the user's code page, or Windows-1252 where that
// is UTF-8, too. Nothing for what is no text.
std::optional<std::u16string> decode_text(std::string_view bytes);

}  // namespace rich_text
