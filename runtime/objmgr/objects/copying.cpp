// Copies of structures that run no script and raise no error.
#include <algorithm>
#include <cstring>
#include <utility>

#include "activities.h"
#include "objectparts.h"
#include "objects.h"
#include "plainvalues.h"
#include "shr/decimal.h"

namespace {

inline bool is_inline_value(const value_record& value) {
    return !value.is_array() && value.kind() != storage_kind::heap;
}
inline bool leads_nowhere(const value_record& value) {
    return !value.bits || is_inline_value(value) || (values::has_plain_cell(value) && !value.is_null());
}

// Nobody but its one holder knows the object, and no script waits for its end.
bool is_replaced_unseen(COB_THIS* session, const OB_OBJECT_LOCAL& object) {
    return object.holder_count() == 1 && !(object.on_stack.operands | object.on_stack.frames) &&
           object.phase == OB_OBJECT_LOCAL::life::alive && !object.underlying && !session->shared_operands &&
           !is_told(session, activity::object_destroy) && !is_told(session, activity::object_create) &&
           !trace_active(session) && !objmgr::runs_event(session, object.runtime_class, 1);
}

// The block of the old text may have room for the new one.
bool take_text(char16_t* cell, char16_t* text) {
    const shr_block_measure room = shr_heap_measure(cell), length = shr_heap_measure(text);
    if (!room.number || !length.number || *length.number >= room.size / sizeof(char16_t)) return false;
    std::memcpy(cell, text, (*length.number + 1) * sizeof(char16_t));
    *room.number = *length.number;
    return true;
}

// What lies in a cell of the same type can stay there.
bool take_cell(value_record& to, const value_record& from) {
    if (to.type != from.type) return false;
    if (from.type == type_string) return take_text(to.pointer<char16_t>(), from.pointer<char16_t>());
    if (from.type != type_double && from.type != type_decimal) return false;
    std::memcpy(to.pointer<void>(), from.pointer<void>(),
                from.type == type_double ? sizeof(double) : sizeof(shr_dec));
    return true;
}

// Both lead nowhere. False when there is no memory; the value is whole in any case.
bool take_value(COB_THIS* session, value_record& to, const value_record& from) {
    const bool is_cell = from.bits && !is_inline_value(from), had_cell = to.bits && !is_inline_value(to);
    void* cell = to.pointer<void>();
    if (is_cell && had_cell && take_cell(to, from)) {
        to.flags = from.flags;
        return true;
    }
    void* copy = is_cell ? values::copy_of_cell(session, from) : nullptr;
    if (is_cell && !copy) return false;
    to = from;
    if (is_cell) to.set_pointer(copy);
    if (had_cell) shr_heap_free(session->heap, cell);
    return true;
}

}  // namespace

OB_OBJECT* OB_OBJECT_LOCAL::clone_plain() const {
    if (parent || !std::all_of(fields, fields + field_count, leads_nowhere)) return nullptr;
    OB_OBJECT_LOCAL* copy = allocate_twin();
    for (std::uint32_t i = 0; copy && i < field_count; ++i) {
        copy->fields[i] = fields[i];
        if (!fields[i].bits || is_inline_value(fields[i])) continue;
        copy->fields[i].set_pointer(values::copy_of_cell(session, fields[i]));
        if (!copy->fields[i].bits) std::exchange(copy, nullptr)->discard();
    }
    return copy;
}

bool OB_OBJECT_LOCAL::take_values(const OB_OBJECT_LOCAL& from) {
    if (runtime_class != from.runtime_class || !is_replaced_unseen(session, *this)) return false;
    bool are_inline = true;
    for (std::uint32_t i = 0; i < field_count; ++i) {
        if (is_inline_value(fields[i]) && is_inline_value(from.fields[i])) continue;
        are_inline = false;
        if (!leads_nowhere(fields[i]) || !leads_nowhere(from.fields[i])) return false;
    }
    if (are_inline) {
        std::memcpy(static_cast<void*>(fields), from.fields, field_count * sizeof(value_record));
        return true;
    }
    for (std::uint32_t i = 0; i < field_count; ++i)
        if (!take_value(session, fields[i], from.fields[i])) return false;
    return true;
}
