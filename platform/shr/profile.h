// Profile settings of the product, from its ini file: the one that the environment variable ORVANT_SETTINGS
// names, else
// ~/.config/orvant/settings.ini. The file is UTF-8 and read once, at the first question. Sections and keys
// don't regard case; of double keys the first counts. Lines that make no sense are passed over.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

// Copies the setting, or the default when there is none, cut to the size in characters with the ending 0;
// gives the length of the copy. A null default is the empty text.
std::uint32_t shr_profile_get_string(const char16_t* section, const char16_t* key, const char16_t* fallback,
                                     char16_t* buffer, std::uint32_t size);
// The default also stands for a setting that is no whole number.
std::int32_t shr_profile_get_int(const char16_t* section, const char16_t* key, std::int32_t fallback);

namespace shr {

class settings {
  public:
    // Takes the bytes of an ini file.
    explicit settings(std::string_view bytes);
    const std::u16string* find(std::u16string_view section, std::u16string_view key) const;
    std::optional<std::int32_t> number(std::u16string_view section, std::u16string_view key) const;

  private:
    std::unordered_map<std::u16string, std::u16string> values_;
};

}  // namespace shr
