#pragma once

#include "draw/metafileprogram.h"

namespace draw {

// Returns null when the page can't be drawn, or only its size is wanted; `told` may have the size then.
std::shared_ptr<picture> draw_xps_page(const std::string& path, const drawing_task& wanted,
                                       drawing_answer& told);

}  // namespace draw
