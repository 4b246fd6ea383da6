// The fields of a local object.
#include "objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "shr/datetime.h"
#include "values/assign.h"

namespace {

void set_bits(value_record* field, std::uint64_t bits) {
    field->bits = bits;
    field->flags &= ~value_flag::null;
}

void set_value(COB_THIS* session, value_record* field, std::uint16_t declared, value_record* value) {
    switch (declared) {
        case type_int:
        case type_boolean:
        case type_uint:
        case type_char: return set_bits(field, value->as_uint());
        case type_long:
        case type_real:
        case type_ulong:
        case type_cursor:
        case type_dbproc:
        case type_basictype: return set_bits(field, value->as_ulong());
        case type_byte: return set_bits(field, value->as_byte());
        case type_longptr: return set_bits(field, value->bits);
        case type_double:
            ot_assign_lvalue_double(session, field, *value->pointer<double>(), 0);
            return ot_free_val_ptr(session, value);
        case type_longlong:
            ot_assign_lvalue_longlong(session, field, *value->pointer<std::int64_t>(), 0);
            return ot_free_val_ptr(session, value);
        case type_decimal: return ot_assign_lvalue_dec(session, field, value->pointer<shr_dec>(), 0);
        case type_string:
        case type_date:
        case type_time:
        case type_datetime:
            return values::store_cell(session, field, reinterpret_cast<void*>(std::exchange(value->bits, 0)),
                                      false);
        case type_any:
            ot_assign_lvalue_any(session, field, value, type_any);
            if (values::is_number_in_cell(*value) && value->type != type_decimal)
                ot_free_val_ptr(session, value);
            return;
        case type_blob: return ot_assign_lvalue_blob(session, field, value->pointer<ob_blob>(), 0);
        default: break;
    }
    if (field->kind() == storage_kind::inline16)
        set_bits(field, value->as_uint());
    else
        ot_assign_lvalue_obinst(session, field, value->pointer<OB_OBJECT>(), 0);
}

}  // namespace

ob_status OB_OBJECT_LOCAL::getField(std::uint32_t field, value_record* value) {
    if (field < field_count) {
        *value = fields[field];
        return status::ok;
    }
    *value = {0, 0x0007, type_long};
    return status::fail;
}

ob_status OB_OBJECT_LOCAL::getFieldZero(std::uint32_t, value_record* value) { return getField(0, value); }

// Copies decimals; the field takes over the cells of other values.
ob_status OB_OBJECT_LOCAL::setField(std::uint32_t number, value_record* value) {
    if (number >= field_count) return status::fail;
    value_record* field = fields + number;
    // Releasing the field's former value may end this object.
    ob_group* group = runtime_class->group;
    COB_THIS* owner = session;
    const value_record* image = runtime_class->instance_image;
    std::uint16_t declared = image && number < runtime_class->field_count ? image[number].type : field->type;
    if (field->is_array() && !(field->flags & value_flag::takes_any)) {
        if (!value->is_array() && !value->is_null()) return status::fail;
        ot_assign_lvalue_array(session, field, value->is_array() ? value->pointer<ob_array>() : nullptr,
                               value->is_null());
    } else if (value->is_null() && declared != type_any) {
        values::store_null(session, field);
    } else {
        set_value(session, field, declared, value);
    }
    objmgr::note_change(owner, group);
    return status::ok;
}
