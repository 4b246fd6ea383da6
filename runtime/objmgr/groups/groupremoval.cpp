// How groups leave a session and the memory. A session's part goes first: its objects, whose destructors may
// run scripts, and its values; then its hold on the shared record.
#include "groups.h"
#include "objects/spareobjects.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/rtdata.h"
#include "objmgr/tracecategories.h"

namespace {

// Destroys the objects that the group has now, and perhaps some that their destructors make. Returns false
// when it had none.
bool destroy_listed(COB_THIS* session, std::uint32_t id) {
    // The table may grow meanwhile, so the slot is looked up anew each time.
    auto slot = [session, id]() -> ob_group_slot& { return session->group_table[id]; };
    if (!slot().live_instances) return false;
    for (std::uint32_t i = 0, count = slot().instances.count; i < count && i < slot().instances.count; ++i)
        if (OB_OBJECT* object = slot().instance(i)) object->end_unheld(0);
    return true;
}

// Destructors may make objects, whose destructors may do so again. Objects that are left after some rounds
// are freed without running their destructors.
template <typename Round>
void destroy_in_rounds(COB_THIS* session, Round destroy_some) {
    constexpr int rounds = 4;
    for (int i = 0; i < rounds; ++i)
        if (!destroy_some()) return;
    FN_RTDATA* data = session->rtdata;
    if (data) ++data->skips_destructors;
    destroy_some();
    if (data) --data->skips_destructors;
}

}  // namespace

void objmgr::destroy_instances(COB_THIS* session, bool of_locked_groups) {
    free_spares(session);
    destroy_in_rounds(session, [=] {
        bool found = false;
        for (std::uint32_t id = session->group_table_size; id-- > 0;)
            if (of_locked_groups || session->group_table[id].lock_state == lock_none)
                found |= destroy_listed(session, id);
        return found;
    });
}

void ob_destroy_group_instances(COB_THIS* session, ob_group* group) {
    std::uint16_t id = group->id;
    if (id >= session->group_table_size || !session->group_table[id].entry_name) return;
    objmgr::free_spares(session);
    destroy_in_rounds(session, [=] { return destroy_listed(session, id); });
    objmgr::free_spares(session);
    ob_group_slot& slot = session->group_table[id];
    shr_heap_free(session->heap, shr_array_detach(&slot.instances, nullptr));
    slot.free_instance = nullptr;
    slot.live_instances = 0;
    slot.collection_mark = 0;
}

void ob_remove_group(COB_THIS* session, ob_group* group) {
    trace_line(session, trace::loader, "*** Removing Group : %s OBTHIS : %x\n", group->entry_name,
               trace_address(session));
    ob_destroy_group_instances(session, group);
    objmgr::leave_group(session, group->id);
}

void ob_restore_group(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_restore_group");
    ob_group_slot* slot = objmgr::slot_of(session, group_id);
    if (!slot || !slot->reference || !slot->reference->group) return;
    trace_line(session, trace::groups, "Group : %s\n", slot->entry_name);
    // Edits that ob_restore_working_group has brought back are given up here, so the loader needn't keep the
    // group any more.
    if (slot->lock_state != lock_kept) slot->reference->retention = lock_none;
    ob_remove_group(session, slot->reference->group);
}

void ob_del_instance_image_ptrs(COB_THIS* session, ob_group* group) {
    shr::trace_scope trace(session ? session->trace : nullptr, trace::general, "ob_del_instance_image_ptrs");
    if (!session) return;
    for (ob_class_entry* record : *group->types->descriptors) {
        if (!record->header->is_in_use() || !record->ext || !record->instance_image) continue;
        for (std::uint32_t field = 0; field < record->ext->image_length; ++field) {
            value_record& value = record->instance_image[field];
            if (value.kind() != storage_kind::heap || !value.bits) continue;
            ot_free_val_ptr(session, &value);
            value.bits = 0;
        }
    }
}

void ob_del_group_structure(COB_THIS* session, ob_group* group) {
    if (session) {
        trace_line(session, trace::loader, "Delete Group: %s (0x%08x) ObThis: 0x%08x ID: %d\n",
                   group->entry_name, trace_address(group), trace_address(session), std::uint32_t{group->id});
    }
    if (group->native_classes) extension::release_native_classes(group);
    engine::release_bound_entries(group);
    if (group->types) ob_del_instance_image_ptrs(session, group);
    if (ob_group_properties* properties = group->properties; properties && properties != no_property_list)
        ob_free_group_property_list(properties);
    if (group->extra_blocks) {
        for (void* block = shr_list_first(group->extra_blocks); block;
             block = shr_list_next(group->extra_blocks))
            shr_heap_free(objmgr::group_heap(), block);
        shr_list_destroy(group->extra_blocks);
    }
    shr_subpool_free(objmgr::group_heap(), group->subpool);
}
