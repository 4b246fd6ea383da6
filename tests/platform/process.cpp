/*
 * Checks the splitting of command lines, the starting of programs that are left to themselves, and
 * programs that are watched until their end. The first kind is caught by a script placed in PATH,
 * which leaves its arguments in a file. Watched ones are shell scripts that talk over pipes 3 and
 * 4 and whose end is compared by reason and code. Whether processes are gone is read from /proc.
 */
#include "shr/process.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "shr/watchedprogram.h"
#include "win/sync.h"

namespace {

namespace fs = std::filesystem;

TEST(CommandLines, AreSplitAtBlanksOutsideQuotes) {
    const std::pair<const char*, std::vector<std::string>> lines[] = {
        {" \t ", {}},
        {" a\tb  c ", {"a", "b", "c"}},
        {R"("a b" "" c"d e"f)", {"a b", "", "cd ef"}},
        {R"(\"a "b""c" "open end)", {"\"a", "b\"c", "open end"}},
        {R"(a\\b\ "c\\" d\\\"e \)", {R"(a\\b\)", R"(c\)", R"(d\"e)", "\\"}}};
    for (const auto& [line, words] : lines) EXPECT_EQ(shr::split_command_line(line), words) << line;
}

// Puts a program in front of PATH that writes down its arguments, and whether it has inherited a file.
class StartedPrograms : public testing::Test {
  protected:
    StartedPrograms() {
        fs::create_directories(folder);
        // The script writes to another name and renames the file when it is complete, so a reader
        // that sees "told" gets all of it. The first line is the script's process id.
        std::ofstream(folder / "xdg-open")
            << "#!/bin/sh\ncd \"${0%/*}\"\n{ echo $$; printf '[%s]' \"$@\"; [ -e /proc/$$/fd/" << open_file
            << " ] && echo inherited; } >new\nmv new told\n";
        fs::permissions(folder / "xdg-open", fs::perms::owner_all);
        setenv("PATH", (folder.string() + ":" + path).c_str(), 1);
    }
    ~StartedPrograms() {
        setenv("PATH", path.c_str(), 1);
        close(open_file);
        fs::remove_all(folder);
    }

    // Returns what the program has written, after its process has ended and was reaped.
    std::string told() const {
        auto eventually = [](auto holds) {
            // Waits up to 30 seconds, 6000 times 5 milliseconds.
            for (int i = 0; i < 6000 && !holds(); ++i) Sleep(5);
            EXPECT_TRUE(holds());
        };
        eventually([&] { return fs::exists(folder / "told"); });
        std::ifstream in(folder / "told");
        std::string process;
        std::getline(in, process);
        // A process that has ended but wasn't reaped would still have its entry in /proc.
        eventually([&] { return !fs::exists("/proc/" + process); });
        return {std::istreambuf_iterator<char>(in), {}};
    }

    // The blank in the name makes the quotes around the program's path necessary. The process id
    // keeps simultaneous runs apart.
    fs::path folder = fs::temp_directory_path() / ("started programs " + std::to_string(getpid()));
    // Kept before the constructor's body changes PATH, so that the destructor can restore it.
    std::string path = std::getenv("PATH");
    // F_DUPFD returns a number of at least 100 and leaves close-on-exec off, so a started program
    // inherits the file unless the starting code prevents it.
    int open_file = fcntl(STDERR_FILENO, F_DUPFD, 100);
};

TEST_F(StartedPrograms, GetQuotesBlanksAndShellCharactersUnchanged) {
    ASSERT_TRUE(shr_run_program(u'"' + folder.u16string() +
                                uR"x(\xdg-open" "a  b" \"q\" 'it's $HOME $(id) `id` * ~ ; >x | & a\b ä)x"));
    // Had the open file been passed on, "inherited" would follow the last argument.
    EXPECT_EQ(told(), R"x([a  b]["q"]['it's][$HOME][$(id)][`id`][*][~][;][>x][|][&][a\b][ä])x");
}

// The file is executable but has no #! line. Functions such as execvp would hand it to a shell;
// here the start has to fail.
TEST_F(StartedPrograms, AreNoTextsForAShell) {
    std::ofstream(folder / "text") << "true\n";
    fs::permissions(folder / "text", fs::perms::owner_all);
    EXPECT_FALSE(shr_run_program(u"text"));
}

TEST_F(StartedPrograms, OpenAHyperlinkAsOneArgument) {
    // A leading dash would make the link an option of the program that opens it, so it is refused.
    EXPECT_NE(shr_open_hyperlink(u"--version"), 0);
    ASSERT_EQ(shr_open_hyperlink(u"http://x/a b\"; c"), 0);
    EXPECT_EQ(told(), "[http://x/a b\"; c]");
}

using shr::program_end, shr::watched_program;

// Runs the script in /usr with pipes 3 and 4. GIVEN gets a value, whereas HOME, named without one,
// is missing from the script's environment.
std::unique_ptr<watched_program> run_script(const std::string& script,
                                            std::uint32_t milliseconds = INFINITE) {
    return watched_program::start(
        {{"sh", "-c", script}, {"GIVEN=a b", "HOME"}, "/usr", {3, 4}, milliseconds});
}

// Expects that the child process whose id a program has printed ends with that program.
void expect_ended(const std::string& process) {
    const std::string entry = "/proc/" + process.substr(0, process.find('\n'));
    auto goes_on = [&] {
        std::ifstream in(entry + "/stat");
        std::string number, name, state;
        // A zombie counts as ended, since it only waits for its parent to reap it. If the entry is
        // gone, reading fails, which counts as well.
        return in >> number >> name >> state && state != "Z";
    };
    for (int i = 0; i < 2000 && goes_on(); ++i) Sleep(5);
    EXPECT_FALSE(goes_on()) << process;
}

TEST(WatchedPrograms, GetPipesEnvironmentAndFolder) {
    // The cat ends only when standard input is at its end; otherwise the script would hang before
    // its exit.
    auto program =
        run_script("read line <&3; echo \"$line,$GIVEN,${HOME-none},$(pwd)\" >&4; cat <&0; exit 7");
    ASSERT_TRUE(program);
    // The script still waits for a line from pipe 3, so there is no end to tell yet.
    EXPECT_FALSE(program->wait(0));
    send(program->pipe(3), "hello\n", 6, MSG_NOSIGNAL);
    EXPECT_EQ(program->read_rest(4), "hello,a b,none,/usr\n");
    const auto end = program->wait();
    EXPECT_EQ(end->how, program_end::reason::exited);
    EXPECT_EQ(end->code, 7);
    // MSG_NOSIGNAL turns writing to the closed end into an error instead of a SIGPIPE that would
    // kill the tests.
    EXPECT_EQ(send(program->pipe(3), "x", 1, MSG_NOSIGNAL), -1);
    EXPECT_FALSE(watched_program::start({{"/no/such/program"}}));
}

// While SIGCHLD is ignored, the kernel reaps children itself and a plain waitpid finds no exit
// code. The 7 must arrive all the same.
TEST(WatchedPrograms, TellTheirEndWhereEndsWereIgnored) {
    const auto before = signal(SIGCHLD, SIG_IGN);
    const auto program = run_script("exit 7");
    ASSERT_TRUE(program);
    EXPECT_EQ(program->wait()->code, 7);
    signal(SIGCHLD, before);
}

// Each script leaves a sleeping child behind, which must be gone however the script itself ends.
// The code is the exit code after a normal end, else the signal's number.
TEST(WatchedPrograms, EndAsAWhole) {
    const struct {
        const char* last_words;
        program_end::reason how;
        int code;
    } ends[] = {{"exit 0", program_end::reason::exited, 0},
                {"kill -SEGV $$", program_end::reason::crashed, SIGSEGV},
                {"sleep 600", program_end::reason::timed_out, SIGKILL},
                {"echo; sleep 600", program_end::reason::stopped, SIGKILL}};
    for (const auto& [last_words, how, code] : ends) {
        SCOPED_TRACE(last_words);
        const bool is_late = how == program_end::reason::timed_out;
        auto program =
            run_script(std::string("sleep 600 & echo $! >&4; ") + last_words, is_late ? 3000 : INFINITE);
        ASSERT_TRUE(program);
        char told[32] = {};
        // Reading the child's id first makes sure that the child exists before the program is
        // stopped.
        ASSERT_GT(read(program->pipe(4), told, sizeof told - 1), 0);
        if (how == program_end::reason::stopped) program->stop();
        const auto end = program->wait();
        EXPECT_EQ(end->how, how);
        EXPECT_EQ(end->code, code);
        expect_ended(told);
    }
}

// The forked owner starts the program, passes on the id of its sleeping child and pauses. SIGKILL
// gives the owner no chance to clean up, so the child's end can't depend on the owner's
// destructors.
TEST(WatchedPrograms, EndWhenTheirOwnerDies) {
    int telling[2];
    ASSERT_EQ(pipe(telling), 0);
    const pid_t owner = fork();
    if (owner == 0) {
        auto program = run_script("sleep 600 & echo $! >&4; wait");
        char told[32];
        const ssize_t count = read(program->pipe(4), told, sizeof told);
        if (write(telling[1], told, static_cast<std::size_t>(count)) != count) _exit(1);
        pause();
    }
    char told[32] = {};
    ASSERT_GT(read(telling[0], told, sizeof told - 1), 0);
    kill(owner, SIGKILL);
    waitpid(owner, nullptr, 0);
    expect_ended(told);
    for (int each : telling) close(each);
}

}  // namespace
