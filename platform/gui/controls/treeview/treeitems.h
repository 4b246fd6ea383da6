// The items of a tree by their numbers, and which belong to which. Item 0 is above all others and always
// there.
#pragma once

#include <vector>

#include "gui/controls/treeview/treeview.h"

namespace gui {

class tree_items {
  public:
    struct node : tree_view::item {
        int parent = -1;  // below 0: no item
        std::vector<int> children;
        mutable std::size_t place = 0;  // among its neighbours, at least nearly
        mutable int width = -1;         // of its label; -1: must be measured
        int row = -1;                   // -1: doesn't show
        int next_free = 0;
        bool leaves = false;  // it is being removed, and its parent told of that
    };
    // For `followed`, which becomes 0 when its item goes, since the next new item gets the same number.
    std::vector<int*> followed_numbers;

    tree_items() : nodes_(1) { nodes_[0].state = TVIS_EXPANDED; }

    bool has(std::int64_t number) const {
        return number > 0 && number < static_cast<std::int64_t>(nodes_.size()) &&
               (*this)[static_cast<int>(number)].parent >= 0;
    }
    node& operator[](int number) { return nodes_[static_cast<std::size_t>(number)]; }
    const node& operator[](int number) const { return nodes_[static_cast<std::size_t>(number)]; }
    std::vector<node>& all() { return nodes_; }

    int add(int parent, std::size_t place, tree_view::item what);
    void remove(int number);  // the item must have no children
    void move(int number, std::size_t place);

    std::size_t place_of(int number) const;
    int neighbour(int number, int step) const;   // 0: there is none
    int level(int number) const;                 // 1 for those below item 0
    bool contains(int outer, int number) const;  // also when both are the same item
    bool is_last(int number) const { return (*this)[(*this)[number].parent].children.back() == number; }
    // Returns the next item in a walk through all that lie below `top`, or 0 at its end.
    int next_in_walk(int number, int top) const;

  private:
    std::vector<node> nodes_;
    int free_ = 0;
};

}  // namespace gui
