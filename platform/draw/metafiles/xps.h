#pragma once

#include "draw/metafileprogram.h"

namespace draw {

// Returns null when the page can't be drawn; `told` may have its size all the same.
std::shared_ptr<picture> draw_xps_page(const std::string& path, const drawing_task& wanted,
                                       drawing_answer& told);

}  // namespace draw
