// Initialisation files: `[section]` lines, and `key = value` lines below them.
//
// Sections and keys don't regard case; of double keys the first counts. Blanks around names and values don't
// count, nor does one pair of quotes around a value. Comments, which begin with `;`, and lines that make no
// sense are passed over. A byte-order mark tells the encoding.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "shr/textfile.h"

// The settings of the product, from the file that the environment variable ORVANT_SETTINGS names, else
// ~/.config/orvant/settings.ini. It is UTF-8 and read once, at the first question.
//
// Copies the setting, or the default when there is none, cut to the size in characters with the ending 0;
// gives the length of the copy. A null default is the empty text.
std::uint32_t shr_profile_get_string(const char16_t* section, const char16_t* key, const char16_t* fallback,
                                     char16_t* buffer, std::uint32_t size);
// The default also stands for a setting that is no whole number.
std::int32_t shr_profile_get_int(const char16_t* section, const char16_t* key, std::int32_t fallback);

// The files of applications, which are ANSI unless they have a mark. They are read at each question; threads
// and processes take turns at them. Nothing when the file or the setting is not there.
std::optional<std::u16string> GetPrivateProfileStringW(std::u16string_view section, std::u16string_view key,
                                                       std::u16string_view path);
// The number that the value begins with, decimal or after 0x hexadecimal: 0 when it begins with none, nothing
// when it is empty. It wraps around.
std::optional<std::int32_t> GetPrivateProfileIntW(std::u16string_view section, std::u16string_view key,
                                                  std::u16string_view path);
// The file must exist. One with the change takes its place, with the same owner and permissions; when that
// fails, it is as it was.
[[nodiscard]] bool WritePrivateProfileStringW(std::u16string_view section, std::u16string_view key,
                                              std::u16string_view value, std::u16string_view path);

namespace shr {

class settings {
  public:
    // Takes the bytes of an ini file.
    explicit settings(std::string bytes, encoding unmarked = encoding::utf8);

    const std::string& bytes() const { return bytes_; }
    std::optional<std::u16string> find(std::u16string_view section, std::u16string_view key) const;
    // Nothing unless all of the value is a whole number.
    std::optional<std::int32_t> number(std::u16string_view section, std::u16string_view key) const;

    // The same with this value; all other lines keep their bytes. A new key comes behind the last line of its
    // section, a new section at the end. Nothing for what would not be read as this one setting: a text with
    // a line end, a key with "=".
    std::optional<settings> with(std::u16string_view section, std::u16string_view key,
                                 std::u16string_view value) const;

  private:
    struct place;
    place locate(std::u16string_view section, std::u16string_view key) const;

    std::string bytes_;
    encoding encoding_;
};

}  // namespace shr
