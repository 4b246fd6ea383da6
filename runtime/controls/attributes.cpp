// Applies the attributes that many classes share: place, styles, font, colours, transparency. This happens
// when a control is made, and again when a script assigns one of the fields.
#include "app/records/controldata.h"
#include "draw/contrast.h"
#include "elements.h"
#include "gui/docking.h"
#include "gui/window.h"
#include "menus/menus.h"
#include "objmgr/objects.h"
#include "sysfunc/units.h"
#include "systemtypes/controls.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/lists.h"
#include "systemtypes/ribbon.h"
#include "systemtypes/windows.h"
#include "windows/resources/resources.h"

namespace {

using namespace system_type;

std::int32_t to_pixels(const visible_fields& fields, attribute name, bool across) {
    return FN_ConvertUnits(fields.number(name), across ? x_units_to_pixels : y_units_to_pixels);
}

bool is_docked(const FN_CTLDATA& record) {
    return record.as_window && record.as_window->kind == window_kind::docked_sheet;
}

// Returns the window from whose inner corner the control's place counts; null for the screen's corner.
HWND place_counts_from(const FN_CTLDATA& record) {
    if (!(GetWindowLongPtrW(record.window, GWL_STYLE) & WS_CHILD)) return nullptr;
    if (!is_docked(record)) return GetParent(record.window);
    return gui::docking::state_of(record.window) == gui::docking::state::floating ? nullptr : record.opener;
}

void add_border(const visible_fields& fields, control_styles& styles) {
    if (fields.is_true(attribute::border3d)) {
        styles.extended_style |= WS_EX_CLIENTEDGE;
        return;
    }
    // Check boxes and group boxes have no attribute `border`, and their edges are drawn inside.
    if (!fields.has(attribute::borderstyle) || !fields.is_true(attribute::border)) return;
    switch (fields.number(attribute::borderstyle)) {
        case borderstyle::item::borderbox: styles.style |= WS_BORDER; break;
        case borderstyle::item::border3d: styles.extended_style |= WS_EX_CLIENTEDGE; break;
        default: break;  // the control's family draws edges inside
    }
}

draw::font_request request_of(const visible_fields& fields, const font_attributes& names) {
    enum pitch : std::int32_t { fixed = 1, variable = 2 };
    constexpr unsigned family_shift = 4;
    draw::font_request request;
    request.face = fields.text(names.face);
    request.weight = fields.number(names.weight);
    request.italic = fields.is_true(names.italic);
    request.underlined = fields.is_true(names.underline);
    request.char_set = static_cast<std::uint8_t>(fields.number(names.character_set));
    const std::int32_t pitch = fields.number(names.pitch), family = fields.number(names.family);
    request.pitch_and_family =
        static_cast<std::uint8_t>((pitch == fixed || pitch == variable ? pitch : 0) |
                                  (family >= 1 && family <= 5 ? family << family_shift : 0));
    return request;
}

// Whether transparency fades only the texts of such a control, not its background. Lists fade their rows.
bool fades_text_alone(std::uint16_t class_id) {
    constexpr std::uint16_t classes[] = {commandbutton::id,   picturebutton::id,  checkbox::id,
                                         radiobutton::id,     groupbox::id,       statictext::id,
                                         statichyperlink::id, singlelineedit::id, multilineedit::id,
                                         editmask::id,        listview::id,       treeview::id};
    return std::ranges::count(classes, class_id);
}

// Applies the theme's colours. A program that sets only the background expects the usual text colour on it. A
// text colour without a background is changed until it can be read.
void fit_to_theme(const FN_CTLDATA& record, const gui::theme::element& theme, gui::look& look) {
    const visible_fields fields(record);
    constexpr std::uint32_t names = ~(colour_below_flags | mixed_colour);
    const auto is_own = [&](attribute name) {
        return fields.has(name) && !(static_cast<std::uint32_t>(fields.number(name)) & names);
    };
    const bool has_ground = is_own(attribute::backcolor), has_text = is_own(attribute::textcolor);
    if (has_ground && !has_text) look.text = gui::theme::built_in_colours().text;
    if (theme.ground) {
        look.background = *theme.ground;
        look.see_through = false;
    }
    if (theme.text) look.text = *theme.text;
    if (theme.text || !has_text || has_ground) return;
    const bool shows_holder = look.see_through && record.holder && record.holder->window;
    const draw::colour ground =
        shows_holder ? gui::look_of(record.holder->window).background : look.background;
    look.text = draw::readable(look.text, ground, gui::theme::colours().text);
}

}  // namespace

void controls::set_pixels(const visible_fields& fields, attribute name, std::int32_t pixels, bool across) {
    if (fields.its_class().id == window::id && to_pixels(fields, name, across) == pixels) return;
    fields.set(name, FN_ConvertUnits(pixels, across ? x_pixels_to_units : y_pixels_to_units));
}

draw::point controls::origin_of(FN_CTLDATA* holder) {
    if (!holder || !holder->as_window || holder->as_window->is_frame()) return {};
    const toolbar_room room = toolbars::room_in(*holder);
    return {room.left, room.top};
}

draw::rectangle controls::place_of(const visible_fields& fields) {
    const auto pixels = [&](attribute name, bool across) {
        const std::int32_t found = to_pixels(fields, name, across);
        set_pixels(fields, name, found, across);
        return found;
    };
    const draw::point corner{pixels(attribute::x, true), pixels(attribute::y, false)};
    return draw::rectangle::at(corner, {pixels(attribute::width, true), pixels(attribute::height, false)});
}

draw::rectangle controls::fit_on_screen(const FN_CTLDATA& window, const draw::rectangle& wanted) {
    constexpr std::int32_t usual_x = 457, usual_y = 400;  // the class's initial values
    if (window.as_window->kind == window_kind::child || window.as_window->is_sheet()) return wanted;
    const visible_fields fields(window);
    const draw::rectangle room = gui::room_on_screen(wanted.corner());
    draw::rectangle place = wanted;
    if (place.width() > room.width()) place.left = room.left, place.right = room.right;
    if (place.height() > room.height()) place.top = room.top, place.bottom = room.bottom;
    const bool moves_across = fields.number(attribute::x) == usual_x,
               moves_down = fields.number(attribute::y) == usual_y;
    return place.moved(moves_across ? std::min(room.right - place.right, 0) : 0,
                       moves_down ? std::min(room.bottom - place.bottom, 0) : 0);
}

void controls::store_place(FN_CTLDATA& record) {
    if (!record.object || !record.window || IsIconic(record.window)) return;
    const draw::rectangle area = gui::area_of(record.window, place_counts_from(record));
    const draw::point origin = origin_of(record.holder);
    const visible_fields fields(record);
    set_pixels(fields, attribute::x, area.left - origin.x, true);
    set_pixels(fields, attribute::y, area.top - origin.y, false);
    if (is_docked(record))
        fields.set(attribute::dockingstate, static_cast<std::int32_t>(gui::docking::state_of(record.window)));
}

void controls::store_size(FN_CTLDATA& record) {
    if (!record.object || !record.window || IsIconic(record.window)) return;
    const draw::size size = gui::area_of(record.window).area();
    const visible_fields fields(record);
    set_pixels(fields, attribute::width, size.width, true);
    set_pixels(fields, attribute::height, size.height, false);
}

control_styles controls::styles_of(const visible_fields& fields, const control_family& family) {
    const visible_class& its_class = fields.its_class();
    control_styles styles{its_class.style, its_class.extended_style, its_class.flags};
    if (its_class.id != window::id) styles.style |= WS_CHILD | WS_CLIPSIBLINGS;
    for (const style_rule& rule : its_class.styles) {
        const std::uint32_t bits = rule.bits_for(fields.number_at(rule.field));
        switch (rule.word) {
            case style_word::style: styles.style |= bits; break;
            case style_word::extended: styles.extended_style |= bits; break;
            case style_word::flags: styles.flags |= bits; break;
        }
    }
    add_border(fields, styles);
    family.choose_styles(fields, styles);
    return styles;
}

control_styles styles_in(const FN_CTLDATA& control, FN_CTLDATA* holder) {
    control_styles styles = controls::styles_of(visible_fields(control), control.family);
    const FN_CTLDATA* const window = holder ? holder->window_around() : nullptr;
    const bool can_begin_there =
        control.its_class.has(attribute::righttoleftlayout) || control.class_id() == ribbonbar::id;
    const bool is_there = window && gui::style_of(window->window).extended_style & WS_EX_RIGHT;
    if (is_there && can_begin_there) styles.extended_style |= WS_EX_LAYOUTRTL;
    // A Gridlet may be right-to-left by its own attribute. WS_EX_LAYOUTRTL alone puts its scroll bar on the
    // left; together with WS_EX_LEFTSCROLLBAR it would be on the right.
    if (control.class_id() == gridlet::id && (is_there || styles.extended_style & WS_EX_RIGHT))
        styles.extended_style = (styles.extended_style & ~WS_EX_LEFTSCROLLBAR) | WS_EX_LAYOUTRTL;
    return styles;
}

std::shared_ptr<const draw::font> controls::font_of(const visible_fields& fields,
                                                    const font_attributes& names) {
    return windows::find_font(request_of(fields, names), fields.number(names.size));
}

void controls::set_look(FN_CTLDATA& record) {
    if (!record.window || !record.object) return;
    constexpr int window_text = 8;
    const visible_fields fields(record);
    const gui::theme::element theme = theme_of(record);
    const gui::theme::with_colours its_own(theme.colours);
    gui::look look;
    look.colours = theme.colours;
    if (fields.has(attribute::facename)) look.font = controls::font_of(fields);
    look.text = draw::colour::of_number(GetSysColor(window_text));
    if (fields.has(attribute::textcolor)) look.text = colour_of_script(fields.number(attribute::textcolor));
    if (fields.has(attribute::backcolor)) {
        const std::int32_t ground = fields.number(attribute::backcolor);
        look.see_through = (static_cast<std::uint32_t>(ground) & transparent_colour) != 0;
        look.background = colour_of_script(ground);
    } else if (fields.has(attribute::kept_backcolor)) {
        // Scripts set this control's background directly, not by an attribute.
        const gui::look now = gui::look_of(record.window);
        look.see_through = now.see_through;
        look.background = now.background;
    } else if (record.class_id() == datepicker::id) {
        constexpr int window_ground = 5;
        look.background = draw::colour::of_number(GetSysColor(window_ground));
    } else if (record.holder && record.holder->window) {
        // A button has no background colour of its own.
        look.background = gui::look_of(record.holder->window).background;
    }
    if (theme.colours && theme.applies) fit_to_theme(record, theme, look);
    const std::int32_t wanted = fields.number(attribute::transparency),
                       transparency = std::clamp(wanted, 0, 100);
    if (transparency != wanted) fields.set(attribute::transparency, transparency);
    (fades_text_alone(record.class_id()) ? look.text_transparency : look.transparency) = transparency;
    gui::set_look(record.window, look);
}
