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

void add_prototype(digest& all, COB_THIS* session, ob_group* group, const ob_prototype& prototype) {
    all.add(plain_name(group, prototype));
    all.add(prototype.is_event() | (prototype.flags & ob_prototype::returns_array) << 1);
    all.add_type(session, group, prototype.return_type);
    const ob_prototype_argument* arguments = arguments_of(group, prototype);
    for (unsigned i = 0; i < prototype.argument_count(); ++i) {
        all.add_type(session, group, arguments[i].type);
        all.add(arguments[i].flags);
    }
}

void add_variable(digest& all, COB_THIS* session, ob_group* group, const value_record& declared) {
    all.add(declared.is_array());
    all.add_type(session, group, declared.type);
}

std::span<const ob_enum_item> items_of(const class_place& enumeration) {
    const ob_class_entry& record = *enumeration.record();
    return {record.enum_items, record.header->item_count};
}

void add_item(digest& all, const class_place& enumeration, const ob_enum_item& item) {
    all.add(enumeration.group->types->enum_item_names.pool->text(item.name_offset));
    all.add(static_cast<std::uint64_t>(item.value));
}

// Code rounds what it assigns to a decimal.
std::uint64_t places_of(const value_record& declared) {
    return declared.type == type_decimal ? declared.detail() + 1 : 0;
}

// Only fields with a number count.
std::vector<const ob_lookup_entry*> numbered_fields(const class_place& place) {
    std::vector<const ob_lookup_entry*> found;
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = place.record()->fields.entry(i); ++i)
        if (entry->is_declared() && !(entry->attributes & field_attribute::unnumbered))
            found.push_back(entry);
    return found;
}

void add_fields(digest& all, COB_THIS* session, const class_place& place, std::size_t& left) {
    std::vector<const ob_lookup_entry*> fields = numbered_fields(place);
    if (fields.size() > left) fields.resize(left);
    left -= fields.size();
    for (const ob_lookup_entry* entry : fields) {
        all.add(place.record()->fields.name(*entry));
        add_variable(all, session, place.group, entry->value);
    }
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

std::size_t count_fields(const class_place& place) { return numbered_fields(place).size(); }

std::uint64_t digest_of(COB_THIS* session, const ancestry& ancestry, std::uint32_t slots,
                        std::size_t fields) {
    std::uint32_t slot = ancestry.first_slot;
    digest all;
    for (auto at = ancestry.line.rbegin(); at != ancestry.line.rend(); ++at) {
        const class_place& each = *at;
        const std::uint32_t own_end = std::min<std::uint32_t>(each.record()->ext->vtable_count, slots);
        for (; slot < own_end; ++slot)
            if (const slot_routine routine = routine_at(session, each, static_cast<std::uint16_t>(slot)))
                add_prototype(all, session, routine.place.group, routine.prototype());
        add_fields(all, session, each, fields);
    }
    return all.value;
}

std::uint64_t digest_of_type(const ancestry& type, std::uint64_t members) {
    digest all;
    all.add(type.system_class);
    all.add(members);
    return all.value;
}

std::uint64_t digest_of_items(const class_place& enumeration, std::int32_t end) {
    digest all;
    for (const ob_enum_item& each : items_of(enumeration))
        if (each.value < end) add_item(all, enumeration, each);
    return all.value;
}

std::uint64_t digest_of_kind(COB_THIS* session, const class_place& place, std::size_t fields) {
    const ob_type_header& header = *place.record()->header;
    digest all;
    all.add(header.kind());
    all.add(header.is_autoinstantiated());
    if (is_enumeration(place)) {
        std::vector<ob_enum_item> items(items_of(place).begin(), items_of(place).end());
        std::ranges::sort(items, {}, &ob_enum_item::value);
        for (const ob_enum_item& each : items)
            if (fields && fields--) add_item(all, place, each);
    }
    if (!has_tables(place)) return all.value;
    const ancestry whole(session, place);
    all.add(whole.system_class);
    for (auto each = whole.line.rbegin(); each != whole.line.rend(); ++each)
        for (const ob_lookup_entry* field : numbered_fields(*each))
            if (fields && fields--) all.add(places_of(field->value));
    return all.value;
}

std::uint64_t digest_of_symbol(COB_THIS* session, const ob_glbsym_entry& found, const char16_t* name) {
    ob_group* const group = find_group(session, found.group_id);
    if (!group) return 0;
    digest all;
    if (found.kind() == glbsym_variable) {
        const ob_lookup_entry* variable = group->shared_variables.entry(found.symbol_id);
        if (!variable) return 0;
        add_variable(all, session, group, variable->value);
        all.add(places_of(variable->value));
        all.add(variable->attributes & field_attribute::constant);
        return all.value;
    }
    const class_place holder{group, found.type};
    if (!has_tables(holder)) return 0;
    name = without_namespace(name).data();
    for (const ob_prototype& each :
         std::span(holder.record()->prototypes, holder.record()->ext->prototype_count))
        if (!each.is_event() && same_name(plain_name(group, each), name))
            add_prototype(all, session, group, each);
    return all.value;
}

}  // namespace objmgr
