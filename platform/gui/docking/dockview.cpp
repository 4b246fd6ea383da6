// Where the parts of groups stand, and how they look. Documents have their tabs above. Panels have a title
// above, and tabs below when several share a place.
#include <algorithm>

#include "draw/text.h"
#include "gui/accessible.h"
#include "gui/docking/dockarea.h"
#include "gui/window/parts.h"

namespace gui {

using docking::node;
using docking::place;
using theme::state;

namespace {

// A tab has the margin on both sides of its title. When tabs would have to be cut below least_tab,
// place_tabs shows fewer of them and adds the list button.
constexpr int margin = 9, button = 16, least_tab = 110;

// Measuring and painting share these options, so the length that place_tabs reckons suits the text
// that paint_tab writes.
draw::text_options title_options() {
    draw::text_options options;
    options.single = true;
    options.down = draw::level::middle;
    options.too_long = draw::shorten::end;
    return options;
}

draw::rectangle button_at_end(const draw::rectangle& row) {
    // A row from 0 to 200 and 30 high gives a square from 180 to 196 across and from 7 to 23 down.
    const int top = row.top + (row.height() - button) / 2;
    return {row.right - button - 4, top, row.right - 4, top + button};
}

// Returns the place of the close button, if it leaves most of the row, by which the user drags the sheet.
draw::rectangle close_in(const draw::rectangle& row) {
    const draw::rectangle close = button_at_end(row);
    // A row from 0 to 40 has its button at 20, which is not past the middle, so it gets none. From
    // 0 to 41 the button at 21 is past 20 and stays.
    return close.left > (row.left + row.right) / 2 ? close : draw::rectangle{};
}

// Returns the greatest length of tabs at which all have room: only longer ones get shorter.
int longest_in(std::vector<int> lengths, int room) {
    // The lengths are a copy, so sorting leaves the caller's order alone. Going up from the
    // shortest, a tab that needs less than an equal share leaves the rest to the longer ones. With
    // lengths 50, 100 and 200 in a room of 240, 50 fits under 80, then 100 exceeds 190 / 2 = 95.
    // The answer is 95, and 50 + 95 + 95 fill the room.
    std::ranges::sort(lengths);
    for (std::size_t number = 0; number < lengths.size(); ++number) {
        const int share = room / static_cast<int>(lengths.size() - number);
        if (lengths[number] > share) return share;
        room -= lengths[number];
    }
    return lengths.empty() ? 0 : lengths.back();
}

}  // namespace

std::u16string dock_area::title_of(const place& what) const { return gui::text_of(what.page); }

dock_area::layout dock_area::layout_of(const node& group) const {
    layout made = layout_without_tabs(group);
    // There is one entry for each place, seen or not, so an index here is also an index into
    // group.places. Entries that place_tabs doesn't fill stay empty, and an empty entry means that
    // no tab is drawn.
    made.each_tab.resize(group.places.size());
    if (!made.tabs.empty()) place_tabs(group, made);
    return made;
}

// Leaves out the place of each tab, which depends on all titles.
dock_area::layout dock_area::layout_without_tabs(const node& group) const {
    layout made;
    const draw::rectangle& all = group.area;
    const auto seen = std::ranges::count_if(group.places, &place::is_seen);
    // With nothing to show, all rectangles stay empty. paint_group takes that as the sign to paint
    // a bare workspace.
    if (all.empty() || !seen) return made;
    const int row = font().height() + 10;
    made.page = {all.left + 1, all.top + row, all.right - 1, all.bottom - 1};
    if (group.has_documents) {
        made.tabs = {all.left, all.top, all.right, all.top + row};
    } else {
        made.bar = {all.left + 1, all.top + 1, all.right - 1, all.top + row};
        // A single panel needs no tabs, since its title stands in the bar. With more, the page
        // must end where the tabs begin.
        if (seen > 1) made.tabs = {all.left, all.bottom - row, all.right, all.bottom};
        if (seen > 1) made.page.bottom = made.tabs.top;
        // This needs group.shown to be a valid index. docking::show_any sees to that whenever the
        // group has a place that can be seen.
        const auto* const page = control_of<dock_page>(group.places[group.shown].page);
        if (page && page->can_close) made.close = close_in(made.bar);
    }
    // A group lower than its title row would give a page whose bottom lies above its top, so it
    // becomes the plain empty rectangle.
    if (made.page.empty()) made.page = {};
    return made;
}

// When even the shortest tabs have no room, a button lists them all, and those around the shown one are seen.
void dock_area::place_tabs(const node& group, layout& made) const {
    // Both lists run in step: seen has the index in group.places, lengths what that tab would like
    // to have.
    std::vector<std::size_t> seen;
    std::vector<int> lengths;
    for (std::size_t number = 0; number < group.places.size(); ++number) {
        const place& each = group.places[number];
        if (!each.is_seen()) continue;
        const auto* const page = control_of<dock_page>(each.page);
        seen.push_back(number);
        lengths.push_back(draw::measure(font(), title_of(each), title_options()).width + 2 * margin +
                          (group.has_documents && page && page->can_close ? button : 0));
    }
    int room = made.tabs.width(), longest = longest_in(lengths, room);
    std::size_t first = 0, count = seen.size();
    // The list is for tabs that would be cut below 110. Short titles that fit whole need none,
    // however short they are. The greatest length exists, because a row of tabs is made only for a
    // group with a seen place.
    if (longest < least_tab && longest < std::ranges::max(lengths)) {
        made.list = button_at_end(made.tabs);
        // The button takes its own 16 and 4 on each side. A row of 500 then leaves 476, which is
        // room for four tabs of 110.
        room -= button + 8;
        longest = std::clamp(room, 0, least_tab);
        count = std::max<std::size_t>(1, static_cast<std::size_t>(std::max(0, room) / least_tab));
        // This is the position among the seen tabs, not the index in group.places, as hidden
        // places have no tab. The window of tabs moves just far enough to end with the shown one:
        // at position 5 with room for four, first is 2 and tabs 2 to 5 appear.
        const auto shown = static_cast<std::size_t>(std::ranges::find(seen, group.shown) - seen.begin());
        first = shown >= count ? shown - count + 1 : 0;
    }
    int x = made.tabs.left;
    for (std::size_t number = first; number < std::min(seen.size(), first + count); ++number) {
        const int length = std::min(lengths[number], longest);
        made.each_tab[seen[number]] = {x, made.tabs.top, x + length, made.tabs.bottom};
        x += length;
    }
}

draw::rectangle dock_area::close_of_tab(const node& group, std::size_t tab,
                                        const draw::rectangle& area) const {
    const auto* const page = control_of<dock_page>(group.places[tab].page);
    // Panels have their close button in the bar above, so their tabs get none.
    return group.has_documents && page && page->can_close ? close_in(area) : draw::rectangle{};
}

bool dock_area::is_active(const node& group) const {
    // A floating area asks its home, since the active sheet is looked up there. An area without
    // home_ is the home itself.
    const auto* const home = home_ ? control_of<dock_area>(home_) : this;
    if (!home || !home->active() || !home->told_active_ || group.shown >= group.places.size()) return false;
    // A sheet is a child of its page and the group knows pages, so the sheet's parent is compared.
    return GetAncestor(home->active(), GA_PARENT) == group.places[group.shown].page;
}

state dock_area::hot_state(const spot& what) const {
    return theme::when(pressed_ == what, state::pressed) |
           theme::when(hot_ == what && pressed_.what == part::none, state::hot);
}

void dock_area::paint_tab(draw::painter& on, const node& group, std::size_t tab,
                          const draw::rectangle& area) {
    const theme::part kind = group.has_documents ? theme::part::tab_top : theme::part::tab_bottom;
    const spot closes{part::close, &group, tab}, its{part::tab, &group, tab};
    // The close button is a spot of its own, so both spots must count. Otherwise the tab would
    // lose its hot look, when the mouse reaches the button.
    const bool is_hot = hot_ == its || hot_ == closes, is_shown = tab == group.shown;
    const state how = theme::when(is_shown, state::chosen) | theme::when(is_hot, state::hot) |
                      theme::when(!is_active(group), state::inactive);
    theme::paint(on, kind, how, area);
    const draw::rectangle close = close_of_tab(group, tab, area);
    draw::rectangle text = area.shrunk(margin, 0);
    // The text keeps clear of the button even while the button isn't drawn, so the title doesn't
    // change its length when the mouse comes over the tab.
    if (!close.empty()) text.right = close.left - 2;
    on.write(text, title_of(group.places[tab]), font(), theme::text_colour(kind, how), title_options());
    if (!close.empty() && (is_hot || is_shown))
        theme::paint(on, theme::part::caption_close, hot_state(closes), close);
}

void dock_area::paint_group(draw::painter& on, const node& group) {
    const layout parts = layout_of(group);
    if (parts.page.empty() && parts.tabs.empty() && parts.bar.empty())
        return theme::paint(on, theme::part::workspace, state::normal, group.area);
    // The frame overlaps the row of tabs by one pixel, so the two meet without a gap. The tabs are
    // painted after it and must stay so, to lie on top of the shared line.
    draw::rectangle frame = group.area;
    if (group.has_documents)
        frame.top = parts.tabs.bottom - 1;
    else if (!parts.tabs.empty())
        frame.bottom = parts.tabs.top + 1;
    theme::paint(on, theme::part::tab_page, state::normal, frame);
    if (!parts.bar.empty()) {
        const state how = is_active(group) ? state::chosen : state::inactive;
        theme::paint(on, theme::part::caption, how, parts.bar);
        draw::rectangle text = parts.bar.shrunk(margin - 1, 0);
        if (!parts.close.empty()) text.right = parts.close.left - 4;
        on.write(text, title_of(group.places[group.shown]), font(),
                 theme::text_colour(theme::part::caption, how), title_options());
        if (!parts.close.empty())
            theme::paint(on, theme::part::caption_close, how | hot_state({part::close, &group, group.shown}),
                         parts.close);
    }
    for (std::size_t tab = 0; tab < parts.each_tab.size(); ++tab)
        if (!parts.each_tab[tab].empty()) paint_tab(on, group, tab, parts.each_tab[tab]);
    if (!parts.list.empty())
        theme::paint(on, theme::part::drop_button, hot_state({part::list, &group, 0}), parts.list);
}

void dock_area::paint(draw::painter& on) {
    theme::paint(on, theme::part::face, state::normal, area());
    // The tree may have changed since the mouse moved, so the remembered branch is only compared,
    // not read. It is painted when the present tree still has that same branch under hot_place_.
    if (const node* const branch = hot_.what == part::splitter ? hot_.group : nullptr)
        if (const node* const still = docking::splitter_at(root_, hot_place_); still == branch)
            theme::paint(on, theme::part::splitter, state::hot, docking::area_of_splitter(*still));
    docking::for_each_group(root_, [&](const node& group) {
        if (!group.area.empty()) paint_group(on, group);
    });
}

void dock_area::repaint_titles() {
    docking::for_each_group(root_, [&](const node& group) {
        // Whole rows are invalidated, so the titles needn't be measured and the cheaper layout is
        // enough.
        const layout parts = layout_without_tabs(group);
        for (const draw::rectangle& each : {parts.bar, parts.tabs})
            if (!each.empty()) invalidate(each);
    });
}

// For screen readers each tab is a part, in their order.
void dock_area::describe(accessible& what, std::intptr_t number) {
    if (number == OBJID_CLIENT) {
        if (what.role == accessible_role::unknown) what.role = accessible_role::tab_list;
        // Hidden places count too, because the numbering below runs over all places. Both must
        // agree, or a number would name the wrong tab.
        docking::for_each_group(
            root_, [&](const node& group) { what.parts += static_cast<int>(group.places.size()); });
        return;
    }
    docking::for_each_group(root_, [&](const node& group) {
        const auto count = static_cast<std::intptr_t>(group.places.size());
        // Numbers start at 1 and run on through the groups. With groups of 3 and 2, number 4
        // passes the first group, becomes 1 and finds tab 0 of the second. After a match the
        // number falls to 0 or below, so no later group answers as well.
        if (const auto tab = static_cast<std::size_t>(number - 1); number > 0 && number <= count) {
            const layout parts = layout_of(group);
            what.role = accessible_role::tab;
            what.name = title_of(group.places[tab]);
            // A place without a tab, such as a panel alone in its group, is given the place of the
            // title bar. The layout is relative to the window, so it is moved to screen
            // coordinates.
            what.place = (parts.each_tab[tab].empty() ? parts.bar : parts.each_tab[tab])
                             .moved(inner_on_screen(window()).corner());
            what.selectable = true;
            what.selected = tab == group.shown;
        }
        number -= count;
    });
}

}  // namespace gui
