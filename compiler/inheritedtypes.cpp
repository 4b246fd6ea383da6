#include "inheritedtypes.h"

#include "systemtypes/base.h"

namespace quillon {

namespace {

// Declares the type in this entry under the name that it has in its own group, unless the name is taken here.
void name_type(unit& unit, const source_entry& entry, ob_group* group, ob_class_id type) {
    COB_THIS* session = unit.session;
    const ob_lookup_entry* named = is_group_class(type) ? group->type_entry(type) : nullptr;
    if (!named) return;
    const name* word = unit.names.find(group->types->type_names.name(*named));
    if (ob_type_reference(session, unit.group, word->c_str()) != no_class) return;
    if (ob_class_indirect(session, &group, &type) != 1 || !is_group_class(type) ||
        type == ob_type_reference(session, group, group->name()))
        return;
    if (auto own = std::ranges::find(entry.types, word, &type_declaration::word); own != entry.types.end()) {
        // The ancestor creates its parts by name, so no other type may have the name.
        if (ob_get_nested_class(session, group, type) != no_class && own->ancestor.word != word)
            unit.errors.add(own->line, message::other_part, {word->text});
        return;
    }
    std::uint32_t status;
    const std::u16string home(entry_of(group));
    ob_class_id main = ob_get_local_class(session, unit.group, home.c_str(), as_type, &status);
    if (main != no_class)
        ob_inherited_type_declare(session, unit.group, word->c_str(), as_type, type, main, &status);
}

// True for parts and structures. Any other class is the entry's own: a descendant may use its name for
// another.
bool is_known_to_descendants(unit& unit, ob_group* group, const ob_class_entry& type) {
    ob_group* holder = group;
    return type.ext && (type.ext->outer_class != no_class ||
                        ob_get_ancestor_system_class(unit.session, &holder, type.header->class_id) ==
                            system_type::structure::id);
}

// Names the parts (such as the controls of a window) and structures of the ancestor's entry. Call this before
// the types of its fields are named. If the ancestor only extends a part of its own ancestor, the part's
// field still has the older type, and that type must not get the name.
void name_nested_classes(unit& unit, const source_entry& entry, ob_group* group) {
    const ob_class_id main = ob_type_reference(unit.session, group, group->name());
    for (const ob_class_entry* type : *group->types->descriptors) {
        const ob_class_id id = type->header->class_id;
        if (id != main && type->header->is_in_use() && type->header->kind() == kind_class &&
            is_known_to_descendants(unit, group, *type))
            name_type(unit, entry, group, id);
    }
}

}  // namespace

void name_inherited_types(unit& unit, const source_entry& entry, ob_class_id ancestor) {
    ob_group* group = unit.group;
    while (is_group_class(ancestor)) {
        const ob_class_entry* record = ob_get_class_entry(unit.session, &group, ancestor);
        if (!record || !record->ext || group == unit.group) return;
        name_nested_classes(unit, entry, group);
        for (std::uint32_t i = 0; const ob_lookup_entry* field = record->fields.entry(i); ++i)
            if (field->is_declared()) name_type(unit, entry, group, field->value.type);
        ancestor = record->ext->ancestor;
    }
}

}  // namespace quillon
