#pragma once

#include "objmgr/namedtable.h"
#include "poolindex.h"

struct ob_symtab {
    ob_pool_index index;
    ob_conpool* pool;
    std::uint32_t declared;  // the next symbol index

    using node = objmgr::pool_node;
    const node* find(const char16_t* name) const { return named(index.find(objmgr::hash_name(name)), name); }
    const node* find_next(const node* found, const char16_t* name) const {
        return named(index.find_next(found), name);
    }
    const node* find(const char16_t* name, ob_index wanted) const {
        const node* found = find(name);
        while (found && found->index != wanted) found = find_next(found, name);
        return found;
    }

  private:
    const node* named(const node* found, const char16_t* name) const {
        while (found && !objmgr::same_name(pool->text(found->offset), name)) found = index.find_next(found);
        return found;
    }
};

namespace objmgr {

// Stores 64-bit values that don't fit in their entries as constants in the table's pool. To be called before
// the pool is written. Returns false when there is no room.
bool place_wide_values(COB_THIS* session, ob_lookup& table);

}  // namespace objmgr
