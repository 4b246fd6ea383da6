// The tables of a compiled entry are read from any bytes, one after another. If one is accepted, it can be
// searched.
#include "objmgr/routinelist.h"

#include "objmgr/globalsymbols.h"
#include "objmgr/librarylist.h"
#include "openedentry.h"

namespace {

// Reads symbols, constants, variables and routines from one entry, and stops at the first table
// that is refused. Later tables are checked against the constant pool that was read before them.
// Each entry of an accepted looksym table is then looked up by its own name, and has to be found.
void use(COB_THIS* session, ob_looksym& table, const ob_conpool* group_pool) {
    (void)objmgr::constants_fit(table, group_pool, nullptr);
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = table.entry(i); ++i)
        if (ob_looksym_reference(session, &table, table.name(*entry)) == no_index) __builtin_trap();
}

void read_sections(COB_THIS* session, shr_subpool subpool) {
    ob_glbsym* symbols = ob_glbsym_read(session, 10, subpool);
    ob_conpool* pool = symbols ? ob_const_read(session, 200, subpool, true) : nullptr;
    if (!pool) return;
    ob_group group{};
    group.symbols = symbols;
    group.pool = pool;
    // The search runs only once the names are known to lie in the pool.
    if (symbols->names_lie_in(*pool)) (void)ob_glbsym_decl_search(session, &group, u"name", glbsym_class);
    ob_looksym variables;
    // Here 0 means success, while the other readers return null on failure.
    if (ob_looksym_read(session, &variables, subpool, looksym_use::fields) != 0) return;
    use(session, variables, pool);
    ob_routlist* routines = ob_routlist_read(session, 8, subpool);
    if (!routines) return;
    (void)objmgr::constants_fit(*routines, pool);
    // Locals are searched only for routines in state 1.
    for (std::uint32_t i = 0; i < routines->count; ++i)
        if (routines->routines[i].header->state == 1) use(session, routines->routines[i].locals, pool);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    opened_entry entry(data, size);
    read_sections(&entry.session, entry.subpool);
    return 0;
}
