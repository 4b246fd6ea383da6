// Rows as JSON: an object for each, with its items by name. With states it is an object with the buffers, and
// each row has its status, its values and what was retrieved of changed ones.
//
//     [{"id":1,"customer":"Ada","amount":12.50}]
//     {"main":[{"status":1,"values":{"id":1},"retrieved":{"id":2}}],"filtered":[],"deleted":[]}
#pragma once

#include "import.h"

namespace gridlet {

std::u16string write_json(const definition& of, const rows& from, const json_choice& choice);
// Either form. Items go by their keys, or by their order. Gives how many rows came in, or `failed` with the
// mistake, and then nothing has changed.
std::int32_t read_json(const definition& of, rows& to, std::u16string_view text, const import_range& range,
                       bool by_key, std::u16string& mistake);
// Into a row that is there.
std::int32_t read_json_row(const definition& of, rows& to, rows::row row, std::u16string_view text,
                           std::u16string& mistake);

}  // namespace gridlet
