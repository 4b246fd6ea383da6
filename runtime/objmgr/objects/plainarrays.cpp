// Arrays and places whose values come and go without running a script or raising an error (plainvalues.h).
#include "objmgr/plainvalues.h"

#include "objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/prepareditems.h"
#include "shr/decimal.h"
#include "values/assign.h"

#include <cstring>

bool objmgr::end_plain_item(COB_THIS* session, value_record& item) {
    if (!item.bits || item.kind() != storage_kind::heap) return true;
    if (values::refers_to_object(item)) return values::refer_to_none(item);
    const bool is_cell = values::has_plain_cell(item);
    if (!is_cell && !OB_OBJECT_LOCAL::ends_with(item, 0)) return false;
    const value_record former = std::exchange(item, {0, item.flags, item.type});
    if (is_cell)
        shr_heap_free(session->heap, former.pointer<void>());
    else
        former.pointer<OB_OBJECT_LOCAL>()->discard();
    return true;
}

namespace {

// Whether every item owns a cell that leads to nothing else.
bool has_cells_alone(const ob_array& array) {
    return values::has_plain_cell({0, array.item_flags, array.item_type});
}
// Frees the cells of the items from `first` on, which are not read again.
void free_cells(COB_THIS* session, const ob_array& array, std::uint32_t first) {
    for (std::uint32_t i = first; i < array.size();) {
        const std::span<const value_record> run = array.run(i);
        for (const value_record& item : run)
            if (item.kind() == storage_kind::heap) shr_heap_free(session->heap, item.pointer<void>());
        i += static_cast<std::uint32_t>(run.size());
    }
}

}  // namespace

bool values::refer_to_same(value_record& place, const value_record& other) {
    auto *former = place.pointer<OB_OBJECT>(), *object = other.pointer<OB_OBJECT>();
    if (former != object) {
        if ((former && former->is_held_once()) || (object && !object->holders.add(&place, false)))
            return false;
        if (former) former->holders.remove(&place);
    }
    place = other;
    return true;
}

bool values::refer_to_none(value_record& place) {
    if (auto* object = place.pointer<OB_OBJECT>()) {
        if (object->is_held_once()) return false;
        object->holders.remove(&place);
        place.bits = 0;
    }
    return true;
}

bool values::is_plain_array(const ob_array& array, int depth) {
    const value_record item{0, array.item_flags, array.item_type};
    if (!array.owns_items) return false;
    if (!array.may_own_cells() || has_plain_cell(item)) return true;
    for (std::uint32_t i = 0; i < array.size();) {
        const std::span<value_record> run = array.run(i);
        const bool are_plain = std::all_of(run.begin(), run.end(), [depth](const value_record& each) {
            return holds_structure(each) && (!each.bits || OB_OBJECT_LOCAL::ends_with(each, depth));
        });
        if (!are_plain) return false;
        i += static_cast<std::uint32_t>(run.size());
    }
    return true;
}

static bool leads_to_object(const value_record& item) {
    if (!item.bits || item.kind() != storage_kind::heap) return false;
    return item.is_array() || values::refers_to_object(item) ||
           (holds_object(item) && !OB_OBJECT_LOCAL::ends_with(item, 0));
}

bool values::has_objects(const ob_array& array) {
    using contents = OB_RUNTIME_CLASS::contents;
    if (!array.may_own_cells() || has_plain_cell({0, array.item_flags, array.item_type}) ||
        (array.structure && array.structure->holds != contents::anything))
        return false;
    for (std::uint32_t i = 0; i < array.size();) {
        const std::span<value_record> run = array.run(i);
        if (std::any_of(run.begin(), run.end(), leads_to_object)) return true;
        i += static_cast<std::uint32_t>(run.size());
    }
    return false;
}

bool values::is_copied_plainly(const ob_array& array) {
    return refers_to_object({0, array.item_flags, array.item_type}) ? array.owns_items != 0
                                                                    : is_plain_array(array);
}

ob_array* values::copy_plain_array(COB_THIS* session, const ob_array& array) {
    ob_array* copy = make_unwritten_twin(session, array);
    if (!copy) return nullptr;
    copy->owns_items = 1;
    const bool owns_cells = array.may_own_cells();
    bool is_whole = true;
    for (std::uint32_t i = 0; i < array.size();) {
        const std::span<value_record> from = array.run(i), to = copy->run(i);
        std::copy(from.begin(), from.end(), to.begin());
        for (std::size_t k = 0; owns_cells && k < from.size(); ++k)
            is_whole = copy_data(session, to[k], is_whole ? from[k] : value_record{}) && is_whole;
        i += static_cast<std::uint32_t>(from.size());
    }
    if (is_whole) return copy;
    free_plain_array(session, copy);
    return nullptr;
}

bool values::resize_plainly(ob_array& array, std::uint32_t count) {
    if (!array.is_unbounded()) return count == array.count;
    if (array.partner) return false;
    ob_dynarray& elements = *array.elements();
    // A large array that becomes much shorter gives its memory back.
    constexpr std::uint32_t small = 1024;
    if (elements.room > small && count < elements.room / 4) return false;
    if (count > elements.used) return objmgr::reach_item_quietly(&array, count - 1);
    if (objmgr::keep_as_prepared(array, count)) return true;
    const bool has_cells = has_cells_alone(array), may_own_more = !has_cells && array.may_own_cells();
    if (has_cells) free_cells(array.session, array, count);
    for (std::uint32_t i = count; may_own_more && i < elements.used; ++i)
        if (!objmgr::end_plain_item(array.session, *elements.at(i))) return false;
    objmgr::cut_items(array, count);
    return true;
}

bool values::free_plain_array(COB_THIS* session, ob_array* array) {
    if (array->is_borrowing()) return ob_narray_free(session, array), true;
    if (array->is_lending()) return false;
    if (!array->owns_items) return ob_narray_free(session, array), true;
    const bool has_cells = has_cells_alone(*array), may_own_more = !has_cells && array->may_own_cells();
    if (has_cells) free_cells(session, *array, 0);
    for (std::uint32_t i = 0; may_own_more && i < array->size();) {
        const std::span<value_record> run = array->run(i);
        for (value_record& item : run)
            if (!objmgr::end_plain_item(session, item)) return false;
        i += static_cast<std::uint32_t>(run.size());
    }
    ob_narray_free(session, array);
    return true;
}
