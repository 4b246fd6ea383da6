#include "sparearrays.h"

#include "objmgr/lifetimes.h"
#include "objmgr/prepareditems.h"

namespace {

std::uint32_t weight_of(ob_array& array) {
    return std::max(array.elements()->room, std::uint32_t{ob_dynarray::first_block});
}

// Cells of all numbers take the smallest block of a heap, which the largest of them fills. Many prepared
// items are dropped: the array may be a short one each time that this happens.
void change_form(ob_array& array, const value_record& item) {
    constexpr std::uint32_t many = 64;
    if (ob_prepared_items::end_of(array) > many) return objmgr::drop_prepared_items(array);
    ob_dynarray& elements = *array.elements();
    for (std::uint32_t i = 0; i < ob_prepared_items::end_of(array); ++i) {
        value_record& place = *elements.at(i);
        place = {place.bits, item.flags, item.type};
    }
}

}  // namespace

bool objmgr::keep_spare(ob_array& array) {
    // Items that there is room for, in all and in one: a short array is to have no room for very many.
    constexpr std::uint32_t most = 1 << 13, most_in_one = 1024;
    // The address sanitizer is to find whoever uses an array after its end.
    if (OV_HEAP_CHECKED || !array.is_unbounded() || array.partner || array.item_type == type_any ||
        array.subpool != array.session->value_subpool)
        return false;
    ob_spare_arrays& spares = array.session->lifetimes->spare_arrays[array.plain_items];
    if (weight_of(array) > most_in_one || spares.room + weight_of(array) > most) return false;
    if (array.plain_items)
        cut_items(array, 0);
    else if (!keep_as_prepared(array, 0))
        return false;
    spares.room += weight_of(array);
    array.partner = std::exchange(spares.last, &array);
    return true;
}

ob_array* objmgr::take_spare(COB_THIS* session, const ob_array& model) {
    ob_spare_arrays& spares = session->lifetimes->spare_arrays[model.plain_items];
    ob_array* taken = spares.last;
    const value_record item = plain_item(model);
    if (!taken || taken->subpool != session->value_subpool || !can_prepare(model, item) ||
        (!model.plain_items && !values::is_number_in_cell(item)))
        return nullptr;
    spares.last = taken->partner;
    spares.room -= weight_of(*taken);
    const value_record former = plain_item(*taken);
    if (former.type != item.type || former.flags != item.flags) change_form(*taken, item);
    *taken = model;
    begin_unbounded(*taken, session, session->value_subpool);
    return taken;
}

void objmgr::free_spare_arrays(COB_THIS* session) {
    for (ob_spare_arrays& spares : session->lifetimes->spare_arrays) {
        for (ob_array* each = std::exchange(spares, {}).last; each;) {
            ob_array* ended = std::exchange(each, each->partner);
            ended->partner = nullptr;
            ob_narray_free(session, ended);
        }
    }
}
