// Reads HTTP headers from a text with one header in each line.
#pragma once

#include <optional>
#include <string_view>

namespace shr::http {

struct header {
    std::u16string_view name, value;  // a line without a colon has no name

    // Whether a server would read it as this one header.
    bool is_valid() const;
    bool has_name(std::u16string_view other) const;
    bool name_begins_with(std::u16string_view beginning) const;
    void add_to(std::u16string& headers) const;
};

// Takes the next line that is not empty from the text; nothing when there is none.
std::optional<header> next_header(std::u16string_view& lines);

// Whether the text can be a name in HTTP, such as that of a header or a method.
bool is_token(std::u16string_view text);

}  // namespace shr::http
