// Items that loops move (itemmoves.h).
//
// When a loop shifts the items of one array by one place, they are moved without copying; only the last
// source keeps its value and needs a copy. When it moves items to another array, which then replaces the
// first, they are moved within the first.
#include <algorithm>
#include <cstring>
#include <optional>
#include <span>
#include <utility>

#include "objectparts.h"
#include "objmgr/itemmoves.h"
#include "objmgr/plainvalues.h"
#include "objmgr/prepareditems.h"

namespace {

using values::item_rounds, values::item_watcher;

inline value_record& item_at(const ob_array& array, std::uint32_t index) {
    return array.is_unbounded() ? *array.elements()->at(index) : array.items[index];
}

// Whether items are plain records, without cells or objects.
inline bool holds_numbers(const ob_array& array) { return !array.may_own_cells(); }
inline bool is_object(const value_record& item) { return item.bits && holds_object(item); }

inline void tell_object(const value_record& to, const value_record* from) {
    if (is_object(to)) values::hold_elsewhere(*to.pointer<OB_OBJECT>(), from, &to);
}

// Returns how many rounds are possible at once. An unbounded target may grow, but only by so many items.
std::uint32_t count_possible(const item_rounds& rounds) {
    constexpr std::uint32_t most = 1 << 12;
    const ob_array &to = *rounds.to, &from = *rounds.from;
    const std::uint32_t room = to.size(), items = from.size();
    if (rounds.first_from >= items) return 0;
    if (rounds.go_down)
        return rounds.first_to < room ? std::min({rounds.count, rounds.first_from + 1, rounds.first_to + 1})
                                      : 0;
    const std::uint32_t end = room + (to.is_unbounded() ? most : 0);
    if (rounds.first_to >= end || rounds.first_to > room) return 0;
    return std::min({rounds.count, items - rounds.first_from, end - rounds.first_to});
}

// Returns how many items lie side by side, from this one on, up or down.
std::uint32_t count_in_row(const ob_array& array, std::uint32_t index, bool go_down) {
    if (!go_down) return static_cast<std::uint32_t>(array.run(index).size());
    const std::uint32_t first_in_row =
        array.is_unbounded() ? (1u << ob_dynarray::block_bit(index)) - ob_dynarray::first_block : 0;
    return index - first_in_row + 1;
}

// Copies records in the order of the rounds. With `tells`, objects list their new places.
template <bool tells>
void copy_records(const item_rounds& rounds) {
    const bool down = rounds.go_down;
    for (std::uint32_t done = 0; done < rounds.count;) {
        const std::uint32_t to = down ? rounds.first_to - done : rounds.first_to + done,
                            from = down ? rounds.first_from - done : rounds.first_from + done;
        const std::uint32_t count = std::min({rounds.count - done, count_in_row(*rounds.to, to, down),
                                              count_in_row(*rounds.from, from, down)});
        value_record* target = &item_at(*rounds.to, down ? to - (count - 1) : to);
        const value_record* source = &item_at(*rounds.from, down ? from - (count - 1) : from);
        const bool repeats =
            down ? target < source && source < target + count : source < target && target < source + count;
        if (!repeats)
            std::memmove(target, source, count * sizeof(value_record));
        else
            for (std::uint32_t i = 0; i < count; ++i)
                target[down ? count - 1 - i : i] = source[down ? count - 1 - i : i];
        for (std::uint32_t i = 0; tells && i < count; ++i) tell_object(target[i], source + i);
        done += count;
    }
}
void move_records(const item_rounds& rounds) {
    const ob_array& array = *rounds.from;
    if (is_class_type(array.item_type) || array.item_type == type_any)
        copy_records<true>(rounds);
    else
        copy_records<false>(rounds);
}

// ---- within one array

// Whether the items can be moved to other places. A structure may be in use at its place, and an any may hold
// what is no plain value.
bool can_move(const ob_array& array, std::uint32_t first, std::uint32_t count) {
    const auto can_move = [&](const value_record& item) {
        if (!item.bits || (!item.is_array() && item.kind() != storage_kind::heap)) return true;
        return array.structure ? item.pointer<OB_OBJECT>()->is_held_once()
                               : values::has_plain_cell(item) || values::refers_to_object(item);
    };
    if (!array.structure && array.item_type != type_any) return true;
    for (std::uint32_t i = first, end = first + count; i < end;) {
        const auto run = array.run(i).first(std::min<std::size_t>(array.run(i).size(), end - i));
        if (!std::all_of(run.begin(), run.end(), can_move)) return false;
        i += static_cast<std::uint32_t>(run.size());
    }
    return true;
}

// Copies the value of a place. An object that it refers to lists the place once more.
bool copy_for(COB_THIS* session, const value_record& place, value_record& copy) {
    if (!values::refers_to_object(place)) return values::copy_data(session, copy, place);
    copy = place;
    return !place.bits || place.pointer<OB_OBJECT>()->holders.add(&place, false);
}
void drop_copy(COB_THIS* session, const value_record& place, value_record& copy) {
    if (!values::refers_to_object(place))
        (void)objmgr::end_plain_item(session, copy);
    else if (place.bits)
        place.pointer<OB_OBJECT>()->holders.remove(&place);
}

// Whether end_plain_item() can end the item.
bool can_end(const value_record& item) {
    if (!item.bits || item.kind() != storage_kind::heap) return true;
    return values::refers_to_object(item)
               ? !item.pointer<OB_OBJECT>()->is_held_once()
               : values::has_plain_cell(item) || OB_OBJECT_LOCAL::ends_with(item, 0);
}

// Moves items of one array by one place. The first target's value ends, and the last source keeps its own.
class shift {
  public:
    explicit shift(const item_rounds& rounds)
        : rounds_(rounds),
          former_(item_at(*rounds.to, rounds.first_to)),
          kept_(item_at(*rounds.to,
                        rounds.go_down ? rounds.first_to - rounds.count : rounds.first_to + rounds.count)) {}

    // Returns false when the items can't be moved; nothing has changed then.
    bool prepare(COB_THIS* session, const item_watcher& watcher) {
        const std::uint32_t lowest = rounds_.first_to - (rounds_.go_down ? rounds_.count : 0);
        return can_end(former_) && watcher.may_end(former_) &&
               can_move(*rounds_.to, lowest, rounds_.count + 1) && copy_for(session, kept_, copy_);
    }
    void drop(COB_THIS* session) { drop_copy(session, kept_, copy_); }
    void finish(COB_THIS* session) {
        (void)objmgr::end_plain_item(session, former_);  // possible, as can_end() has found
        move_records(rounds_);
        kept_ = copy_;
        if (!values::refers_to_object(kept_)) tell_object(kept_, &copy_);
    }

  private:
    const item_rounds& rounds_;
    value_record &former_, &kept_, copy_;
};

// Whether the rounds move each item to the place next to it.
bool is_shift(COB_THIS* session, const item_rounds& rounds) {
    const ob_array& array = *rounds.to;
    return rounds.to == rounds.from && rounds.count > 1 &&
           (rounds.go_down ? rounds.first_to == rounds.first_from + 1
                           : rounds.first_from == rounds.first_to + 1) &&
           (!array.structure || objmgr::come_and_go_unseen(session, array.structure)) &&
           (array.item_type == type_any || objmgr::can_take_items(array, array));
}

// ---- from one array to another

// Appends a copy of the value. When that fails, the array stays as it was.
bool append_item(COB_THIS* session, ob_array& to, const value_record& value) {
    const std::uint32_t index = to.size();
    if (holds_structure(value)) return values::append_copy(to, index, value);
    if (!objmgr::reach_item_quietly(&to, index)) return false;
    value_record& item = item_at(to, index);
    if (objmgr::take_item(session, item, value)) return true;
    (void)objmgr::end_plain_item(session, item);  // a new item can always end
    objmgr::cut_items(to, index);
    return false;
}

std::uint32_t assign_each(COB_THIS* session, const item_watcher& watcher, const item_rounds& rounds) {
    for (std::uint32_t i = 0; i < rounds.count; ++i) {
        const std::uint32_t to = rounds.go_down ? rounds.first_to - i : rounds.first_to + i,
                            from = rounds.go_down ? rounds.first_from - i : rounds.first_from + i;
        const value_record& value = item_at(*rounds.from, from);
        if (to == rounds.to->size()) {
            if (!append_item(session, *rounds.to, value)) return i;
            continue;
        }
        value_record& item = item_at(*rounds.to, to);
        if (!watcher.may_end(item) || !objmgr::take_item(session, item, value)) return i;
    }
    return rounds.count;
}

// ---- through another array

// Objects in the items that the source array loses when the target is assigned to it. None of them may end.
class lost_objects {
  public:
    // False when there are too many to look at.
    bool add(value_record& item) {
        if (!is_object(item)) return true;
        if (count_ == std::size(items_)) return false;
        items_[count_++] = &item;
        return true;
    }
    bool are_held_elsewhere() const {
        return std::all_of(items_, items_ + count_, [this](const value_record* item) {
            const auto is_same = [=](const value_record* other) { return other->bits == item->bits; };
            return item->pointer<OB_OBJECT>()->holder_count() >
                   static_cast<std::uint32_t>(std::count_if(items_, items_ + count_, is_same));
        });
    }
    void let_go() const {
        for (value_record* item : std::span(items_, count_)) (void)values::refer_to_none(*item);
    }

  private:
    value_record* items_[8];
    std::size_t count_ = 0;
};

// Whether it goes unnoticed when items end later than the loop would end them.
bool can_end_later(COB_THIS* session, const ob_array& array) {
    const value_record item{0, array.item_flags, array.item_type};
    if (!holds_structure(item))
        return array.plain_items || values::has_plain_cell(item) || values::refers_to_object(item) ||
               array.item_type == type_any;
    return array.structure && array.structure->holds != OB_RUNTIME_CLASS::contents::anything &&
           objmgr::come_and_go_unseen(session, array.structure);
}

// For a target array that is assigned to the source array after the rounds. So the items are moved within the
// source array, and those that the target has already are exchanged with the items at their places.
class passage {
  public:
    passage(COB_THIS* session, const item_rounds& rounds)
        : session_(session), rounds_(rounds), targets_(rounds.count - (rounds.passed_by < rounds.count)) {}

    bool is_possible() {
        constexpr std::uint32_t small = 1024;  // a larger array gives memory back when it gets shorter
        const std::uint32_t items = from().size(), room = to().size(), count = rounds_.count;
        if (!targets_ || rounds_.first_from >= items) return false;
        if (rounds_.go_down ? count > rounds_.first_from + 1 || targets_ > rounds_.first_to + 1
                            : count > items - rounds_.first_from)
            return false;
        source_ = rounds_.go_down ? rounds_.first_from - (count - 1) : rounds_.first_from;
        target_ = rounds_.go_down ? rounds_.first_to - (targets_ - 1) : rounds_.first_to;
        if (rounds_.passed_by < count)
            passed_by_ =
                rounds_.go_down ? rounds_.first_from - rounds_.passed_by : source_ + rounds_.passed_by;
        size_ = std::max(room, target_ + targets_);
        return target_ <= source_ && target_ <= room && size_ <= items &&
               (from().elements()->room <= small || size_ >= from().elements()->room / 4) && can_move_all() &&
               find_lost();
    }
    void run() {
        const std::uint32_t end = source_ + rounds_.count, before = std::min(passed_by_, end) - source_;
        lost_.let_go();
        for (std::uint32_t i = 0; i < target_; ++i) exchange(i);
        end_items(target_, source_);
        move(target_, source_, before);
        if (passed_by_ < end) {
            end_items(passed_by_, passed_by_ + 1);
            move(target_ + before, passed_by_ + 1, end - passed_by_ - 1);
        }
        for (std::uint32_t i = target_ + targets_; i < end; ++i) item_at(from(), i).bits = 0;
        for (std::uint32_t i = target_ + targets_; i < to().size(); ++i) exchange(i);
        end_items(size_, from().size());
        objmgr::cut_items(from(), size_);
    }

  private:
    ob_array& to() const { return *rounds_.to; }
    ob_array& from() const { return *rounds_.from; }

    // Items between target_ and the first one that moves stay where they are.
    bool can_move_all() const {
        const std::uint32_t first = target_ < source_ ? target_ : std::min(passed_by_, size_);
        return can_move(from(), 0, target_) && can_move(from(), first, from().size() - first);
    }
    // Collects the lost objects. Returns false when an object might end, or when there are too many.
    bool find_lost() {
        const value_record item{0, from().item_flags, from().item_type};
        if (!values::refers_to_object(item) && from().item_type != type_any) return true;
        const auto add = [this](std::uint32_t first, std::uint32_t end) {
            for (std::uint32_t i = first; i < end; ++i)
                if (!lost_.add(item_at(from(), i))) return false;
            return true;
        };
        for (std::uint32_t i = target_; i < std::min(target_ + targets_, to().size()); ++i)
            if (is_object(item_at(to(), i))) return false;
        return add(0, source_) && (passed_by_ == none || add(passed_by_, passed_by_ + 1)) &&
               add(source_ + rounds_.count, from().size()) && lost_.are_held_elsewhere();
    }

    void exchange(std::uint32_t index) const {
        value_record &a = item_at(to(), index), &b = item_at(from(), index);
        std::swap(a, b);
        tell_object(a, &b);
        tell_object(b, &a);
    }
    void move(std::uint32_t target, std::uint32_t source, std::uint32_t count) const {
        if (target != source) move_records({&from(), &from(), target, source, count, false});
    }
    void end_items(std::uint32_t first, std::uint32_t end) const {
        for (std::uint32_t i = first; i < end; ++i)
            (void)objmgr::end_plain_item(session_, item_at(from(), i));  // all are plain
    }

    static constexpr std::uint32_t none = UINT32_MAX;
    COB_THIS* session_;
    const item_rounds& rounds_;
    std::uint32_t targets_;                      // the number of places that get an item
    std::uint32_t source_ = 0, target_ = 0;      // the lowest indexes that the rounds use
    std::uint32_t passed_by_ = none, size_ = 0;  // the index that the rounds pass by, and the final size
    lost_objects lost_;
};

// Whether items can be read and written without ending a lending first.
bool are_at_home(const ob_array& to, const ob_array& from) {
    return !from.is_lending() && !(to.is_unbounded() && to.partner) && !(to.item_flags & value_flag::null);
}

}  // namespace

std::uint32_t values::assign_items(COB_THIS* session, const item_watcher& watcher, const item_rounds& asked) {
    ob_array &to = *asked.to, &from = *asked.from;
    if (!objmgr::have_same_items(to, from) || !are_at_home(to, from)) return 0;
    item_rounds rounds = asked;
    rounds.count = count_possible(asked);
    if (!rounds.count) return 0;
    if (holds_numbers(from)) {
        const std::uint32_t end = rounds.go_down ? 0 : rounds.first_to + rounds.count;
        if (end > to.size() && !objmgr::extend_unwritten(to, end)) return 0;
        copy_records<false>(rounds);
        return rounds.count;
    }
    if (is_shift(session, rounds)) {
        shift whole(rounds);
        if (whole.prepare(session, watcher)) return whole.finish(session), rounds.count;
    }
    const bool is_unseen = !from.structure || objmgr::come_and_go_unseen(session, from.structure);
    return is_unseen && objmgr::can_take_items(to, from) ? assign_each(session, watcher, rounds) : 0;
}

// Whether no round uses the target of another one, and at most one of the targets holds objects.
static bool are_apart(std::span<const item_rounds> all) {
    int with_objects = 0;
    for (const item_rounds& each : all) {
        const value_record item{0, each.to->item_flags, each.to->item_type};
        with_objects += values::refers_to_object(item) || item.type == type_any;
        for (const item_rounds& other : all)
            if (&each != &other && (each.to == other.to || each.to == other.from)) return false;
    }
    return with_objects < 2;
}

std::uint32_t values::assign_together(COB_THIS* session, const item_watcher& watcher,
                                      std::span<item_rounds> all) {
    std::uint32_t count = UINT32_MAX;
    for (const item_rounds& each : all) {
        if (!objmgr::have_same_items(*each.to, *each.from) || !are_at_home(*each.to, *each.from)) return 0;
        const std::uint32_t room = each.to->size();
        if (each.first_to >= room) return 0;
        count = std::min(count, count_possible(each));
        if (!each.go_down) count = std::min(count, room - each.first_to);
    }
    if (!count || !are_apart(all)) return 0;
    constexpr std::size_t most = 4;
    std::optional<shift> shifts[most];
    if (all.size() > most) return 0;
    for (std::size_t i = 0; i < all.size(); ++i) {
        all[i].count = count;
        if (holds_numbers(*all[i].to)) continue;
        if (is_shift(session, all[i]) && shifts[i].emplace(all[i]).prepare(session, watcher)) continue;
        while (i--)
            if (shifts[i]) shifts[i]->drop(session);
        return 0;
    }
    for (std::size_t i = 0; i < all.size(); ++i)
        shifts[i] ? shifts[i]->finish(session) : copy_records<false>(all[i]);
    return count;
}

bool values::pass_items_through(COB_THIS* session, const item_rounds& rounds) {
    ob_array &to = *rounds.to, &from = *rounds.from;
    if (&to == &from || !to.is_unbounded() || !from.is_unbounded() || from.partner || !from.owns_items ||
        to.subpool != from.subpool || !objmgr::have_same_items(to, from) || !are_at_home(to, from) ||
        !can_end_later(session, from))
        return false;
    passage through(session, rounds);
    if (!through.is_possible()) return false;
    through.run();
    return true;
}
