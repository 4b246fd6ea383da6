/*
 * Answers the messages that insert, change, remove, sort, open and choose items of a tree, and
 * offers plain functions that send these messages or call the control directly. `handle` passes a
 * message to the answers for items, records and input in turn, and the first one that returns a
 * value ends the search. A change to the rows ends in `items_changed`, which marks the list of
 * shown items as stale and posts an update of the scroll bars. Notifications and comparisons run
 * foreign code that may remove items or destroy the tree, so `gone()` and `has()` are asked again
 * after them.
 */
#include "gui/controls/treeview/treeview.h"

#include <algorithm>

#include "gui/controls/common.h"
#include "gui/controls/labeledit.h"
#include "gui/controls/rows.h"
#include "gui/controls/treeview/treeviewcontrol.h"
#include "gui/window/parts.h"
#include "shr/text.h"

namespace gui {

// State and data are filled in while the item still exists, so a parent told of a deletion can
// still read the data it stored there. When neither number names an item, both stay 0. `expand`
// and `choose` take an answer other than 0 as a refusal.
std::intptr_t tree_view_control::tell(std::int32_t code, std::uint32_t action, int old_item, int new_item,
                                      draw::point at) {
    // Places are kept as in a window that isn't mirrored; the parent gets them as its window
    // really has them.
    at = seen()(at);
    NMTREEVIEW what{{nullptr, 0, code}, action, old_item, new_item, 0, 0, {at.x, at.y}};
    if (const int about = new_item ? new_item : old_item; items_.has(about)) {
        what.state = items_[about].state;
        what.data = items_[about].data;
    }
    return notify_parent(what.hdr);
}

void tree_view_control::items_changed() {
    listed_ = false;
    // The rows may have moved under the pointer; the next WM_MOUSEMOVE finds the hot item again.
    hot_ = 0;
    invalidate();
    if (!std::exchange(updates_, true))
        // The call is posted once for many changes.
        post_call(window(), [this] {
            // Lowered before the bars are updated, so that a change made meanwhile posts a new
            // call.
            updates_ = false;
            update_bars();
        });
}

// True when a must stand after b. Once the tree has gone it answers false without calling the
// comparison, so a sort that is under way runs out quickly.
bool tree_view_control::belongs_behind(int a, int b, const tree_view::order& how) {
    if (gone()) return false;
    const int order = how.compare
                          ? how.compare(a, b)
                          : shr_text_compare_no_case(items_[a].label.c_str(), items_[b].label.c_str());
    // Equals give false in both directions. Negating the result for `down` would instead claim
    // that each of two equals belongs behind the other.
    return how.down ? order < 0 : order > 0;
}

// Moves an item to where it belongs among its neighbours, behind its equals. The place is found by halving.
void tree_view_control::put_in_order(int item, const tree_view::order& how) {
    // This refers into the nodes and stays good because `insert` sets `held_`, which keeps a
    // comparison from adding or removing items.
    const std::vector<int>& others = items_[items_[item].parent].children;
    std::size_t low = 0, high = others.size() - 1;  // the item itself is the last one
    // The neighbours must already be in this order. With A, C, E and the new D last, low is 0 and
    // high 3: C isn't behind D, so low becomes 2; E is, so high becomes 2, and D moves to place 2,
    // before E. An equal isn't behind either, so the search goes on after it.
    while (low < high && !gone()) {
        const std::size_t middle = low + (high - low) / 2;
        if (belongs_behind(others[middle], item, how))
            high = middle;
        else
            low = middle + 1;
    }
    if (!gone()) items_.move(item, low);
}

int tree_view_control::insert(const tree_view::insertion& wish) {
    const int parent = std::max(0, wish.parent);
    if (held_ || !wish.what || (parent && !items_.has(parent))) return 0;
    // Stands for the end. A sorted item is also added there first, which `put_in_order` relies on.
    std::size_t place = SIZE_MAX;
    if (wish.after == tree_view::first) {
        place = 0;
    } else if (wish.after != tree_view::last && !wish.sorted) {
        // An item to stand behind must have the same parent; otherwise nothing is inserted.
        if (!items_.has(wish.after) || items_[wish.after].parent != parent) return 0;
        place = items_.place_of(wish.after) + 1;
    }
    tree_view::item what = *wish.what;
    // These two bits mirror `chosen_` and `drop_`. A record copied from a chosen item would
    // otherwise make a second one look chosen.
    what.state &= ~(TVIS_SELECTED | TVIS_DROPHILITED);
    if (is(TVS_CHECKBOXES)) what.state = with_box(what.state, true);
    const int item = items_.add(parent, place, std::move(what));
    if (wish.sorted) {
        const hold stays(held_);
        put_in_order(item, *wish.sorted);
        if (gone()) return 0;
    }
    items_changed();
    return item;
}

bool tree_view_control::set(int item, const tree_view::item& what) {
    if (!items_.has(item)) return false;
    constexpr std::uint32_t own = TVIS_SELECTED | TVIS_DROPHILITED;
    tree_items::node& node = items_[item];
    // When the item stays open or closed as it was, no rows come or go and repainting its own row
    // is enough.
    const bool stands = (node.state & TVIS_EXPANDED) == (what.state & TVIS_EXPANDED);
    // The caller can't choose an item or make it the drop target this way. With 0x22 in the node
    // and 0x10 in the record, 0x02 is kept and the state becomes 0x12, which also closes the item.
    const std::uint32_t kept = node.state & own;
    // Assigns just the base part, so parent, child list and row of the node stay.
    static_cast<tree_view::item&>(node) = what;
    node.state = (what.state & ~own) | kept;
    node.width = -1;
    if (stands)
        invalidate_item(item);
    else
        items_changed();
    return true;
}

// Returns what is chosen when this item goes: the next neighbour, the one before, or the item around it. None
// that is being removed, or a script that removes whatever is chosen would never end.
int tree_view_control::heir_of(int item) const {
    // If 6 goes from 5, 6, 7 inside of 2, the heir is 7; if 7 leaves too, it is 5, then 2. If 2
    // also leaves, the search goes on beside 2.
    for (; item; item = items_[item].parent) {
        for (const int way : {1, -1})
            for (int next = items_.neighbour(item, way); next; next = items_.neighbour(next, way))
                if (!items_[next].leaves) return next;
        // Item 0 isn't marked as leaving, so the climb ends here with 0 at the latest: nothing is
        // chosen.
        if (!items_[items_[item].parent].leaves) return items_[item].parent;
    }
    return 0;
}

// Removes an item and all that lie in it, the innermost first. The parent is told of each.
bool tree_view_control::remove(std::int64_t top) {
    if (held_ || (top && !items_.has(top))) return false;
    const int last = static_cast<int>(top);
    // Compared with `last` below instead of tested for 0, because 0 is a valid wish here and means
    // the whole tree.
    const followed meant(items_.followed_numbers, last);
    // Ending the edit can notify the parent, which may remove this very item. Then the wish is
    // fulfilled and the answer is true.
    if (items_.contains(last, edited_)) end_label_edit(open_edit(), false);
    if (gone() || meant != last) return true;
    // Set before the parent hears of the new selection, so that a removal it starts from there
    // doesn't pick an heir that is about to go.
    items_[last].leaves = last != 0;
    if (chosen_ && items_.contains(last, chosen_)) {
        // The selection moves while the old item still exists, so the parent can read both. It is
        // told afterwards and can't refuse.
        const int before = std::exchange(chosen_, heir_of(last));
        items_[before].state &= ~TVIS_SELECTED;
        if (chosen_) items_[chosen_].state |= TVIS_SELECTED;
        tell(TVN_SELCHANGEDW, 0, before, chosen_);
        if (gone() || meant != last) return true;
    }
    const hold stays(held_);
    // Goes down to the last innermost item, removes it and continues from its parent. If 1 holds 2
    // and 3, and 3 holds 4, the order is 4, 3, 2, 1. For the whole tree the loop ends when item 0
    // has no children left.
    for (int item = last;;) {
        while (!items_[item].children.empty()) item = items_[item].children.back();
        if (!item) break;
        tell(TVN_DELETEITEMW, 0, item, 0);
        if (gone()) return true;
        // The freed number is given to the next new item, so a number left in one of these fields
        // would come to mean a stranger. The parent may have chosen an item in here again when it
        // was told of the selection.
        if (drop_ == item) drop_ = 0;
        if (chosen_ == item) chosen_ = 0;
        if (pressed_ == item) pressed_ = 0;
        const int parent = items_[item].parent;
        items_.remove(item);
        listed_ = false;  // scripts that hear of the next one may let the tree be painted
        hot_ = 0;
        if (items_[parent].children.empty() && parent) items_[parent].children.shrink_to_fit();
        // This is the flag for a button without children, not the list. Left set, it would keep a
        // button on an item that has just lost its last child.
        if (items_[parent].children.empty()) items_[parent].tree_view::item::children = false;
        if (item == last) break;
        item = parent;
    }
    items_changed();
    return true;
}

bool tree_view_control::sort(std::int64_t parent, const tree_view::order& how) {
    if (held_ || (parent && !items_.has(parent))) return false;
    const int top = static_cast<int>(parent);
    {
        const hold stays(held_);
        for (int item = top;;) {
            // A copy is sorted, so that a comparison that asks for neighbours or lets the tree be
            // painted meets a complete list.
            std::vector<int> children = items_[item].children;
            merge_sort(children, [&](int a, int b) { return belongs_behind(a, b, how); });
            if (gone()) return false;
            items_[item].children = std::move(children);
            // The walk continues from the newly ordered children, and 0 ends it. Without `all` one
            // level is sorted.
            if (!how.all || !(item = items_.next_in_walk(item, top))) break;
        }
    }
    items_changed();
    return true;
}

// Opens or closes an item without telling the parent of that. When the chosen item lies inside of one that
// closes, the closed one is chosen instead.
bool tree_view_control::set_open(int item, std::uint32_t action) {
    if (!items_.has(item)) return false;
    tree_items::node& own = items_[item];
    const bool is_open = own.state & TVIS_EXPANDED;
    // The low two bits decide and higher ones are ignored: 2 opens, 3 reverses, 1 and 0 close.
    const bool open = (action & 3) == TVE_TOGGLE ? !is_open : (action & 3) == TVE_EXPAND;
    // False also when an item without children should open, even if it has the flag for a button.
    if (open == is_open || (open && own.children.empty())) return false;
    own.state = open ? own.state | TVIS_EXPANDED | TVIS_EXPANDEDONCE : own.state & ~TVIS_EXPANDED;
    items_changed();
    if (!open && chosen_ != item && items_.contains(item, chosen_)) {
        // Otherwise the chosen item would have no row. It is already closed at this point, so the
        // parent is told but not asked.
        const int before = std::exchange(chosen_, item);
        items_[before].state &= ~TVIS_SELECTED;
        items_[item].state |= TVIS_SELECTED;
        tell(TVN_SELCHANGEDW, 0, before, item);
    }
    return true;
}

bool tree_view_control::expand(int item, bool open) {
    if (!items_.has(item)) return false;
    if (((items_[item].state & TVIS_EXPANDED) != 0) == open) return true;
    const std::uint32_t action = open ? TVE_EXPAND : TVE_COLLAPSE;
    // The parent may add the item's children when it is asked.
    if (tell(TVN_ITEMEXPANDINGW, action, 0, item) || gone() || !items_.has(item)) return false;
    // An item that merely has the flag for a button must have got its children from the parent by
    // now. If not, `set_open` returns 0 and TVN_ITEMEXPANDEDW isn't sent.
    if (!SendMessageW(window(), TVM_EXPAND, action, item) || gone() || !items_.has(item)) return false;
    tell(TVN_ITEMEXPANDEDW, action, 0, item);
    return true;
}

// Opens the items around this one. The parent window can't refuse. False when the item or tree has gone.
bool tree_view_control::open_around(int item) {
    // Works from the inside out: for 9 in 4 in 2, item 4 opens first, then 2. The item must exist.
    // Both numbers are checked after each notification, since the parent may remove either.
    for (int outer = items_[item].parent; outer;) {
        if (!(items_[outer].state & TVIS_EXPANDED)) {
            tell(TVN_ITEMEXPANDINGW, TVE_EXPAND, 0, outer);
            if (gone() || !items_.has(item) || !items_.has(outer)) return false;
            set_open(outer, TVE_EXPAND);
            tell(TVN_ITEMEXPANDEDW, TVE_EXPAND, 0, outer);
            if (gone() || !items_.has(item) || !items_.has(outer)) return false;
        }
        outer = items_[outer].parent;
    }
    return true;
}

std::intptr_t tree_view_control::next(std::uint32_t relation, std::int64_t number) {
    // An unknown number counts as item 0, so TVGN_CHILD then gives the first item of the first
    // level, as TVGN_ROOT does.
    const int item = items_.has(number) ? static_cast<int>(number) : 0;
    const auto in_row = [this](int row) {
        return row >= 0 && row < count_shown() ? shown_[static_cast<std::size_t>(row)] : 0;
    };
    // The list must be made first; rows left from before a change are stale.
    const auto row_of = [this, item] { return list_shown(), items_[item].row; };
    switch (relation) {
        case TVGN_ROOT: return items_[0].children.empty() ? 0 : items_[0].children.front();
        case TVGN_FIRSTVISIBLE: return in_row(first_row_);
        case TVGN_DROPHILITE: return drop_;
        case TVGN_CARET: return chosen_;
        case TVGN_CHILD: return items_[item].children.empty() ? 0 : items_[item].children.front();
        default: break;
    }
    if (!item) return 0;
    switch (relation) {
        case TVGN_NEXT: return items_.neighbour(item, 1);
        case TVGN_PREVIOUS: return items_.neighbour(item, -1);
        case TVGN_PARENT: return items_[item].parent;
        // An item inside a closed one has row -1. Without the test, -1 + 1 would give the first
        // row of the tree as its neighbour.
        case TVGN_NEXTVISIBLE: return row_of() < 0 ? 0 : in_row(row_of() + 1);
        case TVGN_PREVIOUSVISIBLE: return row_of() < 0 ? 0 : in_row(row_of() - 1);
        default: return 0;
    }
}

bool tree_view_control::choose(int item, by chooser) {
    if (item == chosen_) return true;
    if (held_ || (item && !items_.has(item))) return false;
    const auto how = static_cast<std::uint32_t>(chooser);
    if (tell(TVN_SELCHANGINGW, how, chosen_, item) || gone() || (item && !items_.has(item))) return false;
    if (item && !open_around(item)) return false;
    // Read after the notifications above, because the parent may have chosen or removed something
    // meanwhile.
    const int before = std::exchange(chosen_, item);
    if (before) items_[before].state &= ~TVIS_SELECTED;
    invalidate_item(before);
    if (item) {
        items_[item].state |= TVIS_SELECTED;
        if (!show_item(item)) return false;
        invalidate_item(item);
    }
    // Told last, when `chosen_`, the state bits and the scrolling already agree with the new
    // choice.
    tell(TVN_SELCHANGEDW, how, before, item);
    return !gone();
}

bool tree_view_control::select(std::uint32_t what, std::int64_t number) {
    if (number && !items_.has(number)) return false;
    const int item = static_cast<int>(number);
    switch (what) {
        case TVGN_CARET: return choose(item, by::program);
        case TVGN_DROPHILITE:
            // The old bit is cleared before the new one is set, so naming the same item again
            // leaves it marked.
            if (drop_) items_[drop_].state &= ~TVIS_DROPHILITED;
            if (item) items_[item].state |= TVIS_DROPHILITED;
            invalidate_item(std::exchange(drop_, item));
            invalidate_item(item);
            return true;
        case TVGN_FIRSTVISIBLE:
            if (!item) return false;
            if (!show_item(item)) return false;
            // Showing the item may have opened others, so the rows are listed anew before its row
            // is read.
            list_shown();
            scroll_to(across_, items_[item].row);
            return true;
        default: return false;
    }
}

void tree_view_control::set_colour(std::uint32_t number, std::uint32_t colour) {
    // A copy of the look is changed in one colour and set as a whole; font and the other colour
    // stay.
    look own = its_look();
    (number == TVM_SETTEXTCOLOR ? own.text : own.background) = draw::colour::of_number(colour);
    set_look(window(), own);
}

// These messages carry the item in `second`. An empty result means that the message isn't answered
// here, while 0 is an answer.
std::optional<std::intptr_t> tree_view_control::answer_items(std::uint32_t number, std::uintptr_t first,
                                                             std::intptr_t second) {
    const auto item = static_cast<std::int32_t>(second);
    switch (number) {
        // A number below 0 counts as 0, which removes the whole tree: -1 becomes `remove(0)`.
        case TVM_DELETEITEM: return remove(std::max(0, item));
        case TVM_EXPAND: return set_open(item, static_cast<std::uint32_t>(first));
        case TVM_GETINDENT: return indent_;
        case TVM_SETINDENT:
            indent_ = std::clamp(static_cast<std::int32_t>(first), 0, 1000);
            items_changed();
            return 0;
        case TVM_GETNEXTITEM: return next(static_cast<std::uint32_t>(first), item);
        case TVM_SELECTITEM: return select(static_cast<std::uint32_t>(first), item);
        case TVM_EDITLABELW: return reinterpret_cast<std::intptr_t>(edit(item));
        case TVM_SETTEXTCOLOR:
        case TVM_SETBKCOLOR: set_colour(number, static_cast<std::uint32_t>(second)); return 1;
        default: return std::nullopt;
    }
}

// Here `second` points to a record, and a null one is answered with 0.
std::optional<std::intptr_t> tree_view_control::answer_records(std::uint32_t number, std::uintptr_t first,
                                                               std::intptr_t second) {
    const auto item = static_cast<std::int32_t>(first);
    switch (number) {
        case TVM_INSERTITEMW:
            return second ? insert(*reinterpret_cast<const tree_view::insertion*>(second)) : 0;
        case TVM_GETITEMW:
            if (!items_.has(item) || !second) return 0;
            *reinterpret_cast<tree_view::item*>(second) = items_[item];
            // The caller learns whether the item has children or merely claims to, in one flag.
            reinterpret_cast<tree_view::item*>(second)->children |= !items_[item].children.empty();
            return 1;
        case TVM_SETITEMW: return second && set(item, *reinterpret_cast<const tree_view::item*>(second));
        case TVM_SORTCHILDRENCB:
            return second && sort(item, *reinterpret_cast<const tree_view::order*>(second));
        case TVM_GETITEMRECT:
            // An item hidden in a closed one has no rectangle. The comma makes the list before the
            // row is read.
            if (!items_.has(item) || !second || (list_shown(), items_[item].row < 0)) return 0;
            *reinterpret_cast<RECT*>(second) = as_rect(seen()(parts_of(item).label));
            return 1;
        case TVM_HITTEST: {
            if (!second) return 0;
            auto& wish = *reinterpret_cast<TVHITTESTINFO*>(second);
            return wish.item = hit(seen()(draw::point{wish.pt.x, wish.pt.y}), &wish.flags);
        }
        default: return std::nullopt;
    }
}

std::intptr_t tree_view_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (number == WM_DESTROY) {
        chosen_ = 0;  // else the parent would be told of other selections
        remove(0);
    }
    if (gone()) return 0;
    if (const auto result = answer_items(number, first, second)) return *result;
    if (const auto result = answer_records(number, first, second)) return *result;
    if (const auto result = answer_input(number, first, second)) return *result;
    // Asked again, because an input message such as WM_RBUTTONUP may have notified a parent that
    // destroyed the tree.
    return gone() ? 0 : control::handle(number, first, second);
}

void tree_view_control::set_pictures(int kind, std::shared_ptr<draw::picture_list> its_pictures) {
    (kind == TVSIL_STATE ? state_pictures_ : pictures_) = std::move(its_pictures);
    items_changed();
}

std::unique_ptr<control> make_tree_view(HWND window) { return std::make_unique<tree_view_control>(window); }

namespace tree_view {

namespace {
std::intptr_t send(HWND window, std::uint32_t message, int item, const void* record) {
    return SendMessageW(window, message, static_cast<WPARAM>(item), reinterpret_cast<LPARAM>(record));
}
}  // namespace

int insert(HWND window, int parent, int after, const item& what) {
    // The record may point to the caller's item, since SendMessageW returns after the message has
    // been handled.
    const insertion wish{parent, after, &what, nullptr};
    return static_cast<int>(send(window, TVM_INSERTITEMW, 0, &wish));
}

int insert(HWND window, int parent, const order& sorted, const item& what) {
    // `last` has no effect beside an order. The items there must already be sorted by it, since
    // the place is found by halving.
    const insertion wish{parent, last, &what, &sorted};
    return static_cast<int>(send(window, TVM_INSERTITEMW, 0, &wish));
}

std::optional<item> get(HWND window, int number) {
    item found;
    if (!send(window, TVM_GETITEMW, number, &found)) return std::nullopt;
    return found;
}

bool set(HWND window, int number, const item& what) { return send(window, TVM_SETITEMW, number, &what) != 0; }

int next(HWND window, std::uint32_t relation, int number) {
    return static_cast<int>(SendMessageW(window, TVM_GETNEXTITEM, relation, number));
}

int level(HWND window, int number) {
    // Read from the control directly, as no message asks for the level.
    const auto* const own = control_of<tree_view_control>(window);
    return own && own->items().has(number) ? own->items().level(number) : 0;
}

bool sort(HWND window, int parent, const order& how) {
    return send(window, TVM_SORTCHILDRENCB, parent, &how) != 0;
}

bool expand(HWND window, int number, bool open) {
    bool done = false;
    if (auto* const own = control_of<tree_view_control>(window))
        keep_control(window, [&] { done = own->expand(number, open); });
    // Stays false when the window has no tree view behind it.
    return done;
}

void expand_all(HWND window, int number) {
    auto* const own = control_of<tree_view_control>(window);
    if (own && own->items().has(number)) keep_control(window, [&] { own->expand_all(number); });
}

void set_pictures(HWND window, int kind, std::shared_ptr<draw::picture_list> its_pictures) {
    if (auto* const own = control_of<tree_view_control>(window))
        own->set_pictures(kind, std::move(its_pictures));
}

std::shared_ptr<draw::picture_list> pictures(HWND window, int kind) {
    const auto* const own = control_of<tree_view_control>(window);
    return own ? own->pictures(kind) : nullptr;
}

void set_overlay(HWND window, int number, int picture) {
    if (auto* const own = control_of<tree_view_control>(window)) own->set_overlay(number, picture);
}

}  // namespace tree_view

}  // namespace gui
