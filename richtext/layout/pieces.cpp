/*
 * Cuts a line into pieces, gives them positions and converts between letters and x positions. in()
 * calls part() to cut the line, then works from tab to tab: measure() adds up a section's widths,
 * put_in_order() places its pieces, and then the tab before it gets its width. Until the end,
 * positions count from the edge where lines begin; then in() moves them by the alignment, mirrors
 * them in a paragraph from right to left and sorts them. The finished placed_line answers from
 * these pieces alone.
 */
#include "pieces.h"

#include <unicode/ubidi.h>

#include <algorithm>

#include "win/icu.h"

namespace rich_text {

namespace {

// Hebrew, Arabic and their neighbours, marks that set the direction, and surrogates.
constexpr bool may_turn(char16_t unit) {
    // The ranges may catch too much, since ICU then decides the real levels. High surrogates stand
    // for all letters beyond 0xFFFF, some of which run from right to left.
    return (unit >= 0x0590 && unit < 0x0900) || (unit >= 0x200E && unit <= 0x200F) ||
           (unit >= 0x202A && unit <= 0x202E) || (unit >= 0x2066 && unit <= 0x2069) ||
           (unit >= 0xD800 && unit < 0xDC00) || (unit >= 0xFB1D && unit < 0xFF00);
}

std::vector<std::uint8_t> levels_of(const paragraph& of) {
    const std::u16string& text = of.text;
    // A paragraph from right to left needs levels even without such letters, because Latin words
    // and digits in it still run the other way.
    if (text.empty() || (!of.format.right_to_left && std::none_of(text.begin(), text.end(), may_turn)))
        return {};
    UBiDi* const order = ICU(ubidi_open)();
    UErrorCode status = U_ZERO_ERROR;
    const std::uint8_t base = of.format.right_to_left ? 1 : 0;
    ICU(ubidi_setPara)(order, text.data(), static_cast<std::int32_t>(text.size()), base, nullptr, &status);
    std::vector<std::uint8_t> levels;
    const UBiDiLevel* const given = ICU(ubidi_getLevels)(order, &status);
    // The array belongs to `order`, so it must be copied before ubidi_close(). After a failure the
    // levels stay empty, which the other methods take as text without changes of direction.
    if (U_SUCCESS(status)) levels.assign(given, given + text.size());
    ICU(ubidi_close)(order);
    return levels;
}

// Returns the end of the line without blanks and the line end.
std::size_t seen_end(std::u16string_view text, const text_line& line) {
    // The first test keeps an empty line at the start of the paragraph from reading before the
    // text.
    const bool has_end = line.end > line.begin && text[line.end - 1] == line_end;
    return without_blanks(text, line.begin, has_end ? line.end - 1 : line.end);
}

std::int32_t blanks_at_end(std::u16string_view text) {
    return static_cast<std::int32_t>(text.size() - without_blanks(text, 0, text.size()));
}

}  // namespace

text_facts::text_facts(const paragraph& of)
    : levels(levels_of(of)), has_plain_words(word_ends::are_plain(of.text)) {}

// levels_ refers to a vector inside *facts_, so facts_ must stay declared before it and be held as
// long as the object lives.
letter_places::letter_places(const paragraph& of, const text_room& in, font_table& fonts,
                             const page_numbers& numbers, std::shared_ptr<const text_facts> facts)
    : of_(of),
      in_(in),
      fonts_(fonts),
      numbers_(numbers),
      edges_(of.format, in.width),
      facts_(std::move(facts)),
      levels_(facts_->levels),
      ends_(of.text, facts_->has_plain_words) {}

// Expects a range that isn't empty and has one format. The piece points into the paragraph, the
// font table and the page numbers, so it is valid only while these stay unchanged. A tab leaves
// here with width 0, and in() sets the width later.
piece letter_places::make(std::size_t begin, std::size_t end, const text_format& format,
                          bool ends_line) const {
    piece made{.begin = begin, .end = end, .format = &format, .font = &fonts_.of(format)};
    const char16_t first = of_.text[begin];
    made.is_one = end == begin + 1 && (first == u'\t' || first == line_end || first == inset_letter);
    if (!levels_.empty()) made.level = levels_[begin];
    made.is_tab = first == u'\t';
    if (made.is_tab || first == line_end) return made;
    // An inset letter whose format has no inset is written like an ordinary letter.
    if (first != inset_letter || !format.inset) {
        made.text = std::u16string_view(of_.text).substr(begin, end - begin);
        // A soft hyphen is visible only where the line breaks behind it. Elsewhere it leaves the
        // text to write, but still counts between begin and end, so that positions in the
        // paragraph stay right.
        if (made.text.ends_with(soft_hyphen) && !ends_line) made.text.remove_suffix(1);
    } else if (format.inset->is == inset::kind::picture) {
        const line_room room = room_of(*format.inset, *made.font, in_);
        made.width = room.width;
        made.height = room.above;
        return made;
    } else {
        made.text = format.inset->is == inset::kind::page_number ? numbers_.page : numbers_.count;
    }
    made.width = made.font->width(made.text);
    return made;
}

void letter_places::part(const text_line& line, std::vector<piece>& pieces) const {
    const std::size_t letters_end = seen_end(of_.text, line);
    const auto first = std::ranges::upper_bound(of_.runs, line.begin, {}, &rich_text::run::end);
    auto run = static_cast<std::size_t>(first - of_.runs.begin());
    // A piece ends where the word, the run or the direction ends, whichever comes first. With a
    // word from 0 to 6 and a run that ends at 4, the pieces are 0 to 4 and 4 to 6; `word` stays 6
    // meanwhile, and the next word is looked up only at 6.
    for (std::size_t at = line.begin, word = at; at < line.end;) {
        if (at == word) word = std::min<std::size_t>(ends_.after(at), line.end);
        while (of_.runs[run].end <= at && run + 1 < of_.runs.size()) ++run;
        // `at + 1` lets the loop advance even if the last run ends too early.
        std::size_t end = std::min(word, std::max(of_.runs[run].end, at + 1));
        if (!levels_.empty()) {
            // Blanks at the end of a line come after all other letters, whatever their direction.
            if (at < letters_end) end = std::min(end, letters_end);
            // A piece must have a single level, because put_in_order() moves it as a whole.
            // Setting `end` also ends this loop.
            for (std::size_t unit = at + 1; unit < end; ++unit)
                if (levels_[unit] != levels_[at]) end = unit;
        }
        pieces.push_back(make(at, end, of_.runs[run].format, end == line.end && end < of_.text.size()));
        if (!levels_.empty() && at >= letters_end) pieces.back().level = of_.format.right_to_left;
        at = end;
    }
}

void letter_places::measure(std::span<const piece> pieces, line_section& section) const {
    for (const piece& each : pieces) {
        // Only the first decimal point of a section counts; before_point is below zero until one
        // is found.
        const std::size_t point =
            section.before_point < 0 ? decimal_point(each.text) : std::u16string_view::npos;
        if (point != each.text.npos)
            section.before_point = section.width + each.font->width(each.text.substr(0, point));
        section.width = below(section.width, each.width);
    }
}

// Places the pieces side by side, beginning at the edge where lines begin.
void letter_places::put_in_order(std::span<piece> pieces, std::int32_t from) const {
    std::vector<std::int32_t> order(levels_.empty() ? 0 : pieces.size());
    if (!order.empty()) {
        std::vector<UBiDiLevel> levels;
        for (const piece& each : pieces) levels.push_back(each.level);
        // Fills `order` with the index of the piece for each place from left to right: the levels
        // 0, 1, 1, 0 give 0, 2, 1, 3. From right to left the list is reversed, because positions
        // then count from the right edge until in() mirrors them.
        ICU(ubidi_reorderVisual)(levels.data(), static_cast<std::int32_t>(levels.size()), order.data());
        if (of_.format.right_to_left) std::reverse(order.begin(), order.end());
    }
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        piece& next = pieces[order.empty() ? i : static_cast<std::size_t>(order[i])];
        next.left = from;
        from = below(from, next.width);
    }
}

std::int32_t letter_places::align(const text_line& line, std::span<piece> last_section,
                                  std::int32_t room) const {
    const bool ends_paragraph = line.end == of_.text.size() || of_.text[line.end - 1] == line_end;
    const std::size_t letters_end = seen_end(of_.text, line);
    std::int32_t blanks = 0;  // the number between words
    for (const piece& each : last_section) {
        // Counts the blanks that justification may widen. Blanks behind the last visible letter
        // may hang over the edge, so their width is given back to the room instead.
        if (each.end < letters_end)
            blanks += blanks_at_end(each.text);
        else if (each.end > letters_end && !each.text.empty())
            room += each.font->width(each.text.substr(std::max(letters_end, each.begin) - each.begin));
    }
    room = std::max(room, 0);
    switch (of_.format.alignment) {
        // The result counts from the edge where lines begin, so left alignment in a paragraph from
        // right to left moves the line by the whole room.
        case alignment::left: return of_.format.right_to_left ? room : 0;
        case alignment::right: return of_.format.right_to_left ? 0 : room;
        case alignment::centre: return room / 2;
        case alignment::justified: break;
    }
    if (ends_paragraph) return 0;
    for (piece& each : last_section) {
        if (blanks == 0 || each.end >= letters_end) break;
        const std::int32_t own = blanks_at_end(each.text);
        // Each piece takes its share of what is left, so no rest remains from rounding: a room of
        // 10 for three single blanks gives 3, 3 and 4. The product is computed in 64 bits because
        // it could overflow 32.
        each.blank = static_cast<std::int32_t>(std::int64_t{room} * own / blanks);
        each.width += each.blank;
        room -= each.blank;
        blanks -= own;
    }
    return 0;
}

placed_line letter_places::in(const text_line& line) const {
    std::vector<piece> pieces;
    part(line, pieces);
    line_section section = section_from(line.begin == 0 ? edges_.first : edges_.others);
    std::size_t first = 0;
    // `first` is the index behind the last tab, and 0 means that there was none. Must be called
    // after measure(), as the section's start is taken from the measured section.
    const auto end_tab = [&] {
        if (first == 0) return;
        pieces[first - 1].width = section.start() - pieces[first - 1].left;
        pieces[first - 1].leader = section.stop.leader;
    };
    for (std::size_t tab = 0; tab < pieces.size(); ++tab) {
        if (!pieces[tab].is_tab) continue;
        const std::span<piece> before = std::span(pieces).subspan(first, tab - first);
        measure(before, section);
        put_in_order(before, section.start());
        end_tab();
        pieces[tab].left = section.end();
        section = after_tab(of_.format, edges_, section.end());
        first = tab + 1;
    }
    const std::span<piece> rest = std::span(pieces).subspan(first);
    measure(rest, section);
    // align() must come between measure() and put_in_order(): it needs the room that the measured
    // section leaves, and justification widens pieces before they are placed.
    const std::int32_t moved = align(line, rest, edges_.end - section.end());
    put_in_order(rest, section.start());
    end_tab();
    placed_line placed{std::move(pieces), section.start() + moved};
    if (of_.format.right_to_left) placed.begin = in_.width - placed.begin;
    placed.end = placed.begin;
    for (piece& each : placed.pieces) {
        each.left += moved;
        // Mirrors the piece: in a width of 200, one from 10 to 40 comes to stand from 160 to 190.
        if (of_.format.right_to_left) each.left = in_.width - each.right();
    }
    if (placed.pieces.empty()) return placed;
    const piece &front = placed.pieces.front(), &back = placed.pieces.back();
    // Must happen before sorting, while front and back are still the first and last piece in the
    // text.
    placed.begin = front.is_backwards() ? front.right() : front.left;
    placed.end = back.is_backwards() ? back.left : back.right();
    if (!levels_.empty())
        std::stable_sort(placed.pieces.begin(), placed.pieces.end(),
                         [](const piece& a, const piece& b) { return a.left < b.left; });
    return placed;
}

std::int32_t placed_line::caret(std::size_t unit) const {
    // Tries all pieces, since they are sorted by position and not by their place in the text. A
    // unit in none of them, such as the line's end, gets `end`.
    for (const piece& each : pieces) {
        if (unit < each.begin || unit >= each.end) continue;
        if (each.text.empty() || unit == each.begin) return each.is_backwards() ? each.right() : each.left;
        return each.letters_left() + draw::caret_at(each.font->drawn(), each.text, unit - each.begin,
                                                    {.right_to_left = each.is_backwards()});
    }
    return end;
}

std::size_t placed_line::unit_at(std::int32_t x, draw::nearest wanted) const {
    const auto distance = [x](const piece& to) {
        // right() is already outside: a piece from 10 to 15 has distance 0 at 14 and 1 at 15. A
        // piece without width is at least 1 away, so a neighbour that covers `x` wins.
        return x < to.left ? to.left - x : std::max(x - to.right() + 1, 0);
    };
    const auto nearest = std::min_element(pieces.begin(), pieces.end(), [&](const piece& a, const piece& b) {
        return distance(a) < distance(b);
    });
    if (nearest->is_one) {
        if (wanted == draw::nearest::letter) return nearest->begin;
        const bool is_right = x >= nearest->left + nearest->width / 2;
        // In a piece from right to left, the right half lies before the letter.
        return is_right != nearest->is_backwards() ? nearest->end : nearest->begin;
    }
    return nearest->begin + draw::position_at(nearest->font->drawn(), nearest->text,
                                              x - nearest->letters_left(),
                                              {.right_to_left = nearest->is_backwards()}, wanted);
}

std::vector<draw::text_span> placed_line::spans(std::size_t begin, std::size_t end) const {
    std::vector<draw::text_span> found;
    const auto add = [&](std::int32_t left, std::int32_t right) {
        // Merging with the last span suffices because the pieces come from left to right.
        if (!found.empty() && found.back().right >= left)
            found.back().right = std::max(found.back().right, right);
        else
            found.push_back({left, right});
    };
    for (const piece& each : pieces) {
        const std::size_t from = std::max(begin, each.begin), to = std::min(end, each.end);
        if (from >= to) continue;
        // A whole piece counts with its full width, including the blank from justification and
        // tabs or pictures, which have no text to measure.
        if (from == each.begin && to == each.end) {
            add(each.left, each.right());
            continue;
        }
        for (const draw::text_span& part :
             draw::spans_of(each.font->drawn(), each.text, from - each.begin, to - each.begin,
                            {.right_to_left = each.is_backwards()}))
            add(each.letters_left() + part.left, each.letters_left() + part.right);
    }
    return found;
}

}  // namespace rich_text
