// The blocks of a source entry.
//
// An entry is one text. Blocks lie in it one behind the other, with only empty lines between them: a comment
// belongs to the block that follows it, and whatever else stands outside becomes a block of its own, a
// continuation, which the parser reports as a mistake.
#pragma once

#include "objmgr/librarylist.h"

namespace quillon {

// Returns the blocks of an entry. The caller sets their `start`.
std::vector<ob_source_block> find_blocks(std::u16string_view text);

// Returns the tokens of all declarations, and of the first lines of scripts.
std::vector<std::u16string_view> outline_of(std::u16string_view text);

}  // namespace quillon
