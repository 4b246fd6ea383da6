// Methods that only edit masks have.
#include "gui/controls/masks/editmask.h"

#include "controls/controls.h"
#include "method.h"
#include "objmgr/objects.h"
#include "shr/number.h"

using namespace ctlmethods;

namespace {

bool fits(gui::mask_kind kind, std::uint16_t type) {
    switch (kind) {
        case gui::mask_kind::text: return type == type_string;
        case gui::mask_kind::number:
        case gui::mask_kind::number_too: return type == type_decimal || type == type_double;
        case gui::mask_kind::date: return type == type_date;
        case gui::mask_kind::time: return type == type_time;
        case gui::mask_kind::datetime: return type == type_datetime;
    }
    return false;
}

void assign(COB_THIS* session, const sysfunc::variable& to, const std::u16string& value) {
    shr_dec number;
    shr_datetime date{};
    switch (to.type()) {
        case type_decimal:
            if (shr_dec_from_string(&number, value.c_str()))
                ot_assign_ref_dec(session, to.packet(), &number, 0);
            return;
        case type_double:
            return ot_assign_ref_double(session, to.packet(), shr_text_to_double(value.c_str()), 0);
        case type_date:
        case type_time:
        case type_datetime:
            shr_datetime_parse(&date, value.c_str(),
                               to.type() == type_date   ? shr_kind_date
                               : to.type() == type_time ? shr_kind_time
                                                        : shr_kind_datetime);
            return to.set_datetime(to.type(), date);
        default: return to.set_text(value);
    }
}

// Returns false when the variable's type doesn't suit the mask, and for an empty number or date. An empty
// text is a value.
bool get_value(COB_THIS* session, HWND mask, const sysfunc::variable& to) {
    const gui::mask_kind kind = gui::edit_mask::kind_of(mask);
    const std::u16string value = gui::edit_mask::value(mask);
    if (!fits(kind, to.type()) || (value.empty() && kind != gui::mask_kind::text)) return false;
    assign(session, to, value);
    return true;
}

// The attributes get the new mask even when the control refuses it.
bool set_mask(FN_CTLDATA& mask, gui::mask_kind kind, std::u16string_view text) {
    const kept_control kept(&mask);
    const bool is_taken = gui::edit_mask::set_mask(mask.window, kind, text);
    if (!kept) return is_taken;
    visible_fields(mask).set(attribute::maskdatatype, static_cast<std::int32_t>(kind));
    visible_fields(mask).set(attribute::mask, text);
    return is_taken;
}

// Does the same as an assignment to the attribute `dropdowncalendar`.
bool set_drop_down(FN_CTLDATA& mask, bool drops) {
    visible_fields(mask).set(attribute::dropdowncalendar, drops);
    mask.family.assigned(mask, attribute::dropdowncalendar);
    return true;
}

}  // namespace

OV_METHOD(fnEDITSetMask, success, set_mask)
OV_METHOD(fnEDITSetDropDown, success, set_drop_down)

// A variable that is null stays so.
OV_EXPORT std::uint32_t fnEDITGetData(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    const sysfunc::variable to = given.reference();
    OB_OBJECT* const object = session->current_object;
    if (!object || to.look().is_null()) return sysfunc::give_null(session, type_int);
    const FN_CTLDATA* record = app::record_of(session, object);
    return sysfunc::give_success(session, record && record->window && get_value(session, record->window, to));
}
