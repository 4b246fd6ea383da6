#include "gui/menus/menubar.h"

#include <array>

#include "gui/menus/menuwindows.h"
#include "gui/menus/openmenus.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int beside_text = 8, least_height = 19, button_size = 16;
// From the far end on.
constexpr std::array sheet_commands{SC_CLOSE, SC_RESTORE, SC_MINIMIZE};
constexpr std::array sheet_parts{theme::part::caption_close, theme::part::caption_restore,
                                 theme::part::caption_minimise};
constexpr int all_buttons = static_cast<int>(sheet_commands.size()) * (button_size + 2) + 4;

bool is_mirrored(HWND window) { return facts_of(window).extended_style & WS_EX_LAYOUTRTL; }

const menu_item& item_of(const menu& in, int place) { return in.items()[static_cast<std::size_t>(place)]; }

}  // namespace

menu_bar::menu_bar(HWND window, std::shared_ptr<menu> shown) : window_(window), shown_(std::move(shown)) {
    menu_windows::add(*shown_, window_);
}
menu_bar::~menu_bar() { menu_windows::remove(*shown_, window_); }

const draw::font& menu_bar::font() const {
    return shown_->look().font ? *shown_->look().font : *theme::usual_font();
}

// Items that find no room begin another row.
void menu_bar::lay_out(int width) {
    if (!std::exchange(changed_, false) && width == width_) return;
    width_ = width;
    row_height_ = std::max(least_height, font().height() + 5);
    cells_.clear();
    rows_ = sheet_ ? 1 : 0;
    int x = 0, row = 0;
    const auto& items = shown_->items();
    for (int place = 0; place < static_cast<int>(items.size()); ++place) {
        const menu_item& item = item_of(*shown_, place);
        if (item.hidden || item.separator) continue;
        const int needed =
            draw::measure(font(), text_of(item).name, {.single = true, .marks = draw::ampersands::underlined})
                .width +
            2 * beside_text;
        const int room = width - (row || !sheet_ ? 0 : all_buttons);
        if (x && x + needed > room) x = 0, ++row;
        cells_.push_back({place, {x, row * row_height_, x + needed, (row + 1) * row_height_}});
        x += needed;
        rows_ = row + 1;
    }
    if (!is_mirrored(window_)) return;
    for (cell& each : cells_)
        each.area = {width - each.area.right, each.area.top, width - each.area.left, each.area.bottom};
}

int menu_bar::height(int width) {
    lay_out(width);
    return rows_ * row_height_;
}

draw::rectangle menu_bar::button_area(int button) const {
    const int right = width_ - 2 - button * (button_size + 2), top = (row_height_ - button_size) / 2;
    return is_mirrored(window_)
               ? draw::rectangle{width_ - right, top, width_ - right + button_size, top + button_size}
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
        const theme::state state = theme::when(!item.enabled, theme::state::disabled) |
                                   theme::when(each.item == marked_, theme::state::pressed) |
                                   theme::when(each.item == hot_, theme::state::hot);
        if (look.chosen && (each.item == marked_ || each.item == hot_))
            on.fill(place, *look.chosen);
        else
            theme::paint(on, theme::part::menu_bar_item, state, place);
        on.write(
            place, text_of(item).name, font(),
            look.text && item.enabled ? *look.text : theme::text_colour(theme::part::menu_bar_item, state),
            {.across = draw::align::centre,
             .down = draw::level::middle,
             .single = true,
             .marks = draw::ampersands::underlined,
             .right_to_left = is_mirrored(window_)});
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
    const int item = item_at(place), button = button_at(place);
    if (item == hot_ && button == hot_button_) return;
    hot_ = item;
    hot_button_ = button;
    invalidate_frame_bar(window_);
}

void menu_bar::leave() { point_at({-1, -1}); }

void menu_bar::press(draw::point place) {
    const auto self = shared_from_this();
    if (const int button = button_at(place); button >= 0)
        PostMessageW(sheet_, WM_SYSCOMMAND, sheet_commands[static_cast<std::size_t>(button)], 0);
    else if (const int item = item_at(place); item >= 0)
        open_menus::begin_in_bar(window_, self, item, open_menus::by::pointer);
}

bool menu_bar::press_key(char16_t letter) {
    const auto self = shared_from_this();
    const int item = letter ? item_with_letter(*shown_, letter, -1, false).place : next_item(*shown_, 0, 1);
    if (item < 0) return false;
    open_menus::begin_in_bar(window_, self, item, letter ? open_menus::by::key : open_menus::by::bar_key);
    return true;
}

void menu_bar::menu_changed() {
    changed_ = true;
    if (refreshes_) return;
    refreshes_ = post_call(window_, [self = weak_from_this()] {
        if (const auto alive = self.lock()) alive->refresh();
    });
}

void menu_bar::refresh() {
    refreshes_ = false;
    const part* const found = part_of(window_);
    if (!found || found->bar.get() != this) return;
    if (found->bar_height != height(width_))
        SetWindowPos(window_, nullptr, 0, 0, 0, 0,
                     SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
    else
        invalidate_frame_bar(window_);
}

void menu_bar::show_buttons_of(HWND sheet) {
    if (std::exchange(sheet_, sheet) != sheet) menu_changed();
}

std::shared_ptr<menu_bar> menu_bar_object(HWND window) {
    return std::dynamic_pointer_cast<menu_bar>(frame_bar_of(window));
}

void set_menu_bar(HWND window, std::shared_ptr<menu> shown) {
    if (!is_mine(window) || menu_bar_of(window) == shown) return;
    if (const auto open = mine().taker; open && open->owner() == window) open->close();
    if (!IsWindow(window)) return;
    const auto before = menu_bar_object(window);
    const auto bar = shown ? std::make_shared<menu_bar>(window, std::move(shown)) : nullptr;
    if (bar && before) bar->show_buttons_of(before->sheet());
    set_frame_bar(window, bar);
}

std::shared_ptr<menu> menu_bar_of(HWND window) {
    const auto bar = menu_bar_object(window);
    return bar ? bar->shown() : nullptr;
}

}  // namespace gui
