// What a bar does by itself, with or without a window. Each event may run a script that ends the bar, so the
// bar keeps itself alive until its functions have returned.
#include <algorithm>

#include "gui/ribbon.h"
#include "gui/ribbon/barwindow.h"
#include "gui/ribbon/workingbar.h"
#include "gui/theme/theme.h"
#include "gui/typing.h"
#include "gui/window/parts.h"

namespace gui::ribbon {

bar::bar(std::shared_ptr<handles> of_session, std::shared_ptr<program> owner)
    : items(std::move(of_session)), program_(std::move(owner)) {
    items.when_changed([this] {
        if (auto* const shown = control_of<bar_window>(window_)) shown->look_again();
    });
}

bar::~bar() { items.when_changed({}); }

bool bar::show_in(HWND window) {
    auto* const shown = control_of<bar_window>(window);
    if (!shown || window_) return false;
    const auto alive = shared_from_this();
    keep_control(window, [&] {
        if (const auto before = shown->its_bar()) before->leave_window();
        if (shown->gone() || window_) return;
        window_ = window;
        shown->show(alive);
    });
    fit_height();
    return window_ == window;
}

void bar::leave_window() {
    const auto alive = shared_from_this();
    const HWND window = std::exchange(window_, nullptr);
    if (auto* const shown = control_of<bar_window>(window))
        keep_control(window, [&] { shown->show(nullptr); });
}

int bar::position_of(int category) const {
    const auto found = std::ranges::find(items.categories(), category);
    return found == items.categories().end() ? 0 : static_cast<int>(found - items.categories().begin()) + 1;
}

void bar::call(std::u16string event, std::vector<int> numbers) const {
    const auto alive = shared_from_this();
    if (!event.empty()) program_->call(event, numbers);
}

bool bar::choose(int category) {
    const auto alive = shared_from_this();
    const item* const next = items.find(category, kind::category);
    if (!next || !next->visible) return false;
    const int from = position_of(items.active()), to = position_of(category);
    if (from != to && (!program_->category_changing(from, to) || !items.find(category))) return false;
    if (from == to) return true;
    items.set_active(category);
    program_->category_changed(from, position_of(category));
    return true;
}

void bar::minimize(bool minimized) {
    const auto alive = shared_from_this();
    if (std::exchange(minimized_, minimized) == minimized || !window_) return;
    working_bar::close_pages();
    fit_height();
    if (auto* const shown = control_of<bar_window>(window_)) shown->look_again();
    tell_page(!minimized);
}

void bar::tell_page(bool is_shown) const {
    const auto alive = shared_from_this();
    const int page = position_of(items.active());
    is_shown ? program_->page_shown(page) : program_->page_hidden(page);
}

void bar::keep_height(bool keeps) {
    keeps_height_ = keeps;
    fit_height();
}

int bar::best_height(const std::shared_ptr<const draw::font>& font) const {
    const measures by{items, font ? font : theme::usual_font(), {}, {}};
    return by.row_of_tabs() + 1 + (minimized_ ? 0 : by.page());
}

std::array<int, 3> bar::sizes_of(const item& combo) const {
    const std::shared_ptr<const draw::font>& own = look_of(window_).font;
    const measures by{items, own ? own : theme::usual_font(), {}, [this](draw::size units) {
                          return program_->pixels(units);
                      }};
    const auto [label, box] = widths_of(by, combo);
    const int height = program_->pixels({0, combo.height}).height;
    return {label, box, height > 0 ? height : by.row() - 2};
}

void bar::fit_height() {
    RECT now{};
    if (!keeps_height_ || !window_ || !GetWindowRect(window_, &now)) return;
    SetWindowPos(window_, nullptr, 0, 0, now.right - now.left, best_height(look_of(window_).font),
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

std::shared_ptr<const draw::picture> bar::picture(const std::u16string& name) const {
    const auto [found, is_new] = pictures_.try_emplace(name);
    if (is_new) found->second = program_->picture(name);
    return found->second;
}

void bar::act(int handle) {
    const auto alive = shared_from_this();
    gui::take_typed();
    if (!items.is_enabled(handle)) return;
    working_bar::close_pages();  // scripts are told, and may remove the item
    const item* const which = items.find(handle);
    if (!which) return;
    if (which->kind != kind::check_box) return call(which->clicked, {handle});
    // The states follow each other: off, on and, when there is one, the third.
    item next = *which;
    const bool was_third = which->three_state && which->third_state;
    next.third_state = which->three_state && which->checked && !was_third;
    next.checked = !which->checked && !was_third;
    const int state = next.third_state ? 2 : next.checked;
    items.set(handle, next);
    call(next.clicked, {handle, state});
}

void bar::highlight(int handle) {
    const auto alive = shared_from_this();
    if (std::exchange(highlighted_, handle) == handle) return;
    const item* const which = items.find(handle);
    if (which)
        call(which->selected, {handle});
    else
        program_->item_unselected();
}

}  // namespace gui::ribbon
