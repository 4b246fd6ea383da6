// The test programs of data/scripts.
#include "../folders.h"
#include "fonts.h"
#include "objmgr/activities.h"
#include "script.h"
#include "tracing/recording.h"

namespace {

// The initializer runs before main, so the tests are known when googletest starts. Each path is
// captured by value, because the list it comes from is gone when the test runs.
[[maybe_unused]] const bool registered = [] {
    for (const std::filesystem::path& each : programs_below(test_data("/scripts")))
        register_test(each.parent_path().filename(), each.stem(), [each] { script_program(each).run(); });
    return true;
}();

// A trace is refused even if only its last names are missing.
TEST(Traces, ThatAreCutAreNotToldAsAProfile) {
    const script_program program("scripts/tracing/traces.sru");
    const std::string whole = [&] {
        script_run run(program);
        run.call("test_progress");
        return read_file("run");
    }();
    temporary_folder folder;
    const std::string path = folder.path() / "run";
    // Two missing bytes cut just the end, half the length cuts far more. Both must give true with
    // is_told set to false, which is why it starts as true.
    for (const std::size_t missing : {std::size_t{2}, whole.size() / 2}) {
        write_file(path, whole.substr(0, whole.size() - missing));
        bool is_told = true;
        testing::internal::CaptureStderr();
        EXPECT_TRUE(tracing::tell_profile(path.c_str(), &is_told));
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_FALSE(is_told);
        EXPECT_NE(told.find("is damaged"), told.npos) << told;
        EXPECT_EQ(told.find("<unknown>"), told.npos) << told;
    }
}

}  // namespace
