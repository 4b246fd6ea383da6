// Components and those who call them, in one process and in two.
#include <unistd.h>

#include "appserver/server.h"
#include "memoryorb.h"
#include "objmgr/processmanager.h"
#include "script.h"
#include "shr/watchedprogram.h"

namespace {

// The program calls what it serves.
void run_served(const char* program, const script_program::replacements& replaced) {
    const script_program compiled(program, replaced);
    for (const which_loop loop : {which_loop::translated, which_loop::exact}) {
        memory_orb adapter;
        orb::use_adapter(&adapter);
        {
            script_run run(compiled, loop);
            ASSERT_TRUE(run);
            ASSERT_TRUE(ob_register_session_with_process(run.session()));
            auto served = appserver::serve(
                run.session(), {.application = "shop", .orb = {}, .properties = {{u"colour", u"green"}}});
            ASSERT_TRUE(served);
            run.run_tests();
            served = nullptr;
            EXPECT_TRUE(ob_leave_process(run.session()));
        }
        EXPECT_EQ(0u, adapter.handles());
        orb::use_adapter(nullptr);
        if (testing::Test::HasFailure()) return;
    }
}

TEST(AppServer, CallsDoWhatTheyDoInOneProgram) {
    run_served("appserver/calls", {{"@LOCATION@", "iiop://0:0"}});
}

// A program whose classes are hosted, as people start it.
class served_program {
  public:
    explicit served_program(const char* data, std::vector<std::string> options = {}) {
        const std::filesystem::path source = folder_.path() / "served";
        std::filesystem::copy(std::filesystem::path(test_data()) / data, source);
        std::filesystem::remove(source / "calls.sru");  // the client's, with lines that are no statements
        std::vector<std::string> words = {
            std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant", "--serve", source,
            "at=127.0.0.1:0"};
        words.insert(words.end(), options.begin(), options.end());
        process_ = shr::watched_program::start({words, {}, "", {STDOUT_FILENO}, 60'000});
        std::string line;
        for (char next; process_ && read(process_->pipe(STDOUT_FILENO), &next, 1) == 1 && next != '\n';)
            line += next;
        address = line.substr(line.rfind(' ') + 1);
    }

    // Its exit code.
    int stop() {
        process_->ask_to_end();
        const auto end = process_->wait(20'000);
        return end && end->how == shr::program_end::reason::exited ? end->code : -1;
    }

    std::string address;  // empty when it serves nothing

  private:
    temporary_folder folder_;
    std::unique_ptr<shr::watched_program> process_;
};

TEST(AppServer, CallsDoTheSameOverTheNetwork) {
    served_program served("appserver/calls", {"colour=green"});
    ASSERT_NE("", served.address);
    script_program("appserver/calls", {{"@LOCATION@", served.address}}).run();
    EXPECT_EQ(0, served.stop());
}

TEST(AppServer, ProgramsOfOthersCallComponents) {
    served_program served("appserver/calls");
    ASSERT_NE("", served.address);
    const std::string client =
        std::filesystem::read_symlink("/proc/self/exe").parent_path() / "shopclient";
    const auto process = shr::watched_program::start({{client, served.address, "-ORBnativeCharCodeSet",
                                                       "UTF-8", "-ORBdefaultCharCodeSet", "UTF-8"},
                                                      {},
                                                      "",
                                                      {STDOUT_FILENO},
                                                      30'000});
    ASSERT_TRUE(process);
    EXPECT_EQ("done\n", process->read_rest(STDOUT_FILENO));
}

}  // namespace
