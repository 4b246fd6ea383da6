// Compares drawn pictures with stored ones: each colour may differ by up to 8 of 255, and by more in 2 of
// 1,000 pixels. With OV_PICTURES=write the stored pictures are replaced; look at them before you commit.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "draw/picture.h"
#include "folders.h"

namespace tests {

// A file that can't be opened gives an empty vector, and the check on the decoded picture reports
// its path.
inline std::vector<std::byte> read_bytes(const std::string& name) {
    std::ifstream file(name, std::ios::binary);
    const std::string all((std::istreambuf_iterator<char>(file)), {});
    const auto* const first = reinterpret_cast<const std::byte*>(all.data());
    return {first, first + all.size()};
}

inline void expect_picture(const draw::picture& drawn, const std::string& name) {
    const auto write = [&](const std::string& path) {
        const std::vector<std::byte> file = write_picture(drawn);
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(file.data()), file.size());
    };
    const std::string path = test_data("/pictures/" + name + ".png");
    const char* const how = std::getenv("OV_PICTURES");
    if (how && std::string_view(how) == "write") return write(path);
    const auto stored = draw::read_picture(read_bytes(path));
    ASSERT_TRUE(stored) << path;
    // Must come before the loop, which uses one index for the pixels of both pictures.
    ASSERT_EQ(drawn.area(), stored->area());
    std::size_t different = 0;
    for (std::size_t i = 0; i < drawn.pixels().size(); ++i)
        for (int shift = 0; shift < 32; shift += 8) {
            // Takes one of the pixel's four bytes: with a shift of 8, 0x11223344 gives 0x33.
            const int a = drawn.pixels()[i] >> shift & 255,
                      b = std::as_const(*stored).pixels()[i] >> shift & 255;
            if (std::abs(a - b) <= 8) continue;
            // A pixel counts once, however many of its colours differ, so the loop over them ends
            // here.
            ++different;
            break;
        }
    // Of 10,000 pixels 20 may differ, as 20 * 500 is 10,000; with 21 the drawn picture is kept in
    // the temporary folder and the test fails.
    if (different * 500 <= drawn.pixels().size()) return;
    const std::string now = testing::TempDir() + name + ".png";
    write(now);
    ADD_FAILURE() << different << " pixels differ from " << path << "; see " << now;
}

}  // namespace tests
