// Rows as the first sheet of a workbook. It is made in memory: a disk that is full takes nothing from it.
//
// Numbers that a sheet can't hold exactly, because they have more than 15 digits, are texts there.
#pragma once

#include "import.h"

namespace gridlet {

// Empty when it can't be written.
std::string write_workbook(const definition& of, const rows& from, bool has_headings);
// Gives how many rows came in, or `failed` with the mistake, and then nothing has changed.
std::int32_t read_workbook(const definition& of, rows& to, std::string_view bytes, const import_range& range,
                           std::u16string& mistake, people_texts by_people = {});

}  // namespace gridlet
