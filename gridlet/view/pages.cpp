#include "pages.h"

#include <cmath>

#include "draw/papers.h"
#include "letterwindow.h"
#include "looks.h"

namespace gridlet {

namespace {

std::int64_t total_of(std::span<const band_place> bands) {
    std::int64_t sum = 0;
    for (const band_place& each : bands) sum += each.height;
    return sum;
}

// Letters that are larger than the printed area are scaled down. One pixel more is only rounding.
class letter_pages final : public printed_pages {
  public:
    letter_pages(std::unique_ptr<rich_text::row_letters> letters, draw::size room)
        : letters_(std::move(letters)) {
        const draw::size paper = letters_->paper();
        const auto fits = [](int has, int needs) { return (has + 1.0) / std::max(needs, 1); };
        scale_ =
            std::clamp(std::min(fits(room.width, paper.width), fits(room.height, paper.height)), 0.01, 1.0);
    }

    std::int32_t count() override { return letters_->pages(); }
    void paint(draw::painter& on, std::int32_t page) override {
        const auto smaller = on.scale(scale_, scale_);
        letters_->paint(on, page);
    }

  private:
    const std::unique_ptr<rich_text::row_letters> letters_;
    double scale_;
};

}  // namespace

std::unique_ptr<rich_text::row_letters> letters_of(looks& of) {
    contents& printed = of.of();
    rich_text::engine* const engine =
        is_letter(printed.shown_definition()) ? printed.host().rich_text() : nullptr;
    return engine ? engine->letters(printed.document(), *printed.share_rows()) : nullptr;
}

std::unique_ptr<printed_pages> pages_of(looks& of, draw::size room) {
    if (auto letters = letters_of(of)) return std::make_unique<letter_pages>(std::move(letters), room);
    return std::make_unique<pages>(of, room);
}

pages::pages(looks& of, draw::size room) : of_(of) {
    layout& layout = of.layout();
    const layout::reading seen = layout.read_as({});
    layout.fit_numbers();
    scale_ = std::clamp(static_cast<double>(room.width) / std::max(layout.width(), 1), 0.01, 1.0);
    const auto larger = [&](int length) { return static_cast<int>(std::floor(length / scale_)); };
    room_ = {larger(room.width), larger(room.height)};
    header_ = layout.fixed_band(band_kind::header);
    footer_ = layout.fixed_band(band_kind::footer);
    rows_room_ = std::max({room_.height - header_.height - footer_.height, room_.height / 4, 1});
    starts_.push_back(0);
    do starts_.push_back(find_end(starts_.back()));
    while (starts_.back() < layout.height());
    layout.read_as(seen);
}

std::vector<band_place> pages::repeated(std::int64_t start) const {
    const std::vector<band_place> here = of_.layout().bands(start, start + 1);
    if (!start || here.empty() || here[0].kind > band_kind::detail) return {};
    std::vector<band_place> headers = of_.layout().headers_above(here[0].row);
    std::erase_if(headers, [&](const band_place& each) { return each.row == here[0].row; });
    return total_of(headers) > rows_room_ / 3 ? std::vector<band_place>() : headers;
}

std::int64_t pages::find_end(std::int64_t start) const {
    const std::int64_t limit = start + rows_room_ - total_of(repeated(start));
    if (limit >= of_.layout().height()) return std::max(of_.layout().height(), start);
    const std::vector<band_place> bands = of_.layout().bands(start, limit + 1);
    const auto is = [&](std::size_t at, band_kind kind) { return bands[at].kind == kind; };
    std::size_t next = bands.size() - 1;  // the first band of the next page
    if (!is(next, band_kind::header) && !is(next, band_kind::detail)) {
        while (next && !is(next, band_kind::detail)) --next;
    }
    while (next && is(next - 1, band_kind::header)) --next;
    // A band that does not fit on one page is cut.
    if (bands[next].top <= start) next = bands.size() - 1;
    return bands[next].top > start ? bands[next].top : limit;
}

void pages::paint(draw::painter& on, std::int32_t page) {
    layout& layout = of_.layout();
    const layout::reading seen = layout.read_as({});
    layout.read_as({seen.from_right, room_.width});
    of_.set_page(page, count());
    const std::int64_t start = starts_[static_cast<std::size_t>(page) - 1],
                       end = starts_[static_cast<std::size_t>(page)];
    const std::vector<band_place> bands = layout.bands(start, end);
    const auto smaller = on.scale(scale_, scale_);
    const auto paint_at = [&](const band_place& band, std::int64_t y) {
        const auto there = on.move_origin({0, static_cast<int>(y)});
        if (band.height) layout.paint(on, band, std::max(layout.width(), 1));
    };
    if (!bands.empty()) {
        header_.row = bands.front().row;
        footer_.row = bands.back().row;
    }
    paint_at(header_, 0);
    int y = header_.height;
    for (const band_place& each : repeated(start)) {
        paint_at(each, y);
        y += each.height;
    }
    {
        const auto inside = on.clip({0, y, room_.width, y + static_cast<int>(end - start)});
        for (const band_place& each : bands) paint_at(each, y + each.top - start);
    }
    paint_at(footer_, room_.height - footer_.height);
    layout.read_as(seen);
    of_.set_page(1, 1);
}

void choose_paper(const definition& given, draw::print_settings& settings) {
    for (const draw::paper& each : draw::usual_papers())
        if (same_name(each.text, given.whole[property::paper])) settings.paper = each.name;
    if (given.whole.set.contains(property::landscape))
        settings.landscape = given.whole.is(property::landscape);
    settings.units = 96;
}

draw::rectangle room_of(const definition& given, const draw::print_job& job) {
    const int margin = length_of(given.whole, property::margin, 48);
    return draw::rectangle::at({}, job.page_size()).shrunk(margin) & job.printable();
}

}  // namespace gridlet
