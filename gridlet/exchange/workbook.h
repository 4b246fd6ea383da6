// Writes rows as the first sheet of a workbook, and reads them from one. The workbook's file is in memory.
//
// Numbers with more than 15 digits, which a sheet can't hold exactly, become texts.
#pragma once

#include "import.h"

namespace gridlet {

// Returns an empty string when there are no columns, too many rows or columns for a sheet, or a text that is
// too long for a cell.
std::string write_workbook(const definition& of, const rows& from, bool has_headings);
// Returns the number of imported rows, or `failed` with the mistake; then nothing has changed.
std::int32_t read_workbook(const definition& of, rows& to, std::string_view bytes, const import_range& range,
                           std::u16string& mistake, user_texts by_user = {});

}  // namespace gridlet
