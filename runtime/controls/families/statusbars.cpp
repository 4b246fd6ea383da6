// Status bars, which stay at the lower edge of their window.
#include "gui/controls/statusbar.h"

#include "controls/controls.h"
#include "engine/errornumbers.h"
#include "menus/menus.h"
#include "win/module.h"
#include "windows/windows.h"

namespace {

namespace bars = gui::status_bar;

void set_colours(const FN_CTLDATA& bar) {
    const visible_fields fields(bar);
    if (fields.is_true(attribute::default_)) return bars::set_colours(bar.window, {});
    bars::set_colours(bar.window, bars::colours{colour_of_script(fields.number(attribute::splitlinecolor)),
                                                colour_of_script(fields.number(attribute::bordercolor)),
                                                fields.is_true(attribute::border)});
}

void set_count(const FN_CTLDATA& bar) {
    const visible_fields fields(bar);
    bars::set_count(bar.window, fields.number(attribute::panecount));
    fields.set(attribute::panecount, bars::count(bar.window));
}

const struct : control_family {
    HWND make(const FN_CTLDATA&, const new_control& wanted) const override {
        new_control ready = wanted;
        ready.text = win::find_string(error::ready);
        return ready.make();
    }
    void made(FN_CTLDATA& bar) const override {
        set_count(bar);
        set_colours(bar);
        if (bar.holder && bar.holder->as_window) holder_sized(bar);
    }
    void assigned(FN_CTLDATA& bar, attribute changed) const override {
        changed == attribute::panecount ? set_count(bar) : set_colours(bar);
    }

    void holder_sized(FN_CTLDATA& bar) const override {
        RECT room{}, area{};
        if (!visible_fields(bar).is_true(attribute::visible) || !GetClientRect(bar.holder->window, &room) ||
            !GetWindowRect(bar.window, &area))
            return;
        const toolbar_room tools = FN_WndToolbarRoom(*bar.holder);
        const int height = area.bottom - area.top;
        MoveWindow(bar.window, tools.left, room.bottom - tools.bottom - height,
                   std::max(0, room.right - tools.left - tools.right), height, true);
    }
    bool is_tab_stop(FN_CTLDATA&) const override { return false; }
} family;

}  // namespace

const control_family& status_bars() { return family; }
