// What keys and the pointer do in a tree view.
#include <algorithm>
#include <cstdlib>

#include "gui/controls/common.h"
#include "gui/controls/labeledit.h"
#include "gui/controls/scrolling.h"
#include "gui/controls/treeview/treeviewcontrol.h"
#include "gui/keys.h"
#include "gui/tips.h"
#include "gui/window/parts.h"

namespace gui {

namespace {
// Places that `hit` reports, with the values listed at TVHITTESTINFO.
constexpr std::uint32_t on_picture = 2, on_label = 4, on_button = 0x10, on_mark = 0x40;
}  // namespace

// The number of the state picture stands in bits 12 to 15. Picture 2 becomes 1 and any other
// becomes 2: 0x2020 turns into 0x1020, and 0x0020 into 0x2020. The other bits stay.
void tree_view_control::toggle_mark(int item) {
    const std::uint32_t mark = items_[item].state >> 12 == 2 ? 0x1000 : 0x2000;
    items_[item].state = (items_[item].state & ~TVIS_STATEIMAGEMASK) | mark;
    invalidate_item(item);
}

// With TVS_SINGLEEXPAND the chosen item opens, and what was open beside it closes.
void tree_view_control::choose_alone(int item, by chooser) {
    const int before = chosen_;
    if (!choose(item, chooser) || !is(TVS_SINGLEEXPAND) || before == item) return;
    // Closes from the old item outwards until one also contains the new item. With 5 in 3 in 1 and
    // the new 8 in 1, items 5 and 3 close and 1 stays open.
    for (int outer = before; items_.has(outer) && !items_.contains(outer, item);) {
        // Read before closing, since the parent window may remove the item when it is told.
        const int next = items_[outer].parent;
        expand(outer, false);
        if (gone()) return;
        outer = next;
    }
    if (items_.has(item) && !items_[item].children.empty()) expand(item, true);
}

void tree_view_control::press(draw::point place, bool twice) {
    forget_click();
    end_search(window());
    // Asked before `take_press`, so that a click that brings the focus to the tree doesn't count
    // as one that begins editing.
    const bool had_focus = focused();
    if (!take_press()) return;
    std::uint32_t where = 0;
    const int item = hit(place, &where);
    // A press on the button opens or closes and ends here: it neither chooses the item nor leads
    // to NM_CLICK.
    if (item && where == on_button) {
        expand(item, !(items_[item].state & TVIS_EXPANDED));
        return;
    }
    if (item && where == on_mark && is(TVS_CHECKBOXES)) {
        toggle_mark(item);
        return;
    }
    const bool meant = item && (where == on_label || where == on_picture || is(TVS_FULLROWSELECT));
    // Must be worked out before `choose_alone` below, after which the item would always seem to
    // have been chosen already.
    edits_next_ = had_focus && meant && item == chosen_ && where == on_label && !twice && is(TVS_EDITLABELS);
    pressed_ = meant ? item : 0;
    from_ = place;
    // Also set for a press beside the items, so that its release sends NM_CLICK too.
    holds_ = true;
    by_right_ = false;
    SetCapture(window());
    if (!gone() && meant && !twice) choose_alone(item, by::pointer);
    if (gone() || !twice) return;
    // A parent that answers other than 0 has dealt with the double click, and the item stays as it
    // is.
    if (!notify_parent(NM_DBLCLK) && !gone() && meant && items_.has(item))
        expand(item, !(items_[item].state & TVIS_EXPANDED));
}

void tree_view_control::press_right(draw::point place, bool twice) {
    if (!take_press()) return;
    if (twice) {
        notify_parent(NM_RDBLCLK);
        return;
    }
    // The item is remembered for dragging but not chosen.
    pressed_ = hit(place);
    from_ = place;
    holds_ = by_right_ = true;
}

void tree_view_control::move_pointer(draw::point place) {
    if (holds_ && pressed_ && is_far(place)) {
        // A drag is announced once for a press. With `holds_` lowered, the release sends no
        // NM_CLICK and starts no edit.
        holds_ = edits_next_ = false;
        // The parent gets the place of the press, not the one the pointer has reached by now.
        if (!is(TVS_DISABLEDRAGDROP) && items_.has(pressed_))
            tell(by_right_ ? TVN_BEGINRDRAGW : TVN_BEGINDRAGW, 0, 0, pressed_, from_);
        return;
    }
    const int before = std::exchange(hot_, hit(place));
    if (before == hot_) return;
    if (!is(TVS_NOTOOLTIPS)) {
        // A label that is cut off is shown whole in a tip.
        const draw::rectangle label = hot_ ? parts_of(hot_).label : draw::rectangle{};
        // In an area that ends at 200, a label from 150 to 260 is cut. For one that fits, the
        // empty text is offered instead.
        const bool cut = label.left < 0 || label.right > area().right;
        offer_tip(window(), seen()(label), cut ? items_[hot_].label : std::u16string());
    }
    if (!is(TVS_TRACKSELECT)) return;
    invalidate_item(items_.has(before) ? before : 0);
    invalidate_item(hot_);
}

void tree_view_control::release(draw::point) {
    // Taken before the capture is released, since ReleaseCapture sends WM_CAPTURECHANGED, which
    // lowers `holds_`.
    const bool held = std::exchange(holds_, false);
    if (GetCapture() == window()) ReleaseCapture();
    if (gone() || !held) return;
    edit_after_click();
    notify_parent(NM_CLICK);
}

int tree_view_control::moved_by(std::uintptr_t key) {
    // `count_shown` comes first because it makes the rows current. With nothing chosen the row is
    // -1, so Down leads to row 0, and Up is clamped to it.
    const int last = count_shown() - 1, row = chosen_ ? items_[chosen_].row : -1;
    const auto at = [&](int to) { return shown_[static_cast<std::size_t>(std::clamp(to, 0, last))]; };
    // Must come before any use of `at`, as clamping between 0 and -1 is undefined.
    if (last < 0) return 0;
    switch (key) {
        case VK_UP: return at(row - 1);
        case VK_DOWN: return at(row + 1);
        // One row less than fits, so that a row of the old view stays: 10 rows in view move by 9.
        // A very low window still moves by 1.
        case VK_PRIOR: return at(row - std::max(1, rows_in_view() - 1));
        case VK_NEXT: return at(row + std::max(1, rows_in_view() - 1));
        case VK_HOME: return at(0);
        case VK_END: return at(last);
        // During a search the key belongs to the typed text. On the first level the parent is 0,
        // so nothing moves.
        case VK_BACK: return chosen_ && !is_searching(window()) ? items_[chosen_].parent : 0;
        default: return 0;
    }
}

void tree_view_control::expand_all(int top) {
    // The next item is looked up after this one was opened, so children that the parent window
    // added on being asked are visited too. A refusal to open one item doesn't end the walk.
    for (int item = top; item && !gone() && items_.has(top); item = items_.next_in_walk(item, top)) {
        if (!items_[item].children.empty() || items_[item].tree_view::item::children) expand(item, true);
        if (gone() || !items_.has(item)) return;
    }
}

bool tree_view_control::open_by_key(std::uintptr_t key) {
    if (!chosen_) return false;
    const tree_items::node& own = items_[chosen_];
    const bool open = own.state & TVIS_EXPANDED && !own.children.empty();
    switch (key) {
        case VK_ADD: expand(chosen_, true); return true;
        case VK_SUBTRACT: expand(chosen_, false); return true;
        case VK_MULTIPLY: expand_all(chosen_); return true;
        // The first press closes an open item, the next goes to the item around it. The key counts
        // as used even when there is nothing to do.
        case VK_LEFT:
            if (open)
                expand(chosen_, false);
            else if (own.parent)
                choose_alone(own.parent, by::key);
            return true;
        case VK_RIGHT:
            if (open)
                choose_alone(own.children.front(), by::key);
            else if (!own.children.empty() || own.tree_view::item::children)
                expand(chosen_, true);
            return true;
        default: return false;
    }
}

bool tree_view_control::press_key(std::uintptr_t key) {
    NMTVKEYDOWN told{{nullptr, 0, TVN_KEYDOWN}, static_cast<std::uint16_t>(key), 0};
    // The parent hears of the key before the tree acts on it. Its answer isn't used, but it may
    // have destroyed the tree.
    notify_parent(told.hdr);
    if (gone()) return true;
    if (key == VK_RETURN) {
        notify_parent(NM_RETURN);
        return true;
    }
    const auto label_of = [this](std::size_t row) { return label_at(row); };
    // A blank can be part of a label that is being searched for; then no mark changes here.
    if (key == VK_SPACE && chosen_ && is(TVS_CHECKBOXES) &&
        !searches_blank(window(), items_[chosen_].label, static_cast<std::size_t>(count_shown()), label_of)) {
        end_search(window());
        toggle_mark(chosen_);
        return true;
    }
    if (key == VK_F1 + 1 && chosen_ && is(TVS_EDITLABELS)) {
        edit(chosen_);
        return true;
    }
    // Left and right are exchanged in a mirrored window, so that the keys follow what the user
    // sees.
    if (open_by_key(seen()(key))) return true;
    const int to = moved_by(key);
    if (to) choose_alone(to, by::key);
    // False lets the key go on to the usual handling.
    return to != 0;
}

void tree_view_control::type(char16_t letter) {
    if (!is_search(letter)) return;
    // Counting makes the rows current, which the row of the chosen item below depends on.
    const auto rows = static_cast<std::size_t>(count_shown());
    const std::int64_t row = row_of_letter(window(), letter, rows, chosen_ ? items_[chosen_].row : -1,
                                           [this](std::size_t at) { return label_at(at); });
    if (row >= 0) choose_alone(shown_[static_cast<std::size_t>(row)], by::key);
}

HWND tree_view_control::edit(int item) {
    if (!items_.has(item) || held_) return nullptr;
    // A test by `has` wouldn't do: the parent may remove the item and add another, which gets the
    // same number.
    const followed meant(items_.followed_numbers, item);
    end_label_edit(open_edit(), true);
    if (gone() || !meant) return nullptr;
    // A copy, because the parent gets a pointer to the text and may change the item while it reads
    // it.
    std::u16string label = items_[item].label;
    NMTVLABEL begins{{nullptr, 0, TVN_BEGINLABELEDITW}, item, label.c_str()};
    if (notify_parent(begins.hdr) || gone() || !meant) return nullptr;
    if (!show_item(item)) return nullptr;
    // Set before `edited_label` is called, which takes the place from this field.
    edited_ = item;
    return edit_label(
        window(), room_to_edit(edited_label(), label), label, its_look().font,
        [this, item](std::optional<std::u16string> typed) {
            if (!items_.has(item)) return;
            NMTVLABEL ends{{nullptr, 0, TVN_ENDLABELEDITW}, item, typed ? typed->c_str() : nullptr};
            // Unlike at the start of the edit, an answer other than 0 agrees here. Without it the
            // old label stays.
            const bool agreed = notify_parent(ends.hdr) != 0;
            if (gone() || !items_.has(item)) return;
            if (agreed && typed) {
                items_[item].label = *typed;
                // The new text must be measured again.
                items_[item].width = -1;
                items_changed();
            }
            invalidate_item(item);
        });
}

std::optional<std::intptr_t> tree_view_control::answer_input(std::uint32_t number, std::uintptr_t first,
                                                             std::intptr_t second) {
    const draw::point place = seen()(place_in(second));
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: press(place, number == WM_LBUTTONDBLCLK); return 0;
        case WM_MOUSEMOVE: move_pointer(place); return 0;
        case WM_LBUTTONUP: release(place); return 0;
        case WM_MOUSELEAVE:
            invalidate_item(std::exchange(hot_, 0));
            offer_tip(window(), {}, {});
            return 0;
        case WM_RBUTTONDOWN:
        case WM_RBUTTONDBLCLK: press_right(place, number == WM_RBUTTONDBLCLK); return 0;
        case WM_RBUTTONUP:
            holds_ = false;
            if (notify_parent(NM_RCLICK)) return 0;
            return std::nullopt;  // the usual answer opens the context menu
        // The capture went elsewhere, so a later release doesn't count as a click.
        case WM_CAPTURECHANGED: holds_ = false; return 0;
        case WM_TIMER:
            if (!has_waited(first)) return std::nullopt;
            // With nothing chosen this passes 0, which `edit` turns down.
            if (focused()) edit(chosen_);
            return 0;
        case WM_KEYDOWN:
            if (open_edit()) return show_item(edited_), 0;  // the user must see the label while typing
            if (press_key(first)) return 0;
            return std::nullopt;
        case WM_CHAR: type(static_cast<char16_t>(first)); return 0;
        case WM_HSCROLL:
        case WM_VSCROLL: {
            const bool down = number == WM_VSCROLL;
            // Down counts in rows, a step being 1; across counts in the units of the indent, which
            // is also the step. Without a result the view stays.
            if (const auto to = down ? scrolled(first, first_row_, 1, rows_in_view())
                                     : scrolled(first, across_, indent_, area().width()))
                down ? scroll_to(across_, *to) : scroll_to(*to, first_row_);
            return 0;
        }
        case WM_SETFOCUS:
        case WM_KILLFOCUS: return notify_focus(number, first, second);
        default: return std::nullopt;
    }
}

}  // namespace gui
