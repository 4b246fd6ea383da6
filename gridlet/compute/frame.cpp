#include "steps.h"

namespace gridlet {

frame::frame(const expression& whole, const step& part, const surroundings& sees, std::size_t rows)
    : whole_(whole),
      part_(part),
      sees_(sees),
      expected_(rows),
      room_(std::min(rows, block)),
      reading_(sees.rows),
      results_(whole.steps.size()) {}

const items& frame::compute(std::span<const gridlet::rows::row> rows, std::size_t first) {
    rows_ = rows;
    first_ = first;
    texts_ = {};
    kept_ = 0;
    for (const step& each : whole_.steps) results_[each.place].is_done &= each.is_constant;
    return of(part_);
}

const items& frame::of(const step& each) {
    result& found = results_[each.place];
    if (!found.items) found.items.emplace(each.type, room_);
    if (!found.is_done) each.run(each, *this, *found.items);
    found.is_done = true;
    return *found.items;
}

}  // namespace gridlet
