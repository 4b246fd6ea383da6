// Gives values data of their own: copies of other data, or the initial data of variables and fields.
#include "cells.h"
#include "faults.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "objmgr/plainvalues.h"
#include "objmgr/variables.h"
#include "shr/datetime.h"
#include "shr/smalldecimal.h"
#include "shr/text.h"
#include "values/arrays.h"
#include "values/convert.h"
#include "values/lastingtexts.h"

namespace {

using values::hold;

constexpr int default_places = 2;

// Replaces an array, which may be borrowed, by a copy that the record owns.
void copy_array(COB_THIS* session, value_record* record) {
    if (!record->bits) return;
    record->set_pointer(ot_copy_array(session, record->pointer<ob_array>()));
    record->flags &= ~value_flag::reference_mode;
}

// Stores the text's length with the copy, which saves looking for the end later.
void* copy_text(COB_THIS* session, const char16_t* text) {
    const std::uint32_t length = shr_text_length(text);
    const std::size_t size = (std::size_t{length} + 1) * sizeof(char16_t);
    void* copy = shr_heap_alloc_measured(session->heap, size, session->value_subpool);
    if (!copy) return nullptr;
    *shr_heap_measure(copy).number = length;
    return std::memcpy(copy, text, size);
}

void copy_cell(COB_THIS* session, value_record* record) {
    const void* data = ot_get_valptr(session, record);
    if (!data) return;
    void* copy = record->type == type_string
                     ? copy_text(session, static_cast<const char16_t*>(data))
                     : values::copy_cell(session, session->value_subpool, data,
                                         ot_value_cell_size(session, record, session->current_group));
    record->flags &= ~value_flag::reference_mode;
    record->set_kind(storage_kind::heap);
    hold(session, record, copy);
}

void copy_object(COB_THIS* session, value_record* record, bool external, bool register_holder) {
    auto* object = record->pointer<OB_OBJECT>();
    if (!object) return;
    if (record->flags & value_flag::autoinstantiated) {
        object = ob_copy_rtinst(session, object);
        record->set_pointer(object);
    }
    if (object && register_holder) ob_add_reference_entry(object, record, !external);
}

void create_instance(COB_THIS* session, value_record* record, ob_group* group) {
    if (record->bits) return;
    OB_OBJECT* object = ob_create_obinst(session, class_handle(group ? group->id : no_index, record->type));
    if (!object) return;
    record->set_pointer(object);
    ob_add_reference_entry(object, record, 1);
    record->flags &= ~value_flag::null;
}

template <typename Cell>
void* new_cell(COB_THIS* session, shr_subpool subpool, const Cell& data) {
    return values::copy_cell(session, subpool, &data, sizeof data);
}

shr_dec zero_with_places(unsigned places) {
    shr_dec zero;
    shr::small_decimal::put_together(zero, 0, places == no_places ? default_places : places);
    return zero;
}

// January 1, 1900.
constexpr shr_datetime first_date = [] {
    shr_datetime date{};
    date.day = 1;
    return date;
}();

void create_cell(COB_THIS* session, value_record* record, shr_subpool subpool) {
    if (record->type == type_blob)
        hold(session, record, ob_alloc_blob_in_subpool(session, 0, subpool));
    else if (values::has_plain_cell({0, value_word::heap, record->type}))
        hold(session, record, values::first_cell(session, *record, subpool));
}

void create_fixed_blob(COB_THIS* session, value_record* record, shr_subpool subpool) {
    ob_blob* blob = ob_alloc_blob_in_subpool(session, record->as_ulong(), subpool);
    if (blob) std::memset(blob->data, 0, blob->length);
    record->flags &= ~value_flag::null;
    record->set_kind(storage_kind::heap);
    hold(session, record, blob);
}

}  // namespace

void* values::first_cell(COB_THIS* session, const value_record& declared, shr_subpool subpool) {
    switch (declared.type) {
        case type_decimal: return new_cell(session, subpool, zero_with_places(declared.detail()));
        case type_string: return empty_text(session);
        case type_date:
        case type_datetime: return new_cell(session, subpool, first_date);
        case type_time: return new_cell(session, subpool, shr_datetime{});
        default: return new_cell(session, subpool, std::uint64_t{0});
    }
}

void* values::copy_of_cell(COB_THIS* session, const value_record& value) {
    shr_subpool subpool = session->value_subpool;
    switch (value.type) {
        case type_string: {
            auto* text = value.pointer<char16_t>();
            return is_lasting(text) ? text : copy_text(session, text);
        }
        case type_decimal: return copy_cell(session, subpool, value.pointer<void>(), sizeof(shr_dec));
        case type_double:
        case type_longlong: return copy_cell(session, subpool, value.pointer<void>(), sizeof(double));
        default:
            return copy_cell(session, subpool, value.pointer<void>(),
                             ot_value_cell_size(session, &value, session->current_group));
    }
}

void ot_dup_heap_cell(COB_THIS* session, value_record* record) {
    if (record->bits) copy_cell(session, record);
}

void ot_dup_value_data(COB_THIS* session, std::uint16_t group_id, value_record* record,
                       std::uint32_t copy_cells, std::uint32_t external, std::uint32_t register_holder) {
    if (record->is_array()) {
        copy_array(session, record);
    } else if (holds_object(*record)) {
        copy_object(session, record, external, register_holder);
    } else if (!ot_type_loc(session, record)) {
        return;
    } else if (record->kind() == storage_kind::constant) {
        ob_group* group =
            group_id == no_index ? session->current_group : ob_group_data_srch(session, group_id);
        ot_copy_const_to_heap(session, group, record);
    } else if (record->kind() == storage_kind::heap && copy_cells &&
               record->pointer<char16_t>() != values::empty_text(session)) {
        ot_dup_heap_cell(session, record);
    }
}

std::uint32_t ot_duplicate_any(COB_THIS* session, value_record* record) {
    if (record->is_array()) {
        copy_array(session, record);
        return 1;
    }
    if (is_class_type(record->type) || record->is_null()) return 1;
    switch (record->type) {
        case type_string:
        case type_blob:
        case type_date:
        case type_time:
        case type_datetime: copy_cell(session, record); break;
        case type_basictype:
            values::report_fault(session, "Invalid type in ot_duplicate_any", "otany", __LINE__);
            break;
        default: break;
    }
    return 1;
}

void ot_init_field_value(COB_THIS* session, value_record* record, ob_group* group, shr_subpool subpool) {
    if (holds_object(*record) && record->flags & value_flag::autoinstantiated &&
        session->run_mode != mode_minimal) {
        create_instance(session, record, group);
    } else if (record->kind() == storage_kind::heap && !record->bits) {
        record->flags &= ~value_flag::null;
        create_cell(session, record, subpool);
    } else if (record->kind() == storage_kind::inline32 && record->type == type_blob) {
        create_fixed_blob(session, record, subpool);
    }
}

void ot_init_value_storage(COB_THIS* session, ob_group* group, value_record* record) {
    if (record->kind() == storage_kind::constant)
        ot_copy_const_to_heap(session, group, record);
    else if (ot_type_loc(session, record))
        ot_init_field_value(session, record, group, session->value_subpool);
}

void ot_reset_array_elements(COB_THIS* session, ob_array* array, std::uint32_t flag) {
    ob_reset_array_elements(session, array, flag);
}
