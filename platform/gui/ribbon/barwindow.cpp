#include "gui/ribbon/barwindow.h"

#include "draw/painter.h"
#include "gui/controls/common.h"
#include "gui/menus/openmenus.h"
#include "gui/ribbon/pagewindow.h"
#include "gui/theme/themefile.h"

namespace gui::ribbon {

using theme::state;

void bar_window::show(std::shared_ptr<ribbon::bar> of) {
    const auto before = std::exchange(bar_, std::move(of));
    cells_.clear();
    if (const HWND page = std::exchange(page_, nullptr)) DestroyWindow(page);
    if (gone()) return;
    invalidate();
    if (!bar_) return;
    // The program is told of the new child, and may destroy this window.
    const HWND made = CreateWindowExW(is_mirrored() ? WS_EX_LAYOUTRTL : 0, u"ribbonpage", u"", WS_CHILD, 0, 0,
                                      0, 0, window(), nullptr, nullptr, nullptr);
    if (gone()) return;
    page_ = made;
    look_again();
}

void bar_window::lay_out(const measures& by) {
    tabs_layout made = lay_out_tabs(by, area().width());
    cells_ = std::move(made.cells);
    beyond_ = std::move(made.beyond);
}

void bar_window::arranged() {
    const measures by = measure();
    const int top = by.row_of_tabs();
    auto* const page = control_of<page_window>(page_);
    if (!page) return;
    page->show(bar_, {bar_->items.active(), {}});
    set_look(page_, its_look());
    const bool shows = !bar_->minimized();
    SetWindowPos(page_, nullptr, 0, top, area().width(), std::max(0, area().height() - top),
                 SWP_NOZORDER | SWP_NOACTIVATE | (shows ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
}

void bar_window::paint(draw::painter& on) {
    if (!bar_) return;
    const measures by = measure();
    const draw::rectangle whole = area();
    on.fill({0, 0, whole.right, by.row_of_tabs()}, its_look().background);
    if (bar_->minimized())
        on.fill({0, by.row_of_tabs(), whole.right, by.row_of_tabs() + 1}, theme::colours().line);
    paint_cells(on, by);
}

void bar_window::paint_cell(draw::painter& on, const measures& by, const cell& which,
                            const item_state& state) {
    const draw::rectangle place = seen(which.place), face = place.shrunk(1, 3);
    const item* const what = bar_->items.find(which.handle);
    if (!what) {
        const bool leads_up = which.handle == minimise_part && !bar_->minimized();
        theme::paint(on, theme::part::flat_button, state.how, face);
        return theme::paint(on, leads_up ? theme::part::arrow_up : theme::part::arrow_down, state.how, place);
    }
    if (what->kind == kind::application_button) return paint_application_button(on, by, *what, place, state);
    if (what->kind == kind::category) return paint_tab(on, by, *what, face, state);
    paint_item(on, by, which, place.shrunk(0, 2), state);
}

void bar_window::paint_application_button(draw::painter& on, const measures& by, const item& which,
                                          const draw::rectangle& place, const item_state& state) const {
    const theme::palette& colours = theme::colours();
    on.fill(place, state.how & state::disabled  ? colours.thumb
                   : state.how & state::pressed ? colours.accent_pressed
                   : state.how & state::hot     ? colours.accent_hot
                                                : colours.accent);
    if (const auto picture = picture_of(by, which)) return put_picture(on, *picture, place.shrunk(4), true);
    constexpr int length = 16, pitch = 4;
    const int left = (place.left + place.right - length) / 2, top = (place.top + place.bottom) / 2 - 5;
    for (int line = 0; line < 3; ++line)
        on.fill({left, top + line * pitch, left + length, top + line * pitch + 2}, colours.on_accent);
}

void bar_window::paint_tab(draw::painter& on, const measures& by, const item& which,
                           const draw::rectangle& face, const item_state& state) const {
    constexpr int beside_text_of_line = 2, line_height = 2;
    const theme::palette& colours = theme::colours();
    const bool is_active = bar_->items.active() == which.handle;
    theme::paint(on, theme::part::flat_button, state.how, face);
    on.write(face, which.text, *by.font,
             is_active && !(state.how & state::disabled)
                 ? colours.accent
                 : theme::text_colour(theme::part::flat_button, state.how),
             {.across = draw::align::centre,
              .down = draw::level::middle,
              .single = true,
              .marks = draw::ampersands::hidden,
              .too_long = draw::shorten::end,
              .right_to_left = is_mirrored()});
    if (!is_active) return;
    const int length = std::min(face.width(), by.text_width(which.text) + 2 * beside_text_of_line),
              left = (face.left + face.right - length) / 2;
    on.fill({left, face.bottom - line_height + 1, left + length, face.bottom + 1}, colours.accent);
}

void bar_window::act_on(const cell& which, bool on_arrow) {
    const item* const what = bar_->items.find(which.handle);
    if (which.handle == minimise_part) return bar_->minimize(!bar_->minimized());
    if (which.handle == more_tabs_part || what->kind == kind::application_button)
        return open_menu(*this, which);
    if (what->kind == kind::category) return choose_tab(which);
    item_window::act_on(which, on_arrow);
}

// The page of a minimised bar opens below the tabs.
void bar_window::choose_tab(const cell& which) {
    const auto bar = bar_;
    if (!bar->choose(which.handle)) return;
    if (!bar->minimized() || gone()) return;
    if (const cell* const now = cell_of(which.handle))
        working_bar::begin(bar)->open_page(*this, cell(*now), {which.handle, {}});
}

void bar_window::open_menu(item_window& from, const cell& below) {
    const item* const button = bar_->items.find(below.handle);
    menu_ = button ? menu_of(*bar_, *button) : menu_of_tabs();
    if (menu_.shown->items().empty()) return;
    menu_.button = below.handle;
    from.look_again();
    menu_from_ = from.window();
    const auto shown = menu_.shown;
    open_menus::begin(window(), shown, {menu_anchor::kind::below, from.on_screen(below), {}, is_mirrored()},
                      from.by_key());
}

// The menu of the tabs that have no room in the row.
shown_menu bar_window::menu_of_tabs() const {
    shown_menu made{0, std::make_shared<gui::menu>(), {}};
    for (const int each : beyond_) {
        const item& which = *bar_->items.find(each);
        made.choices.push_back({{}, {}, {each}});
        made.shown->insert(-1, {.text = which.text,
                                .command = static_cast<std::uint16_t>(made.choices.size()),
                                .enabled = which.enabled});
    }
    return made;
}

void bar_window::take_choice(std::uint16_t command) {
    const shown_menu::choice* const found = menu_.of_command(command);
    if (!found) return;
    const shown_menu::choice chosen = *found;
    const auto bar = bar_;
    gui::take_typed();
    working_bar::close_pages();
    if (chosen.numbers.size() == 1)
        bar->choose(chosen.numbers.front());
    else
        bar->call(chosen.clicked, chosen.numbers);
}

void bar_window::tell_highlighted(std::uintptr_t first, std::intptr_t second) {
    const auto flags = static_cast<std::uint32_t>(first) >> 16;
    if (flags == 0xFFFF) {
        menu_.button = 0;
        InvalidateRect(menu_from_, nullptr, true);
        return bar_->highlight(0);
    }
    std::uint32_t command = static_cast<std::uint16_t>(first);
    if (flags & MF_POPUP) {
        const auto in = gui::menu::of_number(static_cast<std::uint32_t>(second));
        const int place = in ? in->place_at(static_cast<int>(command)) : -1;
        command = place < 0 ? 0 : in->items()[static_cast<std::size_t>(place)].command;
    }
    const shown_menu::choice* const found = menu_.of_command(command);
    if (!found) return;
    bar_->highlighted_ = menu_.button;
    bar_->call(found->selected, found->numbers);
}

void bar_window::note_focus() {
    const HWND focus = GetFocus();
    HWND around = focus;
    while (around && !control_of<item_window>(around)) around = GetParent(around);
    if (!around) before_field_ = focus;
}

void bar_window::give_back_focus() {
    const bool can_go_back = IsWindow(before_field_) && can_have_focus(before_field_);
    const HWND next = can_go_back ? before_field_ : top_of(window());
    // A window gives the focus back to the control that has it, so the field must lose it first.
    if (leave_focus_for(next)) SetFocus(next);
}

bool bar_window::knows_double_clicks() const { return !theme::current(); }

std::intptr_t bar_window::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (number == WM_ERASEBKGND) return 1;
    if (!bar_) return item_window::handle(number, first, second);
    const auto alive = bar_;
    switch (number) {
        case WM_LBUTTONDBLCLK:
            if (!bar_->items.find(at(place_in(second)).handle, kind::category)) break;
            bar_->minimize(!bar_->minimized());
            return 0;
        case WM_COMMAND:
            if (!second) take_choice(static_cast<std::uint16_t>(first));
            return 0;
        case WM_MENUSELECT: tell_highlighted(first, second); return 0;
        case WM_PARENTNOTIFY: note_focus(); return 0;
        case WM_WINDOWPOSCHANGING: {
            auto& wish = *reinterpret_cast<WINDOWPOS*>(second);
            if (bar_->keeps_height() && !(wish.flags & SWP_NOSIZE))
                wish.cy = bar_->best_height(its_look().font);
            break;
        }
        case WM_DESTROY: {
            if (const auto working = working_bar::current(); working && working->owner() == window())
                working->close();
            bar_->window_ = nullptr;
            break;
        }
        default: break;
    }
    return item_window::handle(number, first, second);
}

}  // namespace gui::ribbon

namespace gui {
std::unique_ptr<control> make_ribbon_bar(HWND window) { return std::make_unique<ribbon::bar_window>(window); }
}  // namespace gui
