#include "variabledefs.h"

#include "interopsession.h"
#include "interopvalues.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/loader.h"
#include "types.h"
#include "values/any.h"
#include "values/arrays.h"
#include "values/convert.h"

using interop::give;
using namespace reflection;

namespace {

// The enumeration items for kinds of arguments, by pass_mode.
constexpr std::uint32_t told_modes[] = {1, 0, 3, 2};

// The other flags belong to the variable, not to its value.
constexpr std::uint16_t value_bits =
    value_flag::null | value_flag::detail | value_flag::declared | value_flag::storage | value_flag::array;

value_record declared_value(const found_variable& found) {
    value_record value = found.entry->value;
    value.flags &= value_bits;
    return value;
}

// Copies a text or number from a pool or the heap.
void copy_scalar(COB_THIS* caller, const found_variable& found, value_record* value) {
    if (value->kind() == storage_kind::constant) {
        const ob_conpool* pool =
            value->as_ulong() & group_pool_reference ? found.group->pool : found.routine_pool;
        value->set_pointer(pool ? pool->item(value->as_ulong()) : nullptr);
        value->set_kind(storage_kind::heap);
    }
    if (value->kind() == storage_kind::heap && value->bits)
        ot_dup_heap_cell(caller, value);
    else if (!value->is_null())
        ot_init_value_storage(caller, found.group, value);
}

// Makes an array in the runtime, which knows its classes, and copies it for the caller.
void copy_array(COB_THIS* runtime, COB_THIS* caller, const found_variable& found, value_record* value) {
    value_record made = *value;
    const bool is_constant = made.kind() == storage_kind::constant, is_there = !is_constant && made.bits;
    if (is_constant)
        ob_init_array_field(runtime, &made, found.group->id);
    else if (!is_there && found.bounds)
        made.set_pointer(ob_init_array(runtime, found.bounds, found.group, found.type, 1));
    auto* array = made.kind() == storage_kind::constant ? nullptr : made.pointer<ob_array>();
    value->set_pointer(array ? ot_copy_array(caller, array) : nullptr);
    value->flags = value->bits ? value_word::array : value_word::array | value_flag::null;
    if (array && !is_there) ob_free_array(runtime, array);
}

}  // namespace

found_variable OVVariableDefLocal::find() const {
    return runtime() ? find_variable(runtime(), variable_) : found_variable();
}

// A variable list of arguments has no bounds, however it is declared.
bool OVVariableDefLocal::has_bounds(const found_variable& found) const {
    return found.is_array && !(found.argument && found.argument->mode() == pass_variable);
}

OVRESULT OVVariableDefLocal::GetName(OVIString** name) {
    found_variable found = find();
    if (!found) return not_found;
    if (*found.name) return CreateOVIString(found.name, name);
    // A parameter without a name is called like its type.
    const auto type = define_type(session_.get(), {found.group->id, found.type});
    return type ? type->GetName(name) : not_found;
}

OVRESULT OVVariableDefLocal::GetTypeDefinition(OVITypeDef** type) {
    if (!type_)
        if (found_variable found = find()) type_ = define_type(session_.get(), {found.group->id, found.type});
    return give_definition(type, type_.get());
}

OVRESULT OVVariableDefLocal::GetCardinalityType(std::uint32_t* cardinality) {
    found_variable found = find();
    if (!found) return not_found;
    if (!found.is_array) return give(cardinality, std::uint32_t{OV_SCALAR});
    bool is_bounded = !has_bounds(found) || found.is_bounded();
    return give(cardinality, std::uint32_t{is_bounded ? OV_BOUNDED_ARRAY : OV_UNBOUNDED_ARRAY});
}

OVRESULT OVVariableDefLocal::GetCardinality(OVIVariableCardinalityDef** cardinality) {
    if (!cardinality_) {
        std::uint32_t kind;
        if (OVRESULT status = GetCardinalityType(&kind)) return status;
        std::vector<ov_bounds> all;
        for (ov_bounds each; GetArrayBounds(static_cast<std::int32_t>(all.size()) + 1, &each) == 0;)
            all.push_back(each);
        cardinality_ = slots::counted(slots::make<OVVariableCardinalityDefLocal>(
            session_.get(), owner_group_, static_cast<ov_cardinality>(kind), all));
    }
    return give_definition(cardinality, cardinality_.get());
}

OVRESULT OVVariableDefLocal::GetArrayDimensions(std::int32_t* count) {
    found_variable found = find();
    if (!found) return not_found;
    if (!has_bounds(found)) {
        OVRESULT given = give(count, is_argument() ? -1 : 0);
        return given ? given : not_applicable;
    }
    return give(count, found.bounds ? static_cast<std::int32_t>(found.bounds->dimensions()) : 0);
}

OVRESULT OVVariableDefLocal::GetArrayBounds(std::int32_t dimension, ov_bounds* bounds) {
    if (!bounds) return OVRESULT_FAIL;
    found_variable found = find();
    if (!found) return not_found;
    auto index = static_cast<std::uint32_t>(dimension) - 1;
    if (!has_bounds(found) || !found.is_bounded() || index >= found.bounds->dimensions())
        return not_applicable;
    *bounds = {found.bounds->bounds[index].lower, found.bounds->bounds[index].upper};
    return 0;
}

OVRESULT OVVariableDefLocal::GetKind(std::uint32_t* kind) {
    return give(kind, std::uint32_t{variable_.kind});
}

OVRESULT OVVariableDefLocal::GetIsUserDefined(std::uint32_t* answer) {
    if (!runtime()) return not_found;
    bool is_system = is_system_class(variable_.routine.owner.type) ||
                     variable_.routine.owner.group_id == runtime()->system_typedef_group_id;
    return give(answer, std::uint32_t{!is_system});
}

OVRESULT OVVariableDefLocal::GetArgumentKind(std::uint32_t* kind) {
    if (!kind) return OVRESULT_FAIL;
    *kind = 0;
    if (!is_argument()) return not_supported;
    found_variable found = find();
    if (!found) return not_found;
    *kind = told_modes[found.argument->mode()];
    return 0;
}

// Not supported for arguments.
template <typename Answer>
OVRESULT OVVariableDefLocal::answer_as_variable(std::uint32_t* result, Answer answer) const {
    if (!result) return OVRESULT_FAIL;
    if (is_argument()) return not_supported;
    found_variable found = find();
    return found ? answer(found) : not_found;
}

OVRESULT OVVariableDefLocal::GetOverridesAncestorValue(std::uint32_t* answer) {
    return answer_as_variable(answer, [&](const found_variable&) {
        bool is_field = variable_.kind == OV_INSTANCE_VARIABLE;
        *answer = is_field && !(valued_.routine.owner == variable_.routine.owner);
        return is_field ? OVRESULT{0} : OVRESULT{not_applicable};
    });
}

OVRESULT OVVariableDefLocal::GetIsLocallyDefined(std::uint32_t* answer) {
    if (!answer) return OVRESULT_FAIL;
    bool is_field = variable_.kind == OV_INSTANCE_VARIABLE;
    *answer = is_field && variable_.routine.owner == owner_;
    return is_field ? OVRESULT{0} : OVRESULT{not_applicable};
}

OVRESULT OVVariableDefLocal::GetIsConstant(std::uint32_t* answer) {
    return answer_as_variable(answer, [&](const found_variable& found) {
        *answer = (found.entry->attributes & field_attribute::constant) != 0;
        return OVRESULT{0};
    });
}

// The access for reading or writing can only be narrower than the general one.
OVRESULT OVVariableDefLocal::give_access(std::uint32_t* access, unsigned shift) const {
    return answer_as_variable(access, [&](const found_variable& found) {
        if (variable_.kind == OV_LOCAL_VARIABLE) return OVRESULT{not_applicable};
        const unsigned general = found.entry->value.flags >> field_flag::access_shift;
        const unsigned special = found.entry->attributes >> shift & 3;
        const bool is_narrower = special != access_public && (special != access_protected || !(general & 1));
        *access = told_access[is_narrower ? special : general];
        return access_told;
    });
}

OVRESULT OVVariableDefLocal::GetReadAccess(std::uint32_t* access) { return give_access(access, 4); }
OVRESULT OVVariableDefLocal::GetWriteAccess(std::uint32_t* access) { return give_access(access, 6); }

OVRESULT OVVariableDefLocal::GetIsControl(std::uint32_t* answer) {
    if (!answer) return OVRESULT_FAIL;
    *answer = 0;
    if (is_argument()) return not_supported;
    found_variable found = find();
    if (!found) return not_found;
    *answer = variable_.kind == OV_INSTANCE_VARIABLE && found.group->id != typedef_group_id &&
              !(found.entry->value.flags & field_flag::instance_variable) &&
              type_questions(runtime(), {found.group->id, found.type}).is_visual();
    return 0;
}

OVRESULT OVVariableDefLocal::copy_initial_value(COB_THIS* caller, value_record* value) const {
    if (is_argument()) return not_supported;
    found_variable found = runtime() ? find_variable(runtime(), valued_) : found_variable();
    if (!found) return not_found;
    *value = declared_value(found);
    if (found.entry->attributes & field_attribute::indirect) {
        *value = {0, static_cast<std::uint16_t>(value_word::heap | value_flag::null), found.type};
    } else if (found.is_array) {
        copy_array(runtime(), caller, found, value);
        return 0;
    } else if (!is_class_type(found.type)) {
        copy_scalar(caller, found, value);
        return 0;
    }
    type_questions type(runtime(), {found.group->id, found.type});
    if (type.category() == OV_ENUMERATION) {
        if (value->kind() == storage_kind::heap) value->flags = value_word::inline16 | value_flag::null;
        if (caller == runtime())
            values::name_enumeration(caller, *value, found.group->id);
        else if (!is_system_class(found.type))
            value->type = type_int;
    } else if (is_class_type(found.type)) {
        *value = {0, static_cast<std::uint16_t>(value_word::heap | value_flag::null), type.data_type().type};
    }
    return 0;
}

OVRESULT OVVariableDefLocal::GetInitialValue(OVIValue** value) {
    if (!value) return OVRESULT_FAIL;
    value_record record;
    if (OVRESULT status = copy_initial_value(runtime(), &record)) return status;
    OVISessionRuntime* session = nullptr;
    OVIValueRuntime* made = nullptr;
    OVRESULT status = CreateOVISessionRuntime(runtime(), &session);
    auto owner = slots::counted<OVISessionRuntime>::adopt(session);
    auto shown = interop::query<OVISession>(session, OVIID_OVISession);
    if (shown) status = CreateOVIValueRuntime(&record, shown.get(), &made);
    ot_free_out_node(runtime(), &record);
    auto held = slots::counted<OVIValueRuntime>::adopt(made);
    *value = interop::query<OVIValue>(made, OVIID_OVIValue).release();
    return status;
}

const OB_PROPERTY_LIST* OVVariableDefLocal::properties() const {
    const described_routine& routine = variable_.routine;
    if (is_argument()) {
        found_routine found = find_routine(runtime(), routine);
        return found ? list_of(ob_find_routine_arg_property_set(runtime(), found.owner.group,
                                                                found.owner.place().type,
                                                                found.prototype->slot, variable_.index, 0))
                     : nullptr;
    }
    ob_group* group = find_group(runtime(), routine.owner.group_id);
    return group
               ? list_of(ob_find_field_property_set(runtime(), group, routine.owner.type, variable_.index, 0))
               : nullptr;
}
