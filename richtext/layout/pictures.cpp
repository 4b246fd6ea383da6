#include "pictures.h"

#include <algorithm>
#include <cmath>

namespace rich_text {

namespace {

std::shared_ptr<const draw::picture> decode(const inset& which, draw::size pixels) {
    std::shared_ptr<const draw::picture> whole =
        draw::read_picture(std::as_bytes(std::span(which.bytes)), pixels);
    if (!whole || pixels.empty() || pixels.width >= whole->area().width) return whole;
    auto smaller = std::make_shared<draw::picture>(pixels);
    draw::painter(*smaller).put({}, *whole, {.area = pixels});
    return smaller;
}

}  // namespace

const draw::picture* picture_shelf::find(const std::shared_ptr<const inset>& which, draw::size pixels) {
    const auto found = std::find_if(
        all_.begin(), all_.end(), [&](const kept& each) { return each.of == which && each.size == pixels; });
    if (found != all_.end()) {
        std::rotate(found, found + 1, all_.end());
    } else {
        all_.push_back({which, pixels, decode(*which, pixels)});
        make_room();
    }
    return all_.back().decoded.get();
}

void picture_shelf::make_room() {
    constexpr std::int64_t most = 16 << 20;  // pixels
    std::int64_t sum = 0;
    for (auto each = all_.rbegin(); each != all_.rend(); ++each) {
        const draw::size area = each->decoded ? each->decoded->area() : draw::size();
        sum += std::int64_t{area.width} * area.height + 1000;
        if (sum <= most || each == all_.rbegin()) continue;
        all_.erase(all_.begin(), each.base());
        return;
    }
}

bool picture_shelf::paint(draw::painter& on, const draw::rectangle& area,
                          const std::shared_ptr<const inset>& which, bool on_paper) {
    const auto pixels = [&](std::int32_t length) {
        return std::max(static_cast<int>(std::lround(length * on.pixels_per_unit())), 1);
    };
    const draw::picture* const found =
        find(which, on_paper ? draw::size() : draw::size{pixels(area.width()), pixels(area.height())});
    if (found) on.put(area.corner(), *found, {.area = area.area()});
    return found;
}

}  // namespace rich_text
