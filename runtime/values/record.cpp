// Reading a value's data, and freeing what a record owns.
#include "objmgr/arrays.h"
#include "objmgr/calls.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "values/arrays.h"
#include "values/assign.h"

namespace {

// Size of a cursor's or a procedure's copy in the heap.
constexpr std::uint32_t statement_cell_size = 64;

// Whether the address lies in the record's own slot or anywhere in the expression stack, its end included.
bool lies_in_stack(const COB_THIS* session, const value_record* record, const void* cell) {
    // In a slot the cell follows the record directly, so record + 1 is the record's own cell. This
    // test also covers a slot that lies outside the expression stack.
    if (cell == record + 1) return true;
    const expr_stack_slot* base = session->expr_stack_base;
    // The capacity counts slots, not bytes. Without a stack, only the slot's own cell counts.
    return base && cell >= base && cell <= base + session->expr_stack_capacity;
}

void trace_kept_cell(COB_THIS* session, const value_record* record) {
    trace_line(session, trace::memory, "ot_free_val_ptr not freeing: %#08lX\n",
               static_cast<std::uint32_t>(record->bits));
    trace_line(session, trace::memory, "expr_stack: %#08lX\n", trace_address(session->expr_stack_base));
    trace_line(session, trace::memory, "expr_stack_size: %u\n", session->expr_stack_capacity);
    trace_line(session, trace::memory, "node: %#08lX\n", trace_address(record));
}

}  // namespace

// A constant's bits are not an address but a number that is looked up in the current group, so the
// group that owns the constant must be current. For a constant of another group use
// ot_get_group_valptr. Bits of other kinds are taken as a pointer, so the record must not hold an
// inline value.
void* ot_get_valptr(COB_THIS* session, const value_record* record) {
    return record->kind() == storage_kind::constant
               ? ob_get_const(session, session->current_group, record->as_ulong())
               : record->pointer<void>();
}

void* ot_get_group_valptr(COB_THIS* session, const value_record* record, std::uint16_t group_id) {
    return record->kind() == storage_kind::constant
               ? ob_get_group_const(session, group_id, record->as_ulong())
               : record->pointer<void>();
}

// The flags go in first because kind() reads them. An index starts as no_index since 0 would be a
// valid position; other kinds start with zero bits. Old data is overwritten, not freed.
void ot_init_data_node(COB_THIS*, value_record* record, std::uint16_t type, std::uint16_t flags) {
    record->flags = flags;
    record->type = type;
    bool index = record->kind() == storage_kind::none || record->kind() == storage_kind::index;
    record->bits = index ? no_index : 0;
}

// Returns bytes, or 0 for types without a cell and for texts or blobs without data. The text "abc"
// needs (3 + 1) * 2 = 8 bytes, and a blob of 10 bytes needs 10 + 4 + 1 = 15.
std::uint32_t ot_value_cell_size(COB_THIS* session, const value_record* record, ob_group* group) {
    switch (record->type) {
        case type_double:
        case type_longlong: return sizeof(double);
        case type_decimal: return sizeof(shr_dec);
        case type_date:
        case type_time:
        case type_datetime: return sizeof(shr_datetime);
        case type_cursor:
        case type_dbproc: return statement_cell_size;
        case type_string:
        case type_blob: break;
        default: return 0;
    }
    const void* data = record->kind() == storage_kind::constant
                           ? ob_get_const(session, group, record->as_ulong())
                           : record->pointer<void>();
    if (!data) return 0;
    if (record->type == type_blob)
        return static_cast<const ob_blob*>(data)->length + sizeof(std::uint32_t) + 1;
    std::size_t length = std::char_traits<char16_t>::length(static_cast<const char16_t*>(data));
    return static_cast<std::uint32_t>((length + 1) * sizeof(char16_t));
}

// Frees the cell only if the heap owns it: a cell in a slot goes with its slot, and instances are
// left to ob_clear_instance_ref. While operands are shared, leave_cell_to_operand may take the
// cell over. The bits become 0 in each case, so a second call frees nothing; type and flags stay.
void ot_free_val_ptr(COB_THIS* session, value_record* record) {
    if (record->kind() == storage_kind::heap && !is_class_type(record->type) && !record->is_null()) {
        void* cell = record->pointer<void>();
        if (!cell || lies_in_stack(session, record, cell)) {
            if (trace_active(session)) trace_kept_cell(session, record);
        } else if (!session->shared_operands || !objmgr::leave_cell_to_operand(session, cell)) {
            shr_heap_free(session->heap, cell);
        }
    }
    record->bits = 0;
}

// Arrays come first, because their type is that of their items and would mislead the tests below.
// Borrowed arrays are left to their owner. A packet of a class type reaches ot_free_val_ptr, which
// frees nothing for class types and just clears the bits.
void ot_free_out_node(COB_THIS* session, value_record* record) {
    bool packet = record->is_packet();
    bool borrowed = record->reference_mode() == value_flag::read_only;
    if (record->is_array() && !packet) {
        if (!borrowed) ot_free_array(session, record);
        return;
    }
    if (record->is_null() || record->kind() != storage_kind::heap || !record->bits) return;
    if (is_class_type(record->type) && !packet)
        ob_clear_instance_ref(session, record);
    else if (!borrowed || values::is_number_in_cell(*record))
        ot_free_val_ptr(session, record);
}
