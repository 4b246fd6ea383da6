// Tests that scripts can't make themselves: with whole runs, windows, clocks, other programs, libraries,
// hosts.
#include "../runtime/testsession.h"
#include "app/app.h"
#include "desktop/printers.h"
#include "engine/engine.h"
#include "objmgr/arrays.h"
#include "objmgr/attachments.h"
#include "objmgr/context.h"
#include "objmgr/objects.h"
#include "program.h"
#include "script.h"
#include "shr/library.h"
#include "win/utf8.h"
#include "win/win.h"

#include <list>
#include <sstream>

namespace {

namespace fs = std::filesystem;

// Lists the message boxes that the terminal has shown, each as "title:text ".
std::string boxes_in(const std::string& shown) {
    std::istringstream lines(shown);
    std::string boxes;
    for (std::string title, text, buttons;
         getline(lines, title) && getline(lines, text) && getline(lines, buttons);)
        boxes += title + ":" + text + " ";
    return boxes;
}

// Compiled classes refer to their ancestors' functions and fields by number. So a new function behind the
// others matters only to a descendant that adds functions itself.
TEST(Libraries, FitTheClassesThatTheyDescendFromOrUse) {
    const script_program reports("environment/reports");
    ASSERT_TRUE(reports);
    const std::string first = "public function string erase", last = "    return \"seen\"\nend function\n",
                      more = "public function string more ()\n    return \"more\"\nend function\n\n",
                      seen = "string monthly seen", whole = "string yearly sum seen";
    const struct {
        script_program::replacements change;
        bool monthly_fits, yearly_fits, reader_fits;
    } cases[] = {{{}, true, true, true},
                 {{{first, more + first}}, false, false, false},
                 {{{last, last + "\n" + more}}, true, false, true},
                 {{{"long rows", "long rows, pages"}}, false, false, true},
                 {{{"long rows", "long pages, rows"}}, false, false, false},
                 {{{"string erase ()", "string erase (long row)"}}, false, false, false}};
    for (const auto& [change, monthly_fits, yearly_fits, reader_fits] : cases) {
        const script_program program("environment/sheets", change);
        ASSERT_TRUE(program);
        script_run run(program);
        fs::copy(reports.library(), run.folder() / "reports.ovl");
        const auto misfit = [](const std::string& name) {
            return "string 30 Cannot find data type " + name + ": " + name +
                   " in reports.ovl was compiled with another version of sheet. Compile it anew. at line 9 "
                   "in "
                   "function show of object sheets.";
        };
        EXPECT_EQ(run.call("monthly"), monthly_fits ? seen : misfit("monthly"));
        EXPECT_EQ(run.call("yearly"), yearly_fits ? whole : misfit("yearly"));
        const std::string read = run.call("read");
        EXPECT_EQ(read == "string read seen", reader_fits) << read;
        EXPECT_EQ(read.find("reader in reports.ovl was compiled with another version of sheet") !=
                      std::string::npos,
                  !reader_fits)
            << read;
        if (!monthly_fits) {
            EXPECT_NE(run.call("opened").find("another version of sheet"), std::string::npos);
        }
    }
}

// A library may use classes that are nested in nested classes, which are never loaded by name.
TEST(Libraries, FitThePartsThatTheyName) {
    const script_program library("environment/forms");
    ASSERT_TRUE(library);
    const std::string street = "type street",
                      city = "type city from singlelineedit within address\nend type\n",
                      zip = "\ntype zip from commandbutton within address\nend type\n\n";
    const struct {
        script_program::replacements change;
        std::string inherited, made;  // the first class that doesn't fit
    } cases[] = {
        {{}, "", ""},
        {{{city, city + zip}}, "", ""},
        {{{street, zip + street}}, "frame.area", "frame.area"},
        {{{"long hint", "long pages, hint"}}, "address.street", "address.street"},
        {{{"street from singlelineedit", "street from multilineedit"}}, "address.street", "address.street"},
        {{{"long x, y", "long y, x"}}, "frame.place", ""},
        {{{"green, blue", "green, blue, black"}}, "", ""},
        {{{"red, green", "red, yellow, green"}}, "", "colour"}};
    for (const auto& [change, inherited, made] : cases) {
        temporary_folder sources;
        const fs::path folder = sources.path() / "forms";
        fs::copy(test_data("/environment/forms"), folder);
        fs::remove(folder / "order.srw");
        fs::remove(folder / "orders.sru");
        const script_program program(folder, change);
        ASSERT_TRUE(program);
        script_run run(program);
        fs::copy(library.library(), run.folder() / "orders.ovl");
        auto expect = [&run](const char* function, const std::string& other, const char* result) {
            const std::string told = run.call(function);
            EXPECT_NE(told.find(other.empty() ? result : "another version of " + other + "."),
                      std::string::npos)
                << told;
        };
        expect("inherited", inherited, "string OKMain8");
        expect("made", made, "string Main3");
    }
}

TEST(Runs, LastWhileThereIsSomethingToWaitFor) {
    const struct {
        const char *name, *boxes;
        int exit_code;
    } runs[] = {
        {"ticking", "word:0 tick:3 tick:2 tick:1 close: ", 5},
        {"halting", "tick: close: ", 0},
        {"failing", "error:1 error:1 ", 1},
        {"stumbling", "close: gone: ", 1},
        {"sharing", "ticked: ticked: ", 0},
        {"restarting", "word:13 posted: word:13 made:1 gone: word:13 made:1 gone: close:first.ovl ", 100}};
    for (const auto& [name, boxes, exit_code] : runs) {
        script_program program(fs::path("environment/runs") / name);
        temporary_folder folder;
        fs::path former = fs::current_path();
        fs::current_path(folder.path());
        const char* word = "word";
        testing::internal::CaptureStdout();
        testing::internal::CaptureStderr();
        int code = FN_RunProgram(program.library().c_str(), 1, &word);
        std::string errors = testing::internal::GetCapturedStderr();
        std::string shown = testing::internal::GetCapturedStdout();
        fs::current_path(former);
        EXPECT_EQ(boxes_in(shown), boxes) << errors;
        EXPECT_EQ(code, exit_code) << name;
        EXPECT_EQ(errors.empty(), exit_code != 1) << errors;
    }
}

// The test sets the clock, and calls the timer's function itself.
TEST(Idle, ComesAfterEachPeriodWithoutInput) {
    script_program program("environment/idling.sra");
    script_run run(program);
    ASSERT_EQ(run.call("arm"), "integer 1");
    FN_RTDATA* data = run.session()->rtdata;
    const std::uint32_t start = data->last_activity = 0xFFFFF000;
    win::set_tick_count(start);
    auto events_at = [&](std::uint32_t milliseconds) {
        app::idle_timer_procedure(nullptr, WM_TIMER, data->idle_timer, start + milliseconds);
        return ob_get_long_field(run.session(), run.object(),
                                 ob_get_no_fields(run.session(), run.object()) - 1);
    };
    EXPECT_EQ(events_at(4999), 0);
    EXPECT_EQ(events_at(5000), 1);
    EXPECT_EQ(events_at(9999), 1);
    EXPECT_EQ(events_at(10000), 2);
    win::set_tick_count(start + 14000);
    run.call("arm");
    EXPECT_EQ(events_at(18999), 2);
}

TEST(Idle, ReachesAnyNumberOfSessionsOfAThread) {
    script_program program("environment/idling.sra");
    std::list<script_run> runs;
    for (int i = 0; i < 40; ++i) {
        runs.emplace_back(program).call("arm");
        runs.back().session()->rtdata->last_activity -= 5000;
    }
    Sleep(1000);
    for (; !runs.empty(); runs.pop_back()) EXPECT_EQ(runs.back().call("was_idle"), "boolean true");
}

TEST(TimerThreads, TickEachInTheirOwnSession) {
    script_program program("environment/runs/ticking");
    std::string library = program.library();
    testing::internal::CaptureStdout();
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] { EXPECT_EQ(FN_RunProgram(library.c_str(), 0, nullptr), 5); });
    }
    std::string boxes = boxes_in(testing::internal::GetCapturedStdout());
    EXPECT_EQ(std::ranges::count(boxes, 'k'), 4 * 3) << boxes;
}

class Messages : public testing::Test {
  protected:
    // Returns the sum of the parameters or the message's number, or notes a text and overwrites its first
    // letter.
    static LRESULT procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
        if (message == WM_USER) return static_cast<LRESULT>(wparam) + lparam;
        if (message > WM_APP) return message;
        if (message != WM_USER + 1) return DefWindowProcW(window, message, wparam, lparam);
        auto* text = reinterpret_cast<char16_t*>(lparam);
        texts.push_back(win::to_utf8(text));
        text[0] = u'?';
        return static_cast<LRESULT>(texts.back().size());
    }
    static HWND make_window() {
        const WNDCLASSW description{0,       procedure, 0,       0,       nullptr,
                                    nullptr, nullptr,   nullptr, nullptr, u"Receiver"};
        RegisterClassW(&description);
        return CreateWindowExW(0, u"Receiver", u"", 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
    }
    ~Messages() { DestroyWindow(window); }

    static inline std::vector<std::string> texts;
    HWND window = make_window();
    script_program program{"environment/messages.sru",
                           {{"@WINDOW@", std::to_string(reinterpret_cast<std::uintptr_t>(window))}}};
};

TEST_F(Messages, CarryCopiesOfTheirTexts) {
    script_run(program).run_tests();
    EXPECT_EQ(texts,
              (std::vector<std::string>{"hello", "to all", "po" + std::string(40, 's') + "ted", "again"}));
}

TEST_F(Messages, QuitStaysForTheHostOfAPlugIn) {
    script_run run(program);
    run.session()->rtdata->plug_in = 1;
    PostMessageW(window, WM_USER, 0, 0);
    EXPECT_EQ(run.call("yielded"), "boolean true");
    PostQuitMessage(3);
    EXPECT_TRUE(run.call("yielded").starts_with("error 6 "));
    MSG message;
    EXPECT_TRUE(PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE) && message.message == WM_QUIT);
}

TEST(NativePdf, SettingsStayUntilAValueIsGiven) {
    script_program program("environment/pdf.sru");
    script_run run(program);
    run.run_tests();
    const auto& settings = run.session()->attached->get<pdf_settings>();
    EXPECT_EQ(std::pair(settings.is_on, settings.includes_fonts), std::pair(true, false));
    EXPECT_EQ(settings.application_name, std::u16string(259, u'n'));
}

TEST(SecuredSessions, RefuseMessagesProgramsAndLibraries) {
    script_program program("environment/secured.sru");
    script_run run(program);
    shr_lib_create(nullptr, u"there.ovl", nullptr);
    std::string before = read_file("there.ovl");
    run.session()->service_flags = 0xFFFFFFBF;
    run.run_tests();
    EXPECT_EQ(read_file("there.ovl"), before);
    EXPECT_FALSE(fs::exists("made"));
}

void put_entry(const char16_t* path, const std::u16string& name, const char16_t* comment = nullptr) {
    shr_lib_create(nullptr, path, nullptr);
    shr_lib* library = shr_lib_open(nullptr, path, SHR_LIB_READ_WRITE);
    std::u16string text = u"text of " + name;
    ASSERT_EQ(shr_lib_entry_open(library, name.c_str(), SHR_LIB_WRITE, comment), SHR_LIB_OK);
    shr_lib_entry_write(library, text.data(), static_cast<std::uint32_t>(text.size() * 2));
    EXPECT_EQ(shr_lib_entry_close(library), SHR_LIB_OK);
    shr_lib_close(library);
}

TEST(Libraries, AreListedExportedAndDeleted) {
    script_program program("environment/libraries.sru");
    script_run run(program);
    put_entry(u"parts.ovl", u"main.srw", u"two\r\nlines and\ttab");
    put_entry(u"parts.ovl", u"list.gto", u"compiled");
    for (auto name : {u"main.win", u"list.zur", u"rows.SRQ", u"bare.zur", u"odd.srz", u"undotted"})
        put_entry(u"parts.ovl", name);
    fs::copy_file("parts.ovl", "parts.OVD");
    run.run_tests();
}

TEST(Libraries, JoinAndLeaveTheListOfARunningProgram) {
    script_program extra("environment/plugins/extra");
    const temporary_folder folder;
    const fs::path host = folder.path() / "host";
    fs::copy(fs::path(test_data()) / "environment/plugins/host", host);
    for (int i = 1; i <= 20; ++i) {
        const std::string name = "part" + std::to_string(i);
        write_file(host / (name + ".sru"), "global type " + name + " from nonvisualobject\nend type\n");
    }
    script_program(host, {{"@EXTRA@", extra.library()}}).run();
}

class test_host final : public OB_ICONTEXT,
                        public OB_ICONTEXTINFO,
                        public OB_ICONTEXTKEYWD,
                        public OB_IINTERNET {
  public:
    OVRESULT QueryInterface(const OVIID&, void**) override { return status::no_interface; }
    std::uint32_t AddRef() override { return ++count; }
    std::uint32_t Release() override { return --count; }

    ob_status getService(COB_THIS* session, const char16_t* name, OB_OBJECT*, OB_OBJECT** made) override {
        if (name[0] == u'S') return status::fail;
        AddRef();
        if (name[0] == u'I') {
            rt_create_obinst(session, u"Inet", made);
            ob_set_longptr_field(session, *made, 3,
                                 reinterpret_cast<std::int64_t>(static_cast<OB_IINTERNET*>(this)));
            return status::ok;
        }
        bool keywords = name[0] == u'K';
        rt_create_obinst(session, keywords ? u"ContextKeyword" : u"ContextInformation", made);
        void* own = keywords ? static_cast<void*>(static_cast<OB_ICONTEXTKEYWD*>(this))
                             : static_cast<OB_ICONTEXTINFO*>(this);
        ob_set_longptr_field(session, *made, 2, reinterpret_cast<std::int64_t>(own));
        return status::ok;
    }
    ob_status getName(COB_THIS* session, char16_t** text) override {
        *text = ob_dup_string_in_subpool(session, u"Test Host", 0);
        return status::ok;
    }
    ob_status getShortName(COB_THIS*, char16_t**) override { return context_not_implemented; }
    ob_status getCompanyName(COB_THIS*, char16_t**) override { return status::fail; }
    ob_status getVersionName(COB_THIS*, char16_t**) override { return status::fail; }
    ob_status getMajorVersion(COB_THIS*, std::int16_t* number) override { return *number = 3, status::ok; }
    ob_status getMinorVersion(COB_THIS*, std::int16_t*) override { return status::fail; }
    ob_status getFixesVersion(COB_THIS*, std::int16_t*) override { return status::fail; }
    ob_status getHostObject(COB_THIS*, OB_OBJECT** found) override { return *found = object, status::ok; }
    ob_status getContextKeywords(COB_THIS* session, const char16_t* name, ob_array** values) override {
        if (name[0] != u'k') return name[0] == u'H' ? context_not_implemented : status::fail;
        *values = ob_narray_create_dynamic(session, session->value_subpool, type_string << 16 | no_index,
                                           sizeof(value_record), value_word::heap, 0, 1, nullptr);
        *array_item(*values, 0) = {reinterpret_cast<std::uint64_t>(ob_dup_string(session, u"of the host")),
                                   value_word::heap, type_string};
        return status::ok;
    }
    ob_status getURL(COB_THIS*, const char16_t*, OB_OBJECT*) override { return context_not_implemented; }
    ob_status postURL(COB_THIS*, const char16_t*, const void*, std::uint32_t length, const char16_t*,
                      OB_OBJECT*) override {
        return length == 3 ? status::ok : status::fail;
    }
    ob_status hyperlinkToURL(COB_THIS*, const char16_t* url) override {
        return url[0] == u'-' ? status::ok : status::fail;
    }

    std::uint32_t count = 0;
    OB_OBJECT* object = nullptr;
};

TEST(ContextServices, AskTheHostFirstAndGiveItsCountsBack) {
    test_host host;
    script_program program("environment/hosted.sru");
    {
        script_run run(program);
        host.object = run.object();
        ob_set_session_icontext(run.session(), &host);
        run.run_tests();
    }
    EXPECT_EQ(host.count, 0u);
}

}  // namespace
