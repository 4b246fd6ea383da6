/*
 * Turns colours into hue, strength and light and back, and provides two controls for choosing a
 * colour. In both, keys and the mouse end in `pick`, which stores the choice first and then tells
 * the parent, so that the parent can read it at once. `choose` only stores and redraws, and thus
 * the dialog can set the controls without hearing an echo. The functions at the end look up the
 * control behind a window; where they get none, they do nothing or return an empty choice.
 */
#include "gui/dialogs/colourparts.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/control.h"
#include "gui/controls/button/button.h"
#include "gui/controls/common.h"
#include "gui/keys.h"
#include "gui/theme/theme.h"
#include "gui/window/parts.h"
#include "win/utf8.h"

namespace gui {

// Light is the largest part, strength the span in relation to it, and hue a place on a circle of
// six sections. #203070 is 32, 48, 112: `turn` is 4 - 16/80 = 3.8, so the hue is 228, the strength
// 80/112 = 0.71 and the light 112/255 = 0.44.
tone tone::of(draw::colour ink) {
    const double red = ink.red / 255.0, green = ink.green / 255.0, blue = ink.blue / 255.0;
    const double most = std::max({red, green, blue}), span = most - std::min({red, green, blue});
    // Greys have no hue, and the divisions below would be by zero.
    if (span <= 0) return {0, 0, most};
    const double turn = most == red     ? (green - blue) / span
                        : most == green ? 2 + (blue - red) / span
                                        : 4 + (red - green) / span;
    // `fmod` keeps the sign, so 360 is added first: a red with some blue has a negative turn, and
    // -0.5 becomes 330.
    return {std::fmod(turn * 60 + 360, 360), span / most, most};
}

// Each part falls from `light` by up to `strength` of it, depending on where its offset puts it on
// the circle. For hue 228 red is at 2.8 and falls fully, green at 0.8 falls by four fifths, and
// blue at 4.8 stays. That gives 32, 48, 112 again for the example in `of`.
draw::colour tone::ink() const {
    const auto part = [this](double from) {
        const double at = std::fmod(from + hue / 60, 6);
        const double value = light - light * strength * std::clamp(std::min(at, 4 - at), 0.0, 1.0);
        return static_cast<std::uint8_t>(std::lround(value * 255));
    };
    return {part(5), part(3), part(1)};
}

std::u16string tone::name() const {
    // Upper bounds, of which the first above the hue counts. Red has both ends of the circle, and
    // 361 lets a hue of 360 find a name too.
    constexpr std::pair<double, std::string_view> hues[]{{15, "red"},     {42, "orange"}, {70, "yellow"},
                                                         {165, "green"},  {200, "cyan"},  {255, "blue"},
                                                         {290, "violet"}, {345, "pink"},  {361, "red"}};
    std::string text;
    if (strength < 0.08) {
        text = light > 0.98 ? "white" : light < 0.02 ? "black" : "grey";
    } else {
        // "dark" goes before "light": strength 0.3 with light 0.5 is dark.
        text = light < 0.7 ? "dark " : strength < 0.5 ? "light " : "";
        text += std::ranges::find_if(hues, [this](const auto& each) { return hue < each.first; })->second;
    }
    return win::from_utf8(text + ", " + draw::write_colour(ink()));
}

namespace {

class swatch_control final : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    // Copies the colours, so a temporary may be passed, and leaves the mark at its number.
    void show(std::span<const draw::colour> colours) {
        colours_.assign(colours.begin(), colours.end());
        invalidate();
    }
    void choose(int which) {
        if (std::exchange(chosen_, which) != which) invalidate();
    }
    int chosen() const { return chosen_; }

  protected:
    void paint(draw::painter& on) override;

  private:
    int count() const { return static_cast<int>(colours_.size()); }
    draw::rectangle place_of(int which) const {
        return draw::rectangle::at(
            {which % swatches::columns * swatches::side, which / swatches::columns * swatches::side},
            {swatches::side, swatches::side});
    }
    // Ignores numbers outside the table, so keys and clicks beyond it change nothing. The parent
    // may close the dialog when it is told, hence that comes last.
    void pick(int which) {
        if (which < 0 || which >= count()) return;
        choose(which);
        tell_parent(BN_CLICKED);
    }
    bool press_key(std::uintptr_t key);
    void describe(accessible& what, std::intptr_t part) override;

    std::vector<draw::colour> colours_;
    int chosen_ = -1;
};

void swatch_control::paint(draw::painter& on) {
    const theme::palette& colours = theme::colours();
    for (int which = 0; which < count(); ++which) {
        const draw::rectangle place = place_of(which).shrunk(1);
        // With nothing chosen the first swatch shows the focus, as the keys start from there.
        const bool marked = which == chosen_ || (focused() && chosen_ < 0 && !which);
        if (marked)
            on.shape(draw::shape_kind::rounded, place,
                     draw::pen(focused() ? colours.accent : colours.mark_line, 2), {}, {5, 5});
        on.shape(draw::shape_kind::rounded, place.shrunk(marked ? 3 : 2), draw::pen(colours.line),
                 colours_[static_cast<std::size_t>(which)], {3, 3});
    }
}

bool swatch_control::press_key(std::uintptr_t key) {
    const int step = key == VK_LEFT    ? -1
                     : key == VK_RIGHT ? 1
                     : key == VK_UP    ? -swatches::columns
                     : key == VK_DOWN  ? swatches::columns
                                       : 0;
    if (!step && key != VK_SPACE) return false;
    // Left from 8 goes to 7, the end of the row above; down from the last row is ignored in
    // `pick`. Space picks the current one again.
    pick(std::max(0, chosen_) + step);
    return true;
}

void swatch_control::describe(accessible& what, std::intptr_t part) {
    if (part == OBJID_CLIENT) {
        what.role = accessible_role::list;
        what.parts = count();
        // Parts count from 1, so 0 means that none is chosen.
        what.current = chosen_ + 1;
    } else if (part > 0 && part <= count()) {
        const int which = static_cast<int>(part - 1);
        what.role = accessible_role::list_item;
        what.name = tone::of(colours_[static_cast<std::size_t>(which)]).name();
        what.place = place_of(which).moved(inner_on_screen(window()).corner());
        what.selectable = true;
        what.selected = which == chosen_;
        what.focused = focused() && what.selected;
    }
}

std::intptr_t swatch_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: {
            SetFocus(window());
            const draw::point place = place_in(second);
            // Setting the focus runs other handlers, which may destroy the window. A click right
            // of the last column would count as the first of the next row.
            if (gone() || place.x >= swatches::side * swatches::columns) return 0;
            pick(place.y / swatches::side * swatches::columns + place.x / swatches::side);
            // The parent was told of the click in `pick` and may have destroyed the window.
            if (number == WM_LBUTTONDBLCLK && !gone()) tell_parent(BN_DBLCLK);
            return 0;
        }
        case WM_KEYDOWN:
            if (press_key(first)) return 0;
            break;
        default: break;
    }
    return control::handle(number, first, second);
}

// Hue runs from left to right, strength from bottom to top. Light is only carried along and isn't
// seen in the field.
class spectrum_control final : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    const tone& chosen() const { return chosen_; }
    void choose(const tone& which) {
        chosen_ = which;
        invalidate();
    }

  protected:
    void paint(draw::painter& on) override;
    void changed() override { drawn_.reset(); }
    void describe(accessible& what, std::intptr_t part) override {
        if (part != OBJID_CLIENT) return;
        what.role = accessible_role::slider;
        what.name = chosen_.name();
        what.value = {0, 359, chosen_.hue};
    }

  private:
    void pick(double hue, double strength) {
        // Dragging may leave the field, and keys stop at its edges. A hue of 360 would be the same
        // red as 0.
        choose({std::clamp(hue, 0.0, 359.0), std::clamp(strength, 0.0, 1.0), chosen_.light});
        tell_parent(BN_CLICKED);
    }
    void pick_at(draw::point place) {
        const draw::rectangle room = area().shrunk(1);
        // Takes off the frame of one pixel, and divides by one less than the width so that the
        // last pixel reaches the full 360. `max` avoids a division by zero in a tiny control.
        pick(360.0 * (place.x - 1) / std::max(1, room.width() - 1),
             1 - 1.0 * (place.y - 1) / std::max(1, room.height() - 1));
    }
    bool press_key(std::uintptr_t key);

    tone chosen_;
    std::unique_ptr<draw::picture> drawn_;  // with full light
};

void spectrum_control::paint(draw::painter& on) {
    const draw::rectangle room = area().shrunk(1);
    if (room.empty()) return;
    // A tone is worked out for each pixel, so the picture is kept until `changed` drops it; moving
    // the mark only puts it again.
    if (!drawn_) {
        drawn_ = std::make_unique<draw::picture>(room.area());
        std::uint32_t* pixel = drawn_->pixels().data();
        for (int y = 0; y < room.height(); ++y)
            for (int x = 0; x < room.width(); ++x)
                *pixel++ = tone{360.0 * x / room.width(), 1 - 1.0 * y / room.height(), 1}.ink().pixel();
    }
    on.put(room.corner(), *drawn_);
    on.shape(draw::shape_kind::rectangle, area(),
             draw::pen(focused() ? theme::colours().accent : theme::colours().field_line), {});
    const int x = room.left + static_cast<int>(chosen_.hue / 360 * room.width()),
              y = room.top + static_cast<int>((1 - chosen_.strength) * room.height());
    // White under black keeps the ring visible on dark and on light colours.
    on.shape(draw::shape_kind::oval, {x - 6, y - 6, x + 7, y + 7}, draw::pen(draw::white, 3), {});
    on.shape(draw::shape_kind::oval, {x - 6, y - 6, x + 7, y + 7}, draw::pen(draw::black), {});
}

bool spectrum_control::press_key(std::uintptr_t key) {
    constexpr double turn = 4, step = 0.02;
    switch (key) {
        case VK_LEFT: pick(chosen_.hue - turn, chosen_.strength); return true;
        case VK_RIGHT: pick(chosen_.hue + turn, chosen_.strength); return true;
        case VK_UP: pick(chosen_.hue, chosen_.strength + step); return true;
        case VK_DOWN: pick(chosen_.hue, chosen_.strength - step); return true;
        default: return false;
    }
}

std::intptr_t spectrum_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN:
            SetFocus(window());
            if (gone()) return 0;
            // With the capture, dragging goes on outside the control. Taking it can run other
            // handlers too, so `gone` is asked again.
            SetCapture(window());
            if (!gone()) pick_at(place_in(second));
            return 0;
        case WM_MOUSEMOVE:
            if (GetCapture() == window()) pick_at(place_in(second));
            return 0;
        case WM_LBUTTONUP:
            if (GetCapture() == window()) ReleaseCapture();
            return 0;
        case WM_KEYDOWN:
            if (press_key(first)) return 0;
            break;
        default: break;
    }
    return control::handle(number, first, second);
}

}  // namespace

std::unique_ptr<control> make_swatches(HWND window) { return std::make_unique<swatch_control>(window); }
std::unique_ptr<control> make_spectrum(HWND window) { return std::make_unique<spectrum_control>(window); }

void swatches::show(HWND window, std::span<const draw::colour> colours) {
    if (auto* const own = control_of<swatch_control>(window)) own->show(colours);
}
int swatches::chosen(HWND window) {
    const auto* const own = control_of<swatch_control>(window);
    return own ? own->chosen() : -1;
}
void swatches::choose(HWND window, int which) {
    if (auto* const own = control_of<swatch_control>(window)) own->choose(which);
}

tone spectrum::chosen(HWND window) {
    const auto* const own = control_of<spectrum_control>(window);
    return own ? own->chosen() : tone{};
}
void spectrum::choose(HWND window, const tone& which) {
    if (auto* const own = control_of<spectrum_control>(window)) own->choose(which);
}

}  // namespace gui
