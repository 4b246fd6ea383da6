// Queries about objects and their classes.
#include "objectparts.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "systemtypes/base.h"
#include "values/convert.h"

namespace {

constexpr std::uint16_t structure_class = system_type::structure::id;
constexpr std::uint16_t group_marked = 0x0002;

bool is_structure(COB_THIS* session, OB_OBJECT* object) {
    return ob_get_obinst_system_class(session, object) == structure_class;
}

}  // namespace

std::uint32_t ob_object_reference_count(COB_THIS*, OB_OBJECT* object) { return object->holder_count(); }

OB_OBJECT* ob_get_primary_rtinst(COB_THIS* session, OB_OBJECT* object) {
    while (OB_OBJECT* parent = ob_get_parent_obinst(session, object)) object = parent;
    return object;
}

void objmgr::tell_life(activity kind, moment when, OB_OBJECT* object) {
    if (!is_told(object->session, kind)) return;
    const OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(object);
    _ob_trace_event(object->session, kind, when, class_handle(its_class->group->id, its_class->class_id),
                    object);
}

OB_RUNTIME_CLASS* ob_get_obinst_record(OB_OBJECT* object) {
    OB_RUNTIME_CLASS* runtime_class = object->runtime_class;
    if (!runtime_class) object->getInstanceRecord(&runtime_class);
    return runtime_class;
}

std::uint32_t ob_get_obinst_class_id(COB_THIS*, OB_OBJECT* object, ob_group** group) {
    const OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object);
    if (group) *group = runtime_class ? runtime_class->group : nullptr;
    return runtime_class ? runtime_class->class_id | std::uint32_t{runtime_class->depth} << 16 : no_class;
}

ob_flag ob_is_rtinst_autoinstantiate(COB_THIS*, OB_OBJECT* object) {
    const OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object);
    return runtime_class && runtime_class->record->header->is_autoinstantiated();
}

ob_flag ob_object_compare(COB_THIS* session, OB_OBJECT* a, OB_OBJECT* b) {
    if (a == b) return 1;
    std::uint32_t null;
    return a && b && is_structure(session, a) && is_structure(session, b)
               ? ot_is_struct_eq(session, a, b, &null)
               : 0;
}

ob_flag obIsClassAutoinstantiate(COB_THIS* session, ob_class_hndl handle) {
    ob_class_id class_id = class_of(handle);
    if (!is_system_class(class_id) && !is_group_class(class_id)) return 0;
    ob_group* group = find_group(session, group_of(handle));
    const ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    return record && record->ext && record->header->is_autoinstantiated();
}

ob_flag ob_is_class_enum(COB_THIS* session, ob_class_hndl handle) {
    ob_class_id class_id = class_of(handle);
    if (!is_system_class(class_id) && !is_group_class(class_id)) return 0;
    return ob_is_type_enum(session, find_group(session, group_of(handle)), class_id);
}

ob_flag ob_validate_type_name(COB_THIS* session, std::uint16_t group_id, const char16_t* name) {
    return ob_find_type_by_name(session, find_group(session, group_id), shr::folded(name).c_str()) !=
           no_class;
}

std::uint32_t ob_get_obinst_group_flag(COB_THIS*, OB_OBJECT* object) {
    const OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object);
    return runtime_class && runtime_class->group->flags & group_marked;
}

void ob_set_obinst_group_flag(COB_THIS*, OB_OBJECT* object, std::uint32_t value) {
    const OB_RUNTIME_CLASS* runtime_class = ob_get_obinst_record(object);
    if (!runtime_class) return;
    std::uint16_t& flags = runtime_class->group->flags;
    flags = static_cast<std::uint16_t>(value ? flags | group_marked : flags & ~group_marked);
}

void ob_set_underlying_object(COB_THIS*, OB_OBJECT* object, void* native) { object->underlying = native; }
void* ob_get_underlying_object(COB_THIS*, OB_OBJECT* object) { return object->underlying; }
