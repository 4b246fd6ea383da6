// Runs applications in sessions of development environments, which go on afterwards.
#include "app/app.h"
#include "app/applicationruns.h"
#include "controls/controls.h"
#include "engine/engine.h"
#include "gui/window.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "objmgr/processmanager.h"
#include "objmgr/sessionwindows.h"
#include "objmgr/sharedobjects.h"
#include "objmgr/variables.h"
#include "sql/transactions.h"
#include "systemtypes/windows.h"
#include "values/assign.h"
#include "windows/windows.h"

namespace {

constexpr std::int32_t no_show_command = -1;

// Prepares a session of a development environment for a run: links the application and registers the session
// with the process manager. The destructor restores the session's previous application.
class hosted_run {
  public:
    // The earlier class is noted before linking, since the destructor must put it back. The
    // session is registered even if linking fails, because the destructor takes down the process
    // manager in both cases. Only the run's own data is left untouched then.
    hosted_run(COB_THIS* session, HMODULE host, const char16_t* library, const char16_t* application,
               std::uint32_t flags)
        : session_(session) {
        constexpr std::uint32_t as_a_user_has_it = 1;
        // Bit 0 turns the development environment off for the run: flags of 0 or 2 leave it on, 1
        // or 3 turn it off.
        session->development_env = !(flags & as_a_user_has_it);
        rt_start_run(session);
        class_before_ = session->appl_class;
        application_ = link_application(session, library, application);
        ob_register_session_with_process(session);
        if (!is_linked()) return;
        FN_RTDATA& data = *session->rtdata;
        data.start_flags = flags;
        data.host_module = host;
        data.show_command = no_show_command;
    }
    // Undoes the constructor, roughly backwards. Shared objects go while the process manager still
    // exists, and the new local session is requested only after the old manager has been freed.
    // rt_stop_run() comes last, as rt_start_run() came first.
    ~hosted_run() {
        if (is_linked()) rt_set_class_handle(session_, class_before_, nullptr);
        ob_SharedObjectCleanup(session_);
        (void)ob_destroy_process_mgr();  // scripts that don't end are abandoned
        ob_free_process_mgr();
        // The next run needs a local session that takes requests. There is none while abandoned scripts run.
        OB_ILOCAL_SESSION* next;
        (void)ob_new_local_session(session_, &next);
        rt_stop_run(session_);
    }
    // A copy would run the destructor's steps a second time for the same session.
    hosted_run(const hosted_run&) = delete;

    bool is_linked() const { return application_ != no_class_handle; }
    // Callers need only this one test, as it fails both when linking failed and when the
    // application object couldn't be made.
    bool make_object() { return is_linked() && app::create_application(session_, application_); }
    // Gives the result for a run that doesn't take place: 0, with a beep, when the application
    // couldn't be linked, and 1 when it was linked but its object couldn't be made.
    std::uint32_t refuse() const {
        if (!is_linked()) MessageBeep(0);
        return is_linked();
    }

  private:
    COB_THIS* session_;
    ob_class_hndl class_before_, application_;
};

// Opens a window of the class and stores it in the class's global variable. A child window opens as a popup,
// since it has no parent here.
std::int32_t open_alone(COB_THIS* session, ob_class_hndl window_class) {
    using field = system_type::window::field;
    // Without an application object no window is made, and the result is 0.
    OB_OBJECT* const made = session->appl_object ? ob_create_obinst(session, window_class) : nullptr;
    if (!made) return 0;
    // Scripts run while the window opens and may destroy it. This holder can still tell afterwards
    // whether the object exists.
    const objmgr::object_in_use window(session, made);
    // The variable is set before the window opens, so the window's own scripts can already use it.
    ot_assign_global_var_obinst(session, ob_class_name(session, window_class), made);
    if (ob_get_int_field(session, made, field::windowtype) == static_cast<int>(window_type::child))
        ob_set_int_field(session, made, field::windowtype, static_cast<int>(window_type::popup));
    const std::int32_t result = windows::open(session, made, nullptr);
    // A window that failed to open is destroyed here, unless its scripts have already done so.
    if (result != 1 && window.exists()) ob_destroy_obinst(session, window);
    return result;
}

}  // namespace

std::uint32_t FN_RunApplication(COB_THIS* session, HMODULE host, const char16_t* library,
                                const char16_t* application, const char16_t* icon, const char16_t*,
                                std::uint32_t flags) {
    // `run` lives until the function returns, so the session gets its previous application back
    // only after this one is closed.
    hosted_run run(session, host, library, application, flags);
    if (!run.make_object()) return run.refuse();
    if (icon) windows_of(session)->icon = icon;
    // The answer of the open event goes to run_application() alone; the function returns 1 either
    // way.
    run_application(session, [session] { return app::run_open_event(session, u"") != 0; });
    app::close_application(session, 1);
    return 1;
}

std::int32_t FN_RunWindow(COB_THIS* session, HMODULE host, const char16_t* library,
                          const char16_t* application, std::uint32_t flags, ob_class_hndl window_class,
                          std::uint32_t suspended) {
    hosted_run run(session, host, library, application, flags);
    if (!run.make_object()) return run.refuse();
    // This stays 0 unless the window gets as far as being opened.
    std::int32_t result = 0;
    run_application(session, [&] {
        // Suspending takes effect before the window is made, so it covers the scripts that run
        // while it opens. It is lifted below before the application closes.
        FN_RtSuspend(session, suspended);
        result = open_alone(session, window_class);
        return result == 1;
    });
    FN_RtSuspend(session, 0);
    app::close_application(session, 0);
    return result;
}

// Opens the window as a sheet exactly over `place`, in the session as it is: there is no
// hosted_run here, so no application is linked or restored.
std::uint32_t FN_RunForm(COB_THIS* session, const FN_RUN_FORM* form, void*, void*) {
    if (!IsWindow(form->sheet_area) || !IsWindow(form->place)) return 0;
    windows_of(session)->active = form->active;
    OB_OBJECT* const made = ob_create_obinst(session, form->window_class);
    if (!made) return 0;
    const objmgr::object_in_use window(session, made);
    // The connection is handed over before the window opens, so its scripts can use it. This is
    // skipped without a connection, or if `sqlca` is missing, null or holds no object.
    if (const value_record* sqlca = ob_get_global_var_data(session, u"sqlca");
        sqlca && form->connection && holds_object(*sqlca) && !sqlca->is_null())
        rtdb_set_transaction(session, sqlca->pointer<OB_OBJECT>(), form->connection, form->autocommit);
    // A maximized or minimized window would give the wrong rectangle, so it is restored before
    // being measured.
    if (IsZoomed(form->place) || IsIconic(form->place))
        SendMessageW(form->sheet_area, WM_MDIRESTORE, reinterpret_cast<WPARAM>(form->place), 0);
    RECT place{};
    GetWindowRect(form->place, &place);
    // A sheet is placed relative to the sheet area, not the screen. With the area at (200, 100)
    // and the place at (250, 130), the sheet goes to (50, 30). The rectangle is passed as its two
    // corner points.
    MapWindowPoints(nullptr, form->sheet_area, reinterpret_cast<POINT*>(&place), 2);
    constexpr std::uint32_t own_size = 2;
    const bool is_open =
        windows::open_sheet(session, made, GetParent(form->sheet_area), -1, own_size, nullptr) == 1;
    // Opening may succeed and a script still close the window, so the record is looked up only
    // while the object exists.
    const FN_CTLDATA* const record = is_open && window.exists() ? app::record_of(session, window) : nullptr;
    if (!record) {
        if (window.exists()) ob_destroy_obinst(session, window);
        return 0;
    }
    SetWindowPos(record->window, nullptr, place.left, place.top, place.right - place.left,
                 place.bottom - place.top, SWP_NOZORDER | SWP_NOACTIVATE);
    return 1;
}

// The run between FN_StartMirrelDebug and FN_StopMirrelDebug: one per process, like the process manager.
static hosted_run* served_components = nullptr;

// Leaves a linked run standing after the function returns, without making an application object.
std::uint32_t FN_StartMirrelDebug(COB_THIS* session, HMODULE host, const char16_t* library,
                                  const char16_t* application, const char16_t*, const char16_t*,
                                  std::uint32_t flags) {
    // The old run must be gone before the new one begins, because its destructor takes down the
    // process manager that the new one registers with.
    delete std::exchange(served_components, nullptr);
    auto run = std::make_unique<hosted_run>(session, host, library, application, flags);
    // `run` still owns the failed run here, so returning also undoes what its constructor did.
    if (!run->is_linked()) return run->refuse();
    served_components = run.release();
    // No application is opened here that could set this, so it is set by hand, and
    // FN_StopMirrelDebug() clears it.
    windows_of(session)->application_is_active = true;
    return 1;
}

// Without a started run there is nothing to delete, and the call only clears the mark.
std::uint32_t FN_StopMirrelDebug(COB_THIS* session) {
    windows_of(session)->application_is_active = false;
    delete std::exchange(served_components, nullptr);
    return 1;
}
