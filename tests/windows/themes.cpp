// A program changes its colours while its windows are open, and back.
#include <set>
#include <thread>

#include "app/records/controldata.h"
#include "gui/theme/themefile.h"
#include "gui/user.h"
#include "objmgr/objects.h"
#include "run.h"
#include "win/utf8.h"

namespace {

// Returns how many pixels outside of `but` have a colour that only the built-in look uses.
int old_colours(const draw::picture& picture, const draw::rectangle& but) {
    const gui::theme::palette& light = gui::theme::built_in_colours();
    const std::set<std::uint32_t> known{light.face.pixel(), light.window.pixel(), light.button.pixel()};
    int count = 0;
    for (int y = 0; y < picture.area().height; ++y)
        for (int x = 0; x < picture.area().width; ++x)
            count += !but.contains(draw::point{x, y}) &&
                     known.contains(picture.pixels()[static_cast<std::size_t>(y) * picture.area().width + x]);
    return count;
}

// The place of the control in a picture that begins at this point of the screen.
draw::rectangle place_in(draw::point picture, HWND control) {
    RECT place{};
    GetWindowRect(control, &place);
    return draw::rectangle{place.left, place.top, place.right, place.bottom}.moved(-picture.x, -picture.y);
}

// Waits for what other threads do, for a minute at most.
void wait_until(const auto& happened, const char* what) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!happened()) {
        if (std::chrono::steady_clock::now() > end) FAIL() << "never: " << what;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

// Adds the names of a window and all in it whose look passes the test: "w_order home.street".
void add_names(const FN_CTLDATA& each, const std::string& around, const auto& passes, std::string& all) {
    const char16_t* name = nullptr;
    each.object->getClassName(&name);
    const std::string path = around + win::to_utf8(name);
    if (passes(gui::look_of(each.window))) all += (all.empty() ? "" : " ") + path;
    for (const FN_CTLDATA* const part : each.parts)
        add_names(*part, each.as_window ? "" : path + ".", passes, all);
}

}  // namespace

TEST(Themes, ChangeOpenWindowsAndLeaveNothingBehind) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Themes"), more = user.find(u"More");
        const auto look = [&](const std::string& name) {
            SetFocus(user.find(u"Dark"));
            user.point_at({window, draw::point{590, 460}});
            user.wait();
            std::vector<draw::picture> seen;
            for (const HWND each : {more, window}) {
                SetWindowPos(each, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
                user.wait();
                seen.push_back(user.picture(each));
                if (const char* folder = std::getenv("OV_SHOW"))
                    user.save_picture(
                        std::string(folder) + "/theme-" + name + (each == more ? "-more" : "") + ".png",
                        each);
            }
            return seen;
        };
        const std::vector<draw::picture> before = look("usual");
        user.click(u"Dark");
        user.wait_for([&] { return gui::look_of(window).background == gui::theme::colours().face; });
        const std::vector<draw::picture> dark = look("dark");
        RECT outer{};
        GetWindowRect(window, &outer);
        EXPECT_EQ(old_colours(dark[1], place_in({outer.left, outer.top}, user.find(u"As before"))), 0);
        EXPECT_EQ(old_colours(dark[0], {}), 0);
        const draw::picture marked = user.picture(user.find(u"Marked"));
        EXPECT_EQ(std::ranges::count(marked.pixels(), gui::theme::colours().text.pixel()), 0)
            << "white text on yellow";
        user.click(u"Usual");
        user.wait_for([&] { return gui::look_of(window).background == gui::theme::built_in_colours().face; });
        const std::vector<draw::picture> again = look("again");
        for (std::size_t i = 0; i < before.size(); ++i)
            EXPECT_TRUE(std::ranges::equal(again[i].pixels(), before[i].pixels())) << "as before";
        EXPECT_FALSE(user.sees(u"Failed"));
        user.close(more);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/themes", {{"@THEMES@", test_data("/themes")}}), 0);
}

TEST(Themes, ElementsReachWhatTheirNamesSay) {
    // In the window are a field, a button, an area that was declared there, and one of the same class that a
    // script has opened. Both areas have a field and a tab with a page and another field.
    struct named {
        std::string_view name, reached;
    };
    constexpr named cases[] = {
        {"W_Order.Street", "street"},
        {"w_order.home.street", "home.street"},
        {"w_order.home.street$singlelineedit", "home.street"},
        {"w_order.home.street$commandbutton", ""},
        {"w_order.u_address.street", "home.street u_address.street"},
        {"w_order.u_base.street", "home.street"},
        {"w_order.userobject.street", "home.street"},
        {"w_order.u_address.book", "home.book home.book.page u_address.book u_address.book.page"},
        {"w_order.u_base.book.page.note", "home.book.page.note"},
        {"w_order.home.book.page", ""},
        {"u_address", "home"},
        {"u_base", "home"},
        {"street", ""},
        {"w_order$singlelineedit",
         "street home.street home.book.page.note u_address.street u_address.book.page.note"},
        {"w_order$window", "w_order sheets"},
        {"w_order", "w_order sheets"},
        {"window", "w_order sheets"},
        {"w_order.sheets", ""},
        {"commandbutton", "save"},
        {"tab", "home.book home.book.page u_address.book u_address.book.page"},
        {"w_other$commandbutton", ""},
    };
    // When a theme doesn't apply to one of these elements, all in it keeps the usual look, too.
    constexpr named kept[] = {
        {"w_order.home.book", "home.book home.book.page home.book.page.note"},
        {"u_base", "home home.street home.book home.book.page home.book.page.note"},
        {"commandbutton", "save"},
        {"w_order",
         "w_order street save home home.street home.book home.book.page home.book.page.note sheets "
         "u_address u_address.street u_address.book u_address.book.page u_address.book.page.note"},
    };
    tests::user user;
    user.then([&] {
        const FN_CTLDATA* const window = app::record_of(user.find(u"Elements"));
        const auto reached = [&](const std::string& element, auto&& test) {
            gui::theme::apply(gui::theme::theme_file::read(
                R"({"colours": {"face": "#000001"}, "elements": {)" + element + "}}"));
            user.wait();
            std::string names;
            add_names(*window, "", test, names);
            return names;
        };
        const auto is_marked = [](const gui::look& its) { return its.text == draw::colour{1, 2, 3}; };
        const auto is_built_in = [](const gui::look& its) {
            return its.colours == &gui::theme::built_in_colours();
        };
        for (const auto& each : cases)
            EXPECT_EQ(reached("\"" + std::string(each.name) + R"(": {"text": "#010203"})", is_marked),
                      each.reached)
                << each.name;
        for (const auto& each : kept)
            EXPECT_EQ(reached("\"" + std::string(each.name) + R"(": {"applies": false})", is_built_in),
                      each.reached)
                << each.name << " keeps the usual look";
        gui::theme::apply(nullptr);
        user.close(window->window);
    });
    EXPECT_EQ(tests::run("windows/elements"), 0);
}

TEST(Themes, OfProgramsThatChangeThemAtOnce) {
    { const tests::user opens_the_screen; }
    static const temporary_folder folder;  // a failed assertion leaves its path to later tests
    setenv("ORVANT_REGISTRY", (folder.path() / "registry.db").c_str(), 1);
    const script_program controls("windows/themes", {{"@THEMES@", test_data("/themes")}}),
        sheets("windows/docking");
    ASSERT_TRUE(controls && sheets);
    std::vector<std::jthread> threads;
    for (const script_program* const each : {&controls, &controls, &sheets})
        threads.emplace_back(
            [library = each->library()] { EXPECT_EQ(FN_RunProgram(library.c_str(), 0, nullptr), 0); });

    gui::memory_screen& screen = *gui::memory_screen::get();
    wait_until([&] { return screen.windows().size() == 5; }, "all are open");
    std::vector<HWND> all, asked;
    for (const auto& each : screen.windows()) {
        all.push_back(each.window);
        if (each.title == u"More") asked.push_back(each.window);
    }
    ASSERT_EQ(asked.size(), 2u);
    enum event : std::uint32_t { night = 1024, day };
    const auto ask = [&](int which, event wanted) { PostMessageW(asked[which], wanted, 0, 0); };
    const auto look = [&] {
        std::vector<std::vector<std::uint32_t>> pixels;
        for (const HWND each : all) {
            const draw::picture seen = screen.picture(each);
            pixels.emplace_back(seen.pixels().begin(), seen.pixels().end());
        }
        return pixels;
    };
    const auto is_dark = [&] {
        return std::ranges::all_of(all, [&](HWND each) {
            const HWND keeps_its_look = GetDlgItem(each, 1002);
            const bool has_one = tests::text_of(keeps_its_look) == u"As before";
            POINT inner{};
            ClientToScreen(each, &inner);
            return old_colours(screen.picture(each), has_one ? place_in({inner.x, inner.y}, keeps_its_look)
                                                             : draw::rectangle()) == 0;
        });
    };
    ask(0, night);
    wait_until(is_dark, "all are dark");
    ask(1, day);
    auto before = look();
    wait_until([&] { return !is_dark() && std::exchange(before, look()) == before; }, "all are as usual");
    for (int round = 0; round < 100; ++round, std::this_thread::sleep_for(std::chrono::milliseconds(1)))
        ask(round % 2, round % 3 ? night : day);
    ask(0, night);
    ask(1, night);
    wait_until(is_dark, "all are dark after many changes");
    ask(0, day);
    ask(1, day);
    wait_until([&] { return look() == before; }, "all are as before");
    for (const HWND each : all) screen.close(each);
    threads.clear();
    unsetenv("ORVANT_REGISTRY");
}
