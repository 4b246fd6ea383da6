/*
 * Draws the menu bar of a window, finds what lies under the pointer and hands presses on to
 * open_menus. Methods that need the cells first run lay_out, which rebuilds them when the menu,
 * the width or the reading direction has changed. Cells and button areas count from the bar's
 * corner, and painting and screen readers add that corner. A changed menu sets changed_ and posts
 * a refresh, which has the window's frame worked out again if the bar needs another height and
 * otherwise repaints it. set_menu_bar puts a new bar in place of the old one.
 */
#include "gui/menus/menubar.h"

#include <algorithm>
#include <array>

#include "gui/accessible.h"
#include "gui/menus/menuwindows.h"
#include "gui/menus/openmenus.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int beside_text = 8, least_height = 19, button_size = 16;
// Buttons of a maximised sheet, from the far end of the bar on.
constexpr std::array sheet_commands{SC_CLOSE, SC_RESTORE, SC_MINIMIZE};
// Same order as sheet_commands, since one button number picks both the picture here and the
// command there.
constexpr std::array sheet_parts{theme::part::caption_close, theme::part::caption_restore,
                                 theme::part::caption_minimise};
// Three buttons make 3 * (16 + 2) + 4 = 58.
constexpr int all_buttons = static_cast<int>(sheet_commands.size()) * (button_size + 2) + 4;

const menu_item& item_of(const menu& in, int place) { return in.items()[static_cast<std::size_t>(place)]; }

}  // namespace

// The menu knows the window for as long as this bar lives, which is how its changes arrive here.
// The menu must not be null.
menu_bar::menu_bar(HWND window, std::shared_ptr<menu> shown) : window_(window), shown_(std::move(shown)) {
    menu_windows::add(*shown_, window_);
}
menu_bar::~menu_bar() { menu_windows::remove(*shown_, window_); }

const draw::font& menu_bar::font() const {
    return shown_->look().font ? *shown_->look().font : *theme::usual_font();
}

// Items that find no room begin another row.
void menu_bar::lay_out(int width) {
    const bool mirrored = has_mirrored_menus(window_);
    // The exchange stands first so that this call uses up the flag; behind a differing width it
    // would be skipped, and the next call would lay out once more for nothing.
    if (!std::exchange(changed_, false) && width == width_ && mirrored == mirrored_) return;
    width_ = width;
    mirrored_ = mirrored;
    row_height_ = std::max(least_height, font().height() + 5);
    cells_.clear();
    // Buttons need a row even when the menu shows no items. Without them an empty menu gives a
    // height of 0.
    rows_ = sheet_ ? 1 : 0;
    int x = 0, row = 0;
    const auto& items = shown_->items();
    for (int place = 0; place < static_cast<int>(items.size()); ++place) {
        const menu_item& item = item_of(*shown_, place);
        // Skipped items get no cell, so a cell's index is not its place in the menu: with item 0
        // hidden, cell 0 holds item 1.
        if (item.hidden || item.separator) continue;
        const int needed =
            draw::measure(font(), text_of(item).name, {.single = true, .marks = draw::ampersands::underlined})
                .width +
            2 * beside_text;
        // The buttons take room from the first row alone: a width of 300 leaves 242 there and 300
        // in later rows.
        const int room = width - (row || !sheet_ ? 0 : all_buttons);
        // An item at the start of a row stays there however wide it is, so no row is left empty.
        // In a width of 100 without buttons, items of 60, 50 and 120 stand in rows 0, 1 and 2.
        if (x && x + needed > room) x = 0, ++row;
        cells_.push_back({place, {x, row * row_height_, x + needed, (row + 1) * row_height_}});
        x += needed;
        rows_ = row + 1;
    }
    if (!mirrored_) return;
    // Left and right change places as well, so that left stays the smaller: in a width of 200, 0
    // to 60 becomes 140 to 200.
    for (cell& each : cells_)
        each.area = {width - each.area.right, each.area.top, width - each.area.left, each.area.bottom};
}

int menu_bar::height(int width) {
    lay_out(width);
    return rows_ * row_height_;
}

draw::rectangle menu_bar::button_area(int button) const {
    // In a width of 200, button 0 reaches from 182 to 198 and button 1 from 164 to 180; mirrored,
    // button 0 reaches from 2 to 18.
    const int right = width_ - 2 - button * (button_size + 2), top = (row_height_ - button_size) / 2;
    return mirrored_ ? draw::rectangle{width_ - right, top, width_ - right + button_size, top + button_size}
                     : draw::rectangle{right - button_size, top, right, top + button_size};
}

int menu_bar::button_at(draw::point place) const {
    for (int button = 0; sheet_ && button < static_cast<int>(sheet_commands.size()); ++button)
        if (button_area(button).contains(place)) return button;
    return -1;
}

void menu_bar::paint(draw::painter& on, const draw::rectangle& area) {
    lay_out(area.width());
    const menu_look& look = shown_->look();
    if (look.background)
        on.fill(area, *look.background);
    else
        theme::paint(on, theme::part::menu_bar, theme::state::normal, area);
    for (const cell& each : cells_) {
        const menu_item& item = item_of(*shown_, each.item);
        const draw::rectangle place = each.area.moved(area.corner());
        // A menu's own mark colour replaces the pressed and hot states, so the theme does not draw
        // its mark as well.
        const bool has_own_mark = look.chosen && (each.item == marked_ || each.item == hot_);
        const theme::state state = theme::when(!item.enabled, theme::state::disabled) |
                                   theme::when(each.item == marked_ && !has_own_mark, theme::state::pressed) |
                                   theme::when(each.item == hot_ && !has_own_mark, theme::state::hot);
        if (has_own_mark) on.fill(place, *look.chosen);
        theme::paint(on, theme::part::menu_bar_item, state, place);
        const bool has_own_text =
            look.text && item.enabled && !theme::has_accent(theme::part::menu_bar_item, state);
        on.write(place, text_of(item).name, font(),
                 has_own_text ? *look.text : theme::text_colour(theme::part::menu_bar_item, state),
                 {.across = draw::align::centre,
                  .down = draw::level::middle,
                  .single = true,
                  .marks = draw::ampersands::underlined,
                  .right_to_left = mirrored_});
    }
    for (int button = 0; sheet_ && button < static_cast<int>(sheet_parts.size()); ++button)
        theme::paint(on, sheet_parts[static_cast<std::size_t>(button)],
                     theme::when(button == hot_button_, theme::state::hot),
                     button_area(button).moved(area.corner()));
}

int menu_bar::item_at(draw::point place) {
    lay_out(width_);
    for (const cell& each : cells_)
        if (each.area.contains(place)) return each.item;
    return -1;
}

draw::rectangle menu_bar::area_of(int item) {
    lay_out(width_);
    for (const cell& each : cells_)
        if (each.item == item) return each.area;
    return {};
}

void menu_bar::mark(int item) {
    hot_ = -1;
    if (std::exchange(marked_, item) != item) invalidate_frame_bar(window_);
}

void menu_bar::point_at(draw::point place) {
    // The item is asked first because that lays out the bar; button_at reads width_ and
    // row_height_ as they stand.
    const int item = item_at(place), button = button_at(place);
    if (item == hot_ && button == hot_button_) return;
    hot_ = item;
    hot_button_ = button;
    invalidate_frame_bar(window_);
}

// No cell or button reaches above the bar's top, so this point hits neither and both hot marks go
// out.
void menu_bar::leave() { point_at({-1, -1}); }

void menu_bar::press(draw::point place) {
    const auto self = shared_from_this();
    // Buttons come before items and win where a cell lies beneath them. The command is posted, so
    // this method has returned before the sheet acts on it.
    if (const int button = button_at(place); button >= 0)
        PostMessageW(sheet_, WM_SYSCOMMAND, sheet_commands[static_cast<std::size_t>(button)], 0);
    else if (const int item = item_at(place); item >= 0)
        open_menus::begin_in_bar(window_, self, item, open_menus::by::pointer);
}

bool menu_bar::press_key(char16_t letter) {
    const auto self = shared_from_this();
    // First letters do not count in a bar, just marked ones. Without a letter the search starts at
    // place 0.
    const int item = letter ? item_with_letter(*shown_, letter, -1, false).place : next_item(*shown_, 0, 1);
    if (item < 0) return false;
    open_menus::begin_in_bar(window_, self, item, letter ? open_menus::by::key : open_menus::by::bar_key);
    return true;
}

void menu_bar::describe(accessible& its_window) {
    lay_out(width_);
    its_window.parts = static_cast<int>(cells_.size());
    const auto found = std::ranges::find(cells_, marked_, &cell::item);
    if (found != cells_.end()) its_window.current = static_cast<int>(found - cells_.begin()) + 1;
}

void menu_bar::describe_item(accessible& what, std::intptr_t part) {
    lay_out(width_);
    // Parts count from 1, and a number outside the cells leaves the description as it was.
    if (part <= 0 || part > std::ssize(cells_)) return;
    const cell& its_cell = cells_[static_cast<std::size_t>(part - 1)];
    const menu_item& item = item_of(*shown_, its_cell.item);
    const std::u16string_view name = text_of(item).name;
    what.role = accessible_role::menu_item;
    what.name = name;
    std::erase(what.name, u'&');
    // Without a mark, npos + 1 wraps to 0 and no shortcut is set. In "E&xit" the mark is at 1, so
    // name[2] gives "Alt+x". A mark at the very end has no letter after it.
    if (const std::size_t mark = name.find(u'&') + 1; mark && mark < name.size())
        what.shortcut = std::u16string(u"Alt+") + name[mark];
    what.place = its_cell.area.moved(frame_bar_area(window_).corner());
    what.enabled = item.enabled;
    what.expandable = item.below != nullptr;
    what.focused = its_cell.item == marked_;
    what.action = u"press";
}

void menu_bar::press_part(std::uintptr_t part) {
    lay_out(width_);
    if (part && part <= cells_.size())
        open_menus::begin_in_bar(window_, shared_from_this(), cells_[part - 1].item, open_menus::by::key);
}

void menu_bar::menu_changed() {
    changed_ = true;
    if (refreshes_) return;
    // Several changes in a row share one posted call. It holds the bar weakly, as the bar may be
    // gone when it runs.
    refreshes_ = post_call(window_, [self = weak_from_this()] {
        if (const auto alive = self.lock()) alive->refresh();
    });
}

void menu_bar::refresh() {
    refreshes_ = false;
    const part* const found = part_of(window_);
    // Another bar may have taken this one's place since the call was posted.
    if (!found || found->bar.get() != this) return;
    if (found->bar_height != height(width_))
        SetWindowPos(window_, nullptr, 0, 0, 0, 0,
                     SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
    else
        invalidate_frame_bar(window_);
}

void menu_bar::show_buttons_of(HWND sheet) {
    // The buttons change the room in the first row, so the cells have to be laid out anew.
    if (std::exchange(sheet_, sheet) != sheet) menu_changed();
}

bool has_mirrored_menus(HWND window) {
    return facts_of(window).extended_style & (WS_EX_LAYOUTRTL | WS_EX_RIGHT);
}

std::shared_ptr<menu_bar> menu_bar_object(HWND window) {
    return std::dynamic_pointer_cast<menu_bar>(frame_bar_of(window));
}

void set_menu_bar(HWND window, std::shared_ptr<menu> shown) {
    if (!is_mine(window) || menu_bar_of(window) == shown) return;
    const auto before = menu_bar_object(window);
    if (const auto open = mine().taker; open && open->owner() == window) open->close();
    // The window may not have outlived the closing of its menus.
    if (!IsWindow(window)) return;
    const auto bar = shown ? std::make_shared<menu_bar>(window, std::move(shown)) : nullptr;
    // The new bar takes over the sheet, or the buttons of a maximised inner window would vanish
    // with the old bar.
    if (bar && before) bar->show_buttons_of(before->sheet());
    set_frame_bar(window, bar);
}

std::shared_ptr<menu> menu_bar_of(HWND window) {
    const auto bar = menu_bar_object(window);
    return bar ? bar->shown() : nullptr;
}

}  // namespace gui
