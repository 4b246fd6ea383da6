// Paints the title, legend and axes of a graph. Each takes its part of the room, and the plot gets the rest.
#pragma once

#include <optional>

#include "draw/painter.h"
#include "scale.h"

namespace gridlet {

// The fonts and colours of a graph; where it sets none, the usual ones.
class graph_style {
  public:
    explicit graph_style(const graph& shown);

    using font = std::shared_ptr<const draw::font>;
    struct look {
        graph_style::font font;
        draw::colour ink;
    };
    look of(const graph::look& told) const;  // without a font: that of the graph's text, in a paler colour
    const look& title() const { return title_; }
    draw::colour ground() const { return ground_; }
    draw::colour line() const { return draw::mix(text_.ink, ground_, 65); }
    draw::colour light_line() const { return draw::mix(text_.ink, ground_, 88); }
    // Returns the colour of a series or slice.
    draw::colour colour_of(std::size_t place) const;

  private:
    look text_, title_;
    draw::colour ground_;  // the background; by default that of windows
};

void paint_title(draw::painter& on, draw::rectangle& room, const graph& shown, const graph_style& style);
void paint_legend(draw::painter& on, draw::rectangle& room, const graph& shown, const graph_style& style);

// Where amounts and categories lie in the plot. `along` goes from 0 to 1 over all categories.
struct plot {
    draw::rectangle area;
    bool lies = false;   // horizontal bars: categories are below each other
    bool fills = false;  // areas: the first and last category are on the edges
    scale amounts;
    std::optional<scale> places;  // of the category axis, when the categories of a scatter graph are numbers
    std::size_t categories = 0;

    draw::fine_point at(double along, double amount) const;
    double middle_of(std::size_t category) const;
    int length() const { return lies ? area.height() : area.width(); }  // the length of the category axis
};

// Paints the axes and the grid lines, and returns the area for the series.
plot paint_axes(draw::painter& on, const draw::rectangle& room, const graph& shown, const graph_style& style,
                double lowest, double highest);

bool is_pie(graph_kind kind);  // true for rings, too
bool is_line(graph_kind kind);

}  // namespace gridlet
