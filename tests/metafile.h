#pragma once

#include <initializer_list>
#include <vector>

#include "draw/filenumbers.h"

namespace tests {

// Makes a metafile with commands of 16 bits: it draws a blue rectangle on a red one that is twice as wide.
inline std::vector<std::byte> drawn_metafile(int rounds = 1, int scale = 1) {
    std::vector<std::byte> file;
    const auto put = [&](int value) { draw::append_number(file, static_cast<std::uint32_t>(value), 2); };
    const auto add = [&](int function, std::initializer_list<int> values) {
        draw::append_number(file, static_cast<std::uint32_t>(3 + values.size()), 4);
        put(function);
        for (const int value : values) put(value);
    };
    draw::append_number(file, 0x00090001, 4);
    for (const int value : {0x300, 0, 0, 2, 7, 0, 0}) put(value);
    add(0x0103, {8});                       // each axis has its own scale
    add(0x020B, {0, 0});                    // the origin of the drawing
    add(0x020C, {40 * scale, 80 * scale});  // its width and height, in reverse order
    for (const int ink : {0x0000FF, 0xFF0000}) add(0x02FC, {0, ink & 0xFFFF, ink >> 16, 0});  // brushes
    for (int each = 0; each < 2 * rounds; ++each) {
        add(0x012D, {each % 2});
        add(0x041B, {40 * scale, (each % 2 ? 40 : 80) * scale, 0, 0});
    }
    add(0, {});
    return file;
}

}  // namespace tests
