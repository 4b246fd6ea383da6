// How a window closes: it asks its script, its Gridlets and the windows inside it. If none refuses, it closes
// together with all windows that it has opened.
#include "app/app.h"
#include "controls/controls.h"
#include "controls/pageholder.h"
#include "gui/typing.h"
#include "menus/menus.h"
#include "objmgr/callscopes.h"
#include "objmgr/sessionwindows.h"
#include "procedures.h"
#include "systemtypes/gridlet.h"
#include "windows/frames.h"
#include "windows/windows.h"
#include "windows/work.h"

namespace app {

namespace {

constexpr LRESULT refused = 1;  // answer to WM_CLOSE

// A script refuses by any result but 0. A script that fails also refuses, since it may not have saved the
// data; its error is shown afterwards.
bool script_refuses(const kept_control& window) {
    COB_THIS* const session = window->session;
    const objmgr::nesting_scope nesting(session);
    const OB_OBJECT* const earlier = session->pending_exception;
    bool handled;
    const LRESULT answer = run_event_of_message(window.get(), 0, 0, 0, ovm_closequery, &handled);
    if (!window) return false;
    const bool has_failed = session->pending_exception && session->pending_exception != earlier;
    return has_failed || (handled && answer);
}

bool agree(HWND window) { return SendMessageW(window, WM_QUERYENDSESSION, 0, 0) != 0; }

// Whether a Gridlet in the holder has unsaved rows that keep the window open. On a tab, its page comes to the
// front, so that the user sees why.
bool gridlet_refuses(const kept_control& holder) {
    const std::vector<kept_control> parts(holder->parts.begin(), holder->parts.end());
    return std::ranges::any_of(parts, [](const kept_control& part) {
        if (!part) return false;
        if (part->class_id() == system_type::gridlet::id) {
            const bool refuses = part->window && !agree(part->window);
            return refuses && part &&
                   // The user can't correct the rows of a hidden Gridlet.
                   visible_fields(*part).is_true(attribute::visible);
        }
        if (!gridlet_refuses(part)) return false;
        if (part && page_holder_of(*part).shows_one()) page_holder_of(*part).go_to(*part);
        return true;
    });
}

// A docked sheet that floats is no child of its frame, but still belongs to it.
bool lies_in(HWND outer, HWND window) {
    const FN_CTLDATA* const record = record_of(window);
    return IsChild(outer, window) || (record && record->as_window && record->as_window->is_sheet());
}

void bring_to_front(HWND sheet) {
    const FN_CTLDATA* const record = record_of(sheet);
    if (!record || !record->as_window || !record->as_window->is_sheet()) return;
    if (IsIconic(sheet)) ShowWindow(sheet, SW_RESTORE);
    SendMessageW(GetParent(sheet), WM_MDIACTIVATE, reinterpret_cast<WPARAM>(sheet), 0);
}

// A sheet that refuses comes to the front, so that the user sees why the window stays open.
bool inner_window_refuses(const kept_control& window) {
    const HWND outer = window->window;
    return std::ranges::any_of(list_windows(window->session, outer), [outer](HWND each) {
        if (!IsWindow(each) || !lies_in(outer, each) || agree(each)) return false;
        bring_to_front(each);
        return true;
    });
}

}  // namespace

void show_asking_sheet(const FN_CTLDATA& frame) {
    for (HWND each : list_windows(frame.session, frame.window))
        if (record_of(each)->as_window->runs_close_query) return bring_to_front(each);
}

LRESULT close_window(const kept_control& window) {
    if (window->as_window->closing) return 0;
    const HWND handle = window->window;
    if (!windows::end_work(handle)) return refused;
    if (!window) return 0;
    if (!agree(handle)) return refused;
    if (!window) return 0;
    windows::close_with_opened(*window);
    return IsWindow(handle) ? windows::default_procedure(handle, WM_CLOSE, 0, 0) : 0;
}

static bool refuses_to_close(const kept_control& window) {
    // The script must know of the typed text. Whether the field refuses it doesn't matter yet.
    gui::take_typed_in(window->window);
    if (const kept_control field(window ? record_of(window->as_window->last_focus) : nullptr); field)
        field->family.tell_typed(*field);
    if (window) windows::tell_saved_documents(*window);
    return window && (script_refuses(window) || (window && gridlet_refuses(window)) ||
                      (window && inner_window_refuses(window)));
}

LRESULT may_close(const kept_control& window, WPARAM wparam, LPARAM lparam) {
    window->as_window->runs_close_query = true;
    const bool is_refused = refuses_to_close(window);
    if (window) window->as_window->runs_close_query = false;
    if (is_refused) return 0;
    return window ? finish(window, windows::default_procedure, window->window, WM_QUERYENDSESSION, wparam,
                           lparam)
                  : 1;
}

void end_of_session(const kept_control& window) {
    for (HWND each : list_windows(window->session, window->window)) fire(each, 0, 0, ovm_close);
}

void window_has_gone(const kept_control& window) {
    if (!window) return;
    COB_THIS* session = window->session;
    session_windows& windows = *windows_of(session);
    const HWND handle = window->window;
    for (HWND* each : {&windows.active, &windows.current})
        if (*each == handle) *each = nullptr;
    // The object and its menu are destroyed with the window, even if they are still referred to.
    const objmgr::object_in_use object(session, window->object), menu(session, menus::object_of(*window));
    const HWND frame = window->as_window->is_sheet() ? window->opener : nullptr;
    menus::destroy_bar(*window);
    end_record(window.get());
    FN_CTLDATA* const around = record_of(frame);
    if (around && !around->as_window->closing) windows::update_frame(*around);
    if (session->rtdata->restart) return;
    if (object) ob_destroy_obinst(session, object);
    if (menu && !menus::record_of(session, menu)) ob_destroy_obinst(session, menu);
}

}  // namespace app
