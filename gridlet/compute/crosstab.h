// A crosstab has a row for each value of one column, and a column for each value of another one. Each cell
// has the result of the expression for the rows that have both values. An expression that is computed for
// single rows is summed.
#pragma once

#include <map>

#include "calculator.h"
#include "shr/country.h"

namespace gridlet {

struct crosstab_source {
    definition of;
    gridlet::rows rows;
    // The values other than texts for which columns were made, by the names of these columns.
    std::map<std::u16string, value> headings = {};
};

// Returns false when a column or the expression is missing, a function has failed, or there would be too many
// cells. Sorts and filters the rows of `from`. `seen_in` is the country in whose notation the headings are
// written.
[[nodiscard]] bool make_crosstab(crosstab_source& from, host* session, bool only_computing,
                                 const shr::country& seen_in, crosstab_source& made);
// Rewrites the headings in another country's notation, except those that a script has changed.
void change_headings(const crosstab_source& from, definition& shown, const shr::country& before,
                     const shr::country& seen_in);

}  // namespace gridlet
