// Web pages in windows, as the engine shows them to people and scripts.
#include "fakepages.h"
#include "gui/clipboard.h"
#include "gui/user.h"
#include "run.h"
#include "webserver.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

constexpr char first_page[] = R"(<title>First</title>
<style>* {position: absolute; left: 10px; margin: 0; height: 24px; width: 200px}</style>
<input id=a style='top: 10px' oninput='orvant("typed", value)'>
<input id=b style='top: 50px' oninput='orvant("pasted", value)'>
<select id=c style='top: 90px' onchange='orvant("chosen", value)'><option>one<option>two<option>three</select>
<a style='top: 130px' href=/second target=_blank>Another window</a>
<p style='top: 170px' onclick='window.w = window.open("/third"); orvant("opened", typeof w)'>By script</p>
<p style='top: 210px' onclick='alert("Careful")'>Alert</p>
)";

std::string answer(const std::string& body,
                   const std::string& headers = "Content-Type: text/html; charset=utf-8\r\n") {
    return "HTTP/1.0 200 OK\r\n" + headers + "Content-Length: " + std::to_string(body.size()) + "\r\n\r\n" +
           body;
}

// The window of the test program, and somebody who works with it.
struct browsing {
    tests::user& user;
    HWND page = GetDlgItem(user.find(u"Pages"), 1000), told = GetDlgItem(user.find(u"Pages"), 1001),
         command = GetDlgItem(user.find(u"Pages"), 1002);

    std::string heard() const { return win::to_utf8(tests::text_of(told)); }
    // A busy machine takes long to start the engine.
    void hears(const std::string& text) {
        constexpr std::uint32_t longest = 15000, step = 10;
        const std::uint32_t begun = GetTickCount();
        for (user.wait(); heard().find(text) == std::string::npos; user.wait()) {
            if (GetTickCount() - begun > longest) {
                ADD_FAILURE() << "nobody tells of " << text << " but " << heard();
                return;
            }
            MsgWaitForMultipleObjects(0, nullptr, false, step, QS_ALLINPUT);
        }
    }
    void asks(const std::string& what) {
        SetWindowTextW(command, win::from_utf8(what).c_str());
        user.click(u"Go");
    }
    void shows(const char* name) {
        const auto b = GetTickCount();
        while (GetTickCount() - b < 700) {
            user.wait();
            MsgWaitForMultipleObjects(0, nullptr, false, 10, QS_ALLINPUT);
        }
        user.save_picture(std::string("/tmp/bx/") + name + ".png");
        std::printf("%6u %s: %s\n", GetTickCount() % 1000000, name, heard().c_str());
        fflush(stdout);
    }
};

}  // namespace

TEST(WebPages, AnswerScripts) {
    tests::user user;
    const tests::fake_engine engine;
    script_program("windows/webpages").run();
}

TEST(WebPages, AreUsedByPeopleAndScripts) {
    setenv("ORVANT_BROWSER_ARGUMENTS", "--no-sandbox --test-type", 1);
    const web_server server(
        [](const std::string& request) {
            const std::string path = web_server::path(request);
            return answer(path == "/" ? first_page : "<title>" + path + "</title>" + path);
        },
        true);
    tests::user user;
    user.then([&] {
        browsing it{user};
        it.hears("read");
        it.hears("title First");
        it.shows("first");
        user.click({it.page, {60, 22}});
        user.type(u"Grüße 😀");
        it.hears("typed=Grüße 😀");
        it.shows("typed");
        user.press("Ctrl+A Ctrl+C");
        it.shows("copied");
        EXPECT_EQ(gui::text_on_clipboard(), u"Grüße 😀");
        gui::put_text_on_clipboard(u"from elsewhere");
        user.press("Tab Ctrl+V");
        it.hears("pasted=from elsewhere");
        it.shows("pasted");
        user.click({it.page, {60, 102}});
        it.shows("list");
        user.press("Down Enter");
        it.shows("chosen");
        user.click({it.page, {60, 222}});
        it.shows("alert");
        user.press("Enter");
        it.shows("alertgone");
        user.right_click({it.page, {60, 300}});
        it.shows("menu");
        user.press("Escape");
        it.shows("menugone");
        user.click({it.page, {60, 182}});
        it.shows("byscript");
        it.asks("back");
        it.shows("back");
        user.click({it.page, {60, 142}});
        it.shows("blank");
        it.asks("source");
        it.shows("source");
        it.asks("zoom 200");
        it.shows("zoom");
        it.asks("javascript:orvant('script', document.title); nothere()");
        it.shows("script");
        it.asks("pdf /tmp/bx/page.pdf");
        it.shows("pdf");
        user.close(u"Pages");
    });
    EXPECT_EQ(tests::run("windows/browser", {{"$ADDRESS", "localhost:" + std::to_string(server.port)}}), 0);
}
