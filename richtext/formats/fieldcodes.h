// The instructions of fields in office documents, such as `MERGEFIELD "first name" \* MERGEFORMAT`.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "richtext/document/format.h"

namespace rich_text {

struct field_code {
    std::u16string name;                  // of a data field; empty for others
    std::shared_ptr<const inset> number;  // the page number or page count; null for other fields
    std::u16string text;                  // shown when the field has no result
};

// `form_name` is the name of a form field, which the user fills in.
field_code read_field_code(std::u16string_view code, std::u16string_view form_name);

// Returns the name as an instruction needs it, in quotes if necessary.
std::u16string quoted_field_name(std::u16string_view name);

}  // namespace rich_text
