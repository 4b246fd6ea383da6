#include "papers.h"

#include "rows.h"

#include <algorithm>

namespace rich_text {

namespace {

// Finds the end of the page that begins at `top`.
class page_end {
  public:
    page_end(const story& of, const flow& body, std::int32_t top, std::int32_t height)
        : of_(of), body_(body), top_(top), limit_(below(top, height)) {}

    std::int32_t find() const {
        for (std::size_t i = body_.paragraph_below(top_); i < body_.size(); ++i) {
            const laid_paragraph& each = body_[i];
            if (each.top > top_ && of_[i]->format.begins_page && !of_[i]->row) return each.top;
            if ((of_[i]->row ? each.bottom : each.text_bottom()) <= limit_) continue;
            return std::max(of_[i]->row ? end_at_row(i) : end_in_paragraph(i), top_ + 1);
        }
        return the_end;
    }

  private:
    // The space above a paragraph is left out at the top of a page.
    std::int32_t end_before(std::size_t paragraph) const {
        const auto stays = [&](std::size_t each) {
            return !of_[each]->row && of_[each]->format.stays_with_next;
        };
        std::size_t first = paragraph;
        while (first > 0 && stays(first - 1) && body_[first - 1].top > top_) --first;
        // When all that is on the page would go to the next one, all of it stays here.
        if (first == 0 || !stays(first - 1)) paragraph = first;
        return of_[paragraph]->row ? body_[paragraph].top : body_[paragraph].text_top;
    }

    // In a row that is higher than a page, lay_out_row() has placed no line of text across the end of a page,
    // so it can be cut there.
    std::int32_t end_at_row(std::size_t row) const {
        const std::size_t first = first_joined(of_, row);
        if (body_[first].top > top_) return end_before(first);
        if (body_[row].top > top_) return body_[row].top;
        return std::min(below(top_, body_.room().height), body_[row].bottom);
    }

    // Keeps at least two lines of a paragraph together, before and after the page's end.
    std::int32_t end_in_paragraph(std::size_t paragraph) const {
        const laid_paragraph& in = body_[paragraph];
        const std::size_t count = in.lines.size();
        std::size_t first = 0, fit = 0;
        while (first < count && in.line_top(first) < top_) ++first;
        for (fit = first; fit < count && in.line_top(fit) + in.lines[fit].height <= limit_;) ++fit;
        const std::size_t all = fit;
        if (fit > first && fit + 1 == count) --fit;
        if (first == 0 && fit == 1) fit = 0;
        if (fit > first) return in.line_top(fit);
        if (in.top > top_) return end_before(paragraph);
        const std::size_t next = std::max(all, first + 1);
        return next < count ? in.line_top(next) : in.bottom;
    }

    const story& of_;
    const flow& body_;
    const std::int32_t top_, limit_;
};

}  // namespace

// Returns the heading rows that the page at `top` repeats. There are none if they would take half of the page
// or leave too little room for the first row, or if the page begins within a row.
stretch papers::heading_at(const story& of, const flow& body, std::int32_t top) const {
    const std::size_t first = body.paragraph_below(top);
    const auto is_heading = [&](std::size_t paragraph) {
        return of[paragraph]->row && of[paragraph]->row->is_heading;
    };
    if (pages_.empty() || !of[first]->row || is_heading(first) || body[first].top != top) return {};
    const body_page& before = pages_.back();
    std::size_t table = first;
    while (table > 0 && of[table - 1]->row && body[table - 1].bottom > before.shown.top) --table;
    if (table > 0 && of[table - 1]->row) return before.heading;
    std::size_t end = table;
    while (end < first && is_heading(end)) ++end;
    const stretch found{body[table].top, body[end].top};
    const std::int32_t rest = height_ - height_of(found);
    return rest * 2 > height_ && body[first].bottom - body[first].top <= rest ? found : stretch{};
}

void papers::add_page(const story& of, const flow& body, std::int32_t top) {
    body_page made{.shown = {top, 0}, .heading = heading_at(of, body, top)};
    const std::int32_t height = (pages_.empty() ? first_height_ : height_) - made.heading_height();
    made.shown.bottom = std::min(page_end(of, body, top, height).find(), body.height());
    pages_.push_back(made);
}

void papers::part(const story& of, const flow& body, std::int32_t first_height, std::int32_t height) {
    first_height_ = std::max(first_height, 1);
    height_ = std::max(height, 1);
    pages_.clear();
    do add_page(of, body, pages_.empty() ? 0 : pages_.back().shown.bottom);
    while (pages_.back().shown.bottom < body.height());
}

namespace {

// Within a table, the heading of a page depends on the pages before.
bool is_within_table(const story& of, std::size_t paragraph) {
    return paragraph > 0 && of[paragraph]->row && of[paragraph - 1]->row;
}

}  // namespace

bool papers::part_again(const story& of, const flow& body, const moved_text& after) {
    // Begins one page earlier, and before paragraphs that stay with the next one: they may fit there now.
    const auto takes_along = [&](std::size_t page) {
        const std::size_t paragraph = body.paragraph_below(pages_[page].shown.top);
        return paragraph > 0 && of[paragraph - 1]->format.stays_with_next;
    };
    std::size_t first = page_at(after.changed.top);
    while (first > 0 && takes_along(first)) --first;
    if (first > 0) --first;
    const std::vector<body_page> old(pages_.begin() + static_cast<std::ptrdiff_t>(first), pages_.end());
    pages_.resize(first);
    std::size_t next = 0;
    std::int32_t top = old[0].shown.top;
    while (top < body.height()) {
        while (next < old.size() && old[next].shown.top + after.down < top) ++next;
        const bool began_before = next < old.size() && old[next].shown.top + after.down == top;
        if (began_before && top >= after.changed.bottom && !is_within_table(of, body.paragraph_below(top))) {
            move_here(std::span(old).subspan(next), after);
            break;
        }
        add_page(of, body, top);
        top = pages_.back().shown.bottom;
    }
    return after.down == 0 && std::equal(old.begin(), old.end(),
                                         pages_.begin() + static_cast<std::ptrdiff_t>(first), pages_.end());
}

void papers::move_here(std::span<const body_page> as_before, const moved_text& after) {
    for (body_page page : as_before) {
        page.shown.top += after.down;
        page.shown.bottom += after.down;
        if (page.heading.top >= after.changed.top) {
            page.heading.top += after.down;
            page.heading.bottom += after.down;
        }
        pages_.push_back(page);
    }
}

std::size_t papers::page_at(std::int32_t y) const {
    const auto behind =
        std::upper_bound(pages_.begin(), pages_.end(), y,
                         [](std::int32_t at, const body_page& page) { return at < page.shown.top; });
    return std::max<std::ptrdiff_t>(behind - pages_.begin(), 1) - 1;
}

}  // namespace rich_text
