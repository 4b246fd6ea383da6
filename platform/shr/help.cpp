#include "shr/help.h"

#include <unistd.h>

#include <string>

#include "shr/fileaddress.h"
#include "shr/process.h"
#include "shr/text.h"
#include "win/layer.h"
#include "win/path.h"
#include "win/utf8.h"

namespace {

std::u16string path_in(std::u16string_view file) { return std::u16string(file.substr(0, file.find(u'>'))); }

bool has_ending(const std::u16string& path, std::u16string_view ending) {
    return path.size() >= ending.size() &&
           shr_text_same_name(&path[path.size() - ending.size()], ending.data());
}

bool is_page(const std::u16string& path) { return has_ending(path, u".htm") || has_ending(path, u".html"); }

bool show(const std::u16string& path, const std::string& topic) {
    const std::optional<std::u16string> full = GetFullPathNameW(path);
    if (!full || !win::is_plain_file(*full)) return false;
    std::string address = shr::file_address(win::native_path(*full));
    if (is_page(path) && !topic.empty()) address += '#' + shr::escaped_in_address(topic);
    return shr_open_hyperlink(win::from_utf8(address)) == 0;
}

}  // namespace

bool MessageBeep(std::uint32_t) {
    if (win::upper_layer && win::upper_layer->beep()) return true;
    return isatty(STDERR_FILENO) && write(STDERR_FILENO, "\a", 1) == 1;
}

bool shr::is_html_help(std::u16string_view file) {
    const std::u16string path = path_in(file);
    return is_page(path) || has_ending(path, u".chm");
}

bool WinHelpW(HWND, const char16_t* file, std::uint32_t, std::uintptr_t) {
    const std::u16string path = path_in(file);
    return has_ending(path, u".hlp") && show(path, {});
}

bool HtmlHelpW(HWND, const char16_t* file, std::uint32_t command, std::uintptr_t data) {
    std::string topic;
    if (command == HH_HELP_CONTEXT) topic = std::to_string(data);
    if (command == HH_KEYWORD_LOOKUP)
        topic = win::to_utf8(reinterpret_cast<const HH_AKLINK*>(data)->keywords);
    return shr::is_html_help(file) && show(path_in(file), topic);
}
