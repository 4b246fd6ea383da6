// Fields of objects by number, for callers that don't know how objects and values are laid out.
#include "objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/lifetimes.h"
#include "values/arrays.h"
#include "values/assign.h"

namespace {

value_record read(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    value_record value{};
    ob_get_field(session, object, field, &value);
    return value;
}

ob_minor_status write(OB_OBJECT* object, std::uint32_t field, std::uint64_t bits, std::uint16_t flags,
                      std::uint16_t type) {
    value_record value{bits, flags, type};
    return object->setField(field, &value);
}

std::uint16_t group_id_of(COB_THIS* session, OB_OBJECT* object) {
    ob_group* group = nullptr;
    ob_get_obinst_class_id(session, object, &group);
    return group ? group->id : no_index;
}

}  // namespace

value_record* ob_get_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, value_record* value) {
    (void)object->getField(field, value);  // without such a field the value is unchanged, or a null long
    return value;
}
ob_minor_status ob_set_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, value_record* value) {
    return object->setField(field, value);
}
value_record* ob_get_field_data(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return object->isRemote() ? ob_instance_lv(session, object, field) : object->fields + field;
}
std::uint32_t ob_get_no_fields(COB_THIS*, OB_OBJECT* object) {
    std::uint32_t count = 0;
    object->getFieldCount(&count);
    return count;
}
OB_OBJECT* ob_get_parent_obinst(COB_THIS*, OB_OBJECT* object) {
    OB_OBJECT* parent = nullptr;
    return object && object->getParent(&parent) >= 0 ? parent : nullptr;
}
std::uint32_t ob_get_first_user_field(COB_THIS*, OB_OBJECT* object) {
    std::uint32_t field = 0;
    object->getFirstUserField(&field);
    return field;
}

std::uint16_t ob_get_field_type(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return read(session, object, field).type;
}
std::int16_t ob_get_int_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return read(session, object, field).as_int();
}
std::uint16_t ob_get_uint_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return read(session, object, field).as_uint();
}
std::uint8_t ob_get_byte_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return read(session, object, field).as_byte();
}
std::int32_t ob_get_long_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return read(session, object, field).as_long();
}
std::uint32_t ob_get_ulong_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return read(session, object, field).as_ulong();
}
std::int64_t ob_get_longptr_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return read(session, object, field).as_longptr();
}
void* ob_get_ptr_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return read(session, object, field).pointer<void>();
}
OB_OBJECT* ob_get_inst_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    return read(session, object, field).pointer<OB_OBJECT>();
}
float* ob_get_float_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, float* value) {
    *value = read(session, object, field).as_real();
    return value;
}

ob_minor_status ob_set_int_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, std::int16_t value) {
    return write(object, field, static_cast<std::uint16_t>(value), value_word::inline16, type_int);
}
ob_minor_status ob_set_uint_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, std::uint16_t value) {
    return write(object, field, value, value_word::inline16, type_uint);
}
ob_minor_status ob_set_long_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, std::int32_t value) {
    return write(object, field, static_cast<std::uint32_t>(value), value_word::inline32, type_long);
}
ob_minor_status ob_set_ulong_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, std::uint32_t value) {
    return write(object, field, value, value_word::inline32, type_ulong);
}
ob_minor_status ob_set_float_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, float value) {
    return write(object, field, std::bit_cast<std::uint32_t>(value), value_word::real, type_real);
}
ob_minor_status ob_set_longptr_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, std::int64_t value) {
    return write(object, field, static_cast<std::uint64_t>(value), value_word::inline64, type_longptr);
}
ob_minor_status ob_set_ptr_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, void* value) {
    constexpr std::uint16_t owned = value_word::heap & value_flag::storage;
    return write(object, field, reinterpret_cast<std::uint64_t>(value),
                 static_cast<std::uint16_t>(owned | (value ? 0 : value_flag::null)), type_void);
}
ob_minor_status ob_set_array_field(COB_THIS*, OB_OBJECT* object, std::uint32_t field, ob_array* value) {
    return write(object, field, reinterpret_cast<std::uint64_t>(value), value_word::array, type_void);
}

value_record* ob_set_obinst_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                                  OB_OBJECT* value) {
    value_record* place = ob_instance_lv(session, object, field);
    if (!place) return nullptr;
    ot_assign_lvalue_obinst(session, place, value, value == nullptr);
    if (OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object))
        objmgr::note_change(session, runtime_class->group);
    return place;
}

ob_array* ob_get_array_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field,
                             std::uint32_t* count) {
    auto* array = read(session, object, field).pointer<ob_array>();
    *count = array ? ot_array_num_items(session, array) : 0;
    return array;
}

value_record* ob_instance_lv(COB_THIS*, OB_OBJECT* object, std::uint32_t field) {
    return static_cast<OB_OBJECT_SYSTEM*>(object)->getFieldLvalue(field);
}

ot_refpak* ob_instance_fldupdate_refpkt(COB_THIS* session, value_record* result, OB_OBJECT* object,
                                        std::uint32_t field) {
    ot_refpak* packet = ot_build_field_refpak(session, group_id_of(session, object), object, field, 0, 1);
    if (packet) objmgr::carry_packet(result, packet, read(session, object, field).flags, packet->type);
    return packet;
}

std::uint16_t ob_instance_flditemupdate_refpkt(COB_THIS* session, value_record* result, OB_OBJECT* object,
                                               std::uint32_t field, std::uint32_t item,
                                               value_record* item_value, std::uint32_t extra) {
    objmgr::carry_packet(
        result,
        ot_build_obinst_field_refpak(session, extra, group_id_of(session, object), object, field, item), 0,
        item_value->type);
    return result->type;
}

std::uint16_t ob_instance_simple_refpkt(COB_THIS* session, value_record* result, OB_OBJECT* object,
                                        std::uint32_t field) {
    value_record* place = ob_instance_lv(session, object, field);
    if (!place) {
        *result = {0, value_word::heap | value_flag::null, type_void};
        return type_void;
    }
    objmgr::carry_packet(result, ot_build_simple_refpak(session, place, group_id_of(session, object)), 0,
                         place->type);
    return result->type;
}
