// Test tools by other makers look into a running program.
#include "../testbus.h"
#include "script.h"
#include "win/module.h"
#include "win/registry.h"

namespace {

// Runs a program that is open to tests, and returns what the tester's script prints about it.
std::string told_of(const std::string& program_folder, const std::string& tester_script) {
    const temporary_folder folder;
    const test_bus& bus = test_bus::shared();
    setenv("ORVANT_REGISTRY", (folder.path() / "registry").c_str(), 1);
    setenv("OV_SCREEN", "memory", 1);
    const auto key = RegCreateKeyExW(HKEY_CURRENT_USER, u"Software\\Dunmere\\Orvant\\19.0");
    EXPECT_TRUE(key && RegSetValueExW(*key, u"EnableTestAPI", win::registry_value::of_number(1)));
    const auto add_gauge =
        reinterpret_cast<std::int32_t (*)()>(GetProcAddress(LoadLibraryW(u"gauge.dll"), "DllRegisterServer"));
    EXPECT_TRUE(add_gauge && add_gauge() >= 0);
    const std::string orvant = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant";
    // The program is compiled beside its sources, so these are copied.
    const auto sources = folder.path() / std::filesystem::path(program_folder).filename();
    std::filesystem::copy(program_folder, sources, std::filesystem::copy_options::recursive);
    const auto program = shr::watched_program::start({{orvant, sources}, {}, folder.path(), {STDOUT_FILENO}});
    const auto tester = bus.start(tester_script);
    tester->wait();
    std::string told = tester->read_rest(STDOUT_FILENO);
    program->stop();
    unsetenv("OV_SCREEN");
    unsetenv("ORVANT_REGISTRY");
    return told;
}

TEST(TestTools, SeeTheGridletsOfAProgram) {
    EXPECT_EQ(told_of(source_folder() + "/examples/billing", "tester.py"),
              "list 1 0\n3 0 1 2 1\n2 Chair #,##0.00 0\n4.0\n74.95\n");
}

TEST(TestTools, ReadTheLinesOfTexts) {
    EXPECT_EQ(told_of(test_data("/windows/lines"), "texttester.py"),
              "second 1;first 1; 1;fourth 1;1 1 2 2 1 1\n3 1 1 1\n");
}

TEST(TestTools, CallTheObjectsInControls) {
    EXPECT_EQ(told_of(test_data("/windows/heldgauge"), "gaugetester.py"), "7 0\n");
}

}  // namespace
