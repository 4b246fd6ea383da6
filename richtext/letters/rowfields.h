// A field with the name of a column shows the column's item in a row of a Gridlet or data store, as the user
// sees it.
#pragma once

#include <map>

#include "../document/fields.h"
#include "richtext.h"

namespace rich_text {

// Returns the name in small letters, which is the key in field_items.
std::u16string column_of(std::u16string_view field);

// The items by column, for all fields that have one.
using field_items = std::map<std::u16string, std::u16string>;
field_items items_of(const contents& fields, rows& from, std::int32_t row);

// For change_data(): gives each field the item of its column, if there is one.
data_source data_of_items(field_items items);

}  // namespace rich_text
