// Variables and fields for native code, which knows neither how they are laid out nor what types they have.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objectparts.h"
#include "objmgr/calls.h"
#include "objmgr/fields.h"
#include "objmgr/variables.h"
#include "values/arrays.h"
#include "values/assign.h"
#include "variabletables.h"

using namespace objmgr;

namespace {

std::uint16_t current_group_id(const COB_THIS* session) {
    return session->current_group ? session->current_group->id : no_index;
}

ob_flag assign(COB_THIS* session, std::uint16_t group_id, value_record* target, value_record* value) {
    return target && ot_set_lvalue(session, group_id, target, value, 0) == 1;
}

// Items are numbered from 1.
ob_flag assign_item(COB_THIS* session, const value_record* variable, std::uint32_t item,
                    value_record* value) {
    if (!variable || !variable->is_array() || !variable->bits || item == 0) return 0;
    auto* array = variable->pointer<ob_array>();
    return assign(session, array->item_group, ot_array_index(session, array, item - 1), value);
}

// Returns how the field is declared: one of type any has the type of its value, but takes every value.
value_record declared_field(OB_OBJECT* object, std::uint32_t field) {
    const OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object);
    if (runtime_class && runtime_class->instance_image && field < runtime_class->field_count) {
        const value_record& declared = runtime_class->instance_image[field];
        return {0, ob_flags_in_instance(declared), declared.type};
    }
    value_record value{};
    if (object->getField(field, &value) < 0) return {0, 0, no_class};
    return {0, value.flags, value.type};
}

}  // namespace

value_record* ot_get_local_var(COB_THIS* session, std::uint16_t group_id, std::uint16_t variable) {
    ob_group* group = find_group(session, group_id);
    return ob_get_var(session, &group, local_table(session), variable);
}

value_record* ot_get_shared_var(COB_THIS* session, std::uint16_t group_id, std::uint16_t variable) {
    session->last_status = 0;
    ob_group* group = find_group(session, group_id);
    value_record* value = group ? ob_shared_lv(session, group, variable) : nullptr;
    return value ? variable_behind(session, &group, value) : nullptr;
}

ob_flag ot_set_local_var(COB_THIS* session, std::uint16_t variable, value_record* value) {
    return assign(session, current_group_id(session),
                  ot_get_local_var(session, current_group_id(session), variable), value);
}

ob_flag ot_set_shared_var(COB_THIS* session, std::uint16_t group_id, std::uint16_t variable,
                          value_record* value) {
    return assign(session, group_id, ot_get_shared_var(session, group_id, variable), value);
}

// Frees what the field doesn't take over: it copies decimals and objects.
ob_flag objmgr::store_in_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                               value_record* value) {
    bool stored = object->setField(field, value) >= 0;
    bool is_copied = !value->is_array() && (value->type == type_decimal || is_class_type(value->type));
    if (!stored || is_copied) ot_free_out_node(session, value);
    return stored;
}

ob_flag ot_set_obinst_var(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, value_record* value) {
    if (!object) return 0;
    value_record converted = declared_field(object, field);
    if (converted.type == no_class) return 0;
    ob_group* group = nullptr;
    ob_get_obinst_class_id(session, object, &group);
    converted.flags &= ~value_flag::null;
    if (!assign(session, group ? group->id : no_index, &converted, value)) return 0;
    return objmgr::store_in_field(session, object, field, &converted);
}

ob_flag ot_set_local_array_item(COB_THIS* session, std::uint16_t variable, std::uint32_t item,
                                value_record* value) {
    return assign_item(session, ot_get_local_var(session, current_group_id(session), variable), item, value);
}

ob_flag ot_set_shared_array_item(COB_THIS* session, std::uint16_t group_id, std::uint16_t variable,
                                 std::uint32_t item, value_record* value) {
    return assign_item(session, ot_get_shared_var(session, group_id, variable), item, value);
}

ob_flag ot_set_obinst_array_item(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                 std::uint32_t item, value_record* value) {
    value_record array{};
    if (!object || object->getField(field, &array) < 0 || !assign_item(session, &array, item, value))
        return 0;
    if (const OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object))
        note_change(session, runtime_class->group);
    return 1;
}

value_record* ot_get_field_lv(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    if (object) return ob_instance_lv(session, object, field);
    rt_error(session, error::null_object);
    return nullptr;
}

OB_OBJECT* ot_get_nested_obinst(COB_THIS* session, OB_OBJECT* object) {
    return ob_get_parent_obinst(session, object);
}

std::uint32_t ot_free_inv_meth_args(COB_THIS* session, ob_array** arguments, const std::uint16_t* kinds) {
    if (!*arguments) return rt_error(session, error::null_object);
    enum : std::uint16_t { by_reference = 2, owned = 3 };
    for (std::uint32_t i = 0; kinds && i < (*arguments)->size(); ++i) {
        value_record* argument = array_item(*arguments, i);
        if (kinds[i] == by_reference)
            rtReferenceArgFree(session, argument);
        else if (kinds[i] == owned)
            ot_free_out_node(session, argument);
    }
    (*arguments)->owns_items = 0;
    ob_narray_free(session, std::exchange(*arguments, nullptr));
    return 1;
}
