// Scripts that use classes of .NET, with each runtime of the machine.
#include <cstring>

#include "app/app.h"
#include "dotnet/dotnet.h"
#include "engine/debugger.h"
#include "scripts/script.h"
#include "win/module.h"
#include "win/utf8.h"

namespace {

// UTF-8, because it is put into the text of the scripts in place of @FILE@.
const std::string sample_file = win::to_utf8(win::runtime_folder()) + "/dotnetsample.dll";

// Runs each script once per runtime. The parameter is the end of the function name that the script
// loads the assembly with, so "Core" makes loadwithdotnetCore out of @LOAD@; another spelling
// would name another function.
class DotNetObjects : public testing::TestWithParam<const char*> {
  protected:
    void SetUp() override {
        if (std::strcmp(GetParam(), "Core") == 0 && dotnet::net_version().empty())
            GTEST_SKIP() << "there is no .NET: only Mono is tested";
    }
    static void run(const std::filesystem::path& source) {
        script_program(source,
                       {{"@LOAD@", std::string("loadwithdotnet") + GetParam()}, {"@FILE@", sample_file}})
            .run();
    }
};

TEST_P(DotNetObjects, TakeAndGiveValuesOfEveryType) { run("dotnet/crossing.sru"); }

TEST_P(DotNetObjects, HaveTheMembersOfTheirClass) { run("dotnet/members.sru"); }

INSTANTIATE_TEST_SUITE_P(Runtimes, DotNetObjects, testing::Values("Framework", "Core"),
                         [](const auto& test) { return std::string(test.param); });

TEST(DotNetAssemblies, AreRefusedInASecuredSession) {
    const script_program program("dotnet/secured.sru", {{"@FILE@", sample_file}});
    script_run run(program);
    // The flag belongs to the session, so it can be set only once the run has made one, and must
    // be set before the scripts run.
    run.session()->service_flags = 0x40;
    run.run_tests();
}

TEST(DotNetAssemblies, FindTheirConfigurationBesideTheProgram) {
    if (dotnet::net_version().empty()) GTEST_SKIP() << "there is no .NET";
    const script_program program("dotnet/configured.sra", {{"@FILE@", sample_file}});
    // The file must lie in the folder of the program's library before the program runs.
    std::filesystem::copy_file(win::to_utf8(win::runtime_folder()) + "/bridge.runtimeconfig.json",
                               program.library().parent_path() / "mine.json");
    program.run();
}

// Stepping into a line with two calls enters the first. debuggertest.so records what a debugger is told.
TEST(DotNetDebugging, TellADebuggerWhatIsSteppedInto) {
    const std::string library = read_file(win::to_utf8(win::runtime_folder()) + "/debuggertest.so");
    // Static, so that the bytes outlast this test: the module stays registered under its name
    // afterwards.
    static const std::vector<std::byte> image(
        reinterpret_cast<const std::byte*>(library.data()),
        reinterpret_cast<const std::byte*>(library.data()) + library.size());
    win::register_module("Orvant.Interop.dll", image);
    const script_program program("dotnet/stepped.sru", {{"@FILE@", sample_file}});
    OVDebug_SetDebugStatus(1);
    {
        // The block ends the run while debugging is still on.
        script_run run(program);
        app::run_open_event(run.session(), u"");
        EXPECT_EQ(run.call("sums"), "long 10");
        // Asked for between the first call and the second. The record at the end holds one step,
        // so neither the call before nor the third, for which nothing was asked, may add another.
        OVDebug_SetStepInStatus(1);
        EXPECT_EQ(run.call("sums"), "long 10");
        EXPECT_EQ(run.call("sums"), "long 10");
    }
    // The status holds for the whole process and would otherwise reach later tests.
    OVDebug_SetDebugStatus(0);
    const auto told = reinterpret_cast<const char16_t* (*)()>(
        GetProcAddress(LoadLibraryW(u"Orvant.Interop.dll"), "what_was_told"));
    ASSERT_TRUE(told);
    EXPECT_EQ(win::to_utf8(told()), "start; dotnetsample.dll Sample.add2; end; ");
}

}  // namespace
