/*
 * Gathers under one lock what the engine's thread reports, until the page's thread takes it. The
 * first report after a `take` wakes the receiver, and later ones just join the queue. Pixels go
 * into stored pictures: `take` hands over only the changed region of window 0, and `look` shows
 * the picture itself.
 */
#include "news.h"

#include <algorithm>
#include <utility>

namespace browser {

// Called with the lock held, so that `woken_` never runs after `close`.
void news::wake() {
    // The mutex is not recursive, so `woken_` must not call back into this object.
    if (woken_ && !std::exchange(is_awake_, true)) woken_();
}

void news::tell(event what) {
    const std::scoped_lock guard(lock_);
    events_.push_back(std::move(what));
    wake();
}

void news::close() {
    const std::scoped_lock guard(lock_);
    woken_ = nullptr;
}

std::vector<event> news::take() {
    const std::scoped_lock guard(lock_);
    // Reset under the same lock that empties the queue, so the next report wakes the receiver
    // again.
    is_awake_ = false;
    if (!changed_.empty()) events_.emplace_back(painted{std::exchange(changed_, {})});
    return std::exchange(events_, {});
}

void news::paint(std::uint32_t window, draw::size area, const draw::rectangle& part,
                 std::span<const std::uint32_t> pixels) {
    const std::scoped_lock guard(lock_);
    auto found = pictures_.find(window);
    // After a change of size the first part is the whole window, so nothing of the old picture is needed.
    if (found == pictures_.end() || found->second.area() != area)
        found = pictures_.insert_or_assign(window, draw::picture(area, draw::white)).first;
    const std::span<std::uint32_t> all = found->second.pixels();
    const auto width = static_cast<std::size_t>(part.width());
    for (int row = 0; row < part.height(); ++row) {
        // In an area 100 wide, a part at left 10 and top 2 begins at index 210.
        const auto to = static_cast<std::size_t>(part.top + row) * static_cast<std::size_t>(area.width) +
                        static_cast<std::size_t>(part.left);
        std::ranges::copy(pixels.subspan(static_cast<std::size_t>(row) * width, width),
                          all.begin() + static_cast<std::ptrdiff_t>(to));
    }
    const auto units = [this](int length, double more) { return static_cast<int>(length / scale_ + more); };
    // Rounds the far edges up and the near ones down, so the region covers every changed pixel: at
    // a scale of 1.5, pixels 10 to 20 become units 6 to 14.
    constexpr double up = 0.999;
    if (window == 0)
        changed_.add(
            {units(part.left, 0), units(part.top, 0), units(part.right, up), units(part.bottom, up)});
    wake();
}

void news::set_running(int download, bool runs) {
    const std::scoped_lock guard(lock_);
    if (runs)
        running_.insert(download);
    else
        running_.erase(download);
}
bool news::is_running(int download) const {
    const std::scoped_lock guard(lock_);
    return running_.contains(download);
}
int news::downloads() const {
    const std::scoped_lock guard(lock_);
    return static_cast<int>(running_.size());
}

void news::forget(std::uint32_t window) {
    const std::scoped_lock guard(lock_);
    pictures_.erase(window);
}

// The picture is lent under the lock, so `call` must not use this object's locking methods, and
// painting waits until it returns.
void news::look(std::uint32_t window, const std::function<void(const draw::picture&)>& call) const {
    const std::scoped_lock guard(lock_);
    if (const auto found = pictures_.find(window); found != pictures_.end()) call(found->second);
}

}  // namespace browser
