// Data that the compiler and the object manager exchange. The compiler is a library of its own, which makes a
// context for each compilation.
#pragma once

#include "objmgr/librarylist.h"

struct compiler_message {
    compiler_message* next;
    std::uint32_t number;
    std::uint32_t line;  // of the source entry, from 1; 0 for none
    const char16_t* entry;
    const char16_t* text;
};

// A change that the compiler wants in a source.
struct compiler_edit {
    compiler_edit* next;
    std::uint32_t block;  // index
    std::uint32_t place;  // offset in the block; for a replacement the end of the old text
    std::uint32_t kind;   // 1 replaces, others insert
    char16_t* old_text;
    char16_t* new_text;

    static constexpr std::uint32_t replaces = 1;
};

struct compiler_context {
    const char16_t* current_namespace;   // null for none
    shr_list* namespaces;                // names of the namespaces in use
    ob_group* event_types;               // the group that names the types of system events' arguments
    std::uint16_t external_event_class;  // 0 for none
    std::uint32_t routine_value;         // for the routines declared in external_event_class

    COB_THIS* session;
    compiler_message* messages;  // the first one
    compiler_edit* edits;        // left by a compilation; freed when they are applied
    // Where each text lies in its source entry; null when they follow each other.
    const ob_source_block* blocks;
};

// The blocks that were found in a source text.
struct source_scanner {
    std::uint32_t block_count;
    ob_source_block* blocks;
};
// Returns the next UTF-16 unit of the text, and 0 at its end.
using source_reader = char16_t (*)();

enum compile_pass : std::uint32_t { compile_declarations = 0, compile_scripts = 1, compile_all = 2 };

// Computes an expression in the scope of the running routine. Returns 1 for success.
OV_EXPORT std::uint32_t ob_cm_evaluate_expression(COB_THIS* session, const char16_t* expression,
                                                  value_record* value);
