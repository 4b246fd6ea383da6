#include "pictures.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include <climits>
#include <thread>

#include "draw/painter.h"
#include "draw/picturelist.h"
#include "metafile.h"

namespace {

using namespace draw;
using tests::drawn_metafile;

constexpr colour red{255, 0, 0}, blue{0, 0, 255};

std::vector<std::byte> bytes_of(std::initializer_list<int> values) {
    std::vector<std::byte> all;
    for (const int value : values) all.push_back(static_cast<std::byte>(value));
    return all;
}

void append(std::vector<std::byte>& to, std::uint32_t value, int length) {
    for (int i = 0; i < length; ++i) to.push_back(static_cast<std::byte>(value >> i * 8));
}

// Makes an icon's picture without PNG: rows from below, then a mask of transparent pixels.
std::vector<std::byte> plain_entry(int side, colour ink) {
    std::vector<std::byte> all;
    for (const auto& [value, length] : {std::pair{40, 4},
                                        {side, 4},
                                        {2 * side, 4},
                                        {1, 2},
                                        {32, 2},
                                        {0, 4},
                                        {0, 4},
                                        {0, 4},
                                        {0, 4},
                                        {0, 4},
                                        {0, 4}})
        append(all, value, length);
    for (int i = 0; i < side * side; ++i) append(all, ink.with_alpha(255).pixel(), 4);
    for (int i = 0; i < side; ++i) append(all, 0, (side + 31) / 32 * 4);
    return all;
}

struct entry {
    int side;
    std::vector<std::byte> data;
};
std::vector<std::byte> icon_file(int kind, const std::vector<entry>& entries) {
    std::vector<std::byte> file, data;
    append(file, kind << 16, 4);
    append(file, entries.size(), 2);
    for (const entry& one : entries) {
        append(file, one.side | one.side << 8, 4);
        append(file, kind == 2 ? 3 | 4 << 16 : 1 | 32 << 16, 4);  // for a pointer (kind 2) its hot spot
        append(file, one.data.size(), 4);
        append(file, 6 + entries.size() * 16 + data.size(), 4);
        data.insert(data.end(), one.data.begin(), one.data.end());
    }
    file.insert(file.end(), data.begin(), data.end());
    return file;
}

const std::vector<std::byte> blinking =
    bytes_of({'G',  'I',  'F',  '8', '9', 'a', 1, 0, 1,    0, 0x80, 0, 0,                 //
              255,  0,    0,    0,   0,   255,                                            //
              0x21, 0xF9, 4,    4,   10,  0,   0, 0, 0x2C, 0, 0,    0, 0, 1, 0, 1, 0, 0,  //
              2,    2,    0x44, 1,   0,                                                   //
              0x21, 0xF9, 4,    4,   50,  0,   0, 0, 0x2C, 0, 0,    0, 0, 1, 0, 1, 0, 0,  //
              2,    2,    0x4C, 1,   0,   0x3B});

TEST(Pictures, ComeBackFromTheirFile) {
    picture drawn({5, 3}, colour{10, 20, 30, 128});
    painter(drawn).fill({1, 0, 3, 2}, red);
    const auto read = read_picture(write_picture(drawn));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->area(), drawn.area());
    EXPECT_TRUE(std::equal(drawn.pixels().begin(), drawn.pixels().end(), read->pixels().begin()));
    EXPECT_TRUE(write_picture(picture({0, 5})).empty());
}

TEST(Pictures, HoldAllFrames) {
    const auto read = read_picture(blinking);
    ASSERT_TRUE(read);
    ASSERT_EQ(read->frames(), 2);
    EXPECT_EQ(read->at({0, 0}, 0), red);
    EXPECT_EQ(read->at({0, 0}, 1), blue);
    EXPECT_EQ(read->delay(0), 100);
    EXPECT_EQ(read->delay(1), 500);
}

TEST(Pictures, IconsHoldTheirSizes) {
    const std::vector<entry> entries{{48, write_picture(picture({48, 48}, blue))},
                                     {16, plain_entry(16, red)},
                                     {32, plain_entry(32, white)}};
    const auto icon = read_picture(icon_file(1, entries));
    ASSERT_TRUE(icon);
    EXPECT_EQ(icon->area(), (size{32, 32}));
    EXPECT_EQ(icon->at({5, 5}), white);
    EXPECT_FALSE(icon->hot_spot());
    EXPECT_EQ(icon->for_size({16, 16}).at({5, 5}), red);
    EXPECT_EQ(icon->for_size({20, 20}).area().width, 32);
    EXPECT_EQ(icon->for_size({40, 40}).at({5, 5}), blue);
    EXPECT_EQ(icon->for_size({400, 400}).area().width, 48);
    EXPECT_EQ(read_picture(icon_file(1, entries), {16, 16})->area().width, 16);

    const auto pointer = read_picture(icon_file(2, {entries[2]}));
    ASSERT_TRUE(pointer);
    EXPECT_EQ(pointer->hot_spot(), (point{3, 4}));

    // With scale 1.5, an icon of 32 units is drawn from its picture of 48 pixels.
    picture sheet({48, 48}, black);
    painter(canvas{sheet.pixels().data(), 48, 48, 48, 1.5}).put({0, 0}, *icon);
    EXPECT_EQ(sheet.at({47, 47}), blue);
}

TEST(PicturesThreads, ShareWhatIsDrawnForEachSize) {
    std::atomic<int> drawn = 0;
    const picture stripes(4, [&drawn](painter& on, int pixels) {
        ++drawn;
        on.fill({0, 0, pixels, pixels / 2}, red);
    });
    EXPECT_EQ(drawn, 0) << "nobody has looked";
    EXPECT_EQ(stripes.at({0, 1}), red);
    EXPECT_EQ(stripes.pixels().data(), stripes.for_size({4, 4}).pixels().data());
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&stripes] {
            for (int side = 8; side < 24; ++side) {
                EXPECT_EQ(stripes.for_size({side, side}).area(), (size{side, side}));
                picture sheet({side, side});
                painter(sheet).put({0, 0}, stripes, {.area = {side, side}});
                EXPECT_EQ(sheet.at({0, side / 2 - 1}), red);
                EXPECT_EQ(sheet.at({0, side / 2}), transparent);
            }
        });
    for (std::thread& each : threads) each.join();
    EXPECT_EQ(drawn, 17);
    // In a longer area the picture is in the middle. It never has more than 256 pixels on a side.
    const picture& wide = stripes.for_size({30, 10});
    EXPECT_EQ(wide.at({9, 0}), transparent);
    EXPECT_EQ(wide.at({10, 0}), red);
    EXPECT_LE(stripes.for_size({INT_MAX, INT_MAX}).area().width, 256);

    picture changed = stripes;
    painter(changed).fill({0, 0, 4, 4}, blue);
    EXPECT_EQ(changed.at({0, 0}), blue);
    EXPECT_EQ(stripes.at({0, 0}), red);
}

// Makes the picture of `drawn_metafile` as an enhanced metafile, whose commands have 32 bits.
std::vector<std::byte> enhanced_metafile() {
    std::vector<std::byte> file;
    const auto add = [&](int kind, std::initializer_list<int> values) {
        append(file, kind, 4);
        append(file, 8 + 4 * values.size(), 4);
        for (const int value : values) append(file, value, 4);
    };
    add(1, {0,          0,       79,  39,  0,   0,  2117, 1058,  // bounds in pixels and in 0.01 mm
            0x464D4520, 0x10000, 324, 10,  3,   0,               // signature, version, length, counts
            0,          0,       800, 400, 212, 106});
    for (const auto& [right, ink] : {std::pair{79, 0x0000FF}, {39, 0xFF0000}}) {
        const int brush = right == 79 ? 1 : 2;
        add(39, {brush, 0, ink, 0});
        add(37, {brush});
        add(43, {0, 0, right, 39});
    }
    add(14, {0, 16, 20});
    return file;
}

// Makes a metafile that draws a run-length encoded bitmap: a blue line below a red one.
std::vector<std::byte> packed_metafile() {
    std::vector<std::byte> file;
    append(file, 0x00090001, 4);
    for (const int value : {0x300, 0, 0, 0, 0, 0, 0}) append(file, value, 2);
    append(file, (28 + 40 + 8 + 10) / 2, 4);
    for (const int value : {0x0F43, 0x20, 0xCC, 0, 2, 4, 0, 0, 20, 40, 0, 0}) append(file, value, 2);
    for (const int value : {40, 4, 2, 1 | 8 << 16, 1, 10, 0, 0, 2, 0, 0xFF0000, 0x0000FF})
        append(file, value, 4);
    for (const int value : {4, 1, 0, 0, 4, 0, 0, 0, 0, 1}) append(file, value, 1);
    append(file, 3, 4);
    append(file, 0, 2);
    return file;
}

TEST(Pictures, MetafilesAreDrawn) {
    const auto wmf = read_picture(drawn_metafile());
    ASSERT_TRUE(wmf);
    EXPECT_EQ(wmf->area(), (size{80, 40}));
    const auto emf = read_picture(enhanced_metafile());
    ASSERT_TRUE(emf);
    EXPECT_NEAR(emf->area().width, 80, 1);
    for (const auto& drawn : {wmf, emf}) {
        EXPECT_EQ(drawn->at({20, 20}), blue);
        EXPECT_EQ(drawn->at({60, 20}), red);
    }
    const auto packed = read_picture(packed_metafile());
    ASSERT_TRUE(packed);
    EXPECT_EQ(packed->area(), (size{4, 2}));
    EXPECT_EQ(packed->at({0, 0}), red);
    EXPECT_EQ(packed->at({3, 1}), blue);
}

TEST(Pictures, MetafilesThatNeedLongAreNone) {
    EXPECT_FALSE(read_picture(drawn_metafile(100'000, 400)));
    EXPECT_TRUE(read_picture(drawn_metafile()));
}

TEST(Pictures, MetafilesOfMoreThanFourGigabytesAreNone) {
    const std::vector<std::byte> drawn = drawn_metafile();
    const std::size_t length = (std::size_t{1} << 32) + drawn.size();
    void* const room =
        mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    ASSERT_NE(room, MAP_FAILED);
    std::ranges::copy(drawn, static_cast<std::byte*>(room));
    EXPECT_FALSE(read_picture({static_cast<const std::byte*>(room), length}));
    munmap(room, length);
}

TEST(Pictures, IconsTakeNoMoreThanOnePicture) {
    const std::vector<std::byte> large = write_picture(picture({3000, 3000}, red));
    std::vector<entry> entries;
    for (int side = 1; side <= 60; ++side) entries.push_back({side, large});
    const auto icon = read_picture(icon_file(1, entries));
    ASSERT_TRUE(icon);
    EXPECT_LT(icon->other_sizes().size(), 12U);
}

// A file that is cut off or damaged may give a picture or none, but must not crash the reader.
TEST(Pictures, DamagedFilesAreRefused) {
    const std::vector<std::byte> icon = icon_file(1, {{16, plain_entry(16, red)}});
    for (const auto& file : {blinking, icon, write_picture(picture({4, 4}, red)), drawn_metafile(),
                             enhanced_metafile(), packed_metafile()}) {
        for (std::size_t length = 0; length < file.size(); length += 1 + length / 50)
            (void)read_picture(std::span(file).first(length));
        EXPECT_FALSE(read_picture(std::span(file).first(8)));
        for (std::size_t at = 0; at < std::min<std::size_t>(file.size(), 80); ++at) {
            std::vector<std::byte> changed = file;
            changed[at] = std::byte{0xFF};
            (void)read_picture(changed);
        }
    }
    EXPECT_FALSE(read_picture({}));
    EXPECT_FALSE(read_picture(bytes_of({'B', 'M', 0, 0, 0, 0})));
    std::vector<std::byte> giant = bytes_of({'B', 'M', 0, 0, 0, 0, 0, 0, 0, 0, 54, 0, 0, 0});
    for (const int value : {40, 100'000, 100'000}) append(giant, value, 4);
    append(giant, 1 | 24 << 16, 4);
    giant.resize(1000);
    EXPECT_FALSE(read_picture(giant));
}

TEST(PictureList, PutsAndLaysOver) {
    picture_list list({2, 1});
    const auto plain = std::make_shared<picture>(size{2, 1}, red);
    const auto mark = std::make_shared<picture>(size{2, 1}, white);
    mark->pixels()[1] = blue.pixel();
    EXPECT_EQ(list.add(plain), 0);
    EXPECT_EQ(list.add(mark, white), 1);
    EXPECT_EQ(list.add(nullptr), -1);
    picture sheet({3, 1}, black);
    painter on(sheet);
    list.put(on, {0, 0}, 0, {.overlay = 1});
    list.put(on, {2, 0}, 7);
    EXPECT_EQ(sheet.at({0, 0}), red);
    EXPECT_EQ(sheet.at({1, 0}), blue);
    EXPECT_EQ(sheet.at({2, 0}), black);
    EXPECT_TRUE(list.remove(0));
    EXPECT_EQ(list.at(0), mark);
    EXPECT_FALSE(list.remove(1));
    // Of a photograph, a list has only the pixels that it may show.
    EXPECT_EQ(list.add(std::make_shared<picture>(size{400, 300}, red)), 1);
    EXPECT_EQ(list.at(1)->area(), picture_list::enough_for({2, 1}));
    EXPECT_EQ(list.at(1)->at({0, 0}), red);
}

}  // namespace
