// Where the caret of an edit can go.
#include "gui/controls/edit/editcontrol.h"
#include "gui/controls/words.h"

namespace gui {

// In a secret edit the whole text counts as one word, so that jumps by word don't tell where its
// spaces are. previous() and around() keep to the same rule.
std::size_t edit_control::next(std::size_t from, text_unit unit) const {
    if (unit == text_unit::letter) return draw::next_letter(text_, from);
    return is_secret() ? text_.size() : next_word(text_, from);
}

std::size_t edit_control::previous(std::size_t from, text_unit unit) const {
    if (unit == text_unit::letter) return draw::previous_letter(text_, from);
    return is_secret() ? 0 : previous_word(text_, from);
}

std::size_t edit_control::edge_of_line(bool end) const {
    const std::size_t line = lines_.at(caret_);
    return end ? end_of_line(line) : lines_[line].begin;
}

// A letter gives an empty span. A line means the whole paragraph, however often it is wrapped, and
// includes its line end, because the span reaches to where the next paragraph begins.
edit_control::span edit_control::around(std::size_t position, text_unit unit) const {
    if (unit == text_unit::letter) return {position, position};
    if (unit == text_unit::line) {
        std::size_t first = lines_.at(position), last = first;
        while (first && lines_.wraps(first - 1)) --first;
        while (lines_.wraps(last)) ++last;
        return {lines_[first].begin, last + 1 < lines_.count() ? lines_[last + 1].begin : text_.size()};
    }
    if (is_secret()) return {0, text_.size()};
    const text_part word = word_around(text_, position);
    return {word.begin, word.end};
}

void edit_control::move_lines(std::int64_t lines, bool selects) {
    const draw::point from = place_of(caret_);
    // The wished x counts from the unscrolled text: a caret at 50 with 200 scrolled away wishes
    // for 250. A negative value means that there is no wish yet.
    const int x = wished_x_ < 0 ? from.x + across_ : wished_x_;
    const auto line = static_cast<std::int64_t>(lines_.at(caret_)) + lines;
    if (line < 0) {
        move(0, selects);
    } else if (line >= static_cast<std::int64_t>(lines_.count())) {
        move(text_.size(), selects);
    } else {
        const std::size_t to =
            position_in_line(static_cast<std::size_t>(line), x - across_, draw::nearest::caret);
        select(selects ? anchor_ : to, to, true);
    }
    // Stored last, whatever the move did to it, so that going through a short line doesn't lose
    // the column.
    wished_x_ = x;
}

void edit_control::move_page(bool forth, bool selects) {
    // One line of the old view stays visible: 10 lines in view make a page of 9. A view of one
    // line still moves by 1.
    const auto page = static_cast<std::int64_t>(std::max<std::size_t>(2, lines_in_view()) - 1);
    scroll_lines(forth ? page : -page);
    move_lines(forth ? page : -page, selects);
}

draw::point edit_control::below_caret() const {
    const draw::point caret = place_of(caret_);
    return {caret.x, caret.y + font().height()};
}

}  // namespace gui
