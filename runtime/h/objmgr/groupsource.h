// The source entry of a group, made from the texts that the group holds.
#pragma once

#include <string>
#include <vector>

#include "objmgr/librarylist.h"

namespace objmgr {

struct source_piece {
    source_block_kind kind;
    const char16_t* text;
};
// Returns the texts in the order of the source entry. `declares_functions` adds missing forward prototypes.
std::vector<source_piece> source_pieces(COB_THIS* session, ob_group* group, bool declares_functions);

// Every text ends with a line end. Empty when the group holds none.
std::u16string source_text(COB_THIS* session, ob_group* group);

// Writes the forward prototypes of a class's functions into its record. Without functions there is no text.
void write_forward_prototypes(COB_THIS* session, ob_group* group, ob_class_entry& record);

}  // namespace objmgr
