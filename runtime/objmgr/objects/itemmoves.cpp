// Items that a loop shifts by one place are moved without copying. Only the last one, whose value stays where
// it is, needs a copy.
#include "objmgr/itemmoves.h"

#include <algorithm>
#include <utility>

#include "objectparts.h"
#include "objmgr/plainvalues.h"

namespace {

// Whether the items can be moved to other places. A structure may be in use at its place, and an any may hold
// what is no plain value.
bool can_move(const ob_array& array, std::uint32_t first, std::uint32_t count) {
    if (!array.structure && array.item_type != type_any) return true;
    const auto can_move = [&](const value_record& item) {
        if (!item.bits || (!item.is_array() && item.kind() != storage_kind::heap)) return true;
        return array.structure ? item.pointer<OB_OBJECT>()->is_held_once()
                               : values::has_plain_cell(item) || values::refers_to_object(item);
    };
    for (std::uint32_t i = first, end = first + count; i < end;) {
        const auto run = array.run(i).first(std::min<std::size_t>(array.run(i).size(), end - i));
        if (!std::all_of(run.begin(), run.end(), can_move)) return false;
        i += static_cast<std::uint32_t>(run.size());
    }
    return true;
}

// Whether end_plain_item() can end the item.
bool can_end(const value_record& item) {
    if (!item.bits || item.kind() != storage_kind::heap) return true;
    return values::refers_to_object(item)
               ? !item.pointer<OB_OBJECT>()->is_held_once()
               : values::has_plain_cell(item) || OB_OBJECT_LOCAL::ends_with(item, 0);
}

bool can_shift(COB_THIS* session, const ob_array& array) {
    return !array.is_lending() && !(array.is_unbounded() && array.partner) && array.owns_items &&
           !(array.item_flags & value_flag::null) &&
           (!array.structure || objmgr::come_and_go_unseen(session, array.structure)) &&
           (array.item_type == type_any || objmgr::can_take_items(array, array));
}

// Copies the value of a place. An object that it refers to lists the place once more.
bool copy_for(COB_THIS* session, const value_record& place, value_record& copy) {
    if (!values::refers_to_object(place)) return values::copy_data(session, copy, place);
    copy = place;
    return !place.bits || place.pointer<OB_OBJECT>()->holders.add(&place, false);
}

// Tells an object that a record which holds it has moved.
void tell_object(const value_record& to, const value_record* from) {
    if (!to.bits || !holds_object(to)) return;
    ob_holder_list& holders = to.pointer<OB_OBJECT>()->holders;
    holders.remove(from);
    (void)holders.add(&to, false);  // possible, as the old place has become free
}

}  // namespace

bool values::shift_items(COB_THIS* session, ob_array& array, std::uint32_t first, std::uint32_t count,
                         bool go_down) {
    const auto item_at = [&](std::uint32_t index) -> value_record& {
        return array.is_unbounded() ? *array.elements()->at(index) : array.items[index];
    };
    const std::uint32_t step = go_down ? -1u : 1u, last = first + count * step;
    value_record &former = item_at(first), &kept = item_at(last), copy;
    if (!can_shift(session, array) || !can_end(former) ||
        !can_move(array, std::min(first, last), count + 1) || !copy_for(session, kept, copy))
        return false;
    (void)objmgr::end_plain_item(session, former);  // possible, as can_end() has found
    value_record carried = copy;
    for (std::uint32_t i = std::min(first, last), end = i + count + 1; i < end;) {
        const auto run = array.run(i).first(std::min<std::size_t>(array.run(i).size(), end - i));
        i += static_cast<std::uint32_t>(run.size());
        if (go_down) {
            const value_record next = run.back();
            std::copy_backward(run.begin(), run.end() - 1, run.end());
            run.front() = std::exchange(carried, next);
        } else {
            std::copy(run.begin() + 1, run.end(), run.begin());
            run.back() = i < end ? item_at(i) : copy;
        }
    }
    if (is_class_type(array.item_type) || array.item_type == type_any)
        for (std::uint32_t i = first; i != last; i += step) tell_object(item_at(i), &item_at(i + step));
    if (!refers_to_object(kept)) tell_object(kept, &copy);
    return true;
}
