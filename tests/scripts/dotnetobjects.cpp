// Scripts that use classes of .NET, with each runtime of the machine.
#include <cstring>

#include "dotnet/dotnet.h"
#include "script.h"
#include "win/module.h"
#include "win/utf8.h"

namespace {

class DotNetObjects : public testing::TestWithParam<const char*> {
  protected:
    void SetUp() override {
        if (std::strcmp(GetParam(), "Core") == 0 && dotnet::net_version().empty())
            GTEST_SKIP() << "there is no .NET: only Mono is tested";
    }
    static void run(const std::filesystem::path& source) {
        script_program(source, {{"@LOAD@", std::string("loadwithdotnet") + GetParam()},
                                {"@FILE@", win::to_utf8(win::runtime_folder()) + "/dotnetsample.dll"}})
            .run();
    }
};

TEST_P(DotNetObjects, TakeAndGiveValuesOfEveryType) { run("dotnet/crossing.sru"); }

TEST_P(DotNetObjects, HaveTheMembersOfTheirClass) { run("dotnet/members.sru"); }

INSTANTIATE_TEST_SUITE_P(Runtimes, DotNetObjects, testing::Values("Framework", "Core"),
                         [](const auto& test) { return std::string(test.param); });

}  // namespace
