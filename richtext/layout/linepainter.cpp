/*
 * Paints a line in layers, each over the one before: the grounds of letters, input fields, then
 * letters with their tabs, insets and rules, and last the selection. The selection runs the letter
 * pass again in one colour within a clip, so its letters fall exactly on the first ones. Pieces
 * have positions relative to the left edge of `room_`. Letters and rules are placed from the
 * baseline `foot_`, while fills take the full height of the line.
 */
#include "linepainter.h"

#include "wordends.h"

namespace rich_text {

namespace {

constexpr draw::colour sign_ink{120, 140, 170};

}  // namespace

void line_painter::paint(const paragraph& of, const selected_letters& selected) {
    for (const piece& each : letters_.pieces)
        if (!each.format->ground.clear()) fill({each.left, each.right()}, each.format->ground);
    if (!look_.fields.clear())
        for (const field& each : of.fields)
            for (const draw::text_span& span : letters_.spans(each.begin, each.end)) fill(span, look_.fields);
    write({});
    paint_selection(selected);
}

void line_painter::paint_end(const letter_font& font) { write(u"\u00B6", font, letters_.end, sign_ink); }

void line_painter::fill(const draw::text_span& part, draw::colour with) {
    on_.fill({room_.left + part.left, room_.top, room_.left + part.right, room_.bottom}, with);
}

void line_painter::paint_selection(const selected_letters& selected) {
    std::vector<draw::text_span> spans = letters_.spans(selected.begin, selected.end);
    // The selected end of a paragraph is a strip behind the text, as wide as a quarter of the
    // line's height: 300 for a height of 1,200. So a selection is visible in an empty line, too.
    if (selected.has_end) spans.push_back({letters_.end, letters_.end + room_.height() / 4});
    for (const draw::text_span& span : spans) {
        // The clip lasts until the end of this pass of the loop. Without it, write() would give
        // the whole line the selected colour.
        const auto inside =
            on_.clip({room_.left + span.left, room_.top, room_.left + span.right, room_.bottom});
        fill(span, look_.selected_ground);
        write(look_.selected_text);
    }
}

// Letters with their own background have the same colours as on paper.
draw::colour line_painter::ink_of(const text_format& letters) const {
    // Letters with a ground but no colour become black here, since the look's text colour belongs
    // to the sheet's ground, not to theirs.
    if (look_.ground != draw::white && !letters.ground.clear())
        return letters.colour.clear() ? draw::black : letters.colour;
    return letters.colour.clear() ? look_.text : look_.readable(letters.colour);
}

void line_painter::write(const std::optional<draw::colour>& ink) {
    for (const piece& each : letters_.pieces) {
        const draw::colour with = ink.value_or(ink_of(*each.format));
        if (!each.text.empty()) write(each.text, *each.font, each.letters_left(), with, each.is_backwards());
        if (each.is_tab) write_tab(each, with);
        if (each.format->inset && each.text.empty()) paint_inset(each);
        if (look_.shows_blanks) write_blanks(each);
        const std::int32_t em = each.font->em();
        // With an em of 1,800, the underline is 200 below the baseline and the strike 450 above
        // it. Only the strike moves with the rise of the letters.
        if (each.format->underlined) rule(each, foot_ + em / 9, with);
        if (each.format->struck) rule(each, foot_ - each.font->rise() - em / 4, with);
    }
}

void line_painter::write(std::u16string_view text, const letter_font& font, std::int32_t left,
                         draw::colour ink, bool right_to_left) {
    // The painter takes the top of the letters, so their ascent is subtracted from the baseline,
    // which the rise has moved. The rectangle's width of 1 does not limit the text.
    const std::int32_t top = foot_ - font.rise() - font.drawn().ascent();
    on_.write(draw::rectangle::at({room_.left + left, top}, {1, font.drawn().height()}), text, font.drawn(),
              ink, {.right_to_left = right_to_left, .beyond = true});
}

// Leaders end exactly at the stop, so that those of several lines are aligned.
void line_painter::write_tab(const piece& which, draw::colour ink) {
    if (which.leader) {
        // The minimum of 1 avoids a division by zero. In a tab of 1,000, a leader of 300 fits 3
        // times and begins 100 behind the left edge.
        const std::int32_t width = std::max(which.font->width({&which.leader, 1}), 1),
                           count = which.width / width;
        if (count > 0)
            write(std::u16string(static_cast<std::size_t>(count), which.leader), *which.font,
                  which.right() - count * width, ink);
    }
    if (!look_.shows_tabs) return;
    const std::u16string_view arrow = which.is_backwards() ? u"\u2190" : u"\u2192";
    write(arrow, *which.font, which.left + (which.width - which.font->width(arrow)) / 2, sign_ink);
}

void line_painter::write_blanks(const piece& which) {
    const std::size_t letters = without_blanks(which.text, 0, which.text.size()),
                      count = which.text.size() - letters;
    if (count == 0) return;
    // The blanks at the end of the piece share their natural width and the additional `blank`: two
    // blanks of 250 with 60 more get 280 each. In a piece that runs backwards they are at its
    // left.
    const std::int32_t room = which.blank + which.font->width(which.text.substr(letters));
    const std::int32_t from = which.is_backwards() ? which.left : which.right() - room;
    const std::int32_t width = room / static_cast<std::int32_t>(count);
    for (std::int32_t i = 0; i < static_cast<std::int32_t>(count); ++i)
        write(u"\u00B7", *which.font, from + i * width + (width - which.font->width(u"\u00B7")) / 2,
              sign_ink);
}

void line_painter::paint_inset(const piece& which) {
    const draw::rectangle area{room_.left + which.left, foot_ - which.height, room_.left + which.right(),
                               foot_};
    // When the shelf paints nothing, the screen shows a frame, but paper stays empty there.
    if (!look_.frames_pictures && pictures_.paint(on_, area, which.format->inset, look_.on_paper)) return;
    if (!look_.on_paper) on_.shape(draw::shape_kind::rectangle, area, {sign_ink}, {});
}

void line_painter::rule(const piece& along, std::int32_t y, draw::colour ink) {
    const float thick = static_cast<float>(std::max(along.font->em() / 18, 1));
    // Blanks at the end of a line may be beyond its right edge.
    const std::int32_t left = std::max(along.left, 0), right = std::min(along.right(), room_.width());
    if (left < right) on_.line({room_.left + left, y}, {room_.left + right, y}, {ink, thick});
}

}  // namespace rich_text
