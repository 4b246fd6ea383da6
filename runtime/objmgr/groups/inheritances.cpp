// Whether a group still fits the classes of other entries that its own descend from or use.
//
// The digest takes in what has a number: the functions and events in the order of their slots, and the
// fields, as the ancestors below the system classes declare them. An ancestor may have got more functions
// since, as long as the class has none whose slots begin behind them. A class that is only used may have got
// more fields, too.
#include <algorithm>
#include <span>

#include "groupformat.h"
#include "groups.h"
#include "objmgr/attachments.h"
#include "objmgr/fields.h"
#include "objmgr/libraryfault.h"
#include "objmgr/librarylist.h"
#include "shr/format.h"
#include "tables/section.h"
#include "types/routineplace.h"

using namespace objmgr;

namespace {

class digest {
  public:
    // Types are known under several names, which end alike.
    void add_type(COB_THIS* session, ob_group* group, std::uint16_t type) {
        const char16_t* name = ot_get_class_name(session, group, type);
        const std::u16string_view word = name ? name : u"";
        add(word.substr(word.find_last_of(u"`:") + 1));
    }
    void add(std::u16string_view word) { add(name_hash()(word)); }
    void add(std::uint64_t number) { value = (value ^ number) * 0x9E3779B97F4A7C15 + (value >> 29); }

    std::uint64_t value = 1;
};

void add_routine(digest& all, COB_THIS* session, const slot_routine& routine) {
    ob_group* group = routine.place.group;
    const ob_prototype& prototype = routine.prototype();
    all.add(plain_name(group, prototype));
    all.add(prototype.is_event() | (prototype.flags & ob_prototype::returns_array) << 1);
    all.add_type(session, group, prototype.return_type);
    const ob_prototype_argument* arguments = arguments_of(group, prototype);
    for (unsigned i = 0; i < prototype.argument_count(); ++i) {
        all.add_type(session, group, arguments[i].type);
        all.add(arguments[i].flags);
    }
}

// Only fields with a number count.
std::vector<const ob_lookup_entry*> numbered_fields(const class_place& place) {
    std::vector<const ob_lookup_entry*> found;
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = place.record()->fields.entry(i); ++i)
        if (entry->is_declared() && !(entry->attributes & field_attribute::unnumbered))
            found.push_back(entry);
    return found;
}

constexpr std::size_t all_fields = SIZE_MAX;

void add_fields(digest& all, COB_THIS* session, const class_place& place, std::size_t count) {
    std::vector<const ob_lookup_entry*> fields = numbered_fields(place);
    if (fields.size() > count) fields.resize(count);
    for (const ob_lookup_entry* entry : fields) {
        all.add(place.record()->fields.name(*entry));
        all.add(entry->value.is_array());
        all.add_type(session, place.group, entry->value.type);
    }
}

bool is_of_system(const class_place& place) { return is_system_class(place.id); }
bool has_tables(const class_place& place) { return place.record() && place.record()->ext; }

// The nearest ancestor of another entry; none when that is a system class.
class_place foreign_ancestor(COB_THIS* session, const class_place& place) {
    const class_place found = find_ancestor(
        session, place, [&place](const class_place& each) { return each.group != place.group; });
    return !is_of_system(found) && has_tables(found) ? found : no_place;
}

std::uint64_t digest_of(COB_THIS* session, const class_place& ancestor, std::uint32_t slots,
                        std::size_t own_fields = all_fields) {
    std::vector<class_place> line{ancestor};
    const class_place end = find_ancestor(session, ancestor, [&line](const class_place& each) {
        const bool is_end = is_of_system(each) || !has_tables(each);
        if (!is_end) line.push_back(each);
        return is_end;
    });
    std::uint32_t slot = has_tables(end) ? end.record()->ext->vtable_count : 0;
    digest all;
    for (; !line.empty(); line.pop_back()) {
        const class_place& each = line.back();
        const std::uint32_t own_end = std::min<std::uint32_t>(each.record()->ext->vtable_count, slots);
        for (; slot < own_end; ++slot)
            if (const slot_routine routine = routine_at(session, each, static_cast<std::uint16_t>(slot)))
                add_routine(all, session, routine);
        add_fields(all, session, each, line.size() == 1 ? own_fields : all_fields);
    }
    return all.value;
}

bool fits(COB_THIS* session, const class_place& ancestor, const class_inheritance& compiled) {
    const std::uint16_t slots = ancestor.record()->ext->vtable_count;
    return (slots == compiled.slots || (slots > compiled.slots && !compiled.own_slots)) &&
           digest_of(session, ancestor, compiled.slots) == compiled.digest;
}

struct misfit {
    std::u16string text;
};

const void* library_of(COB_THIS* session, const ob_group* group) {
    const ob_group_slot* slot = slot_of(session, group->id);
    return slot && slot->reference ? slot->reference->library : nullptr;
}

void add_used_classes(COB_THIS* session, const ob_group* group, std::span<const class_place> ancestors,
                      std::vector<class_inheritance>& all) {
    for (std::uint32_t i = 0; i < group->symbols->count; ++i) {
        const ob_glbsym_entry& symbol = group->symbols->entries[i];
        if (symbol.is_declaration() || symbol.kind() != glbsym_class) continue;
        std::uint16_t holder = no_index;
        const ob_class_id id =
            ob_global_class_search(session, group->pool->text(symbol.name_offset), &holder);
        const class_place used{id == no_class ? nullptr : find_group(session, holder), id};
        if (!used.group || used.group == group || is_of_system(used) || !has_tables(used) ||
            std::ranges::any_of(ancestors, [&used](const class_place& each) {
                return each.group == used.group && each.id == used.id;
            }))
            continue;
        const std::uint16_t slots = used.record()->ext->vtable_count;
        const std::size_t fields = numbered_fields(used).size();
        all.push_back({digest_of(session, used, slots, fields), static_cast<std::uint16_t>(i + 1), slots, 0,
                       static_cast<std::uint16_t>(fields + 1)});
    }
}

// Several threads may ask a shared group: none moves the cursor, which stays where the block was added.
const class_inheritance* inheritances_of(const ob_group* group) {
    return group->extra_blocks ? static_cast<const class_inheritance*>(shr_list_current(group->extra_blocks))
                               : nullptr;
}

void tell_misfit(COB_THIS* session, const char16_t* own, const char16_t* library, const char16_t* other) {
    session->attached->get<misfit>().text = shr::format(
        u"%s in %s was compiled with another version of %s. Compile it anew.", own, library, other);
}

}  // namespace

std::uint32_t objmgr::write_inheritances(COB_THIS* session, const ob_group* group) {
    std::vector<class_inheritance> all;
    std::vector<class_place> ancestors;
    const ob_type_descript* types = group->types->descriptors;
    for (std::uint32_t i = 0; i < types->used; ++i) {
        const ob_type_header& header = *types->records[i]->header;
        if (!header.is_in_use() || header.kind() != kind_class) continue;
        const class_place place{const_cast<ob_group*>(group), header.class_id};
        const class_place ancestor = foreign_ancestor(session, place);
        if (!ancestor) continue;
        ancestors.push_back(ancestor);
        const std::uint16_t slots = ancestor.record()->ext->vtable_count,
                            own = types->records[i]->ext->vtable_count;
        all.push_back({digest_of(session, ancestor, slots), header.class_id, slots,
                       static_cast<std::uint16_t>(own > slots ? own - slots : 0), 0});
    }
    add_used_classes(session, group, ancestors, all);
    if (all.empty()) return 0;
    all.push_back({});
    return write_records(session, all.data(), static_cast<std::uint32_t>(all.size()));
}

bool objmgr::read_inheritances(COB_THIS* session, ob_group* group) {
    entry_reader reader(session);
    const std::uint32_t count = reader.left() / sizeof(class_inheritance);
    if (!count) return true;
    class_inheritance* const all = reader.copy<class_inheritance>(count, group->subpool);
    group->extra_blocks = all ? shr_list_create(ob_group_heap(), group->subpool) : nullptr;
    return group->extra_blocks && all[count - 1].class_id == 0 && shr_list_append(group->extra_blocks, all);
}

// Entries of one library were compiled together.
bool objmgr::fits_ancestors(COB_THIS* session, ob_group* group, const char16_t* library) {
    for (const class_inheritance* each = inheritances_of(group); each && each->class_id; ++each) {
        if (each->used_fields) continue;
        const class_place place{group, each->class_id};
        const class_place ancestor = place.record() ? foreign_ancestor(session, place) : no_place;
        if (!ancestor || library_of(session, ancestor.group) == library_of(session, group) ||
            fits(session, ancestor, *each))
            continue;
        tell_misfit(session, place.name(), library, ancestor.name());
        return false;
    }
    return true;
}

bool objmgr::fits_used_class(COB_THIS* session, ob_group* group, std::uint32_t symbol,
                             const ob_glbsym_entry& found) {
    const class_inheritance* each = inheritances_of(group);
    while (each && each->class_id && !(each->used_fields && each->class_id == symbol + 1)) ++each;
    if (!each || !each->class_id) return true;
    const class_place used{find_group(session, found.group_id), found.symbol_id};
    if (!used.group || !has_tables(used) || library_of(session, used.group) == library_of(session, group))
        return true;
    if (used.record()->ext->vtable_count >= each->slots &&
        digest_of(session, used, each->slots, each->used_fields - 1) == each->digest)
        return true;
    tell_misfit(session, group->name(), ob_get_group_lib(session, group->id), used.name());
    return false;
}

std::u16string objmgr::library_fault(COB_THIS* session) {
    misfit* const found = session->attached ? session->attached->find<misfit>() : nullptr;
    if (found && !found->text.empty()) return std::exchange(found->text, {});
    return session->group_loader ? session->group_loader->library_fault() : std::u16string();
}

std::u16string objmgr::missing_class(COB_THIS* session, std::u16string name) {
    const std::u16string fault = library_fault(session);
    return fault.empty() ? name : name + u": " + fault;
}
