// What all functions share that export rows of Gridlets as JSON, or import them: the arguments behind the
// first ones, which say what rows are meant.
#pragma once

#include <optional>

#include "gridlets/gridlets.h"
#include "sysfunc/arguments.h"

namespace gridlets {

// Reads which rows and columns a script wants, and whether only changed rows. If the last flag is
// `flag_for_states`, the rows' states are wanted, too.
gridlet::json_choice read_json_choice(COB_THIS* session, sysfunc::arguments& given,
                                      bool flag_for_states = true);

// The remaining arguments of an import, all optional: a variable that gets the error message, the buffer for
// the rows, numbers of rows and columns, and a flag. With `flag` false, rows without a state are still to be
// written to the database.
struct json_import {
    json_import(COB_THIS* session, sysfunc::arguments& given);

    std::uint32_t give(COB_THIS* session, std::int32_t answer, const std::u16string& mistake) const {
        if (told) told->set_text(mistake);
        return sysfunc::give_long(session, answer);
    }

    std::optional<sysfunc::variable> told;
    gridlet::import_range range;
    bool flag = true, has_null = false;
};

// Returns the object's Gridlet; null when there is none, or it has no definition.
std::shared_ptr<gridlet::semantic_functions> find_defined(COB_THIS* session, OB_OBJECT* object);

}  // namespace gridlets
