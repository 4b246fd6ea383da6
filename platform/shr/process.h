// Starting other programs. No shell takes part.
//
// A command line is split at blanks and tabs. Double quotes keep blanks in a word and are left out. A quote
// itself is written \" or, between quotes, "". Backslashes count as they stand, except before a quote, where
// two make one. No other character means anything.
#pragma once

#include <future>
#include <string>
#include <string_view>
#include <vector>

// Starts the program and does not wait for it. A name without a folder is looked for along PATH. The program
// gets the environment, the working folder and the three standard files, but no other open file.
// A program of this kind shows its first window as the SW_ number says, if there is one.
[[nodiscard]] bool shr_run_program(std::u16string_view command_line, int show_command = -1);
// Has the desktop show the address. 0 when its opener was started.
[[nodiscard]] int shr_open_hyperlink(std::u16string_view url);

namespace shr {

// The same for a program and its arguments. Tells the exit code once it has ended, -1 after a signal. Invalid
// when it can't be started; nobody has to wait for it.
std::future<int> start_program(std::vector<std::string> words, int show_command = -1);

// Where a program is that is called by its name alone: in a folder of PATH, unless that depends on where we
// work. Empty: nowhere.
std::string find_program(const std::string& name);

// How the program that started this process wants its window shown; -1 when it has not said so.
int wanted_show_command();

std::vector<std::string> split_command_line(std::string_view line);

}  // namespace shr
