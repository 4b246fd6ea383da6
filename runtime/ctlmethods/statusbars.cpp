// Methods for the panes of status bars.
#include "gui/controls/statusbar.h"

#include "controls/controls.h"
#include "method.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

using namespace ctlmethods;

namespace {

namespace bars = gui::status_bar;

void count_panes(const FN_CTLDATA& bar) {
    visible_fields(bar).set(attribute::panecount, bars::count(bar.window));
}

bool insert_pane(FN_CTLDATA& bar, std::int32_t before, std::int32_t width) {
    if (width < 0 || !bars::insert(bar.window, before, {.width = width})) return false;
    count_panes(bar);
    return true;
}

bool delete_pane(FN_CTLDATA& bar, std::int32_t number) {
    if (!bars::remove(bar.window, number)) return false;
    count_panes(bar);
    return true;
}

std::int32_t pane_width(HWND bar, std::int32_t number) {
    return bars::find(bar, number) ? bars::width_of(bar, number) : -1;
}

// Changes a property of a pane.
template <typename Property>
bool set(HWND bar, std::int32_t number, Property bars::pane::*which, Property value) {
    const bars::pane* const found = bars::find(bar, number);
    if (!found) return false;
    bars::pane changed = *found;
    changed.*which = value;
    bars::change(bar, number, changed);
    return true;
}

bool set_pane_width(HWND bar, std::int32_t number, std::int32_t width) {
    return width >= 0 && set(bar, number, &bars::pane::width, width);
}

using pane_colour = std::optional<draw::colour> bars::pane::*;

// Returns a colour of a pane: `usual`, that of the bar, when the pane has none of its own.
std::int32_t colour_of(const FN_CTLDATA& bar, std::int32_t number, pane_colour which, draw::colour usual) {
    const bars::pane* const found = bars::find(bar.window, number);
    return found ? static_cast<std::int32_t>((found->*which).value_or(usual).number()) : -1;
}
std::int32_t pane_ground(FN_CTLDATA& bar, std::int32_t number) {
    return colour_of(bar, number, &bars::pane::ground, gui::look_of(bar.window).background);
}
std::int32_t pane_text_colour(FN_CTLDATA& bar, std::int32_t number) {
    return colour_of(bar, number, &bars::pane::text, gui::look_of(bar.window).text);
}

bool set_pane_ground(HWND bar, std::int32_t number, std::int32_t colour) {
    return set(bar, number, &bars::pane::ground, {colour_of_script(colour)});
}
bool set_pane_text_colour(HWND bar, std::int32_t number, std::int32_t colour) {
    return set(bar, number, &bars::pane::text, {colour_of_script(colour)});
}

}  // namespace

OV_METHOD(fnStatusBarInsertPane, success_long, insert_pane)
OV_METHOD(fnStatusBarDeletePane, success_long, delete_pane)
OV_METHOD(fnStatusBarGetPaneWidth, number, pane_width)
OV_METHOD(fnStatusBarSetPaneWidth, success_long, set_pane_width)
OV_METHOD(fnStatusBarGetPaneBackColor, number, pane_ground)
OV_METHOD(fnStatusBarSetPaneBackColor, success_long, set_pane_ground)
OV_METHOD(fnStatusBarGetPaneTextColor, number, pane_text_colour)
OV_METHOD(fnStatusBarSetPaneTextColor, success_long, set_pane_text_colour)
