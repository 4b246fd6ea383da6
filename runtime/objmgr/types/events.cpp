// Events of a class: declaring them, and finding them in order to raise them.
#include <optional>
#include <string>
#include <vector>

#include "objmgr/linker.h"
#include "objmgr/systemevents.h"
#include "routineplace.h"
#include "tables/create.h"
#include "types/declared.h"

using namespace objmgr;

namespace {

constexpr std::uint16_t declared_by_tools = 2;  // a declaration kind

// Returns the record of a class; null when the place's group only refers to it.
ob_class_entry* declared_class(const class_place& place) {
    ob_class_entry* record = place.record();
    return record && record->ext ? record : nullptr;
}

ob_class_entry* resolved_class(COB_THIS* session, class_place& place) {
    return resolve(session, place) == 1 ? declared_class(place) : nullptr;
}

// The event as the class has it, inherited or not. The place is resolved on the way.
slot_routine find_event(COB_THIS* session, class_place& place, const char16_t* name, std::uint16_t* slot) {
    *slot = no_index;
    ob_class_entry* record = resolved_class(session, place);
    slot_routine event;
    if (record)
        find_routine_named(session, place.group, record, without_mark(name),
                           [&](std::uint16_t found, const slot_routine& routine) {
                               if (!routine.prototype().is_event()) return false;
                               *slot = found;
                               event = routine;
                               return true;
                           });
    return event;
}

bool is_given(const char16_t* text) { return text && *text; }

// Returns the arguments of a system event, which always returns a long.
std::vector<ob_prototype_argument> system_arguments(COB_THIS* session, ob_group* group, std::uint32_t token) {
    std::uint32_t count = 0, flags;
    std::uint16_t type;
    const char16_t* name;
    FN_LookupEventDecl(token, &count, &type, &flags, &name, -1);
    std::vector<ob_prototype_argument> arguments;
    for (std::uint32_t i = 0; i < count; ++i) {
        FN_LookupEventDecl(token, &count, &type, &flags, &name, static_cast<std::int32_t>(i));
        std::uint32_t offset = add_text(session, group->types->name_pool, name);
        auto mode = static_cast<std::uint16_t>((flags & 1 ? pass_reference : pass_value) << 1);
        arguments.push_back({offset, 0, type, mode});
    }
    return arguments;
}

std::uint16_t find_type(COB_THIS* session, ob_group* group, const char16_t* name) {
    constexpr std::uint16_t as_type = 2;  // level of a reference to a class
    std::uint16_t simple = ot_type_srch(name);
    std::uint32_t status;
    return simple != no_index ? simple : ob_get_local_class(session, group, name, as_type, &status);
}

// Arguments as tools tell them: by names of types; names, pass modes and flags of arrays may be missing.
struct named_arguments {
    std::uint32_t count;
    const std::uint16_t* modes;
    const char16_t* const* types;
    const char16_t* const* names;
    const std::uint16_t* arrays;
};

// None when the group doesn't know a type or has no room for a name.
std::optional<std::vector<ob_prototype_argument>> made_arguments(COB_THIS* session, ob_group* group,
                                                                 const named_arguments& given) {
    std::vector<ob_prototype_argument> made;
    for (std::uint32_t i = 0; i < given.count; ++i) {
        std::uint32_t name = no_offset;
        if (given.names && given.names[i]) {
            std::u16string lower = given.names[i];
            shr_text_lower(lower.data());
            name = add_text(session, group->types->name_pool, lower.c_str());
            if (name == no_offset) return std::nullopt;
        }
        const std::uint16_t type = find_type(session, group, given.types[i]);
        if (type == no_class) return std::nullopt;
        const bool is_array = given.arrays && given.arrays[i];
        const int mode = given.modes ? given.modes[i] & 3 : pass_value;
        made.push_back({name, 0, type, static_cast<std::uint16_t>(is_array | mode << 1)});
    }
    return made;
}

}  // namespace

ob_index ob_new_event(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                      const char16_t* system_event, const char16_t* return_type, std::uint32_t count,
                      const std::uint16_t* modes, const char16_t* const* types, const char16_t* const* names,
                      const std::uint16_t* arrays, std::uint32_t external) {
    class_place place = place_of(session, handle);
    ob_class_entry* record = resolved_class(session, place);
    if (!record) return no_index;
    std::uint32_t token = is_given(system_event) ? FN_SysEvtSrch(system_event) : no_index;
    if (token == no_system_event) return no_index;
    ob_prototype_declaration declaration{name, true, type_long};
    std::optional<std::vector<ob_prototype_argument>> arguments;
    if (token != no_index && !return_type && count == 0) {
        arguments = system_arguments(session, place.group, token);
    } else {
        arguments = made_arguments(session, place.group, {count, modes, types, names, arrays});
        declaration.return_type =
            is_given(return_type) ? find_type(session, place.group, return_type) : std::uint16_t{type_void};
        if (!arguments || declaration.return_type == no_class) return no_index;
    }
    declaration.arguments = arguments->data();
    declaration.argument_count = static_cast<std::uint32_t>(arguments->size());
    declaration.declaration_kind = declared_by_tools;
    declaration.declared = true;
    declaration.token = static_cast<std::uint16_t>(token);
    std::uint32_t status;
    ob_index made = ob_type_proto_add(session, place.group, place.id, &declaration, &status);
    if (made >= record->ext->prototype_count || status == proto_refused) return no_index;
    ob_prototype& event = record->prototypes[made];
    set_flag(event.flags, ob_prototype::external_event, external);
    return event.slot;
}

ob_flag ob_delete_event(COB_THIS* session, ob_class_hndl handle, const char16_t* name) {
    class_place place = place_of(session, handle);
    ob_class_entry* record = resolved_class(session, place);
    ob_index index = record ? find_own_event(session, place.group, record, name) : no_index;
    if (index == no_index) return 0;
    ob_delete_routine(session, place.handle(), record->prototypes[index].slot);
    // If the event overrides one of an ancestor, its prototype has gone with the script.
    index = find_own_event(session, place.group, record, name);
    return index == no_index || ob_type_proto_delete(session, place.group, place.id, index);
}

ob_index ob_get_event_token_id(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                               std::uint16_t* slot) {
    class_place place = place_of(session, handle);
    slot_routine event = find_event(session, place, name, slot);
    return event ? event.prototype().token : no_index;
}

ob_index ob_get_event_id_from_token(COB_THIS* session, ob_class_hndl handle, std::uint16_t token) {
    class_place place = place_of(session, handle);
    const ob_class_entry* record = resolved_class(session, place);
    if (!record) return no_index;
    const ob_event_item* first = record->event_table;
    const ob_event_item* end = first + record->ext->event_table_count;
    const ob_event_item* found =
        std::lower_bound(first, end, token,
                         [](const ob_event_item& item, std::uint16_t wanted) { return item.token < wanted; });
    return found != end && found->token == token ? found->slot : no_index;
}

ob_index ob_find_first_event(COB_THIS* session, ob_class_hndl* handle, const char16_t* name) {
    class_place place = place_of(session, *handle);
    std::uint16_t slot;
    if (find_event(session, place, name, &slot)) *handle = introducing_class(session, place, slot).handle();
    return slot;
}

ob_index ob_type_event_script_srch(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                   const char16_t* name, std::uint32_t* found) {
    class_place place{*group, *class_id};
    std::uint16_t slot;
    slot_routine event = find_event(session, place, name, &slot);
    *found = static_cast<bool>(place);
    // Events that are only declared have no routine.
    while (event && event.prototype().module_index == no_index)
        event = routine_at(session, ancestor_of(session, event.place), slot);
    if (!event) return no_index;
    *group = event.place.group;
    *class_id = event.place.id;
    return event.prototype().module_index;
}

const char16_t* ob_event_module_name(COB_THIS*, ob_group*, ob_class_entry* record,
                                     std::uint16_t module_index) {
    const ob_lookup_entry* entry = record->prototype_names.entry(module_index);
    return entry ? without_mark(record->prototype_names.name(*entry)) : nullptr;
}

ob_flag ob_has_events(COB_THIS* session, ob_class_hndl handle) {
    const ob_class_entry* record = declared_class(place_of(session, handle));
    return record && record->ext->declared_event_count > 0;
}

ob_flag ob_has_scripts(COB_THIS* session, ob_class_hndl handle) {
    constexpr std::uint32_t first_slot = 2;  // those before run when an object is made and destroyed
    class_place place = place_of(session, handle);
    ob_class_entry* record = declared_class(place);
    if (!record || record->ext->event_count == 0 || !record->vtable) return 0;
    for (std::uint32_t slot = first_slot; slot < record->ext->vtable_count; ++slot) {
        const ob_vtable_entry& entry = record->vtable[slot];
        if (entry.routine_id == no_index || entry.group_id != place.group->id || entry.class_id != place.id)
            continue;
        std::uint32_t inherited;
        const ob_routine* routine = ob_fetch_routine(record, entry.routine_id, &inherited);
        if (routine && routine->source_length > 0) return 1;
    }
    return 0;
}

ob_index ob_get_routid_from_vtable_id(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    const ob_class_entry* record = declared_class(place_of(session, handle));
    return record && record->vtable && slot < record->ext->vtable_count ? record->vtable[slot].routine_id
                                                                        : no_index;
}
