// Writes values to places of type any, once these are found.
#include "../calls/variablesteps.h"
#include "../texts/texts.h"
#include "anysteps.h"
#include "momentsteps.h"
#include "objectsteps.h"
#include "shr/datetime.h"
#include "values/lastingtexts.h"

namespace engine {

using namespace texts;

position pass(COB_THIS* session, const rt_instruction* ip, frame* at) { NEXT(ip + 1, at); }

namespace {

// Whether the record is a variable of the running routine, whose data no other routine can share.
bool is_own_variable(const rt_instruction* ip, frame* at, const value_record& record) {
    return &record == &slot(at, ip->a).value;
}

// Empties a record for its next value. False, and nothing has happened, when more than freeing is needed.
bool empty(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    const bool is_held = record.bits && (record.kind() == storage_kind::heap || record.is_array());
    if (is_held && (record.is_array() || record.reference_mode() || is_class_type(record.type))) return false;
    const bool is_in_block = is_held && record.pointer<value_record>() != &record + 1;
    if (is_in_block && !is_own_variable(ip, at, record) && !may_replace_data(session, at, record))
        return false;
    if (is_in_block) shr_heap_free(session->heap, record.pointer<void>());
    record.bits = 0;
    return true;
}

std::size_t cell_size(const value_record& value) {
    return is_moment(value.type)        ? sizeof(shr_datetime)
           : value.type == type_decimal ? sizeof(shr_dec)
                                        : sizeof(double);
}
// Returns a cell for the value. For a number on the stack it lies behind the record.
void* new_cell(COB_THIS* session, value_record& record, const value_record& value) {
    if (!is_moment(value.type) && is_on_stack(session, record)) return &record + 1;
    return shr_heap_alloc(session->heap, cell_size(value), session->value_subpool);
}

// Writes a number or moment to the cell that its record points to. False when nothing has happened.
bool put_cell(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
              const value_record& value) {
    const bool has_cell = record.type == value.type && record.bits && record.kind() == storage_kind::heap &&
                          !record.is_array() && !record.reference_mode() &&
                          (!is_moment(value.type) || is_own_variable(ip, at, record));
    void* cell = has_cell ? record.pointer<void>() : new_cell(session, record, value);
    if (!cell) return false;
    if (!has_cell && !empty(session, ip, at, record)) {
        if (cell != &record + 1) shr_heap_free(session->heap, cell);
        return false;
    }
    if (value.type == type_decimal)
        copy_decimal(cell, value.pointer<void>());
    else
        std::memmove(cell, value.pointer<void>(), cell_size(value));
    record.set_pointer(cell);
    return true;
}

}  // namespace

bool put_number(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
                const value_record& value) {
    const bool has_cell = lies_in_cell(value.type) || is_moment(value.type);
    const bool is_there =
        has_cell ? !value.is_array() && !value.is_null() && value.bits && value.kind() == storage_kind::heap
                 : lies_in_record(value) && !is_class_type(value.type);
    if (!is_there) return false;
    const bool shares_cell = has_cell && record.kind() == storage_kind::heap && record.bits == value.bits;
    if (&record == &value || shares_cell) return true;
    if (has_cell ? !put_cell(session, ip, at, record, value) : !empty(session, ip, at, record)) return false;
    if (!has_cell) record.bits = value.is_null() ? 0 : value.bits;
    const std::uint32_t word =
        word_in_any(record, value) | (value.type == type_decimal ? value_flag::detail : 0);
    std::memcpy(&record.flags, &word, sizeof word);
    return true;
}

namespace {

// Empties the variable and makes it a text, to which others can be appended.
bool become_text(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    if (record.type == type_string && record.kind() == storage_kind::heap && !record.is_array()) return true;
    if (!empty(session, ip, at, record)) return false;
    record.set_pointer(values::empty_text(session));
    put_type(record, type_string,
             (record.flags & values::kept_flags) | value_flag::takes_any | value_word::heap);
    return true;
}

// Prepares the record for an object, if it doesn't have one. False when nothing has happened.
bool become_object(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
                   const value_record& value) {
    if (!value.bits || value.is_null() || !(holds_object(record) || empty(session, ip, at, record)))
        return false;
    const std::uint32_t word = word_in_any(record, value);
    std::memcpy(&record.flags, &word, sizeof word);
    return true;
}

}  // namespace

position put_number_in_any(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    if (!put_number(session, ip, at, record, slot(at, ip->c).value)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

position put_any(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record) {
    const rt_instruction* source = ip + 1;
    if (ip->c > 1 || names_text(source, at)) {
        if (!become_text(session, ip, at, record)) return bail_out(session, ip, at);
        return is_own_variable(ip, at, record) ? put_texts(session, ip, at, record)
                                               : put_public_texts(session, ip, at, record);
    }
    const value_record& value = slot(at, source->a).value;
    if (holds_object(value)) {
        if (!become_object(session, ip, at, record, value)) return bail_out(session, ip, at);
        return put_object(session, source, at, record, source->b == text_operand);
    }
    if (!put_number(session, ip, at, record, value)) return bail_out(session, ip, at);
    release(session, source, 1, at);
    NEXT(ip + 2, at);
}

}  // namespace engine
