/*
 * Paints up to three frames, a grey variant with the top left pixel as its key, and the other
 * sizes onto a small static sheet, partly beyond its left edge.
 */
#include "../fonts.h"
#include "draw/painter.h"
#include "draw/picture.h"

// Whatever decodes can be drawn at any size.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace draw;
    const auto read = read_picture(std::as_bytes(std::span(data, size)), {24, 24});
    if (!read) return 0;
    static picture sheet({40, 40});
    painter on(sheet);
    for (int frame = 0; frame < std::min(read->frames(), 3); ++frame) on.put({1, 1}, *read, {.frame = frame});
    on.put({1, 1}, *read, {.area = {30, 30}, .grey = true, .key = read->at({0, 0})});
    for (const auto& other : read->other_sizes()) on.put({-3, 2}, *other);
    return 0;
}
