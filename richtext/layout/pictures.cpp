/*
 * Paints pictures through a cache that is ordered by use. paint() turns the area into a size in
 * pixels and asks find(), which takes the entry from all_ or has it decoded, puts it at the back
 * and lets make_room() drop the oldest. The list seen_ outlasts the dropped pictures: a failed
 * decoding is not tried again, and a repeated one goes past the allowance.
 */
#include "pictures.h"

#include <algorithm>
#include <cmath>

#include "draw/fewerpixels.h"

namespace rich_text {

namespace {

std::shared_ptr<const draw::picture> read(const shared_bytes& file, draw::size pixels) {
    std::shared_ptr<const draw::picture> whole =
        draw::read_for_area(std::as_bytes(std::span(file.view())), pixels);
    if (!whole || pixels.empty() || pixels.width >= whole->area().width) return whole;
    auto smaller = std::make_shared<draw::picture>(pixels);
    draw::painter(*smaller).put({}, *whole, {.area = pixels});
    return smaller;
}

}  // namespace

std::shared_ptr<const draw::picture> picture_shelf::decode(const wanted& which) {
    const auto known = std::ranges::find(seen_, which, &seen::which);
    if (known != seen_.end()) return known->is_shown ? read(which.of, which.size) : nullptr;
    // The bytes are compared by address, not by content. Another size of the same bytes adds
    // nothing to the allowance.
    const bool is_new = std::ranges::none_of(
        seen_, [&](const seen& each) { return each.which.of.data() == which.of.data(); });
    if (is_new) allowance_.add(which.of.size());
    const win::opened_allowance opened(allowance_);
    std::shared_ptr<const draw::picture> made = read(which.of, which.size);
    seen_.push_back({which, made != nullptr});
    return made;
}

const draw::picture* picture_shelf::find(const wanted& which) {
    const auto found = std::ranges::find(all_, which, &kept::which);
    if (found != all_.end()) {
        std::rotate(found, found + 1, all_.end());
    } else {
        all_.push_back({which, decode(which)});
        make_room();
    }
    return all_.back().decoded.get();
}

void picture_shelf::make_room() {
    constexpr std::int64_t most = 16 << 20;  // pixels
    std::int64_t sum = 0;
    for (auto each = all_.rbegin(); each != all_.rend(); ++each) {
        const draw::size area = each->decoded ? each->decoded->area() : draw::size();
        // The 1000 makes failed pictures count too, so that they can't pile up without end.
        sum += std::int64_t{area.width} * area.height + 1000;
        if (sum <= most || each == all_.rbegin()) continue;
        // Erases the entry that exceeds the sum and all older ones. With two pictures of 4000 by
        // 3000 the sum is 24,002,000, above 16,777,216, so the older one goes. The newest stays
        // whatever its size, because find() returns it.
        all_.erase(all_.begin(), each.base());
        return;
    }
}

bool picture_shelf::paint(draw::painter& on, const draw::rectangle& area,
                          const std::shared_ptr<const inset>& which, bool on_paper) {
    const auto pixels = [&](std::int32_t length) {
        return std::max(static_cast<int>(std::lround(length * on.pixels_per_unit())), 1);
    };
    if (scale_ != on.pixels_per_unit()) {
        scale_ = on.pixels_per_unit();
        seen_.clear();
        allowance_ = win::allowance(0);
    }
    const draw::picture* const found = find(
        {which->bytes, on_paper ? draw::size() : draw::size{pixels(area.width()), pixels(area.height())}});
    if (found) on.put(area.corner(), *found, {.area = area.area()});
    return found;
}

}  // namespace rich_text
