#include "draw/printjob.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "pictures.h"

namespace {

using namespace draw;

std::string text_of(const std::string& file) {
    const std::vector<std::byte> bytes = tests::read_bytes(file);
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

class PrintJobs : public testing::Test {
  protected:
    const std::string folder = testing::TempDir() + "printjobs";
    const std::string file = folder + "/invoice.pdf";

    void SetUp() override {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
    }
    void TearDown() override { std::filesystem::remove_all(folder); }
    long files() const {
        return std::distance(std::filesystem::directory_iterator(folder),
                             std::filesystem::directory_iterator());
    }
};

TEST_F(PrintJobs, WriteAFile) {
    const auto font = find_font({.face = u"Arial", .pixels = 167});
    const auto job =
        print_job::open(u"Invoices", {.file = file, .paper = "iso_a5_148x210mm", .landscape = true});
    ASSERT_TRUE(job);
    EXPECT_EQ(job->page_size(), (size{8268, 5827}));
    job->page().write({500, 500, 8000, 800}, u"Invoice 17", *font, black);
    job->next_page();
    job->next_page();  // an empty one
    job->page().fill({0, 0, 100, 100}, black);
    EXPECT_EQ(job->page_number(), 3);
    EXPECT_EQ(files(), 1);  // not yet under its name
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_TRUE(job->close());
    const std::string pdf = text_of(file);
    EXPECT_EQ(pdf.substr(0, 5), "%PDF-");
    EXPECT_NE(pdf.find("/Count 3"), std::string::npos);
    EXPECT_EQ(files(), 1);
    EXPECT_FALSE(job->close());
}

// Only a whole job takes the place of an older file.
TEST_F(PrintJobs, LeaveTheOldFileWhenCancelled) {
    std::ofstream(file) << "old";
    {
        const auto job = print_job::open(u"", {.file = file});
        job->page().fill({0, 0, 100, 100}, black);
        job->cancel();
        EXPECT_EQ(job->page_number(), 0);
    }
    EXPECT_TRUE(print_job::open(u"", {.file = file})->close());  // nothing was drawn
    EXPECT_EQ(text_of(file), "old");
    EXPECT_EQ(files(), 1);
    EXPECT_FALSE(print_job::open(u"", {.file = folder + "/missing/invoice.pdf"}));
}

}  // namespace
