#pragma once

#include "frame.h"

namespace gridlet {

void paint_pie(draw::painter& on, const draw::rectangle& room, const graph& shown, const graph_style& style);

}  // namespace gridlet
