// Rows as JSON: an object for each, with its items by name. With states, an object has the buffers, and each
// row its status, its values and the retrieved values of changed items.
#pragma once

#include "import.h"

namespace gridlet {

std::u16string write_json(const definition& of, const rows& from, const json_choice& choice);
// Reads either form. Items go to columns by their keys, or by their order. Returns the number of imported
// rows, or `failed` with the mistake; then nothing has changed.
std::int32_t read_json(const definition& of, rows& to, std::u16string_view text, const import_range& range,
                       bool by_key, std::u16string& mistake);
// Reads one row into an existing one.
std::int32_t read_json_row(const definition& of, rows& to, rows::row row, std::u16string_view text,
                           std::u16string& mistake);

}  // namespace gridlet
