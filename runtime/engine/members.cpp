// Opcodes that read fields of objects, and that make and destroy objects.
//
// The compiled code names a field by a constant of its group, which has the field's name and number. A class
// of another group may have changed since; so in development the number is looked up by name, until it is
// settled.
#include "engine/errornumbers.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "operands.h"
#include "results.h"

namespace {

using namespace engine;

// This bit in `name` says that the number is final. Offsets of names are even.
constexpr std::uint32_t settled = 1;

struct named_field {
    std::uint32_t name;
    std::uint16_t number;
};

std::uint16_t class_group_of(COB_THIS* session, OB_OBJECT* object) {
    const OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object);
    return runtime_class && runtime_class->group ? runtime_class->group->id : current_group_id(session);
}

// Stores a final number. Other sessions may do the same at once, and find the same number.
void settle(named_field* field, std::uint16_t number) {
    __atomic_store_n(&field->number, number, __ATOMIC_RELAXED);
    __atomic_fetch_or(&field->name, settled, __ATOMIC_RELEASE);
}

// Finds a field by name. When the class has no such field any more, raises an error and returns 65535.
[[gnu::noinline]] ob_index find_field(COB_THIS* session, OB_OBJECT* object, named_field* field,
                                      std::uint32_t name) {
    const ob_group* running = session->current_group;
    ob_group* group = nullptr;
    auto class_id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &group));
    if (group == running ||
        (group && group->modified <= running->built && !ob_is_ancestor_newer(session, group, class_id))) {
        settle(field, field->number);
        return field->number;
    }
    ob_field_reference reference;
    ob_index found =
        ob_type_field_ref(session, &group, &class_id, static_cast<const char16_t*>(constant(session, name)),
                          session->current_group, class_of(session->running_class_handle), &reference);
    if (found == no_index)
        fail(session, error::unresolved_property);
    else if (session->linking->is_active)
        settle(field, found);
    return found;
}

inline ob_index number_of(COB_THIS* session, OB_OBJECT* object, const value_record& reference) {
    auto* field = static_cast<named_field*>(constant(session, reference.as_ulong()));
    std::uint32_t name = __atomic_load_n(&field->name, __ATOMIC_ACQUIRE);
    if (name & settled || !session->development_env) [[likely]]
        return __atomic_load_n(&field->number, __ATOMIC_RELAXED);
    return find_field(session, object, field, name);
}

// The field that two operands name: the object, counted from the top, and the reference above it.
struct field_place {
    OB_OBJECT* object = nullptr;
    ob_index number = no_index;

    explicit operator bool() const { return number != no_index; }
};
field_place find_place(COB_THIS* session, std::uint32_t at) {
    const value_record &object = operand(session, at).value, &reference = operand(session, at - 1).value;
    field_place place;
    bool is_named = holds_object(object) && !object.is_null() && !reference.is_null();
    if (is_named) place.object = object.pointer<OB_OBJECT>();
    if (place.object)
        place.number = number_of(session, place.object, reference);
    else
        fail_without_object(session, at);
    return place;
}

// `put` pushes what the field holds, `put_null` what stands for it when it can't be had.
template <typename Put, typename PutNull>
inline std::int32_t read_field(COB_THIS* session, Put put, PutNull put_null) {
    field_place field = find_place(session, 2);
    value_record value;
    std::int32_t status = go_on;
    if (!field) {
        put_null();
    } else if (field.object->getField(field.number, &value) < 0) {
        put_null();
        status = stop;
    } else {
        put(value, field.object);
    }
    replace_operands(session, 2);
    return status;
}

template <std::uint16_t type>
std::int32_t read_number(COB_THIS* session) {
    return read_field(
        session, [&](const value_record& value, OB_OBJECT*) { push_number<type>(session, value); },
        [&] { numbers::put<type>(push(session), numbers::zero<numbers::number<type>>, true); });
}

// Puts the packet in place of the operands.
std::int32_t refer_to(COB_THIS* session, const ot_refpak* packet, std::uint32_t operands) {
    if (packet)
        put_reference(push(session), packet, expr_stack_slot::owns_packet);
    else
        push_null(session, type_void, no_index);
    replace_operands(session, operands);
    return packet ? go_on : stop;
}

// Pushes the operand of a new object before the object's constructor runs.
template <typename Make>
std::int32_t create(COB_THIS* session, Make make) {
    push_null(session, no_class, no_index);
    expr_stack_slot& slot = operand(session, 1);
    bool made = make(&slot.value);
    if (made && slot.value.bits) slot.group_id = class_group_of(session, slot.value.pointer<OB_OBJECT>());
    return made ? go_on : stop;
}

std::int32_t create_named(COB_THIS* session, const char16_t* name) {
    return create(session, [&](value_record* made) {
        return ob_create_object_using(session, made, session->current_object, name) >= 0;
    });
}

}  // namespace

OPCODE(dot) {
    return read_field(
        session,
        [&](const value_record& value, OB_OBJECT* object) {
            bool ends = ends_with_operand(object);
            push_value(session, value, class_group_of(session, object));
            if (ends) make_owned(session, operand(session, 1));
        },
        [&] { push_null(session, operand(session, 2).value.type, no_index); });
}

OPCODE(dot_any) {
    return read_field(
        session,
        [&](const value_record& value, OB_OBJECT* object) {
            push_any(session, value, class_group_of(session, object));
        },
        [&] { push_null(session, operand(session, 2).value.type, no_index); });
}

OPCODE(dot_double) { return read_number<type_double>(session); }
OPCODE(dot_longlong) { return read_number<type_longlong>(session); }
OPCODE(dot_dec) { return read_number<type_decimal>(session); }

OPCODE(dot_lv) {
    field_place field = find_place(session, 2);
    if (!field || !ip[1]) {
        push_null(session, type_void, no_index);
        replace_operands(session, 2);
        return go_on;
    }
    constexpr std::uint16_t tells_window = 2;
    return refer_to(session,
                    ot_build_field_refpak(session, class_group_of(session, field.object), field.object,
                                          field.number, 0, ip[1] == tells_window),
                    2);
}

OPCODE(dot_fld_update_index_rp) {
    constexpr std::uint32_t no_position = 0xFFFFFFFF;
    const value_record& position = operand(session, 1).value;
    field_place field = find_place(session, 3);
    const ot_refpak* packet = nullptr;
    if (!field)
        ;
    else if (position.is_null() || position.as_ulong() == no_position)
        fail(session, error::boundary_exceeded);
    else if (ot_get_field_item_lv(session, field.object, field.number, position.as_ulong()))
        packet = ot_build_obinst_field_refpak(session, 0, class_group_of(session, field.object), field.object,
                                              field.number, position.as_ulong());
    else if (!session->pending_exception)
        fail(session, error::not_assignable);  // the array is null
    return refer_to(session, packet, 3);
}

OPCODE(create) {
    auto* name = static_cast<const std::uint32_t*>(constant(session, wide(ip + 1)));
    return create_named(session, static_cast<const char16_t*>(constant(session, *name)));
}

OPCODE(create_ext_obj) {
    auto* item = static_cast<const named_field*>(constant(session, wide(ip + 1)));
    return create(session, [&](value_record* made) {
        return ob_create_object(session, made, session->current_group, item->number) == 1;
    });
}

OPCODE(create_using) {
    expr_stack_slot& name = operand(session, 1);
    auto* text = static_cast<const char16_t*>(ot_get_valptr(session, &name.value));
    std::int32_t status;
    if (name.value.is_null() || !text) {
        status = fail_without_object(session, 1);
        push_null(session, no_class, no_index);
    } else {
        status = create_named(session, text);
    }
    if (ip[1]) free_value(session, name);
    replace_operands(session, 1);
    return status;
}

// Structures are not destroyed here: they belong to variables, even if another variable refers to them.
OPCODE(destroy) {
    auto* object = operand(session, 1).value.pointer<OB_OBJECT>();
    bool is_done = !object || operand(session, 1).value.is_null() ||
                   ob_is_rtinst_autoinstantiate(session, object) || ob_destroy_obinst(session, object);
    drop(session);
    return is_done ? go_on : stop;
}

OPCODE(lvalue_expr) {
    drop(session);
    return go_on;
}
