#include "gui/menus/openmenus.h"

#include <algorithm>

#include "gui/controls/writtentext.h"
#include "gui/keys.h"
#include "gui/menus/menuwindows.h"
#include "gui/window/input.h"

namespace gui {

namespace {

constexpr std::uint32_t hover_time = 200, scroll_time = 40;
constexpr int scroll_step = 22;

const menu_item* item_in(const menu& in, int place) {
    return place >= 0 && place < static_cast<int>(in.items().size())
               ? &in.items()[static_cast<std::size_t>(place)]
               : nullptr;
}

// Returns the name of the item that has opened a menu, for screen readers.
std::u16string name_in(const menu& around, const std::shared_ptr<menu>& opened) {
    const auto opener = std::ranges::find(around.items(), opened, &menu_item::below);
    std::u16string name = opener == around.items().end() ? u"" : std::u16string(text_of(*opener).name);
    std::erase(name, u'&');
    return name;
}

// Presses beside this program's windows must close the menu, too.
void grab_pointer(HWND menu_window, bool grab) {
    const top_part* const top = top_part_of(menu_window);
    if (top && top->shown) top->shown->grab_pointer(grab);
}

}  // namespace

std::shared_ptr<open_menus> open_menus::start(HWND owner) {
    while (mine().taker && !mine().taker->stays_below_menus()) mine().taker->close();
    if (!is_mine(owner)) return nullptr;
    ReleaseCapture();
    const HWND under_pointer = mine().pointer_top;
    leave_pointer();
    mine().pointer_top = under_pointer;
    if (!IsWindow(owner)) return nullptr;
    std::shared_ptr<open_menus> made(new open_menus(owner));
    made->below_ = std::exchange(mine().taker, made);
    mine().menu_key = 0;
    return made;
}

void open_menus::begin_in_bar(HWND owner, const std::shared_ptr<menu_bar>& bar, int item, by how) {
    const auto made = start(owner);
    if (!made) return;
    made->bar_ = bar;
    if (made->tell(WM_INITMENU, bar->shown()->number(), 0))
        made->go_to(item, how != by::bar_key, how == by::key);
}

std::shared_ptr<open_menus> open_menus::begin(HWND owner, const std::shared_ptr<menu>& shown,
                                              const menu_anchor& anchor, bool by_key) {
    const auto made = start(owner);
    if (!made) return nullptr;
    if (anchor.how == menu_anchor::kind::below) made->opener_ = anchor.area;
    if (made->open(shown, 0, anchor)) {
        if (by_key) made->move(0, 1);
        return made;
    }
    made->close();
    return nullptr;
}

void open_menus::lost(HWND menu_window) {
    if (std::ranges::count(levels_, menu_window)) close();
}

void open_menus::press(HWND menu_window, int item) {
    const auto found = std::ranges::find(levels_, menu_window);
    if (found == levels_.end()) return;
    const int number = static_cast<int>(found - levels_.begin());
    const auto shown = level(number)->shown();
    choose(number, item, false);
    if (!over_) open_from(number, item, true);
    if (!over_) take_item(*shown, item);
}

open_menu* open_menus::level(int number) const {
    return number >= 0 && number <= deepest()
               ? control_of<open_menu>(levels_[static_cast<std::size_t>(number)])
               : nullptr;
}

// False when everything has been closed meanwhile.
bool open_menus::tell(std::uint32_t message, WPARAM first, LPARAM second) {
    SendMessageW(owner_, message, first, second);
    if (!over_ && !IsWindow(owner_)) close();
    return !over_;
}

void open_menus::tell_chosen(const menu& in, int item, bool by_pointer) {
    const menu_item* const chosen = item_in(in, item);
    if (!chosen) return;
    const std::uint32_t what =
        chosen->below ? static_cast<std::uint32_t>(in.position_of(item)) & 0xFFFF : chosen->command;
    const std::uint32_t flags = MF_HILITE | (chosen->below ? MF_POPUP : 0) |
                                (chosen->enabled ? 0 : MF_GRAYED) | (chosen->checked ? MF_CHECKED : 0) |
                                (by_pointer ? MF_MOUSESELECT : 0);
    tell(WM_MENUSELECT, flags << 16 | what, in.number());
}

bool open_menus::open(const std::shared_ptr<menu>& shown, int position, const menu_anchor& anchor) {
    const std::size_t before = levels_.size();
    if (!tell(WM_INITMENUPOPUP, shown->number(), position) || levels_.size() != before) return false;
    shown->fill();
    const open_menu* const last = level(deepest());
    const auto around = last ? last->shown() : bar_ ? bar_->shown() : nullptr;
    const std::u16string name = around ? name_in(*around, shown) : u"";
    const HWND window = CreateWindowExW(WS_EX_NOACTIVATE | WS_EX_TOPMOST, u"openmenu", name.c_str(), WS_POPUP,
                                        0, 0, 0, 0, top_of(owner_), nullptr, nullptr, nullptr);
    auto* const made = control_of<open_menu>(window);
    if (!made) return false;
    levels_.push_back(window);
    made->show(shown, anchor, weak_from_this());
    const top_part* const top = top_part_of(window);
    if (!before) grab_pointer(window, true);
    return !over_ && top && top->shown;
}

void open_menus::close_beyond(int last) {
    while (deepest() > last) {
        const HWND window = levels_.back();
        levels_.pop_back();
        DestroyWindow(window);
    }
}

void open_menus::close() {
    const auto alive = shared_from_this();
    if (std::exchange(over_, true)) return;
    if (mine().taker == alive) mine().taker = std::move(below_);
    stop_timer();
    close_beyond(-1);
    if (bar_) bar_->mark(-1);
    if (IsWindow(owner_)) SendMessageW(owner_, WM_MENUSELECT, 0xFFFF'0000u, 0);
    look_under_pointer_again();
}

void open_menus::take_item(const menu& in, int item) {
    const menu_item* const chosen = item_in(in, item);
    if (!chosen || !chosen->enabled || chosen->separator || chosen->below) return;
    const std::uint16_t command = chosen->command;
    close();
    PostMessageW(owner_, WM_COMMAND, command, 0);
}

void open_menus::choose(int number, int item, bool by_pointer) {
    open_menu* const in = level(number);
    if (!in || in->current() == item) return;
    in->set_current(item);
    const auto shown = in->shown();
    tell_chosen(*shown, item, by_pointer);
}

// Opens the menu of an item beside it.
void open_menus::open_from(int number, int item, bool by_key) {
    open_menu* const in = level(number);
    const menu_item* const opens = in ? item_in(*in->shown(), item) : nullptr;
    if (!opens || !opens->below || !opens->enabled) return;
    const auto below = opens->below;
    if (const open_menu* const next = level(number + 1); !next || next->shown() != below) {
        close_beyond(number);
        const menu_anchor anchor{menu_anchor::kind::beside, in->area_of(item), {}, in->mirrored()};
        if (!open(below, in->shown()->position_of(item), anchor)) return;
    }
    if (by_key) move(0, 1);
}

void open_menus::go_to(int bar_item, bool opens, bool by_key) {
    close_beyond(-1);
    const auto shown = bar_->shown();
    if (bar_item_ != bar_item) {
        bar_item_ = bar_item;
        bar_->mark(bar_item);
        tell_chosen(*shown, bar_item, !by_key);
    }
    const menu_item* const item = over_ || !opens ? nullptr : item_in(*shown, bar_item);
    if (!item || !item->enabled) return;
    if (!item->below) {
        if (by_key) take_item(*shown, bar_item);
        return;
    }
    const draw::rectangle place = bar_->area_of(bar_item).moved(frame_bar_area(owner_).corner());
    const menu_anchor anchor{menu_anchor::kind::below, place, {}, has_mirrored_menus(owner_)};
    const auto below = item->below;
    if (open(below, shown->position_of(bar_item), anchor) && by_key) move(0, 1);
}

open_menus::spot open_menus::at(draw::point on_screen) const {
    for (int number = deepest(); number >= 0; --number)
        if (open_menu* const in = level(number);
            in && outer_on_screen(levels_[static_cast<std::size_t>(number)]).contains(on_screen))
            return {number, in->item_at(on_screen)};
    const draw::rectangle bar = bar_ ? frame_bar_area(owner_) : draw::rectangle{};
    if (bar.contains(on_screen))
        if (const int item = bar_->item_at(on_screen - bar.corner()); item >= 0) return {in_bar, item};
    return {};
}

bool open_menus::wants(const input& what) const {
    if (!IsWindow(owner_)) return false;
    return what.kind != input_kind::button_down || at(what.on_screen).level != nowhere ||
           opener_.contains(what.on_screen);
}

void open_menus::take(const input& what) {
    const auto alive = shared_from_this();
    switch (what.kind) {
        case input_kind::button_down: return press(what.on_screen);
        case input_kind::button_up: return release(what.on_screen);
        case input_kind::key_down: return press_key(what);
        case input_kind::key_up: return;
        case input_kind::wheel:
            if (open_menu* const in = level(at(what.on_screen).level))
                in->scroll(what.wheel > 0 ? -3 * scroll_step : 3 * scroll_step);
            return;
        default: return point_at(what.on_screen);
    }
}

void open_menus::point_at(draw::point on_screen) {
    if (!pointer_.moves_to(on_screen)) return;
    const spot over = at(on_screen);
    if (over.level == in_bar) {
        if (over.item != bar_item_) go_to(over.item, !levels_.empty(), false);
        return;
    }
    // The pointer's way to an open menu leads over other items: those that have opened it stay marked.
    for (int number = 0; number < over.level; ++number) {
        const open_menu *const in = level(number), *const next = level(number + 1);
        if (!in || !next) return;
        const auto& items = in->shown()->items();
        const auto opener = std::ranges::find(items, next->shown(), &menu_item::below);
        if (opener != items.end()) choose(number, static_cast<int>(opener - items.begin()), true);
    }
    if (over.level == nowhere) {
        choose(deepest(), -1, true);
        return stop_timer();
    }
    const open_menu* const in = level(over.level);
    if (!in || (over.item == in->current() && over.item >= 0)) return;
    choose(over.level, over.item, true);
    if (!over_) wait_and_settle();
}

void open_menus::wait_and_settle() {
    stop_timer();
    open_menu* const in = level(at(pointer_.place()).level);
    const bool scrolls = in && in->arrow_at(pointer_.place());
    timer_ = SetTimer(nullptr, 0, scrolls ? scroll_time : hover_time,
                      [](HWND, std::uint32_t, std::uintptr_t, std::uint32_t) {
                          if (const auto open = std::dynamic_pointer_cast<open_menus>(mine().taker))
                              open->settle();
                      });
}

void open_menus::stop_timer() {
    if (timer_) KillTimer(nullptr, std::exchange(timer_, 0));
}

// The pointer has stayed on an item: its menu opens, and those of others close.
void open_menus::settle() {
    stop_timer();
    const spot over = at(pointer_.place());
    open_menu* const in = level(over.level);
    if (!in) return;
    if (const int way = in->arrow_at(pointer_.place())) {
        in->scroll(way * scroll_step);
        return wait_and_settle();
    }
    const menu_item* const item = item_in(*in->shown(), over.item);
    if (item && item->below && item->enabled)
        open_from(over.level, over.item, false);
    else
        close_beyond(over.level);
}

void open_menus::press(draw::point on_screen) {
    const spot over = at(on_screen);
    pointer_.press(on_screen);
    if (over.level == nowhere) return close();
    if (over.level == in_bar) {
        if (over.item == bar_item_ && !levels_.empty()) return close();
        return go_to(over.item, true, false);
    }
    choose(over.level, over.item, true);
    if (over_) return;
    stop_timer();
    open_from(over.level, over.item, false);
}

void open_menus::release(draw::point on_screen) {
    const spot over = at(on_screen);
    if (over.level == in_bar) {
        const auto shown = bar_->shown();
        if (over.item == bar_item_ && levels_.empty()) take_item(*shown, over.item);
    } else if (open_menu* const in = pointer_.has_moved() ? level(over.level) : nullptr) {
        const auto shown = in->shown();
        take_item(*shown, over.item);
    }
}

// Goes to the next item of the deepest menu.
void open_menus::move(int from, int step) {
    if (const open_menu* const in = level(deepest()))
        choose(deepest(), next_item(*in->shown(), from, step), false);
}

// Goes to the menu beside, or to the next one of the bar.
void open_menus::go_across(int step) {
    const open_menu* const in = level(deepest());
    if (in && step > 0) {
        const menu_item* const item = item_in(*in->shown(), in->current());
        if (item && item->below && item->enabled) return open_from(deepest(), in->current(), true);
    }
    if (deepest() > 0 && step < 0) return close_beyond(deepest() - 1);
    if (!bar_) return;
    const auto shown = bar_->shown();
    const int next = next_item(*shown, bar_item_ + step, step);
    const menu_item* const item = item_in(*shown, next);
    const bool opens = in && item && item->below;
    if (next != bar_item_ && item) go_to(next, opens, opens);
}

// The steps that a key goes in a grid, from left to right and from row to row.
static int steps_in_grid(std::uint32_t key, int columns, bool mirrored) {
    switch (key) {
        case VK_LEFT: return mirrored ? 1 : -1;
        case VK_RIGHT: return mirrored ? -1 : 1;
        case VK_UP: return -columns;
        case VK_DOWN: return columns;
        default: return 0;
    }
}

void open_menus::press_key(const input& what) {
    stop_timer();
    open_menu* const in = level(deepest());
    const int current = in ? in->current() : -1;
    const bool mirrored = has_mirrored_menus(owner_);
    if (const int steps = in && in->columns() ? steps_in_grid(what.key, in->columns(), mirrored) : 0)
        return choose(deepest(), in->item_beside(steps), false);
    switch (what.key) {
        case VK_MENU:
        case VK_F10: return close();
        case VK_ESCAPE:
            if (deepest() < (bar_ ? 0 : 1)) return close();
            return close_beyond(deepest() - 1);
        case VK_LEFT: return go_across(mirrored ? 1 : -1);
        case VK_RIGHT: return go_across(mirrored ? -1 : 1);
        case VK_DOWN:
        case VK_UP:
            if (!in) return go_to(bar_item_, true, true);
            return what.key == VK_DOWN ? move(current + 1, 1) : move(current < 0 ? -1 : current - 1, -1);
        case VK_HOME: return move(0, 1);
        case VK_END: return move(-1, -1);
        case VK_RETURN: {
            if (!in) return go_to(bar_item_, true, true);
            const auto shown = in->shown();
            open_from(deepest(), current, true);
            if (!over_) take_item(*shown, current);
            return;
        }
        case VK_F1: return ask_for_help();
        default: return press_letter(what);
    }
}

void open_menus::ask_for_help() {
    const open_menu* const in = level(deepest());
    const auto shown = in ? in->shown() : bar_ ? bar_->shown() : nullptr;
    const menu_item* const item = shown ? item_in(*shown, in ? in->current() : bar_item_) : nullptr;
    if (!item) return;
    const draw::point place = pointer_.place();
    HELPINFO info{sizeof(HELPINFO), 2, item->command, owner_, 0, {place.x, place.y}};
    tell(WM_HELP, 0, reinterpret_cast<LPARAM>(&info));
}

void open_menus::press_letter(const input& what) {
    const open_menu* const in = level(deepest());
    const auto shown = in ? in->shown() : bar_ ? bar_->shown() : nullptr;
    if (!shown || what.modifiers & MK_CONTROL) return;
    const int after = in ? in->current() : bar_item_;
    lettered_item found;
    if (!what.text.empty()) found = item_with_letter(*shown, what.text[0], after, in != nullptr);
    // On a keyboard without Latin letters the key counts, too.
    const bool has_letter = (what.key >= u'0' && what.key <= u'9') || (what.key >= u'A' && what.key <= u'Z');
    if (found.place < 0 && has_letter)
        found = item_with_letter(*shown, static_cast<char16_t>(what.key), after, in != nullptr);
    if (found.place < 0) return;
    if (!in) return go_to(found.place, true, true);
    const int number = deepest();
    choose(number, found.place, false);
    if (over_ || !found.only) return;
    open_from(number, found.place, true);
    if (!over_) take_item(*shown, found.place);
}

void tell_menu_changed(HWND window) {
    if (auto* const open = control_of<open_menu>(window))
        open->menu_changed();
    else if (const auto bar = menu_bar_object(window))
        bar->menu_changed();
}

bool pop_up(const std::shared_ptr<menu>& shown, HWND owner, draw::point on_screen, menu_side side) {
    if (!shown || !open_screen()) return false;
    const menu_anchor anchor{menu_anchor::kind::at, draw::rectangle::at(on_screen, {}), side,
                             has_mirrored_menus(owner)};
    const auto open = open_menus::begin(owner, shown, anchor);
    if (!open) return false;
    const auto is_over = [](void* menus) {
        const auto& its = *static_cast<open_menus*>(menus);
        return its.over() || !IsWindow(its.owner());
    };
    run_messages_until(is_over, open.get());
    open->close();
    return true;
}

}  // namespace gui
