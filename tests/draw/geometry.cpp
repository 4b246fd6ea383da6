#include "draw/geometry.h"

#include <gtest/gtest.h>

#include <bitset>
#include <random>

namespace {

using namespace draw;

// Compares regions with a bitmap after the same random steps.
TEST(Region, IsTheSetOfItsPixels) {
    static constexpr int side = 24;
    std::mt19937 random(7);
    const auto some = [&] {
        const int left = random() % side, top = random() % side;
        return rectangle{left, top, left + static_cast<int>(random() % 9),
                         top + static_cast<int>(random() % 9)};
    };
    for (int round = 0; round < 200; ++round) {
        region area;
        std::bitset<(side + 9) * (side + 9)> pixels;
        for (int step = 0; step < 12; ++step) {
            const rectangle part = some();
            const int kind = random() % 5;
            if (kind < 3) area.add(part);
            if (kind == 3) area.subtract(part);
            if (kind == 4) area.intersect(part.shrunk(-8));
            for (int y = 0; y < side + 9; ++y)
                for (int x = 0; x < side + 9; ++x) {
                    const std::size_t at = y * (side + 9) + x;
                    if (kind < 3) pixels[at] = pixels[at] || part.contains(point{x, y});
                    if (kind == 3) pixels[at] = pixels[at] && !part.contains(point{x, y});
                    if (kind == 4) pixels[at] = pixels[at] && part.shrunk(-8).contains(point{x, y});
                }
        }
        std::size_t covered = 0;
        for (const rectangle& part : area.parts()) covered += part.width() * part.height();
        ASSERT_EQ(covered, pixels.count());  // no part overlaps another
        for (int y = 0; y < side + 9; ++y)
            for (int x = 0; x < side + 9; ++x)
                ASSERT_EQ(area.contains(point{x, y}), pixels[y * (side + 9) + x]);
    }
}

}  // namespace
