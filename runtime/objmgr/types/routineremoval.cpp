// Removing the script of an event: its class inherits again what its ancestor has.
#include "objmgr/editing.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"

namespace {

bool is_inherited(COB_THIS* session, ob_group* group, const ob_class_entry* record, std::uint16_t slot) {
    const ob_class_entry* ancestor = ob_get_class_entry(session, &group, record->ext->ancestor);
    return ancestor && ancestor->ext && slot < ancestor->ext->vtable_count &&
           !ancestor->vtable[slot].is_empty();
}

}  // namespace

void ob_delete_routine(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    // If the source were read later, the script would be back.
    ob_load_group_source(session, group_of(handle));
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
    group->unsaved = 1;
    if (is_inherited(session, group, record, slot)) {
        ob_type_proto_delete(session, group, record->header->class_id, entry.prototype);
        return;
    }
    ob_prototype& prototype = record->prototypes[entry.prototype];
    prototype.routine_id = entry.routine_id = no_index;
    if (prototype.module_index != no_index)
        ob_looksym_delete_routine(session, &record->prototype_names, prototype.module_index);
    prototype.module_index = no_index;
}
