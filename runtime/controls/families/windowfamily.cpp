// The family of windows: what assignments to their attributes do.
#include "controls/controls.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "gui/menu.h"
#include "gui/window.h"
#include "menus/menus.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "windows/windows.h"

namespace {

window_type type_of(const visible_fields& fields) {
    return static_cast<window_type>(fields.number(attribute::windowtype));
}

// Removes the window's menu when `menuname` becomes empty. Any other name is an error.
void take_menu_away(FN_CTLDATA& window) {
    COB_THIS* session = window.session;
    const visible_fields fields(window);
    const objmgr::object_in_use menu(session, fields.object(attribute::menuobject));
    if (!fields.text(attribute::menuname).empty()) {
        fields.set(attribute::menuname, menu ? ob_get_obinst_record(menu)->class_name : u"");
        rt_formatted_error(session, error::cannot_assign_field, u"menuname");
        return;
    }
    menus::destroy_bar(window);
    if (menu) ob_destroy_obinst(session, menu);
}

const struct : control_family {
    void choose_styles(const visible_fields& fields, control_styles& styles) const override {
        const window_type type = type_of(fields);
        if (type == window_type::response) {
            styles.style &= ~(WS_MINIMIZEBOX | WS_MAXIMIZEBOX | WS_HSCROLL | WS_VSCROLL | WS_THICKFRAME);
            styles.extended_style |= WS_EX_DLGMODALFRAME;
        } else if (type >= window_type::frame) {
            styles.style &= ~(WS_HSCROLL | WS_VSCROLL);
        }
    }

    // A function changes the menu of an open window. Scripts can only empty `menuname`, which removes it.
    bool can_assign(const FN_CTLDATA& window, attribute changed) const override {
        const window_state& state = *window.as_window;
        switch (changed) {
            case attribute::menuobject: return false;
            case attribute::menuname: return menus::menu_of(window) && !state.is_frame() && !state.is_sheet();
            case attribute::hscrollbar:
            case attribute::vscrollbar: return !state.is_frame();
            default: return true;
        }
    }

    // A frame shows the menus of its sheets, so it also handles their shortcuts.
    bool takes_shortcut(FN_CTLDATA& window, const MSG& message) const override {
        const auto menu = gui::menu_bar_of(window.window);
        return menu && gui::take_shortcut(window.window, menu, message);
    }

    void assigned(FN_CTLDATA& window, attribute changed) const override {
        switch (changed) {
            case attribute::hscrollbar:
            case attribute::vscrollbar:
            case attribute::unitsperline:
            case attribute::linesperpage:
            case attribute::unitspercolumn:
            case attribute::columnsperpage: return windows::update_scroll_ranges(window);
            case attribute::righttoleft: return toolbars::fit_to_window(window);
            case attribute::centered:
                return visible_fields(window).is_true(changed) && !IsZoomed(window.window)
                           ? windows::center(window.window)
                           : void();
            default: break;
        }
        if (changed == attribute::menuname) return take_menu_away(window);
        if (changed == attribute::visible)
            return window.as_window->is_sheet() ? void() : windows::show(window);
        toolbars::field_assigned(window, changed);
        // A hidden window gets its state when it is shown.
        if (changed != attribute::windowstate || !IsWindowVisible(window.window)) return;
        constexpr int commands[] = {SW_RESTORE, SW_MINIMIZE, SW_MAXIMIZE};
        const std::int32_t state = visible_fields(window).number(changed);
        if (state >= 0 && state < static_cast<std::int32_t>(std::size(commands)))
            ShowWindow(window.window, commands[state]);
    }
} family;

}  // namespace

const control_family& window_family() { return family; }
