// A graph, as whoever wants one describes it: the runtime by the fields of a control, the engine by the rows
// of a band. The engine paints it.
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

enum class graph_kind : std::uint8_t {  // as scripts count them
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
        std::shared_ptr<const draw::font> font;  // null: as `text`
        draw::colour ink = draw::black;
    };
    struct axis {
        std::u16string title, format;           // a mask for its labels
        double lowest = 0, highest = 0;         // the graph chooses, unless the second is higher
        double interval = 0;                    // between labels; 0: the graph chooses
        const shr::country* country = nullptr;  // whose signs the labels have; null: the user's
        look title_look = {}, labels = {};
    };
    struct series {
        std::u16string name;
        std::vector<double> amounts;  // one for each category; NaN for none
    };

    graph_kind kind = graph_kind::columns;
    std::u16string title;
    look text, title_look;
    draw::colour ground = draw::transparent;

    axis category_axis, amount_axis;
    std::vector<std::u16string> categories;
    std::vector<double> places;  // a scatter's, when categories are numbers; NaN for none
    std::vector<series> all;

    legend_place legend = legend_place::below;
    std::u16string legend_title;
    look legend_look;
};

}  // namespace gridlet
