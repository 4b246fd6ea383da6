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
// In the order of the entry. Functions are declared ahead of their scripts, where that text is missing, on
// demand.
std::vector<source_piece> source_pieces(COB_THIS* session, ob_group* group, bool declares_functions);

// Every text ends with a line end. Empty when the group holds none.
std::u16string source_text(COB_THIS* session, ob_group* group);

// Declares the functions of a class ahead of their scripts. The text lies with the class; without functions
// it has none.
void write_forward_prototypes(COB_THIS* session, ob_group* group, ob_class_entry& record);

}  // namespace objmgr
