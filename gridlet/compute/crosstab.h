// A crosstab: a row for each value of one column, and in it a column for each value of another one. Where
// both meet stands what the expression gives for the rows that have both values. An expression of single rows
// is summed.
#pragma once

#include <map>

#include "calculator.h"
#include "shr/country.h"

namespace gridlet {

struct crosstab_source {
    definition of;
    gridlet::rows rows;
    // The numbers and moments above the columns that were made of them, by the names of these.
    std::map<std::u16string, value> headings = {};
};

// False when its columns or its expression are not there, or a function has failed. The source's rows change
// their order, and those that its filter leaves out count nowhere. The values that stand above the columns
// are written as in that country.
[[nodiscard]] bool make_crosstab(crosstab_source& from, host* session, bool only_computing,
                                 const shr::country& seen_in, crosstab_source& made);
// Writes them as in another country, but for those that have got another text meanwhile.
void change_headings(const crosstab_source& from, definition& shown, const shr::country& before,
                     const shr::country& seen_in);

}  // namespace gridlet
