// The tool bar: fields that open a menu, and buttons.
#include "bars.h"
#include "commands.h"
#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/controls/common.h"
#include "gui/drawings.h"
#include "gui/pointers.h"
#include "gui/theme/theme.h"
#include "gui/tips.h"
#include "gui/windowclass.h"
#include "gui/words.h"
#include "richcontrol.h"

namespace rich_text {

namespace {

using gui::theme::state;

constexpr int margin = 4, button = 24, gap = 9, picture = 16;

class tool_bar final : public gui::control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

  protected:
    void paint(draw::painter& on) override;

  private:
    // Points into the list of all tools. The address serves as the tool's identity when it is
    // compared with the hot or the pressed one.
    struct placed_tool {
        const tool* is;
        draw::rectangle place;
    };
    std::vector<placed_tool> tools() const;
    const tool* tool_at(draw::point at) const;
    rich_control* owner() const { return control_of(GetParent(window())); }
    void point_at(const tool* now);
    void press(const tool& pressed);
    void paint_tool(draw::painter& on, const rich_control& text, const placed_tool& each);
    void describe(gui::accessible& what, std::intptr_t part) override;

    // Filled when a tool is first painted. A picture that couldn't be had is asked for again at
    // the next painting.
    std::map<const tool*, std::shared_ptr<const draw::picture>> pictures_;
    const tool* hot_ = nullptr;
    // Stays set only for buttons, between press and release. Fields act at once and don't wait for
    // the release.
    const tool* pressed_ = nullptr;
};

// A tool without a command is a separator, and its width is just the gap.
int width_of(const tool& each) {
    if (each.does == command::none) return gap;
    if (each.does == command::faces) return 140;
    return each.does == command::sizes ? 50 : button;
}

// Returns the tools for which the bar has room.
std::vector<tool_bar::placed_tool> tool_bar::tools() const {
    // Worked out anew for each call, so the places fit the present width of the bar and needn't be
    // updated when it changes.
    std::vector<placed_tool> placed;
    int left = margin;
    for (const tool& each : all_tools()) {
        const int right = left + width_of(each);
        // Stops at the first tool without room, even if a narrower one after it would fit. So the
        // index of a placed tool is also its index among all tools.
        if (right > area().right) break;
        const bool is_field = !each.drawing && each.does != command::none;
        // A field gives up 4 pixels at its right as a distance to the next tool: one of 140 that
        // starts at 4 is painted up to 140, and the next starts at 144.
        placed.push_back({&each, {left, margin, right - (is_field ? margin : 0), margin + button}});
        left = right;
    }
    return placed;
}

const tool* tool_bar::tool_at(draw::point at) const {
    for (const placed_tool& each : tools())
        if (each.is->does != command::none && each.place.contains(at)) return each.is;
    return nullptr;
}

void tool_bar::point_at(const tool* now) {
    // Mouse movements within the same tool end here, without painting again or offering the tip
    // anew.
    if (std::exchange(hot_, now) == now) return;
    invalidate();
    for (const placed_tool& each : tools())
        if (each.is == now) return gui::offer_tip(window(), each.place, gui::word(now->text));
    // Over a separator, an empty place or outside the bar, an empty tip replaces the last one.
    gui::offer_tip(window(), {}, {});
}

// A button sends its command to the text control, a field opens its menu below itself. Both first
// give the focus back to the text.
void tool_bar::press(const tool& chosen) {
    rich_control* const text = owner();
    if (!text || !text->can_do(chosen.does)) return;
    const HWND around = text->window();
    SetFocus(around);
    // The change of focus runs other handlers, which may destroy the bar.
    if (gone()) return;
    if (chosen.drawing) {
        SendMessageW(around, WM_COMMAND, static_cast<WPARAM>(chosen.does), 0);
        return;
    }
    // The place is looked up again because callers pass only the tool. A field for which the bar
    // has no room opens nothing.
    for (const placed_tool& each : tools()) {
        if (each.is != &chosen) continue;
        POINT corner{each.place.left, each.place.bottom};
        ClientToScreen(window(), &corner);
        gui::pop_up(text->menu_of(chosen.does), around, {corner.x, corner.y});
        return;
    }
}

std::intptr_t tool_bar::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_MOUSEMOVE: return point_at(tool_at(gui::place_in(second))), 0;
        case WM_MOUSELEAVE: return point_at(nullptr), 0;
        case WM_LBUTTONDOWN:
        // Windows reports the second of two quick clicks as a double click. Treating it as a press
        // keeps fast clicking from losing every other one.
        case WM_LBUTTONDBLCLK:
            pressed_ = tool_at(gui::place_in(second));
            // Clears pressed_ before the menu opens, so that no field remains pressed while it is
            // up.
            if (pressed_ && !pressed_->drawing) return press(*std::exchange(pressed_, nullptr)), 0;
            if (pressed_) SetCapture(window());
            invalidate();
            return 0;
        case WM_LBUTTONUP: {
            // Taken out before the release, because ReleaseCapture sends WM_CAPTURECHANGED, which
            // clears pressed_. The command runs only if the pointer is still on the same tool, so
            // dragging away cancels it.
            const tool* const chosen = std::exchange(pressed_, nullptr);
            if (chosen) ReleaseCapture();
            if (!gone() && chosen && chosen == tool_at(gui::place_in(second))) press(*chosen);
            return 0;
        }
        case WM_CAPTURECHANGED:
            pressed_ = nullptr;
            invalidate();
            return 0;
        case BM_CLICK:  // sent by screen readers
            // Parts are numbered from 1, as in describe, and 0 stands for none of them.
            if (first > 0 && first <= all_tools().size()) press(all_tools()[first - 1]);
            return 0;
        default: break;
    }
    return control::handle(number, first, second);
}

void tool_bar::describe(gui::accessible& what, std::intptr_t part) {
    if (part == OBJID_CLIENT) {
        what.role = gui::accessible_role::tool_bar;
        what.parts = static_cast<int>(all_tools().size());
        return;
    }
    const rich_control* const text = owner();
    const std::vector<placed_tool> placed = tools();
    if (!text || part < 1 || static_cast<std::size_t>(part) > placed.size()) return;
    const auto& [found, place] = placed[static_cast<std::size_t>(part) - 1];
    // Accessible places are on the screen, while tools have theirs within the bar.
    POINT corner{place.left, place.top};
    ClientToScreen(window(), &corner);
    what.place = draw::rectangle::at({corner.x, corner.y}, place.area());
    if (found->does == command::none) {
        what.role = gui::accessible_role::separator;
        return;
    }
    what.role = found->drawing ? gui::accessible_role::button : gui::accessible_role::drop_list;
    what.name = gui::word(found->text);
    what.enabled = text->can_do(found->does);
    // Fields show a value and have no pressed state.
    what.pressed = found->drawing && text->has_format(found->does);
    what.action = u"press";
}

void tool_bar::paint_tool(draw::painter& on, const rich_control& text, const placed_tool& each) {
    const tool& shown = *each.is;
    const bool is_enabled = text.can_do(shown.does);
    state how = gui::theme::when(!is_enabled, state::disabled) | gui::theme::when(&shown == hot_, state::hot);
    if (shown.does == command::none) {
        const int middle = (each.place.left + each.place.right) / 2;
        gui::theme::paint(on, gui::theme::part::tool_separator, how,
                          {middle - 2, each.place.top, middle + 2, each.place.bottom});
        return;
    }
    if (!shown.drawing) {
        gui::theme::paint(on, gui::theme::part::field, how, each.place);
        // The text keeps 6 pixels from the left edge and ends where the arrow begins, 18 pixels
        // before the right edge.
        draw::rectangle room = each.place.shrunk(6, 0);
        const draw::rectangle arrow{each.place.right - 18, each.place.top, each.place.right,
                                    each.place.bottom};
        gui::theme::paint(on, gui::theme::part::drop_button, how, arrow);
        room.right = arrow.left;
        on.write(room, text.value_of(shown.does), *gui::theme::usual_font(),
                 gui::theme::text_colour(gui::theme::part::field, how),
                 {.down = draw::level::middle, .single = true, .too_long = draw::shorten::end});
        return;
    }
    // A held button looks pressed only while the pointer is on it, which shows whether a release
    // would still run the command.
    how |= gui::theme::when(&shown == pressed_ && &shown == hot_, state::pressed) |
           gui::theme::when(text.has_format(shown.does), state::checked);
    gui::theme::paint(on, gui::theme::part::tool_button, how, each.place);
    // Centres the picture: (24 - 16) / 2 leaves 4 pixels on each side.
    const int inset = (button - picture) / 2;
    auto& drawn = pictures_[&shown];
    if (!drawn) drawn = gui::drawing_of(shown.drawing);
    if (drawn)
        on.put({each.place.left + inset, each.place.top + inset}, *drawn,
               {.grey = !is_enabled, .transparency = is_enabled ? 0 : 50});
}

void tool_bar::paint(draw::painter& on) {
    gui::theme::paint(on, gui::theme::part::tool_bar, state::normal, area());
    on.fill({0, area().bottom - 1, area().right, area().bottom}, gui::theme::colours().light_line);
    if (const rich_control* const text = owner())
        for (const placed_tool& each : tools()) paint_tool(on, *text, each);
}

const bool is_known = gui::register_kind(tool_bar_kind, gui::procedure_of<tool_bar>);

}  // namespace

}  // namespace rich_text
