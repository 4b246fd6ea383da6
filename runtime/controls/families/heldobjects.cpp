#include "heldobjects.h"

#include "com/calls.h"
#include "embed/records.h"
#include "gui/controls/button/button.h"
#include "gui/pointers.h"
#include "objmgr/backing.h"
#include "objmgr/sessionwindows.h"
#include "sysfunc/units.h"
#include "windows/frames.h"
#include "windows/resources/namedpointer.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

controls::held_control controls::held_by(const FN_CTLDATA& record) {
    const held_control* const held = record.attached.find<held_control>();
    return held ? *held : nullptr;
}

bool controls::window_site::show_drag_pointer() const {
    const FN_CTLDATA* const record = app::record_of(window_);
    const std::u16string name = record ? visible_fields(*record).text(attribute::dragicon) : u"";
    const named_pointer wanted =
        name.empty() ? named_pointer{} : windows::find_pointer(record->session, name);
    if (wanted.picture)
        gui::show_pointer_now(wanted.picture, wanted.picture->hot_spot().value_or(draw::point()));
    else if (wanted.stock)
        gui::show_pointer_now(wanted.stock);
    return wanted.picture || wanted.stock;
}

// Gives the control the size that the object wants inside of it, and the place if there is one.
void controls::window_site::place_object(const draw::rectangle& place) {
    const kept_control control(app::record_of(window_));
    if (!control || !control->object) return;
    RECT outer{}, inner{};
    GetWindowRect(window_, &outer);
    GetClientRect(window_, &inner);
    const int border_across = outer.right - outer.left - inner.right,
              border_down = outer.bottom - outer.top - inner.bottom;
    const auto set = [&](attribute first, int across, attribute second, int down) {
        if (!control) return;
        const visible_fields fields(*control);
        fields.set(first, FN_ConvertUnits(across, x_pixels_to_units));
        fields.set(second, FN_ConvertUnits(down, y_pixels_to_units));
        FN_FieldUpdate(control->session, control->object, control->its_class.field_of(second), 0);
    };
    if (place.left || place.top) set(attribute::x, place.left, attribute::y, place.top);
    set(attribute::width, place.width() + border_across, attribute::height, place.height() + border_down);
}

int controls::window_site::help_line_height() const {
    const FN_CTLDATA* const frame = app::record_of(GetAncestor(window_, GA_ROOT));
    return frame && windows::has_help_line(window_) ? windows::help_line_height(*frame) : 0;
}

void controls::show_object(FN_CTLDATA& record) {
    const auto paint = [control = kept_control(&record)](draw::painter& on, const draw::rectangle& area) {
        const held_control held = control ? held_by(*control) : nullptr;
        if (held) held->paint(on, area, gui::look_of(control->window));
    };
    const bool has_frame = visible_fields(record).is_true(attribute::focusrectangle);
    gui::button::draw_as(record.window, gui::button::drawing{paint, has_frame});
}

// Controls of one window mostly load from the same entry. It is kept until all of them are made.
static std::shared_ptr<const std::string> contents_of(const FN_CTLDATA& record, const std::u16string& name) {
    struct known_contents {
        const FN_CTLDATA* holder = nullptr;
        std::u16string name;
        std::weak_ptr<const std::string> bytes;
    };
    auto& known = windows_of(record.session)->attached.get<known_contents>();
    auto bytes = known.bytes.lock();
    if (bytes && known.holder == record.holder && known.name == name) return bytes;
    bytes = std::make_shared<const std::string>(windows::find_bytes(record.session, name));
    known = {record.holder, name, bytes};
    com::home::here().post([bytes] {});
    return bytes;
}

void controls::load_first(const FN_CTLDATA& record, ole::control& held) {
    const visible_fields fields(record);
    const std::u16string name = fields.text(attribute::entryname);
    if (name.empty()) return;
    const auto all = contents_of(record, name.substr(0, name.rfind(u'.')) + u".bin");
    embed::record_reader objects(*all);
    std::string_view object;
    for (std::int32_t i = 0; i <= fields.number(attribute::entryindex) && !objects.failed(); ++i)
        object = objects.take(objects.number());
    (void)held.load(object);  // on failure the control stays empty
}
