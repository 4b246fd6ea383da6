// Whether a group still fits the classes of other entries that its own descend from or use.
//
// The digest takes in what has a number: the functions and events in the order of their slots, and the
// fields, as the ancestors below the system classes declare them. An ancestor may have got more functions
// since, as long as the class has none whose slots begin behind them. A class that is only used may have got
// more fields, too, and an enumeration more items.
//
// Code also names members of what it reaches through others, as in area.street.text, without ever asking for
// those classes. So whatever is loaded with a class, because its parts descend from it, is compared with it.
#include <algorithm>
#include <atomic>
#include <span>

#include "groupformat.h"
#include "groups.h"
#include "groupusers.h"
#include "objmgr/attachments.h"
#include "objmgr/elements.h"
#include "objmgr/fields.h"
#include "objmgr/libraryfault.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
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

void add_fields(digest& all, COB_THIS* session, const class_place& place, std::size_t& left) {
    std::vector<const ob_lookup_entry*> fields = numbered_fields(place);
    if (fields.size() > left) fields.resize(left);
    left -= fields.size();
    for (const ob_lookup_entry* entry : fields) {
        all.add(place.record()->fields.name(*entry));
        all.add(entry->value.is_array());
        all.add_type(session, place.group, entry->value.type);
    }
}

bool is_of_system(const class_place& place) { return is_system_class(place.id); }
bool has_tables(const class_place& place) { return place.record() && place.record()->ext; }
bool is_enumeration(const class_place& place) {
    return place.record() && place.record()->header->kind() == kind_enumeration;
}

// Code knows items by their values. Those from this one on have come later.
std::uint64_t digest_of_items(const class_place& enumeration, std::int32_t end) {
    const ob_class_entry& record = *enumeration.record();
    digest all;
    for (const ob_enum_item& each : std::span(record.enum_items, record.header->item_count)) {
        if (each.value >= end) continue;
        all.add(enumeration.group->types->enum_item_names.pool->text(each.name_offset));
        all.add(static_cast<std::uint64_t>(each.value));
    }
    return all.value;
}

// The nearest ancestor of another entry; none when that is a system class.
class_place foreign_ancestor(COB_THIS* session, const class_place& place) {
    const class_place found = find_ancestor(
        session, place, [&place](const class_place& each) { return each.group != place.group; });
    return !is_of_system(found) && has_tables(found) ? found : no_place;
}

// A class and its ancestors below the system classes.
struct ancestry {
    ancestry(COB_THIS* session, const class_place& place) : line{place} {
        const class_place end = find_ancestor(session, place, [this](const class_place& each) {
            const bool is_end = is_of_system(each) || !has_tables(each);
            if (!is_end) line.push_back(each);
            return is_end;
        });
        first_slot = has_tables(end) ? end.record()->ext->vtable_count : 0;
        system_class = end.id;
    }
    std::size_t field_count() const {
        std::size_t count = 0;
        for (const class_place& each : line) count += numbered_fields(each).size();
        return count;
    }

    std::vector<class_place> line;
    std::uint32_t first_slot;
    ob_class_id system_class;
};

// With the first slots and fields alone.
std::uint64_t digest_of(COB_THIS* session, const ancestry& ancestry, std::uint32_t slots,
                        std::size_t fields = all_fields) {
    std::uint32_t slot = ancestry.first_slot;
    digest all;
    for (auto at = ancestry.line.rbegin(); at != ancestry.line.rend(); ++at) {
        const class_place& each = *at;
        const std::uint32_t own_end = std::min<std::uint32_t>(each.record()->ext->vtable_count, slots);
        for (; slot < own_end; ++slot)
            if (const slot_routine routine = routine_at(session, each, static_cast<std::uint16_t>(slot)))
                add_routine(all, session, routine);
        add_fields(all, session, each, fields);
    }
    return all.value;
}

bool fits(COB_THIS* session, const class_place& ancestor, const class_inheritance& compiled) {
    const std::uint16_t slots = ancestor.record()->ext->vtable_count;
    return (slots == compiled.slots || (slots > compiled.slots && !compiled.own_slots)) &&
           digest_of(session, {session, ancestor}, compiled.slots) == compiled.digest;
}

struct misfit {
    std::u16string text;
};

const OB_GroupReference* reference_of(COB_THIS* session, const ob_group* group) {
    const ob_group_slot* slot = slot_of(session, group->id);
    return slot ? slot->reference : nullptr;
}
const void* library_of(COB_THIS* session, const ob_group* group) {
    const OB_GroupReference* reference = reference_of(session, group);
    return reference ? reference->library : nullptr;
}

// As the class is. Whoever compiles many entries works it out once.
std::uint64_t whole_digest(COB_THIS* session, const ancestry& ancestry) {
    const class_place& place = ancestry.line.front();
    group_users* const users = users_kept_by(session);
    const std::uint64_t* known = users ? users->digest_of(place.group, place.id) : nullptr;
    if (known && *known) return *known;
    const std::uint64_t made = digest_of(session, ancestry, no_index);
    if (known) *users->digest_of(place.group, place.id) = made;
    return made;
}

// Parts may have no members of their own, so it counts which kind of control they are.
std::uint64_t digest_of_type(const ancestry& type, std::uint64_t members) {
    digest all;
    all.add(type.system_class);
    all.add(members);
    return all.value;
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
        if (!used.group || used.group == group || is_of_system(used)) continue;
        if (is_enumeration(used)) {
            const std::uint16_t items = used.record()->header->item_count;
            all.push_back({digest_of_items(used, items), static_cast<std::uint16_t>(i + 1), 0, 0,
                           static_cast<std::uint16_t>(items + 1)});
            continue;
        }
        if (!has_tables(used) || std::ranges::find(ancestors, used) != ancestors.end()) continue;
        const std::uint16_t slots = used.record()->ext->vtable_count;
        const std::size_t fields = numbered_fields(used).size();
        all.push_back({whole_digest(session, {session, used}), static_cast<std::uint16_t>(i + 1), slots, 0,
                       static_cast<std::uint16_t>(fields + 1)});
    }
}

void add_used_type(COB_THIS* session, const class_place& named, std::vector<class_inheritance>& all) {
    class_place type = named;
    if (resolve(session, type) != 1 || type.group == named.group || is_of_system(type) || !has_tables(type))
        return;
    const std::uint16_t slots = type.record()->ext->vtable_count;
    const ancestry whole(session, type);
    all.push_back({digest_of_type(whole, whole_digest(session, whole)), named.id, slots, 0,
                   static_cast<std::uint16_t>(whole.field_count() + 1)});
}

// Several threads may ask a shared group: none moves the cursor, which stays where the block was added.
const class_inheritance* inheritances_of(const ob_group* group) {
    return group->extra_blocks ? static_cast<const class_inheritance*>(shr_list_current(group->extra_blocks))
                               : nullptr;
}

void tell_misfit(COB_THIS* session, const ob_group* group, const std::u16string& other) {
    session->attached->get<misfit>().text =
        shr::format(u"%s in %s was compiled with another version of %s. Compile it anew.", group->name(),
                    ob_get_group_lib(session, group->id), other.c_str());
}

// The other entry's global symbol; null in a damaged group.
const ob_glbsym_entry* symbol_of(COB_THIS* session, ob_group* group, const class_inheritance& use) {
    if (!use.is_of_type()) return linked_symbol(session, group, use.class_id - 1u);
    const ob_class_entry* type = class_place{group, use.class_id}.record();
    const bool is_inherited = type && type->header->kind() == kind_inherited;
    const ob_lookup_entry* main = is_inherited ? group->type_entry(type->header->inherited_through) : nullptr;
    constexpr unsigned through_symbol = 1;
    return main && main->reference_kind() == through_symbol
               ? linked_symbol(session, group, static_cast<std::uint16_t>(main->value.bits))
               : nullptr;
}

std::u16string_view plain_type_name(const class_place& named) {
    const std::u16string_view name = named.name();
    return name.substr(name.rfind(u'`') + 1);
}

// As people know it: a part or structure goes with its entry.
std::u16string told_name(const class_place& place) {
    std::u16string name = place.group->name();
    if (!name_equal()(plain_type_name(place), name)) name.append(u".").append(plain_type_name(place));
    return name;
}

// A type of another entry goes by its number there, which another version may have given to another type.
void renumber(COB_THIS* session, const class_place& named, ob_group* there) {
    std::uint16_t& number = named.record()->header->item_count;
    const ob_class_id found = ob_type_reference(session, there, plain_type_name(named).data());
    // Threads that share the group write the same.
    if (found != no_class && found != number) std::atomic_ref(number).store(found, std::memory_order_relaxed);
}

bool has_members(COB_THIS* session, const class_place& main, const class_inheritance& use) {
    const ancestry whole(session, main);
    const std::size_t inherited = whole.field_count() - numbered_fields(main).size();
    return digest_of(session, whole, use.slots, inherited + use.used_fields - 1) == use.digest;
}

bool fits_use(COB_THIS* session, ob_group* group, const class_inheritance& use, const class_place& main) {
    auto has_slots = [&use](const class_place& place) {
        return has_tables(place) && place.record()->ext->vtable_count >= use.slots;
    };
    if (!use.is_of_type()) {
        const bool fits = is_enumeration(main) ? digest_of_items(main, use.used_fields - 1) == use.digest
                                               : has_slots(main) && has_members(session, main, use);
        if (fits) return true;
        tell_misfit(session, group, told_name(main));
        return false;
    }
    const class_place named{group, use.class_id};
    renumber(session, named, main.group);
    class_place type{main.group, named.record()->header->item_count};
    if (resolve(session, type) == 1 && has_slots(type)) {
        const ancestry whole(session, type);
        if (digest_of_type(whole, digest_of(session, whole, use.slots, use.used_fields - 1u)) == use.digest)
            return true;
    }
    tell_misfit(session, group, told_name(main).append(u".").append(plain_type_name(named)));
    return false;
}

// What is loaded with a group: the entries that its classes descend from, also those of its parts.
void add_loaded_with(const OB_GroupReference* reference, std::vector<const OB_GroupReference*>& all) {
    if (!reference || std::ranges::find(all, reference) != all.end()) return;
    all.push_back(reference);
    for (const OB_GroupReference* each : reference->ancestors) add_loaded_with(each, all);
}

// Compares what the group uses of these others. Entries of one library were compiled together.
bool fits_uses(COB_THIS* session, ob_group* group, std::vector<const OB_GroupReference*> others) {
    const void* const own_library = library_of(session, group);
    std::erase_if(others, [own_library](const auto* other) { return other->library == own_library; });
    if (others.empty()) return true;
    auto is_of_others = [&](const ob_glbsym_entry& symbol) {
        const std::u16string_view name = without_namespace(group->pool->text(symbol.name_offset));
        return std::ranges::any_of(others, [name](const auto* other) {
            return name_equal()(without_namespace(name_part(other->entry_name)), name);
        });
    };
    for (const class_inheritance* use = inheritances_of(group); use && use->class_id; ++use) {
        const ob_glbsym_entry* symbol = use->used_fields ? symbol_of(session, group, *use) : nullptr;
        if (!symbol || !is_of_others(*symbol)) continue;
        std::uint16_t holder = no_index;
        const ob_class_id id =
            ob_global_class_search(session, group->pool->text(symbol->name_offset), &holder);
        const class_place main{id == no_class ? nullptr : find_group(session, holder), id};
        if (main.group && library_of(session, main.group) != own_library &&
            !fits_use(session, group, *use, main))
            return false;
    }
    return true;
}

}  // namespace

std::uint32_t objmgr::write_inheritances(COB_THIS* session, const ob_group* group) {
    std::vector<class_inheritance> all;
    std::vector<class_place> ancestors;
    const ob_type_descript* types = group->types->descriptors;
    for (std::uint32_t i = 0; i < types->used; ++i) {
        const ob_type_header& header = *types->records[i]->header;
        if (!header.is_in_use()) continue;
        const class_place place{const_cast<ob_group*>(group), header.class_id};
        if (header.kind() == kind_inherited) add_used_type(session, place, all);
        if (header.kind() != kind_class) continue;
        const class_place ancestor = foreign_ancestor(session, place);
        if (!ancestor) continue;
        ancestors.push_back(ancestor);
        const std::uint16_t slots = ancestor.record()->ext->vtable_count,
                            own = types->records[i]->ext->vtable_count;
        all.push_back({whole_digest(session, {session, ancestor}), header.class_id, slots,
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
    group->extra_blocks = all ? shr_list_create(objmgr::group_heap(), group->subpool) : nullptr;
    return group->extra_blocks && all[count - 1].class_id == 0 && shr_list_append(group->extra_blocks, all);
}

void objmgr::renumber_ancestors(COB_THIS* session, ob_group* group) {
    if (!inheritances_of(group)) return;
    const ob_type_descript* types = group->types->descriptors;
    for (std::uint32_t i = 0; i < types->used; ++i) {
        const ob_class_entry& each = *types->records[i];
        if (!each.header->is_in_use() || !each.ext || !is_group_class(each.ext->ancestor)) continue;
        const class_place ancestor{group, each.ext->ancestor};
        const ob_class_entry* named = ancestor.record();
        if (!named || named->header->kind() != kind_inherited) continue;
        class_place main{group, named->header->inherited_through};
        if (resolve(session, main) == 1 && library_of(session, main.group) != library_of(session, group))
            renumber(session, ancestor, main.group);
    }
}

// Entries of one library were compiled together.
bool objmgr::fits_ancestors(COB_THIS* session, ob_group* group) {
    std::vector<const OB_GroupReference*> loaded;
    for (const class_inheritance* each = inheritances_of(group); each && each->class_id; ++each) {
        if (each->used_fields) continue;
        const class_place place{group, each->class_id};
        const class_place ancestor = place.record() ? foreign_ancestor(session, place) : no_place;
        if (!ancestor) continue;
        add_loaded_with(reference_of(session, ancestor.group), loaded);
        if (library_of(session, ancestor.group) == library_of(session, group) ||
            fits(session, ancestor, *each))
            continue;
        tell_misfit(session, group, told_name(ancestor));
        return false;
    }
    return fits_uses(session, group, std::move(loaded));
}

bool objmgr::fits_used_class(COB_THIS* session, ob_group* group, std::uint32_t symbol,
                             const ob_glbsym_entry& found) {
    const class_inheritance* each = inheritances_of(group);
    while (each && each->class_id && !(each->used_fields && each->class_id == symbol + 1)) ++each;
    if (!each || !each->class_id) return true;
    const class_place used{find_group(session, found.group_id), found.symbol_id};
    if (!used.group || !(has_tables(used) || is_enumeration(used))) return true;
    if (library_of(session, used.group) != library_of(session, group) &&
        !fits_use(session, group, *each, used))
        return false;
    std::vector<const OB_GroupReference*> loaded;
    add_loaded_with(reference_of(session, used.group), loaded);
    return fits_uses(session, group, std::move(loaded));
}

namespace {

// The symbols of classes in other libraries that nobody has asked for yet.
std::vector<std::uint32_t> uncompared_symbols(COB_THIS* session, ob_group* group) {
    std::vector<std::uint32_t> found;
    const auto all = elements<ob_liblist_entry>(session->liblist);
    auto is_listed = [](const ob_liblist_entry* each) { return each->kind == library_listed; };
    if (!session->runtime_flag || std::ranges::count_if(all, is_listed) < 2) return found;
    for (const class_inheritance* use = inheritances_of(group); use && use->class_id; ++use) {
        if (!use->used_fields || use->is_of_type()) continue;
        const ob_glbsym_entry* symbol = symbol_of(session, group, *use);
        if (symbol && !symbol->is_resolved() &&
            is_in_other_library(session, group, group->pool->text(symbol->name_offset)))
            found.push_back(use->class_id - 1u);
    }
    return found;
}

}  // namespace

bool objmgr::has_uncompared_classes(COB_THIS* session, ob_group* group) {
    return group && !uncompared_symbols(session, group).empty();
}

bool objmgr::compare_classes(COB_THIS* session, ob_group* group) {
    if (!group) return true;
    return std::ranges::all_of(uncompared_symbols(session, group), [=](std::uint32_t symbol) {
        ob_glbsym_entry found;
        return objmgr::target_of_symbol(session, group, symbol, &found) == 1;
    });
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
