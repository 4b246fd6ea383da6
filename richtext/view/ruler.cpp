// The ruler, with the indents and tab stops of the paragraph with the caret. The user can drag them. A click
// elsewhere adds a tab stop, a double click on a stop changes its kind, and dragging it off the ruler removes
// it.
#include <cmath>

#include "bars.h"
#include "draw/painter.h"
#include "gui/controls/common.h"
#include "gui/theme/theme.h"
#include "gui/windowclass.h"
#include "richcontrol.h"
#include "shr/textview.h"

namespace rich_text {

namespace {

// Counts on both sides, so a mark at 100 is hit from 95 to 105.
constexpr int reach = 5;       // pixels around a mark where a click still hits it
constexpr int off_ruler = 12;  // pixels beyond which a dragged stop is removed

// Divides the ruler for one unit of measure. The parts are the lines that get painted, the steps
// are the places where a dragged mark can settle.
struct scale {
    double unit;  // distance of the numbers
    int parts;    // divisions between two numbers
    int steps;    // positions for marks between two numbers
};
// In centimetres there is a line at each half, and marks settle on whole millimetres. In inches
// the lines are at the eighths, and marks settle on sixteenths.
constexpr scale centimetres{units_per_inch / 2.54, 2, 10}, inches{units_per_inch, 8, 16};

enum class mark : std::uint8_t { none, first_indent, left_indent, right_indent, stop };

class ruler final : public gui::control {
  public:
    using control::control;

    std::intptr_t handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) override;

  protected:
    void paint(draw::painter& on) override;

  private:
    // The index counts within the tabs of the format in which the mark was found. It has a meaning
    // only for mark::stop, and a change to the tabs can put it out of date.
    struct found_mark {
        mark is = mark::none;
        std::size_t stop = 0;
    };
    rich_control* owner() const { return control_of(GetParent(window())); }
    // Uses the owner without a check, as the measuring functions do, so callers first make sure
    // that there is one.
    const scale& its_scale() const { return owner()->its_settings().unit ? inches : centimetres; }
    int place_of(const paragraph_format& format, const found_mark& which) const;
    std::int32_t length_at(int x) const;  // measured from the text's left edge
    found_mark mark_at(draw::point at) const;
    // Changes only the format it is given. Painting passes a copy, so the document keeps its
    // format until the button is released.
    void move(const found_mark& which, draw::point to, paragraph_format& format) const;
    void press(draw::point at);
    void press_twice(draw::point at);
    void let_go();
    void paint_scale(draw::painter& on, const text_column& column) const;
    void paint_mark(draw::painter& on, const paragraph_format& format, const found_mark& which) const;

    // Anything but none means that a drag is under way.
    found_mark held_;
    // Where the button went down, and where the pointer was last seen during the drag. The way
    // between them decides whether the mark moves at all.
    draw::point pressed_, pointer_;
};

// Where several marks are at the same place, a click takes the first of them.
template <class Call>
void each_mark(const paragraph_format& format, Call call) {
    call({mark::first_indent});
    call({mark::left_indent});
    call({mark::right_indent});
    for (std::size_t stop = 0; stop < format.tabs.size(); ++stop) call({mark::stop, stop});
}

// Rounds to the nearest step: 2.6 steps from the text's edge become 3, which is 3/16 in inches.
// The outer rounding is needed because a step need not be a whole number of units. Left of the
// text the result is negative.
std::int32_t ruler::length_at(int x) const {
    const double step = its_scale().unit / its_scale().steps;
    const double length = (x - owner()->column().left) * static_cast<double>(units_per_pixel);
    return static_cast<std::int32_t>(std::lround(std::lround(length / step) * step));
}

// The way back from a length to a pixel, without rounding to steps. The first line's indent counts
// from the left indent, and the right indent counts leftwards from the column's right edge.
int ruler::place_of(const paragraph_format& format, const found_mark& which) const {
    const text_column column = owner()->column();
    const auto from_left = [&](std::int32_t length) { return column.left + length / units_per_pixel; };
    switch (which.is) {
        case mark::first_indent: return from_left(format.left_indent + format.first_indent);
        case mark::left_indent: return from_left(format.left_indent);
        case mark::right_indent: return column.right - format.right_indent / units_per_pixel;
        case mark::stop: return from_left(format.tabs[which.stop].place);
        default: return 0;
    }
}

// The first line's mark is at the top of the ruler, the others are at the bottom.
ruler::found_mark ruler::mark_at(draw::point at) const {
    const paragraph_format& format = owner()->format_of_paragraph();
    found_mark found;
    each_mark(format, [&](const found_mark& each) {
        const bool is_near = std::abs(place_of(format, each) - at.x) <= reach;
        // With a first line indent of 0 two marks have the same x, and only the half of the ruler
        // that was hit tells them apart.
        const bool is_upper = each.is == mark::first_indent;
        if (found.is == mark::none && is_near && is_upper == (at.y < area().height() / 2)) found = each;
    });
    return found;
}

// A click doesn't move the mark, although the hand may tremble.
void ruler::move(const found_mark& which, draw::point to, paragraph_format& format) const {
    constexpr int least_way = 3;
    // Compares with the start and not with the last position, so a mark that is dragged back to
    // within 2 pixels of its start in both directions returns to its old place.
    const draw::point way = to - pressed_;
    if (std::abs(way.x) < least_way && std::abs(way.y) < least_way) return;
    const std::int32_t length = length_at(to.x);
    switch (which.is) {
        // Becomes negative when the first line begins left of the others.
        case mark::first_indent: format.first_indent = length - format.left_indent; return;
        // The first line keeps its place.
        case mark::left_indent:
            // Must come before the left indent is overwritten. With a left indent of 400 and a
            // first indent of 200, a move to 500 makes the first indent 100, and the first line
            // still begins at 600.
            format.first_indent += format.left_indent - length;
            format.left_indent = length;
            return;
        // The column's edge is rounded to a step like the pointer. Otherwise an edge between two
        // steps would make an indent of exactly 0 impossible to reach.
        case mark::right_indent: format.right_indent = length_at(owner()->column().right) - length; return;
        case mark::stop: {
            // The index comes from the format where the press found the stop. A format with fewer
            // stops remains as it is.
            if (which.stop >= format.tabs.size()) return;
            std::vector<tab_stop>& tabs = format.tabs.change();
            // The stop is taken out and put in again, which keeps the list sorted by place when it
            // passes other stops.
            tab_stop moved = tabs[which.stop];
            tabs.erase(tabs.begin() + static_cast<std::ptrdiff_t>(which.stop));
            // The stop is already erased here, so returning removes it. At 12 pixels above the
            // ruler it still stays, at 13 it goes.
            if (to.y < -off_ruler || to.y > area().height() + off_ruler) return;
            moved.place = std::max(length, 0);
            tabs.insert(std::ranges::upper_bound(tabs, moved.place, {}, &tab_stop::place), moved);
            return;
        }
        default: return;
    }
}

// Either takes hold of a mark or adds a stop and takes hold of that, so that one press can both
// set a stop and drag it.
void ruler::press(draw::point at) {
    SetFocus(GetParent(window()));
    // Setting the focus sends messages before it returns, and their handlers may destroy this
    // window. So gone() is asked before anything else is used.
    rich_control* const text = gone() ? nullptr : owner();
    if (!text || !text->can_do(command::left)) return;
    held_ = mark_at(at);
    // Both start at the same point, so a release without any movement counts as no way at all.
    pressed_ = pointer_ = at;
    const text_column column = text->column();
    if (held_.is == mark::none && at.x > column.left && at.x < column.right) {
        const std::int32_t place = length_at(at.x);
        text->change_paragraphs([&](paragraph_format& format) {
            std::vector<tab_stop>& tabs = format.tabs.change();
            tabs.insert(std::ranges::upper_bound(tabs, place, {}, &tab_stop::place), {.place = place});
        });
        // Searches at the bottom edge, whatever height was clicked, because stops are found only
        // in the lower half.
        held_ = mark_at({at.x, area().height()});
    }
    // With the capture, movements and the release arrive even when the pointer has left the ruler,
    // as it must to remove a stop.
    if (held_.is != mark::none) SetCapture(window());
}

// The first click of the pair has already gone through press, so a double click on an empty place
// can add a stop and then change its kind.
void ruler::press_twice(draw::point at) {
    rich_control* const text = owner();
    const found_mark found = text ? mark_at(at) : found_mark();
    if (found.is != mark::stop || !text->can_do(command::left)) return;
    using kind = tab_stop::kind;
    text->change_paragraphs([&](paragraph_format& format) {
        if (found.stop >= format.tabs.size()) return;
        // Goes through the kinds in the order of their values and from decimal back to left. This
        // needs decimal to stay the last one.
        kind& is = format.tabs.change()[found.stop].is;
        is = is == kind::decimal ? kind::left : static_cast<kind>(static_cast<int>(is) + 1);
    });
}

// Takes the mark out of held_ first, because ReleaseCapture sends WM_CAPTURECHANGED, whose handler
// clears held_.
void ruler::let_go() {
    const found_mark held = std::exchange(held_, {});
    if (GetCapture() == window()) ReleaseCapture();
    rich_control* const text = gone() ? nullptr : owner();
    if (!text || held.is == mark::none) return;
    // Tries the move on a copy, so that a mere click on a mark doesn't count as a change to the
    // text.
    paragraph_format moved = text->format_of_paragraph();
    move(held, pointer_, moved);
    if (moved != text->format_of_paragraph())
        text->change_paragraphs([&](paragraph_format& format) { move(held, pointer_, format); });
}

std::intptr_t ruler::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN: return press(gui::place_in(second)), 0;
        case WM_LBUTTONDBLCLK: return press_twice(gui::place_in(second)), 0;
        case WM_MOUSEMOVE:
            if (held_.is == mark::none) return 0;
            pointer_ = gui::place_in(second);
            invalidate();
            return 0;
        case WM_LBUTTONUP: return let_go(), 0;
        // If another window takes the capture, the drag ends here and the document remains
        // unchanged.
        case WM_CAPTURECHANGED:
            held_ = {};
            invalidate();
            return 0;
        default: return control::handle(number, first, second);
    }
}

void ruler::paint_scale(draw::painter& on, const text_column& column) const {
    const gui::theme::palette& colours = gui::theme::colours();
    const scale& by = its_scale();
    const double part = by.unit / by.parts / units_per_pixel;
    const int middle = area().height() / 2;
    // Counts from the text's left edge, so the first is negative when there is room to its left:
    // with the edge at 100 and 40 pixels a part it is -2, painted at 20.
    const int first = static_cast<int>((0 - column.left) / part),
              last = static_cast<int>((area().right - column.left) / part);
    for (int each = first; each <= last; ++each) {
        const int x = column.left + static_cast<int>(std::lround(each * part));
        if (each % by.parts) {
            // The line halfway between two numbers is longer. With 8 parts the fourth is 6 pixels
            // high and the first only 2.
            const int half = each * 2 % by.parts ? 1 : 3;
            on.fill({x, middle - half, x + 1, middle + half}, colours.quiet_text);
        } else if (each) {
            on.write({x - 12, 0, x + 12, area().bottom}, shr::digits(std::abs(each / by.parts)), font(),
                     colours.quiet_text, {.across = draw::align::centre, .down = draw::level::middle});
        }
    }
}

void ruler::paint_mark(draw::painter& on, const paragraph_format& format, const found_mark& which) const {
    const gui::theme::palette& colours = gui::theme::colours();
    const int x = place_of(format, which), bottom = area().bottom - 2;
    if (which.is != mark::stop) {
        // The first line's triangle hangs from the top and points down, the others stand at the
        // bottom and point up.
        const int foot = which.is == mark::first_indent ? 1 : bottom, tip = foot == 1 ? 7 : bottom - 6;
        const draw::point corners[]{{x - 5, foot}, {x + 5, foot}, {x, tip}};
        on.area(corners, {}, colours.accent);
        return;
    }
    using kind = tab_stop::kind;
    const kind is = format.tabs[which.stop].is;
    on.fill({x - 1, bottom - 7, x + 1, bottom}, colours.text);
    // The foot points right for a left stop and left for a right stop. For the other kinds it goes
    // both ways, and a decimal stop also gets a dot.
    on.fill({is == kind::left ? x : x - 5, bottom - 2, is == kind::right ? x : x + 5, bottom}, colours.text);
    if (is == kind::decimal) on.fill({x + 3, bottom - 6, x + 5, bottom - 4}, colours.text);
}

void ruler::paint(draw::painter& on) {
    const gui::theme::palette& colours = gui::theme::colours();
    on.fill(area(), colours.face);
    const rich_control* const text = owner();
    if (!text) return;
    const text_column column = text->column();
    on.fill({column.left, 3, column.right, area().bottom - 3}, colours.window);
    paint_scale(on, column);
    on.fill({0, area().bottom - 1, area().right, area().bottom}, colours.light_line);
    paragraph_format format = text->format_of_paragraph();
    // Shows the drag as if it were done already. A stop that is dragged off the ruler disappears
    // at once, but is removed from the document only in let_go.
    if (held_.is != mark::none) move(held_, pointer_, format);
    each_mark(format, [&](const found_mark& each) { paint_mark(on, format, each); });
}

const bool is_known = gui::register_kind(ruler_kind, gui::procedure_of<ruler>);

}  // namespace

}  // namespace rich_text
