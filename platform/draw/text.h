// Texts in an area: lines, tabs, ampersands, what is left out when the room is short, and where a caret
// stands. painter::write draws with the same options as measure and break_lines take, and agrees with them.
//
// Positions and lengths count UTF-16 units.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "draw/font.h"
#include "draw/geometry.h"

namespace draw {

enum class align : unsigned char { left, centre, right };
enum class level : unsigned char { top, middle, bottom };
enum class ampersands : unsigned char {
    plain,       // are letters as others
    underlined,  // mark the next letter, which is underlined; && is one ampersand
    hidden       // the same without the line
};
enum class shorten : unsigned char { no, end, path };  // "Customer na...", "/home/.../orders.sru"

struct text_options {
    align across = align::left;
    level down = level::top;
    bool wrap = false;    // also between words where the width ends
    bool single = false;  // line ends in the text are spaces
    ampersands marks = ampersands::plain;
    shorten too_long = shorten::no;
    bool right_to_left = false;
    bool beyond = false;         // is not cut at the edge of its area
    int tab = 0;                 // distance of tab stops; 0: eight average letters
    std::span<const int> stops;  // the first ones, when they have places of their own
};

// The room that a text needs. A width of 0 or less is no limit.
size measure(const font&, std::u16string_view, const text_options& = {}, int width = 0);

// Line ends are CR, LF or both. Ampersands are letters here.
struct text_line {
    std::size_t begin, length;  // without its line end
    int width;                  // without the spaces at its end
};
std::vector<text_line> break_lines(const font&, std::u16string_view, const text_options&, int width);

// For one line that is written as a whole from x = 0 on. With the usual letters a caret stands at the width
// of what precedes it; letters from right to left go the other way.
int caret_at(const font&, std::u16string_view line, std::size_t position, const text_options& = {});
enum class nearest : unsigned char { caret, letter };  // the place for a caret, or the letter that covers x
std::size_t position_at(const font&, std::u16string_view line, int x, const text_options& = {},
                        nearest = nearest::caret);
// The parts of a line that a selection covers, as left and right edges.
struct text_span {
    int left, right;
};
std::vector<text_span> spans_of(const font&, std::u16string_view line, std::size_t begin, std::size_t end,
                                const text_options& = {});

// The place after or before the letter at `position`, which may consist of several units.
std::size_t next_letter(std::u16string_view, std::size_t position);
std::size_t previous_letter(std::u16string_view, std::size_t position);

}  // namespace draw
