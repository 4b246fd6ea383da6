// Texts in an area: lines, tabs, ampersands, shortening, and caret positions. painter::write takes the same
// options as measure and break_lines, and agrees with their results.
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
    plain,       // are ordinary letters
    underlined,  // underline the next letter; && is one ampersand
    hidden       // are left out, without underlining; && is one ampersand
};
enum class shorten : unsigned char { no, end, path };  // "Customer na...", "/home/.../orders.sru"

struct text_options {
    align across = align::left;
    level down = level::top;
    bool wrap = false;    // breaks lines between words, too
    bool single = false;  // shows line ends as spaces
    ampersands marks = ampersands::plain;
    shorten too_long = shorten::no;
    bool right_to_left = false;
    bool beyond = false;         // may be drawn outside the area
    int tab = 0;                 // distance of tab stops; 0: eight times the average width
    std::span<const int> stops;  // the first tab stops, if they have other distances
};

// Returns the size of a text. A width of 0 or less means no limit.
size measure(const font&, std::u16string_view, const text_options& = {}, int width = 0);

// A line of a text. Lines end with CR, LF or both. Ampersands are ordinary letters here.
struct text_line {
    std::size_t begin, length;  // without its line end
    int width;                  // without the spaces at its end
};
std::vector<text_line> break_lines(const font&, std::u16string_view, const text_options&, int width);

// Returns the x position of the caret in one line, which begins at x = 0. For plain letters it is the width
// of the text before it; in texts from right to left it decreases.
int caret_at(const font&, std::u16string_view line, std::size_t position, const text_options& = {});
// What position_at finds: the nearest caret position, or the letter that covers x.
enum class nearest : unsigned char { caret, letter };
std::size_t position_at(const font&, std::u16string_view line, int x, const text_options& = {},
                        nearest = nearest::caret);
// The left and right edge of a part of a line that a selection covers.
struct text_span {
    int left, right;
};
std::vector<text_span> spans_of(const font&, std::u16string_view line, std::size_t begin, std::size_t end,
                                const text_options& = {});

// next_letter returns where the letter at `position` ends, previous_letter where the one before it begins. A
// letter may consist of several units.
std::size_t next_letter(std::u16string_view, std::size_t position);
std::size_t previous_letter(std::u16string_view, std::size_t position);

}  // namespace draw
