// What stands where in each band. A definition without bands gets those of its style: a grid has headings and
// a line for each row, a form has a line for each column, and a tree also has a header for each group.
//
// Sizes that a definition leaves out fit the content: widths the column's type, heights the font.
#pragma once

#include <algorithm>
#include <functional>
#include <optional>

#include "draw/colour.h"
#include "draw/font.h"
#include "draw/text.h"
#include "gridlet/definition/definition.h"
#include "strip.h"

namespace gridlet {

inline constexpr std::int32_t tree_indent = 20;  // for each level of a tree
inline constexpr std::u16string_view band_words[] = {u"header", u"detail", u"summary",
                                                     u"footer"};  // indexed by band_kind

// A column, text, line or other element in a band.
struct element_place {
    const element* of = nullptr;  // valid until the definition changes; a heading has its column's element
    std::int32_t column = 0;      // the column's number; 0 for a text, line and the like
    bool is_heading = false;      // the heading of a column, which shows its label
    draw::rectangle area;         // in the band
    std::int32_t margin = 0;      // left and right of the text
    draw::font_request font;
    draw::align align = draw::align::left;
    std::optional<draw::colour> ink;  // the colour of the text; none for the usual one
    bool from_right = false;          // the text is read from right to left

    // The area of a frame around the element, which may be larger than the element, but stays in the band.
    draw::rectangle framed(std::int32_t height_of_band) const;
};

struct arranged_band {
    band_kind kind;
    std::int32_t level = 0;  // of the band's group; 0 for none
    std::int32_t height = 0;
    std::vector<element_place> shown = {};
    std::optional<draw::colour> ground = {};
};

struct arrangement {
    std::vector<arranged_band> bands;
    std::int32_t width = 0;  // of the widest band

    const arranged_band* find(band_kind kind, std::int32_t level) const;
};

// What arrange() asks about the columns of a Gridlet.
struct column_facts {
    std::function<std::int32_t(const element&)> number;  // the column's number; 0 for other elements
    std::function<shr::db::type(const element&)> type;
    // The width that the numbers in a column need; 0 for other columns.
    std::function<std::int32_t(const element&, const draw::font&)> numbers;
};
arrangement arrange(const definition& given, const column_facts& facts);

// Whether people may change the column. Rows of a select without `update TABLE` can't be written back.
bool can_be_edited(const definition& whole, const element& column);

// The text above the column, or beside it in a form; empty for an empty label.
std::u16string heading_of(const element& column);
std::int32_t number_of(const element& from, property which, std::int32_t unset);
// Limits lengths, so that their sums don't overflow.
constexpr std::int32_t longest = 20'000;
inline std::int32_t length_of(const element& from, property which, std::int32_t unset) {
    return std::clamp(number_of(from, which, unset), -longest, longest);
}

}  // namespace gridlet
