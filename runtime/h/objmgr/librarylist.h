// The session's library list, the library and entry it has open, the names of entries, and the search for
// global names through the libraries.
#pragma once

#include <cstring>

#include "objmgr/group.h"
#include "objmgr/openentry.h"

struct shr_lib_entry;

enum library_kind : std::uint32_t { library_listed = 0, library_runtime = 1, library_implicit = 2 };

struct ob_liblist_entry {
    std::uint32_t kind;
    char16_t* name;
    shr_list* group_ids;                 // each is a group id plus one
    class ob_listed_names* entry_names;  // a cache; null until they are asked for
    std::uint32_t mark;
    std::uint32_t spare;
};

OV_EXPORT std::int32_t ob_set_liblist(COB_THIS* session, const char16_t* const* names, std::uint32_t count,
                                      std::uint32_t carry);
OV_EXPORT std::int32_t ob_add_liblist(COB_THIS* session, const char16_t* const* names, std::uint32_t count);
OV_EXPORT char16_t** ob_get_liblist(COB_THIS* session, std::uint32_t* count);
OV_EXPORT std::int32_t ob_validate_liblist(COB_THIS* session, const char16_t* const* names,
                                           std::uint32_t count);
OV_EXPORT void ob_set_default_appl(COB_THIS* session, const char16_t* library, const char16_t* application);
// The application of programs that have none of their own.
inline constexpr char16_t default_application[] = u"__ov_default_application";
namespace objmgr {
// Returns the library list, as ob_get_liblist does.
std::vector<std::u16string> libraries_of(COB_THIS* session);
// Returns the name by which FN_RuntimeCreate runs the session's application.
std::u16string application_name(COB_THIS* session);
}  // namespace objmgr
void ob_free_liblist_entry_lists(COB_THIS* session);
ob_liblist_entry* ob_liblist_find_library(COB_THIS* session, const char16_t* name, shr_list* list);
ob_liblist_entry* ob_liblist_add_library(COB_THIS* session, shr_list* list, const char16_t* name,
                                         std::uint32_t kind);
void ob_liblist_remove_group_id(COB_THIS* session, ob_liblist_entry* library, std::uint16_t group_id);
void ob_liblist_free_library(COB_THIS* session, ob_liblist_entry* library, ob_group_slot* table);
void ob_liblist_free(COB_THIS* session, shr_list* list, ob_group_slot* table);

// The library and the entry that the session has open. These return 0 for success, 1 can't be opened or read,
// 3 not written, 6 no such entry. An entry is stored when it is closed, and only if all writes succeeded.
std::uint32_t ob_open_lib_for_read(COB_THIS* session, const char16_t* library);
std::uint32_t ob_open_lib_for_write(COB_THIS* session, const char16_t* library);
void ob_close_lib(COB_THIS* session);
std::uint32_t ob_open_entry_for_read(COB_THIS* session, const char16_t* entry);
std::uint32_t ob_open_entry_header_for_read(COB_THIS* session, const char16_t* entry, void* header);
std::uint32_t ob_open_entry_for_write(COB_THIS* session, const char16_t* entry, const char16_t* comment);
std::uint32_t ob_close_entry(COB_THIS* session);
ob_flag ob_lib_entry_delete(COB_THIS* session, const char16_t* entry);
std::uint32_t ob_write(COB_THIS* session, const void* data, std::uint32_t length);
OV_EXPORT std::uint32_t ob_read_entry_header(COB_THIS* session, const char16_t* library,
                                             const char16_t* entry, void* header);
OV_EXPORT ob_flag ob_delete_lib_entry_with_source(COB_THIS* session, const char16_t* library,
                                                  const char16_t* entry);
OV_EXPORT ob_flag ob_move_lib_entry_with_companions(COB_THIS* session, const char16_t* entry,
                                                    const char16_t* from, const char16_t* to);

namespace objmgr {

// Returns the system class of an entry's main object, by the entry's extension; 0 for none.
std::uint16_t system_type_of(std::u16string_view entry);

// Takes records from the session's entry buffer and never reads past its end: what does not fit marks the
// entry as damaged and gives null. Every section reader takes its bytes here.
class entry_reader {
  public:
    explicit entry_reader(COB_THIS* session) : session_(session), entry_(*session->entry) {}

    std::uint32_t left() const { return entry_.size - entry_.cursor; }
    const std::byte* take(std::uint64_t bytes) {
        if (bytes > left()) return nullptr;
        const std::byte* start = entry_.buffer + entry_.cursor;
        entry_.cursor += static_cast<std::uint32_t>(bytes);
        return start;
    }
    template <typename T>
    bool read(T& record) {
        const std::byte* bytes = take(sizeof(T));
        if (bytes) std::memcpy(&record, bytes, sizeof(T));
        return bytes != nullptr;
    }
    // A copy of count records in the sub-pool; null when they are not there or memory runs out.
    template <typename T>
    T* copy(std::uint32_t count, shr_subpool subpool) {
        std::uint64_t size = std::uint64_t{count} * sizeof(T);
        const std::byte* bytes = take(size);
        if (!bytes) return nullptr;
        void* records = shr_heap_alloc(session_->heap, size, subpool);
        if (records) std::memcpy(records, bytes, size);
        return static_cast<T*>(records);
    }

    // The records where they lie, when the entry's bytes stay for good; else a copy.
    template <typename T>
    T* refer(std::uint32_t count, shr_subpool subpool) {
        if (!entry_.stays) return copy<T>(count, subpool);
        const std::byte* bytes = take(std::uint64_t{count} * sizeof(T));
        return reinterpret_cast<T*>(const_cast<std::byte*>(bytes));
    }

  private:
    COB_THIS* session_;
    ob_open_entry& entry_;
};

}  // namespace objmgr

// Return the entry name of an object, of its source, and the pattern for all objects of a class.
OV_EXPORT char16_t* ob_get_qualified_name(COB_THIS* session, const char16_t* name, std::uint16_t system_type);
OV_EXPORT char16_t* ob_get_source_entry_name(COB_THIS* session, const char16_t* entry);
char16_t* ob_build_entry_pattern(COB_THIS* session, std::uint16_t system_type);
// Calls `callback` for each entry whose name matches the pattern, null for all. Returns 0 when the library
// can't be opened. ob_get_group_in_list is the callback that adds the names to `list`.
OV_EXPORT ob_flag ob_enum_lib_entries(COB_THIS* session, const char16_t* library, shr_list* list,
                                      void (*callback)(const shr_lib_entry* entry, void* session),
                                      const char16_t* pattern);
void ob_get_group_in_list(const shr_lib_entry* entry, void* session);
shr_list* ob_get_object_entries_of_lib(COB_THIS* session, const char16_t* library, bool applications,
                                       bool gridlets);
OV_EXPORT char16_t** ob_get_objnames_of_class(COB_THIS* session, std::uint16_t system_type,
                                              std::uint32_t* count);
OV_EXPORT char16_t** ob_get_objnames_of_class_in_lib(COB_THIS* session, std::uint16_t system_type,
                                                     std::uint32_t* count, const char16_t* library);
OV_EXPORT ob_flag ob_has_object_of_class(COB_THIS* session, std::uint16_t system_type);
OV_EXPORT ob_class_hndl* ob_get_obj_classhndls_of_class(COB_THIS* session, std::uint16_t system_type,
                                                        std::uint32_t* count);
shr_list* ob_build_global_decl_hashes(COB_THIS* session, shr_subpool subpool);
struct ob_global_decl_entry {
    const char16_t *name, *library;
};
const ob_global_decl_entry* ob_find_global_decl_in_hashes(COB_THIS* session, shr_list* list,
                                                          const char16_t* name);
void ob_free_global_decl_hashes(COB_THIS* session, shr_list* list);
void ob_free_entry_name_list(COB_THIS* session, shr_list* list);

// What the source scanner tells about each block of a source text.
struct ob_source_block {
    std::uint32_t kind;
    std::uint32_t first_line;
    std::uint32_t last_line;
    std::uint32_t start;
};
enum source_block_kind : std::uint32_t {
    source_declaration = 0,
    source_variables = 1,
    source_continuation = 2,
    source_type = 3,
    source_event = 4,
    source_function = 5,
    source_prototypes = 7,  // of functions without a script
    source_instance_variables = 8,
    source_forward_prototypes = 9,
    source_namespaces = 10
};
// Gives the texts, which lie in the group's sub-pool, to their classes and routines. 4 for too few texts.
std::uint32_t ob_distribute_source_blocks(COB_THIS* session, ob_group* group, char16_t** texts,
                                          const ob_source_block* blocks, std::uint32_t count);

// Find global names in the libraries of the list, in its order.
OV_EXPORT ob_index ob_global_decl_search(COB_THIS* session, const char16_t* name, std::uint16_t* group_id);
OV_EXPORT ob_index ob_global_func_decl_search(COB_THIS* session, const char16_t* name,
                                              std::uint16_t* group_id, std::uint16_t* class_id);
OV_EXPORT ob_class_id ob_global_class_search(COB_THIS* session, const char16_t* name,
                                             std::uint16_t* group_id);
OV_EXPORT const char16_t* ob_grp_srch_in_appl(COB_THIS* session, const char16_t* entry);
OV_EXPORT ob_flag ob_is_a_system_class(COB_THIS* session, const char16_t* name);
OV_EXPORT ob_index ob_find_function_entry_in_lib(COB_THIS* session, const char16_t* function,
                                                 const char16_t* library, std::uint16_t* group_id,
                                                 std::uint16_t* class_id, std::uint32_t* found);
OV_EXPORT ob_group* ob_get_appl_info(COB_THIS* session, ob_class_id* class_id);
OV_EXPORT char16_t** ob_get_global_func_names_in_lib(COB_THIS* session, std::uint32_t* count,
                                                     const char16_t* library);
OV_EXPORT ob_global_var_info* ob_get_global_vars_of_class(COB_THIS* session, std::uint16_t type,
                                                          std::uint32_t* count);
