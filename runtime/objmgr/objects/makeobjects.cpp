// Making objects, for the engine and for native callers.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "groups/foundclasses.h"
#include "groups/sessiongroups.h"
#include "objectparts.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/libraryfault.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/localsession.h"
#include "objmgr/tracecategories.h"
#include "objmgr/usualglobals.h"
#include "values/assign.h"
#include "values/dynamiccalls.h"

namespace {

constexpr ob_status unknown_class = status::no_vtable_entry;
constexpr ob_status is_enumeration = status::code(0x80040C4B);
constexpr ob_status is_autoinstantiated = status::code(0x80040C4C);
constexpr ob_status not_made = status::code(0x80040C4D);

// Finds the class that the name means inside the context's class, else anywhere in the libraries.
ob_class_id find_class(COB_THIS* session, OB_OBJECT* context, const char16_t* name, ob_group** group) {
    ob_class_id found = no_class;
    if (context) {
        ob_group* from;
        auto class_id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, context, &from));
        ot_find_new_class(session, from, class_id, name, group, &found);
    }
    if (found != no_class) return ob_class_indirect(session, group, &found) == 1 ? found : no_class;
    std::uint16_t group_id = no_index;
    found = ob_global_class_search(session, name, &group_id);
    *group = found == no_class ? nullptr : find_group(session, group_id);
    return found;
}

ob_status check_class(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    if (class_id == no_class || !group) return unknown_class;
    if (ob_is_type_enum(session, group, class_id)) return is_enumeration;
    const ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    return record && record->header->is_autoinstantiated() ? is_autoinstantiated : status::ok;
}

// Returns the place in the cache for a name that objects of the context's class use. Null when names are not
// cached: outside a run, or without a context.
ob_found_classes::meaning* meaning_of(COB_THIS* session, OB_OBJECT* context, const char16_t* name) {
    const OB_RUNTIME_CLASS* asking = context ? ob_get_obinst_record(context) : nullptr;
    if (!asking || !session->runtime_flag) return nullptr;
    ob_found_classes*& found = session->groups->found_classes;
    if (!found) found = new ob_found_classes;
    return &found->meaning_of(class_handle(asking->group->id, asking->class_id), name);
}

// Finds the class that a script has named for a new object.
ob_status choose_class(COB_THIS* session, OB_OBJECT* context, const char16_t* name, ob_group** group,
                       ob_class_id* class_id) {
    if (const ob_found_classes::meaning* known = meaning_of(session, context, name); known && known->found) {
        *class_id = class_of(known->found);
        if ((*group = find_group(session, group_of(known->found)))) return status::ok;
    }
    *class_id = find_class(session, context, name, group);
    const ob_status fault = check_class(session, *group, *class_id);
    if (fault < 0) return fault;
    // Looked up again, since loading groups may have cleared the cache.
    if (ob_found_classes::meaning* place = meaning_of(session, context, name))
        place->found = class_handle((*group)->id, *class_id);
    return status::ok;
}

void tell_missing(COB_THIS* session, std::u16string name) {
    rt_formatted_error(session, error::no_such_type, objmgr::missing_class(session, std::move(name)).c_str());
}

void make_object(COB_THIS* session, ob_group* group, value_record& value) {
    OB_OBJECT* object;
    if (value.bits || OB_OBJECT_LOCAL::create(session, group, value.type, nullptr, &object) < 0) return;
    value.set_pointer(object);
    value.flags &= ~value_flag::null;
    ob_add_reference_entry(object, &value, 1);
}

}  // namespace

OB_OBJECT* ob_create_obinst(COB_THIS* session, ob_class_hndl handle) {
    OB_OBJECT* object;
    ob_group* group = find_group(session, group_of(handle));
    return OB_OBJECT_LOCAL::create(session, group, class_of(handle), nullptr, &object) < 0 ? nullptr : object;
}

std::uint32_t ob_create_object(COB_THIS* session, value_record* result, ob_group* group,
                               ob_class_id class_id) {
    ob_group* const asking = group;
    const ob_class_id wanted = class_id;
    std::uint32_t resolved = ob_class_indirect(session, &group, &class_id);
    if (resolved != 1) {
        const char16_t* name =
            session->pending_exception ? nullptr : ot_get_class_name(session, asking, wanted);
        if (name) tell_missing(session, name);
        return resolved;
    }
    OB_OBJECT* object;
    const ob_status done = OB_OBJECT_LOCAL::create(session, group, class_id, nullptr, &object);
    if (done == status::out_of_memory) rt_error(session, error::out_of_memory);
    if (done < 0) return 0;
    objmgr::put_object(result, object, class_id);
    return 1;
}

ob_status ob_create_object_using(COB_THIS* session, value_record* result, OB_OBJECT* context,
                                 const char16_t* class_name) {
    ob_group* group = nullptr;
    ob_class_id class_id;
    OB_OBJECT* object = nullptr;
    ob_status done = choose_class(session, context, class_name, &group, &class_id);
    if (done >= 0) {
        done = OB_OBJECT_LOCAL::create(session, group, class_id, nullptr, &object);
        if (done < 0 && done != status::out_of_memory) done = not_made;
    }
    if (done == status::out_of_memory) {
        rt_error(session, error::out_of_memory);
    } else if (done == unknown_class) {
        tell_missing(session, class_name);
    } else if (done < 0) {
        rt_formatted_error(session, done == is_autoinstantiated ? error::makes_itself : error::no_such_type,
                           class_name);
    }
    objmgr::put_object(result, object, class_id);
    return done;
}

ob_flag ob_instantiate_system_object(COB_THIS* session, ob_class_id class_id, OB_OBJECT** object) {
    return OB_OBJECT_LOCAL::create(session, session->system_typedef_group, class_id, nullptr, object) >= 0;
}

ob_flag ob_instantiate_child_object(COB_THIS* session, OB_OBJECT* parent, ob_class_id class_id,
                                    std::uint32_t field, OB_OBJECT** object) {
    if (!ob_instantiate_system_object(session, class_id, object)) return 0;
    if (ob_set_obinst_field(session, parent, field, *object)) return 1;
    (*object)->end_unheld(1);
    *object = nullptr;
    return 0;
}

ob_status ob_runtime_class_create_instance(OB_RUNTIME_CLASS* runtime_class, OB_ILOCAL_SESSION* session,
                                           OB_OBJECT** object) {
    return OB_OBJECT_LOCAL::create(session->getObThis(), runtime_class->group, runtime_class->class_id,
                                   nullptr, object);
}

OB_OBJECT* ob_copy_rtinst(COB_THIS* session, OB_OBJECT* object) {
    if (!object || object->holder_count() == 0) return object;
    OB_OBJECT* copy;
    if (static_cast<OB_OBJECT_SYSTEM*>(object)->clone(&copy) < 0)
        copy = nullptr;
    else if (!copy)
        rt_error(session, error::out_of_memory);
    trace_line(session, trace::classes,
               "In ob_copy_rtinst, Class:     %s\n%I                 From Obinst id: %#08lX\n%I              "
               "     To "
               "Obinst id: %#08lX\n",
               objmgr::class_name_of(object), trace_address(object), trace_address(copy));
    return copy;
}

void objmgr::make_global_objects(COB_THIS* session, ob_group* group) {
    ob_looksym* variables = session->group_table[group->id].shared_variables;
    if (!variables) return;
    for (const usual_global& each : usual_globals) {
        ob_lookup_entry* entry = variables->entry(ob_looksym_reference(session, variables, each.name.data()));
        if (entry && holds_object(entry->value)) make_object(session, group, entry->value);
    }
}

ob_flag ob_destroy_obinst(COB_THIS* session, OB_OBJECT* object) {
    return !object || ob_destroy_rtinst(session, object);
}

ob_flag ob_destroy_rtinst(COB_THIS*, OB_OBJECT* object) { return object->destroy(0, 0) >= 0; }
