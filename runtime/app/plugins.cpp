#include "plugins.h"

#include "app/app.h"
#include "engine/engine.h"
#include "gui/window.h"
#include "objmgr/callscopes.h"
#include "objmgr/context.h"
#include "objmgr/objects.h"
#include "objmgr/requestqueue.h"
#include "objmgr/sessionwindows.h"
#include "windows/messageloop.h"
#include "windows/windows.h"

namespace {

// Forbids functions that reach databases, files, mail and other programs. Only the bit for the Gridlet
// function PrintCancel() is missing (gridlets/operations.cpp).
constexpr std::uint32_t secured = 0xFFFFFFBF;

std::int32_t open_window(COB_THIS* session, const char16_t* name, bool opens, HWND around, OB_OBJECT** window,
                         HWND* handle) {
    OB_OBJECT* made = nullptr;
    if (!rt_create_obinst(session, name, &made)) return plugin_no_object;
    *window = made;
    ob_insert_inst_ref_dbg(session, made, window, "plugins", __LINE__);
    if (!opens || *handle) return plugin_started;
    if (windows::open(session, *window, around) != 1) return plugin_not_opened;
    const FN_CTLDATA* const record = app::record_of(session, *window);
    if (!record) return plugin_not_opened;
    *handle = windows_of(session)->active = record->window;
    return plugin_started;
}

}  // namespace

std::int32_t FN_PluginStart(HMODULE host, const char16_t* application, const char16_t* const* libraries,
                            std::uint32_t count, std::uint32_t opens, std::int32_t width, std::int32_t height,
                            std::uint32_t host_flags, COB_THIS* type_owner, HWND around,
                            const char16_t* window_class, const char16_t* command_line, shr_heap** heap,
                            COB_THIS** session, OB_OBJECT** window, HWND* handle, OB_ICONTEXT* context) {
    *session = nullptr;
    *window = nullptr;
    *heap = shr_heap_create(0);
    if (!*heap) return plugin_no_heap;
    std::uint32_t status;
    COB_THIS* const made =
        FN_RuntimeCreate(host, application, libraries, count, *heap, host_flags, type_owner, &status);
    if (!made) {
        shr_heap_destroy(std::exchange(*heap, nullptr));
        return plugin_no_runtime;
    }
    *session = made;
    made->rtdata->plug_in = 1;
    made->service_flags = secured;
    if (context) ob_set_session_icontext(made, context);
    ob_set_external_message_loop(made, 1);
    app::run_open_event(made, command_line ? command_line : u"");
    if (!window_class) return plugin_started;
    const std::int32_t result = open_window(made, window_class, opens, around, window, handle);
    if (result != plugin_started || !*handle) return result;
    SetWindowPos(*handle, nullptr, 0, 0, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
    ShowWindow(*handle, SW_SHOWNOACTIVATE);
    return plugin_started;
}

std::int32_t FN_PluginStop(COB_THIS** session, shr_heap** heap, OB_OBJECT** window, HWND* handle) {
    if (!*session) return 0;
    if (FN_CTLDATA* const record = app::record_of(*handle)) windows::close_with_opened(*record);
    if (IsWindow(*handle)) DestroyWindow(*handle);
    *handle = nullptr;
    ob_run_dispatch_loop(*session, 0, 1);
    if (OB_OBJECT* const object = *window) {
        ob_clear_instance_ref_no_del(*session, window);
        ob_destroy_obinst(*session, object);
    }
    app::close_application(*session, 1);
    FN_RuntimeDestroy(std::exchange(*session, nullptr));
    shr_heap_destroy(std::exchange(*heap, nullptr));
    return 0;
}

std::int32_t FN_PluginPollLoop(COB_THIS* session) {
    RT_StandardDispatchHandler handler(true);
    OB_DISPATCH_HANDLER* const before = ob_set_windows_dispatch_handler(session, &handler);
    ob_run_dispatch_loop(session, 0, 0);
    ob_set_windows_dispatch_handler(session, before);
    return 0;
}
