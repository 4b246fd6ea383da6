// The routines of a class as callers name them: by name and arguments, by name and signature, by name alone.

#include "objmgr/fields.h"
#include "objmgr/localsession.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "overloads.h"
#include "routineplace.h"

using namespace objmgr;

namespace {

constexpr ob_status several_routines = status::code(0x80040C44);

const char16_t* without_qualifier(const char16_t* name) {
    const char16_t* last = name;
    for (; *name; ++name)
        if (*name == u':') last = name + 1;
    return last;
}

bool is_below(COB_THIS* session, const class_place& place, const class_place& ancestor) {
    std::uint32_t status;
    return ob_is_an_ancestor(session, place.group, place.id, ancestor.group, ancestor.id, &status);
}

// Whether an ancestor has the same function with another return type or other pass modes.
bool has_conflict(COB_THIS* session, const class_place& place, const ob_prototype& prototype) {
    return ob_proto_overload_search(session, place.group, place.id, plain_name(place.group, prototype),
                                    prototype.is_event() ? proto_events : proto_functions,
                                    prototype.return_type, arguments_of(place.group, prototype),
                                    prototype.argument_count()) != proto_found;
}

// Like find_routine_named, but an event's name must have its mark.
template <typename Take>
bool find_by_stored_name(COB_THIS* session, ob_group* group, ob_class_entry* record, const char16_t* name,
                         bool public_only, Take take) {
    bool wants_event = *name == u'+';
    return find_routine_named(
        session, group, record, without_mark(name), [&](std::uint16_t slot, const slot_routine& routine) {
            const ob_prototype& prototype = routine.prototype();
            return prototype.is_event() == wants_event &&
                   (!public_only || prototype.access() == access_public) && take(slot, routine);
        });
}

}  // namespace

ob_flag ob_find_called_routine(COB_THIS* session, const ob_routine_search* search, ob_found_routine* found) {
    *found = {proto_no_name, nullptr, no_class, no_index, no_index, nullptr};
    class_place place{search->group, search->class_id};
    ob_class_entry* record = resolved_record(session, place);
    if (!record || !record->ext) return 0;
    const char16_t* name = without_qualifier(search->name);
    if (search->is_event) name = without_mark(name);
    // Open classes (openclasses.h) are mostly asked for functions that they don't declare.
    if (!find_routine_named(session, place.group, record, name, [](auto, auto&) { return true; })) return 0;
    ob_argmatch_call call(name, search->is_event, search->situation,
                          static_cast<std::uint32_t>(search->arguments.size()));
    for (const ob_given_argument& argument : search->arguments) {
        found->status = ob_argmatch_arg_add(session, &call, argument);
        if (found->status != proto_found) return 0;
    }
    std::int32_t best =
        ob_argmatch_best_prototype(session, &call, place.group, record, &found->status, search->exact_bounds);
    if (best < 0) return 0;
    slot_routine routine = routine_behind(session, record->vtable[best]);
    if (search->refuses_conflicts && has_conflict(session, routine.place, routine.prototype())) {
        found->status = proto_conflict;
        return 0;
    }
    auto slot = static_cast<std::uint16_t>(best);
    *found = {proto_found, routine.place.group, routine.place.id, routine.index, slot, routine.slot()};
    return 1;
}

ob_prototype_slot* ob_type_proto_search(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                        const char16_t* name, std::uint32_t kind, std::uint32_t situation,
                                        const ob_given_argument* const* arguments, std::uint32_t count,
                                        std::uint32_t* status, std::uint16_t* prototype, std::uint16_t* slot,
                                        std::uint32_t exact_bounds) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_proto_search");
    short_array<ob_given_argument, usual_arguments> given(count);
    for (std::uint32_t i = 0; i < count; ++i) given[i] = *arguments[i];
    const ob_routine_search search{
        *group, *class_id,        name, kind == proto_events, {given.get(), count}, situation,
        false,  exact_bounds != 0};
    ob_found_routine found;
    ob_find_called_routine(session, &search, &found);
    *status = found.status;
    *slot = found.slot;
    if (!found.routine) return nullptr;
    *group = found.group;
    *class_id = found.class_id;
    *prototype = found.prototype;
    return found.routine;
}

ob_index ob_type_proto_ref(COB_THIS* session, ob_group** group, ob_class_id* class_id, const char16_t* name,
                           std::uint32_t kind, std::uint32_t situation,
                           const ob_given_argument* const* arguments, std::uint32_t count,
                           std::uint16_t* return_type, std::uint32_t* routine_kind,
                           const char16_t** external_name, std::uint16_t* prototype, std::uint16_t* slot,
                           std::uint32_t* status, std::uint32_t exact_bounds) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_proto_ref");
    const ob_prototype_slot* found =
        ob_type_proto_search(session, group, class_id, name, kind, situation, arguments, count, status,
                             prototype, slot, exact_bounds);
    if (!found) return no_index;
    const ob_prototype& chosen = *found->prototype;
    if (has_conflict(session, {*group, *class_id}, chosen)) {
        *status = proto_conflict;
        *slot = no_index;
        return no_index;
    }
    *return_type = chosen.return_type;
    *routine_kind = chosen.kind();
    bool has_library = chosen.kind() == routine_external || chosen.kind() == routine_system;
    *external_name = has_library && chosen.external_name != no_offset
                         ? (*group)->types->name_pool->text(chosen.external_name)
                         : nullptr;
    return chosen.module_index;
}

std::uint32_t ob_get_proto_access_type(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       ob_group* target_group, ob_class_id target) {
    class_place from{group, class_id}, to{target_group, target};
    if (resolve(session, from) != 1) return from_anywhere;
    resolve(session, to);
    class_place primary = primary_of(session, from);
    const ob_class_entry* record = from.record();
    bool holds_declarations = record && record->header->kind() == kind_declaration_text;
    if (from.group == to.group && (from == to || primary == to || holds_declarations)) return from_class;
    return is_below(session, from, to) || is_below(session, primary, to) ? from_descendant : from_elsewhere;
}

ob_status ob_find_class_routine_by_signature(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                             const char16_t* name, const char16_t* signature,
                                             std::uint16_t* slot, ob_group** routine_group,
                                             ob_prototype_slot** prototype, std::uint32_t* status,
                                             std::uint32_t public_only) {
    *status = proto_no_name;
    class_place place{*group, *class_id};
    ob_class_entry* record = resolved_record(session, place);
    if (!record || !record->ext) return status::fail;
    *group = place.group;
    *class_id = place.id;
    auto take = [&](std::uint16_t found, const slot_routine& routine) {
        const char16_t* own = routine.place.group->types->prototype_pool->text(routine.prototype().signature);
        if (signature && *signature && std::u16string_view(own) != signature) {
            *status = proto_argument_type;
            return false;
        }
        *status = proto_found;
        *slot = found;
        *routine_group = routine.place.group;
        *prototype = routine.slot();
        return true;
    };
    bool found = find_by_stored_name(session, place.group, record, name, public_only, take);
    return found ? status::ok : status::fail;
}

ob_status ob_lookup_routine_by_name(COB_THIS* session, OB_OBJECT* object, const char16_t* name,
                                    std::uint16_t* slot, std::uint32_t* match_count, std::uint32_t* is_event,
                                    std::uint32_t* argument_count, std::uint16_t** argument_types,
                                    std::uint32_t* variable_list) {
    *slot = no_index;
    *match_count = *is_event = *argument_count = *variable_list = 0;
    *argument_types = nullptr;
    ob_group* group = nullptr;
    auto class_id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &group));
    class_place place{group, class_id};
    ob_class_entry* record = resolved_record(session, place);
    if (!record || !record->ext) return status::fail;
    slot_routine first;
    find_by_stored_name(session, place.group, record, name, false,
                        [&](std::uint16_t found, const slot_routine& routine) {
                            if (++*match_count == 1) {
                                *slot = found;
                                first = routine;
                            }
                            return false;
                        });
    if (!first) return status::fail;
    const ob_prototype& prototype = first.prototype();
    *is_event = prototype.is_event();
    std::uint32_t count = prototype.argument_count();
    if (count == 0) return status::ok;
    const ob_prototype_argument* arguments = arguments_of(first.place.group, prototype);
    *argument_types = static_cast<std::uint16_t*>(shr_new(count * sizeof(std::uint16_t)));
    if (!*argument_types) return status::out_of_memory;
    for (std::uint32_t i = 0; i < count; ++i) (*argument_types)[i] = arguments[i].type;
    *variable_list = arguments[count - 1].mode() == pass_variable;
    *argument_count = count - *variable_list;
    return status::ok;
}

ob_status ob_find_object_routine_by_name(OB_ILOCAL_SESSION* local, OB_OBJECT* object, const char16_t* name,
                                         ob_group** group, ob_prototype_slot** prototype,
                                         std::uint32_t public_only) {
    *group = nullptr;
    *prototype = nullptr;
    COB_THIS* session = local->getObThis();
    OB_RUNTIME_CLASS* runtime_class = nullptr;
    if (!session || object->getInstanceRecord(&runtime_class) < 0 || !runtime_class)
        return status::routine_not_found;
    std::uint32_t matches = 0;
    auto take = [&](std::uint16_t, const slot_routine& routine) {
        *group = routine.place.group;
        *prototype = routine.slot();
        return ++matches > 1;
    };
    find_by_stored_name(session, runtime_class->group, runtime_class->record, name, public_only, take);
    if (matches == 1) return status::ok;
    *group = nullptr;
    *prototype = nullptr;
    return matches == 0 ? status::routine_not_found : several_routines;
}
