// What a control has shown lately. A press means what stood there when it was made, whatever a timer has done
// with it before the press arrives.
#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "gui/pointers.h"
#include "win/sync.h"

namespace gui {

template <class Shown>
class shown_lately {
  public:
    void note(Shown now) {  // as it is painted
        constexpr std::size_t most = 8;
        if (!all_.empty() && all_.back().second == now) return;
        if (all_.size() == most) all_.erase(all_.begin());
        all_.emplace_back(GetTickCount(), std::move(now));
    }
    void forget() { all_.clear(); }
    // Null when nobody has seen it yet.
    const Shown* when_pressed() const { return at(time_of_press()); }
    const Shown* at(std::uint32_t time) const {
        const auto is_seen = [time](const auto& each) {
            return static_cast<std::int32_t>(time - each.first) >= 0;
        };
        const auto found = std::find_if(all_.rbegin(), all_.rend(), is_seen);
        return found != all_.rend() ? &found->second : all_.empty() ? nullptr : &all_.front().second;
    }

  private:
    std::vector<std::pair<std::uint32_t, Shown>> all_;  // from these times on
};

}  // namespace gui
