// The entries behind a named table, in memory and as stored.
//
// A stored entry has 32 bits for its value. A 64-bit integer that does not fit is stored as a constant in the
// table's pool, at the entry's data offset.
#include "create.h"
#include "objmgr/fields.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "section.h"
#include "symtab.h"

namespace {

struct stored_entry {
    std::uint16_t attributes;
    std::uint16_t word;
    std::uint32_t data_offset;
    std::uint32_t name_offset;
    objmgr::stored_value value;
};
static_assert(sizeof(stored_entry) == 20);

// For an indirect attribute the value is the offset of its functions.
bool is_indirect(const ob_lookup_entry& entry) { return entry.attributes & field_attribute::indirect; }

bool holds_instance(const ob_lookup_entry& entry) {
    return entry.is_declared() && is_class_type(entry.value.type) && !entry.value.is_array() &&
           entry.value.kind() == storage_kind::heap && entry.value.bits && entry.reference_kind() != 2 &&
           !is_indirect(entry);
}

ob_lookup* new_lookup(COB_THIS* session, std::uint32_t grow_by, ob_conpool* pool, shr_subpool subpool) {
    return objmgr::create<ob_lookup>(session, subpool, nullptr, 0u, grow_by, 0u, pool, subpool);
}

// Makes room for `count` entries and the cleared one behind them. Tells objects that their holder moved.
bool reserve(COB_THIS* session, ob_lookup* table, std::uint32_t count) {
    if (count < table->allocated) return true;
    std::uint32_t step = std::max(table->grow_by, table->allocated / 2);
    std::uint32_t allocated = std::max(count + 1, table->allocated + step);
    auto* entries = objmgr::create_array<ob_lookup_entry>(session, allocated, table->subpool);
    if (!entries) return false;
    std::copy_n(table->entries, table->count, entries);
    for (std::uint32_t i = 0; i < table->count; ++i)
        if (holds_instance(entries[i]))
            ob_update_back_reference(session, entries[i].value.pointer<OB_OBJECT>(), &table->entries[i].value,
                                     &entries[i].value);
    if (table->entries) shr_heap_free(session->heap, table->entries);
    table->entries = entries;
    table->allocated = allocated;
    return true;
}

using declare_symbol = ob_symbol_node(COB_THIS*, ob_symtab*, const char16_t*, std::uint32_t*);

ob_index declare(COB_THIS* session, ob_lookup* table, const char16_t* name, std::uint32_t* status,
                 declare_symbol* in_hash) {
    ob_symtab* symbols = table->pool->symbols;
    *status = symbols ? looksym_failed : looksym_absent;
    if (!symbols || !reserve(session, table, symbols->declared + 1)) return no_index;
    ob_symbol_node symbol = in_hash(session, symbols, name, status);
    if (symbol.index == no_index) return no_index;
    table->count = std::max<std::uint32_t>(table->count, symbol.index + 1);
    ob_lookup_entry& entry = table->entries[symbol.index];
    if (!entry.is_declared())
        entry = {0, 0, no_offset, symbol.name_offset, {0, value_flag::declared, no_class}};
    return symbol.index;
}

stored_entry store(const ob_lookup_entry& entry) {
    stored_entry stored{entry.attributes, entry.word, entry.data_offset, entry.name_offset,
                        objmgr::stored_value(entry.value)};
    if (is_indirect(entry)) {
        stored.value.bits = static_cast<std::uint32_t>(entry.value.bits);
        stored.value.flags = entry.value.flags;
    } else if (entry.value.kind() == storage_kind::inline64 && objmgr::fits_stored_value(entry.value)) {
        stored.data_offset = no_offset;
    }
    return stored;
}

// Reads a stored entry. Returns false when its name, bounds or constant do not lie in the pool.
bool load(const stored_entry& stored, const ob_conpool& pool, looksym_use use, ob_lookup_entry& entry) {
    entry = {stored.attributes, stored.word, stored.data_offset, stored.name_offset, stored.value.load()};
    if (!pool.holds_text(entry.name_offset)) return false;
    if (use == looksym_use::fields && is_indirect(entry)) {
        entry.value.bits = stored.value.bits;
        entry.value.flags = stored.value.flags;
    }
    if (!entry.is_declared() || entry.data_offset == no_offset) return true;
    if (entry.value.is_array()) {
        std::uint16_t dimensions;
        if (!pool.holds(entry.data_offset, 4)) return false;
        std::memcpy(&dimensions, pool.item(entry.data_offset), sizeof dimensions);
        return pool.holds(entry.data_offset, 4 + std::uint64_t{8} * (dimensions & 0x3FFF));
    }
    if (is_indirect(entry) || entry.value.kind() != storage_kind::inline64) return true;
    if (!pool.holds(entry.data_offset, sizeof entry.value.bits)) return false;
    std::memcpy(&entry.value.bits, pool.item(entry.data_offset), sizeof entry.value.bits);
    return true;
}

// Makes a table with room for exactly `count` entries.
ob_lookup* new_filled_lookup(COB_THIS* session, std::uint32_t count, std::uint32_t grow_by, ob_conpool* pool,
                             shr_subpool subpool) {
    ob_lookup* table = new_lookup(session, 0, pool, subpool);
    if (!table || !reserve(session, table, count)) {
        ob_del_lookup(session, table);
        return nullptr;
    }
    table->grow_by = grow_by;
    return table;
}

}  // namespace

// An entry's former constant is used again, so that writing a table twice gives the same bytes.
bool objmgr::place_wide_values(COB_THIS* session, ob_lookup& table) {
    for (std::uint32_t i = 0; i < table.count; ++i) {
        ob_lookup_entry& entry = table.entries[i];
        std::uint64_t bits = entry.value.bits;
        if (is_indirect(entry) || fits_stored_value(entry.value)) continue;
        if (entry.data_offset != no_offset && table.pool->holds(entry.data_offset, sizeof bits)) {
            std::memcpy(table.pool->item(entry.data_offset), &bits, sizeof bits);
            continue;
        }
        entry.data_offset = ob_add_const_data(session, table.pool, &bits, conpool_value64, 1, sizeof bits);
        if (entry.data_offset == no_offset) return false;
    }
    return true;
}

ob_lookup* ob_init_lookup(COB_THIS* session, std::uint32_t grow_by, ob_conpool* pool, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_init_lookup");
    ob_lookup* table = new_lookup(session, grow_by, pool, subpool);
    if (table && reserve(session, table, 0)) return table;
    ob_del_lookup(session, table);
    return nullptr;
}

void ob_del_lookup(COB_THIS* session, ob_lookup* table) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_del_lookup");
    if (!table) return;
    if (table->entries) shr_heap_free(session->heap, table->entries);
    shr_heap_free(session->heap, table);
}

ob_index ob_lookup_declare(COB_THIS* session, ob_lookup* table, const char16_t* name, std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_lookup_declare");
    return declare(session, table, name, status, ob_sym_declare);
}

ob_index ob_dup_lookup_declare(COB_THIS* session, ob_lookup* table, const char16_t* name,
                               std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_dup_lookup_declare");
    return declare(session, table, name, status, ob_dup_sym_declare);
}

void ob_lookup_undeclare(ob_lookup* table, ob_index index) {
    if (index < table->count) table->entries[index].value.flags &= ~value_flag::declared;
}

std::uint32_t ob_lookup_rename(COB_THIS* session, ob_lookup* table, ob_index index,
                               const char16_t* new_name) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_lookup_rename");
    ob_symtab* symbols = table->pool->symbols;
    if (!symbols || index >= table->count) return looksym_absent;
    std::uint32_t status;
    ob_lookup_entry& entry = table->entries[index];
    ob_symbol_node renamed =
        ob_sym_rename(session, symbols, table->pool->text(entry.name_offset), index, new_name, &status);
    if (status == looksym_ok) entry.name_offset = renamed.name_offset;
    return status;
}

ob_lookup* ob_lookup_copy(COB_THIS* session, const ob_lookup* table, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_lookup_copy");
    ob_lookup* copy = new_filled_lookup(session, table->count, table->grow_by, table->pool, subpool);
    if (!copy) return nullptr;
    std::copy_n(table->entries, table->count, copy->entries);
    copy->count = table->count;
    return copy;
}

std::uint32_t ob_lookup_write(COB_THIS* session, ob_lookup* table) {
    shr::trace_scope trace(session->trace, trace::io, "ob_lookup_write");
    std::size_t size = table->count * sizeof(stored_entry);
    if (size > 0xFFFF) return objmgr::refuse_write(session);
    std::vector<stored_entry> stored;
    stored.reserve(table->count);
    std::transform(table->entries, table->entries + table->count, std::back_inserter(stored), store);
    std::uint32_t failure = objmgr::write_record(session, static_cast<std::uint16_t>(size));
    return failure ? failure : objmgr::write_records(session, stored.data(), table->count);
}

ob_lookup* ob_lookup_read(COB_THIS* session, std::uint32_t grow_by, ob_conpool* pool, shr_subpool subpool,
                          looksym_use use) {
    shr::trace_scope trace(session->trace, trace::io, "ob_lookup_read");
    std::uint16_t size;
    objmgr::entry_reader reader(session);
    if (!reader.read(size)) return nullptr;
    objmgr::count_section(session, io_symbol_table, sizeof size + size);
    if (size % sizeof(stored_entry) != 0) return nullptr;
    std::uint32_t count = size / sizeof(stored_entry);
    ob_lookup* table = new_filled_lookup(session, count, grow_by, pool, subpool);
    if (!table) return nullptr;
    for (; table->count < count; ++table->count) {
        stored_entry stored;
        if (!reader.read(stored) || !load(stored, *pool, use, table->entries[table->count])) break;
    }
    if (table->count == count) return table;
    ob_del_lookup(session, table);
    return nullptr;
}
