// Texts that register classes: keys below HKEY_CLASSES_ROOT and their values, as GenerateRegFile writes them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace com {

struct registered_line {
    std::u16string key;   // below HKEY_CLASSES_ROOT
    std::u16string name;  // of the value; empty for the key's default value
    std::u16string text;
};

struct registration_text {
    std::vector<registered_line> lines;
    int wrong_line = 0;  // the first that can't be read, or names another part of the registry

    // Reads UTF-16 with a byte order mark, or UTF-8.
    static registration_text read(std::string_view bytes);

    // False when the registry can't be written to.
    [[nodiscard]] bool add() const;
    // Takes these values out again, and the keys that have nothing else.
    [[nodiscard]] bool remove() const;
};

// Puts a text in quotes, with a backslash before each quote and backslash in it.
std::u16string quoted(std::u16string_view text);

}  // namespace com
