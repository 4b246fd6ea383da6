// The places that name an object, and what happens when one of them goes.
#include "engine/engine.h"
#include "engine/runstate.h"
#include "objectparts.h"
#include "objmgr/calls.h"
#include "objmgr/lifetimes.h"
#include "objmgr/tracecategories.h"

namespace {

// Up to longest_row places stand in a row that is searched from its end. Larger tables are hashed by address.
constexpr std::uint32_t first_row = 8, longest_row = 16;
constexpr std::uint32_t not_listed = 0xFFFFFFFF;

// The lowest bit of an entry marks an external place, so 0x1001 is the external place at 0x1000.
// Places must have even addresses for this to work.
std::uintptr_t address_in(std::uintptr_t entry) { return entry & ~std::uintptr_t{1}; }

// The count that stands for a place on the session's stacks; null for any other place.
std::uint32_t* stack_count(OB_OBJECT* object, const void* place) {
    // The subtraction is unsigned, so a place below the stacks wraps to a huge offset and one
    // comparison rejects places on either side.
    auto offset = reinterpret_cast<std::uintptr_t>(place) -
                  reinterpret_cast<std::uintptr_t>(object->session->expr_stack_base);
    if (offset >= offsetof(ob_call_stacks, events)) [[likely]]
        return nullptr;
    if (offset >= offsetof(ob_call_stacks, frames)) return &object->on_stack.frames;
    // The slot's flags choose the count. They must be the same when a place is counted and when it
    // is taken off, or the wrong count goes down.
    const expr_stack_slot& slot = object->session->expr_stack_base[offset / sizeof(expr_stack_slot)];
    return slot.flags & expr_stack_slot::variable ? &object->on_stack.variables : &object->on_stack.operands;
}

}  // namespace

std::uint32_t ob_holder_list::home_of(std::uintptr_t entry) const {
    // The mark is masked out, so an entry has the same home whether it is external or not. The
    // capacity must be a power of two: with 32, the mask 31 yields homes 0 to 31.
    std::uint64_t mixed = (address_in(entry) >> 1) * 0x9E3779B97F4A7C15;
    return static_cast<std::uint32_t>(mixed >> 32) & (capacity_ - 1);
}

void ob_holder_list::insert(std::uintptr_t entry) {
    // Starts at the home and takes the next free entry, wrapping at the end. It needs an empty
    // entry to stop, and it doesn't look for duplicates: a place added twice is listed twice.
    std::uint32_t index = home_of(entry);
    while (table_[index]) index = (index + 1) & (capacity_ - 1);
    table_[index] = entry;
}

// The index of the place in a table that is searched by address, or not_listed.
std::uint32_t ob_holder_list::find(const void* place) const {
    const std::uintptr_t address = tagged(place, false);
    for (std::uint32_t i = home_of(address); table_[i]; i = (i + 1) & (capacity_ - 1))
        if (address_in(table_[i]) == address) return i;
    return not_listed;
}

// Moves all places into a table of the given size.
bool ob_holder_list::rebuild(std::uint32_t capacity) {
    auto* table = static_cast<std::uintptr_t*>(shr_new(capacity * sizeof(std::uintptr_t)));
    // Nothing has been changed yet, so when memory runs out the list goes on with its old table.
    if (!table) return false;
    std::fill_n(table, capacity, 0);
    // The inline places are copied aside because table_ is set before the old entries are read.
    std::uintptr_t few[inline_count];
    std::copy(first_, first_ + inline_count, few);
    const std::uint32_t old_size = capacity_ ? capacity_ : count_;
    std::uintptr_t* const old_table = capacity_ ? table_ : nullptr;
    const std::uintptr_t* const old = old_table ? old_table : few;
    capacity_ = capacity;
    table_ = table;
    std::uint32_t kept = 0;
    for (std::uint32_t i = 0; i < old_size; ++i) {
        // A hashed table has gaps, which must not get into a row. Going from 32 down to 16 entries
        // turns the table back into a packed row.
        if (!old[i]) continue;
        if (capacity > longest_row)
            insert(old[i]);
        else
            table_[kept++] = old[i];
    }
    if (old_table) shr_delete(old_table);
    return true;
}

bool ob_holder_list::add_to_table(std::uintptr_t entry) {
    // A search by address ends at an empty entry, so there is always one.
    const bool is_full = capacity_ > longest_row ? (count_ + 1) * 4 > capacity_ * 3 : count_ >= capacity_;
    // A failed rebuild is tolerable while more than one entry is free. At capacity 32 the 25th
    // place asks for growth, since 25 * 4 exceeds 96, but it still fits if memory is short. A full
    // row of 8 has to refuse.
    if (is_full && !rebuild(std::max(first_row, capacity_ * 2)) && count_ + 1 >= capacity_) return false;
    if (capacity_ > longest_row)
        insert(entry);
    else
        table_[count_] = entry;
    ++count_;
    external_ += entry & 1;
    return true;
}

// Later entries of the same run move up, so that searches still find them.
void ob_holder_list::remove_from_table(std::uint32_t index) {
    std::uint32_t mask = capacity_ - 1, next = index;
    for (;;) {
        next = (next + 1) & mask;
        if (!table_[next]) break;
        std::uint32_t home = home_of(table_[next]);
        // An entry may fill the gap only if its home is not between the gap and itself. With the
        // gap at 5 and an entry at 7, home 5 gives 2 >= 2 and it moves; home 6 gives 1 >= 2 and it
        // stays. The mask keeps the distances right across the end of the table.
        if (((next - home) & mask) >= ((next - index) & mask)) {
            table_[index] = table_[next];
            index = next;
        }
    }
    table_[index] = 0;
}

bool ob_holder_list::remove(const void* place) {
    const std::uintptr_t address = tagged(place, false);
    if (capacity_ <= longest_row) [[likely]] {
        std::uintptr_t* const row = capacity_ ? table_ : first_;
        // The last place fills the hole, so the row stays packed but not in order. Only one entry
        // goes per call, even if the place is listed twice.
        for (std::uint32_t i = count_; i-- > 0;) {
            if (address_in(row[i]) != address) continue;
            external_ -= row[i] & 1;
            row[i] = row[--count_];
            row[count_] = 0;
            return true;
        }
        return false;
    }
    const std::uint32_t index = find(place);
    if (index == not_listed) return false;
    external_ -= table_[index] & 1;
    remove_from_table(index);
    // A table of 32 shrinks when its count falls to 3. That is far below the point where it grows,
    // so adding and removing one place in turn doesn't rebuild each time. A failed rebuild does no
    // harm, as the larger table remains valid.
    if (--count_ * 8 < capacity_) rebuild(capacity_ / 2);
    return true;
}

void ob_holder_list::clear() {
    if (capacity_) shr_delete(table_);
    count_ = external_ = capacity_ = 0;
}

void OB_OBJECT::forget_places() {
    holders.for_each([this](void* place, bool) {
        // A listed place may name another object by now, and is then left as it is.
        if (objmgr::object_at(place) == this) objmgr::set_object_at(place, nullptr);
    });
    holders.clear();
    if (on_stack.frames) ob_forget_instance_in_frames(session, this);
    if (!(on_stack.variables | on_stack.operands)) return;
    // The slots are mostly near the top, and the search ends when the counts are 0.
    objmgr::for_each_slot(session, [this](expr_stack_slot& slot) {
        if (objmgr::names(slot, this)) {
            slot.value.bits = 0;
            // The count goes down with each slot cleared, which is what lets the search end early.
            --*stack_count(this, &slot);
        }
        return (on_stack.variables | on_stack.operands) != 0;
    });
}

void ob_add_reference_entry(OB_OBJECT* object, void* holder, std::uint32_t internal) {
    // A place on the stacks is only counted, not listed by address, and the internal argument has
    // no effect on it.
    if (std::uint32_t* count = stack_count(object, holder))
        ++*count;
    else if (!object->holders.add(holder, !internal))
        ++object->on_stack.frames;  // a place that isn't listed can't be cleared, so the object stays
}

bool ob_remove_reference_entry(OB_OBJECT* object, void* holder) {
    std::uint32_t* count = stack_count(object, holder);
    // Returns false for a place that was never recorded, and then leaves its content alone.
    // Removal never destroys the object; callers that want this use destroy_unused afterwards.
    if (count ? *count == 0 : !object->holders.remove(holder)) return false;
    if (count) --*count;
    if (objmgr::object_at(holder) == object) objmgr::set_object_at(holder, nullptr);
    return true;
}

// Overwrites the record without counting down for an object it named before, so that must be
// released first. The new object is counted only if the record is on the stacks; elsewhere the
// place is not listed here.
void objmgr::put_object(value_record* record, OB_OBJECT* object, std::uint16_t type) {
    *record = {0, static_cast<std::uint16_t>(value_word::heap | (object ? 0 : value_flag::null)), type};
    if (!object) return;
    record->set_pointer(object);
    if (std::uint32_t* count = stack_count(object, record)) ++*count;
}

void objmgr::destroy_unused(COB_THIS* session, OB_OBJECT* object) {
    if (object->holder_count() || ob_is_instance_held(session, object)) return;
    trace_line(session, trace::release, "Collecting instance after removal of last reference: %#08lX\n",
               trace_address(object));
    object->end_unheld(1);
}

void ob_insert_instance_ref(COB_THIS* session, OB_OBJECT* object, void* holder) {
    shr::trace_scope trace(session->trace, trace::instances, "ob_insert_instance_ref");
    ob_add_reference_entry(object, holder, 0);
}

void ob_insert_inst_ref_dbg(COB_THIS* session, OB_OBJECT* object, void* holder, const char*, std::uint32_t) {
    shr::trace_scope trace(session->trace, trace::instances, "ob_insert_inst_ref_dbg");
    ob_add_reference_entry(object, holder, 0);
}

void ob_insert_local_inst_ref_dbg(COB_THIS* session, OB_OBJECT* object, void* holder, const char*,
                                  std::uint32_t) {
    shr::trace_scope trace(session->trace, trace::instances, "ob_insert_local_inst_ref_dbg");
    ob_add_reference_entry(object, holder, 1);
}

void ob_update_back_reference(COB_THIS* session, OB_OBJECT* object, void* old_holder, void* new_holder) {
    shr::trace_scope trace(session->trace, trace::instances, "ob_update_back_reference");
    if (old_holder == new_holder || objmgr::object_at(old_holder) != object) return;
    // The kind of the old place shows in whether removing it lowers the external count. If 3
    // becomes 2, the new place is external too; if it stays 3, it is internal. A place on the
    // stacks never changes this count, so a move from there is listed as internal.
    std::uint32_t external = object->holders.external_count();
    if (!ob_remove_reference_entry(object, old_holder)) return;
    // The removal emptied the old place, but only the bookkeeping should move, so its content is
    // put back. The new place is not written here.
    objmgr::set_object_at(old_holder, object);
    ob_add_reference_entry(object, new_holder, external == object->holders.external_count());
}

void ob_clear_instance_ref(COB_THIS* session, void* holder) {
    shr::trace_scope trace(session->trace, trace::instances, "ob_clear_instance_ref");
    OB_OBJECT* object = objmgr::object_at(holder);
    if (!object) return;
    // A holder that was never recorded is emptied all the same, unlike in
    // ob_clear_instance_ref_no_del, and the object is then checked for other holders.
    if (!ob_remove_reference_entry(object, holder)) objmgr::set_object_at(holder, nullptr);
    objmgr::destroy_unused(session, object);
}

void ob_clear_instance_ref_no_del(COB_THIS* session, void* holder) {
    shr::trace_scope trace(session->trace, trace::instances, "ob_clear_instance_ref_no_del");
    if (OB_OBJECT* object = objmgr::object_at(holder)) ob_remove_reference_entry(object, holder);
}

// Each object ends with its last holder, so none is left to collect.
std::uint32_t ob_collect_released_instance(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::instances, "ob_collect_released_instance");
    return 1;
}

// Operands, results and current objects are counted, so the stacks needn't be searched.
ob_flag ob_is_instance_held(COB_THIS* session, OB_OBJECT* object) {
    // The count of variables is not part of the answer. The two exceptions are compared directly,
    // because an object may be one of them without any count showing it.
    return (object->on_stack.operands | object->on_stack.frames) || object == session->pending_exception ||
           object == session->run->caught_exception;
}
