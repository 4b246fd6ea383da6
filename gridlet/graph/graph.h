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

// As its element describes it, without anything to show.
graph empty_graph(const element& drawn, const shr::country& seen_in);
// What an element `graph` shows of the rows that people see, from `first` up to `end`, counted from 0:
// amounts are summed for each category and series. The looks are the caller's.
graph graph_of(std::size_t element, const definition& of, calculator& by, std::size_t first, std::size_t end,
               const shr::country& seen_in);

}  // namespace gridlet
