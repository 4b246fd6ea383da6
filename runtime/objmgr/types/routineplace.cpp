#include "routineplace.h"

#include "tables/create.h"

namespace objmgr {

namespace {

ob_pool_index* index_slots(COB_THIS* session, ob_group* group, const ob_class_entry* record) {
    auto* names = create<ob_pool_index>(session, group->subpool);
    if (!names) return nullptr;
    bool complete = names->reserve(session->heap, group->subpool, record->ext->vtable_count);
    for (std::uint32_t slot = 0; complete && slot < record->ext->vtable_count; ++slot)
        if (slot_routine routine = routine_behind(session, record->vtable[slot])) {
            const char16_t* name = plain_name(routine.place.group, routine.prototype());
            complete = names->add(session->heap, group->subpool, hash_name(name), 0, slot);
        }
    if (complete) return names;
    names->free(session->heap);
    free_block(session, names);
    return nullptr;
}

}  // namespace

class_place introducing_class(COB_THIS* session, const class_place& place, std::uint16_t slot) {
    class_place highest = place;
    find_ancestor(session, place, [&](const class_place& ancestor) {
        const ob_class_entry* record = ancestor.record();
        if (!record || !record->ext || slot >= record->ext->vtable_count) return true;
        highest = ancestor;
        return false;
    });
    return highest;
}

const ob_pool_index* slot_names(COB_THIS* session, ob_group* group, ob_class_entry* record) {
    ob_pool_index* names = record->slot_names.load(std::memory_order_acquire);
    if (names || !record->vtable) return names;
    ob_pool_index* made = index_slots(session, group, record);
    if (!made || record->slot_names.compare_exchange_strong(names, made)) return made;
    made->free(session->heap);
    free_block(session, made);
    return names;
}

void forget_slot_names(COB_THIS* session, ob_class_entry* record) {
    ob_pool_index* names = record->slot_names.exchange(nullptr);
    if (!names) return;
    names->free(session->heap);
    free_block(session, names);
}

const ob_arraydef* bounds_of(const ob_group* group, const ob_prototype_argument& argument) {
    const ob_conpool* pool = group->types->name_pool;
    constexpr std::uint32_t head = offsetof(ob_arraydef, bounds);
    if (argument.bounds == 0 || !pool->holds(argument.bounds, head)) return nullptr;
    auto* definition = reinterpret_cast<const ob_arraydef*>(pool->item(argument.bounds));
    std::uint32_t size = head + definition->dimensions() * std::uint32_t{sizeof(ob_array_bound)};
    return definition->kind() != 0 && pool->holds(argument.bounds, size) ? definition : nullptr;
}

ob_index find_own_event(COB_THIS* session, const ob_group* group, ob_class_entry* record,
                        const char16_t* name) {
    name = without_mark(name);
    std::u16string marked = std::u16string(u"+") + name;
    ob_looksym* names = &record->prototype_names;
    ob_index module_index = ob_looksym_reference(session, names, marked.c_str());
    while (const ob_lookup_entry* entry = names->entry(module_index)) {
        ob_index prototype = entry->value.as_uint();
        if (prototype < record->ext->prototype_count &&
            record->prototypes[prototype].module_index == module_index)
            return prototype;
        module_index = objmgr::next_of_name(session, names, marked.c_str(), module_index);
    }
    // Events without a routine are not in the table of names.
    for (std::uint16_t i = 0; i < record->ext->prototype_count; ++i) {
        const ob_prototype& prototype = record->prototypes[i];
        if (prototype.is_event() && prototype.module_index == no_index &&
            same_name(plain_name(group, prototype), name))
            return i;
    }
    return no_index;
}

}  // namespace objmgr
