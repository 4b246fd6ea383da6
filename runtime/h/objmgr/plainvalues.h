// Values that lie in a cell of their own and lead to nothing else, and arrays and structures of such. They
// are made, copied and freed without running a script or raising an error, which translated code needs: null
// says that there is no memory. So are arrays of objects, as long as none of these ends.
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

// Whether it names an object that has a life of its own, or none so far.
inline bool refers_to_object(const value_record& value) {
    return holds_object(value) && !(value.flags & value_flag::autoinstantiated);
}
// Such a place names the same object as the other one from now on, or none. False when its former object
// would end, or there is no memory: nothing has happened then.
bool refer_to_same(value_record& place, const value_record& other);
bool refer_to_none(value_record& place);

// Whether no script runs when a copy of a value ends that is declared so: where one does, there must be as
// many copies as the language has.
bool ends_unseen(COB_THIS* session, ob_group* group, const value_record& declared);

// With what a variable starts that is declared so.
void* first_cell(COB_THIS* session, const value_record& declared, shr_subpool subpool);
// The value has one.
void* copy_of_cell(COB_THIS* session, const value_record& value);

// An unbounded array without items, for those of the type. It knows the class of structures.
ob_array* make_empty_array(COB_THIS* session, std::uint32_t item_type, std::uint16_t item_flags);
// One for the same items.
ob_array* make_empty_twin(COB_THIS* session, const ob_array& array);
// The same with so many items, which are still to be written; a bounded one within these bounds. Null when
// there is no memory.
ob_array* make_unwritten_twin(COB_THIS* session, const ob_array& array, std::uint32_t count,
                              ob_array_bound bounds);
// With as many items as the other one has.
ob_array* make_unwritten_twin(COB_THIS* session, const ob_array& array);
// Lets it know the class of its structures, for which groups may be loaded.
void learn_structure(COB_THIS* session, ob_array& array);
// Whether copy_plain_array can copy it, but for want of memory.
bool is_copied_plainly(const ob_array& array);
// A copy with items of its own. Null when there is no memory.
ob_array* copy_plain_array(COB_THIS* session, const ob_array& array);
// The same for any value. What `to` held is not looked at; it holds nothing when there is no memory.
bool copy_data(COB_THIS* session, value_record& to, const value_record& from);
// The next item of an unbounded array begins as a copy of a structure. False, and nothing has happened, when
// it is not the one at the index, or when that takes more.
bool append_copy(ob_array& array, std::uint32_t index, const value_record& structure);
// The next item of an unbounded array, as it begins. Null, and nothing has happened, when it is not the one
// at the index, or when that takes more.
value_record* append_item(ob_array& array, std::uint32_t index);
// The same for a number that has a cell, which the caller is to write.
value_record* append_number(ob_array& array, std::uint32_t index);
// An array with the items of another one, for a routine that only looks at them. They are lent until it is
// freed, or other code is to write to them. Null when that can't be.
ob_array* lend_items(COB_THIS* session, ob_array& lender);
// The same for a bounded array, which then must stay as it is until the other one is freed.
ob_array* show_unbounded(COB_THIS* session, ob_array& bounded);
// The borrower gets copies. False when there is no memory.
bool end_lending(ob_array& lender);
// The same before the items go: without memory the borrower has none then, and the error is raised.
void end_lending_now(ob_array& lender);
// Gives an array so many items, where it is; new ones as they begin. False when it takes more than that: it
// may have lost what the last ones held.
bool resize_plainly(ob_array& array, std::uint32_t count);
// An array gets copies of the items of another one, where its own are. False when it takes more than that: it
// is to be replaced.
bool take_items(COB_THIS* session, ob_array& to, const ob_array& from);
// Whether an item is an object with a life of its own, or may lead to one.
bool has_objects(const ob_array& array);
// Whether free_plain_array can free it, once no operand shares anything. It lies so deep in structures.
bool is_plain_array(const ob_array& array, int depth = 0);
// For an array that no operand shares. False when an item leads to something else, or to an object that would
// end: the array is still there then, though some items may be empty.
bool free_plain_array(COB_THIS* session, ob_array* array);

}  // namespace values
