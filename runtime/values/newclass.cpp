// Finds the class to instantiate when a script names it at run time.
//
// The name may mean a class that is nested in the window or object where it is used, and declared by an
// ancestor of that. Then the group gets a class of its own that inherits the ancestor's.
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "values/dynamiccalls.h"

namespace {

struct outer_class {
    ob_group* group;
    ob_class_id id;

    const char16_t* name(COB_THIS* session) const {
        return ob_class_name(session, class_handle(group->id, id));
    }
};

outer_class outermost(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    outer_class found{group, class_id};
    found.id = ob_get_primary_class(session, &found.group, class_id);
    return found;
}

// Finds a nested class by name in another nested class or its nearest ancestor that has one. The ancestor may
// lie in another group, when a window extends a part that it has inherited.
ob_class_hndl find_nested(COB_THIS* session, ob_class_hndl within, const char16_t* name) {
    constexpr unsigned own = 0;
    for (std::uint32_t level = 0; level < deepest_ancestry && is_group_class(class_of(within)); ++level) {
        ob_group* const holder = find_group(session, group_of(within));
        const ob_class_id part = holder ? ob_type_reference(session, holder, name) : no_class;
        if (part != no_class && holder->type_entry(part)->reference_kind() == own &&
            ob_get_nested_class(session, holder, part) == class_of(within))
            return class_handle(holder->id, part);
        within = ob_get_parent_class(session, within);
    }
    return no_class_handle;
}

// Returns the group's class that inherits the nested one, and declares it if need be; no_class for none.
ob_class_id inherit(COB_THIS* session, ob_group* group, const outer_class& primary, const char16_t* name) {
    trace_line(session, trace::search, "Search for secondary class: %s \n", name);
    ob_group* holder = primary.group;
    ob_class_id found = ob_type_reference_in_ancestry(session, &holder, primary.id, name);
    if (found == no_class) {
        trace_line(session, trace::always, "Class being instantiated no longer exists: %s\n", name);
        return no_class;
    }
    if (holder == group) return found;
    // The ancestor only refers to such a class, and has none to inherit.
    if (ob_is_class_indirect(session, holder, found)) return no_class;
    outer_class its_primary = outermost(session, holder, found);
    const char16_t* ancestor = its_primary.name(session);
    trace_line(session, trace::search, "Promote ancestor sec class to current class: %s prim: %s\n", name,
               ancestor);
    std::uint32_t error = 0;
    return ob_declare_actual_inherited_class(session, group, ancestor, name, primary.id, &error);
}

}  // namespace

std::uint32_t ot_find_new_class(COB_THIS* session, ob_group* group, std::uint16_t class_id,
                                const char16_t* name, ob_group** found_group, std::uint16_t* found) {
    shr::trace_scope trace(session->trace, trace::search, "ot_find_new_class");
    outer_class primary = outermost(session, group, class_id);
    ob_group *searched = group, *above = group;
    bool is_nested = primary.group != group || primary.id != class_id;
    const ob_class_hndl part =
        is_nested ? find_nested(session, class_handle(group->id, class_id), name) : no_class_handle;
    if (part != no_class_handle) {
        *found_group = find_group(session, group_of(part));
        *found = class_of(part);
        return 1;
    }
    if (is_nested &&
        ob_find_sec_class_in_ancestors(session, &above, class_id, primary.group, primary.id) != no_class)
        searched = above;
    *found = ob_type_reference(session, searched, name);
    if (*found == no_class && primary.group && primary.id != no_class)
        *found = inherit(session, searched, primary, name);
    *found_group = searched;
    return 1;
}
