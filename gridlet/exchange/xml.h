// Rows as XML: an element for each row, and in it one for each column that is not null.
//
//     <rows><row><id>1</id><customer>Ada</customer></row></rows>
//
// Characters that XML can't hold are written as _xHHHH_, with their number.
#pragma once

#include "import.h"

namespace gridlet {

std::u16string with_escapes(std::u16string_view text);
std::u16string without_escapes(std::u16string_view text);

std::u16string write_xml(const definition& of, const rows& from);
// Items go to the columns that their elements name. Returns the number of imported rows, or `failed` with the
// mistake; then nothing has changed. `bytes` are in the encoding that they declare.
std::int32_t read_xml(const definition& of, rows& to, std::u16string_view text, const import_range& range,
                      std::u16string& mistake);
std::int32_t read_xml(const definition& of, rows& to, std::string_view bytes, const import_range& range,
                      std::u16string& mistake);

}  // namespace gridlet
