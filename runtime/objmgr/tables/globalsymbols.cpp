#include "objmgr/globalsymbols.h"

#include "create.h"
#include "groups/groupusers.h"
#include "objmgr/tracecategories.h"
#include "poolindex.h"
#include "section.h"

namespace {

constexpr std::uint16_t own_declaration = 1;
// Tables with fewer names are searched one by one.
constexpr std::uint32_t worth_hashing = 16;

constexpr std::uint16_t flag_word(glbsym_kind kind, std::uint16_t declaration) {
    return static_cast<std::uint16_t>(kind | (declaration & 3) << 3);
}

// The flags that, with the name, identify a symbol: its kind, and whether it is declared or referred to.
constexpr std::uint16_t identity(std::uint16_t flags) { return flags & 0x1F; }

ob_glbsym* new_table(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    return objmgr::create<ob_glbsym>(session, subpool, nullptr, 0u, grow_by, 0u, subpool);
}

void drop_index(COB_THIS* session, ob_pool_index* index) {
    if (!index) return;
    index->free(session->heap);
    shr_heap_free(session->heap, index);
}

ob_pool_index* build_index(COB_THIS* session, const ob_conpool& pool, const ob_glbsym& table) {
    auto* index = objmgr::create<ob_pool_index>(session, table.subpool);
    if (!index) return nullptr;
    bool whole = index->reserve(session->heap, table.subpool, table.count);
    for (std::uint32_t i = 0; whole && i < table.count; ++i) {
        std::uint32_t offset = table.entries[i].name_offset;
        whole = index->add(session->heap, table.subpool, objmgr::hash_name(pool.text(offset)), offset, i);
    }
    if (whole) return index;
    drop_index(session, index);
    return nullptr;
}

void prepare_search(COB_THIS* session, const ob_conpool& pool, ob_glbsym& table) {
    if (table.count < worth_hashing || table.names.load(std::memory_order_acquire)) return;
    ob_pool_index* index = build_index(session, pool, table);
    ob_pool_index* published = nullptr;
    if (index && !table.names.compare_exchange_strong(published, index, std::memory_order_acq_rel))
        drop_index(session, index);
}

bool reserve_entry(COB_THIS* session, ob_glbsym* table) {
    if (table->count >= no_index) return false;
    if (table->count < table->capacity) return true;
    std::uint32_t capacity = table->capacity + std::max({table->grow_by, table->capacity / 2, 1u});
    void* moved = shr_heap_realloc(session->heap, table->entries,
                                   std::size_t{capacity} * sizeof(ob_glbsym_entry), table->subpool);
    if (!moved) return false;
    table->entries = static_cast<ob_glbsym_entry*>(moved);
    table->capacity = capacity;
    return true;
}

// Returns the entry with this name, kind and declaration, which is added if there is none.
ob_index find_or_add(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t flags) {
    ob_glbsym* table = group->symbols;
    ob_index index = ob_glbsym_search(group->pool, table, name, flags & 7, flags >> 3 & 3);
    if (index != no_index) return index;
    if (!reserve_entry(session, table)) return no_index;
    std::uint32_t offset = objmgr::add_text(session, group->pool, name);
    if (offset == no_offset) return no_index;
    index = static_cast<ob_index>(table->count);
    if (ob_pool_index* names = table->names;
        names && !names->add(session->heap, table->subpool, objmgr::hash_name(group->pool->text(offset)),
                             offset, index))
        drop_index(session, table->names.exchange(nullptr));
    table->entries[table->count++] = {offset, 0, 0, 0, flags};
    if (objmgr::group_users* users = objmgr::users_kept_by(session)) users->has_changed(group->id);
    return index;
}

ob_index set_symbol(COB_THIS* session, ob_group* group, const char16_t* name, std::uint16_t flags,
                    std::uint16_t type, std::uint16_t symbol_id) {
    ob_index index = find_or_add(session, group, name, flags);
    if (index == no_index) return no_index;
    group->symbols->entries[index].type = type;
    group->symbols->entries[index].symbol_id = symbol_id;
    return index;
}

// The older stored form of an entry.
struct old_entry {
    std::uint16_t name_offset;
    std::uint16_t group_id;
    std::uint16_t type;
    std::uint16_t symbol_id;
    std::uint16_t flags;

    operator ob_glbsym_entry() const { return {name_offset, group_id, type, symbol_id, flags}; }
};
static_assert(sizeof(old_entry) == 10);

template <typename Stored>
ob_glbsym* read_table(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    std::uint16_t count;
    objmgr::entry_reader reader(session);
    objmgr::count_section(session, io_global_symbols, sizeof count);
    if (!reader.read(count)) return nullptr;
    ob_glbsym* table = new_table(session, grow_by, subpool);
    if (!table || count == 0) return table;
    objmgr::count_section(session, io_global_symbols, count * sizeof(Stored));
    const std::byte* bytes = reader.take(count * sizeof(Stored));
    if (bytes) table->entries = objmgr::create_array<ob_glbsym_entry>(session, count, subpool);
    if (!table->entries) {
        ob_del_glbsym(session, table);
        return nullptr;
    }
    table->capacity = table->count = count;
    auto* stored = reinterpret_cast<const Stored*>(bytes);
    std::copy_n(stored, count, table->entries);
    return table;
}

template <typename Wanted>
ob_glbsym_entry* next_entry(ob_glbsym* table, std::uint32_t* cursor, Wanted wanted) {
    while (*cursor < table->count) {
        ob_glbsym_entry& entry = table->entries[(*cursor)++];
        if (wanted(entry)) return &entry;
    }
    return nullptr;
}

}  // namespace

bool ob_glbsym::names_lie_in(const ob_conpool& pool) const {
    return std::all_of(entries, entries + count,
                       [&](const ob_glbsym_entry& entry) { return pool.holds_text(entry.name_offset); });
}

ob_glbsym* ob_init_glbsym(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::general, "ob_init_glbsym");
    return new_table(session, grow_by, subpool);
}

void ob_del_glbsym(COB_THIS* session, ob_glbsym* table) {
    shr::trace_scope trace(session->trace, trace::general, "ob_del_glbsym");
    if (!table) return;
    drop_index(session, table->names);
    if (table->entries) shr_heap_free(session->heap, table->entries);
    shr_heap_free(session->heap, table);
}

ob_index ob_glbsym_search(const ob_conpool* pool, const ob_glbsym* table, const char16_t* name,
                          std::uint16_t kind, std::uint16_t declaration) {
    std::uint16_t wanted = flag_word(static_cast<glbsym_kind>(kind), declaration);
    auto matches = [&](std::uint32_t index) {
        const ob_glbsym_entry& entry = table->entries[index];
        return identity(entry.bits()) == wanted && objmgr::same_name(pool->text(entry.name_offset), name);
    };
    if (const ob_pool_index* names = table->names.load(std::memory_order_acquire)) {
        auto* node = names->find(objmgr::hash_name(name));
        while (node && !matches(node->index)) node = names->find_next(node);
        return node ? static_cast<ob_index>(node->index) : no_index;
    }
    for (std::uint32_t index = 0; index < table->count; ++index)
        if (matches(index)) return static_cast<ob_index>(index);
    return no_index;
}

ob_index ob_add_glbsym_var(COB_THIS* session, ob_group* group, const char16_t* name,
                           std::uint16_t declaration, std::uint16_t type, std::uint16_t index) {
    shr::trace_scope trace(session->trace, trace::general, "ob_add_glbsym_var");
    return set_symbol(session, group, name, flag_word(glbsym_variable, declaration), type, index);
}

ob_index ob_add_glbsym_func(COB_THIS* session, ob_group* group, const char16_t* name,
                            std::uint16_t declaration, std::uint16_t class_id, std::uint16_t routine_id) {
    shr::trace_scope trace(session->trace, trace::general, "ob_add_glbsym_func");
    return set_symbol(session, group, name, flag_word(glbsym_function, declaration), class_id, routine_id);
}

ob_index ob_add_glbsym_class(COB_THIS* session, ob_group* group, const char16_t* name,
                             std::uint16_t declaration, std::uint16_t level, std::uint16_t group_id,
                             std::uint16_t class_id, std::uint16_t system_class) {
    shr::trace_scope trace(session->trace, trace::general, "ob_add_glbsym_class");
    std::uint32_t before = group->symbols->count;
    ob_index place = find_or_add(session, group, name, flag_word(glbsym_class, declaration));
    if (place == no_index) return no_index;
    ob_glbsym_entry& entry = group->symbols->entries[place];
    if (place == before)
        entry.flags = static_cast<std::uint16_t>(glbsym_class | (declaration & 0xF) << 3 | (level & 7) << 7 |
                                                 (declaration & 0x1E00) << 3);
    else if (level < entry.level())
        entry.flags = static_cast<std::uint16_t>((entry.flags & ~0x380) | level << 7);
    entry.group_id = group_id;
    entry.type = system_class;
    entry.symbol_id = class_id;
    return place;
}

void ob_update_class_ref_level(ob_glbsym* table, ob_index index, std::uint16_t level, std::uint16_t flag) {
    if (index >= table->count || level >= table->entries[index].level()) return;
    std::uint16_t& flags = table->entries[index].flags;
    flags = static_cast<std::uint16_t>((flags & ~0x780) | level << 7 | (flag ? 0x400 : 0));
}

ob_glbsym_entry* ob_glbsym_decl_search(COB_THIS* session, ob_group* group, const char16_t* name,
                                       std::uint16_t kind) {
    shr::trace_scope trace(session->trace, trace::general, "ob_glbsym_decl_search");
    std::u16string_view qualified = name;
    const char16_t* plain = name + (qualified.rfind(u':') + 1);
    prepare_search(session, *group->pool, *group->symbols);
    ob_index index = ob_glbsym_search(group->pool, group->symbols, plain, kind, own_declaration);
    return index == no_index ? nullptr : &group->symbols->entries[index];
}

ob_glbsym_entry* ob_next_glbsym_decl(COB_THIS* session, ob_glbsym* table, std::uint16_t kind,
                                     std::uint32_t* cursor) {
    shr::trace_scope trace(session->trace, trace::general, "ob_next_glbsym_decl");
    return next_entry(table, cursor, [kind](const ob_glbsym_entry& entry) {
        return entry.is_declaration() && (kind == glbsym_any || entry.kind() == kind);
    });
}

ob_glbsym_entry* ob_next_glbsym_ref(COB_THIS* session, ob_glbsym* table, std::uint32_t* cursor) {
    shr::trace_scope trace(session->trace, trace::general, "ob_next_glbsym_ref");
    return next_entry(table, cursor,
                      [](const ob_glbsym_entry& entry) { return (entry.bits() >> 3 & 3) == 0; });
}

ob_glbsym_entry* ob_glbsym_copy_entries(COB_THIS* session, const ob_glbsym* table, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::general, "ob_glbsym_copy_entries");
    void* copy = shr_heap_alloc(session->heap, table->count * sizeof(ob_glbsym_entry), subpool);
    if (copy && table->count) std::memcpy(copy, table->entries, table->count * sizeof(ob_glbsym_entry));
    return static_cast<ob_glbsym_entry*>(copy);
}

ob_global_var_info* ob_collect_global_vars_of_type(COB_THIS* session, ob_group* group, std::uint16_t type,
                                                   std::uint32_t* count) {
    shr::trace_scope trace(session->trace, trace::general, "ob_collect_global_vars_of_type");
    const ob_glbsym& table = *group->symbols;
    auto wanted = [type](const ob_glbsym_entry& entry) {
        return entry.is_declaration() && entry.type == type;
    };
    *count = static_cast<std::uint32_t>(std::count_if(table.entries, table.entries + table.count, wanted));
    if (*count == 0) return nullptr;
    auto* found = objmgr::create_array<ob_global_var_info>(session, *count, session->record_subpool);
    if (!found) {
        *count = 0;
        return nullptr;
    }
    ob_global_var_info* next = found;
    for (std::uint32_t i = 0; i < table.count; ++i)
        if (wanted(table.entries[i])) *next++ = {group->pool->text(table.entries[i].name_offset)};
    return found;
}

ob_class_hndl ob_global_reference_in_lib_search(COB_THIS* session, const char16_t* library,
                                                const char16_t* entry) {
    shr::trace_scope trace(session->trace, trace::general, "ob_global_reference_in_lib_search");
    ob_group* group = ob_load_group_by_lib_entry(session, library, entry, lock_none, 0);
    if (!group) return no_class_handle;
    std::u16string_view name = entry;
    std::u16string class_name(name.substr(0, name.rfind(u'.')));
    const ob_glbsym_entry* symbol = ob_glbsym_decl_search(session, group, class_name.c_str(), glbsym_class);
    return symbol ? class_handle(group->id, symbol->symbol_id) : no_class_handle;
}

std::uint32_t ob_glbsym_write(COB_THIS* session, ob_glbsym* table) {
    shr::trace_scope trace(session->trace, trace::io, "ob_glbsym_write");
    std::uint32_t failure = objmgr::write_record(session, static_cast<std::uint16_t>(table->count));
    return failure ? failure : objmgr::write_records(session, table->entries, table->count);
}

ob_glbsym* ob_glbsym_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::io, "ob_glbsym_read");
    return read_table<ob_glbsym_entry>(session, grow_by, subpool);
}

ob_glbsym* ob_old_glbsym_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::io, "ob_old_glbsym_read");
    return read_table<old_entry>(session, grow_by, subpool);
}

bool objmgr::rename_declarations(COB_THIS* session, ob_group* group, const char16_t* name,
                                 const char16_t* new_name) {
    std::uint32_t offset = add_text(session, group->pool, new_name);
    if (offset == no_offset) return false;
    std::uint32_t cursor = 0;
    while (ob_glbsym_entry* symbol = ob_next_glbsym_decl(session, group->symbols, glbsym_any, &cursor))
        if (same_name(group->pool->text(symbol->name_offset), name)) symbol->name_offset = offset;
    drop_index(session, group->symbols->names.exchange(nullptr));
    return true;
}
