// Tests what can happen only once in a process. Each case has a new process, which prints its failures.
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>

#include <cstdlib>

#include "dotnet/dotnet.h"
#include "folders.h"
#include "win/module.h"
#include "win/utf8.h"

// The runtimes of .NET keep memory until the process ends, which is no leak of ours.
extern "C" const char* __asan_default_options() { return "detect_leaks=0"; }

namespace {

const std::u16string sample_file = win::runtime_folder() + u"/dotnetsample.dll";

void in_new_process(void (*run)()) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto all = [run] {
        run();
        std::exit(testing::Test::HasFailure());
    };
    EXPECT_EXIT(all(), testing::ExitedWithCode(0), "");
}

bool has_net() { return !dotnet::net_version().empty(); }

dotnet::answer call(const dotnet::loaded& sample, std::u16string name,
                    std::vector<dotnet::cell> arguments = {}) {
    const dotnet::answer made = sample.home->make(sample.assembly, u"Sample", {});
    if (made.status != dotnet::done) return made;
    dotnet::place place{dotnet::member::method, std::move(name)};
    return sample.home->call(made.result.bits, place, arguments);
}

void expect_failure(const dotnet::loaded& loaded, dotnet::status status, std::string_view told) {
    EXPECT_EQ(loaded.status, status);
    EXPECT_NE(win::to_utf8(loaded.error).find(told), std::string::npos) << win::to_utf8(loaded.error);
}

void load_wrong_files() {
    const temporary_folder folder;
    const std::string damaged = folder.path() / "damaged.dll", wanted = folder.path() / "wanted.json";
    write_file(damaged, "no assembly");
    write_file(
        wanted,
        R"({"runtimeOptions": {"framework": {"name": "Microsoft.NETCore.App", "version": "99.1.0"}}})");
    expect_failure(dotnet::load_with_mono(u"/nowhere/x.dll"), dotnet::no_file, "/nowhere/x.dll");
    expect_failure(dotnet::load_with_mono(win::from_utf8(damaged)), dotnet::no_file, "BadImageFormat");
    EXPECT_EQ(call(dotnet::load_with_mono(sample_file), u"Nothing").status, dotnet::done);
    if (!has_net()) return;
    // In the second round .NET is already running.
    for (int i = 0; i < 2; ++i) {
        expect_failure(dotnet::load_with_net(sample_file, win::from_utf8(wanted)), dotnet::no_runtime,
                       "99.1.0");
        expect_failure(dotnet::load_with_net(u"/nowhere/x.dll"), dotnet::no_file, "/nowhere/x.dll");
        expect_failure(dotnet::load_with_net(win::from_utf8(damaged)), dotnet::no_file, "BadImageFormat");
        EXPECT_EQ(call(dotnet::load_with_net(sample_file), u"Nothing").status, dotnet::done);
    }
}

// Endless recursion is an exception in Mono. .NET can't be used afterwards, but the program goes on.
void run_out_of_stack() {
    const std::vector<dotnet::cell> depth = {{1, dotnet::kind::int32}};
    const dotnet::loaded mono = dotnet::load_with_mono(sample_file);
    EXPECT_EQ(call(mono, u"Recurse", depth).status, dotnet::method_threw);
    EXPECT_EQ(call(mono, u"Nothing").status, dotnet::done);
    if (!has_net()) return;
    const dotnet::loaded net = dotnet::load_with_net(sample_file);
    for (const char16_t* name : {u"Recurse", u"Nothing"}) {
        const dotnet::answer answer = call(net, name, depth);
        EXPECT_EQ(answer.status, dotnet::failed);
        EXPECT_NE(answer.error.find(u"crashed"), std::u16string::npos);
    }
    EXPECT_EQ(call(mono, u"Nothing").status, dotnet::done);
    EXPECT_TRUE(has_net());
}

// Hides Mono's class libraries. Without them Mono would end the process, so it must not be started.
void do_without_class_libraries() {
    const temporary_folder nothing;
    if (unshare(CLONE_NEWNS) != 0 || mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        mount(nothing.path().c_str(), "/usr/lib/mono", nullptr, MS_BIND, nullptr) != 0)
        return;  // only root can hide the folder
    expect_failure(dotnet::load_with_mono(sample_file), dotnet::no_runtime, "libmono-system-core");
    if (!has_net()) return;
    EXPECT_EQ(call(dotnet::load_with_net(sample_file), u"Nothing").status, dotnet::done);
}

// Exceptions in one runtime must not disturb the garbage collector of the other, whichever was loaded first.
void use_both() {
    const dotnet::loaded net = dotnet::load_with_net(sample_file), mono = dotnet::load_with_mono(sample_file);
    for (int i = 0; i < 3; ++i)
        for (const dotnet::loaded& loaded : {net, mono}) {
            EXPECT_EQ(call(loaded, u"LengthOf", {{0, dotnet::kind::text, dotnet::null}}).status,
                      dotnet::null_reference);
            EXPECT_EQ(call(loaded, u"Collect").status, dotnet::done);
        }
}

struct DotNetProcesses : testing::Test {
    void TearDown() override {
        if (!has_net()) GTEST_SKIP() << "there is no .NET: only Mono is tested";
    }
};

TEST_F(DotNetProcesses, GoOnAfterWrongFiles) { in_new_process(load_wrong_files); }
TEST_F(DotNetProcesses, SurviveEndlessRecursion) { in_new_process(run_out_of_stack); }
TEST_F(DotNetProcesses, DoWithoutMonosClassLibraries) { in_new_process(do_without_class_libraries); }
TEST_F(DotNetProcesses, UseMonoAndNetTogether) {
    if (has_net()) in_new_process(use_both);
}

}  // namespace
