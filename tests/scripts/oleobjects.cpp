// Scripts that use components: in a shared object, and on the bus.
#include "../sshserver.h"
#include "../testbus.h"
#include "script.h"
#include "win/registry.h"

namespace {

class OleObjects : public testing::Test {
  protected:
    OleObjects() {
        setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
        write(u"Test.Counter\\CLSID", u"{0C0DE001-1234-4321-8001-020304050607}");
        write(u"CLSID\\{0C0DE001-1234-4321-8001-020304050607}\\InProcServer32", u"servertest.dll");
    }
    ~OleObjects() override { unsetenv("ORVANT_REGISTRY"); }

    static void write(std::u16string_view path, std::u16string_view text) {
        ASSERT_TRUE(RegSetValueExW(RegCreateKeyExW(HKEY_CLASSES_ROOT, path).value(), u"",
                                   win::registry_value::of_text(text)));
    }

    const temporary_folder folder;
};

TEST_F(OleObjects, HaveTheMembersOfTheirComponent) { script_program("components/counting.sru").run(); }

TEST_F(OleObjects, AskTheirEventsAboutFailures) { script_program("components/hearing.sru").run(); }

TEST_F(OleObjects, AreServicesOfTheBus) {
    const auto service = test_bus::shared().start("service.py");
    script_program("components/onbus.sru").run();
}

TEST_F(OleObjects, TellWhyTheyCannotBeHad) {
    const auto service = test_bus::shared().start("service.py"), viewer = test_bus::shared().start("viewer.py");
    const ssh_server office(test_bus::shared().folder());
    for (const char* const name : {"letter.pdf", "notes.txt"}) write_file(folder.path() / name, "%PDF-1.4");
    const script_program program("components/places.sru", {{"@FOLDER@", folder.path().string()}});
    script_run(program).run_tests();
}

}  // namespace
