// Reading large pictures of which fewer pixels are shown.
#pragma once

#include "draw/picture.h"

namespace draw {

// Returns the stored size of a PNG or JPEG, for which its first bytes are enough; {} for other files.
size measure_picture(std::span<const std::byte>);
// Like `read_picture`, but reads a photograph in a tenth of the time, with only the pixels that `area` needs.
std::shared_ptr<picture> read_for_area(std::span<const std::byte>, size area);

}  // namespace draw
