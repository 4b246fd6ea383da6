// What stands where in each band. A definition that has no bands gets those of its style: a grid has a line
// for each row below headings, a form a line for each column, and a tree a header for each group, too.
//
// Whatever a definition leaves out fits what is to be shown: widths the column's type, heights the font.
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

inline constexpr std::int32_t tree_indent = 20;  // of each level of a tree
inline constexpr std::u16string_view band_words[] = {u"header", u"detail", u"summary",
                                                     u"footer"};  // by their kinds

// What stands in a band.
struct element_place {
    const element* of = nullptr;  // until the definition changes; of a heading its column
    std::int32_t column = 0;      // its number; 0 for what is only drawn
    bool is_heading = false;      // made for a column, and shows its label
    draw::rectangle area;         // from the band's corner
    std::int32_t margin = 0;      // of its text, at both sides
    draw::font_request font;
    draw::align align = draw::align::left;
    std::optional<draw::colour> ink;  // other than usual
    bool from_right = false;          // as its text is read

    // What is marked and edited there needs a frame, also where a band gives its text no more room than that.
    draw::rectangle framed() const;
};

struct arranged_band {
    band_kind kind;
    std::int32_t level = 0;  // of its group; 0 for none
    std::int32_t height = 0;
    std::vector<element_place> shown = {};
    std::optional<draw::colour> ground = {};
};

struct arrangement {
    std::vector<arranged_band> bands;
    std::int32_t width = 0;  // of the widest

    const arranged_band* find(band_kind kind, std::int32_t level) const;
};

// The numbers of the columns and their types are the object's.
struct column_facts {
    std::function<std::int32_t(const element&)> number;  // 0 for what is only drawn
    std::function<shr::db::type(const element&)> type;
    // The room that its numbers need; 0 for other columns.
    std::function<std::int32_t(const element&, const draw::font&)> numbers;
};
arrangement arrange(const definition& given, const column_facts& facts);

// What comes from a select without a table, such as a report, can't be written back.
bool can_be_edited(const definition& whole, const element& column);

// How people are told of a column.
std::u16string label_of(const element& column);
// What stands above it, or beside it in a form: nothing for an empty label.
std::u16string heading_of(const element& column);
std::int32_t number_of(const element& from, property which, std::int32_t unset);
// Limits lengths, so that their sums don't overflow.
constexpr std::int32_t longest = 20'000;
inline std::int32_t length_of(const element& from, property which, std::int32_t unset) {
    return std::clamp(number_of(from, which, unset), -longest, longest);
}

}  // namespace gridlet
