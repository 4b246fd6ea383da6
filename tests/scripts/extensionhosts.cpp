// Programs that host applications by the extension interfaces.
#include "extension/hostsession.h"
#include "objmgr/objects.h"
#include "ovx.h"
#include "script.h"
#include "shr/ansi.h"
#include "win/utf8.h"

extern "C" OVStatus OV_GetVM(IOV_VM** machine);

namespace {

class ExtensionHosts : public testing::Test {
  protected:
    ExtensionHosts() {
        OV_GetVM(&machine);
        std::filesystem::current_path(folder.path());
    }
    ~ExtensionHosts() override { std::filesystem::current_path(former_folder); }
    std::string events() const { return read_file(folder.path() / "events.log"); }

    script_program program{"extensions/served"};
    const std::u16string path = program.library().u16string();
    const std::string narrow_path = shr::to_ansi(path).value_or("");
    temporary_folder folder;
    std::filesystem::path former_folder = std::filesystem::current_path();
    IOV_VM* machine = nullptr;
};

TEST_F(ExtensionHosts, RunApplicationsWithTheirRestarts) {
    const char16_t* libraries[] = {path.c_str()};
    IOV_Session* session = nullptr;
    ASSERT_EQ(machine->RunApplication(u"served", libraries, 1, u"größer", &session), ov_ok);
    session->Release();
    EXPECT_EQ(events(), "open größer;open größer;close;");
    EXPECT_EQ(machine->RunApplication(u"nobody", libraries, 1, u"", &session), ov_no_session);

    const char* narrow_libraries[] = {narrow_path.c_str()};
    IOV_SessionA* narrow = nullptr;
    const std::string argument = shr::to_ansi(u"größer").value_or("");
    ASSERT_EQ(machine->RunApplicationA("served", narrow_libraries, 1, argument.c_str(), &narrow), ov_ok);
    narrow->Release();
    EXPECT_EQ(events(), "open größer;open größer;close;open größer;close;");
}

// Makes an object and calls its function, as a host can do without running the application's events.
template <typename Session, typename Text>
std::string greeted(Session* session, Text entry, Text function, Text name) {
    OVClass visitor = session->FindClass(session->FindGroup(entry, ov_userobject_group), entry);
    OVObject object = session->NewObject(visitor);
    const OVId method = session->FindMatchingFunction(visitor, function, ov_function, name);
    OVCallInfo call;
    EXPECT_EQ(session->InitCallInfo(visitor, method, &call), ov_ok);
    call.arguments->GetAt(0)->SetString(name);
    EXPECT_EQ(session->InvokeObjectFunction(object, method, &call), ov_ok);
    const std::u16string_view result = call.result->GetString()->template pointer<char16_t>();
    const std::string told = win::to_utf8(result);
    session->FreeCallInfo(&call);
    return told;
}

// A class that a host has looked up survives a collection, even if no script uses it.
TEST(Hosts, KeepTheClassesThatTheyHaveFound) {
    const script_program program("extensions/served");
    script_run run(program);
    IOV_Session& session = *extension::session_of_host(run.session());
    const OVClass visitor = session.FindClass(session.FindGroup(u"visitor", ov_userobject_group), u"visitor");
    ASSERT_TRUE(visitor);
    ob_run_garbage_collection(run.session(), 1);
    EXPECT_TRUE(session.NewObject(visitor));
    EXPECT_STREQ(win::to_utf8(session.GetClassName(visitor)).c_str(), "visitor");
}

TEST_F(ExtensionHosts, LoadTheRuntimeLate) {
    const std::string bin = std::filesystem::read_symlink("/proc/self/exe").parent_path().string(),
                      command = "LD_LIBRARY_PATH='" + bin + "' '" + bin + "/hosttest' " +
                                program.library().string();
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(events(), "open late;open late;close;");
}

TEST(Hosts, NeedNothingButTheSharedObject) {
    const temporary_folder folder;
    const std::string bin = std::filesystem::read_symlink("/proc/self/exe").parent_path().string(),
                      said = (folder.path() / "said").string(),
                      command =
                          "'" + bin + "/linkedhost' " + (folder.path() / "linked.ovl").string() + " >" + said;
    EXPECT_EQ(std::system(command.c_str()), 0);
    EXPECT_EQ(read_file(said), "linked runs and ends");
}

TEST_F(ExtensionHosts, WorkInSessionsOfTheirOwn) {
    const char16_t* libraries[] = {path.c_str()};
    IOV_Session* session = nullptr;
    ASSERT_EQ(machine->CreateSession(u"served", libraries, 1, &session), ov_ok);
    EXPECT_EQ(greeted(session, u"visitor", u"greet", u"string"), "Grüß dich, string");
    session->Release();

    const char* narrow_libraries[] = {narrow_path.c_str()};
    IOV_SessionA* narrow = nullptr;
    ASSERT_EQ(machine->CreateSessionA("served", narrow_libraries, 1, &narrow), ov_ok);
    EXPECT_EQ(greeted(narrow, "visitor", "greet", "string"), "Grüß dich, string");
    narrow->Release();
}

}  // namespace
