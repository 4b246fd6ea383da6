/*
 * Runs the work with a bar while its pages are open, a field of a page has the focus or keys
 * choose its items. The pages form a stack in which each entry knows the window and the item that
 * opened it, and they close from the last one down. lets_pass() and wants() judge input, and
 * take() acts on it by closing pages, finishing a field or passing keys on. Closing can run
 * scripts, which may come back here; so methods hold a pointer to this object while they work and
 * look at its state again afterwards.
 */
#include "gui/ribbon/workingbar.h"

#include "gui/controls/dropped.h"
#include "gui/keys.h"
#include "gui/ribbon/barwindow.h"
#include "gui/ribbon/pagewindow.h"

namespace gui::ribbon {

std::shared_ptr<working_bar> working_bar::current() {
    // Searches down from the top, since another taker may lie above the working bar.
    for (auto taker = mine().taker; taker; taker = taker->below())
        if (auto found = std::dynamic_pointer_cast<working_bar>(taker)) return found;
    return nullptr;
}

std::shared_ptr<working_bar> working_bar::begin(const std::shared_ptr<bar>& with) {
    // The same bar keeps its work and open pages. For another one the loop below first closes each
    // taker, which ends only because close() takes it off the top.
    if (const auto now = current(); now && now->bar_ == with) return now;
    while (const auto before = mine().taker) before->close();
    const std::shared_ptr<working_bar> made(new working_bar(with));
    mine().taker = made;
    return made;
}

void working_bar::close_pages() {
    const auto now = current();
    if (!now) return;
    // The keys have to end first, because end_when_idle(), which close_to() calls, keeps the
    // object while keys_in_ is set.
    now->end_keys();
    now->close_to(0);
}

HWND working_bar::window() const {
    // The window where keys choose comes first, then a field with the focus, then the last page
    // and at last the bar.
    if (keys_in_) return keys_in_;
    return page_with_focus() ? GetFocus() : pages_.empty() ? bar_->window() : pages_.back().window;
}

// The page with the field that has the focus; null when no field of this bar has it.
page_window* working_bar::page_with_focus() const {
    // Climbs from the focus to the nearest page, since the focus may be in a child of the field.
    // That page decides: if it belongs to another bar, the result is null.
    for (HWND around = GetFocus(); around; around = GetParent(around))
        if (auto* const page = control_of<page_window>(around))
            return page->its_bar() == bar_ && page->field_with_focus() ? page : nullptr;
    return nullptr;
}

void working_bar::open_page(item_window& from, const cell& opener, page_content what) {
    const auto alive = shared_from_this();
    // The handle is kept because closing pages may destroy the window behind `from`; the check
    // below uses only the handle until it is known to be alive.
    const HWND opened_from = from.window();
    const auto level = std::ranges::find(pages_, opened_from, &opened::window);
    // Keeps the pages up to the one with the opener: from the first page 1 stays, from the bar
    // itself, which isn't in the list, 0.
    close_beyond(level == pages_.end() ? 0 : static_cast<std::size_t>(level - pages_.begin()) + 1);
    // Closing may have run scripts that ended this work or destroyed the window of the opener.
    if (over_ || !control_of<item_window>(opened_from)) return;
    const bool is_mirrored = style_of(bar_->window()).extended_style & WS_EX_LAYOUTRTL;
    const HWND made = CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST | (is_mirrored ? WS_EX_LAYOUTRTL : 0),
                                      u"ribbonpage", u"", WS_POPUP | WS_BORDER, 0, 0, 0, 0,
                                      top_of(bar_->window()), nullptr, nullptr, nullptr);
    auto* const page = control_of<page_window>(made);
    if (!page) return;
    // The window starts without a size. Only after show() has given the page its content can its
    // wanted size be asked for.
    pages_.push_back({made, from.window(), opener.handle, what});
    set_look(made, look_of(bar_->window()));
    const draw::rectangle below = opener_place(pages_.back());
    page->show(bar_, what);
    // The border takes 1 on each side. A page of a category under a row 800 wide gets 798 for its
    // content, and with the edges added below it is as wide as the row again.
    const int edges = 2, width = what.category ? below.width() - edges : page->wanted_width();
    const draw::rectangle place =
        dropped_place(below, {width + edges, page->wanted_height() + edges}, is_mirrored);
    SetWindowPos(made, HWND_TOPMOST, place.left, place.top, place.width(), place.height(),
                 SWP_NOACTIVATE | SWP_SHOWWINDOW);
    if (const top_part* const top = top_part_of(made); top && top->shown) top->shown->grab_pointer(true);
    from.look_again();
    if (what.category) bar_->tell_page(true);
}

// Where the item lies that has opened the page. For the page of a category that is the whole row of tabs.
draw::rectangle working_bar::opener_place(const opened& page) const {
    auto* const from = control_of<item_window>(page.from);
    const cell* const its_cell = from ? from->cell_of(page.opener) : nullptr;
    // An opener that has gone gives an empty place.
    if (!its_cell) return {};
    const draw::rectangle place = from->on_screen(*its_cell);
    if (!bar_->items.find(page.opener, kind::category)) return place;
    const draw::rectangle whole = inner_on_screen(page.from);
    return {whole.left, place.top, whole.right, place.bottom};
}

bool working_bar::has_open(int opener) const {
    return std::ranges::count(pages_, opener, &opened::opener) != 0;
}

void working_bar::close_beyond(std::size_t count) {
    const auto alive = shared_from_this();
    while (pages_.size() > count) {
        // The entry is copied and taken off before anything is called, so code that comes back
        // here finds a list without the closing page. The loop reads the size anew each time for
        // the same reason.
        const opened last = pages_.back();
        pages_.pop_back();
        if (keys_in_ == last.window) end_keys();
        const bool shows_category = bar_->items.find(last.opener, kind::category);
        // The focus has to leave before the window is destroyed, while it is still known to lie in
        // there.
        if (lies_in(last.window, GetFocus())) give_back_focus();
        DestroyWindow(last.window);
        if (auto* const from = control_of<item_window>(last.from)) from->look_again();
        // Comes last, when the page has gone and the list is right, as scripts hear of it here.
        if (shows_category) bar_->tell_page(false);
    }
}

void working_bar::close_to(std::size_t count) {
    const auto alive = shared_from_this();
    close_beyond(count);
    end_when_idle();
}

void working_bar::close_page(HWND window) {
    // A page that has already closed isn't found, and nothing happens.
    const auto level = std::ranges::find(pages_, window, &opened::window);
    if (level != pages_.end()) close_to(static_cast<std::size_t>(level - pages_.begin()));
}

void working_bar::end_when_idle() {
    // The work is over only when no page, no choosing by keys and no field is left. If another
    // taker lies on top, this one stays.
    if (pages_.empty() && !keys_in_ && !page_with_focus() && mine().taker.get() == this) mine().taker.reset();
}

void working_bar::leave_field() {
    const auto alive = shared_from_this();
    if (page_window* const page = page_with_focus())
        keep_control(page->window(), [&] { page->finish_field(page->field_with_focus(), true); });
    // Asked anew, since finishing the field may have moved the focus or closed the page.
    if (page_with_focus()) give_back_focus();
}

void working_bar::give_back_focus() const {
    if (auto* const shown = control_of<bar_window>(bar_->window())) shown->give_back_focus();
}

void working_bar::end(bool leaves_field) {
    const auto alive = shared_from_this();
    // Closing pages below can lead back here; the second call returns at once. over_ also keeps
    // open_page() from adding pages meanwhile.
    if (std::exchange(over_, true)) return;
    // Taken off before the pages close, so that current() no longer finds this object during that.
    // Only `alive` may hold it from here on.
    if (mine().taker == alive) mine().taker.reset();
    end_keys();
    if (leaves_field) leave_field();
    close_beyond(0);
    look_under_pointer_again();
}

void working_bar::close() { end(true); }

// Leaves the focus in a field, since the user may come back.
void working_bar::leave() { end(false); }

int working_bar::level_at(draw::point on_screen) const {
    // Goes from the last page down, because a later page may cover an earlier one.
    for (std::size_t level = pages_.size(); level--;)
        if (outer_on_screen(pages_[level].window).contains(on_screen)) return static_cast<int>(level);
    return -1;
}

// Lets the pointer through to the windows, and letters to a field. A press on a page closes those above it.
bool working_bar::lets_pass(const input& what) {
    end_when_idle();
    const bool is_tab = what.kind == input_kind::key_down && what.key == VK_TAB;
    // Something else may hold the pointer, such as the open list of a field, where Tab takes the row and goes
    // on.
    if ((GetCapture() && !is_tab) || mine().taker.get() != this) return true;
    switch (what.kind) {
        case input_kind::button_down: {
            if (keys_in_) return false;
            if (page_window* const page = page_with_focus()) {
                const HWND field = page->field_of(page->field_with_focus());
                if (outer_on_screen(field).contains(what.on_screen)) return true;
            }
            // Another control takes the focus by itself.
            if (pages_.empty() && !outer_on_screen(bar_->window()).contains(what.on_screen)) return true;
            const int level = level_at(what.on_screen);
            if (level < 0 || wants(what)) return false;
            // Closing a page tells scripts, so it waits until the press has been taken.
            const std::size_t next = static_cast<std::size_t>(level) + 1;
            // The call carries the window and not the level or this object, as both may have
            // changed by the time it runs.
            if (next < pages_.size())
                post_call(bar_->window(), [above = pages_[next].window] {
                    if (const auto now = current()) now->close_page(above);
                });
            return true;
        }
        case input_kind::key_down:
        case input_kind::key_up:
            // A field gets all keys but Enter, Escape and Tab, which finish it in take(). Tab with
            // Ctrl still goes to the field.
            return !keys_in_ && page_with_focus() && what.key != VK_RETURN && what.key != VK_ESCAPE &&
                   (what.key != VK_TAB || what.modifiers & MK_CONTROL);
        default: return true;
    }
}

// Whether input is for the bar. A press on what has opened a page closes that page.
bool working_bar::wants(const input& what) const {
    if (what.kind == input_kind::key_down && keys_in_) return !is_for_window(what);
    if (what.kind != input_kind::button_down) return true;
    // Openers that are categories are left out: their place is the whole row of tabs, so they
    // would claim a press on any other tab, too.
    return std::ranges::any_of(pages_, [&](const opened& each) {
        const auto* const from = control_of<item_window>(each.from);
        return from && opener_place(each).contains(what.on_screen) &&
               !bar_->items.find(each.opener, kind::category);
    });
}

void working_bar::take(const input& what) {
    const auto alive = shared_from_this();
    // Goes from the first page up, so a press on an opener closes its page and all above it.
    if (what.kind == input_kind::button_down)
        for (std::size_t level = 0; level < pages_.size(); ++level)
            if (opener_place(pages_[level]).contains(what.on_screen)) return close_to(level);
    // The menu key ends the work with the bar when it was pressed alone.
    if (what.kind == input_kind::key_up && what.key == VK_MENU && std::exchange(menu_key_, false))
        return close();
    if (what.kind != input_kind::key_down) return;
    // Set anew at each key that is pressed, so another key between pressing and releasing the menu
    // key clears it, as do Shift and Ctrl.
    menu_key_ = what.key == VK_MENU && !(what.modifiers & (MK_SHIFT | MK_CONTROL));
    if (keys_in_) return press_key(what);
    if (page_window* const with_field = page_with_focus()) {
        const int field = with_field->field_with_focus();
        const HWND focus = GetFocus();
        keep_control(with_field->window(), [&] {
            // Escape finishes the field with false, other keys with true.
            with_field->finish_field(field, what.key != VK_ESCAPE);
            // Tab goes on to the field beside only if finishing has neither moved the focus nor
            // removed the page.
            if (what.key != VK_TAB || GetFocus() != focus || with_field->gone()) return;
            if (const int next = with_field->field_beside(field, what.modifiers & MK_SHIFT))
                with_field->enter_field(next);
        });
        // If Tab has entered another field, the pages stay. If the focus hasn't moved, the key
        // ends the work: the focus goes back and all pages close.
        if (GetFocus() != focus || !page_with_focus()) return;
        give_back_focus();
        close_to(0);
    } else if (what.key == VK_ESCAPE && !pages_.empty()) {
        // Escape closes one level at a time: of three pages two stay.
        close_to(pages_.size() - 1);
    } else if (auto* const page = pages_.empty() ? nullptr : control_of<item_window>(pages_.back().window)) {
        // The first key over an open page starts the choice by keys and then counts as its first
        // key, so it isn't lost.
        begin_keys(page->window(), false);
        press_key(what);
    }
}

}  // namespace gui::ribbon
