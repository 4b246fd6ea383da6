#include "symtab.h"

#include "create.h"
#include "objmgr/tracecategories.h"
#include "types/declared.h"

namespace {

constexpr ob_symbol_node no_node{no_index, 0};

ob_symbol_node symbol(const ob_symtab::node* node) {
    return node ? ob_symbol_node{static_cast<ob_index>(node->index), node->offset} : no_node;
}

bool insert(COB_THIS* session, ob_symtab* table, std::uint32_t name_offset, std::uint32_t index) {
    return table->index.add(session->heap, table->pool->subpool,
                            objmgr::hash_name(table->pool->text(name_offset)), name_offset, index);
}

ob_symbol_node declare(COB_THIS* session, ob_symtab* table, const char16_t* name, std::uint32_t* status) {
    *status = looksym_failed;
    if (table->declared >= no_index) return no_node;
    std::uint32_t offset = objmgr::add_text(session, table->pool, name);
    if (offset == no_offset || !insert(session, table, offset, table->declared)) return no_node;
    *status = looksym_ok;
    return {static_cast<std::uint16_t>(table->declared++), offset};
}

}  // namespace

ob_symtab* ob_init_symtab(COB_THIS* session, std::uint32_t names, ob_conpool* pool) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_init_symtab");
    auto* table = objmgr::create<ob_symtab>(session, pool->subpool, ob_pool_index(), pool);
    if (!table) return nullptr;
    if (table->index.reserve(session->heap, pool->subpool, names)) return table;
    ob_del_symtab(session, table);
    return nullptr;
}

void ob_del_symtab(COB_THIS* session, ob_symtab* table) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_del_symtab");
    if (!table) return;
    table->index.free(session->heap);
    shr_heap_free(session->heap, table);
}

ob_symbol_node ob_sym_declare(COB_THIS* session, ob_symtab* table, const char16_t* name,
                              std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_sym_declare");
    const ob_symtab::node* present = table->find(name);
    if (!present) return declare(session, table, name, status);
    *status = session->declared->refuse_duplicate_symbols ? looksym_duplicate : looksym_ok;
    if (*status != looksym_ok) return no_node;
    return symbol(present);
}

ob_symbol_node ob_dup_sym_declare(COB_THIS* session, ob_symtab* table, const char16_t* name,
                                  std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_dup_sym_declare");
    return declare(session, table, name, status);
}

ob_index ob_sym_reference(COB_THIS* session, ob_symtab* table, const char16_t* name) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_sym_reference");
    return symbol(table->find(name)).index;
}

void ob_sym_delete_dup(COB_THIS* session, ob_symtab* table, const char16_t* name, ob_index index) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_sym_delete_dup");
    if (const ob_symtab::node* node = table->find(name, index)) table->index.remove(node);
}

ob_symbol_node ob_sym_rename(COB_THIS* session, ob_symtab* table, const char16_t* old_name, ob_index index,
                             const char16_t* new_name, std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::tables, "ob_sym_rename");
    const ob_symtab::node* old = table->find(old_name, index);
    *status = old ? looksym_failed : looksym_absent;
    if (!old) return no_node;
    std::uint32_t old_offset = old->offset;
    std::uint32_t offset = objmgr::add_text(session, table->pool, new_name);
    if (offset == no_offset || !insert(session, table, offset, index)) return no_node;
    // Pool and node may have moved. If both names are equal, the old node is found first.
    table->index.remove(table->find(table->pool->text(old_offset), index));
    *status = looksym_ok;
    return {index, offset};
}

ob_flag ob_sym_insert_node(COB_THIS* session, ob_symtab* table, std::uint32_t name_offset, ob_index index) {
    return insert(session, table, name_offset, index);
}
