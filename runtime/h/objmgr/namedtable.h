// Named tables: variables, fields, type names, prototype names. A looksym table joins the entries, indexed by
// symbol index, with the pool that holds their names. The pool also carries the symbol table, a hash over the
// names; so tables that share a pool, as the sessions' copies of a group's variables do, share one hash. It
// is built when a name is first looked up and published in one step. From then on a look-up takes no lock and
// no memory, on any thread.
//
// Declaring, renaming and deleting belong to the time when a group is built, on one thread.
#pragma once

#include "objmgr/constantpool.h"

struct ob_arraydef;

struct ob_lookup_entry {
    std::uint16_t attributes;
    std::uint16_t word;
    std::uint32_t data_offset;  // array: its bounds, in the table's pool; else 65535
    std::uint32_t name_offset;
    value_record value;

    bool is_declared() const { return value.flags & value_flag::declared; }
    // 0 own value, 1 that of another group, 2 inherited type or reference packet, 3 borrowed value.
    unsigned reference_kind() const { return value.flags >> 6 & 3; }
};
static_assert(sizeof(ob_lookup_entry) == 24);

// `entries` always has one entry more than `count`, cleared and not declared.
struct ob_lookup {
    ob_lookup_entry* entries;
    std::uint32_t allocated;
    std::uint32_t grow_by;
    std::uint32_t count;
    ob_conpool* pool;
    shr_subpool subpool;
};

struct ob_looksym {
    std::uint16_t name_count;
    std::uint16_t pool_growth;
    std::uint16_t buckets;  // stored as given; the hash grows by itself
    ob_lookup* names;
    ob_conpool* pool;

    ob_lookup_entry* entry(std::uint32_t index) const {
        return names && index < names->count ? names->entries + index : nullptr;
    }
    const char16_t* name(const ob_lookup_entry& named) const { return pool->text(named.name_offset); }
};

enum looksym_status : std::uint32_t {
    looksym_ok = 0,
    looksym_duplicate = 1,
    looksym_failed = 2,
    looksym_absent = 3
};

void ob_init_looksym(COB_THIS* session, ob_looksym* table, std::uint16_t buckets, std::uint16_t name_count,
                     std::uint16_t pool_growth, shr_subpool subpool);
// Deletes the pool and with it the hash, so no copy of the table may be in use.
void ob_del_looksym(COB_THIS* session, ob_looksym* table);
void ob_reinit_looksym(COB_THIS* session, ob_looksym* table);
// Returns the index, also of a name that is declared already. If the session refuses duplicates, that gives
// 65535 and status 1.
ob_index ob_looksym_declare(COB_THIS* session, ob_looksym* table, const char16_t* name,
                            std::uint32_t* status);
// Always makes a new entry, beside others of that name.
OV_EXPORT ob_index ob_looksym_declare_routine(COB_THIS* session, ob_looksym* table, const char16_t* name,
                                              std::uint32_t* status);
OV_EXPORT ob_index ob_looksym_reference(COB_THIS* session, ob_looksym* table, const char16_t* name);
namespace objmgr {
// The entry of the same name after the one given; 65535 at the end. Changes nothing, so threads may share a
// table.
ob_index next_of_name(COB_THIS* session, ob_looksym* table, const char16_t* name, ob_index after);
}  // namespace objmgr
std::uint32_t ob_looksym_rename(COB_THIS* session, ob_looksym* table, ob_index index,
                                const char16_t* new_name);
// The entry keeps its place, so that the indexes of the others stay.
std::uint32_t ob_looksym_delete(COB_THIS* session, ob_looksym* table, ob_index index);
OV_EXPORT std::uint32_t ob_looksym_delete_routine(COB_THIS* session, ob_looksym* table, ob_index index);
std::uint32_t ob_looksym_write(COB_THIS* session, ob_looksym* table);
// What the values of a table's entries are. For a field that is read and written by functions, the value is
// the offset of their names; a variable of that kind is not accepted from a file.
enum class looksym_use { variables, fields };
// 0, or 1 when the section is damaged or memory runs out.
std::uint32_t ob_looksym_read(COB_THIS* session, ob_looksym* table, shr_subpool subpool, looksym_use use);
void ob_looksym_free_values(COB_THIS* session, ob_looksym* table);

namespace objmgr {

// Gives a session's variables their initial values: constants are copied, arrays and cells made. The current
// routine must be the one that the variables belong to, or none.
void init_variables(COB_THIS* session, ob_looksym* table, ob_group* group);
// Gives one variable its initial value. `value` must be a copy of the entry's value.
void init_variable(COB_THIS* session, const ob_looksym& table, const ob_lookup_entry& entry, ob_group* group,
                   value_record* value);
// Whether all constants that the entries refer to lie in the pools. Ask once after reading; the routine's
// pool is null for tables that belong to no routine.
bool constants_fit(const ob_looksym& table, const ob_conpool* group_pool, const ob_conpool* routine_pool);

}  // namespace objmgr

// An entry in the hash of a table. It is aligned so that it can be stored in one step.
struct alignas(8) ob_symbol_node {
    std::uint16_t index;  // 65535 for no node
    std::uint32_t name_offset;
};

ob_symtab* ob_init_symtab(COB_THIS* session, std::uint32_t names, ob_conpool* pool);
void ob_del_symtab(COB_THIS* session, ob_symtab* table);
ob_symbol_node ob_sym_declare(COB_THIS* session, ob_symtab* table, const char16_t* name,
                              std::uint32_t* status);
ob_symbol_node ob_dup_sym_declare(COB_THIS* session, ob_symtab* table, const char16_t* name,
                                  std::uint32_t* status);
ob_index ob_sym_reference(COB_THIS* session, ob_symtab* table, const char16_t* name);
void ob_sym_delete_dup(COB_THIS* session, ob_symtab* table, const char16_t* name, ob_index index);
ob_symbol_node ob_sym_rename(COB_THIS* session, ob_symtab* table, const char16_t* old_name, ob_index index,
                             const char16_t* new_name, std::uint32_t* status);
ob_flag ob_sym_insert_node(COB_THIS* session, ob_symtab* table, std::uint32_t name_offset, ob_index index);

ob_lookup* ob_init_lookup(COB_THIS* session, std::uint32_t grow_by, ob_conpool* pool, shr_subpool subpool);
void ob_del_lookup(COB_THIS* session, ob_lookup* table);
ob_index ob_lookup_declare(COB_THIS* session, ob_lookup* table, const char16_t* name, std::uint32_t* status);
ob_index ob_dup_lookup_declare(COB_THIS* session, ob_lookup* table, const char16_t* name,
                               std::uint32_t* status);
void ob_lookup_undeclare(ob_lookup* table, ob_index index);
std::uint32_t ob_lookup_rename(COB_THIS* session, ob_lookup* table, ob_index index, const char16_t* new_name);
// Shares the pool, and so the hash, with the original.
ob_lookup* ob_lookup_copy(COB_THIS* session, const ob_lookup* table, shr_subpool subpool);
std::uint32_t ob_lookup_write(COB_THIS* session, ob_lookup* table);
ob_lookup* ob_lookup_read(COB_THIS* session, std::uint32_t grow_by, ob_conpool* pool, shr_subpool subpool,
                          looksym_use use);
// Builds the hash and publishes it in the pool. Returns the hash of another thread if that was quicker.
ob_symtab* ob_build_symtab(COB_THIS* session, ob_lookup* table);

// Error 1 failed, 2 already declared.
OV_EXPORT ob_index ob_var_declare(COB_THIS* session, ob_looksym* table, const char16_t* name,
                                  std::uint16_t flags, std::uint16_t attributes, std::uint16_t type,
                                  std::uint32_t* error);
OV_EXPORT ob_index ob_array_declare(COB_THIS* session, ob_looksym* table, const char16_t* name,
                                    std::uint16_t flags, std::uint16_t attributes, std::uint16_t type,
                                    const ob_arraydef* bounds, std::uint32_t* error);
ob_index ob_var_reference(COB_THIS* session, ob_looksym* table, const char16_t* name, std::uint16_t* type,
                          std::uint16_t* flags);
