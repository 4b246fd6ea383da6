// Checks whether a group still fits the other entries that it was compiled with: ancestors of its classes,
// and classes, functions and variables that it uses.
//
// An ancestor may have got more functions since, unless the class adds functions itself, whose slots follow
// the ancestor's. A class that is only used may have got more fields, too, and an enumeration more items.
//
// Entries of one library were compiled together and always fit. Others are compared once: ancestors when the
// group is loaded, all else when its global symbol is resolved, with the parts and structures of its entry
// that the code names. Code also uses members that it reaches through others, as in area.street.text, without
// resolving the symbols of their classes. So these symbols are resolved before the group's code first runs.
#include <algorithm>
#include <atomic>

#include "digests.h"
#include "groupformat.h"
#include "groups.h"
#include "objmgr/attachments.h"
#include "objmgr/elements.h"
#include "objmgr/libraryfault.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "shr/format.h"

using namespace objmgr;

namespace {

struct misfit {
    std::u16string text;
    std::u16string told;  // the text that the last error gave as its reason
};

bool refuse(COB_THIS* session, const ob_group* group, const std::u16string& other) {
    session->attached->get<misfit>().text =
        shr::format(u"%s in %s was compiled with another version of %s. Compile it anew.", group->name(),
                    ob_get_group_lib(session, group->id), other.c_str());
    return false;
}

// Returns the name of a type for messages: that of a part or structure follows the name of its entry.
std::u16string told_name(const ob_group* entry, std::u16string_view type) {
    std::u16string name = entry->name();
    if (!name_equal()(type, name)) name.append(u".").append(type);
    return name;
}
std::u16string_view plain_type_name(const class_place& named) {
    const std::u16string_view name = named.name();
    return name.substr(name.rfind(u'`') + 1);
}

const void* library_of(COB_THIS* session, std::uint16_t group_id) {
    const ob_group_slot* slot = slot_of(session, group_id);
    return slot && slot->reference ? slot->reference->library : nullptr;
}
bool are_of_one_library(COB_THIS* session, const ob_group* group, std::uint16_t other) {
    return library_of(session, group->id) == library_of(session, other);
}
bool has_several_libraries(COB_THIS* session) {
    const auto all = elements<ob_liblist_entry>(session->liblist);
    auto is_listed = [](const ob_liblist_entry* each) { return each->kind == library_listed; };
    return std::ranges::count_if(all, is_listed) > 1;
}

// ---- what the group was compiled with

// Several threads may use a shared group, so the list's cursor isn't moved: it stays at the only block.
std::span<const class_inheritance> inheritances_of(const ob_group* group) {
    if (!group->extra_blocks) return {};
    const auto* const first = static_cast<const class_inheritance*>(shr_list_current(group->extra_blocks));
    const class_inheritance* end = first;
    while (end->class_id) ++end;
    return {first, end};
}

// Returns a declaration from the list behind the inheritances; null if there is none, as in older entries.
const foreign_declaration* declaration_of(const ob_group* group, std::uint16_t id) {
    const std::span<const class_inheritance> before = inheritances_of(group);
    if (!before.data()) return nullptr;
    const auto* each = reinterpret_cast<const foreign_declaration*>(before.data() + before.size() + 1);
    while (each->id && each->id != id) ++each;
    return each->id ? each : nullptr;
}

constexpr unsigned through_symbol = 1;  // a value of ob_lookup_entry::reference_kind()

// Returns the global symbol of the main class in the entry that declares the class; 65535 in a damaged group.
std::uint32_t symbol_of(ob_group* group, const class_inheritance& use) {
    if (use.is_of_main()) return use.class_id - 1u;
    const ob_class_entry* type = class_place{group, use.class_id}.record();
    const bool is_inherited = type && type->header->kind() == kind_inherited;
    const ob_lookup_entry* main = is_inherited ? group->type_entry(type->header->inherited_through) : nullptr;
    return main && main->reference_kind() == through_symbol ? static_cast<std::uint16_t>(main->value.bits)
                                                            : no_index;
}

// ---- whether the classes are still as they were then

bool fits_declaration(const ob_group* group, std::uint16_t id, std::uint64_t digest, std::uint32_t bounds) {
    const foreign_declaration* const compiled = declaration_of(group, id);
    return !compiled || (compiled->digest == digest && (!compiled->bounds || compiled->bounds == bounds));
}

// Returns the number of fields in the digest; used_fields leaves out those that a main class inherits.
std::size_t fields_of(const class_inheritance& use, const ancestry& whole) {
    if (use.is_of_ancestor()) return all_fields;
    const std::size_t inherited =
        use.is_of_main() ? whole.field_count() - count_fields(whole.line.front()) : 0;
    return inherited + use.used_fields - 1;
}

bool fits(COB_THIS* session, const ob_group* group, const class_inheritance& use, const class_place& found) {
    digests now;
    if (is_enumeration(found)) {
        now = digests_of_items(found, use.used_fields - 1);
    } else {
        const std::uint16_t slots = has_tables(found) ? found.record()->ext->vtable_count : 0;
        if (!has_tables(found) || slots < use.slots || (use.own_slots && slots > use.slots)) return false;
        const ancestry whole(session, found);
        now = digests_of(session, whole, use.slots, fields_of(use, whole));
        if (use.is_of_type()) now.members = digest_of_type(whole, now.members);
    }
    return now.members == use.digest && fits_declaration(group, use.class_id, now.kind, now.bounds);
}

// Updates the id of a type in another entry, whose new version may have given that id to another.
void renumber(COB_THIS* session, const class_place& named, ob_group* there) {
    std::uint16_t& number = named.record()->header->item_count;
    const ob_class_id found = ob_type_reference(session, there, plain_type_name(named).data());
    // Threads that share the group write the same value.
    if (found != no_class && found != number) std::atomic_ref(number).store(found, std::memory_order_relaxed);
}

// Whether a part or structure of another entry still fits the group that uses it.
bool fits_type(COB_THIS* session, ob_group* group, const class_inheritance& use, ob_group* there) {
    const class_place named{group, use.class_id};
    renumber(session, named, there);
    class_place type{there, named.record()->header->item_count};
    return (resolve(session, type) == 1 && fits(session, group, use, type)) ||
           refuse(session, group, told_name(there, plain_type_name(named)));
}

// Checks a part or structure whose entry was loaded with an ancestor. All others are checked by fits_class().
bool fits_loaded_type(COB_THIS* session, ob_group* group, const class_inheritance& use) {
    const ob_glbsym_entry* symbol = linked_symbol(session, group, symbol_of(group, use));
    return !symbol || !symbol->is_resolved() || are_of_one_library(session, group, symbol->group_id) ||
           fits_type(session, group, use, find_group(session, symbol->group_id));
}

bool fits_ancestor(COB_THIS* session, ob_group* group, const class_inheritance& use) {
    const class_place place{group, use.class_id};
    const class_place ancestor = place.record() ? foreign_ancestor(session, place) : no_place;
    return !ancestor || are_of_one_library(session, group, ancestor.group->id) ||
           fits(session, group, use, ancestor) ||
           refuse(session, group, told_name(ancestor.group, plain_type_name(ancestor)));
}

// Whether a class of another entry still fits, with those parts and structures of its entry that the group
// names. Ancestors are compared when the group is loaded.
bool fits_class(COB_THIS* session, ob_group* group, std::uint32_t symbol, const class_place& found) {
    const std::span<const class_inheritance> uses = inheritances_of(group);
    const auto main = std::ranges::find_if(uses, [symbol](const class_inheritance& each) {
        return each.is_of_main() && each.class_id == symbol + 1;
    });
    if (main == uses.end() || !(has_tables(found) || is_enumeration(found))) return true;
    if (!fits(session, group, *main, found))
        return refuse(session, group, told_name(found.group, plain_type_name(found)));
    return std::ranges::all_of(uses, [&](const class_inheritance& each) {
        return !each.is_of_type() || symbol_of(group, each) != symbol ||
               fits_type(session, group, each, found.group);
    });
}

// Returns the symbols of classes in other libraries that are not resolved yet.
std::vector<std::uint32_t> uncompared_symbols(COB_THIS* session, ob_group* group) {
    std::vector<std::uint32_t> found;
    if (!session->runtime_flag || !has_several_libraries(session)) return found;
    for (const class_inheritance& use : inheritances_of(group)) {
        if (!use.is_of_main()) continue;
        const std::uint32_t index = symbol_of(group, use);
        const ob_glbsym_entry* symbol = linked_symbol(session, group, index);
        if (symbol && !symbol->is_resolved() &&
            is_in_other_library(session, group, group->pool->text(symbol->name_offset)))
            found.push_back(index);
    }
    return found;
}

}  // namespace

bool objmgr::read_inheritances(COB_THIS* session, ob_group* group) {
    entry_reader reader(session);
    const std::uint32_t count = reader.left() / sizeof(class_inheritance);
    if (!count) return true;
    // An empty record is added, since older entries have no declarations.
    auto* const all = static_cast<class_inheritance*>(shr_heap_alloc(
        objmgr::group_heap(), (count + std::size_t{1}) * sizeof(class_inheritance), group->subpool));
    group->extra_blocks = all ? shr_list_create(objmgr::group_heap(), group->subpool) : nullptr;
    if (!group->extra_blocks || !shr_list_append(group->extra_blocks, all)) return false;
    std::memcpy(all, reader.take(count * sizeof(class_inheritance)), count * sizeof(class_inheritance));
    all[count] = {};
    return all[count - 1].class_id == 0;
}

void objmgr::renumber_ancestors(COB_THIS* session, ob_group* group) {
    if (inheritances_of(group).empty() || !has_several_libraries(session)) return;
    for (const ob_class_entry* each : *group->types->descriptors) {
        if (!each->header->is_in_use() || !each->ext || !is_group_class(each->ext->ancestor)) continue;
        const class_place ancestor{group, each->ext->ancestor};
        const ob_class_entry* named = ancestor.record();
        if (!named || named->header->kind() != kind_inherited) continue;
        class_place main{group, named->header->inherited_through};
        if (resolve(session, main) == 1 && !are_of_one_library(session, group, main.group->id))
            renumber(session, ancestor, main.group);
    }
}

bool objmgr::fits_ancestors(COB_THIS* session, ob_group* group) {
    return !has_several_libraries(session) ||
           std::ranges::all_of(inheritances_of(group), [=](const class_inheritance& each) {
               return each.is_of_ancestor() ? fits_ancestor(session, group, each)
                                            : !each.is_of_type() || fits_loaded_type(session, group, each);
           });
}

bool objmgr::fits_symbol(COB_THIS* session, ob_group* group, std::uint32_t symbol,
                         const ob_glbsym_entry& found) {
    if (are_of_one_library(session, group, found.group_id)) return true;
    if (found.kind() == glbsym_class)
        return fits_class(session, group, symbol, {find_group(session, found.group_id), found.symbol_id});
    const char16_t* name = group->pool->text(found.name_offset);
    const digests now = digests_of_symbol(session, found, name);
    return fits_declaration(group, static_cast<std::uint16_t>(symbol + 1), now.members, now.bounds) ||
           refuse(session, group, name);
}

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

std::size_t objmgr::known_fields(COB_THIS* session, ob_group* group, std::uint16_t class_id) {
    const ob_lookup_entry* const named = group ? group->type_entry(class_id) : nullptr;
    class_place found{group, class_id};
    if (!named || resolve(session, found) != 1 || !has_tables(found)) return 0;
    const std::uint32_t id = named->reference_kind() == through_symbol
                                 ? static_cast<std::uint16_t>(named->value.bits) + 1u
                                 : class_id;
    const std::span<const class_inheritance> uses = inheritances_of(group);
    const auto use = std::ranges::find_if(
        uses, [id](const class_inheritance& each) { return !each.is_of_ancestor() && each.class_id == id; });
    return use == uses.end() ? 0 : fields_of(*use, {session, found});
}

std::u16string objmgr::library_fault(COB_THIS* session) {
    misfit* const found = session->attached ? session->attached->find<misfit>() : nullptr;
    if (found && !found->text.empty()) return found->told = std::exchange(found->text, {});
    return session->group_loader ? session->group_loader->library_fault() : std::u16string();
}

std::u16string objmgr::missing_class(COB_THIS* session, std::u16string name) {
    std::u16string fault = library_fault(session);
    // An error that follows another one replaces it, and repeats its reason.
    if (const misfit* last = session->attached ? session->attached->find<misfit>() : nullptr;
        last && fault.empty() && session->pending_exception)
        fault = last->told;
    return fault.empty() ? name : name + u": " + fault;
}
