// Web pages in windows.
#include <signal.h>
#include <unistd.h>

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
    // A busy machine takes long to start the engine.
    bool hears(const std::string& text, std::uint32_t longest = 8000) {
        constexpr std::uint32_t step = 10;
        const std::uint32_t begun = GetTickCount();
        for (user_.wait(); heard().find(text) == std::string::npos; user_.wait()) {
            if (GetTickCount() - begun > longest) return false;
            MsgWaitForMultipleObjects(0, nullptr, false, step, QS_ALLINPUT);
        }
        return true;
    }
    void expect(const std::string& text) { EXPECT_TRUE(hears(text)) << text << " is not in " << heard(); }
    void ask(const std::string& what, const std::string& answer = "1|") {
        SetWindowTextW(GetDlgItem(window_, 1002), win::from_utf8(what).c_str());
        user_.click(u"Go");
        expect(answer);
    }
    tests::spot at(int top) const { return {GetDlgItem(window_, 1000), draw::point{40, top + 12}}; }
    void show(const char* name) {
        hears("nothing", 700);
        user_.save_picture(std::string("/tmp/bx/") + name + ".png");
        std::printf("%6u %s: %s\n", GetTickCount() % 1000000, name, heard().c_str());
        fflush(stdout);
    }

  private:
    tests::user& user_;
    HWND window_;
};

}  // namespace

TEST(WebPages, AnswerScripts) {
    tests::user user;
    const tests::fake_engine engine;
    script_program("windows/webpages").run();
}

TEST(WebPages, AreUsedByPeopleAndScripts) {
    setenv("ORVANT_BROWSER_ARGUMENTS", "--no-sandbox --test-type", 1);
    const page_server server;
    const std::string here = "localhost:" + std::to_string(server.plain);
    const temporary_folder folder;
    tests::user user;
    user.then([&] {
        reader it(user);
        it.expect("read|");
        it.expect("title First|");
        user.click(it.at(10));
        user.type(u"Grüße 😀");
        it.expect("typed=Grüße 😀|");
        user.press("Ctrl+A Ctrl+C");
        user.press("Tab");
        gui::memory_screen::get()->compose(u"にほ");
        it.show("compose");
        gui::memory_screen::get()->type(u"日本");
        it.show("composed");
        EXPECT_EQ(gui::text_on_clipboard(), u"Grüße 😀");
        gui::put_text_on_clipboard(u"from elsewhere");
        user.press("Ctrl+V");
        it.expect("pasted=日本from elsewhere|");
        user.click(it.at(90));
        it.show("list");
        user.press("Down Enter");
        it.expect("chosen=two|");
        user.click(it.at(90));
        it.show("list2");
        user.click(it.at(90 + 24 + 48));
        it.expect("chosen=three|");
        user.click(it.at(210));
        it.show("alert");
        user.press("Enter");
        it.expect("careful|");
        user.click(it.at(170));
        it.expect("window about:blank true|");
        it.expect("goes=on|");
        user.click(it.at(250));
        it.expect("title /sent?a=Send|");
        it.show("sent");
        it.ask("back", "title First|");
        it.show("back");
        user.click(it.at(130));
        it.expect("title /second|");
        it.show("second");
        it.ask("http://" + here + "/slow", "file 1 ");
        it.ask("pause 1");
        it.show("paused");
        it.show("paused2");
        it.ask("resume 1");
        it.expect("download 1 2 400000|");
        it.show("resumed");
        it.ask("http://" + here + "/slow2", "file 2 ");
        it.ask("cancel 2", "1 ");
        it.expect("download 2 3 ");
        it.show("cancelled");
        it.ask("https://localhost:" + std::to_string(server.encrypted) + "/x", "ERR_CERT");
        it.show("refused");
        user.click(u"Trusts");
        it.ask("https://localhost:" + std::to_string(server.encrypted) + "/trusted", "title /trusted");
        it.show("trusted");
        it.ask("chrome://crash", "failed");
        it.show("crashed");
        it.ask(here + "/after", "title /after|");
        it.ask("javascript:for(;;);");
        it.ask(here + "/again", "title /again|");
        it.show("again");
        user.close(u"Pages");
    });
    EXPECT_EQ(tests::run("windows/browser", {{"$ADDRESS", here}}), 0);
}
