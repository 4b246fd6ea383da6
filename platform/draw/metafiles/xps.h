#pragma once

#include "draw/metafileprogram.h"

namespace draw {

// Null without a picture; the measures may be known all the same.
std::shared_ptr<picture> draw_xps_page(const std::string& path, const drawing_task& wanted,
                                       drawing_answer& told);

}  // namespace draw
