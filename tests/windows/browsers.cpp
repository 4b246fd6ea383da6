// Web pages in windows.
#include <signal.h>
#include <unistd.h>

#include "compiler/commands.h"
#include "editor.h"  // the user's home has a program for telephone links
#include "fakepages.h"
#include "gui/clipboard.h"
#include "gui/user.h"
#include "patience.h"
#include "printserver.h"
#include "run.h"
#include "shr/watchedprogram.h"
#include "win/sync.h"

namespace {

// Runs tests/data/pages/server.py.
class page_server {
  public:
    page_server() {
        shr::program_request request;
        request.words = {"python3", source_folder("/tests/data/pages/server.py"), folder_.path()};
        request.pipes = {STDOUT_FILENO};
        program_ = shr::watched_program::start(request);
        std::string ports;
        for (char each = 0; program_ && each != '\n' && read(program_->pipe(STDOUT_FILENO), &each, 1) == 1;)
            ports += each;
        std::istringstream(ports) >> plain >> encrypted;
        EXPECT_TRUE(encrypted) << "no server";
    }
    int plain = 0, encrypted = 0;

  private:
    const temporary_folder folder_;
    std::unique_ptr<shr::watched_program> program_;
};

// The engine runs on from test to test, with the settings and the search path of the first one.
class RealWebPages : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        server = std::make_unique<page_server>();
        saved = std::make_unique<temporary_folder>();
        folder = saved->path().string();
        write_file(folder + "/xdg-email", "#!/bin/sh\necho \"$DISPLAY $*\" >'" + folder +
                                              "/part'\n/bin/mv '" + folder + "/part' '" + folder +
                                              "/mail'\n");
        std::filesystem::permissions(folder + "/xdg-email", std::filesystem::perms::owner_all);
        setenv("PATH", (folder + ":" + std::getenv("PATH")).c_str(), 1);
        setenv("DISPLAY", ":users", 1);
        for (const auto& [name, value] : {std::pair{u"downloadfolder", win::from_utf8(folder)},
                                          {u"useragent", u"Reader/1"},
                                          {u"language", u"sv,en"}})
            EXPECT_EQ(browsers::engine()->set(name, value), browser::outcome::done);
    }
    static void TearDownTestSuite() {
        server.reset(), saved.reset();
        unsetenv("DISPLAY");
    }
    static int run(const char* program, const std::string& page) {
        return tests::run(program, {{"$ADDRESS", here() + page}});
    }
    static std::string here() { return "http://localhost:" + std::to_string(server->plain); }

    static inline std::unique_ptr<page_server> server;
    static inline std::unique_ptr<temporary_folder> saved;
    static inline std::string folder;
};

// A user who works with the test program.
class reader {
  public:
    explicit reader(tests::user& user) : reader(user.find(u"Pages"), user) {}
    reader(HWND window, tests::user& user) : user_(user), window_(window) {}

    std::string heard() const { return win::to_utf8(tests::text_of(GetDlgItem(window_, 1001))); }
    // Returns false after the longest time, and at once when the test has failed.
    bool waits_for(const std::function<bool()>& happens,
                   std::chrono::milliseconds longest = std::chrono::minutes(1)) {
        tests::patience patience;
        return sees(happens, [&] { return patience.has_ended(longest); });
    }
    void expect(const std::string& text) {
        EXPECT_TRUE(waits_for([&] { return has_heard(text); })) << text << " is not in " << heard();
    }
    void ask(const std::string& what, const std::string& answer = "1|") {
        SetWindowTextW(GetDlgItem(window_, 1002), win::from_utf8(what).c_str());
        user_.click(u"Go");
        expect(answer);
    }
    tests::spot at(int top, int left = 40) const {
        return {GetDlgItem(window_, 1000), draw::point{left, top + 12}};
    }
    // A page or a window that has just come may not take clicks and keys yet, so the user tries again.
    void try_until(const std::function<void()>& act, const std::function<bool()>& happens) {
        using clock = std::chrono::steady_clock;
        constexpr std::chrono::seconds pause(3);
        tests::patience patience;
        bool is_done = false;
        while (!is_done && !testing::Test::HasFailure() && !patience.has_ended(std::chrono::minutes(1))) {
            act();
            is_done = sees(happens, [next = clock::now() + pause] { return clock::now() > next; });
        }
        EXPECT_TRUE(is_done) << heard();
    }
    bool has_heard(const std::string& text) const { return heard().find(text) != text.npos; }
    static bool has_popup() {
        return std::ranges::any_of(gui::memory_screen::get()->windows(),
                                   [](const auto& each) { return each.kind == gui::surface_kind::popup; });
    }
    // Does the step when a dialog is open, which the engine may take time to open.
    void then(const std::function<void()>& step) {
        user_.then([this, step] { user_.sees(u"Cancel") ? step() : then(step); });
    }
    // While a page has a dialog, the rest of the page is darker.
    bool has_dialog() const { return user_.picture(GetDlgItem(window_, 1000)).at({5, 300}) != draw::white; }
    void see_dialog() {
        EXPECT_TRUE(waits_for([&] { return has_dialog(); }));
    }

  private:
    bool sees(const std::function<bool()>& happens, const std::function<bool()>& has_ended) {
        constexpr std::uint32_t step = 10;
        for (user_.wait(); !happens(); user_.wait()) {
            if (testing::Test::HasFailure() || has_ended()) return false;
            MsgWaitForMultipleObjects(0, nullptr, false, step, QS_ALLINPUT);
        }
        return true;
    }

    tests::user& user_;
    HWND window_;
};

// The engine is one of several child processes of this program, so its name must fit, too.
bool kill_engine() {
    const int found = std::atoi(output_of("pgrep -P " + std::to_string(getpid()) + " chromium").c_str());
    return found > 0 && kill(found, SIGKILL) == 0;
}

// Chromium's sandbox does not work for root.
const bool is_prepared =
    geteuid() != 0 || setenv("ORVANT_BROWSER_ARGUMENTS", "--no-sandbox --test-type", 1) == 0;

}  // namespace

TEST(WebPages, AnswerScripts) {
    tests::user user;
    const tests::fake_engine engine;
    script_program("windows/webpages").run();
}

TEST(WebPages, TellTheWindowOfKeys) {
    tests::user user;
    const tests::fake_engine engine;
    user.then([&] {
        const HWND window = user.find(u"Keys"), page = GetDlgItem(window, 1000);
        SetFocus(page);
        user.press("X F5 Enter");
        EXPECT_EQ(tests::text_of(window), u"KeysXF5Enter") << "and no button is pressed";
        user.press("Escape");
        EXPECT_FALSE(IsWindow(window)) << "its script closes it";
    });
    EXPECT_EQ(tests::run("windows/pagekeys"), 0);
}

// One program does all this, since the engine takes a while to start.
TEST_F(RealWebPages, AreUsedByPeopleAndScripts) {
    const std::string here = this->here(),
                      encrypted = "https://localhost:" + std::to_string(server->encrypted);
    tests::user user;
    user.then([&] {
        reader it(user);
        it.expect("read|");
        EXPECT_LT(it.heard().find("title First|"), it.heard().find("read|")) << it.heard();
        it.try_until(
            [&] {
                user.click(it.at(10));
                user.press("Ctrl+A");
                user.type(u"Grüße 😀");
            },
            [&] { return it.has_heard("typed=Grüße 😀|"); });
        user.press("Ctrl+A Ctrl+C");
        user.press("Tab");
        gui::memory_screen::get()->compose(u"にほ");
        it.expect("pasted=にほ|");
        gui::memory_screen::get()->type(u"日本");
        it.expect("pasted=日本|");
        EXPECT_EQ(gui::text_on_clipboard(), u"Grüße 😀");
        gui::put_text_on_clipboard(u"語");
        user.press("Ctrl+V");
        it.expect("pasted=日本語|");

        // The page's list opens in a window of its own.
        user.click(it.at(90));
        user.press("Down Enter");
        it.expect("chosen=two|");
        EXPECT_TRUE(it.waits_for([] { return !reader::has_popup(); }));
        user.click(it.at(90));
        EXPECT_TRUE(it.waits_for(reader::has_popup));
        user.click(it.at(90 + 24 + 48));
        it.expect("chosen=three|");
        EXPECT_TRUE(it.waits_for([] { return !reader::has_popup(); }));
        user.right_click(it.at(300));
        EXPECT_TRUE(it.waits_for(reader::has_popup));
        it.try_until([&] { user.press("Escape"); }, [] { return !reader::has_popup(); });
        user.click(it.at(210));
        it.see_dialog();
        user.type(u"Jörg A");
        user.press("Enter");
        it.expect("was=Jörg A|");
        user.click(it.at(170));
        it.expect("window about:blank true|goes=on|");
        it.try_until([&] { user.click(it.at(250)); }, [&] { return it.has_heard("title /sent?a=Send|"); });
        for (int times = 0; times < 2; ++times) {  // the page takes clicks after it has come back, too
            it.ask("back", "history false true|");
            it.expect("title First|");
            it.ask("javascript:orvant('heard', 1)", "heard=1|");
            it.try_until([&] { user.click(it.at(130)); },
                         [&] { return it.has_heard("window " + here + "/second true|"); });
            it.expect("title /second|");
        }

        const std::string pdf = folder + "/page.pdf";
        it.ask("source", "<p>/second</p>");
        it.ask("zoom 150", "1 150|");
        it.ask("pdf " + pdf);
        EXPECT_EQ(output_of("pdftotext '" + pdf + "' -").substr(0, 7), "/second");
        it.ask("javascript:orvant('title', document.title); unknown()",
               "title=/second|failed -2 ReferenceError");

        // The engine goes on numbering downloads from test to test.
        it.ask(here + "/slow", " " + folder + "/slow.bin|");
        const std::string heard = it.heard();
        const std::size_t place = heard.find("file ");
        ASSERT_NE(place, heard.npos);
        const int number = std::atoi(&heard[place + 5]);
        const std::string first = std::to_string(number), second = std::to_string(number + 1);
        it.ask("pause " + first, "download " + first + " 1 ");
        it.ask("javascript:fetch('/rest')");
        it.ask("resume " + first, "download " + first + " 2 400000|");
        std::error_code missing;
        EXPECT_EQ(std::filesystem::file_size(folder + "/slow.bin", missing), 400000U);
        it.ask(here + "/slow2", "file " + second + " ");
        it.ask("cancel " + second, "download " + second + " 3 ");

        it.ask(encrypted + "/refused", "ERR_CERT_AUTHORITY_INVALID|failed -202 ");
        user.click(u"Trusts");
        it.ask(encrypted + "/trusted", "title /trusted|");

        it.ask(here + "/late");
        user.then([&] { it.ask(here + "/rest", "title /rest|"); });
        it.ask("pdf " + pdf, "-1|");

        it.ask(here + "/private", "read|");
        it.see_dialog();
        it.try_until(
            [&] {
                user.click(it.at(95, 300));
                user.press("Ctrl+A");
                user.type(u"Ann");
                user.press("Tab");
                user.type(u"B c/1");
                user.press("Enter");
            },
            [&] { return it.has_heard("title /private|"); });
        EXPECT_FALSE(it.has_heard("failed"));

        it.ask("chrome://crash", "failed -2 The page has crashed|");
        it.ask(here + "/next", "title /next|");
        it.ask(
            "javascript:(function wait() { devicePixelRatio == 1.5 ? orvant('still', 1.5) : setTimeout(wait, "
            "50) })()",
            "still=1.5|");
        it.ask("javascript:for(;;);");
        it.ask(here + "/free", "title /free|");
        // The page is replaced while the engine still opens the window that its script wants.
        for (char last = 'a'; last <= 'l'; ++last) {
            const std::string window = std::string("/opened") + last;
            it.ask("javascript:window.open('" + window + "')", "title " + window + "|");
        }
        ASSERT_TRUE(kill_engine());
        it.expect("failed -2 The browser engine has ended|");
        if (geteuid() == 0) {
            const std::string arguments = std::getenv("ORVANT_BROWSER_ARGUMENTS");
            unsetenv("ORVANT_BROWSER_ARGUMENTS");
            it.ask(here + "/never", "failed -2 The browser engine does not run for root");
            setenv("ORVANT_BROWSER_ARGUMENTS", arguments.c_str(), 1);
        }
        it.ask(here + "/again", "title /again|");
        user.close(u"Pages");
    });
    EXPECT_EQ(run("windows/browser", ""), 0);
}

TEST_F(RealWebPages, ReachPaperFilesAndTheMailProgram) {
    tests::print_server printer;
    tests::user user;
    write_file(folder + "/Grüße.txt", "Hello");
    user.then([&] {
        reader it(user);
        it.expect("title More|");
        it.then([&] { user.press("Escape"); });
        it.ask("print", "printed -1|");
        it.then([&] {
            user.wait_for([&] { return user.sees(u"office"); });
            user.press("Enter");
        });
        it.ask("print", "printed 1|");
        const std::string printed = output_of("pdftotext '" + printer.next().string() + "' -");
        EXPECT_NE(printed.find("Write\n"), printed.npos) << printed;

        it.then([&] {
            user.type(win::from_utf8(folder + "/Grüße.txt"));
            user.press("Enter");
        });
        user.click(it.at(10));
        it.expect("Grüße.txt=Hello|");

        user.click(it.at(50));
        EXPECT_TRUE(it.waits_for([&] { return std::filesystem::exists(folder + "/mail"); }));
        EXPECT_EQ(read_file(folder + "/mail"), ":users mailto:ann@example.org?subject=Hello\n");

        // A dialog asks whether the page may open another program.
        user.click(it.at(90));
        it.see_dialog();
        it.try_until([&] { user.press("Escape"); }, [&] { return !it.has_dialog(); });

        it.ask("http://127.0.0.1:9/", "failed -312 ");
        it.ask("http://nobody.invalid/", "failed -105 This site can’t be reached: ERR_NAME_NOT_RESOLVED|");
        it.ask("javascript:setTimeout(() => orvant('later', 1), 2000)", "later=1|");
        EXPECT_FALSE(it.has_heard("failed") || it.has_heard("read")) << it.heard();
        it.ask(here() + "/");
        it.ask("javascript:orvant('agent', navigator.userAgent + ' ' + navigator.languages)",
               "agent=Reader/1 sv,en|");
        user.close(u"Pages");
    });
    EXPECT_EQ(run("windows/browser", "/more"), 0);
}

TEST_F(RealWebPages, HearAScriptThatComesBeforeAnyPage) {
    tests::user user;
    user.then([&] {
        reader it(user);
        it.expect("first=1|");
        it.ask("source", "|");
        EXPECT_EQ(it.heard(), "|") << "what the engine shows before any page";
        user.close(u"Pages");
    });
    EXPECT_EQ(tests::run("windows/browser", {{"$ADDRESS", "javascript:orvant('first', 1)"}}), 0);
    user.then([&] {
        reader(user).expect("failed -2 ReferenceError: missing");
        user.close(u"Pages");
    });
    EXPECT_EQ(tests::run("windows/browser", {{"$ADDRESS", "javascript:missing()"}}), 0);
}

TEST_F(RealWebPages, KnowKeysAndClicksAsInABrowser) {
    tests::user user;
    user.then([&] {
        reader it(user);
        it.expect("title Keys|");
        it.try_until(
            [&] {
                user.click(it.at(10));
                user.press("Ctrl+A");
                user.type(u"1x2,50");
            },
            [&] { return it.has_heard("amount=12,50|"); });
        user.press("Shift+1 Ctrl+X Enter");
        for (const char* const key : {"x,KeyX,0", ",,Comma,0", "Shift,ShiftLeft,1", "!,Digit1,0",
                                      "Control,ControlLeft,1", "Enter,Enter,0"})
            it.expect("key=" + std::string(key) + "|");
        it.try_until([&] { user.click(it.at(50)); }, [&] { return it.has_heard("rows=a|"); });
        user.hold_key("Ctrl");
        user.click(it.at(50 + 32));
        user.let_go_key("Ctrl");
        it.expect("rows=a,c|");
        user.click(it.at(130));
        it.expect("full=true|");
        user.press("Escape");
        it.expect("full=false|");

        // The page gets keys with Alt first, and the window gets those that the page doesn't take.
        user.press("Alt+K");
        it.expect("reached=k|");
        user.press("Alt+G");
        it.expect("kept=g|");
        EXPECT_NE(GetFocus(), user.find(u"Go"));
        user.press("Alt+T");
        EXPECT_TRUE(it.waits_for([&] { return GetFocus() == user.find(u"Trusts"); }));
        SetFocus(GetDlgItem(user.find(u"Pages"), 1000));
        user.press("Alt+F");
        EXPECT_TRUE(it.waits_for(reader::has_popup)) << "the window's menu";
        user.press("Escape Escape");
        user.wheel(it.at(300), -1);
        it.expect("wheel=0,1|");
        user.hold_key("Shift");
        user.wheel(it.at(300), -1);
        user.let_go_key("Shift");
        it.expect("wheel=1,0|");
        user.close(u"Pages");
    });
    EXPECT_EQ(run("windows/browser", "/keys"), 0);
}

// A page can't reach other documents, nor the program from a frame, nor change its own size.
TEST_F(RealWebPages, StayWithinTheirBounds) {
    tests::user user;
    user.then([&] {
        reader it(user);
        it.expect("title /held|");
        it.ask("back", "1|");
        it.ask(
            "javascript:window.open('javascript:orvant(\"stolen\", 1)'); window.open('data:text/html,x');"
            "const frame = document.body.appendChild(document.createElement('iframe')).contentWindow;"
            "frame.orvantCall?.('[\"stolen\", \"\"]');"
            "const before = innerWidth; resizeTo(300, 200);"
            "setTimeout(() => orvant('wide', innerWidth === before), 500)",
            "wide=true|");
        EXPECT_FALSE(it.has_heard("stolen") || it.has_heard("window ")) << it.heard();

        // A page may ask to print again after the user has refused, but only when the user has done something
        // in it.
        it.then([&] { user.press("Escape"); });
        it.ask("javascript:setInterval(print, 20); setTimeout(() => orvant('later', 1), 1000)", "later=1|");
        bool is_asked_again = false;
        it.then([&] {
            is_asked_again = true;
            user.press("Escape");
        });
        user.click(it.at(100));
        EXPECT_TRUE(it.waits_for([&] { return is_asked_again; }));

        it.ask("javascript:close()", "failed -2 The page has closed itself|");
        it.ask("source", "|");
        it.ask("back", "1|");
        it.ask(here() + "/again", "title /again|");
        EXPECT_FALSE(it.has_heard("orvant-"));

        it.ask("javascript:open(URL.createObjectURL(new Blob(['<title>own</title>'], {type: 'text/html'})))",
               "title own|");
        for (const char* const name : {"a", "b"})
            write_file(folder + "/" + name + ".html", "<title>" + std::string(name) + "</title>");
        it.ask(folder + "/a.html", "title a|");
        it.ask("javascript:open('b.html')", "title b|");
        it.ask(folder + "/c.html", "failed -6 ");
        user.close(u"Pages");
    });
    EXPECT_EQ(run("windows/browser", "/held"), 0);
}

TEST_F(RealWebPages, KeepTheirPlaceFromFramesOfOthers) {
    tests::user user;
    const auto files = [] {
        return std::ranges::count_if(std::filesystem::directory_iterator(folder),
                                     [](const auto& each) { return each.path().extension() == ".free"; });
    };
    user.then([&] {
        reader it(user);
        it.expect("/stolen false|");
        EXPECT_TRUE(it.waits_for([&] { return files() > 0; }));
        it.waits_for([] { return false; }, std::chrono::seconds(2));
        EXPECT_TRUE(it.waits_for([&] { return files() == 1; }));  // a frame may save only one file
        EXPECT_FALSE(it.has_heard("title /stolen")) << it.heard();
        user.click(it.at(100));
        EXPECT_TRUE(it.waits_for([&] { return files() > 1; }));
        it.waits_for([] { return false; }, std::chrono::seconds(1));
        EXPECT_TRUE(it.waits_for([&] { return files() == 2; }));
        user.close(u"Pages");
    });
    EXPECT_EQ(run("windows/browser", "/host"), 0);
}

// A secured session must not read files, by whatever address.
TEST_F(RealWebPages, ReadNoFilesForASecuredSession) {
    const script_program program("windows/securedpages.sru",
                                 {{"$ADDRESS", here() + "/seen"}, {"$HERE", here()}});
    script_run run(program);
    run.session()->service_flags = 0x40;
    std::filesystem::remove(folder + "/slow.bin");
    run.run_tests();
    for (const auto& each : std::filesystem::directory_iterator(folder))
        EXPECT_EQ(each.path().string().find("slow"), std::string::npos) << each.path();
}

// Two pages of one program, wherever its window shows them.
TEST_F(RealWebPages, AreSeenInTheirPlaces) {
    constexpr draw::colour red{255, 0, 0}, blue{0, 0, 255}, yellow{255, 255, 0}, lime{0, 255, 0},
        aqua{0, 255, 255};
    tests::user user;
    // Returns the area from the first to the last pixel of this colour, which is in two corners of a page.
    const auto box_of = [&](draw::colour sought) {
        const draw::picture screen = user.screen();
        draw::rectangle box;
        for (int y = 0; y < screen.area().height; ++y)
            for (int x = 0; x < screen.area().width; ++x)
                if (screen.at({x, y}) == sought) box = box | draw::rectangle::at({x, y}, {1, 1});
        return box;
    };
    // Whether a page fills its control, but for `cut` pixels at the top.
    const auto fills = [&](draw::colour corners, draw::colour inside, int cut = 0) {
        const draw::rectangle box = box_of(corners);
        const draw::point within{box.left + 30, box.bottom - 5};
        RECT place{};
        return !box.empty() && GetWindowRect(WindowFromPoint({within.x, within.y}), &place) &&
               box == draw::rectangle{place.left, place.top + cut, place.right, place.bottom} &&
               user.screen().at(within) == inside;
    };
    user.then([&] {
        const HWND desk = user.find(u"Desk");
        reader it(desk, user);
        const auto expect = [&](const char* what, const std::function<bool()>& happens) {
            EXPECT_TRUE(it.waits_for(happens)) << what;
            if (const char* const shown = std::getenv("OV_SHOW"))
                user.save_picture(shown + ("/page-" + std::string(what)) + ".png");
        };
        expect("begun", [&] { return fills(red, yellow) && fills(blue, lime); });
        const draw::rectangle first = box_of(red);
        user.resize(desk, {700, 450});
        expect("resized", [&] { return fills(red, yellow) && box_of(red).width() > first.width(); });

        user.click({GetDlgItem(desk, 1000), draw::point{75, 12}});
        expect("hidden", [&] { return box_of(red).empty() && fills(blue, lime); });
        user.click(u"Change");
        expect("covered", [&] { return fills(blue, aqua) && user.sees(u"Change"); });
        user.click({GetDlgItem(desk, 1000), draw::point{25, 12}});
        expect("back", [&] { return fills(red, aqua); });
        SendMessageW(desk, WM_VSCROLL, SB_LINEDOWN, 0);
        expect("scrolled", [&] { return box_of(red).top < first.top && fills(red, aqua); });
        gui::memory_screen::get()->place(desk, {300, 200, 1000, 650});
        user.click(tests::spot(box_of(red).corner() + draw::point{100, 50}));
        expect("moved", [&] { return tests::text_of(desk) == u"clicked 100 50"; });
        user.point_at({desk, draw::point{5, 5}});
        expect("left", [&] { return tests::text_of(desk) == u"left"; });
        user.close(desk);
    });
    EXPECT_EQ(run("windows/browserplaces", ""), 0);
}
