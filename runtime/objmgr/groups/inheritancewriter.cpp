// Writes what a group uses from other entries, for inheritances.cpp to compare when the group is loaded.
#include <algorithm>

#include "digests.h"
#include "groupformat.h"
#include "groups.h"
#include "groupusers.h"
#include "objmgr/loader.h"
#include "tables/section.h"

using namespace objmgr;

namespace {

// Returns the digests of a class with all that it inherits. A session that compiles many entries caches them.
digests digests_of_whole(COB_THIS* session, const ancestry& whole) {
    const class_place& place = whole.line.front();
    group_users* const users = users_kept_by(session);
    const digests* const known = users ? users->digests_of(place.group, place.id) : nullptr;
    // Bounds of 0 mark a place that was handed out but not filled yet.
    if (known && known->bounds) return *known;
    const digests made = digests_of(session, whole, no_index);
    // The place is asked for again, because it would have moved if another class of the same group
    // had been added meanwhile.
    if (known) *users->digests_of(place.group, place.id) = made;
    return made;
}

// Finds the declaration of a global variable or function; its group_id is no_index when there is none.
ob_glbsym_entry find_symbol(COB_THIS* session, const ob_glbsym_entry& symbol, const char16_t* name) {
    ob_glbsym_entry found = symbol;
    // The searches overwrite the group id of the copy, and for functions also the type; the kind
    // stays that of the reference.
    found.symbol_id = symbol.kind() == glbsym_variable
                          ? ob_global_decl_search(session, name, &found.group_id)
                          : ob_global_func_decl_search(session, name, &found.group_id, &found.type);
    return found;
}

// Gathers two lists, one of classes and one of declarations, and writes them one after the other.
// Ids are class ids for ancestors and types, but symbol index + 1 for symbols, which keeps 0 free
// to mark the end of a list.
class inheritance_writer {
  public:
    inheritance_writer(COB_THIS* session, const ob_group* group)
        : session_(session), group_(const_cast<ob_group*>(group)) {}

    std::uint32_t run() {
        // Descriptors come before symbols, because add_class() leaves out the ancestors that are
        // gathered here.
        for (const ob_class_entry* record : *group_->types->descriptors) {
            const ob_type_header& header = *record->header;
            if (header.is_in_use() && header.kind() == kind_inherited) add_type({group_, header.class_id});
            if (header.is_in_use() && header.kind() == kind_class) add_ancestor({group_, header.class_id});
        }
        for (std::uint32_t i = 0; i < group_->symbols->count; ++i)
            if (const ob_glbsym_entry& symbol = group_->symbols->entries[i]; !symbol.is_declaration())
                add_symbol(symbol, static_cast<std::uint16_t>(i + 1));
        if (classes_.empty() && declarations_.empty()) return 0;
        // Both lists get an empty record, even if one has no other. The reader finds the
        // declarations right behind the first record with id 0, and refuses a group whose last
        // record has another id.
        classes_.push_back({});
        declarations_.push_back({});
        const std::uint32_t status = write(classes_);
        return status ? status : write(declarations_);
    }

  private:
    template <typename T>
    std::uint32_t write(const std::vector<T>& records) {
        return write_records(session_, records.data(), static_cast<std::uint32_t>(records.size()));
    }

    void add(const digests& found, std::uint16_t id, std::uint16_t slots, std::uint16_t own_slots,
             std::size_t used_fields) {
        // The field count is stored plus 1, so a class without fields has 1. Ancestors pass 0;
        // their fields are all compared.
        classes_.push_back({found.members, id, slots, own_slots, static_cast<std::uint16_t>(used_fields)});
        declarations_.push_back({found.kind, id, 0, found.bounds});
    }

    void add_enumeration(const class_place& place, std::uint16_t id) {
        const std::uint16_t items = place.record()->header->item_count;
        add(digests_of_items(place, items), id, 0, 0, items + 1u);
    }

    void add_ancestor(const class_place& place) {
        const class_place ancestor = foreign_ancestor(session_, place);
        if (!ancestor) return;
        ancestors_.push_back(ancestor);
        // A class with 12 slots over an ancestor with 10 has 2 of its own. Any number but 0 makes
        // fits() refuse an ancestor that has grown past 10, as its new slots would collide with
        // them. The comparison below keeps the difference from wrapping.
        const std::uint16_t slots = ancestor.record()->ext->vtable_count,
                            own = place.record()->ext->vtable_count;
        add(digests_of_whole(session_, {session_, ancestor}), place.id, slots,
            static_cast<std::uint16_t>(own > slots ? own - slots : 0), 0);
    }

    void add_type(const class_place& named) {
        class_place type = named;
        if (resolve(session_, type) != 1 || type.group == group_ || is_of_system(type)) return;
        if (is_enumeration(type)) return add_enumeration(type, named.id);
        if (!has_tables(type)) return;
        const ancestry whole(session_, type);
        digests found = digests_of_whole(session_, whole);
        // fits() applies the same step to types before it compares, so both sides must change
        // together.
        found.members = digest_of_type(whole, found.members);
        // Counts inherited fields too, unlike add_class(): with 5 inherited and 3 own fields, this
        // stores 9 and add_class() 4. For the latter, fields_of() adds the inherited fields as
        // they are at loading, so an ancestor may gain some.
        add(found, named.id, type.record()->ext->vtable_count, 0, whole.field_count() + 1);
    }

    void add_symbol(const ob_glbsym_entry& symbol, std::uint16_t id) {
        const char16_t* name = group_->pool->text(symbol.name_offset);
        if (symbol.kind() == glbsym_class) return add_class(name, id);
        const ob_glbsym_entry symbol_there = find_symbol(session_, symbol, name);
        if (symbol_there.group_id == group_->id) return;
        const digests found = digests_of_symbol(session_, symbol_there, name);
        // Here the digest is that of the members, as fits_symbol() expects, while add() stores the
        // kind. A symbol with digest 0 gets no record, and one without a record counts as fitting.
        if (found.members) declarations_.push_back({found.members, id, 0, found.bounds});
    }

    void add_class(const char16_t* name, std::uint16_t id) {
        std::uint16_t holder = no_index;
        const ob_class_id found = ob_global_class_search(session_, name, &holder);
        // The holder is only meaningful when the search succeeded; otherwise the null group ends
        // the method below.
        const class_place used{found == no_class ? nullptr : find_group(session_, holder), found};
        if (!used.group || used.group == group_ || is_of_system(used)) return;
        if (is_enumeration(used))
            add_enumeration(used, id);
        else if (has_tables(used) && std::ranges::find(ancestors_, used) == ancestors_.end())
            add(digests_of_whole(session_, {session_, used}), id, used.record()->ext->vtable_count, 0,
                count_fields(used) + 1);
    }

    COB_THIS* const session_;
    ob_group* const group_;
    // Ancestors in other entries. One that the code also names as a class isn't recorded twice,
    // since it is compared when the group is loaded.
    std::vector<class_place> ancestors_;
    std::vector<class_inheritance> classes_;
    std::vector<foreign_declaration> declarations_;
};

}  // namespace

std::uint32_t objmgr::write_inheritances(COB_THIS* session, const ob_group* group) {
    return inheritance_writer(session, group).run();
}
