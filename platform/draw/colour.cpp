/*
 * Reads and writes colours as "#RRGGBB"; alpha is neither read nor written.
 */
#include "draw/colour.h"

#include <charconv>
#include <cstdio>

std::optional<draw::colour> draw::read_colour(std::string_view text) {
    std::uint32_t number = 0;
    const char* const end = text.data() + text.size();
    // The length is checked first, so `text[0]` exists. Comparing with `end` refuses texts such as
    // "#12G456", where the number stops early.
    const bool is_colour =
        text.size() == 7 && text[0] == '#' && std::from_chars(text.data() + 1, end, number, 16).ptr == end;
    return is_colour ? std::optional(colour::of_rgb(number)) : std::nullopt;
}

std::string draw::write_colour(colour shown) {
    char text[8];
    std::snprintf(text, sizeof text, "#%02X%02X%02X", shown.red, shown.green, shown.blue);
    return text;
}
