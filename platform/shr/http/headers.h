// The lines of a text of headers, one after the other.
#pragma once

#include <optional>
#include <string_view>

namespace shr::http {

struct header {
    std::u16string_view name, value;  // a line without a colon has no name

    // Whether a server would read it as this one header.
    bool is_valid() const;
    bool has_name(std::u16string_view other) const;
    bool is_about(std::u16string_view beginning) const;  // compares the name's beginning
    void add_to(std::u16string& headers) const;
};

// Takes the next line that is not empty from the text; nothing when there is none.
std::optional<header> next_header(std::u16string_view& lines);

// Whether the text can be a name in HTTP, such as that of a header or a method.
bool is_token(std::u16string_view text);

}  // namespace shr::http
