// Whether a group still fits what its code has from other entries: classes that its own descend from,
// classes, functions and variables that it uses.
//
// An ancestor may have got more functions since, as long as the class has none whose slots begin behind them.
// A class that is only used may have got more fields, too, and an enumeration more items.
//
// Entries of one library were compiled together. All others are compared once: ancestors when the group is
// loaded, all else when its global symbol is resolved, with the parts and structures of its entry that the
// code names. Code also names members of what it reaches through others, as in area.street.text, without ever
// asking for those classes. So their symbols are resolved before the group's code first runs.
#include <algorithm>
#include <atomic>

#include "digests.h"
#include "groupformat.h"
#include "groups.h"
#include "groupusers.h"
#include "objmgr/attachments.h"
#include "objmgr/elements.h"
#include "objmgr/libraryfault.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "shr/format.h"
#include "tables/section.h"

using namespace objmgr;

namespace {

// The nearest ancestor of another entry; none when that is a system class.
class_place foreign_ancestor(COB_THIS* session, const class_place& place) {
    const class_place found = find_ancestor(
        session, place, [&place](const class_place& each) { return each.group != place.group; });
    return !is_of_system(found) && has_tables(found) ? found : no_place;
}

struct misfit {
    std::u16string text;
    std::u16string told;  // by the last error that gave it as its reason
};

void tell_misfit(COB_THIS* session, const ob_group* group, std::u16string_view other) {
    session->attached->get<misfit>().text =
        shr::format(u"%s in %s was compiled with another version of %s. Compile it anew.", group->name(),
                    ob_get_group_lib(session, group->id), std::u16string(other).c_str());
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

// Several threads may ask a shared group: none moves the cursor, which stays where the block was added.
const class_inheritance* inheritances_of(const ob_group* group) {
    return group->extra_blocks ? static_cast<const class_inheritance*>(shr_list_current(group->extra_blocks))
                               : nullptr;
}

// What stands behind the inheritances. Null in older entries.
const foreign_declaration* declaration_of(const ob_group* group, std::uint16_t id) {
    const class_inheritance* end = inheritances_of(group);
    if (!end) return nullptr;
    while (end->class_id) ++end;
    const auto* each = reinterpret_cast<const foreign_declaration*>(end + 1);
    while (each->id && each->id != id) ++each;
    return each->id ? each : nullptr;
}

bool is_of_same_kind(COB_THIS* session, const ob_group* group, std::uint16_t id, const class_place& place,
                     std::size_t fields = all_fields) {
    const foreign_declaration* compiled = declaration_of(group, id);
    return !compiled || digest_of_kind(session, place, fields) == compiled->digest;
}

bool fits_ancestor(COB_THIS* session, ob_group* group, const class_inheritance& compiled,
                   const class_place& ancestor) {
    const std::uint16_t slots = ancestor.record()->ext->vtable_count;
    return (slots == compiled.slots || (slots > compiled.slots && !compiled.own_slots)) &&
           is_of_same_kind(session, group, compiled.class_id, ancestor) &&
           digest_of(session, {session, ancestor}, compiled.slots) == compiled.digest;
}

// The global symbol of the other entry's main class; 65535 in a damaged group.
std::uint32_t symbol_of(ob_group* group, const class_inheritance& use) {
    if (!use.is_of_type()) return use.class_id - 1u;
    const ob_class_entry* type = class_place{group, use.class_id}.record();
    const bool is_inherited = type && type->header->kind() == kind_inherited;
    const ob_lookup_entry* main = is_inherited ? group->type_entry(type->header->inherited_through) : nullptr;
    constexpr unsigned through_symbol = 1;
    return main && main->reference_kind() == through_symbol ? static_cast<std::uint16_t>(main->value.bits)
                                                            : no_index;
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

bool has_slots(const class_place& place, const class_inheritance& use) {
    return has_tables(place) && place.record()->ext->vtable_count >= use.slots;
}

bool fits_enumeration(COB_THIS* session, const ob_group* group, const class_inheritance& use,
                      const class_place& found) {
    const std::uint16_t items = use.used_fields - 1;
    return is_enumeration(found) && digest_of_items(found, items) == use.digest &&
           is_of_same_kind(session, group, use.class_id, found, items);
}

bool fits_main(COB_THIS* session, const ob_group* group, const class_inheritance& use,
               const class_place& main) {
    bool fits = fits_enumeration(session, group, use, main);
    if (has_slots(main, use)) {
        const ancestry whole(session, main);
        const std::size_t fields = whole.field_count() - count_fields(main) + use.used_fields - 1;
        fits = digest_of(session, whole, use.slots, fields) == use.digest &&
               is_of_same_kind(session, group, use.class_id, main, fields);
    }
    if (!fits) tell_misfit(session, group, told_name(main));
    return fits;
}

bool fits_type(COB_THIS* session, ob_group* group, const class_inheritance& use, const class_place& main) {
    const class_place named{group, use.class_id};
    renumber(session, named, main.group);
    class_place type{main.group, named.record()->header->item_count};
    if (resolve(session, type) == 1 && fits_enumeration(session, group, use, type)) return true;
    if (has_slots(type, use)) {
        const ancestry whole(session, type);
        const std::size_t fields = use.used_fields - 1u;
        if (digest_of_type(whole, digest_of(session, whole, use.slots, fields)) == use.digest &&
            is_of_same_kind(session, group, use.class_id, type, fields))
            return true;
    }
    tell_misfit(session, group, told_name(main).append(u".").append(plain_type_name(named)));
    return false;
}

// The parts and structures of another entry that the group names.
bool fits_types(COB_THIS* session, ob_group* group, std::uint32_t symbol, const class_place& main) {
    for (const class_inheritance* use = inheritances_of(group); use && use->class_id; ++use)
        if (use->is_of_type() && use->used_fields && symbol_of(group, *use) == symbol &&
            !fits_type(session, group, *use, main))
            return false;
    return true;
}

// One that came with an ancestor.
bool fits_loaded_type(COB_THIS* session, ob_group* group, const class_inheritance& use) {
    const ob_glbsym_entry* symbol = linked_symbol(session, group, symbol_of(group, use));
    return !symbol || !symbol->is_resolved() || are_of_one_library(session, group, symbol->group_id) ||
           fits_type(session, group, use, {find_group(session, symbol->group_id), symbol->symbol_id});
}

bool fits_class(COB_THIS* session, ob_group* group, std::uint32_t symbol, const class_place& found) {
    const class_inheritance* use = inheritances_of(group);
    while (use && use->class_id && !(use->used_fields && use->class_id == symbol + 1)) ++use;
    // Ancestors are compared when the group is there.
    if (!use || !use->class_id || !(has_tables(found) || is_enumeration(found))) return true;
    return fits_main(session, group, *use, found) && fits_types(session, group, symbol, found);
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

// A global variable or function. Leads nowhere when there is none.
ob_glbsym_entry find_symbol(COB_THIS* session, const ob_glbsym_entry& symbol, const char16_t* name) {
    ob_glbsym_entry found = symbol;
    found.symbol_id = symbol.kind() == glbsym_variable
                          ? ob_global_decl_search(session, name, &found.group_id)
                          : ob_global_func_decl_search(session, name, &found.group_id, &found.type);
    return found;
}

// What a group that is written has from others.
class inheritance_writer {
  public:
    inheritance_writer(COB_THIS* session, const ob_group* group)
        : session_(session), group_(const_cast<ob_group*>(group)) {}

    std::uint32_t run() {
        const ob_type_descript* types = group_->types->descriptors;
        for (std::uint32_t i = 0; i < types->used; ++i) {
            const ob_type_header& header = *types->records[i]->header;
            if (header.is_in_use() && header.kind() == kind_inherited) add_type({group_, header.class_id});
            if (header.is_in_use() && header.kind() == kind_class) add_ancestor({group_, header.class_id});
        }
        for (std::uint32_t i = 0; i < group_->symbols->count; ++i)
            if (const ob_glbsym_entry& symbol = group_->symbols->entries[i]; !symbol.is_declaration())
                add_symbol(symbol, static_cast<std::uint16_t>(i + 1));
        if (classes_.empty() && declarations_.empty()) return 0;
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

    void add(const class_place& place, const class_inheritance& made) {
        classes_.push_back(made);
        declarations_.push_back({digest_of_kind(session_, place), made.class_id, {}});
    }

    void add_enumeration(const class_place& place, std::uint16_t id) {
        const std::uint16_t items = place.record()->header->item_count;
        add(place, {digest_of_items(place, items), id, 0, 0, static_cast<std::uint16_t>(items + 1)});
    }

    void add_ancestor(const class_place& place) {
        const class_place ancestor = foreign_ancestor(session_, place);
        if (!ancestor) return;
        ancestors_.push_back(ancestor);
        const std::uint16_t slots = ancestor.record()->ext->vtable_count,
                            own = place.record()->ext->vtable_count;
        add(ancestor, {whole_digest(session_, {session_, ancestor}), place.id, slots,
                       static_cast<std::uint16_t>(own > slots ? own - slots : 0), 0});
    }

    void add_type(const class_place& named) {
        class_place type = named;
        if (resolve(session_, type) != 1 || type.group == group_ || is_of_system(type)) return;
        if (is_enumeration(type)) return add_enumeration(type, named.id);
        if (!has_tables(type)) return;
        const ancestry whole(session_, type);
        add(type, {digest_of_type(whole, whole_digest(session_, whole)), named.id,
                   type.record()->ext->vtable_count, 0, static_cast<std::uint16_t>(whole.field_count() + 1)});
    }

    void add_symbol(const ob_glbsym_entry& symbol, std::uint16_t id) {
        const char16_t* name = group_->pool->text(symbol.name_offset);
        if (symbol.kind() == glbsym_class) return add_class(name, id);
        const ob_glbsym_entry found = find_symbol(session_, symbol, name);
        const std::uint64_t digest =
            found.group_id == group_->id ? 0 : digest_of_symbol(session_, found, name);
        if (digest) declarations_.push_back({digest, id, {}});
    }

    void add_class(const char16_t* name, std::uint16_t id) {
        std::uint16_t holder = no_index;
        const ob_class_id found = ob_global_class_search(session_, name, &holder);
        const class_place used{found == no_class ? nullptr : find_group(session_, holder), found};
        if (!used.group || used.group == group_ || is_of_system(used)) return;
        if (is_enumeration(used)) {
            add_enumeration(used, id);
        } else if (has_tables(used) && std::ranges::find(ancestors_, used) == ancestors_.end()) {
            add(used, {whole_digest(session_, {session_, used}), id, used.record()->ext->vtable_count, 0,
                       static_cast<std::uint16_t>(count_fields(used) + 1)});
        }
    }

    COB_THIS* const session_;
    ob_group* const group_;
    std::vector<class_place> ancestors_;
    std::vector<class_inheritance> classes_;
    std::vector<foreign_declaration> declarations_;
};

// The symbols of classes in other libraries that nobody has asked for yet.
std::vector<std::uint32_t> uncompared_symbols(COB_THIS* session, ob_group* group) {
    std::vector<std::uint32_t> found;
    if (!session->runtime_flag || !has_several_libraries(session)) return found;
    for (const class_inheritance* use = inheritances_of(group); use && use->class_id; ++use) {
        if (!use->used_fields || use->is_of_type()) continue;
        const std::uint32_t index = symbol_of(group, *use);
        const ob_glbsym_entry* symbol = linked_symbol(session, group, index);
        if (symbol && !symbol->is_resolved() &&
            is_in_other_library(session, group, group->pool->text(symbol->name_offset)))
            found.push_back(index);
    }
    return found;
}

}  // namespace

std::uint32_t objmgr::write_inheritances(COB_THIS* session, const ob_group* group) {
    return inheritance_writer(session, group).run();
}

bool objmgr::read_inheritances(COB_THIS* session, ob_group* group) {
    entry_reader reader(session);
    const std::uint32_t count = reader.left() / sizeof(class_inheritance);
    if (!count) return true;
    // With an empty one more, for older entries have no declarations.
    auto* const all = static_cast<class_inheritance*>(shr_heap_alloc(
        objmgr::group_heap(), (count + std::size_t{1}) * sizeof(class_inheritance), group->subpool));
    group->extra_blocks = all ? shr_list_create(objmgr::group_heap(), group->subpool) : nullptr;
    if (!group->extra_blocks || !shr_list_append(group->extra_blocks, all)) return false;
    std::memcpy(all, reader.take(count * sizeof(class_inheritance)), count * sizeof(class_inheritance));
    all[count] = {};
    return all[count - 1].class_id == 0;
}

void objmgr::renumber_ancestors(COB_THIS* session, ob_group* group) {
    if (!inheritances_of(group) || !has_several_libraries(session)) return;
    const ob_type_descript* types = group->types->descriptors;
    for (std::uint32_t i = 0; i < types->used; ++i) {
        const ob_class_entry& each = *types->records[i];
        if (!each.header->is_in_use() || !each.ext || !is_group_class(each.ext->ancestor)) continue;
        const class_place ancestor{group, each.ext->ancestor};
        const ob_class_entry* named = ancestor.record();
        if (!named || named->header->kind() != kind_inherited) continue;
        class_place main{group, named->header->inherited_through};
        if (resolve(session, main) == 1 && !are_of_one_library(session, group, main.group->id))
            renumber(session, ancestor, main.group);
    }
}

bool objmgr::fits_ancestors(COB_THIS* session, ob_group* group) {
    if (!has_several_libraries(session)) return true;
    for (const class_inheritance* each = inheritances_of(group); each && each->class_id; ++each) {
        if (each->is_of_type() && each->used_fields && !fits_loaded_type(session, group, *each)) return false;
        if (each->used_fields) continue;
        const class_place place{group, each->class_id};
        const class_place ancestor = place.record() ? foreign_ancestor(session, place) : no_place;
        if (!ancestor || are_of_one_library(session, group, ancestor.group->id)) continue;
        if (fits_ancestor(session, group, *each, ancestor)) continue;
        tell_misfit(session, group, told_name(ancestor));
        return false;
    }
    return true;
}

bool objmgr::fits_symbol(COB_THIS* session, ob_group* group, std::uint32_t symbol,
                         const ob_glbsym_entry& found) {
    if (are_of_one_library(session, group, found.group_id)) return true;
    if (found.kind() == glbsym_class)
        return fits_class(session, group, symbol, {find_group(session, found.group_id), found.symbol_id});
    const foreign_declaration* compiled = declaration_of(group, static_cast<std::uint16_t>(symbol + 1));
    const char16_t* name = group->pool->text(found.name_offset);
    if (!compiled || digest_of_symbol(session, found, name) == compiled->digest) return true;
    tell_misfit(session, group, name);
    return false;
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

std::u16string objmgr::library_fault(COB_THIS* session) {
    misfit* const found = session->attached ? session->attached->find<misfit>() : nullptr;
    if (found && !found->text.empty()) return found->told = std::exchange(found->text, {});
    return session->group_loader ? session->group_loader->library_fault() : std::u16string();
}

std::u16string objmgr::missing_class(COB_THIS* session, std::u16string name) {
    std::u16string fault = library_fault(session);
    // An error that comes behind another one takes its place, with the reason.
    if (const misfit* last = session->attached ? session->attached->find<misfit>() : nullptr;
        last && fault.empty() && session->pending_exception)
        fault = last->told;
    return fault.empty() ? name : name + u": " + fault;
}
