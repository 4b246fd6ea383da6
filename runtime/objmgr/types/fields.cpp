// Declaring and finding the fields of a class.
//
// The number of a field indexes every instance and the instance image. Inherited fields come first, then the
// class's own in the order of its table. Constants and attributes that functions read and write have no
// number, and what is declared again keeps its ancestor's.
#include "objmgr/fields.h"

#include "fieldlist.h"
#include "objmgr/tracecategories.h"
#include "values/convert.h"

using namespace objmgr;

namespace {

std::uint32_t count_numbered(const ob_looksym& fields, std::uint32_t end) {
    std::uint32_t count = 0;
    for (std::uint32_t i = 0; i < end; ++i) {
        const ob_lookup_entry* entry = fields.entry(i);
        if (!entry) break;
        count += entry->is_declared() && !(entry->attributes & field_attribute::unnumbered);
    }
    return count;
}

// Classes change only while they are developed; elsewhere fields are counted once, for all sessions.
std::uint32_t count_inherited(COB_THIS* session, const class_place& place) {
    std::atomic_ref known(place.record()->field_base);
    constexpr std::uint32_t not_counted = 0xFFFFFFFF;
    std::uint32_t count = session->development_env ? not_counted : known.load(std::memory_order_relaxed);
    if (count != not_counted) return count;
    count = 0;
    find_ancestor(session, place, [&count](const class_place& ancestor) {
        count += count_numbered(ancestor.record()->fields, no_index);
        return false;
    });
    known.store(count, std::memory_order_relaxed);
    return count;
}

ob_index number_of(COB_THIS* session, const class_place& place, ob_index entry) {
    return static_cast<ob_index>(count_inherited(session, place) +
                                 count_numbered(place.record()->fields, entry));
}

// Returns the index of the class's own field of that name, or 65535.
ob_index find_entry(COB_THIS* session, ob_class_entry* record, const char16_t* name) {
    ob_index index = ob_looksym_reference(session, &record->fields, name);
    const ob_lookup_entry* entry = record->fields.entry(index);
    return entry && entry->is_declared() ? index : no_index;
}

struct declared_field {
    class_place place;
    std::uint16_t value_flags;
    std::uint16_t type;
};

bool may_declare_again(COB_THIS* session, const declared_field& field, const class_place& ancestor,
                       const value_record& inherited) {
    bool only_here_variable = field.value_flags & field_flag::instance_variable &&
                              !(inherited.flags & field_flag::instance_variable);
    bool same_shape = !((field.value_flags ^ inherited.flags) & value_flag::array);
    return !only_here_variable && same_shape &&
           ot_types_match(session, ancestor.group, inherited.type, field.place.group, field.type);
}

enum class inheritance { new_field, declared_again, refused };

inheritance look_in_ancestors(COB_THIS* session, const declared_field& field, const char16_t* name) {
    class_place place = field.place;
    for (std::uint32_t level = 0; level < deepest_ancestry; ++level) {
        ob_class_id ancestor_id = place.record()->ext->ancestor;
        if (ancestor_id == no_class) return inheritance::new_field;
        place.id = ancestor_id;
        ob_class_entry* ancestor = resolved_record(session, place);
        if (!ancestor || !ancestor->ext)
            return session->run_mode == mode_minimal ? inheritance::new_field : inheritance::refused;
        if (const ob_lookup_entry* entry = ancestor->fields.entry(find_entry(session, ancestor, name)))
            return may_declare_again(session, field, place, entry->value) ? inheritance::declared_again
                                                                          : inheritance::refused;
    }
    return inheritance::refused;
}

// Returns null when the place has no record that can have fields.
ob_class_entry* record_of_class(COB_THIS* session, class_place& place) {
    ob_class_entry* record = resolved_record(session, place);
    return record && record->ext ? record : nullptr;
}

std::uint32_t situation_of(COB_THIS* session, const class_place& place, class_place from) {
    if (!from.group) return from_anywhere;
    if (resolve(session, from) != 1) return from_elsewhere;
    if (from == place) return from_class;
    if (from.group != place.group) return from_elsewhere;
    return primary_of(session, from) == place ? from_class : from_elsewhere;
}

// Fills the reference for a field that was found, and returns the field's number.
ob_index refer_to(COB_THIS* session, const class_place& place, ob_index index, const ancestor_types& types,
                  ob_field_reference* reference) {
    ob_lookup_entry* entry = place.record()->fields.entry(index);
    bool visible = ob_is_class_member_accessable(session, entry->value.flags >> field_flag::access_shift,
                                                 reference->situation, reference->levels, 0);
    if (!visible) {
        reference->status = field_not_visible;
        return no_index;
    }
    reference->type = types.express(place.group, entry->value.type, &reference->status);
    if (reference->status != field_ok) return no_index;
    reference->is_array = entry->value.is_array();
    reference->attributes = entry->attributes;
    reference->initial = &entry->value;
    reference->entry = index;
    return number_of(session, place, index);
}

}  // namespace

ob_index ob_type_field_decl(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name,
                            std::uint16_t value_flags, std::uint16_t attributes, std::uint16_t type,
                            const ob_arraydef* bounds, std::uint32_t* is_instance_variable,
                            std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_field_decl");
    *status = field_ok;
    *is_instance_variable = 0;
    class_place place{group, class_id};
    ob_class_entry* record = record_of_class(session, place);
    if (!record) {
        *status = field_class_missing;
        return no_index;
    }
    if (const ob_lookup_entry* present = record->fields.entry(find_entry(session, record, name))) {
        *is_instance_variable = (present->value.flags & field_flag::instance_variable) != 0;
        return no_index;
    }
    if (record->ext->ancestor != no_class) {
        class_place type_place{group, type};
        if (is_class_type(type) && resolve(session, type_place) != 1) return no_index;
        inheritance found = look_in_ancestors(session, {place, value_flags, type}, name);
        if (found != inheritance::new_field)
            *is_instance_variable = (value_flags & field_flag::instance_variable) != 0;
        if (found == inheritance::refused) return no_index;
        if (found == inheritance::declared_again) attributes |= field_attribute::redeclared;
    }
    std::uint32_t error = 0;
    ob_index index =
        value_flags & value_flag::array && bounds
            ? ob_array_declare(session, &record->fields, name, value_flags, attributes, type, bounds, &error)
            : ob_var_declare(session, &record->fields, name, value_flags, attributes, type, &error);
    if (index == no_index) *status = field_refused;
    return index;
}

std::uint32_t ob_type_field_add(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                const char16_t* name, std::uint16_t type) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_field_add");
    std::uint16_t flags = ot_flags_for_type(session, class_handle(group->id, type)) | value_flag::declared;
    std::uint32_t is_instance_variable, status;
    ob_type_field_decl(session, group, class_id, name, flags, 0, type, nullptr, &is_instance_variable,
                       &status);
    return status;
}

ob_index ob_type_field_search(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name,
                              std::uint16_t* type, std::uint16_t* field) {
    class_place place{group, class_id};
    ob_class_entry* record = record_of_class(session, place);
    ob_index index = record ? find_entry(session, record, name) : no_index;
    if (index == no_index) return no_index;
    const ob_lookup_entry* entry = record->fields.entry(index);
    if (entry->attributes & field_attribute::redeclared) return no_index;
    *type = entry->value.type;
    *field = number_of(session, place, index);
    return index;
}

ob_index ob_type_field_ref(COB_THIS* session, ob_group** group, ob_class_id* class_id, const char16_t* name,
                           ob_group* from_group, ob_class_id from_class, ob_field_reference* reference) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_field_ref");
    *reference = {};
    class_place place{*group, *class_id};
    if (!record_of_class(session, place)) {
        reference->status = field_class_missing;
        return no_index;
    }
    reference->situation = situation_of(session, place, {from_group, from_class});
    ancestor_types types(session, place);
    for (; reference->levels < deepest_ancestry; ++reference->levels) {
        ob_class_entry* record = place.record();
        ob_index index = find_entry(session, record, name);
        const ob_lookup_entry* entry = record->fields.entry(index);
        if (entry && !(entry->attributes & field_attribute::redeclared)) {
            ob_index number = refer_to(session, place, index, types, reference);
            if (number == no_index) return no_index;
            *group = place.group;
            *class_id = place.id;
            return number;
        }
        if (record->ext->ancestor == no_class) return no_index;
        class_place ancestor{place.group, record->ext->ancestor};
        if (!record_of_class(session, ancestor)) break;
        types.climb(place, ancestor);
        place = ancestor;
    }
    reference->status = field_class_missing;
    return no_index;
}

void ob_type_field_delete(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_field_delete");
    class_place place{group, class_id};
    ob_class_entry* record = record_of_class(session, place);
    ob_index index = record ? find_entry(session, record, name) : no_index;
    if (index != no_index) ob_looksym_delete(session, &record->fields, index);
}

ob_flag ob_type_field_rename(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name,
                             const char16_t* new_name) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_field_rename");
    class_place place{group, class_id};
    ob_class_entry* record = record_of_class(session, place);
    ob_index index = record ? find_entry(session, record, name) : no_index;
    return index != no_index && ob_looksym_rename(session, &record->fields, index, new_name) == looksym_ok;
}

ob_flag ob_is_class_member_accessable(COB_THIS*, std::uint32_t access, std::uint32_t situation,
                                      std::uint32_t levels, std::uint32_t permission) {
    if (situation == from_anywhere || access == access_public) return 1;
    if (situation == from_elsewhere) return 0;
    if (situation == from_class && levels == 0) return 1;
    return access == access_protected || (access == access_system && permission);
}

void ob_type_field_clear_instvars(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    ob_looksym* fields = ob_get_field_symtab(session, group, class_id);
    if (!fields) return;
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = fields->entry(i); ++i)
        if (entry->is_declared() && entry->value.flags & field_flag::instance_variable)
            ob_looksym_delete(session, fields, static_cast<ob_index>(i));
}

ob_looksym* ob_get_field_symtab(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    class_place place{group, class_id};
    ob_class_entry* record = record_of_class(session, place);
    return record ? &record->fields : nullptr;
}
