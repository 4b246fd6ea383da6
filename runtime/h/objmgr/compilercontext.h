// What the compiler and the object manager tell each other. The compiler is a library of its own; who wants
// to compile makes a context with it.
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
    std::uint32_t place;  // in the block; of a replacement its end
    std::uint32_t kind;   // 1 replaces, others insert
    char16_t* old_text;
    char16_t* new_text;

    static constexpr std::uint32_t replaces = 1;
};

struct compiler_context {
    const char16_t* current_namespace;   // null for none
    shr_list* namespaces;                // names of those in use
    ob_group* event_types;               // whose type names are those of system events' arguments
    std::uint16_t external_event_class;  // 0 for none
    std::uint32_t routine_value;         // given to the routines declared for it

    COB_THIS* session;
    compiler_message* messages;  // the first one
    compiler_edit* edits;        // left by a compilation; freed when they are applied
    const ob_source_block*
        blocks;  // where the texts to compile stand in their entry; null: one behind the other
};

// Finds the blocks of a source text.
struct source_scanner {
    std::uint32_t block_count;
    ob_source_block* blocks;
};
// Gives the next unit of the text, and 0 at its end.
using source_reader = char16_t (*)();

enum compile_pass : std::uint32_t { compile_declarations = 0, compile_scripts = 1, compile_all = 2 };

// Computes an expression as the running routine sees it. 1 when it could.
OV_EXPORT std::uint32_t ob_cm_evaluate_expression(COB_THIS* session, const char16_t* expression,
                                                  value_record* value);
