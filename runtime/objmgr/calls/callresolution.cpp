// Finds the routine that a call leads to: by its slot in the class's virtual table, or by name and arguments.
#include "engine/engine.h"
#include "engine/routineexec.h"
#include "objmgr/calls.h"
#include "objmgr/fields.h"
#include "objmgr/variables.h"
#include "systemtypes/base.h"
#include "types/overloads.h"
#include "types/routineplace.h"
#include "values/any.h"
#include "values/assign.h"

using namespace objmgr;

namespace {

constexpr ob_class_id root_class = system_type::kernobject::id;

ob_called_routine called(const slot_routine& found) {
    return found ? ob_called_routine{found.place.group, found.record, found.slot()} : ob_called_routine{};
}

// The types of the arguments, for the search by name.
class described_arguments {
  public:
    explicit described_arguments(std::uint32_t count) : facts_(count) {}

    void add(COB_THIS* session, const value_record& value, std::uint16_t group_id) {
        ob_given_argument& fact = facts_[count_++];
        std::uint32_t is_array;
        fact = {};
        ob_get_arg_lvalue_info(session, &value, group_id, &fact.group_id, &fact.type, &is_array);
        bool by_reference = value.is_packet();
        fact.flags = static_cast<std::uint16_t>(is_array | by_reference << 1);
        if (is_array) add_bounds(session, value, fact);
        if (!is_array && !by_reference && holds_object(value) && !value.bits) find_null_class(session, fact);
    }
    std::span<const ob_given_argument> all() { return {facts_.get(), count_}; }

  private:
    static void add_bounds(COB_THIS* session, const value_record& value, ob_given_argument& fact) {
        const value_record* record = &value;
        if (fact.flags & 2) record = packet_target(session, *value.pointer<ot_refpak>());
        const auto* array = record ? record->pointer<ob_array>() : nullptr;
        if (!array || array->is_unbounded()) return;
        fact.dimensions = array->dimensions;
        fact.bounds = array->bounds();
    }
    // A null of a class that can't be found fits every class.
    static void find_null_class(COB_THIS* session, ob_given_argument& fact) {
        class_place place{find_group(session, fact.group_id), fact.type};
        if (resolve(session, place) == 1 && place.record()) return;
        fact.type = root_class;
        fact.group_id = session->system_typedef_group_id;
    }

    short_array<ob_given_argument, usual_arguments> facts_;
    std::uint32_t count_ = 0;
};

ob_status code_of(std::uint32_t reason) {
    switch (reason) {
        case proto_argument_count: return status::argument_count;
        case proto_not_accessible: return status::not_accessible;
        case proto_not_by_reference:
        case proto_reference_type:
        case proto_reference_ancestor: return status::reference_argument;
        case proto_ambiguous: return status::ambiguous;
        default: return status::routine_not_found;
    }
}

// Scripts may call what their class may use; native code may call everything.
bool may_call(COB_THIS* session, const ob_called_routine& routine) {
    std::uint32_t access = routine.prototype().access();
    if (access == access_public || class_of(session->running_class_handle) == no_class ||
        !session->running_class_handle)
        return true;
    class_place caller = place_of(session, session->running_class_handle);
    std::uint32_t situation = ob_get_proto_access_type(session, caller.group, caller.id, routine.group,
                                                       routine.record->header->class_id);
    return ob_is_class_member_accessable(session, access, situation, caller.group != routine.group, 0);
}

}  // namespace

void ob_get_arg_lvalue_info(COB_THIS* session, const value_record* value, std::uint16_t default_group,
                            std::uint16_t* group_id, std::uint16_t* type, std::uint32_t* array) {
    const value_record* record = value;
    *group_id = default_group;
    if (value->is_packet()) {
        const auto* packet = value->pointer<ot_refpak>();
        record = packet_target(session, *packet);
        *group_id = packet->class_group;
        if (!record) record = value;
    }
    bool is_any = record->flags & value_flag::takes_any;
    *array = record->is_array();
    *type = record->type;
    if (record->is_array() && record->bits) {
        *type = record->pointer<ob_array>()->item_type;
        *group_id = record->pointer<ob_array>()->item_group;
    } else if (is_any && holds_object(*record) && !record->bits) {
        *type = root_class;
    } else if (values::is_enumerated(*record) ||
               ((record == value || is_any) && record->bits && holds_object(*record))) {
        ob_class_hndl held = values::class_in_any(session, *record, *group_id);
        *type = class_of(held);
        *group_id = group_of(held);
    }
    if (!is_class_type(*type))
        *group_id = no_index;
    else if (is_system_class(*type))
        *group_id = session->system_typedef_group_id;
}

ob_called_routine objmgr::find_routine(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class,
                                       std::uint16_t slot) {
    const ob_class_entry* record = runtime_class->record;
    if (!record->vtable && !ob_refresh_group_if_ancestor_modified(session, runtime_class->group, false))
        return {};
    if (!record->vtable || slot >= record->ext->vtable_count) return {};
    return called(routine_behind(session, record->vtable[slot]));
}

ob_status objmgr::find_routine_named(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class,
                                     const char16_t* name, bool is_event, std::uint32_t count,
                                     ob_called_routine* found) {
    described_arguments arguments(count);
    const expr_stack_slot* first = session->expr_stack_top - count;
    for (std::uint32_t i = 0; i < count; ++i) arguments.add(session, first[i].value, first[i].group_id);
    const ob_routine_search search{runtime_class->group, runtime_class->class_id, name, is_event,
                                   arguments.all()};
    ob_found_routine result;
    ob_find_called_routine(session, &search, &result);
    if (result.routine)
        *found = {result.group, class_place{result.group, result.class_id}.record(), result.routine};
    else
        *found = {};
    if (!*found) return code_of(result.status);
    return may_call(session, *found) ? status::ok : status::not_accessible;
}

ob_found_routine objmgr::find_routine_for(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                          const char16_t* name, bool is_event,
                                          std::span<const value_record> values, std::uint32_t situation) {
    described_arguments arguments(static_cast<std::uint32_t>(values.size()));
    for (const value_record& value : values) arguments.add(session, value, group ? group->id : no_index);
    const ob_routine_search search{group, class_id, name, is_event, arguments.all(), situation};
    ob_found_routine found;
    ob_find_called_routine(session, &search, &found);
    return found;
}

std::uint32_t rt_lookup_routine_by_args(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                        const char16_t* name, const value_record* values, std::uint32_t count,
                                        std::uint32_t is_event, std::uint16_t* slot,
                                        std::uint32_t* has_script, std::uint32_t* status) {
    const ob_found_routine found =
        find_routine_for(session, *group, *class_id, name, is_event, {values, count});
    *status = found.status;
    *slot = found.slot;
    *has_script = 0;
    if (!found.routine) return 0;
    *group = found.group;
    *class_id = found.class_id;
    *has_script = is_event && ob_does_event_script_exist(
                                  session, class_handle(found.group->id, found.class_id), found.slot);
    return 1;
}
