// Graphs: columns, bars, areas, lines, points, pies and rings, with title, axes and legend.
//
//     gridlet::graph shown = gridlet::graph_of(element, definition, by, 0, rows.count(buffer::main),
//                                              shr::user_country());
//     shown.text = {font, ink};
//     gridlet::paint(painter, area, shown);
#pragma once

#include "draw/painter.h"
#include "gridlet/compute/calculator.h"
#include "gridletgraph.h"

namespace gridlet {

void paint(draw::painter& on, const draw::rectangle& area, const graph& shown);

// Makes a graph with the properties of its element, and without data.
graph empty_graph(const element& drawn, const shr::country& seen_in);
// Makes the graph of an element `graph` for the rows of the main buffer from `first` up to `end`, counted
// from 0: amounts are summed for each category and series. The caller sets fonts and colours.
graph graph_of(std::size_t element, const definition& of, calculator& by, std::size_t first, std::size_t end,
               const shr::country& seen_in);

}  // namespace gridlet
