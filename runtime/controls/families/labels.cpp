// Static texts, hyperlinks and group boxes.
#include "controls/controls.h"
#include "controls/taborder.h"
#include "gui/controls/button/button.h"
#include "hyperlinks.h"
#include "systemtypes/controls.h"
#include "systemtypes/enumerations.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

using namespace system_type;

bool is_group_box(const FN_CTLDATA& label) { return label.class_id() == groupbox::id; }
bool is_hyperlink(const FN_CTLDATA& label) { return label.class_id() == statichyperlink::id; }

void show_edge(FN_CTLDATA& label) {
    const visible_fields fields(label);
    const bool is_shown = !fields.has(attribute::border) || fields.is_true(attribute::border);
    using gui::button::edge;
    switch (is_shown ? fields.number(attribute::borderstyle) : 0) {
        case borderstyle::item::borderstyle5: return gui::button::set_edge(label.window, edge::lowered);
        case borderstyle::item::borderstyle6: return gui::button::set_edge(label.window, edge::raised);
        default: return gui::button::set_edge(label.window, edge::none);
    }
}

void show_text(FN_CTLDATA& label) {
    const visible_fields fields(label);
    gui::button::label how;
    switch (fields.number(attribute::alignment)) {
        case alignment::item::center: how.across = draw::align::centre; break;
        case alignment::item::right: how.across = draw::align::right; break;
        default: break;
    }
    how.embossed = fields.is_true(attribute::embossed);
    how.focus_frame = fields.is_true(attribute::focusrectangle);
    how.border = colour_of_script(fields.number(attribute::bordercolor));
    gui::button::draw_as(label.window, how);
}

// Whether the pointer is over another control that must get the click: one in this group box, or a field that
// the end of a text covers.
bool covers_another(const FN_CTLDATA& label, LPARAM place) {
    const draw::point point{static_cast<std::int16_t>(place), static_cast<std::int16_t>(place >> 16)};
    return std::ranges::any_of(label.holder->parts, [&](const FN_CTLDATA* each) {
        const bool is_before = is_group_box(label) ? !is_group_box(*each) : each->family.takes_text(*each);
        return is_before && each->window && IsWindowVisible(each->window) &&
               gui::area_of(each->window).contains(point);
    });
}

const struct : control_family {
    void made(FN_CTLDATA& label) const override {
        show_edge(label);
        if (is_group_box(label)) return;
        show_text(label);
        if (is_hyperlink(label) && visible_fields(label).text(attribute::pointer).empty())
            gui::set_pointer(label.window, IDC_HAND);
    }

    void assigned(FN_CTLDATA& label, attribute) const override {
        if (label.window) made(label);
    }

    std::optional<LRESULT> take(FN_CTLDATA& label, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        if (is_hyperlink(label)) tell_address(label, message, wparam);
        if (!label.holder) return {};
        if (message == WM_NCHITTEST) return covers_another(label, lparam) ? HTTRANSPARENT : HTCLIENT;
        if (!is_group_box(label)) return {};
        if (message == WM_MOVE || message == WM_SIZE) controls::number_radio_buttons(*label.holder);
        if (message == WM_SETFOCUS)
            if (const HWND button = controls::radio_button_in(label)) SetFocus(button);
        return {};
    }

    void has_told(FN_CTLDATA& label, std::int32_t code, std::uint16_t, LPARAM,
                  event_result& result) const override {
        if (!is_hyperlink(label) || code != BN_CLICKED) return;
        open_address(label);
        result.answer = 0;
    }
} family;

}  // namespace

const control_family& labels() { return family; }
