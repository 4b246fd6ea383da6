#include "objmgr/namedtable.h"

#include "objmgr/arrays.h"
#include "objmgr/tracecategories.h"
#include "section.h"
#include "symtab.h"
#include "values/convert.h"

namespace {

ob_symtab* symbols_of(COB_THIS* session, ob_looksym* table) {
    if (!table->pool || !table->names) return nullptr;
    ob_symtab* symbols = table->pool->symbols.load(std::memory_order_acquire);
    return symbols ? symbols : ob_build_symtab(session, table->names);
}

// Fills the hash. Entries that are no longer declared are only found if no other has their name, and never in
// mode_minimal.
bool fill(COB_THIS* session, ob_symtab* symbols, const ob_lookup& table) {
    for (bool declared : {true, false}) {
        if (!declared && session->run_mode == mode_minimal) break;
        for (std::uint32_t i = 0; i < table.count; ++i) {
            const ob_lookup_entry& entry = table.entries[i];
            if (entry.is_declared() != declared) continue;
            if (!declared && symbols->find(table.pool->text(entry.name_offset))) continue;
            if (!ob_sym_insert_node(session, symbols, entry.name_offset, static_cast<ob_index>(i)))
                return false;
        }
    }
    symbols->declared = table.count;
    return true;
}

// Whether a borrowed value owns something: its hold of an object, or the cell of a number.
bool owns_borrowed(const value_record& value) {
    if (value.is_array()) return false;
    if (is_class_type(value.type)) return value.kind() == storage_kind::heap;
    return value.type == type_double || value.type == type_decimal || value.type == type_longlong;
}

ob_index in_table(const ob_looksym* table, ob_index index) {
    return index < table->names->count ? index : no_index;
}

ob_index declare(COB_THIS* session, ob_looksym* table, const char16_t* name, std::uint32_t* error) {
    std::uint32_t status;
    ob_index index = ob_looksym_declare(session, table, name, &status);
    if (status == looksym_ok) *error = 0;
    if (status == looksym_duplicate) *error = 2;
    if (status == looksym_failed) *error = 1;
    return index;
}

}  // namespace

void ob_init_looksym(COB_THIS* session, ob_looksym* table, std::uint16_t buckets, std::uint16_t name_count,
                     std::uint16_t pool_growth, shr_subpool subpool) {
    *table = {name_count, pool_growth, buckets, nullptr, nullptr};
    table->pool = ob_init_conpool(session, pool_growth, subpool);
    if (!table->pool) return;
    table->names = ob_init_lookup(session, name_count, table->pool, subpool);
}

void ob_del_looksym(COB_THIS* session, ob_looksym* table) {
    ob_del_lookup(session, table->names);
    ob_del_conpool(session, table->pool);
    table->names = nullptr;
    table->pool = nullptr;
}

void ob_reinit_looksym(COB_THIS* session, ob_looksym* table) {
    shr_subpool subpool = table->pool ? table->pool->subpool : 0;
    ob_del_looksym(session, table);
    ob_init_looksym(session, table, table->buckets, table->name_count, table->pool_growth, subpool);
}

ob_symtab* ob_build_symtab(COB_THIS* session, ob_lookup* table) {
    shr::trace_scope trace(session->trace, trace::io, "ob_build_symtab");
    ob_symtab* built = ob_init_symtab(session, table->count, table->pool);
    if (!built) return nullptr;
    ob_symtab* published = nullptr;
    if (fill(session, built, *table) &&
        table->pool->symbols.compare_exchange_strong(published, built, std::memory_order_acq_rel))
        return built;
    ob_del_symtab(session, built);
    return published;
}

ob_index ob_looksym_declare(COB_THIS* session, ob_looksym* table, const char16_t* name,
                            std::uint32_t* status) {
    *status = looksym_absent;
    if (!symbols_of(session, table)) return no_index;
    return ob_lookup_declare(session, table->names, name, status);
}

ob_index ob_looksym_declare_routine(COB_THIS* session, ob_looksym* table, const char16_t* name,
                                    std::uint32_t* status) {
    *status = looksym_absent;
    if (!symbols_of(session, table)) return no_index;
    return ob_dup_lookup_declare(session, table->names, name, status);
}

ob_index ob_looksym_reference(COB_THIS* session, ob_looksym* table, const char16_t* name) {
    ob_symtab* symbols = symbols_of(session, table);
    return symbols ? in_table(table, ob_sym_reference(session, symbols, name)) : no_index;
}

ob_index objmgr::next_of_name(COB_THIS* session, ob_looksym* table, const char16_t* name, ob_index after) {
    ob_symtab* symbols = symbols_of(session, table);
    const ob_symtab::node* node = symbols ? symbols->find(name, after) : nullptr;
    if (node) node = symbols->find_next(node, name);
    return node ? in_table(table, static_cast<ob_index>(node->index)) : no_index;
}

std::uint32_t ob_looksym_rename(COB_THIS* session, ob_looksym* table, ob_index index,
                                const char16_t* new_name) {
    if (!symbols_of(session, table)) return looksym_absent;
    return ob_lookup_rename(session, table->names, index, new_name);
}

std::uint32_t ob_looksym_delete(COB_THIS* session, ob_looksym* table, ob_index index) {
    ob_lookup_entry* entry = table->entry(index);
    if (!entry) return looksym_absent;
    if (ob_symtab* symbols = table->pool->symbols)
        ob_sym_delete_dup(session, symbols, table->name(*entry), index);
    ob_lookup_undeclare(table->names, index);
    return looksym_ok;
}

std::uint32_t ob_looksym_delete_routine(COB_THIS* session, ob_looksym* table, ob_index index) {
    return ob_looksym_delete(session, table, index);
}

std::uint32_t ob_looksym_write(COB_THIS* session, ob_looksym* table) {
    if (!table->names || !objmgr::place_wide_values(session, *table->names))
        return objmgr::refuse_write(session);
    const std::uint16_t sizes[3] = {table->name_count, table->pool_growth, table->buckets};
    std::uint32_t failure = objmgr::write_record(session, sizes);
    if (!failure) failure = ob_const_write(session, table->pool);
    return failure ? failure : ob_lookup_write(session, table->names);
}

std::uint32_t ob_looksym_read(COB_THIS* session, ob_looksym* table, shr_subpool subpool, looksym_use use) {
    *table = {};
    std::uint16_t sizes[3];
    objmgr::count_section(session, io_symbol_table, sizeof sizes);
    if (!objmgr::entry_reader(session).read(sizes)) return 1;
    *table = {sizes[0], sizes[1], sizes[2], nullptr, nullptr};
    table->pool = ob_const_read(session, table->pool_growth, subpool, true);
    if (!table->pool) return 1;
    table->names = ob_lookup_read(session, table->name_count, table->pool, subpool, use);
    return table->names ? 0 : 1;
}

void ob_looksym_free_values(COB_THIS* session, ob_looksym* table) {
    if (!table->names) return;
    for (std::uint32_t i = 0; i < table->names->count; ++i) {
        ob_lookup_entry& entry = table->names->entries[i];
        unsigned kind = entry.reference_kind();
        if (kind != 0 && !(kind == 3 && owns_borrowed(entry.value))) continue;
        if (ot_type_loc(session, &entry.value) == 1) ot_free_out_node(session, &entry.value);
    }
}

void objmgr::init_variable(COB_THIS* session, const ob_looksym& table, const ob_lookup_entry& entry,
                           ob_group* group, value_record* value) {
    if (!value->is_array()) {
        ot_init_value_storage(session, group, value);
    } else if (value->kind() == storage_kind::constant) {
        ob_init_array_field(session, value, group ? group->id : no_index);
    } else if (entry.data_offset != no_offset && !value->bits) {
        auto* bounds = reinterpret_cast<const ob_arraydef*>(table.pool->item(entry.data_offset));
        value->set_pointer(ob_init_array(session, bounds, group, value->type, 1));
    }
}

bool objmgr::constants_fit(const ob_looksym& table, const ob_conpool* group_pool,
                           const ob_conpool* routine_pool) {
    if (!table.names) return true;
    return std::all_of(
        table.names->entries, table.names->entries + table.names->count, [&](const ob_lookup_entry& entry) {
            return !entry.is_declared() || constant_fits(entry.value, group_pool, routine_pool);
        });
}

ob_index ob_var_declare(COB_THIS* session, ob_looksym* table, const char16_t* name, std::uint16_t flags,
                        std::uint16_t attributes, std::uint16_t type, std::uint32_t* error) {
    shr::trace_scope trace(session->trace, trace::general, "ob_var_declare");
    ob_index index = declare(session, table, name, error);
    if (index == no_index) return no_index;
    ob_lookup_entry& entry = table->names->entries[index];
    ot_init_data_node(session, &entry.value, type, flags | value_flag::declared);
    entry.data_offset = no_offset;
    entry.attributes = attributes;
    return index;
}

ob_index ob_array_declare(COB_THIS* session, ob_looksym* table, const char16_t* name, std::uint16_t flags,
                          std::uint16_t attributes, std::uint16_t type, const ob_arraydef* bounds,
                          std::uint32_t* error) {
    shr::trace_scope trace(session->trace, trace::general, "ob_array_declare");
    std::uint32_t offset = ob_add_const_data(session, table->pool, bounds, conpool_array_bounds, 1,
                                             4 + 8 * bounds->dimensions());
    ob_index index = offset == no_offset ? no_index : declare(session, table, name, error);
    if (index == no_index) {
        if (offset == no_offset) *error = 1;
        return no_index;
    }
    reinterpret_cast<ob_arraydef*>(table->pool->item(offset))->item_flags = flags & ~value_flag::array;
    ob_lookup_entry& entry = table->names->entries[index];
    auto kept = static_cast<std::uint16_t>(flags & ~value_flag::storage);
    entry.value = {0, static_cast<std::uint16_t>(kept | value_word::heap), type};
    entry.data_offset = offset;
    entry.attributes = attributes;
    return index;
}

ob_index ob_var_reference(COB_THIS* session, ob_looksym* table, const char16_t* name, std::uint16_t* type,
                          std::uint16_t* flags) {
    shr::trace_scope trace(session->trace, trace::general, "ob_var_reference");
    ob_index index = ob_looksym_reference(session, table, name);
    if (index == no_index) return no_index;
    const value_record& value = table->names->entries[index].value;
    *type = value.type;
    *flags = value.flags;
    return index;
}
