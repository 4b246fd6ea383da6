// Garbage collection: ends the objects that nothing else refers to, then unloads the groups that nothing
// needs.
//
// It looks at loaded groups alone and never loads one. Ending objects runs their destructor events, which may
// make objects, load groups and let the group table grow; so tables and lists are read anew after each.
#include "collection.h"

#include "groups/groups.h"
#include "groups/sessiongroups.h"
#include "objectparts.h"
#include "objectsbeingmade.h"
#include "objmgr/activities.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/lifetimes.h"
#include "objmgr/loader.h"
#include "objmgr/requestqueue.h"
#include "objmgr/tracecategories.h"
#include "spareobjects.h"
#include "win/ticks.h"

namespace {

ob_group* loaded_group(COB_THIS* session, std::uint32_t id) {
    ob_group_slot* slot = objmgr::slot_of(session, id);
    return slot && slot->reference ? slot->reference->group.load() : nullptr;
}

template <typename Call>
void for_each_group(COB_THIS* session, Call&& call) {
    for (std::uint32_t id = 0; id < session->group_table_size; ++id)
        if (ob_group* group = loaded_group(session, id)) call(group);
}

template <typename Call>
void for_each_instance(COB_THIS* session, const ob_group* group, Call&& call) {
    std::uint16_t id = group->id;
    for (std::uint32_t i = 0;; ++i) {
        const ob_group_slot* slot = objmgr::slot_of(session, id);
        if (!slot || !slot->live_instances || i >= slot->instances.count) return;
        if (OB_OBJECT* object = slot->instance(i)) call(static_cast<OB_OBJECT_SYSTEM*>(object));
    }
}

void trace_object(COB_THIS* session, std::uint32_t category, const char* format, OB_OBJECT* object) {
    if (trace_active(session))
        trace_line(session, category, format, trace_address(object), objmgr::class_name_of(object));
}

void trace_group(COB_THIS* session, const ob_group* group) {
    if (!trace_active(session)) return;
    trace_line(session, trace::marking, "For Group: %s\n",
               group->entry_name ? group->entry_name : group->name());
}

// Whether the calls of the session still need the object.
bool is_used(COB_THIS* session, OB_OBJECT* object) {
    return !object->is_unused() || ob_is_instance_held(session, object);
}

bool needs_its_group(COB_THIS* session, ob_group* group) {
    const ob_group_slot& slot = session->group_table[group->id];
    const ob_looksym* variables = slot.shared_variables;
    if (slot.lock_state != lock_none || !variables || (variables->names && variables->names->count))
        return true;
    ob_class_id main_class = ob_type_reference(session, group, group->name());
    return obIsClassAutoinstantiate(session, class_handle(group->id, main_class));
}

// Marks the groups whose code runs, and those that the session works with.
void mark_working_groups(COB_THIS* session) {
    auto mark = [session](std::uint32_t id) {
        if (ob_group* group = loaded_group(session, id)) ob_mark_group_referenced(session, group);
    };
    for (const ob_routine_instance* each = session->call_stack_list; each; each = each->below)
        mark(each->group_id);
    for (const ob_creation* each = session->lifetimes->creations; each; each = each->outer)
        mark(each->caller_group_id);
    if (session->current_group) mark(session->current_group->id);
    if (session->system_typedef_group) mark(session->system_typedef_group->id);
    if (!session->groups->outer) return;
    shr_list_for_each(
        session->groups->outer,
        [](void* element, void* context) {
            auto* owner = static_cast<COB_THIS*>(context);
            auto id = static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(element) - 1);
            if (ob_group* group = loaded_group(owner, id)) ob_mark_group_referenced(owner, group);
            return true;
        },
        session);
}

void mark(COB_THIS* session) {
    for (std::uint32_t id = 0; id < session->group_table_size; ++id)
        session->group_table[id].collection_mark = 0;
    mark_working_groups(session);
    ob_mark_object_references_in_stacks(session);
    if (session->extension_session) ob_mark_extension_session_references(session);
    for_each_group(session, [session](ob_group* group) {
        if (needs_its_group(session, group)) ob_mark_group_referenced(session, group);
        ob_mark_used_group_instances(session, group);
    });
    if (session->request_queue) session->request_queue->markQueuedObjects();
}

void remove_unused_groups(COB_THIS* session) {
    for_each_group(session, [session](ob_group* group) {
        if (session->group_table[group->id].collection_mark) return;
        trace_line(session, trace::release, "Collecting unused group: %s\n", group->entry_name);
        ob_remove_group(session, group);
    });
}

// Whether the symbol is a class or function of another group that was looked up.
bool leads_on(const ob_glbsym_entry& symbol) {
    constexpr std::uint16_t declared_here = 0x18;
    if (symbol.bits() & declared_here || !symbol.is_resolved()) return false;
    return symbol.kind() == glbsym_function || (symbol.kind() == glbsym_class && symbol.level() == 0);
}

template <typename Call>
void for_each_object(COB_THIS* session, Call&& call) {
    for_each_group(session, [&](ob_group* group) { for_each_instance(session, group, call); });
}

// For tests: finds code that writes an object to a stack slot, or drops it, without counting.
void check_stack_counts(COB_THIS* session) {
    for_each_object(session, [](OB_OBJECT_SYSTEM* object) { object->used = 0; });
    objmgr::for_each_slot(session, [](expr_stack_slot& slot) {
        auto* object = static_cast<OB_OBJECT_SYSTEM*>(slot.value.pointer<OB_OBJECT>());
        if (object && objmgr::names(slot, object)) ++object->used;
        return true;
    });
    for_each_object(session, [](OB_OBJECT_SYSTEM* object) {
        if (object->used != object->on_stack.variables + object->on_stack.operands)
            shr_internal_error("Objects on the stacks are not counted right", "collection", __LINE__);
    });
}

bool ends_plainly(COB_THIS* session, const OB_OBJECT* object) {
    return typeid(*object) == typeid(OB_OBJECT_LOCAL) &&
           objmgr::has_plain_end(session, static_cast<const OB_OBJECT_LOCAL*>(object));
}

}  // namespace

// Ends objects that only refer to each other, but none if a script could notice the end of one. The more
// objects remain, the more must be made before the next call, so each new object adds little cost.
void objmgr::collect_rings(COB_THIS* session) {
    session->lifetimes->is_crowded = 0;
    if (!session->runtime_flag || session->gc_running) return;
    session->gc_running = 1;
    for_each_object(session, [](OB_OBJECT_SYSTEM* object) { object->clearMark(); });
    mark(session);
    std::uint32_t staying = 0;
    bool is_unseen = true;
    for_each_object(session, [&](OB_OBJECT_SYSTEM* object) {
        if (object->isMarkedUsed())
            ++staying;
        else
            is_unseen = is_unseen && ends_plainly(session, object);
    });
    session->gc_running = collection_sweeps;
    if (is_unseen)
        ob_sweep_allgroup_instances(session);
    else
        staying = session->lifetimes->crowd;
    session->gc_running = 0;
    session->lifetimes->crowd = std::max(session->lifetimes->crowd, staying * 4);
}

std::uint32_t ob_run_garbage_collection(COB_THIS* session, std::uint32_t forced) {
    if (!session->runtime_flag || session->gc_running) return 0;
    if (!forced && session->lifetimes->collection_interval >=
                       win::recent_tick_count() - session->lifetimes->last_collection)
        return 0;
    objmgr::free_spares(session);
    session->gc_running = 1;
    tell_activity(session, activity::garbage_collect, moment::entry);
    if (session->lifetimes->collect_always) check_stack_counts(session);
    {
        shr::trace_scope trace(session->trace, trace::release, "ob_run_garbage_collection");
        for_each_group(session,
                       [session](ob_group* group) { ob_mark_group_instances_as_unused(session, group); });
        mark(session);
        session->gc_running = collection_sweeps;
        ob_sweep_allgroup_instances(session);
        remove_unused_groups(session);
    }
    tell_activity(session, activity::garbage_collect, moment::exit);
    session->gc_running = 0;
    session->lifetimes->last_collection = win::recent_tick_count();
    return 0;
}

void ob_mark_group_instances_as_unused(COB_THIS* session, ob_group* group) {
    trace_group(session, group);
    for_each_instance(session, group, [session](OB_OBJECT_SYSTEM* object) {
        object->clearMark();
        if (is_used(session, object)) return;
        trace_object(session, trace::release, "Collecting unreferenced instance: %#08lX of class %s\n",
                     object);
        object->end_unheld(0);
    });
}

void ob_mark_used_group_instances(COB_THIS* session, ob_group* group) {
    trace_group(session, group);
    for_each_instance(session, group, [session](OB_OBJECT_SYSTEM* object) {
        trace_object(session, trace::marking, "Checking object for external references: %#08lX of class %s\n",
                     object);
        if (object->isMarkedUsed()) return;
        // An object without holders is about to end, and needs what it refers to until then.
        if (object->is_unused() || object->on_stack.variables || ob_is_instance_held(session, object))
            object->markUsed();
        else
            object->markIfExternallyReferenced();
    });
    trace_line(session, trace::marking, "Marking shared variables\n");
    const ob_looksym* variables = session->group_table[group->id].shared_variables;
    for (std::uint32_t i = 0; variables && variables->names && i < variables->names->count; ++i) {
        ob_lookup_entry& entry = variables->names->entries[i];
        if (entry.is_declared() && entry.reference_kind() == 0)
            ob_mark_value_references(session, &entry.value);
    }
}

void ob_sweep_unused_group_instances(COB_THIS* session, ob_group* group) {
    trace_group(session, group);
    for_each_instance(session, group, [session](OB_OBJECT_SYSTEM* object) {
        if (object->isMarkedUsed()) return;
        trace_object(session, trace::release, "Collecting unused instance: %#08lX of class %s\n", object);
        object->end_unheld(0);
    });
}

void ob_sweep_allgroup_instances(COB_THIS* session) {
    for_each_group(session, [session](ob_group* group) { ob_sweep_unused_group_instances(session, group); });
}

// Marks a group and all that it refers to, also through others. Groups to be searched are chained by slots.
void ob_mark_group_referenced(COB_THIS* session, ob_group* group) {
    constexpr std::uint32_t marked = 1, waiting = 2;
    if (group->id >= session->group_table_size || session->group_table[group->id].collection_mark) return;
    session->group_table[group->id].collection_mark = waiting;
    std::uint32_t next = group->id, last = group->id;
    session->group_table[next].next_marked = no_index;
    while (next != no_index) {
        ob_group_slot& slot = session->group_table[next];
        slot.collection_mark = marked;
        ob_group* from = loaded_group(session, next);
        for (std::uint32_t i = 0; from && i < from->symbols->count; ++i) {
            const ob_glbsym_entry* symbol = linked_symbol(session, from, i);
            if (!symbol || !leads_on(*symbol) || !loaded_group(session, symbol->group_id)) continue;
            ob_group_slot& other = session->group_table[symbol->group_id];
            if (other.collection_mark) continue;
            other.collection_mark = waiting;
            other.next_marked = no_index;
            session->group_table[last].next_marked = symbol->group_id;
            last = symbol->group_id;
        }
        next = slot.next_marked;
    }
}
