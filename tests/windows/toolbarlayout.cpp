// Random toolbars on random sides.
#include <gtest/gtest.h>

#include <random>

#include "../../runtime/menus/toolbarset.h"

namespace {

using draw::rectangle;

class random_bars {
  public:
    explicit random_bars(unsigned seed) : random_(seed) {
        side = static_cast<tool_side>(number(0, 3));
        length = number(100, 2000);
        const int count = number(1, 9);
        for (int index = 0; index < count; ++index) {
            ToolBarBar& bar = *bars_.emplace_back(std::make_unique<ToolBarBar>());
            bar.row = number(0, 4);
            bar.offset = number(0, 800);
            ToolBarGroup& group = *groups_.emplace_back(std::make_unique<ToolBarGroup>());
            group.id = static_cast<std::uint16_t>(index + 1);
            group.index = static_cast<std::uint16_t>(index);
            group.bar = &bar;
            for (int items = number(1, 12); items > 0; --items) {
                fn_toolitem& item = group.items.emplace_back();
                item.drops = number(0, 3) == 0;
                item.visible = number(0, 5) != 0;
                item.space = number(0, 2);
            }
        }
    }

    // Returns the places of all toolbars and of their buttons.
    std::vector<rectangle> lay_out(bool mirrored) {
        std::vector<ToolBarGroup*> all;
        for (const auto& each : groups_) all.push_back(each.get());
        moved.clear();
        toolbars::lay_out_side(all, side, {}, length, mirrored, moved);
        std::vector<rectangle> places;
        for (const auto& group : groups_) {
            places.push_back(group->place);
            for (const fn_toolitem& item : group->items) places.push_back(item.place);
        }
        return places;
    }
    const std::vector<std::unique_ptr<ToolBarGroup>>& groups() const { return groups_; }

    tool_side side;
    int length;
    std::vector<std::uint16_t> moved;

  private:
    int number(int from, int to) { return std::uniform_int_distribution(from, to)(random_); }

    std::mt19937 random_;
    std::vector<std::unique_ptr<ToolBarBar>> bars_;
    std::vector<std::unique_ptr<ToolBarGroup>> groups_;
};

bool overlap(const rectangle& one, const rectangle& other) {
    return std::max(one.left, other.left) < std::min(one.right, other.right) &&
           std::max(one.top, other.top) < std::min(one.bottom, other.bottom);
}

}  // namespace

TEST(ToolbarLayout, HoldsForRandomBars) {
    for (unsigned seed = 0; seed < 2000; ++seed) {
        SCOPED_TRACE(seed);
        random_bars bars(seed);
        const std::vector<rectangle> places = bars.lay_out(false);
        for (const auto& one : bars.groups()) {
            for (const auto& other : bars.groups())
                EXPECT_FALSE(one != other && overlap(one->place, other->place));
            for (const fn_toolitem& item : one->items)
                EXPECT_TRUE(item.place.empty() ||
                            (item.place.left >= one->place.left && item.place.right <= one->place.right &&
                             item.place.top >= one->place.top && item.place.bottom <= one->place.bottom));
        }
        EXPECT_EQ(bars.lay_out(false), places) << "a second layout changes something";
        EXPECT_TRUE(bars.moved.empty());
        const std::vector<rectangle> mirrored = bars.lay_out(true);
        const bool turns = bars.side == tool_side::top || bars.side == tool_side::bottom;
        for (std::size_t i = 0; i < places.size(); ++i)
            EXPECT_EQ(mirrored[i], places[i].empty() || !turns
                                       ? places[i]
                                       : (rectangle{bars.length - places[i].right, places[i].top,
                                                    bars.length - places[i].left, places[i].bottom}));
        if (HasFailure()) return;
    }
}
