// Plain values have a cell of their own and refer to nothing else; arrays and structures of these are plain,
// too. Translated code makes, copies and frees them with these functions, which run no script and raise no
// error, but return null or false instead. Arrays of objects are also allowed as long as no object ends.
#pragma once

#include "objmgr/objects.h"

struct ob_array_bound;

namespace values {

inline bool has_plain_cell(const value_record& value) {
    constexpr std::uint32_t types = 1 << type_string | 1 << type_double | 1 << type_longlong |
                                    1 << type_decimal | 1 << type_date | 1 << type_time | 1 << type_datetime;
    return value.kind() == storage_kind::heap && !value.is_array() && !value.reference_mode() &&
           value.type < 32 && types >> value.type & 1;
}

// Whether the value is for objects with a life of their own, and not for structures. It may be null.
inline bool refers_to_object(const value_record& value) {
    return holds_object(value) && !(value.flags & value_flag::autoinstantiated);
}
// Make `place` refer to the object of `other`, or to none. Return false, and do nothing, when the object that
// `place` had would end or memory runs out.
bool refer_to_same(value_record& place, const value_record& other);
bool refer_to_none(value_record& place);

// Whether a value with this declaration ends without running a script. Otherwise no copy may be left out.
bool ends_unseen(COB_THIS* session, ob_group* group, const value_record& declared);

// Makes the cell that a variable with this declaration starts with.
void* first_cell(COB_THIS* session, const value_record& declared, shr_subpool subpool);
// The value must have a cell.
void* copy_of_cell(COB_THIS* session, const value_record& value);

// Makes an unbounded array without items, which knows the class of its structures.
ob_array* make_empty_array(COB_THIS* session, std::uint32_t item_type, std::uint16_t item_flags);
// Makes an unbounded array without items, for items like those of `array`.
ob_array* make_empty_twin(COB_THIS* session, const ob_array& array);
// Makes an array for items like those of `array`, with `count` items that the caller has to write. `bounds`
// are those of a bounded array. Returns null when memory runs out.
ob_array* make_unwritten_twin(COB_THIS* session, const ob_array& array, std::uint32_t count,
                              ob_array_bound bounds);
// Makes an array for items like those of `array`, with as many items and the same bounds.
ob_array* make_unwritten_twin(COB_THIS* session, const ob_array& array);
// Finds the class of the array's structures, for which groups may be loaded.
void learn_structure(COB_THIS* session, ob_array& array);
// Whether copy_plain_array can copy the array if there is enough memory.
bool is_copied_plainly(const ob_array& array);
// A copy with items of its own. Null when there is no memory.
ob_array* copy_plain_array(COB_THIS* session, const ob_array& array);
// Copies any plain value. Overwrites `to` without freeing it, and leaves it empty when memory runs out.
bool copy_data(COB_THIS* session, value_record& to, const value_record& from);
// Appends a copy of a structure to an unbounded array. Returns false, and does nothing, when `index` is not
// that of the next item, or the structure is not plain.
bool append_copy(ob_array& array, std::uint32_t index, const value_record& structure);
// Appends an item with its initial value. Returns null, and does nothing, where append_copy returns false.
value_record* append_item(ob_array& array, std::uint32_t index);
// Appends an item that is a number in a cell. The caller has to write the number.
value_record* append_number(ob_array& array, std::uint32_t index);
// Makes an array that borrows the items of another one, for a routine that only reads them. It has to give
// them up when other code is to write to them. Returns null when the items can't be lent.
ob_array* lend_items(COB_THIS* session, ob_array& lender);
// Lends the items of a bounded array, which must not change until the borrower is freed.
ob_array* show_unbounded(COB_THIS* session, ob_array& bounded);
// Gives the borrower copies of the items. Returns false when memory runs out.
bool end_lending(ob_array& lender);
// Ends the lending before the items go. Without memory the borrower loses them, and the error is raised.
void end_lending_now(ob_array& lender);
// Changes the number of items in place. New ones get their initial values. Returns false when that is no
// plain step: the data of the last items may be freed by then.
bool resize_plainly(ob_array& array, std::uint32_t count);
// Replaces the items of `to` by copies of those of `from`, in place. After false, `to` has to be replaced.
bool take_items(COB_THIS* session, ob_array& to, const ob_array& from);
// Whether an item is, or refers to, an object with a life of its own.
bool has_objects(const ob_array& array);
// Whether free_plain_array can free an array without shared data, nested `depth` structures deep.
bool is_plain_array(const ob_array& array, int depth = 0);
// Frees an array that no operand shares. Returns false when an item refers to something else, or to an object
// that would end: the array still exists then, though some items may be empty.
bool free_plain_array(COB_THIS* session, ob_array* array);

}  // namespace values
