// Test tools of others look into a program that runs.
#include "../testbus.h"
#include "script.h"
#include "win/registry.h"

namespace {

TEST(TestTools, SeeTheGridletsOfAProgram) {
    const temporary_folder folder;
    const test_bus& bus = test_bus::shared();
    setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
    setenv("OV_SCREEN", "memory", 1);
    const auto key = RegCreateKeyExW(HKEY_CURRENT_USER, u"Software\\Dunmere\\Orvant\\19.0");
    ASSERT_TRUE(key && RegSetValueExW(*key, u"EnableTestAPI", win::registry_value::of_number(1)));
    const std::string orvant = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant";
    const auto program = shr::watched_program::start(
        {{orvant, source_folder() + "/examples/billing"}, {}, folder.path(), {STDOUT_FILENO}});
    ASSERT_TRUE(program);
    const auto tester = bus.start("tester.py");
    tester->wait();
    EXPECT_EQ(tester->read_rest(STDOUT_FILENO), "list 1 0\n3 0 1 2 1\n2 Chair #,##0.00 0\n");
    program->stop();
    unsetenv("OV_SCREEN");
    unsetenv("ORVANT_REGISTRY");
}

}  // namespace
