// Part of each test program. It ends the program when a test hangs, and tells the test's name and where it
// waits. It sets a neutral locale, so that values are written alike whoever starts the tests.
#include <execinfo.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <string>

namespace {

constexpr unsigned seconds = 600;  // with sanitizers, on a busy machine, some tests take two minutes

std::string message;
void* stack[100];

void stop(int) {
    const ssize_t written = write(2, message.data(), message.size());
    backtrace_symbols_fd(stack, backtrace(stack, std::size(stack)), 2);
    _exit(written > 0 ? 1 : 2);
}

class limit : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo& test) override {
        message = std::string(test.test_suite_name()) + "." + test.name() + " hangs:\n";
        alarm(seconds);
    }
    void OnTestEnd(const testing::TestInfo&) override { alarm(0); }
};

[[maybe_unused]] const bool is_set = [] {
    backtrace(stack, 1);  // loads the library that it needs, which a signal handler can't
    signal(SIGALRM, stop);
    unsetenv("DISPLAY");  // so that no dialog opens on the developer's screen and waits
    if (!std::getenv("TEST_LOCALE")) setenv("LC_ALL", "C.UTF-8", 1);  // see otherlocale.h
    testing::UnitTest::GetInstance()->listeners().Append(new limit);
    return true;
}();

}  // namespace
