// Where a key leads from each control: in a window alone, and in a sheet, whose frame has bars, too.
#include "gui/accessible.h"
#include "gui/user.h"
#include "run.h"
#include "win/cause.h"
#include "win/utf8.h"
#include "windows/shortcuts.h"

namespace {

enum control_id { line = 1000, lines, letter, town, goods, add, ok, stop, own_bar };
constexpr const char* names[] = {"line", "lines", "letter", "town", "goods", "add", "ok", "stop"};
enum in_desk : int { bar_of_desk = 1000, search, sheets = 2000 };

// A control in which the user works, and the keys that are pressed there first.
struct place {
    const char* name;
    int id;  // 0 and 1: the fields of the ribbon
    const char* keys = "";
};
constexpr place places[] = {{"line", line},
                            {"lines", lines},
                            {"letter", letter},
                            {"town", town},
                            {"town", town, "F4"},
                            {"goods", goods, "Ctrl+Home"},
                            {"goods", goods, "Ctrl+Home X"},
                            {"add", add},
                            {"find", 0},
                            {"find", 0, "F4"},
                            {"in", 1}};

// The control that has the focus after the keys, then [the marked part] of a bar and the buttons pressed: for
// each of `places`, or once for all. "=" is the place itself. A null `in_sheet` is as `alone`.
struct {
    const char *keys, *alone, *in_sheet = nullptr;
} constexpr cases[] = {
    {"Alt+N", "add new"},
    {"Alt+S", "=", "search search"},
    {"Alt+F", "=", "=[File]"},
    {"Alt+Q", "="},
    {"F6",
     "=[Home], =[Home], =[Home], =[Home], =[Home], add, add, =[Home], line[Home], line[Home], line[Home]"},
    {"F6 F6", "=, =, =, =, =, add[Home], add[Home], =, line, line, line"},
    {"F6 Alt+N", "add new"},
    {"F6 Ctrl+S", "=, =, =, =, =, add, add, =, line, line, line",
     "= save, = save, = save, = save, = save, add save, add save, = save, line save, line save, line save"},
    {"F10 Alt+N", "add new"},
    {"F6 Tab Tab Tab", "=[Go], =[Go], =[Go], =[Go], =[Go], line, line, =[Go], line[Go], line[Go], line[Go]"},
    {"F6 Tab Tab Tab Tab",
     "=[Home], =[Home], =[Home], =[Home], =[Home], lines, lines, =[Home], line[Home], line[Home], "
     "line[Home]"},
    {"F6 Shift+Tab", "=[Go], =[Go], =[Go], =[Go], =[Go], =, =, =[Go], line[Go], line[Go], line[Go]"},
    {"F6 Tab X", "find, find, find, find, find, ok, ok, find, =, =, find"},
    {"F10",
     "=[Home], =[Home], =[Home], =[Home], =[Home], =[Home], =[Home], =[Home], line[Home], line[Home], "
     "line[Home]",
     "=[File]"},
    {"Tab", "lines, letter, town, goods, goods, =, =, ok, in, in, line"},
    {"Shift+Tab", "stop, line, lines, letter, letter, town, town, goods, line, line, find"},
    {"Ctrl+Tab", "=, =, =, =, =, add, add, =, =, =, =", "other sheet"},
    {"Escape", "= stop, = stop, = stop, = stop, =, = stop, =, = stop, line, =, line"},
    {"Enter", "= ok, = ok, = ok, = ok, =, = ok, =, = new, line, line, line"},
    {"Ctrl+S", "=", "= save"},
};

class worker {
  public:
    explicit worker(tests::user& user) : user_(user), plain_(user.find(u"Plain")), desk_(user.find(u"Desk")) {
        user.takes_first = [this](const MSG& message) {
            const bool in_desk = GetAncestor(message.hwnd, GA_ROOT) == desk_;
            return app::take_shortcut(message) ||
                   (in_desk && TranslateMDISysAccel(GetDlgItem(desk_, sheets), &message));
        };
    }
    ~worker() {
        user_.takes_first = {};
        user_.close(plain_);
        user_.close(desk_);
    }

    std::string press(const place& from, bool in_sheet, const char* keys) {
        in_sheet_ = in_sheet;
        BringWindowToTop(in_sheet ? desk_ : plain_);
        user_.press("Escape Escape Escape");
        go_to(GetDlgItem(window(), line));
        user_.press("F6 H Escape Escape");  // marks the first tab of the ribbon
        from.id < line ? user_.click({field(from.id), {10, 10}}) : go_to(GetDlgItem(window(), from.id));
        user_.press(from.keys);
        const auto before = told();
        const HWND window_before = window();
        user_.press(keys);
        std::string found = where() + marked();
        if (window() != window_before) return "other sheet";
        for (std::size_t i = 0; i < before.size(); ++i)
            found += win::to_utf8(told()[i].substr(before[i].size()));
        return found;
    }

  private:
    HWND window() const {
        const HWND client = GetDlgItem(desk_, sheets);
        return in_sheet_ ? reinterpret_cast<HWND>(SendMessageW(client, WM_MDIGETACTIVE, 0, 0)) : plain_;
    }
    HWND bar() const { return in_sheet_ ? GetDlgItem(desk_, bar_of_desk) : GetDlgItem(plain_, own_bar); }
    HWND field(int number) const {
        const HWND first = GetWindow(GetWindow(bar(), GW_CHILD), GW_CHILD);
        return number ? GetWindow(first, GW_HWNDNEXT) : first;
    }
    static void go_to(HWND control) {
        const win::brought_about key(win::count_act());
        SetFocus(control);
    }
    std::array<std::u16string, 2> told() const { return {tests::text_of(window()), tests::text_of(desk_)}; }
    std::string where() const {
        const auto has_focus = [](HWND each) {
            return each && (each == GetFocus() || IsChild(each, GetFocus()));
        };
        for (const int id : {line, lines, letter, town, goods, add, ok, stop})
            if (has_focus(GetDlgItem(window(), id))) return names[id - line];
        return has_focus(field(0))                    ? "find"
               : has_focus(field(1))                  ? "in"
               : has_focus(GetDlgItem(desk_, search)) ? "search"
                                                      : "nowhere";
    }
    // Returns the marked parts of all bars, as screen readers get them.
    std::string marked() const {
        std::string found;
        for (const HWND each : {desk_, bar(), GetWindow(bar(), GW_CHILD)})
            if (const int current = gui::ask_window(each).current)
                found += "[" + win::to_utf8(gui::ask_window(each, current).name) + "]";
        return found;
    }

    tests::user& user_;
    HWND plain_, desk_;
    bool in_sheet_ = false;
};

}  // namespace

TEST(Keys, LeadWherePeopleExpect) {
    for (const char* const kind_of_frame : {"windowmdihelp", "windowdocking"}) {
        SCOPED_TRACE(kind_of_frame);
        tests::user user;
        user.then([&] {
            worker at(user);
            for (const auto& [keys, alone, in_sheet] : cases)
                for (const bool is_sheet : {false, true}) {
                    std::string_view rest = is_sheet && in_sheet ? in_sheet : alone;
                    for (const place& each : places) {
                        const std::size_t end = rest.find(", ");
                        std::string wanted(rest.substr(0, end));
                        if (wanted.starts_with('=')) wanted.replace(0, 1, each.name);
                        if (end != rest.npos) rest.remove_prefix(end + 2);
                        EXPECT_EQ(at.press(each, is_sheet, keys), wanted)
                            << keys << " from " << each.name << ' ' << each.keys
                            << (is_sheet ? " in a sheet" : "");
                    }
                }
        });
        EXPECT_EQ(tests::run("windows/keys", {{"windowmdihelp", kind_of_frame}}), 0);
    }
}

// `stored` has the texts of the fields customer, other, address, remark and amount.
TEST(Keys, LeadOnFromWhatCannotBeUsedAnyMore) {
    struct {
        const char *keys, *stored;
    } constexpr cases[] = {
        {"A Tab N O Tab Space Tab X Tab Y", "a no  x y"},      // "no" disables the address
        {"A Tab B Tab C Tab Space Tab X Tab Y", "a b c x y"},  // "b" enables it
        {"P E N Tab X", "pen x   "},                           // a script fills the second field
        {"A Tab D O N E Enter C Tab X", "a done x  "},
        {"A Tab Tab Space X Tab Y", "a   y "},
        {"B A C K Tab Tab Space X", "backx    "},  // the button leads back to the first field
        {"A Tab Tab Space Shift+Tab X", "a  x  "},
        {"A Tab Tab Space Tab Tab X", "a    x"},
    };
    for (const auto& each : cases) {
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Order");
            gui::memory_screen::get()->pause = 60'000;
            user.press(each.keys);
            gui::memory_screen::get()->pause = 0;
            std::u16string found;
            for (const int id : {1000, 1001, 1002, 1004, 1005})
                found += (found.empty() ? u"" : u" ") + tests::text_of(GetDlgItem(window, id));
            EXPECT_EQ(win::to_utf8(found), each.stored) << each.keys;
            user.close(window);
        });
        EXPECT_EQ(tests::run("windows/dependent"), 0);
    }
}
