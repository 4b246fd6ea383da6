// Fields that are named like a column show the item of a row, as people see it.
#pragma once

#include <map>

#include "../document/document.h"
#include "richtext.h"

namespace rich_text {

std::u16string column_of(std::u16string_view field);  // case makes no difference

// For all fields that have a column.
using field_items = std::map<std::u16string, std::u16string>;
field_items items_of(const contents& fields, rows& from, std::int32_t row);

void fill_fields(contents& of, const field_items& with);
// In a document that is being edited nothing can be taken back then. Answers whether something has changed.
bool fill_fields(document& of, const field_items& with);

}  // namespace rich_text
