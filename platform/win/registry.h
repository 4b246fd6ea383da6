// The registry: trees of keys with typed values, in one SQLite file of the user. The environment variable
// ORVANT_REGISTRY names the file, otherwise it is ~/.config/orvant/registry.db; the first change makes it.
//
// Names keep their case and are found without regard to it. A path is names with `\` between them; the empty
// path means the key that it starts from. Each call is one transaction, so threads and processes may use the
// registry side by side. A call that fails leaves its reason for GetLastError.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The number of a key. It needs no closing, and is never given again after the key has been deleted.
enum HKEY : std::int64_t {
    HKEY_CLASSES_ROOT = 0x80000000,
    HKEY_CURRENT_USER,
    HKEY_LOCAL_MACHINE,
    HKEY_USERS,
    HKEY_PERFORMANCE_DATA,
    HKEY_CURRENT_CONFIG,
    HKEY_DYN_DATA
};

// Texts are UTF-16 with their ending 0; a list of texts has one more. Numbers have the low byte first.
enum registry_type : std::uint32_t {
    REG_SZ = 1,
    REG_EXPAND_SZ = 2,
    REG_BINARY = 3,
    REG_DWORD = 4,
    REG_DWORD_BIG_ENDIAN = 5,
    REG_LINK = 6,
    REG_MULTI_SZ = 7,
    REG_QWORD = 11
};

namespace win {

// A value of the registry. The bytes are whatever was stored: they need not fit the type.
struct registry_value {
    registry_type type;
    std::vector<std::byte> bytes;

    static registry_value of_text(std::u16string_view text, registry_type type = REG_SZ);
    static registry_value of_texts(std::span<const std::u16string_view> texts);
    // Has 8 bytes for REG_QWORD, else 4.
    static registry_value of_number(std::uint64_t number, registry_type type = REG_DWORD);

    // Returns the text up to the first 0.
    std::u16string text() const;
    // Returns the texts before the first empty one.
    std::vector<std::u16string> texts() const;
    // Returns nothing when there are too few bytes.
    std::optional<std::uint64_t> number() const;
};

}  // namespace win

std::optional<HKEY> RegOpenKeyExW(HKEY parent, std::u16string_view path);
// Makes the keys of the path that are missing.
std::optional<HKEY> RegCreateKeyExW(HKEY parent, std::u16string_view path);
// Deletes a key with its values. Fails for the roots, and for a key that contains other keys.
[[nodiscard]] bool RegDeleteKeyW(HKEY parent, std::u16string_view path);

// An empty name means the key's default value.
std::optional<win::registry_value> RegQueryValueExW(HKEY key, std::u16string_view name);
[[nodiscard]] bool RegSetValueExW(HKEY key, std::u16string_view name, const win::registry_value& value);
[[nodiscard]] bool RegDeleteValueW(HKEY key, std::u16string_view name);

// These return all names at once: keys sorted by name, values in the order in which they were made.
std::optional<std::vector<std::u16string>> RegEnumKeyExW(HKEY key);
std::optional<std::vector<std::u16string>> RegEnumValueW(HKEY key);
