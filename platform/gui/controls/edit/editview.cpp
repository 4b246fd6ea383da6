// Where the letters of an edit stand, and how they look.
#include "draw/painter.h"
#include "gui/controls/edit/editcontrol.h"
#include "gui/controls/scrolling.h"
#include "gui/theme/theme.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr char16_t hidden_letter = u'\u25CF';
constexpr int line_end_width = 4;  // of a selected line end

}  // namespace

// Takes over the styles, look and size of the window. The order matters: the case of the text is
// settled first, then what is shown of it, and only then are lines measured, since set_shape
// measures the shown text.
void edit_control::changed() {
    const styles own = style_of(window());
    const bool several = own.style & ES_MULTILINE;
    edit_lines::shape shape;
    const std::shared_ptr<const draw::font>& given = its_look().font;
    shape.font = given ? given : theme::usual_font();
    shape.options.single = !several;
    // Lines wrap only in an edit of several lines that can't scroll sideways, neither by itself
    // nor with a bar.
    shape.options.wrap = several && !(own.style & ES_AUTOHSCROLL) && !can_scroll(WS_HSCROLL);
    shape.options.right_to_left = own.extended_style & WS_EX_RTLREADING;
    // Stops are given in quarters of an average letter: with letters 8 pixels wide, 32 becomes 32
    // * 8 / 4 = 64 pixels. The outer max is needed as well, because 1 * 3 / 4 is 0.
    for (const std::int32_t stop : stops_)
        shape.stops.push_back(std::max(1, std::clamp(stop, 1, 0xFFFF) * shape.font->average_width() / 4));
    if (stops_.size() == 1) shape.options.tab = shape.stops[0];
    // Without wrapping the width stays 0, so a window that only changes its size gives an equal
    // shape and nothing is measured again.
    if (shape.options.wrap) shape.width = std::max(1, text_area().width());
    std::u16string text = text_;
    set_case(text);
    if (text != text_) set_text(std::move(text));
    update_shown();
    // If there is more room than before, scrolling shows more of the beginning.
    if (lines_.set_shape(std::move(shape), shown()))
        show_caret();
    else
        scroll_to(static_cast<std::int64_t>(first_line_), across_);
    update_bars();
    update_caret();
}

// drawn_ stays empty when the text can be shown as it is. Otherwise it has exactly one unit for
// each unit of text_, so that positions in one are valid in the other; a CR and LF therefore
// become two spaces.
void edit_control::update_shown() {
    drawn_.clear();
    if (is(ES_PASSWORD)) {
        drawn_.assign(text_.size(), hidden_letter);
    } else if (!several_lines() && text_.find_first_of(u"\r\n") != std::u16string::npos) {
        drawn_ = text_;
        std::ranges::replace_if(
            drawn_, [](char16_t unit) { return unit == u'\r' || unit == u'\n'; }, u' ');
    }
}

std::u16string_view edit_control::shown(std::size_t line) const {
    return shown().substr(lines_[line].begin, lines_[line].length);
}

// An edit of one line gets a box exactly as high as its font, in the middle: 24 pixels of room and
// a font of 16 put the top 4 pixels down. If the room is lower than the font, the box begins at
// its top and goes beyond its bottom.
draw::rectangle edit_control::text_area() const {
    draw::rectangle room = area();
    room.left += left_margin_;
    room.right -= right_margin_;
    room = without_buttons(room);
    const int height = font().height();
    if (several_lines())
        room.top += 1;
    else
        room.top += std::max(0, (room.height() - height) / 2), room.bottom = room.top + height;
    return room;
}

// Counts whole lines only, 100 / 16 = 6, but at least one, so that paging and scrolling have
// something to go by in a very low window.
std::size_t edit_control::lines_in_view() const {
    return static_cast<std::size_t>(std::max(1, text_area().height() / font().height()));
}

// A line that is aligned to the left, or fills the room, moves with across_; a shorter one that is
// centred or to the right doesn't. In a room from 0 to 200, a width of 60 begins at 70 when
// centred and at 139 on the right, where one pixel is left for the caret.
int edit_control::left_of(std::size_t line) const {
    const draw::rectangle room = text_area();
    const styles own = style_of(window());
    const bool centre = own.style & ES_CENTER,
               right = own.style & ES_RIGHT || own.extended_style & (WS_EX_RIGHT | WS_EX_RTLREADING);
    if (!centre && !right) return room.left - across_;
    draw::text_options options = lines_.options();
    // The line is already broken; wrapping it again could give a smaller width.
    options.wrap = false;
    const int width = draw::measure(font(), shown(line), options).width;
    if (width >= room.width()) return room.left - across_;
    return centre ? room.left + (room.width() - width) / 2 : room.right - 1 - width;
}

std::size_t edit_control::end_of_line(std::size_t line) const {
    const std::size_t end = lines_[line].begin + lines_[line].length;
    // The position behind the last letter of a wrapped line belongs to the next line.
    return lines_.wraps(line) ? draw::previous_letter(text_, end) : end;
}

// The place may lie outside the view, even above it, since scrolled lines are counted as well;
// show_caret relies on that.
draw::point edit_control::place_of(std::size_t position) const {
    const std::size_t line = lines_.at(position);
    const int x = draw::caret_at(font(), shown(line), position - lines_[line].begin, lines_.options());
    return {left_of(line) + x, place_of_line(line)};
}

// The limit keeps a place far to the right in this line: without it, the end of a wrapped line
// would be taken for the beginning of the next.
std::size_t edit_control::position_in_line(std::size_t line, int x, draw::nearest wanted) const {
    const std::size_t found =
        draw::position_at(font(), shown(line), x - left_of(line), lines_.options(), wanted);
    return std::min(lines_[line].begin + found, end_of_line(line));
}

std::size_t edit_control::position_at(draw::point place, draw::nearest wanted) const {
    // Above the text the division has to round down: with a height of 16, -1 gives (-1 - 15) / 16
    // = -1, the line before the view, where a plain division would give 0. That is how dragging
    // upwards reaches earlier lines.
    const int down = place.y - text_area().top, height = font().height();
    const std::int64_t line = several_lines() ? static_cast<std::int64_t>(first_line_) +
                                                    (down < 0 ? (down - height + 1) / height : down / height)
                                              : 0;
    return position_in_line(static_cast<std::size_t>(std::clamp<std::int64_t>(
                                line, 0, static_cast<std::int64_t>(lines_.count()) - 1)),
                            place.x, wanted);
}

void edit_control::show_caret() {
    const draw::rectangle room = text_area();
    const std::size_t line = lines_.at(caret_), view = lines_in_view();
    std::size_t first = std::min(first_line_, line);
    if (line >= first + view) first = line - view + 1;
    std::int64_t across = across_;
    if (!lines_.options().wrap) {
        // A part of the text stays in view on both sides of the caret.
        const int x = place_of(caret_).x, some = room.width() / 4;
        if (x < room.left) across -= room.left - x + some;
        if (x >= room.right) across += x - room.right + 1 + some;
    }
    scroll_to(static_cast<std::int64_t>(first), across);
}

// Takes any wish, even a negative one, and limits it to what the text has. Answers whether the
// view moved, so that callers tell the parent only of real changes.
bool edit_control::scroll_to(std::int64_t line, std::int64_t across) {
    const auto count = static_cast<std::int64_t>(lines_.count()),
               view = static_cast<std::int64_t>(lines_in_view());
    // The caret's place has the scrolling in it; adding across_ again gives its distance in the
    // unscrolled text. The last pixel is for the caret itself.
    const int width = text_area().width();
    // Room for the caret behind the last letter, which may be a space.
    const int widest = std::max(lines_.widest(), place_of(caret_).x - text_area().left + across_) + 1;
    line = std::clamp<std::int64_t>(line, 0, std::max<std::int64_t>(0, count - view));
    across = lines_.options().wrap ? 0 : std::clamp<std::int64_t>(across, 0, std::max(0, widest - width));
    if (line == static_cast<std::int64_t>(first_line_) && across == across_) return false;
    // Both values are set before the calls below, since the bars and the caret are worked out from
    // them.
    first_line_ = static_cast<std::size_t>(line);
    across_ = static_cast<int>(across);
    update_bars();
    update_caret();
    invalidate();
    return true;
}

bool edit_control::can_scroll(std::uint32_t bar) const {
    const part* const own = part_of(window());
    return own && own->wanted_bars & bar;
}

void edit_control::update_bars() {
    if (!several_lines()) return;
    std::size_t count = lines_.count();
    // The test below breaks the whole text once more, at the width it would have without the bar.
    // It is left for last, and for at most twice as many lines as fit, because it is costly. A
    // count equal to the view then says that there is nothing to scroll.
    const std::size_t view = lines_in_view();
    // The scroll bar goes when wrapped lines need it only because of the room that it takes.
    if (is(WS_VSCROLL) && lines_.options().wrap && count > view && count <= 2 * view &&
        draw::break_lines(font(), shown(), lines_.options(),
                          text_area().width() + GetSystemMetrics(SM_CXVSCROLL))
                .size() <= view)
        count = view;
    tell_bar(window(), SB_VERT, static_cast<std::int64_t>(count), static_cast<std::int64_t>(view),
             static_cast<std::int64_t>(first_line_));
    // Changing the first bar can send messages that end the window, so the second is told only if
    // it still exists.
    if (!gone()) tell_bar(window(), SB_HORZ, lines_.widest() + 1, text_area().width(), across_);
}

void edit_control::scroll_by_bar(bool upright, std::uintptr_t what) {
    const auto line = static_cast<std::int64_t>(first_line_);
    // Upright, a step is one line and a page is the view; across, a step is an average letter. An
    // empty answer means that there is nowhere to go.
    const auto to = upright ? gui::scrolled(what, line, 1, static_cast<std::int64_t>(lines_in_view()))
                            : gui::scrolled(what, across_, font().average_width(), text_area().width());
    if (to && (upright ? scroll_to(*to, across_) : scroll_to(line, *to)))
        tell_parent(upright ? EN_VSCROLL : EN_HSCROLL);
}

void edit_control::update_caret() {
    if (!focused()) return;
    const draw::rectangle room = area();
    draw::point at = place_of(caret_);
    // Unfinished input isn't part of text_, so place_of doesn't know its width.
    if (!composing_.empty()) at.x += font().width(composing_);
    // Spaces at the end of a wrapped line may go beyond the edge.
    if (lines_.options().wrap) at.x = std::min(at.x, text_area().right);
    const draw::rectangle line{at.x, at.y, at.x + 1, at.y + font().height()};
    // A caret that was scrolled out of the window is hidden rather than drawn at its edge.
    if ((line & room).empty())
        hide_caret(window());
    else
        set_caret(window(), line);
}

// Keeps unfinished input apart from the text: no line is measured and no step is recorded here.
// paint_line puts it in at the caret, so that one line is all that has to be drawn again.
void edit_control::composing(std::u16string_view text) {
    if (is(ES_READONLY)) return;
    composing_ = text;
    update_caret();
    invalidate_lines(lines_.at(caret_), lines_.at(caret_));
}

void edit_control::invalidate_lines(std::size_t from, std::size_t to) {
    // One line more than fit as a whole, for the part of a line at the bottom.
    const std::size_t view = first_line_ + lines_in_view() + 1;
    if (to < first_line_ || from > view) return;
    const int height = font().height(), top = text_area().top;
    const auto first = static_cast<int>(std::max(from, first_line_) - first_line_),
               last = static_cast<int>(std::min(to, view) - first_line_);
    const draw::rectangle room = area();
    invalidate(draw::rectangle{0, top + first * height, room.right, top + (last + 1) * height} & room);
}

// Returns the parts of the line that are shown as selected.
std::vector<draw::text_span> edit_control::selected_in(std::size_t line, std::u16string_view text,
                                                       const draw::text_options& options) const {
    const draw::text_line& found = lines_[line];
    // Without the focus a selection is seen only if the style asks for it.
    const bool seen = focused() || is(ES_NOHIDESEL);
    const std::size_t next = line + 1 < lines_.count() ? lines_[line + 1].begin : text_.size() + 1;
    if (!seen || begin() == end() || end() <= found.begin || begin() >= next) return {};
    // Both count from the beginning of the line. For a line at 10 with length 5 and a selection
    // from 12 to 20, they are 2 and 5; as 20 lies beyond 15, the line end gets its own small span,
    // unless the line was wrapped there.
    const std::size_t from = std::max(begin(), found.begin) - found.begin,
                      to = std::min(end() - found.begin, found.length);
    std::vector<draw::text_span> spans = draw::spans_of(font(), text, from, to, options);
    if (end() > found.begin + found.length && !lines_.wraps(line) && several_lines()) {
        const int x = draw::caret_at(font(), text, found.length, options);
        spans.push_back({x, x + line_end_width});
    }
    return spans;
}

// Writes the line once as a whole, then again inside each selected part. Writing it whole both
// times, rather than in pieces, keeps each letter in the same place.
void edit_control::paint_line(draw::painter& on, std::size_t line, const draw::rectangle& room) const {
    const draw::text_line& found = lines_[line];
    const draw::font& with = font();
    const int height = with.height(), top = place_of_line(line);
    const look& own = its_look();
    const draw::colour ink = enabled() ? own.text : theme::colours().disabled_text;
    draw::text_options options = lines_.options();
    options.wrap = options.single = false;
    options.beyond = true;
    int left = left_of(line);
    std::u16string_view text = shown(line);

    // Has to outlive the block that fills it, because `text` looks into it until the end.
    std::u16string with_unfinished;
    const std::size_t caret = caret_ - found.begin;
    const bool unfinished = !composing_.empty() && lines_.at(caret_) == line;
    if (unfinished) {
        with_unfinished = text;
        text = with_unfinished.insert(caret, composing_);
    }
    const auto write = [&](draw::colour colour) {
        on.write({left, top, room.right, top + height}, text, with, colour, options);
    };
    write(ink);
    // The line with unfinished input gets a line of one pixel under that input and no selection:
    // selected_in counts positions in the text without it.
    if (unfinished) {
        for (const draw::text_span& span :
             draw::spans_of(with, text, caret, caret + composing_.size(), options))
            on.fill({left + span.left, top + height - 1, left + span.right, top + height}, ink);
        return;
    }

    const theme::state how = theme::when(!focused(), theme::state::inactive);
    for (const draw::text_span& span : selected_in(line, text, options)) {
        const draw::rectangle part{left + span.left, top, left + span.right, top + height};
        // Limits the drawing to the selected part until this pass of the loop ends; without it,
        // the second writing would recolour the whole line.
        const auto inside = on.clip(part);
        theme::paint(on, theme::part::selected_text, how, part);
        write(theme::text_colour(theme::part::selected_text, how));
    }
}

int edit_control::place_of_line(std::size_t line) const {
    const auto down = static_cast<std::int64_t>(line) - static_cast<std::int64_t>(first_line_);
    return text_area().top + static_cast<int>(down * font().height());
}

// At most one pixel of each margin is kept free, so letters that are scrolled or lean over may
// reach into the rest.
void edit_control::paint(draw::painter& on) {
    draw::rectangle room = area();
    room.left += std::min(left_margin_, 1);
    room.right -= std::min(right_margin_, 1);
    room = without_buttons(room);
    // A line that has no room is left out, rather than cut.
    if (several_lines())
        room.bottom =
            std::min(room.bottom, text_area().top + static_cast<int>(lines_in_view()) * font().height());
    // This and the fading below are held by name, so that they last until the painting is done.
    const auto inside = on.clip(room);
    // What is typed can always be read.
    const int transparency = focused() ? 0 : its_look().text_transparency;
    const auto faded = on.fade(transparency);
    // Input that is still unfinished counts as text here, or the cue would be drawn in its place.
    if (text_.empty() && composing_.empty() && !cue_.empty() && (cue_with_focus_ || !focused())) {
        const bool from_right = lines_.options().right_to_left;
        on.write(text_area(), cue_, font(),
                 enabled() ? theme::colours().quiet_text : theme::colours().disabled_text,
                 {.across = from_right ? draw::align::right : draw::align::left,
                  .single = true,
                  .too_long = draw::shorten::end,
                  .right_to_left = from_right});
        return;
    }
    // Only lines that touch the part to be drawn are painted: with the text's top at 1 and a
    // height of 16, a part that begins at 33 starts with the third line in view.
    const draw::rectangle seen = on.clipped();
    const int height = font().height(), top = text_area().top;
    const auto first = first_line_ + static_cast<std::size_t>(std::max(0, (seen.top - top) / height));
    for (std::size_t line = first; line < lines_.count() && place_of_line(line) < seen.bottom; ++line)
        paint_line(on, line, room);
}

}  // namespace gui
