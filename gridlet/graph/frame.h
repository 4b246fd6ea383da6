// What surrounds the series: title, legend, axes with their labels. Each takes its part of the room, and the
// plot gets the rest.
#pragma once

#include <optional>

#include "draw/painter.h"
#include "scale.h"

namespace gridlet {

// How the parts of a graph look, whatever the graph tells of them.
class graph_style {
  public:
    explicit graph_style(const graph& shown);

    using font = std::shared_ptr<const draw::font>;
    struct look {
        graph_style::font font;
        draw::colour ink;
    };
    look of(const graph::look& told) const;  // small text, unless told
    const look& title() const { return title_; }
    draw::colour ground() const { return ground_; }
    draw::colour line() const { return draw::mix(text_.ink, ground_, 65); }
    draw::colour light_line() const { return draw::mix(text_.ink, ground_, 88); }
    // The colour of a series, or of a slice.
    draw::colour colour_of(std::size_t place) const;

  private:
    look text_, title_;
    draw::colour ground_;  // that of windows when there is none
};

void paint_title(draw::painter& on, draw::rectangle& room, const graph& shown, const graph_style& style);
void paint_legend(draw::painter& on, draw::rectangle& room, const graph& shown, const graph_style& style);

// Where amounts and categories lie. `along` goes from 0 to 1 over all categories.
struct plot {
    draw::rectangle area;
    bool lies = false;   // bars: categories stand one below the other
    bool fills = false;  // areas: the outer categories lie on the edges
    scale amounts;
    std::optional<scale> places;  // of points with numbers in place of categories
    std::size_t categories = 0;

    draw::fine_point at(double along, double amount) const;
    double middle_of(std::size_t category) const;
    int length() const { return lies ? area.height() : area.width(); }  // of all categories
};

// With the axes and lines behind the series.
plot paint_axes(draw::painter& on, const draw::rectangle& room, const graph& shown, const graph_style& style,
                double lowest, double highest);

bool is_pie(graph_kind kind);  // or a ring
bool is_line(graph_kind kind);

}  // namespace gridlet
