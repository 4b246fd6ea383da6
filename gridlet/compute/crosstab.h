// A crosstab: a row for each value of one column, and in it a column for each value of another one. Where
// both meet stands what the expression gives for the rows that have both values. An expression of single rows
// is summed.
#pragma once

#include "calculator.h"
#include "shr/country.h"

namespace gridlet {

struct crosstab_source {
    definition of;
    gridlet::rows rows;
};

// False when its columns or its expression are not there, or a function has failed. The source's rows change
// their order, and those that its filter leaves out count nowhere. The values that stand above the columns
// are written as in that country.
[[nodiscard]] bool make_crosstab(crosstab_source& from, host* session, bool only_computing,
                                 const shr::country& seen_in, crosstab_source& made);

}  // namespace gridlet
