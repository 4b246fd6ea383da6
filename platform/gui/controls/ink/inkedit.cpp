#include "gui/controls/ink/inkedit.h"

#include <unicode/uchar.h>

#include "draw/painter.h"
#include "gui/controls/edit/editcontrol.h"
#include "gui/controls/ink/penhold.h"
#include "gui/window/parts.h"
#include "ink/gestures.h"
#include "ink/paint.h"
#include "ink/reading.h"
#include "ink/sheet.h"
#include "win/icu.h"

namespace gui {

namespace {

constexpr std::uintptr_t pause_timer = 0xBF17;
constexpr std::uint16_t first_change = 0x060C;

// What each gesture types.
constexpr char16_t typed_by[] = {u'\b', u' ', u'\t', u'\r', u'\t', u'\r'};

class ink_edit_control final : public edit_control {
  public:
    using edit_control::edit_control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

    void set(const ink_edit::settings&);
    ink_edit::status state() const;
    bool read_now();
    void drop_ink();

  protected:
    void paint(draw::painter&) override;
    void tell_change() override;

  private:
    bool takes_press() const;
    bool answer_pen(std::uint32_t number, std::uintptr_t first, std::intptr_t second);
    void press(draw::point place);
    void lift(std::uintptr_t first, std::intptr_t second);
    void take_stroke(ink::stroke);
    bool take_gesture(const ink::stroke&);
    bool has_more_than(std::size_t strokes) const { return sheet_.strokes().size() > strokes; }
    void wait_for_more();
    void read_later();
    void take(ink::reading found);  // the text of the first `read_` strokes
    void put_in(std::u16string text);
    void redraw(const draw::rectangle& of_sheet);

    ink_edit::settings settings_;
    ink::sheet sheet_;
    pen_hold pen_;
    ink::taps taps_;
    std::size_t read_ = 0;  // strokes at the beginning that are being read
    // strokes at the beginning that gave no text; they are read again with the next ones
    std::size_t unreadable_ = 0;
    std::uint32_t reading_ = 0;  // the number of the latest reading; results of earlier ones are dropped
    bool told_change_ = false;
};

void ink_edit_control::set(const ink_edit::settings& to) {
    settings_ = to;
    if (!pen_) wait_for_more();
}

ink_edit::status ink_edit_control::state() const {
    if (read_) return ink_edit::status::reading;
    return pen_ || !sheet_.empty() ? ink_edit::status::collecting : ink_edit::status::idle;
}

void ink_edit_control::redraw(const draw::rectangle& of_sheet) {
    if (!gone() && !of_sheet.empty()) invalidate(on_window(of_sheet, scrolled()));
}

void ink_edit_control::drop_ink() {
    ++reading_;
    read_ = unreadable_ = 0;
    KillTimer(window(), pause_timer);
    redraw(sheet_.replace({}));
}

bool ink_edit_control::takes_press() const {
    const bool is_pen = latest_pen_moves().device != pointing::mouse;
    return settings_.takes != ink_edit::takes::nothing && (is_pen || settings_.takes_mouse) &&
           !is(ES_READONLY);
}

void ink_edit_control::press(draw::point place) {
    const std::vector<ink::point> points = latest_pen_points(window(), place, scrolled());
    if (!take_press()) return;
    SetCapture(window());
    if (gone()) return;
    KillTimer(window(), pause_timer);
    redraw(pen_.begin(points, settings_.pen));
}

void ink_edit_control::lift(std::uintptr_t first, std::intptr_t second) {
    const ink::stroke stroke = pen_.end();
    if (GetCapture() == window()) ReleaseCapture();
    if (gone()) return;
    redraw(stroke.bounds());
    const ink::tap touch = sheet_.empty() ? taps_.next(stroke) : ink::tap::none;
    if (touch == ink::tap::none) return take_stroke(stroke);
    edit_control::handle(touch == ink::tap::once ? WM_LBUTTONDOWN : WM_LBUTTONDBLCLK, first | MK_LBUTTON,
                         second);
    if (!gone()) edit_control::handle(WM_LBUTTONUP, first, second);
}

// Types what a gesture stands for. Returns false when the stroke is to be kept as ink.
//
// Gestures count only while no ink waits to be read: a line to the side may also be the bar of a letter.
bool ink_edit_control::take_gesture(const ink::stroke& stroke) {
    if (settings_.takes != ink_edit::takes::ink_and_gestures || !sheet_.empty()) return false;
    const auto kind = static_cast<std::int32_t>(ink::gesture_of(stroke));
    if (kind < 0) return false;
    NMINKGESTURE told{{nullptr, 0, INN_GESTURE}, kind};
    if (notify_parent(told.hdr) != 0) return false;
    if (!gone()) type(typed_by[kind]);
    return true;
}

void ink_edit_control::take_stroke(ink::stroke stroke) {
    if (take_gesture(stroke) || gone()) return;
    redraw(sheet_.add(stroke));
    const bool is_refused = notify_parent(INN_STROKE) != 0;
    if (gone()) return;
    if (is_refused) redraw(sheet_.take_back(stroke));
    wait_for_more();
}

bool ink_edit_control::answer_pen(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    const draw::point place = place_in(second);
    if (!pen_) {
        const bool begins = (number == WM_LBUTTONDOWN || number == WM_LBUTTONDBLCLK) && takes_press();
        if (begins) press(place);
        return begins;
    }
    switch (number) {
        case WM_MOUSEMOVE: redraw(pen_.go_on(latest_pen_points(window(), place, scrolled()))); return true;
        case WM_LBUTTONUP:
            redraw(pen_.go_on(latest_pen_points(window(), place, scrolled())));
            [[fallthrough]];
        case WM_CAPTURECHANGED: lift(first, second); return true;
        default: return false;
    }
}

void ink_edit_control::wait_for_more() {
    KillTimer(window(), pause_timer);
    if (settings_.reads_by_itself && has_more_than(std::max(read_, unreadable_)))
        SetTimer(window(), pause_timer, settings_.pause, nullptr);
}

void ink_edit_control::read_later() {
    KillTimer(window(), pause_timer);
    const std::span<const ink::stroke> all = sheet_.strokes();
    if (read_ || all.empty()) return;  // strokes that come during a reading are read after it
    read_ = all.size();
    const auto take = [to = window(), number = ++reading_](ink::reading found) {
        post_call(to, [to, number, found = std::move(found)] {
            keep_control(to, [&] {
                auto* const it = control_of<ink_edit_control>(to);
                if (it && number == it->reading_ && it->read_) it->take(found);
            });
        });
    };
    ink::read_later({all.begin(), all.end()}, settings_.letters, take);
}

void ink_edit_control::take(ink::reading found) {
    const auto count = static_cast<std::ptrdiff_t>(std::exchange(read_, 0));
    const std::span<const ink::stroke> all = sheet_.strokes();
    unreadable_ = found.unread.size();
    found.unread.insert(found.unread.end(), all.begin() + count, all.end());
    if (!found.text.empty()) redraw(sheet_.replace(std::move(found.unread)));
    if (!pen_) wait_for_more();
    put_in(std::move(found.text));
}

bool ink_edit_control::read_now() {
    const std::span<const ink::stroke> all = sheet_.strokes();
    if (all.empty()) return true;
    ++reading_;
    read_ = all.size();
    ink::reading found = ink::read_text(all, settings_.letters);
    const bool is_all = found.unread.empty();
    take(std::move(found));
    return is_all;
}

void ink_edit_control::put_in(std::u16string text) {
    if (text.empty()) return;
    for (std::size_t i = 0; (i = text.find(u'\n', i)) != std::u16string::npos; i += 2)
        text.insert(i, 1, u'\r');
    if (const std::size_t place = begin(); place && ICU(u_isalnum)(own_text()[place - 1]))
        text.insert(0, 1, u' ');
    replace_selection(text, by::pasting);
    if (!gone()) notify_parent(INN_READ);
}

void ink_edit_control::tell_change() {
    edit_control::tell_change();
    if (!gone() && !std::exchange(told_change_, true)) tell_parent(first_change);
}

std::intptr_t ink_edit_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (answer_pen(number, first, second)) return 0;
    if (gone()) return 0;
    switch (number) {
        case WM_TIMER:
            if (first != pause_timer) break;
            read_later();
            return 0;
        case WM_KILLFOCUS:
            // A script that reads the text next finds all that was written.
            if (settings_.reads_by_itself && has_more_than(unreadable_)) read_now();
            break;
        case WM_SETTEXT:
            drop_ink();
            told_change_ = false;
            break;
        case EM_SETMODIFY: told_change_ = first != 0; break;
        default: break;
    }
    return gone() ? 0 : edit_control::handle(number, first, second);
}

void ink_edit_control::paint(draw::painter& on) {
    edit_control::paint(on);
    const draw::point corner = scrolled();
    const auto sheet = on.move_origin({-corner.x, -corner.y});
    paint_ink(on, sheet_.strokes(), its_look().background, false);
    if (pen_) paint_ink(on, {&*pen_.stroke(), 1}, its_look().background, false);
}

}  // namespace

std::unique_ptr<control> make_ink_edit(HWND window) { return std::make_unique<ink_edit_control>(window); }

namespace ink_edit {

void set(HWND window, const settings& to) {
    if (auto* const it = control_of<ink_edit_control>(window)) it->set(to);
}

status state(HWND window) {
    const auto* const it = control_of<ink_edit_control>(window);
    return it ? it->state() : status::idle;
}

bool read_now(HWND window) {
    bool is_read = false;
    keep_control(window, [&] {
        if (auto* const it = control_of<ink_edit_control>(window)) is_read = it->read_now();
    });
    return is_read;
}

void drop_ink(HWND window) {
    if (auto* const it = control_of<ink_edit_control>(window)) it->drop_ink();
}

}  // namespace ink_edit

}  // namespace gui
