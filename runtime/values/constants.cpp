// Moves values into a group's constant pool, and copies them out of it.
//
// A cursor or procedure that a class inherits is a constant of another group: the constant here then holds a
// global symbol that names that group, and the reference of the constant there. The copy of a cursor or
// procedure in the heap ends with a pointer to the group that its data came from.
#include "cells.h"
#include "objmgr/classes.h"
#include "objmgr/constantpool.h"
#include "objmgr/loader.h"
#include "objmgr/variables.h"
#include "shr/decimal.h"
#include "values/convert.h"
#include "values/lastingtexts.h"

namespace {

struct foreign_constant {
    std::uint32_t symbol;
    std::uint32_t reference;
};
constexpr std::uint16_t foreign_constant_kind = 21;
constexpr std::uint16_t is_foreign = 0x0002;  // a value of the detail bits

bool is_statement(const value_record& record) {
    return record.type == type_cursor || record.type == type_dbproc;
}

void refer_to(value_record& record, std::uint32_t reference) {
    record.bits = reference;
    record.set_kind(storage_kind::constant);
}
void point_to(value_record& record, const void* data) {
    record.set_pointer(data);
    record.set_kind(storage_kind::heap);
}

// Copies the data of a constant that lies in the group's pool.
void* copy_to_heap(COB_THIS* session, ob_group* group, std::uint32_t reference, value_record* record) {
    value_record constant{reference, value_word::constant, record->type};
    const void* data = ob_get_const(session, group, reference);
    if (!data) return nullptr;
    if (record->type == type_string) {
        if (char16_t* text = values::lasting_text(session, static_cast<const char16_t*>(data))) {
            point_to(*record, text);
            return text;
        }
    }
    std::uint32_t size = ot_value_cell_size(session, &constant, group);
    void* cell = shr_heap_alloc(session->heap, size, session->value_subpool);
    if (!cell) {
        record->set_kind(storage_kind::heap);
        values::hold(session, record, nullptr);
        return nullptr;
    }
    std::memcpy(cell, data, size);
    if (is_statement(*record))
        std::memcpy(static_cast<std::byte*>(cell) + size - sizeof group, &group, sizeof group);
    point_to(*record, cell);
    return cell;
}

// Returns the kind of constant that holds a cell of the type; 65535 when there is none.
std::uint16_t kind_of_constant(std::uint16_t type) {
    switch (type) {
        case type_string:
        case type_blob: return conpool_text;
        case type_double: return conpool_double;
        case type_decimal: return conpool_decimal;
        case type_date:
        case type_time:
        case type_datetime: return conpool_moment;
        case type_longlong: return conpool_value64;
        default: return no_index;
    }
}

std::uint32_t store(COB_THIS* session, value_record* record, std::uint32_t* success, bool free_cell) {
    *success = 1;
    void* cell = record->pointer<void>();
    std::uint16_t kind = kind_of_constant(record->type);
    if (record->kind() != storage_kind::heap || record->is_array() || kind == no_index || !cell)
        return record->as_ulong();
    std::uint32_t size = ot_value_cell_size(session, record, session->current_group);
    std::uint32_t reference = ob_set_const(session, session->current_group, cell, size, kind, 1);
    *success = reference != no_offset;
    if (!*success) return reference;
    if (free_cell) shr_heap_free(session->heap, cell);
    refer_to(*record, reference);
    return reference;
}

}  // namespace

void* ot_copy_const_to_heap(COB_THIS* session, ob_group* group, value_record* record) {
    if (record->kind() != storage_kind::constant) return record->pointer<void>();
    std::uint32_t reference = record->as_ulong();
    if (is_statement(*record) && (record->flags & value_flag::detail) == is_foreign) {
        auto* foreign = static_cast<const foreign_constant*>(ob_get_const(session, group, reference));
        if (!foreign) return nullptr;
        reference = foreign->reference;
        group = objmgr::group_of_symbol(session, group, foreign->symbol);
    }
    return copy_to_heap(session, group, reference, record);
}

void* ot_resolve_const_ptr(COB_THIS* session, ob_group* group, value_record* record) {
    if (record->kind() == storage_kind::constant && !is_statement(*record))
        point_to(*record, ob_get_const(session, group, record->as_ulong()));
    return record->pointer<void>();
}

std::uint32_t ot_move_value_to_const(COB_THIS* session, value_record* record, std::uint32_t* success) {
    return store(session, record, success, true);
}

std::uint32_t ot_set_value_const_ref(COB_THIS* session, value_record* record, std::uint32_t* success) {
    return store(session, record, success, false);
}

void ot_store_class_ref_as_const(COB_THIS* session, value_record* record, std::uint16_t group_id,
                                 std::uint32_t* success) {
    constexpr std::uint16_t reference = 0, used_as_type = 2;
    *success = 0;
    session->last_status = 0;
    ob_group *group = find_group(session, group_id), *here = session->current_group;
    if (!group || !here) return;
    const char16_t* name = group->name();
    ob_glbsym_entry known{};
    if (const ob_glbsym_entry* declared = ob_glbsym_decl_search(session, here, name, glbsym_class)) {
        known = *declared;
    } else {
        ob_group* ancestor_group = group;
        known.group_id = group_id;
        known.symbol_id = ob_type_reference(session, group, name);
        known.type = ob_get_ancestor_system_class(session, &ancestor_group, known.symbol_id);
    }
    ob_index symbol = ob_add_glbsym_class(session, here, name, reference, used_as_type, known.group_id,
                                          known.symbol_id, known.type);
    if (symbol == no_index) return;
    foreign_constant constant{symbol, record->as_ulong()};
    std::uint32_t stored = ob_set_const(session, here, &constant, sizeof constant, foreign_constant_kind, 1);
    if (stored == no_offset) return;
    *success = 1;
    refer_to(*record, stored);
    record->flags = (record->flags & ~value_flag::detail) | is_foreign;
}

void* ot_copy_group_const_to_heap(COB_THIS* session, value_record* record, std::uint16_t group_id) {
    return copy_to_heap(session, find_group(session, group_id), record->as_ulong(), record);
}
