// Encrypts passwords for texts such as settings of programs, with a key that belongs to the user. The key is
// a file that nobody else can read, so the text is of no use to others.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace shr::secrets {

// Returns the encrypted text with a mark in front. A text that the user's key has already encrypted stays as
// it is. Returns nothing without OpenSSL, or when there is no key and none can be made.
std::optional<std::u16string> hidden(std::u16string_view text);
// Returns the plain text, or a text without the mark as it is. Nothing if it was altered or has another key.
std::optional<std::u16string> revealed(std::u16string_view text);

}  // namespace shr::secrets
