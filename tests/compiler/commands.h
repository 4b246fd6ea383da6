// Commands as a user types them.
#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <string>

// Returns the folder of this program, where the others are built, too.
inline std::filesystem::path program_folder() {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path();
}
// Returns the path of the program that starts applications, quoted for a command.
inline std::string launcher() { return "'" + (program_folder() / "orvant").string() + "'"; }

inline std::string read_all(int file) {
    std::string text;
    char bytes[4096];
    for (ssize_t count; (count = ::read(file, bytes, sizeof bytes)) > 0;) text.append(bytes, count);
    return text;
}

// Returns what a command writes, and its exit code when that is not 0.
inline std::string output_of(const std::string& command) {
    FILE* output = popen((command + " 2>&1 < /dev/null").c_str(), "r");
    std::string text = read_all(fileno(output));
    const int status = pclose(output);
    return status ? text + "exit code " + std::to_string(WEXITSTATUS(status)) + "\n" : text;
}
