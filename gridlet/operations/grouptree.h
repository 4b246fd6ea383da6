// Groups that can be closed, opened and chosen. Any row of a group names it, together with its level.
#pragma once

#include <set>

#include "contents.h"
#include "gridlet/compute/closedgroups.h"

namespace gridlet {

class group_tree {
  public:
    explicit group_tree(contents& of) : of_(of) {}

    void clear();
    std::uint64_t version() const { return version_; }

    // Where the groups of each level begin, the highest level first. Rows count from 0.
    std::vector<std::vector<std::uint32_t>> starts();
    bool has_closed() const { return closed_.any(); }
    bool is_closed(std::int32_t level, std::size_t place);
    bool is_open(std::int32_t row, std::int32_t level);
    bool is_chosen(std::int32_t row, std::int32_t level);

    std::int32_t open_or_close(std::int32_t row, std::int32_t level, bool closes);
    // Opens or closes the group with all groups in it.
    std::int32_t open_or_close_children(std::int32_t row, std::int32_t level, bool closes);
    std::int32_t open_or_close_level(std::int32_t level, bool closes);
    std::int32_t open_or_close_all(bool closes);
    std::int32_t choose(std::int32_t row, std::int32_t level, bool is_chosen);

  private:
    std::u16string name_of(std::int32_t level, std::size_t place);
    bool is_group(std::int32_t row, std::int32_t level) const;

    contents& of_;
    closed_groups closed_;
    std::set<std::pair<std::int32_t, std::u16string>> chosen_;  // levels, and names as name_of() makes them
    std::uint64_t version_ = 0;
};

}  // namespace gridlet
