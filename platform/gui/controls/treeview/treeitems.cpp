/*
 * Keeps the items of a tree in one vector and links them by number, with 0 for none. Each node
 * names its parent and lists its children in order. Its own place in the parent's list is only a
 * hint, which place_of() corrects when neighbours have come or gone. Removed nodes form a chain
 * through next_free, and add() uses them again, so a number kept elsewhere may later mean another
 * item.
 */
#include "gui/controls/treeview/treeitems.h"

#include <algorithm>

namespace gui {

int tree_items::add(int parent, std::size_t place, tree_view::item what) {
    int number = free_;
    if (number) {
        free_ = (*this)[number].next_free;
    } else {
        number = static_cast<int>(nodes_.size());
        nodes_.emplace_back();
    }
    node& own = (*this)[number];
    own = {};
    static_cast<tree_view::item&>(own) = std::move(what);
    own.parent = parent;
    std::vector<int>& around = (*this)[parent].children;
    // A place past the end appends: 10 among three children becomes 3.
    own.place = std::min(place, around.size());
    around.insert(around.begin() + static_cast<std::ptrdiff_t>(own.place), number);
    return number;
}

// Takes out this one node and forgets its list of children, so remove those first. The followed
// numbers are set to 0 before add() can give the number away again.
void tree_items::remove(int number) {
    std::vector<int>& around = (*this)[(*this)[number].parent].children;
    around.erase(around.begin() + static_cast<std::ptrdiff_t>(place_of(number)));
    (*this)[number] = {};
    (*this)[number].next_free = std::exchange(free_, number);
    for (int* const each : followed_numbers)
        if (*each == number) *each = 0;
}

void tree_items::move(int number, std::size_t place) {
    std::vector<int>& around = (*this)[(*this)[number].parent].children;
    around.erase(around.begin() + static_cast<std::ptrdiff_t>(place_of(number)));
    // The place counts without the item itself: moving A in A B C to 2 gives B C A.
    around.insert(around.begin() + static_cast<std::ptrdiff_t>(place), number);
    (*this)[number].place = place;
}

// Looks near the last known place, since items that came or went before this one have moved it a little.
std::size_t tree_items::place_of(int number) const {
    const node& own = (*this)[number];
    const std::vector<int>& around = (*this)[own.parent].children;
    if (around.front() == number) return own.place = 0;
    if (around.back() == number) return own.place = around.size() - 1;
    for (std::size_t step = 0; step < around.size(); ++step) {
        // The first test keeps the unsigned subtraction from wrapping. With a hint of 5 and two
        // earlier items gone, step 2 finds the item at 3.
        if (own.place >= step && own.place - step < around.size() && around[own.place - step] == number)
            return own.place -= step;
        if (own.place + step < around.size() && around[own.place + step] == number) return own.place += step;
    }
    return 0;
}

int tree_items::neighbour(int number, int step) const {
    const std::vector<int>& around = (*this)[(*this)[number].parent].children;
    const auto place = static_cast<std::int64_t>(place_of(number)) + step;
    return place >= 0 && place < static_cast<std::int64_t>(around.size())
               ? around[static_cast<std::size_t>(place)]
               : 0;
}

int tree_items::level(int number) const {
    int level = 0;
    for (; number > 0; number = (*this)[number].parent) ++level;
    return level;
}

bool tree_items::contains(int outer, int number) const {
    while (number > 0 && number != outer) number = (*this)[number].parent;
    return number == outer;
}

int tree_items::next_in_walk(int number, int top) const {
    if (!(*this)[number].children.empty()) return (*this)[number].children.front();
    // Climbs until an ancestor has a next sibling. Stopping at top keeps the walk inside its
    // branch, so number must be top or lie below it.
    for (; number != top; number = (*this)[number].parent)
        if (const int next = neighbour(number, 1)) return next;
    return 0;
}

}  // namespace gui
