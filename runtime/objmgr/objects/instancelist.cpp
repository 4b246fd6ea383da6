#include "instancelist.h"

#include "groups/groups.h"
#include "objectparts.h"
#include "objmgr/lifetimes.h"
#include "objmgr/tracecategories.h"

namespace {

constexpr std::uint32_t first_capacity = 20;
constexpr std::uint32_t no_slot = 0xFFFFFFFF;

void*& element(const ob_group_slot& slot, std::uint32_t index) {
    return reinterpret_cast<void**>(slot.instances.items)[index];
}

bool may_be_in_ring(const OB_OBJECT* object) {
    return object->runtime_class && object->runtime_class->holds == OB_RUNTIME_CLASS::contents::anything;
}

void trace_list(COB_THIS* session, const char* format, const OB_OBJECT* object, const ob_group* group) {
    if (!trace_active(session)) return;
    trace_line(session, trace::instances, format, std::uint32_t{group->id}, group->name(),
               trace_address(object));
}

}  // namespace

bool objmgr::join_instance_list(COB_THIS* session, OB_OBJECT* object, const ob_group* group,
                                std::uint32_t& list_slot) {
    ob_group_slot* slot = slot_of(session, group->id);
    if (!slot) return true;
    if (void** free = slot->free_instance) {
        slot->free_instance = static_cast<void**>(*free);
        *free = object;
        list_slot = static_cast<std::uint32_t>(free - reinterpret_cast<void**>(slot->instances.items));
    } else {
        if (!slot->instances.items)
            shr_array_init(&slot->instances, session->heap, first_capacity, sizeof object,
                           session->list_subpool);
        if (!shr_array_append(&slot->instances, &object)) return false;
        list_slot = slot->instances.count - 1;
        if (list_slot >= session->lifetimes->crowd && may_be_in_ring(object))
            session->lifetimes->is_crowded = 1;
    }
    ++slot->live_instances;
    trace_list(session, "Adding object to group %d '%s' instlist: %#08lX\n", object, group);
    return true;
}

void objmgr::leave_instance_list(COB_THIS* session, OB_OBJECT* object, const ob_group* group,
                                 std::uint32_t& list_slot) {
    std::uint32_t index = std::exchange(list_slot, no_slot);
    if (index == no_slot) return;
    ob_group_slot& slot = session->group_table[group->id];
    void*& freed = element(slot, index);
    freed = slot.free_instance;
    slot.free_instance = &freed;
    --slot.live_instances;
    trace_list(session, "Removing object from group %d '%s' instlist: %#08lX\n", object, group);
}
