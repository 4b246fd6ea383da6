// Exceptions, groups, classes and the objects made of them.
#include "engine/engine.h"
#include "engine/pendingexception.h"
#include "extensionsession.h"
#include "objmgr/classes.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/nativecalls.h"
#include "shr/text.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/windows.h"

namespace {

// A kind without a case of its own, such as ov_any_group, gets no_index; FindGroup() lets
// ov_any_group through its range check.
std::uint16_t entry_kind(OVGroupKind kind) {
    switch (kind) {
        case ov_application_group: return system_type::application::id;
        case ov_gridlet_group: return system_type::gridlet::id;
        case ov_function_group: return system_type::function_object::id;
        case ov_menu_group: return system_type::menu::id;
        case ov_proxy_group: return system_type::remoteproxy::id;
        case ov_structure_group: return system_type::structure::id;
        case ov_userobject_group: return system_type::userobject::id;
        case ov_window_group: return system_type::window::id;
        default: return no_index;
    }
}

}  // namespace

OVBool COV_Session::HasExceptionThrown() { return session->pending_exception != nullptr; }
OVObject COV_Session::GetException() { return session->pending_exception; }
// Keeps the object as long as the call, since the extension may have asked for it.
void COV_Session::ClearException() {
    // Must come first, since pending_exception no longer leads to the object once it is cleared.
    call().local.add(session->pending_exception);
    engine::set_pending_exception(session, nullptr);
}
// Null leaves a pending exception in place; ClearException() is there to drop it.
void COV_Session::ThrowException(OVObject exception) {
    if (exception) engine::set_pending_exception(session, exception);
}

OVGroup COV_Session::GetCurrGroup() { return give(session->current_group); }
OVGroup COV_Session::GetSystemGroup() { return session->system_typedef_group; }

OVGroup COV_Session::FindGroup(text name, OVGroupKind kind) {
    // The range check relies on ov_application_group being the first kind and ov_any_group the
    // last.
    if (!name || kind < ov_application_group || kind > ov_any_group) return nullptr;
    const shr::heap_owner qualified(session->heap, ob_get_qualified_name(session, name, entry_kind(kind)));
    if (!qualified.get()) return nullptr;
    // Changes the qualified name in place, so the search and the load below both use the same
    // lower-case text.
    shr_text_lower(qualified.get());
    const char16_t* library = ob_grp_srch_in_appl(session, qualified.get());
    return library ? give(ob_load_group_by_lib_entry(session, library, qualified.get(), lock_none, 0))
                   : nullptr;
}

OVClass COV_Session::FindClass(OVGroup group, text name) {
    if (!group || !name) return nullptr;
    const std::u16string wanted = extension::lower(name);
    // FindClassByClassID() turns an id that is no class type into null, so the id needs no check
    // here.
    OVClass found = FindClassByClassID(group, ob_type_reference(session, group, wanted.c_str()));
    // A class counts as found only if it bears the wanted name, so an id that leads to another
    // class gives null.
    return found && shr_text_same_name(found->class_name, wanted.c_str()) ? found : nullptr;
}

OVClass COV_Session::FindClassByClassID(OVGroup group, OVId class_id) {
    return group && is_class_type(class_id) && class_id != no_class
               ? give(ob_get_runtime_class(session, group, class_id))
               : nullptr;
}

OVClass COV_Session::GetClass(OVObject object) {
    return object ? give(ob_get_obinst_record(object)) : nullptr;
}
COV_Session::text COV_Session::GetClassName(OVClass its_class) {
    return its_class ? its_class->class_name : nullptr;
}
OVClass COV_Session::GetSuperclass(OVClass its_class) {
    return its_class ? give(its_class->ancestor) : nullptr;
}

// Climbs from the class itself to the first one in the system group: for w_main under w_base under
// window it returns window, and for window it returns window itself. Null stays null.
OVClass COV_Session::GetSystemClass(OVClass its_class) {
    while (its_class && its_class->group != session->system_typedef_group) its_class = its_class->ancestor;
    return its_class;
}

OVBool COV_Session::IsAutoInstantiate(OVClass its_class) {
    return its_class && its_class->record->header->is_autoinstantiated();
}

OVObject COV_Session::NewObject(OVClass its_class) {
    OB_OBJECT* made = nullptr;
    // A negative status counts as failure and gives null, as a null class does.
    if (!its_class || OB_OBJECT_LOCAL::create(session, its_class, nullptr, &made) < 0) return nullptr;
    return own(made);
}

OVBool COV_Session::IsNativeObject(OVObject object) { return object && objmgr::native_class_of(object); }
// Returns null for a native object too while its underlying is null, as it is after
// end_native_object() has taken the extension object out.
COV_Session::extension_object* COV_Session::GetNativeInterface(OVObject object) {
    return IsNativeObject(object) ? static_cast<extension_object*>(object->underlying) : nullptr;
}
