// How sheets come into their places, and how a layout is kept and put back.
#include <algorithm>

#include "gui/docking/dockarea.h"
#include "gui/window/parts.h"

namespace gui {

using docking::node;
using docking::place;
using docking::way;

namespace {

constexpr draw::size usual_size{260, 200};

draw::size size_of(const MDICREATESTRUCTW& sheet) {
    // CW_USEDEFAULT is negative, so it gets the usual size too. One missing measure replaces both.
    return sheet.cx <= 0 || sheet.cy <= 0 ? usual_size : draw::size{sheet.cx, sheet.cy};
}

// A window that was saved on a monitor that has gone comes to the first one.
draw::rectangle within_reach(const draw::rectangle& area) {
    screen* const shown_on = the_screen();
    const std::vector<monitor> monitors = shown_on ? shown_on->monitors() : std::vector<monitor>();
    // What counts is whether the top 20 pixels, by which the user can drag the window, touch some
    // monitor's work area. Without a known monitor the area stays as saved.
    const draw::rectangle title{area.left, area.top, area.right, area.top + 20};
    const auto shows_title = [&](const monitor& each) { return !(each.work & title).empty(); };
    if (monitors.empty() || std::ranges::any_of(monitors, shows_title)) return area;
    return draw::rectangle::at(monitors.front().work.corner(), area.area());
}

}  // namespace

HWND dock_area::open(const MDICREATESTRUCTW& sheet, const docking::wish& where) {
    const HWND page = CreateWindowExW(0, u"dockpage", sheet.szTitle, WS_CHILD | WS_CLIPCHILDREN, 0, 0, 0, 0,
                                      window(), nullptr, nullptr, nullptr);
    // Creating a window sends messages, and what they run may destroy this area. Hence the test
    // here and again after the sheet is made, before members are used.
    if (!page || gone()) return nullptr;
    const std::uint32_t style = sheet.style ? sheet.style : WS_SYSMENU | WS_VISIBLE;
    control_of<dock_page>(page)->can_close = style & WS_SYSMENU;
    place what{.page = page, .kind = where.kind, .name = where.name};
    // A sheet that may also be a panel isn't marked as a document, even when it opens among them.
    what.is_document = where.how == way::document && !where.can_be_panel;
    const bool comes_to_front = put(what, where, size_of(sheet)) || !active();
    // The page was created without a size. It must be settled before its inner size is read, so
    // that the sheet is born with its final size.
    settle();
    MDICREATESTRUCTW complete = sheet;
    complete.x = complete.y = 0;
    const draw::rectangle inner = facts_of(page).inner;
    complete.cx = inner.width(), complete.cy = inner.height();
    // Styles for captions and borders are dropped, because the page and its tab take over that
    // part.
    constexpr std::uint32_t kept = WS_VISIBLE | WS_DISABLED | WS_HSCROLL | WS_VSCROLL | WS_CLIPCHILDREN;
    // With WS_EX_MDICHILD, the sheet's WM_CREATE finds an MDICREATESTRUCTW behind lpCreateParams,
    // as a window procedure written for MDI expects. The copy has the real size instead of the
    // wished one.
    const HWND made = CreateWindowExW(WS_EX_MDICHILD, sheet.szClass, sheet.szTitle, (style & kept) | WS_CHILD,
                                      0, 0, complete.cx, complete.cy, page, nullptr, sheet.hOwner, &complete);
    if (gone()) return nullptr;
    if (!made) {
        // The page may have been destroyed while the sheet was being created. If it still exists,
        // its place is forgotten before the window goes, so the tree doesn't keep a dead handle.
        if (IsWindow(page)) forget(page), DestroyWindow(page);
        return nullptr;
    }
    add(made);
    used_.insert(used_.begin(), made);
    if (!(style & WS_VISIBLE))
        show_or_hide(made, false);
    else if (comes_to_front)
        activate(made);
    // Showing and activating run other code as well, which may already have closed the sheet.
    return IsWindow(made) ? made : nullptr;
}

// Puts a page into its place. Returns false when it goes behind another tab.
bool dock_area::put(const place& what, const docking::wish& where, draw::size size) {
    // When no place waits for the page, this goes on to the last branch below, and the page lands
    // among the documents.
    if (where.how == way::restored)
        if (const std::optional<bool> shown = put_back(what)) return *shown;
    // The wish names a sheet, but places hold pages, so the sheet's parent is what is looked for.
    const HWND beside = GetAncestor(where.beside, GA_PARENT);
    dock_area* const near = area_with(beside);
    if (where.how == way::panel) {
        dock_area& area = near ? *near : *this;
        // Without a neighbour the panel is put beside the whole tree of this area, not beside one
        // group.
        area.dock(near ? *near->group_with(beside) : root_, where.where, what, size);
        move_page(what.page, area);
    } else if (where.how == way::tab && near) {
        append(*near->group_with(beside), what);
        move_page(what.page, *near);
    } else if (where.how == way::floating) {
        constexpr int shift = 60;
        const draw::point corner = inner_on_screen(window()).corner();
        float_at(what, draw::rectangle::at({corner.x + shift, corner.y + shift}, size));
    } else {
        put_among_documents(what);
    }
    return true;
}

void dock_area::dock(node& at, docking::side where, const place& what, draw::size size) {
    const bool across = docking::is_across(where);
    const int whole = across ? at.area.width() : at.area.height();
    node added;
    added.places.push_back(what);
    // A new part gets at most half of what is there: 260 wished in a width of 300 becomes 150.
    docking::split(at, where, std::move(added),
                   std::min(across ? size.width : size.height, std::max(1, whole / 2)));
}

// Documents stand in the frame's own area, so a page from a floating window moves there.
void dock_area::put_among_documents(const place& what) {
    append(documents(), what);
    move_page(what.page, *this);
}

void dock_area::float_at(const place& what, const draw::rectangle& on_screen) {
    dock_area* const area = make_window(on_screen);
    // If no window can be made, the page still gets a place, among the documents.
    if (!area) return put_among_documents(what);
    append(area->root_, what);
    move_page(what.page, *area);
}

// Puts a page back where it was, or where a saved layout has it. Answers whether its tab is the shown one.
std::optional<bool> dock_area::put_back(const place& what) {
    const auto is_its = [&](const place& each) {
        // A place left by a floating page belongs to that very window. A saved place knows no
        // window yet, so kind and name must both match.
        return each.floating ? each.floating == what.page
                             : each.is_expected && each.kind == what.kind && each.name == what.name;
    };
    const auto expects = [&](const node& group) { return std::ranges::any_of(group.places, is_its); };
    // A saved floating window is made when the first of its sheets comes. Its tree moves into the
    // new area, where the search below finds the waiting place. The entry is erased even if the
    // window can't be made, and the loop must stop there, as the iterator is no longer valid.
    for (auto each = expected_.begin(); each != expected_.end(); ++each) {
        if (!docking::find_group(each->root, expects)) continue;
        if (dock_area* const area = make_window(within_reach(each->area)))
            area->root_ = std::move(each->root);
        expected_.erase(each);
        break;
    }
    for (dock_area* const area : all_areas()) {
        node* const group = docking::find_group(area->root_, expects);
        if (!group) continue;
        const auto found = std::ranges::find_if(group->places, is_its);
        // This is read before the next line overwrites the place. Overwriting also ends the
        // waiting, so a second sheet with the same kind and name takes the next such place.
        const bool shows = found->floating || found->comes_first;
        *found = what;
        move_page(what.page, *area);
        return shows;
    }
    return std::nullopt;
}

// Saves no places that floating sheets would come back to.
std::u16string dock_area::save() {
    std::vector<std::pair<draw::rectangle, const node*>> windows;
    for (const dock_area* const area : all_areas())
        if (area != this) windows.emplace_back(outer_on_screen(area->window()), &area->root_);
    for (const docking::floating_window& each : expected_) windows.emplace_back(each.area, &each.root);
    // Nodes own their children and can't be copied, so writing and reading serves as the copy.
    // Tidying then changes the copy and leaves the live tree alone.
    std::optional<docking::saved> all = docking::read(docking::write(root_, windows));
    if (!all) return {};
    docking::tidy(all->root);
    // The copy has its windows in the order in which they were written, so the same number finds
    // the same window. From here the pointers lead into the copy, which must live until the last
    // write.
    for (std::size_t number = 0; number < windows.size(); ++number)
        windows[number].second = &all->floating[number].root;
    return docking::write(all->root, windows);
}

std::optional<std::vector<docking::saved_sheet>> dock_area::restore(std::u16string_view layout) {
    auto saved = docking::read(layout);
    // A layout is taken only while no sheet is open. Otherwise nothing has been changed when this
    // returns.
    if (!saved || !in_order().empty()) return std::nullopt;
    std::vector<docking::saved_sheet> sheets;
    const auto list = [&](node& group) {
        for (const place& each : group.places) sheets.push_back({each.kind, each.name});
    };
    // The main tree takes effect at once, while floating windows wait in expected_ until put_back
    // needs them. The caller gets kinds and names, by which it can open the sheets with
    // way::restored.
    root_ = std::move(saved->root);
    expected_ = std::move(saved->floating);
    docking::for_each_group(root_, list);
    for (docking::floating_window& each : expected_)
        docking::for_each_group(each.root, [&](node& group) {
            // Documents belong in the main area. A group marked for them would count as seen even
            // when empty.
            group.has_documents = false;
            list(group);
        });
    settle();
    return sheets;
}

void dock_area::forget_missing() {
    // Windows that haven't been made yet are dropped whole. In the others, a place with neither a
    // page nor a floating one is no longer kept once the mark is gone, so docking::tidy removes
    // it.
    expected_.clear();
    for (dock_area* const area : all_areas())
        docking::for_each_group(area->root_, [](node& group) {
            for (place& each : group.places) each.is_expected = false;
        });
    settle();
}

namespace docking {

namespace {

dock_area* area_around(HWND sheet) {
    // The sheet's parent is its page, and the page's parent is the window of the area.
    return control_of<dock_area>(GetAncestor(GetAncestor(sheet, GA_PARENT), GA_PARENT));
}

}  // namespace

HWND open(HWND area, const MDICREATESTRUCTW& sheet, const wish& where) {
    HWND made = nullptr;
    if (auto* const home = control_of<dock_area>(area))
        keep_control(area, [&] { made = home->open(sheet, where); });
    return made;
}

void set_name(HWND sheet, std::u16string_view name) {
    dock_area* const area = area_around(sheet);
    // The name is what put_back compares for a saved place. A sheet outside any area is left
    // alone.
    if (place* const found = area ? area->place_of(GetAncestor(sheet, GA_PARENT)) : nullptr)
        found->name = name;
}

state state_of(HWND sheet) {
    dock_area* const area = area_around(sheet);
    return area ? area->state_of(GetAncestor(sheet, GA_PARENT)) : state::none;
}

HWND frame_around(HWND window) {
    const HWND top = top_of(window);
    auto* const area = control_of<dock_area>(top);
    sheet_holder* const home = area ? area->home() : nullptr;
    // The top window of a floating sheet is itself a dock area, so the way leads through its home
    // to the main frame. For other windows the top one is the answer.
    return home ? top_of(home->window()) : top;
}

std::u16string save(HWND area) {
    auto* const home = control_of<dock_area>(area);
    return home ? home->save() : std::u16string();
}

std::optional<std::vector<saved_sheet>> restore(HWND area, std::u16string_view layout) {
    // Nothing comes back both when the window is no dock area and when the area refuses the
    // layout.
    std::optional<std::vector<saved_sheet>> sheets;
    if (auto* const home = control_of<dock_area>(area))
        keep_control(area, [&] { sheets = home->restore(layout); });
    return sheets;
}

void forget_missing(HWND area) {
    if (auto* const home = control_of<dock_area>(area)) keep_control(area, [&] { home->forget_missing(); });
}

}  // namespace docking

}  // namespace gui
