#include "shr/process.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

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

// A program in a folder of its own, which comes first in PATH. It writes down its arguments, and whether it
// has inherited a file.
class StartedPrograms : public testing::Test {
  protected:
    StartedPrograms() {
        fs::create_directories(folder);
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

    // When it has ended and left no trace among the processes.
    std::string told() const {
        auto eventually = [](auto holds) {
            for (int i = 0; i < 6000 && !holds(); ++i) Sleep(5);
            EXPECT_TRUE(holds());
        };
        eventually([&] { return fs::exists(folder / "told"); });
        std::ifstream in(folder / "told");
        std::string process;
        std::getline(in, process);
        eventually([&] { return !fs::exists("/proc/" + process); });
        return {std::istreambuf_iterator<char>(in), {}};
    }

    fs::path folder = fs::temp_directory_path() / ("started programs " + std::to_string(getpid()));
    std::string path = std::getenv("PATH");
    int open_file = fcntl(STDERR_FILENO, F_DUPFD, 100);
};

TEST_F(StartedPrograms, GetQuotesBlanksAndShellCharactersUnchanged) {
    ASSERT_TRUE(shr_run_program(u'"' + folder.u16string() +
                                uR"x(\xdg-open" "a  b" \"q\" 'it's $HOME $(id) `id` * ~ ; >x | & a\b ä)x"));
    EXPECT_EQ(told(), R"x([a  b]["q"]['it's][$HOME][$(id)][`id`][*][~][;][>x][|][&][a\b][ä])x");
}

TEST_F(StartedPrograms, AreNoTextsForAShell) {
    std::ofstream(folder / "text") << "true\n";
    fs::permissions(folder / "text", fs::perms::owner_all);
    EXPECT_FALSE(shr_run_program(u"text"));
}

TEST_F(StartedPrograms, OpenAHyperlinkAsOneArgument) {
    EXPECT_NE(shr_open_hyperlink(u"--version"), 0);
    ASSERT_EQ(shr_open_hyperlink(u"http://x/a b\"; c"), 0);
    EXPECT_EQ(told(), "[http://x/a b\"; c]");
}

}  // namespace
