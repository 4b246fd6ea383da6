// Script functions that open and close windows.
#include <memory>

#include "engine/errornumbers.h"
#include "gui/window.h"
#include "newobject.h"
#include "objmgr/callscopes.h"
#include "objmgr/sessionwindows.h"
#include "opening.h"
#include "sysfunc/arguments.h"
#include "windows/windows.h"

using namespace sysfunc;

namespace {

// A window that is already open comes to the front. It is a failure if the variable holds an object that was
// never opened.
bool open(COB_THIS* session, const opening& request, bool has_opener, OB_OBJECT* named, HWND host) {
    OB_OBJECT* old = sysfunc::object_in(request.target);
    const FN_CTLDATA* open_already = app::record_of(session, old);
    if (old && !open_already) return false;
    const FN_CTLDATA* opener = app::record_of(session, named);
    if (has_opener && !opener) {
        rt_error(session, error::null_object);
        return false;
    }
    if (open_already) {
        BringWindowToTop(open_already->window);
        return true;
    }
    const HWND opener_window = opener ? opener->window : host;
    if (request.parameter) windows::set_message_parameters(session, *request.parameter);
    const objmgr::object_in_use made(session, request.make_object(session));
    if (!made) return false;
    if (!request.parameter) windows::clear_message_parameters(session);
    const bool is_open = windows::open(session, made, opener_window) > 0;
    if (!is_open && made) ob_destroy_obinst(session, made);
    return is_open;
}

std::uint32_t open(COB_THIS* session, std::uint32_t count, bool has_parameter) {
    opening request(session, count, has_parameter);
    bool has_opener = request.rest.has_more();
    OB_OBJECT* opener = has_opener ? request.rest.object() : nullptr;
    if (request.rest.has_null()) return give_null(session, type_int);
    HWND host = nullptr;
    if (request.rest.has_more()) {  // this marker names the window of a host's tools in place of the opener
        has_opener = false, opener = nullptr;
        if (request.rest.text() == u"__ORVANT_IDE__") host = windows_of(session)->helper;
    }
    return request.give(session, open(session, request, has_opener, opener, host));
}

bool is_around(HWND outer, HWND window) {
    for (HWND each = window ? GetParent(window) : nullptr; each; each = GetParent(each))
        if (each == outer) return true;
    return false;
}

}  // namespace

OV_SYSTEM_FUNCTION(fnOpenWnd, open, false)
OV_SYSTEM_FUNCTION(fnOpenWithParm, open, true)

OV_EXPORT std::uint32_t fnCloseWnd(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const FN_CTLDATA* window = app::record_of(session, given.object());
    if (given.has_null()) return give_null(session, type_int);
    if (!window || !window->as_window) return give_success(session, false);
    if (window->as_window->runs_close_query) return give_success(session, true);
    const HWND handle = window->window;
    windows::clear_message_parameters(session);
    return give_success(session, windows::ask_to_close(handle));
}

OV_EXPORT std::uint32_t fnCloseWithReturn(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const kept_control window(app::record_of(session, given.object()));
    const bool window_is_null = given.has_null();
    const value_record* argument = given.value();
    const bool can_close = window && window->as_window && window->as_window->kind == window_kind::response &&
                           !is_around(window->window, windows_of(session)->current);
    bool is_closed = false;
    if (argument && !window_is_null && can_close) {
        // The argument may be a text of the window that is closing.
        auto answer = std::make_unique<windows::answer>(session, *argument);
        answer->tell();
        is_closed = windows::ask_to_close(window->window);
        // Scripts that have run since may have changed the values in "message".
        if (is_closed) {
            answer->tell();
            windows::keep_answer(window, std::move(answer));
        }
    }
    return give_number<type_int>(session, is_closed ? 1 : -1, given.has_null());
}
