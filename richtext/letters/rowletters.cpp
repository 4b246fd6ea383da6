#include "rowletters.h"

#include <algorithm>

#include "printing.h"
#include "rowfields.h"

namespace rich_text {

namespace {

contents sized(contents of) {
    of.page = with_size(of.page);
    return of;
}

}  // namespace

laid_out_letters::laid_out_letters(contents of, std::shared_ptr<rows> from)
    : of_(sized(std::move(of))), rows_(std::move(from)), letter_(of_) {}

std::int32_t laid_out_letters::pages() {
    std::int32_t last = ends_.empty() ? 0 : ends_.back();
    const std::int32_t count = rows_->count();
    for (std::int32_t row = static_cast<std::int32_t>(ends_.size()) + 1; row <= count; ++row) {
        show(row);
        ends_.push_back(last += static_cast<std::int32_t>(layout_.pages()));
    }
    return last;
}

// Lays out one letter at a time, since there may be thousands.
void laid_out_letters::show(std::int32_t row) {
    if (std::exchange(row_, row) == row) return;
    letter_ = of_;
    change_data(letter_, data_of_items(items_of(of_, *rows_, row)));
    layout_.lay_out();
}

draw::size laid_out_letters::paper() const {
    const auto pixels = [](std::int32_t length) { return (length + units_per_pixel / 2) / units_per_pixel; };
    return {pixels(of_.page.width), pixels(of_.page.height)};
}

void laid_out_letters::choose_paper(draw::print_settings& settings) const {
    rich_text::choose_paper(of_.page, settings);
}

void laid_out_letters::paint(draw::painter& on, std::int32_t page) {
    const auto its = std::ranges::lower_bound(ends_, page);
    if (page < 1 || its == ends_.end()) return;
    const std::int32_t before = its == ends_.begin() ? 0 : *(its - 1);
    show(static_cast<std::int32_t>(its - ends_.begin()) + 1);
    // A computed item may have changed, so that the letter is shorter now.
    const std::size_t last = layout_.pages() - 1;
    const auto units = on.scale(1.0 / units_per_pixel, 1.0 / units_per_pixel);
    layout_.paint_page(on, std::min(static_cast<std::size_t>(page - before - 1), last), {.on_paper = true});
}

}  // namespace rich_text
