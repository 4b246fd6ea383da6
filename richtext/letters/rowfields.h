// Fields that are named like a column show the item of the current row, as people see it.
#pragma once

#include "../document/document.h"
#include "richtext.h"

namespace rich_text {

// Whether nobody types into a field, since its data comes from the rows.
bool comes_from(rows& given, std::u16string_view field);

// All fields that have a column get its item in that row; others stay as they are.
void fill_fields(contents& of, rows& from, std::int32_t row);
// The same in a document that is being edited. Answers whether something has changed; then nothing can be
// taken back.
bool fill_fields(document& of, rows& from, std::int32_t row);

}  // namespace rich_text
