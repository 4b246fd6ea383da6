// What keys do in an edit.
#include "gui/controls/edit/editcontrol.h"
#include "gui/keys.h"

namespace gui {

namespace {

enum class letter_kind { space, word, sign, line_end };

letter_kind kind_of(char16_t unit) {
    if (unit == u'\r' || unit == u'\n') return letter_kind::line_end;
    if (unit == u' ' || unit == u'\t' || unit == 0xA0 || unit == 0x3000) return letter_kind::space;
    const bool letter = unit >= 0xC0 || unit == u'_' || (unit >= u'0' && unit <= u'9') ||
                        ((unit | 0x20) >= u'a' && (unit | 0x20) <= u'z');
    return letter && !(unit >= 0x2000 && unit < 0x2070) ? letter_kind::word : letter_kind::sign;
}

bool is_down(int key) { return GetKeyState(key) < 0; }

}  // namespace

std::size_t edit_control::word_end(std::size_t from) const {
    if (is(ES_PASSWORD) || from >= text_.size()) return text_.size();
    const letter_kind kind = kind_of(text_[from]);
    if (kind == letter_kind::line_end) return draw::next_letter(text_, from);
    while (from < text_.size() && kind_of(text_[from]) == kind) ++from;
    while (from < text_.size() && kind_of(text_[from]) == letter_kind::space) ++from;
    return from;
}

std::size_t edit_control::word_begin(std::size_t from) const {
    if (is(ES_PASSWORD)) return 0;
    while (from && kind_of(text_[from - 1]) == letter_kind::space) --from;
    if (!from) return 0;
    const letter_kind kind = kind_of(text_[from - 1]);
    if (kind == letter_kind::line_end) return draw::previous_letter(text_, from);
    while (from && kind_of(text_[from - 1]) == kind) --from;
    return from;
}

edit_control::span edit_control::around(std::size_t position) const {
    if (drag_unit_ == unit::letter) return {position, position};
    if (drag_unit_ == unit::line) {
        std::size_t first = lines_.at(position), last = first;
        while (first && lines_.wraps(first - 1)) --first;
        while (lines_.wraps(last)) ++last;
        return {lines_[first].begin, last + 1 < lines_.count() ? lines_[last + 1].begin : text_.size()};
    }
    if (is(ES_PASSWORD)) return {0, text_.size()};
    if (text_.empty()) return {0, 0};
    const draw::text_line& line = lines_[lines_.at(position)];
    const std::size_t line_end = line.begin + line.length;
    if (position == line_end && position > line.begin) --position;
    if (position == line_end) return {position, position};
    const letter_kind kind = kind_of(text_[position]);
    span found{position, position};
    while (found.begin > line.begin && kind_of(text_[found.begin - 1]) == kind) --found.begin;
    while (found.end < line_end && kind_of(text_[found.end]) == kind) ++found.end;
    return found;
}

void edit_control::move(std::size_t to, bool selects) {
    wished_x_ = -1;
    select(selects ? anchor_ : to, to, true);
}

void edit_control::move_lines(std::int64_t lines, bool selects) {
    const draw::point from = place_of(caret_);
    const int x = wished_x_ < 0 ? from.x + across_ : wished_x_;
    const auto line = static_cast<std::int64_t>(lines_.at(caret_)) + lines;
    if (line < 0) {
        move(0, selects);
    } else if (line >= static_cast<std::int64_t>(lines_.count())) {
        move(text_.size(), selects);
    } else {
        const std::size_t to = position_in_line(static_cast<std::size_t>(line), x - across_);
        select(selects ? anchor_ : to, to, true);
    }
    wished_x_ = x;
}

void edit_control::erase(bool forth, bool word) {
    if (is(ES_READONLY)) return;
    if (anchor_ == caret_) {
        anchor_ = forth ? (word ? word_end(caret_) : draw::next_letter(text_, caret_))
                        : (word ? word_begin(caret_) : draw::previous_letter(text_, caret_));
        if (anchor_ == caret_) return;
    }
    replace_selection({}, word ? by::pasting : by::typing);
}

// Whether the key moves the caret.
bool edit_control::press_arrow(std::uintptr_t key, bool control, bool shift) {
    switch (key) {
        case VK_LEFT:
        case VK_RIGHT: {
            const bool forth = (key == VK_RIGHT) != lines_.options().right_to_left;
            if (anchor_ != caret_ && !shift && !control)
                move(forth ? end() : begin(), false);
            else if (control)
                move(forth ? word_end(caret_) : word_begin(caret_), shift);
            else
                move(forth ? draw::next_letter(text_, caret_) : draw::previous_letter(text_, caret_), shift);
            return true;
        }
        case VK_UP:
        case VK_DOWN:
            if (several_lines()) move_lines(key == VK_UP ? -1 : 1, shift);
            return several_lines();
        case VK_PRIOR:
        case VK_NEXT: {
            if (!several_lines()) return false;
            const auto page = static_cast<std::int64_t>(std::max<std::size_t>(2, lines_in_view()) - 1);
            scroll_to(static_cast<std::int64_t>(first_line_) + (key == VK_PRIOR ? -page : page), across_);
            move_lines(key == VK_PRIOR ? -page : page, shift);
            return true;
        }
        case VK_HOME: move(control ? 0 : lines_[lines_.at(caret_)].begin, shift); return true;
        case VK_END: move(control ? text_.size() : end_of_line(lines_.at(caret_)), shift); return true;
        default: return false;
    }
}

bool edit_control::press(std::uintptr_t key) {
    const bool control = is_down(VK_CONTROL), shift = is_down(VK_SHIFT);
    if (is_down(VK_MENU)) return false;
    if (press_arrow(key, control, shift)) return true;
    const auto send = [&](std::uint32_t message) {
        SendMessageW(window(), message, 0, 0);
        return true;
    };
    if (key == VK_DELETE && shift) return send(WM_CUT);
    if (key == VK_DELETE) return erase(true, control), true;
    if (key == VK_INSERT && shift && !control) return send(WM_PASTE);
    if (!control) return false;
    switch (key) {
        case VK_INSERT:
        case 'C': return send(WM_COPY);
        case VK_BACK: erase(false, true); return true;
        case 'A': select(0, text_.size(), false); return true;
        case 'X': return send(WM_CUT);
        case 'V': return send(WM_PASTE);
        case 'Z':
        case 'Y':
            went_back_ = false;
            if (!is(ES_READONLY)) go_back(key == 'Y' || shift);
            return true;
        default: return false;
    }
}

void edit_control::type(char16_t unit) {
    if (is(ES_READONLY)) return;
    if (unit == u'\b') {
        if (!is_down(VK_CONTROL)) erase(false, false);
        return;
    }
    const bool breaks = unit == u'\r' || unit == u'\n';
    if ((breaks || unit == u'\t') && !several_lines()) return;
    if (breaks) return replace_selection(u"\r\n", by::typing);
    if ((unit < u' ' && unit != u'\t') || unit == 0x7F) return;
    if (unit >= 0xD800 && unit < 0xDC00) {
        first_half_ = unit;
        return;
    }
    std::u16string letter;
    if (const char16_t first = std::exchange(first_half_, u'\0'); unit >= 0xDC00 && unit < 0xE000) {
        if (!first) return;
        letter += first;
    }
    replace_selection(letter += unit, by::typing);
}

}  // namespace gui
