// A field with the name of a column shows the column's item in a row of a Gridlet or data store, as the user
// sees it.
#pragma once

#include <map>

#include "../document/document.h"
#include "richtext.h"

namespace rich_text {

// Returns the name in small letters, which is the key in field_items.
std::u16string column_of(std::u16string_view field);

// The items by column, for all fields that have one.
using field_items = std::map<std::u16string, std::u16string>;
field_items items_of(const contents& fields, rows& from, std::int32_t row);

void fill_fields(contents& of, const field_items& with);
// Clears the undo history when a field changes. Returns whether one has changed.
bool fill_fields(document& of, const field_items& with);

}  // namespace rich_text
