#include "fulldisk.h"
#include "printserver.h"

#include <sys/socket.h>
#include <sys/un.h>

#include <chrono>
#include <functional>

#include "compiler/commands.h"
#include "draw/printjob.h"
#include "gui/user.h"
#include "patience.h"
#include "run.h"
#include "win/utf8.h"

namespace {

// Returns the place of a word in points, from the corner of its page.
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

// A PDF may be printed later, so it has the margins that no printer can reach.
TEST(Printing, KeepsOffTheEdgesOfAPdf) {
    const temporary_folder folder;
    const std::string pdf = folder.path() / "asked.pdf";
    tests::print_server server;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Printing");
        user.then([&] {
            user.wait_for([&] {  // until the printers are there
                user.press("Alt+P End");
                return user.sees(u"Save");
            });
            user.then([&] {
                user.type(win::from_utf8(pdf));
                user.press("Enter");
            });
            user.click(u"Save");
        });
        user.click(u"Asked");
        EXPECT_EQ(tests::text_of(window), u"Printing");
        const auto [x, y] = place_of(output_of("pdftotext -bbox " + pdf + " -"), "Corner");
        EXPECT_EQ(x, 18) << "a quarter of an inch";
        EXPECT_NEAR(y, 18, 2);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/printing"), 0);
}

TEST(Printing, GivesGridletsPagesOfTheirOwn) {
    tests::print_server server;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Printing");
        user.click(u"Guests");
        EXPECT_EQ(tests::text_of(window), u"Printing");
        const std::string alone = output_of("pdftotext -bbox " + server.next().string() + " -");
        EXPECT_NEAR(place_of(alone, "Guests").first, 36, 2);
        EXPECT_NEAR(place_of(alone, "Ada3").first, 36 + 7, 2);
        const std::string among = output_of("pdftotext " + server.next().string() + " -");
        const std::size_t guests = among.find("Guests"), after = among.find("After");
        EXPECT_LT(among.find("Before"), among.find('\f'));
        EXPECT_LT(among.find('\f'), guests);
        EXPECT_LT(guests, among.find('\f', guests));
        EXPECT_LT(among.find('\f', guests), after);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/printing"), 0);
}

TEST(Printing, GoesOnWhenAScriptEndsTheJobBetweenPages) {
    tests::print_server server;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Printing");
        user.click(u"Interrupted");
        EXPECT_EQ(tests::text_of(window), u"Printing");
        const auto printed = [&] { return output_of("pdftotext " + server.next().string() + " -"); };
        const std::string closed = printed(), between = printed();
        EXPECT_NE(closed.find("Ada1"), closed.npos);
        EXPECT_EQ(closed.find("Ada6"), closed.npos);
        EXPECT_LT(between.find("Ada1"), between.find("Between"));
        EXPECT_LT(between.find("Between"), between.find("Ada6"));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/printing"), 0);
}

namespace {

// Checks that each customer gets two pages, whose numbers begin anew.
void expect_letters(const std::string& pdf, const std::function<std::string(int row, int page)>& header) {
    const std::string all = output_of("pdftotext -layout " + pdf + " -");
    EXPECT_EQ(std::ranges::count(all, '\f'), 200);
    std::size_t begin = 0;
    for (int row = 1; row <= 100; ++row)
        for (int page = 1; page <= 2; ++page) {
            const std::size_t end = std::min(all.find('\f', begin), all.size());
            const std::string text = all.substr(begin, end - begin);
            begin = std::min(end + 1, all.size());
            char amount[20];
            std::snprintf(amount, sizeof amount, "1,%06.2f", row * 1.25);
            const std::string name = "Dear Ada the " + std::to_string(row) + "th,";
            std::vector<std::string> wanted{header(row, page), "Page " + std::to_string(page) + " of 2"};
            if (page == 1) wanted.insert(wanted.end(), {name, amount});
            for (const std::string& each : wanted)
                ASSERT_NE(text.find(each), text.npos) << each << " in letter " << row << ":\n" << text;
        }
}

}  // namespace

TEST(Printing, SendsALetterToEachOfAHundredCustomers) {
    const temporary_folder folder;
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    tests::print_server server;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Letters");
        user.click(u"Print");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1002)), u"1111");
        const auto stamped = [](int row, int page) {
            return "Sheet " + std::to_string(row) + "/" + std::to_string(page);
        };
        const std::string printed = server.next(), from_gridlet = server.next();
        expect_letters(printed, stamped);
        expect_letters("letters.pdf", stamped);
        for (const std::string& each : {from_gridlet, std::string("gridlet.pdf")})
            expect_letters(each, [](int, int) { return "Furniture"; });
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/letters"), 0);
    std::filesystem::current_path(before);
}

TEST(Printing, IsCancelledInItsDialog) {
    const tests::print_server server;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Printing");
        const std::jthread user_at_dialog([] {
            gui::memory_screen& screen = *gui::memory_screen::get();
            while (screen.windows().size() < 2) std::this_thread::sleep_for(std::chrono::milliseconds(5));
            for (const std::uint16_t key : {std::uint16_t{'X'}, VK_ESCAPE}) {
                screen.press_key(key);
                screen.release_key(key);
            }
        });
        user.click(u"Thousands");
        EXPECT_EQ(tests::text_of(window), u"Printing");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/printing"), 0);
}

TEST(Printing, TellsThePrinterHowManyCopies) {
    tests::print_server server;
    const auto job = draw::print_job::open(u"Copies", {.copies = 3});
    ASSERT_TRUE(job);
    job->page().fill({0, 0, 100, 100}, draw::black);
    EXPECT_TRUE(job->close());
    EXPECT_EQ(read_file(server.next().parent_path() / "out/copies"), "3\n");
}

namespace {

// A print server that takes connections and never says anything.
class silent_server {
  public:
    explicit silent_server(const std::filesystem::path& path) : socket_(socket(AF_UNIX, SOCK_STREAM, 0)) {
        sockaddr_un address{};
        address.sun_family = AF_UNIX;
        path.string().copy(address.sun_path, sizeof address.sun_path - 1);
        EXPECT_EQ(bind(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
        EXPECT_EQ(listen(socket_, 10), 0);
    }
    ~silent_server() { close(socket_); }
    silent_server(const silent_server&) = delete;

  private:
    const int socket_;
};

}  // namespace

// A missing or silent print server must not stop the window for long.
TEST(Printing, FailsWithoutAPrinter) {
    const temporary_folder folder;
    const silent_server silent(folder.path() / "silent");
    for (const std::filesystem::path& server : {folder.path() / "nowhere", folder.path() / "silent"}) {
        SCOPED_TRACE(server);
        tests::use_print_server(server);
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Printing");
            tests::patience patience;
            user.click(u"Nowhere");
            EXPECT_FALSE(patience.has_ended(std::chrono::seconds(16))) << "two questions of two requests";
            EXPECT_EQ(tests::text_of(window), u"Printing");
            user.close(window);
        });
        EXPECT_EQ(tests::run("windows/printing"), 0);
    }
    unsetenv("CUPS_SERVER");
}

TEST(Printing, FailsWhenTheDiskIsFull) {
    tests::print_server server;
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Printing");
        {
            const tests::full_disk full(2000);
            user.click(u"Full");
        }
        EXPECT_EQ(tests::text_of(window), u"Printing");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/printing"), 0);
}
