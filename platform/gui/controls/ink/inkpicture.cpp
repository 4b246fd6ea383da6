#include "gui/controls/ink/inkpicture.h"

#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/control.h"
#include "gui/controls/button/button.h"
#include "gui/controls/common.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/ink/inkboard.h"

namespace gui {

namespace {

constexpr int faded = 50;  // transparency of a disabled control, in percent

class ink_picture_control final : public control, private ink_board_window {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    ink_board& board() { return board_; }
    ink::view view() const;

  protected:
    void paint(draw::painter&) override;
    void describe(accessible& what, std::intptr_t part) override {
        if (part == OBJID_CLIENT) what.role = accessible_role::picture;
    }

  private:
    HWND window() const override { return control::window(); }
    bool gone() const override { return control::gone(); }
    draw::size room() const override { return area().area(); }
    void redraw(const draw::rectangle& changed) override { invalidate(changed); }
    void keep_pointer(bool on) override;
    bool tell_gesture(ink::tap kind) override;
    bool tell_stroke() override { return notify_parent(INN_STROKE) != 0; }
    void tell_selection() override;
    void tell_change() override { tell_parent(EN_CHANGE); }

    void press(draw::point place);
    bool answer_pen(std::uint32_t number, std::uintptr_t first, std::intptr_t second);

    ink_board board_{*this};
};

void ink_picture_control::keep_pointer(bool on) {
    if (on)
        SetCapture(window());
    else if (GetCapture() == window())
        ReleaseCapture();
}

bool ink_picture_control::tell_gesture(ink::tap kind) {
    NMINKGESTURE told{{nullptr, 0, INN_GESTURE}, static_cast<std::int32_t>(kind)};
    return notify_parent(told.hdr) != 0;
}

void ink_picture_control::tell_selection() {
    notify_parent(INN_SELCHANGING);
    if (!gone()) notify_parent(INN_SELCHANGED);
}

void ink_picture_control::press(draw::point place) {
    const pen_touch pen(window(), place);
    if (!take_press()) return;
    board_.press(pen);
    if (!gone()) tell_parent(BN_CLICKED);
}

bool ink_picture_control::answer_pen(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const draw::point place = place_in(second);
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: press(place); return true;
        case WM_MOUSEMOVE: board_.move(place); return true;
        case WM_LBUTTONUP: board_.lift(place); return true;
        case WM_CAPTURECHANGED: board_.lose_pointer(); return true;
        case WM_RBUTTONDOWN: SetFocus(window()); return true;
        case WM_KEYDOWN: return board_.press_key(first);
        default: return false;
    }
}

std::intptr_t ink_picture_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (answer_pen(number, first, second)) return 0;
    switch (number) {
        case WM_SIZE:
        case WM_KILLFOCUS: {
            const std::intptr_t result = control::handle(number, first, second);
            if (!gone()) number == WM_SIZE ? notify_parent(INN_SIZE) : tell_parent(EN_KILLFOCUS);
            return result;
        }
        default: break;
    }
    return gone() ? 0 : control::handle(number, first, second);
}

ink::view ink_picture_control::view() const {
    return board_.view(area().area(), its_look().see_through ? draw::transparent : its_look().background);
}

void ink_picture_control::paint(draw::painter& on) {
    const auto paler = on.fade(enabled() ? 0 : faded);
    board_.paint(on, area().area(), its_look().background);
}

}  // namespace

std::unique_ptr<control> make_ink_picture(HWND window) {
    return std::make_unique<ink_picture_control>(window);
}

namespace ink_picture {

namespace {

ink_picture_control* found(HWND window) { return control_of<ink_picture_control>(window); }

}  // namespace

void set(HWND window, const settings& to) {
    keep_control(window, [&] {
        if (ink_picture_control* const it = found(window)) it->board().set(to);
    });
}

std::span<const ink::stroke> strokes(HWND window) {
    ink_picture_control* const it = found(window);
    return it ? it->board().sheet().strokes() : std::span<const ink::stroke>();
}

void show(HWND window, std::vector<ink::stroke> all) {
    if (ink_picture_control* const it = found(window)) it->board().show(std::move(all));
}

void show_picture(HWND window, std::shared_ptr<const draw::picture> picture) {
    keep_control(window, [&] {
        if (ink_picture_control* const it = found(window)) it->board().show_picture(std::move(picture));
    });
}

bool is_drawing(HWND window) {
    ink_picture_control* const it = found(window);
    return it && it->board().is_drawing();
}

bool has_selection(HWND window) {
    ink_picture_control* const it = found(window);
    return it && !it->board().sheet().selected().empty();
}

ink::view view(HWND window) {
    const ink_picture_control* const it = found(window);
    return it ? it->view() : ink::view();
}

}  // namespace ink_picture

}  // namespace gui
