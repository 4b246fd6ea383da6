// Groups: compiled library entries in memory, shared by all sessions whose library lists are equal.
//
// A group, with everything its tables hold, lies in one sub-pool of the process-wide group heap and goes with
// it. Sessions find groups by id in their own group table; its slots name the loader's references. A shared
// group never changes while programs run: what differs between sessions (shared variables, instances, locks)
// stands in the slot.
#pragma once

#include "objmgr/globalsymbols.h"
#include "objmgr/typedef.h"
#include "shr/containers.h"

struct ob_group_properties;
class OB_GroupReference;
struct ob_liblist_entry;

inline constexpr std::uint32_t group_format_version = 0x30151;

// The part of a group that is stored as it is.
#pragma pack(push, 4)
struct ob_group_record {
    std::uint32_t name_offset;
    std::uint64_t modified;  // seconds since 1970
    std::uint64_t built;
    std::uint16_t flags;
    std::uint16_t spare;
};
#pragma pack(pop)
static_assert(sizeof(ob_group_record) == 24);

struct ob_group : ob_group_record {
    std::uint16_t id;  // 65535 while no loader holds it
    ob_looksym shared_variables;
    ob_conpool* pool;
    ob_typedef* types;
    ob_glbsym* symbols;
    shr_subpool subpool;
    std::uint32_t version;
    std::uint32_t copied;
    std::uint32_t unsaved;
    std::uint16_t system_type;
    std::atomic<ob_group_properties*> properties;  // null until they are asked for
    shr_list* extra_blocks;
    const char16_t* entry_name;  // in the group's sub-pool
    // Counts the references and others that keep the group in memory; let_go() subtracts one.
    std::atomic<std::uint32_t> holders;
    // The entry that the group was read from; null unless it will be saved elsewhere (companions.h).
    const char16_t* stored_library;
    const char16_t* stored_entry;
    std::atomic<const char16_t*> main_class_name;  // the entry's name without extension; null until needed
    // functions of native libraries, which they keep loaded
    std::atomic<struct ob_bound_entry*> bound_entries;
    std::atomic<struct ob_native_class*> native_classes;  // classes of extensions, which they keep loaded

    unsigned group_kind() const { return flags >> 2 & 7; }
    bool is_development_only() const { return group_kind() == 1; }
    const char16_t* name() const { return pool->text(name_offset); }
    ob_lookup_entry* type_entry(ob_class_id class_id) const {
        return types->type_names.entry(class_index(class_id));
    }
};

enum group_lock : std::uint32_t { lock_read = 0, lock_kept = 1, lock_none = 2, lock_write = 3 };

struct ob_group_slot {
    char16_t* entry_name;
    OB_GroupReference* reference;
    ob_liblist_entry* library;
    std::uint64_t modified;
    std::uint32_t link_mark;
    std::uint32_t lock_state;
    std::uint32_t compile_result;
    std::uint32_t lock_count;
    std::uint32_t validated;
    std::uint32_t library_flag;
    ob_glbsym_entry* linker_symbols;
    ob_looksym* shared_variables;
    // Free elements are chained through the array: each holds the address of the next one.
    shr_array instances;
    void** free_instance;
    std::uint32_t live_instances;
    std::uint32_t collection_mark;
    std::uint16_t next_marked;

    // The object that an element of the list holds; null for a free element.
    OB_OBJECT* instance(std::uint32_t index) const {
        auto* element = reinterpret_cast<std::byte**>(instances.items)[index];
        bool is_free = element >= instances.items &&
                       element < instances.items + std::size_t{instances.count} * instances.element_size;
        return is_free ? nullptr : reinterpret_cast<OB_OBJECT*>(element);
    }
};

// Results of reading and writing compiled entries; the session's last_status keeps them, too.
enum group_status : std::uint32_t {
    group_ok = 0,
    group_not_opened = 1,
    group_damaged = 2,
    group_short_write = 3,
    group_too_old = 5,
    group_absent = 6,
    group_development_only = 7,
    group_not_created = 10,
    group_not_compiled = 14
};

ob_group* ob_group_read(COB_THIS* session, std::uint32_t* status, const char16_t* entry,
                        const char16_t* library, std::uint16_t group_id);
ob_group* ob_group_glbsym_read(COB_THIS* session, std::uint32_t* status);
std::uint32_t ob_group_write(COB_THIS* session, ob_group* group);
ob_group* ob_read_group_from_lib(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                 std::uint16_t group_id, std::uint32_t* status);
ob_group* ob_read_group_glbsym_from_lib(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                        std::uint32_t* status);
ob_group* ob_read_group_header(COB_THIS* session, const char16_t* library, const char16_t* entry,
                               std::uint32_t* status);

enum io_section : std::uint32_t {
    io_group = 0,
    io_global_symbols = 1,
    io_pool = 2,
    io_symbol_table = 3,
    io_typedef = 5,
    io_class = 6,
    io_vtable = 7,
    io_instance_image = 8,
    io_routine = 9,
    io_pcode = 10,
    io_event_lookup = 11,
    io_uncounted = 999
};
void ob_io_stats_reset(COB_THIS* session);
void ob_count_io(COB_THIS* session, std::uint32_t section, std::uint32_t bytes);
void ob_io_stats_print(COB_THIS* session);

// Creating, loading and removing groups.
ob_group* ob_create_group_structure(COB_THIS* session, const char16_t* entry);
OV_EXPORT ob_group* ob_new_group(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                 std::uint32_t lock_state, std::uint32_t load_state);
OV_EXPORT ob_group* ob_load_group_by_lib_entry(COB_THIS* session, const char16_t* library,
                                               const char16_t* entry, std::uint32_t lock_state,
                                               std::uint32_t create);
OV_EXPORT ob_group* ob_get_group_by_lib_entry(COB_THIS* session, const char16_t* library,
                                              const char16_t* entry);
OV_EXPORT ob_index ob_group_declare(COB_THIS* session, const char16_t* library, const char16_t* name,
                                    std::uint16_t system_type);
OV_EXPORT ob_index ob_group_reference(COB_THIS* session, const char16_t* library, const char16_t* name,
                                      std::uint16_t system_type);
OV_EXPORT ob_flag ob_load_appl_group(COB_THIS* session);
OV_EXPORT ob_group* ob_group_data_srch(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_group* ob_open_group_id(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT void ob_close_group(COB_THIS* session);
OV_EXPORT void ob_close_typedef_group(COB_THIS* session);
void ob_remove_group(COB_THIS* session, ob_group* group);
// Frees the group, even if it has holders.
void ob_del_group_structure(COB_THIS* session, ob_group* group);
namespace engine {
// Frees what `bound_entries` holds. No prototype's slot may point to it any more.
void release_bound_entries(ob_group* group);
}  // namespace engine
void ob_del_instance_image_ptrs(COB_THIS* session, ob_group* group);
void ob_destroy_group_instances(COB_THIS* session, ob_group* group);
OV_EXPORT void ob_restore_group(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_open_typedef_group(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                        std::uint32_t lock_state);
OV_EXPORT ob_flag ob_share_typedef_group(COB_THIS* session, COB_THIS* parent);
OV_EXPORT ob_flag ob_unshare_typedef_group(COB_THIS* session);
// Builds the tables of the group's classes after it was read. Returns 0 when the group can't be used.
ob_flag ob_complete_loaded_group(COB_THIS* session, ob_group* group, const char16_t* entry,
                                 const char16_t* library, std::uint32_t load_state);
std::uint32_t ob_refresh_group_if_ancestor_modified(COB_THIS* session, ob_group* group, bool free_overrides);
void ob_release_group_table(COB_THIS* session);

// A stack of the groups that the session works with; the last one is the current group.
// ob_release_session_groups removes the current group, and returns 0 when there was none before it.
OV_EXPORT void ob_add_group_to_session_list(COB_THIS* session, ob_group* group);
OV_EXPORT ob_flag ob_release_session_groups(COB_THIS* session, std::uint32_t free_record);

OV_EXPORT ob_flag ob_lock_group(COB_THIS* session, std::uint16_t group_id, std::uint32_t write);
OV_EXPORT ob_flag ob_lock_group_readwrite(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_unlock_group(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_unlock_group_readlock(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_is_group_locked(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_is_group_write_locked(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_is_group_unlocked(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT ob_flag ob_is_any_group_locked(COB_THIS* session);
OV_EXPORT std::uint32_t ob_get_group_lock_count(COB_THIS* session);
OV_EXPORT ob_flag ob_is_ancestor_locked(COB_THIS* session, std::uint16_t group_id, std::uint32_t mode);
OV_EXPORT ob_flag ob_is_descendent_locked(COB_THIS* session, std::uint16_t group_id, std::uint32_t mode);
OV_EXPORT void ob_clear_unlocked_groups(COB_THIS* session);
OV_EXPORT void ob_clear_all_other_unlocked_groups(COB_THIS* session, std::uint16_t group_id);
void ob_reset_locked_groups(COB_THIS* session);
ob_flag ob_init_locked_groups(COB_THIS* session);
void ob_clear_group_slot(COB_THIS* session, ob_group_slot* table, std::uint16_t group_id);

void ob_grow_group_table(COB_THIS* session);
OV_EXPORT ob_index ob_find_group_id_in_lib(COB_THIS* session, const char16_t* library, const char16_t* entry);
ob_index ob_get_group_slot_for_entry(COB_THIS* session, const char16_t* entry, const char16_t* library);
OV_EXPORT ob_index ob_is_group_in_memory(COB_THIS* session, const char16_t* library, const char16_t* entry);
ob_group* ob_loader_find_group(COB_THIS* session, const char16_t* entry);
OV_EXPORT const char16_t* ob_get_group_name(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT char16_t* ob_get_group_full_name(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT const char16_t* ob_get_group_lib(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT shr_list* ob_get_groups_shlist(COB_THIS* session);
OV_EXPORT void ob_delete_groups_shlist(COB_THIS* session, shr_list* list);
OV_EXPORT shr_list* ob_get_group_instlist_as_shlist(COB_THIS* session, std::uint16_t group_id);
OV_EXPORT void ob_delete_instlist_shlist(COB_THIS* session, shr_list* list);

// Value of ob_group::properties when the library has no properties for the group.
inline ob_group_properties* const no_property_list =
    reinterpret_cast<ob_group_properties*>(~std::uintptr_t{0});
void ob_free_group_property_list(ob_group_properties* properties);

// Set the group's time of change to now, and its variables to the session's values.
void ob_touch_group_time(COB_THIS* session, ob_group* group);
void ob_copy_group_shrsym_data(COB_THIS* session, ob_group* group);
