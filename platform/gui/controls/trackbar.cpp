// A thumb that the user moves along a groove. What the pointer does there: on the thumb it drags, beside it
// the position goes towards the pointer page by page, until it is there or the button is released.
#include <algorithm>

#include "gui/accessible.h"
#include "gui/controls/common.h"
#include "gui/controls/ranges.h"
#include "gui/keys.h"
#include "gui/theme/theme.h"

namespace gui {

namespace {

using theme::state;

constexpr std::uintptr_t repeat_timer = 0xBF14;
constexpr std::uint32_t first_repeat = 400, repeat = 60;
constexpr int tick_length = 4, most_ticks = 1000;

class track_control final : public control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

  protected:
    void paint(draw::painter& on) override;
    void describe(accessible& what, std::intptr_t part) override {
        if (part != OBJID_CLIENT) return;
        if (what.role == accessible_role::unknown) what.role = accessible_role::slider;
        what.value = {double(least_), double(most_), double(position_)};
    }

  private:
    bool upright() const { return is(TBS_VERT); }
    int thumb_size() const;
    // Places count along the groove, from the least position on.
    int length() const { return std::max(1, (upright() ? area().height() : area().width()) - thumb_size()); }
    int place_of(std::int64_t position) const;
    int position_at(int place) const;
    // Place 0 is where the middle of the thumb stands at the start, half a thumb from the edge.
    // With a thumb of 10, a pointer at 25 is at place 20.
    int along(draw::point where) const { return (upright() ? where.y : where.x) - thumb_size() / 2; }
    // Returns an area of this thickness around the middle of the groove.
    draw::rectangle across(int from, int to, int thick) const;
    int middle() const;
    void paint_ticks(draw::painter& on, state how) const;

    void set_range(int least, int most);
    void set_selection(int start, int end);
    void set_position(std::int64_t position);
    bool move(int code, std::int64_t position);
    void tell(int code);
    void press(draw::point where);
    void page_towards_pointer();
    void release();
    bool press_key(std::uintptr_t key);
    std::optional<std::intptr_t> answer_numbers(std::uint32_t number, std::uintptr_t first,
                                                std::intptr_t second);
    std::optional<std::intptr_t> answer_input(std::uint32_t number, std::uintptr_t first,
                                              std::intptr_t second);

    // least_ <= position_ <= most_ holds throughout, and both ends of the selection lie in the
    // range too. Change them through the setters, which clamp.
    int least_ = 0, most_ = 100, position_ = 0;
    int selection_start_ = 0, selection_end_ = 0;
    int line_ = 1, page_ = 0, ticks_ = 1, thumb_ = 0;  // page 0: a fifth of the range
    // What the user is holding. A held key counts as well, so that letting it go ends the
    // scrolling through release() just as the mouse button does.
    enum class holds : unsigned char { nothing, thumb, groove, key } holds_ = holds::nothing;
    int grip_ = 0;  // where the thumb was taken
    // The last known pointer place, kept because the repeat timer brings none with it.
    draw::point pointer_;
    bool hot_ = false;
};

int track_control::thumb_size() const {
    if (is(TBS_NOTHUMB)) return 2;
    const int room = upright() ? area().width() : area().height();
    // The inner max keeps the bounds of the clamp in order when the control is thinner than 8. A
    // wish for 40 in a room of 24 gives 24.
    return is(TBS_FIXEDLENGTH) && thumb_ ? std::clamp(thumb_, 8, std::max(8, room))
                                         : theme::size_of(theme::part::slider_thumb).width;
}

int track_control::place_of(std::int64_t position) const {
    // Taken in 64 bits, since the distance between two ints may not fit in an int. With 0 to 100
    // on a length of 200, position 25 is at place 50. An empty range puts everything at place 0.
    const std::int64_t range = std::int64_t{most_} - least_;
    return range ? static_cast<int>((position - least_) * length() / range) : 0;
}

int track_control::position_at(int place) const {
    const std::int64_t range = std::int64_t{most_} - least_, way = std::clamp(place, 0, length());
    // Adding half the length rounds to the nearest position: with 0 to 100 on a length of 200,
    // place 51 gives (5100 + 100) / 200 = 26. The division is valid because length() is at least
    // 1.
    return static_cast<int>(least_ + (way * range + length() / 2) / length());
}

// Returns the middle of the groove, which ticks on one side move to the other.
int track_control::middle() const {
    const int room = upright() ? area().width() : area().height();
    // The shift is 4 / 2 + 1 = 3, so a room of 30 has its middle at 12, or at 18 with TBS_TOP.
    // Ticks on both sides balance, and nothing moves.
    const int ticks = is(TBS_NOTICKS) || is(TBS_BOTH) ? 0 : tick_length / 2 + 1;
    return room / 2 + (is(TBS_TOP) ? ticks : -ticks);
}

draw::rectangle track_control::across(int from, int to, int thick) const {
    // Places mean the middle of the thumb, so half a thumb is added to get back to coordinates of
    // the control. A thickness of 0 gives just the line along the middle, which ticks and thumb
    // start from.
    const int half = thumb_size() / 2, side = middle() - thick / 2;
    return upright() ? draw::rectangle{side, from + half, side + thick, to + half}
                     : draw::rectangle{from + half, side, to + half, side + thick};
}

void track_control::paint_ticks(draw::painter& on, state how) const {
    if (is(TBS_NOTICKS)) return;
    const std::int64_t range = std::int64_t{most_} - least_;
    // Without TBS_AUTOTICKS the step is the whole range, which leaves a tick at each end. The step
    // is at least 1, as it divides below. For a range of 1000, a length of 200 and a step of 1,
    // the limit is 66 ticks, and doubling stops at 16, where 1000 / 16 = 62.
    std::int64_t step = is(TBS_AUTOTICKS) ? std::max(1, ticks_) : std::max<std::int64_t>(range, 1);
    // Ticks that would stand too close to be told apart become fewer.
    while (range / step > std::min(most_ticks, length() / 3)) step *= 2;
    const int away = thumb_size() / 2 + 2;
    const auto tick = [&](std::int64_t position) {
        const int at = place_of(position);
        const draw::rectangle line = across(at, at + 1, 0);
        const bool before = is(TBS_TOP) || is(TBS_BOTH), behind = !is(TBS_TOP) || is(TBS_BOTH);
        // A side of 0 means no ticks there. It cannot be mistaken for a real distance, because
        // away is at least 2.
        for (const int side : {before ? -away - tick_length : 0, behind ? away : 0})
            if (side)
                theme::paint(on, theme::part::slider_tick, how,
                             upright() ? draw::rectangle{line.left + side, line.top,
                                                         line.left + side + tick_length, line.bottom}
                                       : draw::rectangle{line.left, line.top + side, line.right,
                                                         line.top + side + tick_length});
    };
    // Stops short of most_, which gets its own tick afterwards even if the steps miss it: 0 to 10
    // by 4 gives 0, 4, 8 and then 10. The 64-bit counter can step past the largest int.
    for (std::int64_t position = least_; position < most_; position += step) tick(position);
    tick(most_);
}

void track_control::paint(draw::painter& on) {
    const state how = theme::when(!enabled(), state::disabled);
    const int groove = theme::size_of(theme::part::slider_groove).width;
    paint_ticks(on, how);
    theme::paint(on, theme::part::slider_groove, how, across(0, length(), groove));
    if (is(TBS_ENABLESELRANGE) && selection_end_ > selection_start_)
        theme::paint(on, theme::part::slider_range, how,
                     across(place_of(selection_start_), place_of(selection_end_), groove));
    if (is(TBS_NOTHUMB)) return;
    const int usual = theme::size_of(theme::part::slider_thumb).width, at = place_of(position_);
    // An area without extent, whose corner is the centre of the thumb. With the origin there, the
    // thumb is drawn around zero in its usual size and grows evenly to both sides when scaled: 30
    // instead of 20 is a factor of 1.5.
    const draw::rectangle place = across(at, at, 0);
    const auto origin = on.move_origin(place.corner());
    const double larger = double(thumb_size()) / usual;
    const auto scaled = on.scale(larger, larger);
    theme::paint(on, theme::part::slider_thumb,
                 how | theme::when(hot_, state::hot) | theme::when(holds_ == holds::thumb, state::pressed) |
                     theme::when(focused(), state::focused),
                 draw::rectangle::at({-usual / 2, -usual / 2}, {usual, usual}));
}

// Takes 64 bits so that callers can add a step to any position and leave the clamping to this. The
// parent hears nothing from here; moves by the user go through move(), which tells it.
void track_control::set_position(std::int64_t position) {
    const int to = static_cast<int>(std::clamp<std::int64_t>(position, least_, most_));
    if (std::exchange(position_, to) != to) invalidate();
}

// Puts limits given in reverse in order, then sends position and selection through their setters
// again to bring them into the new range. The second setter always repaints, so the ticks follow
// even if the position stays.
void track_control::set_range(int least, int most) {
    least_ = std::min(least, most);
    most_ = std::max(least, most);
    set_position(position_);
    set_selection(selection_start_, selection_end_);
}

void track_control::set_selection(int start, int end) {
    selection_start_ = std::clamp(start, least_, most_);
    selection_end_ = std::clamp(end, least_, most_);
    invalidate();
}

void track_control::tell(int code) {
    // A parent that reads the position from the high word gets 16 bits of it, so 70000 arrives as
    // 4464; TBM_GETPOS gives it whole. The parent may destroy the control during this call, so
    // callers check gone() before they go on.
    SendMessageW(GetParent(window()), upright() ? WM_VSCROLL : WM_HSCROLL,
                 static_cast<WPARAM>(static_cast<std::uint32_t>(position_)) << 16 | static_cast<WPARAM>(code),
                 reinterpret_cast<LPARAM>(window()));
}

// Moves the thumb and tells the parent. Returns false when the control has gone.
bool track_control::move(int code, std::int64_t position) {
    const int before = position_;
    set_position(position);
    // At an end of the range, or while a drag stays on the same position, nothing changes and the
    // parent is not told.
    if (position_ != before) tell(code);
    return !gone();
}

void track_control::page_towards_pointer() {
    // Worked out anew for each page, as the pointer may have moved. The step never passes the
    // pointer: from 10 with pages of 20 towards 45, it goes to 30, then 45, and rests there.
    const int to = position_at(along(pointer_));
    const std::int64_t page = page_ ? page_ : std::max<std::int64_t>(1, (std::int64_t{most_} - least_) / 5);
    if (to > position_)
        move(SB_PAGEDOWN, std::min<std::int64_t>(to, position_ + page));
    else if (to < position_)
        move(SB_PAGEUP, std::max<std::int64_t>(to, position_ - page));
}

void track_control::press(draw::point where) {
    if (!take_press() || is(TBS_NOTHUMB)) return;
    SetCapture(window());
    // Another window that loses the capture gets a message at once, and what it does then may
    // destroy this control.
    if (gone()) return;
    pointer_ = where;
    grip_ = along(where) - place_of(position_);
    // Within half a thumb of its middle the press takes the thumb. grip_ keeps the offset, so the
    // thumb does not jump to the pointer when the drag begins.
    if (std::abs(grip_) <= thumb_size() / 2) {
        holds_ = holds::thumb;
        invalidate();
        return;
    }
    holds_ = holds::groove;
    // Set before the first page, because the parent may take the capture while it is told of that
    // page. release() must then find the timer running to stop it.
    SetTimer(window(), repeat_timer, first_repeat, nullptr);
    page_towards_pointer();
}

void track_control::release() {
    // Cleared first, because ReleaseCapture() sends WM_CAPTURECHANGED, which leads back here. The
    // inner call finds nothing held and returns, so the parent gets SB_ENDSCROLL once.
    const holds held = std::exchange(holds_, holds::nothing);
    if (held == holds::nothing) return;
    KillTimer(window(), repeat_timer);
    if (GetCapture() == window()) ReleaseCapture();
    if (gone()) return;
    invalidate();
    if (held == holds::thumb) tell(SB_THUMBPOSITION);
    if (!gone()) tell(SB_ENDSCROLL);
}

bool track_control::press_key(std::uintptr_t key) {
    const std::int64_t now = position_,
                       page = page_ ? page_ : std::max<std::int64_t>(1, (std::int64_t{most_} - least_) / 5);
    struct {
        int code;
        std::int64_t to;
    } step{};
    switch (key) {
        case VK_LEFT:
        case VK_UP: step = {SB_LINEUP, now - line_}; break;
        case VK_RIGHT:
        case VK_DOWN: step = {SB_LINEDOWN, now + line_}; break;
        case VK_PRIOR: step = {SB_PAGEUP, now - page}; break;
        case VK_NEXT: step = {SB_PAGEDOWN, now + page}; break;
        case VK_HOME: step = {SB_TOP, least_}; break;
        case VK_END: step = {SB_BOTTOM, most_}; break;
        default: return false;
    }
    // A key pressed during a drag must not replace the hold on the thumb. Repeated WM_KEYDOWN
    // messages keep the one hold, so SB_ENDSCROLL comes once, when the key is let go.
    if (holds_ == holds::nothing) holds_ = holds::key;
    move(step.code, step.to);
    return true;
}

std::optional<std::intptr_t> track_control::answer_numbers(std::uint32_t number, std::uintptr_t first,
                                                           std::intptr_t second) {
    const auto value = static_cast<std::int32_t>(second);
    // The packed messages carry two unsigned 16-bit numbers, so they reach from 0 to 65535. Limits
    // beyond that need the messages that set one end with the full value.
    const int low = static_cast<std::uint16_t>(second), high = static_cast<std::uint16_t>(second >> 16);
    switch (number) {
        case TBM_GETPOS: return position_;
        case TBM_SETPOS: set_position(value); return 0;
        case TBM_SETRANGE: set_range(low, high); return 0;
        case TBM_GETRANGEMIN: return least_;
        case TBM_GETRANGEMAX: return most_;
        // A new least position above most_ takes most_ along: 150 on 0 to 100 gives 150 to 150.
        // Without the max, set_range() would swap the two and make it 100 to 150.
        case TBM_SETRANGEMIN: set_range(value, std::max(value, most_)); return 0;
        case TBM_SETRANGEMAX: set_range(std::min(value, least_), value); return 0;
        case TBM_SETSEL: set_selection(low, high); return 0;
        case TBM_SETSELSTART: set_selection(value, selection_end_); return 0;
        case TBM_SETSELEND: set_selection(selection_start_, value); return 0;
        case TBM_SETTICFREQ:
            ticks_ = static_cast<std::int32_t>(first);
            invalidate();
            return 0;
        case TBM_SETPAGESIZE: return std::exchange(page_, std::max(0, value));
        case TBM_SETLINESIZE: return std::exchange(line_, std::max(0, value));
        case TBM_SETTHUMBLENGTH:
            thumb_ = std::max(0, static_cast<std::int32_t>(first));
            invalidate();
            return 0;
        default: return std::nullopt;
    }
}

std::optional<std::intptr_t> track_control::answer_input(std::uint32_t number, std::uintptr_t first,
                                                         std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: press(place_in(second)); return 0;
        case WM_MOUSEMOVE:
            pointer_ = place_in(second);
            if (holds_ == holds::thumb) move(SB_THUMBTRACK, position_at(along(pointer_) - grip_));
            if (!gone() && !std::exchange(hot_, true)) invalidate();
            return 0;
        case WM_MOUSELEAVE:
            hot_ = false;
            invalidate();
            return 0;
        case WM_LBUTTONUP:
        case WM_CAPTURECHANGED: release(); return 0;
        case WM_TIMER:
            if (first != repeat_timer) return std::nullopt;
            // The same timer number replaces the long first wait with the short one.
            SetTimer(window(), repeat_timer, repeat, nullptr);
            page_towards_pointer();
            return 0;
        case WM_MOUSEWHEEL: {
            // A notch of the wheel counts 120, positive when turned away from the user, which
            // lowers the position: 240 with a line of 1 goes from 50 to 48.
            const int steps = static_cast<std::int16_t>(first >> 16) / 120;
            if (move(steps > 0 ? SB_LINEUP : SB_LINEDOWN, position_ - std::int64_t{steps} * line_))
                tell(SB_ENDSCROLL);
            return 0;
        }
        case WM_KEYDOWN:
            if (press_key(first)) return 0;
            return std::nullopt;
        case WM_KEYUP:
            if (holds_ != holds::key) return std::nullopt;
            release();
            return 0;
        case WM_KILLFOCUS:
            // A drag goes on without the focus, since the capture still brings the mouse messages.
            // A held key must end here, as its WM_KEYUP will go to another window.
            if (holds_ != holds::thumb) release();
            return std::nullopt;
        default: return std::nullopt;
    }
}

std::intptr_t track_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (const auto result = answer_numbers(number, first, second)) return *result;
    if (const auto result = answer_input(number, first, second)) return *result;
    // Input that was left unanswered may still have told the parent, as release() does on
    // WM_KILLFOCUS, so the control can be gone by now.
    return gone() ? 0 : control::handle(number, first, second);
}

}  // namespace

std::unique_ptr<control> make_track_bar(HWND window) { return std::make_unique<track_control>(window); }

void track_bar::set_range(HWND window, int least, int most) {
    // Each message keeps the range in order by itself. From 0 to 100 towards 200 to 300, the first
    // gives 200 to 200 and the second 200 to 300. The position is clamped at each step.
    SendMessageW(window, TBM_SETRANGEMIN, 0, least);
    SendMessageW(window, TBM_SETRANGEMAX, 1, most);
}

// Both ends are clamped to the range of the moment, so set the range first.
void track_bar::set_selection(HWND window, int start, int end) {
    SendMessageW(window, TBM_SETSELSTART, 0, start);
    SendMessageW(window, TBM_SETSELEND, 1, end);
}

int track_bar::position(HWND window) { return static_cast<int>(SendMessageW(window, TBM_GETPOS, 0, 0)); }

}  // namespace gui
