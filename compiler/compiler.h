// Functions of the compiler, which the runtime looks up by name (devtools/compilerlibrary.h).
#pragma once

#include "export.h"
#include "objmgr/compilercontext.h"

struct OB_BUILD_REQUEST;

// A context belongs to its session and to one thread at a time.
OV_EXPORT compiler_context* cm_create_context(COB_THIS* session);
OV_EXPORT void cm_free_context(compiler_context* context);
// Returns the context that compiles on this thread.
OV_EXPORT compiler_context* cm_get_curr_this();

// Compiles the blocks of an entry into its new group. Returns 1 after success; otherwise the context has
// messages.
OV_EXPORT std::uint32_t cm_src_block_compile(compiler_context* context, std::uint16_t group_id,
                                             const char16_t* const* texts, const std::uint32_t* kinds,
                                             std::uint32_t count, std::uint32_t pass);
// Adds a message, in which `text` replaces the placeholder.
OV_EXPORT void _cm_compiler_error(compiler_context* context, std::uint32_t number, const char16_t* text);
// Adds a message with a text of its own, which is not among the compiler's.
OV_EXPORT void cm_add_message(compiler_context* context, const char16_t* entry, std::uint32_t line,
                              std::uint32_t number, const char16_t* text);
OV_EXPORT void cm_free_error_list(compiler_context* context);
OV_EXPORT std::uint32_t cm_is_word_reserved(const compiler_context* context, const char16_t* word);

// Returns the namespace that a source declares at its top; null for none. The text belongs to the context.
OV_EXPORT const char16_t* cm_namespace_of(compiler_context* context, const char16_t* source);
// 1 when two sources differ in nothing but the bodies of scripts, comments and spacing.
OV_EXPORT std::uint32_t cm_same_declarations(const char16_t* source, const char16_t* other);

// Evaluates an expression as if it stood in the running routine. Returns 1 when it has a value.
OV_EXPORT std::uint32_t cm_evaluate_expression(compiler_context* context, const char16_t* expression,
                                               value_record* result);

// The steps of a build that writes machine code, which this compiler doesn't do: each returns 0 and leaves
// the error in the request.
OV_EXPORT std::uint32_t cm_gen_exe_setup(COB_THIS* session, OB_BUILD_REQUEST* request);
OV_EXPORT std::uint32_t cm_gen_group_code(COB_THIS* session, OB_BUILD_REQUEST* request,
                                          std::uint16_t group_id);
OV_EXPORT std::uint32_t cm_gen_finish_up(COB_THIS* session, OB_BUILD_REQUEST* request, std::uint32_t failed,
                                         std::uint32_t option);

OV_EXPORT source_scanner* scn_init(shr_trace_context* trace, shr_heap* heap);
// Finds the blocks of a source. Returns 1 when it has any.
OV_EXPORT std::uint32_t scn_source(source_scanner* scanner, source_reader read);
OV_EXPORT void scn_free(source_scanner* scanner);
