/*
 * Reads any bytes as a clip and asks for at most its first 20 frames.
 */
#include "draw/clip.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto clip = draw::clip::read({reinterpret_cast<const char*>(data), size});
    for (int frame = 0; clip && frame < std::min(clip->frames(), 20); ++frame) clip->frame(frame);
    return 0;
}
