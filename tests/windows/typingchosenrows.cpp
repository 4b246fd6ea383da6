// Who has chosen a row and works on it elsewhere in the window finds it as the current one, whatever timers
// do with the rows meanwhile.
#include "gui/accessible.h"
#include "gui/user.h"
#include "run.h"
#include "win/sync.h"
#include "win/utf8.h"

using namespace std::string_view_literals;

namespace {

enum control_id { order = 1000, log_text, pages = 1006 };

class clerk {
  public:
    explicit clerk(tests::user& user) : user_(user), window_(user.find(u"Orders")) {
        const HWND page = GetWindow(GetDlgItem(window_, pages), GW_CHILD);
        list_ = GetWindow(page, GW_CHILD);
        remark_ = GetWindow(list_, GW_HWNDNEXT);
        note_ = GetWindow(GetWindow(page, GW_HWNDNEXT), GW_CHILD);
    }

    HWND window() const { return window_; }
    // As a timer does it.
    void happens(std::u16string_view what) {
        SetWindowTextW(GetDlgItem(window_, order), std::u16string(what).c_str());
        SetWindowTextW(GetDlgItem(window_, order), u"");
        user_.wait();
        win::set_tick_count(GetTickCount() + 5000);
    }
    // The third row.
    void choose(std::string_view way) {
        happens(u"begin");
        user_.click(GetDlgItem(window_, log_text));
        if (way == "click") return user_.click(place_of(3));
        if (way == "command") return user_.click(u"Next"), user_.click(u"Next");
        if (way == "Shift+Tab")
            happens(u"third"), user_.click(remark_);
        else
            user_.click(place_of(1));
        user_.press(way);
    }
    // All names, when he has worked elsewhere, and then changes the order that he has chosen.
    std::string work(std::string_view where, std::u16string_view what, bool saves) {
        if (where.starts_with("details")) {
            user_.then([&] {
                happens(what);
                saves ? user_.click(u"Store") : user_.press("Enter");
            });
            where == "details" ? user_.click(u"More") : user_.press("F9");
            if (!saves) user_.click(remark_), user_.press("Shift+Tab");
        } else {
            if (where == "page") user_.press("Ctrl+Tab");
            user_.click(where == "page" ? note_ : remark_);
            happens(what);
            if (saves) user_.click(u"Save");
            if (!saves && where == "page") user_.press("Ctrl+Shift+Tab"), user_.click(remark_);
            if (!saves) user_.press("Shift+Tab");
        }
        if (!saves) user_.type(u"x"), user_.press("Tab");
        happens(u"tell");
        return win::to_utf8(tests::text_of(GetDlgItem(window_, log_text)));
    }

  private:
    draw::point place_of(int row) const {  // on the screen
        const std::size_t width = gui::ask_window(list_).columns.size();
        const draw::rectangle item = gui::ask_window(list_, gui::accessible_cell{row, 2}.part(width)).place;
        return {item.left + 5, item.top + 5};
    }

    tests::user& user_;
    HWND window_, list_, remark_, note_;
};

}  // namespace

TEST(TypingChosenRows, StayCurrentWhileHeWorksElsewhere) {
    tests::user user;
    user.then([&] {
        clerk at(user);
        for (const char* way : {"click", "Down Down", "Tab Tab", "Shift+Tab", "command"})
            for (const char* where : {"field", "page", "details", "details by key"})
                for (const bool saves : {false, true}) {
                    if (way == "command"sv && where == "details by key"sv) continue;  // he is at a button
                    const auto work = [&](const char16_t* what) {
                        at.choose(way);
                        return at.work(where, what, saves);
                    };
                    for (const char16_t* what : {u"", u"retrieve", u"filter", u"sort", u"import"})
                        EXPECT_EQ(work(what), "one two x four ")
                            << way << ", " << where << " [" << win::to_utf8(what) << "] " << saves;
                    EXPECT_EQ(work(u"lead"), "one x three four ") << way << ", " << where << saves;
                    // A command that waits means no other one.
                    const bool waits = saves && std::string_view(where).starts_with("details");
                    EXPECT_EQ(work(u"gone"), waits ? "one two four " : "x two four ")
                        << way << ", " << where << saves;
                }
        // Where a timer has led he has chosen nothing, until he comes there, and by Tab to the next one.
        for (const bool comes : {false, true}) {
            at.choose("click");
            EXPECT_EQ(at.work("field", u"lead", !comes), "one x three four ");
            EXPECT_EQ(at.work("field", u"retrieve", true), comes ? "one two x four " : "x two three four ");
        }
        // By a command of his own.
        at.choose("click");
        user.click(u"Refresh");
        EXPECT_EQ(at.work("field", u"retrieve", true), "x two three four ");
        user.close(at.window());
    });
    EXPECT_EQ(tests::run("windows/chosenrow"), 0);
}
