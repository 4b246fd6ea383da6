// Removing the script of an event: its class inherits again what its ancestor has.
#include "linker.h"
#include "loader.h"

namespace {

// What the slot holds without a script of the class: what it inherits.
ob_vtable_entry inherited_entry(COB_THIS* session, ob_group* group, const ob_class_entry* record,
                                std::uint16_t slot) {
    const ob_vtable_entry& own = record->vtable[slot];
    const ob_class_entry* ancestor = ob_get_class_entry(session, &group, record->ext->ancestor);
    bool inherits =
        ancestor && ancestor->ext && slot < ancestor->ext->vtable_count && !ancestor->vtable[slot].is_empty();
    return inherits ? ancestor->vtable[slot]
                    : ob_vtable_entry{no_index, own.prototype, own.group_id, own.class_id};
}

}  // namespace

void ob_delete_routine(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    ob_group* group = find_group(session, group_of(handle));
    ob_class_entry* record = ob_get_class_entry(session, &group, class_of(handle));
    if (!record || !record->ext || slot >= record->ext->vtable_count) return;
    ob_vtable_entry& entry = record->vtable[slot];
    if (entry.group_id != group->id || entry.class_id != record->header->class_id ||
        entry.prototype >= record->ext->prototype_count)
        return;
    std::uint32_t inherited;
    if (ob_routine* routine = ob_fetch_routine(record, entry.routine_id, &inherited))
        ob_del_routine(session, routine);
    ob_prototype& prototype = record->prototypes[entry.prototype];
    prototype.routine_id = no_index;
    entry = inherited_entry(session, group, record, slot);
    if (prototype.module_index != no_index)
        ob_looksym_delete_routine(session, &record->prototype_names, prototype.module_index);
    prototype.module_index = no_index;
}
