// The compiler for those who link it; others look its entries up by name.
#pragma once

#include "export.h"
#include "objmgr/compilercontext.h"

struct OB_BUILD_REQUEST;

// A context belongs to its session and to one thread at a time.
OV_EXPORT compiler_context* cm_create_context(COB_THIS* session);
OV_EXPORT void cm_free_context(compiler_context* context);
// The context that compiles on this thread.
OV_EXPORT compiler_context* cm_get_curr_this();

// Compiles the blocks of an entry into its group, which is new. 1 compiled; otherwise the context has
// messages.
OV_EXPORT std::uint32_t cm_src_block_compile(compiler_context* context, std::uint16_t group_id,
                                             const char16_t* const* texts, const std::uint32_t* kinds,
                                             std::uint32_t count, std::uint32_t pass);
// Adds a message. Those with a text say what it is about.
OV_EXPORT void _cm_compiler_error(compiler_context* context, std::uint32_t number, const char16_t* text);
// Adds a message of an entry that is not the compiler's; the text says all.
OV_EXPORT void cm_add_message(compiler_context* context, const char16_t* entry, std::uint32_t line,
                              std::uint32_t number, const char16_t* text);
OV_EXPORT void cm_free_error_list(compiler_context* context);
OV_EXPORT std::uint32_t cm_is_word_reserved(const compiler_context* context, const char16_t* word);

// That a source declares at its top; null for none. The text is the context's.
OV_EXPORT const char16_t* cm_namespace_of(compiler_context* context, const char16_t* source);
// 1 when two sources differ in nothing but the bodies of scripts, comments and spacing.
OV_EXPORT std::uint32_t cm_same_declarations(const char16_t* source, const char16_t* other);

// The value of an expression, as seen from the routine that runs. 1 when it has one.
OV_EXPORT std::uint32_t cm_evaluate_expression(compiler_context* context, const char16_t* expression,
                                               value_record* result);

// Machine code for a build. There is none for this machine: each step answers 0 and leaves the error in the
// request.
OV_EXPORT std::uint32_t cm_gen_exe_setup(COB_THIS* session, OB_BUILD_REQUEST* request);
OV_EXPORT std::uint32_t cm_gen_group_code(COB_THIS* session, OB_BUILD_REQUEST* request,
                                          std::uint16_t group_id);
OV_EXPORT std::uint32_t cm_gen_finish_up(COB_THIS* session, OB_BUILD_REQUEST* request, std::uint32_t failed,
                                         std::uint32_t option);

OV_EXPORT source_scanner* scn_init(shr_trace_context* trace, shr_heap* heap);
// 1 when the text has blocks.
OV_EXPORT std::uint32_t scn_source(source_scanner* scanner, source_reader read);
OV_EXPORT void scn_free(source_scanner* scanner);
