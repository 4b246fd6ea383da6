// Rows as XML: an element for each row, in it one for each column that is not null.
//
//     <rows><row><id>1</id><customer>Ada</customer></row></rows>
//
// What XML can't hold, in texts and names, is written as _xHHHH_, the number of the character.
#pragma once

#include "import.h"

namespace gridlet {

std::u16string with_escapes(std::u16string_view text);
std::u16string without_escapes(std::u16string_view text);

std::u16string write_xml(const definition& of, const rows& from);
// Items go by the names of their elements. Gives how many rows came in, or `failed` with the mistake, and
// then nothing has changed. Bytes are in the encoding that they declare.
std::int32_t read_xml(const definition& of, rows& to, std::u16string_view text, const import_range& range,
                      std::u16string& mistake);
std::int32_t read_xml(const definition& of, rows& to, std::string_view bytes, const import_range& range,
                      std::u16string& mistake);

}  // namespace gridlet
