// Status bars, which stay at the lower edge of their window.
#include "gui/controls/statusbar.h"

#include "controls/controls.h"
#include "engine/errornumbers.h"
#include "gui/theme/theme.h"
#include "gui/words.h"
#include "menus/menus.h"
#include "win/module.h"
#include "windows/frames.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

namespace bars = gui::status_bar;

// Returns the colour of lines. The usual one, a shadow, is replaced where it is too like the background.
draw::colour line_colour(std::int32_t number) {
    constexpr std::int32_t usual = 0x08000010;
    constexpr int least_contrast = 24;
    const draw::colour line = colour_of_script(number);
    const int ground = gui::theme::colours().face.brightness();
    return number == usual && std::abs(line.brightness() - ground) < least_contrast
               ? gui::theme::colours().line
               : line;
}

void set_colours(const FN_CTLDATA& bar) {
    const visible_fields fields(bar);
    if (fields.is_true(attribute::default_)) return bars::set_colours(bar.window, {});
    bars::set_colours(bar.window, bars::colours{line_colour(fields.number(attribute::splitlinecolor)),
                                                line_colour(fields.number(attribute::bordercolor)),
                                                fields.is_true(attribute::border)});
}

void set_count(const FN_CTLDATA& bar) {
    const visible_fields fields(bar);
    bars::set_count(bar.window, fields.number(attribute::panecount));
    fields.set(attribute::panecount, bars::count(bar.window));
}

// Moves the bar to its window's lower edge, even while it is hidden. In a user object it stays in place.
void put_at_edge(const FN_CTLDATA& bar) {
    RECT room{}, area{};
    if (!bar.holder || !bar.holder->as_window || !GetClientRect(bar.holder->window, &room) ||
        !GetWindowRect(bar.window, &area))
        return;
    const toolbar_room tools = toolbars::room_in(*bar.holder);
    if (windows::has_help_line(bar.holder->window)) room.bottom -= windows::help_line_height(*bar.holder);
    const int height = area.bottom - area.top;
    MoveWindow(bar.window, tools.left, room.bottom - tools.bottom - height,
               std::max(0, room.right - tools.left - tools.right), height, true);
}

const struct : control_family {
    HWND make(const FN_CTLDATA&, const new_control& wanted) const override {
        new_control ready = wanted;
        ready.text = gui::word_or_nothing(win::find_string(error::ready));
        return ready.make();
    }
    void made(FN_CTLDATA& bar) const override {
        set_count(bar);
        set_colours(bar);
        put_at_edge(bar);
    }
    void assigned(FN_CTLDATA& bar, attribute changed) const override {
        switch (changed) {
            case attribute::panecount: return set_count(bar);
            case attribute::x:
            case attribute::y:
            case attribute::width:
            case attribute::height: return put_at_edge(bar);
            default: return set_colours(bar);
        }
    }
    void holder_sized(FN_CTLDATA& bar) const override { put_at_edge(bar); }
    bool is_tab_stop(FN_CTLDATA&) const override { return false; }
} family;

}  // namespace

const control_family& status_bars() { return family; }
