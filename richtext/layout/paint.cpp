#include "layoutstate.h"
#include "linepainter.h"

namespace rich_text {

namespace {

// What is selected of a line of the band.
selected_letters selected_in(const selection* all, band in, std::size_t paragraph, const text_line& line,
                             bool is_last) {
    if (!all || all->in != in || all->is_caret()) return {};
    const range selected = all->range();
    const place begin{paragraph, line.begin}, end{paragraph, line.end};
    selected_letters found;
    found.begin = selected.begin > begin ? std::min<std::size_t>(selected.begin.unit, line.end) : line.begin;
    found.end = selected.end < end ? selected.end.unit : line.end;
    if (selected.begin > end || selected.end < begin) return {};
    found.has_end = is_last && selected.end.paragraph > paragraph;
    return found;
}

}  // namespace

// The part of a band's flow that lies in `part`, which counts as the flow does.
void layout::state::paint(draw::painter& on, band which, std::size_t page, const draw::rectangle& part,
                          const painted_look& look) {
    const flow& in = flow_of(which);
    const page_numbers on_page = numbers(page);
    for (std::size_t i = in.paragraph_below(part.top); i < in.size() && in[i].top < part.bottom; ++i) {
        const laid_paragraph& each = in[i];
        const paragraph& text = *of.of(which)[i];
        const letter_places places = letters(which, i, on_page);
        for (std::size_t line = 0; line < each.lines.size(); ++line) {
            const text_line& at = each.lines[line];
            const std::int32_t top = each.line_top(line);
            if (top + at.height <= part.top || top >= part.bottom) continue;
            const placed_line placed = places.in(at);
            const bool is_last = line + 1 == each.lines.size();
            line_painter painter(on, look, pictures, placed,
                                 {each.left, top, each.left + each.width, top + at.height}, top + at.above);
            painter.paint(text, selected_in(look.selected, which, i, at, is_last));
            if (look.shows_ends && is_last) painter.paint_end(fonts.of(format_of(text, text.text.size())));
        }
    }
}

void layout::state::paint_page(draw::painter& on, std::size_t page, const draw::rectangle& part,
                               const painted_look& look) {
    for (const band each : all_bands) {
        if (!shows(each, page)) continue;
        const draw::point from = origin(each, page);
        const auto moved = on.move_origin(from);
        draw::rectangle seen = part.moved(-from.x, -from.y);
        if (each == band::body && has_papers()) {
            seen.top = std::max(seen.top, pages[page].shown.top);
            seen.bottom = std::min(seen.bottom, pages[page].shown.bottom);
        }
        if (seen.top < seen.bottom) paint(on, each, page, seen, look);
    }
}

void layout::paint(draw::painter& on, const draw::rectangle& part, const painted_look& look) const {
    const std::size_t last = page_at(part.bottom - 1);
    for (std::size_t page = page_at(part.top); page <= last; ++page) state_->paint_page(on, page, part, look);
}

void layout::paint_page(draw::painter& on, std::size_t page, const painted_look& look) const {
    const draw::rectangle paper = this->page(page);
    const auto moved = on.move_origin({-paper.left, -paper.top});
    state_->paint_page(on, page, paper, look);
}

}  // namespace rich_text
