// The description of a graph, which the Gridlet engine paints. The runtime makes one from the fields of a
// control, the engine from the rows of a Gridlet.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "draw/colour.h"
#include "draw/font.h"

namespace shr {
struct country;
}

namespace gridlet {

enum class graph_kind : std::uint8_t {  // with the numbers of the script enumeration `graphtype`
    none,
    columns,
    columns_stacked,
    columns_in_shares,
    bars,
    bars_stacked,
    bars_in_shares,
    areas,
    areas_stacked,
    areas_in_shares,
    lines,
    lines_with_points,
    lines_in_steps,
    scatter,
    pie,
    ring,
    columns_with_line  // the last series is the line
};

enum class legend_place : std::uint8_t { none, left, right, above, below };

struct graph {
    struct look {
        std::shared_ptr<const draw::font> font;  // null: that of `text`
        draw::colour ink = draw::black;
    };
    struct axis {
        std::u16string title, format;    // the format is a mask for the labels
        double lowest = 0, highest = 0;  // the ends of the axis; chosen by the graph unless highest > lowest
        double interval = 0;             // between labels; 0: the graph chooses
        const shr::country* country = nullptr;  // for decimal and date signs in labels; null: the user's
        look title_look = {}, labels = {};
    };
    struct series {
        std::u16string name;
        std::vector<double> amounts;  // one for each category; NaN when it has none
    };

    graph_kind kind = graph_kind::columns;
    std::u16string title;
    look text, title_look;
    draw::colour ground = draw::transparent;

    axis category_axis, amount_axis;
    std::vector<std::u16string> categories;
    std::vector<double> places;  // of categories that are numbers, in a scatter graph; NaN for none
    std::vector<series> all;

    legend_place legend = legend_place::below;
    std::u16string legend_title;
    look legend_look;
};

}  // namespace gridlet
