// Texts that spreadsheets and old programs of Windows write: in its code page for the user's language.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace shr {

// Nothing when the bytes are no text there.
std::optional<std::u16string> from_windows_page(std::string_view bytes);

}  // namespace shr
