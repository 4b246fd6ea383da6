// Steps that read and write values where they lie: in variables, fields and items of arrays.
//
// Each kind of place has a set of steps. The instructions name the place by a, b and bits, the value by c.
#pragma once

#include "numbersteps.h"

namespace engine {

// How a value is read into an operand. as_record copies the record, and the group that names its class;
// as_inline is for numbers in the record, which need no group; the next three copy a number into the
// operand's cell; as_held is for the value of an any, whose data stays where it is.
enum reading { as_record, as_inline, as_double, as_longlong, as_decimal, as_held, reading_count };

struct place_steps {
    step* load[reading_count];
    // Read numbers that are expected not to be null.
    step* load_value[reading_count];
    // Reads a structure of which a part is to be written. The next item of an array is made first.
    step* load_grown;
    // Reads a record into a whole operand.
    step* load_whole;
    // Reads a boolean, and does the work of the jump_if_false behind it, too.
    step* load_condition;
    // Write a number that lies in the record. A plain one can't be null; a constant is c itself.
    step *store, *store_plain, *store_constant;
    step *store_cell, *store_decimal;
    // Write an object that no operand counts, or that the operand at c counts. The instruction behind runs
    // nothing: it tells where the routine stands when the former object ends.
    step* store_object[2];
    // Writes the array that the operand at c owns. The instruction behind is as for store_object.
    step* store_array;
    // Copies the values of the structure or array at the next instruction's a, which no operand counts, into
    // the one at the place, and jumps over the instructions that would assign a copy. An array's next item
    // begins as a copy of the structure. The next instruction's b tells that the array is not read again.
    step* take_values;
    // Writes c joined texts (textsteps.h).
    step* store_texts;
    // Writes the date or time that the instruction behind names (momentsteps.h).
    step* store_moment;
    // Write to an any: the number in the slot c, or the c values that instructions behind name (anysteps.h).
    step *store_any_number, *store_any;
    // Writes the sum of the two values that instructions behind name to an any; two texts are joined.
    step* store_sum;
    // Makes an operand with the address of the place.
    step* address;
    // Makes an operand with a new reference packet for the place.
    step* refer;
};

enum class place_kind {
    variable,           // a: a variable of the routine; b: its group
    fixed,              // bits: the record of a shared or global variable; b: its group
    address,            // a: an lvalue operand
    referent,           // a: a reference packet, in a variable or an operand
    referent_variable,  // like referent, unless it refers to a field of a system class
    own_field,          // b: the field's distance from the own object's first field
    field,              // a: the object; b: the field's distance from its first field
    plain_field,        // like field, but in no system class; bits: the last class that was looked at
    packed_field,       // like plain_field, but a is a packet with the object
    any_field,          // like plain_field, for fields of type any
};
const place_steps& steps_of(place_kind kind);

// a: the array; b: a subscript that counts from 1, or a position that counts from 0. A store makes an
// unbounded array grow by one item if that runs no script. `is_plain`: b can't be null.
enum class item_kind { unbounded, bounded, positioned };
// Where the array lies. If it is not in a slot, the subscript can't be null, and a is a reference packet, the
// distance of an own field, or an object whose field has its distance in `bits`.
enum class array_source { slot, referent, own_field, field };
const place_steps& steps_of_items(item_kind kind, bool is_plain, array_source from = array_source::slot);

// Find the shared or global variable number a, and become the step in `bits`, which reads or writes it.
step link_shared_variable, link_global_variable;

// Copies the address of the packet in the parameter at a to c.
step pass_packet;

// Writes to c how far the subscript at a is from the lower one of the bounds in `bits`, times the stride in
// the next instruction's a. add_position adds the position at b.
step find_position, add_position;
// Does the work of find_position and add_position for the subscripts at a and b, of which the second can't be
// null. The next instruction has the second one's bounds in `bits`, its stride in b.
step find_two_positions;

}  // namespace engine
