// Rows of Gridlets as JSON, for all functions that export or take some: what scripts say of them stands
// behind the other arguments.
#pragma once

#include <optional>

#include "gridlets/gridlets.h"
#include "sysfunc/arguments.h"

namespace gridlets {

// Which rows, all or those that changed. The last flag has this value when their states are wanted.
gridlet::json_choice read_json_choice(COB_THIS* session, sysfunc::arguments& given,
                                      bool flag_for_states = true);

// A variable for the mistake, a buffer, numbers of rows and columns, and a flag: false when the rows are to
// be written back.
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

// Null for a Gridlet without a definition, too.
std::shared_ptr<gridlet::semantic_functions> find_defined(COB_THIS* session, OB_OBJECT* object);

}  // namespace gridlets
