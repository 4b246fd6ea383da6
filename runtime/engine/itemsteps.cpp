/*
 * Runs the array steps of translated code: reading an item, storing into it and taking its
 * address. The steps first ask has_item whether the item can be reached directly, then fetch it
 * with item_at and go on behind their own instruction. Reads that fail this test bail out to the
 * exact loop, while set and find first try append_item, which may add one item and run the same
 * instruction again. Array shape and nullability of the subscript are template parameters, and
 * steps_of_items picks the matching table.
 */
#include "itemsteps.h"

#include "steps.h"

namespace engine {

namespace {

enum class shape { unbounded, bounded };
enum class value_form { nullable, plain, constant };

inline ob_array* array_of(const rt_instruction* ip, frame* at) {
    return slot(at, ip->a).value.pointer<ob_array>();
}
// Subscript 0 wraps to 0xFFFFFFFF, so the one upper limit test in has_item also turns away
// subscripts below 1.
inline std::uint32_t index_of(const rt_instruction* ip, frame* at) {
    return slot(at, ip->b).value.as_ulong() - 1;
}

// Whether there is such an item; otherwise the exact loop has to look.
template <shape of, null_form subscript>
inline bool has_item(const rt_instruction* ip, frame* at) {
    const ob_array* array = array_of(ip, at);
    std::uint16_t null = slot(at, ip->a).value.flags;
    if constexpr (subscript == nullable) null |= slot(at, ip->b).value.flags;
    // The null flags are merged to need one branch. An array of the other shape must not pass,
    // since item_at chooses the storage by the template's shape alone.
    if (null & value_flag::null || !array || array->is_unbounded() != (of == shape::unbounded)) [[unlikely]]
        return false;
    return index_of(ip, at) < (of == shape::unbounded ? array->elements->used : array->count);
}
// Only valid after has_item has returned true for the same instruction; nothing is checked here.
template <shape of>
inline value_record* item_at(const rt_instruction* ip, frame* at) {
    const ob_array* array = array_of(ip, at);
    return of == shape::unbounded ? array->elements->at(index_of(ip, at)) : array->items + index_of(ip, at);
}

// Makes the next item that an array has room for, and tries again.
template <null_form subscript>
[[gnu::noinline]] position append_item(COB_THIS* session, const rt_instruction* ip, frame* at) {
    ob_array* array = array_of(ip, at);
    bool null = is_null(slot(at, ip->a)) || (subscript == nullable && is_null(slot(at, ip->b)));
    // Only the item right behind the last one qualifies: with 5 items in use, subscript 6 gives
    // index 5 and fits, but 7 bails out. Bounded arrays fail here too.
    bool has_room = !null && array && array->is_unbounded() && array->plain_items &&
                    index_of(ip, at) == array->elements->used &&
                    array->elements->used < array->elements->room;
    if (!has_room) return bail_out(session, ip, at);
    ob_array_reach(array, index_of(ip, at));
    NEXT(ip, at);
}

template <shape of, null_form subscript>
position get(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!has_item<of, subscript>(ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    const value_record* item = item_at<of>(ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    to.value.bits = item->bits;
    // Copies flags and type in one go.
    std::memcpy(&to.value.flags, &item->flags, sizeof(std::uint32_t));
    NEXT(ip + 1, at);
}

template <shape of, null_form subscript>
position get_double(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!has_item<of, subscript>(ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    const value_record* item = item_at<of>(ip, at);
    // The bits are followed as a pointer to the double below, so any other storage has to bail
    // out.
    if (item->kind() != storage_kind::heap) [[unlikely]]
        return bail_out(session, ip, at);
    bool is_null = item->is_null() || !item->bits;
    double value = is_null ? 0 : *item->pointer<double>();
    put_complete<type_double>(slot(at, ip->c), value, is_null ? value_flag::null : 0);
    NEXT(ip + 1, at);
}

// The flags and the type are the same for all items but for the null bit. Reading them from the item would
// mean to wait for the memory.
template <shape of, null_form subscript, value_form form>
position set(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!has_item<of, subscript>(ip, at)) [[unlikely]]
        return append_item<subscript>(session, ip, at);
    value_record* item = item_at<of>(ip, at);
    std::uint32_t word = static_cast<std::uint32_t>(ip->bits >> 32);
    if constexpr (form == value_form::constant) {
        // The constant is widened without its sign: -1 is stored as 0x00000000FFFFFFFF.
        item->bits = static_cast<std::uint32_t>(ip->bits);
    } else {
        const value_record& value = slot(at, ip->c).value;
        item->bits = value.bits;
        if constexpr (form == value_form::nullable) word |= value.flags & value_flag::null;
    }
    std::memcpy(&item->flags, &word, sizeof word);
    NEXT(ip + 1, at);
}

template <shape of, null_form subscript>
position find(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!has_item<of, subscript>(ip, at)) [[unlikely]]
        return append_item<subscript>(session, ip, at);
    value_record* item = item_at<of>(ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    // Leaves the same kind of operand as the index_lv opcode: the item's address with the item's
    // own flags and type.
    to.value = {reinterpret_cast<std::uint64_t>(item), item->flags, item->type};
    to.group_id = static_cast<std::uint16_t>(ip->bits);
    to.flags = expr_stack_slot::holds_address | expr_stack_slot::item;
    NEXT(ip + 1, at);
}

// The order must follow the members of item_steps. All of them are step pointers, so a swapped
// pair would still compile.
template <shape of, null_form subscript>
constexpr item_steps steps{get<of, subscript>,
                           get_double<of, subscript>,
                           set<of, subscript, value_form::nullable>,
                           set<of, subscript, value_form::plain>,
                           set<of, subscript, value_form::constant>,
                           find<of, subscript>};

}  // namespace

// Passing is_plain is a promise: those steps never look at the subscript's null flag and would use
// the bits of a null as an index.
const item_steps& steps_of_items(bool is_bounded, bool is_plain) {
    if (is_bounded) return is_plain ? steps<shape::bounded, plain> : steps<shape::bounded, nullable>;
    return is_plain ? steps<shape::unbounded, plain> : steps<shape::unbounded, nullable>;
}

}  // namespace engine
