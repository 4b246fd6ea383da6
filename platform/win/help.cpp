#include "win/help.h"

#include <fcntl.h>
#include <spawn.h>
#include <strings.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <string>
#include <thread>

#include "win/utf8.h"

namespace {

std::string path_in(std::u16string_view file) { return win::to_utf8(file.substr(0, file.find(u'>'))); }

bool has_ending(const std::string& path, std::string_view ending) {
    return path.size() >= ending.size() && strcasecmp(&path[path.size() - ending.size()], ending.data()) == 0;
}

bool is_page(const std::string& path) { return has_ending(path, ".htm") || has_ending(path, ".html"); }

// As a part of a URL.
std::string escaped(std::string_view text) {
    std::string result;
    for (char each : text) {
        const bool is_letter = (each | 32) >= 'a' && (each | 32) <= 'z';
        char written[4] = {each};
        if (!is_letter && std::string_view("0123456789/-._~").find(each) == text.npos)
            std::snprintf(written, sizeof written, "%%%02X", static_cast<unsigned char>(each));
        result += written;
    }
    return result;
}

bool open_on_desktop(std::string address) {
    std::string program = "xdg-open";
    char* words[] = {program.data(), address.data(), nullptr};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    pid_t process;
    const bool runs = posix_spawnp(&process, words[0], &files, nullptr, words, environ) == 0;
    posix_spawn_file_actions_destroy(&files);
    if (runs) std::thread([process] { waitpid(process, nullptr, 0); }).detach();
    return runs;
}

bool show(const std::string& path, const std::string& topic) {
    std::error_code failure;
    if (!std::filesystem::is_regular_file(path, failure)) return false;
    std::string address = "file://" + escaped(std::filesystem::absolute(path, failure).native());
    if (is_page(path) && !topic.empty()) address += '#' + escaped(topic);
    return !failure && open_on_desktop(address);
}

}  // namespace

bool MessageBeep(std::uint32_t) { return isatty(STDERR_FILENO) && write(STDERR_FILENO, "\a", 1) == 1; }

bool win::is_html_help(std::u16string_view file) {
    const std::string path = path_in(file);
    return is_page(path) || has_ending(path, ".chm");
}

bool WinHelpW(HWND, const char16_t* file, std::uint32_t, std::uintptr_t) {
    const std::string path = path_in(file);
    return has_ending(path, ".hlp") && show(path, {});
}

bool HtmlHelpW(HWND, const char16_t* file, std::uint32_t command, std::uintptr_t data) {
    std::string topic;
    if (command == HH_HELP_CONTEXT) topic = std::to_string(data);
    if (command == HH_KEYWORD_LOOKUP)
        topic = win::to_utf8(reinterpret_cast<const HH_AKLINK*>(data)->keywords);
    return win::is_html_help(file) && show(path_in(file), topic);
}
