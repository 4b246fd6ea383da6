// Paints toolbars and single buttons for a host, and lists the stock pictures for them.
#include "draw/painter.h"
#include "gui/theme/theme.h"
#include "toolbars.h"
#include "toolbarset.h"
#include "windows/resources/resources.h"
#include "windows/resources/stocknames.h"

using namespace toolbars;

namespace {

// Paints a button outside of a toolbar, on a toolbar's background.
void paint_alone(draw::painter& on, const ToolBarSet& set, fn_toolitem button) {
    button.command = tool_separator;  // never drawn as under the pointer
    gui::theme::paint(on, gui::theme::part::tool_bar, gui::theme::state::normal, button.place);
    ToolBarGroup alone;
    paint_button(on, set, alone, button);
}

}  // namespace

void FN_ToolBarPaint(HWND bar, std::uint32_t device, std::int32_t down) {
    ToolBarSet* const set = set_of_bar(bar);
    draw::painter* const on = draw::painter::of_number(device);
    if (!set || !on) return;
    const auto moved = on->move_origin({0, down});
    paint_bars(*set, bar, *on);
}

std::uint32_t FN_ToolItemGetExtents(ToolBarSet* set) {
    if (!set) return 0;
    const draw::size face = set->metrics.face;
    return static_cast<std::uint32_t>(face.width) | static_cast<std::uint32_t>(face.height) << 16;
}

draw::picture* FN_ToolItemGetBitmap(ToolBarSet* set, std::uint16_t command, const char16_t* text,
                                    const draw::picture* picture) {
    constexpr std::uint16_t first_with_arrow = 700, last_with_arrow = 819;
    if (!set) return nullptr;
    fn_toolitem button;
    if (text) read_text(text, button);
    if (command != tool_separator) {
        button.down = command % 2;
        button.drops = command >= first_with_arrow && command <= last_with_arrow;
        button.picture = picture ? std::make_shared<draw::picture>(*picture)
                                 : picture_of(*set, static_cast<std::uint16_t>(command - command % 2));
    }
    draw::size area = set->metrics.face;
    if (button.drops) area.width += tool_metrics::arrow;
    button.place = draw::rectangle::at({}, area);
    auto made = std::make_unique<draw::picture>(area);
    draw::painter on(*made);
    paint_alone(on, *set, std::move(button));
    return made.release();
}

void FN_ToolItemDrawStock(ToolBarSet* set, std::uint32_t device, std::int32_t x, std::int32_t y,
                          const char16_t* picture) {
    draw::painter* const on = draw::painter::of_number(device);
    if (!set || !on) return;
    const tool_metrics before = std::exchange(set->metrics, {});  // no room for a label
    fn_toolitem button{.picture = windows::find_picture(set->session, picture ? picture : u"")};
    button.place = draw::rectangle::at({x, y}, set->metrics.face);
    paint_alone(*on, *set, std::move(button));
    set->metrics = before;
}

std::uint32_t FN_ToolItemListStock(ToolBarSet*, HWND window, std::uint32_t message) {
    std::uint32_t count = 0;
    while (const char16_t* const name = FN_ResGetBitmapName(count++))
        SendMessageW(window, message, 0, reinterpret_cast<LPARAM>(name));
    return count;
}
