// The closed groups, whose rows are hidden. A group is known by the values that its rows have in common, so
// it stays closed when rows change.
#pragma once

#include <algorithm>
#include <cstdint>
#include <set>
#include <string>
#include <vector>

namespace gridlet {

class closed_groups {
  public:
    bool any() const { return !others_.empty() || std::ranges::count(levels_, true); }
    bool is_closed(std::int32_t level, const std::u16string& name) const {
        return is_level_closed(level) != others_.contains({level, name});
    }
    void set(std::int32_t level, const std::u16string& name, bool closed) {
        if (closed == is_level_closed(level))
            others_.erase({level, name});
        else
            others_.emplace(level, name);
    }
    void set_level(std::int32_t level, bool closed) {
        levels_.resize(std::max(levels_.size(), static_cast<std::size_t>(level) + 1));
        levels_[static_cast<std::size_t>(level)] = closed;
        std::erase_if(others_, [&](const auto& each) { return each.first == level; });
    }

  private:
    bool is_level_closed(std::int32_t level) const {
        return static_cast<std::size_t>(level) < levels_.size() && levels_[static_cast<std::size_t>(level)];
    }

    std::vector<bool> levels_;
    // Groups that are open in a closed level, or closed in an open one.
    std::set<std::pair<std::int32_t, std::u16string>> others_;
};

}  // namespace gridlet
