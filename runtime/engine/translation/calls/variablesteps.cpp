/*
 * Prepares the variables of a translated routine when it starts and releases them when it ends. At
 * translation, passing_of and step_of_passing choose how an argument turns into a parameter, and
 * describe_variables builds a template of the other variables. On a call, open_variables copies
 * that template and make_variables then fills the places it left empty, reusing what earlier calls
 * learned. At the end, release_objects or release_variables gives back what the owners hold. Work
 * that might run scripts goes to slower steps, which complete the frames first.
 */
#include "variablesteps.h"

#include "../steps/momentsteps.h"
#include "../steps/steps.h"
#include "../steps/transfersteps.h"
#include "../texts/textsteps.h"
#include "engine/itemplaces.h"
#include "objmgr/plainvalues.h"
#include "values/assign.h"
#include "values/lastingtexts.h"

namespace engine {

namespace {

// Decimal places of the zero that a decimal variable starts with when its declaration names none.
constexpr unsigned usual_places = 2;

// `b` packs the flags in its low half and the type in its high half: 0x00120003 gives the flags
// 0x0003 and the type 0x0012.
inline value_record declared_in(const rt_instruction* ip) {
    return {0, static_cast<std::uint16_t>(ip->b), static_cast<std::uint16_t>(ip->b >> 16)};
}
// Gives the parameter its declared type and flags, except for flags that it keeps from the argument.
inline void take_type(const rt_instruction* ip, expr_stack_slot& parameter, std::uint16_t kept) {
    // `kept` covers only the low half, so the type comes from `b` alone. With 0x0105 as declared
    // flags, 0x0010 kept and 0x0013 in the argument, the flags become 0x0115.
    std::uint32_t word =
        (static_cast<std::uint32_t>(ip->b) & ~std::uint32_t{kept}) | (parameter.value.flags & kept);
    // One write sets both flags and type. It relies on the type lying right behind the flags in
    // the record, and on the low half being stored first.
    std::memcpy(&parameter.value.flags, &word, sizeof word);
    parameter.flags = expr_stack_slot::variable;
}

position take_decimal(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& parameter = slot(at, ip->a);
    // Rounds in place to the declared places, so the number must already lie in the parameter's
    // own cell. A null has no number to round.
    if (!is_null(parameter)) round_decimal(parameter.cell, parameter.cell, declared_in(ip));
    take_type(ip, parameter, value_flag::null | value_flag::storage);
    NEXT(ip + 1, at);
}

// Takes the declared type: the caller's group may have another number for the enumeration.
position take_item(COB_THIS* session, const rt_instruction* ip, frame* at) {
    take_type(ip, slot(at, ip->a), value_flag::null);
    NEXT(ip + 1, at);
}

position take_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& parameter = slot(at, ip->a);
    if (auto* object = parameter.value.pointer<OB_OBJECT>()) {
        // The count moves from operands to variables, because release_object_quietly later takes
        // it from the variables. The sum stays the same.
        --object->on_stack.operands;
        ++object->on_stack.variables;
    }
    take_type(ip, parameter, value_flag::null);
    NEXT(ip + 1, at);
}

// Data that the argument doesn't own stays lent.
position take_data(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& parameter = slot(at, ip->a);
    // Read before take_type, which overwrites the slot's flags.
    const std::uint16_t given = parameter.flags;
    bool is_lent = parameter.value.bits && !(given & expr_stack_slot::owns_value);
    // The storage bits describe where the argument's data lies, so they are kept only if there is
    // some. An empty argument takes the declared storage.
    take_type(ip, parameter,
              parameter.value.bits ? value_flag::null | value_flag::storage : value_flag::null);
    if (is_lent) {
        // The read_only mark keeps release_quietly from freeing data that belongs to somebody
        // else.
        put_type(parameter, parameter.value.type, parameter.value.flags | value_flag::read_only);
        parameter.flags |= given & expr_stack_slot::shares_value;
    }
    NEXT(ip + 1, at);
}

// Whether the argument shares a text, which then stays lent.
inline bool is_shared_text(const expr_stack_slot& argument) {
    return argument.value.type == type_string && !argument.value.is_array() &&
           argument.flags & expr_stack_slot::shares_value;
}

// The parameter keeps the type of the argument.
position take_any(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& parameter = slot(at, ip->a);
    value_record& value = parameter.value;
    std::uint16_t mode = 0;
    if (value.bits && holds_object(value)) {
        --value.pointer<OB_OBJECT>()->on_stack.operands;
        ++value.pointer<OB_OBJECT>()->on_stack.variables;
    } else if (!(parameter.flags & expr_stack_slot::owns_value) && objmgr::has_data(value) &&
               !values::owns_lasting_text(value)) {
        // Of data that the argument doesn't own, only a shared text may stay lent. Anything else
        // is duplicated, so that the variable can change and release it by itself.
        if (is_shared_text(parameter)) {
            mode = value_flag::read_only;
            parameter.flags = expr_stack_slot::variable | expr_stack_slot::shares_value;
        } else {
            ot_duplicate_any(session, &value);
        }
    }
    // A decimal gets all bits of the detail set, whatever number of places the argument had.
    const std::uint16_t places = value.type == type_decimal ? value_flag::detail : std::uint16_t{0};
    put_type(value, value.type,
             (value.flags & ~value_flag::reference_mode) | mode | value_flag::declared | places);
    NEXT(ip + 1, at);
}

// Whether a new variable is a plain copy of what is declared.
bool starts_as_copy(const ob_lookup_entry& entry) {
    const value_record& value = entry.value;
    // What fails this test needs something of its own in a call, such as a number's cell, a text,
    // an array, or an autoinstantiated object.
    return !entry.is_declared() || entry.reference_kind() != 0 || is_inline(value) || value.is_any() ||
           (holds_object(value) && !(value.flags & value_flag::autoinstantiated));
}

void put_first_number(const rt_translation& code, expr_stack_slot& first) {
    value_record& value = first.value;
    const void* number =
        value.kind() == storage_kind::constant ? constant_at(code, value.as_ulong()) : value.pointer<void>();
    // Without a number, a decimal becomes zero with the declared places, or with two if none are
    // declared. Other types keep the zero bytes that describe_variables put into the cell.
    if (number)
        std::memcpy(first.cell, number, value.type == type_decimal ? sizeof(shr_dec) : sizeof(double));
    else if (value.type == type_decimal)
        shr_dec_round(reinterpret_cast<shr_dec*>(first.cell), &shr_dec_zero,
                      static_cast<int>(value.detail() == no_places ? usual_places : value.detail()));
    value.set_kind(storage_kind::heap);
    value.flags &= ~value_flag::null;
    first.flags |= expr_stack_slot::holds_address;  // tells open_variables to use the slot's cell
}

bool make_cell(COB_THIS* session, const value_record& declared, expr_stack_slot& variable) {
    // Only for declarations without an initial value. False, also when no cell could be had, sends
    // the caller on to the next way of making the variable.
    if (!values::has_plain_cell(declared) || declared.bits) return false;
    const void* cell = values::first_cell(session, declared, session->value_subpool);
    variable.value.set_pointer(cell);
    put_type(variable, declared.type, declared.flags & ~value_flag::null);
    return cell;
}

using later_variable = rt_translation::later_variable;

// Makes the variable from what learn() noted in an earlier call: an object of a plain class or an
// empty array. Returns false when nothing is known yet, or when making it fails.
bool make_known(COB_THIS* session, const later_variable& known, const value_record& declared,
                expr_stack_slot& variable) {
    if (known.structure) {
        OB_OBJECT* made = OB_OBJECT_LOCAL::create_plain(session, known.structure);
        if (!made) return false;
        // The new object is counted as held by a variable, which is the count that the release
        // takes back.
        ++made->on_stack.variables;
        variable.value.set_pointer(made);
        put_type(variable, declared.type, declared.flags & ~value_flag::null);
        return true;
    }
    ob_array* array = known.array ? values::make_empty_twin(session, *known.array) : nullptr;
    if (!array) return false;
    variable.value.set_pointer(array);
    put_type(variable, declared.type, declared.flags);
    return true;
}

void learn(COB_THIS* session, const later_variable& variable, const value_record& value) {
    if (!value.bits) return;
    if (value.is_array()) {
        auto* array = value.pointer<ob_array>();
        // make_known can only make empty arrays, so one with fixed bounds or with items is not
        // learned. init_parameter then makes it on each call.
        if (!array->is_unbounded() || array->size()) return;
        values::learn_structure(session, *array);
        variable.array = *array;
    } else if (holds_object(value) && value.flags & value_flag::autoinstantiated) {
        OB_RUNTIME_CLASS* its_class = value.pointer<OB_OBJECT>()->runtime_class;
        if (its_class && OB_OBJECT_LOCAL::is_plain(session, its_class)) variable.structure = its_class;
    }
}

// Needs complete frames, since making objects may run scripts.
[[gnu::noinline]] position make_other_variables(COB_THIS* session, const rt_instruction* ip, frame* at,
                                                const later_variable* first) {
    complete(session, ip, at);
    const std::vector<later_variable>& all = ip->owner->made_later;
    // Goes on from the variable that failed, since those before it are made. If the second of
    // three fails, the second and third are made here. An exception ends the loop early.
    for (const later_variable* each = first; each != all.data() + all.size() && !session->pending_exception;
         ++each) {
        objmgr::init_parameter(session, at, each->index);
        learn(session, *each, at->variables[each->index].value);
    }
    return proceed(session, ip + 1, at);
}

// These return false when the release may run a script.
inline bool release_object_quietly(COB_THIS* session, const frame* at, value_record& value) {
    auto* object = value.pointer<OB_OBJECT>();
    // The count must fall before is_unused can tell whether this was the last use. If the object
    // can't end quietly, the count is restored, so that the slower release finds it unchanged.
    --object->on_stack.variables;
    if (object->is_unused() && !end_quietly(session, at, object)) return ++object->on_stack.variables, false;
    value.bits = 0;
    return true;
}
// A packet for a field holds its object.
inline bool release_packet_quietly(COB_THIS* session, ot_refpak* packet) {
    if (packet->kind == refpak_variable && packet->item_index == objmgr::keeps_array) return false;
    if (packet->kind != refpak_variable && packet->target) {
        auto* object = static_cast<OB_OBJECT*>(packet->target);
        // Removing the last holder would end the object, so this is tested first, while the holder
        // is still in place.
        if (object->is_held_once() || !object->holders.remove(&packet->target)) return false;
    }
    shr_heap_free(session->heap, packet);
    return true;
}
// False leaves the variable's bits in place, so that release_other_variables finds it again.
inline bool release_quietly(COB_THIS* session, const frame* at, expr_stack_slot& variable) {
    value_record& value = variable.value;
    if (value.is_packet()) {
        if (!(variable.flags & expr_stack_slot::owns_packet)) return true;
        if (!release_packet_quietly(session, value.pointer<ot_refpak>())) return false;
    } else if (value.is_array()) {
        // An array that is lent or lies outside the heap is only forgotten, by clearing the bits
        // below.
        const bool owns = !value.reference_mode() && value.kind() == storage_kind::heap;
        if (owns && !free_quietly(session, at, value.pointer<ob_array>())) return false;
    } else if (holds_object(value)) {
        return release_object_quietly(session, at, value);
    } else if (objmgr::has_data(value) && !value.reference_mode()) {
        // Lasting texts are never freed, as others may use the same one.
        if (value.type != type_string || !values::is_lasting(value.pointer<char16_t>()))
            shr_heap_free(session->heap, value.pointer<void>());
    } else if (value.reference_mode() != value_flag::read_only || !objmgr::has_data(value)) {
        // There is nothing to free for a number in the slot's own cell or a value outside the
        // heap. Any other heap value needs the general release. Data lent as read_only doesn't
        // come here and just loses its bits.
        return value.pointer<std::byte>() == variable.cell ||
               (value.kind() != storage_kind::heap && !value.is_array());
    }
    value.bits = 0;
    return true;
}

// A destructor may end translated code here. The exact loop then returns, and finds less to release.
[[gnu::noinline]] position release_other_variables(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    for (std::int32_t place : ip->owner->owners) {
        expr_stack_slot& variable = slot(at, place);
        // Starts again with the first owner; places without bits are done. The quiet way is tried
        // once more, because complete frames no longer hide who shares the data.
        if (!variable.value.bits || release_quietly(session, at, variable)) continue;
        if (variable.value.is_packet())
            rtReferenceArgFree(session, &variable.value);
        else
            ot_free_out_node(session, &variable.value);
        variable.value.bits = 0;
    }
    return proceed(session, ip + 1, at);
}

}  // namespace

bool is_inline(const value_record& declared) {
    storage_kind kind = declared.kind();
    return !declared.is_array() && declared.type != type_any && declared.type != type_blob &&
           (kind == storage_kind::inline16 || kind == storage_kind::inline32 ||
            kind == storage_kind::inline64 || kind == storage_kind::inline_real);
}

// The order of the tests matters: a packet or an array is recognised before its type is looked at,
// and an enumeration before other inline values, as its type number must be replaced.
passing passing_of(const value_record& declared) {
    constexpr unsigned fixed_length = 1;
    if (declared.is_packet()) return passing::packet;
    if (declared.is_any()) return passing::any;
    if (declared.type == type_blob && declared.detail() == fixed_length) return passing::converted;
    if (declared.is_array()) return declared.type == type_decimal ? passing::converted : passing::data;
    if (declared.type == type_decimal) return passing::decimal;
    if (is_inline(declared) && is_group_class(declared.type)) return passing::item;
    if (is_inline(declared) || lies_in_cell(declared.type)) return passing::nothing;
    if (holds_object(declared)) return passing::object;
    // The declaration's own bits may be 0, so 1 stands in for some value, and the answer depends
    // on flags and type alone.
    return objmgr::has_data({1, declared.flags, declared.type}) ? passing::data : passing::converted;
}

// Null for nothing, packet and converted, which have no step here, so the caller must test the
// result.
step* step_of_passing(passing passed) {
    return passed == passing::decimal  ? take_decimal
           : passed == passing::item   ? take_item
           : passed == passing::object ? take_object
           : passed == passing::data   ? take_data
           : passed == passing::any    ? take_any
                                       : nullptr;
}

void describe_variables(COB_THIS* session, rt_translation& code) {
    for (std::uint32_t i = code.parameters; i < code.variable_count; ++i) {
        const ob_lookup_entry& entry = *code.routine->locals.entry(i);
        expr_stack_slot first{entry.value, {}, code.group->id, expr_stack_slot::variable};
        if (starts_as_copy(entry)) {
        } else if (!first.value.is_array() && lies_in_cell(first.value.type)) {
            // A number gets its cell in the frame. A string's cell is made once, here, and
            // open_variables copies its address in each call.
            put_first_number(code, first);
        } else if (entry.value.type != type_string || !make_cell(session, entry.value, first)) {
            // The placeholder has no bits, so a release that comes before the variable is made
            // passes over it.
            first.value = {0, value_word::heap | value_flag::null, type_void};
            code.made_later.push_back({static_cast<std::uint16_t>(i), nullptr, {}});
        }
        // Each variable adds exactly one entry, even a placeholder, because open_variables finds
        // its first slot by counting back from the frame.
        code.initial.push_back(first);
    }
}

position open_variables(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const std::vector<expr_stack_slot>& initial = ip->owner->initial;
    // With five variables, two of them parameters, `initial` has three entries. They fill the
    // three slots right below the frame, and the parameters below those stay untouched.
    expr_stack_slot* to = reinterpret_cast<expr_stack_slot*>(at) - initial.size();
    for (const expr_stack_slot& first : initial) {
        *to = first;
        // The address can only be set after the copy, as the cell lies elsewhere in each frame.
        if (first.flags & expr_stack_slot::holds_address) to->value.set_pointer(to->cell);
        ++to;
    }
    NEXT(ip + 1, at);
}

position make_variables(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const rt_translation& code = *ip->owner;
    // Counted from the first parameter, unlike in open_variables, since `index` includes the
    // parameters.
    expr_stack_slot* variables = reinterpret_cast<expr_stack_slot*>(at) - code.variable_count;
    for (const later_variable& each : code.made_later) {
        const value_record& declared = code.routine->locals.names->entries[each.index].value;
        if (!make_cell(session, declared, variables[each.index]) &&
            !make_known(session, each, declared, variables[each.index]))
            return make_other_variables(session, ip, at, &each);
    }
    NEXT(ip + 1, at);
}

position expect_values(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Joining the flags tests three slots with one branch. All three are read, so an instruction
    // with fewer values must still name valid slots.
    std::uint16_t flags =
        slot(at, ip->a).value.flags | slot(at, ip->b).value.flags | slot(at, ip->c).value.flags;
    if (flags & value_flag::null) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

bool release_quietly(COB_THIS* session, frame* at, const rt_translation& code) {
    // Stops at the first variable that can't be released quietly. Those before it stay released,
    // and the caller must deal with the rest.
    for (std::int32_t place : code.owners)
        if (slot(at, place).value.bits && !release_quietly(session, at, slot(at, place))) return false;
    return true;
}

[[gnu::flatten, gnu::noinline]] position release_variables(COB_THIS* session, const rt_instruction* ip,
                                                           frame* at) {
    if (!release_quietly(session, at, *ip->owner)) return release_other_variables(session, ip, at);
    NEXT(ip + 1, at);
}

position release_objects(COB_THIS* session, const rt_instruction* ip, frame* at) {
    for (std::int32_t place : ip->owner->owners) {
        value_record& value = slot(at, place).value;
        // Anything but an object that ends quietly leads to release_variables, which starts over.
        // Objects released before that have bits of 0, so their counts don't fall twice.
        if (value.bits && (!holds_object(value) || !release_object_quietly(session, at, value))) [[unlikely]]
            return release_variables(session, ip, at);
    }
    NEXT(ip + 1, at);
}

}  // namespace engine
