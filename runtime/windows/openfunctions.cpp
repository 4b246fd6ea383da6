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

// Reads the remaining arguments: a class name, an opener, or both.
void read_rest(COB_THIS* session, arguments& given, opening& request) {
    const value_record* next = given.has_more() ? given.value() : nullptr;
    if (next && next->type == type_string) {
        if (const auto* name = static_cast<const char16_t*>(ot_get_valptr(session, next)))
            request.class_name = name;
        next = given.has_more() ? given.value() : nullptr;
    }
    request.has_opener = next;
    if (next && !next->is_null()) request.opener = next->pointer<OB_OBJECT>();
}

// Returns 1, or -1 after a failure. A window that is already open comes to the front. It is a failure if the
// variable holds an object that was never opened.
std::int16_t open(COB_THIS* session, const opening& request, const value_record* parameter) {
    OB_OBJECT* old = sysfunc::object_in(request.target);
    const FN_CTLDATA* open_already = app::record_of(session, old);
    if (old && !open_already) return -1;
    const FN_CTLDATA* opener = app::record_of(session, request.opener);
    if (request.has_opener && !opener) {
        rt_error(session, error::null_object);
        return -1;
    }
    if (open_already) {
        BringWindowToTop(open_already->window);
        return 1;
    }
    const HWND opener_window = opener ? opener->window : nullptr;
    if (parameter) windows::set_message_parameters(session, *parameter);
    const objmgr::object_in_use made(session, make_object(session, request.target, request.class_name));
    if (!made) return -1;
    if (!parameter) windows::clear_message_parameters(session);
    const std::int32_t result = windows::open(session, made, opener_window);
    if (result < 0 && made) ob_destroy_obinst(session, made);
    return static_cast<std::int16_t>(result);
}

bool is_around(HWND outer, HWND window) {
    for (HWND each = window ? GetParent(window) : nullptr; each; each = GetParent(each))
        if (each == outer) return true;
    return false;
}

}  // namespace

OV_EXPORT std::uint32_t fnOpenWnd(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    opening request{given.reference()};
    read_rest(session, given, request);
    if (given.has_null()) return give_null(session, type_int);
    return give_int(session, open(session, request, nullptr));
}

OV_EXPORT std::uint32_t fnOpenWithParm(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    opening request{given.reference()};
    const value_record* argument = given.value();
    if (!argument) return give_null(session, type_int);
    // Copied, since reading the next argument may reuse its memory.
    const value_record parameter = *argument;
    const bool parameter_is_null = given.has_null();
    arguments rest(session, count > 2 ? count - 2 : 0);
    read_rest(session, rest, request);
    if (rest.has_null()) return give_null(session, type_int);
    const std::int16_t result = open(session, request, &parameter);
    return give_number<type_int>(session, result, parameter_is_null);
}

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
