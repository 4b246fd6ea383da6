/*
 * Arranges the stories of a document either on papers or, without papers, as one story in a given
 * width. Headers and footers are laid out first, because their heights decide which rows of a
 * paper are left for the body; the body is then laid out and parted into pages. After a change,
 * only the steps that depend on it are repeated, and the result is the rectangle to draw again.
 * Flows have their own heights from 0 on, which origin() maps to the papers.
 */
#include "layout.h"

#include "layoutstate.h"
#include "shr/textview.h"

namespace rich_text {

namespace {

constexpr std::int32_t narrowest = units_per_inch / 4;  // the least room for text, whatever the margins are

// A paper is at least two `narrowest` wide and high, which the limits in columns() and find_rows()
// build on.
page_setup sound(page_setup page) {
    for (std::int32_t* const length : {&page.width, &page.height})
        *length = std::max(sound_length(*length), 2 * narrowest);
    for (std::int32_t* const length :
         {&page.left, &page.right, &page.top, &page.bottom, &page.header, &page.footer})
        *length = std::max(sound_length(*length), 0);
    return page;
}

}  // namespace

bool layout::state::shows(band which, std::size_t page) const {
    if (!has_papers()) return which == options.shown;
    const bool is_first = page == 0 && paper.first_differs;
    switch (which) {
        case band::body: return true;
        case band::header:
        case band::footer: return !is_first;
        case band::first_header:
        case band::first_footer: return is_first;
    }
    return false;
}

std::int32_t layout::state::paper_top(std::size_t page) const {
    // The product is made in 64 bits, as many pages could exceed 32.
    return below(0, static_cast<std::int64_t>(page) * paper_distance());
}

// The stretch is used sideways here: `top` is the left edge and `bottom` the right one. If the
// margins overlap, the left one wins: on a paper 8 inches wide with margins of 5 and 4, the text
// goes from 5 to 5.25.
stretch layout::state::columns() const {
    const page_setup& page = paper;
    const std::int32_t left = std::clamp(page.left, 0, std::max(page.width - narrowest, 0));
    return {left, std::max(page.width - std::max(page.right, 0), left + narrowest)};
}

// Headers and footers that are higher than their margins reduce the body, by up to a quarter of the paper.
void layout::state::find_rows() {
    const auto room_for = [&](band which, std::int32_t margin, std::int32_t distance) {
        const std::int32_t end = is_empty(of.of(which)) ? 0 : below(distance, flow_of(which).height());
        // On a paper 11 inches high with a margin of 1, a header that ends at 3.5 gets 2.75, and
        // one that ends at 0.7 leaves the margin at 1. The outer limit keeps two `narrowest` for
        // the body, even with huge margins.
        return std::clamp(std::max(margin, std::min(end, paper.height / 4)), 0,
                          std::max(paper.height / 2 - narrowest, 0));
    };
    const auto find = [&](band header, band footer) -> stretch {
        return {room_for(header, paper.top, paper.header),
                paper.height - room_for(footer, paper.bottom, paper.footer)};
    };
    rows_of_body[1] = find(band::header, band::footer);
    rows_of_body[0] = paper.first_differs ? find(band::first_header, band::first_footer) : rows_of_body[1];
}

draw::point layout::state::origin(band which, std::size_t page) const {
    if (!has_papers()) return {};
    const std::int32_t left = columns().top, top = paper_top(page);
    // Subtracting `shown.top` puts the first height that the page shows at the top of its rows. If
    // the paper begins at 1200, its rows at 100 and the page shows the body from 900 on, the
    // origin is 400 without a heading, so height 900 lands at 1300.
    if (which == band::body)
        return {left, top + rows(page).top + pages[page].heading_height() - pages[page].shown.top};
    if (is_header(which)) return {left, top + paper.header};
    return {left, top + paper.height - paper.footer - flow_of(which).height()};
}

// The height of a line tells the page only in the body. A header's line appears on many pages, so
// the caller's wish counts, limited to the last page.
std::size_t layout::state::page_of(band which, std::int32_t line_top, std::size_t wanted) const {
    if (!has_papers()) return 0;
    return which == band::body ? pages.page_at(line_top) : std::min(wanted, pages.count() - 1);
}

page_numbers layout::state::numbers(std::size_t page) const {
    return {shr::digits(page + 1), shr::digits(has_papers() ? pages.count() : 1)};
}

void layout::state::lay_out() {
    paper = sound(of.page);
    if (!has_papers()) {
        flow_of(options.shown).lay_out(of.of(options.shown), {std::max(options.width, narrowest), 0});
        return;
    }
    const std::int32_t width = columns().bottom - columns().top;
    for (const band each : all_bands)
        if (each != band::body) flow_of(each).lay_out(of.of(each), {width, paper.height / 4});
    // Reads the heights of the flows laid out just before, and lay_out_body() needs its result.
    find_rows();
    lay_out_body();
}

void layout::state::lay_out_body() {
    const std::int32_t first = height_of(rows(0)), others = height_of(rows(1));
    flow& body = flow_of(band::body);
    // The body is broken once for all pages, so it gets the lower of the two heights, which both
    // kinds of page have.
    body.lay_out(of.of(band::body), {columns().bottom - columns().top, std::min(first, others)});
    pages.part(of.of(band::body), body, first, others);
}

layout::layout(const contents& of, const layout_options& options) : state_(std::make_unique<state>(of)) {
    lay_out(options);
}

// Stands here because the unique_ptr needs the complete `state` to delete it.
layout::~layout() = default;

const layout_options& layout::options() const { return state_->options; }

void layout::lay_out(const layout_options& options) {
    state_->options = options;
    state_->lay_out();
}

draw::rectangle layout::lay_out_again(const change& after) {
    state& s = *state_;
    const draw::size before = area();
    // A story that isn't shown has no layout to renew, so nothing needs drawing.
    if (!s.has_papers() && after.in != s.options.shown) return {};
    const moved_text moved =
        s.flow_of(after.in).lay_out_again(s.of.of(after.in), after.from, after.removed, after.added);
    const draw::rectangle everything{0, 0, std::max(before.width, area().width), the_end};
    if (!s.has_papers()) {
        // If what follows has moved, or nothing follows, the old text further down must be drawn
        // over as well.
        const bool is_last = moved.down != 0 || moved.changed.bottom == the_end;
        return {0, moved.changed.top, everything.right, is_last ? the_end : moved.changed.bottom};
    }
    if (after.in != band::body) {
        const auto rows = s.rows_of_body;
        s.find_rows();
        // A header that grows within its margin leaves the rows equal, and the costly layout of
        // the body is skipped.
        if (rows != s.rows_of_body) s.lay_out_body();
        return everything;
    }
    const std::size_t pages = s.pages.count();
    const bool are_same = s.pages.part_again(s.of.of(band::body), s.flow_of(band::body), moved);
    if (pages != s.pages.count()) return everything;  // the text may show the page count
    const std::size_t first = s.pages.page_at(moved.changed.top);
    // Starts one page earlier, since the break between that page and this one may have moved.
    if (!are_same || moved.down != 0)
        return {0, s.paper_top(first > 0 ? first - 1 : 0), everything.right, the_end};
    // `bottom` is exclusive, so the page is looked up for the height just before it. If page 0
    // shows 0 to 900 and the change ends at 900, 899 is still on page 0, while 900 would lead to
    // the next paper. The minimum replaces `the_end` by a real height.
    const std::int32_t last = std::min(moved.changed.bottom, s.flow_of(band::body).height()) - 1;
    return {0, s.origin(band::body, first).y + moved.changed.top, everything.right,
            s.origin(band::body, s.pages.page_at(last)).y + last + 1};
}

void layout::lay_out_in_its_room(band which) {
    flow& in = state_->flow_of(which);
    // Passes a copy, because lay_out() assigns to the very member that room() refers to. The rows
    // of the body and the pages stay as they were.
    in.lay_out(state_->of.of(which), text_room(in.room()));
}

draw::size layout::area() const {
    const state& s = *state_;
    if (!s.has_papers()) return {s.options.width, s.flow_of(s.options.shown).height()};
    return {s.paper.width, s.paper_top(s.pages.count() - 1) + s.paper.height};
}

std::size_t layout::pages() const { return state_->has_papers() ? state_->pages.count() : 1; }

draw::rectangle layout::page(std::size_t number) const {
    const state& s = *state_;
    if (!s.has_papers()) return draw::rectangle::at({}, area());
    return draw::rectangle::at({0, s.paper_top(number)}, {s.paper.width, s.paper.height});
}

// Heights above the first paper give page 0, and those below the last give the last page. With a
// distance of 1000, 2500 is on page 2, or on page 1 if there are just two.
std::size_t layout::page_at(std::int32_t y) const {
    const state& s = *state_;
    if (!s.has_papers() || y < 0) return 0;
    return std::min<std::size_t>(static_cast<std::size_t>(y / s.paper_distance()), s.pages.count() - 1);
}

}  // namespace rich_text
