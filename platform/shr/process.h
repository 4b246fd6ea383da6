// Starts other programs, without a shell.
//
// A command line is split at blanks and tabs. Double quotes keep blanks in a word and are left out. A quote
// itself is written \" or, between quotes, "". Backslashes count as they stand, except before a quote, where
// two make one. No other character is special.
#pragma once

#include <future>
#include <string>
#include <string_view>
#include <vector>

// Starts the program and does not wait for it. A name without a folder is looked for along PATH. The program
// gets the environment, the working folder and the three standard files, but no other open file. With an SW_
// number as `show_command`, a program of this runtime shows its first window in that way.
[[nodiscard]] bool shr_run_program(std::u16string_view command_line, int show_command = -1);
// Lets the desktop show the address. Returns 0 when its opener was started.
[[nodiscard]] int shr_open_hyperlink(std::u16string_view url);

namespace shr {

// Starts a program with its arguments. The future gets the exit code, -1 after a signal, and may be dropped.
// It is invalid when the program can't be started.
std::future<int> start_program(std::vector<std::string> words, int show_command = -1);

// Finds a program by its name alone, in the absolute folders of PATH. Returns an empty text without one.
std::string find_program(const std::string& name);

// Returns the SW_ number with which this process was started, -1 without one.
int wanted_show_command();

std::vector<std::string> split_command_line(std::string_view line);

}  // namespace shr
