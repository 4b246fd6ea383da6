// Documents in forms, as scripts and people use them.
#include "olecontrols.h"

#include "app/records/controldata.h"
#include "compiler/commands.h"
#include "editor.h"
#include "embed/heldobject.h"
#include "fulldisk.h"
#include "gui/user.h"
#include "objmgr/objects.h"
#include "objmgr/sessionwindows.h"
#include "patience.h"
#include "removefolder.h"
#include "run.h"
#include "systemtypes/ole.h"

namespace {

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/documents-" + name + ".png");
}

// The first click gives the control the focus: painting that may take longer than a double click.
void open_document(tests::user& user, HWND control) {
    user.click(control);
    user.double_click(control);
}

}  // namespace

TEST(Documents, AreHeldAndStored) {
    tests::home_with_editor();
    tests::user user;
    script_program("windows/documents").run();
}

TEST(Documents, AreReachedByNativeLibraries) {
    tests::user user;
    const script_program program("windows/documents");
    script_run run(program);
    run.call("test_a_window_opens");
    using system_type::olecontrol;
    const FN_CTLDATA* const record = windows_of(run.session())->controls.find([](const FN_CTLDATA& each) {
        return each.class_id() == olecontrol::id;
    });
    ASSERT_TRUE(record);
    auto* const control = reinterpret_cast<ole::control*>(
        ob_get_longptr_field(run.session(), record->object, olecontrol::field::site));
    constexpr std::uint32_t no_control = 0xF058FFF7, no_object = 0xEFF7FFFF;
    EXPECT_EQ(OVROI_ControlActivate(nullptr, nullptr), no_control);
    EXPECT_EQ(OVROI_ControlSave(control), no_object);
    const ole_insertion missing{.file = u"missing.pdf"}, offer{.file = u"offer.pdf"};
    EXPECT_EQ(OVROI_ControlInsert(control, &missing), 0xF002FFFF);
    EXPECT_EQ(OVROI_ControlInsert(control, &offer), 0U);
    write_file("older.ole", *embed::write_older_object(*embed::folder_of({u"note.txt", "Ada"})));
    ole_open_request older{.name = u"older.ole"};
    EXPECT_EQ(OVROI_ControlOpen(control, &older), 0xF027FFFF);
    older.converts = 1;
    EXPECT_EQ(OVROI_ControlOpen(control, &older), 0U);
    EXPECT_EQ(OVROI_ControlClear(control), 0U);
    older.converts = 0;
    EXPECT_EQ(OVROI_ControlOpen(control, &older), 0U);
    std::uint32_t has = 0;
    EXPECT_EQ(OVROI_ControlHasBinary(control, &has), 0U);
    EXPECT_EQ(has, 1U);
    EXPECT_EQ(OVROI_ControlClear(control), 0U);
}

TEST(Documents, AreChosenInDialogs) {
    tests::home_with_editor();
    tests::user user;
    const script_program program("windows/documents");
    script_run run(program);
    run.call("test_a_window_opens");
    const auto choose = [&](const char* function, std::string_view keys, std::u16string_view text = u"") {
        user.then([&user, function, keys, text] {
            user.press(keys);
            user.type(text);
            show(user, function);
            user.press("Enter");
        });
        return run.call(function);
    };
    EXPECT_EQ(choose("insert_object", "Alt+D"), "string 0 TXT true");
    EXPECT_EQ(choose("insert_object", "Alt+D Ctrl+Tab Alt+N", u"offer.pdf"), "string 0 PDF false");
    user.then([&] { user.press("Escape"); });
    EXPECT_EQ(run.call("insert_object"), "string 1 PDF false");
    run.call("copy_the_offer");
    EXPECT_EQ(choose("paste_special", "Alt+D"), "string 0 PDF true");
    user.then([&] {
        user.point_at(u"Source: offer.pdf");
        user.press("Escape");
    });
    EXPECT_EQ(run.call("paste_special"), "string 1 PDF true");
    EXPECT_EQ(choose("insert_where_only_links_may_be", "Alt+N", u"note.txt"), "string 0 TXT true true");
    user.then([&] {
        user.then([&] {
            user.press("Alt+M");
            user.then([&] {
                user.type(u"offer.pdf");
                user.press("Enter");
            });
            user.press("Alt+C Escape");
        });
        user.press("Alt+L");
    });
    EXPECT_EQ(run.call("update_a_broken_link"), "string 0 PDF true true");
    int times_told = 0;
    const auto hear = [&] {
        times_told += user.find(u"Link Connection Invalid") != nullptr;
        user.press("Escape");
    };
    user.then(hear);
    EXPECT_EQ(run.call("load_a_broken_link"), "string TXT");
    user.click(GetDlgItem(user.find(u"Documents"), 1001));
    user.then(hear);
    user.press("F2");
    // The user is told once for each try, though the focus comes back from the message.
    run.call("open_with_the_focus");
    user.click(GetDlgItem(user.find(u"Documents"), 1000));
    user.then(hear);
    user.click(GetDlgItem(user.find(u"Documents"), 1001));
    EXPECT_EQ(times_told, 3);
    user.then([&] { DestroyWindow(user.find(u"Documents")); });
    EXPECT_EQ(run.call("lose_the_form"), "integer 1");
}

TEST(Documents, OutliveAFullDisk) {
    tests::home_with_editor();
    tests::user user;
    const script_program program("windows/documents");
    script_run run(program);
    for (const char* each : {"test_a_window_opens", "test_files", "test_a_stored_file"}) run.call(each);
    {
        const tests::full_disk nearly(10);
        EXPECT_EQ(run.call("stored_on_a_full_disk"), "string -9-9 PDFfalse-9PDF");
    }
    EXPECT_EQ(run.call("stored_after_it"), "string 0%PDF-1.4 x");
}

TEST(Documents, AreWorkedOnInTheProgramsOfTheDesktop) {
    tests::home_with_editor();
    const temporary_folder folder;
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Papers"), note = GetDlgItem(window, 1000),
                   page = GetDlgItem(window, 1001), result = GetDlgItem(window, 1003);
        user.wait_for([&] { return tests::text_of(result) == u"seen"; });
        show(user, "page");
        const draw::picture shown = user.picture(page);
        const draw::size area = shown.area();
        EXPECT_EQ(shown.at({area.width / 2, area.height * 3 / 4}), (draw::colour{255, 0, 0}));
        EXPECT_EQ(shown.at({area.width / 2, area.height / 4}), (draw::colour{255, 255, 255}));

        open_document(user, note);
        user.wait_for([&] { return tests::text_of(result) == u"Ada and more!"; });
        show(user, "saved");

        write_file("note.txt", "Ada elsewhere");
        user.wait_for([&] { return tests::text_of(result) == u"Ada elsewhere"; });

        user.then([&] {
            show(user, "no-program");
            user.press("Enter");
        });
        user.click(page);
        user.press("F2");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/papers"), 0);
    std::filesystem::current_path(before);
}

// The user saves in the editor and clicks into the program at once, before the watch of the file has noticed
// the change.
TEST(Documents, TellWhatWasSavedBeforeTheNextClick) {
    const std::filesystem::path documents = tests::home_with_editor() / "cache/orvant/documents";
    const temporary_folder folder;
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    const auto wait_for_editor = [&] {
        // The editor writes a new file beside the old one first, which doesn't count yet.
        const auto is_saved = [&] {
            std::error_code none;  // the folder may be missing yet
            for (const auto& each : std::filesystem::recursive_directory_iterator(documents, none))
                if (each.path().extension() != ".new" && each.is_regular_file(none) &&
                    read_file(each.path()).starts_with("Ada and more"))
                    return true;
            return false;
        };
        for (tests::patience patience; !patience.has_ended(std::chrono::minutes(1)) && !is_saved();)
            usleep(1000);
    };
    for (const bool is_click : {true, false}) {
        remove_folder(documents);
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Late");
            open_document(user, GetDlgItem(window, 1000));
            if (is_click) user.click(user.find(u"Desk"));
            wait_for_editor();
            if (is_click) user.click(u"Next");
            user.close(window);
        });
        EXPECT_EQ(tests::run("windows/savedlate"), 0);
        const std::string told = read_file("told.txt");
        EXPECT_TRUE(told.starts_with("saveobject;save;Ada and more")) << told;
    }
    std::filesystem::current_path(before);
}

TEST(Documents, MayLoseTheirFormInEachEvent) {
    tests::home_with_editor();
    for (const std::string event : {"saveobject", "save", "datachange", "viewchange"}) {
        const bool is_edited = event != "viewchange";
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Torn");
            if (is_edited) open_document(user, GetDlgItem(window, 1000));
            user.wait_for([&] { return !IsWindow(window); });
        });
        const script_program::replacements told{{"@NOTE@", is_edited ? event : "rename"},
                                                {"@PAGE@", is_edited ? "rename" : event},
                                                {"@END@", event == "save" ? "Clear()" : ""}};
        EXPECT_EQ(tests::run("windows/torn", told), 0) << event;
    }
}

namespace {

// Presses the button to drag an object, and does the step `to` while the program waits for the end of the
// drag. Each drag must begin at another place: else the second press would be a double click.
void drag_object(tests::user& user, const tests::spot& from, std::function<void()> to) {
    user.then(std::move(to));
    user.hold(from);
}

void drag_in(const std::string& kind, std::string_view data, gui::drop_effect wanted) {
    const auto bytes = std::as_bytes(std::span(data));
    gui::memory_screen::get()->drag_in(kind, {bytes.begin(), bytes.end()}, wanted);
}

}  // namespace

TEST(Documents, AreDraggedBetweenProgramsAndControls) {
    tests::home_with_editor();
    const temporary_folder folder;
    write_file(folder.path() / "a b.txt", "Eve");
    const std::string list = "file://" + folder.path().string() + "/a%20b.txt\r\n";
    tests::user user;
    user.then([&] {
        using gui::drop_effect;
        auto& screen = *gui::memory_screen::get();
        const HWND window = user.find(u"Dropped"), note = GetDlgItem(window, 1000),
                   target = GetDlgItem(window, 1001), result = GetDlgItem(window, 1003);
        std::size_t known = 0;
        const auto told = [&] {  // the events since the last call
            const std::u16string text = tests::text_of(result);
            return text.substr(std::exchange(known, text.size()));
        };
        const auto drop_on = [&](HWND where) {
            user.point_at(where);
            const drop_effect answer = screen.drag_answer();
            user.let_go();
            return answer;
        };
        const auto drop_on_target = [&] { drop_on(target); };

        struct {
            const char* kind;
            std::string data;
            drop_effect wanted, answer, done;
            std::u16string told;
        } const cases[]{
            {"text/plain", "x", drop_effect::copy, drop_effect::none, drop_effect::none, u"enter -;leave -;"},
            {"text/uri-list", list + "x", drop_effect::move, drop_effect::copy, drop_effect::copy,
             u"enter -;drop Eve;"},
            {"text/uri-list", "file:///missing\r\n", drop_effect::copy, drop_effect::copy, drop_effect::none,
             u"enter Eve;leave Eve;"},
            {"application/x-ole-storage", "damaged", drop_effect::move, drop_effect::move, drop_effect::none,
             u"enter Eve;leave Eve;"},
            {"text/uri-list", list, drop_effect::link, drop_effect::link, drop_effect::link,
             u"enter Eve;drop Eve;"},
        };
        for (const auto& each : cases) {
            drag_in(each.kind, each.data, each.wanted);
            EXPECT_EQ(drop_on(target), each.answer) << each.data;
            EXPECT_EQ(screen.drag_answer(), each.done) << each.data;
            EXPECT_EQ(told(), each.told) << each.data;
        }
        EXPECT_EQ(read_file(folder.path() / "a b.txt"), "Eve");

        // The script refuses the object in `dragenter`, or then in `dragwithin`.
        for (const std::u16string_view events : {u"enter Eve;", u"enter Eve;leave Eve;"}) {
            user.click(u"Refuses");
            drag_in("text/uri-list", list, drop_effect::copy);
            user.point_at({target, {10, 10}});
            EXPECT_EQ(drop_on(target), drop_effect::none);
            EXPECT_EQ(told(), events);
            user.click(GetDlgItem(window, 1004));
            user.type(u"refused");
        }
        user.press("Ctrl+A Delete");

        drag_object(user, {note, {20, 20}}, [&] {
            user.point_at(target);
            EXPECT_EQ(screen.windows().front().pointer, IDC_CROSS);
            user.press("Escape");
            user.let_go();
        });
        EXPECT_EQ(told(), u"enter Eve;leave Eve;");
        user.hold_key("Ctrl");
        drag_object(user, {note, {30, 30}}, drop_on_target);
        user.let_go_key("Ctrl");
        EXPECT_EQ(told(), u"enter Eve;drop Ada;");
        drag_object(user, {note, {40, 40}}, drop_on_target);
        EXPECT_EQ(told(), u"enter Ada;drop Ada;");
        user.drag({note, {50, 50}}, target);  // the note is empty now
        EXPECT_EQ(told(), u"");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/dropped"), 0);
}

TEST(Documents, MayLoseTheirFormWhileTheyAreDragged) {
    tests::home_with_editor();
    for (const char16_t* const event : {u"enter", u"within", u"leave", u"drop"}) {
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Dropped"), target = GetDlgItem(window, 1001);
            user.click(GetDlgItem(window, 1004));
            user.type(event);
            drag_object(user, GetDlgItem(window, 1000), [&] {
                for (const draw::point place : {draw::point{10, 10}, {20, 20}, {-20, 20}, {20, 20}})
                    if (IsWindow(target)) user.point_at({target, place});
                user.let_go();
            });
            user.wait_for([&] { return !IsWindow(window); });
        });
        EXPECT_EQ(tests::run("windows/dropped"), 0);
    }
}

TEST(Documents, AreKeptInADatabaseByTheExample) {
    tests::home_with_editor();
    const temporary_folder folder;
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    write_file("note.txt", "Ada");
    const auto use = [&](auto steps) {
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Papers");
            steps(user, window);
            user.close(window);
        });
        EXPECT_EQ(tests::run(source_folder("/examples/papers")), 0);
    };
    use([&](tests::user& user, HWND window) {
        user.then([&] {
            user.type((folder.path() / "note.txt").u16string());
            user.press("Enter");
        });
        user.click(u"Add ...");
        show(user, "added");
        open_document(user, GetDlgItem(window, 1003));
        user.wait_for([&] {
            return output_of("sqlite3 papers.db \"select instr(content, 'more!') > 0 from papers\"") == "1\n";
        });
    });
    use([&](tests::user& user, HWND window) {
        user.click({GetDlgItem(window, 1000), {20, 8}});
        show(user, "chosen-again");
        user.then([&] {
            user.press("Ctrl+A");
            user.type((folder.path() / "copy.txt").u16string());
            user.press("Enter");
        });
        user.click(u"Save as ...");
    });
    EXPECT_EQ(output_of("cat copy.txt"), "Ada and more!");
    std::filesystem::current_path(before);
}
