// Events of a class, for those who declare them and for those who raise them.
//
// An event is a prototype whose name is stored with "+" in front. It may be bound to a system event, whose
// token leads to the slot through the class's event table.
#include <string>
#include <vector>

#include "app.h"
#include "linker.h"
#include "routineplace.h"
#include "tables/create.h"
#include "types/declared.h"

using namespace objmgr;

namespace {

constexpr std::uint16_t declared_by_tools = 2;  // a declaration kind

// The record of a class that is declared in the group of the handle.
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

// What a system event is called with; it always returns a long.
std::vector<ob_prototype_argument> system_arguments(COB_THIS* session, ob_group* group, std::uint32_t token) {
    std::uint32_t count = 0, flags;
    std::uint16_t type;
    const char16_t* name;
    FN_LookupEventDecl(token, &count, &type, &flags, &name, -1);
    std::vector<ob_prototype_argument> arguments;
    for (std::uint32_t i = 0; i < count; ++i) {
        FN_LookupEventDecl(token, &count, &type, &flags, &name, static_cast<std::int32_t>(i));
        std::uint32_t offset = store_text(session, group->types->name_pool, name);
        auto mode = static_cast<std::uint16_t>((flags & 1 ? pass_reference : pass_value) << 1);
        arguments.push_back({offset, 0, type, mode});
    }
    return arguments;
}

void set_flag(std::uint16_t& flags, std::uint16_t flag, bool on) {
    flags = static_cast<std::uint16_t>(on ? flags | flag : flags & ~flag);
}

// Gives a declared event another name; its routine keeps its place among the names.
bool rename_event(COB_THIS* session, ob_group* group, ob_class_entry* record, ob_prototype& event,
                  const char16_t* name) {
    if (same_name(plain_name(group, event), without_mark(name))) return true;
    std::u16string marked = std::u16string(u"+") + without_mark(name);
    shr_text_lower(marked.data());
    std::uint32_t offset = store_text(session, group->types->name_pool, marked);
    if (offset == no_offset) return false;
    event.name = offset;
    if (event.module_index != no_index)
        ob_looksym_rename(session, &record->prototype_names, event.module_index, marked.c_str());
    return true;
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
    std::vector<ob_prototype_argument> system;
    shr::heap_owner<ob_prototype_argument> given;
    ob_prototype_declaration declaration{name, true, type_long};
    if (token != no_index && !return_type && count == 0) {
        system = system_arguments(session, place.group, token);
        declaration.arguments = system.data();
        count = static_cast<std::uint32_t>(system.size());
    } else {
        ob_prototype_argument* made;
        if (!ob_create_proto_args(session, place.handle(), return_type, count, modes, types, names, arrays,
                                  &declaration.return_type, &made))
            return no_index;
        given = {session->heap, made};
        declaration.arguments = made;
    }
    declaration.argument_count = count;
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

ob_flag ob_update_event(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot, const char16_t* name,
                        const char16_t* system_event, const char16_t* return_type, std::uint32_t count,
                        const std::uint16_t* modes, const char16_t* const* types,
                        const char16_t* const* names, const std::uint16_t* arrays, std::uint32_t external,
                        std::uint32_t throws_count, const char16_t* const* throws) {
    constexpr std::uint32_t most = 0xFF;
    class_place place = place_of(session, handle);
    ob_class_entry* record = resolved_class(session, place);
    slot_routine found = record ? routine_at(session, place, slot) : slot_routine();
    if (!found || found.place != place || count > most || throws_count > most) return 0;
    ob_prototype_argument* made;
    std::uint16_t type, *made_throws;
    if (!ob_create_proto_args(session, place.handle(), return_type, count, modes, types, names, arrays, &type,
                              &made))
        return 0;
    shr::heap_owner arguments(session->heap, made);
    if (!ob_create_proto_throws_list(session, place.handle(), throws_count, throws, &made_throws)) return 0;
    shr::heap_owner thrown(session->heap, made_throws);
    ob_conpool* prototypes = place.group->types->prototype_pool;
    std::uint32_t argument_place = count ? ob_add_const_data(session, prototypes, made, conpool_argument,
                                                             count, count * std::uint32_t{sizeof *made})
                                         : no_offset;
    std::uint32_t throws_place =
        throws_count ? ob_add_const_data(session, place.group->types->name_pool, made_throws, conpool_throws,
                                         throws_count, throws_count * std::uint32_t{sizeof(type)})
                     : no_offset;
    std::u16string signature;
    if (shr::heap_owner text(session->heap,
                             ob_build_proto_signature(session, place.group, name, type, made, count));
        text)
        signature = text.get();
    std::uint32_t signature_place = store_text(session, prototypes, signature);
    ob_prototype& event = found.prototype();
    if ((count && argument_place == no_offset) || (throws_count && throws_place == no_offset) ||
        signature.empty() || signature_place == no_offset ||
        !rename_event(session, place.group, record, event, name))
        return 0;
    event.token = is_given(system_event) ? static_cast<std::uint16_t>(FN_SysEvtSrch(system_event)) : no_index;
    event.return_type = type;
    event.arguments = argument_place;
    event.throws = throws_place;
    event.signature = signature_place;
    event.shape = static_cast<std::uint16_t>((event.shape & ~most) | count);
    event.flags = static_cast<std::uint16_t>((event.flags & most) | throws_count << 8);
    set_flag(event.flags, ob_prototype::external_event, external);
    return ob_build_proto_vtable(session, place.group, record);
}

ob_flag ob_delete_event(COB_THIS* session, ob_class_hndl handle, const char16_t* name) {
    class_place place = place_of(session, handle);
    ob_class_entry* record = resolved_class(session, place);
    ob_index index = record ? find_own_event(session, place.group, record, name) : no_index;
    if (index == no_index) return 0;
    ob_delete_routine(session, place.handle(), record->prototypes[index].slot);
    // An inherited one has gone with its script.
    index = find_own_event(session, place.group, record, name);
    return index == no_index || ob_type_proto_delete(session, place.group, place.id, index);
}

ob_flag ob_modify_event(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                        const char16_t* system_event) {
    class_place place = place_of(session, handle);
    ob_class_entry* record = resolved_class(session, place);
    std::uint32_t token = is_given(system_event) ? FN_SysEvtSrch(system_event) : no_system_event;
    ob_index index =
        record && token != no_system_event ? find_own_event(session, place.group, record, name) : no_index;
    if (index == no_index) return 0;
    record->prototypes[index].token = static_cast<std::uint16_t>(token);
    return ob_build_proto_vtable(session, place.group, record);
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

ob_class_id ob_declare_external_event_type(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                           ob_class_id ancestor, std::uint32_t* status) {
    if (class_id == no_class) return no_class;
    std::uint32_t collected = std::exchange(session->declared->prototype_count, 0);
    std::uint32_t result = ob_type_declare_vtab(session, group, class_id, ancestor, status);
    session->declared->prototype_count = collected;
    return static_cast<ob_class_id>(result);
}
