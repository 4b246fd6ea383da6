#include "fieldsteps.h"

#include "fields.h"
#include "operands.h"
#include "steps.h"

namespace engine {

namespace {

inline OB_OBJECT* object_at(frame* at, std::int32_t place) {
    return slot(at, place).value.pointer<OB_OBJECT>();
}
inline value_record* field_of(const OB_OBJECT* object, const rt_instruction* ip) {
    return reinterpret_cast<value_record*>(reinterpret_cast<std::byte*>(object->fields) + ip->b);
}
inline std::uint32_t flags_and_type(const value_record& value) {
    std::uint32_t word;
    std::memcpy(&word, &value.flags, sizeof word);
    return word;
}

// Whether the object is here and has the field.
inline bool has_field(const OB_OBJECT* object, const rt_instruction* ip) {
    return object && object->runtime_class &&
           static_cast<std::uint32_t>(ip->b) / sizeof(value_record) <
               static_cast<const OB_OBJECT_WITH_FIELDS*>(object)->field_count;
}

inline void read_field(expr_stack_slot& to, const value_record& field) {
    to.value.bits = field.bits;
    std::uint32_t word = flags_and_type(field);
    std::memcpy(&to.value.flags, &word, sizeof word);
}
inline bool read_double(expr_stack_slot& to, const value_record& field) {
    if (field.kind() != storage_kind::heap) return false;
    bool null = field.is_null() || !field.bits;
    put_complete<type_double>(to, null ? 0 : *field.pointer<double>(), null ? value_flag::null : 0);
    return true;
}

}  // namespace

position get_field(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const OB_OBJECT* object = object_at(at, ip->a);
    if (!has_field(object, ip)) [[unlikely]]
        return bail_out(session, ip, at);
    read_field(slot(at, ip->c), *field_of(object, ip));
    NEXT(ip + 1, at);
}
position get_own_field(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!at->object) [[unlikely]]
        return bail_out(session, ip, at);
    read_field(slot(at, ip->c), *field_of(at->object, ip));
    NEXT(ip + 1, at);
}
position get_double_field(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const OB_OBJECT* object = object_at(at, ip->a);
    if (!has_field(object, ip) || !read_double(slot(at, ip->c), *field_of(object, ip))) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}
position get_own_double_field(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!at->object || !read_double(slot(at, ip->c), *field_of(at->object, ip))) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

position set_field(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const OB_OBJECT* object = object_at(at, ip->a);
    if (!object) [[unlikely]]
        return bail_out(session, ip, at);
    const value_record& value = slot(at, ip->c).value;
    value_record* field = field_of(object, ip);
    field->bits = value.bits;
    std::uint32_t word =
        (flags_and_type(*field) & ~std::uint32_t{value_flag::null}) | (value.flags & value_flag::null);
    std::memcpy(&field->flags, &word, sizeof word);
    NEXT(ip + 1, at);
}
position set_field_plain(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const OB_OBJECT* object = object_at(at, ip->a);
    if (!object) [[unlikely]]
        return bail_out(session, ip, at);
    value_record* field = field_of(object, ip);
    field->bits = slot(at, ip->c).value.bits;
    if (field->is_null()) [[unlikely]] {
        std::uint32_t word = flags_and_type(*field) & ~std::uint32_t{value_flag::null};
        std::memcpy(&field->flags, &word, sizeof word);
    }
    NEXT(ip + 1, at);
}

namespace {

// Whether the field is an ordinary one of this object's class, which stands in the instruction from then on.
[[gnu::noinline]] bool learn_class(COB_THIS* session, const rt_instruction* ip, const OB_OBJECT* object) {
    if (!has_field(object, ip)) return false;
    const OB_RUNTIME_CLASS* runtime_class = object->runtime_class;
    if (ob_field_requires_update_notification(session, runtime_class->group, runtime_class->class_id,
                                              static_cast<std::uint32_t>(ip->b) / sizeof(value_record)))
        return false;
    const_cast<rt_instruction*>(ip)->data = object->runtime_class;
    return true;
}
inline value_record* find_field(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const OB_OBJECT* object = object_at(at, ip->a);
    if (!object) return nullptr;
    if (object->runtime_class != ip->data && !learn_class(session, ip, object)) return nullptr;
    return object->runtime_class ? field_of(object, ip) : nullptr;
}
inline void put_null(value_record* field, const value_record& value) {
    std::uint32_t word =
        (flags_and_type(*field) & ~std::uint32_t{value_flag::null}) | (value.flags & value_flag::null);
    std::memcpy(&field->flags, &word, sizeof word);
}

}  // namespace

position set_field_of_any(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record* field = find_field(session, ip, at);
    if (!field) [[unlikely]]
        return bail_out(session, ip, at);
    const value_record& value = slot(at, ip->c).value;
    field->bits = value.bits;
    put_null(field, value);
    NEXT(ip + 1, at);
}
position set_cell_of_any(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record* field = find_field(session, ip, at);
    const expr_stack_slot& value = slot(at, ip->c);
    if (!field || field->kind() != storage_kind::heap || !field->bits || is_null(value)) [[unlikely]]
        return bail_out(session, ip, at);
    std::memcpy(field->pointer<void>(), value.cell, sizeof(double));
    put_null(field, value.value);
    NEXT(ip + 1, at);
}

position need_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!has_field(object_at(at, ip->a), ip)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

namespace {

[[gnu::noinline]] position release(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    drop(session);
    return proceed(session, ip + 1, at);
}

}  // namespace

position drop_operand(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& dropped = slot(at, ip->a);
    if (dropped.flags || (dropped.value.bits && holds_object(dropped.value))) [[unlikely]]
        return release(session, ip, at);
    NEXT(ip + 1, at);
}

}  // namespace engine
