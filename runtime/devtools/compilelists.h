// What has to be compiled in the libraries of a session's list, for tools that work on libraries in place.
#pragma once

#include "objmgr/group.h"

struct ob_compile_pair {
    char16_t* library;
    char16_t* source;  // the entry of the source
};
enum class compile_choice : std::uint32_t {
    changed = 0,
    everything = 1,  // also the Gridlets
    changed_and_gridlets = 2
};
enum compile_inconsistency : std::uint32_t { of_version = 1, partially_built = 2 };
// Returns the entries to compile, each behind its ancestors and what it refers to; null for none.
OV_EXPORT ob_compile_pair* ob_build_ordered_compile_list(COB_THIS* session, compile_choice choice,
                                                         std::uint32_t* count,
                                                         std::uint32_t* inconsistencies);
// Returns all sources that the compiler makes entries of, and deletes these entries.
OV_EXPORT ob_compile_pair* ob_build_compile_list(COB_THIS* session, std::uint32_t* count);
// Frees the result of either function above.
OV_EXPORT void ob_free_ordered_compile_list(COB_THIS* session, ob_compile_pair* list, std::uint32_t count);

struct ob_hierarchy_record {
    char16_t* name;
    std::uint16_t group_id;
    std::uint16_t class_id;
    std::uint32_t ancestor;  // the index of the ancestor, which comes before this record; 65535 for none
};
static_assert(sizeof(ob_hierarchy_record) == 16);
// Returns the user objects, applications, windows or menus; null for another system class.
OV_EXPORT ob_hierarchy_record* ob_build_hierarchy_list(COB_THIS* session, std::uint32_t* count,
                                                       std::uint16_t system_type);
OV_EXPORT void ob_free_hierarchy_list(COB_THIS* session, ob_hierarchy_record* list, std::uint32_t count);

// Whether the entry is fully compiled in the present format. `readable`: whether this runtime can read it.
// The session's last status says what is wrong.
OV_EXPORT ob_flag ob_is_vers2_obj(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                  std::uint32_t* readable);
// Adds the block of prototypes that the compiler expects to the source of an old global function. Returns 0
// when that fails; the source stays as it was.
OV_EXPORT ob_flag ob_convert_to_ver2_source(COB_THIS* session, const char16_t* library,
                                            const char16_t* entry);
