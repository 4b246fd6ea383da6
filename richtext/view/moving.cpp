// Moves the caret by keys and pointer.
#include "draw/text.h"
#include "gui/controls/words.h"
#include "richcontrol.h"

namespace rich_text {

place rich_control::next(place from, gui::text_unit unit) const {
    const story& in = edited_story();
    const std::u16string& text = in[from.paragraph]->text;
    if (from.unit == text.size()) return from.paragraph + 1 < in.size() ? place{from.paragraph + 1, 0} : from;
    return {from.paragraph, unit == gui::text_unit::letter ? draw::next_letter(text, from.unit)
                                                           : gui::next_word(text, from.unit)};
}

place rich_control::previous(place from, gui::text_unit unit) const {
    const story& in = edited_story();
    if (from.unit == 0)
        return from.paragraph > 0 ? place{from.paragraph - 1, in[from.paragraph - 1]->text.size()} : from;
    const std::u16string& text = in[from.paragraph]->text;
    return {from.paragraph, unit == gui::text_unit::letter ? draw::previous_letter(text, from.unit)
                                                           : gui::previous_word(text, from.unit)};
}

bool rich_control::is_right_to_left() const {
    return edited_story()[caret().paragraph]->format.right_to_left;
}

place rich_control::edge_of_line(bool end) const {
    const range line = shown_.line(edited_band(), shown_.line_of(edited_band(), caret()));
    return end ? line.end : line.begin;
}

rich_control::span rich_control::around(place at, gui::text_unit unit) const {
    const story& in = edited_story();
    if (unit == gui::text_unit::letter) return {at, at};
    if (unit == gui::text_unit::line)
        return {{at.paragraph, 0},
                at.paragraph + 1 < in.size() ? place{at.paragraph + 1, 0}
                                             : place{at.paragraph, in[at.paragraph]->text.size()}};
    const gui::text_part word = gui::word_around(in[at.paragraph]->text, at.unit);
    return {{at.paragraph, word.begin}, {at.paragraph, word.end}};
}

place rich_control::position_at(draw::point at, draw::nearest wanted) const {
    return shown_.place_at(edited_band(), in_units(at), page_, wanted);
}

void rich_control::edit(band wanted) {
    if (wanted == edited_band()) return;
    document_.edit(wanted);
    if (shows_papers())
        page_ = page_with(wanted);
    else
        lay_out();
    show_caret();
    invalidate();
}

void rich_control::work_in(band wanted, const std::function<void()>& call) {
    const band here = edited_band();
    const draw::point scrolled = scrolled_;
    edit(wanted);
    call();
    if (here == wanted) return;
    edit(here);
    scroll_to(scrolled);
}

void rich_control::select(place anchor, place caret, bool shows) {
    const selection old = document_.selected();
    document_.select({old.in, anchor, caret});
    document_.end_typing();
    const selection& now = document_.selected();
    if (now != old) {
        next_letter() = {};
        composing({});
    }
    if (!old.is_caret() || !now.is_caret()) {
        if (old.anchor != now.anchor) invalidate_between(old.anchor, now.anchor);
        invalidate_between(old.caret, now.caret);
    }
    if (shows) show_caret();
    update_caret();
}

void rich_control::choose(range wanted) { select(wanted.begin, wanted.end, true); }

void rich_control::move_lines(std::int64_t lines, bool selects) {
    const std::int32_t x = wished_x_ < 0 ? shown_.caret(edited_band(), caret(), page_).left : wished_x_;
    place to = caret();
    for (std::int64_t count = std::abs(lines); count > 0; --count) {
        const auto found = shown_.place_beside_line(edited_band(), to, lines > 0, x);
        if (!found) {
            to = lines > 0 ? end_of_text() : place{};
            break;
        }
        to = *found;
    }
    select(selects ? anchor() : to, to, true);
    wished_x_ = x;
}

void rich_control::move_page(bool forth, bool selects) {
    const draw::rectangle from = shown_.caret(edited_band(), caret(), page_);
    const std::int32_t x = wished_x_ < 0 ? from.left : wished_x_;
    const int page = std::max(text_area().height() - from.height() / units_per_pixel, 20) * (forth ? 1 : -1);
    scroll_to({scrolled_.x, scrolled_.y + page});
    const std::int32_t y = (from.top + from.bottom) / 2 + page * units_per_pixel;
    const bool is_beyond = y < 0 || y >= shown_.papers().area().height;
    const place to = !is_beyond ? shown_.place_at(edited_band(), {x, y}, page_, draw::nearest::caret)
                     : forth    ? end_of_text()
                                : place{};
    select(selects ? anchor() : to, to, true);
    wished_x_ = x;
}

// On pages, a click also chooses between text, header and footer.
void rich_control::press_band(draw::point at) {
    if (!shows_papers()) return;
    const draw::point wanted = in_units(at);
    page_ = shown_.papers().page_at(wanted.y);
    if (!is_preview_) edit(shown_.papers().band_at(wanted));
}

// A click on a picture selects it.
void rich_control::press_picture(draw::point at) {
    if (has_selection()) return;
    const std::u16string& text = edited_story()[caret().paragraph]->text;
    const std::size_t unit = caret().unit;
    const draw::point wanted = in_units(at);
    for (const std::size_t each : {unit, unit - 1}) {
        if (each >= text.size() || text[each] != inset_letter) continue;
        const place begin{caret().paragraph, each}, end{caret().paragraph, each + 1};
        if (format_of(*edited_story()[begin.paragraph], each).inset->is != inset::kind::picture) continue;
        const draw::rectangle left = shown_.caret(edited_band(), begin, page_),
                              right = shown_.caret(edited_band(), end, page_);
        const std::int32_t near = std::min(left.left, right.left), far = std::max(left.left, right.left);
        if (wanted.x < near || wanted.x >= far || wanted.y < left.top || wanted.y >= left.bottom) continue;
        select(begin, end, false);
        if (!gone()) tell(told::picture_selected);
        return;
    }
}

// Tells the parent window when the user has moved the caret into another field.
void rich_control::tell_field(const std::u16string& before) {
    const std::u16string now = name_of_field();
    if (now == before || now.empty()) return;
    const told_name arguments{now.c_str()};
    tell(told::field_selected, &arguments);
}

}  // namespace rich_text
