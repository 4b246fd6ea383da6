// Steps that read and write values where they lie: in variables, fields and items.
//
// Every kind of place has the same steps. They name the place by a, b and bits, and the value by c.
#pragma once

#include "numbersteps.h"

namespace engine {

// How a value is read into an operand. A record is copied as it stands, together with the group that names
// its class; an inline number needs no group; the others are copied into the operand's cell.
// Of what an any holds, numbers and texts stay there.
enum reading { as_record, as_inline, as_double, as_longlong, as_decimal, as_held, reading_count };

struct place_steps {
    step* load[reading_count];
    // The same for numbers that are expected not to be null.
    step* load_value[reading_count];
    // A structure of which a part is written. If it is an array's next item, it is made first.
    step* load_grown;
    // A record that becomes a whole operand.
    step* load_whole;
    // Loads a boolean for the jump_if_false behind it, and does that, too.
    step* load_condition;
    // Numbers in the value field. A plain one can't be null; a constant of up to 32 bits is c itself.
    step *store, *store_plain, *store_constant;
    step *store_cell, *store_decimal;
    // An object that the operand counts, or does not. The instruction behind runs nothing: it tells where the
    // routine stands when the former object ends.
    step* store_object[2];
    // The array that the operand at c owns. The instruction behind is as for objects.
    step* store_array;
    // The structure or array there takes the values of the one at the next instruction's a, which no operand
    // counts, and the routine goes on at c. That one's b tells that nobody reads the array again. An array's
    // next item begins as a copy of the structure. Or the instructions behind that one assign a copy.
    step* take_values;
    // c texts (textsteps.h) are joined.
    step* store_texts;
    // The date or time that the instruction behind names (momentsteps.h).
    step* store_moment;
    // An any there gets the number in the slot c; or c values that instructions behind name (anysteps.h).
    step *store_any_number, *store_any;
    // An any there gets the sum of two such values, or both texts.
    step* store_sum;
    // Makes an lvalue operand.
    step* address;
    // Makes a new reference packet.
    step* refer;
};

enum class place_kind {
    variable,           // a: of the routine; b: its group
    fixed,              // bits: the record of a shared or global variable; b: its group
    address,            // a: an lvalue operand
    referent,           // a: a reference packet, as a variable or an operand
    referent_variable,  // the same, if it refers to no field of a system class
    own_field,          // b: the distance of the field from the first
    field,              // of the object at a
    plain_field,        // that no system class has; bits: the last class of which that was found
    packed_field,       // the same for the object of the packet at a
    any_field,          // as a plain one, of type any
};
const place_steps& steps_of(place_kind kind);

// a: the array; b: a subscript from 1, or a position from 0. An unbounded array grows by one item for a
// store, where that runs no script. Plain: b can't be null.
enum class item_kind { unbounded, bounded, positioned };
// The array may also be taken from where it lies, with a subscript that can't be null: a is then a reference
// packet, the distance of an own field, or an object whose field stands at the distance in bits.
enum class array_source { slot, referent, own_field, field };
const place_steps& steps_of_items(item_kind kind, bool is_plain, array_source from = array_source::slot);

// Finds the shared or global variable number a, and becomes the step in bits.
step link_shared_variable, link_global_variable;

// To c: the packet that the parameter at a has.
step pass_packet;

// The subscript at a within the bounds in bits, times the stride that is the next instruction's a. The second
// kind adds the position at b. To c.
step find_position, add_position;
// Both in one step, for the subscripts at a and b, of which the second can't be null. The bounds and the
// stride of the second are the next instruction's bits and b.
step find_two_positions;

}  // namespace engine
