// Photographs stand upright, on the screen and on paper, however the camera was held.
#include "draw/photograph.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "draw/jpeg.h"
#include "draw/painter.h"
#include "draw/picture.h"
#include "draw/printjob.h"
#include "win/file.h"
#include "win/utf8.h"

namespace {

using namespace draw;

constexpr colour red{255, 0, 0}, blue{0, 0, 255};
constexpr size stored{96, 48};

bool is_like(colour a, colour b) {
    const auto near = [](int x, int y) { return std::abs(x - y) < 60; };
    return near(a.red, b.red) && near(a.green, b.green) && near(a.blue, b.blue);
}

// Makes a JPEG file, red at the upper left and blue at the upper right, with this Exif orientation.
std::string photograph(int number, bool lowest_first) {
    picture pixels(stored, white);
    {
        painter on(pixels);
        on.fill({0, 0, 32, 24}, red);
        on.fill({64, 0, 96, 24}, blue);
    }
    std::string tags = lowest_first ? std::string("II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0", 18)
                                    : std::string("MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01", 18);
    tags +=
        lowest_first ? std::string{static_cast<char>(number), 0} : std::string{0, static_cast<char>(number)};
    tags.append(6, '\0');
    std::string file = encode_picture(pixels, "jpeg");
    return file.insert(2, std::string("\xFF\xE1\0", 3) + static_cast<char>(tags.size() + 8) +
                              std::string("Exif\0\0", 6) + tags);
}

std::shared_ptr<picture> read(const std::string& file) {
    return read_picture(std::as_bytes(std::span(file)));
}

std::shared_ptr<picture> printed(const picture& what) {
    char folder[] = "/tmp/photographXXXXXX";
    if (!mkdtemp(folder)) return nullptr;
    const std::string page = std::string(folder) + "/page";
    const auto job = print_job::open(u"", {.file = win::from_utf8(page + ".pdf"),
                                           .width = what.area().width * 2540 / 72,
                                           .height = what.area().height * 2540 / 72,
                                           .units = 72});
    job->page().put({}, what, {.area = what.area()});
    EXPECT_TRUE(job->close());
    EXPECT_EQ(std::system(("pdftocairo -png -singlefile -r 72 " + page + ".pdf " + page).c_str()), 0);
    const std::string png = win::read_file(win::from_utf8(page + ".png")).value_or("");
    std::filesystem::remove_all(folder);
    return read(png);
}

struct held {
    int number;
    size upright;
    point red_place, blue_place;
};
constexpr point top_left{8, 8}, top_right{-8, 8}, bottom_right{-8, -8}, bottom_left{8, -8};
constexpr size tall{48, 96};
constexpr held ways[]{
    {1, stored, top_left, top_right},       {2, stored, top_right, top_left},
    {3, stored, bottom_right, bottom_left}, {4, stored, bottom_left, bottom_right},
    {5, tall, top_left, bottom_left},       {6, tall, top_right, bottom_right},
    {7, tall, bottom_right, top_right},     {8, tall, bottom_left, top_left},
};

colour at(const picture& in, point place) {
    return in.at({place.x < 0 ? in.area().width + place.x : place.x,
                  place.y < 0 ? in.area().height + place.y : place.y});
}

TEST(Photographs, StandUpright) {
    for (const held& each : ways) {
        SCOPED_TRACE(each.number);
        const std::string file = photograph(each.number, each.number % 2 == 0);
        const auto shown = read(file);
        ASSERT_TRUE(shown);
        const auto on_paper = printed(*shown), in_a_text = read(upright_photograph(file));
        for (const auto& one : {shown, on_paper, in_a_text}) {
            ASSERT_TRUE(one);
            EXPECT_EQ(one->area(), each.upright);
            EXPECT_TRUE(is_like(at(*one, each.red_place), red));
            EXPECT_TRUE(is_like(at(*one, each.blue_place), blue));
        }
        EXPECT_EQ(read(unturned_photograph(file))->area(), stored);
    }
}

}  // namespace
