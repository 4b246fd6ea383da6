#include "gui/controls/ink/inkpicture.h"

#include "gui/accessible.h"
#include "gui/controls/common.h"
#include "gui/controls/ink/inkpicturecontrol.h"
#include "gui/keys.h"

namespace gui {

namespace {

constexpr int near_enough = 132;  // 5 pixels: a click that means what it is beside of

}  // namespace

void ink_picture_control::set(const ink_picture::settings& to) {
    const bool other_fit = std::exchange(settings_, to).fit != to.fit;
    if (to.mode != ink_picture::mode::select) change_selection([](ink::sheet& on) { on.select_none(); });
    if (gone()) return;
    show_tool();
    invalidate();
    if (other_fit) take_size_of_picture();
}

void ink_picture_control::show(std::vector<ink::stroke> strokes) {
    stop();
    redraw_selection();
    redraw(sheet_.replace(std::move(strokes)));
}

ink_picture_control::doing ink_picture_control::wanted() const {
    if (!settings_.takes_pen) return doing::nothing;
    if (settings_.auto_erase && moves_in_hand().device == pointing::eraser) return doing::erasing;
    switch (settings_.mode) {
        case ink_picture::mode::erase: return doing::erasing;
        case ink_picture::mode::select: return doing::looping;
        default: return doing::drawing;
    }
}

void ink_picture_control::press(draw::point place) {
    const std::vector<ink::point> points = points_in_hand(window(), place);
    const doing next = wanted();
    SetFocus(window());
    if (gone()) return;
    if (next != doing::nothing && room().contains(place)) {
        SetCapture(window());
        if (gone()) return;
        does_ = next;
        last_ = points.back();
        if (next == doing::erasing)
            erase({last_});
        else if (next == doing::looping && selection_frame().contains(place))
            does_ = doing::moving;
        else
            redraw(hand_.begin(points, next == doing::drawing ? settings_.pen : ink::pen()));
    }
    tell_parent(BN_CLICKED);
}

void ink_picture_control::follow(draw::point place) {
    const std::vector<ink::point> points = points_in_hand(window(), place);
    if (does_ == doing::erasing) return erase(points);
    if (does_ == doing::moving) {
        const ink::point from = std::exchange(last_, points.back());
        redraw_selection();
        redraw(sheet_.move_selected(last_.x - from.x, last_.y - from.y));
        return redraw_selection();
    }
    if (hand_) redraw(hand_.go_on(points));
}

void ink_picture_control::erase(const std::vector<ink::point>& way) {
    for (const ink::point& each : way) {
        redraw(sheet_.erase(std::exchange(last_, each), each, settings_.eraser_width, settings_.eraser));
    }
}

// What a script does in the events comes after the press has ended.
void ink_picture_control::lift() {
    const doing done = std::exchange(does_, doing::nothing);
    if (done == doing::nothing) return;
    std::optional<ink::stroke> stroke;
    if (hand_) stroke = hand_.end();
    if (GetCapture() == window()) ReleaseCapture();
    if (gone()) return;
    if (stroke) redraw(stroke->bounds());
    if (done == doing::looping) return take_loop(*stroke);
    if (done == doing::drawing) take_stroke(std::move(*stroke));
    if (!gone()) tell_parent(EN_CHANGE);
}

void ink_picture_control::stop() {
    does_ = doing::nothing;
    if (hand_) redraw(hand_.end().bounds());
}

bool ink_picture_control::is_refused(std::int32_t code) { return notify_parent(code) != 0; }

// Whether the stroke has done what it should, or is not wanted as ink.
bool ink_picture_control::is_gesture(const ink::stroke& stroke) {
    using ink_picture::collects;
    if (settings_.collects == collects::ink) return false;
    const bool only = settings_.collects == collects::gestures;
    const ink::tap found = taps_.next(stroke);
    if (found == ink::tap::none && !only) return false;
    NMINKGESTURE told{{nullptr, 0, INN_GESTURE}, static_cast<std::int32_t>(found)};
    return notify_parent(told.hdr) == 0 || only;
}

void ink_picture_control::take_stroke(ink::stroke stroke) {
    if (is_gesture(stroke) || gone()) return;
    redraw(sheet_.add(stroke));
    if (!is_refused(INN_STROKE) || gone()) return;
    // The script may have changed the sheet.
    const std::span<const ink::stroke> all = sheet_.strokes();
    if (!all.empty() && all.back() == stroke) redraw(sheet_.replace({all.begin(), all.end() - 1}));
}

template <typename Change>
void ink_picture_control::change_selection(Change change) {
    const std::span<const std::size_t> now = sheet_.selected();
    const std::vector<std::size_t> before(now.begin(), now.end());
    redraw_selection();
    change(sheet_);
    if (std::ranges::equal(before, sheet_.selected())) return;
    redraw_selection();
    notify_parent(INN_SELCHANGING);
    if (!gone()) notify_parent(INN_SELCHANGED);
}

void ink_picture_control::take_loop(const ink::stroke& loop) {
    const draw::rectangle area = loop.bounds();
    change_selection([&](ink::sheet& on) {
        if (std::max(area.width(), area.height()) <= 2 * near_enough)
            on.select_at(loop.points().front(), near_enough);
        else
            on.select_inside(loop.points());
    });
}

bool ink_picture_control::press_key(std::uintptr_t key) {
    if (sheet_.selected().empty() || (key != VK_DELETE && key != VK_ESCAPE)) return false;
    stop();
    change_selection([&](ink::sheet& on) {
        if (key == VK_DELETE)
            redraw(on.remove_selected());
        else
            on.select_none();
    });
    if (key == VK_DELETE && !gone()) tell_parent(EN_CHANGE);
    return true;
}

bool ink_picture_control::answer_pen(std::uint32_t number, std::intptr_t second) {
    const draw::point place = place_in(second);
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: press(place); return true;
        case WM_MOUSEMOVE:
            if (does_ != doing::nothing) follow(place);
            if (!gone()) show_tool(place);
            return true;
        case WM_LBUTTONUP:
            if (does_ != doing::nothing) follow(place);
            lift();
            return true;
        case WM_CAPTURECHANGED:
            // Whoever has only pressed, and got another window for it, has drawn nothing.
            hand_&& hand_.stroke()->points().size() == 1 ? stop() : lift();
            return true;
        case WM_RBUTTONDOWN: SetFocus(window()); return true;
        default: return false;
    }
}

std::intptr_t ink_picture_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (answer_pen(number, second)) return 0;
    switch (number) {
        case WM_KEYDOWN:
            if (press_key(first)) return 0;
            break;
        case WM_SIZE:
        case WM_KILLFOCUS: {
            const std::intptr_t result = control::handle(number, first, second);
            if (!gone()) number == WM_SIZE ? notify_parent(INN_SIZE) : tell_parent(EN_KILLFOCUS);
            return result;
        }
        case WM_GETOBJECT:
            if (accessible* const what = asked_by(first); what && second == OBJID_CLIENT)
                what->role = accessible_role::picture;
            break;
        default: break;
    }
    return gone() ? 0 : control::handle(number, first, second);
}

std::unique_ptr<control> make_ink_picture(HWND window) {
    return std::make_unique<ink_picture_control>(window);
}

namespace ink_picture {

namespace {

ink_picture_control* found(HWND window) { return control_of<ink_picture_control>(window); }

}  // namespace

void set(HWND window, const settings& to) {
    keep_control(window, [&] {
        if (ink_picture_control* const it = found(window)) it->set(to);
    });
}

std::span<const ink::stroke> strokes(HWND window) {
    const ink_picture_control* const it = found(window);
    return it ? it->sheet().strokes() : std::span<const ink::stroke>();
}

void show(HWND window, std::vector<ink::stroke> all) {
    if (ink_picture_control* const it = found(window)) it->show(std::move(all));
}

void show_picture(HWND window, std::shared_ptr<const draw::picture> picture) {
    keep_control(window, [&] {
        if (ink_picture_control* const it = found(window)) it->show_picture(std::move(picture));
    });
}

bool is_drawing(HWND window) {
    const ink_picture_control* const it = found(window);
    return it && it->is_drawing();
}

ink::view view(HWND window) {
    const ink_picture_control* const it = found(window);
    return it ? it->view() : ink::view();
}

}  // namespace ink_picture

}  // namespace gui
