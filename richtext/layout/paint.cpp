/*
 * Painting descends from pages to bands, paragraphs and lines, and a line_painter does each line.
 * On the way, the painter's origin moves to that of the band's flow and the part to paint is
 * shifted by the opposite amount, so the inner functions work in positions of the flow. The body
 * on pages takes a path of its own, since a page shows only a stretch of the flow and may repeat
 * heading rows above it. Lines outside of the part are skipped before their letters are placed.
 */
#include "layoutstate.h"
#include "linepainter.h"
#include "rowpainter.h"

namespace rich_text {

namespace {

selected_letters selected_in(const selection* all, band in, std::size_t paragraph, const text_line& line,
                             bool is_last) {
    if (!all || all->in != in || all->is_caret()) return {};
    const range selected = all->range();
    const place begin{paragraph, line.begin}, end{paragraph, line.end};
    selected_letters found;
    // In a line with units 10 to 20 of paragraph 3, a selection from unit 14 there to paragraph 5
    // gives 14 to 20.
    found.begin = selected.begin > begin ? std::min<std::size_t>(selected.begin.unit, line.end) : line.begin;
    found.end = selected.end < end ? selected.end.unit : line.end;
    // For a selection wholly before or behind the line, the units found above belong to other
    // lines or paragraphs, so they are dropped here.
    if (selected.begin > end || selected.end < begin) return {};
    found.has_end = is_last && selected.end.paragraph > paragraph;
    return found;
}

// Returns the baseline. On a screen, the part of the line below it has whole pixels: otherwise the next
// line's background would sometimes cover the ends of letters.
std::int32_t foot_of(const draw::painter& on, std::int32_t top, const text_line& line) {
    if (on.is_paper()) return top + line.above;
    const double pixels = on.pixels_per_unit();
    // At 96 pixels to the inch, a pixel has 75 units. A part of 280 below the baseline is 3.73
    // pixels, becomes 4, and puts the baseline 300 above the line's bottom.
    const double below = std::round((line.height - line.above) * pixels) / pixels;
    return top + line.height - static_cast<std::int32_t>(std::lround(below));
}

// Returns the last paragraph of the last row that shows the text of this one's cell.
std::size_t last_in_rows(const story& of, std::size_t paragraph) {
    // A merged cell is followed downwards by its left edge. `end` is the first paragraph behind
    // the row reached so far.
    const std::int32_t left = left_of_cell(*of[paragraph]);
    std::size_t end = row_around(of, paragraph).end;
    while (goes_on(of, end, left)) end = row_around(of, end).end;
    return end - 1;
}

}  // namespace

void layout::state::paint_paragraph(draw::painter& on, band which, std::size_t number, const stretch& part,
                                    const page_numbers& on_page, const painted_look& look) {
    const laid_paragraph& each = flow_of(which)[number];
    const paragraph& text = *of.of(which)[number];
    const letter_places places = letters(which, number, on_page);
    for (std::size_t line = 0; line < each.lines.size(); ++line) {
        const text_line& at = each.lines[line];
        const std::int32_t top = each.line_top(line);
        // Both ends are exclusive: a line that only touches the part is not painted.
        if (top + at.height <= part.top || top >= part.bottom) continue;
        const placed_line placed = places.in(at);
        const bool is_last = line + 1 == each.lines.size();
        line_painter painter(on, look, pictures, placed,
                             {each.left, top, each.left + each.width, top + at.height}, foot_of(on, top, at));
        painter.paint(text, selected_in(look.selected, which, number, at, is_last));
        // Comes after paint(), or the ground of a selected end would cover the sign.
        if (look.shows_ends && is_last) painter.paint_end(fonts.of(format_of(text, text.text.size())));
    }
}

// Paints the backgrounds and borders of all rows first, since a merged cell's text may reach into the rows
// below. In rows with an exact height, text is cut off.
void layout::state::paint(draw::painter& on, band which, const stretch& part, const page_numbers& on_page,
                          const painted_look& look) {
    const flow& in = flow_of(which);
    const story& text = of.of(which);
    // Starts at the first row joined with this one, since a merged cell that begins above the part
    // may have text in it.
    const std::size_t first = first_joined(text, in.paragraph_below(part.top));
    const std::size_t end = in.first_at(part.bottom);
    paint_rows(on, text, in, {first, end}, look);
    for (std::size_t i = first; i < end; ++i) {
        const table_row* const row = text[i]->row.get();
        // The text of this cell is not shown; the cell that it joins above covers its area.
        if (row && row->cells[text[i]->cell].joins_above) continue;
        // A paragraph outside of the part does not end the loop, because the cells of a row are
        // side by side and the next one may be visible.
        const bool is_above = in[i].text_bottom() <= part.top;
        if (is_above || in[i].text_top >= part.bottom) {
            // Skips many paragraphs at once, as a cell may cover thousands of pages.
            constexpr std::size_t many = 1000;
            // Looks for the cell's end only when more than 1,000 paragraphs remain. Above the
            // part, it then jumps to the last paragraph that is still above; below it, to the
            // cell's last one. The loop's own step leads on from there.
            const std::size_t rest = row && end - i > many ? cell_around(text, i).end : i + 1;
            if (rest - i > many) i = is_above ? in.last_above(part.top, {i, rest}) : rest - 1;
            continue;
        }
        painted_look its_look = look;
        // A cell with its own ground looks as on paper. With a white ground, readable() leaves the
        // document's colours as they are.
        if (row && look.ground != draw::white && !row->cells[text[i]->cell].ground.clear())
            its_look.text = draw::black, its_look.ground = draw::white;
        // Declared outside of the condition, so that the clip lasts until the paragraph is
        // painted.
        std::optional<draw::painter::scope> cut;
        if (row) {
            // The clip reaches down to the last row that a merged cell covers, and the height of
            // that row decides whether text is cut.
            const std::size_t last = last_in_rows(text, i);
            const draw::rectangle room{in[i].left, in[i].top, in[i].left + in[i].width, in[last].bottom};
            if (text[last]->row->height < 0) cut.emplace(on.clip(room));
        }
        paint_paragraph(on, which, i, part, on_page, its_look);
    }
}

// Clips rows that go on on the next page. Half of the border below a table may be below the page's end.
void layout::state::paint_body(draw::painter& on, std::size_t page, const draw::rectangle& part,
                               const painted_look& look) {
    const body_page& shown = pages[page];
    const page_numbers on_page = numbers(page);
    const auto paint_stretch = [&](const stretch& of_body, const draw::point& moved) {
        const auto from = on.move_origin(moved);
        // Moves the part into the flow and limits it to the stretch. With an origin at 1,000, a
        // part from 5,000 to 9,000 becomes 4,000 to 8,000; a stretch that ends at 6,000 leaves
        // 4,000 to 6,000.
        const stretch seen{std::max(part.top - moved.y, of_body.top),
                           std::min(part.bottom - moved.y, of_body.bottom)};
        if (seen.top >= seen.bottom) return;
        const auto cut = on.clip(
            draw::rectangle{-paper.width, of_body.top, paper.width, below(of_body.bottom, units_per_point)});
        paint(on, band::body, seen, on_page, look);
    };
    const draw::point from = origin(band::body, page);
    paint_stretch(shown.shown, from);
    // The heading's bottom must meet the top of the page's stretch. For a heading from 2,000 to
    // 2,600 and a stretch from 50,000, the origin is 47,400 further down.
    if (shown.heading_height() > 0)
        paint_stretch(shown.heading, {from.x, from.y + shown.shown.top - shown.heading.bottom});
}

void layout::state::paint_page(draw::painter& on, std::size_t page, const draw::rectangle& part,
                               const painted_look& look) {
    for (const band each : all_bands) {
        if (!shows(each, page)) continue;
        if (each == band::body && has_papers()) {
            paint_body(on, page, part, look);
            continue;
        }
        const draw::point from = origin(each, page);
        // The origin is restored at the end of each pass, so those of the bands do not add up.
        const auto moved = on.move_origin(from);
        paint(on, each, {part.top - from.y, part.bottom - from.y}, numbers(page), look);
    }
}

void layout::paint(draw::painter& on, const draw::rectangle& part, const painted_look& look) const {
    // The bottom is exclusive: without the 1, a part that ends where the next page begins would
    // paint that page, too.
    const std::size_t last = page_at(part.bottom - 1);
    for (std::size_t page = page_at(part.top); page <= last; ++page) state_->paint_page(on, page, part, look);
}

void layout::paint_page(draw::painter& on, std::size_t page, const painted_look& look) const {
    const draw::rectangle paper = this->page(page);
    // For a page whose top is at 30,000, the origin moves up by 30,000, while the part stays in
    // positions of the sheet.
    const auto moved = on.move_origin({-paper.left, -paper.top});
    state_->paint_page(on, page, paper, look);
}

}  // namespace rich_text
