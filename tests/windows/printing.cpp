#include "printserver.h"

#include "gui/user.h"
#include "run.h"

namespace {

std::string output_of(const std::string& command) {
    std::FILE* const from = popen(command.c_str(), "r");
    std::string all;
    for (char part[4096]; const std::size_t count = std::fread(part, 1, sizeof part, from);)
        all.append(part, count);
    pclose(from);
    return all;
}

// In points from the corner of the page.
std::pair<int, int> place_of(const std::string& words, const std::string& word) {
    const std::size_t at = words.rfind("<word", words.find(">" + word + "<"));
    double x = -1, y = -1;
    std::sscanf(words.c_str() + at, "<word xMin=\"%lf\" yMin=\"%lf\"", &x, &y);
    return {static_cast<int>(x), static_cast<int>(y)};
}

}  // namespace

TEST(Printing, PutsEverythingInItsPlace) {
    tests::print_server server;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Printing");
        user.click(u"Pages");
        EXPECT_EQ(tests::text_of(window), u"Printing");
        const std::string pdf = server.next().string();
        const std::string words = output_of("pdftotext -bbox " + pdf + " -");
        EXPECT_NE(words.find(">100<"), std::string::npos);
        const auto [x, y] = place_of(words, "Invoice");
        EXPECT_NEAR(x, 144, 20) << "two inches from where the printer begins";
        EXPECT_NEAR(y, 144, 24);
        EXPECT_NEAR(place_of(words, "right").first, 328, 20);
        EXPECT_NEAR(place_of(words, "Bytes").first, 72 + 20, 40) << "in the picture of the window";
        if (const char* const folder = std::getenv("OV_SHOW"))
            std::system(("pdftoppm -png -r 60 " + pdf + " " + folder + "/printed").c_str());

        user.click(u"Bytes");
        EXPECT_EQ(tests::text_of(window), u"Printing");
        EXPECT_EQ(read_file(server.next()), "\x1B@\xE9");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/printing"), 0);
}

// Nothing waits for long.
TEST(Printing, FailsWithoutAPrinter) {
    setenv("CUPS_SERVER", "/nowhere/socket", 1);
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Printing");
        user.click(u"Nowhere");
        EXPECT_EQ(tests::text_of(window), u"Printing");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/printing"), 0);
    unsetenv("CUPS_SERVER");
}
