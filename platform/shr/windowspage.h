// Texts of spreadsheets and old Windows programs, in the Windows code page for the user's language.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace shr {

// Returns nothing when the bytes are no text in that code page.
std::optional<std::u16string> from_windows_page(std::string_view bytes);

}  // namespace shr
