#include "gui/controls/ink/inkboard.h"

#include "gui/keys.h"

namespace gui {

namespace {

constexpr int near_enough = 132;  // 5 pixels: a click selects ink that is as near

}  // namespace

pen_touch::pen_touch(HWND window, draw::point at)
    : place(at), points(latest_pen_points(window, at)), device(latest_pen_moves().device) {}

void ink_board::set(const ink_picture::settings& to) {
    const bool other_fit = std::exchange(settings_, to).fit != to.fit;
    if (to.mode != ink_picture::mode::select) change_selection([](ink::sheet& on) { on.select_none(); });
    if (its_.gone()) return;
    show_tool();
    its_.redraw(draw::rectangle::at({}, its_.room()));
    if (other_fit) take_size_of_picture();
}

void ink_board::show(std::vector<ink::stroke> strokes) {
    stop();
    redraw_selection();
    redraw(sheet_.replace(std::move(strokes)));
}

void ink_board::put_back(ink::sheet before) {
    redraw(sheet_.bounds());
    redraw_selection();
    sheet_ = std::move(before);
    redraw(sheet_.bounds());
    redraw_selection();
}

ink_board::doing ink_board::wanted(pointing device) const {
    if (!settings_.takes_pen) return doing::nothing;
    if (settings_.auto_erase && device == pointing::eraser) return doing::erasing;
    switch (settings_.mode) {
        case ink_picture::mode::erase: return doing::erasing;
        case ink_picture::mode::select: return doing::looping;
        default: return doing::drawing;
    }
}

void ink_board::press(const pen_touch& pen) {
    const doing next = wanted(pen.device);
    if (next == doing::nothing || !room_for_ink(its_.room()).contains(pen.place)) return;
    its_.keep_pointer(true);
    if (its_.gone()) return;
    does_ = next;
    last_ = pen.points.back();
    if (next == doing::erasing)
        erase({last_});
    else if (next == doing::looping && selection_frame().contains(pen.place))
        does_ = doing::moving;
    else
        redraw(pen_.begin(pen.points, next == doing::drawing ? settings_.pen : ink::pen()));
}

void ink_board::move(draw::point place) {
    if (does_ != doing::nothing) follow(latest_pen_points(its_.window(), place));
    if (!its_.gone()) show_tool(place);
}

void ink_board::follow(const std::vector<ink::point>& points) {
    if (does_ == doing::erasing) return erase(points);
    if (does_ == doing::moving) {
        const ink::point from = std::exchange(last_, points.back());
        redraw_selection();
        redraw(sheet_.move_selected(last_.x - from.x, last_.y - from.y));
        return redraw_selection();
    }
    if (pen_) redraw(pen_.go_on(points));
}

void ink_board::erase(const std::vector<ink::point>& way) {
    for (const ink::point& each : way)
        redraw(sheet_.erase(std::exchange(last_, each), each, settings_.eraser_width, settings_.eraser));
}

void ink_board::lift(draw::point place) {
    if (does_ != doing::nothing) follow(latest_pen_points(its_.window(), place));
    end();
}

// A single point is dropped: another window has got the pointer right after the press, and nothing was drawn.
void ink_board::lose_pointer() {
    const bool is_point = pen_ && pen_.stroke()->points().size() == 1;
    is_point ? stop() : end();
}

// Forgets the press first: the calls below run scripts, which may begin another one or destroy the window.
void ink_board::end() {
    const doing done = std::exchange(does_, doing::nothing);
    if (done == doing::nothing) return;
    std::optional<ink::stroke> stroke;
    if (pen_) stroke = pen_.end();
    its_.keep_pointer(false);
    if (its_.gone()) return;
    if (stroke) redraw(stroke->bounds());
    if (done == doing::looping) return take_loop(*stroke);
    if (done == doing::drawing) take_stroke(std::move(*stroke));
    if (!its_.gone()) its_.tell_change();
}

void ink_board::stop() {
    does_ = doing::nothing;
    if (pen_) redraw(pen_.end().bounds());
}

// Tells the program of a gesture. Returns false when the stroke is to be kept as ink.
bool ink_board::take_gesture(const ink::stroke& stroke) {
    using ink_picture::collects;
    if (settings_.collects == collects::ink) return false;
    const bool only = settings_.collects == collects::gestures;
    const ink::tap found = taps_.next(stroke);
    if (found == ink::tap::none && !only) return false;
    return !its_.tell_gesture(found) || only;
}

void ink_board::take_stroke(ink::stroke stroke) {
    if (take_gesture(stroke) || its_.gone()) return;
    redraw(sheet_.add(stroke));
    if (its_.tell_stroke() && !its_.gone()) redraw(sheet_.take_back(stroke));
}

template <typename Change>
void ink_board::change_selection(Change change) {
    const std::span<const std::size_t> now = sheet_.selected();
    const std::vector<std::size_t> before(now.begin(), now.end());
    redraw_selection();
    change(sheet_);
    if (std::ranges::equal(before, sheet_.selected())) return;
    redraw_selection();
    its_.tell_selection();
}

void ink_board::take_loop(const ink::stroke& loop) {
    const draw::rectangle area = loop.bounds();
    change_selection([&](ink::sheet& on) {
        if (std::max(area.width(), area.height()) <= 2 * near_enough)
            on.select_at(loop.points().front(), near_enough);
        else
            on.select_inside(loop.points());
    });
}

bool ink_board::press_key(std::uintptr_t key) {
    if (sheet_.selected().empty() || (key != VK_DELETE && key != VK_ESCAPE)) return false;
    stop();
    change_selection([&](ink::sheet& on) {
        if (key == VK_DELETE)
            redraw(on.remove_selected());
        else
            on.select_none();
    });
    if (key == VK_DELETE && !its_.gone()) its_.tell_change();
    return true;
}

}  // namespace gui
