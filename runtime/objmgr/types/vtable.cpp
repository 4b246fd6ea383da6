// Virtual tables and event tables.
//
// A class's table begins as a copy of its ancestor's, so the tables of all ancestors come first. A class that
// is declared gets its table from its prototypes. A class that was read gets it from the stored entries of
// its own slots; only when an ancestor has changed since are its prototypes placed anew.
#include <cstdlib>
#include <vector>

#include "declared.h"
#include "objmgr/compilercontext.h"
#include "objmgr/compilermessages.h"
#include "prototypesearch.h"
#include "routineplace.h"
#include "tables/create.h"

using namespace objmgr;

namespace {

constexpr ob_vtable_entry empty_entry{no_index, no_index, no_index, no_index};
// The number no_index means that there is no slot, so the highest slot is one below it.
constexpr std::uint32_t most_slots = no_index;

// Warnings stay on when the variable is unset, empty or holds another word. Widening it char by
// char is enough for a comparison with ASCII words.
bool warns_of_missing_declarations() {
    const char* setting = std::getenv("OV_WARNING_FOR_NODECLARATION");
    if (!setting) return true;
    std::u16string value(setting, setting + std::char_traits<char>::length(setting));
    for (const char16_t* off : {u"false", u"f", u"no", u"n", u"0"})
        if (same_name(value.c_str(), off)) return false;
    return true;
}

template <typename T>
T* copy_items(COB_THIS* session, const std::vector<T>& items, shr_subpool subpool) {
    T* copy = create_array<T>(session, items.size(), subpool);
    if (copy) std::copy(items.begin(), items.end(), copy);
    return copy;
}

// One empty entry follows the last slot, so every class has a table.
bool set_vtable(COB_THIS* session, ob_group* group, ob_class_entry* record,
                std::vector<ob_vtable_entry>& slots) {
    slots.push_back(empty_entry);
    // The copy is made before the old table goes, so on failure the record keeps what it had. The
    // caller's list has grown by one entry either way.
    ob_vtable_entry* table = copy_items(session, slots, group->subpool);
    if (!table) return false;
    forget_slot_names(session, record);
    free_block(session, record->vtable);
    record->vtable = table;
    // The closing entry isn't counted: 3 slots take 4 entries but give 3 here, so a descendant
    // doesn't copy it.
    record->ext->vtable_count = static_cast<std::uint16_t>(slots.size() - 1);
    return true;
}

std::vector<ob_vtable_entry> inherited_slots(const class_place& ancestor) {
    const ob_class_entry* record = ancestor.record();
    if (!record || !record->ext || !record->vtable) return {};
    return {record->vtable, record->vtable + record->ext->vtable_count};
}

// Builds the tables of one class from its prototypes. The constructor copies the ancestor's slots
// and events, run places the prototypes over or after them, and store replaces the record's tables
// at the end. A builder serves a single run, since storing appends the closing entry to slots_.
class table_builder {
  public:
    table_builder(COB_THIS* session, ob_group* group, ob_class_entry* record)
        : session_(session),
          place_{group, record->header->class_id},
          record_(record),
          ancestor_(ancestor_of(session, place_)),
          slots_(inherited_slots(ancestor_)) {
        if (slots_.empty()) return;
        const ob_class_entry* inherited = ancestor_.record();
        function_slots_ = inherited->ext->function_slots;
        event_slots_ = inherited->ext->event_slots;
        events_.assign(inherited->event_table, inherited->event_table + inherited->ext->event_table_count);
    }

    // With 3 inherited slots, a prototype that overrides slot 1 replaces that entry, and a new one
    // gets slot 3 and makes the table 4 long. Returns false when slots or memory run out; the
    // record's tables are then unchanged, but its prototypes may already have new slot numbers.
    bool run() {
        bool warns =
            session_->declared->compiler_message && session_->compiler && warns_of_missing_declarations();
        for (std::uint16_t i = 0; i < record_->ext->prototype_count; ++i) {
            ob_prototype& prototype = record_->prototypes[i];
            prototype.slot = overridden_slot(prototype);
            // New slots go to the end, so a slot number means the same routine in the ancestor and
            // here.
            if (prototype.slot == no_index) {
                if (slots_.size() == most_slots) return false;
                prototype.slot = static_cast<std::uint16_t>(slots_.size());
                slots_.push_back(empty_entry);
                ++(prototype.is_event() ? event_slots_ : function_slots_);
                // A routine without a declaration is expected to override one; it gets its slot
                // all the same.
                if (warns && !prototype.is_declared())
                    session_->declared->compiler_message(session_->compiler,
                                                         compile_error::not_declared_in_class,
                                                         plain_name(place_.group, prototype));
            }
            slots_[prototype.slot] = {prototype.routine_id, i, place_.group->id, place_.id};
            // Comes last, since the event table needs the slot, and overridden_slot may have given
            // the event its ancestor's token.
            bind_token(prototype);
        }
        return store();
    }

  private:
    ob_index overridden_slot(ob_prototype& prototype) {
        ob_index found = no_index;
        if (!ancestor_) return found;
        const wanted_prototype wanted{place_.group,
                                      plain_name(place_.group, prototype),
                                      prototype.is_event() ? proto_events : proto_functions,
                                      {arguments_of(place_.group, prototype), prototype.argument_count()}};
        // Returning true ends the search. A routine of the same name is passed over when one is an
        // event and the other a function, or when is_wanted rejects it.
        auto overrides = [&](std::uint16_t slot, const slot_routine& inherited) {
            const ob_prototype& other = inherited.prototype();
            std::uint32_t status;
            if (other.is_event() != prototype.is_event() ||
                !is_wanted(session_, inherited.place.group, other, wanted, &status))
                return false;
            // The event answers to the token of the one it overrides, whatever its own was.
            if (prototype.is_event() && other.token != no_index) prototype.token = other.token;
            found = slot;
            return true;
        };
        find_routine_named(session_, ancestor_.group, ancestor_.record(), wanted.name, overrides);
        return found;
    }

    // Adds the event's token, in ascending order. The first event with a token keeps it.
    void bind_token(const ob_prototype& prototype) {
        if (!prototype.is_event() || prototype.token == no_index || prototype.routine_id == no_index) return;
        auto below = [](const ob_event_item& item, std::uint16_t token) { return item.token < token; };
        auto at = std::lower_bound(events_.begin(), events_.end(), prototype.token, below);
        // An inherited item needs no change, since an override keeps the slot number. With tokens
        // 5 and 9 listed, 7 goes between them and 9 adds nothing.
        if (at == events_.end() || at->token != prototype.token)
            events_.insert(at, {prototype.token, prototype.slot});
    }

    bool store() {
        // Both copies must succeed before the record's event table is replaced, so the two tables
        // can't come from different runs. A null pointer is a failure only when there are events.
        ob_event_item* events =
            events_.empty() ? nullptr : copy_items(session_, events_, place_.group->subpool);
        if ((!events && !events_.empty()) || !set_vtable(session_, place_.group, record_, slots_)) {
            free_block(session_, events);
            return false;
        }
        free_block(session_, record_->event_table);
        record_->event_table = events;
        record_->ext->event_table_count = static_cast<std::uint16_t>(events_.size());
        record_->ext->function_slots = function_slots_;
        record_->ext->event_slots = event_slots_;
        return true;
    }

    // The order of these members matters: ancestor_ is found from place_, and slots_ is copied
    // from ancestor_, all in the constructor's list.
    COB_THIS* session_;
    class_place place_;
    ob_class_entry* record_;
    class_place ancestor_;
    std::vector<ob_vtable_entry> slots_;
    std::vector<ob_event_item> events_;
    std::uint16_t function_slots_ = 0, event_slots_ = 0;
};

// The ancestors that have no tables yet, the highest last.
std::vector<class_place> ancestors_without_table(COB_THIS* session, const class_place& place) {
    std::vector<class_place> missing;
    // Returning true stops at the first ancestor that has a table or can't get one here; those
    // above a table are taken to have theirs.
    find_ancestor(session, place, [&missing](const class_place& ancestor) {
        const ob_class_entry* record = ancestor.record();
        if (!record || !record->ext || record->vtable) return true;
        missing.push_back(ancestor);
        return false;
    });
    return missing;
}

// Fills a table from the stored entries. With 3 inherited slots, a stored count of 5 and own
// entries for slots 1, 3 and 4, the list is widened to 5 and those three are written, which leaves
// slots 0 and 2 inherited. A class that has a table is left alone, as its stored entries may be
// freed already.
bool load_vtable(COB_THIS* session, ob_group* group, ob_class_entry* record, bool free_overrides) {
    if (record->vtable) return true;
    class_place place{group, record->header->class_id};
    std::vector<ob_vtable_entry> slots = inherited_slots(ancestor_of(session, place));
    if (slots.size() < record->ext->vtable_count) slots.resize(record->ext->vtable_count, empty_entry);
    for (std::uint32_t i = 0; i < record->ext->override_count; ++i) {
        const ob_vtable_override& own = record->vtable_overrides[i];
        ob_prototype& prototype = record->prototypes[own.prototype];
        if (prototype.slot != own.slot) prototype.slot = own.slot;  // the runtime's own records are read-only
        slots[own.slot] = {prototype.routine_id, own.prototype, group->id, place.id};
    }
    if (!set_vtable(session, group, record, slots)) return false;
    if (free_overrides) {
        free_block(session, record->vtable_overrides);
        record->ext->override_count = 0;
    }
    return true;
}

}  // namespace

// Returns 0 on failure. Ancestors are done from the highest down, since each copies the table
// above it. Those of this group are built from their prototypes, those of other groups from their
// stored entries.
std::uint32_t ob_build_proto_vtable(COB_THIS* session, ob_group* group, ob_class_entry* record) {
    if (!record || !record->ext) return 0;
    std::vector<class_place> missing = ancestors_without_table(session, {group, record->header->class_id});
    for (; !missing.empty(); missing.pop_back()) {
        const class_place& ancestor = missing.back();
        if (ancestor.group == group && ancestor.record() != record)
            table_builder(session, group, ancestor.record()).run();
        else
            load_vtable(session, ancestor.group, ancestor.record(), true);
    }
    return table_builder(session, group, record).run();
}

// The reverse of load_vtable: picks the slots whose entry names this group and class, and leaves
// out those that still name an ancestor. With own entries in slots 1 and 3 of a table of 4, the
// list has two items.
ob_vtable_override* ob_collect_own_vtable_entries(COB_THIS* session, ob_group* group,
                                                  ob_class_entry* record) {
    std::vector<ob_vtable_override> own;
    for (std::uint16_t slot = 0; record->vtable && slot < record->ext->vtable_count; ++slot) {
        const ob_vtable_entry& entry = record->vtable[slot];
        if (!entry.is_empty() && entry.group_id == group->id && entry.class_id == record->header->class_id)
            own.push_back({slot, entry.prototype, entry.class_id});
    }
    free_block(session, record->vtable_overrides);
    if (!own.empty()) record->vtable_overrides = copy_items(session, own, group->subpool);
    record->ext->override_count = record->vtable_overrides ? static_cast<std::uint16_t>(own.size()) : 0;
    return record->vtable_overrides;
}

// The record must be a class, as its extension is read without a check. Unlike
// ob_build_proto_vtable, this works from stored entries for the class and its ancestors alike, and
// prototypes take the slot numbers stored there.
std::uint32_t ob_load_class_vtable(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                   bool free_overrides) {
    std::vector<class_place> missing = ancestors_without_table(session, {group, record->header->class_id});
    for (; !missing.empty(); missing.pop_back())
        load_vtable(session, missing.back().group, missing.back().record(), free_overrides);
    return load_vtable(session, group, record, free_overrides);
}

// Finds the class that supplies the routine for a slot. On success group and class_id move to that
// class, and the index returned counts in its prototypes; on failure they stay as given.
ob_index ob_type_vtable_module_srch(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                    std::uint16_t slot) {
    class_place place{*group, *class_id};
    ob_class_entry* record = resolved_record(session, place);
    if (!record || !record->ext) return no_index;
    if (!record->vtable && !ob_refresh_group_if_ancestor_modified(session, place.group, false))
        return no_index;
    slot_routine routine = routine_at(session, place, slot);
    if (!routine) return no_index;
    *group = routine.place.group;
    *class_id = routine.place.id;
    return routine.index;
}

ob_prototype_slot* ob_get_prototype(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                    std::uint16_t slot) {
    ob_index index = ob_type_vtable_module_srch(session, group, class_id, slot);
    if (index == no_index) return nullptr;
    class_place place{*group, *class_id};
    slot_routine routine{place, place.record(), index};
    // An override may lack a declaration; then the routine of the class that introduced the slot
    // is used, and the caller's group and class move there.
    if (!routine.prototype().is_declared())
        routine = routine_at(session, introducing_class(session, place, slot), slot);
    if (!routine) return nullptr;
    *group = routine.place.group;
    *class_id = routine.place.id;
    return routine.slot();
}

std::uint32_t ob_get_routine_type(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    enum : std::uint32_t { function = 0, event = 1, none = 2 };
    class_place place = place_of(session, handle);
    ob_index index = ob_type_vtable_module_srch(session, &place.group, &place.id, slot);
    if (index == no_index) return none;
    // place was moved to the class that supplies the routine, so the index fits its prototypes,
    // not those of the class asked for.
    return place.record()->prototypes[index].is_event() ? event : function;
}
