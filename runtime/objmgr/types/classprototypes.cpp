// The prototypes of a class and the session's table: a class takes over what the table holds, and to change a
// single one, the table first takes the class's.
//
// Routines and routine names know their prototype by its index, which changes when others before it go.
#include <vector>

#include "objmgr/compilercontext.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "prototypesearch.h"
#include "routineplace.h"
#include "tables/create.h"
#include "types/declared.h"
#include "values/convert.h"

using namespace objmgr;

namespace {

constexpr std::uint16_t kind_left_out = 1;  // the declaration kind that reload() can leave out
constexpr std::uint16_t as_type = 2;        // level of a reference to a class

// Returns the record of a class that lives in the group, else null.
ob_class_entry* own_class(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    class_place place{group, class_id};
    if (resolve(session, place) != 1 || place.group != group) return nullptr;
    ob_class_entry* record = place.record();
    return record && record->ext ? record : nullptr;
}

bool replace_prototypes(COB_THIS* session, ob_group* group, ob_class_entry* record, const ob_prototype* from,
                        std::uint32_t count) {
    ob_prototype* prototypes = nullptr;
    ob_prototype_slot* slots = nullptr;
    if (count > 0) {
        prototypes = create_array<ob_prototype>(session, count, group->subpool);
        slots = create_array<ob_prototype_slot>(session, count, group->subpool);
        if (!prototypes || !slots) {
            free_block(session, prototypes);
            free_block(session, slots);
            return false;
        }
        std::copy_n(from, count, prototypes);
    }
    for (std::uint32_t i = 0; i < count; ++i) slots[i] = {prototypes + i, nullptr};
    free_block(session, record->prototypes);
    free_block(session, record->prototype_slots);
    record->prototypes = prototypes;
    record->prototype_slots = slots;
    record->ext->prototype_count = static_cast<std::uint16_t>(count);
    count_prototypes(record);
    return true;
}

void link_routines(ob_class_entry* record) {
    for (std::uint16_t i = 0; i < record->ext->prototype_count; ++i) {
        const ob_prototype& prototype = record->prototypes[i];
        std::uint32_t inherited;
        if (ob_routine* routine = ob_fetch_routine(record, prototype.routine_id, &inherited))
            routine->header->key = i;
        ob_lookup_entry* name = record->prototype_names.entry(prototype.module_index);
        if (name && prototype.kind() != routine_global_reference) name->value.bits = i;
    }
}

// Gives the class that stands for outside objects the events that are marked as external, in place of its
// former prototypes.
std::uint32_t register_external_events(COB_THIS* session, ob_group* group, const ob_class_entry* from,
                                       std::uint32_t result) {
    const compiler_context* context = session->compiler;
    if (!context || context->external_event_class == 0) return result;
    std::vector<ob_prototype> events;
    std::copy_if(from->prototypes, from->prototypes + from->ext->prototype_count, std::back_inserter(events),
                 [](const ob_prototype& each) {
                     return each.is_event() && each.flags & ob_prototype::external_event;
                 });
    ob_class_entry* record = own_class(session, group, context->external_event_class);
    if (events.empty() || !record || record == from) return result;
    for (std::uint16_t i = 0; i < events.size(); ++i) {
        ob_prototype& event = events[i];
        event.flags &= ~ob_prototype::external_event;
        std::u16string name = plain_name(group, event);
        std::uint32_t duplicate;
        event.module_index =
            ob_rout_declare(session, group, record, name.c_str(), nullptr, 1, event.kind(), i, i, nullptr,
                            group->subpool, context->routine_value, &duplicate);
        event.routine_id = no_index;
    }
    if (!replace_prototypes(session, group, record, events.data(), static_cast<std::uint32_t>(events.size())))
        return 0;
    record->ext->current_prototype = no_index;
    return ob_build_proto_vtable(session, group, record);
}

// A copy of a prototype for another group, with that group's names and type ids.
class prototype_copy {
  public:
    prototype_copy(COB_THIS* session, ob_group* from, const ob_prototype& prototype, ob_group* to)
        : session_(session), from_(from), to_(to) {
        const ob_prototype_argument* arguments = arguments_of(from, prototype);
        arguments_.assign(arguments, arguments + prototype.argument_count());
        if (prototype.throws_count() > 0) {
            auto* throws =
                reinterpret_cast<const std::uint16_t*>(from->types->name_pool->item(prototype.throws));
            throws_.assign(throws, throws + prototype.throws_count());
        }
        auto text = [&](std::uint32_t offset) {
            return offset == no_offset ? nullptr : from->types->name_pool->text(offset);
        };
        declaration_.name = plain_name(from, prototype);
        declaration_.is_event = prototype.is_event();
        declaration_.return_type = express(prototype.return_type);
        declaration_.kind = prototype.kind();
        declaration_.external_name =
            names_library(prototype.kind()) ? text(prototype.external_name) : nullptr;
        declaration_.alias = text(prototype.alias);
        declaration_.kind3_value = prototype.kind3_value;
        declaration_.declaration_kind = static_cast<std::uint16_t>(prototype.declaration_kind());
        declaration_.access = prototype.access();
        declaration_.returns_array = prototype.flags & ob_prototype::returns_array;
        declaration_.token = prototype.token;
        declaration_.external_event = prototype.flags & ob_prototype::external_event;
        for (ob_prototype_argument& argument : arguments_) express(argument);
        for (std::uint16_t& type : throws_) type = express(type);
        declaration_.arguments = arguments_.data();
        declaration_.argument_count = static_cast<std::uint32_t>(arguments_.size());
        declaration_.throws = throws_.data();
        declaration_.throws_count = static_cast<std::uint32_t>(throws_.size());
    }

    ob_prototype_declaration& declaration() { return declaration_; }
    ob_index declare(ob_class_id class_id, std::uint32_t* status) const {
        *status = proto_refused;
        return failed_ ? no_index : ob_type_proto_decl(session_, to_, class_id, &declaration_, status);
    }

  private:
    std::uint16_t express(std::uint16_t type) {
        if (from_ == to_ || !is_group_class(type)) return type;
        // Most types have the same name in all groups.
        std::uint32_t status;
        const char16_t* name = class_place{from_, type}.name();
        ob_class_id there = name ? ob_get_local_class(session_, to_, name, as_type, &status) : no_class;
        if (there == no_class || !ot_types_match(session_, from_, type, to_, there))
            there = ob_promote_class(session_, from_, type, to_, nullptr, &status);
        failed_ = failed_ || there == no_class;
        return there;
    }
    void express(ob_prototype_argument& argument) {
        argument.type = express(argument.type);
        if (from_ == to_) return;
        if (argument.name != no_offset)
            argument.name = add_text(session_, to_->types->name_pool,
                                     std::u16string(from_->types->name_pool->text(argument.name)).c_str());
        const ob_arraydef* bounds = bounds_of(from_, argument);
        argument.bounds = 0;
        if (!bounds) return;
        std::uint32_t size =
            offsetof(ob_arraydef, bounds) + bounds->dimensions() * std::uint32_t{sizeof(ob_array_bound)};
        argument.bounds =
            ob_add_const_data(session_, to_->types->name_pool, bounds, conpool_array_bounds, 1, size);
        failed_ = failed_ || argument.bounds == no_offset;
    }

    COB_THIS* session_;
    ob_group* from_;
    ob_group* to_;
    std::vector<ob_prototype_argument> arguments_;
    std::vector<std::uint16_t> throws_;
    ob_prototype_declaration declaration_{};
    bool failed_ = false;
};

// Fills the session's table with the prototypes of a class. Leaves out the one with the index `except` and,
// on demand, those of declaration kind 1.
std::uint32_t reload(COB_THIS* session, ob_group* group, ob_class_id class_id, std::uint32_t except,
                     bool leave_out_kind) {
    session->declared->prototype_count = 0;
    class_place place{group, class_id};
    const ob_class_entry* record = resolved_record(session, place);
    if (!record || !record->ext) return proto_refused;
    std::uint32_t status = proto_declared;
    for (std::uint32_t i = 0; i < record->ext->prototype_count && status == proto_declared; ++i) {
        const ob_prototype& prototype = record->prototypes[i];
        if (i == except || (leave_out_kind && prototype.declaration_kind() == kind_left_out)) continue;
        if (place.group != group) {
            prototype_copy copy(session, place.group, prototype, group);
            copy.declaration().declared = prototype.is_declared();
            copy.declare(class_id, &status);
        } else if (!add_prototype(session, prototype)) {
            status = proto_refused;
        }
    }
    return status;
}

}  // namespace

std::uint32_t ob_type_process_protos(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    ob_class_entry* record = own_class(session, group, class_id);
    std::uint32_t count = session->declared->prototype_count;
    if (!record || !replace_prototypes(session, group, record, session->declared->prototypes, count))
        return 0;
    link_routines(record);
    bool has_current = count > 0 && !record->prototypes[session->declared->current_prototype].is_event();
    record->ext->current_prototype = has_current ? session->declared->current_prototype : no_index;
    std::uint32_t result = ob_build_proto_vtable(session, group, record);
    return register_external_events(session, group, record, result);
}

std::uint32_t ob_type_reprocess_protos(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       const char16_t* except, std::uint32_t is_event,
                                       const ob_prototype_argument* arguments, std::uint32_t count,
                                       std::uint32_t leave_out_kind1) {
    class_place place{group, class_id};
    const ob_class_entry* record = resolved_record(session, place);
    std::uint32_t status, found = no_index;
    if (except && record && record->ext)
        found = find_prototype(session, place.group, {record->prototypes, record->ext->prototype_count},
                               {group, except, is_event ? proto_events : proto_functions, {arguments, count}},
                               &status);
    return reload(session, group, class_id, found, leave_out_kind1);
}

ob_index ob_type_proto_add(COB_THIS* session, ob_group* group, ob_class_id class_id,
                           const ob_prototype_declaration* declaration, std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_proto_add");
    *status = own_class(session, group, class_id) ? reload(session, group, class_id, no_index, false)
                                                  : std::uint32_t{proto_refused};
    if (*status != proto_declared) return no_index;
    ob_index added = ob_type_proto_decl(session, group, class_id, declaration, status);
    if (*status == proto_refused) return no_index;
    if (ob_type_process_protos(session, group, class_id) == 1) return added;
    *status = proto_refused;
    return no_index;
}

ob_index ob_type_proto_clone(COB_THIS* session, ob_group* group, ob_class_id class_id, std::uint16_t slot,
                             ob_group* target_group, ob_class_id target, std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_proto_clone");
    *status = proto_refused;
    const ob_class_entry* record = own_class(session, group, class_id);
    ob_class_entry* target_record = own_class(session, target_group, target);
    if (!record || !target_record || slot >= record->ext->vtable_count) return no_index;
    const ob_vtable_entry& entry = record->vtable[slot];
    if (entry.is_empty() || entry.group_id != group->id || entry.class_id != record->header->class_id)
        return no_index;
    *status = reload(session, target_group, target, no_index, false);
    if (*status != proto_declared) return no_index;

    prototype_copy copy(session, group, record->prototypes[entry.prototype], target_group);
    ob_index added = copy.declare(target, status);
    if (*status != proto_declared) return added;
    const ob_prototype_declaration& declaration = copy.declaration();
    std::u16string name = plain_name(target_group, session->declared->prototypes[added]);
    std::uint32_t duplicate;
    ob_index module_index =
        ob_rout_declare(session, target_group, target_record, name.c_str(), nullptr, declaration.is_event,
                        declaration.kind, added, added, nullptr, target_group->subpool, 1, &duplicate);
    if (module_index == no_index) {
        *status = proto_refused;
        return no_index;
    }
    ob_update_proto_mod_id(session, added, module_index);
    if (ob_type_process_protos(session, target_group, target) == 1) return added;
    *status = proto_refused;
    return no_index;
}

ob_flag ob_type_proto_delete(COB_THIS* session, ob_group* group, ob_class_id class_id,
                             std::uint16_t prototype) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_proto_delete");
    ob_class_entry* record = own_class(session, group, class_id);
    if (!record || prototype >= record->ext->prototype_count ||
        reload(session, group, class_id, prototype, false) != proto_declared)
        return 0;
    // The routine stays without a prototype, for a new one that may take this one's place.
    const ob_prototype& gone = record->prototypes[prototype];
    std::uint32_t inherited;
    if (ob_routine* routine = ob_fetch_routine(record, gone.routine_id, &inherited))
        routine->header->key = no_index;
    if (gone.module_index != no_index)
        ob_looksym_delete_routine(session, &record->prototype_names, gone.module_index);
    return ob_type_process_protos(session, group, class_id) == 1;
}
