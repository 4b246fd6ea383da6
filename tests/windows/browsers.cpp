// Web pages in windows.
#include <signal.h>
#include <unistd.h>

#include "compiler/commands.h"
#include "fakepages.h"
#include "gui/clipboard.h"
#include "gui/user.h"
#include "run.h"
#include "shr/watchedprogram.h"
#include "win/sync.h"

namespace {

// tests/data/pages/server.py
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

// Somebody who works with the test program.
class reader {
  public:
    explicit reader(tests::user& user) : user_(user), window_(user.find(u"Pages")) {}

    std::string heard() const { return win::to_utf8(tests::text_of(GetDlgItem(window_, 1001))); }
    // A busy machine takes long to start the engine. After a failure nothing is waited for.
    bool waits_for(const std::function<bool()>& happens, std::uint32_t longest = 60000) {
        constexpr std::uint32_t step = 10;
        const std::uint32_t begun = GetTickCount();
        for (user_.wait(); !happens(); user_.wait()) {
            if (testing::Test::HasFailure() || GetTickCount() - begun > longest) return false;
            MsgWaitForMultipleObjects(0, nullptr, false, step, QS_ALLINPUT);
        }
        return true;
    }
    void expect(const std::string& text) {
        EXPECT_TRUE(waits_for([&] { return has_heard(text); })) << text << " is not in " << heard();
    }
    void ask(const std::string& what, const std::string& answer = "1|") {
        SetWindowTextW(GetDlgItem(window_, 1002), win::from_utf8(what).c_str());
        user_.click(u"Go");
        expect(answer);
    }
    tests::spot at(int top) const { return {GetDlgItem(window_, 1000), draw::point{40, top + 12}}; }
    // What has just come may not take clicks and keys yet, so people try again.
    void try_until(const std::function<void()>& act, const std::function<bool()>& happens) {
        constexpr std::uint32_t patience = 3000;
        constexpr int most = 20;
        bool is_done = false;
        for (int times = 0; times < most && !is_done && !testing::Test::HasFailure(); ++times) {
            act();
            is_done = waits_for(happens, patience);
        }
        EXPECT_TRUE(is_done) << heard();
    }
    bool has_heard(const std::string& text) const { return heard().find(text) != text.npos; }
    static bool has_popup() {
        return std::ranges::any_of(gui::memory_screen::get()->windows(),
                                   [](const auto& each) { return each.kind == gui::surface_kind::popup; });
    }
    // Dialogs of pages make all else darker.
    void see_dialog() {
        EXPECT_TRUE(waits_for([&] {
            return user_.picture(GetDlgItem(window_, 1000)).at({5, 300}) != draw::white;
        }));
    }

  private:
    tests::user& user_;
    HWND window_;
};

// It is a child of ours, as its screen is.
bool kill_engine() {
    const std::string found = output_of("pgrep -P " + std::to_string(getpid()) + " chromium");
    return !found.empty() && kill(std::stoi(found), SIGKILL) == 0;
}

// Its sandbox does not work for root.
const bool is_prepared =
    geteuid() != 0 || setenv("ORVANT_BROWSER_ARGUMENTS", "--no-sandbox --test-type", 1) == 0;

}  // namespace

TEST(WebPages, AnswerScripts) {
    tests::user user;
    const tests::fake_engine engine;
    script_program("windows/webpages").run();
}

// One after the other, since the engine takes a while to start.
TEST(WebPages, AreUsedByPeopleAndScripts) {
    const page_server server;
    const std::string here = "http://localhost:" + std::to_string(server.plain),
                      encrypted = "https://localhost:" + std::to_string(server.encrypted);
    const temporary_folder saved;
    const std::string folder = saved.path().string();
    tests::user user;
    user.then([&] {
        reader it(user);
        it.expect("title First|");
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

        // Its list is a window of its own, beside the page.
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
        user.press("Enter");

        it.expect("was=careful|");
        user.click(it.at(170));
        it.expect("window about:blank true|goes=on|");
        user.click(it.at(250));
        it.expect("title /sent?a=Send|");
        it.ask("back", "history false true|");
        it.expect("title First|");
        it.try_until([&] { user.click(it.at(130)); },
                     [&] { return it.has_heard("window " + here + "/second true|"); });
        it.expect("title /second|");

        const std::string pdf = folder + "/page.pdf";
        it.ask("source", "<p>/second</p>");
        it.ask("zoom 150", "1 150|");
        it.ask("pdf " + pdf);
        EXPECT_EQ(output_of("pdftotext '" + pdf + "' -").substr(0, 7), "/second");
        it.ask("javascript:orvant('title', document.title); unknown()",
               "title=/second|failed -2 ReferenceError");

        it.ask(here + "/slow", "file 1 " + folder + "/slow.bin|");
        it.ask("pause 1", "download 1 1 ");
        it.ask("resume 1", "download 1 2 400000|");
        std::error_code missing;
        EXPECT_EQ(std::filesystem::file_size(folder + "/slow.bin", missing), 400000U);
        it.ask(here + "/slow2", "file 2 ");
        it.ask("cancel 2", "download 2 3 ");

        it.ask(encrypted + "/refused", "ERR_CERT_AUTHORITY_INVALID|failed -202 ");
        user.click(u"Trusts");
        it.ask(encrypted + "/trusted", "title /trusted|");

        it.ask("chrome://crash", "failed -2 The page has crashed|");
        it.ask(here + "/next", "title /next|");
        it.ask("javascript:for(;;);");
        it.ask(here + "/free", "title /free|");
        ASSERT_TRUE(kill_engine());
        it.expect("failed -2 The browser engine has ended|");
        it.ask(here + "/again", "title /again|");
        user.close(u"Pages");
    });
    EXPECT_EQ(tests::run("windows/browser", {{"$ADDRESS", here}, {"$DOWNLOADS", folder}}), 0);

    // The engine is ending with its last page.
    user.then([&] {
        reader(user).expect("title /soon|");
        user.close(u"Pages");
    });
    EXPECT_EQ(tests::run("windows/browser", {{"$ADDRESS", here + "/soon"}, {"$DOWNLOADS", folder}}), 0);
}

// Two pages of one program, wherever its window shows them.
TEST(WebPages, AreSeenInTheirPlaces) {
    const page_server server;
    tests::user user;
    user.then([&] {
        const HWND desk = user.find(u"Desk");
        const std::uint32_t begun = GetTickCount();
        while (GetTickCount() - begun < 15000) {
            user.wait();
            MsgWaitForMultipleObjects(0, nullptr, false, 50, QS_ALLINPUT);
        }
        user.save_picture("/tmp/web/desk.png");
        user.close(desk);
    });
    EXPECT_EQ(tests::run("windows/browserplaces",
                         {{"$ADDRESS", "http://localhost:" + std::to_string(server.plain)}}),
              0);
}
