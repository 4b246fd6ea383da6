// The steps of every kind of place. How each finds its record stands in places.h.
#include "../calls/variablesteps.h"
#include "../texts/textsteps.h"
#include "anysteps.h"
#include "momentsteps.h"
#include "objectsteps.h"
#include "places.h"

namespace engine {

// Whether the field is declared as any. Its own flags have its access where variables have takes_any.
static bool is_any_field(const OB_OBJECT* object, const value_record* field) {
    // The class's instance_image lies parallel to the object's fields, so the distance of the
    // field from the first one is also its index there.
    return object->runtime_class->instance_image[field - object->fields].is_any();
}

// Remembers the object's class in the instruction if the field at ip->b may be reached by the
// short way. `takes_any` must match the field's declaration, so a step for any fields refuses a
// number field and the reverse. On false the instruction is unchanged.
bool places::learn_class(const rt_instruction* ip, const OB_OBJECT* object, bool takes_any) {
    const value_record* record = field_of(object, ip->b);
    if (!record || is_any_field(object, record) != takes_any) return false;
    // An object's backing, such as a window, must be told when a field of a system class changes.
    if (record - object->fields < object->runtime_class->record->ext->first_user_field &&
        !object->runtime_class->backings.empty())
        return false;
    // This writes into the translated code itself, so the class learned here is still known when
    // the same instruction runs again.
    const_cast<rt_instruction*>(ip)->data = object->runtime_class;
    return true;
}

// Finds the record that a packet stands for: the field itself, or one item of the array in that
// field. With `changes` set it refuses packets that have an update callback and fields declared as
// any, since a bare write to the record would pass both by. Null means that the caller must take
// another way.
value_record* places::in_object(const ot_refpak& packet, bool changes) {
    auto* object = static_cast<OB_OBJECT*>(packet.target);
    // field_of wants a distance in bytes, while the packet has an index: field 3 lies at 3 *
    // sizeof(value_record).
    value_record* field = field_of(object, packet.field_index * sizeof(value_record));
    if (!field || (changes && (packet.update_callback || is_any_field(object, field)))) return nullptr;
    if (packet.kind == refpak_field) return field;
    auto* array = field->is_array() && !field->is_null() ? field->pointer<ob_array>() : nullptr;
    // The item index counts from 0. In an array of 5 items, 4 is the last that is found and 5
    // gives null.
    return array && packet.item_index < array->size() ? array_item(array, packet.item_index) : nullptr;
}

namespace {

// What a load does beyond copying: with_group also names the class, grown calls `lacking` instead
// of `missing` when there is no record, whole shares the data as a counted operand, number copies
// without a group, value also refuses null, and held refuses arrays.
enum class load_form { with_group, grown, whole, number, value, held };

// Copies the record at the place to the operand at c. All checks come before the first write to
// the operand, so a step that bails out has left it as it was.
template <typename Place, load_form form>
position load(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record* record = Place::find(ip, at);
    if (!record) [[unlikely]]
        return form == load_form::grown ? Place::lacking(session, ip, at) : Place::missing(session, ip, at);
    if constexpr (form == load_form::value)
        if (record->is_null()) [[unlikely]]
            return bail_out(session, ip, at);
    // Copying an array may run script, which is the exact loop's business.
    if constexpr (form == load_form::held)
        if (record->is_array()) [[unlikely]]
            return bail_out(session, ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    // A value of no class type gets no_index, or the slot would keep the group of whatever it held
    // before. The two forms for plain numbers skip this, as numbers need no group.
    if constexpr (form != load_form::number && form != load_form::value)
        to.group_id = is_class_type(record->type) ? Place::group(ip, at) : std::uint16_t{no_index};
    // share_record counts the operand at its object and sets the operand's flags. The other forms
    // copy the bare record and count nothing, so the object must be kept alive by its place.
    if constexpr (form == load_form::whole)
        share_record(to, *record);
    else
        copy_record(to.value, *record);
    NEXT(ip + 1, at);
}

// Does two instructions in one step. True goes on at ip + 2, behind the jump; false takes the
// target of the jump at ip + 1. Null counts as false, even if its bits are not zero.
template <typename Place>
position load_condition(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record* record = Place::find(ip, at);
    if (!record) [[unlikely]]
        return Place::missing(session, ip, at);
    if (record->as_uint() && !record->is_null()) NEXT(ip + 2, at);
    NEXT(jump_target(ip + 1), at);
}

// Copies a number that lies in a heap block into the operand's own cell. Afterwards the operand no
// longer depends on the record, which may change or lose its block.
template <typename Place, std::uint16_t type, null_form null>
position load_cell(COB_THIS* session, const rt_instruction* ip, frame* at) {
    using number = numbers::number<type>;
    const value_record* record = Place::find(ip, at);
    if (!record) [[unlikely]]
        return Place::missing(session, ip, at);
    // The type is compared at run time because the record may hold something else than the step
    // was chosen for. The plain form also refuses null and a missing cell, so it can follow the
    // pointer below without another test.
    if (record->type != type || record->kind() != storage_kind::heap ||
        (null == plain && (record->is_null() || !record->bits))) [[unlikely]]
        return bail_out(session, ip, at);
    // A null or missing number is read as zero, so the cell gets defined contents. For a null
    // double the cell becomes 0.0, and the null flag from the record goes with it.
    const void* cell = null == nullable && (record->is_null() || !record->bits) ? &numbers::zero<number>
                                                                                : record->pointer<void>();
    std::uint16_t flags = null == plain ? 0 : record->flags & value_flag::null;
    expr_stack_slot& to = slot(at, ip->c);
    if constexpr (type == type_decimal)
        copy_decimal(to.cell, cell);
    else
        std::memcpy(to.cell, cell, sizeof(number));
    // The pointer must lead to the operand's own cell. Copying the record's pointer would tie the
    // operand to the variable's data.
    to.value.set_pointer(to.cell);
    put_type(to, type, value_word::heap | flags);
    NEXT(ip + 1, at);
}

// Appends an item, if the place is the next item of an array.
template <typename Place, auto* append_to>
[[gnu::always_inline]] inline value_record* append(const rt_instruction* ip, frame* at) {
    // Places that have no `next` give null here at compile time, and the store then ends in
    // Place::lacking.
    if constexpr (requires { &Place::template next<append_to>; })
        return Place::template next<append_to>(ip, at);
    return nullptr;
}

// Whether the null flag of the value at c is passed on, is left out because the value can't be
// null, or c is itself the value.
enum class value_form { nullable, plain, constant };

// Writes a number that fits in the record's bits. If the place has no record, an array may grow by
// the missing item first.
template <typename Place, value_form form>
position store(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record* record = Place::find(ip, at);
    if (!record) record = append<Place, values::append_item>(ip, at);
    if (!record) [[unlikely]]
        return Place::lacking(session, ip, at);
    std::uint16_t flags = form == value_form::nullable ? slot(at, ip->c).value.flags : 0;
    // A constant is widened without a sign: c = 7 gives the bits 7, and the upper 32 bits are zero
    // for any c.
    std::uint64_t bits =
        form == value_form::constant ? static_cast<std::uint32_t>(ip->c) : slot(at, ip->c).value.bits;
    Place::take_null(ip, at, *record, flags);
    record->bits = bits;
    NEXT(ip + 1, at);
}

// Null takes a number's cell away, and the next value needs a new one: the handlers do that.
template <typename Place, bool is_decimal>
position store_cell(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& value = slot(at, ip->c);
    value_record* record = Place::find(ip, at);
    // A null is not appended here. Without a record it goes to Place::lacking, as this step has no
    // number to put into the new item.
    if (!record && !is_null(value)) record = append<Place, values::append_number>(ip, at);
    if (!record) [[unlikely]]
        return Place::lacking(session, ip, at);
    // The number is written into the cell that the record already has, so there must be one. No
    // memory is allocated or freed on this path.
    if (record->kind() != storage_kind::heap || !record->bits || is_null(value)) [[unlikely]]
        return bail_out(session, ip, at);
    // A record can be null and still have its cell. The flag must go, or the new number would be
    // read as null.
    if (record->is_null()) take_null(*record, 0);
    // A decimal is rounded to the places that the record declares. Other numbers are copied as
    // they are, and memmove allows source and target to be the same cell.
    if (is_decimal)
        round_decimal(record->pointer<void>(), value.cell, *record);
    else
        std::memmove(record->pointer<void>(), value.cell, sizeof(double));
    NEXT(ip + 1, at);
}

// Puts the first value into a new item. No operand can share the item's data yet.
template <auto* put>
constexpr auto* put_first = put;
// Texts and moments are the two values with another function for a new item. For all others
// put_first is `put` itself, so put_first<put_public_array> is put_public_array.
template <>
constexpr auto* put_first<put_public_texts> = put_texts;
template <>
constexpr auto* put_first<put_public_moment> = put_moment;

// Finds the record, and leaves the rest to `put`.
template <typename Place, auto* put, auto... more>
position store_by(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record* record = Place::find(ip, at);
    if (!record) [[unlikely]] {
        record = append<Place, values::append_item>(ip, at);
        if (!record) return Place::lacking(session, ip, at);
        // `more` holds constants fixed when the table is built, such as the bool that tells the
        // two forms of store_object apart.
        return put_first<put>(session, ip, at, *record, more...);
    }
    return put(session, ip, at, *record, more...);
}

// Tries to assign a structure or array without making a copy in an operand first. On success it
// jumps to the target in this instruction; otherwise it goes on at ip + 2, where the instructions
// for the ordinary assignment stand.
template <typename Place>
position take_from(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record& given = slot(at, ip[1].a).value;
    value_record* record = Place::find(ip, at);
    // Compiled for places with an `append` of their own. If that takes the whole structure as the
    // array's next item, nothing is left to assign.
    if constexpr (requires { &Place::append; })
        if (!record && Place::append(ip, at, given)) NEXT(jump_target(ip), at);
    if (!record) [[unlikely]]
        return Place::lacking(session, ip, at);
    // A set ip[1].b means that the array is not read again, which is the condition for take_array.
    // Otherwise take_values copies.
    const bool is_taken = ip[1].b ? take_array(session, at, *record, given, Place::is_public)
                                  : take_values(session, at, *record, given, Place::is_public);
    if (!is_taken) NEXT(ip + 2, at);
    NEXT(jump_target(ip), at);
}

// The number is at c and no instruction behind belongs to the step, so it goes on at ip + 1.
[[gnu::always_inline]] inline position store_any_number(COB_THIS* session, const rt_instruction* ip,
                                                        frame* at, value_record& record) {
    if (!put_inline_in_any(record, slot(at, ip->c).value)) return put_number_in_any(session, ip, at, record);
    NEXT(ip + 1, at);
}
// The short way takes one value, named by ip[1], and so goes on at ip + 2. A text constant must be
// ruled out first, before ip[1].a is used as the number of a slot.
[[gnu::always_inline]] inline position store_any(COB_THIS* session, const rt_instruction* ip, frame* at,
                                                 value_record& record) {
    if (ip[1].b == text_constant || !put_inline_in_any(record, slot(at, ip[1].a).value))
        return put_any(session, ip, at, record);
    NEXT(ip + 2, at);
}

// The operand points at the record itself, so writes through it change the variable, field or
// item. It holds no count on the place and is good only as long as the record stays where it is.
template <typename Place>
position address(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record* record = Place::find(ip, at);
    if (!record) record = append<Place, values::append_item>(ip, at);
    if (!record) [[unlikely]]
        return Place::lacking(session, ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    to.group_id = Place::group(ip, at);
    to.value.set_pointer(record);
    // The operand takes the type of the record but not its value, which is found through the
    // pointer.
    copy_type(to.value, *record);
    to.flags = Place::lvalue_flags;
    NEXT(ip + 1, at);
}

// Unlike `address`, this does not append a missing item. It builds a packet in a block of its own,
// which the operand then owns.
template <typename Place>
position refer(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record* record = Place::find(ip, at);
    if (!record) [[unlikely]]
        return Place::lacking(session, ip, at);
    void* block = shr_heap_alloc(session->heap, sizeof(ot_refpak), session->value_subpool);
    // Nothing has been written yet, so the instruction can be done over elsewhere when there is no
    // memory.
    if (!block) [[unlikely]]
        return bail_out(session, ip, at);
    const std::uint16_t group_id =
        is_class_type(record->type) ? Place::group(ip, at) : std::uint16_t{no_index};
    auto* packet = new (block) ot_refpak{refpak_variable, group_id, record->type, record->flags, record};
    // This tells whether the place is an item, not which one: item 5 gives 1 as well.
    packet->item_index = Place::lvalue_flags & expr_stack_slot::item ? 1 : 0;
    put_reference(slot(at, ip->c), packet, expr_stack_slot::owns_packet);
    NEXT(ip + 1, at);
}

// The order must be that of the members of place_steps, and within the first two lists that of
// `reading`. Many entries have the same type, so two that are swapped would still compile and run
// the wrong step. Public places get the put_ functions for objects, where others get hold_object.
template <typename Place>
constexpr place_steps steps{
    {load<Place, load_form::with_group>, load<Place, load_form::number>,
     load_cell<Place, type_double, nullable>, load_cell<Place, type_longlong, nullable>,
     load_cell<Place, type_decimal, nullable>, load<Place, load_form::held>},
    {load<Place, load_form::with_group>, load<Place, load_form::value>, load_cell<Place, type_double, plain>,
     load_cell<Place, type_longlong, plain>, load_cell<Place, type_decimal, plain>,
     load<Place, load_form::held>},
    load<Place, load_form::grown>,
    load<Place, load_form::whole>,
    load_condition<Place>,
    store<Place, value_form::nullable>,
    store<Place, value_form::plain>,
    store<Place, value_form::constant>,
    store_cell<Place, false>,
    store_cell<Place, true>,
    {store_by < Place, Place::is_public ? put_object : hold_object, false >,
     store_by<Place, Place::is_public ? put_object : hold_object, true>},
    store_by<Place, Place::is_public ? put_public_array : put_array>,
    take_from<Place>,
    store_by<Place, Place::is_public ? put_public_texts : put_texts>,
    store_by<Place, Place::is_public ? put_public_moment : put_moment>,
    store_by<Place, store_any_number>,
    store_by<Place, store_any>,
    store_by<Place, put_sum>,
    address<Place>,
    refer<Place>};

// `is_plain` matters for arrays in a slot alone. With the other sources the subscript can't be
// null, so their steps are the plain ones whatever the caller passes.
template <item_kind kind>
const place_steps& steps_of_items(bool is_plain, array_source from) {
    if (from == array_source::referent) return steps<places::item<kind, plain, array_source::referent>>;
    if (from == array_source::own_field) return steps<places::item<kind, plain, array_source::own_field>>;
    if (from == array_source::field) return steps<places::item<kind, plain, array_source::field>>;
    return is_plain ? steps<places::item<kind, plain>> : steps<places::item<kind, nullable>>;
}

// The first time is left to the exact loop: finding a variable may load groups.
position link(const rt_instruction* ip, frame* at, value_record* record, const ob_group* group) {
    // A variable that was not found leaves the instruction as it is, and the search is made again
    // next time.
    if (record && group) {
        auto* linked = const_cast<rt_instruction*>(ip);
        // The step in `bits` must be taken before `data` is set: a fixed place expects its record
        // in `bits`, so the two share their storage.
        linked->run = reinterpret_cast<step*>(ip->bits);
        linked->data = record;
        linked->b = group->id;
    }
    return leave(at);
}

// Both bounds belong to the array, and the comparison is signed, so bounds such as -2 to 2 work.
inline bool is_within(const value_record& subscript, ob_array_bound bounds) {
    return subscript.as_long() >= bounds.lower && subscript.as_long() <= bounds.upper;
}

// Turns one subscript into a distance in items. With bounds 1 to 5 and a stride of 10, subscript 3
// gives (3 - 1) * 10 = 20; if `adds` is set and the position at b is 4, the result is 24.
template <bool adds>
position put_position(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const auto bounds = constant_of<ob_array_bound>(ip);
    const value_record &subscript = slot(at, ip->a).value, &before = slot(at, ip->b).value;
    if (subscript.is_null() || !is_within(subscript, bounds)) [[unlikely]]
        return bail_out(session, ip, at);
    // Unsigned arithmetic wraps round and still gives the right distance for a negative lower
    // bound: from -2 to 1 it is 3. The check above makes sure that the subscript is not below the
    // lower bound.
    std::uint32_t steps_taken = subscript.as_ulong() - static_cast<std::uint32_t>(bounds.lower);
    put_bare<type_ulong>(slot(at, ip->c),
                         steps_taken * static_cast<std::uint32_t>(ip[1].a) + (adds ? before.as_ulong() : 0));
    NEXT(ip + 2, at);
}

}  // namespace

const place_steps& steps_of(place_kind kind) {
    switch (kind) {
        case place_kind::variable: return steps<places::variable>;
        case place_kind::fixed: return steps<places::fixed>;
        case place_kind::address: return steps<places::address>;
        case place_kind::referent: return steps<places::referent<false>>;
        case place_kind::referent_variable: return steps<places::referent<true>>;
        case place_kind::own_field: return steps<places::own_field>;
        case place_kind::field: return steps<places::field>;
        // Packed fields and any fields share the code of plain_field; they differ in how the
        // object is found and in the `true` that asks for fields of type any.
        case place_kind::packed_field: return steps<places::plain_field_of<places::packed_field>>;
        case place_kind::any_field: return steps<places::plain_field_of<places::field, true>>;
        default: return steps<places::plain_field>;
    }
}

const place_steps& steps_of_items(item_kind kind, bool is_plain, array_source from) {
    switch (kind) {
        case item_kind::unbounded: return steps_of_items<item_kind::unbounded>(is_plain, from);
        case item_kind::bounded: return steps_of_items<item_kind::bounded>(is_plain, from);
        // Positions have been checked and computed by a step such as find_position, so neither
        // `is_plain` nor `from` has a say here.
        default: return steps<places::item<item_kind::positioned, plain>>;
    }
}

position link_shared_variable(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    ob_group* group = session->current_group;
    return link(ip, at, ob_shared_lv(session, group, static_cast<std::uint16_t>(ip->a)), group);
}
position link_global_variable(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    ob_group* group = session->current_group;
    auto index = static_cast<std::uint16_t>(ip->a);
    // The call gets the addresses of group and index and may change both. The group given to link
    // is therefore the one that it leaves behind, not necessarily the current group.
    value_record* record = ob_global_indirect(session, &group, &index);
    return link(ip, at, record, group);
}

// The operand gets the same packet without owning it, hence the flags of 0. The parameter must
// outlive the operand's use of it.
position pass_packet(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& parameter = slot(at, ip->a).value;
    if (!parameter.is_packet() || !parameter.bits) [[unlikely]]
        return bail_out(session, ip, at);
    put_reference(slot(at, ip->c), parameter.pointer<ot_refpak>(), 0);
    NEXT(ip + 1, at);
}

position find_position(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return put_position<false>(session, ip, at);
}
position add_position(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return put_position<true>(session, ip, at);
}
// With bounds 1 to 3 and stride 4 for the first subscript, and bounds 1 to 4 and stride 1 for the
// second, the subscripts 2 and 3 give 1 * 4 + 2 * 1 = 6.
position find_two_positions(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const auto first = constant_of<ob_array_bound>(ip), second = constant_of<ob_array_bound>(ip + 1);
    const value_record &a = slot(at, ip->a).value, &b = slot(at, ip->b).value;
    // Both subscripts are checked before c is written. The null flag of the second is not looked
    // at, so the translation may use this step only where it can't be null.
    if (a.is_null() || !is_within(a, first) || !is_within(b, second)) [[unlikely]]
        return bail_out(session, ip, at);
    put_bare<type_ulong>(
        slot(at, ip->c),
        (a.as_ulong() - static_cast<std::uint32_t>(first.lower)) * static_cast<std::uint32_t>(ip[1].a) +
            (b.as_ulong() - static_cast<std::uint32_t>(second.lower)) * static_cast<std::uint32_t>(ip[1].b));
    NEXT(ip + 2, at);
}

}  // namespace engine
