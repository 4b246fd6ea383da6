/*
 * Draws print jobs into PDF files or into strings and then looks at the outcome from outside: with
 * the tools pdfinfo, pdftotext and pdftoppm, by searching the bytes, or by counting the files in a
 * folder. A job is opened, drawn on through page(), moved on with next_page() and ended with
 * close() or cancel(). The PDF counts as written only after close(), so the checks of its contents
 * come after that call. The fixture gives a test an empty folder, in which a forgotten temporary
 * file would be noticed.
 */
#include "draw/printjob.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <sstream>

#include "compiler/commands.h"
#include "pictures.h"
#include "win/utf8.h"

namespace {

using namespace draw;

// The size is passed along because PDF and JPEG files contain zero bytes, at which a text made
// from the pointer alone would end.
std::string text_of(const std::string& file) {
    const std::vector<std::byte> bytes = tests::read_bytes(file);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

class PrintJobs : public testing::Test {
  protected:
    // The process id keeps test programs that run at the same time out of each other's folders.
    const std::string folder = testing::TempDir() + "printjobs" + std::to_string(getpid());
    const std::string file = folder + "/invoice.pdf";
    // The same path twice: jobs take it as UTF-16, the command line tools and std::filesystem as
    // UTF-8.
    const std::u16string name = win::from_utf8(file);

    void SetUp() override {
        // A run that broke off may have left a folder with the same process id, and its files
        // would spoil the counts.
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
    }
    void TearDown() override { std::filesystem::remove_all(folder); }
    // Counts the entries directly in the folder. Tests compare it with 1 to see that a job leaves
    // nothing beside its result.
    long files() const {
        return std::distance(std::filesystem::directory_iterator(folder),
                             std::filesystem::directory_iterator());
    }
};

TEST_F(PrintJobs, WriteAFile) {
    const auto font = find_font({.face = u"Arial", .pixels = 167});
    const auto job =
        print_job::open(u"Invoices", {.file = name, .paper = "iso_a5_148x210mm", .landscape = true});
    ASSERT_TRUE(job);
    // Without `units` a page is measured in thousandths of an inch: 210 mm / 25.4 = 8.268 inches
    // across and 148 mm / 25.4 = 5.827 down, with the long side across because of `landscape`.
    EXPECT_EQ(job->page_size(), (size{8268, 5827}));
    job->page().write({500, 500, 8000, 800}, u"Invoice 17", *font, black);
    job->next_page();
    job->next_page();  // the second page stays empty
    job->page().fill({0, 0, 100, 100}, black);
    EXPECT_EQ(job->page_number(), 3);
    // Nothing may appear under the final name before close(), however many pages are drawn.
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_TRUE(job->close());
    // The $ in the pattern ends the number, so 3 matches and 30 doesn't. The shell returns the
    // status of grep, which is 0 for a match.
    EXPECT_EQ(std::system(("pdfinfo " + file + " | grep -q 'Pages: *3$'").c_str()), 0);
    EXPECT_EQ(files(), 1);
    // A job can be closed once; the second call reports failure.
    EXPECT_FALSE(job->close());

    // A device is written to, and not replaced by a file.
    const auto nowhere = print_job::open(u"", {.file = u"\\dev\\null"});
    ASSERT_TRUE(nowhere);
    nowhere->page().fill({0, 0, 100, 100}, black);
    EXPECT_TRUE(nowhere->close());
    // Moving a finished file to this name would have left a regular file here.
    EXPECT_TRUE(std::filesystem::is_character_file("/dev/null"));
}

// With coarse units, words are as wide as in the typeface, or all wider by the same factor.
TEST_F(PrintJobs, SetLettersEvenly) {
    // Returns the widths of the words as pdftotext finds them in the file. Letter size and area
    // grow in step with `units`, so a coarse and a fine job ask for the same layout and differ
    // only in how finely positions can be given.
    const auto widths = [&](int units, std::u16string_view text) {
        const auto font = find_font({.face = u"Arial", .pixels = -units / 8});
        const auto job = print_job::open(u"", {.file = name, .units = units});
        job->page().write({units, units, 7 * units, 2 * units}, text, *font, black);
        EXPECT_TRUE(job->close());
        std::vector<double> found;
        std::istringstream words(output_of("pdftotext -bbox " + file + " -"));
        for (std::string line; std::getline(words, line);) {
            double left = 0, top = 0, right = 0;
            // Lines of the output that aren't words give fewer than three numbers and are skipped.
            // `top` is read only to get to xMax.
            if (std::sscanf(line.c_str(), " <word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\"", &left, &top,
                            &right) == 3)
                found.push_back(right - left);
        }
        return found;
    };
    for (const std::u16string_view text : {u"illicit will MMM ease WWW rrrr vivid",
                                           u"محمد الأندلسي في مدرسة الموسيقى", u"שלום לכל התלמידים"}) {
        const std::vector<double> coarse = widths(96, text), fine = widths(9600, text);
        // Without enough words the loop below would prove nothing, and fine[0] might not exist.
        ASSERT_GE(fine.size(), 3u);
        ASSERT_EQ(coarse.size(), fine.size());
        // The first word sets the factor for the rest. If it comes out 1.02 times as wide, the
        // others must lie between 1.01 and 1.03 times their fine width.
        const double stretch = coarse[0] / fine[0];
        for (std::size_t i = 0; i < fine.size(); ++i) EXPECT_NEAR(coarse[i] / fine[i], stretch, 0.01) << i;
    }
}

// PDF viewers move letters to whole pixels. They must not cut off a text whose area is just as wide as the
// text.
TEST_F(PrintJobs, LeaveLettersWholeInReaders) {
    const auto font = find_font({.face = u"Arial", .pixels = 12});
    const auto job = print_job::open(u"", {.file = name, .units = 96});
    // Both pages get the same rows. On the first the area is exactly as wide as the text, on the
    // second `beyond` lets the text leave its area, so the second shows what uncut letters look
    // like.
    for (const bool beyond : {false, true}) {
        if (beyond) job->next_page();
        // Each row starts one unit further right, so the letters meet the pixel grid of the viewer
        // in different places.
        for (int row = 0; row < 40; ++row)
            job->page().write(
                rectangle::at({48 + row, 48 + 17 * row}, {font->width(u"2026-12-30"), font->height()}),
                u"2026-12-30", *font, black, {.beyond = beyond});
    }
    ASSERT_TRUE(job->close());
    const auto shown = [&](const std::string& page) {
        return output_of("pdftoppm -r 72 -f " + page + " -l " + page + " " + file);
    };
    // Compared inside EXPECT_TRUE, because EXPECT_EQ would print both whole images when they
    // differ.
    EXPECT_TRUE(shown("1") == shown("2"));
}

// A picture that is on every page, such as a letterhead, is in the file once.
TEST_F(PrintJobs, HoldAPictureOnce) {
    // Noise hardly compresses, so the picture makes up most of the file and a second copy would
    // show in its size.
    picture noise({100, 100});
    std::uint32_t last = 1;
    for (std::uint32_t& pixel : noise.pixels())
        pixel = 0xFF000000 | (last = last * 1664525 + 1013904223) >> 8;
    std::string one, many;
    for (std::string* const bytes : {&one, &many}) {
        const auto job = print_job::open(u"", {.bytes = bytes});
        for (int page = 0; page < (bytes == &one ? 1 : 9); ++page) {
            // Called between pages only, or the job would end with an extra page.
            if (page > 0) job->next_page();
            job->page().put({100, 100}, noise);
        }
        EXPECT_TRUE(job->close());
    }
    // Nine copies would make the file several times as large. Half as much again leaves room for
    // the nine page descriptions.
    EXPECT_LT(many.size(), one.size() * 3 / 2);
}

TEST_F(PrintJobs, TakePhotographsAsTheyAre) {
    const std::string photograph = text_of(test_data("/fuzz/pictures/jpeg"));
    const auto shown = read_picture(std::as_bytes(std::span(photograph)));
    ASSERT_TRUE(shown);
    // Tells whether the bytes of the JPEG file stand unchanged in the PDF, that is, whether the
    // picture went in without being packed anew.
    const auto holds_it = [&](const picture_options& options) {
        std::string bytes;
        const auto job = print_job::open(u"", {.bytes = &bytes});
        job->page().put({100, 100}, *shown, options);
        EXPECT_TRUE(job->close());
        return bytes.find(photograph) != bytes.npos;
    };
    EXPECT_TRUE(holds_it({}));
    // Grey needs other pixels than the file holds, so its bytes can't be used.
    EXPECT_FALSE(holds_it({.grey = true}));
    // After a change of a single pixel the bytes of the file no longer show this picture, and a
    // job that still used them would print the old one.
    shown->pixels()[0] = 0xFF00FF00;
    EXPECT_FALSE(holds_it({}));
}

// A long document is drawn as one endless sheet, so its last pages begin at large coordinates.
TEST_F(PrintJobs, PagesMayBePiecesOfAnEndlessSheet) {
    constexpr int far = 40'000'000;
    std::string pdf;
    const auto job = print_job::open(u"", {.bytes = &pdf, .units = 7200});
    {
        // The origin moves up by `far`, so y = 40,007,200 lands at 7,200 on the page. `moved`
        // lives until the end of the block, which comes before close().
        const auto moved = job->page().move_origin({0, -far});
        job->page().write({7200, far + 7200, 30000, far + 9000}, u"Invoice 17",
                          *find_font({.face = u"Arial", .pixels = 1200}), black);
    }
    EXPECT_TRUE(job->close());
    // A font is in the file only if letters were written with it; text dropped for its large
    // coordinates would leave none.
    EXPECT_NE(pdf.find("/FontFile"), pdf.npos) << "the text is there";
}

TEST_F(PrintJobs, KeepLinksAndPermissions) {
    namespace fs = std::filesystem;
    // The unnamed stream closes at the end of the statement, so the old text is on disk before the
    // next line.
    std::ofstream(folder + "/kept.pdf") << "old";
    fs::permissions(folder + "/kept.pdf", fs::perms{0600});
    // The job gets the name of the link, whose target is relative to the folder of the link.
    fs::create_symlink("kept.pdf", file);
    const auto job = print_job::open(u"", {.file = name});
    ASSERT_TRUE(job);
    job->page().fill({0, 0, 100, 100}, black);
    EXPECT_TRUE(job->close());
    // Renaming a new file to the name of the link would have replaced the link and left kept.pdf
    // as it was.
    EXPECT_TRUE(fs::is_symlink(file));
    EXPECT_EQ(text_of(folder + "/kept.pdf").substr(0, 5), "%PDF-");
    // status() follows the link, so these are the permissions of kept.pdf, which a newly made file
    // wouldn't have by itself.
    EXPECT_EQ(fs::status(file).permissions(), fs::perms{0600});
}

// Only a finished job replaces an older file.
TEST_F(PrintJobs, LeaveTheOldFileWhenCancelled) {
    std::ofstream(file) << "old";
    {
        const auto job = print_job::open(u"", {.file = name});
        job->page().fill({0, 0, 100, 100}, black);
        job->cancel();
        // Page 0 means that no page is open any more.
        EXPECT_EQ(job->page_number(), 0);
    }
    EXPECT_TRUE(print_job::open(u"", {.file = name})->close());  // nothing was drawn, so nothing is written
    EXPECT_EQ(text_of(file), "old");
    EXPECT_EQ(files(), 1);
    // A folder that doesn't exist is reported by open() already, before anything is drawn.
    EXPECT_FALSE(print_job::open(u"", {.file = win::from_utf8(folder) + u"/missing/invoice.pdf"}));
}

}  // namespace
