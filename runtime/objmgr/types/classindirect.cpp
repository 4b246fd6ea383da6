// Where a class really lives.
//
// A class id is an index into the type names of the group that uses it. The entry there is a class of this
// group, or leads on: through the group's global symbols to a class of another group, or, for a nested type
// that was inherited, through the ancestor's group. The first look along a global symbol searches the
// libraries; what it finds is stored for all sessions that share the group.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "groups/groupformat.h"
#include "objmgr/classes.h"
#include "objmgr/libraryfault.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"

namespace {

// Limits the steps from class to class, which may run in circles in damaged groups.
constexpr unsigned longest_way = 256;

std::uint32_t follow(COB_THIS* session, ob_group** group, ob_class_id* class_id, unsigned steps);

std::uint32_t not_found(ob_group** group, ob_class_id* class_id) {
    *group = nullptr;
    *class_id = no_class;
    return 0;
}

// The symbol is looked up in a copy: other threads may be reading it, or resolving it too.
std::uint32_t resolve(COB_THIS* session, ob_group* group, std::uint32_t index, ob_glbsym_entry* symbol,
                      ob_glbsym_entry* found) {
    *found = symbol->snapshot();
    session->linking->has_failed = 0;
    std::uint32_t result = ob_resolve_indirect_reference(session, group, found);
    if (result && session->runtime_flag && found->is_resolved() &&
        !objmgr::fits_symbol(session, group, index, *found)) {
        const char16_t* name = group->pool->text(found->name_offset);
        rt_formatted_error(session, error::no_such_type, objmgr::missing_class(session, name).c_str());
        return 0;
    }
    if (result && found->is_resolved() && session->group_loader)
        session->group_loader->publish_link(symbol, *found);
    return result;
}

std::uint32_t follow_symbol(COB_THIS* session, ob_group** group, ob_class_id* class_id, std::uint32_t index) {
    ob_glbsym_entry* symbol = linked_symbol(session, *group, index);
    if (!symbol) return not_found(group, class_id);
    ob_glbsym_entry found;
    if (symbol->is_resolved()) {
        found = {symbol->name_offset, symbol->group_id, symbol->type, symbol->symbol_id, 0};
    } else {
        std::uint32_t result = resolve(session, *group, index, symbol, &found);
        if (result && session->runtime_flag && !session->linking->has_failed && session->development_env)
            result = ob_validate_class_reference(session, *group, *class_id);
        if (result == 0) return not_found(group, class_id);
        if (result != 1) return result;
    }
    session->last_status = 0;
    *group = find_group(session, found.group_id);
    if (!*group) return not_found(group, class_id);
    *class_id = found.symbol_id;
    return 1;
}

// The header has the type's id in the ancestor's group, and the ancestor's id in this group.
std::uint32_t follow_ancestor(COB_THIS* session, ob_group** group, ob_class_id* class_id, std::uint32_t index,
                              unsigned steps) {
    const ob_type_descript* types = (*group)->types->descriptors;
    if (index >= types->used) return not_found(group, class_id);
    const ob_type_header* header = types->records[index]->header;
    ob_class_id ancestor = header->inherited_through;
    if (header->item_count == no_class || follow(session, group, &ancestor, steps) != 1)
        return not_found(group, class_id);
    // Read only now: resolving the ancestor may have changed the id to that of another version.
    *class_id = header->item_count;
    return follow(session, group, class_id, steps);
}

std::uint32_t follow(COB_THIS* session, ob_group** group, ob_class_id* class_id, unsigned steps) {
    if (*class_id == no_class || steps == longest_way) return not_found(group, class_id);
    if (is_system_class(*class_id) && (!*group || (*group)->id != session->system_typedef_group_id)) {
        *group = find_group(session, session->system_typedef_group_id);
        return *group ? 1 : not_found(group, class_id);
    }
    const ob_lookup_entry* entry = *group ? (*group)->type_entry(*class_id) : nullptr;
    if (!entry || !entry->is_declared()) return not_found(group, class_id);
    auto index = static_cast<std::uint16_t>(entry->value.bits);
    switch (entry->reference_kind()) {
        case 1: return follow_symbol(session, group, class_id, index);
        case 2: return follow_ancestor(session, group, class_id, index, steps + 1);
        default: return 1;
    }
}

}  // namespace

std::uint32_t ob_class_indirect(COB_THIS* session, ob_group** group, ob_class_id* class_id) {
    session->last_status = 0;
    return follow(session, group, class_id, 0);
}

ob_group* objmgr::group_of_symbol(COB_THIS* session, ob_group* group, std::uint32_t symbol) {
    ob_class_id class_id = no_class;
    return group && follow_symbol(session, &group, &class_id, symbol) == 1 ? group : nullptr;
}

std::uint32_t objmgr::target_of_symbol(COB_THIS* session, ob_group* group, std::uint32_t symbol,
                                       ob_glbsym_entry* found) {
    ob_glbsym_entry* entry = linked_symbol(session, group, symbol);
    if (!entry) return 0;
    if (!entry->is_resolved()) return resolve(session, group, symbol, entry, found);
    *found = {entry->name_offset, entry->group_id, entry->type, entry->symbol_id, 0};
    return 1;
}
