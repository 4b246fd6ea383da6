// The blocks of a source entry.
//
// An entry is one text. Blocks lie in it one behind the other, with only empty lines between them: a comment
// belongs to the block that follows it, and whatever else stands outside becomes a block of its own, a
// continuation, so that the parser tells about it.
#pragma once

#include "objmgr/librarylist.h"

namespace quillon {

// Without their start, which is left to the caller.
std::vector<ob_source_block> find_blocks(std::u16string_view text);

// The tokens of all blocks, of scripts only their heads.
std::vector<std::u16string_view> outline_of(std::u16string_view text);

}  // namespace quillon
