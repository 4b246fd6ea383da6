// Scrolling, layout and painting.
#include "../letters/printing.h"
#include "draw/contrast.h"
#include "draw/painter.h"
#include "gui/controls/scrolling.h"
#include "gui/theme/theme.h"
#include "richcontrol.h"

namespace rich_text {

namespace {

constexpr int text_margin = 4;  // pixels between the edge and the text
constexpr int paper_gap = 12;   // pixels around pages
constexpr int line_step = 16;   // pixels per scroll step

}  // namespace

// pixel_ is the number of document units in a pixel. The product is made in 64 bits and then
// limited, so large pixel values end at the border instead of overflowing.
std::int32_t rich_control::units_of(int pixels) const {
    return static_cast<std::int32_t>(
        std::clamp<std::int64_t>(std::int64_t{pixels} * pixel_, INT32_MIN, INT32_MAX));
}

// Rounds down to whole pixels.
int rich_control::pixels_below(std::int64_t units) const {
    // Division in C++ rounds towards zero, so negative values are turned round first. With 10
    // units per pixel, 15 gives 1 and -15 gives -2.
    return static_cast<int>(units >= 0 ? units / pixel_ : -((-units + pixel_ - 1) / pixel_));
}

// Rounds up: with 10 units per pixel, 10 gives 1 and 11 gives 2.
int rich_control::pixels_around(std::int64_t units) const { return pixels_below(units + pixel_ - 1); }

// The bars must be shown or hidden before place(), which returns the area left for the text.
// Wrapping and scrolling depend on that area, so a layout has to follow, as in preview().
void rich_control::place_bars() {
    bars_.show(window(), bars::tools, settings_.tool_bar);
    bars_.show(window(), bars::ruler, settings_.ruler && !is_preview_);
    bars_.show(window(), bars::status, settings_.status_bar);
    bars_.show(window(), bars::down, settings_.vertical_bar);
    bars_.show(window(), bars::across, settings_.horizontal_bar);
    text_area_ = bars_.place(area());
}

// Gives the left and right edge of the text in window pixels, scrolling included. With pages it is
// the body of the first page, otherwise the whole width of the layout.
text_column rich_control::column() const {
    const layout& shown = shown_.papers();
    const draw::rectangle room =
        shows_papers() ? in_window(shown.room_of(band::body, 0)) : in_window({0, 0, shown.area().width, 0});
    return {room.left, room.right};
}

// Returns the document's corner in the window. Pages are centred when there is room beside them.
draw::point rich_control::origin() const {
    const draw::rectangle room = text_area();
    if (!shows_papers()) return {room.left + text_margin - scrolled_.x, room.top + text_margin - scrolled_.y};
    const int width = pixels_around(shown_.papers().area().width);
    // In a room of 1000 pixels, a page of 800 starts at 100; a page of 990 would start at 5 and
    // gets the gap of 12 instead.
    return {room.left + std::max(paper_gap, (room.width() - width) / 2) - scrolled_.x,
            room.top + paper_gap - scrolled_.y};
}

// The way back from in_window, used for finding what lies at a pixel.
draw::point rich_control::in_units(draw::point in_window) const {
    const draw::point from = in_window - origin();
    return {units_of(from.x), units_of(from.y)};
}

// Left and top round down, right and bottom round up, so the result covers every pixel the area
// touches. The origin is added after rounding, which keeps the rounding independent of scrolling.
draw::rectangle rich_control::in_window(const draw::rectangle& units) const {
    const draw::point from = origin();
    return draw::rectangle{pixels_below(units.left), pixels_below(units.top), pixels_around(units.right),
                           pixels_around(units.bottom)}
        .moved(from);
}

layout_options rich_control::wanted_options() const {
    // Pages are laid out with the body as band and the gap around them converted to units, so the
    // gap stays 12 pixels in a scaled preview.
    if (shows_papers()) return {0, band::body, units_of(paper_gap)};
    const page_setup& page = document_.page();
    const std::int32_t on_paper = page.width - page.left - page.right;
    const std::int32_t here = units_of(text_area().width() - 2 * text_margin);
    // Without pages, just the edited band is laid out, as wide as the window if words wrap and
    // otherwise as wide as the text on paper. The lower limit of 20 pixels keeps the width
    // positive in a tiny window.
    return {std::max(settings_.wraps_words ? here : on_paper, units_of(20)), edited_band(), 0};
}

// Lays out the document. A preview is scaled so that a whole page fits into the window.
void rich_control::lay_out() {
    const std::int32_t height = std::max(text_area().height() - 2 * paper_gap, 50);
    // Must come before wanted_options(), which converts with pixel_. A page of 10000 units in 600
    // pixels gives 16 + 1 = 17 units per pixel, so it takes about 588 pixels; without the 1 it
    // would be too high. The maximum keeps a preview from being larger than normal.
    pixel_ = is_preview_ ? std::max(document_.page().height / height + 1, units_per_pixel) : units_per_pixel;
    shown_.lay_out(wanted_options());
    // Brings the old position into the range of the new layout. If the position stays the same,
    // scroll_to does nothing more, so the three updates below are needed even so.
    scroll_to(scrolled_);
    update_bars();
    update_caret();
    invalidate();
}

// A size that the document already has stays untouched.
void rich_control::choose_size() {
    if (!document_.page().has_size) document_.set_page(with_size(document_.page()));
}

// If the window shows no pages, a second layout is built from the document at the first call and
// kept in papers_ for the next ones.
const layout& rich_control::on_papers() {
    if (shows_papers()) return shown_.papers();
    if (!papers_) papers_ = std::make_unique<layout>(document_.all());
    return *papers_;
}

// Returns the current page if it has this header or footer; otherwise the first one that has.
std::size_t rich_control::page_with(band which) const {
    if (which == band::first_header || which == band::first_footer) return 0;
    const bool is_on_first = which == band::body || !document_.page().first_differs;
    // When the first page differs, it lacks the ordinary header and footer, so from page 0 this
    // goes on to page 1. With a single page there is nowhere to go, and the current page stays.
    return page_ == 0 && !is_on_first && shown_.papers().pages() > 1 ? 1 : page_;
}

// In the body the caret tells the page. A header or footer belongs to many pages, so there the
// remembered page_ counts.
std::size_t rich_control::page() {
    return edited_band() == band::body ? on_papers().page_of(caret()) : page_;
}

// The scrollable size in pixels, with the margin on both sides, matching the margin that origin()
// puts before the text.
draw::size rich_control::scrolled_size() const {
    const draw::size used = shown_.papers().area();
    const int margin = shows_papers() ? paper_gap : text_margin;
    return {pixels_around(used.width) + 2 * margin, pixels_around(used.height) + 2 * margin};
}

// A text 1000 pixels high in a window of 400 can scroll from 0 to 600; a shorter text stays at 0.
// Wrapped text without pages never scrolls across. Returns whether the position changed, and
// callers may pass positions out of range.
bool rich_control::scroll_to(draw::point wanted) {
    const draw::size all = scrolled_size(), room = text_area().area();
    const bool goes_across = shows_papers() || !settings_.wraps_words;
    const draw::point now{goes_across ? std::clamp(wanted.x, 0, std::max(0, all.width - room.width)) : 0,
                          std::clamp(wanted.y, 0, std::max(0, all.height - room.height))};
    if (now == scrolled_) return false;
    // Set before the updates, since these find the caret and the bars' positions through
    // scrolled_.
    scrolled_ = now;
    update_bars();
    update_caret();
    invalidate();
    return true;
}

bool rich_control::scroll_lines(std::int64_t lines) {
    return scroll_to({scrolled_.x, scrolled_.y + static_cast<int>(lines) * line_step});
}

// Scrolls to the beginning of another page, or without pages by the height of the window.
bool rich_control::scroll_pages(int pages) {
    if (!shows_papers()) return scroll_to({scrolled_.x, scrolled_.y + pages * text_area().height()});
    const layout& papers = shown_.papers();
    // A page scrolled to stands one gap below the upper edge of the window. Looking that far down
    // lands within the page, even though its top was rounded down to a pixel.
    const auto now = static_cast<std::int64_t>(papers.page_at(units_of(scrolled_.y + paper_gap)));
    const auto last = static_cast<std::int64_t>(papers.pages()) - 1;
    // Signed numbers are needed here, since going back from page 0 gives -1, which has to become
    // 0.
    const auto to = static_cast<std::size_t>(std::clamp<std::int64_t>(now + pages, 0, last));
    return scroll_to({scrolled_.x, pixels_below(papers.page(to).top)});
}

void rich_control::preview(bool shows) {
    // exchange stores the new state and returns the old one, so a repeated call ends here without
    // a new layout.
    if (std::exchange(is_preview_, shows) == shows) return;
    // The scale of the preview comes from the page height, so the size has to be there before
    // lay_out(). The bars come before it as well, because hiding the ruler changes the text area.
    if (shows) choose_size();
    place_bars();
    lay_out();
    if (!shows) show_caret();
}

std::intptr_t rich_control::answer_scroll(bool upright, std::uintptr_t what) {
    const draw::size room = text_area().area();
    // A page step is the visible length less one line step, so a strip of the old text stays in
    // view; in a very small window it is still one step.
    const auto to = gui::scrolled(what, upright ? scrolled_.y : scrolled_.x, line_step,
                                  std::max(line_step, (upright ? room.height : room.width) - line_step));
    if (!to) return 0;
    const int at = static_cast<int>(std::clamp<std::int64_t>(*to, 0, INT32_MAX));
    // Tells of scrolling just when the position really changed, not at either end of the range.
    if (scroll_to(upright ? draw::point{scrolled_.x, at} : draw::point{at, scrolled_.y}))
        tell(upright ? told::scrolled_down : told::scrolled_across);
    return 0;
}

void rich_control::update_bars() {
    const draw::size all = scrolled_size(), room = text_area().area();
    bars_.tell_scrolled(bars::down, all.height, room.height, scrolled_.y);
    bars_.tell_scrolled(bars::across, all.width, room.width, scrolled_.x);
}

draw::rectangle rich_control::caret_area() const {
    const draw::rectangle caret = in_window(shown_.caret(edited_band(), this->caret(), page_));
    // One pixel wide at any scale, whatever width the layout gives.
    return {caret.left, caret.top, caret.left + 1, caret.bottom};
}

draw::point rich_control::below_caret() const {
    const draw::rectangle caret = caret_area();
    return {caret.left, caret.bottom};
}

void rich_control::update_caret() {
    // Comes before the test of the focus, so the bars follow the caret's place even in a control
    // without focus.
    bars_.look_again();
    if (!focused()) return;
    if (is_preview_) return gui::hide_caret(window());
    draw::rectangle caret = caret_area();
    const draw::rectangle room = text_area();
    // Blanks at the end of a line may be beyond the edge; the caret stays inside.
    if (caret.left >= room.right && settings_.wraps_words)
        caret = caret.moved(room.right - 1 - caret.left, 0);
    // A caret partly in view is cut to the text area, so that it doesn't blink over the bars; one
    // fully outside is hidden.
    if ((caret & room).empty())
        gui::hide_caret(window());
    else
        gui::set_caret(window(), caret & room);
}

void rich_control::show_caret() {
    const draw::rectangle caret = caret_area(), room = text_area().shrunk(text_margin);
    draw::point to = scrolled_;
    if (caret.bottom > room.bottom) to.y += caret.bottom - room.bottom;
    // Replaces the step before, as it starts from scrolled_ again. If the caret is higher than the
    // window, its top wins.
    if (caret.top < room.top || caret.height() > room.height()) to.y = scrolled_.y + caret.top - room.top;
    // Scrolls further than necessary, so that some text is visible on both sides.
    const int some = room.width() / 4;
    // In a room 400 pixels wide, a caret 10 pixels beyond the right edge scrolls by 110. scroll_to
    // then cuts what goes beyond the text.
    if (caret.left < room.left) to.x -= room.left - caret.left + some;
    if (caret.right > room.right) to.x += caret.right - room.right + some;
    scroll_to(to);
}

void rich_control::invalidate_units(const draw::rectangle& units) {
    // One pixel more on each side is repainted, but nothing outside the text area.
    if (!units.empty()) invalidate(in_window(units).shrunk(-1) & text_area());
}

// Repaints the lines between two places.
void rich_control::invalidate_between(place one, place other) {
    if (one == other) return;
    const story& in = edited_story();
    const auto stands_alone = [&](place each) {
        return each.paragraph < in.size() && !in[each.paragraph]->row;
    };
    // The strip below is used for body paragraphs outside table rows. For other places, or a
    // paragraph number past the end of the story, the whole text area is repainted.
    if (edited_band() != band::body || !stands_alone(one) || !stands_alone(other))
        return invalidate(text_area());
    const draw::rectangle first = in_window(shown_.caret(edited_band(), one, page_)),
                          last = in_window(shown_.caret(edited_band(), other, page_));
    // The places may come in either order, so the strip runs from the higher top to the lower
    // bottom, over the full width.
    invalidate(
        draw::rectangle{0, std::min(first.top, last.top), area().right, std::max(first.bottom, last.bottom)} &
        text_area());
}

// Shows text of an input method at the caret. An empty text ends the composition and is ignored if
// there was none, which spares a repaint.
void rich_control::composing(std::u16string_view text) {
    if (!can_write() || (text.empty() && !is_composing_)) return;
    is_composing_ = !text.empty();
    invalidate_units(shown_.compose(edited_band(), caret(), text));
    update_caret();
}

void rich_control::paint(draw::painter& on) {
    const draw::rectangle room = text_area();
    // The corner between the two scroll bars lies outside the text area, so it has to be painted
    // before the clip below.
    if (bars_.shows(bars::down) && bars_.shows(bars::across))
        gui::theme::paint(
            on, gui::theme::part::scroll_corner, gui::theme::state::normal,
            {room.right, room.bottom, area().right, room.bottom + GetSystemMetrics(SM_CYHSCROLL)});
    const auto inside = on.clip(room);
    // Read after clipping, so the papers and the document get no more than the visible part of the
    // text area.
    const draw::rectangle seen = on.clipped();
    if (shows_papers()) paint_papers(on, seen);
    paint_document(on, seen);
    if (paints_above_) paints_above_(on);
}

void rich_control::paint_document(draw::painter& on, const draw::rectangle& seen) const {
    const draw::point from = origin();

    const gui::theme::state how = gui::theme::when(!focused(), gui::theme::state::inactive);
    const gui::theme::palette& colours = gui::theme::colours();
    painted_look look;
    look.text = enabled() ? its_look().text : colours.disabled_text;
    look.ground = its_look().background;
    if (settings_.shows_fields) {
        look.fields = gui::theme::colour_of_program(settings_.field_ground);
        // If the text would need another colour to be readable on the chosen ground, the ground
        // gives way instead.
        if (draw::readable(look.text, look.fields, draw::black) != look.text) look.fields = colours.hot;
    }
    if (shows_selection() && has_selection()) look.selected = &document_.selected();
    look.selected_text = gui::theme::text_colour(gui::theme::part::selected_text, how);
    look.selected_ground = focused() ? colours.accent : colours.chosen_inactive;
    look.shows_blanks = settings_.shows_spaces;
    look.shows_tabs = settings_.shows_tabs;
    look.shows_ends = settings_.shows_returns;
    look.frames_pictures = settings_.frames_pictures;

    const auto moved = on.move_origin(from);
    // From here on the painter works in document units with the origin at the document's corner.
    // The seen area is still in window pixels, so it is moved by the same origin and converted
    // before it is passed on.
    const auto units = on.scale(1.0 / pixel_, 1.0 / pixel_);
    const draw::rectangle part = seen.moved({-from.x, -from.y});
    shown_.paint(on, {units_of(part.left), units_of(part.top), units_of(part.right), units_of(part.bottom)},
                 look);
}

void rich_control::paint_papers(draw::painter& on, const draw::rectangle& seen) const {
    const gui::theme::palette& colours = gui::theme::colours();
    on.fill(seen, colours.workspace);
    const layout& papers = shown_.papers();
    // Starts with the page at the upper edge of the seen area and stops at the first one below it,
    // which relies on pages following each other downwards.
    for (std::size_t page = papers.page_at(in_units(seen.corner()).y); page < papers.pages(); ++page) {
        const draw::rectangle paper = in_window(papers.page(page));
        if (paper.top >= seen.bottom) return;
        // The paper is painted over a fill one pixel larger on each side, which leaves a thin
        // frame.
        on.fill(paper.shrunk(-1), colours.line);
        on.fill(paper, its_look().background);
    }
}

}  // namespace rich_text
