// What keys do in a view of a Gridlet.
#include "gui/controls/edit/edit.h"
#include "gui/controls/typeahead.h"
#include "gui/keys.h"
#include "gui/typing.h"
#include "viewcontrol.h"
#include "win/sync.h"

namespace gridlet {

namespace {

constexpr std::uintptr_t edit_key = VK_F1 + 1;

bool is_down(int key) { return GetKeyState(key) < 0; }

bool leads_to_row(std::uintptr_t key) {
    return key == VK_UP || key == VK_DOWN || key == VK_PRIOR || key == VK_NEXT;
}

}  // namespace

// The band of a row, or the header of the closed group that hides the row.
band_place view_control::shown_band_of(std::int32_t row) {
    const band_place own = of_->layout().band_of(row);
    const std::vector<band_place> above =
        own.height ? std::vector<band_place>() : of_->layout().bands(own.top - 1, own.top);
    return above.empty() ? own : above.back();
}

std::int32_t view_control::next_row(std::int32_t row, std::int32_t by) {
    layout& shown = of_->layout();
    const std::int32_t count = of_->row_count();
    if (!of_->groups().has_closed()) return std::clamp(row + by, std::min(count, 1), count);
    const std::int64_t room = 8 * std::int64_t{line_height()};
    for (; by && row; by += by < 0 ? 1 : -1) {
        const band_place now = shown_band_of(row);
        const bool is_down = by > 0;
        std::vector<band_place> next = is_down
                                           ? shown.bands(now.top + now.height, now.top + now.height + room)
                                           : shown.bands(now.top - room, now.top);
        std::erase_if(next, [](const band_place& each) {
            return each.kind != band_kind::detail && (each.kind != band_kind::header || each.is_open);
        });
        if (next.empty()) break;
        row = is_down ? next.front().row : next.back().row;
    }
    return row;
}

std::int32_t view_control::next_column(int by, bool is_to_type) {
    const std::vector<element_place> all = items();
    const auto now = std::ranges::find(all, of_->get_column(), &element_place::column);
    if (now == all.end()) return 0;
    const element_place* best = nullptr;
    const auto distance = [&](const element_place& each) {
        const int down = by > 0 ? each.area.top - now->area.bottom : now->area.top - each.area.bottom;
        return std::pair(down, std::abs(each.area.left - now->area.left));
    };
    for (const element_place& each : all) {
        const bool is_there = distance(each).first >= 0 && (!is_to_type || can_edit(each));
        if (is_there && (!best || distance(each) < distance(*best))) best = &each;
    }
    return best ? best->column : 0;
}

void view_control::move_line(int by) {
    const std::int32_t row = of_->current_row(), next = next_row(row, by);
    if (const std::int32_t column = next_column(by, false))
        go_to(row, column);
    else if (next != row)
        go_to(next, 0);
    else if (end_accepted())
        notify(by > 0 ? event::tabdownout : event::tabupout, {});
}

// Ends the typing, unless the text is refused: the next letter replaces the item's value. Returns false when
// the view has gone meanwhile.
bool view_control::end_accepted() {
    if (accept()) end_edit();
    return !is_lost();
}

// Enter leads to the row below, also when storing the text moves one of the two rows. When there is none, it
// leads to the next item below in the same row, as in a form.
void view_control::leave_by_enter() {
    const std::uint32_t here = current_record();
    std::int32_t below = next_row(of_->current_row(), 1);
    const std::int32_t id = below == of_->current_row() ? 0 : of_->get_row_id(below, 0);
    if (!end_accepted() || editor_ || current_record() != here) return;
    below = id ? of_->get_row_from_id(id, 0) : next_row(of_->current_row(), 1);
    if (below && below != of_->current_row())
        go_to(below, 0);
    else if (const std::int32_t column = next_column(1, true))
        go_to(of_->current_row(), column);
}

// Called when no script and no button has used Enter. Does nothing in rows that can't be changed.
void view_control::go_on_by_enter() {
    const auto can_be = [this](const element_place& each) { return can_edit(each); };
    if (has_focus() && current_item() == entered_ && std::ranges::any_of(items(), can_be)) leave_by_enter();
}

bool view_control::move_item(int by) {
    const std::vector<element_place> all = items();
    const auto now = std::ranges::find(all, of_->get_column(), &element_place::column);
    const auto place = now - all.begin() + by;
    if (now != all.end() && place >= 0 && place < std::ssize(all))
        return go_to(of_->current_row(), all[static_cast<std::size_t>(place)].column);
    return true;
}

// In a tree, the right arrow opens a group. The left arrow closes it when the first item is current.
bool view_control::open_or_close(bool opens) {
    const std::int32_t row = of_->current_row();
    const band_place band = shown_band_of(row);
    const auto levels = static_cast<std::int32_t>(of_->shown_definition().groups.size());
    if (!row || !levels || of_->shown_definition().whole[property::style] != u"tree") return false;
    const std::vector<element_place> all = items();
    const bool is_closed = band.kind == band_kind::header;
    const bool is_first = all.empty() || all.front().column == of_->get_column();
    if (opens != is_closed || (!opens && !is_first)) return is_closed;
    opens ? of_->expand(row, band.level) : of_->collapse(row, levels);
    if (!is_lost()) look_again();
    return true;
}

std::vector<element_place> view_control::stops() {
    std::vector<element_place> found = items();
    std::erase_if(found, [this](const element_place& each) {
        return !can_edit(each) && each.of->kind != kinds::document;
    });
    return found;
}

bool view_control::move_to_end(bool last, bool of_rows) {
    const std::vector<element_place> used = stops(), all = used.empty() ? items() : used;
    const std::int32_t count = of_->row_count();
    if (of_rows ? !go_to(last ? count : std::min(count, 1), 0)
                : !all.empty() && !go_to(of_->current_row(), (last ? all.back() : all.front()).column))
        return true;
    notify(of_rows ? (last ? event::scrollend : event::scrollhome)
                   : (last ? event::scrolllineend : event::scrolllinehome),
           {});
    return true;
}

namespace {

std::pair<std::int32_t, std::int32_t> place_for_tab(const element_place& item) {
    const std::int32_t tab = number_of(*item.of, property::tab, 0);
    return {tab ? tab : item.column, item.column};
}

}  // namespace

std::vector<element_place> view_control::tab_stops() {
    std::vector<element_place> found = stops();
    std::ranges::sort(found, {}, place_for_tab);
    return found;
}

// Tab leads to the next item, behind the last one to the next row. Returns false when it leads out of the
// view.
bool view_control::leave_by_tab(bool backwards) {
    const std::vector<element_place> stops = tab_stops();
    const auto now = item_of(of_->get_column());
    const auto place = now ? place_for_tab(*now) : std::pair(0, 0);
    const auto next = backwards ? std::ranges::lower_bound(stops, place, {}, place_for_tab)
                                : std::ranges::upper_bound(stops, place, {}, place_for_tab);
    const bool is_here = next != (backwards ? stops.begin() : stops.end());
    const std::int32_t here = of_->current_row(), row = is_here ? here : next_row(here, backwards ? -1 : 1);
    if (!stops.empty() && here && (is_here || row != here)) {
        const auto stop = is_here ? next - backwards : backwards ? stops.end() - 1 : stops.begin();
        go_to(row, stop->column);
        return true;
    }
    return !accept() || notify(backwards ? event::backtabout : event::tabout, {}) != 0 || is_lost();
}

bool view_control::press_kind(const element_place& item, std::optional<draw::point> place) {
    const placed_item pressed = placed(item);
    const item_kind& kind = kind_of(*item.of, pressed.its_type);
    if (kind.changes != item_kind::change::by_press) return false;
    if (const std::optional<std::u16string> text = kind.pressed(pressed, place)) set_item_text(*text);
    return true;
}

void view_control::type_letter(char16_t letter) {
    const bool erases = letter == u'\b';
    if ((letter < u' ' && !erases) || is_down(VK_CONTROL) || editor_ || has_lost_row()) return;
    const auto item = item_to_change();
    if (!item) return;
    const bool has_text = kind_of(*item->of, placed(*item).its_type).changes < item_kind::change::by_list;
    if (erases && (!has_text || !item_to_edit())) return set_item_text(u"");
    if ((letter == u' ' && press_kind(*item, {})) || is_lost() || !begin_edit()) return;
    if (letter == u' ' && editor_.is_list())
        editor_.drop_down();
    else
        SendMessageW(editor_.window(), WM_CHAR, letter, 0);
}

// Handles a key when the user's row has gone. Returns 0 when it is still to lead on from the current row.
std::intptr_t view_control::press_in_lost_row(std::uintptr_t key, bool control) {
    const bool edits = static_cast<bool>(editor_);
    // Tab leaves a Gridlet that is empty or can't be changed.
    const bool leaves = key == VK_TAB && !edits && (!of_->current_row() || stops().empty());
    const bool chooses =
        leaves || leads_to_row(key) || key == VK_ESCAPE || (control && (key == VK_HOME || key == VK_END));
    misses_row_ = true;
    if (chooses) choose_row();
    if (edits || !chooses || key == VK_ESCAPE) look_again();
    if (!chooses) return edits && key != VK_TAB && key != VK_RETURN ? key_of_editor : key_taken;
    // The row below has taken the place of the lost one, so Down has chosen it already.
    if (key == VK_DOWN || key == VK_ESCAPE || is_lost()) return key_taken;
    return 0;
}

// Handles a key while an editor is open. Returns 0 when the key leads to another item or row.
std::intptr_t view_control::press_in_editor(std::uintptr_t key, bool control, bool shift) {
    const bool pastes = control ? key == 'V' : shift && key == VK_INSERT;
    const bool copies = control && (key == 'C' || key == 'X');
    // These keys copy and paste the whole item in a list. Pasting also replaces a text that is untouched.
    if (editor_.is_list() ? pastes || copies : pastes && editor_.is_untouched()) {
        close_list();
        if (!is_lost() && copies) (void)accept();
        return is_lost() || press_key_on_item(key, control);
    }
    if (editor_.is_list() && key == 'Z' && control && !shift) {
        editor_.give_up_list();
        if (!is_lost()) take_back();
        return key_taken;
    }
    if (editor_.is_open() && key != VK_TAB && key != VK_RETURN) return key_of_editor;
    if (editor_.has_lines() && !control && (key == VK_RETURN || leads_to_row(key))) return key_of_editor;
    return 0;
}

void view_control::drop_letter() { gui::lead_letter(editor_ ? editor_.window() : window(), nullptr); }

// Returns 0 when the view does not use the key, which may then press a button of the window, for example.
std::intptr_t view_control::press_key(std::uintptr_t key) {
    const bool shift = is_down(VK_SHIFT), control = is_down(VK_CONTROL);
    if (told_ && !told_->takes_key()) return drop_letter(), key_taken;
    // The choice in an open list counts before the script of `key` runs.
    if ((key == VK_TAB || key == VK_RETURN) && editor_.take_choice() && !is_lost()) typed();
    if (is_lost()) return 1;
    const bool is_kept =
        notify(event::key, {number_value(static_cast<std::int64_t>(key)), number_value(shift + 2 * control)});
    if (is_kept) drop_letter();
    if (is_kept || is_lost()) return key_of_script;
    if (reads_from_right() && (key == VK_LEFT || key == VK_RIGHT)) key = VK_LEFT + VK_RIGHT - key;
    const bool is_modifier = key >= VK_SHIFT && key <= VK_MENU;
    std::intptr_t answer = !is_modifier && has_lost_row() ? press_in_lost_row(key, control) : 0;
    const bool edits = static_cast<bool>(editor_);
    if (!answer && edits) answer = press_in_editor(key, control, shift);
    if (answer) return answer;
    switch (key) {
        case VK_TAB: return !control && leave_by_tab(shift);
        case VK_ESCAPE:
            if (of_->edited().is_accepting()) return 1;  // a script is being asked about the text
            if (!of_->edited().is_pending() && !edits) return 0;
            end_edit();
            if (!is_lost()) of_->edited().take_back();
            if (!is_lost()) look_again();
            return 1;
        case VK_RETURN:
            if (notify(event::processenter, {}) || is_lost()) return key_of_script;
            if (edits) return leave_by_enter(), 1;
            entered_ = current_item();
            return 0;  // a button of the window may take it
        case VK_UP:
        case VK_DOWN: return move_line(key == VK_DOWN ? 1 : -1), 1;
        case VK_PRIOR:
        case VK_NEXT:
            return go_to(next_row(of_->current_row(), rows_in_page() * (key == VK_NEXT ? 1 : -1)), 0), 1;
        case VK_HOME:
        case VK_END:
            if (edits && (!control || shift || editor_.has_lines())) return 0;
            return press_key_on_item(key, control);
        case 'Z': return control && !shift && take_back();
        default: return !edits && press_key_on_item(key, control);
    }
}

// Ctrl+Z undoes steps in the editor first, then brings back the item's old value.
bool view_control::take_back() {
    if (editor_ && SendMessageW(editor_.window(), EM_CANUNDO, 0, 0)) return false;
    if (!of_->edited().has_begun_here()) return false;
    of_->edited().take_back();
    if (!is_lost()) look_again();
    return true;
}

bool view_control::press_key_on_item(std::uintptr_t key, bool control) {
    switch (key) {
        case VK_LEFT:
        case VK_RIGHT: return open_or_close(key == VK_RIGHT) || move_item(key == VK_RIGHT ? 1 : -1);
        case VK_HOME:
        case VK_END: return move_to_end(key == VK_END, control);
        case edit_key:
            if (const auto item = item_of(of_->get_column());
                !item || !open_document(of_->current_row(), *item))
                begin_edit();
            return true;
        case VK_F4:
            if (begin_edit()) editor_.drop_down();
            return true;
        case 'C': return control && copy();
        case 'X': return control && cut();
        case 'V': return control && paste();
        case VK_INSERT: return is_down(VK_SHIFT) && paste();
        case VK_DELETE:
            if (can_type()) set_item_text(u"");
            return true;
        default: return false;
    }
}

}  // namespace gridlet
