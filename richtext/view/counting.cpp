// Counts lines and characters for scripts: lines as shown, from 1. A paragraph's end is a character of its
// last line.
#include "../document/texts.h"
#include "richcontrol.h"

namespace rich_text {

std::int32_t rich_control::line_count() const {
    // Counts only the band being edited, so the line numbers in this file start again in a header
    // or footer.
    return static_cast<std::int32_t>(shown_.papers().lines(edited_band()));
}

// Returns the range of a line without its end.
range rich_control::letters_of_line(std::size_t line) const {
    range found = shown_.line(edited_band(), line);
    const std::u16string& text = edited_story()[found.begin.paragraph]->text;
    // First takes the line as reaching to the paragraph's end, which holds for its last line. If
    // the next line belongs to the same paragraph, that line's start is the end instead.
    found.end = {found.begin.paragraph, text.size()};
    if (line + 1 < shown_.papers().lines(edited_band())) {
        const place next = shown_.line(edited_band(), line + 1).begin;
        if (next.paragraph == found.begin.paragraph) found.end = next;
    }
    // A forced line break belongs to the line's end, not to its letters. The first test keeps an
    // empty line from losing a unit that is not its own.
    if (found.end.unit > found.begin.unit && text[found.end.unit - 1] == line_end) --found.end.unit;
    return found;
}

std::u16string rich_control::text_of_line(std::size_t line) const {
    return text_of(edited_story(), letters_of_line(line));
}

rich_control::counted_place rich_control::counted(place where) const {
    const std::size_t line = shown_.line_of(edited_band(), where);
    const std::size_t begin = shown_.line(edited_band(), line).begin.unit;
    // In a line that begins at unit 40, unit 45 is character 6. The units are unsigned, so min
    // prevents a wrap-around if the line begins behind the place.
    return {static_cast<std::int32_t>(line + 1),
            static_cast<std::int32_t>(where.unit - std::min(begin, where.unit) + 1)};
}

rich_control::counted_range rich_control::counted_selection() const {
    const range where = selected();
    // An empty selection has no last character, so the second place stays 0, 0. select_counted
    // understands the same form.
    if (where.is_empty()) return {counted(where.begin), {}};
    // The answer names the last selected character, not the place behind it: units 0 to 5 of the
    // first line give characters 1 to 5. An end at unit 0 means that the previous paragraph's end
    // is selected too, so that end is the last character. As the selection is not empty, there is
    // such a paragraph.
    place last = where.end;
    if (last.unit > 0)
        --last.unit;
    else
        last = {last.paragraph - 1, edited_story()[last.paragraph - 1]->text.size()};
    return {counted(where.begin), counted(last)};
}

std::optional<place> rich_control::place_of(counted_place at) const {
    if (at.line < 1 || at.line > line_count() || at.character < 1) return std::nullopt;
    const range letters = letters_of_line(static_cast<std::size_t>(at.line - 1));
    const std::size_t unit = letters.begin.unit + static_cast<std::size_t>(at.character - 1);
    // The place behind the last letter is allowed: in a line of 5 letters, character 6 is valid
    // and 7 is not.
    if (unit > letters.end.unit) return std::nullopt;
    return place{letters.begin.paragraph, unit};
}

// Returns the place behind a character. Line numbers that are too large mean the last line.
place rich_control::place_behind(counted_place at) const {
    const std::size_t line = static_cast<std::size_t>(std::clamp(at.line, 1, line_count()) - 1);
    const range letters = letters_of_line(line);
    const std::size_t unit = letters.begin.unit + static_cast<std::size_t>(std::max(at.character, 0));
    // The character just behind the letters is the line's end, so the place moves across it. In a
    // line of 5 letters, 5 gives unit 5 from its start, 6 goes past the end, and 7 or more falls
    // back to unit 5.
    if (unit == letters.end.unit + 1) return next(letters.end, gui::text_unit::letter);
    return {letters.begin.paragraph, std::min(unit, letters.end.unit)};
}

bool rich_control::place_caret(counted_place at) {
    const auto found = place_of(at);
    if (found) select(*found, *found, true);
    return found.has_value();
}

bool rich_control::select_further(std::int32_t characters, std::int32_t lines) {
    if (characters < 0 || lines < 0) return false;
    const counted_place from = counted(caret());
    // The last character is included, hence the - 1: from character 3, a length of 4 reaches
    // character 6. With further lines, characters counts from the start of the last one.
    const counted_place to{from.line + lines, lines ? characters : from.character + characters - 1};
    if (to.line > line_count()) return false;
    select(caret(), place_behind(to), true);
    return true;
}

bool rich_control::select_counted(counted_range wanted) {
    auto [from, to] = wanted;
    // Lines are limited before the ends are compared, so a line number that is too large means the
    // last line for both.
    from.line = std::min(from.line, line_count());
    to.line = std::min(to.line, line_count());
    // An end of 0, 0 asks for the caret alone. A 0 in only one of the two is refused, as are
    // negative numbers.
    if (to.line < 0 || to.character < 0 || (to.line == 0) != (to.character == 0)) return false;
    if (to.line == 0) return place_caret(from);
    // Ends given backwards are swapped, so the selection runs forwards either way.
    if (std::pair(to.line, to.character) < std::pair(from.line, from.character)) std::swap(from, to);
    const auto begin = place_of(from);
    if (!begin) return false;
    // The start is the place before its character, the end the place behind its own, so both
    // characters are selected. max keeps the end from lying before the start.
    select(*begin, std::max(*begin, place_behind(to)), true);
    return true;
}

}  // namespace rich_text
