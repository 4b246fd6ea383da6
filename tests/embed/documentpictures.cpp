/*
 * Makes pictures of small stored files and checks their sizes and single pixels; each test goes
 * through picture_of, which turns a job that reports by callback into a plain call that waits.
 */
#include <gtest/gtest.h>

#include <future>

#include "../editor.h"
#include "embed/documentpicture.h"

namespace {

using namespace embed;

// Blocks until the job has called back, so a job that never does would hang the test. The promise
// is declared before the job because the callback refers to it: locals are destroyed in reverse
// order, so the job ends first.
std::optional<stored_picture> picture_of(const stored_file& file) {
    std::promise<std::optional<stored_picture>> made;
    const picture_job job(file,
                          [&](std::optional<stored_picture> picture) { made.set_value(std::move(picture)); });
    return made.get_future().get();
}

// A PDF file with a page of one by two inches, whose lower half is red.
constexpr const char* page =
    "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
    "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 72 144]/Contents 4 0 R>>endobj\n"
    "4 0 obj<</Length 25>>stream\n1 0 0 rg 0 0 72 72 re f  \nendstream endobj\ntrailer<</Root 1 0 R>>\n";

TEST(DocumentPictures, AreMadeByTheDesktopsPrograms) {
    tests::home_with_editor();
    const auto picture = picture_of({u"note.txt", "text"});
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->shown->at({0, 0}), (draw::colour{255, 0, 0}));
}

TEST(DocumentPictures, ShowTheFirstPage) {
    const auto picture = picture_of({u"page.pdf", page});
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->width, 2540);
    EXPECT_EQ(picture->height, 5080);
    // 72 by 144 points are 1 by 2 inches, and 192 pixels an inch give 192 by 384. PDF counts
    // upwards from the bottom, so row 300, below the middle at 192, is red.
    EXPECT_EQ(picture->shown->area(), (draw::size{192, 384}));
    EXPECT_EQ(picture->shown->at({100, 300}), (draw::colour{255, 0, 0}));
    EXPECT_EQ(picture->shown->at({100, 100}), (draw::colour{255, 255, 255}));
    EXPECT_FALSE(picture_of({u"damaged.pdf", "%PDF-1.4 and nothing"}));
    EXPECT_FALSE(picture_of({u"unknown", std::string("\0\1\2", 3)}));
}

}  // namespace
