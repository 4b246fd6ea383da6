#include "gui/controls/edit/edit.h"

#include "gui/clipboard.h"
#include "gui/controls/common.h"
#include "gui/controls/edit/editcontrol.h"
#include "gui/typing.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "shr/country.h"
#include "shr/textview.h"

namespace gui {

namespace {

// Returns the position that a message names; below 0 it is the end.
std::size_t position_in(std::intptr_t value, std::size_t length) {
    const auto position = static_cast<std::int32_t>(value);
    return position < 0 ? length : std::min(static_cast<std::size_t>(position), length);
}

// Returns the largest length up to `units` that cuts no letter in two.
std::size_t whole_letters(std::u16string_view text, std::size_t units) {
    if (units >= text.size()) return text.size();
    const std::size_t last = draw::previous_letter(text, units);
    return draw::next_letter(text, last) == units ? units : last;
}

// The place of the caret in a new text. At the end of the old text it goes to the end of the new one, where
// the user writes on.
std::size_t place_for_writing(std::u16string_view old, std::u16string_view now, std::size_t place) {
    const bool has_other_size = old.size() != now.size();
    return has_other_size && place >= old.size() ? now.size() : place_in_new_text(old, now, place);
}

}  // namespace

void edit_control::put(std::size_t from, std::size_t to, std::u16string_view text) {
    const std::size_t lines = lines_.count(), first = lines_.at(from);
    text_.replace(from, to - from, text);
    told_.reset();
    update_shown();
    lines_.replaced(shown(), from, to - from, text.size());
    anchor_ = caret_ = from + text.size();
    wished_x_ = -1;
    // A wrapped word may have gone back to the line above.
    if (lines_.count() == lines && !lines_.options().wrap)
        invalidate_lines(first, lines_.at(caret_));
    else
        invalidate_lines(first ? first - 1 : 0, std::max(lines, lines_.count()));
}

void edit_control::set_case(std::u16string& text) const {
    if (is(ES_UPPERCASE)) shr::make_upper(text, shr::user_country());
    if (is(ES_LOWERCASE)) shr::make_lower(text, shr::user_country());
}

// While the edit has the focus, the caret stays among the same letters, and what the user has typed is still
// told. A text that comes into an empty line in which nothing was typed is selected, as after the Tab key, so
// that typing replaces it.
void edit_control::set_text(std::u16string text) {
    const bool is_new = written(text_).empty() && !modified_ && !several_lines();
    modified_ = modified_ && focused();
    if (text == text_) return;
    const std::u16string_view now = written(text);
    const std::u16string old(written(text_));
    anchor_ = focused() && !is_new ? place_for_writing(old, now, anchor_) : 0;
    caret_ = focused() ? place_for_writing(old, now, caret_) : 0;
    const std::u16string before = std::exchange(text_, std::move(text));
    update_shown();
    // When a log has grown, only its new lines are measured.
    if (!before.empty() && drawn_.empty() && text_.starts_with(before))
        lines_.replaced(text_, before.size(), 0, text_.size() - before.size());
    else
        lines_.rebuild(shown());
    history_.clear();
    went_back_ = false;
    wished_x_ = -1;
    forget_half_letter();
    if (focused())
        show_caret();
    else
        first_line_ = 0, across_ = 0;
    update_bars();
    update_caret();
    invalidate();
}

// When a script that handles a change assigns the same text again, that is not told once more.
void edit_control::take_text(std::u16string_view given) {
    std::u16string text(given);
    set_case(text);
    const bool is_told = is_telling_ && text == text_;
    set_text(std::move(text));
    if (!several_lines() && !is_told) tell_change();
}

// The buffer's first unit tells its size. No 0 is written behind the line.
std::intptr_t edit_control::get_line(std::size_t line, char16_t* to) const {
    if (!to || line >= lines_.count()) return 0;
    const draw::text_line& found = lines_[line];
    return static_cast<std::intptr_t>(
        text_.copy(to, std::min<std::size_t>(found.length, to[0]), found.begin));
}

// Returns the length of the line at a position; below 0 that of the lines with the selection, without the
// selected text.
std::size_t edit_control::length_of_line(std::int64_t position) const {
    if (position >= 0) {
        const auto at = static_cast<std::size_t>(position);
        return at > text_.size() ? 0 : lines_[lines_.at(at)].length;
    }
    const draw::text_line &first = lines_[lines_.at(begin())], &last = lines_[lines_.at(end())];
    return begin() - first.begin + (last.begin + last.length - std::min(end(), last.begin + last.length));
}

static std::u16string joined_lines(std::u16string_view text) {
    std::u16string joined;
    for (const char16_t letter : text)
        if (letter != u'\r' && letter != u'\n' && letter != u'\t')
            joined += letter;
        else if (!joined.empty() && joined.back() != u' ')
            joined += u' ';
    if (text.ends_with(u'\n') && joined.ends_with(u' ')) joined.pop_back();
    return joined;
}

// Returns what of a text this edit takes. Lines and cells that are pasted into an edit of one line are
// joined.
std::u16string edit_control::allowed(std::u16string_view text, by how) const {
    std::u16string result = several_lines() || how == by::program ? std::u16string(text) : joined_lines(text);
    set_case(result);
    return result;
}

draw::size edit_control::used() const {
    return {lines_.widest(), static_cast<int>(lines_.count()) * font().height()};
}

// An edit that doesn't scroll by itself takes only what it can show.
bool edit_control::has_room(draw::size before) const {
    const draw::size now = used(), room = text_area().area();
    if (!several_lines()) return is(ES_AUTOHSCROLL) || now.width <= std::max(room.width, before.width);
    return is(ES_AUTOVSCROLL) || can_scroll(WS_VSCROLL) || now.height <= std::max(room.height, before.height);
}

// Puts in as much of the text as there is room for, and returns its length.
std::size_t edit_control::put_what_fits(std::size_t from, std::u16string_view text, draw::size before) {
    std::size_t fits = 0, too_long = text.size();
    while (too_long - fits > 1) {
        const std::size_t half = fits + (too_long - fits) / 2;
        put(from, caret_, text.substr(0, half));
        (has_room(before) ? fits : too_long) = half;
    }
    fits = whole_letters(text, fits);
    put(from, caret_, text.substr(0, fits));
    return fits;
}

void edit_control::replace_selection(std::u16string_view text, by how, bool can_undo) {
    replace(text, how, can_undo, marked());
}

// `before` is what was selected when the user made the change.
void edit_control::replace(std::u16string_view source, by how, bool can_undo, const marked_text& before) {
    std::u16string text = allowed(source, how);
    const std::size_t from = begin(), to = end(), others = text_.size() - (to - from);
    const std::size_t wanted = text.size();
    text.resize(whole_letters(text, limit_ > others ? limit_ - others : 0));
    const std::u16string removed = text_.substr(from, to - from);
    if (wanted ? text.empty() : removed.empty()) {
        if (wanted) tell_parent(EN_MAXTEXT);
        return;
    }
    const draw::size room = used();
    put(from, to, text);
    if (how != by::program && !text.empty() && !has_room(room)) {
        text.resize(put_what_fits(from, text, room));
        if (text.empty()) {
            put(from, from, removed);
            anchor_ = from;
            tell_parent(EN_MAXTEXT);
            return;
        }
    }
    note({{from, removed, text}, before, marked(), step_of(text, how, before.anchor != before.caret)},
         can_undo);
    modified_ = true;
    show_caret();
    told_ = {from, removed.size(), text, text_.size()};
    tell_change();
    if (text.size() < wanted && !gone()) tell_parent(EN_MAXTEXT);
}

void edit_control::note(edit_history::step made, bool can_undo) {
    const bool is_new = made.change.removed != made.change.inserted;
    if (can_undo)
        history_.add(std::move(made));
    else if (is_new)
        history_.clear();
    went_back_ = false;
}

void edit_control::change(const std::u16string& text, std::size_t caret, text_step kind, bool can_undo) {
    const std::u16string before = text_;
    const marked_text was_marked = marked();
    if (before != text) put(0, before.size(), text);
    anchor_ = caret_ = std::min(caret, text.size());
    show_caret();
    update_caret();
    // Typing a letter that stands there already, and erasing one that doesn't show, are steps, too.
    if (before == text && marked() == was_marked && kind != text_step::erased) return;
    note({{0, before, text}, was_marked, marked(), kind}, can_undo);
    if (before == text) return;
    modified_ = true;
    tell_change();
}

void edit_control::tell_change() {
    update_bars();
    update_caret();
    const bool was_telling = std::exchange(is_telling_, true);
    tell_parent(EN_UPDATE);
    told_.reset();
    if (!gone()) tell_parent(EN_CHANGE);
    is_telling_ = was_telling;
}

bool edit_control::change_back(bool forth) {
    const edit_history::step* const found = forth ? history_.forth() : history_.back();
    if (!found) return false;
    const edit_history::step step = *found;  // a copy: the parent may change the history
    const text_change& change = step.change;
    const std::u16string &out = forth ? change.removed : change.inserted,
                         &in = forth ? change.inserted : change.removed;
    put(change.place, change.place + out.size(), in);
    const marked_text& marked = forth ? step.after : step.before;
    anchor_ = marked.anchor;
    caret_ = marked.caret;
    show_caret();
    if (in == out) return update_caret(), true;
    modified_ = true;
    // The signs in the empty places of a mask belong to no text that a parent keeps.
    if (written(text_).size() == text_.size()) told_ = {change.place, out.size(), in, text_.size()};
    tell_change();
    return true;
}

void edit_control::copy() const {
    if (begin() == end() || is(ES_PASSWORD)) return;
    put_text_on_clipboard(std::u16string_view(text_).substr(begin(), end() - begin()));
}

void edit_control::cut() {
    if (begin() == end() || is(ES_PASSWORD)) return;
    copy();
    replace_selection({}, by::pasting);
}

void edit_control::paste() {
    if (is(ES_READONLY)) return;
    const std::u16string text = text_on_clipboard();  // may take a while, but runs no procedure
    if (!text.empty()) replace_selection(text, by::pasting);
}

void edit_control::select(std::size_t anchor, std::size_t caret, bool show) {
    const std::size_t old_begin = begin(), old_end = end();
    const bool was_empty = anchor_ == caret_;
    anchor_ = std::min(anchor, text_.size());
    caret_ = std::min(caret, text_.size());
    history_.pause();
    if (!was_empty || anchor_ != caret_)
        invalidate_lines(lines_.at(std::min(old_begin, begin())), lines_.at(std::max(old_end, end())));
    if (show) show_caret();
    update_caret();
}

std::optional<std::intptr_t> edit_control::answer_edit(std::uint32_t number, std::uintptr_t first,
                                                       std::intptr_t second) {
    const auto as_answer = [](std::size_t value) { return static_cast<std::intptr_t>(value); };
    const auto line_of_first = [&] {
        return static_cast<std::int32_t>(first) < 0
                   ? lines_.at(caret_)
                   : static_cast<std::size_t>(static_cast<std::uint32_t>(first));
    };
    switch (number) {
        case EM_GETSEL: {
            if (first) *reinterpret_cast<std::uint32_t*>(first) = static_cast<std::uint32_t>(begin());
            if (second) *reinterpret_cast<std::uint32_t*>(second) = static_cast<std::uint32_t>(end());
            return end() > 0xFFFF ? -1 : as_answer(begin() | end() << 16);
        }
        case EM_SETSEL:
            if (static_cast<std::int32_t>(first) < 0)
                select(end(), end(), false);
            else
                select(position_in(static_cast<std::intptr_t>(first), text_.size()),
                       position_in(second, text_.size()), false);
            return 0;
        case EM_SCROLLCARET:
            show_caret();
            update_caret();
            return 1;
        case EM_LINESCROLL:
            if (!several_lines()) return 0;
            scroll_to(static_cast<std::int64_t>(first_line_) + static_cast<std::int32_t>(second),
                      across_ + std::int64_t{static_cast<std::int32_t>(first)} * font().average_width());
            return 1;
        case EM_GETFIRSTVISIBLELINE: return as_answer(first_line_);
        case EM_GETMODIFY: return modified_;
        case EM_SETMODIFY: modified_ = first != 0; return 0;
        case EM_GETLINECOUNT: return as_answer(lines_.count());
        case EM_LINEINDEX: {
            const std::size_t line = line_of_first();
            return line < lines_.count() ? as_answer(lines_[line].begin) : -1;
        }
        case EM_LINELENGTH: return as_answer(length_of_line(static_cast<std::int32_t>(first)));
        case EM_LINEFROMCHAR:
            return as_answer(lines_.at(static_cast<std::int32_t>(first) < 0
                                           ? begin()
                                           : position_in(static_cast<std::intptr_t>(first), text_.size())));
        case EM_GETLINE: return get_line(several_lines() ? first : 0, reinterpret_cast<char16_t*>(second));
        case EM_REPLACESEL:
            if (const auto* const text = reinterpret_cast<const char16_t*>(second))
                replace_selection(text, by::program, first != 0);
            return 0;
        case EM_LIMITTEXT:
            limit_ = first ? std::min<std::size_t>(static_cast<std::uint32_t>(first), no_limit) : no_limit;
            return 0;
        case EM_CANUNDO: return history_.can_go_back() || went_back_;
        case WM_UNDO:
        case EM_UNDO: {
            const bool forth = went_back_ && history_.can_go_forth();
            went_back_ = !forth && history_.can_go_back();
            return change_back(forth);
        }
        case EM_SETTABSTOPS: {
            const auto* const stops = reinterpret_cast<const std::int32_t*>(second);
            stops_.assign(stops, stops ? stops + first : nullptr);
            changed();
            invalidate();
            return 1;
        }
        case EM_SETREADONLY: {
            const styles old = style_of(window());
            set_style(window(),
                      {first ? old.style | ES_READONLY : old.style & ~ES_READONLY, old.extended_style});
            return 1;
        }
        case EM_SETMARGINS:
            if (first & edit::EC_LEFTMARGIN) left_margin_ = static_cast<std::uint16_t>(second);
            if (first & edit::EC_RIGHTMARGIN) right_margin_ = static_cast<std::uint16_t>(second >> 16);
            changed();
            invalidate();
            return 0;
        case EM_SETCUEBANNER:
            if (several_lines()) return 0;
            cue_with_focus_ = first != 0;
            cue_ = second ? reinterpret_cast<const char16_t*>(second) : u"";
            invalidate();
            return 1;
        default: return std::nullopt;
    }
}

void edit_control::start() {
    changed();
    std::u16string text = kept_text(window());
    set_case(text);
    set_text(std::move(text));
    DefWindowProcW(window(), WM_SETTEXT, 0, 0);  // only the edit keeps the text from now on
    set_pointer(window(), IDC_IBEAM);
}

void edit_control::take_focus(bool is_here) {
    if (has_gone_on(window())) history_.pause();
    if (!is_here) {
        hide_caret(window());
        composing_.clear();
        forget_half_letter();
        tell_parent(EN_KILLFOCUS);
        return;
    }
    // No scrolling at a click, which is meant for the letters that the user sees.
    if (!has_selection() && !is_pressed()) show_caret();
    update_caret();
    tell_parent(EN_SETFOCUS);
}

std::intptr_t edit_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_CREATE:
        case WM_SETFOCUS:
        case WM_KILLFOCUS: {
            const std::intptr_t result = control::handle(number, first, second);
            if (gone()) return result;
            number == WM_CREATE ? start() : take_focus(number == WM_SETFOCUS);
            return result;
        }
        case WM_SETTEXT: {
            const auto* const text = reinterpret_cast<const char16_t*>(second);
            take_text(text ? std::u16string_view(text) : std::u16string_view());
            return 1;
        }
        case WM_GETTEXT: return give_text(text_, first, second);
        case WM_GETTEXTLENGTH: return static_cast<std::intptr_t>(text_.size());
        case WM_CUT:
            if (!is(ES_READONLY)) cut();
            return 0;
        case WM_COPY: copy(); return 0;
        case WM_PASTE: paste(); return 0;
        case WM_CLEAR:
            if (!is(ES_READONLY)) replace_selection({}, by::pasting);
            return 0;

        case WM_CONTEXTMENU: open_menu(second); return 0;
        case WM_COMMAND: take_command(first & 0xFFFF); return 0;
        case WM_KEYDOWN: {
            const std::size_t old_begin = begin(), old_end = end();
            if (!press(first)) break;
            if (!gone() && (begin() != old_begin || end() != old_end)) offer_chosen();
            return 0;
        }
        case WM_CHAR: type(static_cast<char16_t>(first)); return 0;
        case WM_HSCROLL:
        case WM_VSCROLL: scroll_by_bar(number == WM_VSCROLL, first); return 0;
        default: {
            if (answer_pointer(number, first, second)) return 0;
            if (gone()) return 0;
            if (const auto result = answer_edit(number, first, second)) return *result;
        }
    }
    return gone() ? 0 : control::handle(number, first, second);
}

std::unique_ptr<control> make_edit(HWND window) { return std::make_unique<edit_control>(window); }

namespace edit {

selection selected(HWND window) {
    std::uint32_t begin = 0, end = 0;
    SendMessageW(window, EM_GETSEL, reinterpret_cast<WPARAM>(&begin), reinterpret_cast<LPARAM>(&end));
    return {begin, end};
}

std::optional<replacement> replaced(HWND window) {
    const auto* const own = control_of<edit_control>(window);
    return own ? own->told() : std::nullopt;
}

void select(HWND window, selection wanted) {
    SendMessageW(window, EM_SETSEL, wanted.begin, static_cast<LPARAM>(wanted.end));
    SendMessageW(window, EM_SCROLLCARET, 0, 0);
}

}  // namespace edit

}  // namespace gui
