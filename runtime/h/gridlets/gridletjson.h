// Reads the arguments by which scripts choose rows and columns for exports and imports of JSON.
#pragma once

#include <optional>

#include "gridlets/gridlets.h"
#include "sysfunc/arguments.h"

namespace gridlets {

// Reads which rows are exported. The last flag is `flag_for_states` when the rows' states are wanted.
gridlet::json_choice read_json_choice(COB_THIS* session, sysfunc::arguments& given,
                                      bool flag_for_states = true);

// The arguments of an import: a variable for the error text, a buffer, numbers of rows and columns, and a
// flag, which is false when the rows are to be written back.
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

// Returns null when the object has no Gridlet, or one without a definition.
std::shared_ptr<gridlet::semantic_functions> find_defined(COB_THIS* session, OB_OBJECT* object);

}  // namespace gridlets
