// Items that an unbounded array has written ahead of their use. They lie behind the used ones, in the last
// block, and are what new items are; the numbers of those with cells are still to come. So to append a number
// mostly means to count one more item, which machine code does by itself.
//
// An array that borrows its items has no room for more. Code that makes an array shorter, or gives it items
// in another way, drops them first.
#pragma once

#include <cstring>

#include "objmgr/arrays.h"
#include "objmgr/plainvalues.h"
#include "values/assign.h"

// The end of the prepared items, which is kept behind the items of an array's first block. There are none
// unless it is above the number of the used ones.
struct ob_prepared_items {
    std::uint32_t end;

    static constexpr std::size_t place = ob_dynarray::first_block * sizeof(value_record);
    // The array has a block.
    static std::uint32_t& end_in(ob_array& array) {
        auto* block = reinterpret_cast<std::byte*>(array.elements()->at(0));
        return reinterpret_cast<ob_prepared_items*>(block + place)->end;
    }
    static std::uint32_t end_of(ob_array& array) { return array.elements()->room ? end_in(array) : 0; }
};

namespace objmgr {

// A new item that owns nothing so far. Type and flags are written in one piece, as they are copied.
inline value_record plain_item(const ob_array& array) {
    std::uint32_t word;
    std::memcpy(&word, &array.item_flags, sizeof word);
    word &= ~std::uint32_t{value_flag::declared};
    value_record item;
    item.bits = 0;
    std::memcpy(&item.flags, &word, sizeof word);
    return item;
}

// Whether such items are prepared: those that never own anything, and all with cells but texts.
inline bool can_prepare(const ob_array& array, const value_record& item) {
    return array.item_callback == ob_array_item_init_callback && !item.is_null() &&
           (array.plain_items || (values::has_plain_cell(item) && item.type != type_string));
}

void drop_prepared_items(ob_array& array);

// An unbounded array keeps the first ones alone. What the others held is gone.
inline void cut_items(ob_array& array, std::uint32_t count) {
    drop_prepared_items(array);
    array.elements()->used = count;
}

// The same where the others hold numbers in cells: they are prepared then. False when they don't.
bool keep_as_prepared(ob_array& array, std::uint32_t count);

// An unbounded array that lies in that pool has nothing of the one that it was made like but its items' form.
inline void begin_unbounded(ob_array& array, COB_THIS* session, shr_subpool subpool) {
    array.session = session;
    array.shape = ob_array::unbounded;
    array.partner = nullptr;
    array.subpool = subpool;
    array.dimensions = 1;
}

// For the blocks of another one.
ob_array* make_borrower(COB_THIS* session, const ob_array& lender);

}  // namespace objmgr
