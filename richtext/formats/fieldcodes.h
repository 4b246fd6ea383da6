// What office documents say of a field, such as `MERGEFIELD "first name" \* MERGEFORMAT`.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace rich_text {

struct field_code {
    enum class kind : std::uint8_t { other, data, page_number, page_count };

    kind is = kind::other;
    std::u16string name;  // of data
    std::u16string text;  // of one that shows something without a result
};

// The form's name is that of a field which people fill in.
field_code read_field_code(std::u16string_view code, std::u16string_view form_name);

// A name as it stands in such a code.
std::u16string quoted_field_name(std::u16string_view name);

}  // namespace rich_text
