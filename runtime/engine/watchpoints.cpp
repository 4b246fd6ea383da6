// Watchpoints: variables that the debugger compares with what they held when it last looked.
//
// A watchpoint on an item finds it through the array's variable each time, since the array may be another one
// by then.
#include <atomic>

#include "objmgr/arrays.h"
#include "objmgr/objects.h"
#include "stepping.h"
#include "values/convert.h"

namespace {

using namespace engine;

// rt_create_watchpoint sets the flag and the object together, so a null object later means that
// the registered instance reference has been cleared.
bool is_gone(const rt_watchpoint& watchpoint) { return watchpoint.is_object_watch && !watchpoint.object; }

// Returns null when the variable holds no array or the item lies past its present size. In an
// array of 3 items, item 2 is the last one found.
value_record* item_of(const rt_watchpoint& watchpoint) {
    auto* array = watchpoint.array->is_array() ? watchpoint.array->pointer<ob_array>() : nullptr;
    return array && watchpoint.item < array->size() ? array_item(array, watchpoint.item) : nullptr;
}

// Whether the value is saved with a copy of its cell. Arrays and objects are not copied.
bool has_cell(const value_record& value) {
    return value.kind() == storage_kind::heap && !value.is_array() && !is_class_type(value.type);
}

void save(COB_THIS* session, rt_watchpoint& watchpoint) {
    // The assignment alone would share the heap cell with the variable, and a change inside the
    // cell would then show on both sides and go unseen. The duplicate made below belongs to the
    // watchpoint until forget() frees it.
    watchpoint.saved = *watchpoint.value;
    watchpoint.saved.flags &= ~value_flag::reference_mode;
    if (has_cell(watchpoint.saved) && !watchpoint.saved.is_null())
        ot_dup_heap_cell(session, &watchpoint.saved);
}

void forget(COB_THIS* session, rt_watchpoint& watchpoint) {
    if (has_cell(watchpoint.saved)) ot_free_val_ptr(session, &watchpoint.saved);
}

// An array or object changes when another takes its place.
bool has_changed(COB_THIS* session, const rt_watchpoint& watchpoint) {
    constexpr std::uint16_t state = value_flag::null | value_flag::array;
    const value_record &now = *watchpoint.value, &then = watchpoint.saved;
    // The exclusive or leaves the flags that differ, of which only null and array count. A
    // variable that goes from null to 5 has changed by this test alone.
    if (now.type != then.type || (now.flags ^ then.flags) & state) return true;
    if (now.is_array() || is_class_type(now.type)) return now.bits != then.bits;
    // Both sides have the same null state here, so two nulls are equal and the comparison gets two
    // real values.
    return !now.is_null() && !ot_is_value_eq(session, &now, &then);
}

// Returns the first match in the order of creation. The condition may change the watchpoint it
// gets, which find_changed_watchpoint uses to refresh the place of an item.
template <typename Condition>
rt_watchpoint* find(COB_THIS* session, Condition condition) {
    if (!session->debugger) return nullptr;
    for (auto& each : session->debugger->watchpoints)
        if (condition(*each)) return each.get();
    return nullptr;
}

// Tells the environment that a watchpoint ends, and deletes it, unless the environment has done so.
void end(COB_THIS* session, rt_watchpoint* watchpoint) {
    rt_debugger* debugger = session->debugger;
    if (debugger->callbacks.watch_ends)
        debugger->callbacks.watch_ends(watchpoint, debugger->context, watchpoint);
    // Compares addresses only, since the callback may already have deleted the watchpoint.
    if (find(session, [=](const rt_watchpoint& each) { return &each == watchpoint; }))
        rt_delete_watchpoint(session, watchpoint);
}

}  // namespace

// Ends the watchpoints of vanished objects before any value is read, as their places went with the
// objects. The search starts anew after each, because ending one alters the list. Only one change
// is reported per call: if two variables have changed, the next call finds the second.
rt_watchpoint* engine::find_changed_watchpoint(COB_THIS* session) {
    while (rt_watchpoint* gone = find(session, is_gone)) end(session, gone);
    rt_watchpoint* changed = find(session, [=](rt_watchpoint& each) {
        if (each.array) each.value = item_of(each);
        return each.value && has_changed(session, each);
    });
    if (changed) {
        // The old copy is freed before save() overwrites its record. The present value then
        // becomes the one to compare with, so the same change isn't reported twice.
        forget(session, *changed);
        save(session, *changed);
    }
    return changed;
}

// Ends the local watchpoints at this depth and deeper; level 0 marks those that aren't tied to a
// routine. With watchpoints at levels 0, 2 and 3, a call with level 2 ends the last two.
void engine::end_local_watchpoints(COB_THIS* session, std::int32_t level) {
    auto is_of_routine = [=](const rt_watchpoint& each) { return each.level && each.level >= level; };
    while (rt_watchpoint* ended = find(session, is_of_routine)) end(session, ended);
}

rt_watchpoint* rt_create_watchpoint(COB_THIS* session, const OB_VARINFO* variable, std::uint32_t kind,
                                    std::uint32_t, std::uint32_t id) {
    static std::atomic<std::uint32_t> last_id{0};
    bool of_object = variable->flags & variable_flag::of_object && variable->owner;
    if (!session->debugger || variable->flags & variable_flag::unusable || !variable->place ||
        (of_object && variable->flags & variable_flag::not_watchable))
        return nullptr;
    auto watchpoint = std::make_unique<rt_watchpoint>();
    watchpoint->value = variable->place;
    if (variable->is_array_item) {
        watchpoint->array = variable->place;
        watchpoint->item = static_cast<std::uint32_t>(variable->array_item);
        watchpoint->value = item_of(*watchpoint);
    }
    if (!watchpoint->value) return nullptr;
    save(session, *watchpoint);
    watchpoint->is_object_watch = of_object;
    if (of_object) {
        watchpoint->object = static_cast<OB_OBJECT*>(variable->owner);
        // Registers the address of the pointer inside the watchpoint. It stays valid when the list
        // grows, since the list holds the watchpoints by pointer.
        ob_insert_instance_ref(session, watchpoint->object, &watchpoint->object);
    } else if (kind == watch_local) {
        watchpoint->level = session->nesting_depth;
    }
    // An id of 0 asks for a new one, counted from 1 across all sessions.
    watchpoint->id = id ? id : ++last_id;
    return session->debugger->watchpoints.emplace_back(std::move(watchpoint)).get();
}

// Erasing the list entry destroys the watchpoint, so its copy and its instance reference have to
// be given up first.
void rt_delete_watchpoint(COB_THIS* session, rt_watchpoint* watchpoint) {
    forget(session, *watchpoint);
    if (watchpoint->object) ob_clear_instance_ref(session, &watchpoint->object);
    std::erase_if(session->debugger->watchpoints, [=](const auto& each) { return each.get() == watchpoint; });
}

rt_watchpoint* rt_find_watchpoint_for_watchid(COB_THIS* session, std::uint32_t id) {
    return find(session, [=](const rt_watchpoint& each) { return each.id == id; });
}

rt_watchpoint* rt_find_watchpoint_by_address(COB_THIS* session, const value_record* value) {
    return find(session, [=](const rt_watchpoint& each) { return each.value == value; });
}
