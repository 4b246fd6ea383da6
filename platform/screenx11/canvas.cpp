/*
 * Hands painted pixels from the window's thread to the display's thread. `present` records what
 * was painted in `changed_`, `take_changes` empties that region for the display, and `expose` puts
 * lost parts back into it. `resize` must come before the first `pixels` or `present`, as it
 * provides the memory.
 */
#include "screenx11/canvas.h"

#include <algorithm>

namespace x11 {

void canvas::resize(draw::size area) {
    // At least one pixel keeps `pixel_count() - 1` in `present` a valid index.
    area.width = std::max(area.width, 1);
    area.height = std::max(area.height, 1);
    if (memory_ && area == area_) return;
    const std::size_t count = static_cast<std::size_t>(area.width) * area.height;
    const auto begin = [&] {
        area_ = area;
        changed_.clear();
        shown_.clear();
        if (!in_place_) copy_.assign(count, 0);
    };
    {
        // The display may still be reading rows of the old length; then that memory can't be used again here.
        const std::lock_guard guard(lock_);
        // `take_changes` copies the pointer under the same lock, so a count of 1 means that no
        // reader is left and none can appear meanwhile.
        if (memory_ && memory_->count >= count && memory_.use_count() == 1) return begin();
    }
    std::shared_ptr<pixel_memory> fresh = pool_->take(count);  // frees the old memory after the lock
    const std::lock_guard guard(lock_);
    memory_.swap(fresh);
    begin();
}

bool canvas::present(const draw::region& changed) {
    draw::region part = changed;
    part.intersect(draw::rectangle{0, 0, area_.width, area_.height});
    if (part.empty()) return false;
    const std::lock_guard guard(lock_);
    if (!in_place_)
        for (const draw::rectangle& one : part.parts()) copy_rows(one);
    // If an earlier change is still waiting, the display's thread has been told already and will
    // take this one with it.
    const bool first = changed_.empty();
    changed_.add(part);
    shown_.add(part);
    ground_ = memory_->pixels[pixel_count() - 1] & 0xFFFFFF;
    return first;
}

void canvas::copy_rows(const draw::rectangle& part) {
    for (int y = part.top; y < part.bottom; ++y) {
        // In an area 100 wide, row 2 from column 5 starts at 2 * 100 + 5 = 205.
        const std::size_t start = static_cast<std::size_t>(y) * area_.width + part.left;
        std::copy_n(memory_->pixels + start, part.width(), copy_.data() + start);
    }
}

canvas::changes canvas::take_changes() {
    const std::lock_guard guard(lock_);
    return {in_place_ ? memory_ : nullptr, area_, std::exchange(changed_, {}), ground_};
}

std::vector<std::uint32_t> canvas::copy_of(const draw::rectangle& part) {
    const std::lock_guard guard(lock_);
    std::vector<std::uint32_t> result;
    if (part.right > area_.width || part.bottom > area_.height) return result;
    result.reserve(static_cast<std::size_t>(part.width()) * part.height());
    for (int y = part.top; y < part.bottom; ++y) {
        const std::uint32_t* const row = copy_.data() + static_cast<std::size_t>(y) * area_.width;
        result.insert(result.end(), row + part.left, row + part.right);
    }
    return result;
}

void canvas::expose(const draw::rectangle& part) {
    const std::lock_guard guard(lock_);
    // Parts not presented since the last change of size are left out, as they hold no picture yet.
    draw::region lost = shown_;
    lost.intersect(part);
    changed_.add(lost);
}

std::uint32_t canvas::ground() {
    const std::lock_guard guard(lock_);
    return ground_;
}

void canvas::report(const reported& one) {
    const std::lock_guard guard(lock_);
    reports_.push_back(one);
}

std::optional<draw::size> canvas::take_report(const draw::rectangle& place) {
    const std::lock_guard guard(lock_);
    const auto found = std::ranges::find(reports_, place, &reported::place);
    if (found == reports_.end()) return std::nullopt;
    const draw::size pixels = found->pixels;
    scale_ = found->scale;
    // Reports older than the found one are dropped too: of A, B and C, taking B leaves C.
    reports_.erase(reports_.begin(), found + 1);
    return pixels;
}

}  // namespace x11
