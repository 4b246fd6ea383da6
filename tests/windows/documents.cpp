// Documents in forms, as scripts and people use them.
#include "editor.h"
#include "gui/user.h"
#include "run.h"

namespace {

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/documents-" + name + ".png");
}

}  // namespace

TEST(Documents, AreHeldAndStored) {
    tests::home_with_editor();
    tests::user user;
    script_program("windows/documents").run();
}

TEST(Documents, AreWorkedOnInTheProgramsOfTheDesktop) {
    tests::home_with_editor();
    const temporary_folder folder;
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Papers"), note = GetDlgItem(window, 1000),
                   page = GetDlgItem(window, 1001), result = GetDlgItem(window, 1002);
        user.wait_for([&] { return tests::text_of(result) == u"seen"; });
        show(user, "page");
        const draw::picture shown = user.picture(page);
        const draw::size area = shown.area();
        EXPECT_EQ(shown.at({area.width / 2, area.height * 3 / 4}), (draw::colour{255, 0, 0}));
        EXPECT_EQ(shown.at({area.width / 2, area.height / 4}), (draw::colour{255, 255, 255}));

        user.double_click(note);
        user.wait_for([&] { return tests::text_of(result) == u"Ada and more!"; });
        show(user, "saved");

        user.then([&] {
            show(user, "no-program");
            user.press("Enter");
        });
        user.double_click(page);
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/papers"), 0);
    std::filesystem::current_path(before);
}

TEST(Documents, MayLoseTheirFormInEachEvent) {
    tests::home_with_editor();
    for (const std::string event : {"saveobject", "save", "datachange", "viewchange"}) {
        const bool is_edited = event != "viewchange";
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Torn");
            if (is_edited) user.double_click(GetDlgItem(window, 1000));
            user.wait_for([&] { return !IsWindow(window); });
        });
        const script_program::replacements told{{"@NOTE@", is_edited ? event : "rename"},
                                                {"@PAGE@", is_edited ? "rename" : event},
                                                {"@END@", event == "save" ? "Clear()" : ""}};
        EXPECT_EQ(tests::run("windows/torn", told), 0) << event;
    }
}
