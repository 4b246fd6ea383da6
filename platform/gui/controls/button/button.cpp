#include "gui/controls/button/button.h"

#include "gui/accessible.h"

#include "gui/controls/button/buttonview.h"
#include "gui/controls/common.h"
#include "gui/keys.h"
#include "gui/pointers.h"
#include "gui/theme/theme.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

using namespace button;
using theme::state;

class button_control final : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    void set_face(face its_face) {
        const face before = std::exchange(face_, std::move(its_face));
        if (shown_picture(face_, enabled()) != shown_picture(before, enabled())) frame_ = 0;
        invalidate();
    }
    void set_edge(edge which) {
        edge_ = which;
        invalidate();
    }
    const face& its_face() const { return face_; }

  protected:
    void paint(draw::painter& on) override;
    // By default screen readers take owner-drawn buttons for labels.
    void describe(accessible& what, std::intptr_t part) override {
        const bool is_button =
            std::holds_alternative<flat_face>(face_) || std::holds_alternative<picture_button>(face_);
        if (part == OBJID_CLIENT && is_button && what.role == accessible_role::unknown)
            what.role = accessible_role::button;
    }

  private:
    static constexpr std::uintptr_t frame_timer = 0xBF0D;

    std::uint32_t kind() const { return kind_of(style()); }
    bool is_group_box() const { return kind() == BS_GROUPBOX; }

    state its_state() const;
    void draw_by_parent(draw::painter& on, const draw::rectangle& whole);
    void paint_border();
    bool fills_its_area() const;
    bool take_pointer(std::uint32_t number, std::intptr_t second);
    std::optional<std::intptr_t> answer(std::uint32_t number, std::uintptr_t first);
    bool was_disabled() const;
    void press(bool by_key);
    void follow(bool inside) { SendMessageW(window(), BM_SETSTATE, inside, 0); }
    void release(bool inside);
    void click();
    void check_in_group();
    void set_hot(bool hot);
    void set_check(std::uint32_t value);
    void set_pushed(bool pushed);
    void next_frame();

    face face_;
    edge edge_ = edge::none;
    std::uint32_t check_ = 0;
    bool hot_ = false, pushed_ = false;
    std::uint32_t disabled_at_ = 0, enabled_at_ = 0;  // the latest times; see was_disabled()
    enum class held : unsigned char { no, by_pointer, by_key } held_ = held::no;
    int frame_ = 0;
};

state button_control::its_state() const {
    const std::uint32_t own_kind = kind();
    return theme::when(!enabled(), state::disabled) | theme::when(hot_, state::hot) |
           theme::when(pushed_, state::pressed) | theme::when(focused(), state::focused) |
           theme::when(check_ == BST_CHECKED, state::checked) |
           theme::when(check_ == BST_INDETERMINATE, state::mixed) |
           theme::when(own_kind == BS_DEFPUSHBUTTON, state::standard);
}

void button_control::paint(draw::painter& on) {
    const draw::rectangle whole = area();
    const std::uint32_t its_style = style();
    if (kind_of(its_style) == BS_OWNERDRAW && std::holds_alternative<std::monostate>(face_))
        return draw_by_parent(on, whole);
    const look& own = its_look();
    view shown;
    shown.style = its_style;
    shown.area = whole;
    shown.text = kept_text(window());
    shown.font = &font();
    shown.ink = own.text;
    shown.ground = own.see_through ? draw::transparent : own.background;
    shown.text_transparency = own.text_transparency;
    shown.right_to_left = style_of(window()).extended_style & WS_EX_RTLREADING;
    shown.how = its_state();
    shown.inner_edge = edge_;
    shown.frame = frame_;
    button::paint(on, shown, face_);

    const draw::picture* const picture = shown_picture(face_, enabled());
    if (picture && picture->frames() > 1 && !pushed_ && frame_ < picture->frames())
        if (const int delay = picture->delay(frame_))
            SetTimer(window(), frame_timer, static_cast<std::uint32_t>(delay), nullptr);
}

void button_control::draw_by_parent(draw::painter& on, const draw::rectangle& whole) {
    const auto id = static_cast<std::uint32_t>(GetDlgCtrlID(window()));
    DRAWITEMSTRUCT item{};
    item.CtlType = ODT_BUTTON;
    item.CtlID = id;
    item.itemAction = ODA_DRAWENTIRE;
    item.itemState =
        (pushed_ ? ODS_SELECTED : 0) | (enabled() ? 0 : ODS_DISABLED) | (focused() ? ODS_FOCUS : 0);
    item.hwndItem = window();
    item.hDC = on.number();
    item.rcItem = {whole.left, whole.top, whole.right, whole.bottom};
    SendMessageW(GetParent(window()), WM_DRAWITEM, id, reinterpret_cast<LPARAM>(&item));
}

// A label may have a border in a colour of its own, which is painted over the window's usual one.
void button_control::paint_border() {
    const label* const own = std::get_if<label>(&face_);
    if (!own || !own->border || !(style() & WS_BORDER)) return;
    RECT outer{};
    GetWindowRect(window(), &outer);
    const painting on(window());
    on->shape(draw::shape_kind::rectangle, {0, 0, outer.right - outer.left, outer.bottom - outer.top},
              draw::pen(*own->border), {});
}

void button_control::next_frame() {
    KillTimer(window(), frame_timer);
    const draw::picture* const picture = shown_picture(face_, enabled());
    frame_ = picture && frame_ + 1 < picture->frames() ? frame_ + 1 : 0;
    invalidate();
}

void button_control::set_hot(bool hot) {
    if (std::exchange(hot_, hot) != hot) invalidate();
}

void button_control::set_pushed(bool pushed) {
    if (std::exchange(pushed_, pushed) != pushed) invalidate();
}

void button_control::set_check(std::uint32_t value) {
    const std::uint32_t own_kind = kind();
    if (!is_check_box(own_kind) && !is_radio_button(own_kind)) return;
    const bool three = own_kind == BS_3STATE || own_kind == BS_AUTO3STATE;
    value = std::min(value, three ? BST_INDETERMINATE : BST_CHECKED);
    if (std::exchange(check_, value) != value) invalidate();
}

// Whether the button was disabled when the user pressed it: a press waits while a script works. If something
// was typed before it meanwhile, an Enter counts, since a scanner may have sent the next code.
bool button_control::was_disabled() const {
    const bool has_typed = wrote_at && !is_before(wrote_at, disabled_at_);
    return win::is_by_user() && !has_typed && !is_before(acted_at, disabled_at_) &&
           is_before(acted_at, enabled_at_);
}

void button_control::press(bool by_key) {
    if (is_group_box() || was_disabled()) return;
    if (!by_key) {
        if (!take_press()) return;
        SetCapture(window());
        if (gone()) return;
    }
    held_ = by_key ? held::by_key : held::by_pointer;
    follow(true);
}

void button_control::release(bool inside) {
    const held was = std::exchange(held_, held::no);
    if (was == held::no) return;
    if (was == held::by_pointer && GetCapture() == window()) ReleaseCapture();
    if (gone()) return;
    follow(false);
    if (inside && !gone() && enabled()) click();
}

// A button that checks itself does so before the parent is told of the click.
void button_control::click() {
    switch (kind()) {
        case BS_AUTOCHECKBOX: SendMessageW(window(), BM_SETCHECK, check_ ? 0 : BST_CHECKED, 0); break;
        case BS_AUTO3STATE: SendMessageW(window(), BM_SETCHECK, (check_ + 1) % 3, 0); break;
        case BS_AUTORADIOBUTTON: check_in_group(); break;
        default: break;
    }
    const std::uint32_t pressed_at = acted_at, before = disabled_at_;
    if (!gone()) tell_parent(BN_CLICKED);
    // A second press may have come even before the script has disabled the button.
    if (!gone() && disabled_at_ != before) disabled_at_ = pressed_at;
}

// Checks this radio button and clears the others of its group, from a window with WS_GROUP to the next.
void button_control::check_in_group() {
    const auto begins = [](HWND each) { return (style_of(each).style & WS_GROUP) != 0; };
    HWND first = window();
    while (!begins(first)) {
        const HWND before = GetWindow(first, GW_HWNDPREV);
        if (!before) break;
        first = before;
    }
    std::vector<HWND> others;
    for (HWND each = first; each; each = GetWindow(each, GW_HWNDNEXT)) {
        if (each != first && begins(each)) break;
        const auto* const other = each == window() ? nullptr : control_of<button_control>(each);
        if (other && other->kind() == BS_AUTORADIOBUTTON && other->check_) others.push_back(each);
    }
    for (const HWND each : others) SendMessageW(each, BM_SETCHECK, 0, 0);
    if (!gone()) SendMessageW(window(), BM_SETCHECK, BST_CHECKED, 0);
}

// Handles messages of the pointer; returns false for all others.
bool button_control::take_pointer(std::uint32_t number, std::intptr_t second) {
    const bool is_held = held_ == held::by_pointer;
    switch (number) {
        case WM_LBUTTONDBLCLK:
            if (kind() != BS_OWNERDRAW && kind() != BS_RADIOBUTTON)
                press(false);
            else
                tell_parent(BN_DBLCLK);
            return true;
        case WM_LBUTTONDOWN: press(false); return true;
        case WM_MOUSEMOVE:
            if (!is_held)
                set_hot(true);
            else if (const bool inside = area().contains(place_in(second)); inside != pushed_)
                follow(inside);
            return true;
        case WM_MOUSELEAVE: set_hot(false); return true;
        case WM_LBUTTONUP:
            if (is_held) release(area().contains(place_in(second)));
            return true;
        case WM_CAPTURECHANGED:
            if (is_held) release(false);
            return true;
        default: return false;
    }
}

std::optional<std::intptr_t> button_control::answer(std::uint32_t number, std::uintptr_t first) {
    switch (number) {
        case BM_GETCHECK: return static_cast<std::intptr_t>(check_);
        case BM_SETCHECK: set_check(static_cast<std::uint32_t>(first)); return 0;
        case BM_GETSTATE:
            return static_cast<std::intptr_t>(check_ | (pushed_ ? BST_PUSHED : 0) |
                                              (focused() ? BST_FOCUS : 0));
        case BM_SETSTATE: set_pushed(first != 0); return 0;
        case BM_SETSTYLE: {
            styles its_styles = style_of(window());
            its_styles.style = (its_styles.style & 0xFFFF0000) | (first & 0xFFFF);
            set_style(window(), its_styles);
            return 0;
        }
        case BM_CLICK:
            if (!enabled() || held_ != held::no) return 0;
            press(false);
            if (!gone()) release(true);
            return 0;
        default: return std::nullopt;
    }
}

// False for buttons with round corners, and for group boxes, which lie over their radio buttons.
bool button_control::fills_its_area() const {
    return !is_group_box() && !is_push_button(kind()) && !std::holds_alternative<flat_face>(face_) &&
           !std::holds_alternative<picture_button>(face_);
}

std::intptr_t button_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_NCHITTEST:
            if (is_group_box()) return HTTRANSPARENT;
            break;
        case WM_ERASEBKGND:
            if (!fills_its_area()) return 1;
            break;
        case WM_NCPAINT: {
            const std::intptr_t result = control::handle(number, first, second);
            paint_border();
            return result;
        }
        case WM_TIMER:
            if (first != frame_timer) break;
            next_frame();
            return 0;
        case WM_ENABLE: (first ? enabled_at_ : disabled_at_) = GetTickCount(); break;
        case WM_KEYDOWN:
            if (first != VK_SPACE) break;
            if (held_ == held::no) press(true);
            return 0;
        case WM_KEYUP:
            if (first != VK_SPACE) break;
            if (held_ == held::by_key) release(true);
            return 0;
        case WM_KILLFOCUS:
            // It is a click if the user, and not a script, has moved the focus.
            if (held_ == held::by_key) release(win::is_by_user());
            if (gone()) return 0;
            break;
        default:
            if (take_pointer(number, second)) return 0;
            if (const auto result = answer(number, first)) return *result;
    }
    return control::handle(number, first, second);
}

}  // namespace

std::unique_ptr<control> make_button(HWND window) { return std::make_unique<button_control>(window); }

namespace button {

void draw_as(HWND window, face its_face) {
    if (auto* const own = control_of<button_control>(window)) own->set_face(std::move(its_face));
}

draw::size natural_size(HWND window) {
    const auto* const own = control_of<button_control>(window);
    const draw::picture* const picture =
        own ? shown_picture(own->its_face(), IsWindowEnabled(window)) : nullptr;
    if (!picture) return {};
    const int around = std::holds_alternative<picture_button>(own->its_face()) ? 2 * picture_margin : 0;
    return {picture->area().width + around, picture->area().height + around};
}

bool is_button(HWND window) {
    char16_t name[16]{};
    GetClassNameW(window, name, static_cast<int>(std::size(name)));
    return std::u16string_view(name) == u"button";
}

bool is_push_button(HWND window) {
    return is_button(window) && is_push_button(kind_of(style_of(window).style));
}

void set_edge(HWND window, edge which) {
    if (auto* const own = control_of<button_control>(window)) own->set_edge(which);
}

}  // namespace button

}  // namespace gui
