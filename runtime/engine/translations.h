// The code that a session runs: looked at before it runs first, and translated when it first runs unwatched.
#pragma once

#include "translation.h"

namespace engine {

struct prepared_code {
    bool is_sound;
    std::uint32_t deepest;              // operands
    const rt_translation* translation;  // null when the code can't be translated, or is watched
};
// The code of the routine that was opened last, or an expression that is evaluated in it.
prepared_code prepare(COB_THIS* session, ob_pcode_blk* code);

// Of a routine that translated code calls. Null when it must be called through the exact loop.
const rt_translation* translation_for(COB_THIS* session, ob_routine* routine, ob_group* group,
                                      std::uint16_t class_id, std::uint16_t routine_index,
                                      std::uint32_t parameters);

// For tests and measurements: an opcode that is left to its handler, and whether anything is translated.
struct translation_options {
    std::int32_t by_handler = -1;
    bool only_exact = false;
};
translation_options& options_of(COB_THIS* session);

}  // namespace engine
