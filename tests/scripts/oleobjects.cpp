// Scripts and native libraries that use components, in this process and over the bus.
#include "../sshserver.h"
#include "../testbus.h"
#include "com/ids.h"
#include "gui/controls/listbox/listbox.h"
#include "gui/gui.h"
#include "ole/classmembers.h"
#include "oledispatchers.h"
#include "script.h"
#include "win/registry.h"
#include "win/utf8.h"

namespace {

// Stands for a list box, and keeps the lines that are added.
struct lines_told {
    // Static because take is a plain function without an object, so all windows of the class share
    // these lines.
    static inline std::vector<std::string> all;

    // Copies each text while its message is handled, as the address belongs to the sender. The
    // result is what DefWindowProcW gives, so a sender can't take it for the index of the new
    // line.
    static LRESULT take(HWND window, std::uint32_t message, WPARAM wide, LPARAM address) {
        if (message == LB_RESETCONTENT) all.clear();
        if (message == LB_ADDSTRING) all.push_back(win::to_utf8(reinterpret_cast<const char16_t*>(address)));
        return DefWindowProcW(window, message, wide, address);
    }
    lines_told() {
        const WNDCLASSW lines{0, take, 0, 0, nullptr, nullptr, nullptr, nullptr, nullptr, u"Lines"};
        RegisterClassW(&lines);
        box = CreateWindowExW(0, u"Lines", u"", 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, nullptr);
    }
    ~lines_told() { DestroyWindow(box); }
    HWND box;
};

class OleObjects : public testing::Test {
  protected:
    // The folder member is made before this body runs, so the variable can name a path in it. It
    // must be set before the first write. The two keys lead from the name to the class id, and
    // from there to the library.
    OleObjects() {
        setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
        write(u"Test.Counter\\CLSID", u"{0C0DE001-1234-4321-8001-020304050607}");
        write(u"CLSID\\{0C0DE001-1234-4321-8001-020304050607}\\InProcServer32", u"servertest.dll");
    }
    // Runs before the folder is destroyed, so the variable never names a folder that is gone.
    ~OleObjects() override { unsetenv("ORVANT_REGISTRY"); }

    // A failed assertion leaves only this function. In the constructor that is enough, as
    // googletest then skips the test's body, but a body that calls this goes on.
    static void write(std::u16string_view path, std::u16string_view text) {
        ASSERT_TRUE(RegSetValueExW(RegCreateKeyExW(HKEY_CLASSES_ROOT, path).value(), u"",
                                   win::registry_value::of_text(text)));
    }

    const temporary_folder folder;
};

TEST_F(OleObjects, HaveTheMembersOfTheirComponent) { script_program("components/counting.sru").run(); }

TEST_F(OleObjects, AskTheirEventsAboutFailures) { script_program("components/hearing.sru").run(); }

TEST_F(OleObjects, AreServicesOfTheBus) {
    // Held in a local so that the service lasts until both scripts have run.
    const auto service = test_bus::shared().start("service.py");
    script_program("components/onbus.sru").run();
    script_program("components/values.sru").run();
}

TEST_F(OleObjects, TellWhyTheyCannotBeHad) {
    const auto service = test_bus::shared().start("service.py"),
               viewer = test_bus::shared().start("viewer.py");
    const ssh_server office(test_bus::shared().folder());
    // Both files get the same bytes, so they differ only in their names.
    for (const char* const name : {"letter.pdf", "notes.txt"}) write_file(folder.path() / name, "%PDF-1.4");
    const script_program program("components/places.sru", {{"@FOLDER@", folder.path().string()}});
    script_run(program).run_tests();
}

// Native libraries can list a component's members, as development tools show them.
TEST_F(OleObjects, TellNativeLibrariesWhatTheyCanDo) {
    // Only this test needs names for the ids. The second name begins like the first, which makes
    // the count at the end show that whole lines are compared.
    write(u"CLSID\\{0C0DE001-1234-4321-8001-020304050607}\\ProgID", u"Test.Counter");
    write(u"CLSID\\{0C0DE001-1234-4321-8001-020304050608}\\ProgID", u"Test.Counter.1");
    const lines_told lines;
    automation::dispatcher* counter;
    ASSERT_EQ(OVROI_DispatcherCreate(&counter), 0u);
    constexpr std::uint32_t unknown_class = 0xEFECFFFE, not_connected = 0xE82BFFF7;
    EXPECT_EQ(OVROI_DispatcherOpenNew(counter, u"Test.Nobody"), unknown_class);
    // The last field chooses the kind of members: 0 lists functions and 2 lists properties.
    ole_members_request functions{lines.box, 0, 0}, properties{lines.box, 0, 2};
    // The failed open has left the dispatcher without a component, so there is nothing to list
    // yet.
    EXPECT_EQ(OVROI_DispatcherListBox(counter, &functions), not_connected);
    ASSERT_EQ(OVROI_DispatcherOpenNew(counter, u"Test.Counter"), 0u);
    EXPECT_EQ(OVROI_DispatcherListBox(counter, &functions), 0u);
    ASSERT_EQ(lines.all.size(), 7u);
    EXPECT_EQ(lines.all[0], "Add(long number)");
    EXPECT_EQ(lines.all[1], "Swap(REF any place, REF any place)");
    EXPECT_EQ(OVROI_DispatcherListBox(counter, &properties), 0u);
    // Comparing the whole list also shows that the box was emptied first: without LB_RESETCONTENT
    // the seven functions would still stand before these four.
    EXPECT_EQ(lines.all, (std::vector<std::string>{"Count", "Kept", "Pace", "Cells"}));
    EXPECT_EQ(OVROI_DispatcherDestroy(counter), 0u);

    EXPECT_EQ(OVROI_DispatcherClassNameListBox(lines.box, 0), 0u);
    EXPECT_EQ(std::ranges::count(lines.all, "Test.Counter"), 1);
}

// The list of a service's members has a script line for each. All these lines must compile.
TEST_F(OleObjects, AreWrittenAsTheirClassTells) {
    const auto service = test_bus::shared().start("service.py", "org.test.Browsed");
    const CLSID id = com::id_of_name(u"org.test.Browsed");
    const auto all = com::classes(com::class_kind::programmable);
    ASSERT_NE(std::ranges::find(all, id, &com::class_entry::id), all.end());
    const ole::class_members members = ole::members_of(id, com::class_kind::programmable);
    // The members' lines name an object and arguments, so the script declares OLEObject as its
    // parameter and the other names as variables of type any. A line that uses an undeclared name
    // fails the test.
    std::string source =
        "global type browsed from nonvisualobject\nend type\npublic subroutine all (oleobject "
        "OLEObject)\nany told";
    for (const char* each :
         {"value", "value3", "value4", "text", "number", "name", "interface", "milliseconds"})
        source += std::string(", ") + each;
    source += "\n";
    // A property's line is a value and needs an assignment to be a statement, while a function's
    // line stands alone.
    for (const auto& each : members.properties) source += "told = " + win::to_utf8(each.script) + "\n";
    for (const auto& each : members.functions)
        if (each.script.find(u"TypeOf") == each.script.npos)
            source += win::to_utf8(each.script) + "\n";  // all objects have a TypeOf of their own
    source += "end subroutine\n";
    // Without this, an empty list would pass, since a script without lines compiles too.
    EXPECT_GT(members.functions.size(), 5u);
    const temporary_folder folder;
    write_file(folder.path() / "browsed.sru", source);
    // The script is only compiled and never run, so no call reaches the service. A failure prints
    // the whole source.
    EXPECT_TRUE(script_program(folder.path() / "browsed.sru")) << source;
}

}  // namespace
