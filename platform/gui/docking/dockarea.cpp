#include "gui/docking/dockarea.h"

#include <algorithm>

#include "gui/accessible.h"
#include "gui/window/parts.h"

namespace gui {

using docking::node;
using docking::place;

namespace {

bool is_about_sheets(std::uint32_t message) {
    return message >= WM_MDICREATE && message <= WM_MDIREFRESHMENU;
}

HWND page_of(HWND sheet) {
    const HWND parent = GetAncestor(sheet, GA_PARENT);
    return control_of<dock_page>(parent) ? parent : nullptr;
}

}  // namespace

std::unique_ptr<control> make_dock_area(HWND window) { return std::make_unique<dock_area>(window); }
std::unique_ptr<control> make_dock_page(HWND window) { return std::make_unique<dock_page>(window); }

std::intptr_t dock_page::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (is_about_sheets(number)) return SendMessageW(GetAncestor(window(), GA_PARENT), number, first, second);
    switch (number) {
        case WM_SIZE: MoveWindow(sheet(), 0, 0, area().width(), area().height(), true); break;
        case WM_MOVE: SendMessageW(sheet(), WM_MOVE, 0, 0); break;
        case WM_SETFOCUS: SetFocus(sheet()); return 0;
        case WM_PARENTNOTIFY:
            if ((first & 0xFFFF) != WM_CREATE)
                SendMessageW(GetAncestor(window(), GA_PARENT), WM_MDIACTIVATE,
                             reinterpret_cast<WPARAM>(sheet()), 0);
            return 0;
        default: break;
    }
    return gone() ? 0 : control::handle(number, first, second);
}

dock_area* dock_area::home_area() { return home_ ? control_of<dock_area>(home_) : this; }

void dock_area::at_home(const std::function<void(dock_area&)>& call) {
    if (dock_area* const home = home_area()) keep_control(home->window(), [&] { call(*home); });
}

std::vector<HWND> dock_area::sheets(std::uint32_t without) const {
    std::vector<HWND> found;
    for (const HWND each : in_order())
        if (!is_ending(each) && facts_of(each).has(WS_VISIBLE) && !(facts_of(each).style & without))
            found.push_back(each);
    return found;
}

void dock_area::go_on(HWND from, bool back) {
    std::vector<HWND> others = sheets(WS_DISABLED);
    if (back) std::ranges::reverse(others);
    const auto found = std::ranges::find(others, from ? from : active());
    if (!others.empty()) activate(found >= others.end() - 1 ? others.front() : found[1]);
}

HWND dock_area::successor(HWND sheet) const {
    const std::vector<HWND> others = sheets(WS_DISABLED);
    for (auto each = used_.rbegin(); each != used_.rend(); ++each)
        if (*each != sheet && std::ranges::count(others, *each)) return *each;
    return nullptr;
}

void dock_area::bring_up(HWND sheet, HWND, bool) {
    std::erase(used_, sheet);
    used_.push_back(sheet);
    const HWND page = page_of(sheet);
    dock_area* const area = area_with(page);
    if (!area) return;
    area->show_tab(page);
    repaint_all_titles();  // the one that was active may stand in another window
    keep_control(area->window(), [&] { area->arrange(); });
    if (!gone() && GetAncestor(page, GA_PARENT) != window() && IsWindow(page) && shares_focus(mine().active))
        BringWindowToTop(top_of(page));
}

bool dock_area::shares_focus(HWND active_top) const {
    return active_top && (active_top == top_of(window()) || std::ranges::count(floating_, active_top));
}

// The active sheet stays active while the user goes from the frame to a floating sheet and back.
void dock_area::frame_activates(bool) {
    const bool now = shares_focus(mine().active);
    if (std::exchange(told_active_, now) != now) sheet_holder::frame_activates(now);
    if (!gone()) repaint_all_titles();
}

void dock_area::repaint_all_titles() {
    for (dock_area* const area : all_areas()) area->repaint_titles();
}

void dock_area::retitled(HWND sheet) {
    const HWND page = page_of(sheet);
    SetWindowTextW(page, gui::text_of(sheet).c_str());
    if (dock_area* const area = area_with(page)) {
        area->repaint_titles();
        area->name_window();
    }
}

// Names a floating window after the sheet that shows in it, for the desktop and screen readers.
void dock_area::name_window() {
    if (!home_) return;
    const HWND sheet = first_sheet();
    const std::u16string name = sheet ? gui::text_of(sheet) : std::u16string();
    if (gui::text_of(window()) != name) SetWindowTextW(window(), name.c_str());
}

// The page of a sheet goes later, since it is still around the sheet.
void dock_area::forget(HWND sheet) {
    const bool is_page = control_of<dock_page>(sheet);
    const HWND page = is_page ? sheet : page_of(sheet);
    if (!is_page) sheet_holder::forget(sheet);
    std::erase(used_, sheet);
    if (gone() || !page) return;
    lift(page, false);
    if (!is_page) post_call(page, [page] { DestroyWindow(page); });
    settle();
}

void dock_area::placed(HWND sheet, const WINDOWPOS& done) {
    if (done.flags & (SWP_SHOWWINDOW | SWP_HIDEWINDOW)) show_or_hide(sheet, done.flags & SWP_SHOWWINDOW);
}

void dock_area::show_or_hide(HWND sheet, bool shown) {
    const HWND page = page_of(sheet);
    dock_area* const area = area_with(page);
    if (!area || area->place_of(page)->is_hidden == !shown) return;
    area->place_of(page)->is_hidden = !shown;
    docking::show_any(*area->group_with(page));
    keep_control(area->window(), [&] { area->arrange(); });
    if (!gone() && !shown && active() == sheet) activate(successor(sheet));
}

void dock_area::confine(HWND sheet, WINDOWPOS& wish) const {
    const facts page = facts_of(page_of(sheet));
    if (!page) return;
    wish.flags &= ~(SWP_NOMOVE | SWP_NOSIZE);
    wish.x = wish.y = 0;
    wish.cx = page.inner.width();
    wish.cy = page.inner.height();
}

node* dock_area::group_with(HWND page) {
    return docking::find_group(root_, [page](const node& group) {
        return page && std::ranges::count(group.places, page, &place::page);
    });
}

place* dock_area::place_of(HWND page) {
    node* const group = group_with(page);
    return group ? &*std::ranges::find(group->places, page, &place::page) : nullptr;
}

void dock_area::show_tab(HWND page) {
    node& group = *group_with(page);
    group.shown = static_cast<std::size_t>(place_of(page) - group.places.data());
}

dock_area* dock_area::area_with(HWND page) {
    auto* const area = control_of<dock_area>(GetAncestor(page, GA_PARENT));
    return area && area->group_with(page) ? area : nullptr;
}

docking::state dock_area::state_of(HWND page) {
    const node* const group = group_with(page);
    return !group                 ? docking::state::none
           : home_                ? docking::state::floating
           : group->has_documents ? docking::state::document
                                  : docking::state::panel;
}

HWND dock_area::first_sheet() {
    node* const group = docking::find_group(root_, [](node& each) { return each.shown_place() != nullptr; });
    return group ? GetWindow(group->shown_place()->page, GW_CHILD) : nullptr;
}

// Returns the group for new documents: the one that was used last.
node& dock_area::documents() {
    for (auto each = used_.rbegin(); each != used_.rend(); ++each)
        if (node* const group = group_with(page_of(*each)); group && group->has_documents) return *group;
    return *docking::find_group(root_, std::mem_fn(&node::has_documents));
}

void dock_area::append(node& group, const place& what) {
    group.shown = group.places.size();
    group.places.push_back(what);
}

// Takes a page out of its group, and keeps the place if the page comes back. The empty place stays until
// `settle` is called, so that no group goes before the page stands in another one.
place dock_area::lift(HWND page, bool comes_back) {
    place taken;
    for (dock_area* const area : all_areas())
        docking::for_each_group(area->root_, [&](node& group) {
            for (place& each : group.places) {
                if (each.floating == page && !comes_back) each.floating = nullptr;
                if (each.page != page) continue;
                taken = each;
                each.page = nullptr;
                each.floating = comes_back && area == this ? page : nullptr;
            }
        });
    return taken;
}

std::vector<dock_area*> dock_area::all_areas() {
    std::vector<dock_area*> found{this};
    for (const HWND each : floating_)
        if (auto* const area = control_of<dock_area>(each)) found.push_back(area);
    return found;
}

dock_area* dock_area::make_window(const draw::rectangle& on_screen) {
    const HWND made = CreateWindowExW(0, u"dockarea", u"", WS_POPUP | WS_THICKFRAME | WS_CLIPCHILDREN,
                                      on_screen.left, on_screen.top, on_screen.width(), on_screen.height(),
                                      top_of(window()), nullptr, nullptr, nullptr);
    auto* const area = control_of<dock_area>(made);
    if (!area) return nullptr;
    area->home_ = window();
    area->root_.has_documents = false;
    floating_.push_back(made);
    return area;
}

// Call this after sheets have come, gone or moved. Windows that hide activate others, so scripts may run.
void dock_area::settle() {
    std::vector<HWND> empty;
    for (dock_area* const area : all_areas()) {
        docking::tidy(area->root_);
        if (area != this && area->root_.is_group() && area->root_.places.empty())
            empty.push_back(area->window());
    }
    std::erase_if(floating_, [&](HWND each) { return std::ranges::count(empty, each) != 0; });
    for (const HWND window : empty) {
        ShowWindow(window, SW_HIDE);
        post_call(window, [window] { DestroyWindow(window); });
    }
    if (gone()) return;
    for (const HWND each : std::vector(floating_)) {
        if (auto* const area = control_of<dock_area>(each))
            keep_control(each, [&] {
                area->arrange();
                if (!area->gone()) ShowWindow(each, area->root_.is_seen() ? SW_SHOWNOACTIVATE : SW_HIDE);
            });
        if (gone()) return;
    }
    arrange();
}

void dock_area::move_page(HWND page, dock_area& to) {
    if (GetAncestor(page, GA_PARENT) != to.window()) SetParent(page, to.window());
}

// Places all pages. It ends early when a script has arranged them anew meanwhile.
void dock_area::arrange() {
    struct step {
        HWND page;
        draw::rectangle area;
        bool shown;
    };
    std::vector<step> steps;
    std::vector<draw::rectangle> before, after;
    const auto note = [&](std::vector<draw::rectangle>& areas) {
        docking::for_each_group(root_, [&](const node& group) { areas.push_back(group.area); });
    };
    const unsigned turn = ++arranged_;
    note(before);
    docking::arrange(root_, area());
    note(after);
    name_window();
    docking::for_each_group(root_, [&](node& group) {
        const draw::rectangle page = layout_without_tabs(group).page;
        for (std::size_t number = 0; number < group.places.size(); ++number)
            if (const HWND each = group.places[number].page)
                steps.push_back({each, page, number == group.shown && group.shown_place() && !page.empty()});
    });
    // Pages that show come first, so that the focus can go there from one that hides.
    std::stable_partition(steps.begin(), steps.end(), [](const step& each) { return each.shown; });
    if (before == after)
        repaint_titles();
    else
        invalidate();
    for (const step& each : steps) {
        if (gone() || turn != arranged_) return;
        const facts now = facts_of(each.page);
        if (now && (now.outer != each.area || now.has(WS_VISIBLE) != each.shown))
            SetWindowPos(each.page, nullptr, each.area.left, each.area.top, each.area.width(),
                         each.area.height(),
                         SWP_NOZORDER | SWP_NOACTIVATE | (each.shown ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
    }
}

void dock_area::tell_sheets(std::uint32_t message) {
    std::vector<HWND> all;
    docking::for_each_group(root_, [&](const node& group) {
        for (const place& each : group.places) all.push_back(GetWindow(each.page, GW_CHILD));
    });
    for (const HWND each : all)
        if (IsWindow(each)) SendMessageW(each, message, 0, 0);
}

std::intptr_t dock_area::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (home_ && is_about_sheets(number)) return SendMessageW(home_, number, first, second);
    if (number == WM_GETOBJECT && first) describe(*reinterpret_cast<accessible*>(first), second);
    if (const auto answer = answer_pointer(number, first, unpack(second))) return *answer;
    if (gone()) return 0;
    switch (number) {
        case WM_ERASEBKGND: return 1;
        case WM_SIZE: arrange(); return 0;
        case WM_MOVE:  // floating sheets count from the corner of the screen
            if (home_) tell_sheets(WM_MOVE);
            return 0;
        case WM_PARENTNOTIFY: return 0;
        case WM_MDICREATE:
            return second ? reinterpret_cast<std::intptr_t>(
                                open(*reinterpret_cast<const MDICREATESTRUCTW*>(second), {}))
                          : 0;
        case WM_CLOSE:
            if (!home_) break;
            tell_sheets(WM_CLOSE);
            return 0;
        case WM_SYSCOMMAND:  // the menu key works in floating sheets, too
            if (home_ && (first & 0xFFF0) == SC_KEYMENU)
                return SendMessageW(top_of(home_), WM_SYSCOMMAND, first, second);
            break;
        case WM_NCACTIVATE:
            if (home_) at_home([&](dock_area& home) { home.frame_activates(first); });
            break;
        case WM_SETFOCUS:
            at_home([this](dock_area& home) {
                const HWND shown = home_ ? first_sheet() : nullptr;
                if (shown && !IsChild(window(), home.active())) home.activate(shown);
                if (!home.gone()) home.focus_active();
            });
            return 0;
        default: break;
    }
    return gone() ? 0 : sheet_holder::handle(number, first, second);
}

}  // namespace gui
