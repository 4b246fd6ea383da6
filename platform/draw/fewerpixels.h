// Large pictures of which less is shown than they have.
#pragma once

#include "draw/picture.h"

namespace draw {

// As it is stored, from the first bytes of a PNG or JPEG; {} for others.
size measure_picture(std::span<const std::byte>);
// As `read_picture`, but a photograph comes with no more pixels than this area needs, in a tenth of the time.
std::shared_ptr<picture> read_for_area(std::span<const std::byte>, size area);

}  // namespace draw
