// Script functions that open and close controls in an open window, user object or tab.
#include "controls/pageholder.h"
#include "newobject.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "windows/windows.h"

using namespace sysfunc;

namespace {

// The arguments: the variable for the object, and optionally a value for "message", a class name, and
// numbers, which are coordinates or the place of a page.
struct placing {
    variable target;
    value_record parameter{};
    bool has_parameter = false, parameter_is_null = false, is_null = false;
    std::u16string class_name;
    std::int32_t numbers[2]{};
};

placing read(COB_THIS* session, std::uint32_t count, bool has_parameter) {
    arguments given(session, count);
    placing request{given.reference()};
    request.has_parameter = has_parameter;
    if (has_parameter) {
        // Copied, since reading the next argument may reuse its memory.
        if (const value_record* parameter = given.value()) request.parameter = *parameter;
        request.parameter_is_null = given.has_null();
    }
    arguments rest(session, count - 1 - has_parameter);
    std::size_t place = 0;
    while (rest.has_more()) {
        const value_record* next = rest.value();
        if (!next || next->is_null()) continue;
        if (next->type != type_string) {
            if (place < std::size(request.numbers))
                request.numbers[place++] = ot_get_long_value(session, next);
        } else if (const auto* name = static_cast<const char16_t*>(ot_get_valptr(session, next))) {
            request.class_name = name;
        }
    }
    request.is_null = rest.has_null();
    return request;
}

void set_message(COB_THIS* session, const placing& request) {
    if (request.has_parameter)
        windows::set_message_parameters(session, request.parameter);
    else
        windows::clear_message_parameters(session);
}

bool open_control(COB_THIS* session, const placing& request) {
    const kept_control holder(app::record_of(session, session->current_object));
    if (!holder || !holder->window) return false;
    OB_OBJECT* now = sysfunc::object_in(request.target);
    if (now && app::record_of(session, now)) return false;
    const objmgr::object_in_use object(
        session, now ? now : make_object(session, request.target, request.class_name, holder->object));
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
    const objmgr::object_in_use object(session,
                                       make_object(session, request.target, request.class_name, tab->object));
    if (!object || !tab) return false;
    const kept_control page(controls::attach(*tab, object));
    if (!page) return false;
    page_holder_of(*page).opened(*page, request.numbers[0]);
    return true;
}

std::uint32_t answer(COB_THIS* session, std::uint32_t count, bool has_parameter,
                     bool (*open)(COB_THIS*, const placing&)) {
    const placing request = read(session, count, has_parameter);
    if (request.is_null) return give_null(session, type_int);
    const bool is_open = open(session, request);
    return give_number<type_int>(session, is_open ? 1 : -1, request.parameter_is_null);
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

OV_EXPORT std::uint32_t fnOpenUserObject(COB_THIS* session, std::uint32_t count) {
    return answer(session, count, false, open_control);
}
OV_EXPORT std::uint32_t fnOpenUserObjectWithParm(COB_THIS* session, std::uint32_t count) {
    return answer(session, count, true, open_control);
}
OV_EXPORT std::uint32_t fnCloseUserObject(COB_THIS* session, std::uint32_t count) {
    return close(session, count, false);
}

OV_EXPORT std::uint32_t fnAddUserObject(COB_THIS* session, std::uint32_t count) {
    return answer(session, count, false, add_control);
}
OV_EXPORT std::uint32_t fnDeleteUserObject(COB_THIS* session, std::uint32_t count) {
    return close(session, count, true);
}

OV_EXPORT std::uint32_t fnTCOpenTab(COB_THIS* session, std::uint32_t count) {
    return answer(session, count, false, open_page);
}
OV_EXPORT std::uint32_t fnTCOpenTabWithParm(COB_THIS* session, std::uint32_t count) {
    return answer(session, count, true, open_page);
}
OV_EXPORT std::uint32_t fnTCCloseTab(COB_THIS* session, std::uint32_t count) {
    return close(session, count, true);
}
