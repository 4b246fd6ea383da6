// Windows, as far as their attributes go.
#include "controls.h"
#include "gui/window.h"
#include "windows.h"

namespace {

window_type type_of(const visible_fields& fields) {
    return static_cast<window_type>(fields.number(attribute::windowtype));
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

    // The menu of an open window changes by a function, which keeps the object and what shows in step.
    bool can_assign(const FN_CTLDATA& window, attribute changed) const override {
        const bool is_scrolled = changed == attribute::hscrollbar || changed == attribute::vscrollbar;
        return changed != attribute::menuobject && !(is_scrolled && window.as_window->is_frame());
    }

    void assigned(FN_CTLDATA& window, attribute changed) const override {
        switch (changed) {
            case attribute::hscrollbar:
            case attribute::vscrollbar:
            case attribute::unitsperline:
            case attribute::linesperpage:
            case attribute::unitspercolumn:
            case attribute::columnsperpage: return FN_WndUpdateScrollRanges(window);
            default: break;
        }
        // A hidden one takes it when it is shown.
        if (changed != attribute::windowstate || !IsWindowVisible(window.window)) return;
        constexpr int commands[] = {SW_RESTORE, SW_MINIMIZE, SW_MAXIMIZE};
        const std::int32_t state = visible_fields(window).number(changed);
        if (state >= 0 && state < static_cast<std::int32_t>(std::size(commands)))
            ShowWindow(window.window, commands[state]);
    }
} family;

}  // namespace

const control_family& window_family() { return family; }
