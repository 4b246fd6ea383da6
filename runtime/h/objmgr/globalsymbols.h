// The global symbol table of a group: the global names that its entry declares, and the classes, variables
// and functions of other groups that it refers to.
#pragma once

#include "objmgr/constantpool.h"

enum glbsym_kind : std::uint16_t {
    glbsym_variable = 0,
    glbsym_class = 1,
    glbsym_function = 2,
    glbsym_any = 3
};

struct ob_glbsym_entry {
    std::uint32_t name_offset;
    std::uint16_t group_id;   // class and resolved references: the group that declares it
    std::uint16_t type;       // class: system class it descends from; variable: type; function: its class
    std::uint16_t symbol_id;  // class id, variable index or routine id
    std::uint16_t flags;

    // A reference in a shared group is resolved once, while other threads read the entry: the flags are
    // stored last and tell that the rest is there.
    std::uint16_t bits() const { return __atomic_load_n(&flags, __ATOMIC_ACQUIRE); }
    glbsym_kind kind() const { return static_cast<glbsym_kind>(bits() & 7); }
    bool is_declaration() const { return (bits() >> 3 & 3) == 1; }
    bool is_resolved() const { return (bits() & 0x60) == 0x20; }
    void set_resolved(bool resolved) {
        auto changed = static_cast<std::uint16_t>((flags & ~0x60) | (resolved ? 0x20 : 0));
        __atomic_store_n(&flags, changed, __ATOMIC_RELEASE);
    }
    unsigned level() const { return bits() >> 7 & 7; }
    // Copies the fields of the link only if it is resolved: until then another thread may write them.
    ob_glbsym_entry snapshot() const {
        ob_glbsym_entry copy{name_offset, no_index, no_class, no_index, bits()};
        if (copy.is_resolved()) return *this;
        if (copy.kind() != glbsym_function) copy.type = type;
        return copy;
    }
};
static_assert(sizeof(ob_glbsym_entry) == 12);

// `names` is a hash over the names, made when a group's declarations are first searched.
struct ob_glbsym {
    ob_glbsym_entry* entries;
    std::uint32_t capacity;
    std::uint32_t grow_by;
    std::uint32_t count;
    shr_subpool subpool;
    std::atomic<ob_pool_index*> names;

    // Whether all names lie in the group's pool. To be asked once after reading.
    bool names_lie_in(const ob_conpool& pool) const;
};

ob_glbsym* ob_init_glbsym(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
void ob_del_glbsym(COB_THIS* session, ob_glbsym* table);
ob_index ob_glbsym_search(const ob_conpool* pool, const ob_glbsym* table, const char16_t* name,
                          std::uint16_t kind, std::uint16_t declaration);
// The adders give the index of the entry, 65535 when there is no room for it.
OV_EXPORT ob_index ob_add_glbsym_var(COB_THIS* session, ob_group* group, const char16_t* name,
                                     std::uint16_t declaration, std::uint16_t type, std::uint16_t index);
OV_EXPORT ob_index ob_add_glbsym_func(COB_THIS* session, ob_group* group, const char16_t* name,
                                      std::uint16_t declaration, std::uint16_t class_id,
                                      std::uint16_t routine_id);
OV_EXPORT ob_index ob_add_glbsym_class(COB_THIS* session, ob_group* group, const char16_t* name,
                                       std::uint16_t declaration, std::uint16_t level, std::uint16_t group_id,
                                       std::uint16_t class_id, std::uint16_t system_class);
void ob_update_class_ref_level(ob_glbsym* table, ob_index index, std::uint16_t level, std::uint16_t flag);
// Finds a declaration. Of a qualified name only what follows the last colon counts.
OV_EXPORT ob_glbsym_entry* ob_glbsym_decl_search(COB_THIS* session, ob_group* group, const char16_t* name,
                                                 std::uint16_t kind);
ob_glbsym_entry* ob_next_glbsym_decl(COB_THIS* session, ob_glbsym* table, std::uint16_t kind,
                                     std::uint32_t* cursor);
ob_glbsym_entry* ob_next_glbsym_ref(COB_THIS* session, ob_glbsym* table, std::uint32_t* cursor);
OV_EXPORT ob_glbsym_entry* ob_glbsym_copy_entries(COB_THIS* session, const ob_glbsym* table,
                                                  shr_subpool subpool);

struct ob_global_var_info {
    const char16_t* name;
};
// The caller frees the array in the session's heap.
ob_global_var_info* ob_collect_global_vars_of_type(COB_THIS* session, ob_group* group, std::uint16_t type,
                                                   std::uint32_t* count);
ob_class_hndl ob_global_reference_in_lib_search(COB_THIS* session, const char16_t* library,
                                                const char16_t* entry);

namespace objmgr {

// Renames what the group declares under a name. Returns false when the new name can't be stored.
[[nodiscard]] bool rename_declarations(COB_THIS* session, ob_group* group, const char16_t* name,
                                       const char16_t* new_name);

}  // namespace objmgr

std::uint32_t ob_glbsym_write(COB_THIS* session, ob_glbsym* table);
// Null when the section is damaged or memory runs out.
ob_glbsym* ob_glbsym_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
// Reads the older form, with entries of 10 bytes.
ob_glbsym* ob_old_glbsym_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
