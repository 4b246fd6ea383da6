// Passwords that are written down, as in settings of programs: encrypted with a key that belongs to the user.
// The key is a file that nobody else can read, so the text is of no use to others.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace shr::secrets {

// With a mark in front. One that the user's key fits stays as it is. Nothing when there is no key and none
// can be made.
std::optional<std::u16string> hidden(std::u16string_view text);
// A text without the mark is its own. Nothing for one that was altered, or made with another key.
std::optional<std::u16string> revealed(std::u16string_view text);

}  // namespace shr::secrets
