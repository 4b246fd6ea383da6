// Steps that make and hold objects, and ask about them and about arrays.
#pragma once

#include "../translation.h"

namespace engine {

// Whether the record lies on the stack. Records there that scripts assign to are all variables.
inline bool is_on_stack(const COB_THIS* session, const value_record& record) {
    auto offset = reinterpret_cast<std::uintptr_t>(&record) -
                  reinterpret_cast<std::uintptr_t>(session->expr_stack_base);
    return offset < sizeof(ob_call_stacks::slots);
}

// Finds the class a of the routine's group, and becomes a step that makes its objects at c. The next
// instruction calls the create event (begin_object), or runs nothing.
step link_class;
// Stands behind the call of a create event, and ends the script if the new object at a has destroyed itself.
step need_new_object;

// Does the work of place_steps::store_object on the record that it has found.
position put_object(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
                    bool is_counted);
// Does what put_object does for a variable of the routine, which counts objects without being listed as their
// holder. Each call here ends the step, so that it needs to save no registers.
position hold_object(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& variable,
                     bool is_counted);

// Do the work of place_steps::store_array on the record that it has found. The second is for arrays that
// operands of other routines may share.
position put_array(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
position put_public_array(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);

// Whether no operand of a calling routine shares the record's array or anything in it.
bool may_replace_array(COB_THIS* session, frame* at, const value_record& record);

// Does the work of place_steps::take_values on the record that it has found.
bool take_values(COB_THIS* session, frame* at, const value_record& record, const value_record& given,
                 bool is_public);
// Moves an array that is not read again into the record, or only its values if objects might end too early.
bool take_array(COB_THIS* session, frame* at, value_record& record, value_record& given, bool is_public);

// Copies the structure of the whole operand at c, as its handler does, if it has more holders than the number
// in a.
step copy_structure;

// Leaves it to the exact loop unless the object at a, if there is one, descends from class b of the routine's
// group. bits: that class, 0 at first.
step expect_object;
// Puts the class that expect_object tests for into the instruction. It stays null for a structure.
void find_expected_class(COB_THIS* session, const rt_instruction* ip);
inline bool is_expected(const rt_instruction* ip, const OB_OBJECT* object) {
    const OB_RUNTIME_CLASS* its_class = object->runtime_class;
    while (its_class && its_class != ip->data) its_class = its_class->ancestor;
    return its_class;
}

// Leaves it to the exact loop unless there is an object at a, with the field at distance b.
step need_object;

// Write to c whether the value at a is null, whether it is a valid object, and the upper bound of an array.
step test_null, test_valid, take_upper_bound;
// Like the three steps above, for a whole operand at a that ends here; the answer takes its place.
step test_null_at_end, test_valid_at_end, take_upper_bound_at_end;
// Writes to c whether the objects at a and b are the same, or with 1 in `bits`, whether they differ.
step compare_objects;

// Reads the field at distance b of the whole object at a into c. replace_object stands behind it.
step read_field_of_result;
// Puts the result at c in the place of the whole object at a, whose method has returned it.
step replace_object;
// Releases the operand at a, which is not read.
step drop_operand;
// Frees the packet at a, to whose field something has been assigned.
step release_packet;

}  // namespace engine
