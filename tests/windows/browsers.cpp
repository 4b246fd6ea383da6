// Web pages in windows.
#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
#include "win/utf8.h"

namespace {

// A busy machine takes long to start the engine.
template <class Test>
bool comes(tests::user& user, const Test& test) {
    constexpr std::uint32_t longest = 60000, step = 10;
    const std::uint32_t begun = GetTickCount();
    for (user.wait(); !test(); user.wait()) {
        if (GetTickCount() - begun > longest) return false;
        MsgWaitForMultipleObjects(0, nullptr, false, step, QS_ALLINPUT);
    }
    return true;
}

}  // namespace

TEST(WebPages, Scratch) {
    setenv("ORVANT_BROWSER_ARGUMENTS", "--no-sandbox --test-type", 1);
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Pages"), told = GetDlgItem(window, 1001);
        EXPECT_TRUE(comes(user, [&] { return tests::text_of(told).find(u"|100|") != std::u16string::npos; }));
        user.save_picture("/tmp/bx/page.png");
        std::printf("%s\n", win::to_utf8(tests::text_of(told)).c_str());
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/browser", {{"$ADDRESS", "data:text/html,<title>Hello</title><h1>Hello</h1><input value=x><select><option>one</select>"}}), 0);
}
