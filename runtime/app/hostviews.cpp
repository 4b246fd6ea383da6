#include "app/hostviews.h"

#include "controls/controls.h"
#include "devtools/queries.h"
#include "gui/menu.h"
#include "menus/menus.h"
#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"
#include "objmgr/variables.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/windows.h"

namespace {

// Lists the open windows whose name, as `name_of` returns it, is that of a global variable with an object.
template <typename NameOf>
FN_SHOWN_OBJECT* list_shown(COB_THIS* session, std::uint32_t* count, std::uint16_t system_class,
                            NameOf name_of) {
    std::vector<FN_SHOWN_OBJECT> found;
    for (const HWND each : app::list_windows(session)) {
        const FN_CTLDATA* const window = app::record_of(each);
        const char16_t* const name = window && window->object ? name_of(*window) : nullptr;
        const value_record* const variable = name && *name ? ob_get_global_var_data(session, name) : nullptr;
        if (variable && holds_object(*variable) && variable->bits)
            found.push_back({.name = name, .system_class = system_class, .value = *variable});
    }
    *count = static_cast<std::uint32_t>(found.size());
    if (found.empty()) return nullptr;
    const std::size_t size = found.size() * sizeof(FN_SHOWN_OBJECT);
    void* const list = shr_heap_alloc(session->heap, size, 0);
    if (!list) *count = 0;
    return list ? static_cast<FN_SHOWN_OBJECT*>(std::memcpy(list, found.data(), size)) : nullptr;
}

constinit std::atomic<std::uint32_t> chosen_host = 0;

}  // namespace

OB_OBJECT* FN_GetApplicationObInst(COB_THIS* session) { return session->appl_object; }

FN_RTDATA* FN_RunSetHelperWindow(COB_THIS* session, HWND window) {
    if (windows_of(session)) windows_of(session)->helper = window;
    return session->rtdata;
}

std::uint32_t FN_RtHandle(COB_THIS* session, HWND window) { return FN_SessionFromHwnd(window) == session; }

std::uintptr_t FN_RtWndMenu(HWND window) {
    const FN_CTLDATA* const record = app::record_of(window);
    const auto menu = record ? menus::menu_of(*record) : nullptr;
    return menu ? menu->number() : 0;
}
std::uintptr_t FN_RtWndAccel(HWND window) { return FN_RtWndMenu(window); }

void* FN_RtWndProp(HWND window, std::uint32_t selector) {
    FN_CTLDATA* const record = app::record_of(window);
    if (!record) return nullptr;
    switch (selector) {
        case 0:
        case 1: return record->session;
        case 2: return record->session->rtdata;
        case 3:
        case 4: return record;
        default: return nullptr;
    }
}

FN_SHOWN_OBJECT* FN_RtWndInfo(COB_THIS* session, std::uint32_t* count) {
    return list_shown(session, count, system_type::window::id, [session](const FN_CTLDATA& window) {
        return ob_class_name(session, ob_get_obinst_class_hndl(session, window.object));
    });
}

FN_SHOWN_OBJECT* FN_RtMenuInfo(COB_THIS* session, std::uint32_t* count) {
    return list_shown(session, count, system_type::menu::id, [session](const FN_CTLDATA& window) {
        return static_cast<const char16_t*>(
            ob_get_ptr_field(session, window.object, system_type::window::field::menuname));
    });
}

void FN_CtlRecreate(COB_THIS*, HWND control) {
    if (FN_CTLDATA* const record = app::record_of(control)) controls::recreate(*record);
}

HWND GR_GetHandle(COB_THIS* session, OB_OBJECT* control) {
    const FN_CTLDATA* const record = app::record_of(session, control);
    return record ? record->window : nullptr;
}

std::uint32_t GR_IsGridlet(COB_THIS* session, OB_OBJECT* control) {
    const FN_CTLDATA* const record = app::record_of(session, control);
    return record && (record->class_id() == system_type::gridlet::id ||
                      record->class_id() == system_type::datastore::id);
}

std::uint32_t fnSetOVorLYFlag(std::uint32_t flag) { return chosen_host = flag; }
std::uint32_t fnGetOVorLYFlag() { return chosen_host; }
