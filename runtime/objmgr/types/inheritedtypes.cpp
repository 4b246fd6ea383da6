// What a class gets with its ancestor: the types that the ancestor's fields have, and its structures.
//
// A type nested in a class of another group is known here as OUTER`NAME, an inherited type. Where the
// descendant's group has no type of that name yet, it gets one of its own that descends from the inherited
// one. A descendant may then extend it without changing its ancestor.

#include "classplace.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "objmgr/prototypes.h"
#include "objmgr/tracecategories.h"
#include "systemtypes/base.h"
#include "tables/create.h"

using namespace objmgr;

namespace {

constexpr std::uint32_t type_not_found = 2;
constexpr ob_class_id structure_class = system_type::structure::id;
constexpr std::uint16_t level_type = 2;  // referred to as a type, not as an ancestor

// Makes types of an ancestor available to one class.
class type_heir {
  public:
    type_heir(COB_THIS* session, const class_place& heir, const class_place& ancestor)
        : session_(session), heir_(heir), ancestor_(ancestor), primary_(primary_of(session, heir)) {}

    std::uint32_t inherit(std::uint16_t type) {
        class_place place{is_system_class(type) ? session_->system_typedef_group : ancestor_.group, type};
        const char16_t* name = place.name();
        if (!name) return type_not_found;
        if (is_system_class(type) || ob_is_class_indirect(session_, place.group, type)) {
            std::uint32_t status;
            bool found = ob_get_local_class(session_, heir_.group, name, level_type, &status) != no_class;
            return found ? 0 : type_not_found;
        }
        if (resolve(session_, place) != 1) return type_not_found;
        trace_line(session_, trace::search, "Processing inherited field type: %s", name);
        return inherit_nested(place, name);
    }

  private:
    std::uint32_t inherit_nested(const class_place& type, const char16_t* name) {
        class_place type_primary = primary_of(session_, type);
        std::uint32_t status = 0;
        if (heir_ != primary_ && !ob_is_an_ancestor(session_, primary_.group, primary_.id, type_primary.group,
                                                    type_primary.id, &status))
            return refer_to(type_primary, name);
        if (ob_type_reference(session_, heir_.group, name) != no_class) return 0;
        if (is_foreign_structure(type) && !shr_text_same_name(name, type_primary.name()))
            return refer_to(type_primary, name);
        class_place ancestor_primary = primary_of(session_, ancestor_);
        const char16_t* outer =
            ob_get_full_qualified_typename(session_, ancestor_primary.group->id, ancestor_primary.id);
        if (!outer) return type_not_found;
        std::uint32_t error = 0;
        ob_declare_actual_inherited_class(session_, heir_.group, outer, name, primary_.id, &error);
        return error;
    }

    std::uint32_t refer_to(const class_place& primary, const char16_t* name) {
        const char16_t* outer = ob_get_full_qualified_typename(session_, primary.group->id, primary.id);
        if (!outer) return type_not_found;
        std::uint32_t status = 0;
        ob_decl_indirect_sec_class(session_, heir_.group, outer, name, &status);
        return status;
    }

    bool is_foreign_structure(const class_place& type) const {
        std::uint32_t status = 0;
        return is_class_type(primary_.id) && primary_ && type.group != heir_.group &&
               ob_is_an_ancestor(session_, type.group, type.id, session_->system_typedef_group,
                                 structure_class, &status);
    }

    COB_THIS* session_;
    class_place heir_, ancestor_, primary_;
};

}  // namespace

std::uint32_t ob_type_declare_vtab(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                   ob_class_id ancestor, std::uint32_t* error) {
    class_place place{group, class_id};
    std::uint32_t built = ob_build_proto_vtable(session, group, place.record());
    if (ancestor == no_class) return built;
    *error = ob_set_inherited_field_types(session, group, class_id, ancestor);
    if (*error == 0) *error = ob_set_inherited_struct_types(session, group, class_id, ancestor);
    return *error;
}

std::uint32_t ob_set_inherited_field_types(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                           ob_class_id ancestor) {
    shr::trace_scope trace(session->trace, trace::search, "ob_set_inherited_field_types");
    class_place from{group, ancestor};
    if (resolve(session, from) != 1) return type_not_found;
    type_heir heir(session, {group, class_id}, from);
    std::uint32_t error = 0;
    for (const ob_field_info& field : fields_of(session, from.group, from.id, false))
        if (is_class_type(field.initial.type) && error == 0) error = heir.inherit(field.initial.type);
    return error;
}

std::uint32_t ob_set_inherited_struct_types(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                            ob_class_id ancestor) {
    shr::trace_scope trace(session->trace, trace::search, "ob_set_inherited_struct_types");
    class_place from{group, ancestor};
    if (resolve(session, from) != 1) return type_not_found;
    std::uint32_t count = 0;
    shr::heap_owner structures(session->heap,
                               ob_get_classes_within_group(session, from.group->id, structure_class, &count));
    type_heir heir(session, {group, class_id}, from);
    std::uint32_t error = 0;
    for (std::uint32_t i = 0; i < count && error == 0; ++i)
        error = heir.inherit(structures.get()[i].class_id);
    return error;
}

std::uint32_t ob_set_inherited_type_by_name(COB_THIS* session, const char16_t* name, ob_group* group,
                                            ob_class_id class_id) {
    shr::trace_scope trace(session->trace, trace::search, "ob_set_inherited_type_by_name");
    class_place place{group, class_id};
    if (resolve(session, place) != 1) return type_not_found;
    class_place ancestor = ancestor_of(session, place);
    ob_class_id type = ob_type_reference(session, ancestor.group, name);
    return type == no_class ? 0 : type_heir(session, place, ancestor).inherit(type);
}

ob_class_id ob_declare_actual_inherited_class(COB_THIS* session, ob_group* group, const char16_t* ancestor,
                                              const char16_t* name, ob_class_id outer, std::uint32_t* error) {
    trace_line(session, trace::search, "Declaring actual inherited class \"%s\" in group %s", name,
               group->name());
    ob_class_id inherited = ob_decl_indirect_sec_class(session, group, ancestor, name, error);
    if (inherited == no_class && *error == 0) *error = type_not_found;
    if (*error) return no_class;
    constexpr std::uint16_t kind_bits = 2;
    ob_class_id made =
        ob_type_declare(session, group, name, kind_bits, kind_class, inherited, outer, 0, error);
    if (made == no_class) return no_class;
    class_place{group, made}.record()->header->flags &= ~ob_type_header::source_text;
    *error = ob_build_instance_image(session, group, made);
    return made;
}
