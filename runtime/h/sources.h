// Source entries: the text of a group, beside it in the library. The compiler is a library of its own, which
// is loaded when there is something to compile; the session's compiler context takes its messages.
//
// A source entry is UTF-16 without an ending 0. Nobody else uses the groups that are compiled.
#pragma once

#include "compilercontext.h"

enum compile_result : std::int32_t {
    source_changed = -1,  // the compiler changed the source, which is to be compiled again
    compile_failed = 0,
    compiled = 1
};

// A library whose extension has "d" as its third letter holds no sources; there is nothing to do then.
OV_EXPORT std::int32_t ob_compile_lib_entry(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                            std::uint32_t writes_source);
// Declarations alone: what other entries need to know. The new group keeps the time of the one it replaces
// unless the flag is set.
OV_EXPORT std::int32_t ob_compile_lib_typedefs(COB_THIS* session, const char16_t* library,
                                               const char16_t* entry, std::uint32_t is_new);
OV_EXPORT std::int32_t ob_compile_lib_scripts(COB_THIS* session, const char16_t* library,
                                              const char16_t* entry);
// Declarations twice, so that entries may name each other, then everything.
OV_EXPORT std::int32_t ob_compile_lib_entry_3_pass(COB_THIS* session, const char16_t* library,
                                                   const char16_t* entry);

// The texts of the blocks, in the sub-pool; null when there are none. The array and the records are the
// caller's to free in the session's heap. A block that lies past the text has no text.
OV_EXPORT char16_t** ob_scan_source_blocks(COB_THIS* session, const char16_t* text, std::uint32_t length,
                                           ob_source_block** blocks, std::uint32_t* count,
                                           shr_subpool subpool);
// Gives the scanner the next unit of the text. One text is scanned at a time.
OV_EXPORT char16_t ob_source_getch();
