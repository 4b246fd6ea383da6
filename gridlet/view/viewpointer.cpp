// What the mouse does in a view of a Gridlet.
#include "gui/controls/common.h"
#include "gui/pointers.h"
#include "gui/typing.h"
#include "viewcontrol.h"

namespace gridlet {

namespace {

constexpr std::int32_t grip = 4;         // pixels on both sides of a column's edge that can be dragged
constexpr std::int32_t least_width = 8;  // so that a narrowed column can still be seen

}  // namespace

draw::point view_control::corner_of(const band_place& band) {
    return {left_of_bands(), static_cast<int>(band.top - down_) + rows_area().top};
}

view_control::spot view_control::spot_at(draw::point place) {
    spot found;
    const draw::rectangle room = rows_area();
    layout& shown = of_->layout();
    if (!area().contains(place)) return found;
    if (letter_) {
        found.band = shown.band_of(of_->current_row());
        found.is_inside = true;
        for (element_place& each : items())
            if (each.area.contains(place)) found.element = std::move(each);
        return found;
    }
    if (!room.contains(place)) {
        const bool is_above = place.y < room.top;
        found.band = shown.fixed_band(is_above ? band_kind::header : band_kind::footer);
        found.corner.y = is_above ? 0 : room.bottom;
    } else {
        const std::int64_t at = down_ + place.y - room.top;
        const std::vector<band_place> bands = shown.bands(at, at + 1);
        if (bands.empty()) return found;
        found.band = bands.front();
        found.corner.y = corner_of(found.band).y;
    }
    found.corner.x = left_of_bands();
    found.is_inside = true;
    found.element = shown.element_at(found.band, {place.x - found.corner.x, place.y - found.corner.y});
    return found;
}

view_control::spot view_control::spot_under_pointer() {
    POINT place{};
    GetCursorPos(&place);
    ScreenToClient(window(), &place);
    return is_lost() ? spot() : spot_at({place.x, place.y});
}

std::int32_t view_control::edge_at(const spot& where, draw::point place) {
    if (where.band.kind != band_kind::header || where.band.level) return 0;
    std::int32_t found = 0;
    layout& shown = of_->layout();
    const std::int32_t x = shown.turned(place.x - where.corner.x);
    for (const element_place& each : shown.elements(where.band))
        if (each.is_heading && std::abs(x - shown.turned(each.area).right) <= grip) found = each.column;
    return found;
}

// Finds a pressed row again after a script has moved it, and moves `place` with it. When the row has gone,
// the result is not `is_inside`.
view_control::spot view_control::follow(const spot& pressed, draw::point& place) {
    if (letter_ || !pressed.id) return spot_at(place);
    const std::int32_t row = of_->get_row_from_id(pressed.id, 0);
    const band_place band = row ? of_->layout().band_of(row) : band_place();
    if (!band.height) return {.id = pressed.id};
    const draw::point corner = corner_of(band), inside = place - pressed.corner;
    place = {corner.x + inside.x, corner.y + inside.y};
    return {band, of_->layout().element_at(band, inside), corner, true, pressed.id};
}

view_control::spot view_control::spot_pressed(draw::point& place) {
    const bool is_row = !letter_ && rows_area().contains(place);
    for (const shown_row& each : shown_)
        if (is_row && place.y >= each.corner.y && place.y < each.corner.y + each.height)
            return follow({.corner = each.corner, .id = each.id}, place);
    return spot_at(place);
}

// Runs the script of a pointer's event; the host converts the units. Returns false when the view has gone.
bool view_control::tell_pointer(event happened, draw::point place) {
    return tell_pointer(happened, place, spot_at(place));
}

bool view_control::tell_pointer(event happened, draw::point place, const spot& where) {
    const std::int32_t row = where.band.kind == band_kind::detail ? where.band.row : 0;
    const std::u16string name = where.element ? where.element->of->name : u"";
    notify(happened, {number_value(place.x), number_value(place.y), number_value(row), text_value(name)});
    return !is_lost();
}

bool view_control::tell_press(event happened, draw::point place) {
    const spot where = spot_pressed(place);
    return tell_pointer(happened, place, where);
}

// Handles a press on a heading, a button or the header of a group.
bool view_control::press_part(const spot& where, draw::point place, bool twice) {
    if (const std::int32_t column = edge_at(where, place)) {
        held_ = {held_part::edge, column, 0, {}, place, item_of(column) ? item_of(column)->area.width() : 0};
        return true;
    }
    const bool is_button = where.element && where.element->of->kind == kinds::button;
    if (where.band.kind == band_kind::header && where.band.level && !is_button) {
        const std::int32_t level = where.band.level, row = where.band.row;
        const std::int32_t sign = of_->layout().turned(place.x - where.corner.x);
        if (twice || (sign >= (level - 1) * tree_indent && sign < level * tree_indent))
            where.band.is_open ? of_->collapse(row, level) : of_->expand(row, level);
        else
            of_->select_tree_node(row, level, true);
        if (!is_lost() && editor_ && is_in_closed_group() && accept()) end_edit();
        if (!is_lost()) look_again();
        return true;
    }
    const bool is_heading =
        where.element && where.element->is_heading && where.band.kind == band_kind::header;
    if (!is_button && !is_heading) return false;
    held_ = {is_button ? held_part::button : held_part::heading,
             where.element->column,
             where.band.row,
             where.element->of->name,
             place,
             0};
    return true;
}

void view_control::press_item(const spot& where, draw::point place) {
    if (where.band.kind != band_kind::detail) return;
    const std::int32_t row = where.band.row,
                       column = where.element && !where.element->is_heading ? where.element->column : 0;
    const std::int32_t id = of_->get_row_id(row, 0);
    const auto is_there = [&] {
        return column && of_->get_row_id(of_->current_row(), 0) == id && column == of_->get_column();
    };
    const bool is_other_row = row != of_->current_row();
    if (editor_ && is_there() && is_in_user_item()) return;
    // Scripts may hide the item, lead elsewhere, or change the definition.
    (void)go_to(row, column);
    if (is_lost() || !is_there()) return;
    const auto item = item_of(column);
    if (!item || !can_edit(*item)) return;
    // The first click on another row opens no list, which would cover the next rows.
    if (is_other_row && kind_of(*item->of, placed(*item).its_type).changes == item_kind::change::by_list)
        return;
    if (press_kind(*item, draw::point{place.x - where.corner.x, place.y - where.corner.y}) || !begin_edit())
        return;
    if (editor_.is_list()) return editor_.drop_down();
    editor_.press(place);
}

// Opens the document of an item; false when the item has none.
bool view_control::open_document(std::int32_t row, const element_place& item) {
    if (!row || item.is_heading || item.of->kind != kinds::document) return false;
    // When the document can't be read, the script of `dberror` is told why.
    (void)of_->run_document(row, {item.column}, 0, window());
    return true;
}

// The first click may have opened an editor, so the window does not see a double click.
bool view_control::is_second_click(draw::point place) {
    const std::uint32_t now = gui::time_of_press();
    const bool is_soon = now - clicked_at_ <= GetDoubleClickTime();
    const bool is_near = std::abs(place.x - clicked_.x) <= 4 && std::abs(place.y - clicked_.y) <= 4;
    const bool is_second = editor_ && is_soon && is_near;
    clicked_at_ = is_second ? 0 : now;
    clicked_ = place;
    return is_second;
}

void view_control::note_click(const spot& where) {
    of_->note_click(where.band.kind == band_kind::detail ? where.band.row : 0,
                    where.element ? where.element->column : 0);
}

bool view_control::choose(const spot& where) {
    if (!has_focus() && !gui::lead_press(window())) return false;
    if (is_lost()) return false;
    note_click(where);
    if (where.band.kind != band_kind::detail) return true;
    return go_to(where.band.row, where.element && !where.element->is_heading ? where.element->column : 0);
}

void view_control::press(draw::point place, bool twice) {
    const spot seen = spot_pressed(place);
    if (!has_focus() && !gui::lead_press(window())) return;
    if (is_lost()) return;
    if (letter_) letter_.press(place);
    if (noticed_.contains(place)) return;  // the notice hides the rows there
    if (seen.id && !seen.is_inside) {      // the pressed row has gone
        if (accept()) end_edit(), user_row_ = static_cast<std::uint32_t>(seen.id);
        return;
    }
    const spot pressed = follow(seen, place);
    note_click(pressed);
    // A press on the edge of a heading changes the column's width, and runs no script of `clicked`.
    if (!edge_at(pressed, place) &&
        !tell_pointer(twice ? event::doubleclicked : event::clicked, place, pressed))
        return;
    // The script may have led the user elsewhere, such as to another window.
    if (!has_focus()) return;
    const spot now = follow(pressed, place);
    if (GetCapture() == window()) {  // the script drags the Gridlet, together with the pressed row
        if (!choose(now) && !gone() && GetCapture() == window()) ReleaseCapture();
        return;
    }
    if (!now.is_inside) return;
    if (!press_part(now, place, twice)) {
        press_item(now, place);
        if (twice && !is_lost() && now.band.kind == band_kind::detail && now.element)
            open_document(now.band.row, *now.element);
        return;
    }
    if (held_.what != held_part::nothing && !gone()) SetCapture(window());
    if (!gone()) invalidate();
}

void view_control::move_pointer(draw::point place) {
    if (held_.what == held_part::edge) {
        const std::int32_t wider = place.x - held_.from.x;
        const std::int32_t width = std::max(least_width, held_.width + (reads_from_right() ? -wider : wider));
        of_->set_width({held_.column}, width);
        return look_again();
    }
    const spot where = spot_at(place);
    const bool is_heading =
        where.element && where.element->is_heading && where.band.kind == band_kind::header;
    const std::int32_t hot = is_heading ? where.element->column : 0;
    if (std::exchange(hot_heading_, hot) != hot) invalidate();
    gui::set_pointer(window(), edge_at(where, place) ? IDC_SIZEWE : IDC_ARROW);
    tell_pointer(event::mousemove, place);
}

void view_control::release(draw::point place) {
    const held_part held = std::exchange(held_, {});
    if (GetCapture() == window()) ReleaseCapture();
    if (is_lost()) return;
    invalidate();
    if (!tell_press(event::lbuttonup, place) || held.what != held_part::button) return;
    const spot where = spot_pressed(place);
    if (!where.element || where.element->of->name != held.name || where.band.row != held.row) return;
    if (notify(event::buttonclicking, {number_value(held.row), text_value(held.name)}) || is_lost()) return;
    notify(event::buttonclicked, {number_value(held.row), number_value(0), text_value(held.name)});
}

// A press on an editor counts for its item, though the editor may be larger.
draw::point view_control::behind_editor(draw::point place) {
    const auto item = editor_ ? item_of(user_column_) : std::nullopt;
    const std::int32_t row = of_->get_row_from_id(static_cast<std::int32_t>(user_row_), 0);
    if (!item || !row) return place;
    if (!editor_.area().contains(place)) return place;
    const draw::rectangle area = place_of_item(row, *item);
    return {std::clamp(place.x, area.left, area.right - 1), std::clamp(place.y, area.top, area.bottom - 1)};
}

std::optional<std::intptr_t> view_control::answer_pointer(std::uint32_t number, std::intptr_t second) {
    const bool is_button = number == WM_LBUTTONDOWN || number == WM_LBUTTONDBLCLK || number == WM_LBUTTONUP;
    const draw::point place = is_button ? behind_editor(gui::place_in(second)) : gui::place_in(second);
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: {
            const bool twice = is_second_click(place) || number == WM_LBUTTONDBLCLK;
            press(place, twice);
            return twice;
        }
        case WM_LBUTTONUP: release(place); return 0;
        case WM_MOUSEMOVE: move_pointer(place); return 0;
        case WM_MOUSELEAVE:
            if (std::exchange(hot_heading_, 0)) invalidate();
            return 0;
        case WM_CAPTURECHANGED:
            if (held_.what != held_part::nothing) invalidate();
            held_ = {};
            return 0;
        case WM_RBUTTONDOWN: tell_press(event::rbuttondown, place); return 0;
        case WM_RBUTTONDBLCLK: tell_press(event::rbuttondblclk, place); return 0;
        // The window's default procedure opens the context menu.
        case WM_RBUTTONUP: tell_press(event::rbuttonup, place); return std::nullopt;
        default: return std::nullopt;
    }
}

}  // namespace gridlet
