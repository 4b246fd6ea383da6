// Items that an array lends.
//
// A routine owns an array that it gets by value. When it only reads the array, it borrows the items: its
// array has its own descriptor, and the blocks of the lender. Code that writes to the lender's items
// meanwhile finds none there (ob_array::lending), and ends the lending first: the items stay with the lender,
// and the borrower gets copies. Structures can be lent, too, since code that changes one has looked it up in
// the array before. A function that returns an array lends it to a caller that only reads an item.
#include <algorithm>
#include <iterator>

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/arrays.h"
#include "objmgr/plainvalues.h"
#include "objmgr/prepareditems.h"

namespace {

void part(ob_array& lender) {
    std::exchange(lender.partner, nullptr)->partner = nullptr;
    lender.shape = ob_array::unbounded;
}

void share_blocks(ob_dynarray& to, const ob_dynarray& from) {
    to = from;
    if (to.room <= ob_dynarray::near_room) to.table = to.blocks;
}

bool can_lend(const ob_array& lender) {
    const value_record item{0, lender.item_flags, lender.item_type};
    return lender.shape == ob_array::unbounded && !lender.partner && lender.owns_items && lender.size() &&
           lender.item_type != type_any &&
           (lender.plain_items || values::has_plain_cell(item) || values::refers_to_object(item) ||
            (lender.structure && lender.structure->holds != OB_RUNTIME_CLASS::contents::anything));
}

}  // namespace

ob_array* values::lend_items(COB_THIS* session, ob_array& lender) {
    ob_array* borrower = can_lend(lender) ? objmgr::make_borrower(session, lender) : nullptr;
    if (!borrower) return nullptr;
    share_blocks(*borrower->elements(), *lender.elements());
    borrower->elements()->room = lender.size();
    borrower->owns_items = 0;
    borrower->partner = &lender;
    lender.partner = borrower;
    lender.shape = ob_array::lending;
    return borrower;
}

// Lends the items of a bounded array to an unbounded one. The items lie in one row, whose parts serve as the
// blocks of the unbounded array. That array has no room of its own: only its descriptor is freed, with the
// table of the blocks behind it.
ob_array* values::show_unbounded(COB_THIS* session, ob_array& bounded) {
    if (!bounded.structure) learn_structure(session, bounded);
    // References are not lent, since their objects may be of descendant classes.
    if (bounded.is_unbounded() || bounded.dimensions != 1 || !bounded.count || !bounded.owns_items ||
        bounded.item_type == type_any || refers_to_object({0, bounded.item_flags, bounded.item_type}))
        return nullptr;
    const std::size_t blocks = ob_dynarray::block_bit(bounded.count - 1) - ob_dynarray::first_bit + 1;
    void* memory = shr_heap_alloc(session->heap,
                                  sizeof(ob_array) + sizeof(ob_dynarray) + blocks * sizeof(std::uintptr_t),
                                  session->value_subpool);
    if (!memory) return nullptr;
    auto* array = new (memory) ob_array(bounded);
    objmgr::begin_unbounded(*array, session, session->value_subpool);
    array->count = 0;
    array->owns_items = 0;
    auto* elements = new (array->elements()) ob_dynarray;
    elements->used = bounded.count;
    elements->room = 0;
    elements->table = reinterpret_cast<std::uintptr_t*>(elements + 1);
    const std::uintptr_t begin =
        reinterpret_cast<std::uintptr_t>(bounded.items) - ob_dynarray::first_block * sizeof(value_record);
    std::fill_n(elements->table, blocks, begin);
    std::fill(std::begin(elements->blocks), std::end(elements->blocks), begin);
    return array;
}

bool values::end_lending(ob_array& lender) {
    COB_THIS* session = lender.session;
    ob_array* copy = copy_plain_array(session, lender);
    if (!copy) return false;
    ob_array& borrower = *lender.partner;
    part(lender);
    share_blocks(*borrower.elements(), *copy->elements());
    borrower.owns_items = 1;
    copy->elements()->room = 0;
    ob_narray_free(session, copy);
    return true;
}

void values::end_lending_now(ob_array& lender) {
    if (end_lending(lender)) return;
    ob_dynarray& lost = *lender.partner->elements();
    lost.used = lost.room = 0;
    lost.table = lost.blocks;
    part(lender);
    rt_error(lender.session, error::out_of_memory);
}
