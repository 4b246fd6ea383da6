// Named tables: variables, fields, type names, prototype names. A looksym table joins the entries, indexed by
// symbol index, the pool that holds their names, and a hash over the names. The hash is built when a name is
// first looked up, once for all sessions that share the table, and published in one step.
#pragma once

#include <atomic>

#include "conpool.h"

struct ob_lookup_entry {
    std::uint16_t attributes;
    std::uint16_t word;
    std::uint32_t data_offset;
    std::uint32_t name_offset;
    value_record value;

    bool is_declared() const { return value.flags & value_flag::declared; }
    // 0 own, 1 of another group, 2 inherited type or reference packet, 3 borrowed.
    unsigned reference_kind() const { return value.flags >> 6 & 3; }
};
static_assert(sizeof(ob_lookup_entry) == 24);

struct ob_symtab;

// The entries always hold one more than the count, cleared and not declared.
struct ob_lookup {
    ob_lookup_entry* entries;
    std::uint32_t allocated;
    std::uint32_t grow_by;
    std::uint32_t count;
    ob_symtab* symbols;
    ob_conpool* pool;
    shr_subpool subpool;
};

struct ob_looksym {
    std::uint16_t name_count;
    std::uint16_t pool_growth;
    std::uint16_t buckets;
    ob_lookup* names;
    ob_conpool* pool;
    std::atomic<ob_symtab*> symbols;

    ob_lookup_entry* entry(std::uint32_t index) const {
        return names && index < names->count ? names->entries + index : nullptr;
    }
    const char16_t* name(const ob_lookup_entry& named) const { return pool->text(named.name_offset); }
};

struct ob_symbol_node {
    std::uint16_t index;
    std::uint32_t name_offset;
};

struct ob_symtab {
    struct shr_hash* table;
    std::uint32_t buckets;
    std::uint32_t declared;
    ob_conpool* pool;
    shr_subpool subpool;
};

enum looksym_status : std::uint32_t {
    looksym_ok = 0,
    looksym_duplicate = 1,
    looksym_failed = 2,
    looksym_absent = 3
};

void ob_init_looksym(COB_THIS* session, ob_looksym* table, std::uint16_t buckets, std::uint16_t name_count,
                     std::uint16_t pool_growth, shr_subpool subpool);
void ob_del_looksym(COB_THIS* session, ob_looksym* table);
void ob_reinit_looksym(COB_THIS* session, ob_looksym* table);
ob_index ob_looksym_declare(COB_THIS* session, ob_looksym* table, const char16_t* name,
                            std::uint32_t* status);
// Accepts a name that is already declared.
ob_index ob_looksym_declare_routine(COB_THIS* session, ob_looksym* table, const char16_t* name,
                                    std::uint32_t* status);
ob_index ob_looksym_reference(COB_THIS* session, ob_looksym* table, const char16_t* name);
// The entry of the same name after the one given; 65535 at the end. Changes nothing, so threads may share a
// table.
ob_index ob_looksym_next(COB_THIS* session, ob_looksym* table, const char16_t* name, ob_index after);
ob_index ob_looksym_next_reference(COB_THIS* session, ob_looksym* table, const char16_t* name);
std::uint32_t ob_looksym_rename(COB_THIS* session, ob_looksym* table, ob_index index,
                                const char16_t* new_name);
std::uint32_t ob_looksym_delete(COB_THIS* session, ob_looksym* table, ob_index index);
std::uint32_t ob_looksym_delete_routine(COB_THIS* session, ob_looksym* table, ob_index index);
std::uint32_t ob_looksym_delete_current(COB_THIS* session, ob_looksym* table, ob_index index);
std::uint32_t ob_looksym_write(COB_THIS* session, ob_looksym* table);
std::uint32_t ob_looksym_read(COB_THIS* session, ob_looksym* table, shr_subpool subpool);
void ob_looksym_free_values(COB_THIS* session, ob_looksym* table);
const char16_t* ob_looksym_keyfunc(const void* node, const void* pool);

ob_symtab* ob_init_symtab(COB_THIS* session, std::uint32_t buckets, ob_conpool* pool, shr_subpool subpool);
void ob_del_symtab(COB_THIS* session, ob_symtab* table);
ob_symbol_node* ob_sym_declare(COB_THIS* session, ob_symtab* table, const char16_t* name,
                               std::uint32_t* status);
ob_symbol_node* ob_dup_sym_declare(COB_THIS* session, ob_symtab* table, const char16_t* name,
                                   std::uint32_t* status);
ob_index ob_sym_reference(COB_THIS* session, ob_symtab* table, const char16_t* name);
ob_index ob_sym_next_reference(COB_THIS* session, ob_symtab* table, const char16_t* name);
void ob_sym_delete(COB_THIS* session, ob_symtab* table, const char16_t* name);
void ob_sym_delete_dup(COB_THIS* session, ob_symtab* table, const char16_t* name, ob_index index);
void ob_sym_delete_current(COB_THIS* session, ob_symtab* table);
ob_symbol_node* ob_sym_rename(COB_THIS* session, ob_symtab* table, const char16_t* old_name,
                              const char16_t* new_name, std::uint32_t* status);
void ob_sym_insert_node(COB_THIS* session, ob_symtab* table, std::uint32_t name_offset, ob_index index);

ob_lookup* ob_init_lookup(COB_THIS* session, std::uint32_t grow_by, ob_conpool* pool, ob_symtab* symbols,
                          shr_subpool subpool);
void ob_del_lookup(COB_THIS* session, ob_lookup* table);
ob_index ob_lookup_declare(COB_THIS* session, ob_lookup* table, const char16_t* name, std::uint32_t* status);
ob_index ob_dup_lookup_declare(COB_THIS* session, ob_lookup* table, const char16_t* name,
                               std::uint32_t* status);
void ob_lookup_undeclare(ob_lookup* table, ob_index index);
std::uint32_t ob_lookup_rename(COB_THIS* session, ob_lookup* table, const char16_t* old_name,
                               const char16_t* new_name);
// Shares pool and hash with the original.
ob_lookup* ob_lookup_copy(COB_THIS* session, const ob_lookup* table, shr_subpool subpool);
std::uint32_t ob_lookup_write(COB_THIS* session, ob_lookup* table);
ob_lookup* ob_lookup_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
ob_symtab* ob_build_symtab(COB_THIS* session, std::uint32_t buckets, ob_lookup* table, ob_conpool* pool,
                           shr_subpool subpool);

// Error 1 failed, 2 already declared.
ob_index ob_var_declare(COB_THIS* session, ob_looksym* table, const char16_t* name, std::uint16_t flags,
                        std::uint16_t attributes, std::uint16_t type, std::uint32_t* error);
ob_index ob_array_declare(COB_THIS* session, ob_looksym* table, const char16_t* name, std::uint16_t flags,
                          std::uint16_t attributes, std::uint16_t type, void* bounds, std::uint32_t* error);
ob_index ob_var_reference(COB_THIS* session, ob_looksym* table, const char16_t* name, std::uint16_t* type,
                          std::uint16_t* flags);
