// Initialisation files: `[section]` lines, and `key = value` lines below them.
//
// Sections and keys are found in any case; of double keys the first counts. Blanks around names and values
// are ignored, and so is one pair of quotes around a value. Comments, which begin with `;`, and invalid lines
// are skipped. A byte-order mark tells the encoding.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "shr/textfile.h"

// The settings of the product, from the file that the environment variable ORVANT_SETTINGS names, else
// ~/.config/orvant/settings.ini. It is UTF-8 and read once, at first use.
//
// Copies the setting, or the fallback when there is none, cut to `size` characters with the terminating 0.
// Returns the length of the copy. A null fallback is the empty text.
std::uint32_t shr_profile_get_string(const char16_t* section, const char16_t* key, const char16_t* fallback,
                                     char16_t* buffer, std::uint32_t size);
// Returns the fallback also when the setting is no whole number.
std::int32_t shr_profile_get_int(const char16_t* section, const char16_t* key, std::int32_t fallback);

// The files of applications, which are ANSI unless they have a byte-order mark. They are read at each call;
// threads and processes take turns at them. Returns nothing when the file or the setting is missing.
std::optional<std::u16string> GetPrivateProfileStringW(std::u16string_view section, std::u16string_view key,
                                                       std::u16string_view path);
// Returns the number that the value begins with, decimal or after 0x hexadecimal: 0 when it begins with none,
// nothing when it is empty. A number out of range wraps around.
std::optional<std::int32_t> GetPrivateProfileIntW(std::u16string_view section, std::u16string_view key,
                                                  std::u16string_view path);
// Replaces an existing file by one with the change, the same owner and permissions. On failure it stays.
[[nodiscard]] bool WritePrivateProfileStringW(std::u16string_view section, std::u16string_view key,
                                              std::u16string_view value, std::u16string_view path);

namespace shr {

class settings {
  public:
    // Takes the bytes of an ini file.
    explicit settings(std::string bytes, encoding unmarked = encoding::utf8);

    const std::string& bytes() const { return bytes_; }
    std::optional<std::u16string> find(std::u16string_view section, std::u16string_view key) const;
    // Returns nothing unless the value is a whole number.
    std::optional<std::int32_t> number(std::u16string_view section, std::u16string_view key) const;

    // Returns a copy with this value; all other lines keep their bytes. A new key is added behind the last
    // line of its section, a new section at the end. Returns nothing for a text that would not be read back
    // as this setting, such as a value with a line end or a key with "=".
    std::optional<settings> with(std::u16string_view section, std::u16string_view key,
                                 std::u16string_view value) const;

  private:
    struct place;
    place locate(std::u16string_view section, std::u16string_view key) const;

    std::string bytes_;
    encoding encoding_;
};

}  // namespace shr
