// Storing values of a known type into records.
#include "values/assign.h"
#include "cells.h"
#include "engine/errornumbers.h"
#include "engine/itemplaces.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/plainvalues.h"
#include "values/convert.h"
#include "values/fixedblobs.h"

namespace {

// Whether the record lies in a slot of the session's stacks, and so has a cell behind it.
bool is_in_slot(const COB_THIS* session, const value_record* record) {
    // The subtraction is unsigned, so an address below the base wraps to a huge offset. The one
    // comparison below thus tests both ends of the range: with a base of 1000, a record at 990
    // fails just as one past the stacks does.
    auto offset =
        reinterpret_cast<std::uintptr_t>(record) - reinterpret_cast<std::uintptr_t>(session->expr_stack_base);
    return session->expr_stack_base && offset < offsetof(ob_call_stacks, events);
}

bool has_places(const value_record& record) {
    return record.type == type_decimal && record.detail() != no_places;
}

void set_detail(std::uint16_t& flags, std::uint16_t like) {
    // Only the detail bits are replaced; null, storage and the other flags stay.
    flags = (flags & ~value_flag::detail) | (like & value_flag::detail);
}

// Gives the items the decimal places of the target, and rounds them.
void adopt_places(const value_record& target, ob_array& array) {
    // The array's own item flags take the detail bits for every item type, but the single items
    // are visited only for decimals.
    set_detail(array.item_flags, target.flags);
    if (target.type != type_decimal) return;
    for (std::uint32_t i = 0; i < array.size();) {
        // Items may lie in several runs. Each pass handles one run from item i on, and i then
        // moves by its length, so a run must not be empty or the loop would not end.
        std::span<value_record> run = array.run(i);
        for (value_record& item : run) {
            set_detail(item.flags, target.flags);
            auto* number = item.pointer<shr_dec>();
            // The number is rounded in place, in the item's own cell. Items that are null or have
            // no cell yet get only the flags.
            if (number && !item.is_null() && has_places(target))
                shr_dec_round(number, number, static_cast<int>(target.detail()));
        }
        i += static_cast<std::uint32_t>(run.size());
    }
}

ob_blob* with_length(COB_THIS* session, std::uint32_t length, ob_blob* blob) {
    // The blob is used up in any case: it is returned as it is if the length fits, else freed,
    // even if no memory was found for the new one. The caller must go on with the result alone,
    // which may be null.
    if (blob->length == length) return blob;
    ob_blob* resized = ob_alloc_blob(session, length);
    if (resized) {
        // Fitting 3 bytes to a length of 5 copies 3 and appends 2 zero bytes; fitting 8 to 5
        // copies 5 and appends none.
        std::uint32_t common = std::min(length, blob->length);
        std::memcpy(resized->data, blob->data, common);
        std::memset(resized->data + common, 0, length - common);
    }
    shr_heap_free(session->heap, blob);
    return resized;
}

void store_null_blob(COB_THIS* session, value_record* target) {
    // The length is read before the record is overwritten. A null blob of fixed length keeps it in
    // its bits, as an inline number, where the next store can find it.
    std::uint32_t length = values::length_of(*target);
    values::store_cell(session, target, nullptr, true);
    if (!values::has_fixed_length(*target)) return;
    target->bits = length;
    target->set_kind(storage_kind::inline32);
}

// Returns the group that the target's class id belongs to.
ob_group* group_of_class(COB_THIS* session, std::uint16_t type, std::uint16_t class_group) {
    // For a system class the given group is ignored and the session's system group is used.
    return find_group(session, is_system_class(type) ? session->system_typedef_group_id : class_group);
}

// Makes an array to be emptied in place of one that is still in use, or whose objects may run scripts as they
// end, since a script could replace the array meanwhile.
ob_array* make_for_emptying(COB_THIS* session, const ob_array& former) {
    // An unbounded array can be replaced by one without items, but a bounded one has to keep its
    // item count, so its records are copied below.
    if (former.is_unbounded()) return values::make_empty_twin(session, former);
    ob_array* made = values::make_unwritten_twin(session, former);
    for (std::uint32_t i = 0; made && i < former.count; ++i) {
        made->items[i] = former.items[i];
        // Where ot_type_loc reports a location, the copied bits are cleared, so that emptying the
        // new array can't reach data that still belongs to the former one.
        if (ot_type_loc(session, &former.items[i])) made->items[i].bits = 0;
    }
    return made;
}

}  // namespace

// Releases what a record held before, given as a copy in old, since the record itself has usually
// been overwritten by now. The place is still needed: an object knows its holders by the address
// of their record. Values that aren't on the heap, have no data or are packets need nothing.
void values::let_go(COB_THIS* session, value_record* place, const value_record& old) {
    if (old.kind() != storage_kind::heap || !old.bits) return;
    std::uint16_t mode = old.reference_mode();
    if (mode == value_flag::reference_packet) return;
    if (holds_object(old)) {
        auto* object = old.pointer<OB_OBJECT>();
        // The entry of this record goes first, so that destroy_unused judges the object without
        // it.
        ob_remove_reference_entry(object, place);
        objmgr::destroy_unused(session, object);
    } else if (old.is_array()) {
        // A read-only reference doesn't own its array, so the array stays.
        if (mode != value_flag::read_only) ob_free_array(session, old.pointer<ob_array>());
    } else if (!is_in_slot(session, old.pointer<value_record>()) &&
               (mode != value_flag::read_only || is_number_in_cell(old)) &&
               !(session->shared_operands && objmgr::leave_cell_to_operand(session, old.pointer<void>()))) {
        // Three kinds of cell are not freed: one within the session's stacks, which was not
        // allocated singly; one behind a read-only reference, unless it is a number's cell; and
        // one that leave_cell_to_operand has left to an operand. That last call comes last in the
        // condition, so it is made only for cells that would otherwise be freed here.
        shr_heap_free(session->heap, old.pointer<void>());
    }
}

void* values::make_number_cell(COB_THIS* session, value_record* target, std::size_t size) {
    // A record in a slot uses the space right behind it as its cell, and the size isn't looked at.
    // Other records get a cell from the heap, and if that fails, hold makes the record null,
    // raises the error, and null is returned. Both are marked as heap storage, which is why let_go
    // has to ask where a cell lies before it frees it.
    void* cell = is_in_slot(session, target) ? target + 1
                                             : shr_heap_alloc(session->heap, size, session->value_subpool);
    target->set_kind(storage_kind::heap);
    hold(session, target, cell);
    return cell;
}

void values::store_null(COB_THIS* session, value_record* target) {
    // Arrays come first because the type of an array's record is that of its items: an array of
    // decimals would otherwise be taken for a decimal. Blobs come before the general heap case, as
    // those of fixed length must keep their length.
    if (target->is_array()) return ot_assign_lvalue_array(session, target, nullptr, 1);
    if (is_number_in_cell(*target)) return put_null_number(session, target);
    if (target->type == type_blob) return store_null_blob(session, target);
    if (holds_object(*target)) return ot_assign_lvalue_obinst(session, target, nullptr, 1);
    if (target->kind() == storage_kind::heap) return store_cell(session, target, nullptr, true);
    target->flags |= value_flag::null;
}

void values::put_null_number(COB_THIS* session, value_record* target) {
    value_record old = *target;
    target->set_kind(storage_kind::heap);
    target->flags |= value_flag::null;
    // In a slot, even a null number points to the cell behind its record, ready for the next
    // value.
    if (is_in_slot(session, target)) return target->set_pointer(target + 1);
    // The pointer is cleared before the old cell is released, so the record doesn't point to freed
    // memory.
    target->bits = 0;
    let_go(session, target, old);
}

void ot_assign_lvalue_double(COB_THIS* session, value_record* target, double value, std::uint32_t null) {
    values::store_number<type_double>(session, target, value, null);
}

void ot_assign_lvalue_longlong(COB_THIS* session, value_record* target, std::int64_t value,
                               std::uint32_t null) {
    values::store_number<type_longlong>(session, target, value, null);
}

void ot_assign_lvalue_dec(COB_THIS* session, value_record* target, const shr_dec* value, std::uint32_t null) {
    // For null the value isn't read, so the pointer may be null then. Rounding below works on this
    // local copy and leaves the caller's number alone.
    shr_dec number = null ? shr_dec_zero : *value;
    if (has_places(*target) && !null) shr_dec_round(&number, &number, static_cast<int>(target->detail()));
    values::store_number<type_decimal>(session, target, number, null);
}

void ot_assign_lvalue_blob(COB_THIS* session, value_record* target, ob_blob* value, std::uint32_t null) {
    // The function takes over the blob: it is freed for a null, replaced by one of the right
    // length, or stored in the target.
    if (null || !value) {
        shr_heap_free(session->heap, value);
        return store_null_blob(session, target);
    }
    // If fitting the length fails, the given blob is gone, the error is raised and the target
    // keeps its former value.
    if (values::has_fixed_length(*target)) value = with_length(session, values::length_of(*target), value);
    if (value)
        values::store_cell(session, target, value, false);
    else
        rt_error(session, error::out_of_memory);
}

void ot_assign_lvalue_array(COB_THIS* session, value_record* target, ob_array* value, std::uint32_t null) {
    value_record old = *target;
    auto* former = old.kind() == storage_kind::heap ? old.pointer<ob_array>() : nullptr;
    // The call that keeps the items of arguments is made only when operands are shared and the
    // former array is about to be emptied or replaced.
    const bool is_needed = session->shared_operands && former && former != value &&
                           objmgr::keep_items_of_arguments(session, *former);
    // This covers clearing a target without a new array. Its own array is normally emptied in
    // place, but here a replacement is stored and emptied instead, and the former array is let go
    // at the end. Scripts run by ending objects then find the target already cleared.
    if (!value && former && ((is_needed && former->is_unbounded()) || values::has_objects(*former)))
        value = make_for_emptying(session, *former);
    if (value) {
        adopt_places(*target, *value);
        target->set_pointer(value);
        target->set_kind(storage_kind::heap);
        // The target owns the new array from here on, so marks that made it a mere reference are
        // removed.
        target->flags &= ~value_flag::reference_mode;
    }
    values::put_null(target, null);
    // Without a new array, the target's own is emptied.
    if ((null || !value) && target->kind() == storage_kind::heap)
        ob_remove_array_data(session, target->pointer<ob_array>(), null != 0);
    // Storing the array that the target already has must not free it, hence the comparison with
    // the old pointer.
    if (value && old.pointer<ob_array>() != value) values::let_go(session, target, old);
}

// The old object goes last: its end may run a script, which finds the new object in the target.
void ot_assign_lvalue_obinst(COB_THIS* session, value_record* target, OB_OBJECT* value, std::uint32_t null) {
    if (null) value = nullptr;
    auto* old = target->pointer<OB_OBJECT>();
    // Even with the same object there is work left if the null flag has to change, for example
    // when a record without an object becomes null.
    if (old == value && target->is_null() == (null != 0)) return;
    if (old != value) {
        if (value) ob_add_reference_entry(value, target, 1);
        target->set_pointer(value);
    }
    values::put_null(target, null);
    if (old && old != value) {
        ob_remove_reference_entry(old, target);
        objmgr::destroy_unused(session, old);
    }
}

bool values::check_class(COB_THIS* session, const value_record& target, OB_OBJECT* object,
                         std::uint16_t class_group) {
    ob_group *wanted = group_of_class(session, target.type, class_group), *group = nullptr;
    // This call also fills in the object's group. A class id counts only together with its group,
    // so both are compared below. The object must not be null.
    auto class_id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &group));
    if (class_id == target.type && group == wanted) return true;
    // An object of another class passes only if the relation is exactly 1; any other result raises
    // the error, which names the object's class first and the wanted one second.
    if (ob_compare_class_relation(session, wanted, target.type, group, class_id) == 1) return true;
    rt_formatted_error(session, error::wrong_class, ot_get_class_name(session, group, class_id),
                       ot_get_class_name(session, wanted, target.type));
    return false;
}

OB_OBJECT* values::copy_if_structure(COB_THIS* session, std::uint16_t type, OB_OBJECT* object,
                                     std::uint16_t class_group) {
    // A copy is made only if both the object's own class and the target's declared class are
    // autoinstantiated. Otherwise the same object comes back and is shared. Null means that
    // copying failed.
    if (!ob_is_rtinst_autoinstantiate(session, object)) return object;
    const ob_group* group = group_of_class(session, type, class_group);
    bool copied = obIsClassAutoinstantiate(session, class_handle(group ? group->id : no_index, type));
    return copied ? ob_copy_rtinst(session, object) : object;
}

std::uint32_t ot_assign_lvalue_obinst_checked(COB_THIS* session, value_record* target, OB_OBJECT* value,
                                              std::uint32_t null, std::uint16_t class_group) {
    if (!null && value) {
        // The check comes before the copy, so a refused object isn't copied. On a return of 0 the
        // target hasn't been touched.
        if (!values::check_class(session, *target, value, class_group)) return 0;
        value = values::copy_if_structure(session, target->type, value, class_group);
        if (!value) return 0;
    }
    ot_assign_lvalue_obinst(session, target, value, null);
    return 1;
}
