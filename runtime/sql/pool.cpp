#include "pool.h"

#include <algorithm>

namespace sql {

// Returns an idle connection with the same settings, else an empty entry, or an idle connection that must be
// closed to make room. Returns nothing when no place became free in time.
std::optional<pool::entry> pool::take_place(const shr::db::settings& wanted) {
    std::unique_lock lock(lock_);
    if (!has_place_.wait_for(lock, wait_, [&] { return in_use_ < maximum_; })) return {};
    auto found = std::ranges::find(idle_, wanted, &entry::settings);
    if (in_use_++ + idle_.size() == maximum_ && found == idle_.end()) found = idle_.begin();
    if (found == idle_.end()) return entry{};
    entry taken = std::move(*found);
    idle_.erase(found);
    return taken;
}

shr::db::outcome pool::acquire(const shr::db::settings& wanted, std::shared_ptr<shr::db::connection>& taken) {
    std::optional<entry> place = take_place(wanted);
    if (!place) return {shr::db::outcome::failure, exhausted};
    // The server may have gone while the connection was idle.
    if (!place->connection || place->settings != wanted || !place->connection->reset()) {
        place->connection = std::make_unique<shr::db::connection>();
        if (shr::db::outcome opened = place->connection->open(wanted); !opened) {
            release({wanted, std::move(place->connection)});
            return opened;
        }
    }
    taken.reset(place->connection.release(),
                [owner = shared_from_this(), wanted](shr::db::connection* returned) {
                    owner->release({wanted, std::unique_ptr<shr::db::connection>(returned)});
                });
    return {};
}

void pool::release(entry returned) {
    const bool is_fit = bool(returned.connection->reset());
    returned.connection->set_parameters(returned.settings.parameters);
    std::unique_lock lock(lock_);
    if (is_fit && in_use_ - leaving_ + idle_.size() <= minimum_) {
        idle_.push_back(std::move(returned));
    } else {
        ++leaving_;
        lock.unlock();
        returned.connection.reset();
        lock.lock();
        --leaving_;
    }
    --in_use_;
    has_place_.notify_one();
}

bool pool::is_exhausted() const {
    std::lock_guard lock(lock_);
    return in_use_ == maximum_;
}

void pool::close() {
    std::list<entry> ended;
    std::lock_guard lock(lock_);
    minimum_ = 0;
    ended.swap(idle_);
}

}  // namespace sql
