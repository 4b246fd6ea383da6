// Windows that talk with each other, in one program and in two.
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "run.h"
#include "win/socket.h"

namespace {

// Programs find each other in this folder.
class Talks : public testing::Test {
  protected:
    Talks() { setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1); }
    ~Talks() override { unsetenv("XDG_RUNTIME_DIR"); }

    const temporary_folder folder;
};

// Starts this program again with one test: the shop alone, or a client of a shop that runs.
class other_program {
  public:
    explicit other_program(const char* filter = "--gtest_filter=Shop.DISABLED_Serves") {
        process_ = fork();
        if (!process_) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            // With these the other program would run only its part of all tests, which may lack the one of
            // the filter.
            unsetenv("GTEST_TOTAL_SHARDS");
            unsetenv("GTEST_SHARD_INDEX");
            execl("/proc/self/exe", "window_tests", filter, "--gtest_brief=1",
                  "--gtest_also_run_disabled_tests", nullptr);
            _exit(1);
        }
        for (int i = 0; i < 6000 && !win::connect_pipe(u"conversations1"); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    ~other_program() { end(); }
    void end() {
        if (process_ <= 0) return;
        kill(process_, SIGKILL);
        waitpid(std::exchange(process_, 0), nullptr, 0);
    }

  private:
    pid_t process_;
};

const script_program& talks(bool alone) {
    static const script_program together("windows/talks", {{"@ALONE@", "false"}});
    static const script_program apart("windows/talks", {{"@ALONE@", "true"}});
    return alone ? apart : together;
}

}  // namespace

TEST_F(Talks, InOneProgram) {
    script_run run(talks(false));
    if (run) run.run_tests();
}

TEST_F(Talks, BetweenPrograms) {
    for (const char* test : {"test_channels", "test_calls_by_name", "test_links", "test_ends"}) {
        SCOPED_TRACE(test);
        const other_program shop;
        script_run run(talks(true));
        ASSERT_TRUE(run);
        EXPECT_EQ(run.call(test), "");
    }
}

TEST_F(Talks, WithPartnersThatDoNotAnswer) {
    other_program shop;
    script_run run(talks(true));
    ASSERT_TRUE(run);
    EXPECT_EQ(run.call("silence"), "string ack true");
    shop.end();

    const other_program next;
    EXPECT_EQ(run.call("failure"), "long -2");
    EXPECT_EQ(run.call("loss"), "string ack left true");
}

TEST_F(Talks, WithPartnersThatAreBusy) {
    const other_program shop;
    script_run run(talks(true));
    ASSERT_TRUE(run);
    EXPECT_EQ(run.call("lateness"), "string 1.20 -2 -3 -1 1 -1");
}

TEST_F(Talks, WithClientsThatAreKilled) {
    script_run run(talks(true));
    ASSERT_TRUE(run);
    EXPECT_EQ(run.call("serve"), "string ");
    other_program till("--gtest_filter=Till.DISABLED_Asks");
    EXPECT_EQ(run.call("link"), "string linked ");
    till.end();
    EXPECT_EQ(run.call("lost_client"), "string linked left ");
}

TEST(Shop, DISABLED_Serves) {
    const char* const arguments[] = {"shop"};
    EXPECT_EQ(FN_RunProgram(talks(true).library().c_str(), 1, arguments), 0);
}
TEST(Till, DISABLED_Asks) {
    const char* const arguments[] = {"till"};
    EXPECT_EQ(FN_RunProgram(talks(true).library().c_str(), 1, arguments), 0);
}
