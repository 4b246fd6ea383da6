#include "digests.h"

#include <algorithm>
#include <span>

#include "groups.h"
#include "objmgr/elements.h"
#include "objmgr/fields.h"

namespace objmgr {

namespace {

class digest {
  public:
    // Adds only the last part of the type's name, since one type is known under several names that end alike.
    void add_type(COB_THIS* session, ob_group* group, std::uint16_t type) {
        const char16_t* name = ot_get_class_name(session, group, type);
        const std::u16string_view word = name ? name : u"";
        add(word.substr(word.find_last_of(u"`:") + 1));
    }
    void add(std::u16string_view word) { add(name_hash()(word)); }
    void add(std::uint64_t number) { value = (value ^ number) * 0x9E3779B97F4A7C15 + (value >> 29); }

    std::uint64_t value = 1;
};

// Adds one member after the other to the digests.
struct digest_writer {
    void add_bounds(const ob_arraydef* declared) {
        if (!declared || !declared->kind()) return bounds.add(std::uint64_t{0});
        bounds.add(declared->dimensions());
        for (unsigned i = 0; i < declared->dimensions(); ++i) {
            bounds.add(static_cast<std::uint32_t>(declared->bounds[i].lower));
            bounds.add(static_cast<std::uint32_t>(declared->bounds[i].upper));
        }
    }

    void add_prototype(COB_THIS* session, ob_group* group, const ob_prototype& prototype) {
        members.add(plain_name(group, prototype));
        members.add(prototype.is_event() | (prototype.flags & ob_prototype::returns_array) << 1);
        members.add_type(session, group, prototype.return_type);
        for (const ob_prototype_argument& each :
             std::span(arguments_of(group, prototype), prototype.argument_count())) {
            members.add_type(session, group, each.type);
            members.add(each.flags);
            if (each.is_array()) add_bounds(bounds_of(group, each));
        }
    }

    void add_variable(COB_THIS* session, ob_group* group, const ob_looksym& table,
                      const ob_lookup_entry& variable) {
        members.add(variable.value.is_array());
        members.add_type(session, group, variable.value.type);
        if (variable.value.is_array())
            add_bounds(variable.data_offset == no_offset
                           ? nullptr
                           : reinterpret_cast<const ob_arraydef*>(table.pool->item(variable.data_offset)));
    }

    digests written() const {
        return {members.value, kind.value, static_cast<std::uint32_t>(bounds.value >> 32) | 1};
    }

    digest members, kind, bounds;
};

std::span<const ob_enum_item> items_of(const class_place& enumeration) {
    const ob_class_entry& record = *enumeration.record();
    return {record.enum_items, record.header->item_count};
}

void add_item(digest& all, const class_place& enumeration, const ob_enum_item& item) {
    all.add(enumeration.group->types->enum_item_names.pool->text(item.name_offset));
    all.add(static_cast<std::uint64_t>(item.value));
}

// Returns the decimal places of a variable + 1, because compiled code rounds to them; 0 for other types.
std::uint64_t places_of(const value_record& declared) {
    return declared.type == type_decimal ? declared.detail() + 1 : 0;
}

std::vector<const ob_lookup_entry*> numbered_fields(const class_place& place) {
    std::vector<const ob_lookup_entry*> found;
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = place.record()->fields.entry(i); ++i)
        if (entry->is_declared() && !(entry->attributes & field_attribute::unnumbered))
            found.push_back(entry);
    return found;
}

void add_kind(digest& all, const class_place& place) {
    const ob_type_header& header = *place.record()->header;
    all.add(header.kind());
    all.add(header.is_autoinstantiated());
}

}  // namespace

ancestry::ancestry(COB_THIS* session, const class_place& place) : line{place} {
    const class_place end = find_ancestor(session, place, [this](const class_place& each) {
        const bool is_end = is_of_system(each) || !has_tables(each);
        if (!is_end) line.push_back(each);
        return is_end;
    });
    first_slot = has_tables(end) ? end.record()->ext->vtable_count : 0;
    system_class = end.id;
}

std::size_t ancestry::field_count() const {
    std::size_t count = 0;
    for (const class_place& each : line) count += count_fields(each);
    return count;
}

class_place foreign_ancestor(COB_THIS* session, const class_place& place) {
    const class_place found = find_ancestor(
        session, place, [&place](const class_place& each) { return each.group != place.group; });
    return !is_of_system(found) && has_tables(found) ? found : no_place;
}

std::size_t count_fields(const class_place& place) { return numbered_fields(place).size(); }

digests digests_of(COB_THIS* session, const ancestry& ancestry, std::uint32_t slots, std::size_t fields) {
    std::uint32_t slot = ancestry.first_slot;
    digest_writer all;
    add_kind(all.kind, ancestry.line.front());
    all.kind.add(ancestry.system_class);
    for (auto at = ancestry.line.rbegin(); at != ancestry.line.rend(); ++at) {
        const class_place& each = *at;
        const std::uint32_t own_end = std::min<std::uint32_t>(each.record()->ext->vtable_count, slots);
        for (; slot < own_end; ++slot)
            if (const slot_routine routine = routine_at(session, each, static_cast<std::uint16_t>(slot)))
                all.add_prototype(session, routine.place.group, routine.prototype());
        for (const ob_lookup_entry* field : numbered_fields(each)) {
            if (!fields || !fields--) break;
            all.members.add(each.record()->fields.name(*field));
            all.add_variable(session, each.group, each.record()->fields, *field);
            all.kind.add(places_of(field->value));
        }
    }
    return all.written();
}

std::uint64_t digest_of_type(const ancestry& type, std::uint64_t members) {
    digest all;
    all.add(type.system_class);
    all.add(members);
    return all.value;
}

digests digests_of_items(const class_place& enumeration, std::uint16_t count) {
    digest_writer all;
    for (const ob_enum_item& each : items_of(enumeration))
        if (each.value < count) add_item(all.members, enumeration, each);
    add_kind(all.kind, enumeration);
    std::vector<ob_enum_item> items(items_of(enumeration).begin(), items_of(enumeration).end());
    std::ranges::sort(items, {}, &ob_enum_item::value);
    if (items.size() > count) items.resize(count);
    for (const ob_enum_item& each : items) add_item(all.kind, enumeration, each);
    return all.written();
}

digests digests_of_symbol(COB_THIS* session, const ob_glbsym_entry& found, const char16_t* name) {
    ob_group* const group = find_group(session, found.group_id);
    if (!group) return {};
    digest_writer all;
    if (found.kind() == glbsym_variable) {
        const ob_lookup_entry* variable = group->shared_variables.entry(found.symbol_id);
        if (!variable) return {};
        all.add_variable(session, group, group->shared_variables, *variable);
        all.members.add(places_of(variable->value));
        all.members.add(variable->attributes & field_attribute::constant);
        return all.written();
    }
    const class_place holder{group, found.type};
    if (!has_tables(holder)) return {};
    name = without_namespace(name).data();
    for (const ob_prototype& each :
         std::span(holder.record()->prototypes, holder.record()->ext->prototype_count))
        if (!each.is_event() && same_name(plain_name(group, each), name))
            all.add_prototype(session, group, each);
    return all.written();
}

}  // namespace objmgr
