// Items that an unbounded array has prepared for later use. They lie behind the used ones, in the last block,
// and are like new items. If a number of their type lies in a cell in the heap, they have the cell already,
// but no number in it. So appending a number mostly means to count one more item, which machine code does by
// itself.
//
// An array that borrows its items has no room for more. Code that makes an array shorter, or adds items in
// another way, drops the prepared ones first.
#pragma once

#include <cstring>

#include "objmgr/arrays.h"
#include "objmgr/plainvalues.h"
#include "values/assign.h"

// The index behind the last prepared item, stored behind the items of the array's first block. It only counts
// while it is above the number of used items.
struct ob_prepared_items {
    std::uint32_t end;

    static constexpr std::size_t place = ob_dynarray::first_block * sizeof(value_record);
    // The array must have a block.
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

// Whether an array prepares its items: those that never own anything, and those with cells, except texts.
inline bool can_prepare(const ob_array& array, const value_record& item) {
    return array.item_callback == ob_array_item_init_callback && !item.is_null() &&
           (array.plain_items || (values::has_plain_cell(item) && item.type != type_string));
}

void drop_prepared_items(ob_array& array);

// Makes an unbounded array shorter. Does not free what the items behind `count` own.
inline void cut_items(ob_array& array, std::uint32_t count) {
    drop_prepared_items(array);
    array.elements()->used = count;
}

// Like cut_items, but keeps the other items as prepared ones. Returns false unless they are numbers in cells.
bool keep_as_prepared(ob_array& array, std::uint32_t count);

// Resets a copy of another array's descriptor to an unbounded array for the same kind of items.
inline void begin_unbounded(ob_array& array, COB_THIS* session, shr_subpool subpool) {
    array.session = session;
    array.shape = ob_array::unbounded;
    array.partner = nullptr;
    array.subpool = subpool;
    array.dimensions = 1;
}

// Makes an array that is to use the blocks of another one.
ob_array* make_borrower(COB_THIS* session, const ob_array& lender);

}  // namespace objmgr
