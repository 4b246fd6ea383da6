// Source entries: the text of a group, beside it in the library. The compiler is a library of its own, which
// is loaded when there is something to compile; the session's compiler context takes its messages.
//
// A source entry is UTF-16 without an ending 0. While groups are compiled, nothing else may use them.
#pragma once

#include <string>

#include "objmgr/compilercontext.h"
#include "shr/library.h"

class OVIClassDef;

// Makes the session's compiler context, which collects messages. Null after a runtime error.
OV_EXPORT compiler_context* ob_open_compiler(COB_THIS* session);
OV_EXPORT void ob_close_compiler(COB_THIS* session);

// The entry of a library in which the compilation of a folder notes what it was made of.
inline constexpr char16_t source_notes_entry[] = u"_sources";
namespace devtools {
// Returns null unless the library was made by this runtime, of just the sources that are in the folder now.
std::shared_ptr<shr_kept_library> keep_if_current(const char16_t* folder, const char16_t* library);
}  // namespace devtools
// Compiles a folder of source files into a library file, unless that is up to date. Returns 0 when there are
// mistakes; the library stays as it was then. The messages are in the session's compiler context, which is
// made if needed. The session gets another library list, and can't be used for anything else afterwards.
OV_EXPORT ob_flag ob_compile_program(COB_THIS* session, const char16_t* folder, const char16_t* library);
namespace devtools {
// Returns the library's application with the name of the file, or else the last one; empty for none.
std::u16string find_application(shr_lib* library, const char16_t* file);
}  // namespace devtools

enum compile_result : std::int32_t {
    source_changed = -1,  // the compiler changed the source, which is to be compiled again
    compile_failed = 0,
    compiled = 1
};

// Compiles an entry, unless its library can't have sources: the third letter of its extension is "d".
OV_EXPORT std::int32_t ob_compile_lib_entry(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                            std::uint32_t writes_source);
// Compiles the declarations alone, which other entries need. The new group keeps the time of the one it
// replaces unless the flag is set.
OV_EXPORT std::int32_t ob_compile_lib_typedefs(COB_THIS* session, const char16_t* library,
                                               const char16_t* entry, std::uint32_t is_new);
OV_EXPORT std::int32_t ob_compile_lib_scripts(COB_THIS* session, const char16_t* library,
                                              const char16_t* entry);
// Compiles the declarations twice, so that entries may name each other, then everything.
OV_EXPORT std::int32_t ob_compile_lib_entry_3_pass(COB_THIS* session, const char16_t* library,
                                                   const char16_t* entry);

// Returns the texts of the blocks, in the sub-pool; null when there are none. The caller frees the array and
// the records in the session's heap. A block that lies past the text has no text.
OV_EXPORT char16_t** ob_scan_source_blocks(COB_THIS* session, const char16_t* text, std::uint32_t length,
                                           ob_source_block** blocks, std::uint32_t* count,
                                           shr_subpool subpool);
// Gives the scanner the next unit of the text. One text is scanned at a time.
OV_EXPORT char16_t ob_source_getch();

// The event that a development tool showed last for a class.
#pragma pack(push, 2)
struct ob_last_edit {
    const char16_t* class_name;
    std::uint16_t slot;
};
#pragma pack(pop)
static_assert(sizeof(ob_last_edit) == 10);
// Returns the pieces of a group's source in the order of its entry, as copies in the sub-pool; null for none.
// The caller frees the three arrays in the session's heap.
OV_EXPORT char16_t** ob_get_source_from_group(COB_THIS* session, ob_group* group, std::uint32_t** kinds,
                                              std::uint32_t* count, shr_subpool subpool, ob_last_edit** edits,
                                              std::uint32_t* edit_count);
OV_EXPORT void obUpdateSrcLastEdit(COB_THIS* session, ob_group* group, const ob_last_edit* edits,
                                   std::uint32_t count);
// Whether the main class of the entry is the global class of that name, or descends from it.
OV_EXPORT ob_flag ob_entryInheritsFromClass(COB_THIS* session, const char16_t* library, const char16_t* name,
                                            const char16_t* entry);

// The texts of a source in a loaded group: those of the whole group, of each class, and of each script. They
// are loaded from the library when they are first needed. Lengths count units with the ending 0.
//
// Functions that store a text free the caller's block in the session's heap. Returned texts belong to the
// group. A class of another group can't be changed.
OV_EXPORT ob_flag ob_init_source(COB_THIS* session, std::uint16_t group_id, char16_t* text,
                                 std::uint32_t length);
OV_EXPORT ob_flag ob_store_global_src(COB_THIS* session, std::uint16_t group_id, char16_t* text,
                                      std::uint32_t length);
OV_EXPORT ob_flag ob_store_shared_src(COB_THIS* session, std::uint16_t group_id, char16_t* text,
                                      std::uint32_t length);
OV_EXPORT ob_flag ob_store_namespace_decl_src(COB_THIS* session, std::uint16_t group_id, char16_t* text,
                                              std::uint32_t length);
OV_EXPORT char16_t* ob_get_global_src(COB_THIS* session, std::uint16_t group_id, std::uint32_t* length);
OV_EXPORT char16_t* ob_get_shared_src(COB_THIS* session, std::uint16_t group_id, std::uint32_t* length);
OV_EXPORT char16_t* ob_get_namespace_decl_src(COB_THIS* session, std::uint16_t group_id,
                                              std::uint32_t* length);

OV_EXPORT void ob_store_source(COB_THIS* session, ob_class_hndl handle, char16_t* text, std::uint32_t length);
OV_EXPORT void ob_store_prototype_source(COB_THIS* session, ob_class_hndl handle, char16_t* text,
                                         std::uint32_t length);
OV_EXPORT void ob_store_instvar_source(COB_THIS* session, ob_class_hndl handle, char16_t* text,
                                       std::uint32_t length);
OV_EXPORT char16_t* ob_get_prototype_source(COB_THIS* session, ob_class_hndl handle, std::uint32_t* length);
OV_EXPORT char16_t* ob_get_instvar_source(COB_THIS* session, ob_class_hndl handle, std::uint32_t* length);

// Scripts of events, by slot. Storing one for an inherited event gives the class its own; deleting it brings
// the inherited one back. 65535 when it can't be stored.
OV_EXPORT ob_flag ob_is_valid_event_index(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);
OV_EXPORT const char16_t* ob_get_routine_name(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);
OV_EXPORT char16_t* ob_get_routine_src(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);
OV_EXPORT ob_index ob_store_routine_src(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                                        char16_t* text, std::uint32_t length);
OV_EXPORT std::uint16_t ob_get_curr_routine(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_index ob_get_curr_function(COB_THIS* session, ob_class_hndl handle);
// Declares an event and stores its script; without a text deletes the event.
OV_EXPORT ob_flag ob_decl_and_store_routine_src(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                                                const char16_t* return_type, std::uint32_t count,
                                                const std::uint16_t* modes, const char16_t* const* names,
                                                const char16_t* const* types, const std::uint16_t* arrays,
                                                char16_t* text, std::uint32_t length);
OV_EXPORT ob_flag ob_store_create_src(COB_THIS* session, ob_class_hndl handle, char16_t* text,
                                      std::uint32_t length);
OV_EXPORT ob_flag ob_store_destroy_src(COB_THIS* session, ob_class_hndl handle, char16_t* text,
                                       std::uint32_t length);

// Scripts of functions, by slot.
OV_EXPORT const char16_t* ob_get_function_name(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);
OV_EXPORT char16_t* ob_get_function_src(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);
OV_EXPORT void ob_store_function_src(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                                     char16_t* text, std::uint32_t length);
OV_EXPORT ob_flag ob_delete_function(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);

// Return slots, in an array that the caller frees in the session's heap; null for none. External and system
// functions are only included `with_private`.
OV_EXPORT std::uint16_t* ob_get_function_vtable_ids(COB_THIS* session, ob_class_hndl handle,
                                                    std::uint32_t with_private, std::uint32_t from_table,
                                                    std::uint32_t* count);
OV_EXPORT std::uint16_t* ob_get_function_vtable_ids_for_ide(COB_THIS* session, ob_class_hndl handle,
                                                            std::uint32_t with_private,
                                                            std::uint32_t from_table, std::uint32_t* count);
OV_EXPORT std::uint16_t* ob_get_event_vtable_ids(COB_THIS* session, ob_class_hndl handle,
                                                 std::uint32_t with_private, std::uint32_t* count);

// Looks for classes of an inherited menu whose counterpart in the ancestor is gone. Returns 0 for none and 1
// for some, or 2 if `looks_at_parent` finds that the ancestor has some, too.
OV_EXPORT std::uint32_t ob_find_orphan_class(COB_THIS* session, const char16_t* library,
                                             const char16_t* entry, std::uint32_t looks_at_parent);
// Deletes the classes that ob_find_orphan_class looks for, and saves the entry. Returns 0 when the entry was
// not saved.
OV_EXPORT ob_flag ob_nuke_orphan_class(COB_THIS* session, const char16_t* library, const char16_t* entry);
// Returns such classes of a loaded menu in an array that the caller frees in the session's heap; null for
// none.
OV_EXPORT ob_class_hndl* ob_get_orphaned_classes(COB_THIS* session, std::uint16_t group_id,
                                                 std::uint32_t* count);

// Write the source of a class that stands for another one, and compile it into a library. The result is below
// 0 when there is no such class, or its source does not compile; the source stays then.
//
// A proxy has the public members of the class, for programs that reach its objects through a connection. Null
// for the proxied name means the class's own.
OV_EXPORT ob_status ob_create_interface_class(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                                              const char16_t* library, const char16_t* comment,
                                              const char16_t* proxied);
// An interface has what the class adds to its ancestor. A missing library is created; `anew` replaces it.
OV_EXPORT ob_status ob_create_interface_in_library(OVIClassDef* const* classes, std::uint32_t count,
                                                   const char16_t* library, const char16_t* comment,
                                                   std::uint32_t anew);
