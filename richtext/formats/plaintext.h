// Reads texts whose encoding is not given, and makes documents of them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "formats.h"

namespace rich_text {

// Goes by the byte-order mark; otherwise tries UTF-8, then the user's code page, or Windows-1252 where that
// is UTF-8. Returns nullopt for bytes that are no text.
std::optional<std::u16string> decode_text(std::string_view bytes);

contents document_of(std::u16string_view text, const reading& how);

}  // namespace rich_text
