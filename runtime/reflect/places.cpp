/*
 * Turns the numbers that definitions keep for classes, routines and variables back into pointers
 * to the loaded records. The lookups build on one another: an argument or local variable needs its
 * routine, a routine its owner class, and a class its group. A lookup that fails gives an empty
 * result, which the next one tests and passes on, so a caller need only test the last one. Nothing
 * is cached here.
 */
#include "places.h"

#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"

namespace reflection {

namespace {

// The test of the routine must come first, because the prototype is null in an empty one.
found_variable find_argument(const found_routine& routine, std::uint16_t index) {
    if (!routine || index >= routine.prototype->argument_count()) return {};
    ob_group* group = routine.owner.group;
    const ob_prototype_argument* argument = objmgr::arguments_of(group, *routine.prototype) + index;
    // A nameless argument gets an empty text, not null: found_variable counts as found only while
    // its name is not null.
    const char16_t* const name =
        argument->name == no_offset ? u"" : group->types->name_pool->text(argument->name);
    found_variable found{group, name, argument->type, argument->is_array()};
    found.bounds = objmgr::bounds_of(group, *argument);
    found.argument = argument;
    return found;
}

found_variable find_entry(ob_group* group, const ob_looksym& table, std::uint16_t index) {
    const ob_lookup_entry* entry = table.entry(index);
    if (!entry || !entry->is_declared()) return {};
    found_variable found{group, table.name(*entry), entry->value.type, entry->value.is_array()};
    if (found.is_array && entry->data_offset != no_offset)
        found.bounds = reinterpret_cast<const ob_arraydef*>(table.pool->item(entry->data_offset));
    found.entry = entry;
    return found;
}

}  // namespace

found_class find_class(COB_THIS* runtime, described_type type) {
    if (type.is_none() || !is_class_type(type.type)) return {};
    // System classes are looked up in the system group, whatever group the number came with.
    ob_group* group =
        is_system_class(type.type) ? runtime->system_typedef_group : find_group(runtime, type.group_id);
    ob_class_entry* record = group ? ob_get_class_entry(runtime, &group, type.type) : nullptr;
    // A record without ext counts as not found, so ancestor() and enclosing() can read ext without
    // a test of their own.
    return record && record->ext ? found_class{group, record} : found_class{};
}

found_class found_class::ancestor(COB_THIS* runtime) const {
    return find_class(runtime, {group->id, record->ext->ancestor});
}
found_class found_class::enclosing(COB_THIS* runtime) const {
    return find_class(runtime, {group->id, record->ext->outer_class});
}

ob_routine* found_routine::script() const {
    std::uint32_t inherited;
    // Only a routine whose header has state 1 is given as a script; for another state the result
    // is null, as for a prototype without a routine number.
    ob_routine* found = prototype->routine_id == no_index
                            ? nullptr
                            : ob_fetch_routine(owner.record, prototype->routine_id, &inherited);
    return found && found->header->state == 1 ? found : nullptr;
}

found_routine find_routine(COB_THIS* runtime, const described_routine& routine) {
    found_class owner = find_class(runtime, routine.owner);
    if (!owner || routine.prototype >= owner.record->ext->prototype_count) return {};
    return {owner, owner.record->prototypes + routine.prototype};
}

bool found_variable::is_bounded() const { return bounds && bounds->kind() != 0; }

found_variable find_variable(COB_THIS* runtime, const described_variable& variable) {
    switch (variable.kind) {
        case OV_ARGUMENT: return find_argument(find_routine(runtime, variable.routine), variable.index);
        case OV_LOCAL_VARIABLE: {
            found_routine routine = find_routine(runtime, variable.routine);
            const ob_routine* script = routine ? routine.script() : nullptr;
            if (!script) return {};
            found_variable found = find_entry(routine.owner.group, script->locals, variable.index);
            found.routine_pool = script->pool;
            return found;
        }
        case OV_INSTANCE_VARIABLE: {
            found_class owner = find_class(runtime, variable.routine.owner);
            return owner ? find_entry(owner.group, owner.record->fields, variable.index) : found_variable();
        }
        // Both kinds leave the switch for the lookup below, which uses only the group of the owner
        // and not its class.
        case OV_GLOBAL_VARIABLE:
        case OV_SHARED_VARIABLE: break;
    }
    ob_group* group = find_group(runtime, variable.routine.owner.group_id);
    return group ? find_entry(group, group->shared_variables, variable.index) : found_variable();
}

}  // namespace reflection
