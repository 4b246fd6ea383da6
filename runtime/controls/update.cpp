// Applies assignments to the fields of visible objects to their controls.
#include "app/records/controldata.h"
#include "controls/pageholder.h"
#include "controls/taborder.h"
#include "elements.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "gui/numbers.h"
#include "gui/tips.h"
#include "objmgr/backing.h"
#include "objmgr/callscopes.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "objmgr/sessionwindows.h"
#include "windows/resources/resources.h"

namespace {

void show(const kept_control& control, bool visible) {
    // Showing a window is left to its family, which knows the state and the animation that the object wants.
    if (!visible || !control->as_window) ShowWindow(control->window, visible ? SW_SHOW : SW_HIDE);
    if (control) controls::forget_tab_order(*control);
}

void enable(const kept_control& control, bool enabled) {
    EnableWindow(control->window, enabled);
    if (control) controls::forget_tab_order(*control);
}

// Moves or resizes a control. A maximised window stays so, and a minimised one keeps its size.
void place(const kept_control& control, attribute changed) {
    const bool is_size = changed == attribute::width || changed == attribute::height;
    if (control->as_window && (IsZoomed(control->window) || (is_size && IsIconic(control->window)))) {
        controls::store_place(*control);
        return controls::store_size(*control);
    }
    const draw::rectangle area =
        controls::place_of(visible_fields(*control)).moved(controls::origin_of(control->holder));
    MoveWindow(control->window, area.left, area.top, area.width(), area.height(), true);
}

bool decides_style(const visible_class& its_class, std::uint32_t field) {
    return std::ranges::any_of(its_class.styles,
                               [field](const style_rule& rule) { return rule.field == field; });
}

void set_styles(const kept_control& control);

// Applies the window's new reading direction to all its parts.
void turn_parts(const FN_CTLDATA& holder) {
    const std::vector<kept_control> parts(holder.parts.begin(), holder.parts.end());
    for (const kept_control& each : parts) {
        if (each && each->window) set_styles(each);
        if (each) turn_parts(*each);
    }
}

void set_styles(const kept_control& control) {
    control_styles wanted = styles_in(*control, control->holder);
    if (control->as_window && control->as_window->kind == window_kind::docked_sheet)
        wanted.style &= ~(WS_CAPTION | WS_THICKFRAME);
    constexpr std::uint32_t of_state = WS_VISIBLE | WS_DISABLED | WS_MINIMIZE | WS_MAXIMIZE;
    const gui::styles now = gui::style_of(control->window);
    gui::set_style(control->window,
                   {(wanted.style & ~of_state) | (now.style & of_state), wanted.extended_style});
    if (control && control->as_window && (wanted.extended_style ^ now.extended_style) & WS_EX_RIGHT)
        turn_parts(*control);
}

// Applies an attribute that many classes share. Returns false for others.
bool take_step(const kept_control& control, attribute changed, std::uint32_t field) {
    const visible_fields fields(*control);
    const HWND window = control->window;
    switch (changed) {
        case attribute::visible:
            // A sheet can't be hidden, only closed.
            if (control->as_window && control->as_window->is_sheet()) return true;
            if (!page_holder_of(*control).shows_one()) show(control, fields.is_true(changed));
            return true;
        case attribute::enabled: enable(control, fields.is_true(changed)); return true;
        case attribute::x:
        case attribute::y:
        case attribute::width:
        case attribute::height: place(control, changed); return true;
        case attribute::text:
        case attribute::title: SetWindowTextW(window, fields.text(changed).c_str()); return true;
        case attribute::taborder: controls::forget_tab_order(*control); return true;
        case attribute::bringtotop:
            SetWindowPos(window, fields.is_true(changed) ? HWND_TOP : HWND_BOTTOM, 0, 0, 0, 0,
                         SWP_NOMOVE | SWP_NOSIZE);
            return true;
        case attribute::pointer:
            windows::set_pointer(control->session, window, fields.text(changed));
            return true;
        case attribute::tiptext: gui::set_tip(window, fields.text(changed)); return true;
        case attribute::icon: windows::set_icon(control->session, window, fields.text(changed)); return true;
        case attribute::textsize:
        case attribute::fontweight:
        case attribute::fontcharacterset:
        case attribute::fontpitch:
        case attribute::fontfamily:
        case attribute::facename:
        case attribute::italic:
        case attribute::underline:
        case attribute::textcolor:
        case attribute::backcolor:
        case attribute::transparency: controls::set_look(*control); return true;
        case attribute::border:
        case attribute::borderstyle: set_styles(control); return true;
        default: break;
    }
    if (!decides_style(control->its_class, field)) return false;
    set_styles(control);
    return true;
}

struct shown_field {
    kept_control control;  // null when the object has no control
    attribute changed = attribute::none_;
};

shown_field find_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    if (!windows_of(session) || !windows_of(session)->application_is_active) return {};
    FN_CTLDATA* const record = app::record_of(session, object);
    if (!record || field >= record->its_class.attributes.size()) return {};
    return {kept_control(record), record->its_class.attributes[field]};
}

// Returns the field's name with the name of its class before it.
std::u16string name_of_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    const OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(object);
    std::u16string name = its_class->class_name;
    const std::vector<ob_field_info> fields = objmgr::fields_of(session, *its_class);
    if (field < fields.size()) name.append(u".").append(fields[field].name);
    return name;
}

const struct : object_backing {
    bool can_assign(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) const override {
        const shown_field found = find_field(session, object, field);
        if (!found.control) return true;
        const bool can = found.changed != attribute::handle &&
                         found.control->family.can_assign(*found.control, found.changed);
        if (can) return true;
        rt_formatted_error(session, error::cannot_assign_field,
                           name_of_field(session, object, field).c_str());
        return false;
    }
    void assigned(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) const override {
        const shown_field found = find_field(session, object, field);
        if (found.control && found.control->window) take_step(found.control, found.changed, field);
        if (found.control) found.control->family.assigned(*found.control, found.changed);
    }
    // The family hears of assigned items, but not of an assigned array.
    void item_assigned(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) const override {
        const shown_field found = find_field(session, object, field);
        if (found.control) found.control->family.assigned(*found.control, found.changed);
    }
    void ends(COB_THIS* session, OB_OBJECT* object) const override { controls::object_ends(session, object); }
} shown_objects;

}  // namespace

void controls::object_ends(COB_THIS* session, OB_OBJECT* object) {
    if (!windows_of(session) || !windows_of(session)->controls.size()) return;
    FN_CTLDATA* record = app::record_of(session, object);
    if (!record) return;
    ob_clear_instance_ref_no_del(session, &record->object);
    record->object = nullptr;
    controls::end_control(record);
}

namespace backing {

const object_backing& visible_objects() { return shown_objects; }

}  // namespace backing
