// Converts between places in the text and positions on the sheet.
#include "draw/text.h"
#include "layoutstate.h"
#include "rows.h"

namespace rich_text {

namespace {

// Expects a place that exists in the text; the callers pass it through nearest() first.
line_place line_of_place(const flow& in, place where) {
    return {where.paragraph, line_of(in[where.paragraph], where.unit)};
}

// Returns the last place for the caret in a line. When the line was broken, it is before the last letter: the
// place behind that belongs to the next line.
std::size_t end_of_line(const paragraph& of, const laid_paragraph& in, std::size_t line) {
    const text_line& at = in.lines[line];
    // The last line is handled first because it may be empty, and then there is no letter before
    // its end to look at.
    if (line + 1 == in.lines.size()) return of.text.size();
    return of.text[at.end - 1] == line_end ? at.end - 1 : draw::previous_letter(of.text, at.end);
}

std::size_t line_at(const laid_paragraph& in, std::int32_t y) {
    std::size_t line = in.lines.size() - 1;
    while (line > 0 && in.line_top(line) > y) --line;
    return line;
}

bool share_row(const story& of, std::size_t a, std::size_t b) {
    // Two paragraphs outside of tables both have no row, which must not count as sharing one.
    return of[a]->row && of[a]->row == of[b]->row;
}

// Returns the paragraph at a position in the table row of `paragraph`.
std::size_t paragraph_in_row(const story& of, const flow& in, std::size_t paragraph, draw::point at) {
    const paragraphs row = row_around(of, paragraph);
    paragraphs cell = cell_around(of, row.begin);
    while (cell.end < row.end && in[cell.end].left <= at.x) cell = cell_around(of, cell.end);
    cell = text_at(of, cell, left_of_cell(*of[cell.begin]));
    while (cell.end > cell.begin + 1 && in[cell.end - 1].text_top > at.y) --cell.end;
    // This is the last paragraph of the cell that begins at or above the position. If all begin
    // below it, the first one is taken.
    return cell.end - 1;
}

}  // namespace

std::size_t layout::page_of(place in_body) const {
    const state& s = *state_;
    const flow& body = s.flow_of(band::body);
    if (!s.has_papers()) return 0;
    const line_place at = line_of_place(body, nearest(s.of.of(band::body), in_body));
    // The top of the line decides, in the body's flow and not on the sheet.
    return s.pages.page_at(body[at.paragraph].line_top(at.line));
}

draw::rectangle layout::room_of(band which, std::size_t page) const {
    const state& s = *state_;
    if (!s.has_papers()) return draw::rectangle::at({}, area());
    const stretch columns = s.columns(), rows = s.rows(page);
    const std::int32_t paper = s.paper_top(page);
    if (which == band::body) return {columns.top, paper + rows.top, columns.bottom, paper + rows.bottom};
    const std::int32_t top = s.origin(which, page).y;
    return {columns.top, top, columns.bottom, top + s.flow_of(which).height()};
}

band layout::band_at(draw::point at) const {
    const state& s = *state_;
    if (!s.has_papers()) return s.options.shown;
    const std::size_t page = page_at(at.y);
    const std::int32_t y = at.y - s.paper_top(page);
    const stretch rows = s.rows(page);
    for (const band each : all_bands) {
        if (each == band::body || !s.shows(each, page)) continue;
        // A header's band reaches up to the paper's edge and a footer's down to it, so the margins
        // count too. Where the page doesn't show the band, its area falls to the body.
        if (is_header(each) ? y < rows.top : y >= rows.bottom) return each;
    }
    return band::body;
}

std::size_t layout::lines(band of) const { return state_->flow_of(of).lines(); }

std::size_t layout::line_of(band in, place where) const {
    const flow& of = state_->flow_of(in);
    const line_place at = line_of_place(of, nearest(state_->of.of(in), where));
    return of[at.paragraph].first_line + at.line;
}

range layout::line(band in, std::size_t number) const {
    const flow& of = state_->flow_of(in);
    // A number that is too large means the last line. The flow must have at least one line, or the
    // subtraction would wrap around.
    number = std::min(number, of.lines() - 1);
    const std::size_t paragraph = of.paragraph_of_line(number), line = number - of[paragraph].first_line;
    return {{paragraph, of[paragraph].lines[line].begin},
            {paragraph, end_of_line(*state_->of.of(in)[paragraph], of[paragraph], line)}};
}

draw::rectangle layout::caret(band in, place where, std::size_t page) const {
    const state& s = *state_;
    const flow& of = s.flow_of(in);
    where = nearest(s.of.of(in), where);
    const line_place at = line_of_place(of, where);
    const laid_paragraph& paragraph = of[at.paragraph];
    const std::int32_t top = paragraph.line_top(at.line);
    // The page must be settled before numbers() is asked: a page number of another width in the
    // line would shift the letters behind it.
    page = s.page_of(in, top, page);
    const page_numbers numbers = s.numbers(page);
    const std::int32_t x =
        paragraph.left + s.letters(in, at.paragraph, numbers).in(paragraph.lines[at.line]).caret(where.unit);
    // The height comes from the format that typing would use here, not from the tallest letter in
    // the line. The caret stands on the line's common foot and has no width.
    const letter_font& font = state_->fonts.of(format_for_typing(*s.of.of(in)[at.paragraph], where.unit));
    const std::int32_t foot = top + paragraph.lines[at.line].above;
    return draw::rectangle{x, foot - font.above(), x, foot + font.below()}.moved(s.origin(in, page));
}

place layout::state::place_in(band which, line_place line, std::int32_t x, std::size_t page,
                              draw::nearest wanted) const {
    const laid_paragraph& in = flow_of(which)[line.paragraph];
    const page_numbers on = numbers(page);
    const text_line& at = in.lines[line.line];
    // unit_at() must not be called for an empty line.
    const std::size_t unit = at.begin == at.end
                                 ? at.begin
                                 : letters(which, line.paragraph, on).in(at).unit_at(x - in.left, wanted);
    // To the right of a broken line from 0 to 6, unit_at() may return 6, which is the start of the
    // next line. The limit makes it the place before the last letter, so the caret stays in the
    // line that was hit.
    return {line.paragraph, std::min(unit, end_of_line(*of.of(which)[line.paragraph], in, line.line))};
}

place layout::place_at(band in, draw::point at, std::size_t page, draw::nearest wanted) const {
    const state& s = *state_;
    const flow& of = s.flow_of(in);
    const bool is_parted = s.has_papers() && in == band::body;
    if (is_parted) page = page_at(at.y);
    const draw::point from = s.origin(in, page);
    // In the body, the position is limited to what this page shows, so that a point in the margin
    // leads to the page's own first or last line. The height of at least 1 keeps the limits in
    // order for an empty flow.
    const stretch shown = is_parted ? s.pages[page].shown : stretch{0, std::max(of.height(), 1)};
    const auto clamped = [](std::int64_t place, std::int32_t first, std::int32_t last) {
        return static_cast<std::int32_t>(std::clamp<std::int64_t>(place, first, last));
    };
    constexpr std::int32_t beside = 1'000'000'000;  // further than any text
    // The difference is computed in 64 bits, as it could overflow 32. The bottom is already
    // outside, hence the 1.
    at = {clamped(std::int64_t{at.x} - from.x, -beside, beside),
          clamped(std::int64_t{at.y} - from.y, shown.top, shown.bottom - 1)};
    std::size_t paragraph = of.paragraph_below(at.y);
    // Cells stand side by side, so the height alone doesn't tell which paragraph is meant.
    if (s.of.of(in)[paragraph]->row) paragraph = paragraph_in_row(s.of.of(in), of, paragraph, at);
    return s.place_in(in, {paragraph, line_at(of[paragraph], at.y)}, at.x, page, wanted);
}

std::optional<place> layout::place_beside_line(band in, place where, bool below, std::int32_t x) const {
    const state& s = *state_;
    const flow& of = s.flow_of(in);
    const story& text = s.of.of(in);
    const line_place at = line_of_place(of, nearest(text, where));
    x -= s.origin(in, 0).x;
    if (below ? at.line + 1 < of[at.paragraph].lines.size() : at.line > 0)
        return s.place_in(in, {at.paragraph, below ? at.line + 1 : at.line - 1}, x, 0);
    // Goes to the next paragraph in the same cell, or beyond the whole row.
    std::size_t next = at.paragraph;
    // Skips the other cells of the same row. If paragraphs 3 and 4 share a cell and 5 is in the
    // next one, going down from 3 leads to 4, but from 4 to 6. The end of the text is checked
    // before each step, so `next` stays in range.
    do {
        if (next == (below ? text.size() - 1 : 0)) return {};
        next += below ? 1 : -1;
    } while (share_row(text, next, at.paragraph) && text[next]->cell != text[at.paragraph]->cell);
    // On entering another row, `x` chooses the cell, and the extreme heights choose its first
    // paragraph on the way down and its last on the way up.
    if (text[next]->row && !share_row(text, next, at.paragraph))
        next = paragraph_in_row(text, of, next, {x, below ? 0 : the_end});
    return s.place_in(in, {next, below ? 0 : of[next].lines.size() - 1}, x, 0);
}

}  // namespace rich_text
