/*
 * Keeps the tree of groups and branches in order and reckons the rectangles in it. Changes to the
 * tree, such as split, tidy and move_splitter, touch the nodes and their wished lengths; arrange
 * then turns these into areas from the root down. The splitter functions and split read those
 * areas, so they need a tree that has been arranged. Nodes are replaced in place, so a pointer to
 * a node may afterwards mean a different one or none.
 */
#include "gui/docking/layout.h"

#include <algorithm>

namespace gui::docking {

namespace {

constexpr int least = 60;  // of a part, where there is room

int length_of(const draw::rectangle& area, bool across) { return across ? area.width() : area.height(); }

int first_length(const node& branch, int whole) {
    const auto [a, b] = branch.lengths;
    const int most = std::max(0, whole - least);
    // Two alike share by proportion: lengths 100 and 300 in 200 give the first one 50. The wider
    // type keeps the product from overflowing, and the 1 avoids dividing by zero.
    if (branch.first->holds_documents() == branch.second->holds_documents())
        return static_cast<int>(static_cast<std::int64_t>(whole) * a / std::max(1, a + b));
    // The panel gets its own length, but leaves 60 to the documents: 200 wished in 220 becomes
    // 160. The stored lengths stay as they are, so it has its 200 again when there is more room.
    return branch.first->holds_documents() ? whole - std::clamp(b, 0, most) : std::clamp(a, 0, most);
}

bool is_needed(const node& group, int documents) {
    return !group.places.empty() || (group.has_documents && documents == 1);
}

void tidy(node& at, int& documents) {
    if (at.is_group()) return;
    // Children go first, so a branch that shrinks to an empty group can still be removed by its
    // parent. The count is shared: of two empty document groups the first goes, and the second is
    // then the last one and stays.
    tidy(*at.first, documents);
    tidy(*at.second, documents);
    for (const auto child : {&node::first, &node::second}) {
        if (!(at.*child)->is_group() || is_needed(*(at.*child), documents)) continue;
        documents -= (at.*child)->has_documents;
        // The remaining child must be taken out first, since the assignment to its parent destroys
        // the parent's children. After it the parent may be a group without children, so the loop
        // can't go on.
        const std::unique_ptr<node> rest = std::move(child == &node::first ? at.second : at.first);
        at = std::move(*rest);
        return;
    }
}

}  // namespace

bool node::is_seen() const {
    if (!is_group()) return first->is_seen() || second->is_seen();
    return has_documents || std::ranges::any_of(places, &place::is_seen);
}

bool node::holds_documents() const {
    return is_group() ? has_documents : first->holds_documents() || second->holds_documents();
}

void arrange(node& at, const draw::rectangle& area) {
    at.area = at.is_seen() ? area : draw::rectangle{};
    if (at.is_group()) return;
    const bool has_first = at.first->is_seen(), has_second = at.second->is_seen();
    draw::rectangle a = has_first ? area : draw::rectangle{}, b = has_second ? area : draw::rectangle{};
    if (has_first && has_second) {
        // In a width of 405 the splitter takes 5. Lengths 100 and 300 then put the first part at 0
        // to 100 and the second at 105 to 405.
        const int whole = std::max(0, length_of(area, at.across) - splitter),
                  length = first_length(at, whole);
        (at.across ? a.right : a.bottom) = (at.across ? area.left : area.top) + length;
        (at.across ? b.left : b.top) = (at.across ? a.right : a.bottom) + splitter;
    }
    arrange(*at.first, a);
    arrange(*at.second, b);
}

void split(node& at, side where, node added, int length) {
    const bool before = where == side::left || where == side::top, across = is_across(where);
    const int rest = std::max(least, length_of(at.area, across) - splitter - length);
    auto old = std::make_unique<node>(std::move(at)), fresh = std::make_unique<node>(std::move(added));
    // Moving leaves plain members such as shown and has_documents as they were, so the node is
    // reset before it becomes a branch. Its address now means the branch, and the old content
    // lives in a new node.
    at = {};
    at.area = old->area;
    at.across = across;
    at.first = std::move(before ? fresh : old);
    at.second = std::move(before ? old : fresh);
    at.lengths = before ? std::array{length, rest} : std::array{rest, length};
}

void tidy(node& root) {
    int documents = 0;
    for_each_group(root, [&](node& group) {
        documents += group.has_documents;
        // Going backwards, an erased place doesn't shift those still to be tested. If place 1 goes
        // while 3 is shown, shown becomes 2 and still means the same tab.
        for (std::size_t number = group.places.size(); number-- > 0;) {
            if (group.places[number].is_kept()) continue;
            group.places.erase(group.places.begin() + static_cast<std::ptrdiff_t>(number));
            group.shown -= number < group.shown;
        }
        show_any(group);
    });
    tidy(root, documents);
}

// Chooses the next tab that can be seen, else the one before.
void show_any(node& group) {
    if (group.shown_place()) return;
    // The index may lie past the end after places were removed. If no place can be seen, shown
    // stays unchanged.
    const std::size_t from = std::min(group.shown, group.places.size());
    for (std::size_t next = from; next < group.places.size(); ++next)
        if (group.places[next].is_seen()) return void(group.shown = next);
    for (std::size_t next = from; next-- > 0;)
        if (group.places[next].is_seen()) return void(group.shown = next);
}

node* splitter_at(node& root, draw::point place) {
    if (root.is_group() || !root.area.contains(place)) return nullptr;
    for (node* const part : {root.first.get(), root.second.get()})
        if (part->area.contains(place)) return splitter_at(*part, place);
    // A point inside the branch but in neither part lies on the splitter between them.
    return &root;
}

node* find_branch(node& root, const node* which) {
    // The pointer is compared and never read, so it may belong to a branch that no longer exists.
    // Groups don't match.
    if (root.is_group() || &root == which) return root.is_group() ? nullptr : &root;
    node* const found = find_branch(*root.first, which);
    return found ? found : find_branch(*root.second, which);
}

draw::rectangle area_of_splitter(const node& branch) {
    draw::rectangle area = branch.area;
    (branch.across ? area.left : area.top) =
        branch.across ? branch.first->area.right : branch.first->area.bottom;
    (branch.across ? area.right : area.bottom) =
        branch.across ? branch.second->area.left : branch.second->area.top;
    return area;
}

void move_splitter(node& branch, draw::point by) {
    const int a = length_of(branch.first->area, branch.across),
              b = length_of(branch.second->area, branch.across);
    // With 100 and 300, the splitter moves by -40 to 240. A part already below 60 can't get
    // smaller, but isn't forced to grow either.
    const int way = std::clamp(branch.across ? by.x : by.y, std::min(0, least - a), std::max(0, b - least));
    branch.lengths = {a + way, b - way};
}

}  // namespace gui::docking
