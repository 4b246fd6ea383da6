/*
 * Reads AVI clips from the test data and checks their frame count, delay and pixels. Frames are
 * compared as rows of letters, one letter for each colour, so that a test can write down a picture
 * without knowing its colours. The last test reads damaged copies of a clip.
 */
#include "draw/clip.h"

#include <gtest/gtest.h>

#include <fstream>

#include "../folders.h"

namespace {

std::string bytes_of(const char* name) {
    std::ifstream file(test_data("/windows/bars/") + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Returns the pixels of each row as letters: a for the first colour that comes, b for the second, and so on.
std::string rows_of(const draw::picture& picture) {
    std::string rows;
    std::vector<std::uint32_t> known;
    for (int place = 0; const std::uint32_t pixel : picture.pixels()) {
        auto found = std::ranges::find(known, pixel);
        // The insertion may move the vector's items, so its result replaces the old iterator.
        if (found == known.end()) found = known.insert(found, pixel);
        rows += static_cast<char>('a' + (found - known.begin()));
        // The last row gets its space too, and the expected texts must end with one.
        if (++place % picture.area().width == 0) rows += ' ';
    }
    return rows;
}

TEST(Clips, TellWhatHasChangedSinceTheFrameBefore) {
    const auto clip = draw::clip::read(bytes_of("packed.avi"));
    ASSERT_TRUE(clip);
    EXPECT_EQ(clip->frames(), 4);
    EXPECT_EQ(clip->delay(), 50);
    // Eight rows of sixteen pixels: rows 2 to 5 are the given one, the others plain background.
    const auto wanted = [](const std::string& row) {
        std::string rows;
        for (int each = 0; each < 8; ++each) rows += each >= 2 && each < 6 ? row + ' ' : "aaaaaaaaaaaaaaaa ";
        return rows;
    };
    // The later frame is asked for first. Frame 1 must then come out without what frame 3 has
    // drawn.
    EXPECT_EQ(rows_of(clip->frame(3)), wanted("aaaaaaaaaaaabbbb"));
    EXPECT_EQ(rows_of(clip->frame(1)), wanted("aaaabbbbaaaaaaaa"));
}

TEST(Clips, PlainOnesOfOtherProgramsStandUpright) {
    const auto clip = draw::clip::read(bytes_of("clip.avi"));
    ASSERT_TRUE(clip);
    EXPECT_EQ(clip->frames(), 5);
    EXPECT_EQ(clip->delay(), 200);
    const draw::picture& last = clip->frame(4);
    ASSERT_EQ(last.area(), (draw::size{18, 12}));
    // Plain bitmaps usually store their bottom row first. If the rows weren't turned round, green
    // and magenta would change places.
    EXPECT_EQ(last.at({5, 0}), (draw::colour{0, 255, 0}));
    EXPECT_EQ(last.at({5, 11}), (draw::colour{255, 0, 255}));
    EXPECT_EQ(last.at({17, 11}), (draw::colour{255, 255, 255}));
}

TEST(Clips, CutAndAlteredOnesDoNoHarm) {
    const std::string whole = bytes_of("packed.avi");
    // Goes through each byte, with three values in its place, and each shorter length, down to an
    // empty file.
    for (std::size_t place = 0; place < whole.size(); ++place)
        for (const char other : {'\0', '\x7F', '\xFF'}) {
            std::string changed = whole;
            changed[place] = other;
            // Either outcome of reading will do, a clip or none. At most nine frames are drawn,
            // since a damaged count may be huge.
            for (const std::string& each : {changed, whole.substr(0, place)})
                if (const auto clip = draw::clip::read(each))
                    for (int frame = 0; frame < std::min(clip->frames(), 9); ++frame) clip->frame(frame);
        }
}

}  // namespace
