// What development tools ask about events and functions.
#include "objmgr/classes.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/systemevents.h"
#include "varinfo.h"

using objmgr::without_mark;

namespace {

// The prototype behind a slot, in the group of the class that it belongs to.
struct found_prototype {
    found_prototype(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
        session->last_status = 0;
        group = is_class_type(class_of(handle)) ? find_group(session, group_of(handle)) : nullptr;
        ob_class_id class_id = class_of(handle), asked = class_id;
        ob_group* asked_group = group;
        const ob_prototype_slot* found = group && ob_class_indirect(session, &asked_group, &asked) == 1
                                             ? ob_get_prototype(session, &group, &class_id, slot)
                                             : nullptr;
        prototype = found ? found->prototype : nullptr;
        is_inherited = group != asked_group || class_id != asked;
    }
    explicit operator bool() const { return prototype != nullptr; }
    const ob_prototype* operator->() const { return prototype; }

    const char16_t* text(std::uint32_t offset) const {
        return offset == no_offset ? nullptr : group->types->name_pool->text(offset);
    }
    const char16_t* name() const { return without_mark(text(prototype->name)); }
    const char16_t* signature() const { return group->types->prototype_pool->text(prototype->signature); }

    ob_group* group;
    const ob_prototype* prototype;
    bool is_inherited;
};

OB_ARGINFO describe(COB_THIS* session, ob_group* group, const ob_prototype_argument& argument) {
    OB_ARGINFO info{};
    info.mode = argument.mode();
    if (info.mode == pass_variable) return info;
    info.name = argument.name == no_offset ? u"" : group->types->name_pool->text(argument.name);
    info.type = ot_get_class_name(session, group, argument.type);
    info.is_array = argument.is_array();
    if (info.is_array) info.bounds = devtools::format_bounds(session, objmgr::bounds_of(group, argument));
    return info;
}

OB_ARGINFO* arguments_of(COB_THIS* session, const found_prototype& found, std::uint32_t* count) {
    std::vector<OB_ARGINFO> arguments;
    const ob_prototype_argument* first = objmgr::arguments_of(found.group, *found.prototype);
    for (unsigned i = 0; i < found->argument_count(); ++i)
        arguments.push_back(describe(session, found.group, first[i]));
    return devtools::give_array(session, arguments, count);
}

}  // namespace

OB_EVENTINFO* ob_get_class_event_info(COB_THIS* session, ob_class_hndl handle, std::uint32_t* count) {
    session->last_status = 0;
    ob_group* group = is_class_type(class_of(handle)) ? find_group(session, group_of(handle)) : nullptr;
    std::uint32_t all = 0, status;
    const shr::heap_owner names(
        session->heap,
        group ? ob_get_type_proto_names(session, group, class_of(handle), proto_events, 1, 0, &all, &status)
              : nullptr);
    std::vector<OB_EVENTINFO> events;
    for (std::uint32_t i = 0; names && i < all; ++i) {
        const ob_proto_name& each = names.get()[i];
        const char16_t* system_event = each.token == no_index ? nullptr : FN_SysEvtName(each.token);
        events.push_back({without_mark(each.name), system_event ? system_event : u"", each.slot, each.token,
                          each.prototype});
    }
    return devtools::give_array(session, events, count);
}

OB_ARGINFO* ob_get_proto_info(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                              ob_proto_info* info) {
    const found_prototype found(session, handle, slot);
    *info = {};
    info->event_token = no_index;
    if (!found) return nullptr;
    info->name = found.name();
    info->return_type = ot_get_class_name(session, found.group, found->return_type);
    info->access = found->access();
    if (found->kind() == routine_external) info->library = found.text(found->external_name);
    info->is_event = found->is_event();
    if (info->is_event) info->event_token = found->token;
    info->is_inherited = found.is_inherited;
    return arguments_of(session, found, &info->argument_count);
}

OB_ARGINFO* ob_get_protoarg_info(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                                 std::uint32_t* count, const char16_t** return_type, std::uint32_t* access) {
    ob_proto_info info;
    OB_ARGINFO* arguments = ob_get_proto_info(session, handle, slot, &info);
    *count = info.argument_count;
    *return_type = info.return_type;
    *access = info.access;
    return arguments;
}

ob_flag ob_get_proto_name_info(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                               const char16_t** name) {
    const found_prototype found(session, handle, slot);
    *name = found ? found.name() : nullptr;
    return 0;
}

void ob_get_proto_throws_info(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                              const std::uint16_t** classes, std::uint32_t* count, std::uint16_t* group_id) {
    const found_prototype found(session, handle, slot);
    *count = found ? found->throws_count() : 0;
    *group_id = found ? found.group->id : no_index;
    *classes =
        *count ? reinterpret_cast<const std::uint16_t*>(found.group->types->name_pool->item(found->throws))
               : nullptr;
}

ob_flag ob_get_proto_is_external_event(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    const found_prototype found(session, handle, slot);
    return found && found->flags & ob_prototype::external_event;
}

const char16_t* ob_get_method_signature(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    const found_prototype found(session, handle, slot);
    return found ? found.signature() : nullptr;
}

// The class has a copy of the inherited event's prototype, made when its script was written. The two differ
// when the ancestor has changed the event since.
ob_flag ob_was_event_prototype_changed(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    const found_prototype own(session, handle, slot);
    const ob_class_hndl parent = ob_classhndl_indirect(session, ob_get_parent_class(session, handle));
    if (!own || own.is_inherited || !own->is_event() || class_of(parent) == no_class) return 0;
    const found_prototype inherited(session, parent, slot);
    return inherited && std::u16string_view(own.signature()) != inherited.signature();
}

ob_group_type* ob_get_enums_within_group(COB_THIS* session, std::uint16_t group_id, std::uint32_t* count) {
    *count = 0;
    ob_group* group = find_group(session, group_id);
    if (!group) return nullptr;
    std::uint32_t all;
    const shr::heap_owner types(session->heap, ob_list_group_types(session, group, &all));
    std::vector<ob_group_type> enumerations;
    for (std::uint32_t i = 0; types && i < all; ++i)
        if (ob_is_type_enum(session, group, types.get()[i].class_id)) enumerations.push_back(types.get()[i]);
    return devtools::give_array(session, enumerations, count);
}

const char16_t** ob_get_dll_func_names(COB_THIS* session, std::uint32_t* count) {
    ob_class_id class_id;
    ob_group* group = ob_get_appl_info(session, &class_id);
    const ob_class_entry* record = group ? ob_get_class_entry(session, &group, class_id) : nullptr;
    std::vector<const char16_t*> names;
    for (std::uint32_t i = 0; record && record->ext && i < record->ext->prototype_count; ++i) {
        const ob_prototype& each = record->prototypes[i];
        if (each.kind() == routine_external || each.kind() == routine_rpc || each.kind() == routine_system)
            names.push_back(without_mark(group->types->name_pool->text(each.name)));
    }
    return devtools::give_array(session, names, count);
}

ob_index ob_get_global_func_index(COB_THIS* session, const char16_t* name, ob_function_place* place) {
    *place = {no_index, no_class};
    return ob_global_func_decl_search(session, name, &place->group_id, &place->function_class);
}

ob_index ob_get_func_index_in_lib(COB_THIS* session, const char16_t* name, const char16_t* library,
                                  ob_function_place* place) {
    std::uint32_t is_found;
    *place = {no_index, no_class};
    const ob_index found = ob_find_function_entry_in_lib(session, name, library, &place->group_id,
                                                         &place->function_class, &is_found);
    if (!is_found) *place = {no_index, no_class};
    return is_found ? found : no_index;
}
