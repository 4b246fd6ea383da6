/*
 * Splits command lines into words and starts programs from them. The callers here go through
 * start_program, which hands the child to a detached thread that waits for it, so that no caller
 * has to. The wanted show command travels in an environment variable, which wanted_show_command
 * reads in the started process.
 */
#include "shr/process.h"

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <system_error>
#include <thread>

#include "shr/cleanstart.h"
#include "win/path.h"
#include "win/utf8.h"

namespace {

constexpr char blanks[] = " \t";
constexpr char show_variable[] = "OV_SHOW_COMMAND";

// Takes one word off the front of `line`. An unclosed quote runs to the end, and "" alone gives an
// empty word, which still counts as an argument.
std::string take_word(std::string_view& line) {
    std::string word;
    bool quoted = false;
    while (!line.empty() && (quoted || line.find_first_of(blanks) != 0)) {
        std::size_t slashes = std::min(line.find_first_not_of('\\'), line.size());
        if (!line.substr(slashes).starts_with('"')) {
            // Backslashes without a quote behind them are copied as they are. With none, one plain
            // character is taken, so that the loop always advances.
            std::size_t plain = std::max<std::size_t>(slashes, 1);
            word += line.substr(0, plain);
            line.remove_prefix(plain);
            continue;
        }
        // Three backslashes and a quote give one backslash and a literal quote; two and a quote
        // give one backslash, and the quote opens or closes.
        word.append(slashes / 2, '\\');
        line.remove_prefix(slashes + 1);
        if (slashes % 2) {
            word += '"';
        } else if (quoted && line.starts_with('"')) {
            word += '"';
            line.remove_prefix(1);
        } else {
            quoted = !quoted;
        }
    }
    return word;
}

}  // namespace

std::future<int> shr::start_program(std::vector<std::string> words, int show_command) {
    // A command of 3 passes "OV_SHOW_COMMAND=3", a negative one the bare name.
    const std::string told = show_command < 0 ? "" : "=" + std::to_string(show_command);
    const pid_t child = clean_start().run(std::move(words), {show_variable + told});
    if (child < 0) return {};
    // A process that has ended stays in the system's table until its parent has waited.
    std::packaged_task<int()> wait([child] {
        const int end = collect(child);
        return WIFEXITED(end) ? WEXITSTATUS(end) : -1;
    });
    // Must be taken before the task moves into the thread. Unlike one from std::async, this future
    // doesn't block when dropped.
    std::future<int> code = wait.get_future();
    try {
        std::thread(std::move(wait)).detach();
    } catch (const std::system_error&) {
        // The program runs all the same, but nobody learns how it ends.
        std::promise<int> unknown;
        // The task is destroyed without having run, so its own future would throw broken_promise.
        unknown.set_value(-1);
        return unknown.get_future();
    }
    return code;
}

std::vector<std::string> shr::split_command_line(std::string_view line) {
    std::vector<std::string> words;
    for (std::size_t next; (next = line.find_first_not_of(blanks)) != line.npos;) {
        line.remove_prefix(next);
        words.push_back(take_word(line));
    }
    return words;
}

std::string shr::find_program(const std::string& name) {
    const char* const path = std::getenv("PATH");
    std::istringstream folders(path ? path : "/usr/bin:/bin");
    for (std::string folder; std::getline(folders, folder, ':');)
        if (const std::string file = folder + "/" + name;
            folder.starts_with('/') && access(file.c_str(), X_OK) == 0)
            return file;
    return {};
}

int shr::wanted_show_command() {
    const char* const told = std::getenv(show_variable);
    int command = -1;
    return told && std::sscanf(told, "%d", &command) == 1 ? command : -1;
}

bool shr_run_program(std::u16string_view command_line, int show_command) {
    std::vector<std::string> words = shr::split_command_line(win::to_utf8(command_line));
    if (words.empty()) return false;
    // Only the program goes through native_path; arguments stay as they were split.
    words[0] = win::native_path(win::from_utf8(words[0]));
    return shr::start_program(std::move(words), show_command).valid();
}

int shr_open_hyperlink(std::u16string_view url) {
    // xdg-open would take it for an option.
    if (url.empty() || url.starts_with(u'-')) return -1;
    return shr::start_program({"xdg-open", win::to_utf8(url)}).valid() ? 0 : -1;
}
