// Creates objects for the place that they are stored in.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/classes.h"
#include "objmgr/libraryfault.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/variables.h"
#include "values/assign.h"

namespace {

OB_OBJECT* create_at(COB_THIS* session, ot_refpak* packet, ob_group* group, ob_class_id class_id,
                     OB_OBJECT* parent) {
    OB_OBJECT* object = nullptr;
    // Nothing has been stored yet, so the place that the packet refers to keeps its old value.
    if (OB_OBJECT_LOCAL::create(session, group, class_id, parent, &object) < 0 || !object) return nullptr;
    // Classes of different builds only meet in development.
    bool valid = !session->runtime_flag || !session->development_env ||
                 ob_validate_class_reference(session, group, class_id);
    // The assignment can turn the object down, for instance for its class. Then nothing refers to
    // the new object, and it is destroyed below.
    if (valid && ot_assign_ref_obinst(session, packet, object, 0, class_id) == 1) return object;
    objmgr::destroy_unused(session, object);
    return nullptr;
}

}  // namespace

// The class comes from the packet, that is, from what the place was declared as.
OB_OBJECT* ot_create_obinst_at_lval(COB_THIS* session, ot_refpak** packet, std::uint32_t, OB_OBJECT* parent) {
    ob_group* group = find_group(session, (*packet)->class_group);
    return create_at(session, *packet, group, (*packet)->type, parent);
}

OB_OBJECT* ot_create_obinst_with_name(COB_THIS* session, ot_refpak** packet, std::uint32_t,
                                      const char16_t* class_name, OB_OBJECT* parent) {
    ob_group* group = find_group(session, (*packet)->class_group);
    // The name is looked up first in the group that the packet's class belongs to, and only then
    // among all classes.
    ob_class_id class_id = ob_type_reference(session, group, class_name);
    if (class_id == no_class) {
        // Uses the class's own group: a new entry in the current group could move tables of running code.
        std::uint16_t class_group = no_index;
        class_id = ob_global_class_search(session, class_name, &class_group);
        group = find_group(session, class_group);
    }
    // Here group and class_id belong together: both come from the packet's group or both from the
    // global search. An id paired with another group would mean a different class.
    if (class_id != no_class) return create_at(session, *packet, group, class_id, parent);
    rt_formatted_error(session, error::unknown_type, objmgr::missing_class(session, class_name).c_str());
    return nullptr;
}

ob_flag ot_assign_global_var_obinst(COB_THIS* session, const char16_t* name, OB_OBJECT* object) {
    // A name without a variable gives 0, and the object is then left to the caller. A null object
    // is stored as a null value.
    value_record* variable = ob_get_global_var_data(session, name);
    if (!variable) return 0;
    ot_assign_lvalue_obinst(session, variable, object, object == nullptr);
    return 1;
}
