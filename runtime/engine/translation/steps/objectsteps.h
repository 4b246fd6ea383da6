// Steps that make and hold objects, and ask about them and about arrays.
#pragma once

#include "../translation.h"

namespace engine {

// The only places on the stack that scripts assign to are variables.
inline bool is_on_stack(const COB_THIS* session, const value_record& record) {
    auto offset = reinterpret_cast<std::uintptr_t>(&record) -
                  reinterpret_cast<std::uintptr_t>(session->expr_stack_base);
    return offset < sizeof(ob_call_stacks::slots);
}

// Finds the class a of the routine's group, and becomes a step that makes its objects. To c. The next
// instruction calls the create event (begin_object), or runs nothing.
step link_class;
// Behind that: a script is broken off that creates an object which destroys itself. a: its place.
step need_new_object;

// The rest of place_steps::store_object, once the record is found.
position put_object(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record,
                    bool is_counted);
// The same for a variable of the routine, which is no listed holder. All that it calls ends the step, so it
// saves no registers.
position hold_object(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& variable,
                     bool is_counted);

// The rest of place_steps::store_array. The second is for a place whose array operands of other routines may
// share.
position put_array(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
position put_public_array(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);

// Whether no operand of a calling routine shares the place's array or what is in it.
bool may_replace_array(COB_THIS* session, frame* at, const value_record& record);

// The rest of place_steps::take_values.
bool take_values(COB_THIS* session, frame* at, const value_record& record, const value_record& given,
                 bool is_public);
// The same from an array that nobody reads again. It changes hands, unless objects might end too early.
bool take_array(COB_THIS* session, frame* at, value_record& record, value_record& given, bool is_public);

// In place of run_handler, which it falls back on. a: how many places may hold the original; c: the whole
// operand.
step copy_structure;

// The object at a, if there is one, descends from class b of the routine's group. bits: 0 at first.
step expect_object;
// Finds that class. It stays null for a structure.
void find_expected_class(COB_THIS* session, const rt_instruction* ip);
inline bool is_expected(const rt_instruction* ip, const OB_OBJECT* object) {
    const OB_RUNTIME_CLASS* its_class = object->runtime_class;
    while (its_class && its_class != ip->data) its_class = its_class->ancestor;
    return its_class;
}

// a: an object that must be there, with the field at distance b.
step need_object;

// Ask about the record at a; the answer goes to c.
step test_null, test_valid, take_upper_bound;
// The same about a whole operand at a, which nobody needs any more: c is its place, too. In place of
// run_handler, which they fall back on.
step test_null_at_end, test_valid_at_end, take_upper_bound_at_end;
// Compares the objects at a and b, to c; the answer is turned round when bits is 1.
step compare_objects;

// To c: what the whole object at a has in the field at the distance b, for replace_object behind it.
step read_field_of_result;
// The result at c takes the place of the whole object at a, whose method has returned it.
step replace_object;
// Ends the use of the operand at a, which nobody reads.
step drop_operand;
// Ends the packet at a, to whose field something has been assigned.
step release_packet;

}  // namespace engine
