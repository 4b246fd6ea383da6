// The lines of a text of headers, one after the other.
#pragma once

#include <optional>
#include <string_view>

namespace shr::http {

struct header {
    std::u16string_view name, value;  // a line without a colon has no name

    // Whether it reaches a server as this one header.
    bool is_valid() const;
    bool has_name(std::u16string_view other) const;
    bool is_about(std::u16string_view beginning) const;  // of the name
    void add_to(std::u16string& headers) const;
};

// Takes the next line that is not empty from the text; nothing when there is none.
std::optional<header> next_header(std::u16string_view& lines);

// A name of HTTP's own, such as that of a header or a method.
bool is_token(std::u16string_view text);

}  // namespace shr::http
