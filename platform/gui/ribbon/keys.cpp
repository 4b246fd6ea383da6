// Keys that choose the items of a bar: its tabs first, then those of a page. The focus stays where it is.
#include "gui/keys.h"

#include <algorithm>
#include <climits>

#include "gui/ribbon/barwindow.h"
#include "gui/ribbon/pagewindow.h"
#include "gui/ribbon/workingbar.h"
#include "gui/window/input.h"

namespace gui::ribbon {

namespace {

draw::point middle_of(const draw::rectangle& area) {
    return {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
}

// The text from which the key of an item is made.
std::u16string text_for_sign(const bar& of, int handle) {
    if (handle == minimise_part) return std::u16string(no_sign);
    const item* const which = of.items.find(handle);
    if (!which) return {};
    return (is_field(which->kind) ? which->label : which->text) + which->tip_title;
}

// Returns a place on the lower edge of a cell: below its middle or, in a long row, below its picture.
draw::point place_of_tip(const item_window& in, const cell& which, bool is_mirrored) {
    constexpr int beside_edge = 13;
    const draw::rectangle place = in.on_screen(which);
    const bool is_long = which.shape == shape::usual && place.width() > 3 * beside_edge;
    if (!is_long || control_of<bar_window>(in.window())) return {middle_of(place).x, place.bottom};
    return {is_mirrored ? place.right - beside_edge : place.left + beside_edge, place.bottom};
}

std::vector<key_tips::tip> tips_of(const bar& of, item_window& in) {
    const bool is_mirrored = style_of(of.window()).extended_style & WS_EX_LAYOUTRTL;
    std::vector<std::u16string> texts;
    std::vector<key_tips::tip> tips;
    for (const cell& each : in.cells()) {
        if (!in.can_act(each.handle)) continue;
        texts.push_back(text_for_sign(of, each.handle));
        tips.push_back({each.handle, {}, place_of_tip(in, each, is_mirrored)});
    }
    const std::vector<std::u16string> signs = signs_for(texts);
    for (std::size_t i = 0; i < tips.size(); ++i) tips[i].sign = signs[i];
    std::erase_if(tips, [](const key_tips::tip& each) { return each.sign.empty(); });
    return tips;
}

std::vector<int> that_can_act(item_window& in) {
    std::vector<int> all;
    for (const cell& each : in.cells())
        if (in.can_act(each.handle)) all.push_back(each.handle);
    return all;
}

bool is_plain(std::uintptr_t key) { return (key >= u'0' && key <= u'9') || (key >= u'A' && key <= u'Z'); }

char16_t letter_of(const input& pressed) {
    if (!pressed.text.empty()) return pressed.text[0];
    return is_plain(pressed.key) ? static_cast<char16_t>(pressed.key) : u'\0';
}

// Alt+Down opens menus, lists and pages, and presses nothing.
bool opens(const item* which) {
    constexpr kind plain[] = {kind::tab_button, kind::large_button, kind::small_button, kind::check_box};
    return !which || !which->menu.empty() || !std::ranges::count(plain, which->kind);
}

bar_window* find_bar(HWND around) {
    for (HWND child = GetWindow(around, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        if (!IsWindowVisible(child) || !IsWindowEnabled(child)) continue;
        if (auto* const found = control_of<bar_window>(child); found && found->its_bar()) return found;
        if (bar_window* const inside = find_bar(child)) return inside;
    }
    return nullptr;
}

}  // namespace

item_window* working_bar::with_keys() const { return control_of<item_window>(keys_in_); }

void working_bar::begin_keys(HWND in, bool with_tips, int marked) {
    const auto alive = shared_from_this();
    if (item_window* const before = keys_in_ != in ? with_keys() : nullptr) before->mark(0);
    tips_.hide();
    keys_in_ = in;
    item_window* const now = with_keys();
    if (!now || over_) return end_keys();
    if (with_tips) tips_.show(in, tips_of(*bar_, *now));
    mine().told_reader = false;
    if (marked) now->mark(marked);
}

void working_bar::end_keys() {
    const auto alive = shared_from_this();
    tips_.hide();
    item_window* const before = with_keys();
    keys_in_ = nullptr;
    if (before) before->mark(0);
}

void working_bar::cells_changed(HWND in) {
    if (item_window* const shown = in == keys_in_ && tips_.shows() ? with_keys() : nullptr)
        tips_.show(in, tips_of(*bar_, *shown));
}

void working_bar::press_key(const input& what) {
    item_window* const in = with_keys();
    if (!in) return close();
    const bool is_mirrored = style_of(bar_->window()).extended_style & WS_EX_LAYOUTRTL;
    const bool alt = what.modifiers & modifier_alt;
    switch (what.key) {
        case VK_MENU: return;
        case VK_F10:
        case VK_F1 + 5: return close();
        case VK_ESCAPE: return step_back();
        case VK_LEFT: return go_across(is_mirrored ? 1 : -1);
        case VK_RIGHT: return go_across(is_mirrored ? -1 : 1);
        case VK_TAB: return go_on(what.modifiers & MK_SHIFT ? -1 : 1);
        case VK_HOME: return go_across(INT_MIN);
        case VK_END: return go_across(INT_MAX);
        case VK_UP: return go_down(-1);
        case VK_DOWN:
            if (!alt) return go_down(1);
            return opens(bar_->items.find(in->marked())) ? act(in->marked(), true) : void();
        case VK_RETURN:
        case VK_SPACE: return act(in->marked(), false);
        default: return press_letter(what);
    }
}

// Keys of shortcuts, and letters with Alt that no tip has, are for the window.
bool working_bar::is_for_window(const input& what) const {
    const bool alt = what.modifiers & modifier_alt, control = what.modifiers & MK_CONTROL;
    if (alt == control || what.key == VK_MENU || what.key == VK_CONTROL) return false;
    const bool is_letter = is_plain(what.key) || letter_of(what);
    return control || (what.key >= VK_F1 && what.key <= VK_F24 && what.key != VK_F10) ||
           (is_letter && !tips_.has(letter_of(what)) && !tips_.has(static_cast<char16_t>(what.key)));
}

void working_bar::press_letter(const input& what) {
    const char16_t letter = letter_of(what);
    if (letter && !tips_.shows()) return type_into_marked(what);
    // On a keyboard without Latin letters the key counts, too.
    if (letter && !take_letter(letter) && is_plain(what.key) && !over_)
        take_letter(static_cast<char16_t>(what.key));
}

// A field that is marked gets what is typed.
void working_bar::type_into_marked(const input& what) {
    const item_window* const in = with_keys();
    const item* const which = in ? bar_->items.find(in->marked()) : nullptr;
    if (!which || !is_field(which->kind)) return;
    const auto alive = shared_from_this();
    act(which->handle, false);
    if (page_with_focus())
        win::this_thread().queue.return_input(std::make_shared<waiting_input>(input(what)));
}

bool working_bar::take_letter(char16_t letter) {
    const std::optional<int> found = tips_.type(letter);
    if (found.value_or(0)) act(*found, false);
    return found.has_value();
}

// Goes back from an opened page to its opener, from a page to the tabs, or from these to the user's window.
void working_bar::step_back() {
    const bool had_tips = tips_.shows();
    if (keys_in_ == bar_->window()) return close();
    HWND back = bar_->window();
    int opener = bar_->items.active();
    if (const auto level = std::ranges::find(pages_, keys_in_, &opened::window); level != pages_.end()) {
        back = level->from;
        opener = level->opener;
        close_beyond(static_cast<std::size_t>(level - pages_.begin()));
    }
    begin_keys(back, had_tips, opener);
}

// Goes from the tabs through the items of their page, and back.
void working_bar::go_on(int step) {
    auto* const shown = control_of<bar_window>(bar_->window());
    auto* const page = shown ? control_of<item_window>(shown->page()) : nullptr;
    const std::vector<int> all =
        page && IsWindowVisible(page->window()) ? that_can_act(*page) : std::vector<int>();
    if (all.empty() || (keys_in_ != shown->window() && keys_in_ != page->window())) return go_across(step);
    if (keys_in_ == shown->window())
        begin_keys(page->window(), false, step > 0 ? all.front() : all.back());
    else if (page->marked() == (step > 0 ? all.back() : all.front()))
        begin_keys(shown->window(), false, bar_->items.active());
    else
        go_across(step);
}

// Marks the next item that can act, in the order of reading.
void working_bar::go_across(int step) {
    item_window* const shown = with_keys();
    if (!shown) return;
    item_window& in = *shown;
    tips_.hide();
    const std::vector<int> all = that_can_act(in);
    if (all.empty()) return;
    const auto count = static_cast<std::int64_t>(all.size());
    const auto found = std::ranges::find(all, in.marked());
    const std::int64_t now = found == all.end() ? (step > 0 ? -1 : count) : found - all.begin();
    const bool is_far = step == INT_MIN || step == INT_MAX;
    const std::int64_t next =
        is_far ? std::clamp<std::int64_t>(now + step, 0, count - 1) : (now + step + count) % count;
    in.mark(all[static_cast<std::size_t>(next)]);
}

// Marks the nearest item below or above; goes from the tabs to the page, and back.
void working_bar::go_down(int step) {
    item_window& in = *with_keys();
    tips_.hide();
    const cell* const from = in.cell_of(in.marked());
    const draw::rectangle now = from ? from->place : draw::rectangle();
    int nearest = 0, least = INT_MAX;
    for (const cell& each : in.cells()) {
        const int way = step > 0 ? each.place.top - now.bottom : now.top - each.place.bottom;
        const int across = std::abs(each.place.left - now.left);
        if (!in.can_act(each.handle) || way < 0 || way * 4 + across >= least) continue;
        least = way * 4 + across;
        nearest = each.handle;
    }
    if (nearest) return in.mark(nearest);
    auto* const shown = control_of<bar_window>(bar_->window());
    if (!shown) return;
    if (step > 0 && &in == shown && IsWindowVisible(shown->page())) {
        begin_keys(shown->page(), false);
        go_across(1);
    } else if (step < 0 && keys_in_ == shown->page()) {
        begin_keys(shown->window(), false, bar_->items.active());
    }
}

// Acts on an item. Keys go on in what it opens, or in the page of a tab; else the work with the bar ends.
void working_bar::act(int handle, bool on_arrow) {
    const auto alive = shared_from_this();
    const bool had_tips = tips_.shows(), is_tab = bar_->items.find(handle, kind::category);
    const HWND acts_in = keys_in_;
    const std::size_t pages = pages_.size();
    tips_.hide();
    if (item_window* const in = with_keys()) in->mark(handle);
    if (item_window* const in = with_keys()) keep_control(acts_in, [&] { in->act(handle, on_arrow, true); });
    if (over_ || keys_in_ != acts_in) return;
    if (page_with_focus()) return end_keys();
    auto* const shown = control_of<bar_window>(bar_->window());
    if (is_tab && shown) shown->refresh();
    const HWND page = pages_.size() > pages ? pages_.back().window
                      : is_tab && shown     ? shown->page()
                                            : nullptr;
    if (!page) return;
    begin_keys(page, had_tips);
    if (!had_tips) go_across(1);
}

}  // namespace gui::ribbon

namespace gui {

bool give_key_to_ribbon(HWND window, std::uintptr_t key, char16_t letter) {
    using namespace ribbon;
    bar_window* const found = find_bar(top_of(window));
    if (!found) return false;
    const auto bar = found->its_bar();
    if (key == VK_F1) {
        bar->minimize(!bar->minimized());
        return true;
    }
    if (letter && !key_tips::has_letter(tips_of(*bar, *found), letter)) return false;
    ReleaseCapture();  // an open list may hold the pointer
    // When the user was in a field of a bar, leaving it ends the work with that bar.
    if (const auto before = working_bar::current()) before->leave_field();
    const auto working = working_bar::begin(bar);
    working->begin_keys(bar->window(), true, letter ? 0 : bar->items.active());
    if (letter) working->take_letter(letter);
    return true;
}

}  // namespace gui
