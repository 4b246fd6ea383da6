// Script functions that open and close controls in an open window, user object or tab.
#include "controls/pageholder.h"
#include "newobject.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "windows/windows.h"

using namespace sysfunc;

namespace {

// The arguments end with numbers, which are coordinates or the place of a page.
struct placing : opening {
    placing(COB_THIS* session, std::uint32_t count, bool has_parameter)
        : opening(session, count, has_parameter) {
        for (std::int32_t& each : numbers)
            if (rest.has_more()) each = rest.long_number();
    }

    std::int32_t numbers[2]{};
};

void set_message(COB_THIS* session, const placing& request) {
    if (request.parameter)
        windows::set_message_parameters(session, *request.parameter);
    else
        windows::clear_message_parameters(session);
}

bool open_control(COB_THIS* session, const placing& request) {
    const kept_control holder(app::record_of(session, session->current_object));
    if (!holder || !holder->window) return false;
    OB_OBJECT* now = sysfunc::object_in(request.target);
    if (now && app::record_of(session, now)) return false;
    const objmgr::object_in_use object(session, now ? now : request.make_object(session, holder->object));
    const visible_class* its_class =
        object ? find_visible_class(ob_get_obinst_system_class(session, object)) : nullptr;
    // All controls have the attribute `dragauto`, but windows don't.
    if (!holder || !its_class || !its_class->has(attribute::dragauto)) return false;
    set_message(session, request);
    const visible_fields fields(session, object, *its_class);
    fields.set(attribute::x, request.numbers[0]);
    fields.set(attribute::y, request.numbers[1]);
    return controls::attach(*holder, object) != nullptr;
}

// A user object that is added this way is placed above the others.
bool add_control(COB_THIS* session, const placing& request) {
    if (!open_control(session, request)) return false;
    const FN_CTLDATA* const added = app::record_of(session, sysfunc::object_in(request.target));
    if (!added) return true;
    BringWindowToTop(added->window);
    // The fields keep the script's numbers, not rounded to whole pixels.
    const visible_fields fields(*added);
    fields.set(attribute::x, request.numbers[0]);
    fields.set(attribute::y, request.numbers[1]);
    return true;
}

bool open_page(COB_THIS* session, const placing& request) {
    const kept_control tab(app::record_of(session, session->current_object));
    if (!tab || !tab->window) return false;
    set_message(session, request);
    const objmgr::object_in_use object(session, request.make_object(session, tab->object));
    if (!object || !tab) return false;
    const kept_control page(controls::attach(*tab, object));
    if (!page) return false;
    page_holder_of(*page).opened(*page, request.numbers[0]);
    return true;
}

std::uint32_t answer(COB_THIS* session, std::uint32_t count, bool has_parameter,
                     bool (*open)(COB_THIS*, const placing&)) {
    const placing request(session, count, has_parameter);
    if (request.rest.has_null()) return give_null(session, type_int);
    return request.give(session, open(session, request));
}

std::uint32_t close(COB_THIS* session, std::uint32_t count, bool only_own) {
    arguments given(session, count);
    OB_OBJECT* object = given.object();
    if (given.has_null()) return give_null(session, type_int);
    FN_CTLDATA* control = app::record_of(session, object);
    const bool can_close =
        control && control->holder && (!only_own || control->holder->object == session->current_object);
    return give_success(session, can_close && controls::detach(control));
}

}  // namespace

OV_SYSTEM_FUNCTION(fnOpenUserObject, answer, false, open_control)
OV_SYSTEM_FUNCTION(fnOpenUserObjectWithParm, answer, true, open_control)
OV_SYSTEM_FUNCTION(fnCloseUserObject, close, false)

OV_SYSTEM_FUNCTION(fnAddUserObject, answer, false, add_control)
OV_SYSTEM_FUNCTION(fnDeleteUserObject, close, true)

OV_SYSTEM_FUNCTION(fnTCOpenTab, answer, false, open_page)
OV_SYSTEM_FUNCTION(fnTCOpenTabWithParm, answer, true, open_page)
OV_SYSTEM_FUNCTION(fnTCCloseTab, close, true)
